// What the start makes of the parameters of drives and power supply.
#include "ProcessImage.h"
#include "TestFiles.h"
#include "driveunits.h"
#include "errorcodes.h"
#include "zfbus4.h"

#include <algorithm>

namespace {

double increments(i64 value)
{
    return static_cast<double>(value) / cIncrement;
}

using namespace TG;

// The records are packed, and gtest takes references: `+field` is a copy.
struct Parameters : ProcessImage {
    static void start(u16 drives, u32 missingBlock = NTypes::U32_MAX)
    {
        createBlocks(missingBlock);
        setParameter("MACHINE_CONFIG", "VX2_Drives", drives);
        initModule(nullptr);
    }
    template<typename Record>
    static bool isZero(const Record& record)
    {
        const auto* bytes = reinterpret_cast<const u8*>(&record);
        return std::all_of(bytes, bytes + sizeof record, [](u8 byte) { return byte == 0; });
    }
};

} // namespace

TEST_F(Parameters, GiveEveryDriveItsDefaultsAtBothStarts)
{
    start(3);
    for (const char* which : { "first start", "second start" }) {
        SCOPED_TRACE(which);
        const tsDriveData& drive = *getDriveDataPointer(2);
        EXPECT_EQ(+drive.CONF_DriveType, eDT_VX2);
        EXPECT_EQ(+drive.CONF_SlotNo, 4);
        EXPECT_NEAR(increments(drive.pg_s_dest_test), 8192, 1e-9);
        EXPECT_NEAR(increments(drive.pg_v_spt), 1024, 1e-9);
        EXPECT_NEAR(increments(drive.cal_Jerk), 0.5, 1e-9);
        EXPECT_NEAR(increments(drive.StdStop.stop_j_spt), 0.25, 1e-9);
        EXPECT_EQ(+drive.LowerPositionLimit, +drive.UpperPositionLimit) << "which is no limit";
        EXPECT_EQ(+drive.VelocityZeroWindowTime, 5);
        EXPECT_EQ(+drive.pg_t_delay, 1200);
        EXPECT_EQ(+drive.SG_JL_vs_scale, 1.0);
        EXPECT_EQ(+drive.MotorTypeFlag, 1);
        EXPECT_TRUE(isZero(*getDriveConfigDataPointer(3)));
        EXPECT_TRUE(isZero(*getDriveInitDataPointer(3)));
        EXPECT_TRUE(isZero(*getDriveDataPointer(3)));
        EXPECT_EQ(QString::fromUtf16(psUnits[7].UnitNames[66]), "m/s²");
        EXPECT_EQ(psUnits[7].UnitScale[127], 0x2000000u);
        EXPECT_EQ(restart(), 0u);
    }
    EXPECT_EQ(readFile("/QUILLON/param/parameter.xml").count(" Type="), 4096 + 3 * (4 + 62) + 1 + 11 + 2 * 18 + 6 + 1);
}

TEST_F(Parameters, AreConvertedWithTheUnitsOfTheirOwnDrive)
{
    setParameter<double>("UNITS\\DRIVE1", "SCALE66", 0.5);
    setParameter<double>("UNITS\\DRIVE1", "SCALE67", 0.25);
    setParameter<double>("DRIVES_INIT\\Drive1\\DEFAULTS", "pg_j_spt", 3.7);
    setParameter<double>("DRIVES_INIT\\Drive1\\LIMITS", "TargetJerk", 3.7);
    setParameter<double>("DRIVES_INIT\\Drive1\\QUICKSTOP", "stop_j_spt", -3.7);
    setParameter<double>("DRIVES_INIT\\Drive0\\LIMITS", "UpperPositionLimit", 200); // mm
    setParameter<double>("DRIVES_INIT\\Drive0\\LIMITS", "VelocityMax", 0.1);        // m/s
    setParameter<double>("DRIVES_INIT\\Drive0\\DEFAULTS", "pg_a_spt", 2);           // m/s²
    setParameter<double>("DRIVES_INIT\\Drive0\\LIMITS", "PositionWindowTime", 10);  // ms
    start(2);
    EXPECT_EQ(+psDrivesData[1].pg_j_spt, 14);
    EXPECT_EQ(+psDrivesData[1].TargetJerk, 7) << "with the factor of accelerations";
    EXPECT_EQ(+psDrivesData[1].QuickStop.stop_j_spt, -7);
    EXPECT_NEAR(increments(psDrivesData[0].UpperPositionLimit), 2'000'000, 1e-6);
    EXPECT_NEAR(increments(psDrivesData[0].VelocityMax), 500, 1e-6);
    EXPECT_NEAR(increments(psDrivesData[0].pg_a_spt), 5, 1e-6);
    EXPECT_EQ(+psDrivesData[0].PositionWindowTime, 20);
}

TEST_F(Parameters, NeverPlaceADriveOutsideTheBusImages)
{
    static NZfbus4::tsDriveOutImage out;
    static NZfbus4::tsDriveInImage in;
    NZfbus4::pAllDriveOut = reinterpret_cast<u8*>(&out);
    NZfbus4::pAllDriveIn = reinterpret_cast<u8*>(&in);
    setParameter("DRIVES_CONFIG/DRIVE0", "SlotNo", 23);
    setParameter("DRIVES_CONFIG/DRIVE1", "SlotNo", 0xFFFF);
    setParameter("DRIVES_CONFIG/DRIVE2", "SlotNo", 24);
    start(3);
    EXPECT_EQ(getDrivePointers(0).pDriveOutImage, &out.VX2_DRIVES[23]);
    EXPECT_EQ(getDrivePointers(0).pDriveInImage, &in.VX2_DRIVE[23]);
    EXPECT_EQ(getDrivePointers(1).pDriveOutImage, &out.VX2_DRIVES[0]);
    EXPECT_EQ(+psDrivesData[1].CONF_SlotNo, 0);
    EXPECT_EQ(+psDrivesData[2].CONF_SlotNo, 24);
    EXPECT_EQ(+psDrivesData[2].pDriveOutImage, 0u);

    psMachineData->ActiveDrives = 1000; // from the network
    EXPECT_FALSE(isDrive(8) || isDrive(-1));
    for (u16 drive = 2; drive < driveCount(); ++drive)
        getDrivePointers(drive).pDriveOutImage->ctrl = 0x1F | getDrivePointers(drive).pDriveInImage->state;
    EXPECT_TRUE(isZero(out));
}

TEST_F(Parameters, DeriveTheProtectionOfTheBrakeResistor)
{
    setParameter<double>("UNIT_CONFIG", "Chopper_SampleTime", 0.001);
    setParameter<double>("UNIT_CONFIG", "Chopper_R_Min", 50);
    setParameter<double>("UNIT_CONFIG", "Preload_Cint", 0.00099);
    setParameter<double>("POWER_INIT", "ShutOffTime", 5);
    const char* const chopper = "POWER_CONFIG\\CHOPPER";
    setParameter<double>(chopper, "ChopperDCVoltage", 100);
    setParameter<double>(chopper, "Chopper_R_R", 3);
    setParameter<double>(chopper, "Chopper_R_Ppeak", 300);
    setParameter<double>(chopper, "Chopper_R_Pcont", 50);
    setParameter<double>(chopper, "Chopper_R_Tmax", 10);
    start(0);
    EXPECT_EQ(+psPowerConfig->Chopper_R_R, 50);
    EXPECT_EQ(+psPowerConfig->Chopper_R_Ppeak, 200);
    EXPECT_EQ(+psPowerConfig->Chopper_ScaleFaktor, 250);
    EXPECT_EQ(+psPowerConfig->Chopper_KI, 1976936);
    EXPECT_EQ(+psPowerInitData->P_ScaleFactor, 125);
    EXPECT_EQ(+psPowerInitData->ChopperSampleMask, 31);
    EXPECT_EQ(+psPowerInitData->MaxPreloadTime, 495);
    EXPECT_EQ(+psPowerInitData->ShutOffTime, 10);

    closeModule();
    setParameter<double>(chopper, "Chopper_R_Pcont", 1000); // as much as the peak: the logarithm of 0
    EXPECT_EQ(restart(), 0u);
    EXPECT_EQ(+psPowerConfig->Chopper_R_Pcont, 200);
    EXPECT_EQ(+psPowerConfig->Chopper_KI, NTypes::I32_MAX);
}

TEST_F(Parameters, LoadAroundAnyMissingBlockAndLeaveAFileThatWorks)
{
    for (u32 missing = NShMem::eBlock_ProgramConfig; missing <= NShMem::eBlock_Factors; ++missing) {
        SCOPED_TRACE(missing);
        start(1, missing);
        EXPECT_EQ(restart(), u32 { eERR_ShmNotFound });
        shmMu_allocBlock(pShMem, missing, NShMem::blockSize(missing));
        restart();
        EXPECT_NEAR(increments(psDrivesData[0].pg_v_spt), 1024, 1e-9);
        EXPECT_EQ(+psPowerInitData->MaxSupplyLostTime, 10);
        closeModule();
        QFile::remove("/QUILLON/param/parameter.xml");
        shm_remove(NShMem::cSHM_GlobalMemoryName);
    }
}
