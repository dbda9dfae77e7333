#include "CTargetOdictLoaderImpl.h"

#include <memory>

#include "CPath.h"
#include "CUnitParser.h"
#include "CZor7ConfigFactory.h"
#include "Fill.h"
#include "ICLogfile.h"
#include "ICTargetOdict.h"
#include "NShmAreaId.h"
#include "odictReport.h"

using NZor7Config::SObjectMapping;

ICTargetOdictLoader* ICTargetOdictLoader::create(ICTargetOdict* odict, ICLogfile* logfile)
{
    return new CTargetOdictLoaderImpl(odict, logfile);
}

int CTargetOdictLoaderImpl::initOdictInShm(QString files, u32 odictNumber, QString& errorText)
{
    const int result = initOdict(files, odictNumber, errorText);
    return result == 0 ? createSharedMemoryOdict(odictNumber, errorText) : result;
}

int CTargetOdictLoaderImpl::initOdict(const QString& files, u32 odictNumber, QString& errorText)
{
    int result = 0;
    const auto fail = [&](int code, const QString& text) {
        result = code;
        errorText = text;
        logText(mpLogfile, "CTargetOdictImpl::initOdict() " + text);
    };

    const std::unique_ptr<ICZor7Config> reader(CZor7ConfigFactory::createObjectServerConfig(mpLogfile));
    if (!reader) {
        fail(10, "ERROR : CZor7ConfigFactory::createObjectServerConfig() returns NULL !");
        return result;
    }

    mObjectsByIndex.clear();
    for (QString file : files.split(';', Qt::SkipEmptyParts)) {
        if (!file.startsWith('/'))
            file.prepend(CPath::constConfigPath(true));

        if (!reader->loadConfig(file)) {
            fail(11, QStringLiteral("ERROR while loading odict file. -> %1.").arg(reader->lastErrorMessage()));
            continue;
        }
        const auto dictionaries = reader->confData().value<NZor7Config::TMappingDictionaryMap>();
        const auto dictionary = dictionaries.constFind(odictNumber);
        if (dictionary == dictionaries.constEnd()) {
            fail(12, fill("ERROR : Odict file \"%1\" does not contain an odict with id=%2.", file, odictNumber));
            continue;
        }

        if (traces(mpLogfile, eTraceStart)) {
            const NZor7Config::SMetaData head = reader->metaData();
            logText(mpLogfile, fill("CTargetOdictImpl::initOdict() : Odict with Id %1 and name \"%2\" containing %3 "
                                    "objects successfully loaded from file \"%4\". Date=%5; author=\"%6\"; "
                                    "comment=\"%7\".",
                                    dictionary->id, dictionary->name, dictionary->objects.size(), file,
                                    head.date.toString(Qt::TextDate), head.author, head.comment));
        }
        mObjectsByIndex += dictionary->objects;
    }
    return result;
}

int CTargetOdictLoaderImpl::createSharedMemoryOdict(u32 odictNumber, QString& errorText)
{
    const int created = mpOdict->initNewOdict(odictNumber, mObjectsByIndex.size());
    if (created != 0) {
        errorText = fill("ERROR : ICTargetOdict::initNewOdict(%1,%2) returns error code %3: \"%4\", %5", odictNumber,
                         mObjectsByIndex.size(), created, odictErrorStr(created), odictErrorText(created));
        logText(mpLogfile, "CTargetOdictImpl::createSharedMemoryOdict() " + errorText);
        return 20;
    }

    int result = 0;
    for (SObjectMapping& mapping : mObjectsByIndex) {
        mapping.object.shmId = NShmAreaId::fromName(mapping.sharedMemory.toLocal8Bit().toStdString());
        logObject(mapping);

        const u32 id = mapping.object.objectId;
        const int added = mpOdict->addObject(odictNumber, mapping.object);
        if (added != 0) {
            result = 21;
            errorText = fill("ERROR : shmOdict_addObject(%1) returns error code %2: \"%3\", %4", id, added,
                             odictErrorStr(added), odictErrorText(added));
            logText(mpLogfile, "CTargetOdictImpl::createSmOdictAndByNameMap() " + errorText);
        }
        mIndexByName.insert(mapping.name, id);
    }
    return result;
}

void CTargetOdictLoaderImpl::logObject(const SObjectMapping& mapping) const
{
    if (!traces(mpLogfile, eTraceDebugItems))
        return;

    const NObjectData::SObjectData object = mapping.object;
    const QString unit = CUnitParser::unitToStr(static_cast<NUnits::EObjectUnit>(object.unit));
    logText(mpLogfile,
            QString::asprintf("CTargetOdictImpl::createSmOdictAndByNameMap() :     -> Object %u with name \"%s\" added "
                              ": UNIT(name=\"%s\", size=%u, ArrayLen=%u ), SHARED_MEMORY(shmArea=\"%s\" 0x%08x, "
                              "blockId=%u, offset=0x%08x), DIMENSION(count=%u, elemSize=%u),LEVEL(r=%u, w=%u, v=%u)",
                              u32 { object.objectId }, qUtf8Printable(mapping.name), qUtf8Printable(unit),
                              u32 { object.size }, u32 { object.arrayLength }, qUtf8Printable(mapping.sharedMemory),
                              u32 { object.shmId }, u32 { object.blockId }, u32 { object.offset },
                              u32 { object.dimCount }, u32 { object.dimSize }, u16 { object.readLevel },
                              u16 { object.writeLevel }, u16 { object.visibleLevel }));
}
