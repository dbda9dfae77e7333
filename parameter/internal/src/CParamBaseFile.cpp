#include "CParamBaseFile.h"

#include <QCoreApplication>

#include "Fill.h"
#include "NZor7XmlTags.h"
#include "NumberBases.h"

using namespace NZor7XmlTags;

CParamBaseFile::CParamBaseFile(ICLogfile* logfile, CParameterFileErrorHandler* handler)
    : CXmlAbstractZor7File(logfile),
      mErrorMsg(QCoreApplication::translate("CParamBaseFile", "Ok")),
      mErrorHandler(handler),
      mDefaultHandler(logfile),
      mMetaData(QDate::currentDate(), QStringLiteral("VX3"), QStringLiteral("automatic generated"))
{
}

void CParamBaseFile::setHead(const CXMLMetaData& head)
{
    if (!head.author().isEmpty() || !head.comment().isEmpty())
        mMetaData = CXMLMetaData(QDate::currentDate(), head.author(), head.comment());
}

bool CParamBaseFile::handleVersionError(const QString& expected, const QString& found)
{
    mVersionError = !acceptsVersion(expected, found);
    return !mVersionError;
}

EParamFileResult CParamBaseFile::openDocument(const QString& path, const QString& rootTag, const QString& version)
{
    mVersionError = false;
    if (!open(path, rootTag, version, mErrorMsg))
        return mVersionError ? eVersionRejected : eNotOpened;
    mMetaData = metaData();
    return eLoaded;
}

QDomElement CParamBaseFile::startDocument(const QString& rootTag, const QString& version)
{
    createNewDocument(rootTag, version);
    setMetaData(mMetaData);
    return domDocument().documentElement();
}

EParamFileResult CParamBaseFile::refuse(const QString& path, const QString& prefix, EParamFileResult result)
{
    rememberAsUnreadable(path);
    mErrorMsg.prepend(fill(prefix, path));
    setMessageBoardCritical(mErrorMsg);
    return result;
}

bool CParamBaseFile::refuseToSave(const QString& path, const QString& reason)
{
    mErrorMsg = fill(QCoreApplication::translate("CParamBaseFile", "Cannot write file %1: %2"), path, reason);
    setMessageBoardCritical(mErrorMsg);
    return false;
}

EParamFileResult CParamBaseFile::fail(EParamFileResult result, const QString& text)
{
    mErrorMsg = text;
    return result;
}

bool CParamBaseFile::readParamId(const QDomElement& param, u32& id)
{
    id = 0;
    return !param.hasAttribute(ATTR_ID)
           || CDomDoc::success(CDomDoc::existingAttributeAsU32(ATTR_ID, param, id, mErrorMsg, cByPrefix));
}

EParamFileResult CParamBaseFile::resultOf(CDomDoc::EResult answer, EParamFileResult missing, EParamFileResult invalid)
{
    if (CDomDoc::success(answer))
        return eLoaded;
    return answer == CDomDoc::eNotFound ? missing : invalid;
}
