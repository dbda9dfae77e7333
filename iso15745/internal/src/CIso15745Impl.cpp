// The reader: opens a description and holds its two profiles.
#include "ICIso15745.h"

#include "CElement.h"
#include "NIso15745Tags.h"
#include "Profiles.h"

#include <QDir>
#include <QFile>

using namespace NIso15745Tags;

namespace {

class CIso15745Impl final : public ICIso15745
{
    Q_DECLARE_TR_FUNCTIONS(CIso15745Impl)

public:
    bool load(const QString& fileName, QString& error) override;
    bool save(const QString&, QString&) override { return false; }

    CCanOpenObject getObj(u32 index) override { return mNetworkProfile.mObjects.value(index); }
    bool addObject(const CCanOpenObject& object, QString& error) override;
    QMap<u32, CCanOpenObject> getObjList() override { return mNetworkProfile.mObjects; }

    CDeviceProfile& deviceProfile() override { return mDeviceProfile; }
    CNetworkCanOpenProfile& networkProfile() override { return mNetworkProfile; }

private:
    static bool parse(const QString& fileName, CDomDoc& document, QString& error);

    CDeviceProfile mDeviceProfile;
    CNetworkCanOpenProfile mNetworkProfile;
};

bool CIso15745Impl::parse(const QString& fileName, CDomDoc& document, QString& error)
{
    const QString shownName = QDir::toNativeSeparators(fileName);
    QFile file(fileName);
    if (!file.exists()) {
        error = fill(tr("Cannot open file \"%1\": File does not exist."), shownName);
        return false;
    }
    if (!file.open(QIODevice::ReadOnly)) {
        error = fill(tr("Cannot open file %1: %2"), fileName, file.errorString());
        return false;
    }

    constexpr bool cNamespaceProcessing = true; // so that <q1:baudRate> is found as "baudRate"
    QString message;
    int line = 0;
    int column = 0;
    if (!document.setContent(&file, cNamespaceProcessing, &message, &line, &column)) {
        error = fill(tr("Read file \"%1\": Parse error at line %2, column %3: %4"), shownName, line, column, message);
        return false;
    }
    return true;
}

bool CIso15745Impl::load(const QString& fileName, QString& error)
{
    CDomDoc document;
    if (!parse(fileName, document, error))
        return false;
    const CElement root(document.documentElement(), error);
    if (root.dom().tagName() != TAG_PROFILE_CONTAINER) {
        error = fill(tr("This is not an ISO15745 xdd file. RootTagName is \"%1\", but should be \"%2\"."),
                     root.dom().tagName(), TAG_PROFILE_CONTAINER);
        return false;
    }
    return root.child(TAG_PROFILE) && root.eachChild(TAG_PROFILE, [this](const CElement& profile) {
        return readProfile(profile, mDeviceProfile, mNetworkProfile);
    });
}

bool CIso15745Impl::addObject(const CCanOpenObject& object, QString& error)
{
    if (mNetworkProfile.mObjects.contains(object.mIndex)) {
        error = fill(QStringLiteral("ERROR : There is alrady an Object with index %1 !"), object.mIndex);
        return false;
    }
    mNetworkProfile.mObjects.insert(object.mIndex, object);
    return true;
}

} // namespace

ICIso15745* ICIso15745::create()
{
    return new CIso15745Impl;
}
