/*
 * Runs short scripts and compares what they give with the expected text, which pins down how the
 * language calculates, compares, loops, calls and reads tokens. Tables of script and result go
 * through expectResults; the test of compile errors calls compile itself and looks at the code and
 * line of the result. In the tables, "error" stands before one of the ids in FormCalcError.
 */
#include "forms/engine/formcalc/engine.h"
#include "forms/engine/formcalc/formcalc_error_ids.h"

#include "forms/engine/formcalc/testing.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

struct Case {
    const char* script;
    const char* result;
};

void expectResults(std::initializer_list<Case> cases)
{
    for (const auto& [script, result] : cases) {
        // A new engine for each script, so that no declaration or option of one case can change
        // the next.
        FormCalcEngine engine;
        EXPECT_EQ(runScript(engine, script), result) << script;
    }
}

// Operators of one rank go from left to right: 8 / 4 / 2 is 1, so that line gives 9 - 1 = 8. A
// text that isn't wholly a number counts as 0, blanks around it aside. Null counts as 0 beside a
// number, but null + null stays null.
TEST(FormCalcEngine, Calculates)
{
    expectResults({
        {"1 + 2 * 3", "7"},
        {"1 - 2 - 3", "-4"},
        {"(1 + 2) * 3 - 8 / 4 / 2", "8"},
        {"1 / 3", "0.33333333333"},
        {"2 - 3 * 1e-1", "1.7"},
        {"1 / 0", "error 30722"},
        {"1e308 * 10", "error 30722"},
        {"1e999", "error 30722"},
        {"null + null", "null"},
        {"null + 1", "1"},
        {"\"12abc\" + 1", "1"},
        {"\" 12 \" + 1", "13"},
        {"\"inf\" + \"0x10\" + \"nan\"", "0"},
        {"- 5", "-5"},
        {"- - 5", "5"},
        {"-0", "-0"},
        {"- -0", "-0"},
        {"+5", "+5"},
        {"-(2 - 5) + -1", "2"},
        {"not 0 and 1", "1"},
        {"not 1 == 0", "1"},
        {"0 | 2", "1"},
        {"1 & 0", "0"},
        {"null or null", "null"},
    });
}

// Two texts that read as numbers are compared as numbers: "10" < "9" is false, though letter by
// letter it would be true. Null equals null but not 0, so turning null into a number before
// comparing would break two of these cases.
TEST(FormCalcEngine, ComparesNumbersTextsAndNull)
{
    expectResults({
        {"\"10\" == 10", "1"},
        {"\"10\" < \"9\"", "0"},
        {"\"b\" > \"a\"", "1"},
        {"\"a\" == \"A\"", "0"},
        {"\"a\" == 0", "1"},
        {"null == null", "1"},
        {"null >= null", "1"},
        {"null > null", "0"},
        {"null <> 0", "1"},
        {"null == 0", "0"},
        {"2 <= 1", "0"},
    });
}

// Storing a number rounds it: 1 / 3 becomes 0.33333333333, and three times that is 0.99999999999,
// not 1. A variable declared in a block hides the outer one until the end, while a plain
// assignment there changes the outer one.
TEST(FormCalcEngine, VariablesHoldTexts)
{
    expectResults({
        {"var x x", ""},
        {"var x = 1 / 3 x * 3", "0.99999999999"},
        {"var x = 2 / 3 x", "0.66666666667"},
        {"var x = 1e-12 x == 0", "1"},
        {"var x = 123456.7890123456 x", "123456.789012346"},
        {"var x = null x + null", "null"},
        {"var x = 1 do var x = 2 x = 3 end x", "1"},
        {"var x = 1 do x = 2 end x", "2"},
        {"var x = 1 var x = x + 1 x", "2"},
        {"x = 5", "5"},
        {"var x = 5 x = x + 1", "6"},
    });
}

// A loop gives the last value of its body, or 0 when the body never ran or break left it. Counting
// includes the end value: 5 downto 1 step 2 runs for 5, 3 and 1. Variables of the body are new in
// each turn, so t is 1 three times and n ends at 3.
TEST(FormCalcEngine, RunsLoopsAndChoices)
{
    expectResults({
        {"if (1) then 2 endif", "2"},
        {"if (0) then 2 endif", "0"},
        {"if (0) then 2 else 3 endif", "3"},
        {"var x = 3 if (x == 1) then \"a\" elseif (x == 2) then \"b\" elseif (x == 3) then \"c\" "
         "else \"d\" endif",
            "c"},
        {"while (0) do 1 endwhile", "0"},
        {"var i = 0 while (i < 5) do i = i + 1 endwhile", "5"},
        {"var i = 0 while (i < 5) do i = i + 1 \"n\" endwhile", "n"},
        {"var s = 0 for i = 1 upto 10 do s = s + i endfor s", "55"},
        {"var s = \"\" for i = 5 downto 1 step 2 do s = s * 10 + i endfor s", "531"},
        {"var s = 0 for i = 1 upto 10 / 2 step 4 - 2 do s = s * 10 + i endfor s", "135"},
        {"for i = 3 upto 1 do i endfor", "0"},
        {"var s = 0 for i = 1 upto 10 do if (i == 3) then continue endif if (i == 6) then break "
         "endif s = s * 10 + i endfor s",
            "1245"},
        {"for i = 1 upto 10 do if (i == 6) then break endif i endfor", "0"},
        {"var s = 0 foreach v in (1, \"2\", 3 + 0) do s = s * 10 + v endfor s", "123"},
        {"var n = 0 for i = 1 upto 3 do var t = 0 t = t + 1 n = n + t endfor n", "3"},
        // Left outside of a loop, a script does no more work.
        {"while (0) do 1 endwhile 5 break 7", "0"},
    });
}

// Calls have variables of their own: in the factorial, m still holds this call's n after f(n - 1)
// returns. A parameter keeps what was passed, so f(1) gives 1 in spite of a = 5. Recursion without
// end becomes notCalculable.
TEST(FormCalcEngine, CallsFunctions)
{
    expectResults({
        {"func f(a, b) do a * 10 + b endfunc f(1, 2)", "12"},
        {"func f() do 1 endfunc", "0"},
        {"func f(n) do var m = n if (n <= 1) then 1 else f(n - 1) * m endif endfunc f(10)",
            "3628800"},
        {"func f(n) do if (n < 2) then n else f(n - 1) + f(n - 2) endif endfunc f(15)", "610"},
        {"var x = 1 func f() do x = x + 1 endfunc f() f() x", "3"},
        {"func f(a) do a = 5 a endfunc f(1)", "1"},
        {"func f(a) do 1 endfunc f()", "error 30721"},
        {"func f(n) do f(n + 1) endfunc f(1)", "error 30722"},
        {"func g(n) do n endfunc func f(n) do g(n) + g(n * 2) endfunc f(f(1))", "9"},
        // The loop that a function leaves may be its caller's.
        {"while (0) do 1 endwhile func f() do break endfunc var i = 0 while (i < 9) do i = i + 1 "
         "if (i == 4) then f() endif endwhile i",
            "4"},
    });
}

TEST(FormCalcEngine, ErrorsOfTheCompilerHaveTheirIdAndLine)
{
    for (const auto& [script, id, line] : std::initializer_list<std::tuple<const char*, int, int>>{
             {"", FormCalcError::emptyScript, 0},
             {" ; a comment\n// another", FormCalcError::emptyScript, 0},
             {"1 +\n* 2", FormCalcError::syntax, 2},
             {"1\n\n)", FormCalcError::syntax, 3},
             {"a = b = 1", FormCalcError::syntax, 1},
             {"f(a = 1)", FormCalcError::syntax, 1},
             {"not a = b", FormCalcError::syntax, 1},
             {"if (1) 2 endif", FormCalcError::syntax, 1},
             {"1 \u2013 2", FormCalcError::syntax, 1},
             {"\"abc", FormCalcError::syntax, 1},
             {"exit", FormCalcError::syntax, 1},
             {"func f() do func g() do 1 endfunc endfunc", FormCalcError::syntax, 1},
             {"\"\\uD83D\"", FormCalcError::invalidText, 1},
             {"break", FormCalcError::notInLoop, 1},
             {"foreach x in () do 1 endfor", FormCalcError::loopWithoutValues, 1},
             {"if () then 1 endif", FormCalcError::syntax, 1},
             {"f(1,)", FormCalcError::syntax, 1},
             {"do var x\nvar x end", FormCalcError::nameInUse, 2},
             {"func f(a) do var a endfunc", FormCalcError::nameInUse, 1},
             {"var a func f(a) do 1 endfunc", FormCalcError::nameInUse, 1},
             {"do func f() do 1 endfunc end", FormCalcError::functionInBlock, 1},
             {"nothing(1)", FormCalcError::noSuchFunction, 1},
             {"func Sum() do 1 endfunc", FormCalcError::isBuiltIn, 1},
         }) {
        FormCalcEngine engine;
        engine.setScriptText(script);
        // The last argument has to be false: a mere check accepts functions that aren't known, so
        // nothing(1) would pass.
        EXPECT_FALSE(engine.compile(true, true, false)) << script;
        EXPECT_EQ(engine.getResult().code(), id) << script;
        EXPECT_EQ(engine.getResult().line(), line) << script;
    }
}

// A semicolon and two slashes both start a comment that ends with its line, which leaves 1 + 3 of
// the script with both. After a name, -1 is subtracted, while 1 (2) is two expressions, of which
// the second gives the result.
TEST(FormCalcEngine, ReadsEveryToken)
{
    expectResults({
        {"IF (1) Then 2 EndIf", "2"},
        {"1\u00A0+\u30002", "3"},
        {".5 + 1.e1 + 1E-1", "10.6"},
        {"%null% + null", "null"},
        {"\"a \"\"b\"\"\nc\"", "a \"b\"\nc"},
        {"\"\\u00e9\\uD83D\\uDE00\\n\"", "\u00e9\U0001F600\\n"},
        {"var größe‿x = 2 größe‿x", "2"},
        {"1 ; 2\n+ 3 // 4", "4"},
        {"1 (2)", "2"},
        {"var x = 5 x -1", "4"},
        {"1 <> 2", "1"},
    });
}

}
