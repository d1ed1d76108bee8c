/*
 * Asks for a range of pages and writes it, counted from 0, to the caller's two variables. They are
 * set to the whole document before the dialog opens, and validate overwrites them if the person
 * gives a valid range. The person sees and types page labels, which are turned into indexes on OK.
 */
#include "forms/tools/dialogs/duplicate_field_dialog.h"

#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/dialogkit/dialog.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/ui_string_ids.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

class CDupFieldKWTDialog : public CPeluKWTDialog {
public:
    CDupFieldKWTDialog(ViewDoc view, std::int32_t& first, std::int32_t& last)
        : CPeluKWTDialog{view}
        , document_{PeluView.getPDFDocument(view)}
        , first_{first}
        , last_{last}
    {
        // Already changes the caller's variable, so after a cancel it holds the last page: 9 for a
        // document of 10 pages.
        last_ = PDModel.getPageCount(document_) - 1;
    }

    void initItems() override
    {
        const CAS::Text text;
        PDModel.getPageLabel(document_, first_, text.handle());
        SetItemTextFromText(item("frm1"_id), text.handle());
        PDModel.getPageLabel(document_, last_, text.handle());
        SetItemTextFromText(item("toto"_id), text.handle());
        PeluViewUserInterface.getPageCountText(parentWindow, text.handle());
        SetItemTextFromText(item("ofof"_id), text.handle());
        chooseAll(true);
    }

    void notify(Notifier notifier) override
    {
        const ItemId id = UITCORE.getItemId(UITCORE.getNotifierItem(notifier));
        if (UITCORE.isNotifierType(notifier, userChangedNotifier)
            && (id == "alll"_id || id == "from"_id))
            chooseAll(id == "alll"_id);
        CPeluKWTDialog::notify(notifier);
    }

    bool validate() override
    {
        // The variables still hold the whole document, as they change in this method only after a
        // range has passed the checks.
        if (UITCORE.getItemBooleanValue(item("alll"_id)))
            return true;
        const std::int32_t from = pageIn("frm1"_id), to = pageIn("toto"_id);
        // A label that no page has gives a negative index. For the last page the second test
        // covers that too: with from at 0 or more, -1 is less than from. The focus then goes to
        // the item at fault.
        if (from < 0 || to < from) {
            CAVAlert{parentWindow}.runWithMessageId(
                CAVAlert::error, AlertRecord::ok, IDS_ERROR_PAGE_RANGE);
            UITCORE.activateItem(item(from < 0 ? "frm1"_id : "toto"_id), true);
            return false;
        }
        first_ = from;
        last_ = to;
        return true;
    }

    void onDestroy() override { }

private:
    void chooseAll(bool all)
    {
        // The page items can be edited only while a range is chosen, so both states are set in one
        // place.
        UITCORE.setItemBooleanValue(item(all ? "alll"_id : "from"_id), true);
        UITCORE.setItemEnabled(item("frm1"_id), !all);
        UITCORE.setItemEnabled(item("toto"_id), !all);
    }

    std::int32_t pageIn(ItemId id) const
    {
        return PDModel.pageIndexFromLabel(document_, GetItemText(item(id)).handle());
    }

    PDDoc document_;
    std::int32_t& first_;
    std::int32_t& last_;
};

}

bool RunDupFieldDialog(PageView pageView, std::int32_t& first, std::int32_t& last)
{
    constexpr std::uint32_t dialogId = 7190;
    first = 0;
    const ViewDoc view = PeluView.getPageViewDoc(pageView);
    // The first page has been set to 0 by now, but the last is untouched, so the result must be
    // checked before either is used.
    if (!view)
        return false;
    PrepareHostForModalDialog();
    return CDupFieldKWTDialog{view, first, last}.runModal(dialogId) == okItemId;
}
