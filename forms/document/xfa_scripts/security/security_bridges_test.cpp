/*
 * Drives both pseudo models by scripts in an open form, and has the xmlsec1 tool confirm that
 * others can verify and decrypt what comes out. The fixture gathers in `dialogs` what each dialog
 * shows as it opens, so an empty string means that the calls stayed quiet. Each test opens the
 * form with openPerson first, and gives the person keys where they are needed.
 */
#include "forms/document/xfa_scripts/security/signature_bridge.h"
#include "forms/document/xfa_scripts/testing.h"
#include "forms/engine/base/base64.h"
#include "pellumo/security/testing.h"
#include "pellumo/ui/hands.h"

using namespace XFATesting;
using namespace testing;

namespace {

struct SecurityBridges : XFAScriptTest {
    SecurityBridges()
    {
        pellumo::ui::person().beginDialog = [this] { dialogs += pellumo::ui::describeWindows(); };
    }
    void openPerson()
    {
        // Bob's certificate goes into a form variable, which a script can name as
        // `$form.form.bob`.
        openXFA("<variables><text name='bob'>"
                + std::string(EncodeBase64(bench.read("bob.cer")).view()) + "</text></variables>"
                + fieldOf("who") + fieldOf("ssn"),
            "<who>Jane</who><ssn>078-05</ssn>");
    }
    std::string xmlsec(const std::string& arguments) const
    {
        // Overwrites the former copy, so the tool judges the form as it stands now.
        bench.write("in.xml", form->save());
        const auto outcome = bench.run("xmlsec1 " + arguments + " in.xml");
        EXPECT_TRUE(outcome.succeeded) << outcome.errors << form->save();
        return outcome.output;
    }

    const pellumo::Workbench& bench = pellumo::keys();
    pellumo::KeyHolder person;
    std::string dialogs;
};

}

TEST_F(SecurityBridges, WhatAScriptSignsOthersVerify)
{
    // Static, because the handler below captures nothing.
    static std::string heard;
    openPerson();
    person.own({"ann"});
    person.trust({"authority"});
    static_cast<piSignaturePseudoModelImpl*>(form->xfa->getPseudoModel("$signature"_xa))
        ->registerSignatureHandler([](PDDoc, auto operation, ScriptObject node, ScriptObject info) {
            heard += std::to_string(static_cast<int>(operation)) + ESHFT.getObjectHandleData(node)
                + ESHFT.getObjectHandleData(info) + " ";
        });
    EXPECT_EQ(js("xfa.signature.sign(xfa.record, '$data', 'one', '', false)"), "True");
    EXPECT_THAT(person.questions, Not(IsEmpty())) << "the key is his, whatever the script says";
    EXPECT_EQ(dialogs, "");
    xmlsec(
        "--verify --trusted-pem authority.pem --id-attr:id form --id-attr:Id SignatureProperties");

    const std::string signature = "xfa.signature.enumerate().item(0)";
    EXPECT_THAT(js("xfa.signature.verify(" + signature + ", false, {})"), AnyOf("3", "4"));
    // The whole record was signed, so one changed field is enough to turn the status into 2.
    form->type("who", "June");
    EXPECT_EQ(js("xfa.signature.verify(" + signature + ", false)"), "2");
    EXPECT_EQ(js("xfa.signature.clear(" + signature + "); xfa.signature.enumerate().length"), "0");
    EXPECT_THAT(dialogs, HasSubstr("removed"));
    // 1 is signing, 3 verifying and 2 clearing. Only verifying comes with an info object here, so
    // `SigInfo` follows each 3, and the other two end with the node.
    EXPECT_EQ(heard, "1XFAObject 3XFAObjectSigInfo 3XFAObjectSigInfo 2XFAObject ");
}

TEST_F(SecurityBridges, ASignatureHoldsForWhatTheFormShows)
{
    openPerson();
    person.own({"ann"});
    // Unchanged data give 3, whether one field or all datasets are signed. A signature over the
    // template alone gives 2, though nothing has changed since.
    for (const auto& [signedNodes, status] :
        std::initializer_list<std::pair<const char*, const char*>>{
            {"xfa.record.who", "3"}, {"xfa.datasets", "3"}, {"xfa.template", "2"}}) {
        EXPECT_EQ(
            js("xfa.signature.sign(" + std::string(signedNodes) + ", '$data', 'one', '', false)"),
            "True");
        EXPECT_EQ(js("xfa.signature.verify(xfa.signature.enumerate().item(0), false)"), status)
            << signedNodes;
    }
}

TEST_F(SecurityBridges, WhatAScriptEncryptsItsRecipientsRead)
{
    openPerson();
    // Quiet, but with neither cipher nor recipient: encrypt throws, and the script gets the
    // failure.
    EXPECT_THAT(js("xfa.encryption.encrypt(xfa.record.ssn, true, false)"), HasSubstr("failed"));
    js("xfa.encryption.encrypt(xfa.record.ssn, true, false, 'a', 'AES128-CBC', '$form.form.bob')");
    EXPECT_THAT(form->save(), AllOf(HasSubstr("aes128-cbc"), Not(HasSubstr("078-05"))));
    // Here the tool reads the value with Bob's key; the person gets that key only afterwards.
    EXPECT_THAT(xmlsec("--decrypt --trusted-pem authority.pem --privkey-pem bob.key"),
        HasSubstr(">078-05</ssn>"));
    person.own({"bob"});
    js("xfa.encryption.decrypt(xfa.encryption.enumerate(), true, false)");
    EXPECT_EQ(form->value("ssn"), "078-05");
    EXPECT_EQ(dialogs, "");

    person.agrees = false;
    js("xfa.encryption.encrypt(xfa.record.ssn)");
    EXPECT_THAT(form->save(), HasSubstr("078-05"));
    // Takes the text of the refusal and leaves `dialogs` empty, so the last check compares it with
    // the success alone.
    const std::string refused = std::exchange(dialogs, {});
    person.agrees = true;
    js("xfa.encryption.encrypt(xfa.record.ssn)");
    EXPECT_THAT(xmlsec("--decrypt --trusted-pem authority.pem --privkey-pem bob.key"),
        HasSubstr(">078-05</ssn>"));
    EXPECT_THAT(dialogs, AllOf(Not(IsEmpty()), Ne(refused)));
}
