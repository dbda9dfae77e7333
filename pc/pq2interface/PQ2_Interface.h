/* The machine interface library: with these functions a host program connects to the controller, moves the stage and
 * drills a product. Plain C; link with -lz7ePQ2_Interface.
 *
 * A result is a message number unless its line says otherwise: PQ2_OK, one of those below, or the error of a drive.
 * `drive` is a number from 0, `drives` a set with a bit for each. Lengths are in mm, velocities in mm/s, accelerations
 * in mm/s²; they reach the controller cut to 0.0001. Whatever concerns drives answers PQ2_NO_CONNECTION while the
 * library is offline and PQ2_ILLEGAL_DRIVE for a drive that isn't configured, also where the result is a set or a flag.
 * All functions may be called from any thread. */
#ifndef PQ2_INTERFACE_H
#define PQ2_INTERFACE_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

typedef uint16_t tPQ2_u16;
typedef double tPQ2_f64;

enum {
    PQ2_OK = 0,
    PQ2_PENDING = 1,       /* the drive's last command hasn't ended; nothing was sent */
    PQ2_WRONG_VALUE = 266, /* out of range, not finite, or a null pointer; nothing was sent */
    PQ2_NOT_CALIBRATED = 320,
    PQ2_ILLEGAL_DRIVE = 326,
    PQ2_OUT_OF_LIMITS = 340, /* there is no such mode or parameter set */
    PQ2_POWER_STAGE_OFF = 346,
    PQ2_NO_CONNECTION = 1027, /* a command that was on its way may or may not have arrived */
    PQ2_TIME_OUT = 1028,      /* the command runs on */
    PQ2_NOT_IN_POSITION = 1029,
    PQ2_BUSY = 1030 /* as PQ2_PENDING, from meander, jump cut, focus control and encoder emulation */
};

/* --- Life and connection --- */

/* Reads the configuration below "$PUBLIC/QN_AG/PQ2/" (without PUBLIC: in the user's data directory) and builds the
 * test window. The arguments "-gui", "-nogui" and "-ip ADDRESS" count, and are remembered. `dataPath` (may be null) is
 * the first directory for drill files; `gui` not 0 shows the window, 0 leaves it as it was last time (at first: shown);
 * `cncType` not 0 replaces the configured one (1: laser system). */
int PQ2_initializeLibrary(int argc, char** argv, void* ignored, const char* dataPath, uint8_t gui, int8_t cncType);
/* Saves the configuration and ends a production, all waits and all threads. Not from inside a callback. The end of
 * the program does the same. */
int PQ2_releaseLibrary(void);
/* To a dotted IPv4 address, or with null to the configured one. Takes 4 s. Whatever the result, the library goes on
 * trying, and comes back by itself after a lost connection, with the outputs and scales that the controller has then. */
int PQ2_connect(const char* ipAddress);
int PQ2_disconnect(void);          /* offline until the next PQ2_connect */
int PQ2_setCycleTime(uint16_t ms); /* the pause between two exchanges in the background; at first 100 */
/* Which drive records and whether the header are deselected; the controller only stores the two bytes. */
int PQ2_configure_SPT_PDO(uint8_t first, uint8_t second);
int PQ2_adaptGui(uint16_t mode); /* mode 0: the window's plot takes working area and meander from the controller */

/* --- Drive commands. "Waits" means: for the acknowledgement, 35 s at most. A command that the controller refuses is
 * acknowledged too: PQ2_isFaulty and PQ2_getError tell. "For idle drives" means: a busy one may break off what it is
 * doing and never start the command, though the answer is 0. Ask PQ2_isCommandBusy first. --- */

/* Waits; 1 when a drive is faulty afterwards. Also 1 when one is busy: then nothing was sent, not even an "off", so
 * call PQ2_cancelCommand first. PQ2_startPositioningJL keeps its drive busy, even at the target. Whatever was asked for
 * before an "off", or before a fault reaction began that switches the drive off, neither switches it on nor homes it:
 * 279. */
int PQ2_enableVoltage(uint16_t drives, uint8_t on);
/* The same; of a gantry, name only the master. Velocity, acceleration and jerk become those of "user.xml" again. */
int PQ2_doHoming(uint16_t drives);
int PQ2_resetFault(uint16_t drives); /* waits; for idle drives. After a machine stop (280): all, in one call */

int PQ2_setTargetVelocity(uint16_t drive, double velocity);            /* at least 0.0002; waits */
int PQ2_setAcceleration(uint16_t drive, double acceleration);          /* at least 0.1; waits */
int PQ2_setPositionLimits(uint16_t drive, double low, double high);    /* equal ones are none; waits */
int PQ2_setPositionWindow(uint16_t drive, double window, double time); /* the time has no effect; waits */
int PQ2_setHomingOffset(uint16_t drive, double offset);                /* waits */
int PQ2_setVelocityScale(uint16_t percent);                            /* 10 to 120, others are ignored */
int PQ2_setAccelerationScale(uint16_t percent);                        /* the same */
int PQ2_setJerkScale(uint16_t percent);                                /* the same */
/* In mm/s² per cycle of 500 µs, at the controller's default J_FACTOR: 400 gives 800,000 mm/s³. At least 0.1; waits. */
int PQ2_setJerk(uint16_t drive, double jerk);

int PQ2_goPosition(uint16_t drive, double position);                        /* 0: there or cancelled; or its error */
int PQ2_startPositioning(uint16_t drive, double position, double velocity); /* velocity 0: the target velocity */
/* Jerk-limited positioning runs until it is cancelled. The first waits for that, and answers 0 or the error that has
 * refused or ended the move; the second also steers it while it runs, and else is for idle drives. Asked for again, it
 * sends a drive back that another command has moved since, but does nothing while that or any job still runs, or while
 * any drive is being cancelled. */
int PQ2_goPositionJL(uint16_t drive, double position, double velocity);
int PQ2_startPositioningJL(uint16_t drive, double position, double velocity); /* a faulty drive's error, if any */
/* Two drives on a straight line. The first answers 0 when both are at their targets, else the error of `drive`,
 * PQ2_POWER_STAGE_OFF, PQ2_NOT_CALIBRATED or PQ2_NOT_IN_POSITION; the others return at once. */
int PQ2_goVector(uint16_t drive, uint16_t second, double position, double position2);
int PQ2_startVector(uint16_t drive, uint16_t second, double position, double position2);
int PQ2_startVectorV(uint16_t drive, uint16_t second, double position, double position2, double velocity);

int PQ2_startMeanderCommand(uint16_t drive); /* with the four parameter blocks below; `drive` runs along the lines */
int PQ2_startJumpCutCommand(uint16_t drive); /* 1 when the drive is faulty */
int PQ2_stopJumpCutCommand(uint16_t drive);  /* waits */
int PQ2_startFocusControlCommand(uint16_t drive, uint8_t device, double value); /* EtherCAT device; 1 when faulty */
int PQ2_stopFocusControlCommand(uint16_t drives);                               /* waits */

/* Any command of the controller, with its parameters as they are; returns at once; for idle drives. Positions are in
 * 100 nm, but the limits of the focus control (code 40) in nm. */
int PQ2_startCommandWithParams(uint16_t drives, uint8_t code, uint8_t p0, int32_t p1, int32_t p2, int32_t p3);
int PQ2_cancelCommand(uint16_t drives); /* ends the running commands; waits */

/* --- Waiting. A drive is in position when it is where its last command has sent it. --- */

uint16_t PQ2_waitCommandReady(uint16_t drives); /* without time-out; the set of those that aren't faulty */
int PQ2_waitPosition(uint16_t drives);          /* until each has acknowledged and is in position or faulty */
int PQ2_waitPositionWindow(uint16_t drives);    /* until each is in position or faulty, 35 s at most */
int PQ2_setCommandTimeOut(int ms);              /* of PQ2_waitPosition; at least 35000 */

/* --- The drives as the last exchange showed them --- */

uint16_t PQ2_isCommandBusy(uint16_t drives);           /* the set of those whose command hasn't ended */
int PQ2_isInPosition(uint16_t drives);                 /* 0 when all are, else PQ2_NOT_IN_POSITION */
int PQ2_isCalibrated(uint16_t drives);                 /* 0 when all are, else PQ2_NOT_CALIBRATED */
int PQ2_isTurnedOn(uint16_t drives);                   /* 0 when all are, else PQ2_POWER_STAGE_OFF */
int PQ2_isFaulty(uint16_t drives);                     /* 1 when one is, else 0 */
uint16_t PQ2_getError(uint16_t drive);                 /* the message number of its fault, else 0 */
int PQ2_getPosition(uint16_t drive, double* position); /* the actual one */
int PQ2_getResult(uint16_t drive, int32_t* result);    /* the first result word of the last command */
int PQ2_getResult2(uint16_t drive, int32_t* result);   /* the second */

/* --- Digital inputs and outputs, 64 of each: `count` bits from number `first`. Output 0 blinks as the controller's sign
 * of life, before any host connects and whatever a host writes, until RESERVED_OUTPUTS_MASK in "user.xml" is 0: wire no
 * shutter there. --- */

/* At most 32 bits; 0 before PQ2_connect or outside the range. Beware: after a failed exchange the value is 1027. */
uint64_t PQ2_getInputs(int first, int count);
uint64_t PQ2_getOutputs(int first, int count);                         /* the same, as the controller drives them */
int PQ2_setOutputs(int first, int count, uint32_t low, uint32_t high); /* to the lowest bits of high:low */

/* --- Objects of the controller. Every failure of a transfer is PQ2_NO_CONNECTION. --- */

/* `subId` is 0 or a drive, `subIndex` an offset and `length` a size in bytes. */
int PQ2_readObject(uint16_t subId, uint32_t index, uint16_t subIndex, uint16_t length, void* buffer);
int PQ2_writeObject(uint16_t subId, uint32_t index, uint16_t subIndex, uint16_t length, const void* buffer);

/* The parameter blocks of the meander, in the controller's layout (NMeander.h). Only set 0 exists. */
int PQ2_getExposureParameter(uint16_t set, void* buffer); /* 64 bytes */
int PQ2_setExposureParameter(uint16_t set, const void* buffer);
int PQ2_getProfileParameter(uint16_t set, void* buffer); /* 56 bytes */
int PQ2_setProfileParameter(uint16_t set, const void* buffer);
int PQ2_getTriggerParameter(uint16_t set, void* buffer); /* 80 bytes */
int PQ2_setTriggerParameter(uint16_t set, const void* buffer);
int PQ2_getMeanderParameter(uint16_t set, void* buffer); /* 64 bytes */
int PQ2_setMeanderParameter(uint16_t set, const void* buffer);

int PQ2_getFocusControlFlags(uint16_t* flags); /* the bits eFD_BN_ of NLxc40Mailbox.h */
int PQ2_setFocusControlFlags(uint16_t flags);

/* --- Encoder emulation for the scanner cards. The modes return at once. A value that the drive can't hold is its
   error 25376: a pixel is 1 to 65,536 of its increments, a delay -341 to 341. --- */

/* A pulse for each pixel of a µm between b and c mm. The drive moves in front of this area. */
int PQ2_start_Mode0_SetEncoderParameter(uint16_t drive, double a, double b, double c);
/* On the way back the area lies a pixels further; b and c delay the pulses forwards and backwards. */
int PQ2_start_Mode1_SetEncoderParameter(uint16_t drive, int32_t a, int32_t b, int32_t c);
int PQ2_start_Mode2_SetEncoderParameter(uint16_t drive, double a);   /* a pulse every a pm (not µm), anywhere */
int PQ2_start_Mode3_SetEncoderParameter(uint16_t drive, double a);   /* pulses by the clock, with the delay a */
int PQ2_start_Mode4_SetEncoderParameter(uint16_t drive, uint16_t a); /* the drive's output mode */
/* Within a pixel of a µm the pulses are shifted by b µm forwards and c µm backwards. */
int PQ2_start_Mode5_SetEncoderParameter(uint16_t drive, double a, double b, double c);
/* Moves the area by a mm, until the next one is set up. After mode 1 it must be repeated. */
int PQ2_start_Mode6_SetEncoderParameter(uint16_t drive, double a);
/* Modes 0 to 4, and waits. As above, but the pixel of mode 2 is a µm, and the delay of mode 3 is b. */
int PQ2_setEncEmulation(uint16_t drive, uint16_t subMode, double a, double b, double c);
/* Scanner bits for each encoder count: 10.48576, whatever SCALE is configured. So a production's fly correction is only
 * right when X and Y give a pulse every 10485.76 / SCALE µm. PQ2_start_Mode2_SetEncoderParameter can set that, in pm;
 * mode 0 may round it. With 1 µm at a SCALE of 10400, a hole at 100 mm lies 0.8 mm off. */
double PQ2_getEncoderScale(void);

/* --- Production. A person loads the drill file in the test window, with the offset and angle entered by then;
 * meanwhile, and after a file that was refused, nothing starts. Drives 0 and 1 must be on and homed. In a pause and in
 * a tool change the host may use them: afterwards the stage goes back to where it was sent. It is a stage fault when
 * one is faulty, off, unhomed or busy with the host's command then, when Y leaves its course by 1 mm or X the mirrors'
 * reach of a hole of the stripe while it drills, when the stage stands still for 35 s while it is waited for, and when
 * an answer of the controller takes more than 0.2 s. A fault of a drive that isn't coupled to X or Y ends the production
 * only while the machine stop is armed (bit 6 of object 0x1310 is set); else all holes are drilled, and the message log
 * names the drive at the end. So it is with a focus control that loses the EtherCAT bus. A list that has started always
 * runs out. While the machine stop is armed, an abort first lets a vector arrive, and Y's homing or job end. --- */

enum { PQ2_IDLE, PQ2_RUNNING, PQ2_PAUSED };                                  /* program states */
enum { PQ2_CLEAR, PQ2_START, PQ2_PAUSE, PQ2_ABORT, PQ2_RESUME, PQ2_REWIND }; /* program commands and decisions */
enum { PQ2_STAGE_FAULT = 4, PQ2_WRONG_STATE = 5, PQ2_UNKNOWN_COMMAND = 6 };

#pragma pack(push, 4)
typedef struct {
    uint16_t defined; /* 1 when the drill file has this tool */
    uint16_t number;
    double diameter; /* as the drill file writes it */
    double unused12, unused20;
    double pulseTime; /* µs, cut to whole 10; the host sets it, at the latest in toolChange. 0 fires nothing */
    double unused36;
} tPQ2_Tool;
#pragma pack(pop)

/* Called in the thread of the production. Each may be null. */
typedef struct {
    int (*preprocessing)(uint16_t heads, uint32_t tools); /* before anything moves; not 0 refuses the start */
    /* 0: the product is finished; PQ2_STAGE_FAULT; PQ2_TIME_OUT; or the decision that ended it. Not called after
     * a refused start. The next start has to wait until the state is PQ2_IDLE. */
    int (*end)(uint32_t result);
    /* Asked again and again during a pause: 0 stays, PQ2_RESUME goes on, PQ2_REWIND begins anew, all else ends the
     * production. Without it the program commands PQ2_ABORT, PQ2_RESUME and PQ2_REWIND decide. */
    int (*userBreak)(void);
    int (*unused)(uint32_t value);
    int (*toolChange)(uint16_t head, uint16_t number, tPQ2_Tool* tool); /* while stage and laser rest */
    int (*newStripe)(void);                                             /* the stage is at its start */
} tPQ2_Callbacks;

int PQ2_installOemCallBackFunctions(const tPQ2_Callbacks* table); /* the table is copied */
/* 0, PQ2_WRONG_STATE or PQ2_UNKNOWN_COMMAND. A start without a loaded product, or with one that has no holes, ends at
 * once with 0. After a pause or an abort, up to two lists of holes are still fired. */
int PQ2_doProgramCommand(uint16_t command);
int PQ2_getProgramState(void);                  /* a program state */
int PQ2_setFlyVelocity(double velocity);        /* of the stage along a stripe, at most the V_MAX of Y */
uint16_t PQ2_getNumberOfHeads(void);            /* as configured */
tPQ2_Tool* PQ2_getToolParameter(uint16_t tool); /* to be changed in place; null from 128 on */

/* --- Texts. Buffers must hold the text and its closing zero; U16 is UTF-16, U8 the local code page. --- */

int PQ2_getErrorMessageU8(uint32_t number, char* buffer);      /* the text of a number, up to 255; its length */
int PQ2_getErrorMessageU16(uint32_t number, uint16_t* buffer); /* the same */
/* What the last failure was, up to 1023; its length. Empty after a move or a setting that the controller refused. */
int PQ2_getLastMessageU16(uint16_t* buffer);
const char* PQ2_getLastMessageU8(void); /* the same, valid until this thread asks again */
/* A line for each error flag of a scanner card, 300 bytes at most; without a flag the buffer stays as it is. */
int PQ2_getRTC5_ErrorFlagMessageU8(uint32_t flags, char* buffer);
void PQ2_log8(int level, const char* text);      /* to the window's message log, or without it to standard output */
void PQ2_log16(int level, const uint16_t* text); /* the same; level 0 is information, 3 an error */
extern uint16_t PQ2_MessageUtf16[1024];          /* a buffer for the host's own use */

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif

#endif
