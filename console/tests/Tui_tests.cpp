// The command prompt as its user sees it: lines, help and dumps.
#include "CTui.h"
#include "Fill.h"

#include <QRegularExpression>

#include <gtest/gtest.h>

namespace {

// What a piece of code prints, colours shown as {attribute;foreground;background}, errors behind "stderr: ".
template<class Code>
std::string printed(Code code)
{
    testing::internal::CaptureStdout();
    testing::internal::CaptureStderr();
    code();
    std::string out = testing::internal::GetCapturedStdout();
    const std::string errors = testing::internal::GetCapturedStderr();
    if (!errors.empty())
        out += "stderr: " + errors;
    return QString::fromStdString(out).replace(QRegularExpression("\x1b\\[([0-9;]*)m"), "{\\1}").toStdString();
}

std::string error(const std::string& place, const std::string& message)
{
    return "stderr: {1;31;40}Error in " + place + ": {0;31;40}\"" + message + "\"\n{0;37;40}";
}

// Shows what reached the handler.
void show(const CTui*, const QString& command, QStringList arguments)
{
    CTui::print(command + "(" + arguments.join("|") + ")");
}

void number(const CTui*, const QString& command, QStringList arguments)
{
    unsigned int value = 99;
    unsigned int other = 99;
    const bool good = CTui::getNeededU32Arg(command, arguments, 0, value, "size")
                      && CTui::getDefaultU32Arg(command, arguments, 1, other, "offset", 5);
    CTui::print(fill("%1 %2 %3", good, value, other));
}

void text(const CTui*, const QString& command, QStringList arguments)
{
    QString value;
    QString other;
    const bool good = CTui::getNeededStrArg(command, arguments, 0, value, "area");
    CTui::getDefaultStrArg(command, arguments, 1, other, "file", "none");
    CTui::print(QStringLiteral("%1 %2 %3").arg(QString::number(good), value, other));
}

CTui tui()
{
    CTui tui("/bin/tool", "tool");
    tui.addCommand({ show, "s", "show", "s[how]", "Show", "Shows\n\tits arguments." });
    tui.addCommand({ number, "n", "number", "", "", "" });
    tui.addCommand({ text, "show", "text", "", "", "" }); // a short name may equal another's long one
    return tui;
}

} // namespace

TEST(Tui, RunsCommandLines)
{
    const struct {
        const char* line;
        std::string output;
    } cases[] = {
        { "s", "show()" },
        { "s a  b ", "show(a|b)" },
        { "s \"a b\" c", "show(a b|c)" },
        { "s a\"b c\"d", "show(a|b c|d)" },
        { "s \"\" \"a b", "show(a b)" },
        { "s a\tb 50%s", "show(a\tb|50%s)" },
        { "", "" },
        { "   ", "" },
        { "Q%s", error("TUI-Core", "Command \"Q%s\" not found. Use \"?|help\" for info.") },
        { "show a", "1 a none" },
        { "text", "0  none" + error("text", "1. Argument (area) is missing.") },
        { "n 0x10", "1 16 5" },
        { "n 010 4294967295", "1 8 4294967295" },
        { "n 1 12ab", "0 1 99" + error("number", "Error in 2. argument (offset). \"12ab\" is not a valid U32 value.") },
        { "n 4294967296",
          "0 99 99" + error("number", "Error in 1. argument (size). \"4294967296\" is not a valid U32 value.") },
        { "number", "0 99 99" + error("number", "1. Argument (size) is missing.") },
    };
    const CTui tool = tui();
    for (const auto& [line, output] : cases)
        EXPECT_EQ(printed([&, line = line] { tool.evalCmdLine(line); }), output) << line;
}

TEST(Tui, RefusesNamesThatAreTaken)
{
    CTui tool = tui();
    EXPECT_EQ(printed([&] {
                  EXPECT_FALSE(tool.addCommand({ show, "q", "new", "", "", "" }));
              }),
              error("addCommand", "The short command \"q\" already exists !"));
    EXPECT_EQ(printed([&] {
                  EXPECT_FALSE(tool.addCommand({ show, "new", "quit", "", "", "" }));
              }),
              error("addCommand", "The command \"quit\" already exists !"));
    EXPECT_EQ(tool.findCmd("new"), -1);
}

TEST(Tui, ExplainsItsCommands)
{
    CTui tool("/bin/tool", "tool");
    tool.addCommand({ show, "s", "show", "s[how]", "Show", "Shows\n\tits arguments." });
    EXPECT_EQ(printed([&] {
                  tool.exec({ "q", "? me" });
              }),
              "{1;37;40}\n"
              "How to use \"/bin/tool\" :\n"
              "========================\n\n"
              "{1;35;40}Help\n"
              "{1;32;40}\tsyntax: {0;32;40}?|help\n"
              "{0;37;40}\tDisplays this help.\n"
              "{1;35;40}Quit\n"
              "{1;32;40}\tsyntax: {0;32;40}q[uit]\n"
              "{0;37;40}\tQuit this application.\n"
              "{1;35;40}Show\n"
              "{1;32;40}\tsyntax: {0;32;40}s[how]\n"
              "{0;37;40}\tShows\n\tits arguments.\n");
}

TEST(Tui, PromptsUntilItIsToldToQuitAndRunsALongLineOnce)
{
    const std::string prompt = "{1;33;40}tool>{0;37;40}";
    const std::string longWord(300, 'x');
    const struct {
        std::string input;
        std::string output;
    } cases[] = {
        { "s 1\n  s 2\r\nq\ns 3\n", prompt + "show(1)" + prompt + "show(2)" + prompt },
        { "s " + longWord + " quit\nq\n", prompt + "show(" + longWord + "|quit)" + prompt },
        { "s 1", prompt + "show(1)" + prompt }, // the end of the input ends the loop
    };
    for (const auto& [input, output] : cases) {
        std::FILE* const file = std::fopen("/tmp/input", "w");
        std::fputs(input.c_str(), file);
        std::fclose(file);
        ASSERT_NE(std::freopen("/tmp/input", "r", stdin), nullptr);
        EXPECT_EQ(printed([] { tui().exec({}); }), output) << input;
    }
}

TEST(Tui, DumpsMemoryWithColouredRanges)
{
    alignas(64) char area[64] = {};
    std::snprintf(area + 40, 8, " A~\x7f%%s");
    const auto dump = [&](unsigned long size, unsigned long start) {
        const std::string all = printed([&] {
            CTui::hexDump(area, size, start,
                          { { 42, 2, CTui::ATTR_BRIGHT, CTui::COL_RED, CTui::COL_BLACK },
                            { 43, 9, CTui::ATTR_DIM, CTui::COL_CYAN, CTui::COL_BLUE } });
        });
        return all.substr(all.find('\n') + 1); // without the address
    };
    std::string columns;
    for (int i = 0; i < 32; ++i)
        columns += QString::asprintf(" %02x", i).toStdString();
    const std::string header =
        "{4;33;40}Offset |" + columns + "{0;33;40}    |------------  ASCII ------------|{0;37;40}\n";
    EXPECT_EQ(dump(0, 0), header);

    const auto cells = [](const std::string& outside, const std::vector<std::string>& inside) {
        std::string text;
        for (size_t i = 0; i < 32; ++i) {
            const size_t position = 32 + i;
            text += position == 42 || position == 43  ? "{1;31;40}"
                    : position >= 44 && position < 52 ? "{2;36;44}"
                    : position % 2                    ? "{1;37;40}"
                                                      : "{0;37;40}";
            text += i >= 8 && i < 8 + inside.size() ? inside[i - 8] : outside;
        }
        return text + "{0;37;40}";
    };
    EXPECT_EQ(dump(6, 40), header + "{2;33;40}0x0020 |" + cells(" --", { " 20", " 41", " 7e", " 7f", " 25", " 73" })
                               + "    |" + cells("-", { " ", "A", "~", ".", "%", "s" }) + "|\n");
    EXPECT_EQ(printed([] { CTui::hexDump(nullptr, 1, 0, {}); }),
              error("TUI-Core", "hexDump() called with NULL pointer."));
}
