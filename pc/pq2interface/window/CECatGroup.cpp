// The objects behind the group are read in the background.
#include "CECatGroup.h"

#include "CNumberDisplay.h"
#include "CPQ2_Data.h"
#include "Fill.h"
#include "Widgets.h"

#include <QGridLayout>

namespace {

constexpr u32 cFaultObject = 0x3B11;
constexpr u32 cStatesObject = 0x3B1C;
constexpr u32 cOutputObject = 0x3C10; // these two of slave 0
constexpr u32 cInputObject = 0x3C11;
constexpr u32 cObjectsOfSlave = 32;

constexpr const char* cStates[] = { "INIT ", "PREOP ", "SAFEOP ", "OP ", "LINK_UP " };

// Offline nothing is asked: each read would hold up the way back to the controller for its whole time-out.
std::optional<i32> readValue(u32 index)
{
    i32 value = 0; // an entry may be narrower
    if (!pq2Data().online || PQ2_readObject(0, index, 0, sizeof value, &value) != PQ2_OK)
        return {};
    return value;
}

void showValue(CNumberDisplay& display, std::optional<i32> value)
{
    if (value && pq2Data().online)
        display.showNumber(*value);
    else
        display.showUnknown();
}

} // namespace

CECatGroup::CECatGroup(int noOfHeads, const QString& title) : QGroupBox(title)
{
    auto* const layout = new QVBoxLayout(this);
    layout->addLayout(createRows(noOfHeads));
    layout->addLayout(createLamps());
    layout->addStretch();
    if (noOfHeads == 0)
        hide();
}

QLayout* CECatGroup::createRows(int noOfHeads)
{
    auto* const grid = new QGridLayout;
    grid->setSpacing(2);
    grid->setColumnStretch(1, 1);
    grid->setColumnStretch(3, 1);
    for (int head = 0; head < noOfHeads; ++head) {
        const SRow row = { new CNumberDisplay(10, "0.000"), new CNumberDisplay(10, "0.000") };
        row.input->setToolTip(tr("heads correction value"));
        row.output->setToolTip(tr("heads actual position"));
        grid->addWidget(boldLabel(fill(" IN%1 ", head)), head, 0);
        grid->addWidget(row.input, head, 1);
        grid->addWidget(boldLabel(fill(" OUT%1 ", head)), head, 2);
        grid->addWidget(row.output, head, 3);
        mRows.push_back(row);
    }
    return grid;
}

QLayout* CECatGroup::createLamps()
{
    auto* const line = new QHBoxLayout;
    line->setSpacing(0);
    mpFault = lamp(":/error_red", ":/error_black", tr("ECAT error flag"));
    line->addWidget(mpFault);
    for (const char* const state : cStates) {
        auto* const led = new CIconButton(ledIcon(), cLedSize, cLedSize);
        led->setEnabled(false);
        line->addSpacing(8); // a name stands nearest to its own LED
        line->addWidget(new QLabel(state));
        line->addWidget(led);
        mStates.append(led);
    }
    line->addStretch();
    return line;
}

void CECatGroup::showOffline()
{
    for (SRow& row : mRows)
        showReading(row, {});
}

void CECatGroup::updateValues(tPQ2_u16 aHead)
{
    if (aHead >= mRows.size() || std::exchange(mRows[aHead].isBeingRead, true))
        return;
    mCalls.start([this, aHead] {
        const u32 slave = cObjectsOfSlave * aHead;
        const SReading reading = { readValue(cInputObject + slave), readValue(cOutputObject + slave),
                                   readValue(cFaultObject), readValue(cStatesObject) };
        QMetaObject::invokeMethod(this, [this, aHead, reading] {
            mRows[aHead].isBeingRead = false;
            showReading(mRows[aHead], reading);
        });
    });
}

void CECatGroup::showReading(SRow& row, const SReading& reading)
{
    showValue(*row.input, reading.input);
    showValue(*row.output, reading.output);
    if (reading.fault)
        mpFault->setChecked(*reading.fault != 0);
    for (int bit = 0; reading.states && bit < mStates.size(); ++bit)
        mStates[bit]->setChecked(*reading.states >> bit & 1);
}
