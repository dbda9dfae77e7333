// The frame of the test window: menus, status bar, message log, and the refresh that copies the images into the panels.
// Nothing in it waits: not for the controller, and not in an event loop of a dialog, under which a host could release
// the library.
#pragma once

#include "CPQ2_DLL_TabWidget.h"

#include <QMainWindow>

class CConfigFileEditor;
class CIconButton;
class CMessageBox;
class CPQ2_CyclicThread;
struct SImages;

class CMainWindow : public QMainWindow
{
    Q_OBJECT

public:
    CMainWindow(CPQ2_CyclicThread& cyclicThread, CProduct& engine);

public slots:
    void slotUpdate(int aMode); // all modes but 1 are only counted
    void slotInfoButtonClicked(bool aOn);
    void slotConnectionInfo(bool aOn);
    void slotSetVisibility(int aVisibility);
    void setVisibleHeads(int aNoOfHeads);

private slots:
    void slotActionAbout();
    void slotActionSetVisibility();
    void slotActionNewIpAddress();
    void slotEditConfigFile();

private:
    void createCentralWidget(CProduct& engine);
    void createStatusBar();
    void createMenus();
    void chooseSize();

    void showConfiguration();
    void showMachineView();
    void showPositions(const SConfiguration& configuration, const SImages& images);
    void showNextHead(int noOfHeads);
    void showSlowValues(const SConfiguration& configuration, const SImages& images);

    SPanels mPanels = {};
    CMessageBox* mpLog = nullptr;
    CIconButton* mpInfoButton = nullptr;
    CIconButton* mpConnectionButton = nullptr;
    CConfigFileEditor* mpEditor = nullptr;

    unsigned mUpdates = 0;
    int mReplots = 0;
    int mHead = 0; // the one that was refreshed last
};
