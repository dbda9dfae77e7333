// The one page of the window: the plot, and below it the row of groups.
#pragma once

#include "Configuration.h"

#include <QTabWidget>

class CDriveInfoGroup;
class CECatGroup;
class CLedGroup;
class CMachinePlot;
class CMirrorGroup;
class CProduct;
class CProgrammGroup;
class CSliderGroup;

struct SPanels {
    CMachinePlot* plot;
    CSliderGroup* sliders;
    CDriveInfoGroup* drives;
    CECatGroup* etherCat; // null in a standard machine
    QVector<CMirrorGroup*> heads;
    CProgrammGroup* program;
    CLedGroup* outputs;
    CLedGroup* inputs;
};

class CPQ2_DLL_TabWidget : public QTabWidget
{
public:
    // The type of the machine and the rows of the EtherCAT group stay as they are configured now.
    CPQ2_DLL_TabWidget(CProduct& engine, const SConfiguration& configuration);

    const SPanels& panels() const { return mPanels; }

private:
    QWidget* createGroups(CProduct& engine, const SConfiguration& configuration);

    SPanels mPanels = {};
};
