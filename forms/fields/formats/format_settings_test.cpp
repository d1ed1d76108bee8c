/*
 * Builds format scripts from settings and reads them back, and also reads scripts that the
 * builders wouldn't write, such as calls behind an if, numbers outside a table or a literal that
 * isn't closed. The scripts are plain texts in a FieldScripts, so no document or field is needed.
 * Where a script isn't recognized, the tests expect defaults, some of which come from the user
 * interface's strings.
 */
#include "forms/fields/formats/format_settings.h"

#include "forms/fields/base/script_record.h"
#include "pellumo/testing/plugin_test.h"

namespace {

using FormatSettings = pellumo::PluginTest;

CAS::Text text(const std::string& utf8)
{
    CAS::Text result;
    result.setFromUTF8(utf8);
    return result;
}

// The keystroke script matters where a parser falls back on it; the scripts not named here stay
// empty.
FieldScripts withFormat(const std::string& format, const std::string& keystroke = "")
{
    return {.format = text(format), .keystroke = text(keystroke)};
}

TEST_F(FormatSettings, NumbersPutTheirCurrencyOnEitherSide)
{
    // The space of positions 0 and 2 stands inside the literal, on the side of the number. An
    // empty currency gets none, even in position 0.
    for (const auto& [currency, position, arguments] :
        std::initializer_list<std::tuple<const char*, int, std::string>>{
            {"$", 0, "\"$ \", true);"},
            {"$", 1, "\"$\", true);"},
            {"€", 2, "\" €\", false);"},
            {"€", 3, "\"€\", false);"},
            {"", 0, "\"\", true);"},
        }) {
        FieldScripts scripts;
        // The settings have the negative style before the separator style, the call has them the
        // other way round, hence 3, 1, 2 here and 3, 2, 1 in the script. As the three values
        // differ, a swap would be noticed.
        BuildNumberFormatScripts({3, 1, 2, text(currency), position}, scripts);
        EXPECT_EQ(scripts.format.utf8(), "AFNumber_Format(3, 2, 1, 0, " + arguments);
        EXPECT_EQ(scripts.keystroke.utf8(), "AFNumber_Keystroke(3, 2, 1, 0, " + arguments);
        const NumberFormatSettings read = ParseNumberFormatScript(scripts);
        EXPECT_EQ(std::tuple(read.decimals, read.negativeStyle, read.separatorStyle),
            std::tuple(3, 1, 2));
        EXPECT_EQ(read.currency.utf8(), currency);
        EXPECT_EQ(read.currencyPosition, position);
    }
}

TEST_F(FormatSettings, DecimalsAreFoundBehindAnIfOrInTheOtherScript)
{
    // The first script has its call behind other code, the second a variable in place of the
    // decimals, the third no such call. The last two get their answer from the keystroke script.
    for (const char* format : {"if (event.value) { AFNumber_Format(3, 2, 0, 0, \"\", true); }",
             "var n = 3; AFNumber_Format(n, 2, 0, 0, \"\", true);", "show();"}) {
        const auto read = ParseNumberFormatScript(
            withFormat(format, "AFNumber_Keystroke(3, 2, 0, 0, \"\", true);"));
        EXPECT_EQ((std::pair<int, int>(read.decimals, read.separatorStyle)), std::pair(3, 2))
            << format;
    }
}

TEST_F(FormatSettings, AThirdArgumentThatIsTruePutsThePercentSignFirst)
{
    FieldScripts scripts;
    BuildPercentFormatScripts({1, 3, true}, scripts);
    EXPECT_EQ(scripts.keystroke.utf8(), "AFPercent_Keystroke(1, 3);");
    EXPECT_EQ(scripts.format.utf8(), "AFPercent_Format(1, 3, true);");
    // The empty script takes its separator style and the place of the sign from the language and
    // locale, so its row holds where numbers are grouped by commas and the sign goes behind.
    for (const auto& [script, expected] :
        std::initializer_list<std::pair<const char*, std::tuple<int, int, bool>>>{
            {"AFPercent_Format(1, 3, true);", {1, 3, true}},
            {"AFPercent_Format(1, 3, false);", {1, 3, false}},
            {"AFPercent_Format(0,2)", {0, 2, false}},
            {"", {2, 0, false}},
        }) {
        const auto read = ParsePercentFormatScript(withFormat(script));
        EXPECT_EQ(std::tuple(read.decimals, read.separatorStyle, read.percentFirst), expected)
            << script;
    }
}

TEST_F(FormatSettings, AMaskHasNoFormatAndMayHoldQuotes)
{
    FieldScripts scripts;
    BuildSpecialFormatScripts(2, scripts);
    EXPECT_EQ(scripts.keystroke.utf8(), "AFSpecial_Keystroke(2);");
    EXPECT_EQ(ParseSpecialFormatScript(scripts).kind, 2);
    // The format of kind 2 is still in place here. Reading kind 4 below shows that it has been
    // emptied, since a format script would be read first.
    BuildSpecialMaskScripts(text("9\"9\""), scripts);
    EXPECT_EQ(ParseSpecialFormatScript(scripts).kind, 4);
    // The mask comes back with its escapes. Building from it again gives the same script, as
    // escaped quotes are left alone.
    EXPECT_EQ(ParseSpecialFormatScript(scripts).mask.utf8(), R"(9\"9\")");
    // A single quote is both the first and the last, so there is nothing to cut out between them.
    EXPECT_EQ(
        ParseSpecialFormatScript(withFormat("", "AFSpecial_KeystrokeEx(\")")).mask.utf8(), "");
}

TEST_F(FormatSettings, PicturesComeByTextOrByNumber)
{
    // The table ends at 13. The last three rows reach the same default in two ways: 14 and -1 are
    // calls without a picture, while the space before the name makes the script no call at all.
    for (const auto& [script, picture] : std::initializer_list<std::pair<const char*, const char*>>{
             {"AFDate_FormatEx(\"yyyy年mm月\");", "yyyy年mm月"},
             {"AFDate_Format(13);", "m/d/yy HH:MM"},
             {"AFDate_Format(\"dd.mm.yyyy\");", "dd.mm.yyyy"},
             {"AFDate_Format(14);", "mm/dd/yyyy"},
             {"AFDate_Format(-1);", "mm/dd/yyyy"},
             {" AFDate_Format(1);", "mm/dd/yyyy"},
         })
        EXPECT_EQ(GetDatePictureOrDefault(withFormat(script)).utf8(), picture) << script;

    FieldScripts scripts;
    BuildDateFormatScripts(text("m/d"), scripts);
    EXPECT_EQ(scripts.keystroke.utf8() + scripts.format.utf8(),
        "AFDate_KeystrokeEx(\"m/d\");AFDate_FormatEx(\"m/d\");");
    // The first picture is in the table and becomes its number, the second stays text, and both
    // are read back as they were.
    for (const auto& [picture, format] : {std::pair{"HH:MM:ss", "AFTime_Format(2);"},
             std::pair{"hh:MM", "AFTime_FormatEx(\"hh:MM\");"}}) {
        BuildTimeFormatScripts(text(picture), scripts);
        EXPECT_EQ(scripts.format.utf8(), format);
        EXPECT_EQ(GetTimePictureOrDefault(scripts).utf8(), picture);
    }
}

TEST_F(FormatSettings, ASecureMaskIsReadOnlyFromItsOwnScript)
{
    const auto read = [](const std::string& script) {
        const SecureMaskSettings settings = ParseSecureMaskedFormatScript(withFormat(script));
        return std::tuple{
            settings.maskCharacter.utf8(), settings.clearAtStart, settings.clearAtEnd};
    };
    FieldScripts scripts;
    // None of the three values is a default, so a successful reading can be told from a failed
    // one.
    BuildSecureMaskedFormatScript({text("•"), 1, 12}, scripts);
    const std::string script = scripts.format.utf8();
    EXPECT_TRUE(script.ends_with("(event.value, '•', 1, 12);"));
    EXPECT_EQ(read(script), std::tuple("•", 1, 12));
    // One space before the function or one more call behind it is enough to get the defaults,
    // though the arguments are intact.
    EXPECT_EQ(read(" " + script), std::tuple("*", 0, 4));
    EXPECT_EQ(read(script + "f();"), std::tuple("*", 0, 4));
}

TEST_F(FormatSettings, ABuiltInCallStandsAtTheVeryStart)
{
    // With just the validate script set, the two answers show that each function looks at its own
    // script.
    FieldScripts scripts{.validate = text("AFRange_Validate(true, 0, false, 0);")};
    EXPECT_EQ(ClassifyRangeValidateScript(scripts), ScriptKind::builtIn);
    EXPECT_EQ(ClassifySimpleCalculateScript(scripts), ScriptKind::none);
    // The space in front is what makes this call custom.
    scripts.calculate = text(" AFSimple_Calculate(\"SUM\", \"a\");");
    EXPECT_EQ(ClassifySimpleCalculateScript(scripts), ScriptKind::custom);
}

}
