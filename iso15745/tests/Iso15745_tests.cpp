// A description written by hand, with name-space prefixes as tools write them: whole, grown, spoilt and cut.
#include "Fill.h"
#include "ICIso15745.h"
#include "TestFiles.h"

#include <memory>

namespace {

using Network = CNetworkCanOpenProfile;

class Iso15745 : public testing::Test
{
protected:
    bool load(const QByteArray& content)
    {
        writeFile("/tmp/a.xdd", content);
        reader.reset(ICIso15745::create());
        return reader->load("/tmp/a.xdd", error);
    }

    QByteArray changed(const QByteArray& before, const QByteArray& after) const
    {
        return QByteArray(sample).replace(before, after);
    }

    const QByteArray sample = readFile(TEST_DATA_DIR "/drive.xdd");
    std::unique_ptr<ICIso15745> reader;
    QString error;
};

// Fields side by side, so that one comparison shows them all.
QString shown(const CWriteProtectString& text)
{
    return text.mValue + (text.mReadOnly ? " ro" : " rw");
}

QString shown(const CGLabels& group)
{
    QStringList labels;
    for (const CGLabel& l : group.mLabels) {
        labels << fill("%1|%2|%3|%4|%5|%6|%7", CGLabel::gLabelTypeAsStr(l.mType), l.mText, l.mLang, l.mUri, l.mRefText,
                       l.mDictId, l.mTextId);
    }
    return labels.join(", ");
}

QString shown(const QList<CVersion>& versions)
{
    QStringList texts;
    for (const CVersion& version : versions)
        texts << CVersion::versionTypeAsStr(version.mVersionType) + ' ' + shown(version);
    return texts.join(", ");
}

QString shown(const CCanOpenSubObject& o)
{
    return fill("%1|%2|%3|%4|%5|%6|%7|%8|%9|%10|%11|%12|%13|%14", hex(o.mIndex, 1), o.mName, o.mObjectType, o.mDataType,
                o.mLowLimit, o.mHighLimit, int(o.mAccessType), o.mDefaultValue, o.mActualValue, o.mDenotation,
                int(o.mPdoMapping), o.mObjFlags, o.mUniqueIdRef, o.mSubNumber);
}

QString shown(const CProfile& p)
{
    return fill("%1|%2|%3|%4|%5|%6|%7|%8|%9|%10|%11 / %12 %13|%14|%15 %16|%17|%18|%19", p.mProfileIdentification,
                p.mProfileRevision, p.mProfileName, p.mProfileSource, int(p.mClassId),
                p.mProfileDate.toString(Qt::ISODate), p.mAdditionalInformation, p.mIso15745Part, p.mIso15745Edition,
                p.mProfileTechnology, int(p.mIasInterfaceType), p.mFileCreationDate.toString(Qt::ISODate),
                p.mFileCreationTime.toString(), p.mFileCreator, p.mFileModificationDate.toString(Qt::ISODate),
                p.mFileModificationTime.toString(), p.mFileModifiedBy, p.mFileName, p.mFileVersion);
}

// `words` are those of the values 0, 1, 2 and so on.
template<typename Enum>
void expectWords(QString (*asText)(Enum), Enum (*fromText)(const QString&), const QString& words, int invalid)
{
    int value = 0;
    for (const QString& word : words.split(' ')) {
        EXPECT_EQ(asText(Enum(value)), word);
        EXPECT_EQ(fromText(word), value++);
        EXPECT_EQ(fromText(word + ' '), invalid);
    }
    for (const int other : { value, invalid, -2 })
        EXPECT_EQ(asText(Enum(other)), "_invalid_");
}

} // namespace

TEST_F(Iso15745, ReadsTheDeviceProfile)
{
    ASSERT_TRUE(load(sample)) << error;
    EXPECT_EQ(error, "") << "what is passed over leaves no text";
    const CDeviceProfile& device = reader->deviceProfile();
    const QPair<QString, QString> fields[] = {
        { shown(device), "Drive profile|3|Servo|Workshop|4|2019-03-04|By hand|16|1|CANopen|4 / "
                         "2020-01-02 ||2021-05-06 07:08:09|Editor|drive.xdd|1.2" },
        { shown(device.mVendorName), "Müller Drives rw" },
        { shown(device.mVendorId), "0x1234 ro" },
        { shown(device.mVendorText), "description|Makes drives|en|urn:example:vendor|||, labelRef||||Vendor|d1|t1" },
        { shown(device.mDeviceFamily), "label|Antriebe|de||||" },
        { shown(device.mProductFamily), "S ro" },
        { shown(device.mProductName), "S 100 ro" },
        { shown(device.mProductId), "100 ro" },
        { shown(device.mProductText), "descriptionRef|||||d2|t2" },
        { shown(device.mOrderNumber), "47-11 ro" },
        { shown(device.mVersions), "FW 2.5 ro, _invalid_ B rw" },
        { device.mBuildDate.toString(Qt::ISODate), "2018-07-08" },
        { shown(device.mSpecificationRevision), "1.1 ro" },
        { shown(device.mInstanceName), "Axis X rw" },
        { shown(device.mCategory), "label|Electrical|en||||" },
        { shown(device.mCharacteristic.mName), "label|Voltage|en||||" },
        { shown(device.mCharacteristic.mContent), "label|48 V|en||||" },
    };
    for (const auto& [read, expected] : fields)
        EXPECT_EQ(read, expected);
    EXPECT_FALSE(device.mVendorText.mReadOnly);
    EXPECT_TRUE(device.mCharacteristic.valid());

    ASSERT_TRUE(load(changed("DeviceIdentity", "Other"))) << error;
    EXPECT_EQ(shown(reader->deviceProfile().mProductText), "label||en||||");
    EXPECT_FALSE(reader->deviceProfile().mVendorText.valid());
}

TEST_F(Iso15745, ReadsTheNetworkProfile)
{
    ASSERT_TRUE(load(sample)) << error;
    const Network& network = reader->networkProfile();
    EXPECT_EQ(shown(network), "||Bus||5|||1|2||10 / 2020-02-03 21:48:42|Author| ||bus.xdd|7");
    EXPECT_EQ(shown(network.mVendorId) + shown(network.mProductId) + shown(network.mVersions), "0x99 ro5 rwHW C rw");
    EXPECT_EQ(std::tuple(network.mMandatoryObjects, network.mOptionalObjects, network.mManufacturerObjects),
              std::tuple(3u, 16u, 0u));
    EXPECT_EQ(network.mBaudrate, 500);
    EXPECT_EQ(network.mSupportedBaudrates, QList({ Network::eBaud1000, Network::eBaudAuto }));
    EXPECT_EQ(shown(reader->getObj(0x1000)), "1000|Device type|7|10|-1|0xFF|3|$NODEID+1|4|Type|3|17|UID_1000|0");
    EXPECT_EQ(shown(reader->getObj(0x1018)), "1018|Identity|9|0|||255||||255|0||8");
    EXPECT_EQ(shown(reader->getObj(0x1018).mSubObjects.value(0)), "a|Count|7|0|||255||||255|0||0");
}

TEST_F(Iso15745, ReadsAThousandObjectsWithTheirSubObjects)
{
    constexpr u32 cFirst = 0x2000, cCount = 1000;
    QString objects;
    for (u32 index = cFirst + cCount - 1; index >= cFirst; --index) {
        objects += fill("<CANopenObject index='%1' name='O%2' objectType='8'>\n", hex(index, 4), index);
        for (u32 sub = 0; sub < index % 20; ++sub)
            objects +=
                fill("<CANopenSubObject subIndex='%1' name='S%2.%3' objectType='7'/>\n", hex(sub, 2), index, sub);
        objects += "</CANopenObject>\n";
    }
    ASSERT_TRUE(load(changed("</q1:CANopenObjectList>", objects.toUtf8() + "</q1:CANopenObjectList>"))) << error;

    EXPECT_EQ(reader->getObjList().size(), int(cCount) + 2);
    for (u32 index = cFirst; index < cFirst + cCount; ++index) {
        const CCanOpenObject object = reader->getObj(index);
        ASSERT_EQ(object.mName, fill("O%1", index));
        ASSERT_EQ(object.mSubObjects.size(), int(index % 20));
        for (int sub = 0; sub < object.mSubObjects.size(); ++sub) {
            ASSERT_EQ(object.mSubObjects[sub].mIndex, u32(sub));
            ASSERT_EQ(object.mSubObjects[sub].mName, fill("S%1.%2", index, sub));
        }
    }
}

TEST_F(Iso15745, NamesEachErrorWithItsLine)
{
    const auto at = [](const char* tag, int line, const QString& text) {
        return fill("Error while parsing TAG <%1> in line %2 : %3", tag, line, text);
    };
    const auto without = [&](const char* tag, const char* parent, int line) {
        return std::pair(changed(tag, "other"), at(parent, line, fill("There is no subelement with TAG <%1>.", tag)));
    };
    const std::pair<QByteArray, QString> cases[] = {
        { "<a>\n<b></a>", "Read file \"/tmp/a.xdd\": Parse error at line 2, column 7: tag mismatch" },
        { "<a/>",
          "This is not an ISO15745 xdd file. RootTagName is \"a\", but should be \"ISO15745ProfileContainer\"." },
        { "<ISO15745ProfileContainer/>",
          at("ISO15745ProfileContainer", 1, "There is no subelement with TAG <ISO15745Profile>.") },
        without("ProfileHeader", "ISO15745Profile", 3),
        without("ProfileSource", "ProfileHeader", 4),
        without("ISO15745Reference", "ProfileHeader", 4),
        without("ISO15745Edition", "ISO15745Reference", 12),
        without("ProfileBody", "ISO15745Profile", 3),
        without("productName", "DeviceIdentity", 16),
        without("DeviceFunction", "ProfileBody", 15),
        without("characteristicName", "characteristic", 36),
        without("CANopenObjectList", "ApplicationLayers", 59),
        without("PhysicalLayer", "TransportLayers", 68),
        without("supportedBaudRate", "baudRate", 70),
        { changed("2020-01-02", "2020-13-02"),
          at("ProfileBody", 15, "Attribute \"2020-13-02\" is not a valid ISO8601 date.") },
        { changed(" fileVersion=\"7\"", ""), at("ProfileBody", 58, "There is no attribute \"fileVersion\".") },
        { changed("vendorName readOnly=\"false\"", "vendorName"),
          at("vendorName", 17, "There is no attribute \"readOnly\".") },
        { changed("productName readOnly=\"true\"", "productName readOnly='1'"),
          at("productName", 22, "Attribute \"1\" is not a valid boolean value.") },
        { changed("48 V</label>", "48 V</label><b/>"), "Error in line 38 : Tag <b> is not a valid g_labels type." },
        { changed("48 V</label>", "</label><labelRef dictID='d'/>"),
          at("labelRef", 38, "There is no attribute \"textID\".") },
        { changed(" lang=\"en\">Electrical", ">"), at("category", 35, "There is no g_lables entry.") },
        { changed("</capabilities>", "<standardComplianceList/></capabilities>"),
          at("standardComplianceList", 42, "Not implemented now !") },
        { changed("\"1018\"", "'1000'"),
          at("CANopenObject", 63, "There is alrady a can open object with index 4096 !") },
        { changed("\"0x9\"", "'256'"), at("CANopenObject", 63, "Attribute \"256\" is not a valid u8 value.") },
        { changed("\"0A\"", "'0G'"), at("CANopenSubObject", 64, "Attribute \"0G\" is not a valid u32 value.") },
        { changed("1000 Kbps", "%1 kbps"), at("supportedBaudRate", 71, "\"%1 kbps\" is not an valid baudrate !") },
    };
    for (const auto& [content, expected] : cases) {
        EXPECT_FALSE(load(content)) << expected;
        EXPECT_EQ(error, expected);
    }
    EXPECT_FALSE(reader->load("/tmp/none.xdd", error));
    EXPECT_EQ(error, "Cannot open file \"/tmp/none.xdd\": File does not exist.");
    EXPECT_FALSE(reader->load("/tmp", error));
    EXPECT_TRUE(error.startsWith("Cannot open file /tmp: ")) << error;
}

TEST_F(Iso15745, RefusesAFileThatIsCutAnywhere)
{
    for (int length = 0; length < sample.trimmed().size(); ++length) {
        ASSERT_FALSE(load(sample.left(length))) << length;
        ASSERT_TRUE(error.contains("Parse error")) << length << error;
    }
}

TEST_F(Iso15745, HoldsEachIndexOnce)
{
    ASSERT_TRUE(load(sample));
    EXPECT_FALSE(reader->getObj(0x2000).isValid());
    EXPECT_TRUE(reader->addObject({ 0x2000, "Own", 7 }, error));
    EXPECT_FALSE(reader->addObject({ 0x1000, "Twin", 7 }, error));
    EXPECT_EQ(error, "ERROR : There is alrady an Object with index 4096 !");
    EXPECT_FALSE(reader->load("/tmp/a.xdd", error));
    EXPECT_EQ(reader->getObjList().keys(), QList<u32>({ 0x1000, 0x1018, 0x2000 }));
    EXPECT_EQ(reader->getObj(0x1000).mName, "Device type");
    EXPECT_FALSE(reader->save("/tmp/b.xdd", error));
}

TEST(Iso15745Words, StandForTheirValuesBothWays)
{
    expectWords(CCanOpenObject::pdoMappingAsStr, CCanOpenObject::pdoMappingFromStr, "no default optional TPDO RPDO",
                255);
    expectWords(CCanOpenObject::accessTypeAsStr, CCanOpenObject::accessTypeFromStr, "ro wo rw const", 255);
    expectWords(CProfileHeader::classIdAsStr, CProfileHeader::classIdFromStr,
                "AIP Process InformationExchange Resource Device CommunicationNetwork Equipment Human Material", 9);
    expectWords(CProfileHeader::iasIfTypAsStr, CProfileHeader::iasIfTypFromStr,
                "CSI HCI ISI API CMI ESI FSI MTI SEI USI", 10);
    expectWords(CVersion::versionTypeAsStr, CVersion::versionTypeFromStr, "SW FW HW", 3);
    expectWords(CGLabel::gLabelTypeAsStr, CGLabel::gLabelTypeFromStr, "label description labelRef descriptionRef", 4);
    expectWords(Network::baudrateAsStr, Network::baudrateFromStr, "auto-baudRate", -1);
    for (const int rate : { 10, 20, 50, 100, 125, 250, 500, 800, 1000 })
        EXPECT_EQ(Network::createBaudrateMap().value(Network::EBaudrate(rate)), fill("%1 Kbps", rate));
    EXPECT_EQ(CCanOpenObject::createAccessMap().last(), "_invalid_");
}
