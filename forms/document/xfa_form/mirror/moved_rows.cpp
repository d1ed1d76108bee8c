/*
 * Gives each change of rows a number from one counter that all forms share, and finds the latest
 * number that concerns a field. Whoever keeps something about a field can store the number with it
 * and compare later: a different one means that the field may show another row.
 */
#include "forms/document/xfa_form/mirror/moved_rows.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/fields/above/xfa_rows.h"
#include "forms/fields/base/field.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/instance_manager.h"

#include <algorithm>
#include <charconv>

void XFAMovedRows::note(XFAFormInstanceManagerImpl& manager, std::size_t from)
{
    XFANodeImpl& parent = *manager.getParent();
    auto& last = last_[std::string(parent.getSOMExpression(parent.getModel()).view()) + '.'
        + EscapeSOMDots(manager.getTemplate()->getSOMName()).c_str()];
    // A new move covers the rows behind it, so older marks from there on go. With marks 5 at row 2
    // and 7 at row 4, a move from row 3 leaves 5 at row 2 and 8 at row 3. Numbers therefore grow
    // with the places.
    last.erase(last.lower_bound(from), last.end());
    last[from] = ++count_;
}

std::uint64_t XFAMovedRows::findLast(std::string_view field) const
{
    std::uint64_t found = lastOfAll_;
    for (std::size_t end = field.find("]."); end != std::string_view::npos;
         end = field.find("].", end + 1)) {
        // "form[0].row[3].name[0]" is looked up as "form" with place 0 and as "form[0].row" with
        // place 3, so moves of outer rows count too.
        const std::size_t bracket = field.rfind('[', end);
        std::size_t place = 0;
        const auto rows = last_.find(field.substr(0, bracket));
        if (rows == last_.end()
            || std::from_chars(field.data() + bracket + 1, field.data() + end, place).ec
                != std::errc())
            continue;
        // The nearest mark at or before the row is the latest that concerns it; a row before the
        // first mark hasn't moved.
        if (const auto next = rows->second.upper_bound(place); next != rows->second.begin())
            found = std::max(found, std::prev(next)->second);
    }
    return found;
}

std::uint64_t FindLastXFARowMove(CPDField& field)
{
    const piDocumentContext* form = FindDocumentContext(field.getDocument());
    return form
        ? form->fields().movedRows().findLast(XQStringFromFormString(field.getFullName()).view())
        : 0;
}
