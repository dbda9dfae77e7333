// Writes a configuration file as an XML stream, and puts it in place when it is complete.
#include "CCreateObjectDictionary.h"

#include "CParamFile.h"
#include "Nz7eGlobal.h"
#include "SafeFile.h"
#include "commandline.h"
#include "errorcodes.h"

#include <QFileInfo>

#include <cstdio>

CCreateObjectDictionary::CCreateObjectDictionary(QString fileName, u32& result) : mPath(path(fileName))
{
    const QByteArray fullPath = mPath.toLocal8Bit();
    std::printf("\nProjektname: %s", NCmdLine::sCmdLine.ProjectName);
    std::printf("\nDateiname: %s", fullPath.constData());
    const QFileInfo file(mPath), folder(file.absolutePath());
    mIsOpen = folder.isDir() && folder.isWritable() && (!file.exists() || (file.isFile() && file.isWritable()));
    std::printf(mIsOpen ? "\n create ok %s\n" : "\n create fault %s\n", fullPath.constData());
    result = mIsOpen ? 0 : u32 { eERR_CreateXMLFile };
    mContent.open(QIODevice::WriteOnly);
    setDevice(&mContent);
    setCodec("UTF-16");
    setAutoFormatting(true);
}

CCreateObjectDictionary::~CCreateObjectDictionary()
{
    finish();
    std::printf("\n close \n");
}

u32 CCreateObjectDictionary::finish()
{
    if (mIsOpen) {
        mIsOpen = false;
        writeEndDocument();
        const auto permissions = QFile::exists(mPath) ? QFile::permissions(mPath) : Nz7eGlobal::FILE_PERMISSIONS;
        QString error;
        mComplete = !hasError() && saveFileSafely(mPath, mContent.data(), permissions, error);
        if (!mComplete)
            std::printf("\n%s\n", error.toLocal8Bit().constData());
    }
    return mComplete ? 0 : u32 { eERR_CreateXMLFile };
}

QString CCreateObjectDictionary::path(const QString& fileName)
{
    return CParamFile::path(false, fileName);
}
