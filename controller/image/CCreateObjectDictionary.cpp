#include "CCreateObjectDictionary.h"

#include "CParamFile.h"
#include "commandline.h"
#include "errorcodes.h"

#include <cstdio>

CCreateObjectDictionary::CCreateObjectDictionary(QString fileName, u32& result)
    : mFile(path(fileName)), mNowhere(QStringLiteral("/dev/null"))
{
    const QByteArray fullPath = mFile.fileName().toLocal8Bit();
    std::printf("\nProjektname: %s", NCmdLine::sCmdLine.ProjectName);
    std::printf("\nDateiname: %s", fullPath.constData());
    if (mFile.open(QIODevice::WriteOnly)) {
        std::printf("\n create ok %s\n", fullPath.constData());
        setDevice(&mFile);
        result = 0;
    } else {
        std::printf("\n create fault %s\n", fullPath.constData());
        mNowhere.open(QIODevice::WriteOnly);
        setDevice(&mNowhere);
        result = eERR_CreateXMLFile;
    }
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
    if (device() == &mFile) {
        writeEndDocument();
        mComplete = !hasError() && mFile.commit();
        setDevice(&mNowhere);
    }
    return mComplete ? 0 : u32 { eERR_CreateXMLFile };
}

QString CCreateObjectDictionary::path(const QString& fileName)
{
    return CParamFile::path(false, fileName);
}
