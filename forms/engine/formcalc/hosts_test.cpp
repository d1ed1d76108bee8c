/*
 * Runs short FormCalc scripts against a host kept in memory and checks their results as text,
 * often along with the requests that reached the host, in order. The fixture joins one Form to one
 * engine. Its run() clears the log of requests first, but variables, functions and field values
 * carry over to the next script of the same test, so the steps of a test build on each other and
 * their order matters. A hook in the Form lets a test cancel, throw or start another script in the
 * middle of a lookup, and a debug host records where scripts stop.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/formcalc/formcalc_error_ids.h"
#include "forms/engine/formcalc/testing.h"

#include <gmock/gmock.h>

#include <functional>
#include <map>

namespace {

using testing::ElementsAre;

struct Field : xqObjImpl {
    explicit Field(std::string value)
        : value(std::move(value))
    {
    }
    std::string value;
};

// Writes the name and then the value of each object, with "-" for null, so b.c with one null
// object becomes "b.c -". Objects that aren't null have to be a Field, as the cast isn't checked.
std::string describe(const xqString& name, std::span<const xqObjRef> objects)
{
    std::string text(name);
    for (const xqObjRef& object : objects)
        text += " " + (object ? static_cast<Field*>(object.get())->value : "-");
    return text;
}

// Knows names and their values, and writes down what it is asked.
class Form : public ScriptHostIF {
public:
    bool isCancelled() override
    {
        // A negative count never cancels and zero cancels at every call. From 10, nine calls
        // answer false and the tenth true, after which the count stays at zero.
        return cancelsAfter == 0 || (cancelsAfter > 0 && !--cancelsAfter);
    }
    xqObjRef resolveRefs(const xqString& name, std::span<const xqObjRef>) override
    {
        // Every known name gives the same field, and the request isn't logged, so the expected
        // calls leave it out.
        return values.contains(std::string(name)) ? field : nullptr;
    }
    std::vector<CalcValue> resolveValues(
        const xqString& name, std::span<const xqObjRef> objects) override
    {
        // Logged before the hook runs, so a lookup that the hook cancels or ends with an exception
        // still shows up.
        calls.push_back(describe(name, objects));
        if (onResolve)
            onResolve();
        // A bare "#0" asks for the value of the object itself, as when x + 1 is worked out while x
        // refers to a field.
        if (name == "#0")
            return {CalcValue::makeText(
                xqString(static_cast<Field*>(objects[0].get())->value.c_str()))};
        const auto found = values.find(std::string(name));
        if (found == values.end())
            throw xqCalcException(CalcValue::makeError(FormCalcError::notFound));
        return found->second;
    }
    void setObjectValue(const xqObjRef& object, const CalcValue& value) override
    {
        static_cast<Field*>(object.get())->value = std::string(value.text());
    }
    void assignAccessor(
        const xqString& name, std::span<const xqObjRef> objects, const CalcValue& value) override
    {
        calls.push_back(describe(name, objects) + " = " + describeResult(value));
    }

    static CalcValue text(const char* value) { return CalcValue::makeText(value); }

    xqRef<Field> field = makeRef<Field>("old");
    // A method call is looked up by its whole text: arguments are in quotes, a quote within them
    // is doubled and null is written %null%.
    std::map<std::string, std::vector<CalcValue>> values{
        {"a", {text("1")}},
        {"b.c", {text("2")}},
        {"all[*]", {text("1"), CalcValue(), text("3")}},
        {"field", {CalcValue::makeObject(field)}},
        {"$.m(\"1\",\"x\"\"y\",%null%)", {text("5")}},
    };
    std::vector<std::string> calls;
    std::function<void()> onResolve;
    int cancelsAfter = -1;
};

struct FormCalcHosts : testing::Test {
    FormCalcHosts() { engine.setScriptHost(&form); }
    std::string run(const char* script)
    {
        // Without this, the expected calls would also have to list those of earlier scripts.
        form.calls.clear();
        return runScript(engine, script);
    }

    Form form;
    FormCalcEngine engine;
};

TEST_F(FormCalcHosts, ResolveNamesWhenTheirValueIsNeeded)
{
    EXPECT_EQ(run("a + b.c"), "3");
    EXPECT_THAT(form.calls, ElementsAre("a", "b.c -"));
    // The value of the first statement isn't used, yet its name is looked up and the error ends
    // the script. In the next script the branch isn't taken, so the same name does no harm.
    EXPECT_EQ(run("missing 1"), "error 30723");
    EXPECT_EQ(run("if (0) then missing else 1 endif"), "1");
    // Three values can't stand where one is needed, but foreach takes them one by one: n goes 1,
    // 10 (null counts as 0), 103, 1034.
    EXPECT_EQ(run("all[*] == 1"), "error 30721");
    EXPECT_EQ(run("var n = 0 foreach v in (all[*], 4) do n = n * 10 + v endfor n"), "1034");
    // Indexes are worked out before the name is put together: 1.5 is cut to 1, "3" loses its
    // quotes and a is looked up as 1, while the sign of +2 stays.
    run("a..b[1.5].#c[+2].*[\"3\"][a] = 1 / 4");
    EXPECT_THAT(form.calls, ElementsAre("a", "a..b[1].#c[+2].*[3][1] - = 0.25"));
}

TEST_F(FormCalcHosts, MethodsRunOnceAnEvaluation)
{
    EXPECT_EQ(run("var n = 0 while (n < 2) do n = n + 1 $.m(1, \"x\"\"y\", null) endwhile"), "5");
    EXPECT_EQ(form.calls.size(), 2);
    for (const auto& [script, result] : {
             // The argument is used twice but the method runs once. It also runs once when the
             // parameter is overwritten before it is read.
             ScriptCase{"func f(p) do p + p endfunc f($.m(1, \"x\"\"y\", null))", "10"},
             ScriptCase{"func f(p) do p = 7 p + p endfunc f($.m(1, \"x\"\"y\", null))", "14"},
         }) {
        EXPECT_EQ(run(script), result);
        EXPECT_EQ(form.calls.size(), 1) << script;
    }
}

TEST_F(FormCalcHosts, VariablesReferToObjects)
{
    // Assigning to x writes 7 into the field rather than replacing the reference, and reading x
    // then asks the host for "#0".
    EXPECT_EQ(run("var x = field x = 7 x + 1"), "8");
    EXPECT_EQ(form.field->value, "7");
    EXPECT_EQ(run("var x = field var y = field x == y"), "1");
    run("var x = field x.rawValue = 1");
    EXPECT_THAT(form.calls, ElementsAre("field", "#0.rawValue 7 = 1"));
    run("var x = field x[2].b = 1");
    EXPECT_THAT(form.calls, ElementsAre("field", "#0[2].b 7 = 1"));
    // The first object is null here, so x becomes "#1". The argument 2 is written into the name as
    // text and has a null in the list of objects.
    run("var x = field $.n(x, 2).v = 1");
    EXPECT_THAT(form.calls, ElementsAre("field", "$.n(#1,\"2\").v - 7 - = 1"));
    // Declared again, it lets the object go; so does the variable of a loop on its next pass.
    EXPECT_EQ(run("var x = field var x = 3 x"), "3");
    EXPECT_EQ(run("foreach v in (field, 4) do v endfor"), "4");
    EXPECT_EQ(form.field->value, "7");
    // Texts are compared as such, whatever stands for them.
    EXPECT_EQ(run("var x = field x = \"a\" (x == \"a\") + (x <> \"b\") + (x < \"b\")"), "3");
}

TEST_F(FormCalcHosts, KeepDeclarationsFromScriptToScript)
{
    run("var total = 1 func add(n) do var sum = total + n total = sum endfunc");
    // total goes from 1 to 3 here and, with two more calls further down, to 7. That shows the
    // first add is still in place after the check and the faulty script.
    EXPECT_EQ(run("add(2) total"), "3");
    // Neither a check nor a script with an error touches what is there.
    engine.setScriptText("var other func add() do unknown() endfunc");
    EXPECT_TRUE(engine.compile(false, false, true));
    EXPECT_EQ(run("func add(n) do 0 endfunc 1 +"), "error 30720");
    EXPECT_EQ(run("add(2) add(2)"), "7");
    engine.setScriptText("1");
    EXPECT_TRUE(engine.compile(false, false, true));
    // The checked script is just "1", so a null result shows that it wasn't run.
    EXPECT_TRUE(engine.getResult().isNull());
    EXPECT_EQ(run("func add(n) do total = total - n endfunc add(1)"), "6");
    EXPECT_EQ(run("other"), "error 30723");
    engine.setAllowsRedeclaring(false);
    EXPECT_EQ(run("var total"), "error 30727");
    EXPECT_EQ(run("func add() do 1 endfunc"), "error 30730");

    engine.setScriptText("total");
    EXPECT_TRUE(engine.run(false, false));
    EXPECT_EQ(run("add(1)"), "error 30736");
}

TEST_F(FormCalcHosts, CancelScriptsThatNeverEnd)
{
    // Besides the plain loop: a step of 0 leaves i at 1, f(1000) calls itself twice at each level,
    // about 2 to the power of 1000 calls, and continue skips the rest of an inner loop's body.
    for (const char* script : {"while (1) do 1 endwhile", "for i = 1 upto 2 step 0 do i endfor",
             "func f(n) do if (n) then f(n - 1) f(n - 1) endif endfunc f(1000)",
             "while (1) do foreach v in (1, 2) do continue endfor endwhile"}) {
        // Set anew for each script, since a used-up count stays at zero. After the loop it is
        // still zero, so the script with the long number is cancelled at the first question.
        form.cancelsAfter = 10;
        EXPECT_EQ(run(script), "null") << script;
        EXPECT_FALSE(engine.isBusy());
    }
    // The long number is negated when the script is compiled.
    EXPECT_EQ(run(("-\"" + std::string(100000, '1') + '"').c_str()), "null");
    // What the host was asked for last was the last thing to happen.
    form.cancelsAfter = -1;
    form.onResolve = [this] { form.cancelsAfter = 0; };
    EXPECT_EQ(run("a + 1 b.c"), "null");
    EXPECT_THAT(form.calls, ElementsAre("a"));
}

TEST_F(FormCalcHosts, RunOtherScriptsMeanwhileInAClone)
{
    form.onResolve = [this] {
        form.onResolve = nullptr;
        EXPECT_TRUE(engine.isBusy());
        // A busy engine refuses to compile or run and reports this as its result. The script under
        // way isn't disturbed and still ends with 3 + 1.
        EXPECT_FALSE(engine.compile(true, true, false));
        EXPECT_EQ(engine.getResult().messageId(), FormCalcError::alreadyRunning);
        EXPECT_FALSE(engine.run(true, true));
        FormCalcEngine clone = engine.cloneEngine();
        EXPECT_EQ(runScript(clone, "a + 5"), "6");
    };
    EXPECT_EQ(run("var x = 3 x = x + a x"), "4");
}

TEST_F(FormCalcHosts, MayThrowErrorsOfTheEngine)
{
    // Unlike an xqCalcException, which becomes the result of the script, this error reaches the
    // caller of run(). The engine is free afterwards and f is still declared.
    form.onResolve = [] { ThrowEngineError(EngineError::internal); };
    EXPECT_THROW(run("func f(n) do a + n endfunc f(1)"), xqExFull);
    form.onResolve = nullptr;
    EXPECT_FALSE(engine.isBusy());
    EXPECT_EQ(run("f(1)"), "2");
}

TEST_F(FormCalcHosts, EndScriptsThatRunThemselves)
{
    // The text evaluates itself again, so the nesting has no end of its own and the engine has to
    // stop it. Nesting as such is allowed, as the next script shows.
    form.values["self"] = {Form::text("Eval(self)")};
    EXPECT_EQ(run("Eval(self)"), "error 30722");
    EXPECT_EQ(run("Eval(\"Eval(\"\"1 + 2\"\")\") * 2"), "6");
}

TEST_F(FormCalcHosts, EndScriptsThatFillTheMemory)
{
    // The first script doubles 16 characters on each pass. The second passes a path on unresolved,
    // longer by a million spaces at each level; looking it up would give an error result, as the
    // Form doesn't know the name.
    for (const char* script : {
             "var s = \"0123456789abcdef\" while (1) do s = Concat(s, s) endwhile",
             "var s = Space(1e6) func f(name) do f(name.m(s)) endfunc f(a)",
         })
        EXPECT_THROW(run(script), xqExMemory) << script;
}

class Debugger : public DebugHostIF {
public:
    explicit Debugger(FormCalcEngine& engine)
        : engine_(engine)
    {
    }
    void onStatement(std::uint32_t scriptId, std::uint32_t line) override
    {
        // A stop reads like "7:6 y=2 x=1": script, line, then the variables in the order the
        // engine lists them, inner ones first.
        std::string stop = std::to_string(scriptId) + ":" + std::to_string(line);
        for (const auto& [name, value] : engine_.listVariables())
            stop += " " + std::string(name) + "=" + describeResult(value);
        stops.push_back(stop);
        stack = std::string(engine_.getCallStack());
        // Tells the engine how to go on from this stop; without a step, it would run to the next
        // breakpoint.
        engine_.setStepMode(mode);
    }

    FormCalcEngine::StepMode mode = FormCalcEngine::StepMode::over;
    std::vector<std::string> stops;
    std::string stack;

private:
    FormCalcEngine& engine_;
};

TEST_F(FormCalcHosts, DebugScripts)
{
    Debugger debugger(engine);
    engine.setDebugHost(&debugger);
    engine.setDebugInfo(true);
    engine.setScriptId(7);
    const char* const script = "var x = 1\n"
                               "func f(p) do\n"
                               "  x = p\n"
                               "endfunc\n"
                               "do var y = 2\n"
                               "f(y)\n"
                               "end\n"
                               "x";
    const auto debug = [&](std::uint32_t line, FormCalcEngine::StepMode mode) {
        debugger.stops.clear();
        debugger.mode = mode;
        engine.setScriptText(script);
        EXPECT_TRUE(engine.compile(false, true, false));
        // Breakpoints are set once the script is compiled. Another script's number or a line that
        // the script doesn't have is turned down.
        EXPECT_TRUE(engine.setBreakpoint(7, line, true));
        EXPECT_FALSE(engine.setBreakpoint(8, line, true));
        EXPECT_FALSE(engine.setBreakpoint(7, 99, true));
        EXPECT_TRUE(engine.run(false, true));
        return describeResult(engine.getResult());
    };
    EXPECT_EQ(debug(6, FormCalcEngine::StepMode::over), "2");
    EXPECT_THAT(debugger.stops, ElementsAre("7:6 y=2 x=1", "7:7 y=2 x=2", "7:8 x=2"));
    EXPECT_EQ(debug(3, FormCalcEngine::StepMode::out), "2");
    EXPECT_THAT(debugger.stops, ElementsAre("7:3 p=2 y=2 x=1", "7:7 y=2 x=2"));
    // Stopping ends the script with an error. The call stack starts with the script itself and
    // shows the argument as text.
    EXPECT_EQ(debug(3, FormCalcEngine::StepMode::stop), "error 30739");
    EXPECT_EQ(debugger.stack, "[toplevel]\nf(\"2\")");
}

}
