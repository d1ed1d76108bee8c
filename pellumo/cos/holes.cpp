#include "pellumo/cos/holes.h"

#include "pellumo/api/packed_data.h"
#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/document.h"
#include "pellumo/cos/filters.h"
#include "pellumo/cos/objects.h"
#include "pellumo/cos/pdf_file.h"

#include <zlib.h>

#include <algorithm>
#include <array>
#include <iterator>
#include <limits>
#include <optional>
#include <set>
#include <string_view>
#include <unordered_set>
#include <vector>

namespace pellumo::cos {
namespace {

// What is lost is a block of a disk, or of a transfer.
constexpr std::size_t smallestHole = 256;

struct Zeros {
    std::size_t start, end;
};

// The next ones from a position on. They are at the end of the file when there are no others.
Zeros findZeros(std::string_view file, std::size_t from)
{
    for (std::size_t at = from + smallestHole - 1; at < file.size(); at += smallestHole) {
        if (file[at] != '\0')
            continue;
        std::size_t start = at;
        while (start > from && file[start - 1] == '\0')
            --start;
        const std::size_t end = std::min(file.find_first_not_of('\0', at), file.size());
        if (end - start >= smallestHole)
            return {start, end};
        at = end;
    }
    return {file.size(), file.size()};
}

// What may be unpacked of a file, as a few megabytes can hold blank pictures that take minutes.
constexpr std::size_t mostUnpacked = 2'000'000'000;

// Where packed data end, behind which others may stand, or where there is no more room to unpack
// them; 0 when they are damaged.
std::size_t findPackedEnd(std::string_view file, std::size_t data, std::size_t& room)
{
    z_stream stream{};
    if (inflateInit(&stream) != Z_OK)
        return 0;
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(file.data() + data));
    stream.avail_in = static_cast<uInt>(
        std::min<std::size_t>(file.size() - data, std::numeric_limits<uInt>::max()));
    std::array<Bytef, 1 << 16> piece;
    int status = Z_OK;
    while (status == Z_OK && stream.total_out <= std::min(maxDecodedBytes, room)) {
        stream.next_out = piece.data();
        stream.avail_out = static_cast<uInt>(piece.size());
        status = inflate(&stream, Z_NO_FLUSH);
    }
    inflateEnd(&stream);
    room -= std::min<std::size_t>(stream.total_out, room);
    return status == Z_STREAM_END || status == Z_OK ? data + stream.total_in : 0;
}

// Where the data begin that go on at a position; 0 when that lies in no stream.
std::size_t findData(std::string_view file, std::size_t position)
{
    constexpr std::string_view word = "stream";
    const std::size_t found = file.rfind(word, position);
    if (found == file.npos || file.substr(0, found).ends_with("end"))
        return 0;
    return std::min(file.find('\n', found) + 1, position);
}

// Drawing and the like, of which somebody could read the end.
bool isText(std::string_view data)
{
    constexpr std::size_t enough = 32;
    data = data.substr(data.size() - std::min(data.size(), enough));
    return data.size() == enough && std::ranges::all_of(data, [](char c) {
        return (c >= ' ' && c < '\x7F') || c == '\n' || c == '\r' || c == '\t';
    });
}

// Where the stream around the zeros may go on behind them; 0 when it can't hold them.
std::size_t findStreamAfter(
    const PdfFile& file, std::string_view body, const Zeros& zeros, std::size_t& room)
{
    const std::size_t data = findData(body, zeros.start);
    if (data == 0 || file.encryption()) // which leaves none
        return 0;
    const std::size_t object = std::min(body.rfind(" obj", data), data);
    const std::string_view dictionary = body.substr(object, data - object);
    const std::size_t filters = dictionary.find("/Filter");
    const std::string_view filter = filters == dictionary.npos
        ? std::string_view{}
        : dictionary.substr(std::min(dictionary.find('/', filters + 1), dictionary.size()));
    const bool isFile = dictionary.find("/EmbeddedFile") != dictionary.npos;
    if (filter.starts_with("/ASCII")
        || (filter.empty() && !isFile && isText(body.substr(data, zeros.start - data))))
        return 0;
    if (filter.starts_with("/Fl") && room > 0) {
        const std::size_t end = findPackedEnd(body, data, room);
        if (end == 0 || end >= zeros.end)
            return end;
    }
    const std::size_t end = body.find("endstream", zeros.end);
    return end < body.find(" obj", zeros.end) ? end : 0;
}

// Pictures of few colours may have a text of bytes in their dictionary that has room for 256.
bool isPalette(std::string_view file, const Zeros& zeros)
{
    constexpr std::size_t longest = 4 * 256 + 100; // with the words before it
    const std::size_t first = zeros.start - std::min(zeros.start, longest);
    const std::string_view before = file.substr(first, zeros.start - first);
    const std::size_t start = before.rfind("/Indexed");
    return start != before.npos && zeros.end - (first + start) <= longest
        && before.find("endobj", start) == before.npos;
}

// Signatures have more room than they need, and programs that join files write it as it is.
bool isRoomOfSignature(std::string_view file, const Zeros& zeros)
{
    if (!file.substr(zeros.end).starts_with(')'))
        return false;
    const std::size_t start = file.rfind("/Contents", zeros.start);
    return start != file.npos
        && file.substr(start, zeros.start - start).find("endobj") == std::string_view::npos;
}

bool isBehindEnd(std::string_view file, std::size_t position)
{
    return file.substr(0, file.find_last_not_of("\r\n", position - 1) + 1).ends_with("%%EOF");
}

// The end of the last object before a position, which lies in none; nothing when it does.
std::optional<std::size_t> findObjectEnd(std::string_view file, std::size_t position)
{
    const std::size_t end = file.rfind("endobj", position), next = file.rfind(" obj", position);
    if (next == file.npos)
        return 0;
    return end != file.npos && end > next ? std::optional{end} : std::nullopt;
}

// The last table or stream of a file that lists where its objects are; 0 when there is none.
std::size_t findLastSection(std::string_view file)
{
    const auto findLast = [&](std::string_view mark, std::string_view ends) {
        std::size_t found = file.rfind(mark);
        while (found != file.npos && found > 0
            && ends.find(file.substr(found + mark.size())[0]) == ends.npos)
            found = file.rfind(mark, found - 1);
        return found == file.npos ? 0 : found;
    };
    const std::size_t table = findLast("\nxref", " \r\n");
    const std::size_t stream = findLast("/XRef", " \r\n/>");
    if (stream <= table)
        return table == 0 ? 0 : table + 1;
    constexpr std::string_view digits = "0123456789";
    std::size_t start = file.rfind(" obj", stream); // behind the generation and the number
    for (int i = 0; i < 2 && start != file.npos && start > 0; ++i) {
        start = file.find_last_not_of(' ', start);
        start = file.find_last_not_of(digits, start);
    }
    return start == file.npos ? 0 : start + 1;
}

// Whether the objects before the last section are nearer to the beginning than it has them, as when
// a piece was cut out, and not only filled with zeros.
bool isShortened(const PdfFile& file, std::string_view body)
{
    const std::size_t section = file.isRepaired() ? findLastSection(body) : 0;
    if (section == 0)
        return false;
    CosDocRecord scratch;
    CrossReference listed;
    readCrossReference(scratch, body, section, listed); // the sections before it may be damaged
    const auto& found = file.crossReference().entries;
    std::size_t last = 0, moved = 0;
    for (std::size_t i = 0; i < std::min(listed.entries.size(), found.size()); ++i) {
        const std::size_t position = listed.entries[i].position;
        if (listed.entries[i].kind == FileEntry::Kind::plain
            && found[i].kind == FileEntry::Kind::plain && position > last) {
            last = position;
            moved = position > found[i].position ? position - found[i].position : 0;
        }
    }
    // Some programs count from what stands before the header.
    return moved >= smallestHole && moved != file.headerOffset();
}

}

static Value entryOf(Value object, Atom key)
{
    const Dictionary* const entries = object.node() ? dictionaryOf(object.node()) : nullptr;
    return entries ? entries->find(key) : Value{};
}

static Array itemsOf(Value object, Atom key)
{
    const CosObj list
        = object.node() ? object.node()->document->resolve(entryOf(object, key)).node() : nullptr;
    const Array* const items = list ? arrayOf(list) : nullptr;
    return items ? *items : Array{};
}

// The numbers of the fields that the form lists and the file doesn't have.
static std::set<std::uint32_t> findLostFields(CosDoc document)
{
    const Value form = document->resolve(entryOf(Value{getDocRoot(document)}, "AcroForm"_atom));
    std::set<std::uint32_t> lost;
    for (const Value field : itemsOf(form, "Fields"_atom))
        if (field.isReference() && document->resolve(field).isNull())
            lost.insert(field.referredNumber());
    return lost;
}

// Whether the contents of some of the first pages can't be unpacked. A program that took the file
// for text has changed its bytes everywhere, and nobody sees what has gone.
static bool hasSpoiltPages(CosDoc document)
{
    constexpr std::size_t mostPages = 100, mostBytes = 50'000'000;
    std::size_t pages = 0, room = mostBytes;
    std::vector<Value> waiting{
        document->resolve(entryOf(Value{getDocRoot(document)}, "Pages"_atom))};
    for (std::size_t i = 0; i < waiting.size() && pages < mostPages; ++i) {
        for (const Value kid : itemsOf(waiting[i], "Kids"_atom))
            if (waiting.size() < 10 * mostPages)
                waiting.push_back(document->resolve(kid));
        const Value contents = document->resolve(entryOf(waiting[i], "Contents"_atom));
        if (contents.isNull())
            continue;
        ++pages;
        Array streams = itemsOf(waiting[i], "Contents"_atom);
        if (streams.empty())
            streams = {contents};
        for (const Value each : streams) {
            const CosObj node = document->resolve(each).node();
            const Stream* const stream = node ? streamOf(node) : nullptr;
            if (!stream || !stream->isInFile)
                continue;
            std::string data{document->file->streamBytes(node).view()};
            bool isSound = true;
            if (catchError([&] { decodeStreamData(node, data, room, &isSound); })) // too large
                return false;
            if (!isSound)
                return true;
        }
    }
    return false;
}

bool hasHoles(CosDoc document)
{
    PdfFile* const file = document ? document->file.get() : nullptr;
    if (!file)
        return false;
    if (file->isIncomplete() || file->lacksPackedObjects(*document))
        return true;
    if (file->isRepaired() && hasSpoiltPages(document))
        return true;
    // As where a newer file was copied over an older one and that was broken off.
    const auto isPacked = [&](std::uint32_t number) {
        const auto& entries = file->crossReference().entries;
        return number < entries.size() && entries[number].kind == FileEntry::Kind::compressed;
    };
    if (const auto lost = findLostFields(document);
        !lost.empty() && (file->isRepaired() || std::ranges::any_of(lost, isPacked)))
        return true;
    struct AtEnd {
        ~AtEnd() { bytes.leaveMemory(); }
        const SharedBytes& bytes;
    } const end{file->bytes()};
    const std::string_view body = file->bytes().view().substr(file->headerOffset());
    if (isShortened(*file, body))
        return true;
    std::size_t room = mostUnpacked;
    std::vector<std::size_t> places; // of the objects
    for (Zeros zeros = findZeros(body, 0); zeros.end < body.size();) {
        if (places.empty()) {
            for (const FileEntry& entry : file->crossReference().entries)
                if (entry.kind == FileEntry::Kind::plain)
                    places.push_back(entry.position);
            std::ranges::sort(places);
        }
        const auto holdObjectFrom = [&](std::size_t start) {
            const auto next = std::ranges::lower_bound(places, start);
            return next != places.end() && *next < zeros.end;
        };
        std::size_t after = holdObjectFrom(zeros.start) ? 0
            : isPalette(body, zeros) || isRoomOfSignature(body, zeros)
            ? zeros.end
            : findStreamAfter(*file, body, zeros, room);
        // Without a table, nobody knows what stood there.
        if (const auto end = findObjectEnd(body, zeros.start); after == 0 && end
            && !holdObjectFrom(*end) && (!file->isRepaired() || isBehindEnd(body, zeros.start)))
            after = zeros.end;
        if (after == 0)
            return true;
        zeros = findZeros(body, after);
    }
    return false;
}

bool hasVastObjects(CosDoc document)
{
    return document && document->file && document->file->hasVastObjects();
}

static std::unordered_set<CosObj> findListedFields(CosDoc document, Array fields)
{
    std::unordered_set<CosObj> found;
    while (!fields.empty()) {
        const CosObj field = document->resolve(fields.back()).node();
        fields.pop_back();
        if (field && found.insert(field).second)
            std::ranges::copy(itemsOf(Value{field}, "Kids"_atom), std::back_inserter(fields));
    }
    return found;
}

bool hasLostFields(CosDoc document)
{
    const Value form = document->resolve(entryOf(Value{getDocRoot(document)}, "AcroForm"_atom));
    const Array fields = itemsOf(form, "Fields"_atom);
    const bool isDamaged = fields.empty() || !findLostFields(document).empty();
    std::optional<std::unordered_set<CosObj>> listed;
    constexpr std::size_t mostPages = 1000; // of a file that may never have had a form
    std::vector<Value> pages{document->resolve(entryOf(Value{getDocRoot(document)}, "Pages"_atom))};
    std::unordered_set<CosObj> known;
    while (!pages.empty() && (!fields.empty() || known.size() < mostPages)) {
        const Value page = pages.back();
        pages.pop_back();
        if (!known.insert(page.node()).second)
            continue;
        for (const Value each : itemsOf(page, "Kids"_atom))
            pages.push_back(document->resolve(each));
        for (const Value each : itemsOf(page, "Annots"_atom)) {
            const Value widget = document->resolve(each), field = entryOf(widget, "Parent"_atom);
            const Value kind = document->resolve(entryOf(widget, "Subtype"_atom));
            const bool isLost = field.isReference() && document->resolve(field).isNull();
            if ((!isLost && !field.isNull()) || kind.tag() != Value::Tag::name
                || kind.atom() != "Widget"_atom)
                continue;
            if (isLost && isDamaged)
                return true;
            // Whoever saves the form may list what is left of it. Some programs forget the parents.
            // A place that shows nothing has lost nothing.
            const bool isShown = !entryOf(widget, "AP"_atom).isNull()
                || !entryOf(widget, "AS"_atom).isNull() || !entryOf(widget, "FT"_atom).isNull();
            if (isShown && entryOf(widget, "T"_atom).isNull()) {
                if (!listed)
                    listed = findListedFields(document, fields);
                if (!listed->contains(widget.node()))
                    return true;
            }
        }
    }
    return false;
}

}
