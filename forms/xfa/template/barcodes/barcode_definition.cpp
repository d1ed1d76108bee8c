/*
 * Reads the ranges that a device's definition states as text, and checks data against them. Widths
 * and lengths share one notation and are cut at the dash by the same helper; an end left empty is
 * no value for a width and -1 for a length.
 */
#include "forms/xfa/template/barcodes/barcode_definition.h"

namespace {

// What stands before and behind the dash; either may be empty.
std::pair<xqString, xqString> splitRange(const xqString& range)
{
    // The first call moves the position past the dash for the second. "12" has no dash and gives
    // an empty second part.
    std::size_t position = 0;
    const xqString low = range.nextToken("-"_xq, position).value_or(xqString());
    return {low, range.nextToken("-"_xq, position).value_or(xqString())};
}

std::optional<xqMeasurement> toWidth(const xqString& text)
{
    return text.isEmpty() ? std::nullopt : std::optional(xqMeasurement(text));
}

std::int64_t toBound(const xqString& text)
{
    std::int64_t number = 0;
    return !text.isEmpty() && text.toLong(number) ? number : -1;
}

}

std::optional<xqMeasurement> XDCBarcode::getMinModuleWidth() const
{
    return toWidth(splitRange(textOf(XFATag::moduleWidth)).first);
}

std::optional<xqMeasurement> XDCBarcode::getMaxModuleWidth() const
{
    return toWidth(splitRange(textOf(XFATag::moduleWidth)).second);
}

std::vector<xqString> XDCBarcode::getDataLengths() const
{
    const xqString text = textOf(XFATag::dataLength);
    std::vector<xqString> ranges;
    for (std::size_t position = 0; const auto range = text.nextToken(","_xq, position);)
        ranges.push_back(*range);
    // A definition without lengths gets one empty range, open at both ends, so that any length
    // fits. Without a node the list stays empty and no data is valid.
    if (ranges.empty() && node_)
        ranges.push_back(text);
    return ranges;
}

std::int64_t XDCBarcode::getRangeMin(const xqString& range)
{
    return toBound(splitRange(range).first);
}

std::int64_t XDCBarcode::getRangeMax(const xqString& range)
{
    // "12" is its own upper end, whereas "14-" is open and gives -1.
    return toBound(range.containsChar('-') ? splitRange(range).second : range);
}

bool XDCBarcode::isDataValid(const xqString& data) const
{
    const auto length = static_cast<std::int64_t>(data.length());
    // One matching range is enough: "12,14-20" takes 16 bytes but not 13. An open lower end of -1
    // is below every length.
    if (std::ranges::none_of(getDataLengths(), [&](const xqString& range) {
            const std::int64_t max = getRangeMax(range);
            return getRangeMin(range) <= length && (max == -1 || length <= max);
        }))
        return false;
    const xqString allowed = textOf(XFATag::validDataChars);
    // The leading run of allowed characters must cover all the data. Empty data fails once
    // characters are listed.
    return allowed.isEmpty() || (!data.isEmpty() && data.spanIn(allowed) == data.length());
}
