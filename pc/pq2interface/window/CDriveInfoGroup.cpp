// The rows stand in two columns of four.
#include "CDriveInfoGroup.h"

#include "CNumberDisplay.h"
#include "Fill.h"
#include "Widgets.h"

#include <QGridLayout>

using namespace NLxc40;

namespace {

constexpr int cRowsInColumn = 4;
constexpr int cDecimals = 4; // all that the controller tells

constexpr struct {
    u16 flag;
    int row, column;
    const char* onImage;
    const char* offImage;
    const char* toolTip;
} cLamps[] = {
    { eFLG_Err, 0, 2, ":/error_red", ":/error_black", QT_TRANSLATE_NOOP("CDriveInfoGroup", "drives error flag") },
    { eFLG_On, 1, 2, ":/on_yellow", ":/on_black", QT_TRANSLATE_NOOP("CDriveInfoGroup", "drives power stage on flag") },
    { eFLG_S_Arc, 0, 3, ":/arc_yellow", ":/arc_black",
      QT_TRANSLATE_NOOP("CDriveInfoGroup", "drives position archived flag") },
    { eFLG_CmdToggle, 1, 3, ":/command_yellow", ":/command_black",
      QT_TRANSLATE_NOOP("CDriveInfoGroup", "drives command active flag") },
};

} // namespace

CDriveInfoGroup::CDriveInfoGroup(const QStringList& labels, const QString& title) : QGroupBox(title)
{
    auto* const grid = new QGridLayout(this);
    grid->setVerticalSpacing(0);
    for (int drive = 0; drive < cMaxDrives; ++drive) {
        mRows[drive] = createRow(labels.value(drive, fill("A%1 ", drive)));
        grid->addWidget(mRows[drive].widget, drive % cRowsInColumn, drive / cRowsInColumn);
    }
    grid->setRowStretch(cRowsInColumn, 1);
}

CDriveInfoGroup::SRow CDriveInfoGroup::createRow(const QString& name)
{
    SRow row = { new QWidget, new CNumberDisplay(10, "0.000"), {} };
    auto* const grid = new QGridLayout(row.widget);
    grid->setVerticalSpacing(0);
    grid->setContentsMargins(0, 2, 0, 2);
    grid->addWidget(boldLabel(name), 0, 0, 2, 1);
    grid->setHorizontalSpacing(2);
    grid->setColumnStretch(0, 1); // the displays stand in line, however long the names are
    row.position->setToolTip(tr("drives actual position [mm]"));
    grid->addWidget(row.position, 0, 1, 2, 1);
    for (const auto& entry : cLamps) {
        row.lamps.append(lamp(entry.onImage, entry.offImage, tr(entry.toolTip)));
        grid->addWidget(row.lamps.last(), entry.row, entry.column);
    }
    return row;
}

void CDriveInfoGroup::updateValue(int aId, tPQ2_f64 aValue)
{
    if (size_t(aId) < mRows.size())
        mRows[aId].position->showNumber(aValue, cDecimals);
}

void CDriveInfoGroup::updateFlags(int aId, tPQ2_u16 aValue)
{
    if (size_t(aId) >= mRows.size())
        return;
    for (int i = 0; i < mRows[aId].lamps.size(); ++i)
        mRows[aId].lamps[i]->setChecked(aValue & cLamps[i].flag);
}

void CDriveInfoGroup::setVisibility(int aNoOfDrives)
{
    for (int drive = 0; drive < cMaxDrives; ++drive)
        mRows[drive].widget->setVisible(drive < aNoOfDrives);
}
