// The sliders for the scales of velocity, acceleration and jerk. A value is sent when its slider is let go.
#pragma once

#include "CBackgroundCalls.h"

#include <QGroupBox>

class QwtSlider;

class CSliderGroup : public QGroupBox
{
    Q_OBJECT

public:
    CSliderGroup(int aCount, const QString& title, const QStringList& labels, const QStringList& toolTips);

    void setValue(int aId, double aValue); // percent; does nothing while a slider is held

public slots:
    void slotSliderPressed(int) { mPressed = true; }
    void slotSliderReleased(int aId);

private:
    QList<QwtSlider*> mSliders;
    bool mPressed = false;
    CBackgroundCalls mCalls;
};
