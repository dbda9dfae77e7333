#include "FtpUsers.h"

#include "Desktop.h"
#include "Fill.h"
#include "ICXmlSettings.h"

#include <QCoreApplication>
#include <QFile>

#include <memory>

namespace {
constexpr char cFileName[] = "ftpUsers.xml";
}

std::optional<QString> readFtpPassword(const QString& userName, QString& error)
{
    // From its bytes: settings that know their file would make a missing one, and rename one they can't read.
    QFile file(Desktop::libraryDirectory(cFileName) + cFileName);
    if (!file.open(QIODevice::ReadOnly)) {
        error = fill(QCoreApplication::translate("CFtpClientHandler", "Cannot read the passwords from \"%1\": %2"),
                     file.fileName(), file.errorString());
        return std::nullopt;
    }
    const std::unique_ptr<ICXmlSettings> settings(ICXmlSettings::createXmlSettings(file.readAll(), "1.0"));
    QString password;
    if (settings->getValue("Passwords", userName, password))
        return password;
    error = fill(QCoreApplication::translate("CFtpClientHandler", "\"%1\" holds no password for the user \"%2\"."),
                 file.fileName(), userName);
    return std::nullopt;
}
