#include "pellumo/security/present_value.h"

#include "pellumo/api/ascii.h"
#include "pellumo/api/escaped_name.h"
#include "pellumo/api/form_flags.h"
#include "pellumo/cos/files.h"
#include "pellumo/fonts/shown_text.h"
#include "pellumo/model/object_text.h"
#include "pellumo/model/page_tree.h"
#include "pellumo/model/reading.h"
#include "pellumo/script/engine.h"
#include "pellumo/security/drawn_words.h"
#include "pellumo/security/field_locks.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <set>
#include <string_view>
#include <utility>
#include <vector>

namespace pellumo::security {

using namespace model;

namespace {

bool isOfType(CosObj field, Atom type)
{
    return nameOf(inheritedEntry(field, "FT"_atom)) == type;
}

}

// A box that is off has many ways to say so.
std::string textOf(CosObj field, CosObj value)
{
    const std::string text = toText(value);
    return text == "Off" && isOfType(field, "Btn"_atom) ? "" : text;
}

std::string shownText(CosObj field, CosObj value)
{
    if (isKind(value, CosKind::array)) {
        std::string all;
        for (std::int32_t i = 0; i < lengthOf(value); ++i)
            all += (i ? ", " : "") + shownText(field, itemOf(value, i));
        return all;
    }
    const std::string code = textOf(field, value);
    const bool isButton = isOfType(field, "Btn"_atom);
    const CosObj items = inheritedEntry(field, internAtom("Opt"));
    for (std::int32_t i = 0; i < lengthOf(items); ++i)
        if (const CosObj item = itemOf(items, i); isButton && code == std::to_string(i))
            return toText(item);
        else if (lengthOf(item) == 2 && code == toText(itemOf(item, 0)))
            return toText(itemOf(item, 1));
    const auto letters = isButton ? readEscapedName(code) : std::nullopt;
    return letters ? textStringToText(*letters) : code;
}

namespace {

// How much of both texts stands in the other, too, from either end: 1 for all. A font may lack a
// letter, or not tell which one it has, and a box may end before its text does.
double likeness(std::u16string_view drawn, std::u16string_view meant)
{
    if (drawn.empty() && meant.empty())
        return 1;
    const auto isSame = [](char16_t letter, char16_t another) {
        constexpr char16_t unknown = 0xFFFD;
        return letter == another || letter == unknown;
    };
    const auto begin = std::ranges::mismatch(drawn, meant, isSame);
    const auto end = std::mismatch(drawn.rbegin(), std::reverse_iterator{begin.in1}, meant.rbegin(),
        std::reverse_iterator{begin.in2}, isSame);
    const auto same = begin.in1 - drawn.begin() + (end.first - drawn.rbegin());
    return 2.0 * static_cast<double>(same) / static_cast<double>(drawn.size() + meant.size());
}

std::u16string textShownBy(CosObj widget)
{
    const bool isList = isOfType(widget, "Ch"_atom)
        && !(integerOr(inheritedEntry(widget, "Ff"_atom), 0) & flagCombo);
    std::u16string text;
    for (const fonts::ShownText& each : fonts::textsShownBy(drawingOf(widget)))
        text += isList ? each.marked : each.text;
    return text;
}

// Whether the page has the field's own value, and not the widget's.
bool showsOwnValue(CosObj widget, CosObj own, CosObj value)
{
    if (isOfType(widget, "Btn"_atom)) { // the former one may be that of a radio button
        const CosObj state = entryOf(widget, "AS"_atom);
        const std::string shown = textOf(widget, state);
        return shown == textOf(widget, own) || (!isNull(state) && shown != textOf(widget, value));
    }
    // Who writes into widgets draws and dates them. A look that is gone since was that of a former
    // value, and the program couldn't draw the new one. But where one has left the drawing to all
    // that follow, none of them draws.
    if (!isKind(drawingOf(widget), CosKind::stream))
        return !isNull(entryOf(widget, "M"_atom)) && !toText(own).empty()
            && !cos::isNewerInFile(widget, entryOf(widget, "Parent"_atom));
    const std::u16string drawn = textShownBy(widget);
    const std::string letters = withoutBlanks(drawn);
    const auto likenessToText = [&](const std::string& text) {
        const std::u16string meant = script::fromUTF8(text.c_str());
        const std::string meantLetters = withoutBlanks(meant);
        const double ofLetters = isAmountOf(letters, meantLetters)
            ? 1
            : likeness(script::fromUTF8(letters.c_str()), script::fromUTF8(meantLetters.c_str()));
        return std::pair{ofLetters, likeness(drawn, meant)}; // as lines may break at any blank
    };
    const auto likenessTo = [&](CosObj which) { // some programs draw the code of an item
        return std::max(likenessToText(shownText(widget, which)), likenessToText(toText(which)));
    };
    return likenessTo(own) > likenessTo(value);
}

// Some programs empty the field alone, draw the widget anew, and leave the value there. Emoji may
// be drawn as nothing by who wrote them, so some of the text must be letters that all fonts have.
bool isEmptiedSince(CosObj widget, CosObj value)
{
    return !isOfType(widget, "Btn"_atom) && !isNull(entryOf(widget, "M"_atom))
        && isKind(drawingOf(widget), CosKind::stream)
        && std::ranges::any_of(toText(value), isASCIILetterOrDigit)
        && withoutBlanks(textShownBy(widget)).empty();
}

}

CosObj findNewerValue(CosObj field)
{
    const CosObj own = entryOf(field, "V"_atom);
    CosObj newer = cos::getNullObject();
    if (isOfType(field, "Sig"_atom))
        return newer;
    std::vector<CosObj> found;
    std::set<std::string> outdated;
    for (const CosObj widget : widgetsOf(field)) {
        const CosObj value = entryOf(widget, "V"_atom);
        if (widget == field || isNull(value) || !isNull(entryOf(widget, "T"_atom))
            || nameOf(entryOf(widget, "Subtype"_atom)) != "Widget"_atom
            || textOf(field, value) == textOf(field, own))
            continue;
        if (isNull(own) ? !isEmptiedSince(widget, value) : !showsOwnValue(widget, own, value))
            found.push_back(widget);
        else if (!isOfType(field, "Btn"_atom))
            outdated.insert(textOf(field, value));
    }
    for (const CosObj widget : found) {
        // Who fills in the field may draw one page alone, and leave the former value on the others.
        if (outdated.contains(textOf(field, entryOf(widget, "V"_atom))))
            continue;
        // An answer counts more than an empty place, and then the last one.
        const auto rank = [&](CosObj each) {
            return std::pair{
                !textOf(field, entryOf(each, "V"_atom)).empty(), toText(entryOf(each, "M"_atom))};
        };
        if (isNull(newer) || rank(newer) < rank(widget))
            newer = widget;
    }
    return newer;
}

CosObj presentValue(CosObj field)
{
    const CosObj newer = findNewerValue(field);
    return isNull(newer) ? inheritedEntry(field, "V"_atom) : entryOf(newer, "V"_atom);
}

}
