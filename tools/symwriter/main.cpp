// symwriter: writes the module-definition file (.def) of a 32-bit DLL, and can run the librarian LIB on it.
#include "ExportTable.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <map>
#include <sstream>

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

enum EExitCode { eDone, eNoArgument, eBadOption, eNoLibraryName, eExclusiveOptions, eCannotLoad, eCannotWrite };

// The numbers that Windows has for a DLL which it can't load.
enum ELoadError { eModuleNotFound = 126, eBadFormat = 193 };

constexpr char cUsage[] = "Usage: symwriter [-v] [-dname] [-l] [-p] [-o] [-u] [-r] [-f] filename.dll\n"
                          "Where:\n"
                          "      -v     - verbose output\n"
                          "      -dname - output def file name (stdout used if not taken)\n"
                          "      -l     - invoke LIB tool automaticaly (requires -d option)\n"
                          "      -p     - print ordinals\n"
                          "      -o     - order by ordinals\n"
                          "      -u     - create underscored aliases\n"
                          "      -r     - create ununderscored aliases (remove underscore if present)\n"
                          "      -f     - use filename instead of internal module name\n";

struct SOptions {
    std::optional<std::string> library;
    std::string output; // empty: standard output
    bool printOrdinals = false;
    bool orderByOrdinals = false;
    bool addUnderscore = false;
    bool removeUnderscore = false;
    bool useFileName = false;
    bool runLibrarian = false;
    bool verbose = false;
};

const std::map<char, bool SOptions::*> cSwitches = {
    { 'p', &SOptions::printOrdinals },    { 'o', &SOptions::orderByOrdinals }, { 'u', &SOptions::addUnderscore },
    { 'r', &SOptions::removeUnderscore }, { 'f', &SOptions::useFileName },     { 'l', &SOptions::runLibrarian },
    { 'v', &SOptions::verbose },
};

EExitCode fail(EExitCode code, const std::string& message)
{
    std::cerr << "Error: " << message << '\n';
    return code;
}

EExitCode failToLoad(const std::string& library, ELoadError error)
{
    return fail(eCannotLoad, "failed to load library " + library + ", code: " + std::to_string(error));
}

EExitCode readCommandLine(const std::vector<std::string>& arguments, SOptions& options)
{
    if (arguments.empty())
        return fail(eNoArgument, "missing parameter");
    for (const std::string& argument : arguments) {
        if (argument[0] != '-' && argument[0] != '/') {
            options.library = argument;
        } else if (argument[1] == 'd') {
            options.output = argument.substr(2);
            if (options.output.empty())
                return fail(eBadOption, "invalid -d option value");
        } else if (cSwitches.count(argument[1])) {
            options.*cSwitches.at(argument[1]) = true;
        } else {
            return fail(eBadOption, "unknown option");
        }
    }
    if (!options.library)
        return fail(eNoLibraryName, "missing library name");
    if (options.addUnderscore && options.removeUnderscore)
        return fail(eExclusiveOptions, "options -u and -r are mutually exclusive");
    return eDone;
}

std::optional<std::string> readFile(const std::string& path)
{
    std::error_code ignored;
    if (!std::filesystem::is_regular_file(path, ignored))
        return std::nullopt;
    const std::ifstream file(path, std::ios::binary);
    if (!file)
        return std::nullopt;
    std::ostringstream bytes;
    bytes << file.rdbuf();
    return bytes.str();
}

// What follows the last backslash that isn't the last character.
std::string_view fileNamePart(std::string_view path)
{
    const size_t backslash = path.substr(0, path.size() - 1).rfind('\\');
    return backslash == std::string_view::npos ? path : path.substr(backslash + 1);
}

// Of several names on one ordinal the last one stays.
std::vector<SExport> orderedByOrdinal(const std::vector<SExport>& exports)
{
    std::map<std::uint16_t, std::string_view> names;
    for (const SExport& entry : exports)
        names[static_cast<std::uint16_t>(entry.ordinal)] = entry.name;
    std::vector<SExport> ordered;
    for (const auto& [ordinal, name] : names)
        ordered.push_back({ name, ordinal });
    return ordered;
}

void writeDefinitionFile(std::ostream& out, const SExportTable& table, const SOptions& options)
{
    const std::string_view fileName = fileNamePart(*options.library);
    out << "LIBRARY " << (options.useFileName ? fileName : table.moduleName.value_or(fileName)) << "\nEXPORTS\n";
    for (const auto& [name, ordinal] : options.orderByOrdinals ? orderedByOrdinal(table.exports) : table.exports) {
        out << "    " << name;
        if (options.printOrdinals)
            out << "    @" << static_cast<std::int32_t>(ordinal);
        out << '\n';
        const size_t underscores = std::min(name.find_first_not_of('_'), name.size());
        if (options.removeUnderscore && underscores > 0)
            out << "    " << name.substr(underscores) << '=' << name << '\n';
        if (options.addUnderscore)
            out << "    _" << name << '=' << name << '\n';
    }
}

EExitCode writeOutput(const SExportTable& table, const SOptions& options)
{
    std::ofstream file;
    if (!options.output.empty()) {
        file.open(options.output);
        if (!file)
            return fail(eCannotWrite, "failed to open output def file " + options.output);
    }
    std::ostream& out = file.is_open() ? file : std::cout;
    writeDefinitionFile(out, table, options);
    if (!out.flush())
        return fail(eCannotWrite, "failed to write output def file " + (file.is_open() ? options.output : "stdout"));
    return eDone;
}

// No shell stands between, so a file name can't become a command. How LIB ends is its own business.
void runLibrarian(const SOptions& options)
{
    std::string words[] = { "LIB", options.verbose ? "/VERBOSE" : "/NOLOGO", "/MACHINE:IX86",
                            "/DEF:" + options.output };
    std::string command;
    std::vector<char*> arguments;
    for (std::string& word : words) {
        command += ' ' + word;
        arguments.push_back(word.data());
    }
    arguments.push_back(nullptr);
    if (options.verbose)
        std::cerr << "Executing LIB tool:" << command << '\n';

    pid_t librarian = 0;
    if (const int error = posix_spawnp(&librarian, arguments[0], nullptr, nullptr, arguments.data(), environ))
        std::cerr << "LIB: " << std::strerror(error) << '\n';
    else
        waitpid(librarian, nullptr, 0);
}

} // namespace

int main(int argc, char** argv)
{
    SOptions options;
    if (const EExitCode code = readCommandLine({ argv + 1, argv + argc }, options)) {
        std::cerr << cUsage;
        return code;
    }

    const std::optional<std::string> file = readFile(*options.library);
    if (!file)
        return failToLoad(*options.library, eModuleNotFound);
    const std::optional<SExportTable> table = readExportTable(*file);
    if (!table)
        return failToLoad(*options.library, eBadFormat);

    if (const EExitCode code = writeOutput(*table, options))
        return code;
    if (options.runLibrarian) {
        if (options.output.empty())
            return fail(eCannotWrite, "-l option requires -d option too");
        runLibrarian(options);
    }
    return eDone;
}
