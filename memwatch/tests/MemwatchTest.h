// A machine at work: this process holds the area "GLOBAL" with two blocks and dictionary 0, as the controller does.
// memwatch runs beside it on a terminal, with command lines as arguments or typed at its prompt.
#pragma once

#include <QRegularExpression>
#include <QString>
#include <QStringList>

#include <cstring>
#include <memory>
#include <vector>

#include <pty.h>
#include <sys/wait.h>
#include <unistd.h>

#include <gtest/gtest.h>

#include "Fill.h"
#include "ICTargetOdict.h"
#include "TestFiles.h"
#include "z7tShm.h"

// Everything that memwatch writes to the terminal, with its colours.
inline QString runMemwatch(const QStringList& arguments, const QStringList& typed)
{
    termios quiet = {}; // no echo of what is typed, no changed line ends
    quiet.c_lflag = ICANON;
    quiet.c_cc[VEOF] = 4;
    int terminal = -1;
    const pid_t child = forkpty(&terminal, nullptr, &quiet, nullptr);
    if (child == 0) {
        std::vector<QByteArray> words { PROGRAM_DIR "/memwatch" };
        for (const QString& argument : arguments)
            words.push_back(argument.toLocal8Bit());
        std::vector<char*> pointers;
        for (QByteArray& word : words)
            pointers.push_back(word.data());
        pointers.push_back(nullptr);
        execv(pointers[0], pointers.data());
        _exit(127);
    }

    const QByteArray input = typed.isEmpty() ? QByteArray() : typed.join('\n').toLocal8Bit() + '\n';
    EXPECT_EQ(write(terminal, input.constData(), static_cast<size_t>(input.size())), input.size());
    QByteArray output;
    char part[4096];
    for (ssize_t count; (count = read(terminal, part, sizeof(part))) > 0;)
        output.append(part, static_cast<int>(count));
    int status = -1;
    waitpid(child, &status, 0);
    close(terminal);
    EXPECT_EQ(status, 0);
    return QString::fromLocal8Bit(output);
}

// Without colours, prompts, addresses, the title and the unused columns of hex dumps, and the library's own reports.
inline QString plain(QString output)
{
    const struct {
        const char* pattern;
        const char* replacement;
    } rules[] = {
        { "\x1b\\[[0-9;]*m", "" }, { "memwatch>", "" }, { "^(\\*{17}|Offset \\||\\[z7tOdict\\]).*\n", "" },
        { "( --)+ {4}", "    " },  { "-*\\|$", "|" },   { "0x[0-9a-f]{9,}", "ADDRESS" },
    };
    for (const auto& rule : rules)
        output.replace(QRegularExpression(rule.pattern, QRegularExpression::MultilineOption), rule.replacement);
    return output;
}

class MemwatchTest : public testing::Test
{
protected:
    static constexpr u32 mcBlockSize = 256;
    static constexpr char mcUntouched = '\xEE';

    void* area = shmMu_initialize("GLOBAL", 1024, SHM_ALLOC_PERSISTANT);
    std::unique_ptr<ICTargetOdict> odict { ICTargetOdict::create(1, nullptr) };

    void SetUp() override
    {
        prepare();
        // id, read, write and visible level, area, block, offset, unit, size, array length, dimension size and count
        const u32 global = shmMu_shmId(area);
        fill(0, { { 0, 1, 1, 1, global, 8, 0, NUnits::UNIT_U32, 4, 1, 4, 1 },
                  { 16, 1, 1, 1, global, 7, 0, NUnits::UNIT_U8, 1, 4, 4, 1 },
                  { 17, 1, 1, 1, global, 7, 4, NUnits::UNIT_U16, 2, 2, 4, 2 },
                  { 18, 1, 1, 1, global, 7, 16, NUnits::UNIT_F64, 8, 1, 8, 1 },
                  { 19, 1, 1, 1, global, 7, 64, NUnits::UNIT_STRING32, 64, 1, 64, 1 },
                  { 20, 1, 1, 1, global, 7, 128, NUnits::UNIT_CHARSTR64, 64, 2, 128, 1 },
                  { 32, 2, 3, 1, global, 7, 0, NUnits::UNIT_U32, 4, 1, 4, 1 },
                  { 33, 1, 1, 1, global, 7, mcBlockSize, 126, 4, 1, 4, 1 },
                  { 34, 1, 1, 1, global, 99, 0, NUnits::UNIT_U32, 4, 1, 4, 1 } });
    }

    void fill(u32 odictNo, const std::vector<NObjectData::SObjectData>& objects)
    {
        ASSERT_EQ(odict->initNewOdict(odictNo, static_cast<int>(objects.size())), 0);
        for (const NObjectData::SObjectData& object : objects)
            ASSERT_EQ(odict->addObject(odictNo, object), 0);
    }

    void prepare()
    {
        shmMu_reset(area);
        std::memset(shmMu_allocBlock(area, 7, mcBlockSize), mcUntouched, mcBlockSize);
        std::memset(shmMu_allocBlock(area, 8, 8), mcUntouched, 8);
    }

    // What isn't as prepare() left it: "block+offset: bytes" for every run of changed bytes, and a changed number of
    // blocks.
    QString changes() const
    {
        QStringList changed;
        for (u32 id = shmMu_getFirstblockId(area); id != SHM_NO_BLOCK; id = shmMu_getNextBlockId(area, id)) {
            const SShmBlockInfo block = shmMu_getBlockInfo(area, id);
            const char* const data = static_cast<char*>(block.header) + getShmBlockHdrSize();
            for (u32 i = 0; i < block.size; ++i) {
                if (data[i] == mcUntouched)
                    continue;
                const u32 start = i;
                while (i < block.size && data[i] != mcUntouched)
                    ++i;
                changed +=
                    ::fill("%1+%2: ", id, start) + QByteArray(data + start, static_cast<int>(i - start)).toHex(' ');
            }
        }
        const int count = shmMu_countBlocks(area);
        if (count != 2)
            changed += QString("%1 blocks").arg(count);
        return changed.join(", ");
    }
};
