/*
 * Fills the PeluTextServices table, through which other plug-ins measure and draw text and run
 * edits on a page. Most entries go through offer, which turns exceptions into host errors, and
 * then forward to a layout context or to the control of an edit. What an entry gives back with
 * release() belongs to the caller from then on. Layout contexts and text streams are plain
 * pointers that the caller returns to the matching destroy entry.
 */
#include "forms/fields/textedit/exported_entries.h"

#include "forms/engine/shaping/unicode/char_properties.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/appearance/fonts/document/font_services.h"
#include "forms/fields/textedit/control/edit_control.h"
#include "forms/fields/textedit/host_errors.h"
#include "forms/fields/textedit/services/hft_edit_client.h"
#include "forms/fields/textedit/services/layout_context.h"
#include "forms/fields/textedit/services/pasteboard.h"
#include "forms/fields/textedit/text/spans.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/host/tables/exported_entries.h"
#include "forms/host/values/cab.h"
#include "forms/host/values/host_memory.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_support.h"

#include <cstring>
#include <unicode/utf16.h>

namespace {

using Layout = PLTSLayoutContext;
using Edit = PLTSPeluInteractiveContext;
using Style = const TextEditAttrs*;
using Rect = const FixedRect*;

constexpr auto& table = PeluTextServices;

// Errors of the engine and of the framework reach the caller as host errors.
template <class Table, int number, class Result, class... Parameters, class Routine>
void offer(TableEntry<Table, number, Result(Parameters...)> entry, Routine)
{
    // The routine argument serves only for its type: Routine{} makes a new one on each call, so
    // this lambda captures nothing. Routines must therefore be lambdas without captures, as only
    // those can be default-constructed.
    exportEntry(entry, [](Parameters... arguments) -> Result {
        return WithHostErrors([&] { return Routine{}(arguments...); });
    });
}

// Turns a null pointer from the caller into errBadParameter before anything is read through it.
template <class Object> Object& required(Object* object)
{
    if (!object)
        raiseHostError(errBadParameter);
    return *object;
}

// A null edit raises here, so entries that begin with this call need no check of their own.
PeluTextEditCtrl& controlOf(Edit* edit)
{
    return required(edit).getControl();
}

CAgg spansOf(HostCab value)
{
    CAgg spans;
    spans.setFromCab(value);
    return spans;
}

// Packs the resources into one block for the caller, in records without padding. Three resources,
// for example, take 36 bytes, with records starting at 0, 12 and 24.
void* packResources(const std::vector<ContentResource>& resources, std::uint32_t& count)
{
    if (resources.empty())
        return nullptr;
    constexpr std::size_t recordSize = 12;
    count = static_cast<std::uint32_t>(resources.size());
    auto* records = static_cast<char*>(AllocOrRaise(count * recordSize));
    // The category lies at offset 0, the alias at 2 and the object at 4. The object is thus not
    // aligned to its 8 bytes, which is why the fields are copied bytewise instead of being
    // assigned through a struct.
    for (char* next = records; const ContentResource& resource : resources) {
        std::memcpy(next, &resource.category, 2);
        std::memcpy(next + 2, &resource.alias, 2);
        std::memcpy(next + 4, &resource.object, 8);
        next += recordSize;
    }
    return records;
}

// Writes four values to out, which must have room for them: descent, ascent, default line gap and
// line height. Any nonzero weight or posture asks for the bold or italic face.
void getPDFontMetrics(PDDoc document, HostText typeface, std::uint16_t weight,
    std::uint16_t posture, Fixed size, Fixed* out)
{
    if (!document || !typeface || !out)
        raiseHostError(errBadParameter);
    const PeluFontService::Metrics metrics
        = GetFontServiceForDocument(document, HasXFAForm(document))
              .getFontMetrics(typeface, weight != 0, posture != 0);
    // The font's metrics are per unit of size, so a line height of 1.2 becomes 12 at size 10. This
    // order is what callers index by.
    for (const Fixed value :
        {metrics.descent, metrics.ascent, metrics.defaultLineGap, metrics.lineHeight})
        *out++ = PeluSupport.fixedMultiply(value, size);
}

// The first character with a strong direction decides. In "12 ab" the digits and the space are
// passed over and the "a" gives left to right; a text without such a character, or an empty one,
// gives the caller's default.
std::int8_t getTextDirection(HostText hostText, std::int8_t defaultDirection)
{
    using shaping::BidiClass;
    const CAS::Text text = CAS::Text::fromTextHandle(hostText);
    const std::u16string_view units = text.units();
    for (std::size_t i = 0; i < units.size();) {
        char32_t character = 0;
        // Reads a whole code point and moves i past it, two units for a surrogate pair, so the
        // loop header has no increment.
        U16_NEXT(units, i, units.size(), character);
        // This relies on the order of the enumeration: classes up to RLO have a direction, and
        // among them those up to LRO run left to right. Reordering the classes would change the
        // result.
        if (const BidiClass kind = shaping::GetBidiClass(character); kind <= BidiClass::RLO)
            return kind <= BidiClass::LRO ? TextAttributeValue::leftToRight
                                          : TextAttributeValue::rightToLeft;
    }
    return defaultDirection;
}

void activateEditCtrl(Edit* edit, std::int32_t x, std::int32_t y)
{
    // This must come first, since it raises on a null edit before the next line dereferences it.
    PeluTextEditCtrl& control = controlOf(edit);
    // Lives until the function returns, so activation, selection and showing all happen within one
    // call of the edit.
    const Edit::Call call{*edit};
    control.setActive(true);
    // The point 0, 0 stands for "no click" and puts an empty selection at the end of the text. If
    // just one coordinate is zero, it still counts as a click.
    if (x != 0 || y != 0)
        control.trackMouse(x, y, 1);
    else
        control.select(EditChangeRecord::atEnd, EditChangeRecord::atEnd);
    control.setVisible(true, true);
}

// Numbers that are too large name no attribute, whatever their low byte is.
TextAttributeId attributeOf(std::uint32_t number)
{
    // Without the limit, 261 would be cut down to its low byte and name attribute 5; with it, the
    // number becomes 127.
    return static_cast<TextAttributeId>(std::min<std::uint32_t>(number, INT8_MAX));
}

// The undo choice is a template argument and not a capture, because offer needs a routine that it
// can default-construct. A null edit or a null value raises.
template <bool recordUndo>
constexpr auto setRangeAttribute = [](Edit* edit, std::uint32_t start, std::uint32_t end,
                                       std::uint32_t attribute, const void* value) {
    controlOf(edit).setRangeAttribute(attributeOf(attribute),
        required(static_cast<const TextAttributeValue*>(value)), start, end, recordUndo);
};

void exportLayoutEntries()
{
    // The caller owns the new context and gives it back through destroyLayoutContext. Text does
    // not grow here; newLayoutContextEx lets the caller choose.
    offer(table.newLayoutContext, [](CosDoc document, bool xfaDocument, bool collectGlyphRuns) {
        return new Layout{document, xfaDocument, collectGlyphRuns, false};
    });
    offer(table.newLayoutContextEx,
        [](CosDoc document, bool xfaDocument, bool collectGlyphRuns, bool growingText) {
            return new Layout{document, xfaDocument, collectGlyphRuns, growingText};
        });
    offer(table.destroyLayoutContext, [](Layout* layout) {
        // The flag sits in the font service and is reached through the layout, so it has to be
        // cleared before the delete. A null layout is accepted and does nothing.
        if (layout)
            layout->getFontService().fontCreationFlag = false;
        delete layout;
    });
    // The flag stays set after this call; destroyLayoutContext clears it.
    offer(table.setFontCreationFlag,
        [](Layout* layout) { required(layout).getFontService().fontCreationFlag = true; });
    offer(table.setLayoutStyle, [](Layout* layout, Style style, bool keepFontStyle) {
        layout->applyStyle(*style, keepFontStyle);
    });
    offer(table.measureText,
        [](Layout* layout, HostText text, Style style, Fixed* width, Fixed* height) {
            layout->measureText(text, *width, *height, *style);
        });
    offer(table.getTextExtent,
        [](Layout* layout, FixedRect* out, std::uint32_t ink, bool italicAllowance) {
            *out = layout->getTextExtent(ink, italicAllowance);
        });
    offer(table.fitTextSize,
        [](Layout* layout, HostText text, Style style, Fixed* width, Fixed* height, bool multiline,
            Fixed minimum, Fixed maximum) {
            return layout->fitTextSize(text, *width, *height, multiline, minimum, maximum, style);
        });
    offer(table.setAssumedFont,
        [](Layout* layout, Atom font, Fixed size) { layout->setAssumedFont(font, size); });
    offer(table.drawLaidOutText, [](Layout* layout, Rect rect, bool multiline) {
        return layout->drawLaidOutText(*rect, multiline).release();
    });
    offer(
        table.drawText, [](Layout* layout, HostText text, Style style, Rect rect, bool multiline) {
            return layout->drawText(text, *rect, multiline, *style).release();
        });
    offer(table.drawRichValue,
        [](Layout* layout, HostCab value, Style style, Rect rect, bool multiline) {
            return layout->drawRichValue(spansOf(value), *rect, multiline, *style).release();
        });
    offer(table.drawXHTMLText,
        [](Layout* layout, HostText text, Style style, Rect rect, bool multiline) {
            return layout->drawXHTMLText(text, *rect, multiline, *style).release();
        });
    offer(table.drawBarcode,
        [](Layout* layout, const XFABarcodeParams* barcode, Style style, Rect rect) {
            return layout->drawBarcode(*barcode, *style, *rect).release();
        });
    exportEntry(table.isBarcodeTypeName, IsBarcodeTypeName);
    // The holder belongs to the caller, who passes it to flowTextStream and finally to
    // destroyTextStream.
    offer(table.newTextStream, [](Layout* layout, HostCab value, Style style) {
        return layout->newTextStream(spansOf(value), *style).release();
    });
    offer(table.destroyTextStream, [](TextStreamHolder* holder) { delete holder; });
    // Lays the stream out in one rectangle and returns the content. Callers who don't need to know
    // whether everything fitted, or how much height was used, pass null for those results.
    offer(table.flowTextStream,
        [](Layout* layout, TextStreamHolder* holder, Rect rect, bool multiline,
            std::uint16_t* allFitted, Fixed* usedHeight) {
            Layout::Flow flow = layout->flowText(*holder, *rect, multiline, true, holder);
            if (allFitted)
                *allFitted = flow.allFitted;
            if (usedHeight)
                *usedHeight = flow.usedHeight;
            return flow.content.release();
        });
    offer(table.getLayoutResources, [](Layout* layout, std::uint32_t* count) {
        // Checked before takeResources runs, so a call without a count fails while the layout
        // still has its resources.
        std::uint32_t& counted = required(count);
        return packResources(required(layout).takeResources(), counted);
    });
    offer(table.beginLayoutBatch, [](Layout* layout) { required(layout).beginBatch(); });
    offer(table.endLayoutBatch, [](Layout* layout) { required(layout).endBatch(); });
}

void exportEditEntries()
{
    // The cast lets the texts be moved out of a record that the caller passes as const. This
    // happens before the procedures are checked, so the record has given up its texts even if null
    // procedures make the call raise.
    offer(table.newTextEditCtrl,
        [](const TextEditParams* params, PageView pageView, PDAnnot widget,
            const EditProcedures* procedures, void* clientData) {
            // The record's texts are the edit's from here on.
            const TextEditParams taken = std::move(const_cast<TextEditParams&>(required(params)));
            return CreateInPlaceEdit(taken, pageView,
                std::make_unique<HFTTextEditClient>(required(procedures), clientData), widget,
                false, false);
        });
    // Gives null when the view's active text context is of another kind, as well as when there is
    // none.
    offer(table.findTextEditCtrl,
        [](ViewDoc view) { return dynamic_cast<Edit*>(FindActiveTextContext(view)); });
    exportEntry(table.isEditingAnnot, IsAnnotInActiveEdit);
    offer(table.getEditRichValue, [](Edit* edit) {
        CAgg spans;
        controlOf(edit).getValueAsCAgg(spans);
        return spans.toCab().release();
    });
    offer(table.isEditCtrlModified, [](Edit* edit) { return controlOf(edit).isModified(); });
    // The generic lambda is needed because offer builds its routine from the type alone; from the
    // type of a plain function pointer it would get a null pointer.
    offer(table.activateEditCtrl, [](auto... arguments) { activateEditCtrl(arguments...); });
    offer(table.setEditCtrlActive,
        [](Edit* edit, bool active) { controlOf(edit).setActive(active); });
    offer(table.getStyleFont,
        [](Edit* edit, std::uint32_t index) { return controlOf(edit).getStyleFont(index); });
    offer(table.addEditFontsToForm,
        [](Edit* edit, PDDoc document) { required(edit).addFontsToForm(document); });
    offer(table.getEditFieldRect, [](Edit* edit) { return controlOf(edit).getFieldRect(); });
    offer(table.getEditContentRect, [](Edit* edit) { return controlOf(edit).getContentRect(); });
    offer(
        table.getFittedFieldRect, [](Edit* edit) { return controlOf(edit).getFittedFieldRect(); });
    // The result tells whether the range has one value throughout. With bold on the first two
    // characters of "abc", the range 0 to 3 gives false and 1 to 2 gives true.
    offer(table.getRangeAttribute,
        [](Edit* edit, std::uint32_t start, std::uint32_t end, std::uint32_t attribute,
            void* value) {
            return controlOf(edit).getRangeAttribute(attributeOf(attribute),
                required(static_cast<TextAttributeValue*>(value)), start, end);
        });
    offer(table.setRangeAttribute, setRangeAttribute<true>);
    offer(table.setRangeAttributeNoUndo, setRangeAttribute<false>);
    offer(table.suspendEditRedraw, [](Edit* edit) { controlOf(edit).suspendRedraw(); });
    offer(table.resumeEditRedraw, [](Edit* edit) { controlOf(edit).resumeRedraw(); });
}

}

// Fills the whole table: first the layout entries, then those for edits, then the few that need
// neither a layout nor an edit.
void ExportTextEditEntries()
{
    exportLayoutEntries();
    exportEditEntries();
    exportEntry(table.noOperation, [] {});
    offer(table.getPDFontMetrics, [](auto... arguments) { getPDFontMetrics(arguments...); });
    exportEntry(table.getTextDirection, getTextDirection);
    offer(table.hasPasteboardText, [] { return PasteboardHasText(true); });
    offer(table.getPasteboardRichText, [] { return GetPasteboardRichText().toCab().release(); });
}
