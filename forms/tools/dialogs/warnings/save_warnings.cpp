/*
 * Shows modal warnings about forms that can't be saved with their data, and keeps a lasting "don't
 * show again" choice under a key in the viewer's alert choices. The Run functions at the end each
 * build a dialog on the stack and give its resource id and key to RememberedWarning::run, which
 * answers from the stored choice or opens the dialog. The derived classes fill the items in
 * initItems and decide which buttons confirm and cancel. The check box is read in validate, while
 * the items still exist, and stored by run after the dialog has ended.
 */
#include "forms/tools/dialogs/warnings/save_warnings.h"

#include "forms/document/workflow/doc_form_state.h"
#include "forms/host/dialogkit/dialog.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/tools/dialogs/warnings/icon_drawer.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

namespace {

constexpr std::uint32_t saveBlankCopyId = 6700, saveWarningId = 6720, emailBlankCopyId = 6740;

// A nonzero answer counts as refused, and one refused printing operation of the two is enough.
bool LacksDocPermissions(const DocFormState& state)
{
    const auto lacks = [&](std::int32_t operation) {
        return PDModel.checkDocPermission(state.getPDDoc(), permissionDocument, operation, nullptr);
    };
    return lacks(printOperation) || lacks(printWellOperation);
}

class RememberedWarning : public CPeluKWTDialog {
public:
    explicit RememberedWarning(DocFormState& documentState)
        : CPeluKWTDialog{documentState.getViewDoc()}
        , state{documentState}
    {
    }

    // Whether it is confirmed, now or for good.
    bool run(std::uint32_t dialogId, const char* key)
    {
        // A stored 1 stands for an earlier confirmation, so the caller gets true without a dialog
        // being opened.
        if (PeluView.getAlertChoice(key) == 1)
            return true;
        if (runModal(dialogId) != okItemId)
            return false;
        // Reached only after a confirmation: a ticked box is not stored when the dialog is
        // cancelled, so the warning comes up again next time.
        if (neverAgain_)
            PeluView.setAlertChoice(key, 1);
        return true;
    }

protected:
    bool validate() override
    {
        // Copied into a field because run needs the tick after the dialog has closed.
        neverAgain_ = UITCORE.getItemBooleanValue(item("chkb"_id));
        return true;
    }
    void onDestroy() override { }

    DocFormState& state;
    // Empty until initItems runs, since it is built around an item that exists only once the
    // dialog does. It is a member so that it outlives that call.
    std::optional<CKWTIconDrawer> iconDrawer;

private:
    bool neverAgain_ = false;
};

class CKWTSaveWarning : public RememberedWarning {
public:
    CKWTSaveWarning(DocFormState& documentState, NoSaveWarning kind)
        : RememberedWarning{documentState}
        , kind_{kind}
    {
    }

private:
    void initItems() override
    {
        iconDrawer.emplace(item("icon"_id)).setPluginPicture("C_NoSave_Xl_N.png", true);
        SetDialogTextFromResource(dialog(), IDS_NOSAVE_ATTACHMENT_TITLE);
        SetItemTextFromResource(item("clus"_id), IDS_NOSAVE_ATTACHMENT_TITLE);
        SetItemTextFromResource(item("txt1"_id),
            kind_ == NoSaveWarning::inPortfolio ? IDS_NOSAVE_PORTFOLIO_MESSAGE1
                                                : IDS_NOSAVE_ATTACHMENT_MESSAGE1);
        // Both strings go into the one item "txt2", so they are joined first.
        CAS::Text details = MakeUIStringText(IDS_NOSAVE_ATTACHMENT_MESSAGE2);
        details.append(MakeUIStringText(IDS_NOSAVE_ATTACHMENT_MESSAGE3));
        SetItemTextFromText(item("txt2"_id), details.handle());
    }

    const NoSaveWarning kind_;
};

// These have buttons of their own in the place of OK and Cancel.
template <ItemId confirmButton> class BlankCopyWarning : public RememberedWarning {
public:
    using RememberedWarning::RememberedWarning;

protected:
    void initItems() override
    {
        UITCORE.setDefaultItem(dialog(), confirmButton);
        UITCORE.setCancelItem(dialog(), "cbtn"_id);
    }

    // Ends the dialog with the ids that run compares against, as these buttons don't carry them.
    // validate has to be called here by hand: without it the check box would go unread and the
    // choice would be lost.
    void notify(Notifier notifier) override
    {
        RememberedWarning::notify(notifier);
        if (isPressed(notifier, "cbtn"_id))
            UITCORE.endModalDialog(dialog(), cancelItemId);
        else if (isPressed(notifier, confirmButton) && validate())
            UITCORE.endModalDialog(dialog(), okItemId);
    }

    static bool isPressed(Notifier notifier, ItemId button)
    {
        return UITCORE.isNotifierType(notifier, userChangedNotifier)
            && UITCORE.getItemId(UITCORE.getNotifierItem(notifier)) == button;
    }

    void showBulb()
    {
        // A dialog resource without this item simply shows no picture.
        if (const DialogItem bulb = item("bulb"_id))
            iconDrawer.emplace(bulb).setPictureByName("C_Info_Xl_N.png", true);
    }
};

class CKWTSaveBlankCopy : public BlankCopyWarning<"sbtn"_id> {
public:
    using BlankCopyWarning::BlankCopyWarning;

private:
    void initItems() override
    {
        BlankCopyWarning::initItems();
        // When printing is restricted the bulb is shown and "pbtn" and "pcls" stay visible;
        // otherwise both are hidden and no bulb is drawn.
        if (LacksDocPermissions(state))
            return showBulb();
        for (const ItemId id : {"pbtn"_id, "pcls"_id})
            UITCORE.setItemVisible(item(id), false);
    }

    void notify(Notifier notifier) override
    {
        BlankCopyWarning::notify(notifier);
        // This button doesn't end the dialog, so the question stays open. The view is asked for at
        // the time of the click and may be null, in which case nothing happens.
        if (const ViewDoc view = state.getViewDoc(); view && isPressed(notifier, "pbtn"_id))
            PeluView.performViewDocAction(view);
    }
};

class CKWTEmailBlankCopyWarning : public BlankCopyWarning<"ebtn"_id> {
public:
    using BlankCopyWarning::BlankCopyWarning;

private:
    void initItems() override
    {
        BlankCopyWarning::initItems();
        SetItemTextFromResource(item("wtxt"_id), IDS_FWF_EMAILBLANKCOPY_MESSAGE);
        showBulb();
        SetItemTextFromResource(item("htxt"_id), IDS_FWF_EMAILBLANKCOPY_NOTE);
        // The buttons end flush with the note.
        const int shift = UITCORE.getItemBounds(item("hcls"_id)).right
            - UITCORE.getItemBounds(item("cbtn"_id)).right;
        // One shift for both buttons keeps the gap between them: with the note's right edge at 400
        // and that of "cbtn" at 380, each moves 20 to the right. It is worked out before the loop
        // because moving "cbtn" changes the bounds it is taken from.
        for (const ItemId id : {"cbtn"_id, "ebtn"_id}) {
            const KWTRect bounds = UITCORE.getItemBounds(item(id));
            UITCORE.moveItem(item(id), bounds.left + shift, bounds.top);
        }
    }
};

}

void RunNoSaveWarning(DocFormState& state, NoSaveWarning kind)
{
    // The answer is dropped, as there is nothing for the caller to decide; confirming with the box
    // ticked only silences later calls.
    CKWTSaveWarning{state, kind}.run(saveWarningId, "warnNoSaveOnFocus");
}

bool RunSaveBlankCopyWarning(DocFormState& state)
{
    return CKWTSaveBlankCopy{state}.run(saveBlankCopyId, "warnFormSaveBlankCopy");
}

bool RunEmailBlankCopyWarning(DocFormState& state)
{
    return CKWTEmailBlankCopyWarning{state}.run(emailBlankCopyId, "warnFormEmailBlankCopy");
}
