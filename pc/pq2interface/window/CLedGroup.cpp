// The grid of LEDs, and the way of a click to the controller.
#include "CLedGroup.h"

#include "Messages.h"
#include "PQ2_Interface.h"
#include "Widgets.h"

#include <QGridLayout>

namespace {

constexpr int cRows = 8;

} // namespace

CLedGroup::CLedGroup(int aCount, int aNoOfFlags, bool aOutputs, const QString& title) : QGroupBox(title)
{
    auto* const grid = new QGridLayout(this);
    grid->setSpacing(0);
    const QIcon icon = ledIcon();
    for (int id = 0; id < aCount; ++id) {
        auto* const label = new QLabel(QString("%1").arg(id, 2));
        label->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        label->setContentsMargins(id < cRows ? 0 : 5, 0, 0, 0); // a number stands nearest to its own LED
        grid->addWidget(label, id % cRows, id / cRows * 2);
        mLabels.append(label);

        auto* const led = new CIconButton(icon, cLedSize, cLedSize);
        led->setEnabled(aOutputs);
        led->setFocusPolicy(Qt::NoFocus); // a key that is meant for another button must not switch an output
        if (aOutputs)
            connect(led, &CIconButton::clicked, this, [this, id] { slotOutputButtonClicked(id); });
        grid->addWidget(led, id % cRows, id / cRows * 2 + 1);
        mLeds.append(led);
    }
    grid->setRowStretch(cRows, 1);
    setVisibility(aNoOfFlags);
}

void CLedGroup::updateLeds(u32 low, u32 high)
{
    const u64 bits = u64(high) << 32 | low;
    for (int id = 0; id < mLeds.size() && !mLeds[id]->isHidden(); ++id)
        mLeds[id]->setChecked(bits >> id & 1);
}

// The click has toggled the LED already. From the next update on it shows what the controller really drives.
void CLedGroup::slotOutputButtonClicked(int aId)
{
    const bool on = mLeds[aId]->isChecked();
    print("\nclicked[%d]. State: %d", aId, on);
    mCalls.start([aId, on] { PQ2_setOutputs(aId, 1, on, 0); });
}

void CLedGroup::setVisibility(int aNoOfFlags)
{
    for (int id = 0; id < mLeds.size(); ++id) {
        mLeds[id]->setVisible(id < aNoOfFlags);
        mLabels[id]->setVisible(id < aNoOfFlags);
    }
}
