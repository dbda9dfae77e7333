#include "Clients.h"

#include "Eventually.h"
#include "Fill.h"
#include "Host.h"
#include "Ports.h"
#include "driveunits.h"
#include "scoperecord.h"
#include "z7tEtherCatBus.h"

#include <array>

using namespace SCOPE;

namespace {

constexpr u32 cScopeCommand = 0x2100, cScopeResult = 0x2101, cScopeCurves = 0x2102, cScopeState = 0x2103;
constexpr u32 cSetPoint = 0xD98; // sg_s_out, 32.32
constexpr double cGain =
    cAcceleration * cIncrementsInMillimetre / cCyclesPerSecond / cCyclesPerSecond; // increments a cycle²

constexpr u32 cBusState = 0x3B10, cOperating = 3;
constexpr u32 cSlaveInput = 0x3C31, cSlaveOutput = 0x3C32; // the first input and the second output of slave 1

constexpr int cDriveObject = 413; // which nobody else uses
constexpr int cRepeatMs = 200;

template<typename T>
QByteArray bytesOf(T value)
{
    return { reinterpret_cast<const char*>(&value), sizeof value };
}

// Through a restart of the server, which may outlast the client's own repeats.
template<typename Call>
void insist(Call call)
{
    std::string failure;
    const bool isAnswered = eventually([&] {
        try {
            return call(), true;
        } catch (const std::runtime_error& error) {
            return failure = error.what(), false;
        }
    });
    if (!isAnswered)
        throw std::runtime_error(failure);
}

template<typename T>
T read(UdpHost& tool, u32 object)
{
    T value {};
    insist([&] { tool.read(object, value); });
    return value;
}

template<typename T>
void write(UdpHost& tool, u32 object, const T& value)
{
    insist([&] { tool.write(object, value); });
}

} // namespace

Clients::Clients() : mDriveTool(cGatewayPort)
{
    if (!eventually([&] { return read<u8>(mBusTool, cBusState) == cOperating; }))
        giveUp("EtherCAT: the bus doesn't come up");
}

void Clients::start()
{
    mRecordings.emplace([this](int) { record(); });
    mSlaveExchanges.emplace([this](int number) { exchangeWithSlave(number); });
    mDriveExchanges.emplace([this](int number) { exchangeWithDrive(number); });
}

void Clients::stopAndReport()
{
    const int recordings = mRecordings->stop();
    Report::judge(mLargestGain > 0 && mLargestGain <= 1.01 * cGain,
                  fill("oscilloscope: %1 recordings of all set points; the largest acceleration is %2 of the one set",
                       recordings, QString::number(mLargestGain / cGain, 'f', 3)));
    const int slaves = mSlaveExchanges->stop();
    Report::judge(slaves > 0, fill("vx3Dnc: %1 values to an EtherCAT slave and back", slaves));
    const int drives = mDriveExchanges->stop();
    Report::judge(drives > 0, fill("vx2Dnc: %1 values to a drive and back, every command sent twice", drives));
}

// --- The oscilloscope ---

void Clients::record()
{
    using Sample = std::array<i64, cDrives>;
    using Ring = std::array<Sample, cRingSize / sizeof(Sample)>;

    auto command = read<tsCmdHeader>(mScopeTool, cScopeCommand);
    command.DelayCount = command.NoOfPoints = std::tuple_size_v<Ring>;
    command.CurveCount = cDrives;
    for (u8 drive = 0; drive < cDrives; ++drive)
        command.CURVES[drive] = { cSetPoint, 0, drive, 0 };
    command.trigger = command.CURVES[0];
    command.TRIGGER_CONDITION = eTrigger_AtOnce;
    write(mScopeTool, cScopeCommand, command);
    write(mScopeTool, cScopeState, eTS_Armed);
    if (!eventually([&] { return read<u32>(mScopeTool, cScopeState) >= eTS_Finished; }))
        giveUp("oscilloscope: a recording doesn't end");

    const auto result = read<tsDataHeader>(mScopeTool, cScopeResult);
    if (result.ErrorCode != 0)
        return Report::complain(fill("oscilloscope: a recording is refused with %1", result.ErrorCode));
    auto ring = read<Ring>(mScopeTool, cScopeCurves);
    std::rotate(ring.begin(), ring.begin() + result.StartOffset / sizeof(Sample), ring.end());
    for (size_t i = 2; i < ring.size(); ++i) {
        for (size_t drive = 0; drive < cDrives; ++drive) {
            const i64 gain = ring[i][drive] - 2 * ring[i - 1][drive] + ring[i - 2][drive];
            mLargestGain = std::max(mLargestGain, static_cast<double>(std::abs(gain)) / cIncrement);
        }
    }
}

// --- EtherCAT ---

void Clients::exchangeWithSlave(int number)
{
    SEtherCatSlavePanel& slave = ethercat_panel().slaves[1];
    const u16 value = static_cast<u16>(number + 1);
    write(mBusTool, cSlaveOutput, value);
    slave.inputs[0] = value;
    if (!eventually([&] { return slave.outputs[1] == value && read<u32>(mBusTool, cSlaveInput) == value; }))
        giveUp(fill("EtherCAT: value %1 is lost", number));
    if (const u32 state = read<u8>(mBusTool, cBusState); state != cOperating)
        giveUp(fill("EtherCAT: the bus has fallen to state %1", state));
}

// --- The gateway ---

// The object is wiped behind the gateway's back after each exchange: a write that runs once more brings its value back.
void Clients::exchangeWithDrive(int number)
{
    const int drive = number % cDrives;
    std::atomic<u32>& object = panelOf(drive).objects[cDriveObject];
    const QByteArray address = bytesOf<u16>(cDriveObject) + '\0';
    const u32 value = static_cast<u32>(number + 1);
    if (object != 0)
        Report::complain(fill("vx2Dnc: write %1 has run twice", object.load()));

    const QByteArray written = askGateway(drive, QByteArray::fromHex("0c00") + address + '\0' + bytesOf<u64>(value));
    if (written != QByteArray::fromHex("8c 00 01 00 00") || object.exchange(~value) != value)
        Report::complain(fill("vx2Dnc: write %1 is lost, the answer is %2", value, QString(written.toHex(' '))));
    const QByteArray wasRead = askGateway(drive, QByteArray::fromHex("0b00") + address);
    if (wasRead != QByteArray::fromHex("8b 00 05 00 00") + bytesOf(~value) || object.exchange(0) != ~value)
        Report::complain(fill("vx2Dnc: read %1 is answered with %2", value, QString(wasRead.toHex(' '))));
}

// Sends the command twice, as when an acknowledgement was lost, and so again until the response is there.
QByteArray Clients::askGateway(int drive, const QByteArray& command)
{
    constexpr u32 cOrder = 0, cResponseAcknowledgement = 8;
    const auto header = [this](u32 type) { return mDriveTool.port() + bytesOf(type) + bytesOf(mOkCnt); };
    ++mOkCnt;
    const QByteArray begin = header(cOrder) + bytesOf(drive); // of both command and response
    QByteArray datagram;
    const bool isAnswered = eventually([&] {
        mDriveTool.sendRaw(begin + command);
        mDriveTool.sendRaw(begin + command);
        do
            datagram = mDriveTool.receiveRaw(cRepeatMs);
        while (!datagram.isNull() && !datagram.startsWith(begin));
        return !datagram.isNull();
    });
    if (!isAnswered)
        giveUp("vx2Dnc: no response");
    mDriveTool.sendRaw(header(cResponseAcknowledgement));
    return datagram.mid(begin.size());
}
