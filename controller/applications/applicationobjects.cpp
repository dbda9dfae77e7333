// The objects of block "APPLICATION". Some drive objects have the same indices; the later one in the dictionary wins.
#include "application.h"
#include "commandline.h"
#include "drivedataobjects.h"
#include "log.h"
#include "objectwriter.h"

namespace NApplication {

namespace {

using NShMem::end;
using NShMem::group;

// `test_set` is shown like the first flags of a drive.
constexpr struct TestBits {
    NShMem::BitName names[30] {};

    constexpr TestBits()
    {
        for (size_t bit = 0; bit < std::size(names); ++bit)
            names[bit] = TG::cDriveFlagBits[bit];
    }
} testBits;
static_assert(testBits.names[29].position == 29);

constexpr NShMem::Row cObjects[] = {
    group("APPLICATION"),
    NShMem::dimension(sizeof(tsAplData), TG::cMaxDrives),
    group("GENERAL"),
    Z7_OBJECT(0x00, UNIT_U32, tsAplData, Version),
    Z7_OBJECT(0x01, UNIT_U16, tsAplData, State),
    Z7_OBJECT(0x02, UNIT_U16, tsAplData, Drive),
    Z7_OBJECT(0x03, UNIT_I64, tsAplData, runtime),
    Z7_OBJECT(0x04, UNIT_I64, tsAplData, test_set).with(testBits.names),
    end(),
    group("TEST"),
    Z7_OBJECT(0x05, UNIT_S_INC_32x32, tsAplData, s_dest),
    Z7_OBJECT(0x06, UNIT_V_INC_PER_SAMPLE_32x32, tsAplData, v_dest),
    Z7_OBJECT(0x07, UNIT_S_INC_32x32, tsAplData, ds_master),
    Z7_OBJECT(0x08, UNIT_S_INC_32x32, tsAplData, ds_slave),
    end(),
    group("ARC"),
    Z7_OBJECT(0x09, UNIT_S_INC_32x32, tsAplData, s_diameter),
    Z7_OBJECT(0x0A, UNIT_I64, tsAplData, phi_start),
    Z7_OBJECT(0x0B, UNIT_I64, tsAplData, phi_end),
    Z7_OBJECT(0x0C, UNIT_U8, tsAplData, clockwize),
    end(),
    group("GEAR"),
    Z7_OBJECT(0x0D, UNIT_S_INC_32x32, tsAplData, gear_m_periode),
    Z7_OBJECT(0x0E, UNIT_S_INC_32x32, tsAplData, gear_s_periode),
    end(),
    group("ROUTING"),
    Z7_OBJECT(0x0F, UNIT_V_INC_PER_SAMPLE_32x32, tsAplData, v_routing),
    Z7_OBJECT(0x10, UNIT_V_INC_PER_SAMPLE_32x32, tsAplData, v_z_dip),
    end(),
    group("DRILL"),
    Z7_OBJECT(0x11, UNIT_S_INC_32x32, tsAplData, s_depth),
    Z7_OBJECT(0x12, UNIT_V_INC_PER_SAMPLE_32x32, tsAplData, v_feed),
    Z7_OBJECT(0x13, UNIT_V_INC_PER_SAMPLE_32x32, tsAplData, v_retract),
    Z7_OBJECT(0x14, UNIT_T_SAMPLE, tsAplData, t_dwell),
    end(),
    group("SOCKET"),
    Z7_OBJECT(0x15, UNIT_S_INC_32x32, tsAplData, ds_socket_x),
    Z7_OBJECT(0x16, UNIT_S_INC_32x32, tsAplData, ds_socket_y),
    Z7_OBJECT(0x17, UNIT_U32, tsAplData, n_steps_x),
    Z7_OBJECT(0x18, UNIT_U32, tsAplData, n_steps_y),
    end(),
    group("MEANDER"),
    Z7_OBJECT(0x19, UNIT_S_INC_32x32, tsAplData, ds_meander_x),
    Z7_OBJECT(0x1A, UNIT_S_INC_32x32, tsAplData, ds_meander_y),
    Z7_OBJECT(0x1B, UNIT_S_INC_32x32, tsAplData, s_depth_meander),
    Z7_OBJECT(0x1C, UNIT_V_INC_PER_SAMPLE_32x32, tsAplData, v_feed_meander),
    Z7_OBJECT(0x1D, UNIT_U32, tsAplData, n_steps_meander_x),
    Z7_OBJECT(0x1E, UNIT_U32, tsAplData, n_steps_meander_y),
    end(),
    end(),
    end(), // APPLICATION
};
static_assert(NShMem::isSound(cObjects, sizeof(tsAplData) * TG::cMaxDrives));

} // namespace

u32 writeObjectDictionary(CCreateObjectDictionary*, u32 base)
{
    Log::trace(NCmdLine::cDebugInformation, "\nI: APPLICATION, writing object dictionary");
    NShMem::writeBlock(NShMem::eBlock_Application, cObjects, base);
    return 0;
}

} // namespace NApplication
