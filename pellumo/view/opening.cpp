/*
 * Brings a file to a window, or finds the window that shows it already. `openFile` sets limits and
 * calls the table's entry, which is `openDocWithParams` unless it has been replaced; that one
 * opens the document, asks for a password through `unlock`, shows remarks on damage and
 * signatures, and makes the window. `openDocFromFile` wraps `openFile` for callers that expect
 * null instead of most errors. `addOpeningEntries` puts these routines into the table.
 */
#include "pellumo/view/opening.h"

#include "pellumo/api/file_holes.h"
#include "pellumo/api/layout_time.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/files.h"
#include "pellumo/cos/holes.h"
#include "pellumo/fonts/lost_fonts.h"
#include "pellumo/model/attached_files.h"
#include "pellumo/model/collections.h"
#include "pellumo/model/file_specs.h"
#include "pellumo/model/model.h"
#include "pellumo/security/signature_remarks.h"
#include "pellumo/support/path_record.h"
#include "pellumo/support/support.h"
#include "pellumo/text/text.h"
#include "pellumo/text/text_record.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/ui.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/view.h"
#include "system/work_limit.h"

#include <new>

namespace pellumo::view {

// Goes through the open documents until one matches, passing over those that are closing or have
// no file. A document matches when it was opened from this very path, or when its file system says
// that both paths lead to the same item. A null file system stands for the default one.
ViewDoc findShownFile(Path path, FileSystem fileSystem)
{
    struct Search {
        Path path;
        FileSystem fileSystem;
        ViewDoc found = nullptr;
    } search{path, fileSystem ? fileSystem : support::getDefaultFileSystem()};
    enumViewDocs(
        [](ViewDoc document, void* clientData) {
            auto& search = *static_cast<Search*>(clientData);
            const HostFile file = model::getDocFile(getPDFDocument(document));
            if (!file || isViewDocDead(document))
                return true;
            if (model::isOpenedFrom(getPDFDocument(document), search.path)) {
                search.found = document;
                return false;
            }
            const FileSystem own = support::getFileFileSystem(file);
            const Path shown = support::getFilePath(file);
            // Two file systems count as alike when they share the comparing routine; otherwise one
            // could not make sense of the other's path.
            if (own->isSameItem && own->isSameItem == search.fileSystem->isSameItem
                && own->isSameItem(shown, search.path))
                search.found = document;
            // The path came from the document's own file system and goes back to that one, found
            // or not.
            support::releasePath(own, shown);
            return !search.found;
        },
        &search);
    return search.found;
}

// Gives a quoted name, for instance "bill.pdf", and for a file inside another document also its
// first cell, as in "bill.pdf" (Ann).
std::string describeFile(PDDoc document)
{
    const PDFileSpec file = model::getParentFile(document);
    if (!file && !model::getDocFile(document))
        return "a document without a file";
    if (!file) {
        const Path path = support::getFilePath(model::getDocFile(document));
        // Takes over the path, so that it is freed on return.
        const std::unique_ptr<PathRecord> held{path};
        return '"' + path->file.filename().string() + '"';
    }
    const std::unique_ptr<HostTextRecord, decltype(&text::destroyText)> name{
        text::newText(), text::destroyText};
    model::getFileSpecText(file, name.get());
    std::string description = '"' + utf8Of(name.get()) + '"';
    // The columns belong to the document that contains the file. Without columns, or with an empty
    // first cell, the name stands alone.
    if (const auto columns = model::shownColumns(model::getParentDocument(document));
        !columns.empty())
        if (const std::string first = model::cellText({{}, file}, columns.front()); !first.empty())
            description += " (" + first + ")";
    return description;
}

namespace {

// Makes one attempt: it asks once and tries the answer. False when no question is set, when there
// is no answer, or when the password is wrong. An empty password is still an answer and is tried.
bool unlock(PDDoc document)
{
    const auto& ask = documentPasswordQuestion();
    const std::optional<std::string> password = ask ? ask(describeFile(document)) : std::nullopt;
    return password && model::unlockDoc(document, *password);
}

ViewDoc openDocWithParams(Path path, FileSystem fileSystem, HostText title, OpenDocParams*)
{
    if (!path)
        raiseError(errBadParameter);
    // A file that is shown already is not opened a second time; its document is handed to
    // `openDocWindow` again.
    if (const ViewDoc shown = findShownFile(path, fileSystem))
        return openDocWindow(getPDFDocument(shown), title);
    const PDDoc opened = model::openDocForWindow(path, fileSystem, unlock);
    // An error while fonts are replaced is dropped here, so it does not keep the document from
    // opening.
    if (opened && (model::getDocFlags(opened) & docHasHoles))
        catchError([&] { fonts::replaceLostFonts(model::getCosDoc(opened)); });
    // At most one of these three remarks appears, the gravest first: a missing end hides the one
    // on holes, and that hides the one on lost fields. The remark on vast objects is independent
    // and may follow.
    if (opened && cos::isFileIncomplete(model::getCosDoc(opened)))
        ui::showRemark("The end of this file is missing. What it shows may be older than what was "
                       "saved last.");
    else if (opened && (model::getDocFlags(opened) & docHasHoles))
        ui::showRemark(
            "A piece in the middle of this file is missing or damaged, and with it what stood "
            "there. Get the file again, if you can.");
    else if (opened && (model::getDocFlags(opened) & docLacksFields))
        ui::showRemark("This form lacks fields that its pages show, with their answers, as another "
                       "program leaves it that takes pages out of a form or joins several. Use the "
                       "form itself, if you can.");
    if (opened && cos::hasVastObjects(model::getCosDoc(opened)))
        ui::showRemark("This file holds packed data that is too large to unpack. It can neither be "
                       "saved nor printed. What you fill in can only be exported.");
    if (opened)
        for (const std::string& remark : security::remarksOnSignatures(opened))
            ui::showRemark(remark);
    ViewDoc shown = nullptr;
    // Until the window exists the document belongs to this function. If the window fails, the
    // document is closed here before the error goes on.
    if (const std::int32_t error = catchError([&] { shown = openDocWindow(opened, title); })) {
        if (opened)
            model::closeDoc(opened);
        raiseError(error);
    }
    return shown;
}

ViewDoc openDocFromFile(Path path, FileSystem fileSystem, HostText title)
{
    ViewDoc opened = nullptr;
    // Other errors end here and leave `opened` null.
    const std::int32_t error = catchError([&] { opened = openFile(path, fileSystem, title); });
    // With null its caller would take a file that asks for too much for a damaged one, and one that
    // comes when too many are open.
    if (error == errOutOfMemory || error == errTakesTooLong || error == errFileOpen)
        raiseError(error);
    // A script may have closed the document while it was opening, and the caller must not get a
    // dead one.
    return isViewDocDead(opened) ? nullptr : opened;
}

// On true the caller owns the text in `kind`. An empty kind is freed and set to null, so the
// caller has nothing to free.
bool getFileKindText(FileSystem fileSystem, Path path, char** kind)
{
    char* name = nullptr;
    ui::splitFileName(fileSystem, path, nullptr, &name, kind);
    support::freeMemory(name);
    if (**kind)
        return true;
    support::freeMemory(std::exchange(*kind, nullptr));
    return false;
}

}

ViewDoc openFile(Path path, FileSystem fileSystem, HostText title)
{
    const CallScope documentsStay; // which their scripts may close while they are being filled
    // Made before the call, so that the limit covers all that opening sets off, handlers included.
    const os::WorkLimit limit;
    using Entry = decltype(PeluView.openDocWithParams);
    const HostTable table = findTable(PeluViewTable::name, 0);
    ViewDoc opened = nullptr;
    try {
        // The table holds untyped routines; the entry supplies both the number and the type to
        // cast back to.
        opened = reinterpret_cast<Entry::Routine>(table[Entry::number])(
            path, fileSystem, title, nullptr);
    } catch (const std::bad_alloc&) {
        // Becomes an error of the host, which `openDocFromFile` can tell from a damaged file.
        raiseError(errOutOfMemory);
    }
    // A handler that ran out of memory has ended, and the document goes on without its work.
    if (limit.isPassed()) {
        // The document is open but incomplete, so it is closed before the error says whether time
        // or memory ran out.
        closeDoc(opened);
        raiseError(limit.isTimeUp() ? errTakesTooLong : errOutOfMemory);
    }
    return opened;
}

PasswordQuestion& documentPasswordQuestion()
{
    static PasswordQuestion question;
    return question;
}

void addOpeningEntries(TableBuilder<PeluViewTable>& table)
{
    table.set(PeluView.authorizeDoc, unlock);
    table.set(PeluView.openDocWithParams, openDocWithParams);
    table.set(PeluView.openDocFromFile, openDocFromFile);
    table.set(PeluView.openFileAsViewDoc,
        [](Path path, FileSystem fileSystem, HostText title, OpenDocParams*) {
            return openDocFromFile(path, fileSystem, title);
        });
    table.set(PeluView.getFileKindText, getFileKindText);
    // Nobody is asked to save here, either way.
    table.set(PeluView.closeViewDoc, [](ViewDoc document, bool) { closeDoc(document); });
    // This host has no handlers of its own.
    table.set(PeluView.enumOpenFilters, [](bool (*)(const FileFilter*, void*), void*) {});
    table.set(PeluView.enumConversionHandlers, [](bool (*)(ConversionHandler*, void*), void*) {});
    table.set(
        PeluView.convertFile, [](std::uint32_t, FileSystem, Path) -> PDDoc { return nullptr; });
    // Needs no list of handlers, for the caller brings the handler along.
    table.set(PeluView.convertFileWithHandler,
        [](ConversionHandler* handler, std::uint32_t flags, FileSystem fileSystem, Path path) {
            return handler->convert(flags, fileSystem, path);
        });
}

}
