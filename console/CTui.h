// The text interface of console tools: commands with a help and checked arguments, coloured output, hex dumps.
#pragma once

#include "z7Export.h"

#include <QList>
#include <QMap>
#include <QStringList>

#include <cstdio>

// Register the commands, then call exec() with the rest of the program's command line: each element is one whole
// command line. Without any, it prompts until "quit" or the end of the input.
//
//   > scan "my area" 0x10        the words: scan, my area, 0x10
class Z7_EXPORT CTui
{
public:
    // `command` is the command's name, also when its short form was typed; `arguments` are the words behind it.
    using Handler = void (*)(const CTui* tui, const QString& command, QStringList arguments);

    struct SCmd {
        Handler handler;
        QString shortCmd;    // "q"
        QString cmd;         // "quit"
        QString syntax;      // "q[uit]"
        QString title;       // "Quit"
        QString description; // may hold line breaks
    };

    enum eTextAttr { ATTR_NORMAL = 0, ATTR_BRIGHT = 1, ATTR_DIM = 2, ATTR_UNDERLINE = 4 };
    enum eTextCol {
        COL_BLACK = 0,
        COL_RED = 1,
        COL_GREEN = 2,
        COL_YELLOW = 3,
        COL_BLUE = 4,
        COL_MAGENTA = 5,
        COL_CYAN = 6,
        COL_WHITE = 7
    };

    struct STextStyle {
        eTextAttr attr = ATTR_NORMAL;
        eTextCol color = COL_WHITE;
        eTextCol back = COL_BLACK;

        STextStyle() = default;
        STextStyle(eTextAttr anAttr, eTextCol aColor, eTextCol aBack) : attr(anAttr), color(aColor), back(aBack) { }
    };

    // Colours `size` bytes of a hex dump from `offset` on.
    struct SColorRule {
        unsigned long offset;
        unsigned long size;
        STextStyle style;

        SColorRule(unsigned long anOffset, unsigned long aSize, eTextAttr attr, eTextCol color, eTextCol back)
            : offset(anOffset), size(aSize), style(attr, color, back)
        {
        }
        bool fit(unsigned long position) const { return position >= offset && position - offset < size; }
    };

    // The look of a hex dump.
    static constexpr eTextAttr VAL1_ATTR = ATTR_BRIGHT; // bytes at odd positions without a rule
    static constexpr eTextAttr VAL2_ATTR = ATTR_NORMAL; // bytes at even positions without a rule
    static constexpr eTextCol VAL_COLOR = COL_WHITE;
    static constexpr eTextCol VAL_BACK = COL_BLACK;
    static constexpr eTextAttr HDR1_ATTR = ATTR_UNDERLINE; // column numbers
    static constexpr eTextAttr HDR2_ATTR = ATTR_NORMAL;    // the rest of the header
    static constexpr eTextCol HDR_COLOR = COL_YELLOW;
    static constexpr eTextCol HDR_BACK = COL_BLACK;
    static constexpr eTextAttr OFFS_ATTR = ATTR_DIM;
    static constexpr unsigned long COLUMS = 32;

    CTui(QString appName, QString promptName);

    bool addCommand(const SCmd& command); // false, with a message, when one of its names is taken
    void exec(QStringList lines) const;
    void evalCmdLine(const QString& line) const;
    QStringList split(const QString& line) const;
    int findCmd(const QString& name) const; // -1: unknown
    void printPrompt() const;

    static void printHelp(const CTui* tui, const QString& command, QStringList arguments);
    static void quit(const CTui* tui, const QString& command, QStringList arguments);

    // Argument readers for handlers: false after printing what is wrong; `value` is then untouched. Numbers are
    // unsigned 32-bit ones in C notation. `index` counts from 0.
    static bool getU32Arg(const QString& command, const QStringList& arguments, int index, unsigned int& value,
                          const QString& argumentName);
    static bool getDefaultU32Arg(const QString& command, const QStringList& arguments, int index, unsigned int& value,
                                 const QString& argumentName, unsigned int defaultValue);
    static bool getNeededU32Arg(const QString& command, const QStringList& arguments, int index, unsigned int& value,
                                const QString& argumentName);
    static bool getDefaultStrArg(const QString& command, const QStringList& arguments, int index, QString& value,
                                 const QString& argumentName, const QString& defaultValue);
    static bool getNeededStrArg(const QString& command, const QStringList& arguments, int index, QString& value,
                                const QString& argumentName);

    // Output. Texts are written as they are, in the local 8-bit encoding; no percent sign is ever interpreted.
    static void textColor(std::FILE* stream, eTextAttr attr, eTextCol color, eTextCol back);
    static void textColor(std::FILE* stream, const STextStyle& style);
    static void color(const STextStyle& style);
    static void print(const QString& text);
    static void printColor(eTextAttr attr, eTextCol color, eTextCol back, const QString& text);
    static void printColor(const STextStyle& style, const QString& text);
    static void printError(const QString& place, const QString& message);

    // Shows area[start] to area[start + size - 1]. The first rule that fits a position colours it.
    static void hexDump(const void* area, unsigned long size, unsigned long start, const QList<SColorRule>& rules);
    static void dumpStyle(unsigned long position, STextStyle& style, const QList<SColorRule>& rules);

private:
    QString mAppName;
    QString mPromptName;
    mutable bool mQuit = false; // handlers get a const interpreter
    QList<SCmd> mCmdList;
    QMap<QString, int> mShortCmdMap; // name to index in mCmdList
    QMap<QString, int> mCmdMap;
};
