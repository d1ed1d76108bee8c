/*
 * Asks which field an action should show or hide, and which of the two. The dialog starts from the
 * caller's field and choice, validate puts the answer into the same two members, and
 * RunShowHideDialog copies them out after OK.
 */
#include "forms/fields/dialogs/dialogs.h"

#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/dialogkit/dialog.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "pellumo/api/pelu_view.h"

#include <unordered_set>

namespace {

class CShowHideKWTDialog : public CPeluKWTDialog {
public:
    CShowHideKWTDialog(ViewDoc view, FormString field, bool hide)
        : CPeluKWTDialog(view)
        , field(std::move(field))
        , hides(hide)
    {
    }

    void initItems() override
    {
        const DialogItem list = item("list"_id);
        std::unordered_set<std::u16string> listed;
        if (CPDFieldTree* tree = GetAllFields(PeluView.getPDFDocument(parentWindow), true))
            tree->forEachField(true, [&](CPDField* each) {
                const FormString& name = each->getFullName();
                // The set lets a full name into the list once, even when several fields share it.
                if (listed.insert(name.units()).second)
                    AddListEntryFromFormString(list, name, listed.size() == 1 || name == field);
                return true;
            });
        UITCORE.setItemBooleanValue(item(hides ? "hide"_id : "show"_id), true);
    }

    bool validate() override
    {
        // With nothing selected, as in a document without fields, the field given at the start
        // stays.
        if (const ListEntry entry = GetSelectedListEntry(item("list"_id)))
            field = FormString::fromText(GetEntryText(entry).handle());
        hides = UITCORE.getItemBooleanValue(item("hide"_id));
        return true;
    }

    void onDestroy() override { }

    FormString field;
    bool hides;
};

}

// Both results stay untouched on cancel. The dialog works on its own copy of `field`, so
// `chosenField` may be the same string.
bool RunShowHideDialog(PageView pageView, const FormString& field, FormString& chosenField,
    bool hide, bool& chosenHide)
{
    constexpr std::uint32_t dialogId = 7160;
    PrepareHostForModalDialog();
    CShowHideKWTDialog dialog{PeluView.getPageViewDoc(pageView), field, hide};
    if (dialog.runModal(dialogId) != okItemId)
        return false;
    chosenField = dialog.field;
    chosenHide = dialog.hides;
    return true;
}
