#include "KeyValueText.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <QTextCodec>

#include "Nz7eGlobal.h"
#include "SafeFile.h"

bool readTextFile(const QString& path, QByteArray& bytes)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return false;
    bytes = file.readAll();
    return file.error() == QFileDevice::NoError;
}

bool saveTextFile(const QString& path, const QByteArray& bytes)
{
    // What we may do ourselves is no permission of the file: root may write any.
    constexpr QFile::Permissions cOurs = QFile::ReadUser | QFile::WriteUser | QFile::ExeUser;
    const QFileInfo old(path); // which may hold a secret, and be for its owner alone
    QString error;
    return saveFileSafely(path, bytes, old.exists() ? old.permissions() & ~cOurs : Nz7eGlobal::FILE_PERMISSIONS, error);
}

QString textFromBytes(const QByteArray& bytes)
{
    QTextCodec::ConverterState state;
    const QString text = QTextCodec::codecForName("UTF-8")->toUnicode(bytes.constData(), bytes.size(), &state);
    const bool isUtf8 = state.invalidChars == 0 && state.remainingChars == 0;
    return isUtf8 ? text : QString::fromLatin1(bytes);
}

QHash<QString, QString> keyValues(const QByteArray& bytes)
{
    QHash<QString, QString> values;
    for (const QString& line : textFromBytes(bytes).split(QLatin1Char('\n'))) {
        const int equals = line.indexOf(QLatin1Char('='));
        if (equals < 0)
            continue;
        QString value = line.mid(equals + 1).trimmed();
        const QLatin1Char quote('"');
        if (value.size() > 1 && value.startsWith(quote) && value.endsWith(quote))
            value = value.mid(1, value.size() - 2);
        values.insert(line.left(equals).trimmed(), value);
    }
    return values;
}

QString oneLine(const QString& value)
{
    static const QRegularExpression cLineBreaks(QStringLiteral("[\\r\\n]+"));
    return QString(value).replace(cLineBreaks, QStringLiteral(" "));
}
