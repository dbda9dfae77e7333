// A plug-in that serves one object: outside, its bytes are the inverse of those in shared memory.
#include "ICOdictPlugin.h"

#include <memory>
#include <vector>

#include "SampleObjects.h"

namespace {

constexpr u32 cServedIds[] = { SampleObjects::cServedByPlugin, ICOdictPlugin::mcEndOfList };

class CInvertingPlugin : public ICOdictPlugin
{
public:
    void initStage(u32 odictNo, EInitStage stage, ICTargetOdict* odict) override
    {
        bool ok = true;
        QString errorText;
        const u32 stages = odict->readObjectValueU32(odictNo, SampleObjects::cStages, 0, 0, ok, errorText);
        if (ok)
            writeRawObjectValueU32(odictNo, SampleObjects::cStages, 0, 0, stages * 10 + stage, ok, errorText, odict);
    }

    void objectIdLists(u32 odictNo, const u32*& readIds, const u32*& writeIds) override
    {
        // Whoever could already use the dictionary would reach the object past the plug-in.
        const std::unique_ptr<ICTargetOdict> otherUser(ICTargetOdict::create(1, nullptr));
        const bool isInTime = otherUser->firstObjId(odictNo) == static_cast<u32>(NTargetOdict::SHM_ODICT_ERR_INIT);
        readIds = isInTime && odictNo == 0 ? cServedIds : mEmptyIdList;
        writeIds = readIds;
    }

    int readObjectData(u32 odictNo, const COdictEntry& entry, u32 byteOffset, u32 dimIndex, u32 length, void* buffer,
                       ICTargetOdict* odict) override
    {
        u32 remaining = 0;
        const int count =
            readRawObjectBytes(odictNo, entry.object.objectId, byteOffset, dimIndex, length, buffer, remaining, odict);
        u8* const bytes = static_cast<u8*>(buffer);
        for (int i = 0; i < count; i++)
            bytes[i] = static_cast<u8>(~bytes[i]);
        return count;
    }

    int writeObjectData(u32 odictNo, const COdictEntry& entry, u32 byteOffset, u32 dimIndex, u32 length, void* buffer,
                        ICTargetOdict* odict) override
    {
        const u8* const bytes = static_cast<const u8*>(buffer);
        std::vector<u8> inverted(bytes, bytes + length);
        for (u8& byte : inverted)
            byte = static_cast<u8>(~byte);
        u32 remaining = 0;
        return writeRawObjectBytes(odictNo, entry.object.objectId, byteOffset, dimIndex, length, inverted.data(),
                                   remaining, odict);
    }
};

} // namespace

ICPlugin* z7tCreatePlugin()
{
    return new CInvertingPlugin;
}
