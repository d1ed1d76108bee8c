/*
 * Lets the person move a block of selected names up or down in a list. Row i shows names_[i]: a
 * move rotates the names and rewrites the row texts, while the rows themselves stay in place.
 * After a button click or a selection change updateButtons measures the selection again, and the
 * next move relies on that range. The caller's vector changes with each move, so it may be
 * reordered even when the answer is false.
 */
#include "forms/fields/dialogs/dialogs.h"
#include "forms/host/dialogkit/dialog.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/util/strings/form_string.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>

namespace {

constexpr std::uint32_t calcOrderDialogId = 7180;

class CCalcOrderKWTDialog : public CPeluKWTDialog {
public:
    explicit CCalcOrderKWTDialog(std::vector<FormString>& names)
        : names_{names}
    {
    }

private:
    void initItems() override
    {
        SetItemTextFromResource(item("txt1"_id), IDS_CALCORDER_STR);
        for (const FormString& name : names_)
            entries_.push_back(AddListEntryFromFormString(item("list"_id), name));
        updateButtons();
    }

    void notify(Notifier notifier) override
    {
        CPeluKWTDialog::notify(notifier);
        if (!UITCORE.isNotifierType(notifier, userChangedNotifier))
            return;
        const ItemId id = UITCORE.getItemId(UITCORE.getNotifierItem(notifier));
        if (id == "upup"_id || id == "down"_id)
            move(id == "upup"_id);
        if (id == "upup"_id || id == "down"_id || id == "list"_id)
            updateButtons();
    }

    bool validate() override { return true; }
    void onDestroy() override { }

    void updateButtons()
    {
        if (!entries_.empty() && !GetSelectedListEntry(item("list"_id)))
            SetListEntrySelected(entries_.front(), true);
        std::size_t count = 0;
        for (ListEntry entry = GetSelectedListEntry(item("list"_id)); entry;
             entry = UITCORE.getNextSelectedRow(entry)) {
            end_ = static_cast<std::size_t>(UITCORE.getEntryIndex(entry)) + 1;
            if (count++ == 0)
                first_ = end_ - 1;
        }
        // Rows 1 and 3 give first_ 1, end_ 4 and count 2; that is not 4 - 1, so there is a gap and
        // both buttons go off. An empty list leaves count at 0, with the same result.
        const bool isOneRun = count > 0 && count == end_ - first_;
        canMoveUp_ = isOneRun && first_ > 0;
        canMoveDown_ = isOneRun && end_ < entries_.size();
        UITCORE.setItemEnabled(item("upup"_id), canMoveUp_);
        UITCORE.setItemEnabled(item("down"_id), canMoveDown_);
    }

    // The neighbour of the selected run goes to its other side.
    void move(bool up)
    {
        if (!(up ? canMoveUp_ : canMoveDown_))
            return PeluView.beep(0);
        // With b and c selected in a b c d, first_ is 1 and end_ is 3. Up rotates 0 to 3 and gives
        // b c a d; Down rotates 1 to 4 and gives a d b c. The check above keeps both bounds inside
        // the list.
        const std::size_t first = first_ - up, end = end_ + !up;
        const auto at = [&](std::size_t index) { return names_.begin() + std::ptrdiff_t(index); };
        std::rotate(at(first), at(up ? first + 1 : end - 1), at(end));
        for (std::size_t index = first; index < end; ++index) {
            SetEntryTextFromText(entries_[index], names_[index].toText().handle());
            // The one row left unselected is where the neighbour landed.
            SetListEntrySelected(entries_[index], index != (up ? end - 1 : first));
        }
    }

    std::vector<FormString>& names_;
    std::vector<ListEntry> entries_;
    std::size_t first_ = 0, end_ = 0; // around all that are selected
    bool canMoveUp_ = false, canMoveDown_ = false;
};

}

bool RunCalcOrderDialog(std::vector<FormString>& names)
{
    return CCalcOrderKWTDialog{names}.runModal(calcOrderDialogId) == okItemId;
}
