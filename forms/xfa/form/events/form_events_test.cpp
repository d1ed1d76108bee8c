/*
 * Builds small forms from XML text, fires events at them and compares what their scripts log with
 * the order expected. Most scripts write the event's name and the object that heard it, so one
 * list shows who ran, how often and when. The first tests cover the walks at opening, the focus
 * and submission; the next ones cover failing actions, endless events, a form removed from its
 * document and scripts run by a server. The last two sign and encrypt data through buttons. Taking
 * the log or the errors empties them, so each check sees only what happened since the one before.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/form/events/security_dispatchers.h"
#include "forms/xfa/form/testing.h"
#include "forms/xfa/security/testing.h"

#include <gmock/gmock.h>

using namespace XFATesting;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

// Puts the action into a click event of a field that has no data of its own, so that a button adds
// nothing to the data being compared.
std::string buttonOf(const std::string& name, const std::string& action)
{
    return fieldOf(name, unbound + "<event activity='click'>" + action + "</event>");
}

// Makes an event listen to the form instead of the element that contains it.
const std::string onForm = "ref='$form'";

}

TEST(XFAFormEvents, OpeningRunsEachScriptOnceAndInOrder)
{
    // Each container's "initialize" comes after those of its content, and the whole pass is over
    // before the first "indexChange". The field "f" listens to both events too, but hears only the
    // first.
    const std::string both = logs("initialize") + logs("indexChange");
    Form form(both + logs("ready", onForm)
        + fieldOf("first", on("initialize", "T._Row.addInstance(1)"))
        + subformOf("T", both + rowsOf(logs("initialize"))) + fieldOf("f", both));
    // The script of "first" adds the row while the walk has yet to reach T. The row is initialized
    // at once, and the walk then passes over it: "initialize Row" stands here one time, ahead of
    // T.
    const Log opening{"initialize Row", "initialize T", "initialize f", "initialize form",
        "indexChange T", "indexChange form"};
    Log log = form.takeLog();
    ASSERT_EQ(log.back(), "ready form");
    log.pop_back();
    EXPECT_EQ(log, opening);

    // The new form's own script asks in vain, and the old one's walk ends.
    Form merging(fieldOf("a", on("initialize", "$form.remerge()"))
        + fieldOf("b", logs("initialize")) + logs("docReady", "ref='$host'")
        + logs("preSave", onForm));
    // One event goes to the host and one to the form model; both are heard through the "ref" of
    // events that stand in the form.
    merging.model().executeEvent("docReady", merging.host.get());
    merging.model().executeEvent("preSave", &merging.model());
    // The form is built twice, but "b" logs once: the first walk stops at "a", where the remerge
    // was asked for, and only the second gets as far as "b".
    EXPECT_THAT(merging.takeLog(), ElementsAre("initialize b", "docReady form", "preSave form"));
}

TEST(XFAFormEvents, TheFocusLeavesAndEntersWhatIsAround)
{
    const std::string heard = logs("enter") + logs("exit") + logs("click");
    Form form(heard
        + subformOf("A",
            heard + "<validate><script>0</script></validate>"
                + subformOf("B", heard + fieldOf("x", heard)))
        + "<exclGroup name='G'><validate nullTest='error'/>" + heard + fieldOf("y", heard)
        + "</exclGroup>" + "<field name='shut' access='protected'>" + heard + "</field>"
        + fieldOf(
            "again", logs("click") + on("click", "$.execEvent(\"CLICK\") $.execEvent(\"click\")"))
        + logs("change", "listen='refAndDescendents'"));
    // Empties the log first, so that the result holds only what this move of the focus caused. The
    // field's own "enter" is fired separately, after the containers around it have heard theirs.
    const auto focus = [&](const char* field) {
        form.takeLog();
        form.model().setFocusField(&form.field(field));
        form.fire("enter", field);
        return form.takeLog();
    };
    EXPECT_THAT(focus("A.B.x"), ElementsAre("enter form", "enter A", "enter B", "enter x"));
    // Containers are left from the inside out and entered from the outside in. The form holds both
    // fields, so it hears neither event. The validation script of A runs once A has been left.
    EXPECT_THAT(focus("G.y"), ElementsAre("exit B", "exit A", "script A", "enter G", "enter y"));
    EXPECT_THAT(focus("again"), ElementsAre("exit G")); // who passes by may come back to it
    // Brings the focus back into G.y, which the removal at the end relies on, and clears the log
    // for the clicks.
    focus("G.y");
    // The click on G.y is heard by its group first and then by the field; the protected field
    // hears nothing; the click on G reaches the group alone.
    for (const char* target : {"G.y", "shut", "G"})
        form.fire("click", target);
    // The script asks for "CLICK", which is not the activity's spelling, and for the very event it
    // is running in. Neither leads to a second "click again".
    form.field("again").execEvent("click");
    // The form hears a change in a field two levels down because its event listens to descendants
    // as well.
    form.fire("change", "A.B.x");
    EXPECT_THAT(
        form.takeLog(), ElementsAre("click G", "click y", "click G", "click again", "change form"));
    // A field that leaves the form must not stay behind as the focus field.
    form.at("G.y").remove();
    EXPECT_FALSE(form.model().getFocusField());
}

TEST(XFAFormEvents, ASubmissionIsAnnouncedValidatedAndCanBeCancelled)
{
    Form form(fieldOf("a", "<validate nullTest='error'/>") + logs("postSubmit", onForm)
        + on("preSubmit",
            "if (a == \"stop\") then $event.cancelAction = 1 elseif (a == \"merge\") then "
            "$form.remerge() endif",
            onForm)
        + buttonOf(
            "go", "<submit target='u' xdpContent='datasets' embedPDF='1' textEncoding='UTF-16'/>")
        + buttonOf("safe",
            "<submit><encrypt><certificate>QUJD</certificate></encrypt><signData/><encryptData/></"
            "submit>"));
    const auto click = [&](const char* text) {
        form.type("a", text);
        form.takeLog();
        form.model().executeEvent("click", &form.at("go"));
        return form.takeLog();
    };
    // An empty "a" breaks its null test, so nothing is submitted, yet "postSubmit" is still heard.
    // The same holds when a script cancels the submission, as with "stop" below.
    EXPECT_THAT(click(""), ElementsAre("null a", "postSubmit form"));
    EXPECT_THAT(form.takeErrors(), ElementsAre(XFAError::notSubmitted));
    EXPECT_THAT(click("stop"), ElementsAre("postSubmit form"));
    // The remerge replaces the form's nodes in the middle of the submission, which must still go
    // out with the button's settings.
    EXPECT_THAT(click("merge"), ElementsAre("submit u datasets pdf", "postSubmit form"));

    form.onSubmit = [&](const XFASubmitRequest& request) {
        // Assigning the list drops what was logged before, so the log starts with the certificate.
        // The dispatchers follow in the order of their elements.
        form.log = {request.certificate.c_str()};
        for (const auto& dispatcher : request.securityDispatchers)
            form.log.push_back(dispatcher->getActivityName().c_str());
    };
    form.type("a", "x");
    form.fire("click", "safe");
    EXPECT_THAT(form.takeLog(), ElementsAre("QUJD", "signData", "encryptData", "postSubmit form"));

    // The changed target has to show up in the next submission, which goes to "v" and no longer to
    // "u".
    EXPECT_EQ(form.run("go.#event.submit.target = \"v\""), "v");
    form.model().settings.serverTarget = "server";
    form.onSubmit = [](const XFASubmitRequest& request) {
        EXPECT_EQ(request.textEncoding, "utf-16");
        ThrowEngineError(XFAError::untrustedAddress);
    };
    // With a server set, the "preSubmit" event travels as a packet, and the submission carries
    // that packet along with the data. Since the handler throws, no "postSubmit" follows, and the
    // error is reported instead of leaving executeEvent.
    EXPECT_THAT(click("x"),
        ElementsAre("<execEvent context='$form' activity='preSubmit'/>",
            "submit v datasets execEvent pdf"));
    EXPECT_THAT(form.takeErrors(), ElementsAre(XFAError::untrustedAddress));
    // The packet exists only for the length of the request, even when that ends in an exception.
    EXPECT_THAT(form.save(), Not(HasSubstr("execEvent")));
}

TEST(XFAFormEvents, AnActionThatFailsCostsItselfAlone)
{
    // The first two actions fail through the handlers set below, the third by itself because no
    // encrypted data has its target's name.
    for (const char* action : {"<submit/>", "<execute connection='ws'/>",
             "<encryptData operation='decrypt' target='gone'/>"}) {
        Form form(Form::packetsOf(
            fieldOf("a", std::string("<event activity='initialize'>") + action + "</event>")
            + fieldOf("b", logs("initialize") + calculation("2"))));
        // The handlers have to be in place before the form opens, as the actions run in its
        // "initialize" events.
        form.onExecute = [] { ThrowEngineError(XFAError::untrustedAddress); };
        form.onSubmit = [](const XFASubmitRequest&) { ThrowEngineError(XFAError::notSubmitted); };
        form.open();
        // The failure in "a" must stop neither the walk, which goes on to "b", nor the
        // calculations after it, and must be reported exactly once.
        EXPECT_EQ(form.value("b"), "2") << action;
        EXPECT_THAT(form.takeLog(), testing::Contains("initialize b")) << action;
        EXPECT_EQ(form.takeErrors().size(), 1) << action;
    }
}

TEST(XFAFormEvents, EventsThatCauseEachOtherEnd)
{
    // In the first form a submission announces itself and so starts the next one. In the second
    // each script asks twice: if the error ended only the innermost call, the second requests
    // would double the work at every level, up to the limit of 100 on nesting.
    for (const std::string& endless :
        {"<event activity='preSubmit' " + onForm + "><submit/></event>",
            on("preSubmit", "$.execEvent(\"preSubmit\") $.execEvent(\"preSubmit\")")
                + on("preSubmit", "$.execEvent(\"preSubmit\")", onForm)}) {
        const Form form(endless + fieldOf("a", calculation("1")));
        EXPECT_EQ(errorOf([&] { form.model().executeEvent("preSubmit", &form.model()); }),
            EngineError::internal);
        // Checks that the limits count back down while the error passes through, so the form still
        // works afterwards: 1 + 1 gives "2".
        EXPECT_EQ(form.run("a + 1"), "2");
    }
}

TEST(XFAFormEvents, NothingRunsInAFormThatAScriptHasTakenOutOfItsDocument)
{
    const std::string leave = "xfa.nodes.remove(Ref($form))";
    const std::string submit = "<event activity='initialize'><submit/></event>";
    // The form is removed by a script of its own at three moments: while it initializes, when a
    // submission is announced, and while that submission is validated.
    for (const std::string& content : {
             on("initialize", leave) + logs("initialize") + submit,
             submit + on("preSubmit", leave, onForm),
             submit + "<validate><script>" + leave + "</script></validate>",
         }) {
        Form form(Form::packetsOf(content));
        // Keeps the form alive after its document has let go of it, so that it can still be asked.
        const XFAFormModel model = &form.model();
        errorOf([&] { model->doMerge({}); });
        EXPECT_FALSE(model->getAppModel());
        // Neither the later "initialize" script nor the submission may leave a trace.
        EXPECT_THAT(form.takeLog(), IsEmpty()) << content;
    }
}

TEST(XFAFormEvents, TheServerRunsWhatIsMeantForIt)
{
    const std::string content = fieldOf("a", "<ui><choiceList/></ui>" + logs("initialize"))
        + buttonOf("go", "<script runAt='server'>a = a + 1</script>")
        + buttonOf("call", "<execute connection='ws' runAt='both'/>");
    Form form(content, "<a>1</a>", {.packets = "<formState><state ref='nobody'/></formState>"});
    EXPECT_THAT(form.takeErrors(), ElementsAre(XFAError::stateWithoutObject));
    form.server = [&](const std::string& request) {
        // Cuts out the data and the packets after it, up to the closing root tag, and gives them
        // to a second form of the same template.
        const std::size_t begin = request.find("<xfa:datasets"), end = request.rfind("</xdp:xdp");
        Form there(Form::packetsOf(content, "", {.packets = request.substr(begin, end - begin)}));
        // Must be set before opening, since the event named by the packet is run then.
        there.model().settings.runScripts = XFARunScripts::server;
        there.open();
        return xdpWith(savedXML(*there.model().getDataModel())
            + "<formState><state "
              "ref='form.a'><items><save>s</save><save>t</save><display>d</display></items></"
              "state></formState>");
    };
    form.takeLog();
    form.fire("click", "go");
    form.fire("click", "call");
    // The server's form got "1" and computed "2". The second click sends its own event and does
    // not repeat the script of "go".
    EXPECT_EQ(form.value("a"), "2");
    // The answer's state brings one item with the display text "d", hence "1d".
    EXPECT_EQ(form.run("Concat(a.length, a.getDisplayItem(0))"), "1d");
    // The action for both sides runs here once. No "initialize a" appears, so taking over the
    // answer has not initialized the field again.
    EXPECT_THAT(form.takeLog(), ElementsAre("execute ws"));
    EXPECT_THAT(form.takeErrors(), IsEmpty());

    form.server
        = [](const std::string&) -> std::string { ThrowEngineError(XFAError::untrustedAddress); };
    form.fire("click", "go");
    EXPECT_THAT(form.takeErrors(), ElementsAre(XFAError::untrustedAddress));
    EXPECT_THAT(form.save(), Not(HasSubstr("execEvent")));
    // A packet whose context cannot be found is reported when the form opens.
    EXPECT_THAT(
        Form("", "", {.packets = "<execEvent context='gone' activity='click'/>"}).takeErrors(),
        ElementsAre(XFAError::eventTargetMissing));
}

using XFAFormSecurity = SecurityTest;

TEST_F(XFAFormSecurity, AButtonSignsWhatAnotherProgramVerifies)
{
    person.own({"ann"});
    const auto action = [](const std::string& operation, const std::string& reference) {
        return "<signData operation='" + operation + "' ref='$data' target='sig'><manifest><ref>"
            + reference + "</ref></manifest></signData>";
    };
    Form form(fieldOf("a", logs("preSign"))
            + fieldOf("sign",
                unbound + logs("preSign") + logs("postSign") + "<event>" + action("sign", "$record")
                    + "</event>")
            + buttonOf("clear", action("clear", "")) + buttonOf("field", action("sign", "a"))
            + buttonOf("none", action("sign", "gone")),
        "<a>Bob</a>");
    form.xfa->addPseudoModel(
        "$signature"_xa, makeRef<XFASignaturePseudoModelImpl>(form.xfa.get(), pki));
    // "a" finds a field of the form, not data, and "gone" finds nothing. Both are refused before a
    // signature is made.
    form.fire("click", "field");
    form.fire("click", "none");
    EXPECT_THAT(
        form.takeErrors(), ElementsAre(XFAError::cannotBeSecured, XFAError::refersToNothing));
    form.fire("click", "sign");
    // The signing events go to the button that owns the action; "a" listens to "preSign" too and
    // hears nothing.
    EXPECT_THAT(form.takeLog(), ElementsAre("preSign sign", "postSign sign"));
    xqMemoryStreamFile saved;
    // Saved raw because white space added for layout would be part of the signed content and break
    // its digest.
    XFAXMLStorage().saveStream(*form.xfa, saved, "format=\"raw\"");
    xmlsec("--verify --insecure", saved.getData());

    const std::string verify = "xfa.signature.verify(xfa.signature.enumerate().item(0), 0)";
    EXPECT_THAT(form.run(verify), testing::AnyOf("3", "4"));
    // A change of case alone is enough to make the signature fail.
    form.type("a", "BOB");
    EXPECT_EQ(form.run(verify), "2");
    form.fire("click", "clear");
    EXPECT_THAT(form.save(), Not(HasSubstr("SignatureValue")));
}

TEST_F(XFAFormSecurity, EncryptedDataLeavesTheFormAndComesBack)
{
    struct Encryption : XFAEncryptionPseudoModelImpl {
        using XFAEncryptionPseudoModelImpl::XFAEncryptionPseudoModelImpl;
        xqString recipient;
        std::vector<Replacement> encrypt(
            std::span<const XFANode> nodes, EncryptionParams& params) override
        {
            // The dispatcher fills in only the identifier and the filter, so the algorithm and the
            // recipient are supplied here.
            params.algorithm = "http://www.w3.org/2001/04/xmlenc#aes128-cbc"_xa;
            params.recipients = {recipient};
            return XFAEncryptionPseudoModelImpl::encrypt(nodes, params);
        }
        bool refreshForm() override { return true; }
    };
    person.own({"bob"});
    for (const char* mode : {"", "mergeMode='matchTemplate'"}) {
        const Form form(subformOf("S", fieldOf("secret") + fieldOf("too", boundTo("$.too")))
                + buttonOf("hide",
                    "<encryptData "
                    "target='e'><manifest><ref>$record.S</ref></manifest></encryptData>")
                + buttonOf("show", "<encryptData operation='decrypt' target='e'/>"),
            "<S><secret>078-05</secret><too>1120</too></S>", {.root = mode});
        const auto encryption = makeRef<Encryption>(form.xfa.get(), &pki);
        encryption->recipient = certificate("bob");
        form.xfa->addPseudoModel("$encryption"_xa, encryption);
        // Nothing has been encrypted under "e" yet, so decrypting has to fail.
        form.fire("click", "show");
        EXPECT_THAT(form.takeErrors(), ElementsAre(XFAError::cannotPlaceDecrypted));
        form.fire("click", "hide");
        // The form keeps its fields, but they are empty: the data they showed has been replaced.
        EXPECT_EQ(form.outline(), "(S(secret= too=) hide= show=)");
        // The remerge must not add a new, empty S to the record beside what took its place.
        EXPECT_EQ(form.at("$record").getChildCount(), 1);
        EXPECT_THAT(form.save(), Not(HasSubstr("078-05")));
        form.fire("click", "show");
        // Decrypting puts S back where it was, and the remerge binds the fields to it again.
        EXPECT_EQ(form.data(), "(S(secret=078-05 too=1120))");
        EXPECT_EQ(form.value("S.too"), "1120");
    }
}
