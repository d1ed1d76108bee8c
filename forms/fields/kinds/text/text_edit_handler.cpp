/*
 * Connects the viewer's events with the editing of text in place: a table of functions, registered
 * for the types `Tx` and `Barcode`, opens an edit on focus, click or key, passes clicks and typing
 * on to it, and draws the widget while there is none. Every way in leads to beginEdit, which
 * gathers the parameters, hands them to a WTextEditClient and creates the edit; startEditing then
 * sees to caret, selection and visibility. No pointer to the edit is kept here: it is looked up by
 * page view and annotation each time, since any step may have ended it.
 */
#include "forms/engine/locale/fallback_list.h"
#include "forms/fields/above/page_view.h"
#include "forms/fields/above/xfa_field_edits.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/appearance/text/field_text.h"
#include "forms/fields/appearance/text/xfa_field_text.h"
#include "forms/fields/autofill/auto_fill.h"
#include "forms/fields/base/field_edit_handler.h"
#include "forms/fields/base/field_edit_handlers.h"
#include "forms/fields/base/in_place_edit.h"
#include "forms/fields/base/typed_format.h"
#include "forms/fields/kinds/barcode/paperform/pmd_barcode.h"
#include "forms/fields/kinds/text/text_edit_client.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/fields/kinds/text/text_widget.h"
#include "forms/fields/support/accessibility.h"
#include "forms/fields/support/edit_keys.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/preferences/forms_preferences.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/values/geometry.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "pellumo/api/keys.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <span>

namespace {

// What lies outside the page's crop box can't be seen, nor typed into.
void clipToCropBox(PageView pageView, TextEditParams& params)
{
    // The rectangle stays whole when the crop box cuts nothing off, and also when the two don't
    // meet at all. Otherwise the edit gets the part in view and may scroll, as the text was meant
    // for a larger box: a widget from 500 to 700 on a page cropped at 612 is edited from 500 to
    // 612.
    const FixedRect cropBox = PDModel.getCropBox(PeluView.getPageViewPage(pageView));
    FixedRect visible;
    if (!IntersectFixedRect(visible, cropBox, params.annotRect) || visible == params.annotRect)
        return;
    params.annotRect = visible;
    params.flags |= TextEditParams::scrolls;
}

// A numeric field of an XFA form takes numbers alone, unless a picture says what it takes.
void setUpNumericFilter(CPDField* field, WTextEditClient& client)
{
    // A picture of up to 3 characters doesn't count as one, so the filter is still set up beside
    // it. Fields whose value element is of another kind than these three take any character.
    constexpr std::size_t shortestPicture = 4;
    const XFANode node = field->getXFANode(true);
    const xqString picture = PeekXFAText(node, {XFATag::ui, XFATag::picture});
    if ((field->getFlags() & flagReadOnly) || picture.length() >= shortestPicture)
        return;
    const XFANode value = PeekXFAChoice(node, XFATag::value);
    const XFATag kind = GetXFATag(value);
    if (kind == XFATag::decimal || kind == XFATag::float_ || kind == XFATag::integer)
        client.setupNumericFilter(GetXFAPageLocale(static_cast<XFAFieldImpl&>(*node)), value);
}

// Where a click on a form that lays its text out itself puts the caret.
void placeCaretOnLaidOutText(PeluTextEditCtrl& edit)
{
    // Does nothing unless the form is rendered dynamically and the field has a node in it; the
    // caret is then left to the click that startEditing passes on.
    CWidget* widget = GetWidgetFromAnnot(edit.getAnnot());
    const XFAFormOfFields* form = widget ? FindXFAFormOfFields(widget->getDocument()) : nullptr;
    if (!form || !form->needsDynamicRender(false) || !widget->getField()->getXFANode(true))
        return;
    if (const XFABoxModel box = FindWidgetBoxModel(widget->getDocument(), widget->getLayoutId());
        box.hasText())
        edit.placeCaretAtBoxContent(box);
}

// The entry that was typed most often into such fields stands in an empty field that Tab leads to.
void proposeEntry(PeluTextEditCtrl& edit, CPDField* field, const FocusRecord& focus)
{
    // The list opens even when no entry is found, but an entry is put into the field only when
    // there is one and the field doesn't hold a number.
    if (focus.origin != FocusRecord::tab || !IsAutoFillTextField(field)
        || !GetFormsBoolPreference(FormsPreference::InlineAutoComplete, field->getDocument())
        || !GetFormsBoolPreference(FormsPreference::AutoCompleteOnTab)
        || !field->getValueString(FormString::utf16).isEmpty())
        return;
    constexpr std::size_t few = 10;
    constexpr double usual = 0.25;
    // Both are taken from the edit beforehand, as suggest may end it; after that call the edit
    // isn't touched again.
    const PageView pageView = edit.getPageView();
    const PDAnnot annotation = edit.getAnnot();
    const std::vector<CAS::Text> entries
        = GetAutoFillSuggestions(PeluView.getPageViewDoc(pageView), field, few, usual);
    if (!entries.empty() && GetTypedFormat(*field) != TypedFormat::number) {
        edit.suggest(entries.front());
        ReportTypedTextToAccessibility(field, entries.front());
    }
    ShowAutoFillList(pageView, annotation, {});
}

// An open edit chooses the cursor by position; without one the whole widget shows the text cursor.
// The answer is true either way.
bool adjustCursor(PDAnnot annotation, PageView pageView, std::int32_t x, std::int32_t y)
{
    if (PeluTextEditCtrl* edit = FindInPlaceEdit(pageView, annotation))
        edit->adjustCursorAt(x, y);
    else
        SetTextCursor(annotation);
    return true;
}

void startEditing(PDAnnot annotation, PageView pageView, const FocusRecord* focus)
{
    // Listeners hear of each step, and any of them may end the edit.
    const auto edit = [&] { return FindInPlaceEdit(pageView, annotation); };
    // The only use without a test: beginEdit has just found the edit, and nothing has run since.
    edit()->setActive(true);
    // For a click the order counts: the caret goes to the laid out text first, then the edit is
    // shown, and the click itself is passed on last as a single one. The selection below is
    // skipped, for it would undo the place that was clicked.
    if (focus && focus->origin == FocusRecord::pointer) {
        if (edit())
            placeCaretOnLaidOutText(*edit());
        if (edit())
            edit()->setVisible(true, false);
        if (edit())
            edit()->trackMouse(focus->x, focus->y, 1);
        return;
    }
    if (focus && edit()) {
        CPDField* field = GetFieldFromAnnot(annotation);
        // Read before proposeEntry, whose listeners may do away with the field; it isn't used
        // afterwards.
        const bool isMultiline = field->getFlags() & flagMultiline;
        proposeEntry(*edit(), field, *focus);
        // Comes after the proposal, so that a suggested entry is selected too and the next key
        // replaces it. In a multiline field the caret goes behind the text instead, where a key
        // can't wipe out several lines.
        if (edit() && isMultiline)
            edit()->select(EditChangeRecord::atEnd, EditChangeRecord::atEnd);
        else if (edit())
            edit()->selectAll();
    }
    if (!edit())
        return;
    edit()->setVisible(true, true);
    const auto [x, y] = PeluView.getMousePosition(pageView);
    // Focus that came by key may find the mouse elsewhere on the page, where the cursor is not
    // this widget's to change.
    if (focus && PointInIntRectInclusive(PeluView.getAnnotRect(pageView, annotation), x, y))
        adjustCursor(annotation, pageView, x, y);
}

void beginEdit(PDAnnot annotation, PageView pageView, const FocusRecord* focus)
{
    // A widget without width or height can't be edited, and a second edit is never opened on the
    // same widget.
    const DeviceRect rect = PeluView.getAnnotRect(pageView, annotation);
    if (rect.left == rect.right || rect.top == rect.bottom || FindInPlaceEdit(pageView, annotation))
        return;
    auto* field = dynamic_cast<CTextField*>(GetFieldFromAnnot(annotation));
    if (!field || !field->findWidget(annotation) || IsPaperBarcodeTextField(field, annotation))
        return;

    // The order matters: the rectangle is clipped once the parameters are filled in, the client is
    // built from the result, and takeLimits may still change them before the edit is created. The
    // numeric filter is set while the client is still owned here, as it then moves into the edit.
    const std::int32_t error = tryHost([&] {
        TextEditParams params;
        GetTextEditParams(annotation, params);
        clipToCropBox(pageView, params);
        auto client = std::make_unique<WTextEditClient>(pageView, annotation, params);
        client->takeLimits(params);
        setUpNumericFilter(field, *client);
        CreateInPlaceEdit(params, pageView, std::move(client), annotation, true,
            HasXFAForm(field->getDocument()));
    });
    // Success is judged by whether an edit exists, not by the error alone.
    if (!FindInPlaceEdit(pageView, annotation)) {
        OfferMissingLanguage(pageView, error, IDS_SELFHEAL_FORM_ACTION);
        return;
    }
    // An error from here on leaves an edit that is only half started, so the error is passed on to
    // have it ended.
    EndEditAfterError(pageView, tryHost([&] { startEditing(annotation, pageView, focus); }));
}

bool keyDown(PDAnnot annotation, PageView pageView, std::uint16_t key, std::int16_t modifiers)
{
    // Enter and Return merely open the edit, while a typed key also becomes its first input. With
    // an edit open already the answer is false, and the key isn't handled here.
    const bool isTyped = BeginsEdit(key, modifiers);
    if ((key != enterKey && key != returnKey && !isTyped)
        || !PeluView.isFocusAnnot(pageView, annotation) || FindInPlaceEdit(pageView, annotation))
        return false;
    FireXFAFieldEntry(pageView, annotation);
    // A record is passed rather than null, so that startEditing treats this as a gain of focus and
    // sets the selection.
    const FocusRecord byKey;
    beginEdit(annotation, pageView, &byKey);
    if (PeluTextEditCtrl* edit = isTyped ? FindInPlaceEdit(pageView, annotation) : nullptr) {
        // Takes back any selection that startEditing made, so the key adds to the text: with 12 in
        // the field, typing 3 gives 123 and not 3.
        edit->select(EditChangeRecord::atEnd, EditChangeRecord::atEnd);
        const char16_t character = key;
        edit->keyDown({&character, 1}, modifiers);
    }
    // True also when beginEdit declined, for instance on a paper barcode, so the key counts as
    // used.
    return true;
}

bool focusChanged(PDAnnot annotation, PageView pageView, bool gained)
{
    // Clears the selection only; losing the focus doesn't end the edit here.
    if (!gained && FindInPlaceEdit(pageView, annotation))
        ClearTextSelection(PeluView.getPageViewDoc(pageView));
    return true;
}

void mouseDown(PDAnnot annotation, PageView pageView, std::int32_t x, std::int32_t y, std::int16_t,
    std::int16_t clickCount)
{
    // A click on a widget without the focus is left alone. With an edit open, the click goes to it
    // with its count, so double clicks still work; otherwise it opens one, after the form has
    // heard of the entry.
    if (!PeluView.isFocusAnnot(pageView, annotation))
        return;
    if (PeluTextEditCtrl* edit = FindInPlaceEdit(pageView, annotation)) {
        ShowAutoFillList(pageView, annotation, edit->getText());
        edit->trackMouse(x, y, clickCount);
        return;
    }
    const FocusRecord focus{.x = x, .y = y, .origin = FocusRecord::pointer};
    FireXFAFieldEntry(pageView, annotation);
    beginEdit(annotation, pageView, &focus);
}

void reactivate(PDAnnot annotation, PageView pageView, const FocusRecord* focus)
{
    // Focus that a program set opens no edit, nor does any focus while another text context is
    // active in the document.
    if (focus && focus->origin != FocusRecord::program
        && !FindActiveTextContext(PeluView.getPageViewDoc(pageView)))
        beginEdit(annotation, pageView, focus);
}

// 12 device units, but no less than 7 points nor more than half the widget.
Fixed overflowMarkSize(PageView pageView, PDAnnot annotation)
{
    constexpr float deviceSize = 12, smallest = 7;
    float horizontal = 1, vertical = 1;
    PeluView.getDeviceScale(pageView, &horizontal, &vertical);
    const FixedRect rect = PDModel.getAnnotRect(annotation);
    // The bound of half the widget wins over the 7 points. At a scale of 2, 12 device units are 6
    // points, raised to 7; in a widget 100 wide and 10 high that comes down to 5.
    return std::min(PeluSupport.floatToFixed(std::max(deviceSize / horizontal, smallest)),
        std::min(widthOf(rect), heightOf(rect)) / 2);
}

bool draw(PDAnnot annotation, PageView pageView, bool, const DeviceRect* update)
{
    // An open edit paints the widget itself, so nothing is added to it.
    if (DrawInPlaceEdit(pageView, annotation, update))
        return true;
    auto* widget = dynamic_cast<CTextWidget*>(GetWidgetFromAnnot(annotation));
    if (!widget || widget->getField()->getType() == "Barcode"_atom)
        return false;
    const FieldHighlight highlight = GetFieldHighlight(pageView, widget->getField(), annotation);
    // Null stands for a colour that the highlight doesn't have.
    const ColorSpec* border = highlight.border ? &*highlight.border : nullptr;
    const ColorSpec* fill = highlight.fill ? &*highlight.fill : nullptr;
    const auto show = [&](CosObj appearance) {
        if (IsNull(appearance))
            return false;
        PeluView.drawAppearance(pageView, appearance, PeluView.getAnnotRect(pageView, annotation));
        return true;
    };
    const WidgetGuard isStillThere{*widget}; // measuring the text runs its format script
    if (GetFormsBoolPreference(FormsPreference::RuntimeShowOverflow)) {
        bool isDrawn = false;
        // An error while measuring leaves isDrawn false. The overflow appearance is given the
        // highlight colours as well, so once it is drawn the plain highlight below must not
        // follow. If the format script has deleted the widget, drawing ends here too.
        const std::int32_t error = tryHost([&] {
            isDrawn = widget->computeOverflowState() == CTextWidget::OverflowState::overflows
                && show(widget->getOverflowAppearance(
                    overflowMarkSize(pageView, annotation), border, fill));
        });
        if (isDrawn || OfferMissingLanguage(pageView, error) || !isStillThere)
            return true;
    }
    // False when there is no colour to show or no appearance came of it.
    return (border || fill)
        && show(widget->getHighlightAppearance(border, fill, Atom::none, Atom::none));
}

}

bool IsPaperBarcodeTextField(CPDField* field, PDAnnot annotation)
{
    auto* text = dynamic_cast<CTextField*>(field);
    // The barcode type of an XFA form decides alone: where there is one, `PMD` isn't looked at,
    // even if the type is none of the encoder's.
    if (CAS::Text type; text && text->getXFABarcodeType(&type))
        return IsEncoderSymbology(type.handle());
    return text && Cos.dictHasKey(PDModel.getAnnotCosObj(annotation), "PMD"_atom);
}

void RegisterTextEditHandler()
{
    static constexpr FieldEditHandler handler{
        .getType = [] { return Atom{"Tx"_atom}; },
        .draw = draw,
        .keyDown = keyDown,
        .focusChanged = focusChanged,
        .mouseDown = mouseDown,
        .rightClick = ShowInPlaceEditMenu,
        .adjustCursor = adjustCursor,
        .beginEdit = beginEdit,
        .reactivate = reactivate,
    };
    RegisterFieldEditHandler(handler);
}

void RegisterBarcodeEditHandler()
{
    // Takes over the functions for text as they stand, so RegisterTextEditHandler has to run
    // first; without it nothing is registered for barcodes. Only getType differs, and draw leaves
    // fields of this type to others.
    const FieldEditHandler* text = FindFieldEditHandler("Tx"_atom);
    if (!text)
        return;
    static FieldEditHandler handler;
    handler = *text;
    handler.getType = [] { return Atom{"Barcode"_atom}; };
    RegisterFieldEditHandler(handler);
}
