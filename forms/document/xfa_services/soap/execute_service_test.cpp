/*
 * Presses a form's execute buttons against a local test server, then checks the request, the
 * fields, and the alerts and dialogs shown. The WebService fixture writes the answers, openWith
 * builds a form whose listeners note each event in the field "heard", and call presses a button
 * and returns those notes. Requests and dialogs add up over several openings within a test, so
 * later counts include earlier calls.
 */
#include "forms/document/xfa_services/soap/soap_model.h"
#include "forms/document/xfa_services/testing.h"
#include "forms/xfa/config/connections/effective_policy.h"
#include "pellumo/view/view.h"

using namespace XFATesting;
using namespace testing;

namespace {

// The usage "export" becomes "exportOnly": such a binding only sends, and "import" only receives.
std::string connect(const std::string& usage, const std::string& reference)
{
    return "<connect connection='ws' usage='" + usage + "Only' ref='" + reference + "'/>";
}

std::string envelopeOf(const std::string& body, const std::string& header = {})
{
    return std::string("<e:Envelope xmlns:e='") + soapEnvelopeNamespace + "'><e:Header>" + header
        + "</e:Header><e:Body>" + body + "</e:Body></e:Envelope>";
}

// The CDATA section shows that a fault string is read from such a node too, with its < and > kept.
const std::string fault = envelopeOf("<e:Fault><faultcode>e:Client</faultcode>"
                                     "<faultstring><![CDATA[No <such>]]></faultstring></e:Fault>");

// Nesting builds a policy tree: the nested text lands in the inner wsp:Policy. The prefixes sp and
// wsp are declared by connectionTo.
std::string assertion(const std::string& name, const std::string& nested = {})
{
    return "<sp:" + name + "><wsp:Policy>" + nested + "</wsp:Policy></sp:" + name + ">";
}

const std::string plainToken = assertion("SupportingTokens", assertion("UsernameToken"));

struct WebService : XFAWebTest {
    WebService()
    {
        // The outer element is called anyName although the form binds to Body.out, so that name
        // must not matter. Three items meet a form with two rows, which tells a plain call from a
        // remerge.
        server.write("sum",
            envelopeOf("<r:anyName xmlns:r='urn:r'><sum>Zoë</sum><item><n>7</n></item>"
                       "<item><n>8</n></item><item><n>9</n></item></r:anyName>",
                "<ticket>T</ticket>"));
        server.write("fault", fault);
    }

    // The blank and the line break around urn:add are deliberate: the header must show the action
    // trimmed.
    std::string connectionTo(const std::string& path, const std::string& policy = {}) const
    {
        return std::string("<wsdlConnection name='ws' dataDescription='in' xmlns:wsp='")
            + wsPolicyNamespace + "' xmlns:sp='" + wsSecurityPolicyNamespace
            + "'><operation>add</operation><soapAction> urn:add\n</soapAction><soapAddress>"
            + server.url(path) + "</soapAddress>"
            + (policy.empty() ? ""
                              : "<effectiveInputPolicy><wsp:Policy>" + policy
                        + "</wsp:Policy></effectiveInputPolicy>")
            + "</wsdlConnection>";
    }

    // Before a request "heard" gains "<", after it ">" with the fault's code and string. One good
    // call thus reads "<>", and a call within a call "<<>>". The second argument is script added
    // to the preExecute listener.
    void openWith(const std::string& connections, const std::string& before = {})
    {
        const auto listener = [](const std::string& activity, const std::string& script) {
            return "<event activity='" + activity + "' ref='$connectionSet.ws'>"
                + javaScript(script) + "</event>";
        };
        const std::string content = listener("preExecute", "heard.rawValue += '<';" + before)
            + listener("postExecute",
                "heard.rawValue += '>' + xfa.event.soapFaultCode + xfa.event.soapFaultString")
            + rowsOf(connect("export", "Body.add.term[*]") + connect("import", "Body.out.item[*]")
                + fieldOf("n", connect("export", "$.n") + connect("import", "$.n")))
            + fieldOf("sum", connect("import", "Body.out.sum"))
            + fieldOf("ticket", connect("import", "Header.ticket"))
            + fieldOf("heard", unbound + "<value><text>:</text></value>")
            + buttonOf("call", "<execute connection='ws'/>")
            + buttonOf("remerge", "<execute connection='ws' executeType='remerge'/>");
        // The description gives the request its shape: term may repeat without limit, so two rows
        // make two terms.
        std::string xml = Form::packetsOf(content, "<Row><n>1</n></Row><Row><n>2</n></Row>",
            {.description = std::string("<ws><s:Body xmlns:s='") + soapEnvelopeNamespace
                    + "'><add xmlns='urn:q'><term dd:maxOccur='-1'><n/></term></add></s:Body></ws>",
                .packets
                = "<connectionSet xmlns='http://www.xfa.org/schema/xfa-connection-set/2.8/'>"
                    + connections + "</connectionSet>"})
                              .xml;
        // 19 is the length of "<dd:dataDescription", so the name goes in right behind the tag's
        // name. It is the "in" that connectionTo refers to.
        xml.insert(xml.find("<dd:dataDescription") + 19, " dd:name='in'");
        openPackets({xml});
    }

    // What the events have told, since it was last asked for.
    std::string call(const std::string& name = "call")
    {
        press(name);
        // The data of a call is there for its scripts only and must not get into the saved form.
        EXPECT_THAT(form->save(), Not(HasSubstr("<connectionData")));
        const std::string heard = form->value("heard");
        // Typing ":" starts the next call afresh; the colon itself is cut from the result, so
        // ":<>" is returned as "<>".
        form->type("heard", ":");
        return heard.substr(1);
    }

    std::string inRequest(const std::string& path) const
    {
        server.write("in.xml", server.lastBody());
        const std::string text = server.run("xmllint --xpath \"" + path + "\" in.xml").output;
        // Cuts off the newline that xmllint puts after its result.
        return text.substr(0, text.size() - 1);
    }
};

// Requests are written indented, so white space stands between the terms, and normalize-space
// makes "1 2" of them.
const std::string terms = "normalize-space(/*/*[local-name()='Body']/*[namespace-uri()='urn:q'])";

}

TEST_F(WebService, GetsTheFormsValuesAndGivesItsOwn)
{
    openWith(connectionTo("/file/sum"));
    EXPECT_EQ(call(), "<>");
    EXPECT_THAT(server.lastRequest(),
        AllOf(HasSubstr("SOAPAction: \"urn:add\"\n"), HasSubstr("text/xml; charset=utf-8\n")));
    EXPECT_EQ(inRequest(terms), "1 2");
    // A plain call fills the rows that exist: 7 and 8 arrive, and the 9 finds no row.
    EXPECT_EQ(form->data(), "(Row(n=7) Row(n=8) sum=Zoë ticket=T)");

    // A remerge sends the 7 and 8 just received, and its answer adds a third row for the 9.
    press("remerge");
    EXPECT_EQ(inRequest(terms), "7 8");
    EXPECT_EQ(form->value("Row[2].n"), "9");
    EXPECT_THAT(form->save(), Not(HasSubstr("<connectionData")));
    // Two requests went out, but the person was asked only once.
    EXPECT_THAT(questions, SizeIs(1));
    EXPECT_THAT(alerts, IsEmpty());
    EXPECT_THAT(console, IsEmpty());
}

TEST_F(WebService, ACallWithoutADataDescriptionHasAnEmptyBody)
{
    std::string connection = connectionTo("/file/sum");
    // No data description is called "other", so there is nothing to shape a request from; the
    // answer is still taken in.
    openWith(connection.replace(connection.find("'in'"), 4, "'other'"));
    EXPECT_EQ(call(), "<>");
    EXPECT_EQ(
        inRequest("count(/*/*[local-name()='Body' and namespace-uri()=namespace-uri(..)])"), "1");
    EXPECT_EQ(form->value("sum"), "Zoë");
}

TEST_F(WebService, WhatIsNoGoodAnswerChangesNoField)
{
    server.write("page", "<html><Body><out><sum>1</sum></out></Body></html>");
    server.write("text", "Sorry");
    // The answer refers to an external entity, so all of it is turned down, not just the
    // reference.
    server.write("entity",
        "<!DOCTYPE a [<!ENTITY x SYSTEM '/etc/passwd'>]>"
            + envelopeOf("<out><other>&x;</other></out>"));
    std::string starts, ends;
    // Well formed, but nested 20000 elements deep, which must end in a report and not in a crash.
    for (int depth = 0; depth < 20000; ++depth)
        starts += "<a>", ends += "</a>";
    server.write("deep", envelopeOf(starts + ends));
    // Each row holds the path, what the events tell, and whether an alert appears. A fault reads
    // the same with a failing status as with a good one, while a good message with a failing
    // status is an error. The empty 204 is no error.
    for (const auto& [path, heard, isReported] :
        std::initializer_list<std::tuple<const char*, const char*, bool>>{
            {"/failing/fault", "<>e:ClientNo <such>", true},
            {"/file/fault", "<>e:ClientNo <such>", true},
            {"/file/page", "<>", true},
            {"/file/text", "<>", true},
            {"/file/entity", "<>", true},
            {"/file/deep", "<>", true},
            {"/failing/sum", "<>", true},
            {"/status/404", "<>", true},
            {"/status/204", "<>", false},
            {"/hangup", "<>", true},
        }) {
        alerts.clear();
        openWith(connectionTo(path));
        const std::string before = form->data();
        EXPECT_EQ(call(), heard) << path;
        EXPECT_EQ(form->data(), before) << path;
        // The flag counts as 0 or 1, so a reported failure must give exactly one alert.
        EXPECT_EQ(alerts.size(), isReported) << path;
        if (std::string(path).ends_with("/fault")) {
            EXPECT_THAT(alerts, ElementsAre(HasSubstr("No <such>")));
        }
    }
}

TEST_F(WebService, AScriptMayChangeOrCancelTheRequestButNotRedirectIt)
{
    // The script changes the first term of the request alone, so "x<y 2" is sent. The new address
    // has no effect, as this server still gets the request.
    openWith(connectionTo("/file/sum"),
        "xfa.datasets.connectionData.ws.Body.add.term.n.value = 'x<y';"
        "xfa.connectionSet.ws.soapAddress.value = 'http://elsewhere.invalid/';");
    call();
    EXPECT_EQ(inRequest(terms), "x<y 2");

    openWith(connectionTo("/file/sum"), "xfa.event.cancelAction = true");
    // Cancelling still brings the postExecute event, but the count stays at the one request made
    // before.
    EXPECT_EQ(call(), "<>");
    EXPECT_EQ(server.requestCount(), 1);

    std::string injecting = connectionTo("/file/sum");
    // The references turn into a real CR and LF when the form is parsed. They stand inside the
    // action, where trimming does not reach them, so the call ends in an alert with nothing sent.
    injecting.insert(injecting.find(":add"), "\"&#13;&#10;X-More: \"");
    alerts.clear();
    openWith(injecting);
    call();
    EXPECT_THAT(alerts, SizeIs(1));
    EXPECT_EQ(server.requestCount(), 1);
}

TEST_F(WebService, CallsWithinCallsAndOfOneNameKeepApart)
{
    // Only the outer call sees ":<"; the inner one sees ":<<" and so does not call again.
    openWith(connectionTo("/file/sum"),
        "if (heard.rawValue == ':<') xfa.connectionSet.ws.execute(false)");
    EXPECT_EQ(call(), "<<>>");
    EXPECT_EQ(server.requestCount(), 2);
    EXPECT_EQ(inRequest(terms), "1 2") << "the outer request was made before the inner answer";

    openWith(connectionTo("/file/sum") + connectionTo("/file/fault"));
    call();
    // Both connections are called "ws", so one press runs both in order: two requests more than
    // before, the last to the second path.
    EXPECT_EQ(server.requestCount(), 4);
    EXPECT_THAT(server.lastRequest(), StartsWith("POST /file/fault"));
}

TEST_F(WebService, ADocumentThatHasClosedCallsNoMore)
{
    // In the first round the script's message closes the document, and nothing is sent. In the
    // second the question for leave does: the first request still goes out, but the second
    // connection is not called.
    for (const int requests : {0, 1}) {
        openWith(connectionTo("/file/sum") + connectionTo("/file/sum"), "xfa.host.messageBox('')");
        // At the script's message, or at the question for leave.
        pellumo::ui::person().answerAlert = [&](const pellumo::ui::Alert& alert) {
            if ((alert.purpose == alert.asksLeave) == requests
                && !pellumo::view::isViewDocDead(view))
                pellumo::view::closeDoc(view);
            return pellumo::ui::AlertAnswer{1, false};
        };
        press("call");
        EXPECT_EQ(server.requestCount(), requests);
    }
}

TEST_F(WebService, TheLoginNamesTheServerThatGetsThePassword)
{
    // What follows the # only looks like a host; the dialog must name the address that the request
    // goes to.
    openWith(connectionTo("#@bank.example", plainToken));
    call();
    EXPECT_THAT(dialogs, ElementsAre(AllOf(HasSubstr("127.0.0.1"), Not(HasSubstr("bank")))));
}

TEST_F(WebService, APasswordIsKeptOnceItHasWorked)
{
    const std::string token = "concat(//*[local-name()='Username'], //*[local-name()='Password'])";
    server.write("service", fault);
    openWith(connectionTo("/file/service", plainToken));
    password = "wrong";
    call();
    EXPECT_THAT(dialogs, ElementsAre(AllOf(HasSubstr("127.0.0.1"), HasSubstr("add"))));

    // From here the service gives the good answer. The wrong password was not kept, so the person
    // is asked again; without one, the request carries no login.
    server.write("service", server.read("sum"));
    password.clear();
    call();
    EXPECT_EQ(inRequest(token), "");

    password = "<sé&same>";
    call();
    // A new opening reuses the password that worked, so there are three dialogs: for the wrong,
    // the empty and the good one.
    openWith(connectionTo("/file/service", plainToken));
    call();
    EXPECT_EQ(inRequest(token), "ann<sé&same>");
    EXPECT_THAT(dialogs, SizeIs(3));
    EXPECT_THAT(form->save(), Not(HasSubstr("same")));

    // The same address without a token policy gets no login, though one is kept.
    openWith(connectionTo("/file/service"));
    call();
    EXPECT_EQ(inRequest(token), "");
}

TEST_F(WebService, NoPasswordIsAskedForThatCouldNotBeSent)
{
    password = "secret";
    const std::string https
        = assertion("TransportBinding", assertion("TransportToken", assertion("HttpsToken")));
    // The first policy demands HTTPS for an address without it, the second a hashed password. Both
    // must fail before the person types anything.
    for (const std::string& policy :
        {https + plainToken,
            assertion("SupportingTokens", assertion("UsernameToken", assertion("HashPassword")))}) {
        openWith(connectionTo("/file/sum", policy));
        call();
    }
    // Here the person refuses leave, which makes the third alert, again without a dialog.
    button = 2;
    openWith(connectionTo("/file/sum", plainToken));
    call();
    EXPECT_THAT(alerts, SizeIs(3));
    EXPECT_THAT(dialogs, IsEmpty());
    EXPECT_EQ(server.requestCount(), 0);

    button = 1;
    // The demand for HTTPS alone, with no password to send, does not stop the call.
    openWith(connectionTo("/file/sum", https));
    call();
    EXPECT_EQ(server.requestCount(), 1);

    // A script that has put in a Header of its own takes the place of the login, so no dialog
    // appears.
    openWith(connectionTo("/file/sum", plainToken),
        "xfa.datasets.connectionData.ws.loadXML('<Header><own>1</own></Header>', false, false)");
    call();
    EXPECT_EQ(inRequest("string(//own)"), "1");
    EXPECT_THAT(dialogs, IsEmpty());
}

TEST_F(WebService, AnEventGoesToTheFormsServerWhichMayWantALogin)
{
    openXFA(fieldOf("a") + buttonOf("go", "<script runAt='server'>a = 2</script>"), "<a>Zoë</a>");
    // The script is meant for the server and only client scripts run here, so the event has to be
    // sent. Without a server URL that ends in the alert.
    form->model().settings.runScripts = XFARunScripts::client;
    press("go");
    EXPECT_THAT(alerts, ElementsAre(HasSubstr("could not be reached")));

    server.write("answer", xdpWith(datasetsOf("<form><a>Noël</a></form>")));
    context->serverURL = xqString(server.url("/login/answer"));
    password = "sésame";
    press("go");
    EXPECT_THAT(server.lastBody(), AllOf(HasSubstr("Zoë"), HasSubstr("<execEvent")));
    // The value is the one in the server's answer, not the 2 that the script would set.
    EXPECT_EQ(form->value("a"), "Noël");
}
