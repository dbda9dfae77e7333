// All that the threads of the library share: host, window, exchange and production. Every member guards itself.
#pragma once

#include "CPQ2_Message.h"
#include "Configuration.h"
#include "Guarded.h"
#include "Images.h"
#include "Messages.h"
#include "NMeander.h"
#include "PQ2_Interface.h"

#include <QRectF>

#include <atomic>
#include <memory>
#include <optional>

class CPQ2_CyclicThread;
class CProduct;

constexpr int cMaxTools = 128;
constexpr double cStripeWidth = 50;                     // mm
constexpr double cMirrorEncoderFactor = 0.001;          // mm for each count of a card's encoder
constexpr double cEncoderScale = 0.001 * cDefaultScale; // bits for each count, whatever scale is configured

static_assert(sizeof(tPQ2_Tool) == 44 && offsetof(tPQ2_Tool, diameter) == 4 && offsetof(tPQ2_Tool, pulseTime) == 28);

struct SHeadState {
    std::atomic<double> mirrorX { 0 }, mirrorY { 0 }; // mm; the window writes them
    std::atomic<u16> errorFlag { 0 };
    std::atomic<int> stripeIndex { 0 }, holeCounter { 0 }, currentTool { 0 }; // the production writes them
};

// What the plot shows of the controller's parameters.
struct SMachineView {
    QRectF area; // mm
    NMeander::tsExposure meander;
    bool alongY;
};

class CPQ2_Data
{
public:
    // Sets the start values, makes the directories and reads the configuration. Empty paths mean the usual ones.
    int init(const QString& installPath, const QString& dataPath);

    QString installationPath() const { return mInstallationPath.get(); } // ends with "/"; empty before init
    QString configurationFileName() const;

    // 0, or 1 when the file can't be opened or written. Nothing is written before init. An empty path is the usual one.
    int readConfiguration(const QString& path);
    int writeConfiguration(const QString& path = {});

    int readCompensationTable(const QString& path); // a missing file is written, but not read
    int writeDefaultCompensationTable(const QString& path);

    int writeRegistryPlaceholder();
    int writeRegistryPath();

    void setAxisSubDevices(int x, int y) { axisSubDevices.set({ x, y }); }
    double actualPosition(int drive) const; // mm; 0 for a drive that isn't configured

    Guarded<SConfiguration> configuration;
    Guarded<SCompensationTable> compensation;
    CPQ2_Message catalogue;
    Guarded<QString> lastMessage; // these two through Messages.h
    Guarded<MessageLog> messageLog;

    // The connection. Only the cyclic thread's object changes the images: this is its latest copy, and reading it
    // never waits for the network.
    Guarded<std::shared_ptr<CPQ2_CyclicThread>> cyclicThread; // null before the start and after the release
    Guarded<SImages> images;
    std::atomic<bool> online { false };

    // The production
    Guarded<std::shared_ptr<CProduct>> engine; // null before the start and after the release
    Guarded<tPQ2_Callbacks> callbacks;
    std::array<SHeadState, cMaxHeads> heads;
    std::array<tPQ2_Tool, cMaxTools> tools {}; // unguarded: hosts change them in place
    std::atomic<bool> productLoaded { false };
    std::atomic<bool> singleStep { false };

    // The window
    std::atomic<bool> guiActive { false };
    std::atomic<bool> newMessage { false };
    Guarded<std::array<int, 2>> axisSubDevices;         // the drives that the plot shows as X and Y
    Guarded<std::optional<SMachineView>> replotRequest; // PQ2_adaptGui leaves it, the window takes it with set({})

private:
    Guarded<QString> mInstallationPath;
};

CPQ2_Data& pq2Data();
