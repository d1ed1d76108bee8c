/*
 * Translates between the words of PDF and those of XFDF by tables that both directions share. A
 * caller picks the table for the kind of entry and looks a word up from either side. The choice
 * matters, because one key can mean different things: C is channels among the numbers and color
 * among the colors.
 */
#pragma once

#include <algorithm>
#include <optional>
#include <span>
#include <string_view>

// The keys and names of PDF, and the attributes and values of XFDF that stand for them. Where one
// is in two rows, the first is the one that is written.

struct XFDFWord {
    // Words are compared whole and with their case, so ALaw and alaw are different.
    std::string_view pdf;
    std::string_view xfdf;
};
using XFDFWords = std::span<const XFDFWord>;

inline std::optional<std::string_view> FindXFDFWord(XFDFWords words, std::string_view pdf)
{
    // The search stops at the first match, so the order of rows is part of the meaning. ModDate
    // and M both give "date".
    const auto found = std::ranges::find(words, pdf, &XFDFWord::pdf);
    return found == words.end() ? std::nullopt : std::optional{found->xfdf};
}

inline std::optional<std::string_view> FindPDFWord(XFDFWords words, std::string_view xfdf)
{
    // Seen from this side, "date" gives M and "file" gives F, as these rows come before ModDate
    // and UF. Swapping them would change which key an import writes.
    const auto found = std::ranges::find(words, xfdf, &XFDFWord::xfdf);
    return found == words.end() ? std::nullopt : std::optional{found->pdf};
}

namespace xfdfWords {

// Entries whose value is copied, by its kind.
inline constexpr XFDFWord texts[]
    = {{"CreationDate", "creationdate"}, {"F", "file"}, {"UF", "file"}, {"IRT", "inreplyto"},
        {"M", "date"}, {"ModDate", "date"}, {"NM", "name"}, {"OverlayText", "overlay-text"},
        {"State", "state"}, {"StateModel", "statemodel"}, {"Subj", "subject"}, {"T", "title"}};
// Separate from the texts because CreationDate has another word here, "creation" in place of
// "creationdate".
inline constexpr XFDFWord fileDates[] = {{"CreationDate", "creation"}, {"ModDate", "modification"}};
inline constexpr XFDFWord numbers[] = {{"B", "bits"}, {"C", "channels"}, {"CA", "opacity"},
    {"Creator", "creator"}, {"I", "intensity"}, {"Length", "length"}, {"LL", "leaderLength"},
    {"LLE", "leaderExtend"}, {"LLO", "leader-offset"}, {"Page", "page"}, {"R", "rate"},
    {"Rotate", "rotation"}, {"Size", "size"}, {"Subtype", "subtype"}};
inline constexpr XFDFWord numberLists[] = {{"CaretRect", "caretrect"}, {"CL", "callout"},
    {"D", "dashes"}, {"InlineTextRect", "inlinetextrect"}, {"QuadPoints", "coords"},
    {"RD", "fringe"}, {"Rect", "rect"}};
inline constexpr XFDFWord names[] = {{"CP", "caption-style"}, {"IT", "IT"}, {"Name", "icon"}};
inline constexpr XFDFWord booleans[]
    = {{"Cap", "caption"}, {"Open", "open"}, {"Repeat", "overlay-text-repeat"}};
inline constexpr XFDFWord colors[] = {{"C", "color"}, {"IC", "interior-color"}};
// These are elements.
inline constexpr XFDFWord textElements[]
    = {{"Contents", "contents"}, {"DA", "defaultappearance"}, {"DS", "defaultstyle"}};

// Values.
inline constexpr XFDFWord justifications[] = {{"0", "left"}, {"1", "centered"}, {"2", "right"}};
inline constexpr XFDFWord replyTypes[] = {{"R", "reply"}, {"Group", "group"}};
inline constexpr XFDFWord styles[] = {{"S", "solid"}, {"D", "dash"}, {"B", "bevelled"},
    {"I", "inset"}, {"U", "underline"}, {"C", "cloudy"}};
// An empty PDF name is a value like others here: a lookup of "none" succeeds and returns empty
// text, which differs from finding no row.
inline constexpr XFDFWord symbols[] = {{"P", "paragraph"}, {"S", "space"}, {"", "none"}};
inline constexpr XFDFWord soundEncodings[]
    = {{"ALaw", "alaw"}, {"muLaw", "mulaw"}, {"Raw", "raw"}, {"Signed", "signed"}};

}
