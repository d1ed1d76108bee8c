#pragma once

#include "forms/engine/locale/fallback_list.h"

#include <optional>
#include <string>

class XFAFieldImpl;
class XFANodeImpl;

// The locale in which the pages show the field's value, and people type it: the one that a picture
// names, as "num(de_DE){zz9.99}" does, else the field's own.
xqLocaleFallbackList GetXFAPageLocale(XFAFieldImpl& field);

// What a drop-down list of the document has as its value: that of an item, or else what the form's
// page shows.
xqString GetXFAListText(XFAFieldImpl& field);

// A value, not the field's own, as its page shows it.
xqString ShowXFAValue(XFAFieldImpl& field, const xqString& raw);

// What messages say of a value of the node, or of one that another program has written there: items
// and not their codes, and its own amounts and dates as the page shows them.
xqString TellXFAValue(XFANodeImpl& node, const xqString& value);

// Whether two values of a field or group say the same: "12.5" and "12.50" are one amount, but a
// postcode 1067 isn't 01067, and clause 3.10 isn't 3.1.
bool IsSameXFAValue(XFANodeImpl& node, const xqString& one, const xqString& other);

// What stands in the field when its edit begins. A number has no blanks around it, which pictures
// keep for signs, and a date stands as data have it where two digits of its year mean another one.
xqString GetXFAEditText(XFAFieldImpl& field);

// The picture of a text without its category, as "999-99-9999"; empty where it has none.
xqString GetXFATextPicture(XFAFieldImpl& field);
// How many characters a person may type into a text field, and 0 for any number: those that its
// value may have, and what the picture puts between them.
std::size_t GetXFATypingLimit(XFAFieldImpl& field);

// The canonical form of a number as the field's language writes it, with or without groups and a
// currency sign, whatever pictures the field has. Empty for a text that isn't wholly a number of
// the field; nothing for a field of another type. A numeric field that keeps texts takes any, and
// gives nothing for what needn't be an amount.
std::optional<xqString> ReadXFATypedNumber(XFAFieldImpl& field, const xqString& text);

// Whether its values are numbers, as those of which ReadXFATypedNumber tells; texts among them are
// codes or amounts.
enum class XFANumbers { none, asTexts, own };
XFANumbers GetXFANumbers(XFAFieldImpl& field);

// One form of the characters that numbers are written with: keyboards and other programs have
// full-width ones, several dashes for a minus, and blanks that don't end a line.
char32_t PlainXFANumberChar(char32_t character);

// What the field's pages have around its numbers, as in "12.50 CR" or "5%", without the signs that
// numbers have themselves, and in their plain forms. People type it back.
std::u32string GetXFANumberMarks(XFAFieldImpl& field);

// Whether a separator of groups stands behind a leading 0 of a number field's text. "0.500" is then
// no 500, unless the field itself writes it so.
bool HasXFAGroupBehindZero(XFAFieldImpl& field, const xqString& text);

// Whether the field would round this canonical number, which makes another amount of it, or shows
// whole numbers alone, whose totals would not fit the page.
bool LosesXFADecimals(XFAFieldImpl& field, const xqString& number);

// The canonical form of a date or time as the field's pictures or its language write it, with one
// digit for a day, month or hour where they have two. Empty for another text or type.
xqString ReadXFATypedDate(XFAFieldImpl& field, const xqString& text);
bool HoldsXFADateOrTime(XFAFieldImpl& field);

// A year or month alone, "1999" or "1999-05", in a field that shows more. Data may have it, and it
// is shown as it is: 1 January would be a day that nobody has given.
bool LacksXFADay(XFAFieldImpl& field, const xqString& value);

// Such a date in the century of the one that the field holds, where both the text and what
// it corrects have the two last digits of the same year alone. Else the date itself: who saw the
// century and left it out means the usual one.
xqString KeepXFACentury(XFAFieldImpl& field, const xqString& text, const xqString& date);

// Whether the text has the two last digits of the date's year alone, and might mean a day to come:
// a card that is "valid until 6/5/31" isn't from 1931, and who was born then writes it the same
// way.
bool MayMeanXFANextCentury(const xqString& text, const xqString& date);
