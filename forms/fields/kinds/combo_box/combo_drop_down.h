#pragma once

#include "forms/fields/above/xfa_field_edits.h"
#include "forms/fields/kinds/choice/list_popup.h"

#include <memory>
#include <optional>

class WComboEditClient;

// What drops down beside a combo box that is being edited: the list of its options or, for a date
// in an XFA form, the calendar. One in each page view.
struct ComboDropDownState {
    WComboEditClient* client;
    std::unique_ptr<XFADatePicker> datePicker; // null for a list
    ListPopup::Owner list; // null until it is first opened
    bool closeRequested = false; // the list is out of date
};

// The state is there as long as the field is edited.
ComboDropDownState& AddComboDropDownState(PageView pageView, WComboEditClient* client);
ComboDropDownState* FindComboDropDownState(PageView pageView); // null when there is none
std::unique_ptr<ComboDropDownState> TakeComboDropDownState(PageView pageView);

// Gives the combo box the focus, edits it and opens what drops down, or closes it when it is open.
void OpenComboDropDown(ViewDoc view, PDAnnot annotation);

// Chooses the next option that begins with what is typed, and needn't be open for that.
void TypeIntoComboList(
    PageView pageView, PDAnnot annotation, char16_t character, std::int16_t modifiers);

// What has dropped down closes with the edit, which may end only for a moment: while the form is
// saved, or its widgets are made anew. Then it opens again where the person was, and no script
// hears of that.
struct DropDownPlace {
    xqString day; // that was reached in the calendar; null for a list
    std::uint32_t rowCount = 0; // of a list, which may be narrowed to what begins like the text
};
std::optional<DropDownPlace> FindDropDownPlace(PageView pageView); // nothing while it is closed
void ReopenDropDown(PageView pageView, PDAnnot annotation, const DropDownPlace& place);

// A combo box that gets the focus tells its XFA form before its list opens for the first time.
void NoteComboFocus();
void ComboFireOpeningEvent(PageView pageView, PDAnnot annotation);

// For forms whose options change while one is being edited.
bool IsComboPopupOpening(ViewDoc view, PDAnnot annotation);
void RequestComboPopupClose(ViewDoc view);
