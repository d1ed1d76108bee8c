/*
 * Shows a table of text in a list with columns and answers which of its rows was chosen. The first
 * row supplies the column titles and the others become list rows, so list row 0 is row 1 of the
 * table. The choice is recorded when the dialog validates and is handed on only if it ends with
 * OK.
 */
#include "forms/fields/dialogs/dialogs.h"

#include "forms/host/dialogkit/dialog.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/dialogkit/toolkit_items.h"
#include "forms/util/strings/form_string.h"

#include <algorithm>

namespace {

using Rows = std::vector<std::vector<FormString>>;

class CImpTxtKWTDialog : public CPeluKWTDialog {
public:
    explicit CImpTxtKWTDialog(const Rows& rows)
        : rows_{rows}
    {
    }

    void initItems() override
    {
        constexpr std::int32_t scrollBar = 20, narrowest = 20, widest = 300;
        const CUITMultiColumnListView list{item("list"_id)};
        const std::vector<FormString>& names = rows_.front();
        const KWTRect bounds = UITCORE.getItemBounds(list);
        // Counting at least one column avoids a division by zero when the first row has no cells.
        const auto columns = static_cast<std::int32_t>(std::max<std::size_t>(names.size(), 1));
        // A list 420 wide with 4 columns gives (420 - 20) / 4 = 100 each; with 40 columns the 10
        // is raised to 20.
        const std::int32_t width
            = std::clamp((bounds.right - bounds.left - scrollBar) / columns, narrowest, widest);
        for (const FormString& name : names)
            UITCORE.addListColumn(list, shown(name).c_str(), width);
        for (std::size_t row = 1; row < rows_.size(); ++row) {
            const ListEntry entry = UITCORE.newEntry(list);
            // Cells beyond the titled columns are dropped, and a short row sets only the cells it
            // has.
            for (std::size_t column = 0; column < std::min(names.size(), rows_[row].size());
                 ++column)
                UITCORE.setListCellText(
                    entry, static_cast<std::int32_t>(column), shown(rows_[row][column]).c_str());
        }
        UITCORE.setItemOption(list, 1);
        bounds_ = UITCORE.getDialogBounds(dialog());
    }

    // The list grows with the window, and the buttons stay in its corner.
    void notify(Notifier notifier) override
    {
        CPeluKWTDialog::notify(notifier);
        if (!UITCORE.isNotifierType(notifier, boundsChangedNotifier))
            return;
        const KWTRect now = UITCORE.getDialogBounds(dialog());
        // Only the change in size since the last notice is applied, so moving the window shifts
        // nothing. If it grows from 400 to 450 wide, the list's right edge and both edges of each
        // button move by 50.
        const KWTRect before = std::exchange(bounds_, now);
        const int wider = now.right - now.left - (before.right - before.left);
        const int taller = now.bottom - now.top - (before.bottom - before.top);
        for (const ItemId id : {"list"_id, okItemId, cancelItemId}) {
            KWTRect bounds = UITCORE.getItemBounds(item(id));
            bounds.right += wider;
            bounds.bottom += taller;
            if (id != "list"_id) {
                bounds.left += wider;
                bounds.top += taller;
            }
            UITCORE.setItemBounds(item(id), bounds);
        }
    }

    bool validate() override
    {
        // Without a selection chosenRow stays empty, and OK then gives the same answer as Cancel.
        if (const std::int32_t index = GetSelectedListEntryIndex(item("list"_id)); index >= 0)
            chosenRow = static_cast<std::size_t>(index) + 1;
        return true;
    }

    void onDestroy() override { }

    std::optional<std::size_t> chosenRow;

private:
    static std::u16string shown(const FormString& cell)
    {
        return CopyTextObjectToHostString(cell.toText().handle());
    }

    const Rows& rows_;
    KWTRect bounds_;
};

}

std::optional<std::size_t> RunImportTextDialog(const Rows& rows)
{
    constexpr std::uint32_t dialogId = 6300;
    // initItems takes the titles from the first row, so there has to be one.
    if (rows.empty())
        return std::nullopt;
    PrepareHostForModalDialog();
    CImpTxtKWTDialog dialog{rows};
    return dialog.runModal(dialogId) == okItemId ? dialog.chosenRow : std::nullopt;
}
