// Writes the files that describe the shared memory (`motionctl -create`):
//
//   shm_br_v1.xml, shm_zf4.xml, ETHCAT.xml   the areas with their blocks, for the set-up program
//   BrennaDictionary_V1.xml                  every object: where it lies, and what it means, for the servers
#include "dictionaryexport.h"

#include "CECatMaster.h"
#include "NZor7XmlTags.h"
#include "Nz7FileNames.h"
#include "application.h"
#include "commandline.h"
#include "dictionaryrecord.h"
#include "driveconfigrecord.h"
#include "drivedataobjects.h"
#include "driveinitobjects.h"
#include "errortext.h"
#include "factorrecord.h"
#include "fieldbus.h"
#include "fpgarecords.h"
#include "iec61800_7_201.h"
#include "krt88.h"
#include "lxc40.h"
#include "machinerecords.h"
#include "nutrunner.h"
#include "objectwriter.h"
#include "powerrecords.h"
#include "profibus.h"
#include "programrecords.h"
#include "scope.h"
#include "score.h"
#include "skeletons.h"
#include "typeplateobjects.h"
#include "unitrecords.h"
#include "vx2record.h"
#include "zfbus4.h"

#include <QDateTime>

#include <cstdio>
#include <memory>

using namespace NZor7XmlTags;

namespace NShMem {

namespace {

// Starts a file with its head, lets `content` write the rest, and ends what that left open.
template<typename Content>
u32 writeFile(const QString& fileName, const QString& root, const QDateTime& date, const char* comment, Content content)
{
    u32 result = 0;
    const auto file = std::make_unique<CCreateObjectDictionary>(fileName, result);
    of = file.get();
    of->writeStartDocument(QStringLiteral("1.0"));
    of->writeStartElement(root);
    of->writeAttribute(ATTR_VERSION, QStringLiteral("0.1"));
    of->writeStartElement(TAG_HEAD);
    of->writeTextElement(TAG_DATE, date.toString(Qt::ISODate));
    of->writeTextElement(TAG_AUTHOR, QStringLiteral("MC"));
    of->writeTextElement(TAG_COMMENT, QString::fromUtf8(comment));
    of->writeEndElement();
    content();
    result = of->finish();
    of = nullptr;
    return result;
}

struct LayoutBlock {
    u32 id;
    u32 size;
    const char* name;
};
constexpr LayoutBlock cDriveBusBlocks[] = {
    { NZfbus4::eBlock_DriveOut, 4096, "ZFBUS_SHM_DMA_DRVOUT" },
    { NZfbus4::eBlock_DriveIn, 4096, "ZFBUS_SHM_DMA_DRVIN" },
    { NZfbus4::eBlock_IoIn, 4096, "ZFBUS_SHM_DMA_IOIN" },
    { NZfbus4::eBlock_IoOut, 4096, "ZFBUS_SHM_DMA_IOOUT" },
};
constexpr LayoutBlock cEtherCatBlocks[] = { { NECatMaster::cImageBlock, NECatMaster::cImageSize, "EC_PDOs" } };

template<const auto& blocks>
void writeBlocks()
{
    for (const auto& block : blocks) {
        startElement(TAG_BLOCK, QString::number(block.id));
        of->writeTextElement(TAG_NAME, QString::fromUtf8(block.name));
        of->writeTextElement(TAG_SIZE, QString::number(block.size));
        of->writeEndElement();
    }
}

constexpr struct {
    const char* fileName;
    const char* comment;
    const char* area;
    void (*writeBlocks)();
} cLayouts[] = {
    { "shm_br_v1.xml", "Brenna V1 Grundkonfiguration", cSHM_GlobalMemoryName, writeBlocks<ShMemBlocks> },
    { "shm_zf4.xml", "Zfbus-4 Grundkonfiguration", cSHM_ZF4MemoryName, writeBlocks<cDriveBusBlocks> },
    { "ETHCAT.xml", "EtherCAT domain", cECatSharedMemoryName, writeBlocks<cEtherCatBlocks> },
};

// A module that describes its block only when its option is given.
struct OptionalModule {
    bool NCmdLine::tsCmdLine::*option;
    void (*write)(u32 base);
    u32 base;                      // its first index: PC tools rely on it
    const char* message = nullptr; // printed first
};

template<auto writeObjectDictionary>
void with(u32 base)
{
    writeObjectDictionary(of, base);
}

using Options = NCmdLine::tsCmdLine;

// In the order of the dictionary.
constexpr OptionalModule cOptionalModules[] = {
    { &Options::bNutrunner, with<NNutrunner::writeObjectDictionary>, 0x2300 },
    { &Options::bFieldbus, with<NFieldbus::writeObjectDictionary>, 0x2400 },
    { &Options::bProfibus, [](u32 base) { NProfibus::writeObjectDictionary(2, of, base); }, 0x3600 },
    { &Options::bApplication, with<NApplication::writeObjectDictionary>, 0x2500 },
    { &Options::bDS402, [](u32 base) { NIEC61800_7_201::writeObjectDictionary(of, base, 0); }, 0x10000 },
    { &Options::bKrt88, with<NKrt88::writeObjectDictionary>, 0x3400, "\nwrite obj dict krt88" },
    { &Options::bOEM, with<NOEM::writeObjectDictionary>, 0x3A00, "\nwrite obj dict oem" },
    { &Options::bCAN, with<NCAN::writeObjectDictionary>, 0x3900, "\nwrite obj dict can" },
    { &Options::bEthercatMaster, with<NECatMaster::writeObjectDictionary>, 0x3B00 },
    { &Options::bLxc40, with<NLxc40::writeObjectDictionary>, 0x3800 },
    { &Options::bScore, with<NScore::writeObjectDictionary>, 0x3700 },
    { &Options::bVX2, [](u32) { writeBlock(eBlock_VX2, NVX2::cVx2Objects); }, 0x3500 },
};

void writeOptionalModules()
{
    for (const OptionalModule& module : cOptionalModules) {
        if (!(NCmdLine::sCmdLine.*module.option))
            continue;
        if (module.message != nullptr)
            std::printf("%s", module.message);
        module.write(module.base);
    }
}

// The dictionary shows the blocks in this order, not in that of their ids.
void writeProcessImage()
{
    startElement(TAG_SHARED_MEMORY, QString::fromUtf8(cSHM_GlobalMemoryName));
    writeBlock(eBlock_Dictionary, TG::cDictionaryObjects);
    writeBlock(eBlock_TypePlate, NTypePlate::cTypePlateObjects);
    SCOPE::writeObjectDictionary(2, of, 0x2100);

    startGroup("CONFIG");
    writeBlock(eBlock_ProgramConfig, TG::cProgramConfigObjects);
    writeBlock(eBlock_MachineConfig, TG::cMachineConfigObjects);
    writeBlock(eBlock_UnitConfig, TG::cUnitConfigObjects);
    writeBlock(eBlock_PowerConfig, TG::cPowerConfigObjects);
    writeBlock(eBlock_DrivesConfig, TG::cDriveConfigObjects);
    of->writeEndElement();

    startGroup("INIT");
    writeBlock(eBlock_ProgramInit, TG::cProgramInitObjects);
    writeBlock(eBlock_MachineInit, TG::cMachineInitObjects);
    writeBlock(eBlock_UnitInit, TG::cUnitInitObjects);
    writeBlock(eBlock_PowerInit, TG::cPowerInitObjects);
    writeBlock(eBlock_DrivesInit, TG::cDriveInitObjects);
    of->writeEndElement();

    startGroup("ACTUAL");
    writeBlock(eBlock_ProgramActual, TG::cProgramDataObjects);
    writeBlock(eBlock_MachineActual, TG::cMachineDataObjects);
    writeBlock(eBlock_UnitActual, TG::cUnitDataObjects);
    writeBlock(eBlock_PowerActual, TG::cPowerDataObjects);
    writeBlock(eBlock_DrivesActual, TG::cDriveDataObjects);
    of->writeEndElement();

    writeBlock(eBlock_FPGA, NFPGA::cFpgaObjects);
    writeBlock(eBlock_DriveFPGA, NFPGA::cDriveFpgaObjects);
    writeBlock(eBlock_Factors, TG::cFactorObjects);
    writeOptionalModules();
    NDriveErrors::writeObjectDictionary(of, 0x1200);
    of->writeEndElement();
}

void writeDictionary()
{
    startElement(TAG_DICTIONARY, QStringLiteral("0"));
    of->writeTextElement(TAG_NAME, QStringLiteral("mainOdict"));
    writeProcessImage();
    NZfbus4::writeObjectDictionary(2, of, 0x3000);
    std::printf("\nwriteTail(). NCmdLine::sCmdLine.bEthercatMaster = %s",
                NCmdLine::sCmdLine.bEthercatMaster ? "true" : "false");
    if (NCmdLine::sCmdLine.bEthercatMaster)
        NECatMaster::writeObjectDictionaryPDOS(2, of, 0);
}

} // namespace

int writeBlockStructure()
{
    const QDateTime now = QDateTime::currentDateTime();
    u32 result = 0;
    for (const auto& layout : cLayouts) {
        const u32 error = writeFile(QString::fromUtf8(layout.fileName), TAG_ROOT_SHM, now, layout.comment, [&] {
            startElement(TAG_SHARED_MEMORY, QString::fromUtf8(layout.area));
            layout.writeBlocks();
        });
        if (error != 0)
            result = error;
    }
    return static_cast<int>(result);
}

int writeObjDictionary()
{
    const int layoutError = writeBlockStructure();
    std::printf("\nwrite obj dict");
    const u32 error = writeFile(Nz7FileNames::DEFAULT_ODICT_FILENAME, TAG_ROOT_SERVER, QDateTime::currentDateTime(),
                                "Objektverteichnis Brenna V1 Server", writeDictionary);
    std::printf("\nNrOfObjects: %d\n", NrOfObjects);
    return error != 0 ? static_cast<int>(error) : layoutError;
}

} // namespace NShMem
