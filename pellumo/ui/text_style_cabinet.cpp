/*
 * Carries a TextStyle into a host cabinet and back. A member without a value gets no key, and a
 * missing key becomes a member without a value again, so "not said" survives the round trip and
 * stays apart from false, 0 or a default. Words, flags, weights and colours may arrive in more
 * forms than putIntoCab writes, so the readers here try several. Font families and the colour
 * travel as nested cabinets whose keys are the numbers "0", "1" and so on.
 */
#include "pellumo/core/atoms.h"
#include "pellumo/text/text.h"
#include "pellumo/ui/text_style.h"
#include "pellumo/ui/utf8.h"

#include <algorithm>

namespace pellumo::ui {
namespace {

// Scripts have texts and real numbers where others have atoms and integers.

std::optional<std::string> wordFromCab(HostCab cabinet, const std::string& key)
{
    // Asking with Atom::none as the fallback relies on atomName giving null for it; that null
    // sends a key without an atom on to the text below.
    if (const char* name = atomName(text::getCabAtom(cabinet, key.c_str(), Atom::none)))
        return name;
    const HostText word = text::getCabText(cabinet, key.c_str());
    return word ? std::optional{toUTF8(word)} : std::nullopt;
}

std::int32_t weightFromCab(HostCab cabinet)
{
    // The integer is the fallback of the real number, so a weight is found in either form, and 400
    // stands when there is neither.
    const double weight
        = text::getCabDouble(cabinet, "fontWeight", text::getCabInt(cabinet, "fontWeight", 400));
    // The range is checked before the cast, because casting a double that does not fit an int32 is
    // undefined. NaN fails both comparisons. 650.7 becomes 650, while 1200 becomes 400 and not
    // 1000.
    return weight >= 0 && weight <= 1000 ? static_cast<std::int32_t>(weight) : 400;
}

// Nothing comes back for a missing key or a type that cannot mean yes or no, so the caller can
// tell "not said" from false.
std::optional<bool> flagFromCab(HostCab cabinet, const char* key)
{
    switch (text::getCabValueType(cabinet, key)) {
    case CabType::boolean:
        return text::getCabBool(cabinet, key, false);
    case CabType::integer:
        return text::getCabInt(cabinet, key, 0) != 0;
    case CabType::atom: // the kind of the line
        return text::getCabAtom(cabinet, key, Atom::none) != Atom::none;
    default:
        return std::nullopt;
    }
}

// A colour travels as an array: the name of its space, then the components.
std::optional<std::array<double, 3>> colorFromCab(HostCab cabinet)
{
    // styleFromCab passes on what it got for "textColor" without a look, so null has to end here.
    if (!cabinet)
        return std::nullopt;
    const std::string space = toUTF8(text::getCabText(cabinet, "0"));
    const auto part = [&](const char* index) { return text::getCabDouble(cabinet, index, 0); };
    if (space == "RGB")
        return std::array{part("1"), part("2"), part("3")};
    if (space == "G")
        return std::array{part("1"), part("1"), part("1")};
    if (space == "CMYK") {
        // Black is added to the ink, and the sum stops at 1 so that no component falls below 0.
        // Ink 0.3 with black 0.2 leaves 0.5; ink 0.8 with black 0.5 leaves 0.
        const auto light
            = [&](const char* ink) { return 1 - std::min(1.0, part(ink) + part("4")); };
        return std::array{light("1"), light("2"), light("3")};
    }
    // A space that is not known gives no colour rather than components read in the wrong sense.
    return std::nullopt;
}

// Atoms are never given back, and a text can name fonts without end: once they are half used up,
// it goes without those that nobody else has named.
void putWord(HostCab cabinet, const char* key, const std::string& word)
{
    // A word that has its atom already passes however few are left, since interning it takes no
    // new one. A word that fails both tests leaves its key unset.
    constexpr std::size_t half = static_cast<std::size_t>(Atom::none) / 2;
    if (findAtom(word) != Atom::none || countFreeAtoms() > half)
        text::putCabAtom(cabinet, key, internAtom(word));
}

}

// Adds and overwrites but removes nothing: where the style has no value, a cabinet that was filled
// before keeps its old entry.
void putIntoCab(HostCab cabinet, const TextStyle& style)
{
    const auto putAtom = [&](const char* key, const std::optional<std::string>& value) {
        if (value)
            putWord(cabinet, key, *value);
    };
    const auto putBool = [&](const char* key, std::optional<bool> value) {
        if (value)
            text::putCabBool(cabinet, key, *value);
    };
    putAtom("alignment", style.alignment);
    if (!style.families.empty()) {
        HostCab families = text::newCab();
        for (std::size_t i = 0; i < style.families.size(); ++i)
            putWord(families, std::to_string(i).c_str(), style.families[i]);
        text::putCabCab(cabinet, "fontFamily", families);
    }
    if (style.size)
        text::putCabDouble(cabinet, "textSize", *style.size);
    putAtom("fontStyle", style.posture);
    if (style.weight)
        text::putCabInt(cabinet, "fontWeight", *style.weight);
    putAtom("fontStretch", style.stretch);
    if (style.color) {
        HostCab color = text::newCab();
        // Whatever space a colour was read from, it is written as RGB. The name takes key "0", so
        // component i goes to key i + 1, where colorFromCab looks for it.
        text::putCabText(color, "0", text::newTextFromString("RGB", 2));
        for (std::size_t i = 0; i < 3; ++i)
            text::putCabDouble(color, std::to_string(i + 1).c_str(), (*style.color)[i]);
        text::putCabCab(cabinet, "textColor", color);
    }
    putBool("underline", style.underline);
    putBool("strikethrough", style.strikethrough);
    putBool("superscript", style.superscript);
    putBool("subscript", style.subscript);
}

TextStyle styleFromCab(HostCab cabinet)
{
    TextStyle style;
    if (!cabinet)
        return style;
    style.alignment = wordFromCab(cabinet, "alignment");
    // No count is stored with the families; the first number without a word ends the list.
    if (HostCab families = text::getCabCab(cabinet, "fontFamily"))
        for (int i = 0; const auto family = wordFromCab(families, std::to_string(i)); ++i)
            style.families.push_back(*family);
    // The key is asked for first, or a missing size would turn into a real size of 0.
    if (text::cabHasKey(cabinet, "textSize"))
        style.size = text::getCabDouble(cabinet, "textSize", 0);
    style.posture = wordFromCab(cabinet, "fontStyle");
    // weightFromCab has a number for every case, so without this test a style that names no weight
    // would claim 400.
    if (text::cabHasKey(cabinet, "fontWeight"))
        style.weight = weightFromCab(cabinet);
    style.stretch = wordFromCab(cabinet, "fontStretch");
    style.color = colorFromCab(text::getCabCab(cabinet, "textColor"));
    style.underline = flagFromCab(cabinet, "underline");
    style.strikethrough = flagFromCab(cabinet, "strikethrough");
    style.superscript = flagFromCab(cabinet, "superscript");
    style.subscript = flagFromCab(cabinet, "subscript");
    return style;
}

}
