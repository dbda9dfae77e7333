// The start of the scanner stage, and its parameter file.
#include "StageFiles.h"
#include "stageparameters.h"

#include <gmock/gmock.h>

using namespace NLxc40;

namespace {

using StageStart = StageFiles;

constexpr u32 cIncomplete = eERR_WrongParameterValue;

QString parameterFile()
{
    return QString::fromLatin1(readFile("/QUILLON/param/user.xml"));
}

} // namespace

TEST_F(StageStart, LeavesNothingOfAnEarlierRunInItsBlock)
{
    TG::psProgramData->eO0A03_WriteSemaphor = 1;
    ASSERT_EQ(initModule(nullptr), 0u);

    const tsLxc40& block = *psQN_Lxc40;
    EXPECT_FALSE(QByteArray(reinterpret_cast<const char*>(&block), sizeof block).contains("\xAA\xAA"));
    EXPECT_EQ(TG::psProgramData->eO0A03_WriteSemaphor, 0);
    EXPECT_EQ(pWriteSemaphor, &TG::psProgramData->eO0A03_WriteSemaphor);
    EXPECT_FIELD(block.ActiveDrives, 4);
    EXPECT_FIELD(block.PDO_SPT.HDR.j_scale, 100);
    EXPECT_FIELD(block.ME.ME_EX.ME_P1_Y, 140.0);
    EXPECT_FIELD(block.JC.JC_BUFFER[127].end, 51'000'000);
}

TEST(StageWithoutBlock, FailsToStart)
{
    createBlocks(NShMem::eBlock_LXC40);
    EXPECT_EQ(initModule(nullptr), u32 { eERR_ShmNotFound });
}

TEST_F(StageStart, GivesEveryServedDriveATaskOrFails)
{
    setParameter<u16>("GENERAL", "NO_OF_DRIVES", 6);
    TG::psMachineData->VX2_Drives = 3;
    ASSERT_EQ(initModule(nullptr), 0u);
    EXPECT_STREQ(RealTime::getNameOfThread(RealTime::getNoOfThreads() - 1), "DNC.2");
    EXPECT_FALSE(parameterFile().contains("DRIVE3"));

    Machine::useUpTasks();
    EXPECT_EQ(initModule(nullptr), u32 { eERR_TaskCreate });
}

TEST_F(StageStart, WritesANewFileOfVersion2ThatTheNextStartFindsComplete)
{
    ASSERT_EQ(initModule(nullptr), 0u);
    EXPECT_EQ(InitPar[3].ip_s_limit_n, -200'000 * cIncrement);
    const QString written = parameterFile();
    EXPECT_THAT(written.toStdString(), testing::ContainsRegex("<S_LIMIT_N[^>]*unit=\"mm\"[^>]*>-20<"));
    EXPECT_THAT(written.toStdString(), testing::ContainsRegex("<ENCODER_PULSE_WIDTH[^>]*>0.5<"));

    EXPECT_EQ(loadParameter(), 0u);
    EXPECT_EQ(parameterFile(), written);
    const tsInitPar& par = InitPar[3];
    EXPECT_STREQ(par.DriveName, "DRIVE3");
    EXPECT_EQ(par.ip_s_limit_n, -20 * cOneMillimetre);
    EXPECT_EQ(par.ip_s_position_window, 1000 * cIncrement);
    EXPECT_EQ(std::tuple(par.s_factor, par.v_factor, par.a_factor, par.p_factor),
              std::tuple(cIncrement, 2'147'483, 1073, 1));
    EXPECT_EQ(std::tuple(par.EncPulseDelay, par.EncPulseWidth, par.EncLegacyMode), std::tuple(96, 48, 1));
    EXPECT_EQ(InitPar[4].EncLegacyMode, 0) << "isn't served";
    EXPECT_FIELD(psQN_Lxc40->FOCUS_CORR_MIN, -2'000'000);
    EXPECT_FIELD(psQN_Lxc40->FOCUS_PROFILE_LEVEL, 5000);
    EXPECT_FIELD(psQN_Lxc40->LOCALS[3].PixelResolution, 100);
}

TEST_F(StageStart, ReadsVersion2InTheUnitsOfEachDrive)
{
    double* factors = TG::psUnits[1].Factors;
    factors[NUnits::UNIT_V_INC_PER_SAMPLE_32x32] = 0.5;
    factors[NUnits::UNIT_A_INC_PER_SAMPLE2_32x32] = 0.25;
    factors[NUnits::UNIT_JERK_INC_PER_SAMPLE3_32x32] = 0.125;
    setParameter<u8>("", "VERSION", 2);
    setParameter<u16>("GENERAL", "no_of_drives", 1); // left over from version 1
    setParameter<i32>("GENERAL", "HEART_BEAT_TIME_ms", 20);
    for (const char* key : { "V_SPT", "A_SPT", "J_SPT" })
        setParameter("DRIVE1/DEFAULTS", key, 10.1);
    setParameter<i64>("DRIVE1/UNITS", "P_FACTOR", 10);
    setParameter("FOCUS", "FOCUS_PH_SCALE", -10.7);
    setParameter<i64>("FOCUS", "FOCUS_DEBUG", 65537);
    ASSERT_EQ(initModule(nullptr), 0u);

    const tsInitPar& par = InitPar[1];
    EXPECT_EQ(HeartBeatTime, 20);
    EXPECT_EQ(std::tuple(par.ip_v_spt, par.ip_a_spt, par.ip_j_spt), std::tuple(20, 40, 80));
    EXPECT_EQ(std::tuple(par.ip_qstop_a_spt, par.ip_qstop_j_spt), std::tuple(40, 80));
    EXPECT_EQ(factors[TG::cUnitPositionFactor], 10);
    EXPECT_FIELD(psQN_Lxc40->FOCUS_PH_SCALE, -10);
    EXPECT_FIELD(psQN_Lxc40->FOCUS_DEBUG, 1);
}

TEST_F(StageStart, CompletesAFileOfVersion1InItsOwnLayout)
{
    TG::psUnits[1].Factors[NUnits::UNIT_V_INC_PER_SAMPLE_32x32] = 0.5;
    setParameter<u16>("GENERAL", "no_of_drives", 2);
    setParameter("DRIVE1/PROFILE", "ip_v_spt", 10.0);
    setParameter<u8>("DRIVE0/CONFIG", "Gantry_SlaveId", 1);
    ASSERT_EQ(initModule(nullptr), 0u);
    EXPECT_FALSE(parameterFile().contains("<VERSION"));

    EXPECT_EQ(loadParameter(), 0u);
    EXPECT_EQ(NoOfLXC40Drives, 2);
    EXPECT_EQ(InitPar[1].ip_v_max, 20);
    EXPECT_EQ(InitPar[1].F_Scanner, 18.0);
    EXPECT_FIELD(psQN_Lxc40->LOCALS[0].Gantry, 2);
    EXPECT_FIELD(psQN_Lxc40->LOCALS[1].Gantry, 0);
}

TEST_F(StageStart, AddsAMissingKeyAndTellsOfItUnlessItIsOptional)
{
    ASSERT_EQ(initModule(nullptr), 0u);
    for (const auto& [key, result] : { std::pair("F_SCANNER", 0u),
                                       { "NAME", 0u },
                                       { "FOCUS_DEBUG", 0u },
                                       { "HEART_BEAT_TIME_ms", 0u },
                                       { "STOPPING_INPUTS", cIncomplete },
                                       { "S_PARK", cIncomplete },
                                       { "COMPENSATION_FILENAME", cIncomplete } }) {
        const QString element = QStringLiteral("<%1 ").arg(key);
        writeFile(
            "/QUILLON/param/user.xml",
            parameterFile().replace(element, "<OLD ").replace(QStringLiteral("</%1>").arg(key), "</OLD>").toLatin1());
        EXPECT_EQ(loadParameter(), result) << key;
        EXPECT_TRUE(parameterFile().contains(element)) << key;
    }
}

TEST_F(StageStart, TakesNoValueThatWouldStopTheCycle)
{
    ASSERT_EQ(initModule(nullptr), 0u);
    setParameter<u8>("DRIVE0/CONFIG", "GANTRY_SLAVE_ID", 7);
    setParameter<u8>("DRIVE1/CONFIG", "GANTRY_SLAVE_ID", 8);
    EXPECT_EQ(loadParameter(), 0u);
    EXPECT_FIELD(psQN_Lxc40->LOCALS[0].Gantry, 1);
    EXPECT_FIELD(psQN_Lxc40->LOCALS[1].Gantry, 0);
    EXPECT_FIELD(psQN_Lxc40->LOCALS[1].GantryAxisId, cNoGantrySlave);

    for (const char* key : { "S_FACTOR", "P_FACTOR" }) {
        setParameter<i64>("DRIVE2/UNITS", key, 0);
        const QString before = parameterFile();
        EXPECT_EQ(loadParameter(), cIncomplete) << key;
        EXPECT_EQ(std::tuple(InitPar[2].s_factor, InitPar[2].p_factor), std::tuple(cIncrement, 1)) << key;
        EXPECT_EQ(parameterFile(), before) << key;
        setParameter<i64>("DRIVE2/UNITS", key, cIncrement);
    }
}
