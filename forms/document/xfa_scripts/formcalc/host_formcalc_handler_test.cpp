/*
 * Tests FormCalc in an open document: that it needs no JavaScript engine, where errors and thrown
 * text end up, and which addresses it reaches and when the person is asked. The web tests run
 * against a local server that records its requests, so they check what was really sent as well as
 * what the script got back.
 */
#include "forms/document/xfa_scripts/testing.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "pellumo/script/engine_library.h"
#include "pellumo/testing/web_server.h"

using namespace XFATesting;
using namespace testing;

using HostFormCalc = XFAScriptTest;

// First, while the process has run no JavaScript.
TEST_F(HostFormCalc, CalculatingLoadsNoOtherEngine)
{
    const bool wasLoaded = pellumo::script::isEngineLoaded();
    openXFA(fieldOf("a") + fieldOf("b", calculation("a * 2")), "<a>4</a>");
    // With calculations off, b keeps the 8 it got from 4 * 2 although a is now 5. Once they are on
    // again, the change to 6 gives 12.
    formCalc("xfa.host.calculationsEnabled = 0  a = 5");
    EXPECT_EQ(form->value("b"), "8");
    formCalc("xfa.host.calculationsEnabled = 1  a = 6");
    EXPECT_EQ(form->value("b"), "12");
    EXPECT_EQ(pellumo::script::isEngineLoaded(), wasLoaded);
}

TEST_F(HostFormCalc, ErrorsGoToTheConsoleOrToTheModelAndWhatIsThrownToThePerson)
{
    openXFA(fieldOf("a"), {}, "3.3");
    // The form opened as 3.3 gets the error in its model, while the one opened by default has it
    // printed to the console and keeps none.
    EXPECT_EQ(formCalc("1 / 0"), "error 29459");
    EXPECT_THAT(form->takeErrors(), ElementsAre(XFAError::scriptFailed));
    openXFA(fieldOf("a"));
    EXPECT_THAT(formCalc("1 / 0"), StartsWith("FormCalc Script Failed\n"));
    EXPECT_THAT(form->takeErrors(), IsEmpty());

    // In FormCalc a doubled quote stands for one. The text would close a string and a call in
    // JavaScript if it were not escaped; a single alert that shows all of it proves that it stayed
    // text.
    formCalc(R"(Throw("a""});app.alert(1);//\u005c\u000a\u2028ä"))");
    EXPECT_THAT(alerts, ElementsAre(HasSubstr("a\"});app.alert(1);//\\\n\u2028ä")));
}

TEST_F(HostFormCalc, ReachesTheWebWithLeaveAndNoFile)
{
    const pellumo::WebServer server;
    server.write("a.txt", "Zoë");
    openXFA(fieldOf("a"));
    const auto quoted = [](const std::string& text) { return '"' + text + '"'; };
    const std::string url = quoted(server.url("/file/a.txt"));

    const std::string file = (server.folder / "a.txt").string();
    for (const std::string& name : {file, "file:" + file, "FILE://" + file, "ftp://h" + file})
        for (const std::string& call :
            {"Get(" + quoted(name), "Put(" + quoted(name) + ", 1", "Post(" + quoted(name) + ", 1"})
            EXPECT_THAT(formCalc(call + ")"), HasSubstr("not allowed: " + name)) << call;
    EXPECT_THAT(alerts, IsEmpty());

    EXPECT_EQ(formCalc("Get(" + url + ")"), "Zoë");
    // The same name in other encodings: 0xEB is ë in Latin-1, and 0xAE is Ž in Latin-2.
    server.write("latin.txt", "Zo\xEB");
    server.write("a.latin2", "\xAEofie");
    EXPECT_EQ(formCalc("Get(" + quoted(server.url("/file/latin.txt")) + ")"), "Zoë");
    EXPECT_EQ(formCalc("Get(" + quoted(server.url("/file/a.latin2")) + ")"), "Žofie");
    EXPECT_THAT(formCalc("Get(" + quoted(server.url("/status/404")) + ")"), HasSubstr("(404)"));
    // The é must leave as the single byte 0xE9, as the encoding asks, and not as two bytes of
    // UTF-8.
    formCalc("Put(" + url + ", \"é\", \"ISO-8859-1\")");
    EXPECT_THAT(server.lastRequest(), AllOf(StartsWith("PUT "), EndsWith("\n\n\xE9")));
    EXPECT_THAT(formCalc("Put(" + quoted(server.url("/status/500")) + ", 1)"), HasSubstr("(500)"));
    EXPECT_THAT(formCalc("Post(" + quoted(server.url("/status/500")) + ", 1)"), HasSubstr("(500)"));
    // The script gives the headers last, whereas post takes them second. They may be separated by
    // a line feed or a carriage return; Host and Sec-A are dropped whatever their case, and X-Own
    // is sent.
    EXPECT_EQ(formCalc("Post(" + url
                  + R"(, "x=1", "text/plain", "UTF-8", "hOst: evil\u000aX-Own:1\u000dSec-A: b"))"),
        "Zoë");
    EXPECT_THAT(server.lastRequest(),
        AllOf(StartsWith("POST "), HasSubstr("X-Own: 1\n"), HasSubstr("text/plain; charset=UTF-8"),
            Not(HasSubstr("evil")), Not(HasSubstr("Sec-")), EndsWith("x=1")));
    // All the requests to the server so far have led to one alert, so the leave holds for the
    // later ones.
    EXPECT_EQ(alerts.size(), 1U);

    // A body goes on to another origin only with leave.
    button = 2;
    // Only the first Post reaches the server, which redirects it to another host name and so to
    // another origin. The Get to that origin and the Post with a malformed header fail before
    // anything is sent, hence one more request in all.
    const int requests = server.requestCount();
    const std::string elsewhere = server.url("/file/a.txt", "localhost");
    EXPECT_THAT(formCalc("Post(" + quoted(server.url("/redirect/307/" + elsewhere)) + ", 1)"),
        HasSubstr("Failed"));
    EXPECT_THAT(formCalc("Get(" + quoted(elsewhere) + ")"), HasSubstr("Failed"));
    EXPECT_THAT(formCalc("Post(" + url + R"(, 1, "", "", "Host;"))"), HasSubstr("Failed"));
    EXPECT_EQ(server.requestCount(), requests + 1);
}
