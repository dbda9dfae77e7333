// A row for each drive: its name, its position and four lamps.
#pragma once

#include "Configuration.h"
#include "PQ2_Interface.h"

#include <QGroupBox>

class CIconButton;
class CNumberDisplay;

class CDriveInfoGroup : public QGroupBox
{
    Q_OBJECT

public:
    CDriveInfoGroup(const QStringList& labels, const QString& title); // rows without a label get their number

public slots:
    // Rows that don't exist are ignored.
    void updateValue(int aId, tPQ2_f64 aValue); // mm
    void updateFlags(int aId, tPQ2_u16 aValue); // eFLG_, where eFLG_CmdToggle says that a command runs
    void setVisibility(int aNoOfDrives);

private:
    struct SRow {
        QWidget* widget;
        CNumberDisplay* position;
        QVector<CIconButton*> lamps;
    };

    static SRow createRow(const QString& name);

    std::array<SRow, cMaxDrives> mRows;
};
