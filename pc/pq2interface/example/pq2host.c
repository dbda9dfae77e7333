/* A host program from start to end:  pq2host -nogui -ip ADDRESS */
#include "PQ2_Interface.h"

#include <stdio.h>
#include <stdlib.h>

enum { X = 0, Y = 1, STAGE = 1 << X | 1 << Y, DRIVES = 4, ALL_DRIVES = (1 << DRIVES) - 1 };
enum { MACHINE_STOP = 280 };

static void tellWhatStops(void)
{
    char text[256];
    uint16_t causes = 0;
    int isOver = 1;

    PQ2_readObject(0, 0x3805, 0, sizeof causes, &causes);
    if (causes & 0x4000) {
        printf("\n   an input stops the machine: is the door open?");
        isOver = 0;
    }
    for (uint16_t drive = 0; drive < DRIVES; ++drive) {
        uint32_t fault = 0; /* its own: PQ2_getError may know only of the stop */
        PQ2_readObject(drive, 0x0D41, 0, sizeof fault, &fault);
        if (fault != 0) {
            PQ2_getErrorMessageU8(fault, text);
            printf("\n   drive %u has fault %u: %s", drive, (unsigned)fault, text);
            isOver = 0;
        }
    }
    if (isOver)
        printf("\n   it is over: the door was open, or this host was silent for longer than HEART_BEAT_TIME_ms");
}

static void check(const char* step, int result)
{
    char text[256];
    if (result <= 1 && PQ2_isFaulty(STAGE) == 1) /* a faulty drive knows more than 0 or 1 */
        result = PQ2_getError(X) ? PQ2_getError(X) : PQ2_getError(Y);
    else if (result == PQ2_PENDING) /* has the number of a drive's error, but isn't one */
        result = PQ2_BUSY;
    PQ2_getErrorMessageU8(result, text);
    printf("\n== %s: %s", step, result == PQ2_OK ? "done" : text);
    if (result == MACHINE_STOP)
        tellWhatStops();
    if (result != PQ2_OK) {
        PQ2_releaseLibrary();
        exit(EXIT_FAILURE);
    }
}

/* A stop lasts until all drives are reset in one call, also one from before, when the controller heard no host. */
static void connectToMachine(void)
{
    const int result = PQ2_connect(NULL);
    uint8_t control = 0;

    PQ2_cancelCommand(ALL_DRIVES);
    PQ2_resetFault(ALL_DRIVES);
    check("connect", result);
    PQ2_readObject(0, 0x1310, 0, sizeof control, &control);
    printf("\n== the machine stop is %s", control & 0x40 ? "armed" : "NOT armed: an open door stops nothing");
}

static void showPosition(void)
{
    double x = 0, y = 0;
    PQ2_getPosition(X, &x);
    PQ2_getPosition(Y, &y);
    printf("\n== the stage is at %.2f, %.2f", x, y);
}

/* Four lines from (10, 10) to (10, 20), 1 mm apart. */
static void runMeander(void)
{
    const struct {
        double x0, y0, x1, y1, step, largeStep;
        uint32_t lines, linesInGroup, reserved[2];
    } area = { 10, 10, 10, 20, 1, 1, 4, 4, { 0, 0 } };
    const double limits[7] = { 50, 50, 1000, 1000, 1e5, 1e5 }; /* velocity, acceleration and jerk of X and Y */
    const uint8_t parameters[64] = { X };                      /* the drive that steps; no options */

    check("area", PQ2_setExposureParameter(0, &area));
    check("limits", PQ2_setProfileParameter(0, limits));
    check("parameters", PQ2_setMeanderParameter(0, parameters));
    check("start", PQ2_startMeanderCommand(Y));
    PQ2_waitCommandReady(1 << Y);
    check("meander", PQ2_waitPosition(STAGE));
}

int main(int argc, char** argv)
{
    uint32_t drives = 0;

    PQ2_initializeLibrary(argc, argv, NULL, NULL, 0, 0);
    connectToMachine();
    check("power on", PQ2_enableVoltage(STAGE, 1));
    check("home", PQ2_doHoming(STAGE));
    check("position", PQ2_goPosition(X, 5.0));
    check("vector", PQ2_goVector(X, Y, 10.0, 7.5));
    showPosition();
    runMeander();
    showPosition();

    check("set output 5", PQ2_setOutputs(5, 1, 1, 0));
    printf("\n== inputs 0 to 7 are 0x%02x", (unsigned)PQ2_getInputs(0, 8));
    check("read an object", PQ2_readObject(0, 0x0105, 0, sizeof drives, &drives));
    printf("\n== the type plate names %u drives", drives);
    check("power off", PQ2_enableVoltage(STAGE, 0));
    PQ2_releaseLibrary();
    printf("\n");
    return EXIT_SUCCESS;
}
