/*
 * Handles combo boxes on the page before, between and around their edits. A key, a click or a
 * returning focus leads to beginEdit, which sets up the client, the drop-down state and the
 * in-place edit in this order. From then on the edit takes the keys and clicks, except for a press
 * on the button, which opens the list. While nothing is edited, draw chooses between the stored
 * appearance and one with room for the button. Date fields come through here too, but with a
 * calendar and without the button.
 */
#include "forms/fields/above/page_view.h"
#include "forms/fields/above/xfa_field_edits.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/appearance/text/field_text.h"
#include "forms/fields/base/field_edit_handler.h"
#include "forms/fields/base/field_edit_handlers.h"
#include "forms/fields/base/in_place_edit.h"
#include "forms/fields/kinds/choice/choice_widget.h"
#include "forms/fields/kinds/combo_box/combo_button.h"
#include "forms/fields/kinds/combo_box/combo_drop_down.h"
#include "forms/fields/kinds/combo_box/combo_edit_client.h"
#include "forms/fields/support/edit_keys.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/cursors.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/keys.h"

namespace {

// Null for other fields that are handled as combo boxes: the calendar has a button of its own.
CWidget* findWidgetWithButton(PDAnnot annotation)
{
    CWidget* widget = GetWidgetFromAnnot(annotation);
    return widget && !IsDateTimeField(widget->getField()) ? widget : nullptr;
}

void beginEdit(PDAnnot annotation, PageView pageView, const FocusRecord* focus)
{
    const DeviceRect rect = PeluView.getAnnotRect(pageView, annotation);
    CPDField* field = GetFieldFromAnnot(annotation);
    // An empty rectangle leaves no room to edit in, and a second edit of the same annotation would
    // replace the state of the first.
    if (rect.left == rect.right || rect.top == rect.bottom || !field
        || !field->findWidget(annotation) || FindInPlaceEdit(pageView, annotation))
        return;

    const std::int32_t error = tryHost([&] {
        TextEditParams params;
        GetTextEditParams(annotation, params);
        const bool isReadOnly = field->getFlags() & flagReadOnly;
        auto client = std::make_unique<WComboEditClient>(pageView, annotation, isReadOnly);
        // The state only borrows the client, which belongs to the edit from CreateInPlaceEdit on.
        // It comes first, so that the client finds it during creation. If creation fails, the
        // client's destructor takes it out again.
        ComboDropDownState& state = AddComboDropDownState(pageView, client.get());
        if (IsDateTimeField(field))
            state.datePicker = std::make_unique<XFADatePicker>(pageView, annotation);
        CreateInPlaceEdit(params, pageView, std::move(client), annotation, true,
            HasXFAForm(field->getDocument()));
    });
    // Listeners hear of each step, and any of them may end the edit.
    const auto edit = [&] { return FindInPlaceEdit(pageView, annotation); };
    // The error that tryHost caught is used only when no edit came about.
    if (!edit()) {
        OfferMissingLanguage(pageView, error, IDS_SELFHEAL_FORM_ACTION);
        return;
    }
    EndEditAfterError(pageView, tryHost([&] {
        // Before the edit is made visible, so that its text never appears under the button.
        FindComboDropDownState(pageView)->client->fitTextArea();
        if (edit())
            edit()->setActive(true);
        if (edit())
            edit()->setVisible(true, true);
        // After a click the pointer decides where the caret goes, so only other ways in select the
        // whole text.
        if (edit() && focus && focus->origin != FocusRecord::pointer)
            edit()->selectAll();
    }));
}

bool focusChanged(PDAnnot annotation, PageView pageView, bool gained)
{
    // Gaining the focus doesn't begin an edit; it only lets the opening event be sent once. Losing
    // it clears the text selection if this annotation is being edited.
    if (gained)
        NoteComboFocus();
    else if (FindInPlaceEdit(pageView, annotation))
        ClearTextSelection(PeluView.getPageViewDoc(pageView));
    return true;
}

bool keyDown(PDAnnot annotation, PageView pageView, std::uint16_t key, std::int16_t modifiers)
{
    CPDField* field = GetFieldFromAnnot(annotation);
    const bool endsEdit = key == enterKey || key == returnKey;
    if ((!endsEdit && key != upKey && key != downKey && !BeginsEdit(key, modifiers)) || !field
        || (field->getFlags() & flagReadOnly) || !PeluView.isFocusAnnot(pageView, annotation))
        return false;
    // While an edit is going on, Enter and Return take the path of a lost focus, and other keys
    // are reported as not handled.
    if (FindComboDropDownState(pageView))
        return endsEdit && focusChanged(annotation, pageView, false);
    FireXFAFieldEntry(pageView, annotation);
    const FocusRecord byKey;
    beginEdit(annotation, pageView, &byKey);
    // The key that began the edit goes on into it, so the first letter isn't lost and an arrow
    // opens the list at once. Enter and Return only begin the edit.
    if (PeluTextEditCtrl* edit = FindInPlaceEdit(pageView, annotation); edit && !endsEdit) {
        const char16_t character = key;
        edit->keyDown({&character, 1}, modifiers);
    }
    return true;
}

void activate(PDAnnot annotation, PageView pageView)
{
    // Works as a switch, like Enter: it begins an edit where there is none and otherwise takes the
    // path of a lost focus.
    keyDown(annotation, pageView, enterKey, 0);
}

void mouseDown(PDAnnot annotation, PageView pageView, std::int32_t x, std::int32_t y, std::int16_t,
    std::int16_t clickCount)
{
    if (!PeluView.isFocusAnnot(pageView, annotation))
        return;
    // The form hears of the entry only when no edit is going on in this page view, so further
    // clicks in the text don't repeat it.
    if (!FindComboDropDownState(pageView))
        FireXFAFieldEntry(pageView, annotation);
    if (!FindInPlaceEdit(pageView, annotation)) {
        // Marked as coming from the pointer, so that beginEdit leaves the selection to the
        // tracking below.
        const FocusRecord focus{.x = x, .y = y, .origin = FocusRecord::pointer};
        beginEdit(annotation, pageView, &focus);
    }
    // Looked up again, since beginning may have failed or a listener may have ended the edit.
    PeluTextEditCtrl* edit = FindInPlaceEdit(pageView, annotation);
    CWidget* widget = findWidgetWithButton(annotation);
    if (!edit)
        return;
    if (widget && !(widget->getField()->getFlags() & flagReadOnly)
        && IsPointOnComboButton(pageView, *widget, x, y))
        OpenComboDropDown(PeluView.getPageViewDoc(pageView), annotation);
    else
        edit->trackMouse(x, y, clickCount);
}

bool adjustCursor(PDAnnot annotation, PageView pageView, std::int32_t x, std::int32_t y)
{
    constexpr std::uint32_t arrow = 3;
    CWidget* widget = findWidgetWithButton(annotation);
    if (widget && IsPointOnComboButton(pageView, *widget, x, y))
        PeluView.setCursor(GetCursorByIndex(arrow));
    else
        SetTextCursor(annotation);
    return true;
}

void reactivate(PDAnnot annotation, PageView pageView, const FocusRecord* focus)
{
    // A focus set by the program doesn't resume editing, and neither does any other while a text
    // context is active in the document.
    if (focus && focus->origin != FocusRecord::program
        && !FindActiveTextContext(PeluView.getPageViewDoc(pageView)))
        beginEdit(annotation, pageView, focus);
}

// Of several dictionaries with one name, each shows the value that it came with until somebody
// changes the field.
bool showsOtherValue(const CWidget& widget)
{
    const CPDField& field = *widget.getField();
    // The name "T" marks the dictionary that holds the value: the widget's own or else its
    // parent's. If two dictionaries share a name and hold "A" and "B", the one that isn't the
    // field's differs and keeps its look.
    const CosObj own = widget.getAnnotDict();
    const CosObj holder = Cos.dictHasKey(own, "T"_atom) ? own : GetParentFieldDict(own);
    return !field.getNamesakes().empty() && holder != field.getDict() && IsDict(holder)
        && !CosObjectsEquivalent(
            Cos.getDictEntry(holder, "V"_atom), Cos.getDictEntry(field.getDict(), "V"_atom));
}

// The appearance with room for the button; the null object when the text needs none. The field's
// format script may delete the widget.
CosObj editAppearanceOf(PageView pageView, CComboWidget& widget)
{
    const ColorSpec none{ColorSpec::transparent};
    const FieldHighlight highlight
        = GetFieldHighlight(pageView, widget.getField(), widget.getAnnot());
    const ColorSpec border = highlight.border.value_or(none), fill = highlight.fill.value_or(none);
    const Fixed width = ComboButtonWidth(pageView);
    const CosObj appearance = widget.getEditAppearance(width, border, fill);
    // A null object here doesn't settle it yet: only if the text area needn't shrink for the
    // button is the stored appearance good enough, and otherwise one is built.
    if (!IsNull(appearance))
        return appearance;
    TextEditParams params;
    GetTextEditParams(widget.getAnnot(), params);
    return ComboTextAreaShrink(pageView, widget, params) == 0
        ? appearance
        : widget.buildEditAppearance(width, border, fill);
}

// Pages stay as somebody has signed them, whatever fonts the form has for its fields by now.
bool keepsSignedLook(CWidget& widget)
{
    return IsSignedPlainForm(widget.getDocument()) && widget.hasAppearance("N"_atom, Atom::none);
}

bool draw(PDAnnot annotation, PageView pageView, bool, const DeviceRect* update)
{
    // A running edit draws its own text and, through its client, the button as well.
    if (DrawInPlaceEdit(pageView, annotation, update))
        return true;
    auto* widget = dynamic_cast<CComboWidget*>(findWidgetWithButton(annotation));
    if (!widget)
        return DrawWidgetAppearance(pageView, annotation, "N"_atom, Atom::none, true), true;
    // Asking for the appearance can run a format script, so the widget may be gone before the
    // button is drawn.
    const WidgetGuard isStillThere{*widget};
    // The null object stands for the stored appearance, which is drawn below unchanged.
    const CosObj appearance = showsOtherValue(*widget) || keepsSignedLook(*widget)
        ? Cos.getNullObject()
        : editAppearanceOf(pageView, *widget);
    if (!isStillThere)
        return true;
    if (!IsNull(appearance))
        PeluView.drawAppearance(pageView, appearance, PeluView.getAnnotRect(pageView, annotation));
    else
        DrawWidgetAppearance(pageView, annotation, "N"_atom, Atom::none, true);
    // Last, so that the button lies over whichever appearance was drawn.
    DrawComboButton(pageView, *widget);
    return true;
}

}

void RegisterComboEditHandler()
{
    // Static, so that the handler outlives this call for whoever keeps a reference to it.
    static constexpr FieldEditHandler handler{
        .getType = [] { return Atom{"ComboBox"_atom}; },
        .draw = draw,
        .keyDown = keyDown,
        .focusChanged = focusChanged,
        .mouseDown = mouseDown,
        .rightClick = ShowInPlaceEditMenu,
        .adjustCursor = adjustCursor,
        .activate = activate,
        .beginEdit = beginEdit,
        .reactivate = reactivate,
    };
    RegisterFieldEditHandler(handler);
}
