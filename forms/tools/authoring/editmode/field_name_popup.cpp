/*
 * Shows a small pop-up beside a widget and carries edits between its controls and the field.
 * show() subscribes to events, builds the rows that the field type calls for and fills them
 * through refresh(); the commit methods take the other direction, and close() commits what is
 * pending before it lets go of the views. The two directions meet in Entry, which remembers the
 * text it last showed, so that a refresh doesn't overwrite typing and a change is delivered once.
 * A commit can rename the field, raise an alert or close the pop-up, so the field is looked up
 * anew each time and the views are held by shared pointers. Events that arrive in the middle of
 * other work are mostly answered by a scheduled call.
 */
#include "forms/tools/authoring/editmode/field_name_popup.h"

#include "forms/document/workflow/open_documents.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/kinds/radio_button/radio_field.h"
#include "forms/fields/tree/field_name.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/service_fields.h"
#include "forms/fields/undo/field_edit_undo.h"
#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/dialogkit/views/container_views.h"
#include "forms/host/dialogkit/views/input_views.h"
#include "forms/host/dialogkit/views/static_views.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/notifications.h"
#include "forms/tools/dialogs/properties/service_names.h"
#include "forms/util/screen/annot_views.h"
#include "forms/util/screen/current_page.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/authoring.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pd_model.h"

#include <optional>

namespace {

constexpr std::int32_t editWidth = 250;
constexpr std::int32_t warningWidth = 230;

// An edit or a combo, which knows what the person has changed since it was last filled or read.
template <class View> class Entry : public View {
public:
    // Text that differs from what was last filled or taken is a pending edit, and it stays until
    // takeChange() has fetched it.
    void fill(const CAS::Text& text)
    {
        if (read().compare(known_) != 0)
            return; // he is typing
        this->setText(text.handle());
        // Read back instead of copied from the argument: if the view alters the text on its way
        // in, that must not look like an edit by the person.
        known_ = read();
    }

    // Hands out each change once. With "A" known and "B" typed, the first call returns "B" and
    // makes it the known text, and the second returns nothing. This holds even if the commit then
    // refuses "B", so the next fill() can put the field's real text back.
    std::optional<CAS::Text> takeChange()
    {
        const CAS::Text text = read();
        return std::exchange(known_, text).compare(text) != 0 ? std::optional{text} : std::nullopt;
    }

private:
    CAS::Text read() const
    {
        CAS::Text text;
        this->getText(text.handle());
        return text;
    }

    CAS::Text known_;
};

HostView newLabel(HostView parent, UIStringId text, ItemId id = 0)
{
    CAVStaticTextView label{CAVStaticTextView::create(parent, id)};
    label.setText(MakeUIStringText(text).handle());
    return label.view();
}

HostView newIcon(HostView parent, const char* name, ItemId id = 0)
{
    CAVStaticIconView icon{CAVStaticIconView::create(parent, id)};
    icon.setIcon(PeluViewUserInterface.getIconByName(name));
    return icon.view();
}

// Estimates the height of wrapped text from its preferred size, taken as one line. A text of 600
// by 15 in a width of 250 gets 600 / 250 + 1 = 3 lines, so 45. An exact multiple such as 500 also
// gets 3, one line to spare.
void setWidth(CAVBaseView& view, std::int32_t width)
{
    const DevicePoint size = view.preferredSize();
    view.setBounds({0, 0, width, size.y * (size.x / width + 1)});
}

// Below the widget, above it, to its right or to its left: the first place that has room.
DevicePoint placeBeside(const DeviceRect& widget, const DeviceRect& shown, const DevicePoint& size)
{
    // The caller must have checked that the size fits into the shown area, since a clamp whose
    // lower bound exceeds its upper one is undefined. In an area of 800 by 600, a pop-up of 260 by
    // 120 for a widget with left 700, top 500 and bottom 520 moves left to 540. Below it would end
    // at 640, so it goes above, at 380.
    const std::int32_t left = std::clamp(widget.left, shown.left, shown.right - size.x);
    const std::int32_t top = std::clamp(widget.top, shown.top, shown.bottom - size.y);
    if (widget.bottom + size.y <= shown.bottom)
        return {left, widget.bottom};
    if (widget.top - size.y >= shown.top)
        return {left, widget.top - size.y};
    if (widget.right + size.x <= shown.right)
        return {widget.right, top};
    if (widget.left - size.x >= shown.left)
        return {widget.left - size.x, top};
    // No side has room, as with a widget that fills the view, so the pop-up covers the widget.
    return {widget.left, widget.top};
}

}

// Rows that the field doesn't call for have no view.
struct FieldNamePopup::Views {
    CAVNotifyView container;
    CAVTableContainerView rows;
    Entry<CAVTextEditView> nameEdit;
    Entry<CAVTextEditView> valueEdit;
    Entry<CAVComboBoxView> groupCombo;
    Entry<CAVComboBoxView> roleCombo;
    CAVStaticIconView hintIcon;
    CAVStaticTextView hintText;
    CAVTableContainerView warningRow;
    CAVStaticTextView warningText;
    CAVCheckBoxView requiredCheck;
    CAVStaticTextView showAllLink;
    CAVStaticTextView addAnotherLink;
};

FieldNamePopup::FieldNamePopup() = default;

// Closing commits edits and calls the host, and an error from either must not leave a destructor.
FieldNamePopup::~FieldNamePopup()
{
    tryHost([&] { close(); });
}

// One pop-up is kept for each document state and used again for the next widget. The cast relies
// on this slot holding no other kind of DocumentPopup.
FieldNamePopup& FieldNamePopup::of(DocFormState& state)
{
    if (!state.fieldNamePopup)
        state.fieldNamePopup = std::make_unique<FieldNamePopup>();
    return static_cast<FieldNamePopup&>(*state.fieldNamePopup);
}

// Entry point for callbacks from the host. It does nothing once the pop-up is closed. The copied
// pointer keeps the Views alive during the action, which may itself call close() and empty views_.
template <void (FieldNamePopup::*action)()> void FieldNamePopup::run(void* self)
{
    auto& popup = *static_cast<FieldNamePopup*>(self);
    if (const auto whileItRuns = popup.views_)
        (popup.*action)();
}

// Gives an action the signature that the views' change and click callbacks need.
template <void (FieldNamePopup::*action)()> void FieldNamePopup::runForView(HostView, void* self)
{
    run<action>(self);
}

// Runs the action after the current event instead of inside it. The earlier request is cancelled
// first, so a burst of requests ends in a single call.
template <void (FieldNamePopup::*action)()> void FieldNamePopup::schedule()
{
    cancel<action>();
    PeluViewUserInterface.scheduleCallback(hostCallback<run<action>>(), this, 0);
}

// A pending call is found by its callback and object, so both must be the same as in schedule().
template <void (FieldNamePopup::*action)()> void FieldNamePopup::cancel()
{
    PeluViewUserInterface.cancelDeferredCall(hostCallback<run<action>>(), this);
}

// Looked up for each use instead of being stored, because a rename can leave the widget with a
// different field.
CPDField* FieldNamePopup::findField() const
{
    return widget_ ? GetFieldFromAnnot(widget_) : nullptr;
}

// Closing first commits what was typed for the previous widget, while widget_ still points to it.
// views_ is set before follow(), because close() returns early without it and would then leave the
// subscriptions in place. The combos get their lists before refresh() fills in the current texts.
void FieldNamePopup::show(PageView pageView, PDAnnot widget)
{
    close();
    CPDField* field
        = pageView && PDModel.isAnnotValid(widget) ? GetFieldFromAnnot(widget) : nullptr;
    if (!field)
        return;
    pageView_ = pageView;
    widget_ = widget;
    views_ = std::make_shared<Views>();
    follow(true);
    buildViews(*field);
    listChoices(*field);
    refresh();
}

void FieldNamePopup::close()
{
    if (!views_)
        return;
    // Comes first because the commits need views_, widget_ and pageView_. An error in them doesn't
    // keep the pop-up open.
    tryHost([&] { commitPending(); });
    // A commit can lead to a nested close(), for example through an event during an alert. The
    // nested call has then done the rest, and views_ is empty here. The nesting ends because
    // takeChange() gives each change out once.
    const std::shared_ptr<Views> views = std::move(views_);
    if (!views)
        return; // it has closed meanwhile
    follow(false);
    // These are the actions that this class schedules. One left pending could run on a pop-up that
    // has been destroyed, so any newly scheduled action needs its cancel here too.
    cancel<&FieldNamePopup::close>();
    cancel<&FieldNamePopup::refresh>();
    cancel<&FieldNamePopup::reposition>();
    pageView_ = nullptr;
    widget_ = nullptr;
    // Released through the local pointer, after the subscriptions and pending calls that refer to
    // the pop-up are gone.
    views->container.release();
}

// Builds a single column, so the order of creation is the order on the screen. A radio button gets
// its value and its group, other fields their name and, in a Sivorn form, the role. Controls that
// are not created here stay without a view.
void FieldNamePopup::buildViews(CPDField& field)
{
    Views& views = *views_;
    views.container.setView(
        CAVNotifyView::create(PeluViewUserInterface.getPageViewRootView(pageView_), nullptr, 0));
    views.container.setOpacity(1);
    views.rows.setView(CAVTableContainerView::create(views.container.view(), nullptr, 0));
    views.rows.setColumnCount(1);
    views.container.setContent(views.rows);
    const HostView rows = views.rows.view();

    const auto makeEdit = [&](CAVTextEditView& edit, UIStringId title, ItemId id) {
        newLabel(rows, title);
        edit.setView(CAVTextEditView::create(rows, id));
        edit.setWidth(editWidth);
        // The accepted text isn't used; commitPending() reads the edits itself and so picks up
        // pending changes in the other rows as well.
        edit.setAcceptedProc(
            [](HostView, HostText, void* self) { run<&FieldNamePopup::commitPending>(self); });
        edit.setAcceptedData(this);
    };
    const auto makeCombo = [&](CAVComboBoxView& combo, UIStringId title, ItemId id, bool editable) {
        newLabel(rows, title);
        combo.setView(CAVComboBoxView::create(rows, id, editable));
        combo.setChangeProc(runForView<&FieldNamePopup::commitPending>, this);
    };
    const auto makeLink = [&](CAVStaticTextView& link, UIStringId title, ItemId id, ViewProc proc) {
        constexpr std::int32_t underlined = 4;
        link.setView(newLabel(rows, title, id));
        link.setFont(PeluViewUserInterface.getUIFont(-11, underlined));
        link.setClickProc(proc);
        link.setClickData(this);
    };

    const bool isRadio = field.getType() == "RadioButton"_atom;
    if (isRadio) {
        makeEdit(views.valueEdit, IDS_FIELD_RENAME_RADIOBTNNAME, "fval"_id);
        // Editable, so that the person can type the name of a new group as well as pick an
        // existing one.
        makeCombo(views.groupCombo, IDS_FIELD_RENAME_RADIOGRPNAME, "fgrp"_id, true);
        const HostView hintRow = CAVTableContainerView::create(rows, nullptr, 0);
        views.hintIcon.setView(newIcon(hintRow, "QV_Info_Sm_N.png", "finf"_id));
        views.hintText.setView(newLabel(hintRow, IDS_FIELD_RENAME_RADIOBTNINFO));
        setWidth(views.hintText, editWidth);
        // Showing or hiding the hint changes the preferred height, so the pop-up has to be placed
        // anew.
        views.hintIcon.setClickProc([](HostView, void* self) {
            auto& popup = *static_cast<FieldNamePopup*>(self);
            popup.views_->hintText.setVisible(!popup.views_->hintText.isVisible());
            popup.reposition();
        });
        views.hintIcon.setClickData(this);
        views.warningRow.setView(CAVTableContainerView::create(rows, nullptr, 0));
        newIcon(views.warningRow.view(), "A_Alert2_Sm_N.png");
        // The text is set already here because setWidth() derives the height from it.
        // updateRadioWarning() exchanges the words later but doesn't measure again.
        views.warningText.setView(newLabel(
            views.warningRow.view(), IDS_FIELD_RENAME_RADIO_WARNING_DUPLICATE_VALUE, "fwrn"_id));
        setWidth(views.warningText, warningWidth);
    } else {
        makeEdit(views.nameEdit, IDS_FIELD_RENAME_FIELDNAME, "fnam"_id);
        if (IsSivornForm(PDModel.getCosDoc(field.getDocument())))
            makeCombo(views.roleCombo, IDS_SIVORN_LABEL_WHO_SIGNS, "frol"_id, false);
    }

    views.requiredCheck.setView(CAVCheckBoxView::create(rows, "freq"_id));
    views.requiredCheck.setText(MakeUIStringText(IDS_FIELD_RENAME_REQUIRED).handle());
    views.requiredCheck.setChangeProc(runForView<&FieldNamePopup::commitRequired>, this);
    makeLink(views.showAllLink, IDS_FIELD_RENAME_SHOWALL, "fall"_id,
        runForView<&FieldNamePopup::showAll>);
    if (isRadio)
        makeLink(views.addAnotherLink, IDS_FIELD_RENAME_ADDANOTHER, "fadd"_id,
            runForView<&FieldNamePopup::addAnother>);
}

// The groups are gathered only if there is a combo to show them, which spares other field types a
// walk through the tree.
void FieldNamePopup::listChoices(CPDField& field)
{
    if (views_->groupCombo.view())
        field.getTree().forEachField(true, [&](CPDField* each) {
            if (each->getType() == "RadioButton"_atom)
                views_->groupCombo.appendItem(each->getFullName().toText().handle());
            return true;
        });
    // commitRole() gets the chosen label back as text and turns it into a token, and refresh()
    // turns a name into a label. An entry added here has to be known to both lookups.
    for (const UIStringId role : {IDS_SIVORN_LABEL_ANYONE, IDS_SIVORN_LABEL_SENDER,
             IDS_SIVORN_LABEL_SIGNER, IDS_SIVORN_LABEL_SIGNER1, IDS_SIVORN_LABEL_SIGNER2,
             IDS_SIVORN_LABEL_SIGNER3, IDS_SIVORN_LABEL_SIGNER4, IDS_SIVORN_LABEL_SIGNER5,
             IDS_SIVORN_LABEL_SIGNER6, IDS_SIVORN_LABEL_PREFILL})
        views_->roleCombo.appendItem(MakeUIStringText(role).handle());
}

// Subscribes and unsubscribes in one place, so that each removal passes exactly the callback and
// object that were registered. Call it once with true and once with false for each showing.
void FieldNamePopup::follow(bool on)
{
    const auto subscribe = [&](HostNotification number, auto callback) {
        if (on)
            PeluView.registerNotification(number, extensionID, callback, this);
        else
            PeluView.unregisterNotification(number, extensionID, callback, this);
    };
    subscribe(HostNotification::didChangePageView, hostCallback<onViewChanged>());
    subscribe(HostNotification::didChangeAnnot, hostCallback<onAnnotChanged>());
    constexpr FormsNotification removal = FormsNotification::FieldWillBeRemoved;
    if (on) {
        PeluViewUserInterface.setViewEventHook(hostCallback<onViewEvent>(), this);
        removalListener_ = AddFormsNotificationListener(
            removal, hostCallback<onFieldWillBeRemoved>(), nullptr, this);
    } else {
        PeluViewUserInterface.removeViewEventHook(hostCallback<onViewEvent>(), this);
        // The listener is found by the number that was kept when it was added. A failure here must
        // not stop close() from releasing the views.
        tryHost([&] { RemoveFormsNotificationListener(removal, removalListener_); });
    }
}

// Into the field

void FieldNamePopup::commitPending()
{
    // Holds the views because a commit may close the pop-up, and the later rows still have to be
    // read. After such a close widget_ is null, so the remaining commits find no field and do
    // nothing.
    const std::shared_ptr<Views> views = views_;
    // Before it joins a group, so that the button doesn't bring a choice that the group has.
    if (const auto value = views->valueEdit.takeChange())
        commitValue(*value);
    // Both changes are taken before either is committed. A field has a name edit or a group combo,
    // not both, so at most one of them holds a name.
    for (const auto& name : {views->nameEdit.takeChange(), views->groupCombo.takeChange()})
        if (name)
            commitName(*name);
    if (const auto role = views->roleCombo.takeChange())
        commitRole(*role);
    // Asks the member, not the local copy: the warning is worth updating only while the pop-up is
    // still open.
    if (views_)
        updateRadioWarning();
}

// Renames the field or, for a radio button, moves it to the group of that name. A name that can't
// be normalized or hasn't changed is dropped without a message; one that clashes with another
// field raises an alert. In either case the next refresh() puts the field's real name back into
// the row.
void FieldNamePopup::commitName(const CAS::Text& text)
{
    CPDField* field = findField();
    FormString name = FormString::fromText(text.handle());
    if (!field || !CanChangeWidget(widget_) || !NormalizeFieldName(name)
        || name.compareChars(field->getFullName()) == 0)
        return;
    const ViewDoc view = PeluView.getPageViewDoc(pageView_);
    if (CheckFieldName(&field->getTree(), name, field->getType(), field)
        != FieldNameCheck::usable) {
        CAVAlert{view}.runWithMessageId(CAVAlert::error, AlertRecord::ok, IDS_ERROR_NAMETYPECLASH);
        return;
    }
    // Copied because the rename sends notifications and may end in close(), which clears widget_.
    // After it, the code goes on with the field that rename() returns, which may be null.
    const PDAnnot widget = widget_;
    if (CPDField* renamed = field->rename(name, widget, true))
        renamed->regenerateAppearances({}, false);
    InvalidateAnnotInAllViews(view, widget);
}

void FieldNamePopup::commitValue(const CAS::Text& text)
{
    FormString value = FormString::fromText(text.handle());
    // Carriage returns and outer spaces don't belong to the value: " Yes\r" becomes "Yes". A text
    // that is empty after this is ignored and the old value stays.
    value.replace(FormString::plain("\r"), FormString::plain(""));
    value.trim();
    // Null if the field is gone or the widget isn't one of the check box kind, so the value is
    // changed for no other type.
    auto* button
        = dynamic_cast<CChkBxBasedWidget*>(findField() ? GetWidgetFromAnnot(widget_) : nullptr);
    if (!button || !CanChangeWidget(widget_) || value.isEmpty()
        || value.compareChars(button->getExportValue()) == 0)
        return;
    const PDAnnot widgets[] = {widget_};
    RunWidgetEdits(PeluView.getPageViewDoc(pageView_), widgets, [&](PDAnnot, CPDField&, CWidget&) {
        // Setting the value can destroy the widget, so the appearance is redone only if it is
        // still there.
        const WidgetGuard guard{*button};
        button->setExportValue(value);
        if (guard)
            button->regenerateAppearance();
    });
}

// The role is kept as a token within the field's name, so choosing a role is a rename. A token
// that is present is replaced in its place. Otherwise one is appended, preceded by the Sivorn text
// if the name has neither a Sivorn label nor a service name yet.
void FieldNamePopup::commitRole(const CAS::Text& label)
{
    const CPDField* field = findField();
    if (!field)
        return;
    CAS::Text name = field->getFullName().toText();
    const CAS::Text token = GetSivornRoleToken(label);
    if (const CAS::Text present = FindSivornRoleToken(name); !present.isEmpty()) {
        name.replace(present, token);
    } else {
        if (FindSivornWidgetLabel(name).isEmpty() && !HasSivornServiceName(name))
            name.append(MakeUIStringText(IDS_SIVORN));
        name.append(token);
    }
    // Takes the same path as a typed name, with its checks for rights and clashes.
    commitName(name);
}

// The flag belongs to the field, so for a radio button it holds for the whole group. The
// conditions are tested again here, because the state of the check box dates from the last
// refresh().
void FieldNamePopup::commitRequired()
{
    if (CPDField* field = findField();
        !field || !field->supportsRequired() || !CanChangeWidget(widget_))
        return;
    const auto operation
        = views_->requiredCheck.isChecked() ? CPDField::addFlags : CPDField::clearFlags;
    const PDAnnot widgets[] = {widget_};
    RunWidgetEdits(PeluView.getPageViewDoc(pageView_), widgets,
        [&](PDAnnot, CPDField& field, CWidget&) { field.setFlags(operation, flagRequired); });
}

void FieldNamePopup::showAll()
{
    // Scheduled because this runs inside a click on one of the pop-up's own views, which close()
    // releases. It also keeps pageView_ valid for the call below.
    schedule<&FieldNamePopup::close>();
    PeluView.showSelectionProperties(PeluView.getPageViewDoc(pageView_));
}

// Leaves the group's name in the document state and activates the radio button tool. The next
// button that is created takes the name and joins the group.
void FieldNamePopup::addAnother()
{
    schedule<&FieldNamePopup::close>();
    // The deferred close hasn't run yet, so pageView_ and widget_ can still be used here.
    DocFormState* state = GetOpenDocuments().getDocStateForView(PeluView.getPageViewDoc(pageView_));
    if (const CPDField* field = findField(); field && state)
        state->radioGroupName = field->getFullName().toText();
    PeluView.setActiveTool(PeluView.getToolByType("RadioButton"_atom), true);
}

// Out of the field

void FieldNamePopup::refresh()
{
    // If the widget has lost its field, the controls keep what they show.
    CPDField* field = findField();
    if (!field)
        return;
    Views& views = *views_;
    const bool canChange = CanChangeWidget(widget_);
    views.requiredCheck.setEnabled(canChange && field->supportsRequired());
    views.groupCombo.setEnabled(canChange);
    views.roleCombo.setEnabled(canChange);
    views.nameEdit.setReadOnly(!canChange);
    views.valueEdit.setReadOnly(!canChange);

    const CAS::Text name = field->getFullName().toText();
    views.requiredCheck.setChecked(field->getFlags() & flagRequired);
    // fill() skips a row with a pending edit, so a refresh caused by another change doesn't
    // disturb the typing.
    views.nameEdit.fill(name);
    views.groupCombo.fill(name);
    // Worked out from the name, where commitRole() puts the role, so it follows any rename.
    views.roleCombo.fill(GetSivornRoleLabel(name));
    if (auto* button = dynamic_cast<CChkBxBasedWidget*>(field->findWidget(widget_)))
        views.valueEdit.fill(button->getExportValue().toText());
    updateRadioWarning();
}

void FieldNamePopup::updateRadioWarning()
{
    if (auto* group = dynamic_cast<CRadioField*>(findField())) {
        // The cast relies on the widgets of a radio field being of the check box kind.
        const FormString value
            = static_cast<CChkBxBasedWidget*>(group->findWidget(widget_))->getExportValue();
        const bool isAlone = group->getWidgetCount() == 1;
        CAS::Text warning
            = MakeUIStringText(isAlone ? IDS_FIELD_RENAME_RADIO_WARNING_ONEBUTTON
                                       : IDS_FIELD_RENAME_RADIO_WARNING_DUPLICATE_VALUE);
        warning.replaceCString("%VALUE%", value.toText());
        views_->warningText.setText(warning.handle());
        // The count includes this button, so a duplicate starts at 2. With the values A, A and B,
        // the warning shows for either A and not for B. A button that is alone in its group gets
        // the other text, whatever its value.
        views_->warningRow.setVisible(isAlone || group->countWidgetsWithExportValue(value) > 1);
    }
    // Also reached for other field types, since refresh() leaves the placing to this method.
    reposition();
}

void FieldNamePopup::reposition()
{
    const int page = GetAnnotPageIndex(widget_);
    // Hidden, not closed: when the page scrolls back into view, the pop-up returns with whatever
    // was typed.
    if (page < 0 || !PeluView.isPageShown(pageView_, page))
        return views_->container.setVisible(false);
    const CurrentPage current{pageView_, page};
    const DeviceRect widget = PeluView.getAnnotRect(pageView_, widget_);
    const DeviceRect shown = PeluView.getAperture(pageView_);
    const DevicePoint size = views_->rows.preferredSize();
    // Part of the widget must be visible and the pop-up must fit into the shown area.
    // placeBeside() depends on the second condition for its clamps.
    const bool hasPlace = IntersectIntRects(widget, shown) && size.x <= shown.right - shown.left
        && size.y <= shown.bottom - shown.top;
    if (hasPlace) {
        const auto [left, top] = placeBeside(widget, shown, size);
        views_->container.setBounds({left, top, left + size.x, top + size.y});
    }
    views_->container.setVisible(hasPlace);
}

// What happens around it

void FieldNamePopup::onViewEvent(const ViewEvent* event, void* self)
{
    // The closing key takes the same way as a press outside, so what was typed is committed and
    // not discarded.
    if (event->kind == ViewEvent::pressOutside || event->kind == ViewEvent::closingKey)
        static_cast<FieldNamePopup*>(self)->close();
}

void FieldNamePopup::onViewChanged(PageView pageView, std::int32_t, void* self)
{
    // Changes in other page views are ignored. Scrolling can report many changes in a row, and
    // scheduling turns them into one move.
    if (auto& popup = *static_cast<FieldNamePopup*>(self); pageView == popup.pageView_)
        popup.schedule<&FieldNamePopup::reposition>();
}

void FieldNamePopup::onAnnotChanged(PDAnnot annotation, Atom key, void* self)
{
    auto& popup = *static_cast<FieldNamePopup*>(self);
    // The annotation's flags, appearance and rectangle are the entries that bear on what the
    // pop-up shows or where it lies. The commits cause such changes themselves, so the refresh
    // waits until they have finished.
    if (annotation == popup.widget_ && (key == "F"_atom || key == "AP"_atom || key == "Rect"_atom))
        popup.schedule<&FieldNamePopup::refresh>();
}

void FieldNamePopup::onFieldWillBeRemoved(FormsNotificationRecord* record, void* self)
{
    auto& popup = *static_cast<FieldNamePopup*>(self);
    const CosObj dictionary = PDModel.getAnnotCosObj(popup.widget_);
    if (!record->field || !OwnsWidget(*record->field, dictionary))
        return;
    // During a rename the old field goes while the widget lives on under another one, so the
    // pop-up stays and reads the new state. Either answer is scheduled, because the field is still
    // in place while this notification runs.
    if (Cos.dictHasKey(dictionary, "renaming"_atom))
        popup.schedule<&FieldNamePopup::refresh>();
    else
        popup.schedule<&FieldNamePopup::close>();
}
