/*
 * Turns format settings into the script calls that a field stores, and reads such calls back. The
 * builders fill in the keystroke and format scripts; the parsers mostly walk a call from left to
 * right with a CallReader, whose position moves behind each piece taken, so the order of the reads
 * has to be that of the arguments. What is missing falls back to a default, which for pictures and
 * separators comes from the user interface's strings. Builders and parsers have to change
 * together, or scripts written here won't be recognized later.
 */
#include "forms/fields/formats/format_settings.h"

#include "forms/fields/base/script_record.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/strings/numbers.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <span>
#include <string>
#include <string_view>

namespace {

// The position in the table is the number that AFDate_Format takes, from 0 to 13, so
// AFDate_Format(2) is mm/dd/yy. Moving an entry would change the meaning of stored scripts.
constexpr std::string_view datePictures[]
    = {"m/d", "m/d/yy", "mm/dd/yy", "mm/yy", "d-mmm", "d-mmm-yy", "dd-mmm-yy", "yy-mm-dd", "mmm-yy",
        "mmmm-yy", "mmm d, yyyy", "mmmm d, yyyy", "m/d/yy h:MM tt", "m/d/yy HH:MM"};
// Numbered in the same way, and BuildTimeFormatScripts writes these positions too.
constexpr std::string_view timePictures[] = {"HH:MM", "h:MM tt", "HH:MM:ss", "h:MM:ss tt"};

// ParseSecureMaskedFormatScript compares this character by character, line ends included, so after
// a change here it no longer recognizes scripts already stored in forms. With 0 and 4 as the last
// arguments, 12345678 becomes ****5678. The maximum keeps the two clear ends from overlapping in a
// short value.
constexpr std::string_view secureMaskPrefix
    = "function AFSecureMasked_Format(sValue, cMaskChar, nStartClear, nEndClear)\r\n"
      "{\r\n"
      "    var nEndClearPos = Math.max(sValue.length - nEndClear, nStartClear);\r\n"
      "    var sMaskedValue = sValue.substring(0, nStartClear);\r\n"
      "    for (var i = nStartClear; i < nEndClearPos; ++i)\r\n"
      "        sMaskedValue += cMaskChar;\r\n"
      "    sMaskedValue += sValue.substring(nEndClearPos);\r\n"
      "    return sMaskedValue;\r\n"
      "}\r\n"
      "event.value = AFSecureMasked_Format(event.value, ";
constexpr std::string_view callEnd = ");";

CAS::Text callOf(const std::string& function, const std::string& arguments)
{
    return CAS::Text::fromUTF8(function + "(" + arguments + ");");
}

// Patterns are shown as their scripts have them, with escapes. Only what would end the literal too
// early, or keep it from ending, gets one.
std::string quoted(const CAS::Text& text, char quote = '"')
{
    std::string literal{quote};
    // True while the next character stands behind a backslash that isn't itself escaped. So 9"9
    // gets a backslash before its quote, and 9\"9 stays as it is.
    bool isEscaped = false;
    for (const char c : text.utf8()) {
        if (c == quote && !isEscaped)
            literal += '\\';
        literal += c;
        isEscaped = c == '\\' && !isEscaped;
    }
    // A lone backslash at the end would escape the closing quote, so it gets a second one.
    return literal + (isEscaped ? "\\" : "") + quote;
}

// Takes one piece after the other out of a script call.
class CallReader {
public:
    explicit CallReader(CAS::Text call)
        : call_(std::move(call))
    {
    }

    // What stands between the next two delimiters, or behind the first when the second is missing.
    // Without the first, nothing.
    std::optional<CAS::Text> take(const char* before, const char* after)
    {
        CAS::Text piece;
        const std::int32_t end = call_.splitAtLength(
            offset_, CAS::Text::fromUTF8(before), CAS::Text::fromUTF8(after), piece);
        // Zero means that the first delimiter wasn't found. The position then stays, and another
        // take can follow from the same place.
        if (!end)
            return {};
        offset_ = end;
        return piece;
    }
    // The fallback stands in for a missing piece, not for one without a number; that gets whatever
    // toInt makes of it.
    std::int32_t takeNumber(const char* before, const char* after, std::int32_t otherwise)
    {
        const auto piece = take(before, after);
        return piece ? piece->toInt() : otherwise;
    }

private:
    CAS::Text call_;
    std::int32_t offset_ = 0;
};

ScriptKind classify(const CAS::Text& script, std::string_view function)
{
    if (script.isEmpty())
        return ScriptKind::none;
    // The name must be the very first thing, so a call wrapped in other code, or with just a space
    // before it, counts as custom.
    return script.utf8().starts_with(function) ? ScriptKind::builtIn : ScriptKind::custom;
}

std::int32_t defaultSeparatorStyle()
{
    // A separator other than a comma, be it a point or a space, leads to style 2 with its decimal
    // comma.
    return MakeUIStringText(IDS_THOUSANDS_SEPARATOR).utf8().starts_with(",") ? 0 : 2;
}

bool localePutsPercentFirst()
{
    LocaleQuery locale{.form = LocaleQuery::languageTag};
    if (!PeluView.getLocaleName(&locale))
        return false;
    const std::string_view name = locale.name;
    return name == "tr-tr" || name == "fa-IR";
}

// Some programs write it as a word.
std::int32_t negativeStyleOf(const CAS::Text& argument)
{
    const std::string word = argument.utf8();
    // The words add up as the numbers do: Red is 1, Parens 2, and a name with both 3. With
    // neither, the argument is read as a number.
    const int named = (word.find("Red") != word.npos) + 2 * (word.find("Parens") != word.npos);
    return named ? named : argument.toInt();
}

// From the last two arguments: a literal, and whether it stands before the number.
void readCurrency(std::string_view arguments, NumberFormatSettings& settings)
{
    using enum NumberFormatSettings::Position;
    // Either kind of quote may open the literal, and the same kind has to close it. If one is
    // missing, the settings stay as they are.
    const std::size_t start = arguments.find_first_of("\"'");
    if (start == arguments.npos)
        return;
    std::string symbol;
    std::size_t at = start + 1;
    for (; at < arguments.size() && arguments[at] != arguments[start]; ++at) {
        // The symbol is kept as it has to stand between double quotes, where
        // BuildNumberFormatScripts puts it. A bare double quote therefore gets a backslash, and an
        // escape is copied as a pair, which also keeps an escaped quote from ending the loop.
        if (arguments[at] == '"') // between single quotes
            symbol += '\\';
        else if (arguments[at] == '\\' && at + 1 < arguments.size())
            symbol += arguments[at++];
        symbol += arguments[at];
    }
    if (at == arguments.size())
        return;
    // The minimum turns a missing flag into an empty text, which counts as false; npos would make
    // substr throw.
    const std::size_t flag = std::min(arguments.find_first_not_of(", ", at + 1), arguments.size());
    const bool isBefore = IsTrueArgument(CAS::Text::fromUTF8(arguments.substr(flag)));
    // The space counts on the side that faces the number: "$ " with true gives $ and spacedBefore,
    // " €" with false gives € and spacedAfter.
    const bool isSpaced = isBefore ? symbol.ends_with(' ') : symbol.starts_with(' ');
    if (isSpaced)
        symbol.erase(isBefore ? symbol.size() - 1 : 0, 1);
    settings.currency = CAS::Text::fromUTF8(symbol);
    if (!symbol.empty())
        settings.currencyPosition
            = isBefore ? (isSpaced ? spacedBefore : before) : (isSpaced ? spacedAfter : after);
}

// From such a call on, if its first argument is a number.
std::optional<CAS::Text> findCall(const CAS::Text& script, std::string_view function)
{
    const std::string text = script.utf8();
    const std::size_t call = text.find(function);
    // Skips to the first argument. In AFNumber_Format(n, 2) that is a letter, so the call is of no
    // use and the caller has to look elsewhere.
    const std::size_t argument
        = call == text.npos ? call : text.find_first_not_of(" \t\r\n(", call + function.size());
    if (argument == text.npos || text[argument] < '0' || text[argument] > '9')
        return std::nullopt;
    // Cut at the name, so that the first parenthesis a CallReader meets belongs to this call and
    // not to an if before it.
    return CAS::Text::fromUTF8(text.substr(call));
}

// Other programs also hand a picture to the function that is meant for its number.
std::optional<CAS::Text> parsePicture(
    const CAS::Text& script, const std::string& function, std::span<const std::string_view> table)
{
    const std::string call = script.utf8();
    if (!call.starts_with(function))
        return {};
    const std::size_t start = call.find_first_not_of("( ", call.find('('));
    if (start != call.npos && (call[start] == '"' || call[start] == '\'')) {
        std::size_t end = start + 1;
        // An escape counts as two characters, so an escaped quote doesn't end the picture. In an
        // unclosed literal the step may go past the end; substr then takes what there is.
        while (end < call.size() && call[end] != call[start])
            end += call[end] == '\\' ? 2 : 1;
        return CAS::Text::fromUTF8(call.substr(start + 1, end - start - 1));
    }
    // This function takes no number, so without a literal its picture is unknown, for instance
    // when it stands in a variable.
    if (call.starts_with(function + "Ex"))
        return CAS::Text{};
    // A negative number becomes a huge index, which the comparison below rejects together with
    // those past the end.
    const auto index = static_cast<std::size_t>(CallReader{script}.takeNumber("(", ")", 0));
    return index < table.size() ? CAS::Text::fromUTF8(table[index]) : CAS::Text{};
}

CAS::Text pictureOr(const std::optional<CAS::Text>& picture, UIStringId byDefault)
{
    return picture && !picture->isEmpty() ? *picture : MakeUIStringText(byDefault);
}

}

ScriptKind ClassifySimpleCalculateScript(const FieldScripts& scripts)
{
    return classify(scripts.calculate, "AFSimple_Calculate");
}

ScriptKind ClassifyRangeValidateScript(const FieldScripts& scripts)
{
    return classify(scripts.validate, "AFRange_Validate");
}

bool HasNumericFormat(const FieldScripts& scripts)
{
    return scripts.category == "Number"_atom || scripts.category == "Percent"_atom;
}

bool IsTrueArgument(const CAS::Text& argument)
{
    // The first character decides, so the rest of the call may follow, as in "true);". A space in
    // front would make it false, which is why readCurrency and ParsePercentFormatScript take it
    // off first.
    return argument.units().starts_with(u't') || argument.units().starts_with(u'1');
}

TextFormatKind GetTextFieldFormatKind(CPDField& field)
{
    const std::string script = LoadFieldScripts(&field).format.utf8();
    // The prefixes cover the names with Ex as well. A percentage counts as a number, and an
    // unknown or empty script as general.
    if (script.starts_with("AFDate_Format"))
        return TextFormatKind::date;
    if (script.starts_with("AFNumber_Format") || script.starts_with("AFPercent_Format"))
        return TextFormatKind::number;
    return script.starts_with("AFTime_Format") ? TextFormatKind::time : TextFormatKind::general;
}

NumberFormatSettings ParseNumberFormatScript(const FieldScripts& scripts)
{
    NumberFormatSettings settings;
    // The author may have put numbers into variables. The keystroke script has the same arguments.
    std::optional<CAS::Text> script = findCall(scripts.format, "AFNumber_Format");
    if (!script)
        script = findCall(scripts.keystroke, "AFNumber_Keystroke");
    CallReader call{script.value_or(CAS::Text{})};
    // The reads follow the arguments: AFNumber_Format(3, 2, 1, 0, " €", false) gives 3 decimals,
    // separator style 2 and negative style 1, then the 0 is passed over and the currency remains.
    settings.decimals = static_cast<std::int16_t>(call.takeNumber("(", ",", settings.decimals));
    settings.separatorStyle = call.takeNumber("", ",", defaultSeparatorStyle());
    if (const auto style = call.take("", ","))
        settings.negativeStyle = negativeStyleOf(*style);
    call.take("", ","); // not used by any format
    // Taken whole, since the currency literal may itself hold a comma.
    if (const auto rest = call.take("", ""))
        readCurrency(rest->utf8(), settings);
    return settings;
}

void BuildNumberFormatScripts(const NumberFormatSettings& settings, FieldScripts& scripts)
{
    using enum NumberFormatSettings::Position;
    const std::int32_t position = settings.currencyPosition;
    std::string currency = settings.currency.utf8();
    // The space goes into the literal, on the side of the number, where readCurrency finds it
    // again.
    if (!currency.empty() && position == spacedAfter)
        currency.insert(0, " ");
    if (!currency.empty() && position == spacedBefore)
        currency += " ";
    const std::string arguments = FormatString("%d, %d, %d, 0, \"%s\", %s", settings.decimals,
        settings.separatorStyle, settings.negativeStyle, currency.c_str(),
        position == spacedBefore || position == before ? "true" : "false");
    // Both calls get the same arguments, which lets ParseNumberFormatScript fall back on the
    // keystroke script.
    scripts.keystroke = callOf("AFNumber_Keystroke", arguments);
    scripts.format = callOf("AFNumber_Format", arguments);
}

PercentFormatSettings ParsePercentFormatScript(const FieldScripts& scripts)
{
    PercentFormatSettings settings{.separatorStyle = defaultSeparatorStyle()};
    // Without a script the place of the sign follows the locale. With one it follows the third
    // argument, and if that is missing, the sign goes behind.
    if (scripts.format.isEmpty()) {
        settings.percentFirst = localePutsPercentFirst();
        return settings;
    }
    CallReader call{scripts.format};
    settings.decimals = static_cast<std::int16_t>(call.takeNumber("(", ",", settings.decimals));
    // Read through a copy, so that the call itself stays before the second argument. From "1, 3,
    // true)" the copy gets 3, and the next take still finds the comma behind the 3; had the
    // position moved past the parenthesis, the third argument would be lost.
    settings.separatorStyle = CallReader{call}.takeNumber("", ")", settings.separatorStyle);
    if (auto third = call.take(",", ")")) {
        third->removeSpaces(false);
        settings.percentFirst = IsTrueArgument(*third);
    }
    return settings;
}

void BuildPercentFormatScripts(const PercentFormatSettings& settings, FieldScripts& scripts)
{
    const std::string numbers = FormatString("%d, %d", settings.decimals, settings.separatorStyle);
    scripts.keystroke = callOf("AFPercent_Keystroke", numbers);
    scripts.format = callOf("AFPercent_Format", numbers + (settings.percentFirst ? ", true" : ""));
}

SpecialFormatSettings ParseSpecialFormatScript(const FieldScripts& scripts)
{
    if (!scripts.format.isEmpty())
        return {.kind = CallReader{scripts.format}.takeNumber("(", ")", 0)};
    const std::string call = scripts.keystroke.utf8();
    if (!call.starts_with("AFSpecial_KeystrokeEx"))
        return {};
    // The outermost quotes bound the mask, so quotes inside it remain, with their escapes. With
    // one quote or none both searches agree, and the mask is empty.
    const std::size_t first = call.find('"'), last = call.rfind('"');
    return {SpecialFormatSettings::arbitraryMask,
        first == last ? CAS::Text{}
                      : CAS::Text::fromUTF8(call.substr(first + 1, last - first - 1))};
}

void BuildSpecialFormatScripts(std::int32_t kind, FieldScripts& scripts)
{
    scripts.keystroke = callOf("AFSpecial_Keystroke", std::to_string(kind));
    scripts.format = callOf("AFSpecial_Format", std::to_string(kind));
}

void BuildSpecialMaskScripts(const CAS::Text& mask, FieldScripts& scripts)
{
    scripts.keystroke = callOf("AFSpecial_KeystrokeEx", quoted(mask));
    // ParseSpecialFormatScript looks at the format first, so one left from before would hide the
    // mask.
    scripts.format = {};
}

std::optional<CAS::Text> ParseDatePicture(const CAS::Text& formatScript)
{
    return parsePicture(formatScript, "AFDate_Format", datePictures);
}

CAS::Text GetDatePictureOrDefault(const FieldScripts& scripts)
{
    return pictureOr(ParseDatePicture(scripts.format), IDS_DEFAULT_DATE_FORMAT);
}

void BuildDateFormatScripts(const CAS::Text& picture, FieldScripts& scripts)
{
    scripts.keystroke = callOf("AFDate_KeystrokeEx", quoted(picture));
    scripts.format = callOf("AFDate_FormatEx", quoted(picture));
}

CAS::Text GetTimePictureOrDefault(const FieldScripts& scripts)
{
    return pictureOr(
        parsePicture(scripts.format, "AFTime_Format", timePictures), IDS_DEFAULT_TIME_FORMAT);
}

void BuildTimeFormatScripts(const CAS::Text& picture, FieldScripts& scripts)
{
    scripts.keystroke = callOf("AFTime_Keystroke", quoted(picture));
    // A picture from the table is stored by its number in the format script, any other as text.
    // The keystroke script gets the text in either case.
    const auto standard = std::ranges::find(timePictures, picture.utf8());
    scripts.format = standard == std::end(timePictures)
        ? callOf("AFTime_FormatEx", quoted(picture))
        : callOf("AFTime_Format", std::to_string(standard - timePictures));
}

SecureMaskSettings ParseSecureMaskedFormatScript(const FieldScripts& scripts)
{
    SecureMaskSettings settings;
    const std::string script = scripts.format.utf8();
    if (!script.starts_with(secureMaskPrefix))
        return settings;
    const std::string_view rest = std::string_view{script}.substr(secureMaskPrefix.size());
    const std::size_t end = rest.find(callEnd);
    // The first end of a call has to be the end of the script, with something before it. A script
    // that goes on behind it may do more than these settings can say, so it gets the defaults.
    if (end == 0 || end == rest.npos || end + callEnd.size() != rest.size())
        return settings;

    CallReader arguments{CAS::Text::fromUTF8(rest.substr(0, end))};
    // The comma belongs to the delimiter so that a quote as mask character doesn't end the piece:
    // '\'', 1, 12 yields \' with its escape.
    const auto character = arguments.take("'", "',");
    // Without a quoted character this becomes empty rather than an asterisk, and both counts keep
    // their defaults.
    settings.maskCharacter = character.value_or(CAS::Text{});
    if (const auto start = character ? arguments.take(" ", ",") : std::nullopt) {
        settings.clearAtStart = start->toInt();
        settings.clearAtEnd = arguments.takeNumber(" ", "", settings.clearAtEnd);
    }
    return settings;
}

void BuildSecureMaskedFormatScript(const SecureMaskSettings& settings, FieldScripts& scripts)
{
    // The character goes between single quotes because the parser looks for those. The keystroke
    // script isn't touched.
    scripts.format = CAS::Text::fromUTF8(std::string{secureMaskPrefix}
        + FormatString("%s, %d, %d);", quoted(settings.maskCharacter, '\'').c_str(),
            settings.clearAtStart, settings.clearAtEnd));
}
