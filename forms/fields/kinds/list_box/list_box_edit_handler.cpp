/*
 * Connects the list box control to the host's focus, mouse, keyboard and drawing events. An edit
 * lives as a control in a map with one entry per document view: focusChanged opens it through
 * openControl and, when focus goes, takes it out and commits or discards its selection. Mouse and
 * key events may open an edit themselves before passing the event on. While the edit runs,
 * selectionChanged reports each choice to accessibility and scripts, but the field's value changes
 * only in commit. Scripts can run in many of these calls and delete fields or end edits, hence the
 * guards and repeated lookups.
 */
#include "forms/fields/above/accessible_form.h"
#include "forms/fields/base/field_edit_handler.h"
#include "forms/fields/base/field_edit_handlers.h"
#include "forms/fields/base/in_place_edit.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/kinds/list_box/list_box_control.h"
#include "forms/fields/pages/focus_frame.h"
#include "forms/fields/support/accessibility.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/undo/field_edit_undo.h"
#include "forms/host/resources/cursors.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/tables/notifications.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/keys.h"

#include <map>

namespace {

std::map<ViewDoc, ListBoxEditControl::Owner>& controls()
{
    static std::map<ViewDoc, ListBoxEditControl::Owner> byDocument;
    return byDocument;
}

// The pointer is borrowed from the map and goes stale once the entry is replaced or erased, so
// look it up again after anything that may run scripts or change the focus.
ListBoxEditControl* findControl(PageView pageView)
{
    const auto found = controls().find(PeluView.getPageViewDoc(pageView));
    return found == controls().end() ? nullptr : found->second.get();
}

// The type is checked before the cast, so an annotation of another kind of field gives null just
// as one without a field does.
CLstBxField* findListBox(PDAnnot annotation)
{
    CPDField* field = GetFieldFromAnnot(annotation);
    return field && field->getType() == "ListBox"_atom ? static_cast<CLstBxField*>(field) : nullptr;
}

// The field's keystroke script hears of every choice. It can't refuse one here, as it can when the
// selection is committed.
void selectionChanged(PDAnnot annotation, const ListBoxEditControl::Change& change)
{
    CLstBxField* field = findListBox(annotation);
    if (!field)
        return;
    FormsNotificationRecord record;
    record.document = field->getDocument();
    record.field = field;
    record.atom = static_cast<std::uint64_t>(field->getType());
    record.value = field->getValueKey(FormString::utf16);
    record.change = change.currentText.as(FormString::utf16);
    record.selectionStart = change.byKey ? chosenByKey : chosenByPointer;
    ReportFieldValueToAccessibility(field, record.change);
    const FieldGuard guard{*field};
    // Both values are read before the notification goes out, so what is told afterwards doesn't
    // depend on what scripts do to the control meanwhile.
    const std::vector<std::uint32_t> selection(change.selection.begin(), change.selection.end());
    const std::uint32_t current = change.currentIndex;
    BroadcastFormsNotification(FormsNotification::FieldValidateChange, record);
    // A script may have deleted the field. The current index is passed on only for multiple
    // selection, where it can differ from what is selected.
    if (guard)
        TellFormSelection(*field, selection,
            field->getFlags() & flagMultiSelect ? std::optional(current) : std::nullopt);
}

void openControl(PDAnnot annotation, PageView pageView, CWidget& widget)
{
    const ViewDoc view = PeluView.getPageViewDoc(pageView);
    const DocFlagsGuard unchanged{view};
    ListBoxEditControl::Owner control = ListBoxEditControl::create(widget, pageView, true);
    // Captures the annotation and not the field, which is looked up anew at each change and may be
    // gone by then.
    control->setChangeCallback([annotation](const ListBoxEditControl::Change& change) {
        selectionChanged(annotation, change);
    });
    control->setActive(true);
    control->setPageNumber(widget.getPageIndex());
    const CosObj background = widget.buildFrameAppearance(false);
    const CosObj foreground = widget.buildFrameAppearance(true);
    control->setBackground(background);
    control->setForeground(foreground);
    // The control made its own copies, so the two originals are still owned here.
    for (CosObj copied : {background, foreground})
        if (!IsNull(copied))
            Cos.destroyObject(copied);
    // Stored last, when the control is fully set up. An edit already open for this view is
    // replaced without being committed.
    controls()[view] = std::move(control);
}

// Returns without an undo entry when the field refuses the selection or scripts delete the field.
// The control must be kept alive by the caller, because committing can remove it from the map.
void commit(CLstBxField& field, CWidget& widget, ViewDoc view, const ListBoxEditControl& control)
{
    const std::uint32_t topIndex = control.getTopIndex();
    // Created before the value changes but registered with the host only once the commit has
    // succeeded.
    FieldEditUndo undo{FieldEdit::valueChange, &widget, view};
    const FieldGuard guard{field};
    if (!field.commitSelection(control.getSelection()) || !guard)
        return;
    tryHost([&] {
        // Set before the appearances are regenerated, so that they can show the list scrolled as
        // it was in the edit.
        field.setTopIndex(topIndex);
        field.regenerateAppearances({}, false);
        undo.registerWithHost();
    });
}

bool focusChanged(PDAnnot annotation, PageView pageView, bool gained)
{
    if (gained && !PeluView.isFocusAnnot(pageView, annotation))
        return false; // its focus script has moved on, and nobody would end the edit
    // Whatever has become of the field, its edit ends.
    const auto ended = gained ? decltype(controls().extract(nullptr)){}
                              : controls().extract(PeluView.getPageViewDoc(pageView));
    // The control has already left the map here, so scripts run below find no edit for this view,
    // and the extracted node keeps it alive until the function returns. On gaining focus the node
    // is empty.
    CLstBxField* field = findListBox(annotation);
    CWidget* widget = field ? field->findWidget(annotation) : nullptr;
    if (!widget)
        return false;
    const std::uint32_t flags = field->getFlags();
    // A multiple-selection list draws its own frame around the current row, so only the
    // single-selection kind gets one around the annotation.
    if (!(flags & flagMultiSelect)) {
        if (gained)
            AddFrameAnnot(pageView, annotation);
        else
            RemoveFrameAnnot(pageView);
    }
    // A read-only field can take the focus and its frame, but gets no control.
    if (gained && !(flags & flagReadOnly))
        openControl(annotation, pageView, *widget);
    if (ended && !ended.mapped()->isCancelled() && ended.mapped()->isModified())
        commit(*field, *widget, ended.key(), *ended.mapped());
    else if (ended) {
        // Nothing is committed on this branch, though scripts may have heard of choices made
        // during the edit. The form is therefore told the field's stored selection again, provided
        // the widget outlives taking back the keystrokes.
        const WidgetGuard isStillThere{*widget};
        if (ended.mapped()->isCancelled())
            tryHost([&] { TakeBackKeystrokes(*field, ended.key()); });
        if (!isStillThere)
            return true;
        TellFormSelection(*field, field->getListContent().selected, std::nullopt);
    }
    InvalidateAnnotFrame(pageView, annotation);
    return true;
}

void mouseDown(PDAnnot annotation, PageView pageView, std::int32_t x, std::int32_t y, std::int16_t,
    std::int16_t)
{
    // A click can arrive with no edit open, for instance after an earlier click committed and
    // ended it while the focus stayed.
    if (!findControl(pageView))
        focusChanged(annotation, pageView, true);
    // Opening may have failed or been declined, as for a read-only field, so the result is looked
    // up rather than assumed.
    ListBoxEditControl* control = findControl(pageView);
    if (!control)
        return;
    bool isOnItem = false;
    const std::int32_t error = tryHost([&] { isOnItem = control->mouseDown(x, y); });
    OfferMissingLanguage(pageView, error, IDS_SELFHEAL_FORM_ACTION);
    // The scroll bar is no choice.
    control = findControl(pageView);
    // Ending the edit through focusChanged is what commits the choice. The control was looked up
    // again because scripts run by the click may have ended the edit already.
    if (isOnItem && control && control->commitsOnSelectionChange())
        focusChanged(annotation, pageView, false);
}

// Only the up and down arrows open an edit; with none open, other keys are reported as not
// handled.
bool keyDown(PDAnnot annotation, PageView pageView, std::uint16_t key, std::int16_t modifiers)
{
    if (!findControl(pageView) && (key == upKey || key == downKey))
        focusChanged(annotation, pageView, true);
    ListBoxEditControl* control = findControl(pageView);
    if (control)
        control->keyDown(key, modifiers);
    // The control sees Escape first; focusChanged then ends the edit and goes by isCancelled and
    // isModified to decide whether to commit.
    if (key == escapeKey)
        focusChanged(annotation, pageView, false);
    // The pointer may be stale after Escape and is only compared with null: the key counts as
    // handled if there was a control to receive it.
    return control != nullptr;
}

bool draw(PDAnnot, PageView pageView, bool focused, const DeviceRect*)
{
    ListBoxEditControl* control = findControl(pageView);
    return focused && control && !OfferMissingLanguage(pageView, tryHost([&] { control->draw(); }));
}

bool adjustCursor(PDAnnot, PageView pageView, std::int32_t x, std::int32_t y)
{
    constexpr std::uint32_t arrow = 3;
    tryHost([&] {
        if (ListBoxEditControl* control = findControl(pageView))
            control->adjustCursor(x, y);
        PeluView.setCursor(GetCursorByIndex(arrow));
    });
    return true;
}

// Works as a toggle: it opens an edit if the view has none, and otherwise ends the open one,
// committing a modified selection.
void activate(PDAnnot annotation, PageView pageView)
{
    focusChanged(annotation, pageView, !findControl(pageView));
}

}

// False only when the one selected row is clicked again. With row 3 selected, a click on row 3
// gives false; with rows 3 and 5 selected it gives true, as it does with no edit open.
bool ListBoxClickWouldChangeSelection(PageView pageView, std::int32_t x, std::int32_t y)
{
    const ListBoxEditControl* control = findControl(pageView);
    if (!control)
        return true;
    const std::vector<std::uint32_t> selection = control->getSelection();
    // The size is tested first because front() must not be called on an empty selection.
    return selection.size() != 1
        || control->itemAt(x, y) != static_cast<std::int32_t>(selection.front());
}

// Controls are kept by document, so the focus test is needed to make sure that the open edit
// belongs to this annotation and not to another list box. An empty optional means no edit, an
// empty vector an edit with nothing selected.
std::optional<std::vector<std::uint32_t>> FindListBoxEditSelection(PDAnnot annotation)
{
    CPDField* field = findListBox(annotation);
    const ViewDoc view = field ? PeluView.findViewDoc(field->getDocument()) : nullptr;
    const PageView pageView = view ? PeluView.getPageView(view) : nullptr;
    const ListBoxEditControl* control
        = pageView && PeluView.isFocusAnnot(pageView, annotation) ? findControl(pageView) : nullptr;
    return control ? std::optional(control->getSelection()) : std::nullopt;
}

// Commits a modified edit but leaves it open, unlike focusChanged, which takes it out of the map
// first.
void CommitListBoxEdit(ViewDoc view)
{
    const PageView pageView = PeluView.getPageView(view);
    const PDAnnot annotation = pageView ? PeluView.getFocusAnnot(pageView) : nullptr;
    CLstBxField* field = annotation ? findListBox(annotation) : nullptr;
    CWidget* widget = field ? field->findWidget(annotation) : nullptr;
    const auto found = controls().find(view);
    if (!widget || found == controls().end())
        return;
    // Shares ownership, since scripts run by the commit may erase the map entry, and openControl
    // below replaces it.
    const ListBoxEditControl::Owner control = found->second;
    if (control->isCancelled() || !control->isModified())
        return;
    control->noteCommit();
    const WidgetGuard isStillThere{*widget};
    commit(*field, *widget, view, *control);
    // Scripts may have refused the choice or made another one of it.
    if (isStillThere && findControl(pageView) == control.get()
        && field->getListContent().selected != control->getSelection())
        openControl(annotation, pageView, *widget);
}

// Drops the edit without committing it; does nothing if the view has none.
void EndListBoxEdit(ViewDoc view)
{
    controls().erase(view);
}

void RegisterListBoxEditHandler()
{
    // Static, so the table outlives this call.
    static constexpr FieldEditHandler handler{
        .getType = [] { return Atom{"ListBox"_atom}; },
        .draw = draw,
        .keyDown = keyDown,
        .focusChanged = focusChanged,
        .mouseDown = mouseDown,
        .adjustCursor = adjustCursor,
        .activate = activate,
    };
    RegisterFieldEditHandler(handler);
}
