// The profile of class "Device": who made the device, and what it is.
#pragma once

#include "CGLabels.h"
#include "CProfileHeader.h"
#include "CWriteProtectString.h"

class Z7_EXPORT CDeviceProfile : public CProfile
{
public:
    CDeviceProfile() : CDeviceProfile(CProfileHeader()) { }
    explicit CDeviceProfile(const CProfileHeader& header) : CProfile(header)
    {
        for (CGLabels* group : QList<CGLabels*> { &mProductText, &mCharacteristic.mName, &mCharacteristic.mContent })
            group->mLabels.first().mLang = QStringLiteral("en");
    }

    CWriteProtectString mVendorName { true };
    CWriteProtectString mVendorId { true };
    CWriteProtectGLabels mVendorText { true, CGLabel::eGLabelInvalid };
    CWriteProtectGLabels mDeviceFamily { true, CGLabel::eGLabelInvalid };
    CWriteProtectString mProductFamily { true };
    CWriteProtectString mProductName { false };
    CWriteProtectString mProductId { true };
    CWriteProtectGLabels mProductText { true, CGLabel::eLabel };
    CWriteProtectString mOrderNumber { true };
    QList<CVersion> mVersions;
    QDate mBuildDate;
    CWriteProtectString mSpecificationRevision { true };
    CWriteProtectString mInstanceName { false };
    CGLabels mCategory;
    CCharacteristic mCharacteristic { CGLabel::eLabel, CGLabel::eLabel }; // the first of the file
};
