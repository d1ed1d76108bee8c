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
    bool changed = node->revision >= revision;
    visitDirectValues(
        node, [&](Value value) { changed |= value.node() && value.node()->revision >= revision; });
    return changed;
}

// The same for an entry that files don't get.
bool hasKeysLeftOut(CosObj node)
{
    const auto& leftOut = node->document->keysLeftOut;
    if (leftOut.empty())
        return false;
    bool found = leftOut.contains(node);
    visitDirectValues(node, [&](Value value) { found |= leftOut.contains(value.node()); });
    return found;
}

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
        ObjectText text;
        if (file
            && (!node || !isWritten(node, Atom::none)
                || (!file->isRepaired() && !isChangedSince(node, 1) && !hasKeysLeftOut(node))))
            text = file->objectText(document, number);
        const bool hasLost = std::ranges::any_of(
            text.references, [&](Value value) { return isLost(document, value); });
        if (hasLost || (text.isMember && !useStreams))
            text = {};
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

    std::sort(objects.begin(), objects.end(),
        [](const auto& a, const auto& b) { return a.first < b.first; });
    for (const auto& [number, text] : objects) {
        if (text.isMember)
            writer.addMember(number, text.text);
        else if (!text.text.empty())
            writer.copyObject(number, text.text);
        else if (const CosObj node = nodeOf(document, number); useStreams && !streamOf(node)
                 && document.objects[number].generation == 0 && number != file->encryptNumber())
            writer.addMember(node);
        else
            writer.writeObject(node);
    }
    writer.writeMembers();
}

bool usesStreams(const CosDocRecord& document)
{
    return document.file && document.file->crossReference().hasStreams;
}

std::string wholeFile(
    CosDocRecord& document, FileWriter& writer, bool useStreams, const char* header = nullptr)
{
    if (useStreams)
        document.headerVersion = std::max(document.headerVersion, PdfVersion{1, 5});
    writer.writeHeader(header);
    writeWhole(document, writer, useStreams);
    writer.writeCrossReference(useStreams, nullptr);
    return writer.takeBytes();
}

// Whether a save would write something else than the last one did.
bool hasChanges(const CosDocRecord& document)
{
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
        if (hasChanges(document))
            renewDocumentId(&document);
        document.idOfCopy = getDocumentId(&document).changing;
    }
    ~IdentifierOfCopy()
    {
        if (own_.isNull())
            return;
        const Value ofCopy = trailer_.find(key_);
        trailer_.put(key_, own_);
        if (ofCopy.node() && ofCopy.node() != own_.node())
            giveBackWithParts(ofCopy.node());
    }
    IdentifierOfCopy(const IdentifierOfCopy&) = delete;
    IdentifierOfCopy& operator=(const IdentifierOfCopy&) = delete;

private:
    const Atom key_ = internAtom("ID");
    Dictionary& trailer_;
    const Value own_;
};

// What was changed since the last save. False when nothing was, and the file has its end.
bool writeChanges(CosDocRecord& document, FileWriter& writer)
{
    bool isChanged = isChangedSince(document.trailer, document.revision)
        || (document.saved.crossReference == 0 && isFileIncomplete(&document));
    Reachable reachable{document};
    reachable.addFrom(document.trailer);
    std::vector<CosObj> changed;
    for (std::size_t number = 1; number < document.objects.size(); ++number) {
        const IndirectObject& object = document.objects[number];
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
                changed.push_back(node);
                reachable.addFrom(node);
            }
    std::sort(
        changed.begin(), changed.end(), [](CosObj a, CosObj b) { return a->number < b->number; });
    for (const CosObj node : changed)
        writer.writeObject(node);
    return isChanged || !changed.empty();
}

void put(const std::string& path, std::initializer_list<std::string_view> contents)
{
    if (!replaceFile(path, contents))
        raiseError(saveErrorFrom(errno));
}

// The document's file as it was last written; the bytes of what was opened come first.
std::string_view originalBytes(const CosDocRecord& document)
{
    return document.saved.startsWithOriginal ? document.file->bytes() : std::string_view{};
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
    document.hasLostSignatures = false;
    document.hasLostSignatures = isSigned(document) && !hasSignature(document);
}

bool canBeAppendedTo(const CosDocRecord& document)
{
    return !document.hasLostSignatures
        && (document.saved.crossReference != 0 || isSigned(document));
}

FileWriter updateWriter(CosDocRecord& document)
{
    const std::size_t header
        = document.saved.startsWithOriginal ? document.file->headerOffset() : 0;
    return {document, originalBytes(document).size() + document.saved.bytes.size() - header};
}

// Where the file's own sections are damaged, the new one lists everything.
void writeUpdatedReference(CosDocRecord& document, FileWriter& writer)
{
    SavedFile& saved = document.saved;
    if (saved.crossReference != 0)
        return writer.writeCrossReference(saved.isStream, &saved);
    writer.markFree(0);
    writer.listKept(saved.updated);
    writer.listKept(document.file->crossReference().entries);
    saved.isStream |= std::ranges::any_of(writer.entries(),
        [](const FileEntry& entry) { return entry.kind == FileEntry::Kind::compressed; });
    writer.writeCrossReference(saved.isStream, nullptr);
}

// Both come first in the dictionary, so that no text in it can be taken for them.
void setSignatureValue(
    CosObj signature, const std::array<std::int32_t, 4>& range, const std::string& value)
{
    const CosDoc document = signature->document;
    Dictionary others = std::exchange(*dictionaryOf(signature), {});
    const CosObj offsets = newArray(document, false, 4);
    for (std::int32_t i = 0; i < 4; ++i)
        insertArrayItem(offsets, i, newInteger(document, false, range[i]));
    putDictEntry(signature, internAtom("ByteRange"), offsets);
    const CosObj contents
        = newString(document, false, value.data(), static_cast<std::int32_t>(value.size()));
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
    updated.resize(std::max(updated.size(), entries.size()));
    for (std::size_t number = 0; number < entries.size(); ++number)
        if (entries[number].kind != FileEntry::Kind::absent) {
            updated[number] = entries[number];
            IndirectObject& object = document.objects[number];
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
    ++document.revision;
    for (const auto& [node, keys] : document.keysLeftOut)
        if (!isWritten(node, Atom::none))
            node->revision = document.revision; // still to be written
    document.isDirty = false;
}

void writeAnew(CosDocRecord& document, const std::string& path)
{
    closeNumberGaps(&document);
    renewDocumentId(&document);
    const bool useStreams = usesStreams(document);
    FileWriter writer{document, 0};
    std::string bytes = wholeFile(document, writer, useStreams);
    put(path, {bytes});

    // Objects that were left out are no longer in the file.
    for (IndirectObject& object : document.objects)
        object.isSaved = false;
    document.saved = {false, std::move(bytes), 0, 0, useStreams};
    document.hasLostSignatures = false;
    finishSave(document, writer);
}

void append(CosDocRecord& document, const std::string& path)
{
    SavedFile& saved = document.saved;
    const std::string_view original = originalBytes(document);
    FileWriter writer = updateWriter(document);
    writer.startUpdate();
    if (!writeChanges(document, writer)) {
        put(path, {original, saved.bytes});
        document.isDirty = false;
        return;
    }
    renewDocumentId(&document);
    writeUpdatedReference(document, writer);
    const std::string changes = writer.takeBytes();
    put(path, {original, saved.bytes, changes});
    saved.bytes += changes;
    finishSave(document, writer);
}

}

// A signature holds for the bytes that it was made of, so such a document is only ever appended to.
// The range of those bytes stands plain in every file: no object stream or encryption can hide it.
bool isSigned(const CosDocRecord& document)
{
    constexpr std::string_view range = "/ByteRange";
    return !document.hasLostSignatures
        && (originalBytes(document).find(range) != std::string_view::npos
            || document.saved.bytes.find(range) != std::string::npos);
}

bool isFileChanged(CosDoc document, const std::string& path)
{
    const std::optional<std::string> bytes = readWholeFile(path);
    if (!bytes)
        return errno != ENOENT && errno != ENOTDIR;
    const std::string_view original = originalBytes(*document);
    return !bytes->starts_with(original)
        || std::string_view{*bytes}.substr(original.size()) != document->saved.bytes;
}

void saveCopy(CosDoc document, const std::string& path)
{
    if (!document)
        raiseError(errBadParameter);
    lookForSignatures(*document);
    mendDocumentId(document);
    closeNumberGaps(document);
    const IdentifierOfCopy identifier{*document};
    if (!isSigned(*document)) {
        FileWriter writer{*document, 0};
        return put(path, {wholeFile(*document, writer, usesStreams(*document))});
    }
    FileWriter writer = updateWriter(*document);
    writer.startUpdate();
    const bool isChanged = writeChanges(*document, writer);
    if (isChanged)
        writeUpdatedReference(*document, writer);
    put(path,
        {originalBytes(*document), document->saved.bytes, isChanged ? writer.takeBytes() : ""});
}

void saveCosDoc(CosDoc document, HostFile file, std::uint32_t, const char* header)
{
    if (!document || !file)
        raiseError(errBadParameter);
    FileWriter writer{*document, 0};
    const std::string bytes = wholeFile(*document, writer, false, header);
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
    isSigned(*document) ? append(*document, path) : writeAnew(*document, path);
}

void saveIncrementally(CosDoc document, const std::string& path)
{
    if (!document)
        raiseError(errBadParameter);
    lookForSignatures(*document);
    canBeAppendedTo(*document) ? append(*document, path) : writeAnew(*document, path);
}

bool saveUnchanged(CosDoc document, const std::string& path)
{
    if (!document)
        return false;
    lookForSignatures(*document);
    if (!isSigned(*document) || (isFileIncomplete(document) && document->saved.bytes.empty()))
        return false;
    put(path, {originalBytes(*document), document->saved.bytes});
    return true;
}

bool saveSigned(CosDoc document, const std::string& path, CosObj signature, std::size_t room,
    const SignBytes& sign)
{
    constexpr std::int32_t widest = std::numeric_limits<std::int32_t>::max();
    constexpr std::string_view rangeKey = "/ByteRange ", valueKey = "/Contents ";
    if (!document || !signature || signature->number == 0 || !dictionaryOf(signature))
        raiseError(errBadParameter);
    lookForSignatures(*document);
    if (!isSigned(*document))
        writeAnew(*document, path);

    // The places are kept by values that are as long as any.
    setSignatureValue(signature, {0, widest, widest, widest}, std::string(room, '\0'));
    SavedFile& saved = document->saved;
    const std::string_view original = originalBytes(*document);
    const std::size_t before = original.size() + saved.bytes.size();
    const std::size_t header = saved.startsWithOriginal ? document->file->headerOffset() : 0;
    FileWriter writer = updateWriter(*document);
    writer.startUpdate();
    writeChanges(*document, writer);
    renewDocumentId(document);
    writeUpdatedReference(*document, writer);
    std::string changes = writer.takeBytes();
    const std::size_t object = writer.entries()[signature->number].position + header - before;
    const std::size_t range = changes.find(rangeKey, object) + rangeKey.size();
    const std::size_t value = changes.find(valueKey, range) + valueKey.size();
    const std::size_t end = value + 2 * room + 2; // with its brackets
    if (before + changes.size() > static_cast<std::size_t>(widest))
        return false;
    const auto offset = [](std::size_t position) { return static_cast<std::int32_t>(position); };
    const std::array offsets{
        0, offset(before + value), offset(before + end), offset(changes.size() - end)};
    std::string numbers = "[";
    for (const std::int32_t number : offsets)
        numbers += (numbers == "[" ? "" : " ") + std::to_string(number);
    numbers.resize(changes.find(']', range) - range, ' ');
    changes.replace(range, numbers.size() + 1, numbers + ']');

    const std::string_view written = changes;
    const std::array covered{
        original, std::string_view{saved.bytes}, written.substr(0, value), written.substr(end)};
    std::string made = sign(covered);
    if (made.empty() || made.size() > room)
        return false;
    made.resize(room, '\0');
    changes.replace(value + 1, 2 * room, toHex(made));
    put(path, {original, saved.bytes, changes});
    setSignatureValue(signature, offsets, made);
    saved.bytes += changes;
    finishSave(*document, writer);
    document->reusableNumbers = {}; // those of a signed file keep what they mean
    document->droppedNumbers.clear();
    return true;
}

}
