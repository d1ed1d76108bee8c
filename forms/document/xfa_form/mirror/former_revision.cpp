#include "forms/document/xfa_form/mirror/former_revision.h"

#include "forms/host/files/file.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/stream_data.h"
#include "forms/host/values/text.h"
#include "forms/util/files/file_names.h"
#include "forms/util/files/file_writing.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/ascii.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <charconv>
#include <optional>
#include <string>
#include <string_view>

namespace {

std::string readPart(CAS::File& file, std::uint32_t start, std::uint32_t end)
{
    end = std::min(end, file.size()); // a signature may say that it covers more
    start = std::min(start, end);
    std::string bytes(end - start, '\0');
    file.seek(start);
    bytes.resize(file.read(bytes.data(), end - start));
    return bytes;
}

// The number behind that word; nothing when it isn't there. What is read goes from the text.
std::optional<std::uint32_t> takeNumber(std::string_view& text, std::string_view word = {})
{
    const std::size_t found = text.find(word);
    if (found == text.npos)
        return std::nullopt;
    text.remove_prefix(found + word.size());
    text.remove_prefix(std::min(text.find_first_not_of(" \r\n"), text.size()));
    std::uint32_t number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc{})
        return std::nullopt;
    text.remove_prefix(static_cast<std::size_t>(end - text.data()));
    return number;
}

// What was appended to a file at once, and where that ended before.
struct Appended {
    std::uint32_t start;
    std::string bytes;
};

// What a bad download has cut off in the middle. Nothing for a file that is whole, or was written
// at once.
std::optional<Appended> findCutOff(CAS::File& file)
{
    constexpr std::uint32_t longestRest = 4'000'000;
    constexpr std::string_view mark = "%%EOF", halfOfFile = "startxref\n0\n";
    const std::uint32_t start = file.size() - std::min(file.size(), longestRest);
    const std::string bytes = readPart(file, start, file.size());
    const std::string_view text = bytes;
    const std::size_t last = text.rfind(mark);
    if (last == text.npos || text.find(" obj", last) == text.npos
        || text.substr(0, last).ends_with(halfOfFile))
        return std::nullopt;
    const std::size_t end = last + mark.size();
    return Appended{start + static_cast<std::uint32_t>(end), bytes.substr(end)};
}

// Where the table stands that the one at `start` adds to. Files that are made for the web have two,
// the first of which stands behind the other.
std::optional<std::uint32_t> findFormerTable(
    CAS::File& file, std::uint32_t start, std::uint32_t end)
{
    constexpr std::uint32_t longestTable = 4'000'000;
    const std::string section = readPart(file, start, start + std::min(end - start, longestTable));
    std::string_view trailer = section;
    if (trailer.starts_with("xref"))
        trailer.remove_prefix(std::min(trailer.find("trailer"), trailer.size()));
    else
        trailer = trailer.substr(0, trailer.find("stream"));
    const auto former = takeNumber(trailer, "/Prev");
    return former && *former < start ? former : std::nullopt;
}

// What was appended last, when the file ended there. Nothing for what was written at once.
std::optional<Appended> findAppended(CAS::File& file, std::uint32_t end)
{
    constexpr std::uint32_t longestEnd = 1024;
    constexpr std::string_view word = "startxref", mark = "%%EOF";
    const std::string last = readPart(file, end - std::min(end, longestEnd), end);
    std::string_view text = last;
    text.remove_prefix(std::min(text.rfind(word), text.size()));
    const auto start = takeNumber(text, word);
    const auto former = start && *start < end ? findFormerTable(file, *start, end) : std::nullopt;
    if (!former)
        return std::nullopt;
    const std::string bytes = readPart(file, *former, end);
    for (text = bytes; text.find(word) != text.npos;) {
        const bool isFormer = takeNumber(text, word) == former;
        text.remove_prefix(std::min(text.find_first_not_of(" \r\n"), text.size()));
        if (isFormer && text.starts_with(mark)) {
            text.remove_prefix(mark.size());
            return Appended{end - static_cast<std::uint32_t>(text.size()), std::string(text)};
        }
    }
    return std::nullopt;
}

// What stands before the bytes of that stream; empty where it isn't there.
std::string_view findStreamHead(std::string_view bytes, std::int32_t object)
{
    const std::string name = std::to_string(object) + " 0 obj";
    std::size_t found = bytes.rfind(name);
    while (found != bytes.npos && found > 0 && isASCIIDigit(bytes[found - 1]))
        found = bytes.rfind(name, found - 1);
    if (found == bytes.npos)
        return {};
    const std::string_view head = bytes.substr(found + name.size());
    return head.substr(0, head.find("stream"));
}

// Others that change the data leave what their stream was called, and break the lines or leave out
// the blanks. Browsers of some years ago broke the line behind all that.
bool isHeadOfBrowser(std::string_view head)
{
    const bool isOfFormerBrowser = head.ends_with(">>\n") && !head.ends_with(" >>\n");
    if (isOfFormerBrowser)
        head.remove_suffix(1);
    return head.starts_with("\n<< /") && (isOfFormerBrowser || head.ends_with(">> "))
        && head.rfind('\n') == 0 && head.find("/Type /EmbeddedFile") != head.npos
        && head.find("/Subtype") == head.npos;
}

// Browsers call the data that they write an embedded file. Some makers of forms call each packet
// so. This program and its like do that, too, but end lines within tags; and this one says that it
// is XML.
bool hasPacketOfBrowser(PDDoc document, bool isData)
{
    const CosObj packets = Cos.getDictEntry(GetFormDict(PDModel.getCosDoc(document)), "XFA"_atom);
    for (std::int32_t i = 0; IsArray(packets) && i + 1 < Cos.getArrayLength(packets); i += 2) {
        const CosObj stream = Cos.getArrayItem(packets, i + 1);
        if (Cos.getObjectType(stream) != CosKind::stream
            || isData
                != (CAS::Text::fromCosObject(Cos.getArrayItem(packets, i)).utf8() == "datasets"))
            continue;
        const CosObj type = Cos.getDictEntry(stream, "Type"_atom);
        if (Cos.getObjectType(type) == CosKind::name && Cos.getNameAtom(type) == "EmbeddedFile"_atom
            && IsNull(Cos.getDictEntry(stream, "Subtype"_atom))
            && ReadStreamData(stream).find("\n>") == std::string::npos)
            return true;
    }
    return false;
}

CosObj findData(PDDoc document) // null for none
{
    const CosObj packets = Cos.getDictEntry(GetFormDict(PDModel.getCosDoc(document)), "XFA"_atom);
    for (std::int32_t i = 0; IsArray(packets) && i + 1 < Cos.getArrayLength(packets); i += 2)
        if (CAS::Text::fromCosObject(Cos.getArrayItem(packets, i)).utf8() == "datasets")
            return Cos.getArrayItem(packets, i + 1);
    return Cos.getNullObject();
}

}

FormerRevision::FormerRevision(PDDoc document, std::uint32_t end)
{
    tryHost([&] {
        const CAS::Path path = GetPathOfDocument(document);
        CAS::File file;
        file.open(path, fileOpenRead);
        const std::string bytes = readPart(file, 0, end);
        // In a file that was written anew, whoever has noted the end tells another place.
        constexpr std::uint32_t longestEnd = 8;
        if (bytes.size() != end
            || bytes.find("%%EOF", end - std::min(end, longestEnd)) == bytes.npos
            || copy_.createEmpty(GetFileName(path)))
            return;
        CAS::File copy;
        copy.open(copy_.path(), fileOpenWrite);
        WriteAllBytes(copy, bytes);
        copy.close();
        // Nobody is asked for the password, which is that of the document.
        const auto authorize = hostCallback<[](PDDoc) { return false; }>();
        document_.reset(
            PDModel.openDoc(copy_.path().handle(), copy_.path().fileSystem(), authorize, false));
    });
}

std::uint32_t FormerRevision::findFirstEnd(PDDoc document)
{
    std::uint32_t end = 0;
    tryHost([&] {
        CAS::File file;
        file.open(GetPathOfDocument(document), fileOpenRead);
        end = file.size();
        while (const auto last = findAppended(file, end))
            end = last->start;
    });
    return end;
}

bool FormerRevision::hasDataOfBrowser(PDDoc document)
{
    bool isFound = false;
    tryHost([&] {
        isFound = hasPacketOfBrowser(document, true) && !hasPacketOfBrowser(document, false);
    });
    return isFound;
}

bool FormerRevision::hasDataOfUnknown(PDDoc document)
{
    bool isFound = false;
    tryHost([&] {
        const CosObj data = findData(document);
        isFound = Cos.getObjectType(data) == CosKind::stream
            && IsNull(Cos.getDictEntry(data, "Type"_atom));
    });
    return isFound;
}

bool FormerRevision::hasDataOfThisProgram(PDDoc document)
{
    bool isFound = false;
    tryHost([&] {
        const CosObj data = findData(document);
        const CosObj type = Cos.getObjectType(data) == CosKind::stream
            ? Cos.getDictEntry(data, "Subtype"_atom)
            : Cos.getNullObject();
        isFound
            = Cos.getObjectType(type) == CosKind::name && Cos.getNameAtom(type) == "text/xml"_atom;
    });
    return isFound;
}

std::uint32_t FormerRevision::findEndBeforeBrowser(PDDoc document)
{
    std::uint32_t found = 0;
    tryHost([&] {
        CAS::File file;
        file.open(GetPathOfDocument(document), fileOpenRead);
        std::optional<Appended> last = findCutOff(file);
        if (!last && !hasPacketOfBrowser(document, true))
            return;
        if (!last)
            last = findAppended(file, file.size());
        // Who has filled it in several times has appended as often, and others may have put
        // comments or signatures between and behind that, which leave the data alone.
        for (const std::int32_t data = Cos.getObjectNumber(findData(document)); last;
             last = findAppended(file, last->start)) {
            const std::string_view head = findStreamHead(last->bytes, data);
            if (!head.empty() && !isHeadOfBrowser(head))
                return;
            if (!head.empty())
                found = last->start;
        }
    });
    return found;
}

void FormerRevision::Close::operator()(PDDoc document) const
{
    PDModel.closeDoc(document);
}
