// Makes the shared memory through which the programs of the controller work together, as its layout files describe it.
// The controller itself only looks for its blocks, so this runs before every start of it. Areas and blocks that are
// there already stay as they are, with all that they hold.

#include <QCommandLineParser>
#include <QCoreApplication>
#include <QTextStream>

#include <memory>

#include "CPath.h"
#include "CZor7ConfigFactory.h"
#include "Fill.h"
#include "z7tShm.h"

namespace {

using NZor7Config::SBlock;
using NZor7Config::SSharedMemory;
using NZor7Config::TSharedMemoryMap;

enum EExitStatus { eDone = 0, eFailed = 1, eWrongUsage = 2 };

constexpr int cDictionaryCount = 10;

int fail(const QString& text, int status = eFailed)
{
    QTextStream(stderr) << "shmsetup: " << text << '\n';
    return status;
}

// The ones that "motionctl -create" writes.
QStringList standardLayoutFiles()
{
    const QString directory = CPath::constConfigPath(false);
    return { directory + "shm_br_v1.xml", directory + "shm_zf4.xml", directory + "ETHCAT.xml" };
}

// An area that stands in several files gets the blocks of all of them.
bool readLayout(const QStringList& files, TSharedMemoryMap& areas)
{
    const std::unique_ptr<ICZor7Config> reader(CZor7ConfigFactory::createSharedMemoryConfig(nullptr));
    for (const QString& file : files) {
        if (!reader->loadConfig(file)) {
            fail(reader->lastErrorMessage());
            return false;
        }
        const auto loaded = reader->confData().value<TSharedMemoryMap>();
        for (const SSharedMemory& area : loaded) {
            SSharedMemory& known = areas[area.id];
            known.id = area.id;
            for (const SBlock& block : area.blocks)
                known.blocks.insert(block.id, block);
        }
    }
    return true;
}

u64 sizeOf(const SSharedMemory& area)
{
    u64 size = 0;
    for (const SBlock& block : area.blocks)
        size += u64(block.size) + getShmBlockHdrSize();
    return size;
}

QString whyNot(void* memory, const SSharedMemory& area, const SBlock& block)
{
    const SShmBlockInfo found = shmMu_getBlockInfo(memory, block.id);
    const QString problem =
        found.id == block.id ? QString("has %1 bytes").arg(found.size) : QString("doesn't fit into the area as it is");
    return fill("%1: block %2 \"%3\" should have %4 bytes, but %5. Stop the controller, remove the area with "
                "\"shmsetup --remove\" and make it anew.",
                area.id, block.id, block.name, block.size, problem);
}

bool createArea(const SSharedMemory& area, QTextStream& out)
{
    const u64 size = sizeOf(area);
    if (size > 0xFFFFFFFF) {
        fail(fill("%1: its blocks take %2 bytes, more than an area can have.", area.id, size));
        return false;
    }
    const QByteArray name = area.id.toLocal8Bit();
    const bool existed = shm_getHandleByName(name.constData()) != nullptr; // a damaged one isn't found
    void* memory = shmMu_initialize(name.constData(), static_cast<u32>(size), SHM_ALLOC_PERSISTANT);
    if (!memory) {
        fail(fill("%1: an area of %2 bytes can't be made.", area.id, size));
        return false;
    }

    QStringList made;
    for (const SBlock& block : area.blocks) {
        if (shmMu_allocBlock(memory, block.id, block.size)) {
            made.append(fill("%1  %2 %3 bytes", QString::number(block.id).rightJustified(6),
                             block.name.leftJustified(24), QString::number(block.size).rightJustified(8)));
        } else if (!shmMu_probeBlock(memory, block.id, block.size)) {
            fail(whyNot(memory, area, block));
            return false;
        }
    }

    out << area.id << (existed ? ": was there" : ": made") << ", " << made.size() << " of " << area.blocks.size()
        << " blocks are new\n";
    for (const QString& line : qAsConst(made))
        out << line << '\n';
    return true;
}

bool removeArea(const QString& name, QTextStream& out, bool isExpected)
{
    const int result = shm_remove(name.toLocal8Bit().constData());
    if (result < 0 && result != SHM_ERR_INVALID_AREA) {
        fail(QString("%1 can't be removed: %2").arg(name, shmErrorText(result)));
        return false;
    }
    if (result == 0 || isExpected)
        out << name << (result == 0 ? ": removed\n" : ": wasn't there\n");
    return true;
}

// They stand in no layout file: the object server makes them, and they describe the areas that are removed.
bool removeDictionaries(QTextStream& out)
{
    bool done = true;
    for (int number = 0; number < cDictionaryCount; ++number)
        done &= removeArea(fill("ODICT%1", number), out, false);
    return done;
}

} // namespace

int main(int argc, char* argv[])
{
    QCoreApplication application(argc, argv);

    QCommandLineParser arguments;
    arguments.setApplicationDescription("Makes the shared memory of the controller, or removes it.");
    const QCommandLineOption help({ "h", "help" }, "Show this text.");
    arguments.addOption(help);
    const QCommandLineOption remove(
        "remove", "Remove the areas with all that they hold, and the object dictionaries. Stop the controller first.");
    arguments.addOption(remove);
    arguments.addPositionalArgument("file", "Layout files; without any the ones in " + CPath::constConfigPath(false),
                                    "[file...]");
    if (!arguments.parse(application.arguments()))
        return fail(arguments.errorText() + "\n" + arguments.helpText(), eWrongUsage);
    QTextStream out(stdout);
    if (arguments.isSet(help)) {
        out << arguments.helpText();
        return eDone;
    }

    // All files are read first: a broken one must not leave half of the memory behind.
    const QStringList files = arguments.positionalArguments();
    TSharedMemoryMap areas;
    if (!readLayout(files.isEmpty() ? standardLayoutFiles() : files, areas))
        return eFailed;
    bool done = true;
    for (const SSharedMemory& area : qAsConst(areas))
        done &= arguments.isSet(remove) ? removeArea(area.id, out, true) : createArea(area, out);
    if (arguments.isSet(remove))
        done &= removeDictionaries(out);
    return done ? eDone : eFailed;
}
