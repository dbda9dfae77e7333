// The parser stands open to the network: whatever arrives, it says no with one text or gives a message that is whole.
#include "CDatagramPrinter.h"
#include "Samples.h"

#include <gtest/gtest.h>

#include <chrono>
#include <random>

namespace {
class Mutator
{
public:
    QByteArray next()
    {
        QByteArray wire = below(8) == 0 ? noise() : mSamples[static_cast<size_t>(below(int(mSamples.size())))].wire;
        for (int changes = below(4); changes > 0; --changes)
            change(wire);
        return wire;
    }

private:
    int below(int end) { return static_cast<int>(mRandom() % static_cast<unsigned>(end)); }
    char byte() { return static_cast<char>(mRandom()); }

    QByteArray noise()
    {
        QByteArray wire(below(64), '\0');
        for (char& c : wire)
            c = byte();
        return wire;
    }

    void change(QByteArray& wire)
    {
        const int at = below(wire.size() + 1);
        switch (below(4)) {
        case 0:
            wire.truncate(at);
            break;
        case 1:
            wire.insert(at, noise());
            break;
        default: // most often a byte, also one of those that lengths are made of
            if (at < wire.size())
                wire[at] = below(2) == 0 ? byte() : "\x00\x01\x7f\xff"[below(4)];
        }
    }

    const std::vector<Sample> mSamples = samples();
    std::mt19937 mRandom { 20261226 };
};
} // namespace

TEST(Parser, SurvivesAMillionRandomAndMutatedDatagrams)
{
    using Clock = std::chrono::steady_clock;
    const Clock::time_point end = Clock::now() + std::chrono::seconds(20); // under sanitizers it takes fewer

    Mutator mutator;
    int accepted = 0;
    int refused = 0;
    while (accepted + refused < 1000000 && Clock::now() < end) {
        const QByteArray wire = mutator.next();
        const Parsed parsed = parse(wire, false);
        SCOPED_TRACE(wire.toHex().constData());
        ASSERT_NE(parsed.message == nullptr, parsed.error.empty());
        if (!parsed.message) {
            ++refused;
            continue;
        }
        ++accepted;
        ASSERT_EQ(parsed.message->size(), wire.size());
        const QByteArray again = parsed.message->toLittleEndianBuffer();
        ASSERT_EQ(again.size(), wire.size());
        ASSERT_TRUE(parse(again, false).message);
        ASSERT_FALSE(CDatagramPrinter::asString(parsed.message.get()).isEmpty());
    }
    EXPECT_GT(accepted, 1000);
    EXPECT_GT(refused, 1000);
    RecordProperty("accepted", accepted);
    RecordProperty("refused", refused);
}
