/*
 * Turns paths into text and back, and shapes file names for messages, for file systems and for a
 * reversible encoding in letters, digits and underscores. A path goes together with its file
 * system, and a base path takes part only if it belongs to the same one. What starts from a
 * document gets the document's file first and builds a path from that.
 */
#include "forms/util/files/file_names.h"

#include "forms/host/tables/atoms.h"
#include "forms/host/values/host_memory.h"
#include "pellumo/api/ascii.h"
#include "pellumo/api/direction_marks.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>

namespace {

// Paths of two file systems have nothing to do with each other.
Path usableBase(const CAS::Path& base, FileSystem fileSystem)
{
    return base.hasPath() && base.fileSystem() == fileSystem ? base.handle() : nullptr;
}

}

CAS::Text GetPathDisplayText(const CAS::Path& path, const CAS::Path& base)
{
    CAS::Text text;
    PeluSupport.getPathDisplayText(
        path.fileSystem(), path.handle(), usableBase(base, path.fileSystem()), text.handle());
    return text;
}

std::string GetDocFileDisplayString(PDDoc document)
{
    const HostFile file = PDModel.getDocFile(document);
    if (!file)
        return {};
    CAS::Path path;
    path.fromFile(file);
    return GetPathDisplayText(path).utf8();
}

std::string GetPathSpecString(const CAS::Path& path, const CAS::Path& base)
{
    const HostMemory<char> string(PeluSupport.getPathString(
        path.fileSystem(), path.handle(), usableBase(base, path.fileSystem())));
    // A string must not be made from null, so a path without one gives empty text.
    return string ? string.get() : "";
}

CAS::Path MakeDIPath(const CAS::Text& text, const CAS::Path& base, FileSystem fileSystem)
{
    // The file system is settled in order: the caller's, that of the base, one that is found for
    // this form of path, the default. This has to come before the path is made, as the base is
    // then compared with the outcome and left out if it differs.
    if (!fileSystem && base.hasPath())
        fileSystem = base.fileSystem();
    if (!fileSystem)
        fileSystem = PeluSupport.getFileSystemForPathForm("DIPathWithASText"_atom, text.handle());
    if (!fileSystem)
        fileSystem = PeluSupport.getDefaultFileSystem();
    return CAS::Path::own(PeluSupport.createPath(fileSystem, "DIPathWithASText"_atom, text.handle(),
                              usableBase(base, fileSystem)),
        fileSystem);
}

CAS::Path GetPathOfDocument(PDDoc document)
{
    CAS::Path path;
    path.fromFile(PDModel.getDocFile(document));
    return path;
}

CAS::Text GetFileName(const CAS::Path& path)
{
    // In this form the slash is the separator to look for: "/a/b.pdf" gives "b.pdf".
    const CAS::Text whole = path.getNameAsText(CAS::PathName::posix);
    const std::u16string_view units = whole.units();
    CAS::Text name;
    name.setFromUnicode(units.substr(units.rfind(u'/') + 1)); // 0 when there is none
    return name;
}

CAS::Text NameInMessage(const CAS::Text& name)
{
    return CAS::Text::fromUTF8(escapeDirectionMarks(name.utf8()));
}

CAS::Text ShortenFileNameForDisplay(const CAS::Path& path, std::size_t maxUnits)
{
    // Direction marks are escaped before the name is measured, so the escapes count towards the
    // limit.
    const CAS::Text fileName = NameInMessage(GetFileName(path));
    std::u16string name(fileName.units()), extension;
    // A dot at the start does not begin an extension: ".profile" is all name. A dot at the end is
    // dropped.
    if (const std::size_t dot = name.rfind(u'.'); dot != name.npos && dot > 0) {
        if (dot + 1 < name.size())
            extension = name.substr(dot);
        name.resize(dot);
    }
    // The limit holds for the name alone; the dots and the extension come on top. With 6 units
    // "annual-report.pdf" becomes "annual....pdf", which has 13.
    if (name.size() > maxUnits)
        name.replace(maxUnits, name.npos, u"...");
    CAS::Text shortened;
    shortened.setFromUnicode(name + extension);
    return shortened;
}

bool CheckFileNameChars(CAS::Text& text, bool strip)
{
    std::string name = text.utf8();
    // Going byte by byte is enough, since in UTF-8 no part of a longer character equals an ASCII
    // one.
    const auto kept = std::remove_if(name.begin(), name.end(),
        [](char c) { return std::string_view("*|\\/:\"><?").find(c) != std::string_view::npos; });
    const bool anyUnwanted = kept != name.end();
    // The answer tells whether unwanted characters were found, even if they are gone now. Without
    // `strip` the caller's text stays as it was.
    if (anyUnwanted && strip) {
        name.erase(kept, name.end());
        text.setFromUTF8(name);
    }
    return anyUnwanted;
}

std::string EncodeNameChars(std::string_view name, bool lowerCase)
{
    std::string encoded;
    for (const char c : name) {
        // An underscore is encoded as well, or it could be taken for the start of an escape when
        // decoding. Other characters go byte by byte, so a space becomes "_20".
        if (!isASCIILetterOrDigit(c))
            encoded += '_' + toHex({&c, 1});
        else
            encoded += lowerCase ? toASCIILower(c) : c;
    }
    return encoded;
}

std::string DecodeNameChars(std::string_view encoded)
{
    constexpr std::size_t none = std::string_view::npos;
    const auto digitAt = [&](std::size_t i) {
        // Past the end there is no digit, so an underscore among the last two characters is copied
        // as it is.
        return i < encoded.size() ? std::string_view("0123456789ABCDEF").find(encoded[i]) : none;
    };
    std::string name;
    for (std::size_t i = 0; i < encoded.size(); ++i) {
        const std::size_t high = digitAt(i + 1), low = digitAt(i + 2);
        // Only an underscore with two digits after it is an escape: "_20" gives 2 * 16 + 0 = 32, a
        // space, while "_2g" stays. Lower-case hexadecimal letters do not count as digits.
        const bool isEncoded = encoded[i] == '_' && high != none && low != none;
        name += isEncoded ? static_cast<char>(high * 16 + low) : encoded[i];
        i += isEncoded ? 2 : 0;
    }
    return name;
}

bool IsDocInAttachmentFileSystem(PDDoc document)
{
    const HostFile file = PDModel.getDocFile(document);
    return file
        && PeluSupport.getFileFileSystem(file)
        == PeluSupport.getFileSystemByName("FileAttachment"_atom);
}

bool GetDocFileInfo(PDDoc document, FileInfo& info)
{
    const HostFile file = PDModel.getDocFile(document);
    // Without a file `info` is left untouched.
    if (!file)
        return false;
    CAS::Path path;
    path.fromFile(file);
    return PDModel.getFileInfoForPath(path.fileSystem(), path.handle(), &info);
}
