// The simulated EtherCAT bus, for whoever plays the machine. `scripts/simulated_bus.xml` is what a scan finds:
//
//   position                          outputs                          inputs
//   0  distance sensor                0x3101:1 (32 bits)               0x3001:1 (32), follows an axis
//   1  analogue module                0x7000:1, 2 (16 each)            0x6000:1 (32)
//   2  input terminal, a PDO each     -                                0x6000:1, 0x6010:1 (1 each)
//   3  output terminal                0x7000:1 to 8 (1 each)           -
//   4  measuring terminal             -                                0x6000:1, 2, 3, 5, 7, 15, 16 (status), 17 (16)
//   5  junction                       -                                -
//   6  counter, inputs listed first   0x7000:1 (32)                    0x6000:1 (4), 2 (8), 3 (24), 4 (32)
//   7  valve island                   0x7000:1, 2 (1 each), 3 (8)      0x6000:1 (8)
//
// By SDO every slave also has its identity, 0x1018:1 and 2, and a setting that can be written, 0x8000:1 (32 bits each).
#pragma once

#include "NTypes.h"
#include "z7Export.h"

#include <atomic>
#include <cstddef>

constexpr u16 cEtherCatSlaves = 8;
constexpr u32 cEtherCatSlaveValues = 8;

struct SEtherCatSlavePanel {
    std::atomic<u32> isPulled;                      //  0: 1: it doesn't answer; the others keep their positions
    std::atomic<u32> setting;                       //  4
    std::atomic<u32> inputs[cEtherCatSlaveValues];  //  8: in the order of the table above
    std::atomic<u32> outputs[cEtherCatSlaveValues]; // 40: as the slave has taken them; 0 unless it operates
};

// It works at once and lasts until the machine is switched off. It lies in block 1 of the shared memory "ECBUS". Programs
// use ethercat_panel(), persons the tool: "panel ethercat" shows the bus, "panel slave 1 isPulled 1" pulls a slave.
struct SEtherCatPanel {
    std::atomic<u32> linkIsDown; // 0

    // The distance sensor shows how far its axis is below the focus, in 10 nm: (focusPosition - position) × 10.
    std::atomic<u32> sensorSlot;    // 4: of the drive (z7tDrives.h), at first that of drive 2; none: inputs[0] holds
    std::atomic<i32> focusPosition; // 8: in the increments of the axis, 0.1 µm

    u32 reserved12;
    SEtherCatSlavePanel slaves[cEtherCatSlaves]; // 16
};
static_assert(sizeof(SEtherCatSlavePanel) == 72 && offsetof(SEtherCatSlavePanel, outputs) == 40);
static_assert(sizeof(SEtherCatPanel) == 592 && offsetof(SEtherCatPanel, slaves) == 16);

Z7_EXPORT SEtherCatPanel& ethercat_panel();
