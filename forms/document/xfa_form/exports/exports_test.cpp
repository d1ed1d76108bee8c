/*
 * Calls entries of the XFA and FormsPrivate tables as another plug-in would, with handles and
 * plain return values, and checks what comes back. The tests build their forms from short XML
 * texts or plain fields, and some then switch to a written form to see which answers change. Much
 * of the weight lies on the edges: missing forms, null arguments, indexes out of range and
 * requests that are too short.
 */
#include "forms/document/xfa_form/testing.h"
#include "forms/document/xfa_scripts/javascript/wrappers.h"
#include "forms/host/values/cab.h"
#include "pellumo/api/forms_private.h"
#include "pellumo/api/xfa.h"
#include "pellumo/security/testing.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// What other plug-ins ask.
class XFAExports : public StaticXFATest {
protected:
    XFAExports() { Core.getTable(Core.atomFromString(FormsPrivate.name), 0x10000); }

    // Folds the return value and the out text into one string. Since a false answer still appends
    // what was written, an exact "none" also proves that the out text stayed empty.
    template <class Entry, class... Arguments>
    static std::string ask(const Entry& entry, Arguments... arguments)
    {
        const CAS::Text out;
        return entry(arguments..., out.handle()) ? out.utf8() : "none" + out.utf8();
    }
    // For entries that take a document and a text. A field pointer does not fit the second
    // parameter, so questions about fields go to the template above.
    std::string ask(const auto& entry, const char* question)
    {
        const CAS::Text text = CAS::Text::fromBytes(question);
        return ask(entry, document, text.handle());
    }
};

}

TEST_F(XFAExports, FieldsAreFoundByWhatTheyAreCalled)
{
    // The name a occurs twice, at the top and inside part, while b occurs once; the expected short
    // names below depend on this.
    openXFA("<field name='a'/><subform name='part'><field name='a'><ui><signature/></ui></field>"
            "<field name='b'><ui><choiceList/></ui></field></subform>");
    ASSERT_TRUE(context);
    // The single b comes back as its bare name, but the inner a keeps its subform as part.a, which
    // tells it from the outer one. A path to the subform itself is no field and gives nothing.
    EXPECT_EQ(ask(XFA.normalizeFieldSOM, "xfa.form.form.part.b"), "b");
    EXPECT_EQ(ask(XFA.normalizeFieldSOM, "$form.form.part.a[0]"), "part.a");
    EXPECT_EQ(ask(XFA.normalizeFieldSOM, "$form.form.part"), "none");
    EXPECT_EQ(ask(XFA.normalizeFieldSOM, ""), "none");
    // The other direction: from a short name to the full path, with an index at each level.
    EXPECT_EQ(ask(XFA.findFieldSOMByName, "b"), "xfa[0].form[0].form[0].part[0].b[0]");
    EXPECT_EQ(ask(XFA.findFieldSOMByName, "gone"), "none");
    EXPECT_EQ(ask(XFA.getFieldUIType, &field("part[0].a")), "signature");
    EXPECT_EQ(ask(XFA.getFieldUIType, &field("part[0].b")), "choiceList");
    EXPECT_EQ(ask(XFA.getFieldUIType, &field("a")), "textEdit");
}

TEST_F(XFAExports, FormsAreKnownWithoutBeingOpened)
{
    openXFA("<field name='a'/>");
    EXPECT_TRUE(XFA.analyzeXFAPackets(document));
    EXPECT_EQ(XFA.requiresDynamicRendering(document), 0);
    // The same question now gives 1, although the packets were enough to answer it for the form
    // before.
    openWritten();
    EXPECT_EQ(XFA.requiresDynamicRendering(document), 1);
    showForm({textField("plain")});
    EXPECT_FALSE(XFA.analyzeXFAPackets(document));
    EXPECT_EQ(XFA.requiresDynamicRendering(document), 0);
    EXPECT_FALSE(XFA.analyzeXFAPackets(nullptr));
}

TEST_F(XFAExports, TheLastEventsAreRecordedWhileSomebodyWantsThem)
{
    openXFA(pushButton("go", "1"));
    ASSERT_TRUE(context);
    // Pressed before the log is switched on, so this click must not turn up in it later.
    press("go");
    EXPECT_EQ(FormsPrivate.getMessageLogCount(document), 0);
    FormsPrivate.setMessageLogEnabled(document, true);
    EXPECT_TRUE(FormsPrivate.isMessageLogEnabled(document));
    // More presses than the log holds: of 40 clicks 32 remain, at the indexes 0 to 31.
    for (int i = 0; i < 40; ++i)
        press("go");
    EXPECT_EQ(FormsPrivate.getMessageLogCount(document), 32);
    EXPECT_EQ(CAS::Text::own(FormsPrivate.getMessageLogEntry(document, 31)).utf8(),
        "click: xfa[0].form[0].form[0].go[0]");
    // One past the last entry and one before the first: both give null.
    EXPECT_FALSE(FormsPrivate.getMessageLogEntry(document, 32));
    EXPECT_FALSE(FormsPrivate.getMessageLogEntry(document, -1));
    FormsPrivate.clearMessageLog(document);
    EXPECT_EQ(FormsPrivate.getMessageLogCount(document), 0);
}

TEST_F(XFAExports, SignaturesOfAnyXMLAreListed)
{
    const pellumo::Workbench& keys = pellumo::keys();
    const pellumo::KeyHolder person;
    // Writes the XML to a file and has xmlsec1 sign it. The node id picks the signature to fill,
    // and the id attribute has to be declared on the command line because the XML has no DTD that
    // would do it.
    const auto sign = [&](const std::string& id, const std::string& xml) {
        keys.write("in.xml", xml);
        const auto made = keys.run("xmlsec1 --sign --node-id " + id
            + " --id-attr:Id Signature --privkey-pem ann.key,ann.pem in.xml");
        EXPECT_TRUE(made.succeeded) << made.errors;
        return made.output;
    };
    // A signature still to be filled: signing puts in the digest, the signature value and the
    // certificate. The empty URI refers to the whole document, and the enveloped-signature
    // transform takes the signature itself out of the digest, which could otherwise never match.
    const auto blank = [](const std::string& id) {
        const std::string ds = "http://www.w3.org/2000/09/xmldsig#";
        return "<Signature xmlns='" + ds + "' Id='" + id + "'><SignedInfo><CanonicalizationMethod "
            + "Algorithm='http://www.w3.org/2001/10/xml-exc-c14n#'/><SignatureMethod Algorithm='"
            + ds + "rsa-sha1'/><Reference URI=''><Transforms><Transform Algorithm='" + ds
            + "enveloped-signature'/></Transforms><DigestMethod Algorithm='" + ds
            + "sha1'/><DigestValue/></Reference></SignedInfo><SignatureValue/><KeyInfo><X509Data/>"
              "</KeyInfo></Signature>";
    };
    const std::string xml = sign("one", "<r><a>1</a>" + blank("one") + "</r>");
    // Hides the ask of the fixture within this test. Without an id the request carries a null
    // handle and all signatures are listed; with one, only that signature.
    const auto ask = [&](const std::string& text, const char* id = nullptr) {
        const CAS::Text name = CAS::Text::fromBytes(id ? id : "");
        XMLSignatureRequest request{
            .xml = text.data(), .length = text.size(), .id = id ? name.handle() : nullptr};
        return CAS::Cab::own(XFA.getXMLSignatureInfo(&request));
    };
    const CAS::Cab all = ask(xml);
    ASSERT_EQ(all.numKeys(), 1);
    const CAS::Cab one = all.getCab("0");
    EXPECT_GE(one.getInt("status", 0), 3);
    EXPECT_EQ(one.getText("xmlId").utf8(), "one");
    const CAS::Cab reference = one.getCab("xmlReferences").getCab("0");
    // The reference was signed with an empty URI, which is reported by leaving the key out.
    EXPECT_FALSE(reference.hasKey("xmlRefURI"));
    EXPECT_THAT(reference.getText("xmlRefTransforms").utf8(), HasSubstr("enveloped-signature"));

    // The content changes after signing, from 1 to 2 at the same length, so the digest no longer
    // fits and the status falls from at least 3 to 2.
    std::string changed = xml;
    changed.replace(changed.find("<a>1"), 4, "<a>2");
    EXPECT_EQ(ask(changed).getCab("0").getInt("status", 0), 2);
    EXPECT_EQ(ask(xml, "one").numKeys(), 1);
    EXPECT_EQ(ask(xml, "two").numKeys(), 0);
    // XML without signatures still gives a cabinet, whereas a text that is no XML gives none.
    EXPECT_TRUE(ask("<r/>").handle());
    EXPECT_FALSE(ask("no XML").handle());
    // The XML and its length are good here; only the stated size of the request is too small, and
    // that alone must lead to a refusal. The other requests leave the size at its default.
    XMLSignatureRequest tooShort{.size = 39, .xml = xml.data(), .length = xml.size()};
    EXPECT_FALSE(XFA.getXMLSignatureInfo(&tooShort));
}

TEST_F(XFAExports, AnyDocumentGetsAnAnswer)
{
    const auto askAll = [&](CPDField* field) {
        const CAS::Text text = CAS::Text::fromBytes("a"), out;
        void* report = nullptr;
        std::int32_t length = 0;
        std::string answers;
        // Each call adds one digit, so the position in the string is the position of the call. A
        // new call in the middle shifts every expected string below.
        const auto note = [&](auto answer) { answers += answer ? '1' : '0'; };
        note(XFA.addDocumentListItem(document, nullptr));
        note(XFA.getSignatureScriptObject(document));
        // Compared with -1 so that the refusal counts as 1: as a bare number -1 would count as
        // true as well, but so would any other result except 0.
        note(XFA.signatureOperation(nullptr, 0, false, nullptr, nullptr) == -1);
        note(XFA.disabledEntry20());
        note(XFA.registerSignatureHandler(document, nullptr));
        note(XFA.normalizeFieldSOM(document, text.handle(), out.handle()));
        note(XFA.findFieldSOMByName(document, text.handle(), out.handle()));
        note(XFA.hasFieldMDPLock(document, field, text.handle()));
        note(XFA.addFieldMDPReference(document, field, Cos.getNullObject()));
        note(XFA.getFieldMDPReport(document, field, &report, &length));
        note(XFA.getFieldMDPAnalysisLog(document, field, &report, &length));
        note(XFA.applyFieldMDPAccess(document, field, 5, true));
        note(XFA.updateFieldMDPNodes(document, field));
        note(XFA.analyzeXFAPackets(document));
        note(XFA.requiresDynamicRendering(document));
        note(XFA.getContextState(document));
        note(XFA.checkSubmitState(document));
        note(XFA.getFieldUIType(field, out.handle()));
        note(XFA.getApprovalState(document, text.handle(), text.handle(), nullptr));
        note(XFA.compareDocumentVersions(document, document, 0, nullptr));
        note(XFA.fieldMDPManifestsEqual(document, field, document, field));
        note(XFA.fieldMDPLockedNodesEqual(document, field, document, field));
        note(XFA.callSWFWidgetScript(document, nullptr, nullptr, nullptr, nullptr));
        note(XFA.disabledEntry12());
        note(XFA.setRenderStateFlag(document, 1));
        // These two give nothing back and add no digit; the test shows only that they can be
        // called. Releasing the scripting comes last, after all questions that may need it.
        XFA.rerenderDynamicForm(document);
        XFA.releaseDocumentScripting(document);
        return answers;
    };
    // Of 25 digits only the 3rd and the 19th are 1: the refused signatureOperation and
    // getApprovalState. Plain fields without an XFA form must give the same string as no field at
    // all.
    const std::string withoutForm = "0010000000000000001000000";
    EXPECT_EQ(askAll(nullptr), withoutForm);
    showForm({textField("a")});
    EXPECT_EQ(askAll(find("a")), withoutForm);
    openXFA("<pageSet><pageArea><contentArea w='200mm' h='200mm'/><medium short='210mm' "
            "long='297mm'/></pageArea></pageSet><field name='a' w='50mm' h='10mm'><ui><textEdit/>"
            "</ui></field>");
    EXPECT_EQ(askAll(&field("a")), "1110101000010100111101001");
    openWritten();
    // Differs from the string above in the 16th digit and the one before it:
    // requiresDynamicRendering and getContextState now answer with something other than 0.
    EXPECT_EQ(askAll(&field("a")), "1110101000010111111101001");
    // None of the calls so far may have shown an alert. The version check that follows shows
    // exactly one.
    EXPECT_EQ(alerts.size(), 0U);
    EXPECT_EQ(XFA.checkPluginVersion(), 0);
    EXPECT_EQ(alerts.size(), 1U);
}

TEST_F(XFAExports, TheFormsSignaturesAreAnObjectOfItsScripts)
{
    openXFA("<field name='a'/>");
    ASSERT_TRUE(context);
    EXPECT_TRUE(XFA.registerSignatureHandler(document, [](auto...) {}));
    const ScriptObject list = XFA.getSignatureScriptObject(document);
    ASSERT_TRUE(list);
    // The refusal does not come from a missing list: with a real one the answer is -1 too.
    EXPECT_EQ(XFA.signatureOperation(list, 0, false, nullptr, nullptr), -1);
    EXPECT_TRUE(XFA.checkSubmitState(document));
}
