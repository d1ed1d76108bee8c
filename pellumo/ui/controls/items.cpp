/*
 * Carries out what the person and the plug-in do with switches, edits, numbers and colours. A
 * click, key or value from the person changes the state and is then told outward, while calls such
 * as turn() and setNumber() change it silently. Number holds its value in points: parse() converts
 * what is typed into points, and format() converts them back into the unit shown. ColourWell does
 * the same between its components and a '#rrggbb' text.
 */
#include "pellumo/ui/controls/items.h"

#include "pellumo/api/ascii.h"
#include "pellumo/api/keys.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>

namespace pellumo::ui {
namespace {

struct Unit {
    std::string_view name;
    // How many points one such unit has: 36 points are 36 / 72 = 0.5 in.
    double points;
};
// In the order of ItemUnits.
constexpr Unit unitTable[]
    = {{"", 1}, {"pt", 1}, {"in", 72}, {"mm", 72 / 25.4}, {"cm", 72 / 2.54}, {"p", 12}};

constexpr std::int32_t usualDecimals = 4;
// With the default limits the longest number then has 22 characters, which fit the buffer in
// format().
constexpr std::int32_t mostDecimals = 10;
constexpr std::int32_t lineHeight = 16;

}

// Tells nobody. Turning a radio on turns off the others below the same root that share its kind,
// origin and set; those nested calls return early, because they turn off.
void Button::turn(bool on)
{
    on_ = on;
    known = true;
    if (!on || kind != "radio")
        return;
    // The radios of a set may stand in different boxes, so the search starts at the root.
    Control* top = this;
    while (top->parent)
        top = top->parent;
    top->find([&](Control& each) {
        auto* other = dynamic_cast<Button*>(&each);
        if (other && other != this && other->kind == kind && other->origin == origin
            && other->radioSet == radioSet)
            other->turn(false);
        // The test never holds, so the walk doesn't stop at the first radio found.
        return false;
    });
}

std::string Button::value()
{
    const std::string shown = picture();
    return !isSwitch() ? shown : !known ? "mixed" : on_ ? "on" : "off";
}

// A click handler that handles the event keeps the state from changing. The state changes before
// the button event, so its handler reads the new one; tellChange() follows when nobody handled
// that event.
void Button::press(bool on)
{
    if (raise(ItemEventKind::click, {.point = centre()}))
        return;
    if (isSwitch())
        turn(on);
    if (!raise(ItemEventKind::button, {.point = centre()}))
        tellChange();
}

void Button::set(const std::string& value)
{
    if (!isSwitch())
        refuse("takes no value");
    // Setting the state that is already there tells nothing, but a mixed switch takes either
    // value.
    if (const bool on = parseSwitch(*this, value); on != on_ || !known)
        press(on);
}

void Button::click()
{
    // A radio can't be clicked off. A mixed box goes on, and one that is on goes off.
    press(kind == "radio" || !known || !on_);
}

bool Button::pressKey(char16_t key, std::int32_t modifiers)
{
    if (Control::pressKey(key, modifiers))
        return true;
    if (key == spaceKey)
        click();
    return key == spaceKey;
}

bool Edit::pressKey(char16_t key, std::int32_t modifiers)
{
    if (Control::pressKey(key, modifiers))
        return true;
    // In a single line the return key stays untaken, so the caller can use it otherwise.
    if (key != returnKey || lines == 1 || typing_.readOnly)
        return false;
    typing_.replaceSelection(u"\n");
    typed();
    return true;
}

DevicePoint Edit::naturalSize() const
{
    const DevicePoint oneLine = Control::naturalSize();
    // Three lines make an edit 22 + 2 * 16 = 54 high.
    return {oneLine.x, oneLine.y + (lines - 1) * lineHeight};
}

Number::Number(std::string kind)
    : Control(std::move(kind))
{
    // The base has set the kind by now, so typing() can tell numbers from sliders and progress
    // bars, which run from 0 to 100.
    if (!typing()) {
        minimum = 0;
        maximum = 100;
    }
}

double Number::number() const
{
    // The limits apply on reading, so a value cut off by them returns when they are widened.
    // Should they cross, the minimum wins.
    return std::max(minimum, std::min(points_, maximum));
}

void Number::setNumber(double points)
{
    points_ = std::isnan(points) ? 0 : points;
    typing_.reset(widen(format()));
}

// A number, with a point or a comma, and behind it the name of any unit where the item has one.
std::optional<double> Number::parse(std::string_view typed) const
{
    std::string withPoint{trimmed(typed)};
    // A comma before any point is the decimal one: '2,5' becomes '2.5'. Without a comma the
    // position is npos, and nothing can exceed that.
    if (const std::size_t comma = withPoint.find(','); withPoint.find('.') > comma)
        withPoint[comma] = '.';
    std::string_view text = withPoint;
    // from_chars takes no plus sign.
    if (text.starts_with('+'))
        text.remove_prefix(1);
    double read = 0;
    const char* end = text.data() + text.size();
    const auto [rest, error] = std::from_chars(text.data(), end, read, std::chars_format::fixed);
    // from_chars also reads 'inf' and 'nan', which are no use as a value.
    if (error != std::errc{} || !std::isfinite(read))
        return std::nullopt;
    // In an item that shows inches, '2' gives 144 points and '36 pt' gives 36. An unknown name
    // counts as none, so the item's unit applies. An item without a unit ignores names.
    const auto named = std::ranges::find(unitTable, trimmed({rest, end}), &Unit::name);
    const bool hasOwnUnit
        = units_ != ItemUnits::none && named != unitTable && named != std::end(unitTable);
    return read * (hasOwnUnit ? *named : unitTable[static_cast<int>(units_)]).points;
}

std::string Number::format() const
{
    const Unit& unit = unitTable[static_cast<int>(units_)];
    char digits[40];
    const auto written = std::to_chars(digits, std::end(digits), number() / unit.points,
        std::chars_format::fixed, decimals_ < 0 ? usualDecimals : decimals_);
    std::string text{digits, written.ptr};
    // '2.5000' becomes '2.5', and '3.0000' first '3.' and then '3'. Without a point the zeros
    // belong to the number, as in '100'.
    if (text.find('.') != text.npos) {
        text.erase(text.find_last_not_of('0') + 1);
        text.erase(text.find_last_not_of('.') + 1);
    }
    // A tiny negative number rounds to this.
    if (text == "-0")
        text = "0";
    return showsUnits_ && !unit.name.empty() ? text + " " + std::string{unit.name} : text;
}

void Number::reformat()
{
    // An empty field stays empty instead of turning into a 0. The points are passed on unrounded,
    // so changing the unit and back loses nothing.
    if (!typing_.text.empty())
        setNumber(points_);
}

void Number::setDecimals(std::int32_t decimals)
{
    decimals_ = std::min(decimals, mostDecimals);
    reformat();
}

void Number::setUnits(ItemUnits units)
{
    // The unit serves as an index into unitTable, so one outside it becomes none; the cast makes
    // negative ones too large as well.
    units_ = static_cast<std::size_t>(units) < std::size(unitTable) ? units : ItemUnits::none;
    reformat();
}

void Number::setShowsUnits(bool shown)
{
    showsUnits_ = shown;
    reformat();
}

void Number::setText(std::u16string text)
{
    // Read before the text is moved away. What isn't a number counts as 0.
    if (typing())
        points_ = parse(narrow(text)).value_or(0);
    Control::setText(std::move(text));
}

void Number::typed()
{
    // Not through setNumber(), which would replace the text while the person is typing it.
    points_ = parse(narrow(typing_.text)).value_or(0);
    Control::typed();
}

std::string Number::value()
{
    return typing() ? narrow(typing_.text) : format();
}

void Number::set(const std::string& value)
{
    if (kind != "slider")
        return Control::set(value);
    const std::optional<double> read = parse(value);
    if (!read)
        refuse("takes a number");
    // Sliders move by whole points: 49.6 becomes 50.
    setNumber(std::round(*read));
    tellChange();
}

void ColourWell::listen(ColorProc proc, void* clientData)
{
    // Takes the place of an earlier listener. While the colours differ there is none to pass on,
    // and the callback isn't run.
    onChange = [=, this] {
        if (proc && color)
            proc(HostColor{*color}, clientData);
    };
}

// Both 'no colour' and 'colours differ' write noColorSpace; the result tells them apart, being
// false for the latter.
bool ColourWell::read(HostColor* out) const
{
    *out = color.value_or(HostColor{noColorSpace});
    return color.has_value();
}

std::string ColourWell::value()
{
    if (!color || color->space == noColorSpace)
        return color ? "none" : "mixed";
    const auto part = [&](int index) {
        return std::clamp(static_cast<double>(color->components[index]) / fixedOne, 0.0, 1.0);
    };
    std::string text = "#";
    for (int i = 0; i < 3; ++i) {
        // Space 0 uses its first component three times and space 1 one for each part. Others count
        // as inks, the fourth darkening all three: 0.25 and a fourth of 0.25 leave 0.5, written as
        // '80'.
        const double light = color->space == 0 ? part(0)
            : color->space == 1                ? part(i)
                                               : std::max(0.0, 1 - part(i) - part(3));
        char digits[3];
        std::snprintf(
            digits, sizeof digits, "%02x", static_cast<std::uint8_t>(std::lround(light * 255)));
        text += digits;
    }
    return text;
}

void ColourWell::set(const std::string& value)
{
    std::uint32_t rgb = 0;
    // from_chars stops at the first character that is no hexadecimal digit, so reaching the end
    // proves all six.
    const char* end = value.data() + value.size();
    if (value == "none") {
        color = HostColor{noColorSpace};
    } else if (value.size() == 7 && value[0] == '#'
        && std::from_chars(value.data() + 1, end, rgb, 16).ptr == end) {
        const auto part = [&](int shift) {
            // Adding 127 rounds to the nearest, and 255 gives exactly fixedOne.
            return static_cast<Fixed>(((rgb >> shift & 0xFF) * fixedOne + 127) / 255);
        };
        color = HostColor{1, {part(16), part(8), part(0), 0}};
    } else {
        refuse("takes '#rrggbb' or 'none'");
    }
    tellChange();
}

}
