#include "CParameterFileErrorHandler.h"

#include <QCoreApplication>

#include "Fill.h"
#include "Versions.h"

namespace {

QString tr(const char* text)
{
    return QCoreApplication::translate("CParameterFileErrorHandler", text);
}

} // namespace

CParameterFileErrorHandler::~CParameterFileErrorHandler() = default;

bool CParameterFileErrorHandler::handleHardwareIdError(const QString& expected, const QString& found,
                                                       QString& errorText)
{
    if (expected.isEmpty() || expected == found)
        return true;
    errorText = fill(tr("Hardware id '%1' is wrong. Expected was '%2'."), found, expected);
    return false;
}

bool CParameterFileErrorHandler::handleHardwareIdError(QString& hwId, const QStringList& hwIds, QString& errorText)
{
    if (hwId.isEmpty() && !hwIds.isEmpty())
        hwId = hwIds.first();
    if (hwIds.contains(hwId))
        return true;
    errorText = fill(tr("There is no matching hardware id for '%1'."), hwId);
    return false;
}

bool CParameterFileErrorHandler::handleFileVersionError(const QString& expected, const QString& found)
{
    return haveSameMajorNumber(expected, found).value_or(true);
}

bool CParameterFileErrorHandler::handleDefFileVersionError(const QString& expected, const QString& found)
{
    return handleFileVersionError(expected, found);
}

bool CParameterFileErrorHandler::handleValueFileVersionError(const QString& expected, const QString& found)
{
    return handleFileVersionError(expected, found);
}
