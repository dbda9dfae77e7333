#include "CMemwatch.h"

#include "NShmAreaId.h"

ICTargetOdict* CMemwatch::mpOdict = nullptr;
void* CMemwatch::mpShmArea = nullptr;
u32 CMemwatch::mShmLength = 0;
const CTui::STextStyle CMemwatch::mBrightWhite(CTui::ATTR_BRIGHT, CTui::COL_WHITE, CTui::COL_BLACK);
const CTui::STextStyle CMemwatch::mReset;

void CMemwatch::addCommands(CTui& tui)
{
    openCmd(&tui, QString(), { "GLOBAL" });

    const CTui::SCmd commands[] = {
        { createCmd, "cr", "create", "cr[reate] <SHM-Name> [<Size> [[<flags>]]", "Create new SHM area",
          "Create a new SHM with given attributes.\n"
          "\t 1. SHM-Name : Name of SHM area. Up to 6 chars.\n"
          "\t 2. Size     : Size of SHM-area in bytes. Default = 1MB\n"
          "\t 3. flags    : OR combination of following bits. Default=0\n"
          "\t\t 0x01: Allocate page alinged (SHM_ALLOC_PAGED)\n"
          "\t\t 0x02: Make persistant (SHM_ALLOC_PERSISTANT)\n"
          "\t\t 0x04: Disable plugin handling (SHM_ALLOC_NOPLUGINS)" },
        { openCmd, "op", "open", "op[en] <SHM-Name>", "open SHM area", "Opens an existing SHM with given name" },
        { infoCmd, "i", "info", "i[nfo] [<BlockId>]", "Hex Dump",
          "Prints SHM information and optionally block Information" },
        { dumpCmd, "d", "dump", "d[ump] <offset> <size>", "Hex Dump",
          "Prints a hex dump of the specified memory area" },
        { resetCmd, "res", "reset", "res[et]", "Reset Shared Memory",
          "Resets the Shared Memory. All blocks will be deleted" },
        { memSetCmd, "m", "memset", "m[emset] [<32BitPattern> [<offset> [<size>]]]", "Memory set pattern",
          "Sets a memory region to the repeated pattern. Default is whole memory to 0" },
        { listBlocksCmd, "li", "list", "li[st]", "List blocks", "List blocks in active SHM area" },
        { countBlocksCmd, "c", "count", "c[ount]", "Count blocks", "Counts the number of allocated blocks" },
        { allocBlockCmd, "a", "alloc", "a[lloc] <id> <size> [<initpattern>]", "Allocate block",
          "Allocates a new block with ID <id> and size <size>.\n"
          "\tDefault initpattern is 0x00" },
        { dumpBlockCmd, "db", "dumpblock", "db|dumpblock <block-id> [<offset> [<size>]]", "Hex Dump of block data",
          "Prints a hex dump of the specified block\n"
          "\tDefault offset = 0, default size = 4096" },
        { readBlockCmd, "r", "read", "r[ead] <block-id> [<offset> [<size>]]", "Hex Dump of block data",
          "Reads data from block and hex dumps it\n"
          "\tDefault offset = 0, default size = 4096" },
        { userLevelCmd, "ul", "userlevel", "ul [<userLevel>]", "print or set user level",
          "Prints current user level if no value is given or sets current user level if value is given." },
        { objectListCmd, "oli", "olist", "oli[st] [<OdictNo>]", "List objects",
          "List objects in dictionary. Default OdictNo = 0" },
        { objectDefCmd, "o", "odict", "o[dict] <ObjId> [<OdictNo>]", "Object definition",
          "Prints the object definition stored in the odict. Default OdictNo = 0" },
        { objectReadCmd, "or", "oread", "or[ead] <Object-ID> [<ArraySubIndex> [<DimIndex> [<len>]]]", "Object Read",
          "Read Object data with subindex as array element number.\n"
          "\t Defaults: ArraySubIndex=0; DimIndex=0; len=4096" },
        { objectWriteCmd, "ow", "objwrite", "ow <Object-ID> <data> [<ArraySubIndex> [<DimIndex>]]", "Object Write",
          "Write Object Data with subindex as array element number.\n"
          "\t Defaults: ArraySubIndex=0; DimIndex=0" },
        { objectWriteBytesCmd, "owb", "objwritebytes", "owb <Object-ID> <data> [<ByteIndex> [<DimIndex>]]",
          "Object Write",
          "Write Object Data with subindex as byte index.\n"
          "\t Defaults: ByteIndex=0; DimIndex=0" },
        { objectWriteStrCmd, "ows", "objwritestring", "ows <Object-ID> <string> [<ArraySubIndex> [<DimIndex>]]",
          "Write UTF-16 String into Object",
          "Write Object UTF-16 String with Subindex as array element number.\n"
          "\t Defaults: ArraySubIndex=0; DimIndex=0" },
        { objectWriteCStrCmd, "owcs", "objwritecstring", "owcs <Object-ID> <cString> [<ArraySubIndex> [<DimIndex>]]",
          "Write Latin1 String into Object",
          "Write Object latin1 String with Subindex as array element number.\n"
          "\t Defaults: ArraySubIndex=0; DimIndex=0" },
        { piList, "pi", "piList", "pi[List]", "Print list of Plugins", "Print list of all loaded Plugins" },
    };
    for (const CTui::SCmd& command : commands)
        tui.addCommand(command);
}

bool CMemwatch::hasArea(const QString& command)
{
    if (!mpShmArea)
        CTui::printError(command, "There is no opened SHM area. Use open command first !");
    return mpShmArea;
}

bool CMemwatch::hasOdict(const QString& command)
{
    if (!mpOdict)
        CTui::printError(command, "There is no instance of ICTargerOdict !");
    return mpOdict;
}

QString CMemwatch::shmName(u32 areaId)
{
    return NShmAreaId::toName(areaId).data();
}
