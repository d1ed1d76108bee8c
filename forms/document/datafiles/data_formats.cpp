/*
 * Recognises data by its first bytes. SniffDataKind looks for the signatures of FDF, PDF and
 * packages, then for an XML declaration or root element, and finally reads the bytes again as
 * UTF-16. SniffDataFile feeds it the start of a local file and asks the host about packages, since
 * their signature doesn't tell whether they hold a form design.
 */
#include "forms/document/datafiles/data_formats.h"

#include "forms/host/files/file.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/host_memory.h"
#include "pellumo/api/ascii.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

#include <string>
#include <strings.h>

namespace {

std::string_view fromFirst(char mark, std::string_view text)
{
    // Without the mark this gives the empty end of the text, where substr would throw for npos.
    return text.substr(std::min(text.find(mark), text.size()));
}

bool has(std::string_view text, std::string_view piece)
{
    return text.find(piece) != text.npos;
}

// The text of UTF-16, as far as it matters here: what is not ASCII becomes a question mark.
std::string narrow(std::string_view bytes)
{
    // The explicit length keeps the zero byte, at which a plain literal would end.
    const bool isLittleEndian = bytes.starts_with("\xFF\xFE") || bytes.starts_with({"<\0", 2});
    // The place of the low byte in each pair; the high one stands at 1 - low. The bytes FE FF 00
    // 3C are big-endian and give "?<": the mark turns into a question mark, which
    // findUndeclaredRoot skips.
    const std::size_t low = isLittleEndian ? 0 : 1;
    std::string text;
    for (std::size_t i = 0; i + 1 < bytes.size() && (bytes[i] || bytes[i + 1]); i += 2)
        text += bytes[i + 1 - low] ? '?' : bytes[i + low];
    return text;
}

DataFormat kindOfXML(std::string_view xml)
{
    // XDP is tested first because it can carry XFDF inside.
    if (has(xml, "<xdp:"))
        return formatXDP;
    if (has(xml, "<xfdf "))
        return formatXFDF;
    return has(xml, "<?xfa ") ? formatXDP : formatXML;
}

// The root of XML without a declaration; empty behind other text, and for web pages.
std::string_view findUndeclaredRoot(std::string_view text)
{
    constexpr std::string_view blanksAndMarks = " \t\r\n\xEF\xBB\xBF?"; // the last is one of UTF-16
    const std::size_t start = text.find_first_not_of(blanksAndMarks);
    if (start == text.npos || text[start] != '<')
        return {};
    std::string_view name = text.substr(start + 1);
    name = name.substr(0, name.find_first_of(" \t\r\n/>"));
    const char first = name.empty() ? '\0' : toASCIILower(name[0]);
    // This rules out comments, `<!DOCTYPE` and `<?`. A byte with its high bit set belongs to a
    // letter beyond ASCII.
    const bool isName = (first >= 'a' && first <= 'z') || first == '_' || first & 0x80;
    return isName && toASCIILower(name) != "html" ? name : std::string_view{};
}

DataFormat kindOfElement(std::string_view text)
{
    // A declaration counts even behind other text, while a root without one may follow only blanks
    // and marks. The root is compared with "xfdf" here because kindOfXML wants a blank after that
    // name and would take `<xfdf>` for plain XML.
    const std::string_view xml = fromFirst('<', text);
    if (xml.starts_with("<?xml "))
        return kindOfXML(xml);
    const std::string_view root = findUndeclaredRoot(text);
    return root.empty() ? formatUnknown : root == "xfdf" ? formatXFDF : kindOfXML(xml);
}

bool isLocal(FileSystem fileSystem)
{
    return fileSystem == PeluSupport.getDefaultFileSystem()
        || fileSystem == PeluSupport.getUnicodeFileSystem()
        || fileSystem == PeluSupport.getFileSystemByName("FileAttachment"_atom);
}

}

bool IsFileOfKind(const CAS::Path& path, const char* kind)
{
    char* name = nullptr;
    const bool isKnown = PeluView.getFileKindText(path.fileSystem(), path.handle(), &name);
    // Takes over the name from the host, so that it is freed on return.
    const HostMemory<char> owned{name};
    return isKnown && name && strcasecmp(name, kind) == 0;
}

DataFormat SniffDataKind(std::string_view bytes)
{
    const std::string_view text = bytes.substr(0, bytes.find('\0'));
    // Other bytes may precede a signature, but only the first percent sign is tried: "ab%PDF-" is
    // a PDF, "5% %PDF-" is not.
    if (fromFirst('%', text).starts_with("%FDF-"))
        return formatFDF;
    if (fromFirst('%', text).starts_with("%PDF-"))
        return formatPDF;
    if (fromFirst('P', text).starts_with("PK\3\4"))
        return formatPackage;
    if (const DataFormat kind = kindOfElement(text); kind != formatUnknown)
        return kind;
    // UTF-16 without a mark has its first zero in the first character.
    if (text.size() < 2 && !bytes.starts_with({"<\0", 2}))
        return formatUnknown;
    // Plain text gets here as well, but its pairs have no zero in the high byte, so they become
    // question marks and match nothing.
    return kindOfElement(narrow(bytes));
}

DataFormat SniffDataFile(const CAS::Path& path)
{
    if (!path.hasPath() || !isLocal(path.fileSystem()))
        return formatUnknown;
    char start[sniffedBytes];
    std::uint32_t count = 0;
    // An error leaves count at 0, and empty data is formatUnknown.
    tryHost([&] {
        CAS::File file;
        file.open(path, fileOpenRead);
        count = file.read(start, sizeof start);
    });
    const DataFormat kind = SniffDataKind({start, count});
    return kind == formatPackage && IsFileOfKind(path, "vuvo") ? formatFormDesign : kind;
}

bool IsFetchableURL(std::string_view text)
{
    return text.starts_with("http:") || text.starts_with("https:") || text.starts_with("ftp:")
        || text.starts_with("file:");
}
