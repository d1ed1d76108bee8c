/*
 * Opens, saves and closes documents, and keeps the list that leads from a document's objects to
 * its handle. Opening reads the file, or a copy of an embedded one, tries known passwords before
 * it asks, and enters the document in the list before listeners hear of it. Saving goes through
 * the host's table to save, which checks for changes by others, locks the file, writes it and then
 * moves the document onto what was written. closeDoc undoes it all in a fixed order and deletes
 * the record. The open documents, the passwords and the counts of saves are shared by the whole
 * process.
 */
#include "pellumo/api/file_holes.h"
#include "pellumo/core/errors.h"
#include "pellumo/core/notifications.h"
#include "pellumo/cos/changed_file.h"
#include "pellumo/cos/files.h"
#include "pellumo/cos/given_password.h"
#include "pellumo/cos/holes.h"
#include "pellumo/cos/safe_file.h"
#include "pellumo/model/attached_files.h"
#include "pellumo/model/changed_files.h"
#include "pellumo/model/document.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"
#include "pellumo/model/save_callbacks.h"
#include "pellumo/model/signed_saving.h"
#include "pellumo/script/limits.h"
#include "pellumo/script/script.h"
#include "pellumo/support/file_record.h"
#include "pellumo/support/path_record.h"
#include "pellumo/support/secret.h"
#include "pellumo/support/support.h"
#include "pellumo/support/temporary_files.h"
#include "system/evaluation_time.h"
#include "system/save_lock.h"

#include <algorithm>
#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

// The objects aren't closed here: closeDoc does that before it deletes the record, and
// requireOwnAnnotations before it raises.
PDDocRecord::~PDDocRecord()
{
    if (file)
        pellumo::support::closeFile(file);
}

namespace pellumo::model {
namespace {

// Every document between addDocument and closeDoc, by its objects. Being local, it is built at its
// first use, whatever the order in which other statics are set up.
std::unordered_map<CosDoc, PDDoc>& openDocuments()
{
    static std::unordered_map<CosDoc, PDDoc> documents;
    return documents;
}

std::string machinePath(FileSystem fileSystem, Path path)
{
    PlatformPath platformPath = nullptr;
    if (const std::int32_t error
        = support::acquirePlatformPath(fileSystem, path, "POSIXPath"_atom, &platformPath))
        raiseError(error);
    // The string has to be copied out before the platform path is released.
    const std::string result = support::getPlatformPathString(platformPath);
    support::releasePlatformPath(fileSystem, platformPath);
    return result;
}

bool isFileOf(PDDoc document, const std::filesystem::path& path)
{
    std::error_code error;
    // Compares the files, not their names, so a link or another spelling of the path counts as the
    // same. With the error code, a file that is missing gives false instead of an exception.
    return document->file && !document->file->path.remote
        && std::filesystem::equivalent(document->file->path.file, path, error);
}

// One that has opened a file. The viewer opens files again while it works, and copies of them that
// stand in other documents; the person isn't asked for each. It is forgotten with the first of the
// documents for which it may be needed.
struct KnownPassword {
    std::string file;
    support::Secret password;
    std::vector<PDDoc> users;
};

std::vector<KnownPassword>& passwords()
{
    // Isn't destroyed at exit, so it can still be used while other statics are being taken down.
    static auto& known = *new std::vector<KnownPassword>;
    return known;
}

std::vector<support::Secret> knownPasswords(const std::string& file)
{
    // A temporary file, or one that an open document has, is offered every known password. Any
    // other file gets those that were given for exactly its path.
    const bool isCopy = support::isTemporaryFile(file) // or one that was saved under a new name
        || std::ranges::any_of(
            openDocuments(), [&](const auto& open) { return isFileOf(open.second, file); });
    std::vector<support::Secret> known;
    for (const auto& [opened, password, users] : passwords())
        if (isCopy || opened == file)
            known.push_back(password);
    return known;
}

// Without a window it was opened for the others that are in use.
void keepPassword(PDDoc document, std::string file, const support::Secret& password, bool hasWindow)
{
    std::vector<PDDoc> users;
    // With A and B open, a password for C that is opened without a window is tied to A and B: it
    // goes when either closes, not when C does. With a window, or with no others open, it is tied
    // to the document itself.
    for (const auto& [objects, other] : openDocuments())
        if (!hasWindow && other != document && other->file && !(other->flags & isTemporaryFile))
            users.push_back(other);
    if (users.empty())
        users.push_back(document);
    passwords().push_back({std::move(file), password, std::move(users)});
}

void forgetPasswords(PDDoc closing)
{
    std::erase_if(passwords(), [closing](const KnownPassword& known) {
        return std::ranges::find(known.users, closing) != known.users.end();
    });
}

// Whoever has given the owner's password of a form owns what was made of it, too: copies, answers
// and the response file keep its encryption.
bool isOfKnownOwner(CosDoc objects)
{
    // The bytes in "O" are carried over by files that keep the encryption, so equal bytes show
    // that they belong together without knowing the password.
    const auto ownerOf = [](CosDoc each) {
        return bytesOf(entryOf(entryOf(cos::getTrailer(each), "Encrypt"_atom), internAtom("O")));
    };
    const std::string_view owner = ownerOf(objects);
    // A file that isn't encrypted has no such bytes. Without the first test, it would match every
    // other plain document.
    return !owner.empty() && std::ranges::any_of(openDocuments(), [&](const auto& open) {
        return (open.second->isOfKnownOwner || cos::isOpenedAsOwner(open.first))
            && ownerOf(open.first) == owner;
    });
}

HostFile openToRead(FileSystem fileSystem, Path path)
{
    HostFile file = nullptr;
    if (const std::int32_t error = support::openFile(fileSystem, path, fileOpenRead, &file))
        raiseError(error);
    return file;
}

// From here on the list holds the record, and closeDoc is what deletes it.
PDDoc addDocument(std::unique_ptr<PDDocRecord> document)
{
    const PDDoc added = document.release();
    openDocuments().emplace(added->cosDocument, added);
    return added;
}

// Where a save goes. A path from the caller is borrowed; without one, the document's own is
// fetched, which belongs to this object and is released with it. That is why it can't be copied.
struct Target {
    FileSystem fileSystem;
    Path path;
    bool isOwn = false; // the path was made here; the document stays in its file

    Target(PDDoc document, const SaveParams& params)
        : fileSystem{params.fileSystem}
        , path{params.path}
    {
        if (path)
            return;
        if (!document->file)
            raiseError(errBadParameter, "a new document can't be saved without a path");
        fileSystem = support::getFileFileSystem(document->file);
        path = support::getFilePath(document->file);
        isOwn = true;
    }
    Target(const Target&) = delete;
    ~Target()
    {
        if (isOwn)
            support::releasePath(fileSystem, path);
    }
};

bool isChangedSince(PDDoc document, const std::filesystem::path& path)
{
    // A copy written over the document's own file differs from what was opened, though nobody else
    // has touched it; its hash tells that case. Where no such copy was made the optional is empty
    // and differs from any hash, so the first test decides.
    return cos::isFileChanged(document->cosDocument, path)
        && document->hashOfCopyInPlace != hashOfFile(path);
}

// Several people may have the same file open: who saves last must not undo what the others did.
void requireUnchanged(PDDoc document, const std::string& path)
{
    // A file that isn't the document's own may be replaced, whatever has happened to it.
    if (isFileOf(document, path) && isChangedSince(document, path))
        raiseError(cos::errFileChanged);
}

// It would be lost with the next save there, and what it has now is.
void requireNoOtherDocument(PDDoc document, const std::string& path)
{
    if (isFileOf(document, path))
        return;
    // Two documents opened from one file pass the test above and may both save there;
    // requireUnchanged then looks after them.
    for (const auto& [objects, other] : openDocuments())
        if (isFileOf(other, path))
            raiseError(cos::errFileOfOpenDoc);
}

// Null for a file that the document doesn't come from: nobody else has it open.
std::unique_ptr<os::SaveLock> lockFileOf(PDDoc document, const std::string& path)
{
    if (!isFileOf(document, path))
        return nullptr;
    auto lock = std::make_unique<os::SaveLock>(path);
    if (!*lock)
        raiseError(errFileInUse);
    return lock;
}

void write(CosDoc document, const std::string& path, std::uint32_t flags)
{
    // Must live until the writing is over, and be prepared before it starts.
    SaveCallbacksAtWork callbacks{document, flags};
    callbacks.prepare();
    // A copy comes first, whatever else is asked. Full together with incremental appends, as does
    // neither of them.
    if (flags & SaveParams::copy)
        cos::saveCopy(document, path);
    else if ((flags & SaveParams::full) && !(flags & SaveParams::incremental))
        cos::saveWhole(document, path);
    else
        cos::saveIncrementally(document, path);
}

std::map<std::filesystem::path, int>& savesByFile()
{
    // Keyed by canonical path, so that adoptFile and timesSavedInto meet at the same entry however
    // the file was named.
    static std::map<std::filesystem::path, int> all;
    return all;
}

// The old file is gone from its path, or the document has moved to another one.
void adoptFile(PDDoc document, const Target& target, const std::string& path)
{
    std::error_code error;
    ++savesByFile()[std::filesystem::weakly_canonical(path, error)];
    // The new file is opened before the old one is let go. If it can't be opened, the error leaves
    // the document with the handle it had.
    const HostFile written = openToRead(target.fileSystem, target.path);
    if (const HostFile old = std::exchange(document->file, written))
        support::closeFile(old);
    // This drops isTemporaryFile as well, so closeDoc will leave the file where it is.
    document->flags = 0;
    document->hasQuietChanges = false;
    // Saved into its working copy, an embedded file goes back into its portfolio. Saved anywhere
    // else, the document stands on its own and loses the tie. putBack may raise an error; by then
    // the document already has its new file.
    if (document->attached && path == document->attached->copy())
        document->attached->putBack();
    else
        document->attached = nullptr;
}

// Whether its author, or who has signed it, has forbidden every change. What stands in its objects
// all the same, they got by being looked at. What is forbidden while it acts by itself, people may
// have done before.
bool isFinal(PDDoc document)
{
    // A result other than 0 means that the operation is refused. Both filling in and annotating
    // must be, so a signed form that people may still fill in isn't final.
    return !script::actsByItself(document)
        && (isDocCertified(document) || cos::isSigned(*document->cosDocument))
        && checkDocPermission(document, permissionForm, fillInOperation, nullptr) != 0
        && checkDocPermission(document, permissionAnnotation, createOperation, nullptr) != 0;
}

void writeFile(PDDoc document, const Target& target, const std::string& path, std::uint32_t flags)
{
    // Quiet changes count although docModified no longer shows them, or they would be missing from
    // the file without a word.
    const bool isChanged = !isFinal(document)
        && ((getDocFlags(document) & docModified) || document->hasQuietChanges);
    // With nothing to save, the bytes are taken over as they are. When that can't be done, the
    // file is written in the usual way.
    if (isChanged || !cos::saveUnchanged(document->cosDocument, path))
        write(document->cosDocument, path, flags);
    // A copy leaves the document with its file and its flags. If it was written over that very
    // file, its hash is noted, or the next save would take it for somebody else's change.
    if (!(flags & SaveParams::copy))
        adoptFile(document, target, path);
    else if (isFileOf(document, path))
        document->hashOfCopyInPlace = hashOfFile(path);
}

// The implementation of PDModel's entry.
void save(PDDoc document, SaveParams* params)
{
    // All that can be refused without a lock is checked first, so listeners aren't called for a
    // save that is bound to fail.
    const Target target{document, *params};
    const std::string path = machinePath(target.fileSystem, target.path);
    requireNoOtherDocument(document, path);
    // Who keeps others from the file while he writes it anew has taken over what they had put
    // there.
    const bool mustBeUnchanged
        = !(params->flags & SaveParams::full) || !os::SaveLock::isHeldHere(path);
    if (mustBeUnchanged)
        requireUnchanged(document, path);
    // An automatic save sends willSaveDoc, but neither asks whether the file may be written nor
    // tells that it was saved.
    const bool isAutomatic = params->flags & SaveParams::automatic;
    hostNotifications().send(HostNotification::willSaveDoc, document);
    // Who can't bring the document up to date for its file keeps the old one.
    if (const std::int32_t error = isAutomatic
            ? 0
            : hostNotifications().send(HostNotification::willWriteDoc, document, params))
        raiseError(error);
    // The lock comes after the listeners, who may take their time. Others could have written the
    // file meanwhile, hence the second check, which holds because nobody who respects the lock can
    // get in before the writing.
    auto lock = lockFileOf(document, path);
    if (lock && mustBeUnchanged)
        requireUnchanged(document, path);
    // With withoutFile, everything happens but the writing: checks, lock and notifications stay.
    if (!(params->flags & withoutFile))
        writeFile(document, target, path, params->flags);
    lock.reset(); // who listens may need a lock that others take before this one
    if (!isAutomatic)
        hostNotifications().send(HostNotification::didSaveDoc, document);
}

}

std::size_t hashOfFile(const std::filesystem::path& path)
{
    // The result depends on where the pieces end as well as on the bytes, and std::hash promises
    // equal values just within one run. So it is fit for comparing files now, not for storing.
    std::size_t hash = 0;
    cos::readInPieces(path, [&](std::string_view piece) {
        hash = hash * 31 + std::hash<std::string_view>{}(piece);
        return true;
    });
    return hash;
}

bool isChangedByOthers(const std::filesystem::path& file)
{
    bool isChanged = false;
    for (const auto& [objects, document] : openDocuments())
        if (isFileOf(document, file)) {
            // Several documents may come from the file. If one of them agrees with it, the change
            // came from that one and not from outside.
            if (!isChangedSince(document, file))
                return false;
            isChanged = true;
        }
    return isChanged;
}

int timesSavedInto(const std::filesystem::path& file)
{
    std::error_code error; // one that has gone meanwhile keeps a relative name otherwise
    const auto known = savesByFile().find(
        std::filesystem::weakly_canonical(std::filesystem::absolute(file, error), error));
    return known == savesByFile().end() ? 0 : known->second;
}

// Adds the signature behind the bytes that are there, since earlier signatures cover those and
// rewriting would break them. Without another path it goes into the document's own file.
bool saveSigned(
    PDDoc document, Path other, CosObj signature, std::size_t room, const cos::SignBytes& sign)
{
    const Target target{document, {.path = other}};
    const std::string path = machinePath(target.fileSystem, target.path);
    // Locked before the check, so that the file can't change between the two.
    const auto lock = lockFileOf(document, path);
    requireUnchanged(document, path);
    {
        SaveCallbacksAtWork callbacks{document->cosDocument, SaveParams::incremental};
        callbacks.prepare();
        // When it isn't signed, the document keeps its former file and flags, as adoptFile is not
        // reached.
        if (!cos::saveSigned(document->cosDocument, path, signature, room, sign))
            return false;
    }
    adoptFile(document, target, path);
    return true;
}

// Hundreds of pages may share one list of a million annotations. No file has so many of its own.
static void requireOwnAnnotations(PDDocRecord& document)
{
    // A shared list counts once for each page that has it: 500 pages with the same million
    // annotations make 500 million, far above this. What counts is the work of going through them
    // by page, not their size in the file.
    constexpr std::int64_t most = 5'000'000;
    std::int64_t count = 0;
    for (const CosObj page : document.pages.pages(document.cosDocument))
        count += lengthOf(entryOf(page, "Annots"_atom));
    if (count <= most)
        return;
    // The record's destructor closes just the file, so the objects have to go before the error is
    // raised.
    cos::closeDocument(document.cosDocument);
    raiseError(
        support::registerErrorString(0, "The pages hold too many annotations to be opened."));
}

static PDDoc open(
    Path path, FileSystem fileSystem, bool (*authorize)(PDDoc document), bool hasWindow)
{
    auto document = std::make_unique<PDDocRecord>();
    // Null for an ordinary path. For an embedded file, the path and the file system are exchanged
    // below for those of its copy, and all that follows works as for any file on disk.
    document->attached = AttachedFile::extract(path);
    const std::unique_ptr<PathRecord> copy{
        document->attached ? newPath(document->attached->copy()) : nullptr};
    if (copy) {
        fileSystem = support::getDefaultFileSystem();
        path = copy.get();
    }
    document->file = openToRead(fileSystem, path);
    const std::string file = machinePath(fileSystem, path);
    // Who passes no authorize gets no help from known passwords either.
    std::vector<support::Secret> known
        = authorize ? knownPasswords(file) : std::vector<support::Secret>{};
    std::optional<support::Secret> given{cos::givenPassword()};
    // Called again for each password that doesn't fit. Known ones are used up first, the latest
    // before the others; then the person is asked until one fits or authorize gives up.
    const auto askPassword = [&]() -> std::optional<std::string> {
        if (!known.empty()) {
            // Copied, since removing it from the vector would leave a reference hanging.
            const support::Secret next = known.back();
            known.pop_back();
            return next.text();
        }
        // unlockDoc takes a password just while this is set, that is, during the call of
        // authorize.
        document->isLocked = true;
        // What was tried last time must not pass for a new answer when authorize returns true
        // without having given one.
        document->password.reset();
        const bool goesOn = authorize && authorize(document.get());
        document->isLocked = false;
        given = std::exchange(document->password, std::nullopt);
        return goesOn && given ? std::optional{given->text()} : std::nullopt;
    };
    const cos::OpenResult result = cos::openFile(file, document->cosDocument, askPassword);
    // What is kept was typed and has opened the file. A known password that fits doesn't get here,
    // as it leaves `given` empty, so it isn't stored twice.
    if (result == cos::OpenResult::opened && given && !cos::givenPassword())
        keepPassword(document.get(), file, *given, hasWindow);
    if (result == cos::OpenResult::needsCertificate)
        raiseError(support::registerErrorString(
            0, "The file is encrypted for people with certain certificates, and can't be opened."));
    if (result != cos::OpenResult::opened)
        raiseError(result == cos::OpenResult::wrongPassword ? errNotPermitted : errUnreadableDoc);
    // Comes before the document enters the list, so one that is refused has been seen by nobody.
    requireOwnAnnotations(*document);
    // Who lets nobody be asked wants to see it as those will who get it.
    document->isOfKnownOwner = authorize && isOfKnownOwner(document->cosDocument);
    if (cos::hasHoles(document->cosDocument))
        document->flags |= docHasHoles;
    if (cos::hasLostFields(document->cosDocument))
        document->flags |= docLacksFields;
    // Must come before the notification: listeners may look the document up with docFromCosDoc.
    const PDDoc opened = addDocument(std::move(document));
    os::EvaluationTime::countAnew();
    hostNotifications().send(HostNotification::didOpenDoc, opened);
    return opened;
}

CosDoc openRevision(PDDoc document, std::string bytes)
{
    // The bytes are an earlier state of the document, most likely with its encryption. Nobody is
    // asked, and when no known password fits it stays closed.
    std::vector<support::Secret> known = document->file ? knownPasswords(document->file->path.file)
                                                        : std::vector<support::Secret>{};
    const auto askPassword = [&]() -> std::optional<std::string> {
        if (known.empty())
            return std::nullopt;
        const support::Secret next = known.back();
        known.pop_back();
        return next.text();
    };
    CosDoc opened = nullptr;
    // The result isn't entered among the open documents, so docFromCosDoc finds nothing for it.
    cos::openBytes(std::move(bytes), cos::pdfMark, opened, askPassword);
    return opened;
}

PDDoc openDocForWindow(Path path, FileSystem fileSystem, bool (*authorize)(PDDoc document))
{
    return open(path, fileSystem, authorize, true);
}

// Files are repaired as they are read, asked or not.
PDDoc openDoc(Path path, FileSystem fileSystem, bool (*authorize)(PDDoc document), bool)
{
    // Has to come before the opening, as it applies to the document that is opened next.
    script::countRunsOfNextDocument();
    const PDDoc opened = open(path, fileSystem, authorize, false);
    hostNotifications().send(HostNotification::didOpenWithoutWindow, opened);
    return opened;
}

// Called from within authorize. True means that the password was taken to be tried, not that it is
// right; open finds that out afterwards and asks again if need be.
bool unlockDoc(PDDoc document, std::string_view password)
{
    if (document->isLocked)
        document->password.emplace(password);
    return document->isLocked;
}

// Has no file, and no page tree either; createDoc adds that. It can't be saved without a path
// until it has been saved to one.
PDDoc newScratchDoc()
{
    auto document = std::make_unique<PDDocRecord>();
    document->cosDocument = cos::newDocument();
    return addDocument(std::move(document));
}

PDDoc createDoc()
{
    const PDDoc document = newScratchDoc();
    const CosDoc objects = document->cosDocument;
    // The least that makes a valid page tree: no kids and a count of 0. It is an object of its own
    // because the catalog has to refer to it.
    const CosObj pages = cos::newDictionary(objects, true, 3);
    cos::putDictEntry(pages, "Type"_atom, cos::newName(objects, false, "Pages"_atom));
    cos::putDictEntry(pages, "Kids"_atom, cos::newArray(objects, false, 1));
    cos::putDictEntry(pages, "Count"_atom, cos::newInteger(objects, false, 0));
    const CosObj catalog = cos::getDocRoot(objects);
    cos::putDictEntry(catalog, "Type"_atom, cos::newName(objects, false, "Catalog"_atom));
    cos::putDictEntry(catalog, "Pages"_atom, pages);
    return document;
}

void closeDoc(PDDoc document)
{
    // Listeners come first, while the document can still be found and read. Then it leaves the
    // list, which needs the key that its objects provide, and those are closed near the end.
    hostNotifications().send(HostNotification::willCloseDoc, document);
    coreToolNotifications().send(CoreToolNotification::didCloseDoc, document);
    hostNotifications().send(HostNotification::docGoesAway, document);
    script::closeContext(document);
    openDocuments().erase(document->cosDocument);
    forgetPasswords(document);
    forgetPortfolio(document);
    // The path is taken from the open file, so this has to happen before the record goes.
    if (document->file && document->flags & isTemporaryFile) {
        const std::unique_ptr<PathRecord> path{support::getFilePath(document->file)};
        support::removeFile(support::getFileFileSystem(document->file), path.get());
    }
    // Others may still hold these pages. They are emptied, not freed, and keep their count of
    // references, so a late release works and a late read finds null.
    for (const auto& [dictionary, page] : document->heldPages)
        *page = {nullptr, cos::getNullObject(), page->references};
    cos::closeDocument(document->cosDocument);
    delete document;
}

void installSaving(TableBuilder<PDModelTable>& table)
{
    table.set(PDModel.saveWithParams, save);
}

// Goes through the table instead of calling save directly, so that a routine which has been put in
// its place there is used by our own callers as well.
void saveWithParams(PDDoc document, SaveParams* params)
{
    using Entry = decltype(PDModel.saveWithParams);
    const HostTable table = findTable(PDModelTable::name, 0);
    reinterpret_cast<Entry::Routine>(table[Entry::number])(document, params);
}

void saveDocWithParams(PDDoc document, const SaveCopyParams* copy)
{
    SaveParams params;
    // The document stays with its own file, and its changes still count as unsaved there.
    params.flags = SaveParams::full | SaveParams::copy;
    params.path = copy->path;
    params.fileSystem = copy->fileSystem;
    saveWithParams(document, &params);
}

void saveDoc(PDDoc document, std::uint16_t flags, Path path, FileSystem fileSystem)
{
    SaveParams params{.flags = flags, .path = path, .fileSystem = fileSystem};
    saveWithParams(document, &params);
}

// The major version counts in the comparison: asked for 6, a file of 1.4 becomes 1.6, while one of
// 2.0 is left alone.
void setDocMinorVersion(PDDoc document, std::int32_t minor)
{
    // A file of a later version stays one.
    if (const cos::PdfVersion wanted{1, minor}; cos::getVersion(document->cosDocument) < wanted)
        cos::setVersion(document->cosDocument, wanted);
}

std::int32_t getDocId(PDDoc document, std::int32_t part, void* buffer, std::int32_t size)
{
    const cos::DocumentId id = cos::getDocumentId(document->cosDocument);
    constexpr std::int32_t firstFormer = 3;
    // 0 is the permanent part, 1 the changing one and 2 that of a copy. From 3 on come the former
    // ones, so 4 is the second of them; beyond the last the result is empty.
    std::string bytes = part == 0 ? id.permanent : part == 1 ? id.changing : id.ofCopy;
    if (part >= firstFormer) {
        const auto former = static_cast<std::size_t>(part - firstFormer);
        bytes = former < id.former.size() ? id.former[former] : std::string{};
    }
    if (buffer && size > 0)
        bytes.copy(static_cast<char*>(buffer), static_cast<std::size_t>(size));
    // The full length, even when the buffer took less, so a call without a buffer tells how much
    // room is needed. The bytes are binary and get no terminating zero.
    return static_cast<std::int32_t>(bytes.size());
}

CosDoc getCosDoc(PDDoc document)
{
    return document->cosDocument;
}

PDDoc docFromCosDoc(CosDoc document)
{
    const auto found = openDocuments().find(document);
    return found == openDocuments().end() ? nullptr : found->second;
}

HostFile getDocFile(PDDoc document)
{
    return document->file;
}

bool isInTemporaryFile(PDDoc document)
{
    // A document out of a portfolio works on a temporary copy, which says nothing about where it
    // belongs. What counts is the file of the outermost document.
    while (const PDDoc whole = getParentDocument(document))
        document = whole;
    return document->file && support::isTemporaryFile(document->file->path.file);
}

// Nothing is still on its way: documents are opened when their files are whole.
std::uint32_t getDocFileState(HostFile)
{
    return 0;
}

bool getFileInfoForPath(FileSystem fileSystem, Path path, FileInfo* info)
{
    return support::getFileInfo(fileSystem, path, info) == 0;
}

std::uint32_t getDocFlags(PDDoc document)
{
    // The objects know best whether they have changed, so docModified is asked of them each time
    // and isn't stored in the flags.
    const bool isModified = cos::isDocDirty(document->cosDocument);
    return document->flags | (isModified ? std::uint32_t{docModified} : 0);
}

void setDocFlags(PDDoc document, std::uint32_t flags)
{
    if (flags & docModified)
        cos::setDocDirty(document->cosDocument, true);
    document->flags |= flags & ~docModified;
}

// Who clears docModified alone wants nobody to be asked about the changes. Who puts back all flags
// has made none that count.
void clearDocFlags(PDDoc document, std::uint32_t flags)
{
    // Must be worked out before the state is cleared below. Once set, it stays until a save adopts
    // the file, however often the flag is cleared again.
    document->hasQuietChanges |= flags == docModified && (getDocFlags(document) & docModified);
    if (flags & docModified)
        cos::setDocDirty(document->cosDocument, false);
    document->flags &= ~flags;
}

void setDocInfo(PDDoc document, const char* key, const char* text, std::int32_t length)
{
    const CosDoc objects = document->cosDocument;
    const CosObj trailer = cos::getTrailer(objects);
    CosObj info = entryOf(trailer, "Info"_atom);
    if (!isDictionary(info)) {
        info = cos::newDictionary(objects, true, 4);
        cos::putDictEntry(trailer, "Info"_atom, info);
    }
    // An empty or missing text takes the entry away.
    if (text && length > 0)
        cos::putDictEntryString(info, key, cos::newString(objects, false, text, length));
    else
        cos::removeDictEntry(info, internAtom(key));
}

std::int32_t getInfoString(PDDoc document, const char* key, char* buffer, std::int32_t size)
{
    const CosObj info = entryOf(cos::getTrailer(document->cosDocument), "Info"_atom);
    const CosObj text = entryOf(info, internAtom(key));
    const std::string_view bytes = isKind(text, CosKind::string) ? bytesOf(text) : "";
    // Cuts the text to fit and always leaves room for the zero: "Annual report" in a buffer of 8
    // gives "Annual " and returns 13. A size of 0 just asks for the length, and the buffer may
    // then be null.
    if (size > 0)
        buffer[bytes.copy(buffer, static_cast<std::size_t>(size) - 1)] = '\0';
    return static_cast<std::int32_t>(bytes.size());
}

bool isDocCertified(PDDoc document)
{
    const CosObj root = entryOf(cos::getTrailer(document->cosDocument), "Root"_atom);
    // Goes by the entry alone and doesn't verify the signature behind it.
    return isDictionary(entryOf(entryOf(root, "Perms"_atom), "DocMDP"_atom));
}

// Documents are read whole, so that the form is there from the start.
void prepareFormAccess(PDDoc) { }

bool isCollectionValid(CosObj collection)
{
    return isDictionary(collection);
}

std::int32_t getHostEncoding()
{
    constexpr std::int32_t roman = 0;
    return roman;
}

}
