/*
 * Turns an open document back into PDF bytes, either as a new file with what can still be reached
 * or as the former bytes with an update behind them. The saves that take a path first run
 * lookForSignatures, because signed bytes must stay where they are. A FileWriter makes the bytes
 * and replaceFile puts them in place; then finishSave notes in document.saved, isSaved and
 * revision what the file holds, which the next save compares with. Copies leave out that last
 * step, so the document goes on describing its own file.
 */
#include "pellumo/api/ascii.h"
#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/changed_file.h"
#include "pellumo/cos/document.h"
#include "pellumo/cos/document_id.h"
#include "pellumo/cos/file_writer.h"
#include "pellumo/cos/files.h"
#include "pellumo/cos/number_gaps.h"
#include "pellumo/cos/object_text.h"
#include "pellumo/cos/objects.h"
#include "pellumo/cos/pdf_file.h"
#include "pellumo/cos/reachable.h"
#include "pellumo/cos/safe_file.h"
#include "pellumo/support/file_errors.h"
#include "pellumo/support/support.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <limits>
#include <utility>
#include <vector>

namespace pellumo::cos {
namespace {

// Whether the object, or anything written directly into it, was changed at this revision or later.
bool isChangedSince(CosObj node, std::uint32_t revision)
{
    // finishSave raises the document's revision by one, so after a save at revision 3 a node
    // marked 3 is below the new 4 and counts as unchanged.
    bool changed = node->revision >= revision;
    visitDirectValues(
        node, [&](Value value) { changed |= value.node() && value.node()->revision >= revision; });
    return changed;
}

// The same for an entry that files don't get.
bool hasKeysLeftOut(CosObj node)
{
    // Text copied from the opened file would bring such entries along, so writeWhole writes these
    // nodes from memory.
    const auto& leftOut = node->document->keysLeftOut;
    if (leftOut.empty())
        return false;
    bool found = leftOut.contains(node);
    visitDirectValues(node, [&](Value value) { found |= leftOut.contains(value.node()); });
    return found;
}

// The generation is taken from the list itself, so the reference matches the object as it is now.
// The number must be below objects.size(); the result can be null.
CosObj nodeOf(CosDocRecord& document, std::uint32_t number)
{
    return document.resolve(Value::reference(number, document.objects[number].generation)).node();
}

// Everything that the document still refers to.
void writeWhole(CosDocRecord& document, FileWriter& writer, bool useStreams)
{
    PdfFile* file = document.file.get();
    Reachable reachable{document};
    reachable.addFrom(document.trailer);
    std::vector<std::pair<std::uint32_t, ObjectText>> objects;
    while (const std::uint32_t number = reachable.next()) {
        if (document.objects[number].state == IndirectObject::State::destroyed) {
            writer.markFree(number);
            continue;
        }
        // What nobody changed is copied as it stands, and what is left out as a whole. What was
        // read of a damaged file may have come from another place than the repair found.
        const CosObj node = document.objects[number].node;
        // Empty text means that the object has to be written from its node. The revision 1 below
        // covers every change since opening, not just those since the last save.
        ObjectText text;
        if (file
            && (!node || !isWritten(node, Atom::none)
                || (!file->isRepaired() && !isChangedSince(node, 1) && !hasKeysLeftOut(node))))
            text = file->objectText(document, number);
        const bool hasLost = std::ranges::any_of(
            text.references, [&](Value value) { return isLost(document, value); });
        // Text with a lost reference would carry it into the new file, and the text of a packed
        // object has no place of its own in a file without object streams. Both are written from
        // their nodes instead.
        if (hasLost || (text.isMember && !useStreams))
            text = {};
        // Either source has to feed the walk: copied text brings its own list of references, a
        // node is searched for them. An object with neither is listed as free.
        if (!text.text.empty())
            for (const Value reference : text.references)
                reachable.add(reference);
        else if (const CosObj read = nodeOf(document, number))
            reachable.addFrom(read);
        else {
            writer.markFree(number);
            continue;
        }
        objects.emplace_back(number, std::move(text));
    }

    // The walk yields objects in the order of discovery, but they are written by ascending number.
    std::sort(objects.begin(), objects.end(),
        [](const auto& a, const auto& b) { return a.first < b.first; });
    // Packed text stays packed and other text is copied. Of the nodes, PDF lets neither streams,
    // nor objects with a generation other than 0, nor the Encrypt dictionary go into an object
    // stream, so these are written on their own. useStreams implies an opened file, so file isn't
    // null where encryptNumber is asked.
    for (const auto& [number, text] : objects) {
        if (text.isMember)
            writer.addMember(number, text.text);
        else if (!text.text.empty())
            writer.copyObject(number, file->bytes().part(text.text));
        else if (const CosObj node = nodeOf(document, number); useStreams && !streamOf(node)
                 && document.objects[number].generation == 0 && number != file->encryptNumber())
            writer.addMember(node);
        else
            writer.writeObject(node);
    }
    writer.writeMembers();
}

// A new file keeps to the form of the opened one; a document without a file gets a plain table.
bool usesStreams(const CosDocRecord& document)
{
    return document.file && document.file->crossReference().hasStreams;
}

FilePieces wholeFile(
    CosDocRecord& document, FileWriter& writer, bool useStreams, const char* header = nullptr)
{
    // Object and cross-reference streams came with PDF 1.5, so the version must be raised before
    // the header is written: 1.4 becomes 1.5, while 1.7 stays.
    if (useStreams)
        document.headerVersion = std::max(document.headerVersion, PdfVersion{1, 5});
    writer.writeHeader(header);
    writeWhole(document, writer, useStreams);
    writer.writeCrossReference(useStreams, nullptr);
    return writer.takePieces();
}

// Whether a save would write something else than the last one did.
bool hasChanges(const CosDocRecord& document)
{
    // An object that isn't saved yet doesn't count by itself: it matters once something refers to
    // it, and that is then a change of the trailer or of a saved object.
    return isChangedSince(document.trailer, document.revision)
        || std::ranges::any_of(document.objects, [&](const IndirectObject& object) {
               return object.isSaved
                   && (object.state == IndirectObject::State::destroyed
                       || (object.node && isChangedSince(object.node, document.revision)));
           });
}

// As long as it lives, a changed document has the changing identifier of the copy that is made of
// it: another file must not be taken for the one that was opened.
class IdentifierOfCopy {
public:
    explicit IdentifierOfCopy(CosDocRecord& document)
        : trailer_{*dictionaryOf(document.trailer)}
        , own_{trailer_.find(key_)}
    {
        if (own_.isNull())
            return;
        // Without changes the copy shares the document's identifier. The renewed one stands in the
        // trailer just until the destructor, and idOfCopy remembers it beyond that.
        if (hasChanges(document))
            renewDocumentId(&document);
        document.idOfCopy = getDocumentId(&document).changing;
    }
    ~IdentifierOfCopy()
    {
        if (own_.isNull())
            return;
        const Value ofCopy = trailer_.find(key_);
        // The own value goes back first, so the trailer no longer holds the temporary one when
        // that is given back. If nothing was renewed both are the same node, which must be kept.
        trailer_.put(key_, own_);
        if (ofCopy.node() && ofCopy.node() != own_.node())
            giveBackWithParts(ofCopy.node());
    }
    IdentifierOfCopy(const IdentifierOfCopy&) = delete;
    IdentifierOfCopy& operator=(const IdentifierOfCopy&) = delete;

private:
    // Declared before own_, whose initializer already looks it up.
    const Atom key_ = internAtom("ID");
    Dictionary& trailer_;
    const Value own_;
};

// What was changed since the last save. False when nothing was, and the file has its end.
bool writeChanges(CosDocRecord& document, FileWriter& writer)
{
    // A file whose end was cut off needs an update even if no object changed, as long as no
    // cross-reference section can be continued.
    bool isChanged = isChangedSince(document.trailer, document.revision)
        || (document.saved.crossReference == 0 && isFileIncomplete(&document));
    Reachable reachable{document};
    reachable.addFrom(document.trailer);
    std::vector<CosObj> changed;
    for (std::size_t number = 1; number < document.objects.size(); ++number) {
        const IndirectObject& object = document.objects[number];
        // New objects are left to the walk below, which finds them if something refers to them.
        if (!object.isSaved)
            continue;
        if (object.state == IndirectObject::State::destroyed) {
            // An older object stream may hold it. Some readers go through that, and miss what is
            // listed as free.
            if (document.saved.isStream && object.generation == 0)
                writer.writeNull(static_cast<std::uint32_t>(number));
            else
                writer.markFree(static_cast<std::uint32_t>(number));
            isChanged = true;
        } else if (object.node && isWritten(object.node, Atom::none)
            && isChangedSince(object.node, document.revision)) {
            changed.push_back(object.node);
            reachable.addFrom(object.node);
        }
    }
    // Only changed objects can refer to those that the file doesn't have yet.
    while (const std::uint32_t number = reachable.next())
        if (!document.objects[number].isSaved)
            if (const CosObj node = nodeOf(document, number)) {
                // A new object may lead to further new ones, so its references join the walk.
                // Saved objects are not followed here: if they changed, they were added above, and
                // if not, they can't name anything new.
                changed.push_back(node);
                reachable.addFrom(node);
            }
    std::sort(
        changed.begin(), changed.end(), [](CosObj a, CosObj b) { return a->number < b->number; });
    for (const CosObj node : changed)
        writer.writeObject(node);
    // Destroyed objects and a changed trailer add nothing to the list, so isChanged speaks for
    // them.
    return isChanged || !changed.empty();
}

// The document's file as it was last written; the bytes of what was opened come first.
std::vector<std::string_view> formerPieces(const CosDocRecord& document)
{
    // These are views into the document's own bytes and hold no longer than document.saved and the
    // opened file stay as they are.
    std::vector<std::string_view> pieces = document.saved.rest.views();
    if (document.saved.startsWithOriginal)
        pieces.insert(pieces.begin(), document.file->bytes());
    return pieces;
}

// Must count the same pieces as formerPieces, because the positions in an update are derived from
// it.
std::size_t formerSize(const CosDocRecord& document)
{
    return document.saved.rest.size()
        + (document.saved.startsWithOriginal ? document.file->bytes().size() : 0);
}

void leaveMemory(const CosDocRecord& document)
{
    document.saved.rest.leaveMemory();
    if (document.file)
        document.file->bytes().leaveMemory();
}

void put(const std::string& path, std::vector<std::string_view> pieces, const FilePieces& changes)
{
    const std::vector<std::string_view> last = changes.views();
    pieces.insert(pieces.end(), last.begin(), last.end());
    // errno must be read right after the failure, before another call can change it. The changes
    // remain the caller's, who may still keep them.
    if (!replaceFile(path, pieces))
        raiseError(saveErrorFrom(errno));
    changes.leaveMemory();
}

void putAgain(const std::string& path, const CosDocRecord& document, const FilePieces& changes = {})
{
    put(path, formerPieces(document), changes);
    leaveMemory(document);
}

bool holdsSignature(const FilePieces& pieces)
{
    // Searches the raw bytes, so it also finds a signature that no object refers to any more;
    // hasSignature is the one that follows references.
    return std::ranges::any_of(pieces.views(),
        [](std::string_view piece) { return piece.find(signatureMark) != std::string_view::npos; });
}

// Whether files get any signature that the document has, wherever that stands.
bool hasSignature(CosDocRecord& document)
{
    const Atom range = internAtom("ByteRange");
    Reachable reachable{document};
    reachable.addFrom(document.trailer);
    while (const std::uint32_t number = reachable.next()) {
        const CosObj node = nodeOf(document, number);
        if (!node)
            continue;
        // An entry named ByteRange is what marks a signature. Dictionaries written directly into
        // an object are looked at as well, since they have no number that the walk could give.
        const auto isSignature = [range](CosObj part) {
            const Dictionary* const entries = part ? dictionaryOf(part) : nullptr;
            return entries && !entries->find(range).isNull();
        };
        bool isFound = isSignature(node);
        visitDirectValues(
            node, [&](Value value) { isFound |= isSignature(value.node()); }, true);
        if (isFound)
            return true;
        reachable.addFrom(node);
    }
    return false;
}

// Each way to save asks first: what was signed stays in the file only as long as its signature
// does.
void lookForSignatures(CosDocRecord& document)
{
    // isSigned is false while this flag is set, so it has to be cleared before the question is
    // asked again.
    document.hasLostSignatures = false;
    document.hasLostSignatures = isSigned(document) && !hasSignature(document);
}

bool canBeAppendedTo(const CosDocRecord& document)
{
    // With lost signatures the file is written anew, which drops the signed bytes. A signed file
    // is appended to even if its own cross-reference can't be continued.
    return !document.hasLostSignatures
        && (document.saved.crossReference != 0 || isSigned(document));
}

FileWriter updateWriter(CosDocRecord& document)
{
    const std::size_t header
        = document.saved.startsWithOriginal ? document.file->headerOffset() : 0;
    // Offsets in a PDF count from its header. With 1,000 former bytes and a header at 20, the
    // writer starts at 980.
    return {document, formerSize(document) - header};
}

// Where the file's own sections are damaged, the new one lists everything.
void writeUpdatedReference(CosDocRecord& document, FileWriter& writer)
{
    SavedFile& saved = document.saved;
    // What a file refers to in its torn end stays lost: some readers would go and look for it
    // there.
    if (isFileIncomplete(&document)) {
        const auto isListed = [](const std::vector<FileEntry>& entries, std::size_t number) {
            return number < entries.size() && entries[number].kind != FileEntry::Kind::absent;
        };
        // A number that neither this update, nor an earlier save, nor the opened file lists is
        // written as null, so that readers find an entry for it.
        for (std::size_t number = 1; number < document.objects.size(); ++number)
            if (!isListed(writer.entries(), number) && !isListed(saved.updated, number)
                && !isListed(document.file->crossReference().entries, number))
                writer.writeNull(static_cast<std::uint32_t>(number));
    }
    // The former section is usable, so the new one continues it and lists just the update.
    if (saved.crossReference != 0)
        return writer.writeCrossReference(saved.isStream, &saved);
    // Object 0 heads the list of free entries, which a section without a predecessor has to
    // contain itself.
    writer.markFree(0);
    writer.listKept(saved.updated);
    writer.listKept(document.file->crossReference().entries);
    // A plain table has no way to list packed objects; a single one of them calls for a
    // cross-reference stream.
    saved.isStream |= std::ranges::any_of(writer.entries(),
        [](const FileEntry& entry) { return entry.kind == FileEntry::Kind::compressed; });
    writer.writeCrossReference(saved.isStream, nullptr);
}

// Both come first in the dictionary, so that no text in it can be taken for them.
void setSignatureValue(
    CosObj signature, const std::array<std::int32_t, 4>& range, const std::string& value)
{
    const CosDoc document = signature->document;
    // Emptying the dictionary lets the two entries be put first. The others follow, except an old
    // ByteRange or Contents, which the lookup in the last loop passes over.
    Dictionary others = std::exchange(*dictionaryOf(signature), {});
    const CosObj offsets = newArray(document, false, 4);
    for (std::int32_t i = 0; i < 4; ++i)
        insertArrayItem(offsets, i, newInteger(document, false, range[i]));
    putDictEntry(signature, internAtom("ByteRange"), offsets);
    const CosObj contents
        = newString(document, false, value.data(), static_cast<std::int32_t>(value.size()));
    // In hex each byte takes two digits whatever its value, so the length in the file is known
    // beforehand.
    setStringHex(contents, true);
    putDictEntry(signature, internAtom("Contents"), contents);
    Dictionary& entries = *dictionaryOf(signature);
    for (std::size_t i = 0; i < others.keys.size(); ++i)
        if (entries.find(others.keys[i]).tag() == Value::Tag::null)
            entries.put(others.keys[i], others.values[i]);
}

// The document is what the file now holds.
void finishSave(CosDocRecord& document, const FileWriter& writer)
{
    const std::vector<FileEntry>& entries = writer.entries();
    std::vector<FileEntry>& updated = document.saved.updated;
    // Entries of earlier saves stay unless this save wrote the number again, so the list can grow
    // but not shrink.
    updated.resize(std::max(updated.size(), entries.size()));
    for (std::size_t number = 0; number < entries.size(); ++number)
        if (entries[number].kind != FileEntry::Kind::absent) {
            updated[number] = entries[number];
            IndirectObject& object = document.objects[number];
            // A destroyed object that was written as null has an entry that isn't free, so its
            // state is asked too.
            object.isSaved = entries[number].kind != FileEntry::Kind::free
                && object.state != IndirectObject::State::destroyed;
        }
    // Those that something still refers to are free for good in this file.
    std::erase_if(document.droppedNumbers, [&](std::uint32_t number) {
        return number < entries.size() && entries[number].kind == FileEntry::Kind::free
            && entries[number].generation != 0;
    });
    document.droppedNumbersInUse = std::min(document.droppedNumbersInUse,
        document.droppedNumbers.size() + document.releasedIndirect.size());
    document.saved.objectCount = std::max(document.saved.objectCount, entries.size());
    document.saved.crossReference = writer.crossReferencePosition();
    // Comes before the loop below, which gives nodes that were left out the new revision; with the
    // old one the next save would take them for unchanged.
    ++document.revision;
    for (const auto& [node, keys] : document.keysLeftOut)
        if (!isWritten(node, Atom::none))
            node->revision = document.revision; // still to be written
    document.isDirty = false;
}

// Without a path, whoever goes on with it writes the file.
void writeAnew(CosDocRecord& document, const std::string* path)
{
    // Numbers and identifier must be final before the first byte is made.
    closeNumberGaps(&document);
    renewDocumentId(&document);
    const bool useStreams = usesStreams(document);
    FileWriter writer{document, 0};
    FilePieces pieces = wholeFile(document, writer, useStreams);
    // Written before document.saved is touched, which still describes the former file if this
    // raises an error.
    if (path)
        put(*path, {}, pieces);

    // Objects that were left out are no longer in the file.
    for (IndirectObject& object : document.objects)
        object.isSaved = false;
    // Has to look before the pieces are moved away on the next line.
    const bool isSigned = holdsSignature(pieces);
    document.saved = {.rest = std::move(pieces), .isRestSigned = isSigned, .isStream = useStreams};
    // The bytes whose signature was lost are not part of the new file.
    document.hasLostSignatures = false;
    finishSave(document, writer);
}

// What the document's file holds, also when it isn't signed after all: then the next save writes it
// anew.
struct FileUntilSigned {
    explicit FileUntilSigned(CosDocRecord& whose)
        : document{whose}
        , saved{whose.saved}
        , isSigned{cos::isSigned(whose)}
    {
    }
    ~FileUntilSigned()
    {
        if (isReplaced || isSigned)
            return;
        // writeAnew has already made the document describe a file that exists in memory alone. The
        // former one comes back without a usable cross-reference, so canBeAppendedTo refuses it
        // and everything is written, since isSaved and the revisions no longer fit it.
        document.saved = std::move(saved);
        document.saved.crossReference = 0;
        document.isDirty = true;
    }
    FileUntilSigned(const FileUntilSigned&) = delete;

    CosDocRecord& document;
    SavedFile saved;
    const bool isSigned;
    bool isReplaced = false;
};

void keepChanges(CosDocRecord& document, FilePieces changes)
{
    document.saved.isRestSigned |= holdsSignature(changes);
    document.saved.rest.append(std::move(changes));
}

void append(CosDocRecord& document, const std::string& path)
{
    FileWriter writer = updateWriter(document);
    writer.startUpdate();
    if (!writeChanges(document, writer)) {
        // Nothing to add: the path gets the bytes of the last save again, without a new
        // identifier.
        putAgain(path, document);
        document.isDirty = false;
        return;
    }
    // The identifier stands in the trailer, which goes out with the cross-reference, so it is
    // renewed before that and after it is known that there is a change.
    renewDocumentId(&document);
    writeUpdatedReference(document, writer);
    FilePieces changes = writer.takePieces();
    // putAgain puts the changes behind document.saved.rest; had keepChanges run first, they would
    // be in the file twice.
    putAgain(path, document, changes);
    keepChanges(document, std::move(changes));
    finishSave(document, writer);
}

}

// A signature holds for the bytes that it was made of, so such a document is only ever appended to.
bool isSigned(const CosDocRecord& document)
{
    return !document.hasLostSignatures
        && (document.saved.isRestSigned
            || (document.saved.startsWithOriginal && document.file->holdsSignature()));
}

bool isFileChanged(CosDoc document, const std::string& path)
{
    const std::vector<std::string_view> expected = formerPieces(*document);
    auto next = expected.begin();
    std::string_view left;
    bool isSame = true;
    const auto compare = [&](std::string_view piece) {
        while (isSame && !piece.empty()) {
            // Pieces of the file and of the document end at different places, so left holds what
            // remains to be compared. With expected pieces of 5 and 3 bytes, a read of 8 is
            // compared as 5, then 3.
            while (left.empty() && next != expected.end())
                left = *next++;
            const std::size_t count = std::min(left.size(), piece.size());
            // A count of 0 means that the expected bytes are used up while the file goes on, so it
            // was changed.
            isSame = count > 0 && left.substr(0, count) == piece.substr(0, count);
            left.remove_prefix(count);
            piece.remove_prefix(count);
        }
        return isSame;
    };
    const bool isRead = readInPieces(path, compare);
    // Looks at errno before leaveMemory could change it. A file that is gone isn't a changed one,
    // but one that can't be read for another reason is taken for changed.
    const bool isGone = !isRead && (errno == ENOENT || errno == ENOTDIR);
    leaveMemory(*document);
    if (!isRead)
        return !isGone;
    // Expected bytes that are left over mean that the file became shorter; empty pieces at the end
    // don't count.
    return !isSame || !left.empty()
        || std::any_of(next, expected.end(), [](std::string_view piece) { return !piece.empty(); });
}

void saveCopy(CosDoc document, const std::string& path)
{
    if (!document)
        raiseError(errBadParameter);
    lookForSignatures(*document);
    getDocumentId(document); // a file without one gets it, by which its copies are known later
    closeNumberGaps(document);
    // Must live until the bytes are made, and therefore isn't a temporary.
    const IdentifierOfCopy identifier{*document};
    if (!isSigned(*document)) {
        FileWriter writer{*document, 0};
        return put(path, {}, wholeFile(*document, writer, usesStreams(*document)));
    }
    // The copy of a signed document is its former file with the changes appended; neither
    // keepChanges nor finishSave follows, so the document still counts them as unsaved.
    FileWriter writer = updateWriter(*document);
    writer.startUpdate();
    const bool isChanged = writeChanges(*document, writer);
    if (isChanged)
        writeUpdatedReference(*document, writer);
    putAgain(path, *document, isChanged ? writer.takePieces() : FilePieces{});
}

void saveCosDoc(CosDoc document, HostFile file, std::uint32_t, const char* header)
{
    if (!document || !file)
        raiseError(errBadParameter);
    // Written without object streams, and signatures aren't looked for. The host's file is emptied
    // before the new bytes go in, and document.saved stays as it was.
    FileWriter writer{*document, 0};
    const std::string bytes = wholeFile(*document, writer, false, header).joined();
    support::setFilePosition(file, 0);
    support::setFileSize(file, 0);
    if (support::writeFile(file, bytes.data(), static_cast<std::uint32_t>(bytes.size()))
        != bytes.size())
        raiseError(errFileWrite);
}

void saveWhole(CosDoc document, const std::string& path)
{
    if (!document)
        raiseError(errBadParameter);
    lookForSignatures(*document);
    // Even a whole save merely appends when there is a signature to keep.
    isSigned(*document) ? append(*document, path) : writeAnew(*document, &path);
}

void saveIncrementally(CosDoc document, const std::string& path)
{
    if (!document)
        raiseError(errBadParameter);
    lookForSignatures(*document);
    // Falls back to a new file when there is nothing to continue or the signatures were lost.
    canBeAppendedTo(*document) ? append(*document, path) : writeAnew(*document, &path);
}

bool saveUnchanged(CosDoc document, const std::string& path)
{
    if (!document)
        return false;
    lookForSignatures(*document);
    // False leaves the file alone. A cut-off file qualifies once an earlier save has put something
    // behind it. Pending changes are neither written nor forgotten.
    if (!isSigned(*document) || (isFileIncomplete(document) && document->saved.rest.empty()))
        return false;
    putAgain(path, *document);
    return true;
}

bool saveSigned(CosDoc document, const std::string& path, CosObj signature, std::size_t room,
    const SignBytes& sign)
{
    // Ten digits, as many as any offset that is let through below can have.
    constexpr std::int32_t widest = std::numeric_limits<std::int32_t>::max();
    constexpr std::string_view rangeKey = "/ByteRange ", valueKey = "/Contents ";
    // The signature needs a number of its own, because its place in the update is looked up by
    // that.
    if (!document || !signature || signature->number == 0 || !dictionaryOf(signature))
        raiseError(errBadParameter);
    lookForSignatures(*document);
    // The file stays as it is until the signed one takes its place.
    FileUntilSigned former{*document};
    // Gives an unsigned document a fresh file in memory, to which the signature is then appended
    // like any other update.
    if (!isSigned(*document))
        writeAnew(*document, nullptr);

    // The places are kept by values that are as long as any.
    setSignatureValue(signature, {0, widest, widest, widest}, std::string(room, '\0'));
    const std::size_t before = formerSize(*document);
    const std::size_t header
        = document->saved.startsWithOriginal ? document->file->headerOffset() : 0;
    FileWriter writer = updateWriter(*document);
    writer.startUpdate();
    writeChanges(*document, writer);
    renewDocumentId(document);
    writeUpdatedReference(*document, writer);
    std::string changes = writer.takePieces().joined();
    // Positions count from the header, but changes begins where the former file ends. With 1,000
    // former bytes, a header at 20 and a position of 1,030, the object is at 1,030 + 20 - 1,000 =
    // 50.
    const std::size_t object = writer.entries()[signature->number].position + header - before;
    const std::size_t range = changes.find(rangeKey, object) + rangeKey.size();
    const std::size_t value = changes.find(valueKey, range) + valueKey.size();
    // A room of 4 bytes takes 8 digits and two brackets, 10 characters in all.
    const std::size_t end = value + 2 * room + 2; // with its brackets
    // The offsets are 32-bit numbers, so a larger file is refused before anything is written to
    // the path.
    if (before + changes.size() > static_cast<std::size_t>(widest))
        return false;
    const auto offset = [](std::size_t position) { return static_cast<std::int32_t>(position); };
    // Start and length of what comes before the value, then of what comes after it, counted from
    // the first byte of the file. With 1,000 former bytes, 500 new ones, the value at 100 and a
    // room of 4, they are 0, 1100, 1110 and 390.
    const std::array offsets{
        0, offset(before + value), offset(before + end), offset(changes.size() - end)};
    std::string numbers = "[";
    for (const std::int32_t number : offsets)
        numbers += (numbers == "[" ? "" : " ") + std::to_string(number);
    // Blanks fill the numbers up to where the bracket stood, so that nothing behind them moves and
    // the offsets stay true.
    numbers.resize(changes.find(']', range) - range, ' ');
    changes.replace(range, numbers.size() + 1, numbers + ']');

    const std::string_view written = changes;
    std::vector<std::string_view> covered = formerPieces(*document);
    // Exactly the bytes that the four numbers describe: all but the value. They are final by now,
    // as any later change to them would break the signature.
    covered.insert(covered.end(), {written.substr(0, value), written.substr(end)});
    std::string made = sign(covered);
    // An empty result or one that doesn't fit ends the attempt; the path was not touched, and
    // former puts an unsigned document back.
    if (made.empty() || made.size() > room)
        return false;
    // Zeros fill the rest of the room, so the digits replace just what stands between the
    // brackets.
    made.resize(room, '\0');
    changes.replace(value + 1, 2 * room, toHex(made));
    FilePieces pieces;
    pieces.append(SharedBytes{std::move(changes)});
    putAgain(path, *document, pieces);
    // Makes the node in memory equal to what the file says. It comes before finishSave, which
    // raises the revision, so that this isn't taken for a new change.
    setSignatureValue(signature, offsets, made);
    keepChanges(*document, std::move(pieces));
    finishSave(*document, writer);
    document->reusableNumbers = {}; // those of a signed file keep what they mean
    document->droppedNumbers.clear();
    // Tells the destructor of former to leave the signed state in place.
    former.isReplaced = true;
    return true;
}

}
