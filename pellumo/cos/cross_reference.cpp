/*
 * Finds out where the objects of a file stand. The regular way starts from the offset that
 * findFileEnd reads and follows the chain of tables and streams from the newest section to the
 * oldest, so what is entered first holds. The other way, findObjects, ignores the sections and
 * searches the text for object headers and trailers. Both fill the document's trailer through
 * mergeTrailer, which therefore has to see newer dictionaries before older ones. The entries only
 * tell positions; reading the objects themselves is left to others.
 */
#include "pellumo/cos/cross_reference.h"

#include "pellumo/core/atoms.h"
#include "pellumo/cos/document_id.h"
#include "pellumo/cos/filters.h"
#include "pellumo/cos/limits.h"
#include "pellumo/cos/lookups.h"
#include "pellumo/cos/object_parser.h"
#include "pellumo/cos/objects.h"

#include <algorithm>
#include <array>
#include <optional>
#include <set>

namespace pellumo::cos {
namespace {

constexpr std::int64_t maxObjectNumber = 8'388'607;

// The trailer of the newest section holds; older ones only fill in what it lacks.
void mergeTrailer(CosDocRecord& document, CosObj section)
{
    Dictionary& trailer = *dictionaryOf(document.trailer);
    const Dictionary& entries = *dictionaryOf(section);
    for (const char* key : {"Root", "Info", "ID", "Encrypt"}) {
        const Atom atom = internAtom(key);
        // The order of calls decides: a Root from the newest section is put first, and one from an
        // older section then finds the key taken. An older ID isn't dropped but noted as a former
        // one, if it stands there directly.
        if (const Value value = entries.find(atom); !value.isNull() && trailer.find(atom).isNull())
            trailer.put(atom, value);
        else if (value.node() && atom == internAtom("ID"))
            noteFormerId(document, value.node());
    }
}

// The integers of an array; none when there is no array or anything else is in it.
std::vector<std::int64_t> integersOf(CosObj dictionary, const char* key)
{
    const CosObj array = getDictEntry(dictionary, internAtom(key));
    std::vector<std::int64_t> integers;
    if (getObjectType(array) == CosKind::array)
        for (std::int32_t i = 0; i < getArrayLength(array); ++i) {
            const CosObj item = getArrayItem(array, i);
            // One wrong item voids the whole array, so callers can't take a shortened list for a
            // good one.
            if (getObjectType(item) != CosKind::integer)
                return {};
            integers.push_back(getInteger(item));
        }
    return integers;
}

// Where an object or a trailer starts in a damaged file.
struct Landmark {
    // For an object this is the first digit of its number, for a trailer the word itself. The
    // content begins right behind "obj" or "trailer".
    std::size_t start;
    std::size_t content;
    bool isTrailer;
    std::uint32_t number;
    std::uint16_t generation;
};

// The integer that ends right before `end`, spaces apart; `end` moves to its start.
std::optional<std::int64_t> integerBefore(std::string_view file, std::size_t& end)
{
    // The spaces are skipped even if no digit follows, so `end` may have moved when nothing is
    // returned.
    while (end > 0 && isSpace(file[end - 1]))
        --end;
    std::int64_t value = 0;
    std::size_t start = end;
    // Reads from the last digit to the first: "12" gives 2, then 2 + 10 * 1 = 12. It stops after
    // ten digits, which keeps the value far from overflowing; of a longer number only the last ten
    // count.
    for (std::int64_t scale = 1; start > 0 && scale <= 1'000'000'000; --start, scale *= 10) {
        const char c = file[start - 1];
        if (c < '0' || c > '9')
            break;
        value += scale * (c - '0');
    }
    if (start == end)
        return std::nullopt;
    end = start;
    return value;
}

std::vector<Landmark> findLandmarks(std::string_view file)
{
    std::vector<Landmark> landmarks;
    constexpr std::string_view object = "obj", trailer = "trailer";
    // The word is also found inside "endobj", but there no integer stands before it, so it is
    // passed over. In "12 0 obj" the first call reads 0 and moves `start`, and the second reads 12
    // from there.
    for (std::size_t at = file.find(object); at != file.npos; at = file.find(object, at + 1)) {
        std::size_t start = at;
        const auto generation = integerBefore(file, start);
        const auto number = generation ? integerBefore(file, start) : std::nullopt;
        if (number && isObjectNumber(*number, file) && *generation <= 0xFFFF)
            landmarks.push_back({start, at + object.size(), false,
                static_cast<std::uint32_t>(*number), static_cast<std::uint16_t>(*generation)});
    }
    for (std::size_t at = file.find(trailer); at != file.npos; at = file.find(trailer, at + 1))
        landmarks.push_back({at, at + trailer.size(), true, 0, 0});
    // Objects and trailers were collected in two passes. findObjects needs them mixed in the order
    // of the file, since each landmark limits the one before it.
    std::sort(landmarks.begin(), landmarks.end(),
        [](const Landmark& a, const Landmark& b) { return a.start < b.start; });
    return landmarks;
}

// Where the tokens of an object end: at its end mark, its stream, or whatever follows it unmarked.
struct ObjectEnd {
    // Behind the mark if there is one. Otherwise it is the place before the word that ended the
    // search, or the end of the file.
    std::size_t position;
    bool isMarked;
};
ObjectEnd findObjectEnd(std::string_view file, std::size_t content)
{
    for (Lexer lexer{file, content};;) {
        const std::size_t position = lexer.position();
        const Token token = lexer.next();
        if (token.isKeyword("endobj") || token.isKeyword("stream"))
            return {lexer.position(), true};
        if (token.kind == Token::Kind::end || token.isKeyword("obj") || token.isKeyword("trailer"))
            return {token.kind == Token::Kind::end ? file.size() : position, false};
    }
}

bool isSectionAt(std::string_view file, std::size_t position)
{
    if (position >= file.size())
        return false;
    Lexer lexer{file, position};
    if (lexer.next().isKeyword("xref"))
        return true;
    // The first token was read by the test above. This one would be the generation, so that "obj"
    // comes third, as in "12 0 obj".
    lexer.next();
    return lexer.next().isKeyword("obj");
}

class SectionReader {
public:
    SectionReader(CosDocRecord& document, std::string_view file, CrossReference& result)
        : document_{document}
        , file_{file}
        , result_{result}
    {
    }

    bool readAll(std::size_t start)
    {
        std::set<std::size_t> seen;
        for (std::size_t position = start; position != 0;) { // some name 0 for "none before"
            // A position seen before means that the chain runs in a circle. A negative Prev turns
            // into a huge position in the cast and fails the first test.
            if (position >= file_.size() || !seen.insert(position).second)
                return false;
            Lexer lexer{file_, position};
            const bool isTable = lexer.next().isKeyword("xref");
            // Only the section at `start` has been seen at this point, so this records the kind of
            // the newest one.
            if (seen.size() == 1)
                result_.isStream = !isTable;
            result_.sections.push_back(position);
            const CosObj section = isTable ? readTable(lexer.position()) : readStream(position);
            if (!section)
                return false;
            mergeTrailer(document_, section);
            position = static_cast<std::size_t>(integerEntry(section, "Prev").value_or(0));
        }
        return true;
    }

private:
    void add(std::int64_t number, const FileEntry& entry)
    {
        if (!isObjectNumber(number, file_))
            return;
        const auto index = static_cast<std::size_t>(number);
        if (index >= result_.entries.size())
            result_.entries.resize(index + 1);
        FileEntry& known = result_.entries[index];
        // Sections come newest first, so a number that is already known keeps its entry. Numbers
        // skipped by the resize stay absent and can still be filled by an older section.
        if (known.kind == FileEntry::Kind::absent)
            known = entry;
        // Some programs that change an object from a stream take its place there for a generation.
        else if (known.kind == FileEntry::Kind::plain && entry.kind == FileEntry::Kind::compressed
            && known.generation == entry.index)
            known.generation = 0;
    }

    // The trailer, or null.
    CosObj readTable(std::size_t position)
    {
        Lexer lexer{file_, position};
        // Free entries wait until the hidden stream has been read. Added at once, they would take
        // the numbers that the stream is about to fill.
        std::vector<std::pair<std::int64_t, FileEntry>> freed;
        Token token = lexer.next();
        for (; token.kind == Token::Kind::integer; token = lexer.next()) {
            std::int64_t number = token.integer;
            const Token count = lexer.next();
            if (count.kind != Token::Kind::integer || number > maxObjectNumber)
                return nullptr;
            // The count needs no limit of its own: one that is too high makes the loop read
            // "trailer" as an offset, and the table fails.
            for (std::int64_t left = count.integer; left > 0; --left, ++number) {
                const Token offset = lexer.next();
                const Token generation = lexer.next();
                const Token use = lexer.next();
                if (offset.kind != Token::Kind::integer || generation.kind != Token::Kind::integer
                    || use.kind != Token::Kind::keyword)
                    return nullptr;
                FileEntry entry{FileEntry::Kind::plain,
                    static_cast<std::uint16_t>(generation.integer), 0,
                    static_cast<std::size_t>(offset.integer)};
                // No object can begin at offset 0, so an entry in use that names it counts as
                // free.
                if (use.text == "n" && entry.position != 0) {
                    add(number, entry);
                } else {
                    entry.kind = FileEntry::Kind::free;
                    freed.emplace_back(number, entry);
                }
            }
        }
        if (!token.isKeyword("trailer"))
            return nullptr;
        const CosObj trailer = ObjectParser{document_, file_, lexer.position()}.parse().node();
        if (!trailer || !dictionaryOf(trailer))
            return nullptr;
        // Objects that only newer readers shall see are free in the table and stand in a stream.
        if (const auto hidden = integerEntry(trailer, "XRefStm")) {
            result_.hasStreams = true;
            if (!readStream(static_cast<std::size_t>(*hidden)))
                return nullptr;
        }
        // If the table frees number 7 and the stream has placed it, add now finds 7 known and
        // leaves it alone. Without such a stream, the free entry goes in and hides those of older
        // sections.
        for (const auto& [number, entry] : freed)
            add(number, entry);
        return trailer;
    }

    // The dictionary of the stream, or null.
    CosObj readStream(std::size_t position)
    {
        // Set before anything is checked, so it holds even when the stream turns out to be
        // damaged.
        result_.hasStreams = true;
        ObjectParser parser{document_, file_, position};
        if (parser.lexer().next().kind != Token::Kind::integer
            || parser.lexer().next().kind != Token::Kind::integer
            || !parser.lexer().next().isKeyword("obj"))
            return nullptr;
        const CosObj dictionary = parser.parse().node();
        if (!dictionary || !dictionaryOf(dictionary) || !hasName(dictionary, "Type", "XRef"))
            return nullptr;
        const std::size_t data = parser.lexer().enterStream();
        const auto length = integerEntry(dictionary, "Length");
        if (!data || !length || *length < 0)
            return nullptr;
        // A length that reaches past the end of the file yields the bytes there are. The copy is
        // needed because the data is decoded in place.
        std::string bytes{file_.substr(data, static_cast<std::size_t>(*length))};
        return decodeStreamData(dictionary, bytes, room_) && addStreamEntries(dictionary, bytes)
            ? dictionary
            : nullptr;
    }

    bool addStreamEntries(CosObj dictionary, const std::string& bytes)
    {
        const std::vector<std::int64_t> widths = integersOf(dictionary, "W");
        // Three fields have a meaning here. Further widths still count towards the length of an
        // entry, so their bytes are stepped over.
        if (widths.size() < 3)
            return false;
        std::size_t entryLength = 0;
        for (const std::int64_t width : widths) {
            // Each field is gathered in 64 bits, which hold no more than 8 bytes.
            if (width < 0 || width > 8)
                return false;
            entryLength += static_cast<std::size_t>(width);
        }
        std::vector<std::int64_t> ranges = integersOf(dictionary, "Index");
        if (ranges.empty())
            ranges = {0, integerEntry(dictionary, "Size").value_or(0)};
        std::size_t at = 0;
        // Pairs of a first number and a count: 3 2 10 1 describes the objects 3, 4 and 10, whose
        // entries follow each other without a gap. Data that ends early ends the loop without an
        // error, and a last number without a count is ignored.
        for (std::size_t i = 0; i + 1 < ranges.size() && entryLength > 0; i += 2)
            for (std::int64_t k = 0; k < ranges[i + 1] && at + entryLength <= bytes.size();
                 ++k, at += entryLength)
                addStreamEntry(ranges[i] + k, bytes.data() + at, widths);
        return entryLength > 0;
    }

    void addStreamEntry(
        std::int64_t number, const char* bytes, const std::vector<std::int64_t>& widths)
    {
        std::array<std::uint64_t, 3> fields{widths[0] ? 0u : 1u, 0, 0}; // without a kind it is 1
        // The highest byte comes first. With widths 1 2 1, the bytes 01 04 D2 00 give kind 1,
        // position 4 * 256 + 210 = 1234 and generation 0. The cast matters where char is signed: a
        // byte like D2 would otherwise set all the higher bits.
        for (std::size_t i = 0; i < fields.size(); ++i)
            for (std::int64_t k = 0; k < widths[i]; ++k)
                fields[i] = fields[i] << 8 | static_cast<unsigned char>(*bytes++);
        const auto generation = static_cast<std::uint16_t>(fields[2]);
        if (fields[0] == 1)
            add(number, {FileEntry::Kind::plain, generation, 0, fields[1]});
        else if (fields[0] == 2)
            add(number,
                {FileEntry::Kind::compressed, 0, static_cast<std::uint32_t>(fields[2]), fields[1]});
        else
            add(number, {FileEntry::Kind::free, generation, 0, 0});
    }

    CosDocRecord& document_;
    std::string_view file_;
    CrossReference& result_;
    // Initialized from file_, so it has to be declared after it. The decoding of each stream
    // section gets this same member as its limit.
    std::size_t room_ = maxStructureBytes(file_.size());
};

}

bool isObjectNumber(std::int64_t number, std::string_view file)
{
    // A file of 1,000 bytes may use numbers up to 108,000. Number 0 is refused, so the head of the
    // free list never becomes an entry; testing the sign first also makes the cast harmless.
    return number > 0 && number <= maxObjectNumber
        && static_cast<std::size_t>(number) <= 100'000 + 8 * file.size();
}

std::size_t findStreamEnd(
    std::string_view file, std::size_t data, std::optional<std::int64_t> length)
{
    // `data` must not lie behind the end of the file, or the subtraction would wrap around.
    if (length && *length >= 0 && static_cast<std::size_t>(*length) <= file.size() - data) {
        const std::size_t end = data + static_cast<std::size_t>(*length);
        // A look at 32 bytes is enough to see whether the end mark follows, and keeps a wrong
        // length from sending the lexer through the rest of the file.
        if (Lexer{file.substr(end, 32)}.next().isKeyword("endstream"))
            return end;
    }
    // Without an end mark the data reaches to the end of the file. One line break before the mark
    // belongs to the mark: "abc\r\nendstream" holds three bytes. The tests against `data` let
    // empty data stay empty.
    std::size_t end = std::min(file.find("endstream", data), file.size());
    if (end > data && file[end - 1] == '\n')
        --end;
    if (end > data && file[end - 1] == '\r')
        --end;
    return end;
}

FileEnd findFileEnd(std::string_view file)
{
    constexpr std::string_view word = "startxref";
    // Goes from the last mention to earlier ones until one is whole. A file that breaks off in
    // "startxref 12", where 1234 was meant, thus falls back on its previous end. The test for 0
    // keeps `found - 1` from wrapping.
    for (std::size_t found = file.rfind(word); found != file.npos && found > 0;
         found = file.rfind(word, found - 1)) {
        Lexer lexer{file, found + word.size()};
        const Token offset = lexer.next();
        // The number may be the last thing that is left of the file, or that of its first digits.
        const bool isCut = offset.kind == Token::Kind::end
            || (offset.kind == Token::Kind::integer && lexer.position() == file.size()
                && !isSectionAt(file, static_cast<std::size_t>(offset.integer)));
        if (!isCut)
            return {
                offset.kind == Token::Kind::integer ? static_cast<std::size_t>(offset.integer) : 0,
                lexer.position()};
    }
    return {0, file.size()};
}

bool readCrossReference(
    CosDocRecord& document, std::string_view file, std::size_t start, CrossReference& result)
{
    // A start of 0 reads no section and still returns true, with the entries left empty.
    result.start = start;
    return SectionReader{document, file, result}.readAll(start);
}

std::optional<Outline> readOutline(Lexer& lexer)
{
    using Kind = Token::Kind;
    if (lexer.next().kind != Kind::dictionaryStart)
        return std::nullopt;
    Outline outline;
    std::optional<std::string> key; // whose value comes next
    for (std::size_t depth = 1; depth > 0;) {
        const std::size_t position = lexer.position();
        const Token token = lexer.next();
        if (token.kind == Kind::end || token.isKeyword("stream") || token.isKeyword("endobj")) {
            // Put back before the word, so that the caller can still enter a stream whose
            // dictionary was never closed.
            lexer.setPosition(position);
            break;
        }
        if (key == "Type" && token.kind == Kind::name)
            outline.type = decodeName(token.text);
        // In "/Length 12 0 R" another integer follows the 12, so it is the number of an object and
        // no length. The copied lexer looks ahead without moving this one.
        if (key == "Length" && token.kind == Kind::integer
            && Lexer{lexer}.next().kind != Kind::integer)
            outline.length = token.integer;
        // A stray closing bracket at depth 1 is ignored, so it can't end the dictionary.
        if (token.kind == Kind::dictionaryStart || token.kind == Kind::arrayStart)
            ++depth;
        else if (token.kind == Kind::dictionaryEnd || (token.kind == Kind::arrayEnd && depth > 1))
            --depth;
        // Only names at the outer level that aren't values become keys. In "/Type /XRef" the first
        // name sets the key, the second is taken as its value, and the key is cleared for the next
        // pair.
        if (depth == 1 && !key && token.kind == Kind::name)
            key = decodeName(token.text);
        else
            key.reset();
    }
    return outline;
}

void visitReferredNumbers(
    std::string_view text, const std::function<void(std::size_t number)>& visit)
{
    for (std::size_t at = text.find('R'); at != text.npos; at = text.find('R', at + 1)) {
        std::size_t start = at;
        // For "12 0 R" the first call passes over the generation and moves `start`, and the second
        // reads 12. The number isn't checked against anything, so `visit` has to do that.
        const auto number = integerBefore(text, start) ? integerBefore(text, start) : std::nullopt;
        if (number)
            visit(static_cast<std::size_t>(*number));
    }
}

std::vector<FoundObject> findObjects(CosDocRecord& document, std::string_view file)
{
    const std::vector<Landmark> landmarks = findLandmarks(file);
    std::vector<FoundObject> objects;
    std::vector<ObjectParser> trailers;
    std::size_t streamEnd = 0;
    // FDF is sound without a table, and its strings hold whatever somebody has typed.
    std::size_t scanned = file.starts_with("%FDF-") ? 0 : file.size();
    for (std::size_t i = 0; i < landmarks.size(); ++i) {
        const Landmark& landmark = landmarks[i];
        if (landmark.start < streamEnd) // the data of a stream may look like a file
            continue;
        // Ends at the next landmark, so a damaged object can't swallow the one behind it.
        const std::string_view readable
            = file.substr(0, i + 1 < landmarks.size() ? landmarks[i + 1].start : file.size());
        const ObjectParser trailer{document, readable, landmark.content};
        if (landmark.isTrailer) {
            trailers.push_back(trailer);
            continue;
        }
        FoundObject object{landmark.number, landmark.generation, landmark.start, false};
        if (landmark.content > scanned) {
            const ObjectEnd end = findObjectEnd(file, landmark.content);
            scanned = end.position;
            // Text in a string such as "3 0 obj" now lies before streamEnd and is skipped like the
            // data of a stream.
            if (end.isMarked)
                streamEnd = end.position;
        }
        Lexer lexer{readable, landmark.content};
        const std::optional<Outline> outline = readOutline(lexer);
        if (const std::size_t data = outline ? lexer.enterStream() : 0) {
            // Searched in the whole file, not in `readable`, because data that looks like an
            // object would have cut that short.
            streamEnd = findStreamEnd(file, data, outline->length);
            object.isObjectStream = outline->type == "ObjStm";
            // The dictionary of such a stream also serves as a trailer. Both kinds are only parsed
            // at the end, when the order of the file is known.
            if (outline->type == "XRef")
                trailers.push_back(trailer);
        }
        objects.push_back(object);
    }
    for (auto trailer = trailers.rbegin(); trailer != trailers.rend(); ++trailer) // newest first
        if (const CosObj section = trailer->parse().node(); section && dictionaryOf(section))
            mergeTrailer(document, section);
    return objects;
}

}
