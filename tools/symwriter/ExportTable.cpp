// The way to the names in a PE32 file:
//
//   DOS header -> PE header -> optional header -> export directory -> name table -> names
//                              section table                       -> ordinal table
//
// From the export directory on, places are addresses in the loaded image; the section table says where in the file
// they lie.
#include "ExportTable.h"

namespace {

namespace DosHeader {
constexpr std::string_view cSignature = "MZ";
constexpr size_t cPeHeaderOffset = 0x3C;
} // namespace DosHeader

namespace PeHeader {
constexpr std::string_view cSignature("PE\0\0", 4);
constexpr size_t cSectionCount = 6, cOptionalHeaderSize = 20, cSize = 24;
} // namespace PeHeader

namespace OptionalHeader {
constexpr std::string_view cPe32Signature = "\x0B\x01";
constexpr size_t cDirectoryCount = 92, cExportDirectory = 96;
} // namespace OptionalHeader

namespace SectionHeader {
constexpr size_t cAddress = 12, cSizeInFile = 16, cFileOffset = 20, cSize = 40;
}

namespace ExportDirectory {
constexpr size_t cModuleName = 12, cOrdinalBase = 16, cNameCount = 24, cNameTable = 32, cOrdinalTable = 36;
}

struct SBadImage {
};

// A stretch of the file. Every byte is read through it, so nothing is read that isn't there.
class CBytes
{
public:
    explicit CBytes(std::string_view bytes = {}) : mBytes(bytes) { }

    CBytes from(size_t offset) const
    {
        require(offset <= mBytes.size());
        return CBytes(mBytes.substr(offset));
    }
    CBytes first(size_t count) const
    {
        require(count <= mBytes.size());
        return CBytes(mBytes.substr(0, count));
    }
    CBytes beginningWith(std::string_view signature) const
    {
        require(first(signature.size()).mBytes == signature);
        return *this;
    }
    std::uint32_t u16(size_t offset) const { return littleEndian(offset, sizeof(std::uint16_t)); }
    std::uint32_t u32(size_t offset) const { return littleEndian(offset, sizeof(std::uint32_t)); }
    std::string_view text() const { return first(mBytes.find('\0')).mBytes; }

private:
    static void require(bool condition)
    {
        if (!condition)
            throw SBadImage();
    }

    std::uint32_t littleEndian(size_t offset, size_t width) const
    {
        const std::string_view bytes = from(offset).first(width).mBytes;
        std::uint32_t value = 0;
        for (auto byte = bytes.rbegin(); byte != bytes.rend(); ++byte)
            value = value << 8 | static_cast<unsigned char>(*byte);
        return value;
    }

    std::string_view mBytes;
};

class CImage
{
public:
    explicit CImage(std::string_view file) : mFile(CBytes(file).beginningWith(DosHeader::cSignature))
    {
        const CBytes header = mFile.from(mFile.u32(DosHeader::cPeHeaderOffset)).beginningWith(PeHeader::cSignature);
        const size_t optionalSize = header.u16(PeHeader::cOptionalHeaderSize);
        mOptionalHeader =
            header.from(PeHeader::cSize).first(optionalSize).beginningWith(OptionalHeader::cPe32Signature);
        mSectionCount = header.u16(PeHeader::cSectionCount);
        mSections = header.from(PeHeader::cSize + optionalSize).first(mSectionCount * SectionHeader::cSize);
    }

    // 0 if there is none.
    std::uint32_t exportDirectoryAddress() const
    {
        const bool hasDirectories = mOptionalHeader.u32(OptionalHeader::cDirectoryCount) != 0;
        return hasDirectories ? mOptionalHeader.u32(OptionalHeader::cExportDirectory) : 0;
    }

    // From that address to the end of its section.
    CBytes at(std::uint32_t address) const
    {
        for (size_t index = 0; index < mSectionCount; ++index) {
            const CBytes section = mSections.from(index * SectionHeader::cSize);
            const std::uint32_t start = section.u32(SectionHeader::cAddress);
            const std::uint32_t size = section.u32(SectionHeader::cSizeInFile);
            if (address >= start && address - start < size)
                return mFile.from(section.u32(SectionHeader::cFileOffset)).first(size).from(address - start);
        }
        throw SBadImage();
    }

private:
    CBytes mFile;
    CBytes mOptionalHeader;
    CBytes mSections;
    size_t mSectionCount = 0;
};

SExportTable exportsOf(const CImage& image)
{
    if (image.exportDirectoryAddress() == 0)
        return {};
    const CBytes directory = image.at(image.exportDirectoryAddress());
    SExportTable table = { image.at(directory.u32(ExportDirectory::cModuleName)).text(), {} };

    const size_t count = directory.u32(ExportDirectory::cNameCount);
    if (count == 0) // then the two tables needn't exist
        return table;
    const CBytes names = image.at(directory.u32(ExportDirectory::cNameTable));
    const CBytes ordinals = image.at(directory.u32(ExportDirectory::cOrdinalTable));
    const std::uint32_t base = directory.u32(ExportDirectory::cOrdinalBase);
    for (size_t index = 0; index < count; ++index) {
        table.exports.push_back({ image.at(names.u32(index * sizeof(std::uint32_t))).text(),
                                  ordinals.u16(index * sizeof(std::uint16_t)) + base });
    }
    return table;
}

} // namespace

std::optional<SExportTable> readExportTable(std::string_view file)
{
    try {
        return exportsOf(CImage(file));
    } catch (const SBadImage&) {
        return std::nullopt;
    }
}
