// One exchange of the drive bus between its nodes and their images.
#include "drivebus.h"

#include "CSimulatedDrive.h"
#include "z7tBoard.h"
#include "z7tShm.h"

#include <algorithm>
#include <vector>

namespace {

// Starting and stopping, the controller clears all four images; the next exchange brings the inputs back.
struct SDriveOutputImage {
    SToDrive drives[cBusSlots];
};
struct SDriveInputImage {
    u32 head;
    SFromDrive drives[cBusSlots];
};
struct SInputImage {
    u32 state;
    u32 inputs[4];
    u32 unused[4];
    u32 localInputs;
    u32 unused2;
};
struct SOutputImage {
    u32 outputs[4];
    u32 unused[4];
    u32 localOutputs;
    u32 unused2[2];
};
static_assert(sizeof(SDriveOutputImage) == 384 && sizeof(SDriveInputImage) == 388);
static_assert(sizeof(SInputImage) == 44 && offsetof(SInputImage, localInputs) == 36);
static_assert(sizeof(SOutputImage) == 44 && offsetof(SOutputImage, localOutputs) == 32);

std::atomic<const SDriveOutputImage*> driveOutputImage { nullptr };
std::atomic<SDriveInputImage*> driveInputImage { nullptr };
std::atomic<SInputImage*> inputImage { nullptr };
std::atomic<const SOutputImage*> outputImage { nullptr };

// Never deleted: the board beats until the process is gone.
std::vector<CSimulatedDrive>& drives = *new std::vector<CSimulatedDrive>;

template<typename Image>
void find(std::atomic<Image*>& image, void* area, u32 block)
{
    image = area ? static_cast<Image*>(shmMu_findBlock(area, block, sizeof(Image))) : nullptr;
}

void exchangeDrives()
{
    const SDriveOutputImage* from = driveOutputImage;
    SDriveInputImage* to = driveInputImage;
    if (from == nullptr || to == nullptr)
        return;
    for (size_t slot = 0; slot < drives.size(); ++slot)
        drives[slot].exchange(from->drives[slot], to->drives[slot]);
}

void sendInputs(const SBoardPanel& panel)
{
    SInputImage* image = inputImage;
    if (image == nullptr)
        return;
    u32 inputs[4];
    std::copy(std::begin(panel.inputs), std::end(panel.inputs), inputs);
    for (const CSimulatedDrive& drive : drives)
        drive.addCam(inputs);
    std::copy(std::begin(inputs), std::end(inputs), image->inputs);
    image->localInputs = panel.localInputs;
}

void showOutputs(SBoardPanel& panel, const SOutputImage& image)
{
    for (int i = 0; i < 4; ++i)
        panel.outputs[i].store(image.outputs[i], std::memory_order_relaxed);
    panel.localOutputs.store(image.localOutputs, std::memory_order_relaxed);
}

} // namespace

void powerOnDrives()
{
    for (int slot = 0; slot < cBusSlots; ++slot)
        drives.emplace_back(slot);
}

void findBusImages()
{
    void* area = shm_getHandleByName("ZFBUS4");
    find(driveOutputImage, area, 1);
    find(driveInputImage, area, 2);
    find(inputImage, area, 3);
    find(outputImage, area, 4);
}

void exchangeBusImages()
{
    exchangeDrives();
    sendInputs(board_panel());
    if (const SOutputImage* image = outputImage)
        showOutputs(board_panel(), *image);
}

void dropOutputs()
{
    showOutputs(board_panel(), {});
}
