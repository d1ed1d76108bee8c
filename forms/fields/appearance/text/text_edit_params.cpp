/*
 * Gathers what an editor needs to edit the text of a widget in place: flags, insets, value, length
 * limit and text attributes. GetTextEditParams first takes what the widget and its annotation say,
 * then what the kind of field adds, then the text attributes. A field with an XFA node goes
 * through takeFormField last, which reads the results of the earlier steps and overrules many of
 * them. That order matters, because the insets depend on the rotation, and the comb, length and
 * value rules on what was set before.
 */
#include "forms/fields/appearance/text/field_text.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/above/xfa_template.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/appearance/text/xfa_field_text.h"
#include "forms/fields/appearance/widget_appearance.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/util/values/geometry.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/content/content.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <charconv>

namespace {

using Flags = TextEditParams::Flags;

// Also clears the flag when `on` is false, so a later step can take back what an earlier one has
// set.
void set(TextEditParams& params, Flags flag, bool on = true)
{
    params.flags = on ? params.flags | flag : params.flags & ~flag;
}

// Tells whether the lines of text run along the width of the annotation's rectangle. At 90 and 270
// they run along its height, so insets and box height swap their sides.
bool isUpright(const TextEditParams& params)
{
    return params.rotation == 0 || params.rotation == 180;
}

// The side of the widget that is the top of its text.
Fixed& topInset(TextEditParams& params)
{
    switch (params.rotation) {
    case 90:
        return params.insets.left;
    case 180:
        return params.insets.bottom;
    case 270:
        return params.insets.right;
    default:
        return params.insets.top;
    }
}

// Needs the rotation and the insets in params already, since the multiline step changes one of the
// insets.
void takeTextField(CTextField& field, Fixed sideInset, TextEditParams& params)
{
    const std::uint32_t flags = field.getFlags();
    const bool isComb = flags & flagComb;
    set(params, Flags::multiline, flags & flagMultiline);
    set(params, Flags::richText, flags & flagRichText);
    set(params, Flags::comb, isComb);
    set(params, Flags::editable, !(flags & (flagReadOnly | flagFileSelect)));
    set(params, Flags::scrolls, !(flags & flagDoNotScroll) && !isComb);
    set(params, Flags::isTextField);
    set(params, Flags::rtlUI, PeluView.getBoolPref("Intl", "RTLUI", false));
    set(params, Flags::digitsUI, PeluView.getBoolPref("Intl", "DigitsUI", false));
    // Gives the top the same room as the sides. With a border inset of 1 at rotation 90, the
    // insets {1, 2, 1, 2} become {2, 2, 1, 2}, as the text's top is on the left there.
    if (flags & flagMultiline)
        topInset(params) = sideInset;
    // Has to follow the multiline step, so that a field with both flags ends up without any inset.
    if (isComb)
        params.insets = {};
    if (flags & flagRichText) {
        constexpr std::uint8_t formatted = 3;
        params.richMode = formatted;
        params.richLabel = OwnedText{MakeUIStringText(IDS_PROPERTY_TITLE).release()};
    }
    params.maxLength = static_cast<std::int32_t>(field.getMaxLen());
    params.zeroDigit = field.getNativeZeroDigit();
    // A value that can't be read is edited as an empty one. Reading may mend a rich one.
    const DocFlagsGuard unchanged{field.getDocument()};
    // The value is assigned as the last step, so an error before that leaves the null handle of
    // the fresh params. takeFormField checks for it.
    tryHost([&] {
        const bool isPlain = !field.getXFANode(true);
        FormString value = isPlain ? field.getValueString(FormString::utf16)
                                   : field.getValueKey(FormString::utf16);
        // Only a plain, single-line value is put on one line. Rich text, multiline text and the
        // value of a field with an XFA node keep their breaks.
        if (isPlain && !(flags & (flagMultiline | flagRichText)))
            JoinLines(value);
        params.value = OwnedText{value.toText().release()};
    });
}

void takeComboBox(CComboField& field, TextEditParams& params)
{
    const std::uint32_t flags = field.getFlags();
    set(params, Flags::editable, (flags & flagEdit) && !(flags & flagReadOnly));
    set(params, Flags::scrolls);
    // A number that is none of the items is typed on in the field's own form.
    const FormString value = field.getValueKey(FormString::pdfText);
    // An item is shown by its display text, so a value "2" whose item reads "Two" is edited as
    // "Two". A field with an XFA node takes the display text whether or not the value is an item.
    const bool isItem
        = !FindOptions(field.buildOptionList(FormString::pdfText).options, {value}).empty();
    const FormString text = isItem || field.getXFANode(true)
        ? field.getDisplayText(FormString::utf16)
        : field.getValueString(FormString::utf16);
    params.value = OwnedText{text.toText().release()};
}

// The XFA form that shows the field has its own say.
void takeFormField(CWidget& widget, const XFANode& formField, TextEditParams& params)
{
    // Relies on the rotation, flags, value, length limit and attributes that are in params by now,
    // so it has to come after the other steps.
    const PDDoc document = widget.getDocument();
    const XFANode ui = GetXFAChoice(formField, XFATag::ui);
    const XFATag kind = GetXFATag(ui);
    // Replaces the answer taken from the field's "F" action: date and number fields count as
    // formatted without one, and other kinds don't even with one.
    const bool isFormatted = kind == XFATag::dateTimeEdit || kind == XFATag::numericEdit;
    set(params, Flags::isFormatted, isFormatted);
    if (kind == XFATag::barcode) {
        set(params, Flags::multiline, ui->getText(XFATag::type) == xqString{"pdf417"});
        const std::string length = NewASTextFromXQString(ui->getText(XFATag::dataLength)).utf8();
        // A text that doesn't start with a number leaves the field's own limit in place, because
        // from_chars writes only when it succeeds.
        std::from_chars(length.data(), length.data() + length.size(), params.maxLength);
    }
    if (kind == XFATag::numericEdit && params.value.handle()) {
        // Its picture may keep a place for a sign, where Backspace would take nothing else.
        const xqString shown{CAS::Text::fromTextHandle(params.value.handle()).utf8()};
        params.value = OwnedText{NewASTextFromXQString(xqString{shown}.trimBlank()).release()};
    }
    auto* const content = castObject<XFATextImpl>(GetXFAChoice(formField, XFATag::value));
    XFAFieldImpl* const field = content ? AsXFAField(formField) : nullptr;
    // The typing limit of the template applies if the field has no limit or merely repeats
    // maxChars. With maxChars at 10, a field limit of 10 is replaced, but one of 8 stays.
    if (field
        && (params.maxLength == 0 || params.maxLength == content->getInteger(XFATag::maxChars)))
        params.maxLength = static_cast<std::int32_t>(GetXFATypingLimit(*field));
    set(params, Flags::hasBackground, false);
    set(params, Flags::isTextField);
    params.zeroDigit = GetXFAZeroDigit(formField);
    // Leaves out the font, so typeface, size and colour stay as GetFieldTextAttrs found them. It
    // may also choose a comb alignment, which the next step has to see.
    GetXFAFieldTextAttrs(document, formField, params.attrs, false);
    // "5.6.2031" is typed whole, also where the field has cells for its digits alone.
    if (isFormatted && params.attrs.hAlign >= TextEditAttrs::combLeft) {
        // Turns combCentre into centre and so on, which relies on the comb alignments following
        // the same order as the plain ones.
        params.attrs.hAlign = static_cast<TextEditAttrs::HorizontalAlign>(
            params.attrs.hAlign - TextEditAttrs::combLeft);
        params.attrs.combCells = 0;
        params.maxLength = 0;
        set(params, Flags::comb, false);
        set(params, Flags::scrolls);
    }
    // With line metrics, the insets made from the border stay. Otherwise the margins of the XFA
    // form replace them, found for upright text and then turned to the widget's sides, by 270 for
    // a rotation of 90.
    if (!params.attrs.hasLineMetrics) {
        FixedRect upright;
        GetXFAWidgetInsets(widget, formField, upright);
        params.insets = UprightInsets(upright, 360 - params.rotation);
    }

    XFATemplateModelImpl* design = GetXFATemplateModel(document);
    set(params, Flags::recentTemplate, design && design->getOriginalVersion() >= 28);
    const XFAFormOfFields* context = FindXFAFormOfFields(document);
    if (!context || !context->needsDynamicRender(false))
        return;
    set(params, Flags::dynamicForm);
    // A field that can be edited or scrolled needs its whole value. Only a fixed one is given just
    // the part that was laid out in its own box.
    if (params.flags & (Flags::editable | Flags::scrolls))
        return;
    const XFABoxModel box = FindWidgetBoxModel(document, widget.getLayoutId());
    xqTextPosn start, end;
    if (!box.getTextRange(start, end))
        return;
    const bool isRich = params.flags & Flags::richText;
    FormString text = NewFormStringFromXQString(box.getFormattedText(isRich ? "html" : "plain"));
    // Works on the text before it becomes the value, and may change the alignment, indent and
    // margin in the attributes to suit a part of a longer text.
    CopyLaidOutRichText({start, end}, params.attrs, text, isRich, document);
    params.value = OwnedText{text.toText().release()};
}

}

// Raises errBadParameter for an annotation that isn't the widget of a field. This comes before
// params is reset, so the caller's params are untouched then.
void GetTextEditParams(PDAnnot annotation, TextEditParams& params)
{
    CPDField* field = GetFieldFromAnnot(annotation);
    CWidget* widget = field ? field->findWidget(annotation) : nullptr;
    if (!widget)
        raiseHostError(errBadParameter);
    params = {};

    BorderStyle border;
    widget->getBorderStyle(border);
    const Fixed inset = BorderInset(border);
    params.rotation = static_cast<std::int16_t>(widget->getRotation());
    params.annotRect = PDModel.getAnnotRect(annotation);
    // The sides of the text get twice the border inset, its top and bottom once: an inset of 1
    // gives {2, 1, 2, 1} when upright and {1, 2, 1, 2} when sideways.
    params.insets = isUpright(params) ? FixedRect{2 * inset, inset, 2 * inset, inset}
                                      : FixedRect{inset, 2 * inset, inset, 2 * inset};
    ColorSpec background;
    widget->getBackgroundColor(background);
    set(params, Flags::hasBackground, !background.isSpace(ColorSpec::transparent));
    set(params, Flags::spellCheck, !(field->getFlags() & flagDoNotSpellCheck));
    set(params, Flags::isFormatted,
        PDModel.isActionValid(GetTriggerAction(field->getDict(), "F"_atom, false)));

    if (auto* text = dynamic_cast<CTextField*>(field))
        takeTextField(*text, 2 * inset, params);
    else if (field->getType() == "ComboBox"_atom)
        takeComboBox(static_cast<CComboField&>(*field), params);
    GetFieldTextAttrs(*widget, params.attrs);
    // The box height is measured across the lines: a rectangle 200 wide and 20 high gives 20 when
    // upright and 200 when sideways. It is set before takeFormField, which may still clear
    // hasLineMetrics.
    if (params.attrs.hasLineMetrics) {
        const FixedRect& rect = params.annotRect;
        params.attrs.borderInset = inset;
        params.attrs.boxHeight
            = std::abs(isUpright(params) ? rect.top - rect.bottom : rect.right - rect.left);
    }
    if (const XFANode formField = field->getXFANode(true))
        takeFormField(*widget, formField, params);
}
