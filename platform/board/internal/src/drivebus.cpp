#include "drivebus.h"

#include "z7tBoard.h"
#include "z7tShm.h"

namespace {

// Block 3. Starting and stopping, the controller clears it; the next exchange brings the inputs back.
struct SInputImage {
    u32 state;
    u32 inputs[4];
    u32 unused[4];
    u32 localInputs;
    u32 unused2;
};
static_assert(sizeof(SInputImage) == 44 && offsetof(SInputImage, localInputs) == 36);

std::atomic<SInputImage*> inputImage { nullptr };

} // namespace

void findBusImages()
{
    void* area = shm_getHandleByName("ZFBUS4");
    inputImage = area ? static_cast<SInputImage*>(shmMu_findBlock(area, 3, sizeof(SInputImage))) : nullptr;
}

void exchangeBusImages()
{
    SInputImage* image = inputImage;
    if (image == nullptr)
        return;
    const SBoardPanel& panel = board_panel();
    for (int i = 0; i < 4; ++i)
        image->inputs[i] = panel.inputs[i];
    image->localInputs = panel.localInputs;
}
