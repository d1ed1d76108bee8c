/*
 * Holds the grammar of the locale set packet as one table and builds a schema from it on the first
 * call, which later calls share. The rows read in groups: a row that introduces an element is
 * followed by the rows of its children and attributes, so moving a row to another group changes
 * which element it describes. The texts, such as a day or a pattern, are leaves that take a single
 * text.
 */
#include "forms/xfa/config/locales/locale_set.h"
#include "forms/xfa/config/packets/packet_schema.h"

const XFASchema& GetXFALocaleSetSchema()
{
    using namespace XFAGrammar;
    using enum XFATag;
    // The rows of the typefaces, of each typeface and of its name carry {27, 63} instead; the
    // other children and attributes in the table share this range.
    constexpr XFASince always{21, 63};
    // One row serves the elements with a text of their own, so that they can't come to differ in
    // it.
    constexpr Row ownText = child(hashText, single, always);
    // The counts are limits and not demands: monthNames with three months fits upTo(12), while a
    // thirteenth month is one too many. An attribute row with a value before its range gives the
    // default, so a datePattern without a name counts as full.
    static constexpr Row rows[] = {
        // clang-format off
        element<XFALocaleSetModelImpl>(localeSet),
            child(locale, zeroOrMore, always),
        genericNode(locale, 30978),
            attribute(name, always),
            attribute(desc, always),
            child(calendarSymbols, zeroOrMore, always),
            child(datePatterns, single, always),
            child(timePatterns, single, always),
            child(dateTimeSymbols, single, always),
            child(numberPatterns, single, always),
            child(numberSymbols, single, always),
            child(currencySymbols, single, always),
            child(typefaces, single, {27, 63}),
        genericNode(calendarSymbols, 30979),
            attribute(name, XFACalendarName::gregorian, always),
            child(dayNames, upTo(2), always),
            child(monthNames, upTo(2), always),
            child(eraNames, single, always),
            child(meridiemNames, single, always),
        genericNode(dayNames, 30980),
            attribute(abbr, XFAFlag::off, always),
            child(day, upTo(7), always),
        genericText(day, 30981), ownText,
        genericNode(monthNames, 30982),
            attribute(abbr, XFAFlag::off, always),
            child(month, upTo(12), always),
        genericText(month, 30983), ownText,
        genericNode(eraNames, 30984),
            child(era, upTo(2), always),
        genericText(era, 30985), ownText,
        genericNode(meridiemNames, 30986),
            child(meridiem, upTo(2), always),
        genericText(meridiem, 30987), ownText,
        genericNode(datePatterns, 30988),
            child(datePattern, upTo(4), always),
        genericText(datePattern, 30989), ownText,
            attribute(name, XFAPatternName::full, always),
        genericNode(timePatterns, 30990),
            child(timePattern, upTo(4), always),
        genericText(timePattern, 30991), ownText,
            attribute(name, XFAPatternName::full, always),
        genericText(dateTimeSymbols, 30992), ownText,
        genericNode(numberPatterns, 30993),
            child(numberPattern, upTo(3), always),
        genericText(numberPattern, 30994), ownText,
            attribute(name, XFANumberPatternName::numeric, always),
        genericNode(numberSymbols, 30995),
            child(numberSymbol, upTo(5), always),
        genericText(numberSymbol, 30996), ownText,
            attribute(name, XFANumberSymbolName::decimal, always),
        genericNode(currencySymbols, 30997),
            child(currencySymbol, upTo(3), always),
        genericText(currencySymbol, 30998), ownText,
            attribute(name, XFACurrencySymbolName::symbol, always),
        genericNode(typefaces, 30999),
            child(typeface, zeroOrMore, {27, 63}),
        genericNode(typeface, 31000),
            attribute(name, {27, 63}),
        // clang-format on
    };
    // The namespace comes from the kind, and the rows are added while the schema is constructed.
    // As a local static it is built once, even with several threads, and the returned reference
    // stays good until the program ends.
    static const XFAPacketSchema schema(XFALocaleSetModelImpl::kind, rows);
    return schema;
}
