#include "CDeviceSettingsFileBase.h"

#include <QCoreApplication>

#include "CMessageBoardHelper.h"
#include "CStr.h"
#include "Fill.h"
#include "Nz7eGlobal.h"

using namespace Nz7eGlobal;

int CDeviceSettingsFileBase::open(const QString& fileName, const QString& version)
{
    mOpenResult = E_FILE_OK;
    const int result = openFile(fileName, version);
    return result != E_FILE_OK ? result : mOpenResult;
}

int CDeviceSettingsFileBase::openFromBuffer(const QByteArray& buffer, const QString& version)
{
    mOpenResult = E_FILE_OK;
    const int result = openBuffer(buffer, version);
    return result != E_FILE_OK ? result : mOpenResult;
}

bool CDeviceSettingsFileBase::handleVersionError(const QString& requiredVersion, const QString& fileVersion)
{
    u32 required = 0;
    u32 existing = 0;
    const bool areRevisions =
        CStr::stringToRevision(requiredVersion, required) && CStr::stringToRevision(fileVersion, existing);
    const QString text = QCoreApplication::translate("CDeviceSettingsFileBase",
                                                     "Device settings file version error: required %1, existing %2");
    CMessageBoardHelper::setDebugCritical(fill(text, required, existing), logfile());
    mOpenResult = areRevisions ? E_FILE_WRONG_VERSION : E_FILE_FAILED;
    return false;
}
