/*
 * Keeps the graphic values of a text in one xqGfxTextAttr, together with a set of bits that says
 * which of them count as present. Getters read the stored value whatever its bit says, so presence
 * has to be asked for separately. Derived classes work on whole sets of items through the
 * protected members and can override a hook to react to changes. A complete attribute has the bits
 * of the whole set, which xqTextAttr requires before it takes an entry from a pool.
 */
#pragma once

#include "forms/engine/graphics/attributes.h"

// The lines at a text; DecodeTextLineCode takes such a code apart.
namespace TextLineCode {
inline constexpr std::uint32_t absent = 0;
inline constexpr std::uint32_t none = 1;
// The words variants differ from the plain ones in the lowest bit, as 19 is 18 + 1 and 35 is 34 +
// 1. That bit alone doesn't tell them from none, which is 1.
inline constexpr std::uint32_t single = 18;
inline constexpr std::uint32_t singleWords = 19;
inline constexpr std::uint32_t twice = 34;
inline constexpr std::uint32_t twiceWords = 35;
}

// The colours, lines and shading of a text, each of which may be absent.
class xqTextGfxAttr {
public:
    static constexpr std::int32_t absentStyle = 423;

    xqTextGfxAttr(); // with nothing
    xqTextGfxAttr(const xqTextGfxAttr&) = default;
    // xqTextAttr::operator= relies on this silence: it copies its pooled entry itself, and a call
    // of the hook would replace it.
    xqTextGfxAttr& operator=(const xqTextGfxAttr&) = default; // tells nobody
    virtual ~xqTextGfxAttr() = default;

    bool hasColour() const { return has(Item::colour); }
    bool hasBackgroundColour() const { return has(Item::backgroundColour); }

    const xqGfxColour& getColour() const { return values_.getColour(); }
    const xqGfxColour& getBackgroundColour() const { return values_.getBackColour(); }
    std::uint32_t getUnderline() const { return static_cast<std::uint32_t>(values_.textOptionA); }
    std::uint32_t getOverline() const { return static_cast<std::uint32_t>(values_.textOptionB); }
    std::uint32_t getLineThrough() const { return static_cast<std::uint32_t>(values_.textOptionC); }
    std::int32_t getStyle() const { return values_.getPattern(); }
    std::int64_t getShadeValue() const { return values_.getPercent(); }
    std::int64_t getShadeScale() const { return values_.getPercentScale(); }
    const xqGfxContext* getAttrObjectRef() const { return values_.getContext(); }
    const xqGfxContext* getTextObjectRef() const { return values_.textContext; }

    void setColour(const xqGfxColour& colour);
    void setBackgroundColour(const xqGfxColour& colour);
    void setUnderline(std::uint32_t code);
    void setOverline(std::uint32_t code);
    void setLineThrough(std::uint32_t code);
    void setStyle(std::int32_t style);
    void setShadeValue(std::int64_t value);
    void setShadeScale(std::int64_t scale);
    void setAttrObjectRef(const xqGfxContext* object);
    void setTextObjectRef(const xqGfxContext* object);

    void setColourPresent(bool on) { setPresent(Item::colour, on); }
    void setBackgroundColourPresent(bool on) { setPresent(Item::backgroundColour, on); }
    void setUnderlinePresent(bool on) { setPresent(Item::underline, on); }
    void setOverlinePresent(bool on) { setPresent(Item::overline, on); }
    void setLineThroughPresent(bool on) { setPresent(Item::lineThrough, on); }
    void setStylePresent(bool on) { setPresent(Item::style, on); }
    void setShadeValuePresent(bool on) { setPresent(Item::shadeValue, on); }
    void setShadeScalePresent(bool on) { setPresent(Item::shadeScale, on); }
    void setAttrObjectRefPresent(bool on) { setPresent(Item::attrObjectRef, on); }
    void setTextObjectRefPresent(bool on) { setPresent(Item::textObjectRef, on); }

    void reset(bool full); // to black on white without lines, or to nothing
    void applyFrom(const xqTextGfxAttr& other); // all that the other has
    bool equals(const xqTextGfxAttr& other) const;
    bool isComplete() const { return getItems() == allItems; }

protected:
    // The scale comes before the value that is measured by it.
    enum class Item {
        underline,
        overline,
        lineThrough,
        textObjectRef,
        attrObjectRef,
        colour,
        backgroundColour,
        style,
        shadeScale,
        shadeValue,
    };
    // Sets of items have the bit of each.
    static constexpr int itemCount = 10;
    // Ten items give 1024 - 1 = 1023. A new Item needs a higher itemCount too, or isComplete would
    // be true without the new one and false with it.
    static constexpr std::uint32_t allItems = (1U << itemCount) - 1;
    // The place in the enumeration is the bit number, so colour, at 5, has the bit 32.
    static constexpr std::uint32_t bit(Item item) { return 1U << static_cast<int>(item); }

    // The override in xqTextAttr calls adoptValues from here, which is why adoptValues must not
    // call the hook: the two would call each other without end.
    virtual void onGraphicsChanged() { }

    const xqGfxTextAttr& getValues() const { return values_; }
    void adoptValues(const xqGfxTextAttr& values); // all present; tells nobody
    std::uint32_t getItems() const { return present_; }
    // The items among the given ones that have the same value in both.
    std::uint32_t getEqualItems(const xqTextGfxAttr& other, std::uint32_t items) const;
    void copyItems(const xqTextGfxAttr& other, std::uint32_t items);
    void clearItems(std::uint32_t items);

private:
    bool has(Item item) const { return present_ & bit(item); }
    void setPresent(Item item, bool on);
    void setCode(Item item, std::int32_t& member, std::uint32_t code);
    void mark(Item item, bool on = true);

    xqGfxTextAttr values_;
    // Zero says that nothing is present, whatever values_ holds.
    std::uint32_t present_ = 0;
};
