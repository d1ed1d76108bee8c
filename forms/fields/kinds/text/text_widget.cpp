/*
 * Ties the widget of a text field to its dictionary, its field and its drawn look. Setters let
 * CWidget do its part and then bring the flags and the default style of the field into step.
 * Drawing replaces the value by what the XFA form shows, if there is one, and hands it to
 * drawTextAppearance. What was derived from an earlier look, such as state appearances and the
 * mark for too much text, is dropped whenever properties change or the widget is drawn.
 */
#include "forms/fields/kinds/text/text_widget.h"

#include "forms/engine/base/xml_text.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/appearance/text/xfa_field_text.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/base/state_appearance_cache.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/pdf/replace_entry.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/util/values/cagg.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/queries/rich_values.h"
#include "pellumo/api/pd_model.h"

CTextWidget::CTextWidget(CTextField& field, PDAnnot annotation, std::uint32_t index)
    : CWidget(annotation, index)
    , field_(field)
{
}

CPDField* CTextWidget::getField() const
{
    return &field_;
}

void CTextWidget::getProperties(CAgg& properties, std::uint64_t forSubclasses)
{
    CWidget::getProperties(properties, forSubclasses);
    if (HasXFAForm(getDocument()))
        return;
    // An alignment of 0 is left out; setProperties reads an absent Q as 0, so copying the
    // properties loses nothing.
    if (const std::uint32_t alignment = getAlignment())
        properties.getEntry("Q"_atom) = static_cast<std::int32_t>(alignment);
    if (CosObj style = Cos.getDictEntry(getAnnotDict(), "DS"_atom); !IsNull(style))
        properties.getEntry("DS"_atom) = LastingCopy(getDocument(), style);
}

void CTextWidget::setProperties(const CAgg& properties)
{
    CWidget::setProperties(properties);
    if (!HasXFAForm(getDocument())) {
        const CAgg* alignment = properties.find("Q"_atom);
        setAlignment(alignment ? CAgg{*alignment}.asInt() : 0);
        CosObj dictionary = getAnnotDict();
        const CAgg* style = properties.find("DS"_atom);
        // Properties without DS put null there, so the style of the former look does not stay on.
        Cos.putDictEntry(dictionary, "DS"_atom,
            style ? CAgg{*style}.asCosObj(Cos.getObjectDoc(dictionary)) : Cos.getNullObject());
    }
    // All of this was made for the old properties. Whether the text fits has to be measured again.
    StateAppearanceCache::remove(*this);
    forgetOverflowAppearance();
    overflow_.state = OverflowState::unknown;
    overflow_.isCut.reset();
}

void CTextWidget::setAnnotFlags(std::uint32_t bits, std::uint32_t operation)
{
    // Read before the flags change. buildAppearance takes the appearances of a hidden widget away,
    // so one that is shown again without any must be drawn here or it would stay blank.
    const bool wasHidden = getAnnotFlags() & annotHidden;
    CWidget::setAnnotFlags(bits, operation);
    if (wasHidden && !(getAnnotFlags() & annotHidden) && !hasAppearance(Atom::none, Atom::none))
        regenerateAppearance();
}

void CTextWidget::setAlignment(std::uint32_t alignment)
{
    CWidget::setAlignment(alignment);
    // The alignment is part of the default style of rich text, which would otherwise go on naming
    // the old one.
    if (field_.getFlags() & flagRichText)
        field_.updateDefaultStyle(this);
}

void CTextWidget::setTextAttributes(const TextAttributes& attributes, std::uint32_t mask)
{
    CWidget::setTextAttributes(attributes, mask);
    // Goes through the setter above, which also looks after the style.
    if (mask & maskQuadding)
        setAlignment(attributes.quadding);
    if (mask & maskRightToLeft && attributes.rightToLeftOptions & 1)
        field_.setFlags(CPDField::addFlags, flagRightToLeft);
    if (mask & maskNativeZeroDigit)
        field_.setNativeZeroDigit(attributes.nativeZeroDigit);

    // Only these attributes are also written in the default style; a change of others leaves it
    // alone.
    constexpr std::uint32_t partsOfStyle = maskFontSize | maskFillColor | maskQuadding | maskFont
        | maskFontResource | maskRightToLeft | maskNativeZeroDigit;
    // While the default style itself is being set, the attributes of the widget follow it.
    // Deriving the style from them at that point would turn the order round.
    if (mask & partsOfStyle && field_.getFlags() & flagRichText
        && !CTextField::isSettingDefaultStyle())
        field_.updateDefaultStyle(this);
}

void CTextWidget::buildAppearance(const FormString& value, bool)
{
    if (field_.isAppearanceDeferred())
        return;
    // Nothing is drawn for a hidden widget; setAnnotFlags makes up for it once it is shown.
    if (getAnnotFlags() & annotHidden)
        return RemoveAppearances(getAnnotDict());
    if (drawnLook_.isShown(*this, value))
        return;

    // A copy, as the text may be replaced. The call also resets the text cuts that the drawing
    // reads, so it has to come first.
    FormString shown = value;
    getXFADisplayText(shown, field_.getFlags() & flagRichText);
    const DrawnText drawn = drawTextAppearance(std::move(shown), false, false);
    // Appearances for the pressed button and the pointer over the widget would still show the old
    // text.
    setAppearance("D"_atom, Atom::none, Cos.getNullObject());
    setAppearance("R"_atom, Atom::none, Cos.getNullObject());
    setNormalAppearance(Atom::none, drawn.appearance);
    // Noted only after the new appearance is in place, for the check at the top of the next call.
    drawnLook_.noteDrawn(*this);

    StateAppearanceCache::remove(*this);
    forgetOverflowAppearance();
    forgetHighlight();
    // Drawing has measured the text, so isCut is known. The state also depends on whether anybody
    // can type or scroll, and is left to computeOverflowState.
    overflow_.isCut = drawn.overflows;
    overflow_.state = OverflowState::unknown;
}

void CTextWidget::getXFADisplayText(FormString& value, bool rich)
{
    // Comes before the early returns, so that none of them leaves the cuts of an earlier text
    // behind.
    cuts_.reset();
    const XFANode node = field_.getXFANode(true);
    if (!node || field_.getXFABarcodeType())
        return;
    // While it is saved, the field has no password, and the form has.
    if ((field_.getFlags() & flagPassword) && field_.getValueKey(FormString::utf16).isEmpty())
        return;
    const XFAFormOfFields* context = FindXFAFormOfFields(getDocument());
    // In a form that is laid out dynamically the box of this widget knows its text. Elsewhere the
    // node of the field gives the value.
    if (context && context->needsDynamicRender(true)) {
        const XFABoxModel box = FindWidgetBoxModel(getDocument(), getLayoutId());
        if (box.hasText()) { // a part of it, where the text goes on in another widget
            value = NewFormStringFromXQString(box.getFormattedText(rich ? "html" : "plain"));
            if (value.isEmpty()) // null would stand for the field's own value
                value = FormString::plain("");
            return;
        }
    } else if (IsXFAKindOf(node, classField)) {
        xqString text;
        if (const auto markup = rich ? GetRichTextValue(node) : std::nullopt)
            text = *markup;
        else {
            // Without rich markup the formatted value is wrapped in XHTML, so that the text is
            // markup whenever rich is asked for.
            text = AsXFAField(node)->getFormattedValue();
            if (rich && !text.isEmpty())
                text = PlainTextToXHTML(text, false);
        }
        // The caption within the line is put before a plain value only. Rich text starts from
        // nothing.
        value = rich ? FormString() : GetXFAInlineCaption(node);
        value.append(NewFormStringFromXQString(text));
    }
    // The value is that of the whole field here, so each of several widgets must pick its share.
    // The text of a box, which returned above, is a share already.
    if (isPartOfSeveral())
        takeOwnPart(value, rich);
}
