// The commands of the memory console: what each prints, and what it changes.
#include "MemwatchTest.h"

#include <QProcess>

TEST_F(MemwatchTest, DoesWhatACommandSaysAndNothingElse)
{
    const QString info = "Info for Shared Memory Area at ADDRESS:\n"
                         "  ShmName:        \"GLOBAL\"\n"
                         "  ShmId :         0x5e8b9ffb\n"
                         "  Flags:          0x00000002\n"
                         "  Created by PID: "
                         + QString::number(getpid())
                         + "\n"
                           "  No. of blocks:  2\n"
                           "  Total Size :    1280 bytes\n"
                           "  Total used :    328 bytes\n"
                           "  Total Free :    696 bytes\n";
    const struct {
        QStringList lines;
        QString printed;
        QString changed = {}; // in memory
    } cases[] = {
        // Areas
        { { "info" }, info },
        { { "create NEW 64", "a 5 6 0x11223344", "db 5 32", "m 0x55667788 0x120 6", "r 5", "li" },
          "Shm area \"NEW\" successfully created! Length = 320 bytes. Flags = 00000000\n"
          "6 bytes successfully allocated for block 5.\nInitializing with pattern 0x11223344\n"
          "Length is truncated to 6 bytes, which is the end of the block.\n"
          "0x0020 | 44 33 22 11 44 33    |D3\".D3|\n"
          "Initializing 6 bytes from ofsset 288 with pattern 0x55667788\n"
          "6 bytes are read from block 5 starting at offset 0.\n"
          "0x0000 | 88 77 66 55 88 77    |.wfU.w|\n"
          "List of allocated blocks in this SHM area:\n"
          "Number:   Block-ID (hex/dec):       Offset (hex/dec):         Size (hex/dec):           Data offset:\n"
          "     1:   0x00000005           5    0x00000100         256    0x00000006           6    00000120\n" },
        { { "cr NEW2" }, "Shm area \"NEW2\" successfully created! Length = 1048832 bytes. Flags = 00000000\n" },
        { { "cr NEW2 1x", "c" },
          "Error in create: \"Error in 2. argument (SHM-Size). \"1x\" is not a valid U32 value.\"\n"
          "There are 2 blocks in the SHM area.\n" },
        { { "open", "open %2", "reset", "ul", "op GLOBAL", "c" },
          "Error in open: \"1. Argument (SHM-Name) is missing.\"\n"
          "Error in TUI-Core: \"Cannot open shm area \"%2\"!\"\n"
          "Error in reset: \"There is no opened SHM area. Use open command first !\"\n"
          "Error in userlevel: \"There is no opened SHM area. Use open command first !\"\n"
          "Shm area \"GLOBAL\" successfully opened! Length = 1280 bytes.\n"
          "There are 2 blocks in the SHM area.\n" },
        { { "reset" }, "SHM area was reseted.\n", "0 blocks" },
        { { "dump 318 3" },
          "0x0120 |" + QString(" --").repeated(30) + " ee ee    |" + QString(30, '-') + "..|\n0x0140 | ee    |.|\n" },
        { { "d 1280 1" }, "Length is truncated to 0 bytes, which is the end of the SHM area.\n" },
        { { "d 1281 1" }, "Error in dump: \"The offset 1281 exceeds the length of the SHM area 1280 !\"\n" },
        { { "d 1x" },
          "Error in dump: \"Error in 1. argument (offset). \"1x\" is not a valid U32 value.\"\n"
          "Error in dump: \"2. Argument (size) is missing.\"\n" },
        { { "memset 0x01020304 290 0xffffffff" },
          "Size is truncated to 990 bytes, which is the end of the SHM area.\n"
          "Initializing 990 bytes from ofsset 290 with pattern 0x01020304\n",
          "7+2: " + QString("04 03 02 01 ").repeated(63) + "04 03, 8+0: 02 01 04 03 02 01 04 03" },
        { { "m 0 1280" },
          "Size is truncated to 0 bytes, which is the end of the SHM area.\n"
          "Initializing 0 bytes from ofsset 1280 with pattern 0x00000000\n" },
        { { "m 0 1281" }, "Error in memset: \"The offset 1281 exceeds the length of the SHM area 1280 !\"\n" },
        { { "m 0x1G" }, "Error in memset: \"Error in 1. argument (pattern). \"0x1G\" is not a valid U32 value.\"\n" },

        // Blocks
        { { "i 8" },
          info
              + "\nInfo for SHM Block Id 8:\n"
                "  Data size :    8 bytes\n"
                "  Hdr address :  ADDRESS\n"
                "  Hdr offset :   0x220\n"
                "  Data address : ADDRESS\n"
                "  Data offset :  0x240\n" },
        { { "i 9" }, info + "Error in info: \"Block index 9 not found !\"\n" },
        { { "alloc 9 3" },
          "3 bytes successfully allocated for block 9.\nInitializing with pattern 0x00000000\n",
          "9+0: 00 00 00, 3 blocks" },
        { { "a 7 16" }, "Error in alloc: \"Could not allocate 16 Bytes !\"\n" },
        { { "a 9 3 z" }, "Error in alloc: \"Error in 3. argument (size). \"z\" is not a valid U32 value.\"\n" },
        { { "db 8 41" }, "Error in dumpblock: \"The offset 41 exceeds the length of the block 40 !\"\n" },
        { { "db 9" }, "Error in dumpblock: \"Block with id 9 not found !\"\n" },
        { { "read 8 6 0xffffffff" }, "2 bytes are read from block 8 starting at offset 6.\n0x0000 | ee ee    |..|\n" },
        { { "r 9 0 0xffffffff" },
          "Error in read: \"Failed to read 4294967295 bytes from block 9 ! Status = SHM_ERR_INVALID_BLOCK (\"Shm "
          "Error: The block does not exist in the area.\")\"\n" },

        // Objects
        { { "userlevel", "ul 65538", "ul", "or 32" },
          "Current User Level is 1.\nUser Level was set to 2.\nCurrent User Level is 2.\n"
          "Read 4 bytes from object 32 (arraySubIndex = 0, dimIndex = 0)\n0x0000 | ee ee ee ee    |....|\n" },
        { { "odict 17" },
          "Definition of Objekt Id 17 in odict 0:\n"
          "\tObject ID : 0x00000011 ( 17 )\n"
          "\tUnit      : UNIT_U16 ( 3 )\n"
          "\tSize      : 2,\tArray Len = 2\n"
          "Access User Level :\n\tLevel read    : 1\n\tLevel write   : 1\n\tLevel visible : 1\n"
          "Shared Memory information :\n\tSHM id    : 5e8b9ffb ( GLOBAL )\n\tBlock Id  : 7,\tOffset 4\n"
          "Dimension :\n\tDimCount  : 2\n\tDimSize   : 4\n"
          "Plugins :\n\tRead      : -1\n\tWrite     : -1\n" },
        { { "o 5 10" },
          "Error in odict: \"Failed to get definition of object 5 in odict 10: SHM_ODICT_NOT_FOUND (\"Odict Error: "
          "Invalid odict id.\")\"\n" },
        { { "oread 17 1 1 0xffffffff" },
          "Read 2 bytes from object 17 (arraySubIndex = 1, dimIndex = 1)\n0x0000 | ee ee    |..|\n" },
        { { "or 5 0 0 0xffffffff" },
          "Error in oread: \"Failed to read 4294967295 bytes from object 5 (arraySubIndex = 0, dimIndex = 0): "
          "SHM_ODICT_ERR_NOTFOUND (\"getObject Error: The object is not found in the odict.\")\"\n" },
        { { "ow 16 0x11223344 1" },
          "Error in objwrite: \"Failed to write value 287454020 into object 16 (arraySubIndex = 1, dimIndex = 0): "
          "SHMODICT_ERR_GENERIC (\"It doesn't fit into 1 bytes.\")\"\n" },
        { { "ow 16 -2 1" }, "Value -2 witten into object 16 (arraySubIndex = 1, dimIndex = 0)\n", "7+1: fe" },
        { { "objwrite 17 0x1122 1 1" },
          "Value 4386 witten into object 17 (arraySubIndex = 1, dimIndex = 1)\n",
          "7+10: 22 11" },
        { { "ow 18 1" },
          "Value 1 witten into object 18 (arraySubIndex = 0, dimIndex = 0)\n",
          "7+16: 01 00 00 00 00 00 00 00" },
        { { "ow 17 5x" }, "Error in objwrite: \"Error in 2. argument (data). \"5x\" is not a valid U32 value.\"\n" },
        { { "ow 32 5" },
          "Error in objwrite: \"Failed to write value 5 into object 32 (arraySubIndex = 0, dimIndex = 0): "
          "SHM_ODICT_ACCESS_DENIED (\"Odict Error: Access denied. User level is too low.\")\"\n" },
        { { "ow 33 5" },
          "Error in objwrite: \"Failed to write value 5 into object 33 (arraySubIndex = 0, dimIndex = 0): "
          "SHMODICT_ERR_GENERIC (\"Nothing was written.\")\"\n" },
        { { "ow 17 5 0 2" },
          "Error in objwrite: \"Failed to write value 5 into object 17 (arraySubIndex = 0, dimIndex = 2): "
          "SHM_ERR_INVALID_DIMENSION (\"Shm Error: The dimension is invalid.\")\"\n" },
        { { "ow 16" }, "Error in objwrite: \"2. Argument (data) is missing.\"\n" },
        { { "owb 18 0x11223344 2" },
          "Value 287454020 witten into object 18 (byteSubIndex = 2, dimIndex = 0). Rest = 2\n",
          "7+18: 44 33 22 11" },
        { { "owb 17 70000 2" },
          "Error in objwritebytes: \"Failed to write value 70000 into object 17 (byteSubIndex = 2, dimIndex = 0): "
          "SHMODICT_ERR_GENERIC (\"It doesn't fit into 2 bytes.\")\"\n" },
        { { "objwritebytes 34 5" },
          "Error in objwritebytes: \"Failed to write value 5 into object 34 (byteSubIndex = 0, dimIndex = 0): "
          "SHM_ERR_INVALID_BLOCK (\"Shm Error: The block does not exist in the area.\")\"\n" },
        { { "ows 19 \"" + QString(40, 'a') + "\"" },
          "String \"" + QString(40, 'a') + "\" witten into object 19 (arraySubIndex = 0, dimIndex = 0).\n",
          "7+64: " + QString("61 00 ").repeated(31) + "00 00" },
        { { "owcs 20 \"a %2\" 1" },
          "String \"a %2\" witten into object 20 (arraySubIndex = 1, dimIndex = 0).\n",
          "7+192: 61 20 25 32 00" },
        { { "owcs 20 " + QString(70, 'a') },
          "String \"" + QString(70, 'a') + "\" witten into object 20 (arraySubIndex = 0, dimIndex = 0).\n",
          "7+128: " + QString("61 ").repeated(63) + "00" },
        { { "objwritestring 5 a" },
          "Error in objwritestring: \"Failed to write string \"a\" into object 5 (arraySubIndex = 0, dimIndex = 0): "
          "SHM_ODICT_ERR_NOTFOUND (\"getObject Error: The object is not found in the odict.\")\"\n" },
    };
    for (const auto& row : cases) {
        const QString opened = "Shm area \"GLOBAL\" successfully opened! Length = 1280 bytes.\n";
        for (const bool atPrompt : { false, true }) {
            prepare();
            const QString output =
                atPrompt ? runMemwatch({}, row.lines + QStringList("quit")) : runMemwatch(row.lines, {});
            EXPECT_EQ(plain(output), opened + row.printed);
            EXPECT_EQ(changes(), row.changed) << qPrintable(row.lines.join("; "));
        }
    }
}

TEST_F(MemwatchTest, SaysWhenItCouldNotResetAnArea)
{
    QProcess memwatch;
    memwatch.setProcessChannelMode(QProcess::MergedChannels);
    memwatch.start(PROGRAM_DIR "/memwatch", QStringList());
    memwatch.write("count\n");
    QByteArray output;
    while (!output.contains("2 blocks") && memwatch.waitForReadyRead())
        output += memwatch.readAll();
    ASSERT_EQ(shm_remove("GLOBAL"), 0);
    memwatch.write("reset\nquit\n");
    EXPECT_TRUE(memwatch.waitForFinished());
    EXPECT_EQ(plain(memwatch.readAll()), "Error in reset: \"Failed to reset the SHM area ! Status = SHM_ERR_GENERIC "
                                         "(\"Shm Error: Generic error.\")\"\n");
}

TEST_F(MemwatchTest, ColoursTheFieldsOfHeadersInDumps)
{
    // G and g: bright and normal green, C and c: cyan, W and w: white; a letter for each byte.
    const auto colours = [](const QString& output) {
        QString letters;
        QRegularExpressionMatchIterator cells =
            QRegularExpression("\x1b\\[([01]);3([267]);40m [0-9a-f]{2}(?=\x1b)").globalMatch(output);
        while (cells.hasNext()) {
            const QRegularExpressionMatch cell = cells.next();
            const QString letter = cell.captured(2) == "2" ? "g" : cell.captured(2) == "6" ? "c" : "w";
            letters += cell.captured(1) == "1" ? letter.toUpper() : letter;
        }
        return letters;
    };
    const QString blockHeader = QString("CCCCcccc").repeated(4);
    const QString areaHeader =
        "GGGGggggGGGGggggGGGG" + QString(8, 'g') + QString(84, 'G') + QString(136, 'g') + "GGGGgggg";
    EXPECT_EQ(colours(runMemwatch({ "dump 0 1000" }, {})),
              areaHeader + blockHeader + QString("wW").repeated(128) + blockHeader + QString("wW").repeated(212));
    EXPECT_EQ(colours(runMemwatch({ "dumpblock 8" }, {})), blockHeader + QString("wW").repeated(4));
    EXPECT_EQ(colours(runMemwatch({ "read 8" }, {})), QString("wW").repeated(4));

    const QString prompt = "\x1b[1;33;40mmemwatch>\x1b[0;37;40m";
    EXPECT_TRUE(runMemwatch({}, { "count", "alloc", "q" })
                    .endsWith(prompt + "\x1b[1;37;40mThere are 2 blocks in the SHM area.\n\x1b[0;37;40m" + prompt
                              + "\x1b[1;31;40mError in alloc: \x1b[0;31;40m\"1. Argument (id) is missing.\"\n"
                                "\x1b[0;37;40m\x1b[1;31;40mError in alloc: \x1b[0;31;40m\"2. Argument (size) is "
                                "missing.\"\n\x1b[0;37;40m"
                              + prompt));
}

TEST_F(MemwatchTest, ListsTheObjectsOfADictionary)
{
    std::vector<NObjectData::SObjectData> objects;
    for (u32 id = 1; id <= 51; ++id)
        objects.push_back({ id, 1, 2, 3, shmMu_shmId(area), 7, 16, NUnits::UNIT_U16, 2, 4, 8, 5 });
    fill(3, objects);

    const QString heading = "No.\tObject-ID\tShm\tBlock\tOffset\t\tObjUnit\tObjSize\tArrLen\tDimSize\tDimCnt\t"
                            "rPlugin\twPlugin\trLevel\twLevel\tvLevel";
    const QStringList lines = plain(runMemwatch({ "olist 3" }, {})).split('\n');
    ASSERT_EQ(lines.size(), 56);
    EXPECT_EQ(lines[1], "List Objects in ODICT 3:");
    EXPECT_EQ(lines[2], heading);
    EXPECT_EQ(lines[3], "   1\t0x00000001\tGLOBAL\t7\t0x00000010\t3\t2\t4\t8\t5\t-1\t-1\t1\t2\t3");
    EXPECT_EQ(lines[53], heading);
    EXPECT_EQ(lines[54].left(15), "  51\t0x00000033");

    EXPECT_TRUE(
        plain(runMemwatch({ "olist 4" }, {}))
            .endsWith("List Objects in ODICT 4:\nError in olist: \"Failed to get definition of object 4294967262 "
                      "in odict 4: SHMODICT_ERR_SHM (\"Odict Error: The odict SHM area could not be "
                      "opened.\")\"\n"));
}

TEST_F(MemwatchTest, ListsTheLoadedPlugins)
{
    const auto plugins = [] { return plain(runMemwatch({ "piList" }, {})).section('\n', 1); };
    EXPECT_EQ(plugins(), "Error in piList: \"Failed to open SHM Area PILOAD\"\n");
    void* const lists = shmMu_initialize("PILOAD", 20000, SHM_ALLOC_PERSISTANT);
    EXPECT_EQ(plugins(), "Error in piList: \"Failed to find SHM block 1192298517.\"\n");

    // Four lists of 4296 bytes: state, number of names, directory[192], names[64][64].
    char* const data = static_cast<char*>(shmMu_allocBlock(lists, 0x47110815, 4 * 4296));
    const auto setList = [data](int list, u32 state, i32 count, const QByteArray& directory, const QByteArray& names) {
        char* const record = data + list * 4296;
        std::memcpy(record, &state, sizeof(state));
        std::memcpy(record + 4, &count, sizeof(count));
        std::memcpy(record + 8, directory.constData(), static_cast<size_t>(directory.size()));
        std::memcpy(record + 200, names.constData(), static_cast<size_t>(names.size()));
    };
    setList(0, 2, 2, QByteArray(192, 'd'), QByteArray(64, 'n') + "second");
    setList(1, 1, 1, "/never", "shown");
    setList(3, 2, 0, "/empty", "not shown");
    EXPECT_EQ(plugins(), "There are 4 lists of loaded plugins in the PILOAD SHM Area:\n"
                         "List 0 ( SHM ): There are 2 Plugins in base dir "
                             + QString(192, 'd') + "\n    " + QString(64, 'n')
                             + "\n    second\n"
                               "List 1 ( ODICT ): Not initialized yet !!!\n"
                               "List 2 ( SHM debug ): Not initialized yet !!!\n"
                               "List 3 ( ODICT debug): There are 0 Plugins in base dir /empty\n");
    setList(3, 2, 1000000, "/broken", "");
    EXPECT_EQ(plugins().count('\n'), 7 + 64);
}
