/*
 * Turns the font and paragraph settings of a form's node into text attributes. Each reader starts
 * from an empty attribute and lays the font on it; the fuller one then adds the paragraph. Tabs
 * are not part of either and have to be applied by a call of their own.
 */
#include "forms/xfa/layout/box/text_look.h"

#include "forms/engine/markup/xhtml_dialect.h"
#include "forms/xfa/config/fonts/xfa_font_service.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/layout/environment/layout_env.h"

namespace {

using Attr = xqTextAttr;

xqTextAttr::VerticalAlign alignOf(XFAVAlign align)
{
    switch (align) {
    case XFAVAlign::top:
        return Attr::VerticalAlign::top;
    case XFAVAlign::middle:
        return Attr::VerticalAlign::middle;
    case XFAVAlign::bottom:
        return Attr::VerticalAlign::bottom;
    }
    // Reached by a value that none of the cases names.
    return Attr::VerticalAlign::absent;
}

xqTextAttr::HorizontalAlign alignOf(XFAHAlign align, bool isGrowable)
{
    switch (align) {
    case XFAHAlign::left:
        return Attr::HorizontalAlign::left;
    case XFAHAlign::center:
        return Attr::HorizontalAlign::center;
    case XFAHAlign::right:
        return Attr::HorizontalAlign::right;
    case XFAHAlign::justify:
        return Attr::HorizontalAlign::justify;
    case XFAHAlign::justifyAll:
        // Stretching every line needs a width that is known beforehand, which a growable box
        // doesn't have.
        return isGrowable ? Attr::HorizontalAlign::justify : Attr::HorizontalAlign::justifyAll;
    case XFAHAlign::radix:
        return Attr::HorizontalAlign::radix;
    }
    return Attr::HorizontalAlign::absent;
}

void applyFont(XFANodeImpl* font, XFALayoutEnv& env, const xqString& locale, Attr& attr)
{
    attr.setServices(env.getTextServices());
    XFAFontAppearance look;
    if (font && env.getFontService()) {
        // The call also fills `look`. Without a font or a font service it keeps its initial
        // values, and the lines below apply those.
        const xqFontInstance instance = env.getFontService()->createNodeFontInstance(
            *font, &look, locale.isEmpty() ? nullptr : &locale);
        attr.setFontInstance(instance, look.typeface);
        // A scale is set only when its text can be read as a percentage; otherwise the attribute
        // is left without one.
        double scale = 1;
        if (ParsePercent(look.horizontalScale, scale, false))
            attr.setHorizontalScale(scale);
        // Starts afresh, so that nothing of the horizontal scale carries over.
        scale = 1;
        if (ParsePercent(look.verticalScale, scale, false))
            attr.setVerticalScale(scale);
    }
    attr.setColour(look.colour);
    attr.setFlag(Attr::BackgroundFlag, true); // which is not filled
    attr.setUnderline(look.underline);
    attr.setOverline(look.overline);
    attr.setLineThrough(look.lineThrough);
    attr.setBaselineShift(look.baselineShift);
    attr.setFlag(Attr::Kerning, look.kerning);
    // Spacing that can't be read as a measure stays unset instead of becoming zero.
    const xqTextMeasure spacing(look.letterSpacing, xqTextMeasure::anyKind, MeasureUnit::point);
    if (spacing.kind != xqTextMeasure::Kind::invalid)
        attr.setMeasure(Attr::LetterSpacing, spacing);
}

void applyPara(XFANodeImpl* para, bool isGrowable, Attr& attr)
{
    constexpr std::pair<XFATag, Attr::MeasureId> measures[]
        = {{XFATag::spaceAbove, Attr::SpaceBefore}, {XFATag::spaceBelow, Attr::SpaceAfter},
            {XFATag::textIndent, Attr::TextIndent}, {XFATag::marginLeft, Attr::MarginLeft},
            {XFATag::marginRight, Attr::MarginRight}, {XFATag::lineHeight, Attr::LineHeight}};
    // All six are set in any case. One that isn't specified, or has no para to come from, becomes
    // zero rather than staying absent.
    for (const auto& [tag, id] : measures)
        attr.setMeasure(id,
            para && para->isPropertySpecified(tag) ? para->getMeasurement(tag) : xqMeasurement());
    if (!para)
        return;
    attr.setVerticalAlign(alignOf(para->getEnum<XFAVAlign>(XFATag::vAlign)));
    const auto align = para->getEnum<XFAHAlign>(XFATag::hAlign);
    attr.setHorizontalAlign(alignOf(align, isGrowable));
    if (align == XFAHAlign::radix)
        attr.setMeasure(Attr::RadixOffset, para->getMeasurement(XFATag::radixOffset));
    // Negative counts are taken as 0.
    attr.setEnum(Attr::Widows, std::max(0, para->getInteger(XFATag::widows)));
    attr.setEnum(Attr::Orphans, std::max(0, para->getInteger(XFATag::orphans)));

    XFANodeImpl* hyphenation = para->peekElement(XFATag::hyphenation);
    const bool isOn = hyphenation && hyphenation->getFlag(XFATag::hyphenate);
    // The level is stated even without a hyphenation element, so that "off" is explicit. The
    // limits below are copied whenever the element exists, also while hyphenation is off.
    attr.setEnum(Attr::HyphenationLevel, isOn ? 2 : 0);
    if (!hyphenation)
        return;
    attr.setEnum(Attr::HyphenMinWord, hyphenation->getInteger(XFATag::wordCharacterCount));
    attr.setEnum(Attr::HyphenMinPrefix, hyphenation->getInteger(XFATag::remainCharacterCount));
    attr.setEnum(Attr::HyphenMinSuffix, hyphenation->getInteger(XFATag::pushCharacterCount));
    attr.setFlag(Attr::HyphenExcludeInitialCap, hyphenation->getFlag(XFATag::excludeInitialCap));
    attr.setFlag(Attr::HyphenExcludeAllCaps, hyphenation->getFlag(XFATag::excludeAllCaps));
}

}

XFANodeImpl* FindXFAStyle(XFANodeImpl& owner, XFATag tag)
{
    if (XFANodeImpl* own = owner.peekElement(tag))
        return own;
    XFANodeImpl* shared = GetXFATemplateNode(owner);
    // The owner's default is only asked for when it has no template node.
    return (shared ? shared : &owner)->peekElementOrDefault(tag);
}

void ReplaceAutomaticSize(xqTextAttr& attr)
{
    constexpr xqMeasurement usual(MeasureUnit::point, 12000);
    // Negative sizes are replaced as well as 0; a positive one stays.
    if (attr.getSize() <= xqMeasurement())
        attr.setSize(usual);
}

xqTextAttr ReadXFAFontLook(XFANodeImpl& owner, XFALayoutEnv& env, const xqString& locale)
{
    xqTextAttr attr;
    applyFont(FindXFAStyle(owner, XFATag::font), env, locale, attr);
    // A field keeps its automatic size here, because only its box can tell whether the text will
    // be fitted. Whoever lays out a field that grows has to replace the size himself.
    if (owner.getTag() != XFATag::field)
        ReplaceAutomaticSize(attr);
    if (!locale.isEmpty())
        attr.setLocale(locale);
    return attr;
}

xqTextAttr ReadXFATextLook(
    XFANodeImpl& owner, XFALayoutEnv& env, const xqString& locale, bool isGrowable)
{
    xqTextAttr attr = ReadXFAFontLook(owner, env, locale);
    // Unlike the font, the para is not looked up in the template's node: without one of its own,
    // the owner gets zero measures, and no alignment or hyphenation is set.
    applyPara(owner.peekElement(XFATag::para), isGrowable, attr);
    return attr;
}

void ApplyXFATabs(XFANodeImpl* para, xqTextAttr& attr)
{
    if (!para)
        return;
    // An empty text leaves the attribute's tabs as they are, here and for the stops.
    if (const xqString interval = para->getText(XFATag::tabDefault); !interval.isEmpty())
        ApplyTabInterval(interval, attr);
    if (const xqString stops = para->getText(XFATag::tabStops); !stops.isEmpty())
        ApplyTabStops(stops, attr, true);
}
