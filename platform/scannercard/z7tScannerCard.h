// The scanner cards of the PC and their driver library, simulated. A card has two lists of commands for mirrors and
// laser: one runs while the other is written. Cards are numbered from 1; every function is safe from all threads.
//
// A list takes its time: 10 µs for each jump, and the time for which the laser is on. No call reports a failure, as
// with a real card, but the simulated one keeps a record of what it was asked wrongly, and of every shot.
#pragma once

#include "NTypes.h"

#include <functional>
#include <string>
#include <vector>

constexpr u32 cScannerCards = 6;
constexpr i32 cScannerReach = 1 << 19; // bits that a mirror turns to either side: 50 mm at the usual scale

enum EScannerSignal : u32 { eScannerMirrorX = 7, eScannerMirrorY = 8 };

struct SScannerPlace {
    i32 x, y; // bits
};

struct SScannerShot {
    i32 x, y;   // bits
    u32 period; // 10 µs
};

#pragma GCC visibility push(default)
extern "C" {

// The status is 0 while no list runs; the position is the number of commands that the last list has done.
void n_get_status(u32 card, u32* status, u32* position);

// Writing list 1 or 2: open it, add commands, close it.
void n_set_start_list_pos(u32 card, u32 list, u32 position);
void n_activate_fly_2d(u32 card, double scaleX, double scaleY); // bits for each count of the stage's encoders
void n_jump_abs(u32 card, i32 x, i32 y);                        // bits
void n_laser_on_list(u32 card, u32 period);                     // 10 µs
void n_set_end_of_list(u32 card);

void n_execute_list(u32 card, u32 list);

void n_get_encoder(u32 card, i32* encoder0, i32* encoder1);
i32 n_get_value(u32 card, u32 signal); // an EScannerSignal; 0 for all others

// Stops what runs and forgets the lists. The records below stay.
void free_rtc5_dll();

} // extern "C"

// --- For whoever plays the machine ---

// Where the shots since the last call fell, in that order; of a long time only the last million. Within the mirrors'
// reach of the stage the fly correction is taken as perfect; a shot at a place beyond it falls on the edge of the field.
std::vector<SScannerShot> scannercard_takeShots(u32 card);

// Tells the card where the stage really carries its scanner; without this every place is within reach. The function is
// asked for each shot, in the first call to the card after it, and must not call a card itself.
void scannercard_mount(u32 card, std::function<SScannerPlace()> stage);

// The calls that the cards refused since the last call, the first hundred of them.
std::vector<std::string> scannercard_takeErrors();

void scannercard_setEncoders(u32 card, i32 encoder0, i32 encoder1);

#pragma GCC visibility pop
