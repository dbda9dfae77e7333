// Numbered LEDs, eight in a column: the inputs, or the outputs, which a click switches.
#pragma once

#include "CBackgroundCalls.h"
#include "NTypes.h"

#include <QGroupBox>

class CIconButton;
class QLabel;

class CLedGroup : public QGroupBox
{
    Q_OBJECT

public:
    CLedGroup(int aCount, int aNoOfFlags, bool aOutputs, const QString& title); // at most 64

    void updateLeds(u32 low, u32 high);

public slots:
    void slotOutputButtonClicked(int aId);
    void setVisibility(int aNoOfFlags); // so many are shown

private:
    QVector<CIconButton*> mLeds;
    QVector<QLabel*> mLabels;
    CBackgroundCalls mCalls;
};
