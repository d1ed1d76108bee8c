/*
 * Provides the text file that the dumps share, with helpers for their paths and text. Opening it
 * appends a line of 65 equals signs and the header, so successive dumps follow each other in one
 * file. The writers return the file itself, so that calls can be chained.
 */
#include "forms/document/xfa_output/formfields/dumps/dump_file.h"

#include "forms/document/xfa_output/formfields/dumps/dumps.h"
#include "forms/util/files/file_names.h"
#include "forms/util/files/host_process.h"
#include "forms/util/strings/engine_strings.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <cstdio>

DumpFile::DumpFile(const std::string& name, const std::string& header)
    : text_(name, std::ios::app)
{
    text_ << std::string(65, '=') << '\n' << header << '\n';
}

DumpFile& DumpFile::indent(std::size_t depth)
{
    text_ << std::string(depth, ' ');
    return *this;
}

// Writes the value of the handle, not the object's content: low half first, in hexadecimal and
// then in signed decimal. For 0x100000010 that is 00000010 00000001 or 00000016 00000001.
DumpFile& DumpFile::writeCosObjLine(CosObj object)
{
    const auto bits = reinterpret_cast<std::uintptr_t>(object);
    const auto low = static_cast<std::uint32_t>(bits);
    const auto high = static_cast<std::uint32_t>(bits >> 32);
    char line[64];
    std::snprintf(line, sizeof line, " CosObj = %.8X %.8X or %.8d %.8d", low, high,
        static_cast<std::int32_t>(low), static_cast<std::int32_t>(high));
    text_ << line;
    return *this;
}

DumpFile& DumpFile::writeFixed(Fixed number)
{
    char digits[30];
    PeluSupport.fixedToString(number, digits, sizeof digits, 5);
    text_ << digits;
    return *this;
}

std::string ToDumpText(const FormString& text)
{
    return std::string(XQStringFromFormString(text).view());
}

// Returned by reference, so a caller switches it by assignment, for the whole process.
bool& IsDiagnosticDumpEnabled()
{
    static bool isEnabled = false;
    return isEnabled;
}

std::string GetDumpFolderText()
{
    return GetPluginExecutablePath().parent().getNameAsText(CAS::PathName::posix).utf8();
}

std::string GetDocumentPathText(PDDoc document)
{
    const HostFile file = PDModel.getDocFile(document);
    CAS::Path path;
    if (file)
        path.fromFile(file);
    return path.hasPath() ? path.getNameAsText(CAS::PathName::posix).utf8() : std::string();
}
