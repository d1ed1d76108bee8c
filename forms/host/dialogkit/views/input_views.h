/*
 * Wraps the host's input controls, such as popup menus, buttons, text entries and check boxes, in
 * thin classes over a view handle. A static create returns a bare HostView, which the caller puts
 * into a wrapper through the inherited constructors or setView. Other methods pass their arguments
 * through call to the routine table for that kind of view. The text entry keeps its procedures and
 * their data in relays of its own, so the object has to outlive its view's events. The other
 * classes give both to the host in one call, so their wrappers may be short-lived.
 */
#pragma once

#include "forms/host/dialogkit/views/base_view.h"

// Items are addressed by index, and each can carry a caller's pointer. The pointers are passed on
// untouched and nothing here frees them, so whoever appends an item still owns what its pointer
// refers to.
class CAVPopupButtonView : public CAVBaseView {
public:
    using CAVBaseView::CAVBaseView;

    static HostView create(HostView parent, ItemId id)
    {
        return popupButtonProcs().create(parent, id);
    }

    void removeAllItems() { call(popupButtonProcs().removeAllItems); }
    void appendItem(HostText text, void* data) { call(popupButtonProcs().appendItem, text, data); }
    std::int32_t getItemCount() const { return call(popupButtonProcs().getItemCount); }
    void* getItemData(std::int32_t index) const
    {
        return call(popupButtonProcs().getItemData, index);
    }
    void setItemData(std::int32_t index, void* data)
    {
        call(popupButtonProcs().setItemData, index, data);
    }
    void selectItem(std::int32_t index) { call(popupButtonProcs().selectItem, index); }
    std::int32_t getSelectedIndex() const { return call(popupButtonProcs().getSelectedIndex); }
    // Procedure and client data reach the host in one call. To change only the data, call this
    // again with both.
    void setChangeProc(ViewIndexProc proc, void* clientData)
    {
        call(popupButtonProcs().setChangeProc, makeCallback(proc), clientData);
    }
    void appendSeparator() { call(popupButtonProcs().appendSeparator); }
    void removeItem(std::int32_t index) { call(popupButtonProcs().removeItem, index); }
    void setMenuScrolls(bool scrolls) { call(popupButtonProcs().setMenuScrolls, scrolls); }
};

class CAVPropertyButtonView : public CAVBaseView {
public:
    using CAVBaseView::CAVBaseView;

    static HostView create(HostView parent, ItemId id)
    {
        return propertyButtonProcs().create(parent, id);
    }

    // The procedure gets the client data alone and no view, as buttonProc of CNotificationPanel
    // shows, so the data has to lead to whatever the click acts on.
    void setClickProc(ExecuteProc proc, void* clientData)
    {
        call(propertyButtonProcs().setClickProc, makeCallback(proc), clientData);
    }
    void setSeparator(bool separator, std::int32_t width)
    {
        call(propertyButtonProcs().setSeparator, separator, width);
    }
    void setValue(bool pressed) { call(propertyButtonProcs().setValue, pressed); }
    bool getValue() const { return call(propertyButtonProcs().getValue); }
    void show(bool shown) { call(propertyButtonProcs().show, shown); }
    void setLabel(const char* label) { call(propertyButtonProcs().setLabel, label); }
    void setIcon(HostImage icon) { call(propertyButtonProcs().setIcon, icon); }
    void setTooltip(const char* text) { call(propertyButtonProcs().setTooltip, text); }
    // Test the result for null before use, as AddComboPreset does.
    Menu getMenu() const { return call(propertyButtonProcs().getMenu); }
    void setMenu(Menu menu) { call(propertyButtonProcs().setMenu, menu); }
    // Takes the bare handle, so the entry's view has to exist by now.
    void setMenuEntry(HostView entry) { call(propertyButtonProcs().setMenuEntry, entry); }
    void setNotifyProc(TestProc proc, void* clientData)
    {
        call(propertyButtonProcs().setNotifyProc, makeCallback(proc), clientData);
    }
};

// Four events, typing, validation, acceptance and keys, each have a relay with one setter for the
// procedure and another for its data.
class CAVTextEditView : public CAVBaseView {
public:
    using CAVBaseView::CAVBaseView;

    static HostView create(HostView parent, ItemId id)
    {
        return textEditProcs().create(parent, id);
    }

    void setText(HostText text) override { call(textEditProcs().setText, text); }
    void getText(HostText text) const { call(textEditProcs().getText, text); }
    void editProc20(bool first, bool second, bool third)
    {
        call(textEditProcs().editProc20, first, second, third);
    }
    void editProc21(bool option) { call(textEditProcs().editProc21, option); }
    void editProc22(bool option) { call(textEditProcs().editProc22, option); }
    void setReadOnly(bool readOnly) { call(textEditProcs().setReadOnly, readOnly); }
    void editProc24(bool option) { call(textEditProcs().editProc24, option); }
    void editProc26(bool option) { call(textEditProcs().editProc26, option); }
    void setWidth(std::int32_t width) { call(textEditProcs().setWidth, width); }
    void setMostWidth(std::int32_t width) { call(textEditProcs().setMostWidth, width); }
    void editProc36(bool option) { call(textEditProcs().editProc36, option); }
    void editProc38(bool option) { call(textEditProcs().editProc38, option); }

    // A procedure that is set before the view is never called.
    void setTypingProc(ViewProc proc)
    {
        // connect is given the handle as it is at this moment, which is why the view has to come
        // first. The last two arguments are the host's own setters for the procedure and its data.
        typed_.connect(view(), proc, textEditProcs().setTypingProc, textEditProcs().setTypingData);
    }
    // Writes to the relay and makes no host call, so the data can still be set or changed once the
    // procedure is connected.
    void setTypingData(void* data) { typed_.data = data; }
    // The procedure receives the text and answers with a bool. CTextMenuCombo also uses this call
    // to learn what was typed.
    void setValidateProc(ValidateTextProc proc)
    {
        validate_.connect(
            view(), proc, textEditProcs().setValidateProc, textEditProcs().setValidateData);
    }
    void setValidateData(void* data) { validate_.data = data; }
    void setAcceptedProc(ViewTextProc proc)
    {
        accepted_.connect(
            view(), proc, textEditProcs().setAcceptedProc, textEditProcs().setAcceptedData);
    }
    void setAcceptedData(void* data) { accepted_.data = data; }
    void setKeyProc(ViewKeyProc proc)
    {
        key_.connect(view(), proc, textEditProcs().setKeyProc, textEditProcs().setKeyData);
    }
    void setKeyData(void* data) { key_.data = data; }

private:
    // The first template argument is the procedure's result. The others are the arguments between
    // the view and the data pointer, as in validateTyped(HostView, HostText, void*).
    ViewRelay<void> typed_;
    ViewRelay<bool, HostText> validate_;
    ViewRelay<void, HostText> accepted_;
    ViewRelay<void, char16_t, std::int32_t> key_;
};

class CAVCheckBoxView : public CAVBaseView {
public:
    using CAVBaseView::CAVBaseView;

    static HostView create(HostView parent, ItemId id)
    {
        return checkBoxProcs().create(parent, id);
    }

    void setText(HostText text) override { call(checkBoxProcs().setText, text); }
    void setChecked(bool checked) { call(checkBoxProcs().setChecked, checked); }
    // A wrapper whose view was never made therefore counts as checked. A caller who must tell the
    // two apart tests view() first.
    bool isChecked() const
    {
        return !view() || call(checkBoxProcs().isChecked);
    } // true without one
    // A ViewProc gets the view and the data but not the new state, which has to be read with
    // isChecked.
    void setChangeProc(ViewProc proc, void* clientData)
    {
        call(checkBoxProcs().setChangeProc, makeCallback(proc), clientData);
    }
};

// Whether the text can be edited is settled in create. Items are plain texts without a data
// pointer, so the choice is read back with getText, also from within the change procedure.
class CAVComboBoxView : public CAVBaseView {
public:
    using CAVBaseView::CAVBaseView;

    static HostView create(HostView parent, ItemId id, bool editable)
    {
        return comboBoxProcs().create(parent, id, editable);
    }

    void removeAllItems() { call(comboBoxProcs().removeAllItems); }
    void appendItem(HostText text) { call(comboBoxProcs().appendItem, text); }
    void setText(HostText text) override { call(comboBoxProcs().setText, text); }
    void getText(HostText text) const { call(comboBoxProcs().getText, text); }
    void setChangeProc(ViewProc proc, void* clientData)
    {
        call(comboBoxProcs().setChangeProc, makeCallback(proc), clientData);
    }
};
