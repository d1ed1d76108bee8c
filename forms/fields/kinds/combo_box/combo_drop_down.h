#pragma once

#include "forms/fields/above/xfa_field_edits.h"
#include "forms/fields/kinds/choice/list_popup.h"

#include <memory>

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

// For a form whose widgets are made anew while somebody goes through a list: it opens again where
// he was, and no script hears of that.
bool IsComboListShown(PageView pageView);
void ReopenComboList(ViewDoc view, PDAnnot annotation);

// A combo box that gets the focus tells its XFA form before its list opens for the first time.
void NoteComboFocus();
void ComboFireOpeningEvent(PageView pageView, PDAnnot annotation);

// For forms whose options change while one is being edited.
bool IsComboPopupOpening(ViewDoc view, PDAnnot annotation);
void RequestComboPopupClose(ViewDoc view);
