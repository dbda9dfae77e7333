#include "QUrlInfo.h"

#include <QRegularExpression>

namespace {

int permissionsOf(const QString& letters)
{
    int bits = 0;
    for (const QChar letter : letters)
        bits = bits << 1 | int(letter.isLower()); // "S" and "T" are special bits without the right to execute
    return bits;
}

QDateTime timeOf(const QString& monthName, int day, const QString& timeOrYear, const QDateTime& now)
{
    static const QStringList cMonths = QStringLiteral("jan feb mar apr may jun jul aug sep oct nov dec").split(' ');
    const int month = cMonths.indexOf(monthName.toLower()) + 1;
    if (!timeOrYear.contains(':'))
        return { QDate(timeOrYear.toInt(), month, day), QTime(0, 0) };

    const QDate latest = now.date().addDays(1);
    QDate date(latest.year(), month, day);
    if (!date.isValid() || date > latest)
        date = QDate(latest.year() - 1, month, day);
    return { date, QTime::fromString(timeOrYear, "h:mm") };
}

} // namespace

QUrlInfo QUrlInfo::fromListing(const QString& line, const QDateTime& now)
{
    // -rw-r--r--   1 root  root  1234 Dec 26 10:43 a name with blanks
    // Some servers leave the group out; a device has two numbers in place of the size. One blank precedes the name.
    static const QRegularExpression cEntry(
        R"(^(?<kind>[-a-z])(?<rights>[-rwxsStT]{9})\S? +\d+ +(?<owner>\S+) +(?:(?<group>\S+) +)??)"
        R"((?:\d+, *\d+|(?<size>\d+)) +(?<month>\pL{3}) +(?<day>\d\d?) +(?<when>\d\d?:\d\d|\d{4}) (?<name>.+)$)");
    const QRegularExpressionMatch match = cEntry.match(line);
    QUrlInfo info;
    if (!match.hasMatch())
        return info;

    info.mKind = match.captured("kind").at(0);
    info.mName = info.isSymLink() ? match.captured("name").section(" -> ", 0, 0) : match.captured("name");
    info.mPermissions = permissionsOf(match.captured("rights"));
    info.mOwner = match.captured("owner");
    info.mGroup = match.captured("group");
    info.mSize = match.captured("size").toLongLong();
    info.mLastModified = timeOf(match.captured("month"), match.captured("day").toInt(), match.captured("when"), now);
    return info;
}
