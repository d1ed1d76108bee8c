#pragma once

#include "forms/engine/markup/markup_attr.h"
#include "forms/engine/text/attr/text_attr.h"

#include <optional>
#include <span>

// What the reader and the writer of XHTML both know.
namespace XHTML {

// clang-format off
enum : MarkupToken {
    // Elements, and what stands for their ends.
    p = 17, pEnd = 18, br = 21, span = 37, spanEnd = 38, a = 39, body = 56, html = 57, bodyEnd = 58,
    htmlEnd = 59, b = 94, bEnd = 95, i = 96, iEnd = 97, u = 109, uEnd = 107, sup = 126,
    supEnd = 127, sub = 128, subEnd = 129, ol = 166, ul = 167, li = 168, div = 217, divEnd = 218,
    // Attributes.
    style = 40, embed = 41, embedMode = 42, embedType = 45, access = 49, reserveSpace = 54,
    name = 60, href = 61, apiVersion = 65, xmlns = 66, xmlnsXfa = 67, spec = 68, start = 209,
    type = 210, value = 211, dir = 226,
    // Properties.
    spaceRun = 62, lineHeight = 69, letterSpacing = 70, wordSpacing = 71, textIndent = 73,
    marginLeft = 74, marginRight = 75, marginTop = 77, marginBottom = 78, margin = 80,
    fontFamily = 81, fontSize = 82, fontWeight = 83, fontStyle = 84, font = 85,
    horizontalScale = 88, verticalScale = 89, colour = 91, backgroundColour = 92,
    textDecoration = 124, textAlign = 132, textValign = 141, verticalAlign = 145, tabInterval = 150,
    tabStops = 151, xfaTabStops = 152, tabCount = 157, listStyleType = 169, listItemTags = 212,
    digits = 222, ligatures = 230, kerningMode = 233, hyphenate = 235, hyphenationLevel = 236,
    hyphenationInitialCap = 238, hyphenationAllCaps = 239, hyphenationWordCount = 240,
    hyphenationRemainCount = 241, hyphenationPushCount = 242, pageBreakBefore = 243,
    pageBreakAfter = 244, pageBreakInside = 245, orphans = 249, widows = 250,
    // Values.
    automatic = 3, normal = 5, yes = 63, no = 64, bold = 86, italic = 87, none = 170, left = 219,
    center = 220, right = 221, pair = 234,
};
// clang-format on

// Bits of the legacy word that matter to markup alone.
inline constexpr int markHasLastAttr = 5;
inline constexpr int spaceSurvivesBlock = 6;
inline constexpr int neutralLinks = 9;
inline constexpr int versionInBody = 10;

inline constexpr std::size_t maxTabCount = 16; // of one property
inline constexpr std::size_t maxTabStops = 256; // each paragraph is written with all of its stops
inline constexpr char transparent[] = "transparent"; // as a background

// Keywords and the numbers that they stand for. Of several for one number, the first is written.
struct Keyword {
    MarkupToken id;
    std::uint32_t value;
};
using Keywords = std::span<const Keyword>;
extern const Keywords directions, horizontalAligns, verticalAligns, digitShapes, ligatureLevels,
    hyphenationLevels, pageBreaks, listFormats, numberingModes, embedTypes, embedModes, accesses;

std::optional<std::uint32_t> findValue(Keywords keywords, MarkupToken id);
MarkupToken findKeyword(Keywords keywords, std::uint32_t value); // 0 when it has none

// Calls back with each name, colon included, and value of a `style` attribute.
void forEachProperty(
    std::string_view style, const std::function<void(const xqString&, const xqString&)>& visit);
// The text as a value that reads back as it is.
xqString protectValue(const xqString& text);

// Of a list that ends with a generic family, the first. Any other comma is a part of the name.
xqString parseFontFamily(const xqString& text);
// Nothing for a size that follows another one, or that doesn't read.
std::optional<xqMeasurement> parseFontSize(const xqString& text);
// False for what is no property of text attributes. `keepsShiftSign`: what is positive lowers.
bool applyProperty(xqTextAttr& attr, MarkupToken id, const xqString& value,
    const xqMarkupAttr& table, bool keepsShiftSign);

}

// The stops stay. What is no positive length brings the standard interval back.
void ApplyTabInterval(const xqString& length, xqTextAttr& attr);
// Adds to the stops that are there, unless that makes too many; only the extended syntax has
// leaders.
void ApplyTabStops(const xqString& stops, xqTextAttr& attr, bool isExtended);
