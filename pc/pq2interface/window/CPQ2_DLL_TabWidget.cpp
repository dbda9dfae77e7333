// Which panels there are, and where they stand.
#include "CPQ2_DLL_TabWidget.h"

#include "CDriveInfoGroup.h"
#include "CECatGroup.h"
#include "CLedGroup.h"
#include "CMachinePlot.h"
#include "CMirrorGroup.h"
#include "CProgrammGroup.h"
#include "CSliderGroup.h"
#include "Fill.h"

#include <QEvent>
#include <QGridLayout>
#include <QScrollArea>
#include <QScrollBar>

namespace {

constexpr int cLeds = 64;

// Scrolls only sideways: it is as high as its content, and leaves all other room to the plot.
class CRowScroller : public QScrollArea
{
public:
    explicit CRowScroller(QWidget* content)
    {
        setFrameShape(NoFrame);
        setWidgetResizable(true);
        setWidget(content);
        setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    }

    QSize sizeHint() const override
    {
        return widget()->sizeHint() + QSize(0, horizontalScrollBar()->sizeHint().height());
    }

protected:
    bool event(QEvent* event) override
    {
        if (event->type() == QEvent::LayoutRequest)
            updateGeometry();
        return QScrollArea::event(event);
    }
};

QStringList driveLabels(bool isLaserSystem)
{
    if (!isLaserSystem)
        return { "X ", "Y ", "Z " };
    QStringList labels;
    for (int drive = 0; drive < cMaxDrives; ++drive)
        labels += fill("A%1", drive);
    return labels;
}

} // namespace

CPQ2_DLL_TabWidget::CPQ2_DLL_TabWidget(CProduct& engine, const SConfiguration& configuration)
{
    setObjectName("MainTabWidget");
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Expanding);
    auto* const page = new QWidget;
    page->setObjectName("Monitor");
    addTab(page, " MONITOR ");

    mPanels.plot = new CMachinePlot(" MACHINE ", configuration.CncType != eStandardMachine);
    mPanels.plot->setObjectName("Plot");
    auto* const grid = new QGridLayout(page);
    grid->addWidget(mPanels.plot, 0, 0);
    grid->setRowStretch(0, 1);
    grid->addWidget(new CRowScroller(createGroups(engine, configuration)), 1, 0);
}

QWidget* CPQ2_DLL_TabWidget::createGroups(CProduct& engine, const SConfiguration& configuration)
{
    const bool isLaserSystem = configuration.CncType != eStandardMachine;
    auto* const content = new QWidget;
    content->setObjectName("Groups");
    auto* const row = new QHBoxLayout(content);
    row->setContentsMargins(0, 0, 0, 0);
    const auto add = [row](auto* group, const QString& name) {
        group->setObjectName(name);
        row->addWidget(group);
        return group;
    };

    mPanels.sliders =
        add(new CSliderGroup(3, " SCALE ", { "V  ", "A  ", "J  " }, { "velocity", "acceleration", "jerk" }),
            "ScaleSliders");
    mPanels.drives = add(new CDriveInfoGroup(driveLabels(isLaserSystem), " CNC "), "DriveInfo");
    if (isLaserSystem)
        mPanels.etherCat = add(new CECatGroup(configuration.NoOfHeads, " ECAT "), "ECat");
    for (int head = 0; head < cMaxHeads; ++head)
        mPanels.heads += add(new CMirrorGroup(head, fill(" HEAD_%1 ", head)), fill("head_%1", head));
    mPanels.program = add(new CProgrammGroup(engine, " PRODUCT "), "ProgrammInfo");
    mPanels.outputs = add(new CLedGroup(cLeds, configuration.NoOfOutputs, true, " OUTPUTS "), "LedOutputs");
    mPanels.inputs = add(new CLedGroup(cLeds, configuration.NoOfInputs, false, " INPUTS "), "LedInputs");
    row->addStretch(1);
    return content;
}
