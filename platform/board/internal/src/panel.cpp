// The panels in shared memory, so that other processes reach them too.
#include "CSimulatedDrive.h"
#include "z7tBoard.h"
#include "z7tShm.h"

#include <new>

namespace {

constexpr const char* cAreaName = "BOARD";
constexpr u32 cBoardBlock = 1;
constexpr u32 cFirstDriveBlock = 100;
constexpr u32 cClosedContacts = 0x07070707;
constexpr u64 cUsualSerialNumber = 0x0000047100001001;

struct SPanels {
    SBoardPanel* board = nullptr;
    SDrivePanel* drives[cBusSlots] {};
};

void fillNewPanel(SBoardPanel& panel)
{
    panel.inputs[0] = cClosedContacts;
    panel.localInputs = cClosedContacts & 0xFF;
    panel.links = 0xFFFFFF;
    panel.serialNumber = cUsualSerialNumber;
}

// The panel that is there already, or a new one. Without an area it is for this process alone.
template<typename Panel, typename Fill>
Panel* findPanel(void* area, u32 block, Fill fill)
{
    void* memory = area != nullptr ? shmMu_allocBlock(area, block, sizeof(Panel)) : ::operator new(sizeof(Panel));
    if (memory == nullptr)
        return static_cast<Panel*>(shmMu_probeBlock(area, block, sizeof(Panel)));
    Panel* panel = new (memory) Panel {};
    fill(*panel);
    return panel;
}

bool findPanels(SPanels& panels, void* area)
{
    panels.board = findPanel<SBoardPanel>(area, cBoardBlock, fillNewPanel);
    bool isComplete = panels.board != nullptr;
    for (int slot = 0; slot < cBusSlots && isComplete; ++slot) {
        panels.drives[slot] =
            findPanel<SDrivePanel>(area, cFirstDriveBlock + static_cast<u32>(slot),
                                   [&](SDrivePanel& panel) { CSimulatedDrive::fillNewPanel(panel, slot); });
        isComplete = panels.drives[slot] != nullptr;
    }
    return isComplete;
}

void* openArea()
{
    constexpr u32 cAlignment = 8;
    const u32 size =
        sizeof(SBoardPanel) + cBusSlots * sizeof(SDrivePanel) + (cBusSlots + 1) * (getShmBlockHdrSize() + cAlignment);
    return shmMu_initialize(cAreaName, size, SHM_ALLOC_PERSISTANT);
}

SPanels openPanels()
{
    SPanels panels;
    if (findPanels(panels, openArea()))
        return panels;
    shm_remove(cAreaName); // left by another version of this program
    if (!findPanels(panels, openArea()))
        findPanels(panels, nullptr);
    return panels;
}

const SPanels& thePanels()
{
    static const SPanels cPanels = openPanels();
    return cPanels;
}

} // namespace

SBoardPanel& board_panel()
{
    return *thePanels().board;
}

SDrivePanel& board_drive(int slot)
{
    return *thePanels().drives[slot];
}
