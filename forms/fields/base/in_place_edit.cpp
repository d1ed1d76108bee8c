/*
 * Connects the text edit that is under way on a page with the field code around it: finding and
 * drawing it, its background, cursor and menu, and what follows when it fails or ends without a
 * change. A lookup goes from page view and annotation to the document's text context, and from
 * there to the control. Positions come from the control in characters and are turned into UTF-16
 * units for listeners. Both notifications pass through one helper, which looks up field and widget
 * from the annotation and broadcasts nothing when there is no widget.
 */
#include "forms/fields/base/in_place_edit.h"

#include "forms/fields/above/scripts.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/support/accessibility.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/support/self_heal_offers.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/cursors.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/tables/notifications.h"
#include "forms/util/screen/annot_views.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/form_flags.h"

#include <unicode/ustring.h>
#include <unicode/utf16.h>

namespace {

// Neither the kind of context nor null is checked here, so callers first ask whether the
// annotation is in an active or an ending edit.
PeluTextEditCtrl* controlOf(PLTSInteractiveContext* context)
{
    return &static_cast<PLTSPeluInteractiveContext*>(context)->getControl();
}

}

PeluTextEditCtrl* FindInPlaceEdit(PageView pageView, PDAnnot annotation)
{
    const ViewDoc view = PeluView.getPageViewDoc(pageView);
    return IsAnnotInActiveEdit(view, annotation) ? controlOf(FindActiveTextContext(view)) : nullptr;
}

bool DrawInPlaceEdit(PageView pageView, PDAnnot annotation, const DeviceRect* update)
{
    PeluTextEditCtrl* edit = FindInPlaceEdit(pageView, annotation);
    const ViewDoc view = PeluView.getPageViewDoc(pageView);
    // An edit that is ending isn't found by FindInPlaceEdit, but its text still has to be drawn in
    // place of the widget.
    if (!edit && IsAnnotInEndingEdit(view, annotation))
        edit = controlOf(FindEndingTextContext(view));
    // A document can be open in several page views, and the control belongs to one of them. In the
    // others the answer is false.
    if (!edit || !edit->isShown() || edit->getPageView() != pageView)
        return false;
    edit->drawForClient(pageView, update ? *update : PeluView.getAperture(pageView));
    return true;
}

std::uint32_t UnitIndexOf(std::u16string_view text, std::uint32_t characters)
{
    std::uint16_t leads = 0; // as wide as the units, so that the compiler takes many at once
    for (const char16_t unit : text)
        leads |= U16_IS_LEAD(unit);
    // Without lead surrogates each character is one unit, so the count is the index already, even
    // behind the end.
    if (!leads)
        return characters;
    std::uint32_t units = 0;
    for (; characters > 0 && units < text.size(); --characters)
        U16_FWD_1(text, units, text.size());
    // What the loop had no text for is added. Take "a", a character beyond U+FFFF and "b", which
    // are 3 characters in 4 units: 2 characters give 3 units, and 5 give 4 + 2 = 6, as far behind
    // the end as before.
    return units + characters;
}

std::uint32_t CharIndexOfUnit(std::u16string_view text, std::uint32_t units)
{
    // Counting must not read past the text. A text has no more characters than units, so the
    // unchanged number still lies behind its end.
    if (units > text.size())
        return units;
    return static_cast<std::uint32_t>(u_countChar32(text.data(), static_cast<std::int32_t>(units)));
}

CosObj BuildEditBackground(PageView pageView, PDAnnot annotation)
{
    // The frame is built for the screen, and the guard keeps the document's flags as they were
    // while that happens.
    const DocFlagsGuard unchanged{PeluView.getPageViewDoc(pageView)};
    CWidget* widget = GetWidgetFromAnnot(annotation);
    return widget ? widget->buildFrameAppearance(false) : Cos.getNullObject();
}

void ShowInPlaceEditMenu(PDAnnot annotation, PageView pageView, std::int32_t x, std::int32_t y,
    std::int16_t, std::int16_t)
{
    if (PeluTextEditCtrl* edit = FindInPlaceEdit(pageView, annotation))
        edit->popUpContextMenu(x, y);
}

void SetTextCursor(PDAnnot annotation)
{
    constexpr std::uint32_t text = 2, textUpwards = 5;
    CWidget* widget = GetWidgetFromAnnot(annotation);
    const int rotation = widget
        ? GetRotationRelativeToPage(annotation, widget->getRotation(), widget->getPageIndex())
        : 0;
    // Quarter turns take the upward cursor: 270 % 180 is 90, as is 90 itself, while 0 and 180 give
    // 0.
    PeluView.setCursor(GetCursorByIndex(rotation % 180 == 90 ? textUpwards : text));
}

bool OfferMissingLanguage(PageView pageView, std::int32_t error, std::int32_t messageId)
{
    // False leaves the error to the caller, who still has to deal with it.
    if (error == 0 || !DecodeSelfHealError(error))
        return false;
    CAS::Text message;
    if (messageId != 0)
        message.setFromScriptCode(static_cast<std::int16_t>(messageId));
    OfferSelfHealLanguageSupport(PeluView.getPageViewDoc(pageView), error, message);
    return true;
}

void EndEditAfterError(PageView pageView, std::int32_t error)
{
    if (error == 0)
        return;
    constexpr std::int32_t codeBits = 0xFFFFFF, alreadyReported = 0x30055;
    // This comes first because raising the error leaves the function.
    ClearTextSelection(PeluView.getPageViewDoc(pageView));
    // The top eight bits don't take part: 0x40030055 also counts as reported and isn't raised
    // again.
    if ((error & codeBits) != alreadyReported)
        raiseHostError(error);
}

namespace {

void notify(FormsNotification notification, const PeluTextEditCtrl& edit, HostText text,
    std::uint32_t start, std::uint32_t end)
{
    // Accessibility gets the positions in characters, and also when no widget is found below.
    ReportTextSelectionToAccessibility(start, end);
    CPDField* field = GetFieldFromAnnot(edit.getAnnot());
    CWidget* widget = field ? field->findWidget(edit.getAnnot()) : nullptr;
    if (!widget)
        return;
    // The record points into this text, which therefore has to live until the broadcast is over.
    const CAS::Text shownText = CAS::Text::fromTextHandle(text);
    const std::u16string_view shown = shownText.units(); // which are counted each time
    FormsNotificationRecord record;
    record.document = field->getDocument();
    record.field = field;
    record.widget = widget;
    record.atom = static_cast<std::uint64_t>(field->getType());
    record.selectionStart = static_cast<std::int32_t>(UnitIndexOf(shown, start));
    record.selectionEnd
        = start == end ? record.selectionStart : static_cast<std::int32_t>(UnitIndexOf(shown, end));
    record.caret = record.selectionEnd;
    record.text = shown.data();
    // In bytes, not units: 5 units make 10.
    record.textLength = static_cast<std::uint32_t>(shown.size() * sizeof(char16_t));
    record.pageView = edit.getPageView();
    record.annotation = widget->getAnnotDict();
    tryHost([&] { BroadcastFormsNotification(notification, record); });
}

}

void FollowSameEntry(CWidget& widget)
{
    CPDField& field = *widget.getField();
    if (HasXFAForm(field.getDocument()))
        return;
    const FieldGuard guard{field}; // format scripts may delete it
    const WidgetGuard isStillThere{widget};
    // Passwords and rich text are not compared with what the page shows; for them just the
    // calculations run.
    if (!(field.getFlags() & (flagPassword | flagRichText))) {
        auto* const list = dynamic_cast<CChoiceBasedField*>(&field);
        const FormString shown = field.getDisplayValue(
            list ? list->getDisplayText(FormString::pdfText) : FormString{});
        // Both guards are asked before the annotation's dictionary is read, since the display
        // value may have come from a script that deleted field or widget. The appearance is made
        // anew only when it doesn't say the words already.
        if (guard && isStillThere
            && !DigSigPrivHFT.saysWords(widget.getAnnotDict(), shown.toText().handle()))
            field.regenerateAppearances({}, false);
    }
    // Asked again after the steps above. Calculations don't need the widget, so the field alone
    // decides.
    if (guard)
        RunCalculations(field.getDocument(), &field);
}

void NotifyTextFieldValue(const PeluTextEditCtrl& edit)
{
    std::uint32_t start = 0, end = 0;
    edit.getSelection(start, end);
    notify(FormsNotification::TextFieldValueDidChange, edit, edit.getText().handle(), start, end);
}

void NotifyTextFieldSelection(
    const PeluTextEditCtrl& edit, std::uint32_t start, std::uint32_t end, HostText text)
{
    notify(FormsNotification::TextFieldSelectionDidChange, edit, text, start, end);
}
