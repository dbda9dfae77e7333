#include "CTui.h"

#include "CStr.h"
#include "Fill.h"

#include <cstdlib>

CTui::CTui(QString appName, QString promptName) : mAppName(appName), mPromptName(promptName)
{
    addCommand({ printHelp, "?", "help", "?|help", "Help", "Displays this help." });
    addCommand({ quit, "q", "quit", "q[uit]", "Quit", "Quit this application." });
}

bool CTui::addCommand(const SCmd& command)
{
    if (mShortCmdMap.contains(command.shortCmd)) {
        printError("addCommand", QStringLiteral("The short command \"%1\" already exists !").arg(command.shortCmd));
        return false;
    }
    if (mCmdMap.contains(command.cmd)) {
        printError("addCommand", QStringLiteral("The command \"%1\" already exists !").arg(command.cmd));
        return false;
    }
    mShortCmdMap.insert(command.shortCmd, mCmdList.size());
    mCmdMap.insert(command.cmd, mCmdList.size());
    mCmdList.append(command);
    return true;
}

void CTui::exec(QStringList lines) const
{
    for (const QString& line : lines)
        evalCmdLine(line);
    if (!lines.isEmpty())
        return;

    // A line is run as a whole, however long: half of a command could change live memory.
    char* line = nullptr;
    size_t capacity = 0;
    while (!mQuit) {
        printPrompt();
        std::fflush(stdout);
        const ssize_t length = ::getline(&line, &capacity, stdin);
        if (length < 0)
            break; // end of the input
        evalCmdLine(QString::fromUtf8(line, static_cast<int>(length)).trimmed());
    }
    std::free(line);
}

void CTui::evalCmdLine(const QString& line) const
{
    QStringList words = split(line);
    if (words.isEmpty())
        return;
    const QString word = words.takeFirst();
    const int index = findCmd(word);
    if (index < 0) {
        printError(QString(), QStringLiteral("Command \"%1\" not found. Use \"?|help\" for info.").arg(word));
        return;
    }
    const SCmd command = mCmdList.at(index);
    command.handler(this, command.cmd, words);
}

// Blanks separate words. What stands between double quotes is one word; the quotes also end the words they touch.
QStringList CTui::split(const QString& line) const
{
    QStringList words;
    bool quoted = false;
    int start = 0;
    for (int i = 0; i <= line.size(); ++i) {
        const bool end = i == line.size();
        const bool quote = !end && line[i] == QLatin1Char('"');
        if (!end && !quote && (quoted || line[i] != QLatin1Char(' ')))
            continue;
        if (i > start)
            words.append(line.mid(start, i - start));
        start = i + 1;
        if (quote)
            quoted = !quoted;
    }
    return words;
}

int CTui::findCmd(const QString& name) const
{
    return mShortCmdMap.value(name, mCmdMap.value(name, -1));
}

void CTui::printPrompt() const
{
    printColor(ATTR_BRIGHT, COL_YELLOW, COL_BLACK, mPromptName + QLatin1Char('>'));
}

void CTui::printHelp(const CTui* tui, const QString&, QStringList)
{
    const QString headline = QStringLiteral("How to use \"%1\" :").arg(tui->mAppName);
    textColor(stdout, ATTR_BRIGHT, COL_WHITE, COL_BLACK);
    print('\n' + headline + '\n' + QString(headline.size(), QLatin1Char('=')) + "\n\n");
    for (const SCmd& command : tui->mCmdList) {
        textColor(stdout, ATTR_BRIGHT, COL_MAGENTA, COL_BLACK);
        print(command.title + '\n');
        textColor(stdout, ATTR_BRIGHT, COL_GREEN, COL_BLACK);
        print("\tsyntax: ");
        textColor(stdout, ATTR_NORMAL, COL_GREEN, COL_BLACK);
        print(command.syntax + '\n');
        textColor(stdout, ATTR_NORMAL, COL_WHITE, COL_BLACK);
        print('\t' + command.description + '\n');
    }
}

void CTui::quit(const CTui* tui, const QString&, QStringList)
{
    tui->mQuit = true;
}

bool CTui::getU32Arg(const QString& command, const QStringList& arguments, int index, unsigned int& value,
                     const QString& argumentName)
{
    const QString& text = arguments.at(index);
    if (CStr::strToU32(text, value, 0))
        return true;
    printError(command,
               fill("Error in %1. argument (%2). \"%3\" is not a valid U32 value.", index + 1, argumentName, text));
    return false;
}

bool CTui::getDefaultU32Arg(const QString& command, const QStringList& arguments, int index, unsigned int& value,
                            const QString& argumentName, unsigned int defaultValue)
{
    if (index < arguments.size())
        return getU32Arg(command, arguments, index, value, argumentName);
    value = defaultValue;
    return true;
}

static bool isThere(const QString& command, const QStringList& arguments, int index, const QString& argumentName)
{
    if (index < arguments.size())
        return true;
    CTui::printError(command, fill("%1. Argument (%2) is missing.", index + 1, argumentName));
    return false;
}

bool CTui::getNeededU32Arg(const QString& command, const QStringList& arguments, int index, unsigned int& value,
                           const QString& argumentName)
{
    return isThere(command, arguments, index, argumentName)
           && getU32Arg(command, arguments, index, value, argumentName);
}

bool CTui::getDefaultStrArg(const QString&, const QStringList& arguments, int index, QString& value, const QString&,
                            const QString& defaultValue)
{
    value = arguments.value(index, defaultValue);
    return true;
}

bool CTui::getNeededStrArg(const QString& command, const QStringList& arguments, int index, QString& value,
                           const QString& argumentName)
{
    if (!isThere(command, arguments, index, argumentName))
        return false;
    value = arguments.at(index);
    return true;
}
