// The compensation file: reading, writing and checking its table.

#include "ICCompensationFile.h"

#include <QCoreApplication>

#include "CMajorVersionFile.h"
#include "CMessageBoardHelper.h"
#include "Elements.h"
#include "Fill.h"
#include "NZor7XmlTags.h"

using namespace NZor7XmlTags;

namespace {

constexpr int cMaxPoints = 511;

QString tr(const char* text)
{
    return QCoreApplication::translate("CCompensationFileImpl", text);
}

CParamVal numberIn(const QDomElement& parent, QLatin1String tag)
{
    return CDomDoc::existingSubElementAsString(tag, parent, QStringLiteral("0.0"));
}

QLatin1String adjustmentTag(ICCompensationFile::EDataPointFormat format)
{
    return format == ICCompensationFile::eDataPointAdjust ? TAG_COMPENSATION_ADJUST : TAG_COMPENSATION_ERROR;
}

class CCompensationFileImpl : public ICCompensationFile, public CMajorVersionFile
{
public:
    explicit CCompensationFileImpl(ICLogfile* log) : CMajorVersionFile(log) { }

    QString errorMsg() const override { return mErrorMsg; }
    void clear() override;

    ECompensationError load(const QString& path, const QString& version) override;
    ECompensationError loadFromBuffer(const QByteArray& buffer, const QString& version) override;
    ECompensationError save(const QString& path, const QString& version) override;
    ECompensationError saveToBuffer(QByteArray& buffer, const QString& version) override;

    CXMLMetaData metaData() const override { return mMetaData; }
    bool setMetaData(const CXMLMetaData& metaData) override;
    CCompensationHeader header() const override { return mHeader; }
    void setHeader(const CCompensationHeader& header) override { mHeader = header; }

    int count() const override { return mPoints.count(); }
    int size() const override { return mPoints.count(); }
    QList<CCompensationPoint> allPoints() const override { return mPoints; }
    void setAllPoints(const QList<CCompensationPoint>& points) override { mPoints = points; }
    CCompensationPoint point(int index) const override { return mPoints.value(index); }
    ECompensationError setPoint(int index, const CCompensationPoint& point) override;
    void appendPoint(const CCompensationPoint& point) override { mPoints.append(point); }
    ECompensationError insertPoint(int index, const CCompensationPoint& point) override;
    ECompensationError removePoint(int index) override;

    bool checkHeader() const override { return mHeader.maximum().asF64() > mHeader.minimum().asF64(); }
    bool checkPoint(int index) const override;
    bool checkAllPoints(QList<int>* badIndices) const override;
    int checkAll() const override;

    EDataPointFormat detectedDataPointFormat() const override { return mDetectedFormat; }
    void setDataPointSaveFormat(EDataPointFormat format) override { mSaveFormat = format; }

private:
    using CXmlAbstractZor7File::metaData;
    using CXmlAbstractZor7File::save;
    using CXmlAbstractZor7File::setMetaData;

    ECompensationError readTable(EOpenResult opened);
    QDomElement requiredElement(QLatin1String tag);
    void readPoints(const QDomElement& list);
    void writeTable(const QString& version);

    bool hasPoint(int index) const { return index >= 0 && index < count(); }
    double positionAt(int index) const { return mPoints[index].position().asF64(); }
    bool fitsTheTable(int index) const;

    QString mErrorMsg;
    EDataPointFormat mDetectedFormat = eDataPointNone;
    EDataPointFormat mSaveFormat = eDataPointAdjust;
    CXMLMetaData mMetaData;
    CCompensationHeader mHeader;
    QList<CCompensationPoint> mPoints;
};

void CCompensationFileImpl::clear()
{
    mErrorMsg.clear();
    mDetectedFormat = eDataPointNone;
    mSaveFormat = eDataPointAdjust;
    mMetaData = {};
    mHeader.clear();
    mPoints.clear();
}

// Reading

ICCompensationFile::ECompensationError CCompensationFileImpl::load(const QString& path, const QString& version)
{
    clear();
    const ECompensationError error = readTable(openPath(path, TAG_ROOT_C_COMPENSATION, version, mErrorMsg));
    if (error)
        rememberAsUnreadable(path);
    return error;
}

ICCompensationFile::ECompensationError CCompensationFileImpl::loadFromBuffer(const QByteArray& buffer,
                                                                             const QString& version)
{
    clear();
    return readTable(openBuffer(buffer, TAG_ROOT_C_COMPENSATION, version, mErrorMsg));
}

ICCompensationFile::ECompensationError CCompensationFileImpl::readTable(EOpenResult opened)
{
    constexpr ECompensationError cErrorByOpenResult[] = { eCompOk, eCompMissingElement, eCompOpenError, eCompRootError,
                                                          eCompVersionError };
    if (opened != eOpened)
        return cErrorByOpenResult[opened];
    mMetaData = CXmlAbstractZor7File::metaData();

    const QDomElement range = requiredElement(TAG_COMPENSATION_HEADER);
    if (range.isNull())
        return eCompMissingElement;
    mHeader.setMinimum(numberIn(range, TAG_COMPENSATION_MIN));
    mHeader.setMaximum(numberIn(range, TAG_COMPENSATION_MAX));

    const QDomElement list = requiredElement(TAG_COMPENSATION_POINTLIST);
    if (list.isNull())
        return eCompMissingElement;
    readPoints(list);
    return eCompOk;
}

QDomElement CCompensationFileImpl::requiredElement(QLatin1String tag)
{
    const QDomElement element = existingDomElement(tag, domDocument().documentElement());
    if (element.isNull())
        mErrorMsg = fill(tr("Parse error, %1 not found."), QString(tag));
    return element;
}

// The first point decides on the format of all.
void CCompensationFileImpl::readPoints(const QDomElement& list)
{
    QDomElement element = list.firstChildElement(TAG_COMPENSATION_POINT);
    if (element.isNull())
        return;
    mDetectedFormat = element.firstChildElement(TAG_COMPENSATION_ERROR).isNull() ? eDataPointAdjust : eDataPointError;
    if (mDetectedFormat == eDataPointError)
        CMessageBoardHelper::setFormDebugWarning(tr("Old compensation data point format found."), logfile());
    for (; !element.isNull(); element = element.nextSiblingElement(TAG_COMPENSATION_POINT)) {
        CCompensationPoint point;
        point.setPosition(numberIn(element, TAG_COMPENSATION_POSITION));
        point.setAdjustment(numberIn(element, adjustmentTag(mDetectedFormat)));
        mPoints.append(point);
    }
}

// Writing

ICCompensationFile::ECompensationError CCompensationFileImpl::save(const QString& path, const QString& version)
{
    writeTable(version);
    return CXmlAbstractZor7File::save(path, mErrorMsg) ? eCompOk : eCompSaveError;
}

ICCompensationFile::ECompensationError CCompensationFileImpl::saveToBuffer(QByteArray& buffer, const QString& version)
{
    writeTable(version);
    return CXmlAbstractZor7File::save(buffer, mErrorMsg) ? eCompOk : eCompSaveError;
}

void CCompensationFileImpl::writeTable(const QString& version)
{
    if (mMetaData.isEmpty())
        mMetaData = CXMLMetaData(QDate::currentDate(), qEnvironmentVariable("USER"), QString());
    createNewDocument(TAG_ROOT_C_COMPENSATION, version);
    CXmlAbstractZor7File::setMetaData(mMetaData);

    const QDomElement root = domDocument().documentElement();
    const QDomElement range = appendElement(root, TAG_COMPENSATION_HEADER);
    appendElement(range, TAG_COMPENSATION_MIN, mHeader.minimum().asStr());
    appendElement(range, TAG_COMPENSATION_MAX, mHeader.maximum().asStr());

    const QDomElement list = appendElement(root, TAG_COMPENSATION_POINTLIST);
    for (const CCompensationPoint& point : qAsConst(mPoints)) {
        const QDomElement element = appendElement(list, TAG_COMPENSATION_POINT);
        appendElement(element, TAG_COMPENSATION_POSITION, point.position().asStr());
        appendElement(element, adjustmentTag(mSaveFormat), point.adjustment().asStr());
    }
}

// Editing

bool CCompensationFileImpl::setMetaData(const CXMLMetaData& metaData)
{
    mMetaData = metaData;
    return true;
}

ICCompensationFile::ECompensationError CCompensationFileImpl::setPoint(int index, const CCompensationPoint& point)
{
    if (hasPoint(index))
        mPoints.replace(index, point);
    return eCompOk;
}

ICCompensationFile::ECompensationError CCompensationFileImpl::insertPoint(int index, const CCompensationPoint& point)
{
    if (hasPoint(index))
        mPoints.insert(index, point);
    return eCompOk;
}

ICCompensationFile::ECompensationError CCompensationFileImpl::removePoint(int index)
{
    if (hasPoint(index))
        mPoints.removeAt(index);
    return eCompOk;
}

// Checking

bool CCompensationFileImpl::fitsTheTable(int index) const
{
    return index < cMaxPoints && positionAt(index) >= mHeader.minimum().asF64()
           && positionAt(index) <= mHeader.maximum().asF64();
}

bool CCompensationFileImpl::checkPoint(int index) const
{
    return hasPoint(index) && fitsTheTable(index) && (index == 0 || positionAt(index - 1) < positionAt(index))
           && (index == count() - 1 || positionAt(index) < positionAt(index + 1));
}

bool CCompensationFileImpl::checkAllPoints(QList<int>* badIndices) const
{
    QList<int> bad;
    double highest = mHeader.minimum().asF64();
    for (int index = 0; index < count(); ++index) {
        const bool rises = index == 0 || positionAt(index) > highest;
        if (!rises || !fitsTheTable(index))
            bad.append(index);
        highest = std::max(highest, positionAt(index));
    }
    if (badIndices)
        *badIndices = bad;
    return bad.isEmpty();
}

int CCompensationFileImpl::checkAll() const
{
    if (!checkHeader())
        return 1;
    return checkAllPoints(nullptr) ? 0 : 2;
}

} // namespace

ICCompensationFile* ICCompensationFile::create(ICLogfile* log)
{
    return new CCompensationFileImpl(log);
}

ICCompensationFile::~ICCompensationFile() = default;

CCompensationHeader::~CCompensationHeader() = default;

CCompensationPoint::~CCompensationPoint() = default;
