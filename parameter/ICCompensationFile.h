// The compensation table of one axis, for programs that measure and edit it. The controller has a reader of its own.
//
//   <C_COMPENSATION_FORMAT version="1.0">
//      <Head/>
//      <HEADER> <MIN>0.0</MIN> <MAX>1000.0</MAX> </HEADER>
//      <POINTLIST>
//         <POINT> <POSITION>0.0</POSITION> <ADJUST>0.002</ADJUST> </POINT>      older files say ERROR for ADJUST
//
// All numbers stay the texts that they were. Neither loading nor saving checks them.
#pragma once

#include <QList>

#include "CCompensationHeader.h"
#include "CCompensationPoint.h"
#include "CXMLMetaData.h"

class ICLogfile;

class Z7_EXPORT ICCompensationFile
{
public:
    enum EDataPointFormat : i32 { eDataPointAdjust, eDataPointError, eDataPointNone };

    enum ECompensationError : i32 {
        eCompOk,
        eCompMissingElement, // or an empty buffer
        eCompOpenError,
        eCompRootError, // of a buffer; for a file it is eCompOpenError
        eCompVersionError,
        eCompSaveError
    };

    static ICCompensationFile* create(ICLogfile* log); // the caller deletes it; the log may be null
    virtual ~ICCompensationFile();

    virtual QString errorMsg() const = 0;
    virtual void clear() = 0;

    // Loading clears first. It takes any file of the same major version; an empty version takes all. A file that failed
    // to load is renamed before its path is saved to.
    virtual ECompensationError load(const QString& path, const QString& version) = 0;
    virtual ECompensationError loadFromBuffer(const QByteArray& buffer, const QString& version) = 0;
    virtual ECompensationError save(const QString& path, const QString& version) = 0;
    virtual ECompensationError saveToBuffer(QByteArray& buffer, const QString& version) = 0;

    virtual CXMLMetaData metaData() const = 0; // saving fills an empty one with the user's name and today's date
    virtual bool setMetaData(const CXMLMetaData& metaData) = 0;
    virtual CCompensationHeader header() const = 0;
    virtual void setHeader(const CCompensationHeader& header) = 0;

    // An index without a point gives an empty point, changes nothing, and is no error.
    virtual int count() const = 0;
    virtual int size() const = 0;
    virtual QList<CCompensationPoint> allPoints() const = 0;
    virtual void setAllPoints(const QList<CCompensationPoint>& points) = 0;
    virtual CCompensationPoint point(int index) const = 0;
    virtual ECompensationError setPoint(int index, const CCompensationPoint& point) = 0;
    virtual void appendPoint(const CCompensationPoint& point) = 0;
    virtual ECompensationError insertPoint(int index, const CCompensationPoint& point) = 0; // before that one
    virtual ECompensationError removePoint(int index) = 0;

    // A good table has its maximum above its minimum, and between them up to 511 points at rising positions.
    virtual bool checkHeader() const = 0;
    virtual bool checkPoint(int index) const = 0;                  // against both its neighbours
    virtual bool checkAllPoints(QList<int>* badIndices) const = 0; // each against all before it; the list may be null
    virtual int checkAll() const = 0;                              // 0: good, 1: a bad header, 2: a bad point

    virtual EDataPointFormat detectedDataPointFormat() const = 0;
    virtual void setDataPointSaveFormat(EDataPointFormat format) = 0; // until the next load
};
