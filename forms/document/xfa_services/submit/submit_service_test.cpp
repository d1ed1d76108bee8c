/*
 * Submits small XFA forms to a test web server and checks the bytes that arrive, mostly with
 * xmllint, xmlsec1, qpdf and openssl, so that other programs than the sender judge the result.
 * openWith() builds and saves a form with the wanted submit element, send() presses its button and
 * copies the body to the file `in`, and run() starts a command on that file. So send() has to come
 * before run(). It also checks after each submission that the document's data and flags are
 * unchanged.
 */
#include "forms/document/xfa_services/testing.h"
#include "forms/engine/base/base64.h"
#include "pellumo/security/testing.h"
#include "pellumo/view/view.h"

using namespace XFATesting;
using namespace testing;

namespace {

struct XFASubmission : XFAWebTest {
    // He is the one who answers alerts from here on.
    XFASubmission()
    {
        // Takes the place of the handler of XFAWebTest: questions that ask leave go in no list
        // here, but get the same `button` as other alerts.
        pellumo::ui::person().answerAlert = [this](const pellumo::ui::Alert& alert) {
            if (alert.purpose != alert.asksLeave)
                alerts.push_back(alert.message);
            return pellumo::ui::AlertAnswer{button, false};
        };
        person.own({"ann", "bob"});
        person.trust({"authority"});
    }

    std::string certificate() const
    {
        return "<certificate>" + std::string(EncodeBase64(bench.read("bob.cer")).view())
            + "</certificate>";
    }
    static std::string manifest(const std::string& reference)
    {
        // Without a reference there is no manifest at all, which leaves the choice of the targets
        // to the service.
        return reference.empty() ? "" : "<manifest><ref>" + reference + "</ref></manifest>";
    }
    std::string encrypting(const std::string& reference) const
    {
        return "<encryptData operation='encrypt' target='enc'><filter><certificates><encryption>"
            + certificate() + "</encryption></certificates></filter>" + manifest(reference)
            + "</encryptData>";
    }
    static std::string signing(const std::string& operation, const std::string& more = {},
        const std::string& reference = {})
    {
        // `more` goes into the tag as it stands, so it has to be whole attributes, such as
        // "ref='$data' target='old'".
        return "<signData operation='" + operation + "' " + more + ">" + manifest(reference)
            + "</signData>";
    }

    void openUnsaved(const std::string& attributes, const std::string& content)
    {
        // The ë shows which encoding was used, and 078-05 is the text that must not be found in a
        // body that should be encrypted.
        openXFA(fieldOf("who") + fieldOf("ssn") + buttonOf("lock", encrypting("$record.who"))
                + buttonOf("send",
                    "<submit target='" + server.url("/status/204") + "' " + attributes + ">"
                        + content + "</submit>"),
            "<who>Zoë</who><ssn>078-05</ssn>");
    }
    void openWith(const std::string& attributes, const std::string& content = {})
    {
        openUnsaved(attributes, content);
        // The documents before it are still open, and keep their files.
        const std::string name = std::to_string(++orders) + "-Order.pdf";
        CAS::Path path;
        path.fromString((server.folder / name).c_str(), CAS::PathSyntax::platform);
        PDModel.saveDoc(document, 1, path.handle(), path.fileSystem());
    }

    // What the server got; empty when nothing was sent.
    std::string send()
    {
        // Both are taken before the press, because the submission decrypts, encrypts and signs in
        // the document itself and has to undo it.
        const std::string data = form->save();
        const auto flags = PDModel.getDocFlags(document);
        const int requests = server.requestCount();
        alerts.clear();
        press("send");
        EXPECT_EQ(form->save(), data);
        EXPECT_EQ(PDModel.getDocFlags(document), flags);
        EXPECT_EQ(form->value("ssn"), "078-05");
        // The server keeps its last body, so only a higher count shows that this one is new. An
        // empty body is written too, lest a later command succeed on the file of an earlier
        // submission.
        const std::string body = server.requestCount() > requests ? server.lastBody() : "";
        bench.write("in", body);
        return body;
    }
    std::string run(const std::string& command) const
    {
        // For commands that must succeed. Where failure is what is expected, the tests call
        // bench.run() themselves.
        const auto outcome = bench.run(command);
        EXPECT_TRUE(outcome.succeeded) << outcome.errors << bench.read("in");
        return outcome.output;
    }

    const pellumo::Workbench& bench = pellumo::keys();
    pellumo::KeyHolder person;
    int orders = 0;
};

// A signature refers to elements by ID, and without a DTD xmlsec1 has to be told which attribute
// of SignatureProperties is one.
const std::string verify
    = "xmlsec1 --verify --trusted-pem authority.pem --id-attr:Id SignatureProperties in";
const std::string decrypt
    = "xmlsec1 --decrypt --trusted-pem authority.pem --privkey-pem bob.key in";

}

TEST_F(XFASubmission, SendsItsDataOrItsPackets)
{
    for (const char* encoding : {"", "textEncoding='UTF-16'"}) {
        openWith(std::string("format='xml' ") + encoding);
        // In UTF-16 a zero byte stands beside each of these ASCII characters, so a search for the
        // plain bytes fails there and succeeds in the default encoding.
        EXPECT_EQ(send().find("078-05") == std::string::npos, *encoding != 0);
        EXPECT_EQ(run("xmllint --xpath 'string(/form/who)' in"), "Zoë\n");
    }

    // Another encoding than the two above is asked for, but the body is UTF-8 and its header says
    // so: in ISO-8859-1 the ë would be a single byte and would not match.
    openWith("format='xml' textEncoding='ISO-8859-1'");
    EXPECT_THAT(send(), HasSubstr("Zoë"));
    EXPECT_THAT(server.lastRequest(), HasSubstr("charset=utf-8"));

    openWith("format='xdp'");
    EXPECT_THAT(send(),
        AllOf(testing::ContainsRegex("=\"[0-9]+-Order.pdf\""), Not(HasSubstr("<template"))));
    EXPECT_THAT(server.lastRequest(), HasSubstr("xdp+xml"));
    // By default there are two packets below the root, the one with the data and the one that
    // names the PDF file. "2Zoë" is that count followed by the value.
    EXPECT_EQ(run("xmllint --xpath 'concat(count(/*/*), //who)' in"), "2Zoë\n");
    // The minus sign turns the list round: all packets but the datasets are sent, so now the
    // template is there and the data is not.
    openWith("format='xdp' xdpContent='- datasets'");
    EXPECT_THAT(send(), AllOf(HasSubstr("<template"), Not(HasSubstr("078-05"))));

    // The person refuses to let the form send. That is his own choice, so no alert may follow.
    button = 2;
    openWith("format='xml'");
    EXPECT_EQ(send(), "");
    EXPECT_THAT(alerts, IsEmpty());
}

TEST_F(XFASubmission, WhatIsToBeEncryptedNeverLeavesInTheClear)
{
    for (const char* format : {"xml", "xdp"}) {
        // From a single field up to the whole packet, and last an action without a manifest. In
        // each case the number has to be hidden in the body and come back with the recipient's
        // key.
        for (const char* reference : {"$record.ssn", "$record", "$data", "xfa.datasets", ""}) {
            SCOPED_TRACE(std::string(format) + " " + reference);
            openWith(std::string("format='") + format + "'", encrypting(reference));
            EXPECT_THAT(send(), AllOf(HasSubstr("CipherValue"), Not(HasSubstr("078-05"))));
            EXPECT_THAT(run(decrypt), HasSubstr(">078-05</ssn"));
        }
    }
    // These submissions can't carry the encrypted data, so they have to stop with one alert
    // instead of sending it in the clear.
    for (const char* attributes : {"format='formdata'", "format='pdf'", "embedPDF='1'"}) {
        openWith(attributes, encrypting("$record.ssn"));
        EXPECT_EQ(send(), "");
        EXPECT_THAT(alerts, ElementsAre(HasSubstr("could not be encrypted")));
    }
    // The same action succeeds above for a saved document. This one has never been saved, and the
    // submission has to stop.
    openUnsaved("format='xdp'", encrypting("$record.ssn"));
    EXPECT_EQ(send(), "");
    EXPECT_THAT(alerts, ElementsAre(HasSubstr("could not be encrypted")));
}

TEST_F(XFASubmission, OthersVerifyWhatItSigns)
{
    // In the last case the encrypted ssn lies inside the signed record, so the signature only
    // verifies if it was made over the encrypted form, although its element stands first. The name
    // stays in the clear in each case, for the change below to find.
    for (const auto& [format, content] : std::initializer_list<std::pair<std::string, std::string>>{
             {"xml", signing("sign", "ref='$data'")},
             {"xml", signing("sign", "ref='$record'")},
             {"xdp", signing("sign", "ref='$data' target='one'", "$record")},
             {"xdp", signing("sign")},
             {"xdp", signing("sign", "ref='$data'", "$record") + encrypting("$record.ssn")},
         }) {
        SCOPED_TRACE(format + " " + content.substr(0, 80));
        openWith("format='" + format + "'", content);
        std::string body = send();
        run(verify);
        // Makes ">Zoë" into ">XZoë". The body is still well-formed, so it is the digest that has
        // to fail.
        bench.write("in", body.insert(body.find(">Zo") + 1, "X"));
        EXPECT_FALSE(bench.run(verify).succeeded);
    }
}

TEST_F(XFASubmission, ASignatureThatFailsStopsItAndLeavesNothingBehind)
{
    // The script makes the signature `old`, which the action names as its target. It verifies
    // until the typing changes the signed data.
    openWith("format='xml'", signing("verify", "target='old'"));
    js("xfa.signature.sign(xfa.record, '$data', 'old', '', false)");
    EXPECT_NE(send(), "");
    form->type("who", "June");
    EXPECT_EQ(send(), "");
    EXPECT_THAT(alerts, ElementsAre(HasSubstr("could not be verified")));

    // Neither operation is stopped by the broken signature: after "clear" the body has none, and
    // after "sign" it has one.
    for (const char* operation : {"clear", "sign"}) {
        openWith("format='xml'", signing(operation, "ref='$data' target='old'"));
        js("xfa.signature.sign(xfa.record, '$data', 'old', '', false)");
        form->type("who", "June");
        EXPECT_EQ(send().find("SignatureValue") != std::string::npos, operation[0] == 's');
    }

    // Without a key of his own the person can't sign. The data may have been encrypted by then,
    // and send() checks that this is undone.
    person.own({});
    openWith("format='xdp'", encrypting("$record.ssn") + signing("sign"));
    EXPECT_EQ(send(), "");
    EXPECT_THAT(alerts, Contains(HasSubstr("could not sign")));
}

TEST_F(XFASubmission, WhatIsToBeSignedNeverLeavesUnsigned)
{
    // The second action signs under the name that the first one has cleared. The old signature no
    // longer fits the data, so the body only verifies with a new one.
    openWith("format='xml'",
        signing("clear", "target='old'") + signing("sign", "ref='$data' target='old'"));
    js("xfa.signature.sign(xfa.record, '$data', 'old', '', false)");
    form->type("who", "June");
    send();
    run(verify);

    // In each case the signature would have no place in what is sent: the XML data has no datasets
    // element round it, the second package lists the template alone, and in the third the record
    // is replaced by its encrypted form.
    for (const auto& [attributes, content] :
        {std::pair{"format='xml'", signing("sign", "ref='xfa.datasets'")},
            {"xdpContent='template'", signing("sign", "ref='$data'")},
            {"format='xdp'", encrypting("$record") + signing("sign", "ref='$record'")}}) {
        openWith(attributes, content);
        EXPECT_EQ(send(), "") << attributes;
        EXPECT_THAT(alerts, ElementsAre(HasSubstr("could not be signed")));
    }
}

TEST_F(XFASubmission, ScriptsOfTheSigningMayMergeAnewOrCloseTheDocument)
{
    // The submit element stands in a field of its own with two events, so that the script runs in
    // the midst of the submission, when the data is encrypted but not yet sent.
    const auto openRunning = [&](const std::string& script) {
        openXFA(fieldOf("ssn")
                + fieldOf("send",
                    unbound + "<event activity='preSign'>" + javaScript(script)
                        + "</event><event activity='click'><submit format='xml' target='"
                        + server.url("/status/204") + "'>" + encrypting("$record.ssn")
                        + signing("sign", "ref='$data'") + "</submit></event>"),
            "<ssn>078-05</ssn>");
    };
    // Merging builds the form anew over data that is encrypted for the moment. Afterwards the
    // number has to be back, and what is typed has to reach the data, which shows that the field
    // is still bound to it.
    openRunning("xfa.form.remerge()");
    press("send");
    EXPECT_THAT(server.lastBody(), AllOf(HasSubstr("CipherValue"), Not(HasSubstr("078-05"))));
    EXPECT_EQ(form->value("ssn"), "078-05");
    form->type("ssn", "1");
    EXPECT_EQ(form->data(), "(ssn=1)");

    openRunning("xfa.host.messageBox('close')");
    // Closes the document while the script's message box is open, that is, before the signing has
    // ended.
    pellumo::ui::person().answerAlert = [this](const pellumo::ui::Alert& alert) {
        if (alert.message == "close")
            pellumo::view::closeDoc(view);
        return pellumo::ui::AlertAnswer{1, false};
    };
    press("send");
    // The one request is that of the first form. The closed document sends nothing, but its data
    // is in the clear again.
    EXPECT_EQ(server.requestCount(), 1);
    EXPECT_EQ(form->data(), "(ssn=078-05)");
}

TEST_F(XFASubmission, DecryptsForTheServerAlone)
{
    // Its target is the `enc` that the lock button encrypts under. The comparison in send() shows
    // that the document itself stays encrypted.
    openWith("format='xml'", "<encryptData operation='decrypt' target='enc'/>");
    press("lock");
    ASSERT_THAT(form->save(), HasSubstr("CipherValue"));
    EXPECT_THAT(send(), AllOf(HasSubstr("Zoë"), Not(HasSubstr("CipherValue"))));
}

TEST_F(XFASubmission, AnEnvelopeOpensForItsRecipient)
{
    // The report of the check goes to the error stream, so that the output is the decrypted
    // attachment alone. The name of the attachment is what stands before the arrow in the list.
    const std::string open = "qpdf --check in >&2 && key=$(qpdf --list-attachments in | sed 's/ -> "
                             ".*//') && qpdf --show-attachment=\"$key\" in"
                             " | openssl cms -decrypt -binary -inform DER -inkey bob.key";
    openWith("format='xml'", "<encrypt>" + certificate() + "</encrypt>");
    EXPECT_THAT(send(), Not(HasSubstr("078-05")));
    EXPECT_THAT(run(open), HasSubstr(">078-05<"));
    // A slash would mean that the path of the scratch file had got into the name.
    EXPECT_THAT(run("qpdf --list-attachments in"), Not(HasSubstr("/")));
    EXPECT_THAT(run("qpdf --json in"),
        AllOf(HasSubstr("TextField"), HasSubstr("secure envelope"), Not(HasSubstr("/Collection"))));

    openWith("format='pdf'", "<encrypt>" + certificate() + "</encrypt>");
    send();
    EXPECT_THAT(run(open), StartsWith("%PDF"));
    // This envelope is a collection whose view is hidden, and its /D names the attachment to open
    // first. In qpdf's JSON a text string starts with "u:", and the line break is removed from the
    // name so that the two compare.
    EXPECT_THAT(run("qpdf --json in"), HasSubstr("\"/View\": \"/H\""));
    const std::string attached = run("qpdf --list-attachments in | sed 's/ -> .*//' | tr -d '\\n'");
    EXPECT_THAT(run("qpdf --json in"), HasSubstr("\"/D\": \"u:" + attached + '"'));

    // This decodes to three zero bytes, which are no certificate. Nothing may be sent instead of
    // the envelope.
    openWith("format='xml'", "<encrypt><certificate>AAAA</certificate></encrypt>");
    EXPECT_EQ(send(), "");
    EXPECT_THAT(alerts, SizeIs(1));
}
