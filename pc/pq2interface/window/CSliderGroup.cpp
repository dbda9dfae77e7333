// The sliders and what each of them sends.
#include "CSliderGroup.h"

#include "PQ2_Interface.h"

#include <QGridLayout>
#include <QLabel>
#include <qwt_slider.h>

namespace {

// Percent
constexpr int cLowest = 10;
constexpr int cHighest = 120;
constexpr int cScaleStep = 10;
constexpr int cUnscaled = 100;

constexpr int (*cSetters[])(uint16_t) = { PQ2_setVelocityScale, PQ2_setAccelerationScale, PQ2_setJerkScale };

QwtSlider* createSlider(bool withScale)
{
    auto* const slider = new QwtSlider(Qt::Vertical);
    slider->setScalePosition(withScale ? QwtSlider::TrailingScale : QwtSlider::NoScale);
    slider->setScaleStepSize(cScaleStep);
    slider->setScaleMaxMinor(0);
    slider->setScale(cLowest, cHighest);
    slider->setTotalSteps(cHighest - cLowest);
    slider->setValue(cUnscaled);
    return slider;
}

} // namespace

CSliderGroup::CSliderGroup(int aCount, const QString& title, const QStringList& labels, const QStringList& toolTips)
    : QGroupBox(title)
{
    setStyleSheet(
        "QGroupBox { background: qlineargradient(x1: 0, y1: 0, x2: 0, y2: 1, stop: 0 #E0E0E0, stop: 1 #FFFFFF);"
        "            border: 2px solid gray; border-radius: 5px; }");
    auto* const grid = new QGridLayout(this);
    for (int id = 0; id < aCount; ++id) {
        auto* const label = new QLabel(labels.value(id));
        label->setAlignment(Qt::AlignRight);
        label->setToolTip(toolTips.value(id));
        grid->addWidget(label, 0, id);

        QwtSlider* const slider = createSlider(id == 0);
        connect(slider, &QwtSlider::sliderPressed, this, [this, id] { slotSliderPressed(id); });
        connect(slider, &QwtSlider::sliderReleased, this, [this, id] { slotSliderReleased(id); });
        grid->addWidget(slider, 1, id);
        mSliders.append(slider);
    }
}

// To the controller 0 means unscaled, and that is what the image holds before the first connection.
void CSliderGroup::setValue(int aId, double aValue)
{
    if (QwtSlider* const slider = mSliders.value(aId); slider && !mPressed)
        slider->setValue(aValue == 0 ? cUnscaled : aValue);
}

void CSliderGroup::slotSliderReleased(int aId)
{
    if (const QwtSlider* const slider = mSliders.value(aId); slider && size_t(aId) < std::size(cSetters))
        mCalls.start([aId, percent = uint16_t(slider->value())] { cSetters[aId](percent); });
    mPressed = false;
}
