/*
 * Keeps what drops down beside a combo box under edit, a list or a calendar, in a map by page
 * view. The state is put in when the edit begins and taken out when it commits; in between, keys,
 * clicks and the list's own callback look it up by page view. The list is made late, at the first
 * opening or typed character, and again after a close request. Events sent on the way can end the
 * edit, so what was found before them is checked again after them.
 */
#include "forms/fields/kinds/combo_box/combo_drop_down.h"

#include "forms/fields/base/field_edit_handler.h"
#include "forms/fields/base/in_place_edit.h"
#include "forms/fields/kinds/combo_box/combo_edit_client.h"
#include "forms/fields/support/view_doc_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"

#include <map>
#include <utility>

namespace {

std::map<PageView, std::unique_ptr<ComboDropDownState>>& states()
{
    static std::map<PageView, std::unique_ptr<ComboDropDownState>> byPageView;
    return byPageView;
}

// One flag for all page views: set when a combo box gets the focus, cleared by the event that it
// allows or by a silent reopening.
bool focusHasArrived = false;

// False when the edit has ended meanwhile.
bool makeList(ComboDropDownState& state, PageView pageView, PDAnnot annotation)
{
    ComboFireOpeningEvent(pageView, annotation);
    CWidget* widget = GetWidgetFromAnnot(annotation);
    // The event may have ended the edit and freed the state, so until this test has passed the
    // reference serves only to compare addresses.
    if (!widget || FindComboDropDownState(pageView) != &state)
        return false;
    // The callback holds the page view and not the state, so a choice that arrives after the edit
    // finds nothing and does nothing.
    state.list = ListPopup::create(
        *widget, pageView, [pageView](const ListBoxEditControl::Change& change) {
            if (const ComboDropDownState* state = FindComboDropDownState(pageView))
                state->client->chooseFromList(change.currentText, change.byKey);
        });
    return true;
}

// The same, where there is an up-to-date one already.
bool ensureList(ComboDropDownState& state, PageView pageView, PDAnnot annotation)
{
    // A close request takes effect here, at the next use: the old list goes and makeList has to
    // make another.
    if (std::exchange(state.closeRequested, false))
        state.list.reset();
    return state.list || makeList(state, pageView, annotation);
}

void openList(ComboDropDownState& state, PageView pageView, PDAnnot annotation)
{
    if (!ensureList(state, pageView, annotation)
        || IsXFAOpenForbidden(PeluView.getPageViewDoc(pageView)))
        return;
    if (state.list->getRowCount() == 0) {
        constexpr std::int32_t nothingThere = 1;
        PeluView.beep(nothingThere);
        return;
    }
    // Only on the way to open, as closing must not overwrite the text that Escape brings back.
    if (!state.list->isShown())
        state.client->listWillOpen();
    state.list->setShown(!state.list->isShown());
    if (PeluTextEditCtrl* edit = FindInPlaceEdit(pageView, annotation))
        edit->isEditable() ? edit->selectAll() : edit->select(0, 0);
}

}

ComboDropDownState& AddComboDropDownState(PageView pageView, WComboEditClient* client)
{
    // A state left by an earlier edit in this page view is destroyed here, while those of other
    // page views keep their addresses.
    auto& state = states()[pageView];
    state = std::make_unique<ComboDropDownState>(client);
    return *state;
}

ComboDropDownState* FindComboDropDownState(PageView pageView)
{
    const auto found = states().find(pageView);
    return found == states().end() ? nullptr : found->second.get();
}

std::unique_ptr<ComboDropDownState> TakeComboDropDownState(PageView pageView)
{
    auto taken = states().extract(pageView);
    return taken ? std::move(taken.mapped()) : nullptr;
}

void BeginComboEditing(ViewDoc view, PDAnnot annotation)
{
    const FieldEditHandler* combo = FindFieldEditHandler("ComboBox"_atom);
    const PageView pageView = PeluView.getPageView(view);
    if (!IsWidgetFocused(combo, annotation, pageView))
        PeluView.setFocusAnnot(pageView, annotation, nullptr);
    if (!IsViewDocClosing(view) && !FindInPlaceEdit(pageView, annotation))
        InvokeBeginEdit(combo, annotation, pageView, nullptr);
}

void OpenComboDropDown(ViewDoc view, PDAnnot annotation)
{
    BeginComboEditing(view, annotation);
    const PageView pageView = PeluView.getPageView(view);
    ComboDropDownState* state = FindComboDropDownState(pageView);
    // Beginning an edit reports no failure, so success is read from the state and the edit both
    // being there.
    if (!state || !FindInPlaceEdit(pageView, annotation))
        return;
    if (state->datePicker)
        state->datePicker->toggle();
    else
        openList(*state, pageView, annotation);
    FireXFAPostOpen(pageView, annotation);
}

void TypeIntoComboList(
    PageView pageView, PDAnnot annotation, char16_t character, std::int16_t modifiers)
{
    ComboDropDownState* state = FindComboDropDownState(pageView);
    if (state && !state->datePicker && ensureList(*state, pageView, annotation)
        && !IsXFAOpenForbidden(PeluView.getPageViewDoc(pageView)))
        state->list->keyDown(character, modifiers);
}

std::optional<DropDownPlace> FindDropDownPlace(PageView pageView)
{
    const ComboDropDownState* state = FindComboDropDownState(pageView);
    if (state && state->datePicker && state->datePicker->isShown())
        return DropDownPlace{.day = state->datePicker->getDay()};
    if (state && state->list && state->list->isShown())
        return DropDownPlace{.rowCount = state->list->getRowCount()};
    return std::nullopt;
}

void ReopenDropDown(PageView pageView, PDAnnot annotation, const DropDownPlace& place)
{
    // makeList sends the opening event only while this flag is set, so clearing it first keeps the
    // reopening silent.
    focusHasArrived = false;
    ComboDropDownState* state = FindComboDropDownState(pageView);
    const PeluTextEditCtrl* edit = FindInPlaceEdit(pageView, annotation);
    if (!state || !edit || FindDropDownPlace(pageView))
        return;
    if (state->datePicker)
        return state->datePicker->show(place.day);
    if (!makeList(*state, pageView, annotation))
        return;
    // With ten options now and three rows before, the list had been narrowed, and the present text
    // narrows it again. An equal count or a chosen option leaves it whole.
    if (state->list->getRowCount() != place.rowCount && state->list->getChosenOption() < 0)
        state->client->narrowList(
            *GetFieldFromAnnot(annotation), std::u16string{edit->getText().units()});
    state->client->listWillOpen();
    state->list->setShown(state->list->getRowCount() > 0);
}

void NoteComboFocus()
{
    focusHasArrived = true;
}

void ComboFireOpeningEvent(PageView pageView, PDAnnot annotation)
{
    if (std::exchange(focusHasArrived, false))
        FireXFAPreOpen(pageView, annotation);
}

bool IsComboPopupOpening(ViewDoc view, PDAnnot annotation)
{
    const PageView pageView = PeluView.getPageView(view);
    const ComboDropDownState* state = FindComboDropDownState(pageView);
    // True as soon as there is a list or a calendar, shown or not.
    return state && FindInPlaceEdit(pageView, annotation) && (state->list || state->datePicker);
}

void RequestComboPopupClose(ViewDoc view)
{
    if (ComboDropDownState* state = FindComboDropDownState(PeluView.getPageView(view)))
        state->closeRequested = true;
}
