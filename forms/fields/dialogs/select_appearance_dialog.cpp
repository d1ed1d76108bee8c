/*
 * Lets the person choose a page of a PDF file and turns it into a form XObject in the destination
 * document. The list has one row per page, as high as the list itself, so it works as a page
 * viewer: drawing or choosing a row makes its page the current one. showFile takes over a newly
 * opened file and turnTo keeps the page number and the counter in step. The dialog object owns the
 * open document, so makeForm can still read the page after the dialog has closed. The exported
 * entries at the end offer the same dialog to other callers.
 */
#include "forms/fields/dialogs/dialogs.h"

#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/appearance/content/page_forms.h"
#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/dialogkit/dialog.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/dialogkit/toolkit_items.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/exported_entries.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/file_dialogs.h"
#include "forms/util/strings/numbers.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <memory>
#include <numeric>

namespace {

constexpr const char* appearancePrefs = "Appearance";

// Runs inside the destructor of OpenDocument, which must not throw, so a host error while closing
// is caught here.
struct CloseDocument {
    void operator()(PDDoc document) const
    {
        tryHost([&] { PDModel.closeDoc(document); });
    }
};
using OpenDocument = std::unique_ptr<std::remove_pointer_t<PDDoc>, CloseDocument>;

// Null when it can't be opened.
OpenDocument openFile(const CAS::Path& path)
{
    OpenDocument document;
    tryHost([&] {
        // A folder has a path but is no file, so the documents folder that initItems falls back to
        // gives null here.
        if (path.hasPath() && path.isFile())
            document.reset(PDModel.openDoc(path.handle(), path.fileSystem(),
                hostCallback<[](PDDoc locked) { return PeluView.authorizeDoc(locked); }>(), true));
    });
    return document;
}

// Upright, as large as fits, and a little above and left of the middle.
void drawPageInto(DrawContext context, PDPage page, const DeviceRect& cell)
{
    const FixedRect box = PDModel.getCropBox(page);
    const int rotation = PDModel.getPageRotate(page);
    // At 90 or 270 degrees the page's width and height change places on screen.
    const bool liesOnItsSide = rotation % 180 != 0;
    const double width = liesOnItsSide ? heightOf(box) : widthOf(box);
    const double height = liesOnItsSide ? widthOf(box) : heightOf(box);
    // An empty crop box would divide by zero below.
    if (width == 0 || height == 0)
        return;
    // The smaller ratio makes both sides fit: 600 by 800 in a cell of 300 by 200 gives min(0.5,
    // 0.25), so the page is drawn 150 by 200.
    const Fixed scale = PeluSupport.floatToFixed(
        fixedOne * std::min((cell.right - cell.left) / width, (cell.bottom - cell.top) / height));

    // The order matters: the page's middle goes to the origin, so that turning and scaling happen
    // around it, and then to its place in the cell. The vertical scale is negative because page
    // coordinates grow upwards and those of the cell downwards.
    FixedMatrix matrix{fixedOne, 0, 0, fixedOne, 0, 0};
    TranslateFixedMatrix(
        matrix, -std::midpoint(box.left, box.right), -std::midpoint(box.bottom, box.top));
    RotateFixedMatrix(matrix, (360 - rotation) % 360);
    ScaleFixedMatrix(matrix, scale, -scale);
    // Halving after the change to fixed point keeps half units: edges at 0 and 201 give 98.5.
    TranslateFixedMatrix(matrix, fixedFromInt(cell.left + cell.right - 4) / 2,
        fixedFromInt(cell.top + cell.bottom - 4) / 2);
    PeluViewUserInterface.drawPage(context, page, cell, matrix);
}

class CSelAppearKWTDialog : public CPeluKWTDialog {
public:
    explicit CSelAppearKWTDialog(HostText title)
        : title_(CAS::Text::fromTextHandle(title))
    {
    }

    void initItems() override;
    void notify(Notifier notifier) override;
    bool validate() override;
    void onDestroy() override { }

    CosObj makeForm(CosDoc destination) const; // the null object when that fails

private:
    static void drawCell(ListEntry row, DrawContext context, KWTRect cell, void* self);
    void showFile(CAS::Path path, OpenDocument document);
    void turnTo(std::int32_t page);
    void browse();

    const CAS::Text title_;
    CAS::Path path_;
    OpenDocument document_;
    std::int32_t pageCount_ = 0;
    // Counted from 0. The stored preference may put it out of range until showFile limits it.
    std::int32_t currentPage_ = 0;
};

void CSelAppearKWTDialog::initItems()
{
    const CUITMultiColumnListView list{item("list"_id)};
    const KWTRect bounds = UITCORE.getItemBounds(list);
    const std::int32_t column = UITCORE.addListColumn(list, u"", bounds.right - bounds.left - 4);
    // A row fills the whole list, so one page shows at a time.
    UITCORE.setListRowHeight(list, bounds.bottom - bounds.top);
    UITCORE.setListCellDrawer(list, column, hostCallback<drawCell>(), this);
    if (!title_.isEmpty())
        SetDialogTextFromText(dialog(), title_.handle());

    constexpr std::int32_t ofUser = 0, documentsFolder = 4;
    const HostMemory<char> remembered{PeluView.getStringPref(appearancePrefs, "File")};
    CAS::Path path;
    // The remembered file comes first, then the user's documents folder, then the root. A host
    // error ends the search without stopping the dialog.
    tryHost([&] {
        if (remembered && *remembered)
            path.fromString(remembered.get(), CAS::PathSyntax::platform);
        else if (path.fromHostFolder(ofUser, documentsFolder, false) != 0)
            path.fromString("/", CAS::PathSyntax::platform);
    });
    // Must be set before showFile, which fits it to the number of pages.
    currentPage_ = PeluView.getIntPref(appearancePrefs, "Page", 0);
    showFile(path, openFile(path));
}

void CSelAppearKWTDialog::showFile(CAS::Path path, OpenDocument document)
{
    path_ = std::move(path);
    // Closes the file shown before, if there was one.
    document_ = std::move(document);
    pageCount_ = document_ ? PDModel.getPageCount(document_.get()) : 0;
    SetItemTextFromText(item("edit"_id),
        document_ ? path_.getNameAsText(CAS::PathName::display).handle() : nullptr);

    const DialogItem list = item("list"_id);
    UITCORE.removeAllRows(list);
    for (std::int32_t i = 0; i < pageCount_; ++i)
        UITCORE.newEntry(list);
    // A remembered page 7 in a file of 3 pages becomes 2. Without pages the upper limit is -1, and
    // max brings it back to 0. After browsing, the same page number is kept where the new file has
    // it.
    turnTo(std::max(0, std::min(currentPage_, pageCount_ - 1)));
    // The row that is drawn is the one that counts.
    UITCORE.selectEntry(UITCORE.getListEntry(list, currentPage_));
    // makeForm takes the page without checking for a document, so OK must stay off while there is
    // none.
    UITCORE.setItemEnabled(item(okItemId), pageCount_ > 0);
}

// Doesn't select or scroll to a row. The counter counts from 1, so page 0 of 3 shows 1 and 3;
// without pages it is empty.
void CSelAppearKWTDialog::turnTo(std::int32_t page)
{
    currentPage_ = page;
    CAS::Text counter;
    if (pageCount_ > 0)
        counter.setFromUTF8(
            FormatString(MakeUIStringText(IDS_OUTOF).utf8().c_str(), page + 1, pageCount_));
    SetItemTextFromText(item("txt1"_id), counter.handle());
}

void CSelAppearKWTDialog::drawCell(ListEntry row, DrawContext context, KWTRect cell, void* self)
{
    auto& dialog = *static_cast<CSelAppearKWTDialog*>(self);
    StopErrors([&] {
        // Scrolling brings another row into view without a choice being made, so drawing it is
        // what turns the page.
        dialog.turnTo(UITCORE.getEntryIndex(row));
        const HeldPage page
            = HeldPage::own(PDModel.acquirePage(dialog.document_.get(), dialog.currentPage_));
        drawPageInto(context, page.get(), cell.widened());
    });
}

void CSelAppearKWTDialog::notify(Notifier notifier)
{
    CPeluKWTDialog::notify(notifier);
    if (!UITCORE.isNotifierType(notifier, userChangedNotifier))
        return;
    const DialogItem changed = UITCORE.getNotifierItem(notifier);
    if (UITCORE.getItemId(changed) == "brow"_id)
        browse();
    else if (UITCORE.getItemId(changed) == "list"_id && GetSelectedListEntry(changed))
        turnTo(GetSelectedListEntryIndex(changed));
}

// Asks again after a file that can't be used, until one can or the person cancels, which leaves
// the present file shown. A refused document closes at the end of its round.
void CSelAppearKWTDialog::browse()
{
    for (std::vector<CAS::Path> chosen;
         !(chosen = ChoosePDFFilesToOpen(path_, false, MakeUIStringText(IDS_SELECT_FILE), {}))
              .empty();) {
        OpenDocument document = openFile(chosen.front());
        if (CheckPageFormPermission(document.get()))
            return showFile(chosen.front(), std::move(document));
        ShowFormsMessageAlert(IDS_CANNOT_USE_FILE);
    }
}

bool CSelAppearKWTDialog::validate()
{
    if (document_) {
        const std::string file = path_.toPathString();
        // One zeroed byte more than the path, because std::string::copy writes no terminator.
        auto* copy = static_cast<char*>(AllocZeroedOrRaise(file.size() + 1, 1));
        file.copy(copy, file.size());
        PeluViewUserInterface.setStringPref(appearancePrefs, "File", copy);
        PeluViewUserInterface.setIntPref(appearancePrefs, "Page", currentPage_);
    }
    return true;
}

// Needs an open document and a valid currentPage_. A host error while taking the page or building
// the form leaves `form` as the null object.
CosObj CSelAppearKWTDialog::makeForm(CosDoc destination) const
{
    CosObj form = Cos.getNullObject();
    tryHost([&] {
        const HeldPage page = HeldPage::own(PDModel.acquirePage(document_.get(), currentPage_));
        form = MakePageIconFormXObject(destination, page.get(), {.withAnnots = true});
    });
    return form;
}

}

// `appearance` is written only on success; cancelling or a failed form leaves it as it was. The
// source document stays open until `dialog` goes out of scope, after the form is made.
bool RunSelectAppearanceDialog(CosDoc destination, CosObj& appearance, HostText title)
{
    constexpr std::uint32_t dialogId = 7150;
    PrepareHostForModalDialog();
    CSelAppearKWTDialog dialog{title};
    if (dialog.runModal(dialogId) != okItemId)
        return false;
    CosObj form = dialog.makeForm(destination);
    if (IsNull(form))
        ShowFormsMessageAlert(IDS_CANNOT_USE_FILE);
    else
        appearance = form;
    return !IsNull(form);
}

void ExportSelectAppearanceEntries()
{
    exportEntry(Forms.showSelectAppearanceDialog,
        [](CosDoc destination, CosObj* out, void*, const char* title) {
            // The temporary text lives until the end of this full expression, so its handle holds
            // while the dialog runs. `out` must not be null.
            return RunSelectAppearanceDialog(destination, *out,
                CAS::Text::fromBytes(title, CAS::TextFormat::userInterface).handle());
        });
    exportEntry(FormsPrivate.showSelectAppearanceDialog,
        [](CosDoc destination, CosObj* out, void*, HostText title) {
            return RunSelectAppearanceDialog(destination, *out, title);
        });
}
