/*
 * Tests signing and clearing by script on a live form, with events, cancellation and denied
 * access, and then the reading of a signature filter from a template. The first test runs as one
 * story, in which each step needs the state left by the one before; the second compares a filter's
 * settings with the XML it was written in.
 */
#include "forms/xfa/security/pseudo_models/signature_pseudo_model.h"

#include "forms/xfa/form/testing.h"
#include "forms/xfa/security/testing.h"

#include <gmock/gmock.h>

using namespace XFATesting;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using XFASignatures = SecurityTest;

TEST_F(XFASignatures, AScriptSignsAndClearsUnlessItIsCancelledOrRefused)
{
    person.own({"ann"});
    // The field starts as "no", for which the preSign script cancels, so the first attempt must
    // leave no signature.
    Form form(Form::packetsOf(fieldOf("a") + logs("postSign", "ref='$signature'")
            + on("preSign", "$event.cancelAction = a == \"no\"", "ref='$signature'"),
        "<a>no</a>"));
    const auto signatures = makeRef<XFASignaturePseudoModelImpl>(form.xfa.get(), pki);
    form.xfa->addPseudoModel("$signature"_xa, signatures);
    form.open();
    const std::string sign = R"(xfa.signature.sign(Ref($record), "$data", "sig", "", 0))";
    const std::string clear = "xfa.signature.clear(xfa.signature.enumerate().item(0))";
    EXPECT_EQ(form.run(sign + " xfa.signature.enumerate().length"), "0");
    form.type("a", "yes");
    EXPECT_EQ(form.run(sign), "1");
    // One entry is from the cancelled attempt and one from the successful one, as "postSign"
    // follows both.
    EXPECT_THAT(form.takeLog(), ElementsAre("postSign form", "postSign form"));
    xqMemoryStreamFile saved;
    XFAXMLStorage().saveStream(*form.xfa, saved, "format=\"raw\"");
    // Another implementation checks the saved file, which shows that the signature holds outside
    // this program as well. With --insecure it doesn't judge the certificate.
    xmlsec("--verify --insecure", saved.getData());

    ASSERT_TRUE(signatures->findSignatureById("sig"_xq));
    form.at("$data").setAccessDenied(true);
    for (const std::string& script : {sign, clear}) {
        // Evaluated directly, because here the error is the expected result.
        const XFAScriptValue refused = form.at("$").evaluateScript(xqString(script), {});
        EXPECT_TRUE(refused.isError()) << script;
    }
    // The last two steps don't exist, so the answer comes from $data, which is closed at this
    // point.
    EXPECT_FALSE(signatures->canSign("$data.not.there"_xq));
    form.at("$data").setAccessDenied(false);
    EXPECT_EQ(form.run(clear), "1");
    EXPECT_THAT(form.save(), Not(HasSubstr("SignatureValue")));
}

TEST_F(XFASignatures, AFormsFilterSaysWhatItsTemplateDoes)
{
    const Form form(fieldOf("s",
        "<ui><signature><filter addRevocationInfo='optional' version='1.5'>"
        "<reasons type='required'><reason/></reasons>"
        "<digestMethods><digestMethod/><digestMethod>SHA256</digestMethod></digestMethods>"
        "<certificates url='u'><signing type='required'><certificate>QUJD</certificate></signing>"
        "</certificates><mdp signatureType='author' permissions='3'/>"
        "<timeStamp server='t' type='required'/><lockDocument>1</lockDocument>"
        "</filter></signature></ui>"));
    // The elements left out of the template, such as encodings, keep the defaults of this object.
    XFASignatureFilter filter;
    XFASignaturePseudoModelImpl::readSignatureFilter(&form.at("s.ui.signature.filter"), filter);
    EXPECT_EQ(std::tuple(filter.addRevocationInfo, filter.version, filter.mdpPermissions),
        std::tuple(2, 1.5, 3u));
    // The single empty reason is kept as an empty text, meaning that none may be given.
    EXPECT_THAT(filter.reasons, ElementsAre(""));
    // Here the empty digestMethod is dropped, since it isn't a reason.
    EXPECT_THAT(filter.digestMethods, ElementsAre("SHA256"));
    EXPECT_THAT(filter.subjects, ElementsAre("QUJD"));
    EXPECT_THAT((std::array{filter.certificateURL, filter.timeStampURL, filter.lockDocument}),
        ElementsAre("u", "t", "1"));
    // The last is false because digestMethods has no type='required'.
    EXPECT_THAT((std::array{filter.reasonsRequired, filter.subjectsRequired,
                    filter.timeStampRequired, filter.digestMethodsRequired}),
        ElementsAre(true, true, true, false));
}
