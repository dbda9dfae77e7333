// The profile of class "CommunicationNetwork": the device as the bus sees it, with its objects and baud rates.
#pragma once

#include "CCanOpenObject.h"
#include "CGLabels.h"
#include "CProfileHeader.h"
#include "CWriteProtectString.h"

class Z7_EXPORT CNetworkCanOpenProfile : public CProfile
{
public:
    // In kbit/s.
    enum EBaudrate : i32 {
        eBaudInvalid = -1,
        eBaudAuto = 0,
        eBaud10 = 10,
        eBaud20 = 20,
        eBaud50 = 50,
        eBaud100 = 100,
        eBaud125 = 125,
        eBaud250 = 250,
        eBaud500 = 500,
        eBaud800 = 800,
        eBaud1000 = 1000,
    };

    CNetworkCanOpenProfile() : CProfile(CProfileHeader()) { }
    explicit CNetworkCanOpenProfile(const CProfileHeader& header) : CProfile(header) { }

    static QString baudrateAsStr(EBaudrate rate);
    static EBaudrate baudrateFromStr(const QString& text);
    static QMap<EBaudrate, QString> createBaudrateMap();

    CWriteProtectString mVendorId { true };
    CWriteProtectGLabels mDeviceFamily { true, CGLabel::eGLabelInvalid };
    CWriteProtectString mProductId { true };
    QList<CVersion> mVersions;
    QDate mBuildDate;
    CWriteProtectString mSpecificationRevision { true };
    u32 mMandatoryObjects = 0;
    u32 mOptionalObjects = 0;
    u32 mManufacturerObjects = 0;
    QMap<u32, CCanOpenObject> mObjects; // by index
    EBaudrate mBaudrate = eBaud250;
    QList<EBaudrate> mSupportedBaudrates;
};
