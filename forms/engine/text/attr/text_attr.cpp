/*
 * Holds the look of a text as parts that may be absent: graphics from the base class, font,
 * alignment, tabs, locale, measures, enumerations and flags. Two of them are tied to the services:
 * complete graphics are swapped for an entry of the attribute pool, and a font with enough parts
 * gets an instance from the font service. Code that changes such values has to drop or renew what
 * was obtained for them. makeResolvedCopy turns relative values into fixed ones on a copy, which
 * remembers its source.
 */
#include "forms/engine/text/attr/text_attr.h"

#include "forms/engine/fonts/font_service.h"
#include "forms/engine/graphics/attr_pool.h"
#include "forms/engine/locale/fallback_list.h"

#include <algorithm>

namespace {

constexpr xqTextAttr::MeasureId spacings[]
    = {xqTextAttr::LetterSpacing, xqTextAttr::WordSpacing, xqTextAttr::ExtraSpacing};

bool isNeverNegative(xqTextAttr::MeasureId id)
{
    return id == xqTextAttr::LineHeight || id == xqTextAttr::MarginLeft
        || id == xqTextAttr::MarginRight || id == xqTextAttr::SpaceAfter;
}

const xqString& defaultTypeface()
{
    constexpr std::uint16_t nameId = 18433;
    static xqString typeface;
    // An empty name isn't kept for good: while the resource gives none, each call asks again.
    if (typeface.isEmpty())
        typeface = xqString::fromResource(nameId);
    return typeface;
}

}

xqTextFontDesc xqTextFontDesc::fromAttr(const xqTextAttr& attr)
{
    // These are filled in without asking whether the attribute has them, which is why isComplete
    // also tests values.
    xqTextFontDesc font{attr.getTypeface(), attr.getEncoding(), attr.getSize(), attr.getWeight()};
    if (attr.hasItalic())
        font.italic = attr.isItalic();
    if (attr.hasScale(xqTextAttr::horizontal))
        font.horizontalScale = attr.getScale(xqTextAttr::horizontal);
    if (attr.hasScale(xqTextAttr::vertical))
        font.verticalScale = attr.getScale(xqTextAttr::vertical);
    return font;
}

bool xqTextFontDesc::isEmpty() const
{
    return !typeface && !encoding && !size && !weight && !italic && !horizontalScale
        && !verticalScale;
}

bool xqTextFontDesc::isComplete() const
{
    return typeface && !typeface->isEmpty() && size && size->getValue() >= 0
        && weight.value_or(0) != 0 && italic.has_value();
}

xqTextAttr::xqTextAttr()
    : xqTextAttr(false)
{
}

xqTextAttr::xqTextAttr(bool fullDefaults)
{
    init(fullDefaults);
}

xqTextAttr::xqTextAttr(const xqTextAttr& other)
    : xqTextRefCounted()
    , xqTextGfxAttr()
{
    *this = other;
}

xqTextAttr::xqTextAttr(const xqTextAttr& other, const xqTextServicePair& services)
    : xqTextAttr()
{
    services_ = services;
    // Assignment would take over the other's services, so it fits only when they're the same.
    if (services == other.services_)
        *this = other;
    else
        transfer(other, Transfer::copy, nullptr);
}

xqTextAttr& xqTextAttr::operator=(const xqTextAttr& other)
{
    // Otherwise releasePooled would clear pooled_ before it's copied.
    if (this == &other)
        return *this;
    if (other.pooled_)
        other.services_.attrPool->addRefTextAttr(other.pooled_);
    // Needs services_ as it still is, since the entry goes back to that pool.
    releasePooled();
    xqTextGfxAttr::operator=(other);
    services_ = other.services_;
    pooled_ = other.pooled_;
    font_ = other.font_;
    present_ = other.present_;
    verticalAlign_ = other.verticalAlign_;
    horizontalAlign_ = other.horizontalAlign_;
    flags_ = other.flags_;
    tabs_ = other.tabs_;
    locale_ = other.locale_;
    baselineShift_ = other.baselineShift_;
    measures_ = other.measures_;
    enums_ = other.enums_;
    resolvedFrom_ = other.resolvedFrom_; // last, as it may be all that keeps the other
    return *this;
}

xqTextAttr::~xqTextAttr()
{
    releasePooled();
}

void xqTextAttr::init(bool fullDefaults)
{
    font_ = {};
    // Sets the bits from verticalAlignBit up to bitCount - 1. Were these 2 and 5, for instance, 32
    // - 4 = 28 would have bits 2, 3 and 4.
    present_ = fullDefaults ? (Bits{1} << bitCount) - (Bits{1} << verticalAlignBit) : 0;
    verticalAlign_ = fullDefaults ? VerticalAlign::top : VerticalAlign::absent;
    horizontalAlign_ = fullDefaults ? HorizontalAlign::left : HorizontalAlign::absent;
    flags_ = 0;
    tabs_ = nullptr;
    baselineShift_ = {};
    resolvedFrom_ = nullptr;
    for (int id = LineHeight; id <= ExtraSpacing; ++id) {
        const bool isUnset = !fullDefaults && isNeverNegative(static_cast<MeasureId>(id));
        measures_[id] = isUnset ? xqTextMeasure::unset() : xqTextMeasure();
    }
    for (int id = RadixChar; id <= Widows; ++id)
        enums_[id] = GetTextAttrEnumDefault(static_cast<EnumId>(id));
    xqTextGfxAttr::reset(fullDefaults);
    if (fullDefaults) {
        setFont({defaultTypeface(), "none"_xq, xqMeasurement(MeasureUnit::point, 12000),
            normalWeight, false, 1.0, 1.0});
    }
}

void xqTextAttr::setServices(const xqTextServicePair& services)
{
    releasePooled();
    services_ = services;
    onGraphicsChanged();
    // An instance that is already there stays, even if the font service is another one now.
    if (!font_.instance)
        refreshFont();
}

void xqTextAttr::setFontService(xqFontService* service, bool quiet)
{
    if (quiet)
        services_.fontService = service;
    else if (service != services_.fontService)
        setServices({services_.attrPool, service, services_.locales});
}

void xqTextAttr::setAttrPool(xqGfxAttrPool* pool)
{
    if (pool != services_.attrPool)
        setServices({pool, services_.fontService, services_.locales});
}

void xqTextAttr::releasePooled()
{
    // pooled_ is null afterwards, so a second call does nothing.
    if (const xqGfxTextAttr* pooled = std::exchange(pooled_, nullptr))
        services_.attrPool->releaseTextAttr(pooled);
}

void xqTextAttr::onGraphicsChanged()
{
    releasePooled();
    if (services_.attrPool && xqTextGfxAttr::isComplete()) {
        pooled_ = services_.attrPool->getTextAttr(getValues());
        adoptValues(*pooled_);
    }
}

bool xqTextAttr::hasFontParts() const
{
    return hasTypeface() || hasSize() || hasWeight() || hasItalic() || hasScale(horizontal)
        || hasScale(vertical);
}

void xqTextAttr::setFont(const xqTextFontDesc& request)
{
    // The name that was asked for before means nothing once another is asked for.
    const bool keepsName = services_.fontService
        && services_.fontService->hasFlag(xqFontService::interactive)
        && (!request.typeface || request.typeface->compareNoCase(font_.typeface) == 0);
    // Read before typeface and instance change. If A was asked for and the service gave B,
    // typeface is B and substitutedTypeface is A; setting just the size then asks for B but keeps
    // A as the name asked for.
    const xqString keptName = keepsName ? font_.substitutedTypeface : xqString();

    font_.typeface = request.typeface.value_or(font_.typeface);
    font_.encoding = request.encoding.value_or(font_.encoding);
    font_.size = request.size.value_or(font_.size);
    font_.weight = request.weight.value_or(font_.weight);
    font_.italic = request.italic.value_or(font_.italic);
    font_.hasItalic |= request.italic.has_value();
    for (const Axis axis : {horizontal, vertical}) {
        // A negative scale leaves the one that is there, or 1 if there is none; either way the
        // scale counts as present.
        if (const auto scale = axis == horizontal ? request.horizontalScale : request.verticalScale)
            font_.scales[axis] = *scale >= 0 ? *scale : font_.scales[axis].value_or(1);
    }
    // The old instance no longer fits the parts. Without a service, or while parts are missing,
    // the attribute goes on with the parts alone.
    clearFontInstance();
    if (services_.fontService && xqTextFontDesc::fromAttr(*this).isComplete())
        createFontInstance(keptName);
}

void xqTextAttr::createFontInstance(const xqString& keptName)
{
    const xqFontInfo request(font_.typeface, font_.weight >= boldWeight, font_.italic);
    const xqFontInstance instance = services_.fontService->createScaledFontInstance(request,
        font_.size, xqFontService::encodingIdByName(font_.encoding), locale_,
        font_.scales[horizontal].value_or(1), font_.scales[vertical].value_or(1));
    if (!instance)
        return;
    const xqString substituted
        = request.matches(instance.getFontInfo()) ? xqString() : request.getTypeface();
    setFontInstance(instance, keptName.isEmpty() ? substituted : keptName);
}

void xqTextAttr::setItalicPresent(bool on)
{
    font_.hasItalic = on;
    refreshFont();
}

void xqTextAttr::setScalePresent(Axis axis, bool on)
{
    font_.scales[axis] = on ? std::optional(font_.scales[axis].value_or(1)) : std::nullopt;
    refreshFont();
}

void xqTextAttr::setTypefaceWeightItalicEncoding(
    const xqString& typeface, std::uint32_t weight, bool italic, const xqString* encoding)
{
    setFont({.typeface = typeface,
        .encoding = encoding ? std::optional(*encoding) : std::nullopt,
        .weight = weight,
        .italic = italic});
}

// An empty name, a size of 0 or less and a 0 leave the part as it is. A posture of 2 is italic and
// other values but 0 are upright, so 1 turns italic off.
void xqTextAttr::setFontParts(const xqString& typeface, const xqMeasurement& size,
    std::uint32_t weight, std::uint32_t posture)
{
    xqTextFontDesc request;
    if (!typeface.isEmpty())
        request.typeface = typeface;
    if (size.getValue() > 0)
        request.size = size;
    if (weight != 0)
        request.weight = weight;
    if (posture != 0)
        request.italic = posture == 2;
    setFont(request);
}

void xqTextAttr::setTypefaceEmpty(bool keep)
{
    if (!keep)
        setTypeface({});
}

void xqTextAttr::setFontInstance(
    xqFontInstance instance, xqString substitutedTypeface, bool forceScales)
{
    if (!instance)
        return clearFontInstance();
    font_.typeface = instance.getTypeface();
    font_.substitutedTypeface = std::move(substitutedTypeface);
    font_.encoding = instance.getEncodingName();
    font_.size = instance.getSize();
    font_.weight = instance.isBold() ? boldWeight : normalWeight;
    font_.italic = instance.isItalic();
    font_.hasItalic = true;
    for (const Axis axis : {horizontal, vertical}) {
        const double scale
            = axis == horizontal ? instance.getHorizontalScale() : instance.getVerticalScale();
        // A scale of 1 is noted only when forced or when the axis already had one, so that an
        // ordinary font doesn't gain scales.
        if (forceScales || scale != 1 || hasScale(axis))
            font_.scales[axis] = scale;
    }
    // Moved last, as the lines above still read from it.
    font_.instance = std::move(instance);
}

void xqTextAttr::clearFontInstance(bool keep)
{
    if (keep)
        return;
    font_.instance = nullptr;
    font_.substitutedTypeface = {};
}

void xqTextAttr::setVerticalAlign(VerticalAlign align)
{
    verticalAlign_ = align;
    mark(verticalAlignBit, align != VerticalAlign::absent);
}

void xqTextAttr::setHorizontalAlign(HorizontalAlign align)
{
    horizontalAlign_ = align;
    mark(horizontalAlignBit, align != HorizontalAlign::absent);
}

void xqTextAttr::setVerticalAlignPresent(bool on)
{
    if (!on)
        verticalAlign_ = VerticalAlign::absent;
    mark(verticalAlignBit, on);
}

void xqTextAttr::setHorizontalAlignPresent(bool on)
{
    if (!on)
        horizontalAlign_ = HorizontalAlign::absent;
    mark(horizontalAlignBit, on);
}

void xqTextAttr::setTabs(const xqTextTabList& tabs)
{
    // The shared empty list is known by its address and stored as null; an equal list elsewhere is
    // copied. The copy is const, so attributes can share it.
    tabs_ = &tabs == &GetEmptyTabList() ? nullptr : std::make_shared<const xqTextTabList>(tabs);
    mark(tabsBit);
}

void xqTextAttr::setTabsPresent(bool on)
{
    if (!on)
        tabs_ = nullptr;
    mark(tabsBit, on);
}

xqString xqTextAttr::getLocale() const
{
    // No locale gives the default one, but a locale that is present and empty gives the system's.
    if (!hasLocale())
        return GetDefaultLocaleName();
    return locale_.isEmpty() ? GetSystemLocaleName() : locale_;
}

void xqTextAttr::setLocale(const xqString& locale)
{
    locale_ = locale;
    mark(localeBit);
}

xqString xqTextAttr::getDecimalSymbol() const
{
    const xqString symbol = xqLocaleFallbackList(getLocale(), services_.locales).getDecimalSymbol();
    return symbol.isEmpty() ? "."_xq : symbol;
}

char32_t xqTextAttr::getDecimalChar() const
{
    std::size_t position = 0;
    // Only the first code point counts if the symbol has more.
    const char32_t symbol = getDecimalSymbol().nextCodePoint(position);
    return symbol ? symbol : U'.';
}

void xqTextAttr::setBaselineShift(const xqTextValue& shift)
{
    baselineShift_ = shift;
    mark(baselineShiftBit);
}

void xqTextAttr::setMeasure(MeasureId id, const xqTextMeasure& value)
{
    measures_[id] = value;
    // A negative line height, margin or space after is stored but marked as absent; a negative
    // letter spacing is a real value.
    mark(measureBits + id, !isNeverNegative(id) || !value.isNegative());
}

xqMeasurement xqTextAttr::resolveMeasure(const xqTextMeasure& measure) const
{
    // The instance decides when there is one; without it a ratio is taken of the font size and a
    // length is used as it is.
    if (font_.instance)
        return ResolveTextMeasure(measure, font_.instance);
    return measure.isRelative() ? ScaleMeasurement(font_.size, measure.ratio) : measure.length;
}

std::uint32_t xqTextAttr::getEnum(EnumId id) const
{
    return hasEnum(id) ? enums_[id] : GetTextAttrEnumDefault(id);
}

void xqTextAttr::setEnum(EnumId id, std::uint32_t value)
{
    enums_[id] = value;
    mark(enumBits + id);
}

void xqTextAttr::setFlag(FlagId id, bool value)
{
    // Clears the bit, then puts the value in: with flags 5 and id 2, false gives 1. A flag set to
    // false is still marked as present.
    flags_ = (flags_ & ~(1U << id)) | std::uint32_t{value} << id;
    mark(flagBits + id);
}

bool xqTextAttr::hasSubOrSuperscript() const
{
    return hasBaselineShift() && !baselineShift_.isZero()
        && (baselineShift_.kind == xqTextValue::Kind::subscript
            || baselineShift_.kind == xqTextValue::Kind::superscript);
}

bool xqTextAttr::needsDeviceSimplification(const xqTextLegacy* legacy) const
{
    constexpr int plainDevice = 9;
    if (!legacy || !legacy->has(plainDevice))
        return false;
    return font_.scales[horizontal].value_or(1) != 1 || font_.scales[vertical].value_or(1) != 1
        || getFlag(Kerning)
        || std::any_of(std::begin(spacings), std::end(spacings),
            [&](MeasureId id) { return hasMeasure(id) && !measures_[id].isZero(); });
}

xqRef<xqTextAttr> xqTextAttr::makeResolvedCopy(const xqTextLegacy* legacy) const
{
    // Null tells the caller that there's no copy to use: either the size gives relative values
    // nothing to go by, or nothing needs resolving.
    if (font_.size.getValue() <= 0)
        return nullptr;
    if (!hasSubOrSuperscript() && !needsDeviceSimplification(legacy)
        && std::none_of(measures_.begin(), measures_.end(),
            [](const xqTextMeasure& measure) { return measure.isRelative(); }))
        return nullptr;
    const auto copy = makeRef<xqTextAttr>(*this);
    copy->resolveRelativeValues(legacy);
    // One that nobody counts may be on the stack.
    copy->resolvedFrom_ = getReferenceCount() > 0 ? this : new xqTextAttr(*this);
    return copy;
}

void xqTextAttr::resolveRelativeValues(const xqTextLegacy* legacy)
{
    if (font_.size.getValue() <= 0)
        return;
    // The shift comes first because it can change the font size, by which the measures at the end
    // are resolved.
    if (hasSubOrSuperscript()) {
        // A separate variable, so that the shift is worked out from the old size while the new one
        // is written here.
        xqMeasurement size = font_.size;
        baselineShift_ = baselineShift_.resolveBaselineShift({}, font_.size, &size);
        setSize(size);
    }
    if (needsDeviceSimplification(legacy)) {
        for (const Axis axis : {horizontal, vertical}) {
            if (hasScale(axis))
                font_.scales[axis] = 1;
        }
        // Must come before the measures are resolved, since resolveMeasure goes by the instance.
        refreshFont();
        for (const MeasureId id : spacings)
            measures_[id] = {};
        // Only the value goes; the mark in present_ stays.
        flags_ &= ~(1U << Kerning);
    }
    for (xqTextMeasure& measure : measures_)
        measure = resolveMeasure(measure);
}

bool AttrsEqual(const xqTextAttr* a, const xqTextAttr* b)
{
    return a == b || (a && b && a->equals(*b));
}

std::uint32_t GetTextAttrEnumDefault(xqTextAttr::EnumId id)
{
    // In the order of EnumId, so id 9 gives 7; a new id has to get its place here. An id beyond
    // the 18 entries gives 0.
    constexpr std::uint32_t defaults[]
        = {xqTextAttr::noRadixChar, U' ', 0, 0, 0, 0, 2, 0, 0, 7, 3, 3, 2, 1, 1, 1, 0, 0};
    return static_cast<std::size_t>(id) < std::size(defaults) ? defaults[id] : 0;
}

std::uint32_t NormalisePageBreak(std::uint32_t value, bool inside)
{
    // Inside, only avoid survives and the rest becomes auto; outside, left and right become always
    // and other values stay.
    if (inside)
        return value == xqTextAttr::breakAvoid ? xqTextAttr::breakAvoid : xqTextAttr::breakAuto;
    const bool isSided = value == xqTextAttr::breakLeft || value == xqTextAttr::breakRight;
    return isSided ? xqTextAttr::breakAlways : value;
}

const xqTextAttr& GetScratchTextAttr(bool defaults)
{
    if (defaults) {
        // Made on first use and held here, so the reference outlives the call.
        static const xqTextAttrRef full = new xqTextAttr(true);
        return *full;
    }
    static const xqTextAttrRef empty = new xqTextAttr;
    return *empty;
}
