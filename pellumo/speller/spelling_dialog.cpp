/*
 * Goes through a text from one misspelled word to the next, asks about each in a modal dialog and
 * puts the answers into the text. A listener hears of each change before it is made, and can end
 * the check.
 */
#include "pellumo/speller/spelling_dialog.h"

#include "pellumo/speller/spelling.h"
#include "pellumo/ui/controls/list.h"
#include "pellumo/ui/dialog/dialog.h"
#include "pellumo/view/call_out.h"

namespace pellumo::speller {
namespace {

// The word itself when it is to stay; nothing when the person cancels.
std::optional<std::u16string> askAbout(std::u16string_view word)
{
    constexpr ItemId ignoreId = "ignr"_id;
    const auto dialog = ui::openDialog(nullptr, "spelling");
    if (!dialog)
        return std::nullopt;
    ui::Control& entry = *dialog->root->find("word"_id);
    auto& suggestions = dynamic_cast<ui::List&>(*dialog->root->find("sugg"_id));
    dialog->root->find("miss"_id)->setText(std::u16string{word});
    for (std::u16string& suggestion : suggestionsFor(word))
        suggestions.append(std::move(suggestion));
    suggestions.selectOnly(suggestions.at(0));
    entry.setText(suggestions.count() ? suggestions.at(0)->cells.front() : std::u16string{word});
    // Ignoring ends the dialog with an id of its own, which sets it apart from a cancel. Choosing
    // a suggestion just fills the entry, so it can still be edited.
    dialog->listener = [&](ui::Control& item, Notifier) {
        if (item.id == ignoreId)
            dialog->endModal(ignoreId);
        else if (&item == &suggestions && suggestions.selectedAt())
            entry.setText(suggestions.selectedAt()->cells.front());
        return true;
    };

    std::optional<std::u16string> answer;
    if (const ItemId result = ui::runModal(*dialog); result == okItemId)
        answer = entry.text();
    else if (result == ignoreId)
        answer = word;
    dialog->destroy();
    return answer;
}

}

bool correctInDialog(ViewDoc document, std::u16string& text, const CorrectionListener& listener)
{
    view::CallScope scope;
    for (std::size_t from = 0; const auto word = findMisspelling(document, text, from);) {
        const std::optional<std::u16string> answer = askAbout(word->in(text));
        // A word that stays does not reach the listener. The others do while the text still holds
        // the old word, so the span fits it.
        if (!answer || (*answer != word->in(text) && !listener(*word, *answer)))
            return false;
        text.replace(word->start, word->end - word->start, *answer);
        // An answer is not checked again, or an unknown one would be asked about at once. If "teh"
        // at 4 becomes "then", the search goes on at 8.
        from = word->start + answer->size();
    }
    return true;
}

}
