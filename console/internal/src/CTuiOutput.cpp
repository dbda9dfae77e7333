// CTui's output: ANSI colours, the error line and the hex dump.
#include "CTui.h"

namespace {

const CTui::STextStyle cResetStyle;

void write(std::FILE* stream, const QString& text)
{
    const QByteArray bytes = text.toLocal8Bit();
    std::fwrite(bytes.constData(), 1, static_cast<size_t>(bytes.size()), stream);
}

} // namespace

void CTui::textColor(std::FILE* stream, eTextAttr attr, eTextCol color, eTextCol back)
{
    std::fprintf(stream, "%c[%d;%d;%dm", 27, attr, 30 + color, 40 + back);
}

void CTui::textColor(std::FILE* stream, const STextStyle& style)
{
    textColor(stream, style.attr, style.color, style.back);
}

void CTui::color(const STextStyle& style)
{
    textColor(stdout, style);
}

void CTui::print(const QString& text)
{
    write(stdout, text);
}

void CTui::printColor(eTextAttr attr, eTextCol color, eTextCol back, const QString& text)
{
    textColor(stdout, attr, color, back);
    print(text);
    textColor(stdout, cResetStyle);
}

void CTui::printColor(const STextStyle& style, const QString& text)
{
    printColor(style.attr, style.color, style.back, text);
}

void CTui::printError(const QString& place, const QString& message)
{
    textColor(stderr, ATTR_BRIGHT, COL_RED, COL_BLACK);
    write(stderr, QStringLiteral("Error in %1: ").arg(place.isEmpty() ? QStringLiteral("TUI-Core") : place));
    textColor(stderr, ATTR_NORMAL, COL_RED, COL_BLACK);
    write(stderr, '"' + message + "\"\n");
    textColor(stderr, cResetStyle);
}

void CTui::dumpStyle(unsigned long position, STextStyle& style, const QList<SColorRule>& rules)
{
    for (const SColorRule& rule : rules) {
        if (rule.fit(position)) {
            style = rule.style;
            return;
        }
    }
    style = STextStyle(position & 1 ? VAL1_ATTR : VAL2_ATTR, VAL_COLOR, VAL_BACK);
}

// Offset |00 01 .. 1f    |------------  ASCII ------------|
// 0x0020 | -- -- 48 61 .. --    |--Ha..-|
void CTui::hexDump(const void* area, unsigned long size, unsigned long start, const QList<SColorRule>& rules)
{
    if (!area) {
        printError(QString(), "hexDump() called with NULL pointer.");
        return;
    }
    std::printf("***************** Buffer at 0x%08lx: Dumping %lu Bytes from startoffset %lu\n",
                reinterpret_cast<unsigned long>(area), size, start);

    textColor(stdout, HDR1_ATTR, HDR_COLOR, HDR_BACK);
    std::printf("Offset |");
    for (unsigned long column = 0; column < COLUMS; ++column)
        std::printf(" %02lx", column);
    textColor(stdout, HDR2_ATTR, HDR_COLOR, HDR_BACK);
    std::printf("    |------------  ASCII ------------|");
    textColor(stdout, cResetStyle);
    std::printf("\n");

    const auto* bytes = static_cast<const unsigned char*>(area);
    const auto inRange = [=](unsigned long position) { return position >= start && position - start < size; };
    const auto forEachCell = [&](unsigned long line, auto printCell) {
        for (unsigned long position = line; position < line + COLUMS; ++position) {
            STextStyle style;
            dumpStyle(position, style, rules);
            textColor(stdout, style);
            printCell(position);
        }
        textColor(stdout, cResetStyle);
    };
    for (unsigned long line = start - start % COLUMS; line < start + size; line += COLUMS) {
        textColor(stdout, OFFS_ATTR, HDR_COLOR, HDR_BACK);
        std::printf("0x%04lx |", line);
        forEachCell(line, [&](unsigned long position) {
            if (inRange(position))
                std::printf(" %02x", bytes[position]);
            else
                std::printf(" --");
        });
        std::printf("    |");
        forEachCell(line, [&](unsigned long position) {
            const int byte = inRange(position) ? bytes[position] : '-';
            std::putchar(byte >= 0x20 && byte <= 0x7E ? byte : '.');
        });
        std::printf("|\n");
    }
}
