// symwriter on a real DLL, on small images made here, and on damaged ones.
#include <QRegularExpression>
#include <QtEndian>

#include <gmock/gmock.h>

#include "ExportTable.h"
#include "RunProgram.h"
#include "TestFiles.h"

namespace {

const QString cZlib32 = "/usr/i686-w64-mingw32/lib/zlib1.dll";
const QString cZlib64 = "/usr/x86_64-w64-mingw32/lib/zlib1.dll";

using Names = QList<QPair<QByteArray, quint16>>; // with their entries in the ordinal table
const Names cSomeNames = { { "__deep", 2 }, { "_close", 0 }, { "open", 1 }, { "start", 0 } };

// A DLL whose one section holds the export table.
QByteArray image(const Names& names, quint32 ordinalBase, bool hasExportDirectory = true)
{
    constexpr int cPe = 0x40, cOptional = cPe + 24, cSectionHeader = cOptional + 224, cSection = 0x200;
    constexpr int cNameTable = cSection + 0x40, cOrdinalTable = cSection + 0x80, cToAddress = 0x3000 - cSection;
    QByteArray file(cSection + 0xA0, '\0');
    const auto put = [&](int offset, auto value) {
        value = qToLittleEndian(value);
        file.replace(offset, sizeof(value), reinterpret_cast<const char*>(&value), sizeof(value));
    };
    const auto putText = [&](int offset, const QByteArray& text) {
        put(offset, file.size() + cToAddress);
        file += text + '\0';
    };
    file.replace(0, 2, "MZ").replace(cPe, 2, "PE");
    put(0x3C, cPe);
    put(cPe + 6, quint16(1));
    put(cPe + 20, quint16(cSectionHeader - cOptional));
    put(cOptional, quint16(0x10B));
    put(cOptional + 92, 16);
    put(cOptional + 96, hasExportDirectory ? cSection + cToAddress : 0);
    putText(cSection + 12, "inner.dll");
    put(cSection + 16, ordinalBase);
    put(cSection + 24, names.size());
    put(cSection + 32, names.isEmpty() ? 0 : cNameTable + cToAddress);
    put(cSection + 36, names.isEmpty() ? 0 : cOrdinalTable + cToAddress);
    for (int i = 0; i < names.size(); ++i) {
        putText(cNameTable + 4 * i, names[i].first);
        put(cOrdinalTable + 2 * i, names[i].second);
    }
    put(cSectionHeader + 12, cSection + cToAddress);
    put(cSectionHeader + 16, file.size() - cSection);
    put(cSectionHeader + 20, cSection);
    return file;
}

SProgramResult symwriter(const QStringList& arguments)
{
    return runProgram(PROGRAM_DIR "/symwriter", arguments);
}

// Reads a copy of exactly that size, so that the sanitizer sees every step beyond it. -1: refused.
int countExports(const QByteArray& file, int length)
{
    const std::vector<char> bytes(file.begin(), file.begin() + length);
    const auto table = readExportTable({ bytes.data(), bytes.size() });
    if (!table)
        return -1;
    for (const SExport& entry : table->exports)
        EXPECT_TRUE(entry.name.data() >= bytes.data() && entry.name.data() + entry.name.size() < bytes.data() + length);
    return int(table->exports.size());
}

// An argument that begins with "/" is an option, so the DLLs lie in the working directory.
class SymWriter : public testing::Test
{
    void SetUp() override
    {
        QDir::setCurrent("/tmp");
        writeFile("a.dll", image(cSomeNames, 5));
    }
};

} // namespace

TEST_F(SymWriter, ListsTheNamesAndOrdinalsOfARealDllAsObjdumpDoes)
{
    const QString dump = runProgram("objdump", { "-p", cZlib32 }).output;
    const int base = QRegularExpression(R"(Ordinal Base\s+(\d+))").match(dump).captured(1).toInt();
    const QString nameTable = dump.section("[Ordinal/Name Pointer] Table", 1).section("\n\n", 0, 0);
    QString expected = "LIBRARY zlib1.dll\nEXPORTS\n";
    for (auto rows = QRegularExpression(R"(\[\s*(\d+)\] (\w+))").globalMatch(nameTable); rows.hasNext();) {
        const QRegularExpressionMatch row = rows.next();
        expected += QString("    %1    @%2\n").arg(row.captured(2)).arg(row.captured(1).toInt() + base);
    }
    ASSERT_GT(expected.count('@'), 50);

    writeFile("renamed.dll", readFile(cZlib32));
    const SProgramResult result = symwriter({ "-p", "renamed.dll" });
    EXPECT_EQ(result.status, 0);
    EXPECT_EQ(result.output, expected);
}

TEST_F(SymWriter, WritesWhatTheOptionsAskFor)
{
    writeFile("dir\\b.dll", image({}, 1));
    writeFile("bare.dll", image({}, 1, false));
    writeFile("high.dll", image({ { "a", 0 }, { "b", 2 } }, 65535));
    const QString head = "LIBRARY inner.dll\nEXPORTS\n";
    const QPair<QStringList, QString> cases[] = {
        { { "missing.dll", "a.dll" }, head + "    __deep\n    _close\n    open\n    start\n" },
        { { "a.dll", "/print" }, head + "    __deep    @7\n    _close    @5\n    open    @6\n    start    @5\n" },
        { { "-o", "-p", "a.dll" }, head + "    start    @5\n    open    @6\n    __deep    @7\n" },
        { { "-r", "a.dll" },
          head + "    __deep\n    deep=__deep\n    _close\n    close=_close\n    open\n    start\n" },
        { { "-u", "-p", "high.dll" }, head + "    a    @65535\n    _a=a\n    b    @65537\n    _b=b\n" },
        { { "-o", "-p", "high.dll" }, head + "    b    @1\n    a    @65535\n" },
        { { "dir\\b.dll" }, head },
        { { "-f", "dir\\b.dll" }, "LIBRARY b.dll\nEXPORTS\n" },
        { { "bare.dll" }, "LIBRARY bare.dll\nEXPORTS\n" },
    };
    for (const auto& [arguments, expected] : cases) {
        const SProgramResult result = symwriter(arguments);
        EXPECT_EQ(result.status, 0) << arguments.join(' ');
        EXPECT_EQ(result.output, expected) << arguments.join(' ');
    }
}

TEST_F(SymWriter, SaysWhatIsWrongAndEndsWithItsCode)
{
    writeFile("wide.dll", readFile(cZlib64));
    writeFile("empty.dll", "");
    const std::tuple<QStringList, int, QString> cases[] = {
        { {}, 1, "missing parameter" },
        { { "-d", "-x" }, 2, "invalid -d option value" },
        { { "a.dll", "-" }, 2, "unknown option" },
        { { "/tmp/a.dll" }, 2, "unknown option" },
        { { "-u", "-r" }, 3, "missing library name" },
        { { "-u", "-r", "missing.dll" }, 4, "options -u and -r are mutually exclusive" },
        { { "missing.dll", "-dnever.def" }, 5, "failed to load library missing.dll, code: 126" },
        { { "wide.dll" }, 5, "failed to load library wide.dll, code: 193" },
        { { "empty.dll" }, 5, "failed to load library empty.dll, code: 193" },
        { { "a.dll", "-dno/a.def" }, 6, "failed to open output def file no/a.def" },
        { { "a.dll", "-d/dev/full", "-l" }, 6, "failed to write output def file /dev/full" },
        { { "a.dll", "-l" }, 6, "-l option requires -d option too" },
    };
    for (const auto& [arguments, status, message] : cases) {
        const SProgramResult result = symwriter(arguments);
        EXPECT_EQ(result.status, status) << message;
        EXPECT_EQ(result.errors.section('\n', 0, 0), "Error: " + message);
        EXPECT_EQ(result.errors.contains("\nUsage: symwriter"), status <= 4) << message;
        EXPECT_EQ(result.output.isEmpty(), !message.startsWith("-l")) << message;
    }
    EXPECT_FALSE(QFile::exists("never.def"));
}

TEST_F(SymWriter, HandsTheFinishedFileToTheLibrarianWhateverItIsCalled)
{
    EXPECT_EQ(symwriter({ "a.dll", "-l", "-da.def" }).status, 0) << "also without a librarian";

    writeFile("bin/LIB", "#!/bin/sh\nprintf '[%s]' \"$@\"\ncat \"${3#/DEF:}\"\nexit 9\n");
    QFile::setPermissions("bin/LIB", QFile::ReadOwner | QFile::ExeOwner);
    qputenv("PATH", "/tmp/bin:" + qgetenv("PATH"));
    const QString name = "a b; touch x $(touch x).def";
    const SProgramResult quiet = symwriter({ "a.dll", "-l", "-d" + name });
    EXPECT_EQ(quiet.status, 0);
    EXPECT_EQ(quiet.output, "[/NOLOGO][/MACHINE:IX86][/DEF:" + name + "]" + symwriter({ "a.dll" }).output);
    EXPECT_EQ(quiet.errors, "");
    EXPECT_FALSE(QFile::exists("x"));

    const SProgramResult verbose = symwriter({ "a.dll", "-l", "-v", "-da.def" });
    EXPECT_TRUE(verbose.output.startsWith("[/VERBOSE][/MACHINE:IX86][/DEF:a.def]LIBRARY")) << verbose.output;
    EXPECT_EQ(verbose.errors, "Executing LIB tool: LIB /VERBOSE /MACHINE:IX86 /DEF:a.def\n");
}

TEST(ExportTable, IsCompleteOrRefusedWhereverTheFileIsCut)
{
    for (const QByteArray& file : { image(cSomeNames, 5), readFile(cZlib32) }) {
        const int all = countExports(file, file.size());
        ASSERT_GT(all, 0);
        for (int length = 0; length < file.size(); ++length)
            ASSERT_THAT(countExports(file, length), testing::AnyOf(-1, all)) << length;
    }
}

TEST(ExportTable, StaysInsideTheFileWhicheverByteOfTheHeadersIsChanged)
{
    constexpr int cHeaderSize = 0x400; // all of the small image
    for (QByteArray file : { image(cSomeNames, 5), readFile(cZlib32) }) {
        for (int offset = 0; offset < qMin(cHeaderSize, file.size()); ++offset) {
            const char before = file[offset];
            for (const int value : { 0x00, 0x7F, 0x80, 0xFF, before + 1, before - 1 }) {
                file[offset] = char(value);
                countExports(file, file.size());
            }
            file[offset] = before;
        }
    }
}
