// The panel in shared memory, so that other processes reach it too.
#include "z7tBoard.h"
#include "z7tShm.h"

#include <new>

namespace {

constexpr const char* areaName = "BOARD";
constexpr u32 blockId = 1;
constexpr u32 closedContacts = 0x07070707;
constexpr u64 usualSerialNumber = 0x0000047100001001;

SBoardPanel* newPanel(void* memory)
{
    SBoardPanel* panel = new (memory) SBoardPanel {};
    panel->inputs[0] = closedContacts;
    panel->localInputs = closedContacts & 0xFF;
    panel->links = 0xFFFFFF;
    panel->serialNumber = usualSerialNumber;
    return panel;
}

SBoardPanel* findPanel()
{
    void* area = shmMu_initialize(areaName, sizeof(SBoardPanel) + getShmBlockHdrSize(), SHM_ALLOC_PERSISTANT);
    if (area == nullptr)
        return nullptr;
    if (void* memory = shmMu_allocBlock(area, blockId, sizeof(SBoardPanel)))
        return newPanel(memory);
    return static_cast<SBoardPanel*>(shmMu_probeBlock(area, blockId, sizeof(SBoardPanel)));
}

SBoardPanel* openPanel()
{
    if (SBoardPanel* panel = findPanel())
        return panel;
    shm_remove(areaName); // left by another version of this program
    if (SBoardPanel* panel = findPanel())
        return panel;
    return newPanel(::operator new(sizeof(SBoardPanel))); // for this process alone
}

} // namespace

SBoardPanel& board_panel()
{
    static SBoardPanel& panel = *openPanel();
    return panel;
}
