#include "pellumo/script/engine.h"

#include "pellumo/core/atoms.h"
#include "pellumo/script/script.h"
#include "pellumo/testing/host_test.h"

namespace pellumo::script {
namespace {

// The engine knows a document by its handle alone.
struct ScriptTest : HostTest {
    PDDoc document = reinterpret_cast<PDDoc>(this);
    ~ScriptTest() override { ESHFT.resetDocObjects(document, nullptr); }

    ScriptContext context() { return ESHFT.getObjectContext(ESHFT.getDocObject(document)); }
    std::string run(const std::string& script)
    {
        JSValueRef result = evaluate(context(), script);
        return result ? toText(context(), result) : "threw " + pendingException();
    }
};

TEST_F(ScriptTest, LoadsTheEngineForTheFirstScript)
{
    EXPECT_FALSE(isEngineLoaded());
    ESHFT.clearPendingException();
    EXPECT_FALSE(isEngineLoaded());
    EXPECT_EQ(run("6 * 7"), "42");
}

TEST_F(ScriptTest, ErrorsOfScriptsArePendingUntilCleared)
{
    EXPECT_EQ(
        run("let x = 1; nothing.there"), "threw ReferenceError: Can't find variable: nothing");
    EXPECT_EQ(run("("), "threw SyntaxError: Unexpected end of script");
    ESHFT.clearPendingException();
    EXPECT_EQ(pendingException(), "");
    EXPECT_EQ(run("x"), "1") << "what stood before the error holds";
}

TEST_F(ScriptTest, EachDocumentHasItsOwnScope)
{
    run("shared = 'mine'");
    PDDoc other = reinterpret_cast<PDDoc>(&document);
    EXPECT_NE(ESHFT.getDocObject(document), ESHFT.getDocObject(other));
    EXPECT_EQ(toText(context(),
                  evaluate(ESHFT.getObjectContext(ESHFT.getDocObject(other)), "typeof shared")),
        "undefined");
    EXPECT_EQ(run("this.shared"), "mine");
    ESHFT.resetDocObjects(document, nullptr);
    EXPECT_EQ(run("typeof shared"), "undefined");
    ESHFT.resetDocObjects(other, nullptr);
}

TEST_F(ScriptTest, ScriptsSeeTheInnermostEvent)
{
    ESHFT.enterContext(context());
    const auto begin = [&](const char* name) {
        ScriptObject event = ESHFT.newScopeObject(context(), 0);
        setProperty(context(), objectOf(event), "name", newText(context(), name));
        ESHFT.setContextEvent(event, ESHFT.getDocObject(document));
        ESHFT.setPropertyFlag(event, "name", true);
        EXPECT_TRUE(ESHFT.getPrivateData(event, "Event"));
        EXPECT_FALSE(ESHFT.getPrivateData(event, "else"));
        ESHFT.releaseScopeObject(event);
    };
    begin("outer");
    begin("inner");
    EXPECT_EQ(run("event.name = 'changed'; event.name + (event.target === this)"), "innertrue");
    ESHFT.clearPendingException();
    EXPECT_EQ(run("event.name"), "outer");
    ESHFT.clearPendingException();
    EXPECT_EQ(run("typeof event"), "undefined");
    ESHFT.exitContext(context());
}

TEST_F(ScriptTest, AResetDuringAScriptWaitsForItsEnd)
{
    ScriptContext running = context();
    ESHFT.enterContext(running);
    ESHFT.resetDocObjects(document, nullptr);
    EXPECT_EQ(toText(running, evaluate(running, "1 + 1")), "2");
    ESHFT.exitContext(running);
}

TEST_F(ScriptTest, ErrorsOfTheHostPassBehindTheEngine)
{
    JSObjectRef fail = newFunction(context(), [](ScriptContext, auto arguments) -> JSValueRef {
        raiseError(static_cast<std::int32_t>(arguments.size()));
    });
    setProperty(context(), objectOf(ESHFT.getDocObject(document)), "fail", fail);
    EXPECT_EQ(catchError([&] { run("fail(1, 2, 3); reached = true"); }), 3);
    EXPECT_EQ(run("typeof reached"), "undefined");
}

}
}
