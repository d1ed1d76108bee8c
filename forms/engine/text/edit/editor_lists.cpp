/*
 * Reads the list around a range and makes, changes or renumbers it. applyListCommand looks the
 * list up: without one it wraps the range in a list cloned from a predefined style, and with one
 * it changes that list in place, once isListCommandEffective has let the command through and
 * filled in what the list already settles. Whether numbers continue is kept by the items, not the
 * list, so setListContinuation walks the paragraphs for it.
 */
#include "forms/engine/text/edit/editor.h"

#include "forms/engine/text/model/edit.h"

namespace {

StyleKind kindOfMarkers(const xqStyleList& list)
{
    switch (list.getFormat()) {
    case ListFormat::none:
        return StyleKind::none;
    // This format leaves the marker open, so the list itself has to say whether it is ordered.
    case ListFormat::byKind:
        return list.isOrdered() ? StyleKind::orderedList : StyleKind::unorderedList;
    case ListFormat::circle:
    case ListFormat::disc:
    case ListFormat::square:
        return StyleKind::unorderedList;
    default:
        return StyleKind::orderedList;
    }
}

}

auto xqTextEditor::getListState(const xqTextRange& range) -> std::optional<ListSettings>
{
    const ListState state = GetListState(range);
    if (!state.list)
        return std::nullopt;
    return ListSettings{kindOfMarkers(*state.list), state.list->getFormat(), state.list->getStart(),
        state.outline == ListState::Outline::all};
}

// Rewrites the command on the way, so a caller must apply it as it comes back. Between two ordered
// lists, an existing start other than 1 wins: lowerAlpha from 1, asked of a list that starts at 4,
// gives d and e.
bool xqTextEditor::isListCommandEffective(const xqTextRange& range, ListCommand& command) const
{
    const std::optional<ListSettings> state = getListState(range);
    if (!state || state->kind == StyleKind::none)
        return false;
    if (state->kind == StyleKind::unorderedList) {
        if (command.format == state->format)
            return command.kind == StyleKind::orderedList || command.force;
    } else if (command.kind != StyleKind::unorderedList) {
        if (command.force || command == *state)
            return command.force;
        command.continuation |= state->continuation;
        if (state->start != 1)
            command.start = state->start;
    }
    command.force |= !selection_.isEmpty();
    return true;
}

void xqTextEditor::applyListCommand(xqTextRange range, ListCommand command)
{
    const bool isNumbered = command.kind == StyleKind::orderedList;
    const ListState state = GetListState(range);
    if (!state.list) {
        xqStyleSheet sheet;
        const auto* model = castStream<xqStyleList>(sheet.getPredefinedStyle(command.kind));
        if (!model)
            return;
        const xqRef<xqStyleList> list = castStream<xqStyleList>(model->clone().get());
        list->setFormat(command.format);
        if (isNumbered) {
            setListContinuation(range, command.continuation);
            list->setStart(command.start);
        }
        range.wrapInStyle(*list);
        return;
    }

    if (state.format == ListFormat::none) {
        xqTextPosnBase inItem;
        if (!range.getStart().descendInto(inItem, false, xqStyleListItem::classId))
            return;
        state.list->setFormat(command.format);
    } else if (isListCommandEffective(range, command)) {
        state.list->setKind(command.kind);
        state.list->setFormat(command.format);
        if (isNumbered)
            state.list->setStart(command.start);
        setListContinuation(range, isNumbered && command.continuation);
    }
    state.list->refreshList();
}

void xqTextEditor::setListContinuation(const xqTextRange& range, bool continuation)
{
    if (!range.getStream())
        return;
    using Mode = xqStyleListBase::NumberingMode;
    TextEdit::run(*range.getStream(), [&] {
        // The body runs before the test, so an empty range still reaches the paragraph it stands
        // in. Paragraphs that have no list item are passed over.
        xqTextPosnBase position = range.getStart();
        do {
            xqStyleListItem* item = FindListItemAt(position);
            if (item && IsOutlineNumbering(*item) != continuation)
                item->setNumberingMode(continuation ? Mode::outline : Mode::singleLevel);
        } while (position.nextParagraph() && position.getIndex() < range.getEnd().getIndex());
    });
}
