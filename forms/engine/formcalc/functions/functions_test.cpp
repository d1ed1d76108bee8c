/*
 * Runs small scripts through a real engine and compares their results, written as texts, with the
 * expected ones. Null, errors and thrown texts have written forms too: null, error with its
 * number, and thrown with the text. A stub form supplies named values, counts the requests for
 * them and can cancel a script; stubs for servers and message boxes are set within their own
 * tests. GoogleTest builds the fixture anew for each test, so hosts and the compatibility mode
 * don't carry over to the next one, but they do stay for later scripts of the same test.
 */
#include "forms/engine/base/exceptions.h"
#include "forms/engine/formcalc/formcalc_error_ids.h"
#include "forms/engine/formcalc/testing.h"

#include <gmock/gmock.h>

#include <functional>
#include <map>

namespace {

// Knows names and their values.
class Form : public ScriptHostIF {
public:
    // With 3, the first two questions are answered with false and the third with true. The count
    // is then 0, which means never, so one setting cancels once.
    bool isCancelled() override { return cancelsAfter > 0 && !--cancelsAfter; }
    xqObjRef resolveRefs(const xqString& name, std::span<const xqObjRef>) override
    {
        // Just this name stands for an object; others fail as not found, which scripts see as
        // error 30723.
        if (name != "group")
            throw xqCalcException(CalcValue::makeError(FormCalcError::notFound));
        return makeRef<xqObjImpl>();
    }
    std::vector<CalcValue> resolveValues(const xqString& name, std::span<const xqObjRef>) override
    {
        // Counted before the lookup, so requests that fail count as well.
        ++requests;
        const auto found = values.find(std::string(name));
        if (found == values.end())
            throw xqCalcException(CalcValue::makeError(FormCalcError::notFound));
        return found->second;
    }

    int cancelsAfter = 0;
    int requests = 0;

private:
    static CalcValue text(const char* value) { return CalcValue::makeText(value); }

    // The keys are names as the engine hands them over: a call $.method(1) arrives with its
    // argument as a quoted text. One name can stand for several values, nulls included, and #0
    // supplies the text that ref(group) gives.
    const std::map<std::string, std::vector<CalcValue>> values{
        {"one", {text("1")}},
        {"nothing", {CalcValue()}},
        {"nothing[*]", {CalcValue(), CalcValue()}},
        {"list[*]", {CalcValue(), text("2"), CalcValue(), text("-3")}},
        {"words[*]", {text("x"), text("y")}},
        {"#0", {text("value")}},
        {"$.method(\"1\")", {text("5")}},
    };
};

struct FormCalcFunctions : testing::Test {
    FormCalcFunctions() { engine.setScriptHost(&form); }
    std::string run(const char* script) { return runScript(engine, script); }
    // The :: is needed because this member hides the free function of the same name.
    void expectResults(std::initializer_list<ScriptCase> cases) { ::expectResults(engine, cases); }

    // Declared before the engine and so destroyed after it: the engine's pointer to its host stays
    // valid for as long as the engine lives.
    Form form;
    FormCalcEngine engine;
};

// Halves are rounded away from zero. Decimal fractions that binary digits store a little too small
// must still round as written: 1.005 to 1.01, and 0.285 * 100, which is 28.499999999999996, to 29.
TEST_F(FormCalcFunctions, OfArithmetic)
{
    // In the sum of ceil and floor, 2 * 10 - 2 is 18. Rounding keeps 0 to 12 decimals, so 20 is
    // taken as 12 and -1 as 0, and a result of zero loses its minus sign.
    expectResults({
        {"abs(\"-3\")", "3"},
        {"ABS()", "error 30721"},
        {"Abs(1, 2)", "error 30721"},
        {"abs(null)", "null"},
        {"abs(nothing)", "null"},
        {"ceil(-1.5) & ceil(1.5) == 2", "1"},
        {"ceil(1.2) * 10 + floor(-1.2)", "18"},
        {"ceil()", "error 30721"},
        {"mod(-7, 3)", "-1"},
        {"mod(7, -3)", "1"},
        {"mod(7.5, 2)", "1.5"},
        {"mod(5, 0)", "error 30721"},
        {"round(12.5)", "13"},
        {"round(-12.5)", "-13"},
        {"round(-2.6)", "-3"},
        {"round(3.14159, 2)", "3.14"},
        {"round(0.125, 2)", "0.13"},
        {"round(-0.125, 2)", "-0.13"},
        {"round(13391.355, 2)", "13391.36"}, // a little less in binary digits
        {"round(0.285 * 100)", "29"},
        {"round(-0.001, 2)", "0.00"},
        {"str(1.005, 5, 2)", " 1.01"},
        {"wordnum(1.005, 2)", "One Dollar And One Cent"},
        {"round(7, 20)", "7.000000000000"},
        {"round(7, -1)", "7"},
    });
}

// A list with nothing but nulls gives null, except when counting. A name that can't be found is an
// error wherever it stands, even if numbers came before it.
TEST_F(FormCalcFunctions, OfListsOfNumbersPassOverNull)
{
    // list[*] brings null, 2, null and -3. Its sum is -1, and the average of it twice and 5 is (-1
    // - 1 + 5) / 5, or 0.6. Adding 1e308 twice exceeds the largest double.
    expectResults({
        {"sum()", "null"},
        {"sum(null, nothing[*])", "null"},
        {"avg(nothing[*])", "null"},
        {"max(null)", "null"},
        {"min()", "null"},
        {"count()", "0"},
        {"count(null, nothing[*])", "0"},
        {"sum(list[*])", "-1"},
        {"sum(1, list[*], nothing[*])", "0"},
        {"avg(2, null, 4)", "3"},
        {"avg(list[*], list[*], 5)", "0.6"},
        {"count(\"abc\", list[*], 1)", "4"},
        {"max(-5, null)", "-5"},
        {"max(list[*], one)", "2"},
        {"min(5, list[*], nothing[*])", "-3"},
        {"sum(missing, 1)", "error 30723"},
        {"sum(1, missing)", "error 30723"},
        {"count(1, missing)", "error 30723"},
        {"sum(1e308, 1e308)", "error 30722"},
    });
}

// Two errors are told apart: 30721 for an argument outside the function's range, such as log(0),
// and 30722 for a result that isn't a finite number, such as pow(0, -1).
TEST_F(FormCalcFunctions, OfMathematics)
{
    // Endless fractions come out with eleven decimals here, so atan(1) * 4 is written
    // 3.14159265359. The cube root of -8 by way of pow has a fractional exponent, which gives no
    // real number.
    expectResults({
        {"acos(1)", "0"},
        {"acos(1.0000001)", "error 30721"},
        {"asin(-1) * 2 + pi()", "0"},
        {"asin(-1.1)", "error 30721"},
        {"atan(1) * 4", "3.14159265359"},
        {"atan2(1, 0) / pi()", "0.5"},
        {"cos(pi())", "-1"},
        {"sin(pi() / 2)", "1"},
        {"sin(null)", "null"},
        {"tan(1)", "1.55740772465"},
        {"deg2rad(180) == pi()", "1"},
        {"rad2deg(pi())", "180"},
        {"exp(1)", "2.71828182846"},
        {"exp(1000)", "error 30722"},
        {"log(exp(2))", "2"},
        {"log(0)", "error 30721"},
        {"pi(1)", "error 30721"},
        {"pow(2, 10)", "1024"},
        {"pow(0, 0)", "1"},
        {"pow(0, -1)", "error 30722"},
        {"pow(-8, 1 / 3)", "error 30722"},
        {"sqrt(2)", "1.41421356237"},
        {"sqrt(-1)", "error 30721"},
    });
}

// Results are rounded inside the scripts, so that a comparison doesn't hang on the last binary
// digits. Periods are cut to whole numbers: 12.9 counts as 12, while 0.5 becomes 0 and is refused,
// as is 3e9, which doesn't fit 32 bits.
TEST_F(FormCalcFunctions, OfLoansAndInvestments)
{
    // The shares for months 7 to 9 must add up to the payments: 624.88392831 + 261.61607169 is
    // 886.50, three times 295.50. The loan of 1000 is cleared by its twelfth payment, so month 13
    // gives 0. For apr(1200, 100, 12) the payment equals the one without interest, and the search
    // ends in 0 / 0.
    expectResults({
        {"round(pmt(150000, 0.0475 / 12, 360), 8)", "782.47100475"},
        {"round(pmt(1000, 0.01, 12.9), 8)", "88.84878868"},
        {"pmt(1000, 0.01, 0.5)", "error 30721"},
        {"pmt(1000, 0.01, 3e9)", "error 30721"},
        {"round(fv(100, 0.075 / 12, 120), 8)", "17793.03419404"},
        {"fv(100, 0, 12)", "1200"},
        {"fv(100, 0.01, 1)", "100"},
        {"round(pv(1000, 0.08 / 12, 240), 8)", "119554.29170238"},
        {"pv(100, 0, 12)", "1200"},
        {"pv(100, -1, 12)", "error 30722"},
        {"round(npv(0.15, 100000, 120000, 130000, 140000, 50000), 8)", "368075.16317884"},
        {"npv(0.1)", "0"},
        {"npv(0, 1)", "error 30721"},
        {"round(cterm(0.02, 1000, 100), 8)", "116.27674745"},
        {"cterm(0.02, 1000, 0)", "error 30722"},
        {"rate(12000, 8000, 5)", "0.0844717712"},
        {"round(term(475, 0.05, 1500), 8)", "3.00477518"},
        {"term(100, 0.05, 100)", "1"},
        {"round(apr(35000, 269.5, 360), 5)", "0.08515"},
        {"round(apr(1000, 88.85, 12), 4)", "0.1200"},
        {"apr(1200, 100, 12)", "error 30722"},
        {"round(ipmt(30000, 0.085, 295.50, 7, 3), 8)", "624.88392831"},
        {"round(ppmt(30000, 0.085, 295.50, 7, 3), 8)", "261.61607169"},
        {"round(ppmt(1000, 0.12, 88.85, 1, 12), 8)", "1000.01536259"},
        {"round(ipmt(1000, 0.12, 88.85, 12, 1), 8)", "0.87955087"},
        {"ipmt(1000, 0.12, 88.85, 13, 1)", "0"},
        {"ppmt(1000, 0.12, 10, 1, 1)", "0"},
        {"ipmt(1000, 0.12, null, 1, 1)", "null"},
    });
}

TEST_F(FormCalcFunctions, ThatTakeLongCanBeCancelled)
{
    // Such a balance is too large to shrink.
    for (const char* script :
        {"ipmt(1e30, 1e-20, 1e10, 2147483647, 2147483647)", "fv(1, 1e-9, 2147483647)",
            "apr(1e9, 2, 2147483647)", "var a = space(1e5) len(a) len(a) len(a)"}) {
        // Set again for each script, because the cancelling itself brings the count down to 0.
        form.cancelsAfter = 3;
        EXPECT_EQ(run(script), "null") << script;
    }
    // From here nothing cancels. A rate of 1 makes the factor 2, whose power is infinite after
    // 1024 steps, so the call returns at once with an error.
    form.cancelsAfter = 0;
    // A factor that changes nothing needn't be applied again and again.
    EXPECT_EQ(run("fv(1, 1, 2147483647)"), "error 30722");
}

// The arguments that aren't chosen are treated differently: choose leaves a missing name after its
// choice alone, whereas if fails over one in the other branch.
TEST_F(FormCalcFunctions, OfChoices)
{
    // words[*] counts as two choices, so z is the third, and a number outside the list gives an
    // empty text. Texts that are numbers compare as numbers: 10 lies between 9 and 100, though not
    // in alphabetical order. A literal null makes within null, but a variable that holds null is
    // compared as an empty text. After throw, the 5 is no longer run.
    expectResults({
        {"choose(3, words[*], \"z\")", "z"},
        {"choose(2, words[*], \"z\")", "y"},
        {"choose(2, \"a\", null, \"c\")", "null"},
        {"choose(0, \"a\")", ""},
        {"choose(-1, \"a\")", ""},
        {"choose(4, words[*], \"z\")", ""},
        {"choose(null, \"a\")", "null"},
        {"choose(1, \"a\", missing)", "a"},
        {"if(1, \"a\", \"b\")", "a"},
        {"if(\"abc\", \"a\", \"b\")", "b"},
        {"if(0, 1)", ""},
        {"if(1, one, missing)", "error 30723"},
        {"oneof(3, \"1\", 2, \"3\")", "1"},
        {"oneof(\"b\", \"a\", \"B\")", "0"},
        {"oneof(null, 1, nothing[*])", "1"},
        {"oneof(null, 1)", "0"},
        {"oneof(0, null)", "1"},
        {"oneof(one, words[*], 1)", "1"},
        {"oneof(\"y\", 1, words[*])", "1"},
        {"oneof(missing, 1)", "error 30723"},
        {"within(\"b\", \"a\", \"c\")", "1"},
        {"within(\"10\", \"9\", \"100\")", "1"},
        {"within(\"b\", \"a\", \"\")", "0"},
        {"within(null, 1, 2)", "null"},
        {"var empty = null within(empty, \"\", \"a\")", "1"},
        {"within(one, 1, 2)", "1"},
        {"exists(5)", "0"},
        {"exists(one)", "1"},
        {"exists(nothing)", "1"},
        {"exists(group)", "1"},
        {"exists(missing)", "0"},
        {"exists(list[*])", "error 30721"},
        {"exists(ref(null))", "0"},
        {"hasvalue(\"  x\")", "1"},
        {"hasvalue(\" \t \")", "0"},
        {"hasvalue(nothing)", "0"},
        {"throw(\"out\") 5", "thrown out"},
        {"throw()", "thrown "},
    });
}

// A method may have effects, so a function that looks at an argument more than once must still
// call it a single time. The scripts are built to give 5, for instance 1 + 5 - 1, or a match of 1
// times 5.
TEST_F(FormCalcFunctions, RunMethodsOnce)
{
    for (const char* script : {"format(\"9\", $.method(1))", "if(1, $.method(1), 2) + 0",
             "sum(1, $.method(1)) - 1", "choose(1, $.method(1))", "oneof($.method(1), 5) * 5"}) {
        // Cleared for each script, or the requests of the earlier ones would be counted too.
        form.requests = 0;
        EXPECT_EQ(run(script), "5") << script;
        EXPECT_EQ(form.requests, 1) << script;
    }
}

// An evaluated text has its own variables: it doesn't see the caller's r, and its x is gone
// afterwards. Names of the form are still found.
TEST_F(FormCalcFunctions, EvaluateTexts)
{
    // Null turns into an empty text and is refused like one. A syntax error in the text gives
    // 30720, and a message box without a host 30736.
    expectResults({
        {"eval(\"1 + 2\") * 2", "6"},
        {"eval(\"one + 1\")", "2"},
        {"eval(\"var x = 7\") eval(\"x\")", "error 30723"},
        {"var r = 3 eval(\"r\")", "error 30723"},
        {"eval(\"\")", "error 30721"},
        {"eval(null)", "error 30721"},
        {"eval(\"1 +\")", "error 30720"},
        {"eval(\"messagebox(1, 2)\")", "error 30736"},
        {"ref(5)", "5"},
        {"ref(group)", "value"},
        {"ref(missing)", "error 30723"},
    });
}

// Characters are counted rather than bytes or UTF-16 units, so an accented letter and an emoji
// have length 2. Changing case must leave alone the multiplication and division signs, which stand
// among the accented letters.
TEST_F(FormCalcFunctions, OfStrings)
{
    // Replacing goes from left to right without overlap, so aaa with aa replaced by b is ba. In
    // stuff, position 4 of abc is taken as 3, which puts X before the c; in substr, position 10
    // gives the last character and 0 the first.
    expectResults({
        {"at(\"abcabc\", \"c\")", "3"},
        {"at(\"abc\", \"x\")", "0"},
        {"at(\"abc\", \"\")", "1"},
        {"at(\"\u00E91\", 1)", "2"},
        {"concat(\"a\", 1, null, words[*], \"b\")", "a1xyb"},
        {"concat(null)", "null"},
        {"left(\"a\u00E9c\", 2)", "a\u00E9"},
        {"left(\"abc\", -1)", ""},
        {"len(\"\u00E9\U0001F600\")", "2"},
        {"right(\"a\u00E9\", 1)", "\u00E9"},
        {"right(\"abc\", 5)", "abc"},
        {"lower(\"\u00C0\u00D7Z\uFF3A\")", "\u00E0\u00D7z\uFF5A"},
        {"upper(\"\u00E9\u00F7\u00DF\u00FFz\uFF5A\")", "\u00C9\u00F7\u00DF\u00FFZ\uFF3A"},
        {"upper(\"a\", null)", "null"},
        {"ltrim(\"\u3000\t a \")", "a "},
        {"rtrim(\" a b \u00A0 \")", " a b"},
        {"rtrim(\"  \")", ""},
        {"replace(\"aaa\", \"aa\", \"b\")", "ba"},
        {"replace(\"abc\", \"\", \"x\")", "abc"},
        {"replace(\"abc\", \"b\", null)", "ac"},
        {"replace(null, \"b\")", "null"},
        {"space(-3)", ""},
        {"concat(\"a\", space(2), \"b\")", "a  b"},
        {"str(3.7)", "         4"},
        {"str(3.14159, 6, 2)", "  3.14"},
        {"str(-0.4)", "         0"},
        {"str(12345, 3)", "***"},
        {"str(1, 0)", ""},
        {"str(1, -1)", "         1"},
        {"str(2.5, 1)", "3"},
        {"stuff(\"abcd\", 2, 1, \"XY\")", "aXYcd"},
        {"stuff(\"abc\", 4, 0, \"X\")", "abXc"},
        {"stuff(\"abc\", 1, 5)", ""},
        {"stuff(\"\", 1, 5, \"X\")", "X"},
        {"substr(\"abcdef\", 2, 3)", "bcd"},
        {"substr(\"abc\", 0, 2)", "ab"},
        {"substr(\"ab\u00E9\", 10, 1)", "\u00E9"},
        {"substr(\"abc\", 2, -1)", ""},
        {"substr(\"\", 1, 1)", ""},
    });
    // The digits differ from call to call, so just the form is checked. The 4 and the digit from 8
    // to b are the version and variant marks of a random UUID.
    EXPECT_THAT(run("uuid(1)"),
        testing::MatchesRegex(
            "[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}"));
    // Without an argument the hyphens are left out.
    EXPECT_THAT(run("uuid()"), testing::MatchesRegex("[0-9a-f]{32}"));
}

// Lengths from a script are refused when too large, before they can use up the memory.
TEST_F(FormCalcFunctions, MakeNoTextWithoutBound)
{
    // The searched text is a million times a, the pattern half a million times a and then b.
    // Comparing afresh at each start would take about 2.5e11 steps.
    expectResults({
        {"len(space(1e9))", "error 30721"},
        {"str(1, 1e9)", "error 30721"},
        // Searching is as fast in texts that nearly match everywhere.
        {"var a = replace(space(1e6), \" \", \"a\") at(a, concat(left(a, 5e5), \"b\"))", "0"},
    });
}

// The second argument selects plain words, dollars, or dollars and cents; -1 is taken as 0.
// Without cents the fraction is dropped, but with them 0.999 is rounded and carried over to one
// dollar.
TEST_F(FormCalcFunctions, WriteAmountsInWords)
{
    // 9223372036854774784 is the largest double below 2^63 and is still written out; 2^63 itself
    // gives asterisks, as do negative numbers and texts that aren't numbers.
    expectResults({
        {"wordnum(0)", "Zero"},
        {"wordnum(123.45)", "One Hundred Twenty-three"},
        {"wordnum(123.45, 1)", "One Hundred Twenty-three Dollars"},
        {"wordnum(123.45, 2)", "One Hundred Twenty-three Dollars And Forty-five Cents"},
        {"wordnum(0.5, 2)", "Zero Dollars And Fifty Cents"},
        {"wordnum(1.01, 2)", "One Dollar And One Cent"},
        {"wordnum(15.1, 2)", "Fifteen Dollars And Ten Cents"},
        {"wordnum(3, 2)", "Three Dollars And Zero Cents"},
        {"wordnum(1000001)", "One Million One"},
        {"wordnum(1100, -1)", "One Thousand One Hundred"},
        {"wordnum(90017)", "Ninety Thousand Seventeen"},
        {"wordnum(0.999, 2)", "One Dollar And Zero Cents"},
        {"wordnum(\" 12 \")", "Twelve"},
        {"wordnum(1002003000005)", "One Trillion Two Billion Three Million Five"},
        {"wordnum(9223372036854774784)",
            "Nine Quintillion Two Hundred Twenty-three Quadrillion Three Hundred Seventy-two "
            "Trillion Thirty-six Billion Eight Hundred Fifty-four Million Seven Hundred "
            "Seventy-four Thousand Seven Hundred Eighty-four"},
        {"wordnum(9223372036854775808)", "*********"},
        {"wordnum(-1)", "*********"},
        {"wordnum(\"12abc\")", "*********"},
        {"wordnum(1, null)", "null"},
    });
}

// Decoding goes over a text once, so &amp;lt; becomes &lt; and not a bare sign. Unknown or
// malformed entities vanish, and XML knows fewer names than HTML: eacute is dropped there.
TEST_F(FormCalcFunctions, EncodeAndDecodeTexts)
{
    // In JavaScript escapes the emoji takes a surrogate pair. A first half followed by another
    // character empties the whole result, while one at the end is merely dropped. For addresses,
    // %c3%a9 is read as UTF-8, but bytes that don't form UTF-8, such as %e9 before %c3, count as
    // one character each.
    expectResults({
        {"encode(\"\"\"<a'>\u00E9&\U0001F600\", \"HTML\")", "&quot;&lt;a'&gt;&#xe9;&amp;&#x1f600;"},
        {"encode(\"a'b\", \"xml\")", "a&apos;b"},
        {"encode(\"A\U0001F600\", \"javascript\")", "\\u0041\\ud83d\\ude00"},
        {"encode(\"a b~\u00E9&c=1/2+3*\", \"url\")", "a%20b%7e%c3%a9%26c%3d1%2f2%2b3*"},
        {"encode(null, \"url\")", "null"},

        {"decode(\"&Eacute;&euro;&hearts;&#8364;&#xE9;&#XE9;&AElig;&zwnj;\", \"html\")",
            "\u00C9\u20AC\u2665\u20AC\u00E9\u00E9\u00C6\u200C"},
        {"decode(\"&amp;lt;\", \"html\")", "&lt;"},
        {"decode(\"a&b\", \"html\")", "ab"},
        {"decode(\"a&&b&\", \"html\")", "a&b"},
        {"decode(\"a&no;&#12a;&#;&#-5;&#99999999999;b\", \"html\")", "ab"},
        {"decode(\"&apos;&eacute;&lt;\", \"xml\")", "'<"},

        {"decode(encode(\"A\U0001F600\", \"javascript\"), \"javascript\")", "A\U0001F600"},
        {"decode(\"a\\n\\\u00E9b\\u12g4c\", \"javascript\")", "ab4c"},
        {"decode(concat(\"a\\\", \"ud83d\", \"b\"), \"javascript\")", ""},
        {"decode(concat(\"a\\\", \"ud83d\"), \"javascript\")", "a"},
        {"decode(concat(\"a\\\", \"u12\"), \"javascript\")", "a"},

        {"decode(\"%c3%A9+%e2%82%ac%e9%c3x%f0%9f%98%80\", \"\")",
            "\u00E9 \u20AC\u00E9\u00C3x\U0001F600"},
        {"decode(\"100%zz%4\", \"url\")", "100%zz"},
    });

    // This mode writes the emoji as a single long escape and has one byte per character in
    // addresses, so %c3%a9 stays two characters instead of becoming one.
    engine.setCompatMode(1);
    expectResults({
        {"encode(\"A\U0001F600\", \"javascript\")", "\\u0041\\U0001f600"},
        {"decode(encode(\"A\U0001F600\", \"javascript\"), \"javascript\")", "A\U0001F600"},
        {"encode(\"\u00E9\u00C3\u00A9\", \"url\")", "%e9%c3%a9"},
        {"decode(\"%e9%c3%a9\", \"url\")", "\u00E9\u00C3\u00A9"},
    });
}

// Inches are the unit when a text names none or an unknown one: 25.4mm in km gives 1. A lone m is
// taken as centimetres, hence 2.54.
TEST_F(FormCalcFunctions, OfLengths)
{
    expectResults({
        {"unitvalue(\"1in\", \"cm\")", "2.54"},
        {"unitvalue(\"72pt\", \"in\")", "1"},
        {"unitvalue(\"2\")", "2"},
        {"unitvalue(\"25.4mm\", \"km\")", "1"},
        {"unitvalue(\"25.4mm\", \"m\")", "2.54"},
        {"concat(unittype(\"10mm\"), unittype(\"3pc\"), unittype(5))", "mmpcin"},
    });
}

class Server : public ProtocolHostIF {
public:
    CalcValue get(const xqString& url) override
    {
        // Such a failure has a text but no number of its own, so scripts see it as error 0.
        if (url == "error")
            ThrowEngineText("No such server");
        return CalcValue::makeText(ConcatStrings("got ", url));
    }
    CalcValue put(const xqString& url, const xqString& data, const xqString& encoding) override
    {
        return answer({url, data, encoding});
    }
    CalcValue post(const xqString& url, const xqString& header, const xqString& data,
        const xqString& contentType, const xqString& encoding) override
    {
        return answer({url, header, data, contentType, encoding});
    }

private:
    // Ends each part with a semicolon, so that empty parts and the order of the parameters can be
    // seen in the result.
    static CalcValue answer(std::initializer_list<xqString> parts)
    {
        xqString text = xqString::getEmpty();
        for (const xqString& part : parts)
            text.append(part.view()).append(";");
        return CalcValue::makeText(text);
    }
};

TEST_F(FormCalcFunctions, TalkToServers)
{
    // Without a host the function isn't available at all, which is an error of its own.
    EXPECT_EQ(run("get(\"a\")"), "error 30736");
    Server server;
    engine.setProtocolHost(&server);
    expectResults({
        {"get(\"a\")", "got a"},
        {"get(\"error\") 1", "error 0"},
        {"put(\"a\", 1)", "a;1;UTF-8;"},
        {"put(\"a\", 1, \"b\")", "a;1;b;"},
        {"post(\"a\", 1)", "a;;1;application/octet-stream;UTF-8;"},
        {"post(\"a\", 1, \"type\", \"b\", \"header\")", "a;header;1;type;b;"},
        {"post(\"a\", null)", "null"},
    });
    // Run once more without a following statement, so that the engine's result still holds the
    // error and its text can be read.
    run("get(\"error\")");
    EXPECT_EQ(engine.getResult().text(), "No such server");

    // Declared while there is a host and called after it is gone: the call then gives an empty
    // text instead of error 30736.
    run("func ask() do get(1) endfunc");
    engine.setProtocolHost(nullptr);
    EXPECT_EQ(run("ask()"), "");

    // The base class can be used as it is; its own answer to get is written as 0.
    ProtocolHostIF other;
    engine.setProtocolHost(&other);
    EXPECT_EQ(run("get(\"a\")"), "0");
}

TEST_F(FormCalcFunctions, ShowMessages)
{
    // Records what it is asked to show and always answers 2. Through onShow a test can act while
    // the message is open.
    struct Screen : MessageBoxHostIF {
        std::uint32_t show(
            std::uint32_t type, const xqString& message, const xqString& title) override
        {
            shown = std::to_string(type) + " " + message.c_str() + " " + title.c_str();
            if (onShow)
                onShow();
            return 2;
        }
        std::string shown;
        std::function<void()> onShow;
    } screen;
    engine.setMessageBoxHost(&screen);
    EXPECT_EQ(run("messagebox(9, \"text\")"), "2");
    // Type 9 is out of range and shown as 0. The missing title is empty, which leaves the space at
    // the end.
    EXPECT_EQ(screen.shown, "0 text ");
    EXPECT_EQ(run("eval(\"messagebox(3, 1, 2)\")"), "2");
    EXPECT_EQ(screen.shown, "3 1 2");
    EXPECT_EQ(run("messagebox(3, null)"), "null");
    // The question asked right after the message is then the one that cancels.
    screen.onShow = [this] { form.cancelsAfter = 1; };
    EXPECT_EQ(run("messagebox(1, 2) one"), "null");
    // The name one after the message was never requested, so the script did stop there.
    EXPECT_EQ(form.requests, 0);
    // Again declared with a host and called without one; the answer is then 0, with nothing shown.
    run("func tell() do messagebox(1, 2) endfunc");
    engine.setMessageBoxHost(nullptr);
    EXPECT_EQ(run("tell()"), "0");
}

}
