// The reader of CANopen device descriptions (ISO 15745, *.xdd).
//
//   const std::unique_ptr<ICIso15745> description(ICIso15745::create());
//   if (description->load("drive.xdd", error))
//       name = description->getObj(0x1008).mDefaultValue;
#pragma once

#include "CDeviceProfile.h"
#include "CNetworkCanOpenProfile.h"

class Z7_EXPORT ICIso15745
{
public:
    // The caller deletes it.
    static ICIso15745* create();

    virtual ~ICIso15745() = default;

    // Adds the file to what the reader holds, so an object that is there already is an error. What was read before an
    // error stays. `vendorName` and `productName` must have the attribute `readOnly`, and there may be no
    // `standardComplianceList`.
    virtual bool load(const QString& fileName, QString& error) = 0;
    // Descriptions can't be written: always false.
    virtual bool save(const QString& fileName, QString& error) = 0;

    // The objects of the network profile. One that isn't there comes back not valid.
    virtual CCanOpenObject getObj(u32 index) = 0;
    virtual bool addObject(const CCanOpenObject& object, QString& error) = 0;
    virtual QMap<u32, CCanOpenObject> getObjList() = 0;

    virtual CDeviceProfile& deviceProfile() = 0;
    virtual CNetworkCanOpenProfile& networkProfile() = 0;
};
