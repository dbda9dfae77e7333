// The host's commands for the encoder emulation, with which a drive tells the scanner cards how the stage moves.
#include "DriveSteps.h"
#include "Fill.h"

#include <cmath>

using namespace NLxc40;

namespace {

constexpr double cPmPerUm = 1000000;
constexpr double cUmPerMm = 1000;

SCommand encoderCommand(u8 mode, double p1, double p2 = 0, double p3 = 0)
{
    return { eCMD_setEncoderEmulationParameter, mode, p1, p2, p3 };
}

int startMode(u16 drive, u8 mode, double p1, double p2 = 0, double p3 = 0)
{
    const SCommand command = encoderCommand(mode, std::round(p1), std::round(p2), std::round(p3));
    const int refused = admit(drive, command);
    return asBusy(refused ? refused : startCommand(setOf(drive), command, setOf(drive)));
}

// The pixels of an area have a unit of the drive's own, of which its resolution make 100 nm. Without that nothing is
// sent: a guess could be wrong by a factor of 1000.
int readPixelUnitsPerUm(u16 drive, double& units)
{
    if (const int refused = checkDrive(drive))
        return refused;
    i64 resolution = 0;
    const int failure = PQ2_readObject(drive, eOBJ_PixelResolution, 0, sizeof resolution, &resolution);
    units = double(resolution) * cUnitsPerMm / cUmPerMm;
    return failure;
}

SCommand emulationCommand(u16 subMode, double pixelUnitsPerUm, double a, double b, double c)
{
    const u8 mode = u8(subMode);
    switch (subMode) {
    case 0:
    case 2:
        return encoderCommand(mode, a * pixelUnitsPerUm + 0.5, b * cUnitsPerMm + 0.5, c * cUnitsPerMm + 0.5);
    case 1:
    case 3:
        return encoderCommand(mode, a, b, c);
    case 4:
        return encoderCommand(mode, a);
    default:
        return encoderCommand(mode, NAN); // doesn't fit
    }
}

void logParameters(u16 drive, const tsPDO_SPT_DRV& record)
{
    const QByteArray line =
        fill("\nPQ2_setCommandParameter. drive[%1], (cmd: %2, p0: %3, p1: %4, p2: %5, p3: %6)", drive, record.Command,
             record.Parameter_0, record.Parameter_1, record.Parameter_2, record.Parameter_3)
            .toLatin1();
    PQ2_log8(eInformation, line.constData());
    print("%s", line.constData());
}

} // namespace

int PQ2_start_Mode0_SetEncoderParameter(uint16_t drive, double a, double b, double c)
{
    double pixelUnitsPerUm = 0;
    if (const int failure = readPixelUnitsPerUm(drive, pixelUnitsPerUm))
        return failure;
    return startMode(drive, 0, a * pixelUnitsPerUm, b * cUnitsPerMm, c * cUnitsPerMm);
}

int PQ2_start_Mode1_SetEncoderParameter(uint16_t drive, int32_t a, int32_t b, int32_t c)
{
    return startMode(drive, 1, a, b, c);
}

int PQ2_start_Mode2_SetEncoderParameter(uint16_t drive, double a)
{
    return startMode(drive, 2, a, a); // the controller reads the first
}

int PQ2_start_Mode3_SetEncoderParameter(uint16_t drive, double a)
{
    return startMode(drive, 3, 0, a);
}

int PQ2_start_Mode4_SetEncoderParameter(uint16_t drive, uint16_t a)
{
    return startMode(drive, 4, a);
}

int PQ2_start_Mode5_SetEncoderParameter(uint16_t drive, double a, double b, double c)
{
    return startMode(drive, 5, a * cPmPerUm, b * cPmPerUm, c * cPmPerUm);
}

int PQ2_start_Mode6_SetEncoderParameter(uint16_t drive, double a)
{
    return startMode(drive, 6, a * cUnitsPerMm);
}

int PQ2_setEncEmulation(uint16_t drive, uint16_t subMode, double a, double b, double c)
{
    clearLastMessage();
    double pixelUnitsPerUm = cPmPerUm;
    if (const int failure = subMode == 0 ? readPixelUnitsPerUm(drive, pixelUnitsPerUm) : 0)
        return failure;
    const SCommand command = emulationCommand(subMode, pixelUnitsPerUm, a, b, c);
    if (const int refused = admit(drive, command))
        return asBusy(refused);
    logParameters(drive, command.record());
    const int result = asBusy(startAndWait(setOf(drive), command, setOf(drive)));
    showMessage(eInformation, fill("PQ2_setEncoder[%1]: PulsWidth: %2 [um]", drive, a));
    return result;
}

double PQ2_getEncoderScale()
{
    return cEncoderScale;
}
