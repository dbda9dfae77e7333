// The names that a 32-bit DLL exports, read from the bytes of its file. Nothing of the DLL runs.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

struct SExport {
    std::string_view name;
    std::uint32_t ordinal;
};

// The texts point into the bytes of the file.
struct SExportTable {
    std::optional<std::string_view> moduleName; // a DLL without exports has none
    std::vector<SExport> exports;               // in the order of the name table
};

// Nothing if the file is no PE32 image, or if a part of the table lies outside it.
std::optional<SExportTable> readExportTable(std::string_view file);
