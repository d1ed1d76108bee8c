/*
 * Opens a PDF held in memory and hands out its objects on demand. Opening finds the header, reads
 * the cross-reference table from the end, sets up decryption and takes over what an unfinished
 * update left behind; if that gives no root, a scan of the body rebuilds the table. Later reads go
 * through that table, either to a place in the body or into a decoded object stream, and a plain
 * entry that proves wrong sets off the same repair once. The header has to be read first, since
 * positions count from it, and decryption has to stand before strings and object streams are read.
 * The methods share the table, the cache of object streams and a running count of bytes read that
 * bounds the work on hostile or broken input.
 */
#include "pellumo/cos/pdf_file.h"

#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/files.h"
#include "pellumo/cos/filters.h"
#include "pellumo/cos/given_password.h"
#include "pellumo/cos/limits.h"
#include "pellumo/cos/lookups.h"
#include "pellumo/cos/object_parser.h"
#include "pellumo/cos/object_writer.h"
#include "pellumo/cos/objects.h"
#include "pellumo/support/secret.h"

#include <algorithm>
#include <set>

namespace pellumo::cos {
namespace {

// Whether the data of the stream itself says that it isn't encrypted.
bool hasIdentityFilter(CosObj stream)
{
    // Only the first filter and the first parameters count where there are arrays, so a Crypt
    // filter further back isn't noticed here.
    CosObj filter = getDictEntry(stream, internAtom("Filter"));
    CosObj parameters = getDictEntry(stream, internAtom("DecodeParms"));
    if (getObjectType(filter) == CosKind::array)
        filter = getArrayItem(filter, 0);
    if (getObjectType(parameters) == CosKind::array)
        parameters = getArrayItem(parameters, 0);
    if (getObjectType(filter) != CosKind::name || getNameAtom(filter) != internAtom("Crypt"))
        return false;
    // A Crypt filter without parameters, or without a name in them, means Identity, which is the
    // default of the PDF standard.
    if (getObjectType(parameters) != CosKind::dictionary)
        return true;
    const CosObj name = getDictEntry(parameters, internAtom("Name"));
    return getObjectType(name) != CosKind::name || getNameAtom(name) == internAtom("Identity");
}

}

// One slot for the whole process. PdfFile::decrypt takes the password out and empties the slot, so
// it serves a single protected file.
std::optional<std::string>& givenPassword()
{
    static std::optional<std::string> password;
    return password;
}

// The room for unpacked object streams is reckoned from bytes_ and not from the parameter, which
// has been moved from. This needs bytes_ to be declared before objectStreamRoom_, as members are
// initialised in the order of their declaration.
PdfFile::PdfFile(SharedBytes bytes, std::string_view mark)
    : bytes_{std::move(bytes)}
    , mark_{mark}
    , objectStreamRoom_{maxStructureBytes(bytes_.size())}
{
}

// Tries the table first and the repair second. A result other than opened from decrypt ends the
// attempt at once, because a scan wouldn't make a wrong password right.
OpenResult PdfFile::open(CosDocRecord& document, const AskPassword& ask)
{
    if (!readHeader())
        return OpenResult::notPdf;
    const FileEnd end = findFileEnd(body_);
    if (end.crossReference != 0
        && readCrossReference(document, body_, end.crossReference, crossReference_)) {
        // The encryption dictionary may itself be an indirect object, so the document has to know
        // the entries before decrypt looks it up.
        takeEntries(document);
        if (const OpenResult result = decrypt(document, ask); result != OpenResult::opened)
            return result;
        // Comes after decrypt because the objects of the update are parsed here, and their strings
        // and object streams may be encrypted.
        takeCutOffUpdate(document, end.rest);
        if (hasRoot(document))
            return OpenResult::opened;
    }
    // Nothing is lost when only the table is missing, as in files that people write by hand. Where
    // it is there, the end was cut off behind it, and with it what was appended to the file.
    const std::size_t lastObject = body_.rfind(" obj");
    // True if the mark stands behind the last object. In a body without objects it is enough that
    // the mark occurs.
    const auto isEnded = [&](std::string_view mark) {
        const std::size_t found = body_.rfind(mark);
        return found != body_.npos && (lastObject == body_.npos || found > lastObject);
    };
    // The line break in front of "xref" keeps "startxref" from passing as a table. A body that
    // ends with a trailer but has neither table nor "%%EOF" is thus complete, while one with a
    // table and no "%%EOF" is not.
    isIncomplete_ = mark_ == pdfMark && !isEnded("%%EOF")
        && (!isEnded("trailer") || isEnded("\nxref") || isEnded("\rxref"));
    // The repair starts from an empty trailer, but encryption_ stays if it was set up above, so
    // the user isn't asked for the password twice.
    document.trailer = document.makeNode(Dictionary{}, 0);
    if (const OpenResult result = repair(document, ask); result != OpenResult::opened)
        return result;
    return hasRoot(document) ? OpenResult::opened : OpenResult::unreadable;
}

bool PdfFile::readHeader()
{
    // The mark may have other bytes before it, but must lie within the first 1024.
    const std::size_t header = bytes_.view().substr(0, 1024).find(mark_);
    if (header == std::string_view::npos)
        return false;
    // From here on positions are relative to the mark. With 10 stray bytes in front, an object
    // that the table puts at 100 is found at byte 110 of the file.
    body_ = bytes_.view().substr(header);
    const std::string version{body_.substr(mark_.size(), 3)};
    // "1.7" gives {1, 7}. Anything else leaves version_ as it was and doesn't keep the file from
    // opening.
    if (version.size() == 3 && version[1] == '.' && isdigit(version[0]) && isdigit(version[2]))
        version_ = {version[0] - '0', version[2] - '0'};
    return true;
}

bool PdfFile::hasRoot(CosDocRecord& document)
{
    return getObjectType(getDictEntry(document.trailer, internAtom("Root"))) == CosKind::dictionary;
}

// Tells the document what stands in the file; what the document knows already stays.
void PdfFile::takeEntries(CosDocRecord& document)
{
    const auto& entries = crossReference_.entries;
    if (entries.size() > document.objects.size())
        document.objects.resize(entries.size());
    // Number 0 is the head of the free list and has no object. Free and absent entries are passed
    // over, so this adds objects but doesn't remove one.
    for (std::size_t number = 1; number < entries.size(); ++number) {
        IndirectObject& object = document.objects[number];
        const FileEntry& entry = entries[number];
        const bool isThere
            = entry.kind == FileEntry::Kind::plain || entry.kind == FileEntry::Kind::compressed;
        if (isThere
            && (object.state == IndirectObject::State::missing
                || object.state == IndirectObject::State::unread))
            object = {nullptr, entry.generation, IndirectObject::State::unread, true};
    }
}

// Returns opened also when there is nothing to decrypt or encryption_ is set already, which lets
// open and repair both call it.
OpenResult PdfFile::decrypt(CosDocRecord& document, const AskPassword& ask)
{
    const CosObj dictionary = getDictEntry(document.trailer, internAtom("Encrypt"));
    if (getObjectType(dictionary) != CosKind::dictionary || encryption_)
        return OpenResult::opened;
    // Only the first of the two identifiers goes into the key. Without one, idBytes stays empty.
    const CosObj ids = getDictEntry(document.trailer, internAtom("ID"));
    const CosObj id = getObjectType(ids) == CosKind::array ? getArrayItem(ids, 0) : getNullObject();
    std::string idBytes;
    if (getObjectType(id) == CosKind::string)
        idBytes = std::get<std::string>(id->content);

    if (getObjectType(getDictEntry(dictionary, internAtom("Filter"))) == CosKind::name
        && !hasName(dictionary, "Filter", "Standard"))
        return OpenResult::needsCertificate;

    // Encryption::open gets the dictionary as text, so it is written out once here and used again
    // for each password.
    std::string text;
    writeValue(text, Value{dictionary}, {});
    Encryption::Failure failure;
    // The copy must be made before the slot is wiped. The slot is emptied whether or not the
    // password fits.
    const std::optional<support::Secret> given{givenPassword()};
    if (givenPassword())
        support::wipe(*givenPassword());
    givenPassword().reset();
    encryption_ = Encryption::open(text, idBytes, given ? given->text() : "", failure);
    // The key of older encryption hangs on an identifier that was cut off: no password is right.
    if (!encryption_ && isRepaired_ && idBytes.empty()
        && integerEntry(dictionary, "V").value_or(0) < 5)
        return OpenResult::unreadable;
    // A password that was given beforehand and is wrong isn't followed by a question. Without one,
    // the empty password has been tried already, so files that open without a password don't ask
    // either. If ask returns nothing, the loop ends and the result is wrongPassword.
    while (!encryption_ && failure == Encryption::Failure::wrongPassword && ask && !given) {
        std::optional<std::string> password = ask();
        if (!password)
            break;
        encryption_ = Encryption::open(text, idBytes, *password, failure);
        support::wipe(*password);
    }
    if (!encryption_)
        return failure == Encryption::Failure::wrongPassword ? OpenResult::wrongPassword
                                                             : OpenResult::unreadable;
    // Metadata counts as encrypted unless the entry is a boolean that says false.
    const CosObj metadata = getDictEntry(dictionary, internAtom("EncryptMetadata"));
    encryptsMetadata_ = getObjectType(metadata) != CosKind::boolean || getBoolean(metadata);
    // Whatever else was read by now had its strings taken as they stand.
    encryptNumber_ = dictionary->number;
    return OpenResult::opened;
}

// Works in two passes. The first lists the objects that stand plain in the body, which is enough
// to find the encryption and the object streams; the second can then decode those streams and add
// their members.
OpenResult PdfFile::repair(CosDocRecord& document, const AskPassword& ask)
{
    isRepaired_ = true;
    crossReference_.start = 0;
    if (document.saved.startsWithOriginal)
        document.saved.crossReference = 0;
    // These numbers were gathered under the old table. Once isRepaired_ is set, isReusable refuses
    // every number.
    document.reusableNumbers = {};
    document.droppedNumbers.clear();
    // A stream without members may have been looked up through the wrong table, so it gets another
    // try. The others are kept, as decoding them again would use up more of objectStreamRoom_.
    std::erase_if(objectStreams_, [](const auto& stream) { return stream.second.members.empty(); });
    const std::vector<FoundObject> found = findObjects(document, body_);
    auto& entries = crossReference_.entries;
    entries.clear();
    // A later entry replaces an earlier one: with object 5 at 100 and again at 900, the one at 900
    // holds.
    const auto add = [&](std::uint32_t number, const FileEntry& entry) {
        if (number >= entries.size())
            entries.resize(number + 1);
        entries[number] = entry;
    };
    for (const FoundObject& object : found)
        add(object.number, {FileEntry::Kind::plain, object.generation, 0, object.position});
    takeEntries(document);
    // What is left of a trailer may refer to "5" and not to "55 0 R".
    if (getObjectType(getDictEntry(document.trailer, internAtom("Encrypt"))) != CosKind::dictionary)
        findEncryption(document, found);
    // Object streams are encrypted as a whole, so this has to succeed before their members can be
    // read.
    if (const OpenResult result = decrypt(document, ask); result != OpenResult::opened)
        return result;

    // What stands in an object stream counts as written where the stream is: the later one holds.
    for (const FoundObject& object : found) {
        // The plain objects are entered a second time to keep the order of the file. If object 7
        // stands plain at 200, in an object stream at 500 and plain again at 800, the last one
        // must win over the member.
        if (!object.isObjectStream) {
            add(object.number, {FileEntry::Kind::plain, object.generation, 0, object.position});
            continue;
        }
        std::uint32_t index = 0;
        for (const auto& [number, offset] : objectStream(document, object.number).members)
            add(number, {FileEntry::Kind::compressed, 0, index++, object.number});
    }
    // Members may have numbers that the first pass didn't know.
    takeEntries(document);
    if (isIncomplete_ && !encryption_ && seemsEncrypted(found))
        return OpenResult::unreadable;
    // A root that the trailer names is preferred to a guess.
    if (!hasRoot(document))
        findRoot(document);
    return OpenResult::opened;
}

// Whether most of the deflated streams don't begin as such; gibberish may do so by chance. How they
// are encrypted was cut off with the end, and who saved the gibberish would lose the last chance to
// read it.
bool PdfFile::seemsEncrypted(const std::vector<FoundObject>& found) const
{
    std::size_t deflated = 0, beginRight = 0;
    for (std::size_t i = 0; i < found.size(); ++i) {
        const FoundObject& object = found[i];
        // One that has lost its end doesn't reach into the next.
        const std::size_t end = i + 1 < found.size() ? found[i + 1].position : body_.size();
        Lexer lexer{body_.substr(0, end), body_.find("obj", object.position) + 3};
        // Zero stands for an object without a stream or with an outline that can't be read.
        const std::size_t data = readOutline(lexer) ? lexer.enterStream() : 0;
        // If data is 0, the length wraps round to a huge one, substr cuts it at the end of the
        // body, and the test below drops the object.
        const std::string_view dictionary = body_.substr(object.position, data - object.position);
        // Behind an ASCII filter the data are text and don't begin with the two bytes that are
        // checked below.
        if (data == 0 || data + 2 > body_.size()
            || dictionary.find("/FlateDecode") == dictionary.npos
            || dictionary.find("/ASCII") != dictionary.npos)
            continue;
        const auto first = static_cast<unsigned char>(body_[data]);
        const auto second = static_cast<unsigned char>(body_[data + 1]);
        ++deflated;
        // The two bytes of a zlib header: the low half of the first is 8 for deflate, and both
        // together are a multiple of 31. 0x78 0x9C passes, as 0x789C is 30876, or 31 times 996.
        beginRight += (first & 0xf) == 8 && (first << 8 | second) % 31 == 0;
    }
    // Of 10 deflated streams, 4 that begin right still make the file seem encrypted, but 5 don't.
    // Without deflated streams the answer is false.
    return deflated > 2 * beginRight;
}

// Whether pages, fields or form data that the object names were new in an update, from the number
// `firstNew` on, and are cut off. An appearance or a font may be: those are made again.
bool PdfFile::lacksParts(CosObj object, std::size_t firstNew) const
{
    static const std::set<Atom> parts{internAtom("AcroForm"), internAtom("Annots"),
        internAtom("Contents"), internAtom("Fields"), internAtom("Kids"), internAtom("Pages"),
        internAtom("Parent"), internAtom("XFA")};
    // References are checked but not followed, so cycles between objects can't trap the recursion.
    // With `firstNew` at 10, a missing object 12 is lost, while a missing object 8 was a gap
    // before the update and doesn't count.
    const auto isLost = [&](Value value) {
        return value.isReference()
            ? value.referredNumber() >= firstNew && !hasObject(value.referredNumber())
            : value.node() && lacksParts(value.node(), firstNew);
    };
    if (const Array* array = arrayOf(object))
        return std::any_of(array->begin(), array->end(), isLost);
    // In a dictionary only the keys in `parts` are looked at; in an array, as in Kids, each item
    // is.
    const Dictionary* dictionary = dictionaryOf(object);
    for (std::size_t i = 0; dictionary && i < dictionary->keys.size(); ++i)
        if (parts.contains(dictionary->keys[i]) && isLost(dictionary->values[i]))
            return true;
    return false;
}

// The objects of an update come before its table. What is there counts as changed since the table
// that is left: the next save lists it.
void PdfFile::takeCutOffUpdate(CosDocRecord& document, std::size_t start)
{
    const std::string_view rest = body_.substr(start);
    if (rest.find("obj") == rest.npos)
        return;
    // Kept so that the update can be undone if it turns out to be torn.
    const std::vector<FileEntry> formerEntries = crossReference_.entries;
    const std::size_t formerCount = document.objects.size();
    std::vector<std::uint32_t> numbers;
    const auto take = [&](std::uint32_t number, const FileEntry& entry) {
        if (number >= crossReference_.entries.size())
            crossReference_.entries.resize(number + 1);
        crossReference_.entries[number] = entry;
        numbers.push_back(number);
    };
    // An object that starts behind the last "endobj" was itself cut off in the middle, so the loop
    // stops there.
    const std::size_t lastEnd = rest.rfind("endobj");
    for (const FoundObject& object : findObjects(document, rest)) {
        isIncomplete_ = true;
        if (lastEnd == rest.npos || lastEnd < object.position)
            break;
        // findObjects saw only the rest, so its positions need `start` added to fit the body.
        take(
            object.number, {FileEntry::Kind::plain, object.generation, 0, start + object.position});
        // Needed inside the loop: objectStream resolves the stream by its number, which the
        // document has to know by then.
        takeEntries(document);
        std::uint32_t index = 0;
        if (object.isObjectStream)
            for (const auto& [number, offset] : objectStream(document, object.number).members)
                take(number, {FileEntry::Kind::compressed, 0, index++, object.number});
    }
    takeEntries(document);
    const auto nodeOf = [&](std::uint32_t number) {
        return document.resolve(Value::reference(number, document.objects[number].generation))
            .node();
    };
    const auto isTorn = [&](std::uint32_t number) {
        const CosObj node = nodeOf(number);
        return node && lacksParts(node, formerEntries.size());
    };
    // Half of its fields are no form: the version before the update has them all.
    if (std::any_of(numbers.begin(), numbers.end(), isTorn)) {
        // Undoes the update: new numbers go with the resize, and former ones are cleared because
        // takeEntries refills only records that are missing or unread. Object streams decoded from
        // the update must go too, or the former table would find its members in the wrong text.
        crossReference_.entries = formerEntries;
        document.objects.resize(formerCount);
        for (const std::uint32_t number : numbers) {
            objectStreams_.erase(number);
            if (number < formerCount)
                document.objects[number] = {};
        }
        return takeEntries(document);
    }
    // Cross-reference and object streams only serve the layout of the file, so they aren't marked
    // as changed.
    for (const std::uint32_t number : numbers) {
        const CosObj node = nodeOf(number);
        const bool isOfFile = node && dictionaryOf(node)
            && (hasName(node, "Type", "XRef") || hasName(node, "Type", "ObjStm"));
        if (node && !isOfFile)
            node->revision = document.revision;
    }
}

// For a file that lost its trailer.
void PdfFile::findRoot(CosDocRecord& document)
{
    // The end of the body is in the list so that the search for the next start in seemsCatalog
    // finds one even for the last object.
    std::vector<std::size_t> starts{body_.size()};
    for (const FileEntry& entry : crossReference_.entries)
        if (entry.kind == FileEntry::Kind::plain)
            starts.push_back(entry.position);
    std::sort(starts.begin(), starts.end());
    // Goes from the highest number down and takes the first catalog. The outline is a quick test
    // that spares parsing each object; only a likely one is resolved and checked in full.
    for (std::size_t number = document.objects.size(); --number > 0;) {
        if (!seemsCatalog(document, static_cast<std::uint32_t>(number), starts))
            continue;
        const Value reference = Value::reference(
            static_cast<std::uint32_t>(number), document.objects[number].generation);
        const CosObj object = document.resolve(reference).handle();
        if (getObjectType(object) == CosKind::dictionary && hasName(object, "Type", "Catalog"))
            return dictionaryOf(document.trailer)->put(internAtom("Root"), reference);
    }
}

// The trailer that tells it may be cut off. All texts of a protected file would be gibberish.
void PdfFile::findEncryption(CosDocRecord& document, const std::vector<FoundObject>& found)
{
    constexpr std::string_view filter = "/Standard";
    std::size_t end = body_.size();
    for (auto object = found.rbegin(); object != found.rend(); ++object) {
        const std::size_t content = body_.find("obj", object->position) + 3;
        // Each object is searched up to the start of the one behind it. With objects at 100 and
        // 400 in a body of 900 bytes, the one at 400 may reach to 900 and the one at 100 to 400.
        const std::string_view text = body_.substr(0, std::exchange(end, object->position));
        if (object->position >= text.size() || text.find(filter, content) == text.npos)
            continue;
        // The parser gets no function to decrypt strings: O and U are what the key is checked
        // against and stand unencrypted.
        const CosObj dictionary = ObjectParser{document, text, content}.parse().node();
        const auto holdsText = [&](const char* key) {
            return getObjectType(getDictEntry(dictionary, internAtom(key))) == CosKind::string;
        };
        if (dictionary && dictionaryOf(dictionary) && hasName(dictionary, "Filter", "Standard")
            && holdsText("O") && holdsText("U"))
            return dictionaryOf(document.trailer)
                ->put(internAtom("Encrypt"), Value::reference(object->number, object->generation));
    }
}

// An object that isn't closed ends where the next one starts.
bool PdfFile::seemsCatalog(
    CosDocRecord& document, std::uint32_t number, const std::vector<std::size_t>& starts)
{
    if (number >= crossReference_.entries.size())
        return false;
    requireEnd();
    const FileEntry entry = crossReference_.entries[number];
    // Stays empty for free and absent entries, which then yield no catalog.
    Lexer lexer{{}};
    if (entry.kind == FileEntry::Kind::plain) {
        const std::size_t end = *std::upper_bound(starts.begin(), starts.end(), entry.position);
        lexer = Lexer{body_.substr(0, end), body_.find("obj", entry.position) + 3};
    } else if (entry.kind == FileEntry::Kind::compressed) {
        const ObjectStream& stream = objectStream(document, entry.position);
        // A member that the stream doesn't have puts the lexer at the end of the text, where there
        // is nothing to read.
        lexer = Lexer{stream.text, stream.find(number, entry.index).value_or(stream.text.size())};
    }
    const std::size_t start = lexer.position();
    const std::optional<Outline> outline = readOutline(lexer);
    bytesRead_ += lexer.position() - start;
    return outline && outline->type == "Catalog";
}

// Objects may overlap, as when all of them begin with one comment, or streams lack their ends. The
// file is small then, and together they have no end.
void PdfFile::requireEnd() const
{
    constexpr std::size_t alwaysFine = 64 << 20;
    // What object streams have taken from their room so far. A file of 10 MiB with 5 MiB unpacked
    // may have 64 + 4 * 15 = 124 MiB read before this raises an error.
    const std::size_t unpacked = maxStructureBytes(bytes_.size()) - objectStreamRoom_;
    if (bytesRead_ > alwaysFine + 4 * (bytes_.size() + unpacked))
        raiseError(errDecodesTooLarge);
}

// In a compressed entry, position is the number of the object stream and not a place in the file.
// The set names each stream once, however many members it has.
std::set<std::size_t> PdfFile::objectStreamNumbers() const
{
    std::set<std::size_t> streams;
    for (const FileEntry& entry : crossReference_.entries)
        if (entry.kind == FileEntry::Kind::compressed)
            streams.insert(entry.position);
    return streams;
}

// Decodes each object stream for the sake of the flag that objectStream sets. An error ends the
// loop, so the streams after it aren't looked at, and hasVastObjects_ records that.
bool PdfFile::lacksPackedObjects(CosDocRecord& document)
{
    // One that is too large says so to whoever needs it.
    hasVastObjects_ = catchError([&] {
        for (const std::size_t stream : objectStreamNumbers())
            objectStream(document, stream);
    }) != 0;
    return lacksPackedObjects_;
}

// The free ones that are referred to, sorted.
std::vector<std::size_t> PdfFile::findDanglingNumbers(CosDocRecord& document)
{
    const std::size_t end = document.objects.size();
    std::vector<std::size_t> numbers;
    // Numbers past the end count as well: a new object there would suddenly be what an old
    // reference means.
    const auto take = [&](std::size_t number) {
        if (number >= end || isReusable(number))
            numbers.push_back(number);
    };
    visitReferredNumbers(body_, take);
    bytes_.leaveMemory();
    // References inside object streams are compressed and don't show in the body, so the decoded
    // texts are searched separately.
    for (const std::size_t stream : objectStreamNumbers())
        visitReferredNumbers(objectStream(document, stream).text, take);
    std::sort(numbers.begin(), numbers.end());
    return numbers;
}

// In a file with updates, the object that had the number may still be there, and a repair finds it.
// In any other, a free number that is in no list has the highest generation, and had no object.
bool PdfFile::isReusable(std::size_t number) const
{
    const auto& entries = crossReference_.entries;
    // A free entry of generation 1 tells of an object that was deleted, so its number isn't given
    // out again.
    return !isRepaired_ && crossReference_.sections.size() <= 1 && number > 0
        && number < entries.size()
        && (entries[number].kind == FileEntry::Kind::absent
            || entries[number].kind == FileEntry::Kind::free)
        && (entries[number].generation == 0 || entries[number].generation == 0xFFFF);
}

bool PdfFile::hasObject(std::uint32_t number) const
{
    const auto& entries = crossReference_.entries;
    return number < entries.size()
        && (entries[number].kind == FileEntry::Kind::plain
            || entries[number].kind == FileEntry::Kind::compressed);
}

bool PdfFile::isNewer(std::uint32_t number, std::uint32_t than) const
{
    // An object in an object stream is as old as the stream, so the place of the stream stands for
    // it.
    const auto placeOf = [&](std::uint32_t which) {
        const FileEntry& entry = crossReference_.entries[which];
        return entry.kind == FileEntry::Kind::compressed
                && entry.position < crossReference_.entries.size()
            ? crossReference_.entries[entry.position].position
            : entry.position;
    };
    // Two objects belong to different updates if a table lies between them. With tables at 900 and
    // 2000, an object at 1200 is newer than one at 300, but not newer than one at 1000. After a
    // repair the tables no longer tell anything.
    return !isRepaired_ && hasObject(number) && hasObject(than)
        && std::ranges::any_of(crossReference_.sections, [&](std::size_t section) {
               return placeOf(than) < section && section < placeOf(number);
           });
}

void PdfFile::findFreeNumbers(CosDocRecord& document)
{
    // May be called only once danglingNumbers_ is filled, as it looks into it without a check.
    const auto isDangling = [this](std::size_t number) {
        return std::binary_search(danglingNumbers_->begin(), danglingNumbers_->end(), number);
    };
    // The search goes through the whole file, so it is done once and its result kept. A signed
    // document gets no numbers to reuse.
    if (!danglingNumbers_) {
        danglingNumbers_ = findDanglingNumbers(document);
        if (!isSigned(document))
            for (std::size_t number = crossReference_.entries.size(); number-- > 1;)
                if (isReusable(number) && !isDangling(number))
                    document.reusableNumbers.push(static_cast<std::uint32_t>(number));
    }
    // Runs on each call because the document may have grown. With 20 records and references to the
    // missing 20 and 21, two empty records are added and 22 is the next number at the end.
    while (isDangling(document.objects.size()))
        document.objects.emplace_back();
}

// A number that the table doesn't have gives an empty value and not an error.
Value PdfFile::read(CosDocRecord& document, std::uint32_t number)
{
    if (number >= crossReference_.entries.size())
        return {};
    requireEnd();
    // A copy, because objectStream can lead to a repair that clears and refills the entries.
    const FileEntry entry = crossReference_.entries[number];
    if (entry.kind == FileEntry::Kind::compressed) {
        const ObjectStream& stream = objectStream(document, entry.position);
        const auto offset = stream.find(number, entry.index);
        if (!offset)
            return {};
        // No decryption of strings here: they were decrypted together with the stream that holds
        // them.
        ObjectParser parser{document, stream.text, *offset};
        const Value member = parser.parse();
        bytesRead_ += parser.lexer().position() - std::min(*offset, stream.text.size());
        return member;
    }
    Value result;
    // repair sets isRepaired_, so the second call can't start another one. It passes no way to ask
    // for a password, as reading an object is no time for a question.
    if (entry.kind == FileEntry::Kind::plain && !readPlain(document, number, result)
        && !isRepaired_) {
        repair(document, {});
        return read(document, number);
    }
    return result;
}

// False when the file has no such object where it says.
bool PdfFile::readPlain(CosDocRecord& document, std::uint32_t number, Value& result)
{
    const FileEntry& entry = crossReference_.entries[number];
    Token generation;
    ObjectParser::Decrypt decryptString;
    // The generation is captured by reference because the parser has to exist before its lexer can
    // read it; it is filled in before the first string is parsed. The encryption dictionary is
    // left out, since its own strings aren't encrypted.
    if (encryption_ && number != encryptNumber_)
        decryptString = [this, number, &generation](std::string bytes) {
            return encryption_->decrypt(encryption_->stringMethod(), std::move(bytes), number,
                static_cast<std::uint16_t>(generation.integer));
        };
    ObjectParser parser{document, body_, entry.position, std::move(decryptString)};
    Lexer& lexer = parser.lexer();
    const Token numberToken = lexer.next();
    generation = lexer.next();
    // The place must read like "12 0 obj" with the number that was asked for. This is how a table
    // with shifted positions is noticed.
    if (numberToken.kind != Token::Kind::integer || numberToken.integer != number
        || generation.kind != Token::Kind::integer || !lexer.next().isKeyword("obj"))
        return false;
    result = parser.parse();
    bytesRead_ += lexer.position() - entry.position;
    if (const CosObj node = result.node(); node && std::get_if<Dictionary>(&node->content))
        if (const std::size_t data = lexer.enterStream())
            makeStream(node, data);
    return true;
}

// Turns a dictionary into the stream whose data start there.
void PdfFile::makeStream(CosObj node, std::size_t data)
{
    auto stream = std::make_unique<Stream>();
    stream->isInFile = true;
    stream->fileOffset = data;
    // The Length entry is only passed on as a hint; the length that is kept comes from where
    // findStreamEnd sees the end.
    stream->fileLength = findStreamEnd(body_, data, integerEntry(node, "Length")) - data;
    bytesRead_ += stream->fileLength;
    // This and the Length above are read from the node's dictionary, so both must come before the
    // next line moves it away. The content is replaced last, since the dictionary lives in it
    // until then.
    stream->fileEncryption = encryptionOf(node);
    stream->dictionary = std::move(std::get<Dictionary>(node->content));
    node->content = std::move(stream);
}

// Cross-reference streams are stored unencrypted, as they are needed to find the key in the first
// place.
Encryption::Method PdfFile::encryptionOf(CosObj stream) const
{
    if (!encryption_ || hasName(stream, "Type", "XRef") || hasIdentityFilter(stream)
        || (!encryptsMetadata_ && hasName(stream, "Type", "Metadata")))
        return Encryption::Method::none;
    return encryption_->streamMethod();
}

// Gives the text of an object as it stands, for copying without parsing it. An object that can't
// be found gives an empty text.
ObjectText PdfFile::objectText(CosDocRecord& document, std::uint32_t number)
{
    if (number >= crossReference_.entries.size())
        return {};
    requireEnd();
    const FileEntry entry = crossReference_.entries[number];
    ObjectText object;
    if (entry.kind == FileEntry::Kind::plain) {
        object = findObjectText(document, body_, entry.position, number);
    } else if (entry.kind == FileEntry::Kind::compressed) {
        const ObjectStream& stream = objectStream(document, entry.position);
        if (const auto offset = stream.find(number, entry.index))
            object = findValueText(stream.text, *offset);
    }
    // Counting the text anew each time would let repeated saves run into the limit of requireEnd.
    if (copied_.insert(number).second) // each save copies it
        bytesRead_ += object.text.size();
    return object;
}

// The node must be a stream whose data are still in the file. Its filters aren't undone here, only
// the encryption, whose key depends on the number and generation of the object.
SharedBytes PdfFile::streamBytes(CosObj node) const
{
    const Stream& stream = *streamOf(node);
    const std::string_view bytes = body_.substr(stream.fileOffset, stream.fileLength);
    if (stream.fileEncryption == Encryption::Method::none)
        return bytes_.part(bytes);
    return encryption_->decrypt(stream.fileEncryption, std::string{bytes}, node->number,
        node->document->objects[node->number].generation);
}

// The range of the signed bytes stands plain in every file: no object stream or encryption can hide
// it.
bool PdfFile::holdsSignature() const
{
    // The search goes over the whole file, so the answer is kept after the first call.
    if (!holdsSignature_) {
        holdsSignature_ = bytes_.view().find(signatureMark) != std::string_view::npos;
        bytes_.leaveMemory();
    }
    return *holdsSignature_;
}

std::optional<std::size_t> PdfFile::ObjectStream::find(
    std::uint32_t number, std::size_t index) const
{
    // The index from the table is tried first and spares the search. If another number stands
    // there, the list is searched and the first match counts.
    if (index < members.size() && members[index].first == number)
        return members[index].second;
    for (const auto& [member, offset] : members)
        if (member == number)
            return offset;
    return std::nullopt;
}

// Failures are cached as well: a stream that can't be decoded stays without members until repair
// drops it.
const PdfFile::ObjectStream& PdfFile::objectStream(CosDocRecord& document, std::size_t number)
{
    if (const auto found = objectStreams_.find(number); found != objectStreams_.end())
        return found->second;
    ObjectStream result;
    bool isWhole = false, isSound = true;
    // Object streams have generation 0 by the PDF standard.
    const CosObj node
        = document.resolve(Value::reference(static_cast<std::uint32_t>(number), 0)).handle();
    if (getObjectType(node) == CosKind::stream && streamOf(node)->isInFile) {
        result.text = streamBytes(node).view();
        // isSound is tested last so that a damaged stream still has its readable members listed;
        // it only counts as not whole.
        isWhole = decodeStreamData(node, result.text, objectStreamRoom_, &isSound)
            && result.readMembers(
                integerEntry(node, "N").value_or(0), integerEntry(node, "First").value_or(0), body_)
            && isSound;
    }
    // Once set by one stream, the flag isn't taken back by a later one that is whole.
    lacksPackedObjects_ |= !isWhole;
    return objectStreams_[number] = std::move(result);
}

// False when some are missing.
bool PdfFile::ObjectStream::readMembers(
    std::int64_t count, std::int64_t first, std::string_view file)
{
    // The text begins with pairs of number and offset, the offsets counting from `first`. "12 0 15
    // 48" with `first` at 100 puts object 12 at 100 and object 15 at 148. Pairs read before a bad
    // one stay in the list.
    Lexer lexer{text};
    for (; count > 0; --count) {
        const Token number = lexer.next(), offset = lexer.next();
        if (offset.kind != Token::Kind::integer || !isObjectNumber(number.integer, file))
            return false;
        members.emplace_back(static_cast<std::uint32_t>(number.integer),
            static_cast<std::size_t>(first) + static_cast<std::size_t>(offset.integer));
    }
    return true;
}

}
