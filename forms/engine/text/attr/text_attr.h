#pragma once

#include "forms/engine/fonts/font_instance.h"
#include "forms/engine/locale/locale_data.h"
#include "forms/engine/text/attr/gfx_attr.h"
#include "forms/engine/text/attr/tab_list.h"
#include "forms/engine/text/legacy.h"

#include <array>
#include <memory>
#include <optional>

class xqGfxAttrPool;
class xqTextAttr;

// What attributes are resolved against. Pool and font service must outlive all that name them.
struct xqTextServicePair {
    xqGfxAttrPool* attrPool = nullptr;
    xqFontService* fontService = nullptr;
    xqRef<const xqLocaleSet> locales; // those that the form defines

    friend bool operator==(const xqTextServicePair&, const xqTextServicePair&) = default;
};

// A request for a font; what isn't given stays as it is. An empty name, a negative size or a weight
// of 0 takes that part away.
struct xqTextFontDesc {
    std::optional<xqString> typeface;
    std::optional<xqString> encoding;
    std::optional<xqMeasurement> size;
    std::optional<std::uint32_t> weight;
    std::optional<bool> italic;
    std::optional<double> horizontalScale;
    std::optional<double> verticalScale;

    static xqTextFontDesc fromAttr(const xqTextAttr& attr);
    void clear() { *this = {}; }
    bool isEmpty() const;
    bool isComplete() const;
};

// What is said of a run of text and of its paragraph; everything may be absent. Those that streams
// hand out are shared and never change: an xqRef may keep them. One that is handed in is copied.
class xqTextAttr : public xqTextRefCounted, public xqTextGfxAttr {
public:
    enum MeasureId {
        LineHeight,
        MarginLeft,
        MarginRight,
        RadixOffset,
        TextIndent,
        SpaceBefore,
        SpaceAfter,
        LetterSpacing,
        WordSpacing,
        ExtraSpacing,
    };
    enum EnumId {
        RadixChar, // the index of the radix point in the text, or noRadixChar
        MaskChar,
        Digits, // 0 default, 1 Arabic, 2 Indic
        RunDirection, // a Direction
        ParagraphDirection,
        GlyphProgression, // vertical unless it is 0
        SpacingClassMode, // in vertical text 0 vertical glyphs, 1 horizontal ones, 2 by character
        Ligatures, // 0 minimal, 1 common
        HyphenationLevel, // 0 none, 1 preferred, 2 normal, 3 all
        HyphenMinWord,
        HyphenMinPrefix,
        HyphenMinSuffix,
        HyphenMaxLines,
        PageBreakBefore, // a PageBreak
        PageBreakAfter,
        PageBreakInside,
        Orphans,
        Widows,
    };
    enum FlagId {
        BackgroundFlag = 1,
        MaskChars,
        Kerning,
        HyphenExcludeInitialCap,
        HyphenExcludeAllCaps,
    };
    enum Direction : std::uint32_t { neutral, leftToRight, rightToLeft };
    enum PageBreak : std::uint32_t {
        breakInherit,
        breakAuto,
        breakAlways,
        breakAvoid,
        breakLeft,
        breakRight,
    };
    enum class VerticalAlign : std::uint32_t { absent, top, middle, bottom };
    enum class HorizontalAlign : std::uint32_t {
        absent,
        left,
        center,
        right,
        justify,
        justifyAll,
        radix,
        combLeft,
        combCenter,
        combRight,
    };
    enum Axis { horizontal, vertical };
    static constexpr std::uint32_t noRadixChar = 0xFFFFFFFF;
    static constexpr std::uint32_t normalWeight = 400;
    static constexpr std::uint32_t boldWeight = 700;

    xqTextAttr(); // with nothing
    explicit xqTextAttr(bool fullDefaults);
    xqTextAttr(const xqTextAttr& other);
    // For other services; a font of the source brings its font service along.
    xqTextAttr(const xqTextAttr& other, const xqTextServicePair& services);
    xqTextAttr& operator=(const xqTextAttr& other);
    ~xqTextAttr() override;

    // To nothing, or to everything: the default typeface at 12 points. The services stay.
    void init(bool fullDefaults);

    const xqTextServicePair& getServices() const { return services_; }
    xqFontService* getFontService() const { return services_.fontService; }
    void setServices(const xqTextServicePair& services);
    void setFontService(xqFontService* service, bool quiet = false); // quiet: no font is made
    void setAttrPool(xqGfxAttrPool* pool);

    // The font. With a font service there is an instance as soon as typeface, size, weight and
    // posture are there, and the parts are then those of the font that was found. The setters raise
    // FontError::unknownEncoding for an unknown encoding and noFont when there is no font at all.

    const xqFontInstance& getFontInstance() const { return font_.instance; } // may be null
    const xqString& getTypeface() const { return font_.typeface; }
    // What was asked for, when the font is another.
    const xqString& getSubstitutedTypeface() const { return font_.substitutedTypeface; }
    const xqString& getEncoding() const { return font_.encoding; }
    const xqMeasurement& getSize() const { return font_.size; } // negative when absent
    std::uint32_t getWeight() const { return font_.weight; } // 0 when absent
    bool isItalic() const { return font_.italic; }
    double getScale(Axis axis) const { return font_.scales[axis].value_or(-1); }
    bool hasTypeface() const { return !font_.typeface.isEmpty(); }
    bool hasSize() const { return font_.size.getValue() >= 0; }
    bool hasWeight() const { return font_.weight != 0; }
    bool hasItalic() const { return font_.hasItalic; }
    bool hasScale(Axis axis) const { return font_.scales[axis].has_value(); }
    bool hasFontParts() const;

    void setFont(const xqTextFontDesc& request);
    void setTypeface(const xqString& typeface) { setFont({.typeface = typeface}); }
    void setEncoding(const xqString& encoding) { setFont({.encoding = encoding}); }
    void setSize(const xqMeasurement& size) { setFont({.size = size}); }
    void clearSize() { setSize({MeasureUnit::inch, -1}); }
    void setWeight(std::uint32_t weight) { setFont({.weight = weight}); }
    void clearWeight() { setWeight(0); }
    void setItalic(bool italic) { setFont({.italic = italic}); }
    void setItalicPresent(bool on);
    void setTypefaceWeightItalicEncoding(const xqString& typeface, std::uint32_t weight,
        bool italic, const xqString* encoding = nullptr);
    // Leaves out what is empty or not positive. Posture 2 is italic.
    void setFontParts(const xqString& typeface, const xqMeasurement& size, std::uint32_t weight,
        std::uint32_t posture);
    void setTypefaceEmpty(bool keep);
    void refreshFont() { setFont({}); }
    void setHorizontalScale(double scale) { setFont({.horizontalScale = scale}); }
    void setVerticalScale(double scale) { setFont({.verticalScale = scale}); }
    void setHorizontalScalePresent(bool on) { setScalePresent(horizontal, on); }
    void setVerticalScalePresent(bool on) { setScalePresent(vertical, on); }
    // Scales of 1 become present only when forced.
    void setFontInstance(
        xqFontInstance instance, xqString substitutedTypeface = {}, bool forceScales = false);
    void clearFontInstance(bool keep = false);
    void adoptFontPartsFrom(const xqTextAttr& other) { font_ = other.font_; }

    // What drivers draw with: the pool's, when there is one.
    const xqGfxTextAttr& getGfxTextAttr() const { return pooled_ ? *pooled_ : getValues(); }

    VerticalAlign getVerticalAlign() const { return verticalAlign_; }
    HorizontalAlign getHorizontalAlign() const { return horizontalAlign_; }
    bool hasVerticalAlign() const { return has(verticalAlignBit); }
    bool hasHorizontalAlign() const { return has(horizontalAlignBit); }
    void setVerticalAlign(VerticalAlign align);
    void setHorizontalAlign(HorizontalAlign align);
    void setVerticalAlignPresent(bool on);
    void setHorizontalAlignPresent(bool on);

    bool hasTabs() const { return has(tabsBit); }
    const xqTextTabList& getTabs() const { return tabs_ ? *tabs_ : GetEmptyTabList(); }
    void setTabs(const xqTextTabList& tabs);
    void setTabsPresent(bool on);

    bool hasLocale() const { return has(localeBit); }
    xqString getLocale() const; // "en_US" when absent, the user's when empty
    void setLocale(const xqString& locale);
    xqString getDecimalSymbol() const;
    char32_t getDecimalChar() const;

    bool hasBaselineShift() const { return has(baselineShiftBit); }
    const xqTextValue& getBaselineShift() const { return baselineShift_; }
    void setBaselineShift(const xqTextValue& shift);

    // What was taken away keeps its last value: ask whether it is there. Line height, margins and
    // the space after start as -1 step, and a negative value takes them away.
    bool hasMeasure(MeasureId id) const { return has(measureBits + id); }
    const xqTextMeasure& getMeasure(MeasureId id) const { return measures_[id]; }
    void setMeasure(MeasureId id, const xqTextMeasure& value);
    void setMeasurePresent(MeasureId id, bool on) { mark(measureBits + id, on); }
    xqMeasurement resolveMeasure(const xqTextMeasure& measure) const;

    bool hasEnum(EnumId id) const { return has(enumBits + id); }
    std::uint32_t getEnum(EnumId id) const; // its default when absent
    void setEnum(EnumId id, std::uint32_t value);
    void setEnumPresent(EnumId id, bool on) { mark(enumBits + id, on); }

    bool hasFlag(FlagId id) const { return has(flagBits + id); }
    bool getFlag(FlagId id) const { return hasFlag(id) && flags_ >> id & 1; }
    void setFlag(FlagId id, bool value);
    void setFlagPresent(FlagId id, bool on) { mark(flagBits + id, on); }

    bool equals(const xqTextAttr& other) const;
    bool notEquals(const xqTextAttr& other) const { return !equals(other); }
    friend bool operator==(const xqTextAttr& a, const xqTextAttr& b) { return a.equals(b); }
    bool differsFrom(const xqTextAttr& other) const; // whether applying it would change this one
    bool lacksAnyOf(const xqTextAttr& other) const;
    // `changes` is left with exactly what has changed.
    void applyChanges(const xqTextAttr& other, xqTextAttr* changes = nullptr);
    void inheritFrom(const xqTextAttr& other); // what this one lacks
    void intersectWith(const xqTextAttr& other); // drops what both have with different values
    void subtract(const xqTextAttr& other, bool dropEncoding = false); // drops what is equal
    // Drops the attributes of characters, or those of paragraphs.
    void reset(bool characterLevel, bool lineHeightIsCharacterLevel = false);
    bool isEmpty() const;
    bool isComplete() const;
    bool hasParagraphAttrs() const;

    // A copy in which shifts and measures are absolute, and which a device of that legacy word can
    // show; null when this one will do as it is.
    xqRef<xqTextAttr> makeResolvedCopy(const xqTextLegacy* legacy) const;
    const xqTextAttr* getResolvedFrom() const { return resolvedFrom_.get(); } // of such a copy
    bool hasSubOrSuperscript() const;
    bool needsDeviceSimplification(const xqTextLegacy* legacy) const;
    void resolveRelativeValues(const xqTextLegacy* legacy);

private:
    // Sets of attributes have the bit of each, those of the graphics part lowest.
    using Bits = std::uint64_t;
    static constexpr int typefaceBit = itemCount;
    static constexpr int encodingBit = typefaceBit + 1;
    static constexpr int sizeBit = encodingBit + 1;
    static constexpr int weightBit = sizeBit + 1;
    static constexpr int italicBit = weightBit + 1;
    static constexpr int scaleBits = italicBit + 1;
    static constexpr int verticalAlignBit = scaleBits + 2;
    static constexpr int horizontalAlignBit = verticalAlignBit + 1;
    static constexpr int tabsBit = horizontalAlignBit + 1;
    static constexpr int localeBit = tabsBit + 1;
    static constexpr int baselineShiftBit = localeBit + 1;
    static constexpr int flagBits = baselineShiftBit; // their ids start at 1
    static constexpr int measureBits = flagBits + HyphenExcludeAllCaps + 1;
    static constexpr int enumBits = measureBits + ExtraSpacing + 1;
    static constexpr int bitCount = enumBits + Widows + 1;
    struct Sets;

    struct Font {
        xqFontInstance instance;
        xqString typeface;
        xqString substitutedTypeface;
        xqString encoding;
        xqMeasurement size{MeasureUnit::point, -1};
        std::uint32_t weight = 0;
        bool italic = false;
        bool hasItalic = false;
        std::array<std::optional<double>, 2> scales;
    };
    enum class Transfer { copy, apply, inherit };

    bool has(int bit) const { return present_ >> bit & 1; }
    void mark(int bit, bool on = true)
    {
        present_ = (present_ & ~(Bits{1} << bit)) | Bits{on} << bit;
    }
    void setScalePresent(Axis axis, bool on);
    void createFontInstance(const xqString& keptName);
    void onGraphicsChanged() override;
    void releasePooled();

    Bits getPresent() const;
    bool hasSameValue(const xqTextAttr& other, int bit) const;
    Bits getEqual(const xqTextAttr& other, Bits among) const;
    void copyValue(const xqTextAttr& source, int bit);
    void copyFontParts(const xqTextAttr& source, Bits parts);
    void copyValues(const xqTextAttr& source, Bits attributes);
    void drop(Bits attributes);
    void transfer(const xqTextAttr& source, Transfer mode, xqTextAttr* changes);

    xqTextServicePair services_;
    Font font_;
    const xqGfxTextAttr* pooled_ = nullptr;
    Bits present_ = 0; // but for font and graphics, which tell by themselves
    VerticalAlign verticalAlign_{};
    HorizontalAlign horizontalAlign_{};
    std::uint32_t flags_ = 0;
    std::shared_ptr<const xqTextTabList> tabs_; // null for the empty list too
    xqString locale_;
    xqTextValue baselineShift_;
    std::array<xqTextMeasure, ExtraSpacing + 1> measures_;
    std::array<std::uint32_t, Widows + 1> enums_;
    xqRef<const xqTextAttr> resolvedFrom_;
};

using xqTextAttrRef = xqRef<const xqTextAttr>;

bool AttrsEqual(const xqTextAttr* a, const xqTextAttr* b); // either may be null
std::uint32_t GetTextAttrEnumDefault(xqTextAttr::EnumId id);
std::uint32_t NormalisePageBreak(std::uint32_t value, bool inside);
// The shared set of all defaults, or the empty one. An xqRef may keep them.
const xqTextAttr& GetScratchTextAttr(bool defaults);
