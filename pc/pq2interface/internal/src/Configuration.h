// What the configuration file and the compensation file hold, with the values before any file is read.
#pragma once

#include "NLxc40Mailbox.h"

#include <QByteArray>
#include <QPointF>
#include <QStringList>

#include <array>
#include <vector>

constexpr char cDefaultAddress[] = "192.168.0.2";
constexpr double cDefaultScale = 10485.76;
constexpr int cMaxHeads = 6;
constexpr int cMaxDrives = NLxc40::cMailboxDrives;

enum ECncType { eStandardMachine = 0, eLaserSystem = 1 };

struct SHeadSettings {
    double SCALE = cDefaultScale; // bits a mm
    double FIELDWIDTH = 50;       // from here on only stored
    QString FIRMWARE_FILE = "RTC5Out.out";
    QString CORRECTION_FILE = "Cor_1to1.ct5";
};

// Only stored.
struct SDriveSettings {
    QString NAME;
    double LIMIT_LOW = -5;
    double LIMIT_HIGH = 1000;
};

// How the last drill file was loaded. Lengths are in mm.
struct SProgramSettings {
    QString LastGerberFileName;
    QString LastFilePath;
    double OFFSET_X = 0, OFFSET_Y = 0; // added after the rotation
    double ANGLE = 0;                  // degrees
    int STEPS_X = 0, STEPS_Y = 0;      // further copies
    double STEPWIDTH_X = 0, STEPWIDTH_Y = 0;
    int ROTATE = 0;     // X and Y are swapped
    int FILLMAX = 1000; // most holes in one list of the card
};

struct SConfiguration {
    SConfiguration();

    QString MessageFileName = "PQ2_MESSAGES.int";
    QString IP_Address = cDefaultAddress;
    int CncType = eLaserSystem;
    int NoOfHeads = 1;  // never more than cMaxHeads
    int NoOfDrives = 4; // never more than cMaxDrives
    int NoOfInputs = 64, NoOfOutputs = 64;
    int EnableGUI = 1;
    double REGIONSIZE = 10;  // only stored
    int Visibility = -1;     // a bit for each group of the window
    double S_SCALE = 0.0001; // mm for each increment of an actual position
    QString XY_COMPENSATION_FILE = "XY_COMPENSATION.xml";
    SProgramSettings PROGRAMM;
    std::array<SHeadSettings, cMaxHeads> HEAD;
    std::array<SDriveSettings, cMaxDrives> DRIVE;
    double V_FLY = 10;                              // mm/s along a stripe
    std::array<int, 4> WINDOW = { -1, -1, -1, -1 }; // x, y, width, height
};

// Read, but applied by nobody. In mm.
struct SCompensationTable {
    double X_START = 0, X_DELTA = 0;
    int X_N = 0;
    double Y_START = 0, Y_DELTA = 0;
    int Y_N = 0;
    std::vector<std::vector<QPointF>> rows;
};

// What the document doesn't name keeps its value. An error in the XML ends the reading, and a text that is no number
// counts as an empty one. Answers what is wrong, in sentences that lack their subject: "is read only up to ...".
QStringList parseConfiguration(const QByteArray& document, SConfiguration& configuration);
QByteArray formatConfiguration(const SConfiguration& configuration);

SCompensationTable parseCompensationTable(const QByteArray& document);
QByteArray formatDefaultCompensationTable(); // one that changes no position
