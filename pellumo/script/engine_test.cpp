/*
 * Runs scripts in documents made for the purpose and compares what comes back as text, along with
 * console lines, alerts and the state of host objects. Tests add host functions to a document's
 * global object through ESHFT, so that scripts can call back into the test. The limits are
 * preferences that outlast a test, so LimitsTest tightens them at its start and sets them again at
 * its end. Callbacks are lambdas without captures, which is why several tests count in static
 * variables.
 */
#include "pellumo/script/engine.h"
#include "pellumo/script/limits.h"
#include "pellumo/script/testing.h"
#include "pellumo/ui/ui.h"
#include "pellumo/view/saving.h"
#include "pellumo/view/view.h"

#include <gmock/gmock.h>

#include <chrono>
#include <thread>

namespace pellumo::script {
namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;

// The cabinet holds the fields behind the script's event object: a test writes asType and asName
// before a run and reads bRetCode after it.
HostCab cabinetOf(ScriptObject event)
{
    return static_cast<HostCab>(ESHFT.getPrivateData(event, "Event"));
}

ScriptValue argument(ScriptObject arguments, std::int32_t index)
{
    ScriptContext context = ESHFT.getObjectContext(arguments);
    // Starts as undefined, so a lookup that writes nothing leaves the answer undefined.
    ScriptValue value = ESHFT.newUndefinedValue(context, true);
    ESHFT.getProperty(arguments, ESHFT.newIntValue(context, true, index), value);
    return value;
}

// Runs its argument in an event of its own, and answers whether that was accepted.
bool nest(ScriptObject object, const char*, ScriptObject arguments, ScriptValue result)
{
    ScriptObject event = ESHFT.newScopeObject(ESHFT.getObjectContext(object), 0);
    // Both have to be set before the run, since the script reads them as event.type and
    // event.name.
    ASExtra.putCabAtom(cabinetOf(event), "asType", "Field"_atom);
    ASExtra.putCabAtom(cabinetOf(event), "asName", "Inner"_atom);
    ESHFT.runScript(ESHFT.getObjectDoc(object), nullptr,
        ESHFT.toUCSString(argument(arguments, 0), true), event, nullptr, true, true);
    // The script sets bRetCode through event.rc. A script that throws without setting it counts as
    // accepted, because the default here is true.
    ESHFT.setBoolResult(result, ASExtra.getCabBool(cabinetOf(event), "bRetCode", true));
    // True even if the inner script failed: this only says that nest() itself worked, so the outer
    // script goes on.
    return true;
}

CosObj parse(PDDoc document, const std::string& text)
{
    return cos::ObjectParser{*PDModel.getCosDoc(document), text, 0}.parse().handle();
}

TEST_F(EngineTest, IsLoadedForTheFirstScript)
{
    // The library is loaded once in a process and stays, so this can be observed only while no
    // other test has run a script.
    if (isEngineLoaded())
        GTEST_SKIP() << "another test came first";
    // Opening, closing and resetting documents without scripts must not load the engine; the run
    // at the end must.
    view::closeDoc(view::openDocWindow(CoreTool.newScratchDoc(), nullptr));
    ESHFT.resetDocObjects(document, nullptr);
    EXPECT_FALSE(isEngineLoaded());
    EXPECT_EQ(run("6 * 7"), "42");
}

TEST_F(EngineTest, EachDocumentHasItsOwnScopeUntilItCloses)
{
    PDDoc other = CoreTool.newScratchDoc();
    // Sets a global variable and a property of the global object at once. The other document sees
    // neither: an array turns undefined into empty text, hence "undefined," with nothing after the
    // comma.
    run("shared = global.shared = 'mine'");
    EXPECT_EQ(runAt(other, "[typeof shared, global.shared]"), "undefined,");
    // Without a document the script runs in the work context, which knows no numPages. Its
    // variable must turn up on the global object of that context.
    EXPECT_EQ(runAt(nullptr, "work = 5; [typeof shared, typeof numPages]"), "undefined,undefined");
    ScriptContext work = ESHFT.getWorkContext();
    EXPECT_TRUE(ESHFT.hasOwnProperty(ESHFT.getGlobalObject(work), "work"));

    static int finalized;
    // Set anew because a static keeps its count when the test is repeated in one process.
    finalized = 0;
    // Held so that the object can still be asked about after its document has closed, and released
    // at the end.
    ScriptObject doc = ESHFT.holdObject(ESHFT.getDocObject(other));
    ScriptContext scope = ESHFT.getObjectContext(doc);
    // While the context is entered, closing the document marks its objects as dead but puts off
    // their finalizers. Leaving the context runs them, so the count goes from 0 to 1 there.
    ESHFT.enterContext(scope);
    ScriptCosObjRecord record{other, Cos.getNullObject()};
    ScriptObject icon = ESHFT.newObjectFromCreator(scope, "Icon", &record);
    ScriptObject kept = ESHFT.newObjectOfClass(scope, false, "Kept", nullptr);
    ESHFT.setFinalizer(kept, [](ScriptObject object) {
        ESHFT.releaseObject(object);
        return ++finalized > 0;
    });
    PDModel.closeDoc(other);
    EXPECT_TRUE(ESHFT.getPrivateData(doc, "Dead") && ESHFT.getPrivateData(icon, "Dead"));
    EXPECT_FALSE(ESHFT.getObjectDoc(kept));
    EXPECT_EQ(finalized, 0) << "somebody is still at work there";
    ESHFT.exitContext(scope);
    EXPECT_EQ(finalized, 1);
    ESHFT.releaseObject(doc);
}

TEST_F(EngineTest, FinalizersRunForWhatScriptsHaveLost)
{
    static int finalized;
    ESHFT.defineMethod(
        global(), "make", [](ScriptObject object, const char*, ScriptObject, ScriptValue result) {
            ScriptObject made
                = ESHFT.newObjectOfClass(ESHFT.getObjectContext(object), true, "Thing", nullptr);
            // The counter travels as private data, which also shows that a finalizer can still
            // read the private data of the object it is called for.
            ESHFT.setPrivateData(made, "count", &finalized);
            ESHFT.setFinalizer(made, [](ScriptObject lost) {
                return ++*static_cast<int*>(ESHFT.getPrivateData(lost, "count")) > 0;
            });
            ESHFT.setObjectResult(result, made);
            return true;
        });
    // The global variable keeps this one reachable, so it must outlive the collections forced
    // below.
    EXPECT_EQ(run("kept = make()"), "[object Thing]");
    // The engine decides when it collects. Each round drops 500 objects with arrays of 5000
    // elements to press it, and the loop ends at the first finalizer or after 200 rounds.
    for (int round = 0; round < 200 && finalized == 0; ++round)
        run("for (let i = 0; i < 500; ++i) make().ballast = new Array(5000).fill(i); 0");
    EXPECT_GT(finalized, 0);
    EXPECT_TRUE(ESHFT.getPrivateData(ESHFT.getNamedProperty(global(), "kept"), "count"));
}

TEST_F(EngineTest, OpeningRunsTheNamedScriptsInOrderAndThenTheOpenAction)
{
    PDDoc opened = CoreTool.newScratchDoc();
    const CosObj root = Cos.getDocRoot(PDModel.getCosDoc(opened));
    // Of the four entries, b has a syntax error and so never pushes anything, and c is no action
    // at all; neither may keep d from running. The first script writes log || [] so that a second
    // pass adds to the list instead of replacing it.
    Cos.putDictEntry(root, "Names"_atom, parse(opened, R"(<</JavaScript <</Names [
        (a) <</S /JavaScript /JS (var log = log || []; log.push(event.type + event.name))>>
        (b) <</S /JavaScript /JS (log.push('b'); broken\()>> (c) 5
        (d) <</S /JavaScript /JS (log.push(event.target === this); throw 'up')>>]>>>>)"));
    Cos.putDictEntry(root, "OpenAction"_atom,
        parse(opened, "<</S /JavaScript /JS (log.push('action ' + event.name))>>"));
    const ViewDoc shown = view::openDocWindow(opened, nullptr);
    EXPECT_EQ(runAt(opened, "log"), "DocOpen,true,action Open");
    EXPECT_THAT(console, ElementsAre(HasSubstr("SyntaxError"), "Doc, Open: up"));
    // Runs the named scripts again but not the open action: the three entries are followed by two
    // more. Variables survive the reset.
    ESHFT.resetDocObjects(opened, nullptr);
    EXPECT_EQ(runAt(opened, "log"), "DocOpen,true,action Open,DocOpen,true");
    view::closeDoc(shown);
}

TEST_F(EngineTest, ADocumentThatNobodySeesHasItsFunctionsAndIsLeftAsItIs)
{
    const CosObj root = Cos.getDocRoot(PDModel.getCosDoc(document));
    // No window shows this document, so its scripts run when run() first needs them. They may
    // define functions and read numPages, but the title, the alert, the link and the added script
    // must come to nothing.
    Cos.putDictEntry(root, "Names"_atom, parse(document, R"(<</JavaScript <</Names [
        (a) <</S /JavaScript /JS (info.Title = 'mine'; console.println(app.alert('Hello'));
            app.launchURL('https://example.org'); var pages = numPages;
            addScript('b', 'added = 1'); function price(n) { return n * 100; })>>]>>>>)"));
    // The assignment comes before the call that fails, so rate must be 7, while the error itself
    // must not reach the console.
    Cos.putDictEntry(root, "OpenAction"_atom,
        parse(document, "<</S /JavaScript /JS (var rate = 7; missing())>>"));
    EXPECT_EQ(run("[price(3), rate, pages, typeof added, info.Title]"), "300,7,3,undefined,");
    EXPECT_THAT(console, ElementsAre());
    EXPECT_THAT(alerts, ElementsAre());
    EXPECT_EQ(run("info.Title = 'yours'; info.Title"), "yours") << "the next script is free";

    // An event of a field can also occur in a document without a window. There alert() answers 3
    // and response() something that an array shows as empty, with nobody asked; once a window is
    // open, the alert is really put.
    const auto calculate = [&] {
        return runInEvent(
            document, "[app.alert('?', 2, 2), app.response('?')]", "Field", "Calculate")
            .text;
    };
    EXPECT_EQ(calculate(), "3,");
    EXPECT_THAT(alerts, ElementsAre());
    view::openDocWindow(document, nullptr);
    calculate();
    EXPECT_THAT(alerts, ::testing::Contains("?"));
}

TEST_F(EngineTest, SavingRunsTheDocumentsScriptForThatBeforeEachSave)
{
    const CosObj root = Cos.getDocRoot(PDModel.getCosDoc(document));
    // Each run wraps the old value in a new array, so two saves give [[undefined, 'DocWillSave'],
    // 'DocWillSave'], which reads ",DocWillSave,DocWillSave". The let would clash on the second
    // save if runs shared one lexical scope; the empty console shows that they don't.
    Cos.putDictEntry(root, "AA"_atom,
        parse(document,
            "<</WS <</S /JavaScript /JS "
            "(let now = event.type + event.name; saved = [this.saved, now])>>>>"));
    const ViewDoc shown = view::openDocWindow(document, nullptr);
    for (const char* name : {"a.pdf", "b.pdf"})
        EXPECT_EQ(view::saveTo(shown, nullptr, pathOf(newFile(name)).get(), SaveParams::copy), 0);
    EXPECT_EQ(run("saved"), ",DocWillSave,DocWillSave");
    EXPECT_THAT(console, ElementsAre());
}

TEST_F(EngineTest, ScriptsMayStandInAnyFormOfTextStrings)
{
    const CosObj root = Cos.getDocRoot(PDModel.getCosDoc(document));
    const ViewDoc shown = view::openDocWindow(document, nullptr);
    // The same assignment four times: first without a mark and with é as an octal escape, then
    // behind the byte order marks of UTF-8 and of UTF-16 in either byte order.
    for (const char* text : {"(x = '\\351')", "<EFBBBF78203D2027C3A927>",
             "<FFFE780020003D0020002700E9002700>", "<FEFF00780020003D0020002700E90027>"}) {
        // Cleared so that a form that isn't read can't pass with the result of the one before.
        run("x = ''");
        Cos.putDictEntry(root, "OpenAction"_atom,
            parse(document, "<</S /JavaScript /JS " + std::string{text} + ">>"));
        performOpenAction(shown);
        EXPECT_EQ(run("x"), "é") << text;
    }
}

TEST_F(EngineTest, ADollarThatLacksItsZeroesIsRead)
{
    EXPECT_EQ(run(R"("\u24" + '\u24')"), "$$");
    EXPECT_EQ(run(R"("\\u24\u0024")"), "\\u24$");
}

TEST_F(EngineTest, EventsNestUpToALimit)
{
    ESHFT.defineMethod(global(), "nest", nest);
    // The let and const of one script don't clash with those of another, while var and function
    // become globals. The script can neither rename nor replace event. In the last case the
    // console's script counts as depth 1 and 63 nested ones raise it to 64; the next is refused,
    // and each level hands that false on through event.rc.
    expectResults({
        {"nest('let x = inner = event.name'); nest('let x'); [inner, event.name, event.type]",
            "Inner,Exec,Console"},
        {"[nest('event.rc = 0'), nest('throw 1'), nest('event.rc = false; throw 2'), event.rc]",
            "false,true,false,true"},
        {"for (i of [1, 2]) nest('const c = i; var shared = c; function f() {}'); [shared, typeof "
         "f]",
            "2,function"},
        {"event.name = 'x'; event = 5; [event.name, event.target, event.source]", "Exec,,"},
        {"depth = 1; again = '++depth; event.rc = nest(again)'; [nest(again), depth]", "false,64"},
    });
    EXPECT_THAT(
        console, ElementsAre("Field, Inner: 1", "Field, Inner: 2", HasSubstr("nested too deeply")));
    // Each context that was entered must have been left again, even after throws and the refused
    // nesting.
    EXPECT_FALSE(ESHFT.getCurrentContext());
}

TEST_F(EngineTest, ArgumentsComeByPositionOrByName)
{
    ESHFT.defineMethod(global(), "f",
        [](ScriptObject object, const char* name, ScriptObject arguments, ScriptValue result) {
            // The parser writes through the pointers in the list, so what a call leaves out keeps
            // the default set here.
            const char* text = "default";
            std::int32_t whole = -1;
            ScriptObject other = object;
            // The last flag of an entry lets the argument be missing: cText lacks it, so f()
            // raises error 3. The empty entry ends the list.
            ParameterDescriptor list[] = {{"cText", ParameterType::string, false, false, &text},
                {"nWhole", ParameterType::number, true, true, &whole},
                {"oOther", ParameterType::object, false, true, &other}, {}};
            ParameterError error;
            ScriptContext context = ESHFT.getObjectContext(object);
            if (!ESHFT.parseArguments(list, context, arguments, nullptr, &error))
                return ESHFT.raiseError(object, name, arguments, error.code, error.extra);
            // Tells an argument that was given from one that was left out. A null for oOther
            // counts as given and ends the answer with empty text, where an omitted one yields
            // "none".
            const std::string answer = text + (" " + std::to_string(whole)) + " "
                + (ESHFT.findParsedArgument(list, "oOther") ? ESHFT.getObjectHandleData(other)
                                                            : "none");
            ESHFT.setResultValue(result, ESHFT.newStringValue(context, true, answer.c_str()));
            return true;
        });
    // A lone plain object is read by names, also those it inherits, but not those on
    // Object.prototype. A lone array, error or host object is taken as the first argument. Numbers
    // are cut to whole ones and to the range: 2.9 gives 2, 1e99 gives 2147483647, NaN gives 0. An
    // exception from toString() passes through unchanged, endless recursion ends with error 14,
    // and scripts that overwrite Error or Reflect don't disturb the parsing.
    expectResults({
        {"f('日本', 2.9, new Date)", "日本 2 Date"},
        {"f({oOther: new String('s'), cText: 5})", "5 -1 String"},
        {"Object.prototype.nWhole = 7; f({cText: 'own'})", "own -1 none"},
        {"f(Object.create({cText: 'base', nWhole: 3}))", "base 3 none"},
        {"delete Object.prototype.nWhole; f(['a'])", "a -1 none"},
        {"f(app)", "[object App] -1 none"},
        {"try { null.x } catch (e) { f(e).slice(0, 9) }", "TypeError"},
        {"f('a', undefined, null)", "a -1 "},
        {"f('a', 1e99, [])", "a 2147483647 Array"},
        {"f.call(null, 'a', NaN, {})", "a 0 Object"},
        {"try { f() } catch (e) { [e instanceof Error, e.number, e.extMessage] }",
            "true,3,Error: Doc.f: an argument is missing (cText)"},
        {"try { f('a', 1, 'b') } catch (e) { e.number }", "1"},
        {"f({toString() { throw 'mine' }}, 1)", "threw mine"},
        {"o = {toString: () => f(o, 1)}; try { f(o, 1) } catch (e) { e.number }", "14"},
        {"Object.prototype.get = Object.prototype[1] = 7; Error = Reflect = null; f('a')",
            "a -1 none"},
        {"try { f() } catch (e) { e.number }", "3"},
    });
}

TEST_F(EngineTest, MembersFailInTheirOwnWays)
{
    // A getter that returns false without raising anything reads as undefined, and assigning to it
    // throws nothing, even in strict mode.
    ESHFT.defineGetter(global(), "silent", [](auto...) { return false; });
    ESHFT.defineGetter(
        global(), "raising", [](auto...) -> bool { pellumo::raiseError(errBadParameter); });
    ESHFT.defineMethod(global(), "nest", nest);
    // Unlike errors from raiseError(), a foreign C++ exception is not turned into a script error.
    // It leaves through run(), after which no context may remain entered and the next script must
    // work.
    ESHFT.defineGetter(global(), "throwing", [](auto...) -> bool { throw std::logic_error{""}; });
    expectResults({
        {"'use strict'; silent = 5; silent", "undefined"},
        {"try { raising } catch (e) { e.number }", "12"},
        {"try { nest('1;'.repeat(3e6)) } catch (e) { e.number }", "12"}, // a text without measure
    });
    EXPECT_THROW(run("throwing"), std::logic_error);
    EXPECT_FALSE(ESHFT.getCurrentContext());
    EXPECT_EQ(run("1"), "1");
}

TEST_F(EngineTest, FunctionsOfTheFileDoNotBorrowTheRightsOfTheConsole)
{
    const auto check = [](ScriptObject object, const char*, ScriptObject, ScriptValue result) {
        // The list names the events whose scripts are accepted, here only the console's, and ends
        // with an empty entry.
        const ScriptCaller callers[] = {{"Console"_atom, "Exec"_atom}, {}};
        ESHFT.setBoolResult(
            result, ESHFT.checkCallerRecord(ESHFT.getObjectContext(object), callers, 1));
        return true;
    };
    ESHFT.defineMethod(global(), "privileged", check);
    ESHFT.defineMethod(global(), "nest", nest);
    // The document prepares functions that reach the method by detours: a strict return call, a
    // name with a line break that resembles a line of a backtrace, a proxy, a bound function, a
    // getter, a setter and a promise. The console only calls them later.
    runInEvent(document, R"js(
        const real = privileged, bound = real.bind(this, 1);
        var plain = () => real() + "", ending = function () { "use strict"; return real(); };
        var named = Object.defineProperty(() => real() + "", "name", {value: "x:2000000000\n#2 "});
        var proxy = new Proxy(real, {apply: Reflect.apply});
        Object.defineProperty(this, "read", {get: bound});
        Object.defineProperty(this, "taken", {get: () => 0, set(call) { this.answer = call(); }});
        var waiting = () => (Promise.resolve().then(() => 0).then(real).then(is => later = is), 1);
    )js",
        "Doc", "Open");
    // The console's own text and its own functions are accepted. A call that passes through a
    // function of the document is refused, and so is one made by bind or map directly. The promise
    // settles after waiting() has returned, hence the separate look at later. A nested Field event
    // doesn't inherit the console's standing.
    expectResults({{"privileged()", "true"}, {"[1].map(() => privileged())", "true"},
        {"this['privi' + 'leged']()", "true"}, {"plain()", "false"}, {"ending()", "false"},
        {"named()", "false"}, {"proxy()", "false"}, {"read", "false"},
        {"privileged.bind(1)()", "false"}, {"[1].map(privileged)", "false"},
        {"taken = privileged; answer", "false"}, {"({toString: privileged}) + ''", "true"},
        {"({toString: ending})", "false"}, {"waiting()", "1"}, {"later", "false"},
        {"nest('inner = privileged()'); inner", "false"},
        {"app.response = app = null; delete app.alert; [typeof app.response, typeof app.alert]",
            "function,function"}});
    // Without a list of callers the check passes.
    EXPECT_TRUE(ESHFT.checkCallerRecord(context(), nullptr, 1));
}

TEST_F(EngineTest, ExportsGoToPlainFilesOfTheirKind)
{
    // Has the right ending, but is refused because it is a symbolic link. Otherwise the last
    // ending decides, in either case of letters; "fdf" without a dot has none.
    std::filesystem::create_symlink("elsewhere", newFile("link.fdf"));
    for (const auto& [name, isSafe] : {std::pair{"new.fdf", true}, {"NEW.FDF", true},
             {"new.fdf.sh", false}, {"fdf", false}, {"link.fdf", false}})
        EXPECT_EQ(ESHFT.isSafeExportPath(nullptr, pathOf(newFile(name)).get(), "fdf"), isSafe)
            << name;
}

class LimitsTest : public EngineTest {
protected:
    LimitsTest()
    {
        countRunsOfNextDocument(); // what other tests keep isn't this one's
        setLimits(300, 5000);
    }
    ~LimitsTest() override { setLimits(5000, 512); }
    static void setLimits(std::int32_t milliseconds, std::int32_t megabytes)
    {
        for (const auto& [key, value] :
            {std::pair{"TimeLimit", milliseconds}, {"MemoryLimit", megabytes}})
            ui::setIntPref("JSPrefs", key, value);
    }
};

TEST_F(LimitsTest, EndlessScriptsAreStoppedBeyondAnyCatch)
{
    // Each script holds on at another place: in catch and finally, inside or after a nested event,
    // while its result or exception is turned into text, in a getter, or in promise jobs that
    // queue further ones.
    for (const char* script : {"for (;;) try { for (;;); } catch (e) {} finally { continue }",
             "for (;;) try { nest('for (;;);') } catch (e) {}",
             "try { nest('for (;;);') } catch (e) {} for (;;);", "({toString() { for (;;); }})",
             "for (;;) info", "throw {toString() { for (;;); }}",
             "(async function() { for (;;) await 0; })()",
             "(function f() { Promise.resolve().then(f); })()"}) {
        {
            const WithoutLimits own; // a busy machine may take long to begin a document's scripts
            // A script that was stopped leaves its document with scripts off, so each case needs a
            // new one.
            document = newDocument(1);
            ESHFT.defineMethod(global(), "nest", nest);
        }
        EXPECT_THAT(run(script), HasSubstr("threw")) << script;
        EXPECT_THAT(stopReason(), HasSubstr("too long"));
        EXPECT_EQ(run("1"), "threw scripts are off");
    }
    EXPECT_EQ(runAt(newDocument(1), "1"), "1") << "other documents go on";
}

TEST_F(LimitsTest, TheProgramsOwnScriptsHaveNone)
{
    // The loop takes 900 ms, far beyond these 40, and must still reach its 1.
    setLimits(40, 5000);
    const WithoutLimits own;
    EXPECT_EQ(run("for (const end = Date.now() + 900; Date.now() < end;); 1"), "1");
}

TEST_F(LimitsTest, ManyScriptsAreStoppedTogether)
{
    setLimits(40, 5000);
    const auto runUntilStopped = [&] {
        int runs = 0;
        // One run of 15 ms stays below the limit of 40, so only the sum can stop them. The bound
        // of 2000 ends the test after about 30 s if nothing does.
        while (runs < 2000
            && run("for (const end = Date.now() + 15; Date.now() < end;);")
                != "threw scripts are off")
            ++runs;
        return runs;
    };
    countRunsAnew();
    const int runs = runUntilStopped();
    EXPECT_LT(runs, 2000);
    EXPECT_THAT(stopReason(), HasSubstr("together"));
    document = newDocument(1);
    countRunsOfOpening();
    // Runs that count as part of the opening get less time together: after 100 runs before, fewer
    // than 75 here.
    EXPECT_LT(runUntilStopped(), runs * 3 / 4); // by the clock, which others may take time of
    countRunsAnew();
    EXPECT_EQ(runAt(newDocument(1), "1"), "1");
}

// By a true processor clock it would set its timer to the rest instead, over and over.
TEST_F(LimitsTest, TheEngineAsksWhenItsTimerFiresThoughTheScriptHasOnlyWaited)
{
    static bool hasAsked;
    hasAsked = false;
    ESHFT.defineMethod(global(), "wait", [](auto...) {
        std::this_thread::sleep_for(std::chrono::milliseconds{30});
        return true;
    });
    // The callback notes that it was asked and returns false, so the script goes on. The 30 waits
    // last 900 ms by the clock but use hardly any processor time, against a limit of 20 ms.
    js().JSContextGroupSetExecutionTimeLimit(
        engineGroup(), 0.02,
        [](JSContextRef, void*) {
            hasAsked = true;
            return false;
        },
        nullptr);
    run("for (i = 0; i < 30; ++i) wait()");
    watchScripts(engineGroup());
    EXPECT_TRUE(hasAsked);
}

TEST_F(LimitsTest, AScriptThatEatsMemoryIsStoppedAndTheEntryStays)
{
    // The time limit is set high so that memory runs out first. The script keeps each array in a
    // list, so collecting garbage can't help it.
    setLimits(20000, 64);
    ScriptObject event = ESHFT.newScopeObject(context(), 0);
    // Called directly because the event is needed afterwards: the run reports failure, yet
    // bRetCode must not have turned false, which would refuse the user's entry.
    EXPECT_FALSE(ESHFT.runScript(document, nullptr,
        "for (all = []; ; ) all.push(new Array(1e4).fill(1))", event, nullptr, true, true));
    EXPECT_TRUE(ASExtra.getCabBool(cabinetOf(event), "bRetCode", true));
    EXPECT_THAT(stopReason(), HasSubstr("memory"));
}

}
}
