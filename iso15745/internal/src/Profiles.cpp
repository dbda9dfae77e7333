// What is read of a profile; [ ] may be missing.
//
//   ProfileHeader
//   ProfileBody of a device     [DeviceIdentity]
//                               DeviceFunction / capabilities / characteristicsList / characteristic, [category]
//   ProfileBody of a network    ApplicationLayers / [identity], CANopenObjectList / CANopenObject / [CANopenSubObject]
//                               TransportLayers / PhysicalLayer / baudRate / supportedBaudRate
#include "Profiles.h"

#include "CDeviceProfile.h"
#include "CElement.h"
#include "CNetworkCanOpenProfile.h"
#include "NIso15745Tags.h"
#include "NZor7XmlTags.h"

using namespace NIso15745Tags;

namespace {

constexpr int cByPrefix = 0; // number bases
constexpr int cHexadecimal = 16;

constexpr std::pair<QLatin1String, QString CCanOpenSubObject::*> cOptionalObjectTexts[] = {
    { ATTR_LOW_LIMIT, &CCanOpenSubObject::mLowLimit },         { ATTR_HIGH_LIMIT, &CCanOpenSubObject::mHighLimit },
    { ATTR_DEFAULT_VALUE, &CCanOpenSubObject::mDefaultValue }, { ATTR_ACTUAL_VALUE, &CCanOpenSubObject::mActualValue },
    { ATTR_DENOTATION, &CCanOpenSubObject::mDenotation },      { ATTR_UNIQUE_ID_REF, &CCanOpenSubObject::mUniqueIdRef },
};

// The child must be there, but a text that is no number just leaves the value as it is.
bool readLenientNumber(const CElement& parent, const QString& tag, u32& value)
{
    if (!parent.child(tag))
        return false;
    value = CDomDoc::existingSubElementAsU32(tag, parent.dom(), value, cByPrefix);
    return true;
}

bool readHeader(const CElement& element, CProfileHeader& header)
{
    QString classId;
    if (!(element.child(TAG_PROFILE_IDENTIFICATION).read(header.mProfileIdentification)
          && element.child(TAG_PROFILE_REVISION).read(header.mProfileRevision)
          && element.child(TAG_PROFILE_NAME).read(header.mProfileName)
          && element.child(TAG_PROFILE_SOURCE).read(header.mProfileSource)
          && element.child(TAG_PROFILE_CLASS_ID).read(classId)))
        return false;
    header.mClassId = CProfileHeader::classIdFromStr(classId);
    header.mProfileDate = CDomDoc::existingSubElementAsDate(TAG_PROFILE_DATE, element.dom(), QDate());
    element.optionalChild(TAG_PROFILE_ADD_INFOS).read(header.mAdditionalInformation);
    header.mIasInterfaceType =
        CProfileHeader::iasIfTypFromStr(element.optionalChild(TAG_IAS_INTERFACE_TYPE).dom().text());

    const CElement reference = element.child(TAG_ISO15745_REFERENCE);
    return readLenientNumber(reference, TAG_ISO15745_PART, header.mIso15745Part)
           && readLenientNumber(reference, TAG_ISO15745_EDITION, header.mIso15745Edition)
           && reference.child(TAG_ISO15745_TECHNOLOGY).read(header.mProfileTechnology);
}

bool readFileInformation(const CElement& body, CProfile& profile)
{
    const QDomElement& dom = body.dom();
    profile.mFileCreationTime = CDomDoc::existingAttributeAsTime(ATTR_FILE_CREATION_TIME, dom, QTime());
    profile.mFileModificationDate = CDomDoc::existingAttributeAsDate(ATTR_FILE_MODIFICATION_DATE, dom, QDate());
    profile.mFileModificationTime = CDomDoc::existingAttributeAsTime(ATTR_FILE_MODIFICATION_TIME, dom, QTime());
    profile.mFileModifiedBy = body.optionalAttribute(ATTR_FILE_MODIFIED_BY);
    return CDomDoc::success(
               CDomDoc::existingAttributeAsDate(ATTR_FILE_CREATION_DATE, dom, profile.mFileCreationDate, body.error()))
           && body.attribute(ATTR_FILE_CREATOR, profile.mFileCreator)
           && body.attribute(ATTR_FILE_NAME, profile.mFileName)
           && body.attribute(ATTR_FILE_VERSION, profile.mFileVersion);
}

QList<CVersion> versionsOf(const CElement& identity)
{
    QList<CVersion> versions;
    identity.eachChild(TAG_VERSION, [&](const CElement& element) {
        CVersion version(element.optionalAttribute(ATTR_READ_ONLY) == NZor7XmlTags::VALUE_TRUE);
        version.mValue = element.dom().text();
        version.mVersionType = CVersion::versionTypeFromStr(element.optionalAttribute(ATTR_VERSION_TYPE));
        versions.append(version);
        return true;
    });
    return versions;
}

// What the identities of both profiles hold. Each item is taken as far as it can be read.
template<class Profile>
void readCommonIdentity(const CElement& element, Profile& profile)
{
    QString ignored;
    const CElement identity = element.reportingTo(ignored);
    identity.child(TAG_VENDOR_ID).read(profile.mVendorId);
    identity.child(TAG_DEVICE_FAMILY).read(profile.mDeviceFamily);
    identity.child(TAG_PRODUCT_ID).read(profile.mProductId);
    identity.child(TAG_SPEC_REVISION).read(profile.mSpecificationRevision);
    profile.mVersions = versionsOf(identity);
    profile.mBuildDate = CDomDoc::existingSubElementAsDate(TAG_BUILD_DATE, identity.dom(), QDate());
}

// The device

bool readDeviceIdentity(const CElement& identity, CDeviceProfile& device)
{
    readCommonIdentity(identity, device);
    QString ignored;
    const CElement lenient = identity.reportingTo(ignored);
    lenient.child(TAG_VENDOR_TEXT).read(device.mVendorText);
    lenient.child(TAG_PRODUCT_FAMILY).read(device.mProductFamily);
    lenient.child(TAG_PRODUCT_TEXT).read(device.mProductText);
    lenient.child(TAG_ORDER_NUMBER).read(device.mOrderNumber);
    lenient.child(TAG_INSTANCE_NAME).read(device.mInstanceName);
    return identity.child(TAG_VENDOR_NAME).read(device.mVendorName)
           && identity.child(TAG_PRODUCT_NAME).read(device.mProductName);
}

bool readCharacteristics(const CElement& list, CDeviceProfile& device)
{
    const CElement first = list.child(TAG_CHARACTERISTIC);
    const CElement category = list.optionalChild(TAG_CATEGORY);
    return first.child(TAG_CHARACTERISTIC_NAME).read(device.mCharacteristic.mName)
           && first.child(TAG_CHARACTERISTIC_CONTENT).read(device.mCharacteristic.mContent)
           && (!category || category.read(device.mCategory));
}

bool readDeviceBody(const CElement& body, CDeviceProfile& device)
{
    const CElement capabilities = body.child(TAG_DEVICE_FUNCTION).child(TAG_CAPABILITIES);
    if (!readCharacteristics(capabilities.child(TAG_CHARACTERISTICS_LIST), device))
        return false;
    if (const CElement standards = capabilities.optionalChild(TAG_STANDARD_COMLIANCE_LIST))
        return standards.fail(CElement::tr("Error while parsing TAG <%1> in line %2 : Not implemented now !"));
    const CElement identity = body.optionalChild(TAG_DEVICE_IDENTITY);
    return !identity || readDeviceIdentity(identity, device);
}

// The network

// What objects and sub-objects have in common.
bool readEntry(const CElement& element, const QString& indexName, CCanOpenSubObject& entry)
{
    const QDomElement& dom = element.dom();
    QString& error = element.error();
    if (CDomDoc::fail(CDomDoc::existingAttributeAsU32(indexName, dom, entry.mIndex, error, cHexadecimal))
        || !element.attribute(ATTR_NAME, entry.mName)
        || CDomDoc::fail(CDomDoc::existingAttributeAsU8(ATTR_OBJECT_TYPE, dom, entry.mObjectType, error, cByPrefix)))
        return false;
    entry.mDataType = CDomDoc::existingAttributeAsU8(ATTR_DATA_TYPE, dom, 0, cHexadecimal);
    entry.mObjFlags = CDomDoc::existingAttributeAsU32(ATTR_OBJ_FLAGS, dom, 0, cHexadecimal);
    entry.mAccessType = CCanOpenSubObject::accessTypeFromStr(element.optionalAttribute(ATTR_ACCESS_TYPE));
    entry.mPdoMapping = CCanOpenSubObject::pdoMappingFromStr(element.optionalAttribute(ATTR_PDO_MAPPING));
    for (const auto& [name, field] : cOptionalObjectTexts)
        entry.*field = element.optionalAttribute(name);
    return true;
}

bool readObject(const CElement& element, CCanOpenObject& object)
{
    if (!readEntry(element, ATTR_INDEX, object))
        return false;
    object.mSubNumber = CDomDoc::existingAttributeAsU8(ATTR_SUB_NUMBER, element.dom(), 0, cByPrefix);
    return element.eachChild(TAG_CAN_OPEN_SUB_OBJECT, [&](const CElement& child) {
        object.mSubObjects.append(CCanOpenSubObject());
        return readEntry(child, ATTR_SUB_INDEX, object.mSubObjects.last());
    });
}

bool readObjectList(const CElement& list, CNetworkCanOpenProfile& network)
{
    if (!list.child(TAG_CAN_OPEN_OBJECT))
        return false;
    network.mMandatoryObjects = CDomDoc::existingAttributeAsU32(ATTR_MANDATORY_OBJECTS, list.dom(), 0, cByPrefix);
    network.mOptionalObjects = CDomDoc::existingAttributeAsU32(ATTR_OPTIONAL_OBJECTS, list.dom(), 0, cByPrefix);
    network.mManufacturerObjects = CDomDoc::existingAttributeAsU32(ATTR_MANUFACTURER_OBJECTS, list.dom(), 0, cByPrefix);
    return list.eachChild(TAG_CAN_OPEN_OBJECT, [&](const CElement& element) {
        CCanOpenObject object;
        if (!readObject(element, object))
            return false;
        if (network.mObjects.contains(object.mIndex)) {
            return element.fail(CElement::tr("Error while parsing TAG <%1> in line %2 : There is alrady a can open "
                                             "object with index %3 !"),
                                object.mIndex);
        }
        network.mObjects.insert(object.mIndex, object);
        return true;
    });
}

bool readSupportedBaudrate(const CElement& element, CNetworkCanOpenProfile& network)
{
    QString text;
    if (!element.attribute(ATTR_VALUE, text))
        return false;
    const CNetworkCanOpenProfile::EBaudrate rate = CNetworkCanOpenProfile::baudrateFromStr(text);
    if (rate == CNetworkCanOpenProfile::eBaudInvalid) {
        return element.fail(CElement::tr("Error while parsing TAG <%1> in line %2 : \"%3\" is not an valid baudrate !"),
                            text);
    }
    network.mSupportedBaudrates.append(rate);
    return true;
}

bool readBaudrates(const CElement& rates, CNetworkCanOpenProfile& network)
{
    network.mBaudrate = CNetworkCanOpenProfile::baudrateFromStr(rates.optionalAttribute(ATTR_DEFAULT_VALUE));
    network.mSupportedBaudrates.clear();
    return rates.child(TAG_SUPPORTED_BAUD_RATE)
           && rates.eachChild(TAG_SUPPORTED_BAUD_RATE,
                              [&](const CElement& element) { return readSupportedBaudrate(element, network); });
}

bool readNetworkBody(const CElement& body, CNetworkCanOpenProfile& network)
{
    const CElement layers = body.child(TAG_APPLICATION_LAYERS);
    if (!readObjectList(layers.child(TAG_CAN_OPEN_OBJECT_LIST), network))
        return false;
    if (const CElement identity = layers.optionalChild(TAG_IDENTITY))
        readCommonIdentity(identity, network);
    const CElement rates = body.child(TAG_TRANSPORT_LAYERS).child(TAG_PHYSICAL_LAYER).child(TAG_BAUD_RATE);
    return rates && readBaudrates(rates, network);
}

} // namespace

bool readProfile(const CElement& element, CDeviceProfile& device, CNetworkCanOpenProfile& network)
{
    CProfileHeader header;
    if (!readHeader(element.child(TAG_PROFILE_HEADER), header))
        return false;
    const CElement body = element.child(TAG_PROFILE_BODY);
    if (!body)
        return false;

    switch (header.mClassId) {
    case CProfileHeader::eClassDevice:
        static_cast<CProfileHeader&>(device) = header;
        return readFileInformation(body, device) && readDeviceBody(body, device);
    case CProfileHeader::eClassCommNet:
        static_cast<CProfileHeader&>(network) = header;
        return readFileInformation(body, network) && readNetworkBody(body, network);
    default:
        return true;
    }
}
