// What the built-in applications work with: block 37 "APPLICATION" of area "GLOBAL". It has a record for each drive, and
// they use the first. PC tools change it while they run; a field that moves breaks those.
//
// Units are those of driveinitrecord.h. Fields lie at odd addresses: take them by value.
#pragma once

#include "machinerecords.h"

namespace NApplication {

enum EState : u16 {
    eWaitParameters = 1,
    eWaitPower = 2, // and for the start input. A host that writes it makes the drives switch on and home again.
    eRun = 3,       // the command-driven application has more, from here on
};

#pragma pack(push, 1)
struct tsAplData {
    u32 Version;
    u16 State;    // EState
    u16 Drive;    // of the command-driven application, which reads it at its start
    i64 runtime;  // ns that its last arc took
    i64 test_set; // the host's own

    i64 s_dest;
    i64 v_dest;
    i64 ds_master; // also the stroke of the axis tests
    i64 ds_slave;
    i64 gear_m_periode;
    i64 gear_s_periode;

    i64 s_diameter; // the arcs take it as their radius
    i64 phi_start;  // whole degrees
    i64 phi_end;
    u8 clockwize;
    i64 v_routing; // this and the following velocities: 0 is that of the drive's profile
    i64 v_z_dip;

    i64 s_depth;
    i64 v_feed;
    i64 v_retract;
    i64 t_dwell; // its lower half, as ms

    i64 ds_socket_x;
    i64 ds_socket_y;
    u32 n_steps_x;
    u32 n_steps_y;

    i64 ds_meander_x;
    i64 ds_meander_y;
    i64 s_depth_meander;
    i64 v_feed_meander;
    u32 n_steps_meander_x;
    u32 n_steps_meander_y;
};
#pragma pack(pop)

static_assert(sizeof(tsAplData) == 209);
static_assert(sizeof(tsAplData) * TG::cMaxDrives == NShMem::blockSize(NShMem::eBlock_Application));
static_assert(offsetof(tsAplData, s_dest) == 24 && offsetof(tsAplData, s_diameter) == 72);
static_assert(offsetof(tsAplData, v_routing) == 97 && offsetof(tsAplData, ds_socket_x) == 145);
static_assert(offsetof(tsAplData, ds_meander_x) == 169 && offsetof(tsAplData, n_steps_meander_y) == 205);

} // namespace NApplication
