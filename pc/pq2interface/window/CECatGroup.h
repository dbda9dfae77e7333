// Two process values for each head's EtherCAT slave, and the state of the controller's master.
#pragma once

#include "CBackgroundCalls.h"
#include "NTypes.h"
#include "PQ2_Interface.h"

#include <QGroupBox>

#include <optional>

class CIconButton;
class CNumberDisplay;

class CECatGroup : public QGroupBox
{
    Q_OBJECT

public:
    CECatGroup(int noOfHeads, const QString& title);

    void showOffline();

public slots:
    // Returns at once; the values come later. A head that is still being read, or has no row, is passed over.
    void updateValues(tPQ2_u16 aHead);
    void setVisibility(bool aOn) { setVisible(aOn); }

private:
    struct SRow {
        CNumberDisplay* input;
        CNumberDisplay* output;
        bool isBeingRead = false;
    };
    struct SReading {
        std::optional<i32> input, output, fault, states;
    };

    QLayout* createRows(int noOfHeads);
    QLayout* createLamps();
    void showReading(SRow& row, const SReading& reading);

    std::vector<SRow> mRows;
    CIconButton* mpFault = nullptr;
    QVector<CIconButton*> mStates; // in the order of their bits
    CBackgroundCalls mCalls;
};
