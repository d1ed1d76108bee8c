/*
 * Turns a host's parameter records into the checked fields of a Request. Parameters finds a record
 * by name and gives its value as a number, whatever type it came in. The constructor reads the
 * resolution first, because all lengths are kept in inches until they are converted to dots with
 * it. A parameter that is missing or zero mostly leaves a default in place, while one out of range
 * is clamped, ignored or refused by throwing pmpBadParameter, depending on which it is.
 */
#include "encoders/request.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <string_view>

namespace {

// XFA's attributes come as texts: a number, or a length with its unit, which gives inches.
std::optional<double> parseNumber(std::string_view text)
{
    // Dividing by these gives inches: "25.4mm" becomes 1 and "36pt" 0.5. A number without a unit
    // stays as it is, so counts and levels can be read here too.
    constexpr std::pair<std::string_view, double> unitsPerInch[]
        = {{"", 1}, {"in", 1}, {"cm", 2.54}, {"mm", 25.4}, {"pt", 72}, {"mp", 72000}};
    double number = 0;
    const auto [rest, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc{})
        return std::nullopt;
    // Drops the number and the spaces after it, so "5 mm" leaves "mm". If nothing is left, the
    // search gives npos, which min turns into the size that remove_prefix allows. Spaces before
    // the number or after the unit make the text unreadable.
    text.remove_prefix(rest - text.data());
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    for (const auto& [unit, perInch] : unitsPerInch)
        if (text == unit)
            return number / perInch;
    return std::nullopt;
}

class Parameters {
public:
    explicit Parameters(std::span<const _t_PMPGenParamRec> records)
        : records_(records)
    {
    }

    const _t_PMPGenParamRec* find(const char* name) const
    {
        // The comparison is bounded by the size of the name field, so a name that fills it needs
        // no terminator. Of two records with the same name the first counts.
        for (const _t_PMPGenParamRec& record : records_)
            if (std::strncmp(record.name, name, sizeof record.name) == 0)
                return &record;
        return nullptr;
    }

    // The number under the first of the names that there is.
    double number(std::initializer_list<const char*> names, double absent) const
    {
        for (const char* name : names) {
            const _t_PMPGenParamRec* record = find(name);
            // A record that can't be read counts as missing, and the next name gets its turn.
            // Texts such as "inf" do parse as numbers, so they are refused here, before any
            // arithmetic.
            if (const auto value = record ? numberOf(*record) : std::nullopt)
                return std::isfinite(*value) ? *value : throw pmpBadParameter;
        }
        return absent;
    }

private:
    static std::optional<double> numberOf(const _t_PMPGenParamRec& record)
    {
        switch (record.type) {
        case _t_PMPGenParamRec::int32:
        case _t_PMPGenParamRec::uint32: // as which a PDF's negative integers come too
            return std::int32_t{record.int32Value};
        case _t_PMPGenParamRec::real:
            return double{record.realValue};
        case _t_PMPGenParamRec::bytes:
            return parseNumber({+record.bytesValue.pointer, +record.bytesValue.length});
        }
        return std::nullopt;
    }

    std::span<const _t_PMPGenParamRec> records_;
};

// Zero means not given and passes. The bounds are checked before the fraction is cut off: with 1
// to 30, 3.7 gives 3, but 30.5 is refused.
int countOf(double number, int least, int most) // or 0
{
    if (number != 0 && (number < least || number > most))
        throw pmpBadParameter;
    return static_cast<int>(number);
}

}

Request::Request(Symbology symbology, std::span<const _t_PMPGenParamRec> records)
    : symbology(symbology)
{
    const Parameters parameters{records};
    fillsField = parameters.find("Type") || parameters.find("Caption");

    const double given = parameters.number({"Resolution"}, 0);
    const double resolution = given > 0 ? given : 300;
    // The bound is checked before rounding, so llround never gets a number too large for it. Even
    // the smallest length gives one dot: 0.001 inches at 300 dots are 0.3, which rounds to 0 and
    // becomes 1.
    const auto toDots = [&](double inches) {
        if (inches < 0 || inches * resolution > mostDots)
            throw pmpBadParameter;
        return std::max<std::int64_t>(std::llround(inches * resolution), 1);
    };
    if (const double inches = parameters.number({"Width"}, 0); inches != 0)
        width = toDots(inches);
    if (const double inches = parameters.number({"Height"}, 0); inches != 0)
        height = toDots(inches);

    // In inches: the 300ths within their bounds, else XFA's length, else the usual one.
    const auto dimension
        = [&](const char* name, const char* xfaName, double least, double most, double usual) {
              if (const double units = parameters.number({name}, 0); units != 0)
                  return std::clamp(units / 300, least, most);
              const double inches = parameters.number({xfaName}, 0);
              return inches != 0 ? inches : usual;
          };
    // Kept in inches, since the height of PDF417's modules is bounded by multiples of it: for 0.01
    // it lies between 0.01 and 0.04 if given as XSymHeight, and is 0.02 if not given at all. Other
    // symbologies keep square modules.
    const double x = dimension("XSymWidth", "moduleWidth", 2.0 / 300, 12.0 / 300, 3.0 / 300);
    moduleHeight = moduleWidth = toDots(x);

    const double wantedLevel = parameters.number({"ECC", "errorCorrectionLevel"}, -1);
    if (symbology == Symbology::PDF417) {
        moduleHeight = toDots(dimension("XSymHeight", "moduleHeight", x, 4 * x, 2 * x));
        // A missing or negative level gives 4, and one above 8 gives 8. Taking the minimum before
        // the cast keeps a huge number from overflowing the int.
        level = wantedLevel < 0 ? 4 : static_cast<int>(std::min(wantedLevel, 8.0));
        columns = countOf(parameters.number({"nCodeWordCol", "dataColumnCount"}, 0), 1, 30);
        rows = countOf(parameters.number({"nCodeWordRow", "dataRowCount"}, 0), 3, 90);
        // If columns or rows are not given, the product is 0 and passes, so this only limits a
        // request for both.
        if (columns * rows > mostCodeWords)
            throw pmpBadParameter;
    } else if (symbology == Symbology::QRCode && wantedLevel >= 0 && wantedLevel < 4) {
        // A fraction is cut off, so 3.9 gives 3. A level outside this range isn't an error but
        // leaves the default.
        level = static_cast<int>(wantedLevel);
    }
}
