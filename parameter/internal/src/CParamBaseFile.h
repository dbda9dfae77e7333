// What definition files and value files have in common. An object serves one load or one save.
#pragma once

#include "CDomDoc.h"
#include "CParameterFileErrorHandler.h"
#include "CXmlAbstractZor7File.h"

// Why a file wasn't loaded.
enum EParamFileResult : int {
    eLoaded = 0,
    eNotOpened = 3,
    eVersionRejected = 4,
    eNoData = 5,
    eNoHardwareId = 6,
    eBadParamId = 8,
    eNoParamName = 9,
    eNoType = 10,
    eBadType = 11,
    eRepeatedParamId = 12,
    eRepeatedParamName = 13,
    eBadUnit = 14,
    eNoEnumValue = 15,
    eBadEnumValue = 16,
    eNoRadioValue = 17,
    eBadRadioValue = 18,
    eNoChecked = 19,
    eBadChecked = 20,
    eNoUnchecked = 21,
    eBadUnchecked = 22,
    eBadUndefined = 23,
    eNoValue = 24,
    eNoGroupName = 26,
    eHardwareIdRejected = 27,
    eNoSubDeviceId = 28,
    eBadSubDeviceId = 29,
    eRepeatedSubDevice = 30,
    eNoSubDevice = 31,
    eIncompleteBit = 32,
    eBadBit = 33,
    eInvertedLimits = 34,
    eRepeatedHardwareId = 35,
    eNoVisibleId = 36,
    eBadVisibleId = 37
};

class CParamBaseFile : public CXmlAbstractZor7File
{
public:
    CParamBaseFile(ICLogfile* logfile, CParameterFileErrorHandler* handler); // without a handler, the default one

    QString errorMsg() const { return mErrorMsg; }
    CXMLMetaData head() const { return mMetaData; }
    void setHead(const CXMLMetaData& head); // of the next save, with today's date; unless author and comment are empty

    bool handleVersionError(const QString& expected, const QString& found) final;

protected:
    virtual bool acceptsVersion(const QString& expected, const QString& found) = 0;
    CParameterFileErrorHandler& handler() { return mErrorHandler ? *mErrorHandler : mDefaultHandler; }

    EParamFileResult openDocument(const QString& path, const QString& rootTag, const QString& version);
    QDomElement startDocument(const QString& rootTag, const QString& version); // the root, with the head in it

    // Puts the prefix, filled with the path, before the error text and posts it. The file is kept from being overwritten.
    EParamFileResult refuse(const QString& path, const QString& prefix, EParamFileResult result);
    bool refuseToSave(const QString& path, const QString& reason);
    EParamFileResult fail(EParamFileResult result, const QString& text);
    bool readParamId(const QDomElement& param, u32& id); // 0 when there is none

    // The result for an answer of CDomDoc.
    static EParamFileResult resultOf(CDomDoc::EResult answer, EParamFileResult missing, EParamFileResult invalid);

    QString mErrorMsg;

private:
    CParameterFileErrorHandler* mErrorHandler;
    CParameterFileErrorHandler mDefaultHandler;
    CXMLMetaData mMetaData;
    bool mVersionError = false;
};
