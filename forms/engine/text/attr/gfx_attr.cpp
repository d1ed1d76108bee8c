/*
 * Keeps the graphics part of a text attribute: the values, and a bit for each item that tells
 * whether it is present. Setters store a value and then go through mark(), which updates the bit
 * and reports the change, while copyItems() writes many values and reports once. Line codes and
 * the style also have a value that means absent, and this must stay in step with their bits.
 */
#include "forms/engine/text/attr/gfx_attr.h"

xqTextGfxAttr::xqTextGfxAttr()
{
    // Matches the cleared bits, since setCode() and setStyle() judge by the value alone whether
    // anything changes.
    values_.textOptionA = values_.textOptionB = values_.textOptionC = TextLineCode::absent;
    values_.setPattern(absentStyle);
}

void xqTextGfxAttr::mark(Item item, bool on)
{
    present_ = on ? present_ | bit(item) : present_ & ~bit(item);
    onGraphicsChanged();
}

void xqTextGfxAttr::setColour(const xqGfxColour& colour)
{
    // The bit is tested too, because an absent colour may still hold an equal value, and setting
    // it must then make it present.
    if (hasColour() && getColour() == colour)
        return;
    values_.setColour(colour);
    mark(Item::colour);
}

void xqTextGfxAttr::setBackgroundColour(const xqGfxColour& colour)
{
    if (hasBackgroundColour() && getBackgroundColour() == colour)
        return;
    values_.setBackColour(colour);
    mark(Item::backgroundColour);
}

void xqTextGfxAttr::setCode(Item item, std::int32_t& member, std::uint32_t code)
{
    // Needs no look at the bit, as absence is itself a code. Passing that code clears the item
    // instead of setting it.
    if (member == static_cast<std::int32_t>(code))
        return;
    member = static_cast<std::int32_t>(code);
    mark(item, code != TextLineCode::absent);
}

void xqTextGfxAttr::setUnderline(std::uint32_t code)
{
    setCode(Item::underline, values_.textOptionA, code);
}

void xqTextGfxAttr::setOverline(std::uint32_t code)
{
    setCode(Item::overline, values_.textOptionB, code);
}

void xqTextGfxAttr::setLineThrough(std::uint32_t code)
{
    setCode(Item::lineThrough, values_.textOptionC, code);
}

void xqTextGfxAttr::setStyle(std::int32_t style)
{
    if (getStyle() == style)
        return;
    values_.setPattern(style);
    mark(Item::style, style != absentStyle);
}

void xqTextGfxAttr::setShadeValue(std::int64_t value)
{
    values_.setPercent(value);
    mark(Item::shadeValue);
}

void xqTextGfxAttr::setShadeScale(std::int64_t scale)
{
    // May move the shade value as well, so whoever sets both must set the scale first.
    values_.setPercentScale(scale);
    mark(Item::shadeScale);
}

void xqTextGfxAttr::setAttrObjectRef(const xqGfxContext* object)
{
    values_.setContext(object);
    mark(Item::attrObjectRef);
}

void xqTextGfxAttr::setTextObjectRef(const xqGfxContext* object)
{
    values_.textContext = object;
    mark(Item::textObjectRef);
}

// Turning on a line or the style overwrites what was there with none or the solid pattern, even if
// it was present. The other items keep their stored value and just get the bit.
void xqTextGfxAttr::setPresent(Item item, bool on)
{
    const std::uint32_t code = on ? TextLineCode::none : TextLineCode::absent;
    if (item == Item::underline)
        return setUnderline(code);
    if (item == Item::overline)
        return setOverline(code);
    if (item == Item::lineThrough)
        return setLineThrough(code);
    if (item == Item::style)
        return setStyle(on ? xqGfxAttr::solidPattern : absentStyle);
    // An absent item mustn't go on pointing to an object.
    if (item == Item::attrObjectRef && !on)
        values_.setContext(nullptr);
    if (item == Item::textObjectRef && !on)
        values_.textContext = nullptr;
    mark(item, on);
}

void xqTextGfxAttr::reset(bool full)
{
    if (!full)
        return clearItems(allItems);
    // Makes every item present with its default value, whereas the other branch leaves none
    // present.
    adoptValues({});
    onGraphicsChanged();
}

// Doesn't report the change, which is left to the caller, as in reset().
void xqTextGfxAttr::adoptValues(const xqGfxTextAttr& values)
{
    values_ = values;
    present_ = allItems;
}

void xqTextGfxAttr::applyFrom(const xqTextGfxAttr& other)
{
    copyItems(other, other.present_);
}

bool xqTextGfxAttr::equals(const xqTextGfxAttr& other) const
{
    // Only present items count, so leftover values of absent ones can't make two sets unequal.
    return present_ == other.present_ && getEqualItems(other, present_) == present_;
}

std::uint32_t xqTextGfxAttr::getEqualItems(const xqTextGfxAttr& other, std::uint32_t items) const
{
    // The order is that of Item, because the index becomes the bit below. A new item must have the
    // same place in both.
    const bool areEqual[itemCount] = {
        getUnderline() == other.getUnderline(),
        getOverline() == other.getOverline(),
        getLineThrough() == other.getLineThrough(),
        getTextObjectRef() == other.getTextObjectRef(),
        getAttrObjectRef() == other.getAttrObjectRef(),
        getColour() == other.getColour(),
        getBackgroundColour() == other.getBackgroundColour(),
        getStyle() == other.getStyle(),
        getShadeScale() == other.getShadeScale(),
        getShadeValue() == other.getShadeValue(),
    };
    std::uint32_t equal = 0;
    for (int item = 0; item < itemCount; ++item)
        equal |= std::uint32_t{areEqual[item]} << item;
    // Presence isn't looked at here, so callers mask with what both sets have. If only items 0 and
    // 1 are equal, a mask of 10 gives 10.
    return equal & items;
}

// Marks all the given items as present, even those that the other lacks, so the mask should come
// from the other's own items.
void xqTextGfxAttr::copyItems(const xqTextGfxAttr& other, std::uint32_t items)
{
    if (items & bit(Item::underline))
        values_.textOptionA = other.values_.textOptionA;
    if (items & bit(Item::overline))
        values_.textOptionB = other.values_.textOptionB;
    if (items & bit(Item::lineThrough))
        values_.textOptionC = other.values_.textOptionC;
    if (items & bit(Item::textObjectRef))
        values_.textContext = other.getTextObjectRef();
    if (items & bit(Item::attrObjectRef))
        values_.setContext(other.getAttrObjectRef());
    if (items & bit(Item::colour))
        values_.setColour(other.getColour());
    if (items & bit(Item::backgroundColour))
        values_.setBackColour(other.getBackgroundColour());
    if (items & bit(Item::style))
        values_.setPattern(other.getStyle());
    if (items & bit(Item::shadeScale))
        values_.setPercentScale(other.getShadeScale());
    // Follows the scale, which could otherwise change the value just copied.
    if (items & bit(Item::shadeValue))
        values_.setPercent(other.getShadeValue());
    present_ |= items;
    // One report for all the items, and none for an empty mask.
    if (items)
        onGraphicsChanged();
}

void xqTextGfxAttr::clearItems(std::uint32_t items)
{
    for (int item = 0; item < itemCount; ++item) {
        // Goes through setPresent(), so that codes, style and pointers are reset together with the
        // bits. Items already absent are skipped and cause no report.
        if ((items & present_) >> item & 1)
            setPresent(static_cast<Item>(item), false);
    }
}
