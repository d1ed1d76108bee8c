/*
 * Prints by writing a PDF file. `printViewDocWithParams` checks permission, settles pending edits,
 * finds the file's name, runs the document's scripts for printing and writes the pages that
 * `paintPages` puts together. Pages may take their content from a provider or from whoever has
 * other pages for paper. `requestPrint` gets there through the table, so a replaced entry is used,
 * while `printViewDoc` calls it directly.
 */
#include "pellumo/core/errors.h"
#include "pellumo/core/tables.h"
#include "pellumo/fonts/counted.h"
#include "pellumo/graphics/printer.h"
#include "pellumo/model/model.h"
#include "pellumo/script/script.h"
#include "pellumo/security/opening_changes.h"
#include "pellumo/support/file_errors.h"
#include "pellumo/support/path_record.h"
#include "pellumo/support/support.h"
#include "pellumo/ui/authoring/edit_mode.h"
#include "pellumo/ui/data_sets.h"
#include "pellumo/ui/ui.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/edit_pause.h"
#include "pellumo/view/opening.h"
#include "pellumo/view/page_content.h"
#include "pellumo/view/records.h"
#include "pellumo/view/saving.h"
#include "pellumo/view/view.h"
#include "system/replacement.h"

#include <algorithm>
#include <cerrno>
#include <memory>
#include <span>

// What would go to a printer becomes a PDF file.

namespace pellumo::view {
namespace {

// Gathers the ink in a list of its own and hands it over only on success, so a refusal leaves
// `printed` as it was. `further` is 0 for the page itself and counts from 1 for the extra sheets
// after the last page.
bool drawForPaper(
    const PaperPages& paper, PDPage page, std::int32_t further, graphics::PrintedPage& printed)
{
    std::vector<graphics::Kept<graphics::Ink>> content;
    const PageFrame frame{{}, model::getCropBox(page), model::getPageRotate(page)};
    const fonts::Counted<graphics::PortRecord> port{new graphics::PortRecord{
        [&](graphics::Kept<graphics::Ink> ink) { content.push_back(std::move(ink)); },
        pageToPort(frame, 1)}};
    if (!callOut(
            [&] { return paper.draw(page, further, port.get(), &frame.crop, paper.clientData); }))
        return false;
    printed.content = std::move(content);
    return true;
}

// With all that whoever has other pages for paper wants to stand there in place of the page's own.
void prepareForPaper(const PaperPages& paper, PDPage page, graphics::PrintedPage& printed)
{
    // After a refusal the page keeps its own content, and its annotations are not asked about.
    if (!drawForPaper(paper, page, 0, printed))
        return;
    for (std::int32_t i = 0; i < model::getPageAnnotCount(page); ++i) {
        const PDAnnot annotation = model::getPageAnnot(page, i);
        const FixedRect own = model::getAnnotRect(annotation);
        // Starts as the annotation's own rectangle, which `place` may change. False is noted as an
        // entry without a rectangle and a changed one as an entry with it; one left unchanged
        // needs no entry.
        FixedRect rect = own;
        if (!callOut([&] { return paper.place(annotation, &rect, paper.clientData); }))
            printed.annotations.emplace_back(model::getAnnotCosObj(annotation), std::nullopt);
        else if (rect != own)
            printed.annotations.emplace_back(model::getAnnotCosObj(annotation), rect);
    }
}

graphics::PrintedPage preparePage(PDDoc document, std::int32_t index)
{
    PDPage page = model::acquirePage(document, index);
    graphics::PrintedPage printed{
        .index = index, .unit = model::getPageUserUnit(page), .content = {}};
    // A provider for the page comes before pages for paper. With neither, `content` stays unset.
    if (const PageContentProvider* const provider = findPageContentProvider(page)) {
        // Set before drawing, so that a provider that draws nothing still yields content, though
        // empty, and not a page without any.
        printed.content.emplace();
        const PageFrame frame{{}, model::getCropBox(page), model::getPageRotate(page)};
        drawPageContent(*provider, page, frame.crop, pageToPort(frame, 1),
            PageContentProvider::onPaper,
            [&](graphics::Kept<graphics::Ink> ink) { printed.content->push_back(std::move(ink)); });
    } else if (const PaperPages* const paper = findPaperPages(document)) {
        prepareForPaper(*paper, page, printed);
    }
    model::releasePage(page);
    return printed;
}

void addFurtherPages(const PaperPages& paper, std::vector<graphics::PrintedPage>& pages)
{
    const std::int32_t last = model::getPageCount(paper.document) - 1;
    // The further sheets follow the document's last page and are left out when that is not
    // printed. Of ten pages, printing 2 to 5 adds none, while 2 to 9 does.
    if (pages.empty() || pages.back().index != last)
        return;
    const PDPage page = model::acquirePage(paper.document, last);
    for (std::int32_t further = 1; further <= paper.furtherPages; ++further) {
        graphics::PrintedPage printed{
            .index = last, .unit = pages.back().unit, .hasContentAlone = true};
        // A sheet that is refused is skipped, and the next is still tried.
        if (drawForPaper(paper, page, further, printed))
            pages.push_back(std::move(printed));
    }
    model::releasePage(page);
}

std::string paintPages(PDDoc document, std::span<const std::int32_t> pages)
{
    std::vector<graphics::PrintedPage> prepared;
    for (const std::int32_t page : pages)
        prepared.push_back(preparePage(document, page));
    if (const PaperPages* const paper = findPaperPages(document))
        addFurtherPages(*paper, prepared);
    return graphics::paintPDF(model::getCosDoc(document), prepared);
}

// Empty when the person cancels.
std::string askForFile()
{
    FileDialogRecord dialog;
    dialog.flags = FileDialogRecord::showFilters;
    FileSystem fileSystem = nullptr;
    Path path = nullptr;
    if (!ui::saveFileDialog(&dialog, &fileSystem, &path, nullptr))
        return {};
    char* const name = support::getPathString(fileSystem, path, nullptr);
    // A path that has no text gives an empty name, which the caller treats like cancelling.
    const std::string file = name ? name : "";
    support::freeMemory(name);
    support::releasePath(fileSystem, path);
    return file;
}

void writeFile(const std::string& name, const std::string& bytes)
{
    const auto file = os::Replacement::begin(name);
    // The first step that fails ends the chain, so `errno` is still that step's when it is read.
    if (!file || !file->append(bytes) || !file->commit())
        raiseError(saveErrorFrom(errno));
}

// Pairs the script before printing with the one after it. Once the first has run, the second runs
// on whatever way the function is left, by return or by error.
class PrintScripts {
public:
    explicit PrintScripts(ViewDoc document)
        : document_{document}
    {
        script::performWillPrintAction(document);
    }
    ~PrintScripts() { script::performDidPrintAction(document_); }
    PrintScripts(const PrintScripts&) = delete;

private:
    ViewDoc document_;
};

}

void printViewDocWithParams(ViewDoc document, PrintParams* params)
{
    PDDoc shown = getPDFDocument(document);
    if (!shown)
        raiseError(errBadParameter);
    if (model::checkDocPermission(shown, permissionDocument, printOperation, nullptr) != 0)
        raiseError(errNotPermitted);
    CallScope scope;
    // A refusal is no error: the function returns and `isPrinted` stays as it was.
    if (!ui::wantsToPrint(shown))
        return;
    const EditPause pause{document};
    ui::finishPendingWork(document);
    clearSelection(document, true); // what is being edited counts
    const std::string file = params->file ? params->file : askForFile();
    if (file.empty())
        return;
    const std::unique_ptr<PathRecord> path{newPath(file)};
    // A file that is open in a window must not be written over. The null file system means the
    // default one.
    if (findShownFile(path.get(), nullptr))
        raiseError(errFileInUse);
    if (ui::wouldLoseAnswers(nullptr, file))
        raiseError(errFileHasAnswers);
    // A button of the form may have set this off, and said that it reads a file.
    if (!params->file && !mayReplace(nullptr, path->file))
        return;
    // What the form's scripts mark on the pages for paper is taken back whatever becomes of it.
    const security::PrintedForm form{document};
    // Declared after `form` and therefore destroyed before it: the closing script still runs
    // before the form's marks are taken back.
    const PrintScripts scripts{document};
    // The script that has just run may have closed the document, so it is looked up again.
    if (shown = getPDFDocument(document); !shown)
        return;
    security::PrintedForm::noteChangesOnPaper(shown);
    // Counted after the script, which may have changed the pages. Of ten pages, a last page of -1
    // or 20 means 9, and a first page of 12 leaves the list empty and raises the error below.
    const std::int32_t end = model::getPageCount(shown) - 1;
    const std::int32_t last = params->lastPage < 0 ? end : std::min(params->lastPage, end);
    std::vector<std::int32_t> pages;
    for (std::int32_t page = std::max(params->firstPage, 0); page <= last; ++page)
        pages.push_back(page);
    if (pages.empty())
        raiseError(errBadParameter, "there are no such pages");
    writeFile(file, paintPages(shown, pages));
    // Reached only when the file has been written, so an early return or an error leaves it
    // untouched.
    params->isPrinted = true;
    notify(hostNotifications(), HostNotification::didPrint, document);
}

void printViewDoc(ViewDoc document)
{
    PrintParams params;
    printViewDocWithParams(document, &params);
}

void requestPrint(ViewDoc document, PrintParams& params)
{
    const CallScope scope;
    const EditPause pause{document};
    // A form may look at its values before it lets them be printed.
    ui::finishPendingWork(document);
    clearSelection(document, true);
    // Lasts for the whole call, so it also covers an entry that has been replaced.
    const security::PrintedForm form{document};
    using Entry = decltype(PeluView.printViewDocWithParams);
    const HostTable table = findTable(PeluViewTable::name, 0);
    // The outcome comes back in `params`, where the entry of this file sets `isPrinted`.
    reinterpret_cast<Entry::Routine>(table[Entry::number])(document, &params);
}

}
