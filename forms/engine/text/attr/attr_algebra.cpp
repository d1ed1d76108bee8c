/*
 * Merges, compares and strips text attributes by way of one bit mask, in which each attribute has
 * its bit. getPresent() gathers the mask from the stored bits, the graphics items and the state of
 * the font, and getEqual() narrows it to the values that two sets share. The public operations
 * combine these masks and pass the result to copyValues() or drop(). Font parts need care
 * throughout, since they belong to a font instance that is looked for again when they change.
 */
#include "forms/engine/text/attr/text_attr.h"

#include <bit>

// Attribute sets as sets: each operation works out the bits of the attributes that it concerns, and
// then compares, copies or drops those.

struct xqTextAttr::Sets {
    static constexpr Bits of(int bit) { return Bits{1} << bit; }
    // The difference of two powers fills the range with both ends: between(2, 4) is 32 - 4 = 28,
    // the bits 2, 3 and 4. The bit after the last one must still fit into Bits.
    static constexpr Bits between(int first, int last) { return of(last + 1) - of(first); }

    static constexpr Bits all() { return of(bitCount) - 1; }
    static constexpr Bits graphics() { return allItems; }
    static constexpr Bits textObject() { return bit(Item::textObjectRef); }
    static constexpr Bits font() { return between(typefaceBit, scaleBits + vertical); }
    static constexpr Bits fontParts() { return font() & ~of(encodingBit); }
    static constexpr Bits lineHeight() { return of(measureBits + LineHeight); }
    // Has to agree with the flags that attr_test.cpp gives its setters, as reset() and
    // hasParagraphAttrs() divide the attributes by this mask.
    static constexpr Bits paragraph()
    {
        return between(verticalAlignBit, tabsBit)
            | between(flagBits + HyphenExcludeInitialCap, flagBits + HyphenExcludeAllCaps)
            | between(measureBits + LineHeight, measureBits + SpaceAfter) | of(enumBits + RadixChar)
            | between(enumBits + ParagraphDirection, enumBits + GlyphProgression)
            | between(enumBits + HyphenationLevel, enumBits + Widows);
    }
};

// Font parts have no bit in present_; whether they are there is read from font_ each time. Each
// bool becomes a Bits before its shift, so that high positions aren't shifted in an int.
xqTextAttr::Bits xqTextAttr::getPresent() const
{
    return present_ | getItems() | Bits{hasTypeface()} << typefaceBit
        | Bits{!font_.encoding.isEmpty()} << encodingBit | Bits{hasSize()} << sizeBit
        | Bits{hasWeight()} << weightBit | Bits{hasItalic()} << italicBit
        | Bits{hasScale(horizontal)} << scaleBits | Bits{hasScale(vertical)} << (scaleBits + 1);
}

// Expects an attribute that both sets have, and not one of the graphics, which getEqualItems()
// compares. The ranges are tested from the highest down, and whatever the switch doesn't name is
// taken for a flag.
bool xqTextAttr::hasSameValue(const xqTextAttr& other, int bit) const
{
    if (bit >= enumBits)
        return enums_[bit - enumBits] == other.enums_[bit - enumBits];
    if (bit >= measureBits)
        return measures_[bit - measureBits] == other.measures_[bit - measureBits];
    switch (bit) {
    case typefaceBit:
        return font_.typeface.compareNoCase(other.font_.typeface) == 0;
    case encodingBit:
        return font_.encoding.compareNoCase(other.font_.encoding) == 0;
    case sizeBit:
        return font_.size == other.font_.size;
    case weightBit:
        return font_.weight == other.font_.weight;
    case italicBit:
        return font_.italic == other.font_.italic;
    case scaleBits:
    case scaleBits + 1:
        return font_.scales[bit - scaleBits] == other.font_.scales[bit - scaleBits];
    case verticalAlignBit:
        return verticalAlign_ == other.verticalAlign_;
    case horizontalAlignBit:
        return horizontalAlign_ == other.horizontalAlign_;
    case tabsBit:
        return tabs_ == other.tabs_ || getTabs() == other.getTabs();
    case localeBit:
        return locale_.compareNoCase(other.locale_) == 0;
    case baselineShiftBit:
        return baselineShift_ == other.baselineShift_;
    default:
        // The XOR leaves a 1 where the flags differ: 0100 and 0110 give 0010, so only the flag at
        // offset 1 isn't the same.
        return ((flags_ ^ other.flags_) >> (bit - flagBits) & 1) == 0;
    }
}

// The attributes among the given ones that both have, with the same value.
xqTextAttr::Bits xqTextAttr::getEqual(const xqTextAttr& other, Bits among) const
{
    among &= getPresent() & other.getPresent();
    Bits equal = getEqualItems(other, static_cast<std::uint32_t>(among & Sets::graphics()));
    // Each round clears the lowest bit that is set, 10100 to 10000 to 0, so countr_zero never sees
    // a 0.
    for (Bits left = among & ~Sets::graphics(); left; left &= left - 1) {
        if (const int bit = std::countr_zero(left); hasSameValue(other, bit))
            equal |= Sets::of(bit);
    }
    return equal;
}

// One that belongs neither to the font nor to the graphics.
void xqTextAttr::copyValue(const xqTextAttr& source, int bit)
{
    if (bit == enumBits + PageBreakInside)
        enums_[PageBreakInside] = NormalisePageBreak(source.enums_[PageBreakInside], true);
    else if (bit >= enumBits)
        enums_[bit - enumBits] = source.enums_[bit - enumBits];
    else if (bit >= measureBits)
        measures_[bit - measureBits] = source.measures_[bit - measureBits];
    else if (bit == verticalAlignBit)
        verticalAlign_ = source.verticalAlign_;
    else if (bit == horizontalAlignBit)
        horizontalAlign_ = source.horizontalAlign_;
    else if (bit == tabsBit)
        tabs_ = source.tabs_;
    else if (bit == localeBit)
        locale_ = source.locale_;
    else if (bit == baselineShiftBit)
        baselineShift_ = source.baselineShift_;
    else
        setFlag(FlagId(bit - flagBits), source.getFlag(FlagId(bit - flagBits)));
    mark(bit);
}

// In one request, so that the font is looked for once.
void xqTextAttr::copyFontParts(const xqTextAttr& source, Bits parts)
{
    // A part that isn't asked for stays unset in the request. The encoding has no place in it,
    // even when its bit is among the parts.
    const auto take = [&](int bit, const auto& value) {
        return parts & Sets::of(bit) ? std::optional(value) : std::nullopt;
    };
    const xqTextFontDesc request{.typeface = take(typefaceBit, source.font_.typeface),
        .size = take(sizeBit, source.font_.size),
        .weight = take(weightBit, source.font_.weight),
        .italic = take(italicBit, source.font_.italic),
        .horizontalScale = take(scaleBits, source.getScale(horizontal)),
        .verticalScale = take(scaleBits + 1, source.getScale(vertical))};
    if (!request.isEmpty())
        setFont(request);
}

void xqTextAttr::copyValues(const xqTextAttr& source, Bits attributes)
{
    copyItems(source, static_cast<std::uint32_t>(attributes & Sets::graphics()));
    // The font bits are masked out because copyValue() has no branch for them and would treat them
    // as something else.
    for (Bits left = attributes & ~Sets::graphics() & ~Sets::font(); left; left &= left - 1)
        copyValue(source, std::countr_zero(left));
    copyFontParts(source, attributes); // last, as the locale has a say in the choice of a font
}

void xqTextAttr::drop(Bits attributes)
{
    // Cuts the mask to what is there, so callers may pass complements with bits beyond the last
    // attribute.
    attributes &= getPresent();
    const auto drops = [&](int bit) { return attributes & Sets::of(bit); };
    clearItems(static_cast<std::uint32_t>(attributes & Sets::graphics()));
    // For flags, measures, enums, locale and baseline shift this is all that happens. The old
    // value stays behind, but getEqual() doesn't look at a value whose bit is missing.
    present_ &= ~attributes;
    if (drops(verticalAlignBit))
        setVerticalAlignPresent(false);
    if (drops(horizontalAlignBit))
        setHorizontalAlignPresent(false);
    if (drops(tabsBit))
        setTabsPresent(false);

    if (drops(typefaceBit))
        font_.typeface = {};
    if (drops(encodingBit))
        font_.encoding = {};
    if (drops(sizeBit))
        font_.size = Font().size;
    if (drops(weightBit))
        font_.weight = 0;
    if (drops(italicBit))
        font_.hasItalic = font_.italic = false;
    for (const Axis axis : {horizontal, vertical}) {
        if (drops(scaleBits + axis))
            font_.scales[axis].reset();
    }
    if (attributes & Sets::fontParts())
        refreshFont();
}

// A copy is one into an empty set. An encoding travels only with a whole font.
void xqTextAttr::transfer(const xqTextAttr& source, Transfer mode, xqTextAttr* changes)
{
    const bool inherits = mode == Transfer::inherit;
    // When inheriting, only what this set lacks is offered, so nothing of its own is overwritten.
    const Bits offered
        = source.getPresent() & ~Sets::of(encodingBit) & (inherits ? ~getPresent() : Sets::all());
    Bits changed = offered & ~getEqual(source, offered);
    if (changed & bit(Item::shadeScale)) // which would take the value along
        changed |= offered & bit(Item::shadeValue);
    // One changed item is then enough to copy them all, so that the target ends with the source's
    // graphics as a whole.
    if (!inherits && changed & Sets::graphics() && source.pooled_
        && source.services_.attrPool == services_.attrPool)
        changed |= Sets::graphics();

    const bool takesWholeFont
        = source.font_.instance && !(inherits && (font_.instance || hasFontParts()));
    // Comes before any copying, because the fonts are looked for through this service.
    if ((takesWholeFont || offered & Sets::font()) && source.getFontService())
        setFontService(source.getFontService(), true);
    // Worked out before the loop: once this set has adopted the font, the instances are equal, and
    // the same test would deny the font to the changes.
    const bool adoptsFont = takesWholeFont && font_.instance != source.font_.instance;
    if (takesWholeFont)
        changed &= ~Sets::font();

    if (changes)
        changes->init(false);
    for (xqTextAttr* target : {this, changes}) {
        if (!target)
            continue;
        if (adoptsFont)
            target->adoptFontPartsFrom(source);
        target->copyValues(source, changed);
    }
}

// Stricter than differsFrom(): an attribute that only one of the two has, or another font
// instance, makes them unequal.
bool xqTextAttr::equals(const xqTextAttr& other) const
{
    const Bits present = getPresent();
    return present == other.getPresent() && font_.instance == other.font_.instance
        && getEqual(other, present) == present;
}

// Looks only at what the other set has. Size 10 with weight 400 doesn't differ from a set with
// just size 10, but the reverse does.
bool xqTextAttr::differsFrom(const xqTextAttr& other) const
{
    return (services_ != other.services_ && other.getFontService())
        || getEqual(other, Sets::all()) != other.getPresent();
}

bool xqTextAttr::lacksAnyOf(const xqTextAttr& other) const
{
    return other.getPresent() & ~getPresent();
}

void xqTextAttr::applyChanges(const xqTextAttr& other, xqTextAttr* changes)
{
    // Even when there is nothing to do the changes are emptied, so that the caller doesn't read
    // those of an earlier call.
    if (differsFrom(other))
        transfer(other, Transfer::apply, changes);
    else if (changes)
        changes->init(false);
}

void xqTextAttr::inheritFrom(const xqTextAttr& other)
{
    transfer(other, Transfer::inherit, nullptr);
}

void xqTextAttr::intersectWith(const xqTextAttr& other)
{
    if (other.font_.instance && font_.instance != other.font_.instance)
        clearFontInstance();
    // Only a differing value is dropped; what the other set lacks stays. Size 10 and weight 400
    // against size 12 leave weight 400.
    drop(other.getPresent() & ~getEqual(other, Sets::all()) & ~Sets::textObject());
}

void xqTextAttr::subtract(const xqTextAttr& other, bool dropEncoding)
{
    drop(getEqual(other, Sets::all()) | (dropEncoding ? Sets::of(encodingBit) : 0));
    // An instance stands for a full set of parts, so it goes as soon as one of them is missing.
    if (Sets::fontParts() & ~getPresent())
        clearFontInstance();
}

void xqTextAttr::reset(bool characterLevel, bool lineHeightIsCharacterLevel)
{
    const Bits ofParagraphs
        = Sets::paragraph() & ~(lineHeightIsCharacterLevel ? Sets::lineHeight() : 0);
    // The two levels are complements, apart from the text object, which neither call drops. Line
    // height changes sides with the second argument.
    drop(characterLevel ? ~ofParagraphs & ~Sets::textObject() : ofParagraphs);
}

bool xqTextAttr::isEmpty() const
{
    return (getPresent() & ~Sets::textObject()) == 0;
}

bool xqTextAttr::isComplete() const
{
    return getPresent() == Sets::all();
}

bool xqTextAttr::hasParagraphAttrs() const
{
    // present_ is enough here, as neither the font nor the graphics have a bit among those of
    // paragraphs.
    return present_ & Sets::paragraph();
}
