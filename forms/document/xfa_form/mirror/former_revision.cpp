#include "forms/document/xfa_form/mirror/former_revision.h"

#include "forms/host/files/file.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/stream_data.h"
#include "forms/host/values/text.h"
#include "forms/util/files/file_names.h"
#include "forms/util/files/file_writing.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <zlib.h>

#include <algorithm>
#include <charconv>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace {

std::string readPart(CAS::File& file, std::uint32_t start, std::uint32_t end)
{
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

// What was appended last: which objects, and where the first of them begins.
struct Appended {
    std::set<std::uint32_t> objects;
    std::uint32_t start = 0;

    void add(std::uint32_t object, std::uint32_t place)
    {
        objects.insert(object);
        start = start ? std::min(start, place) : place;
    }
};

// Lines of a table, behind its first word.
Appended readTable(std::string_view& text)
{
    Appended found;
    while (const auto first = takeNumber(text)) {
        const std::uint32_t count = takeNumber(text).value_or(0);
        for (std::uint32_t i = 0; i < count; ++i) {
            const auto place = takeNumber(text);
            if (!place || !takeNumber(text))
                return {};
            text.remove_prefix(std::min(text.find_first_of("nf"), text.size()));
            if (text.starts_with('n'))
                found.add(*first + i, *place);
            text.remove_prefix(std::min<std::size_t>(text.size(), 1));
        }
    }
    return found;
}

struct ObjectRange {
    std::uint32_t first, count;
};

// The rows of a stream, which browsers compress where they are many.
Appended readStream(std::string_view text)
{
    constexpr std::uint32_t widest = 8, mostObjects = 1'000'000;
    constexpr std::string_view word = "stream\n";
    const std::size_t start = text.find(word);
    if (start == text.npos)
        return {};
    const std::string_view dictionary = text.substr(0, start);
    std::string_view index = dictionary, widths = dictionary,
                     data = text.substr(start + word.size());
    const auto type = takeNumber(widths, "/W ["), place = takeNumber(widths),
               rest = takeNumber(widths);
    if (type != 1u || !place || !rest || *place > widest || *rest > widest)
        return {};
    std::vector<ObjectRange> ranges;
    std::size_t objects = 0;
    for (auto first = takeNumber(index, "/Index ["); first; first = takeNumber(index)) {
        ranges.push_back({*first, takeNumber(index).value_or(0)});
        objects += ranges.back().count;
        if (objects > mostObjects)
            return {};
    }
    const std::size_t width = 1 + *place + *rest;
    std::string rows(objects * width, '\0');
    if (dictionary.find("/Filter") == dictionary.npos)
        data.copy(rows.data(), rows.size());
    else if (uLongf size = static_cast<uLongf>(rows.size());
             uncompress(reinterpret_cast<Bytef*>(rows.data()), &size,
                 reinterpret_cast<const Bytef*>(data.data()), static_cast<uLong>(data.size()))
                 != Z_OK
             || size != rows.size())
        return {};
    Appended found;
    std::size_t row = 0;
    for (const auto& [first, count] : ranges)
        for (std::uint32_t i = 0; i < count; ++i, row += width) {
            std::uint32_t offset = 0;
            for (const char byte : std::string_view(rows).substr(row + 1, *place))
                offset = offset << 8 | static_cast<unsigned char>(byte);
            if (rows[row] == 1)
                found.add(first + i, offset);
        }
    return found;
}

std::uint32_t findEndBefore(CAS::File& file, std::uint32_t end)
{
    constexpr std::uint32_t longestEnd = 64, longestTable = 4'000'000;
    const std::string last = readPart(file, end - std::min(end, longestEnd), end);
    std::string_view text = last;
    text.remove_prefix(std::min(text.rfind("startxref"), text.size()));
    const auto start = takeNumber(text, "startxref");
    if (!start || *start >= end || end - *start > longestTable)
        return 0;
    const std::string section = readPart(file, *start, end);
    text = section;
    const bool isTable = text.starts_with("xref");
    text.remove_prefix(isTable ? std::string_view("xref").size() : 0);
    const Appended found = isTable ? readTable(text) : readStream(text);
    std::string_view catalog = text, info = text, former = text;
    const bool tellsWho = found.objects.contains(takeNumber(catalog, "/Root").value_or(0))
        || found.objects.contains(takeNumber(info, "/Info").value_or(0));
    return takeNumber(former, "/Prev") && !tellsWho && found.start < *start ? found.start : 0;
}

// Where the file ended before what was appended last, when a bad download has cut off the end of
// that. 0 for a file that is whole, or was written at once.
std::uint32_t findEndBeforeCut(CAS::File& file)
{
    constexpr std::uint32_t longestRest = 4'000'000;
    constexpr std::string_view mark = "%%EOF", halfOfFile = "startxref\n0\n";
    const std::uint32_t start = file.size() - std::min(file.size(), longestRest);
    const std::string bytes = readPart(file, start, file.size());
    const std::string_view text = bytes;
    const std::size_t last = text.rfind(mark);
    const bool isCut = last != text.npos && text.find(" obj", last) != text.npos
        && !text.substr(0, last).ends_with(halfOfFile);
    return isCut ? start + static_cast<std::uint32_t>(last + mark.size()) : 0;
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
        document_.reset(
            PDModel.openDoc(copy_.path().handle(), copy_.path().fileSystem(), nullptr, false));
    });
}

bool FormerRevision::hasDataOfBrowser(PDDoc document)
{
    bool isFound = false;
    tryHost([&] {
        isFound = hasPacketOfBrowser(document, true) && !hasPacketOfBrowser(document, false);
    });
    return isFound;
}

std::uint32_t FormerRevision::findEndBeforeBrowser(PDDoc document)
{
    std::uint32_t found = 0;
    tryHost([&] {
        CAS::File file;
        file.open(GetPathOfDocument(document), fileOpenRead);
        found = findEndBeforeCut(file);
        if (!found && !hasPacketOfBrowser(document, true))
            return;
        // Who has filled it in several times has appended as often.
        for (std::uint32_t end = findEndBefore(file, found ? found : file.size()); end > 0;
             end = findEndBefore(file, end))
            found = end;
    });
    return found;
}

void FormerRevision::Close::operator()(PDDoc document) const
{
    PDModel.closeDoc(document);
}
