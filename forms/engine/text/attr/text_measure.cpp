/*
 * Reads, writes and resolves the lengths and baseline shifts that text attributes carry. Text
 * becomes a kind plus a length, ratio or level, and relative values stay unresolved until a font
 * or a font size is supplied. Measures go through parse and later ResolveTextMeasure; shifts go
 * through parseBaselineShift and resolveBaselineShift. Ratios are stored as fractions, so the
 * percent readers divide by 100 and the writers multiply by it.
 */
#include "forms/engine/text/attr/text_measure.h"

#include "forms/engine/fonts/font_instance.h"

namespace {

xqString formatNumber(double value, std::int32_t precision, const char* suffix)
{
    return xqString().assignDouble(value, precision, true).append(suffix);
}

// The letters at the end of a text that the tokenizer has accepted.
xqString unitLettersOf(xqString text)
{
    // A trailing space would itself be the last match below, and "12pt " would then seem to have
    // no unit.
    text.trimTrailingSpace();
    // "12pt" gives "pt". Without a match, npos + 1 wraps to 0 and the whole text is returned.
    return text.substring(text.view().find_last_of("0123456789. /%") + 1);
}

}

xqTextMeasure::xqTextMeasure(
    const xqString& text, Kind allowedKind, MeasureUnit defaultUnit, bool allowsNegative)
{
    if (!parse(text, allowedKind, defaultUnit, allowsNegative))
        kind = Kind::invalid;
}

bool xqTextMeasure::parse(
    const xqString& text, Kind allowedKind, MeasureUnit defaultUnit, bool allowsNegative)
{
    MeasurementParseRecord record;
    if (!ParseMeasurementText(record, text, defaultUnit, allowsNegative, false, true))
        return false;
    const xqString letters = unitLettersOf(text);
    // "50%" has no letters either, since the percent sign is in the set searched for, so the
    // record has to tell it from a bare number.
    const bool isBare = letters.isEmpty() && !record.isPercent;
    // The second pass finds a suffix, so it can't come back here: "1.5" with em allowed is read as
    // "1.5em". The allowed kind only completes bare numbers; "12pt" still becomes an absolute
    // length.
    if (isBare && (allowedKind == Kind::em || allowedKind == Kind::percent))
        return parse(ConcatStrings(text, allowedKind == Kind::em ? "em" : "%"));
    if (isBare && defaultUnit == MeasureUnit::none)
        return false;
    if (record.unit != MeasureUnit::none) {
        *this = xqMeasurement(record.unit, record.value);
        return true;
    }

    const double number = static_cast<double>(record.value)
        + static_cast<double>(record.fraction) / static_cast<double>(record.fractionScale);
    if (record.isPercent)
        *this = {Kind::percent, number / 100};
    else if (letters.compareNoCase("em") == 0)
        *this = {Kind::em, number};
    else
        return false;
    return true;
}

// Kinds are compared before values, so 1em and 100% differ although both have a ratio of 1.
bool xqTextMeasure::equals(const xqTextMeasure& other) const
{
    return kind == other.kind
        && (kind == Kind::absolute ? length == other.length : ratio == other.ratio);
}

xqMeasurement ResolveTextMeasure(const xqTextMeasure& measure, const xqFontInstance& font)
{
    // The invalid kind isn't relative and also yields its length.
    if (!measure.isRelative())
        return measure.length;
    if (measure.ratio == 0)
        return {};
    xqMeasurement base = font.getSize();
    if (measure.followsScale)
        base = ScaleMeasurement(base, font.getHorizontalScale());
    // The width of the space replaces the font size, scaled or not; a font without a positive one
    // falls back to that size. With a space of 3 points, 50% gives 1.5 points.
    if (measure.kind == xqTextMeasure::Kind::percent) {
        if (const double space = font.getCharWidth(U' '); space > 0)
            base = xqMeasurement::of(space, MeasureUnit::point);
    }
    return ScaleMeasurement(base, measure.ratio);
}

xqString FormatTextMeasure(const xqTextMeasure& measure, std::int32_t precision)
{
    if (measure.kind == xqTextMeasure::Kind::percent)
        return formatNumber(measure.ratio * 100, precision, "%");
    if (measure.kind == xqTextMeasure::Kind::em)
        return formatNumber(measure.ratio, precision, "em");
    return measure.length.format(precision);
}

xqString FormatPercent(double ratio)
{
    return formatNumber(ratio * 100, 3, "%");
}

// The percent sign is optional: "50%" and "50" both give 0.5. On failure the ratio keeps its old
// value.
bool ParsePercent(const xqString& text, double& ratio, bool allowNegative)
{
    xqString number = text;
    if (number.trimTrailingSpace().lastChar() == '%')
        number.truncate(number.length() - 1);
    double value = 0;
    if (number.isEmpty() || !number.toDouble(value) || (value < 0 && !allowNegative))
        return false;
    ratio = value / 100;
    return true;
}

void xqTextValue::parseBaselineShift(const xqString& text, bool keepSign)
{
    *this = {};
    xqString value = text;
    value.trimBlank();
    if (value.compareNoCase("baseline") == 0)
        return;
    if (const bool isSub = value.compareNoCase("sub") == 0;
        isSub || value.compareNoCase("super") == 0) {
        kind = isSub ? Kind::subscript : Kind::superscript;
        level = 1;
    } else if (const auto sign = value.findChar('%')) {
        kind = Kind::percent;
        value.substring(0, *sign).toDouble(ratio);
        // Markup raises with positive numbers, so "30%" is stored as -0.3, or as 0.3 when the sign
        // is kept.
        ratio /= keepSign ? 100 : -100;
    } else {
        *this = keepSign ? xqMeasurement(value) : -xqMeasurement(value);
    }
}

xqString xqTextValue::formatBaselineShift(bool keepSign) const
{
    switch (kind) {
    case Kind::percent:
        // Adding 0 leaves no negative zero.
        return xqString().assignDouble(ratio * (keepSign ? 100 : -100) + 0.0, 2, false).append("%");
    case Kind::length:
        return (keepSign ? length : -length).format(2);
    // The level isn't written; reading the word back gives level 1.
    case Kind::subscript:
        return "sub"_xq;
    case Kind::superscript:
        return "super"_xq;
    default:
        return "baseline"_xq;
    }
}

xqMeasurement xqTextValue::resolveBaselineShift(
    const xqMeasurement& base, const xqMeasurement& fontSize, xqMeasurement* reducedSize) const
{
    if (kind == Kind::baseline)
        return base;
    if (kind == Kind::length)
        return base + length;
    if (kind == Kind::percent)
        return base + ScaleMeasurement(fontSize, ratio);

    constexpr double reduction = 0.66;
    constexpr std::uint64_t levelsThatShow = 128; // any length has shrunk to a step by then
    xqMeasurement position = base;
    // At 10 points, superscript level 2 moves by -3.1 and then -2.046, to 5.146 above the base.
    xqMeasurement step = ScaleMeasurement(fontSize, kind == Kind::subscript ? 0.15 : -0.31);
    for (std::uint64_t done = 0; done < level && done < levelsThatShow; ++done) {
        position += step;
        step = ScaleMeasurement(step, reduction);
        // Shrinks what the caller put in, so it must hold the full size beforehand; 10 points
        // become 6.6, then 4.356. Other kinds leave it alone.
        if (reducedSize)
            *reducedSize = ScaleMeasurement(*reducedSize, reduction);
    }
    return position;
}

bool xqTextValue::isZero() const
{
    return kind == Kind::baseline
        || (kind == Kind::percent      ? ratio == 0
                : kind == Kind::length ? length.getValue() == 0
                                       : level == 0);
}

bool xqTextValue::isDownward() const
{
    return (kind == Kind::percent && ratio > 0) || (kind == Kind::length && length.getValue() > 0)
        || (kind == Kind::subscript && level != 0);
}

bool xqTextValue::equals(const xqTextValue& other) const
{
    // Must precede the comparison of kinds, as 0%, a zero length and a subscript of level 0 all
    // count as the baseline.
    if (isZero() && other.isZero())
        return true;
    // Nothing is resolved here: subscript level 1 and a ratio of 0.15 differ, though both lower
    // the text equally.
    return kind == other.kind
        && (kind == Kind::percent      ? ratio == other.ratio
                : kind == Kind::length ? length == other.length
                                       : level == other.level);
}
