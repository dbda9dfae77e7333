// The figures that the applications cut and drill. A position of Z that is 0 is up.
#pragma once

#include "sequence.h"

namespace NApplication {

u32 doZ(int drive, i64 target, i64 velocity); // a velocity that isn't 0 stays in the drive's profile

// From where X and Y stand, by the angles and the direction of the application's record. The arc takes its size in the
// unit of `unitDrive`. Returns as waitForXAndY does.
u32 doArc(i64 radius, u16 unitDrive, i64 velocity, int tool = cX);

// The two fields begin where X and Y stand, move only while the start input is on, and end at the first error.
//
//   meander, 2 lines   <---------+     sockets, 2 rows of 3   ^
//                                |                            o--o--o
//                      +---------+                                  | dy
//                      | dy   dx                              o--o--o
//                    start                                  start  dx
u32 doMeander(i64 dx, i64 dy, int lines, i64 vx, int zDrive); // after an error Z stays down
void doSocked(Sequence& steps, int perRow, int rows, i64 dx, i64 dy, i64 depth, i64 dwell, int zDrive);

// Ten times: ten holes outwards, `s_dest` apart, and nine back in a second row. `drill` makes one hole.
void drillPattern(Sequence& steps, int xDrive, void (*drill)(Sequence&));

} // namespace NApplication
