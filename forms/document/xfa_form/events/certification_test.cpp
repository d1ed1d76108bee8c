/*
 * Opens small forms written as XFA text and asks the functions of certification.h about them. The
 * tests cover the refusal of buttons without an address, the list of approvals in the
 * configuration, and the removal of secure delivery. The first two compare answers, while the last
 * one reads the XML of the template after the change.
 */
#include "forms/document/xfa_form/events/certification.h"

#include "forms/document/xfa_form/testing.h"
#include "forms/xfa/template/model/template_model.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

using XFACertification = StaticXFATest;

// The submission always carries a cipher, so that the removal test has something to take out. Name
// and target go into the XML unescaped and must be fit for an attribute.
std::string submitButton(const std::string& name, const std::string& target)
{
    return "<field name='" + name + "'><ui><button/></ui><event activity='click'><submit target='"
        + target + "'><encrypt><certificate/></encrypt></submit></event></field>";
}

}

TEST_F(XFACertification, AFormIsCertifiedOnlyWhereItSaysWhatBecomesOfIt)
{
    struct Case {
        std::string content;
        const char* message; // null where it can be certified
    };
    for (const auto& [content, message] : {Case{submitButton("send", "http://a.invalid"), nullptr},
             Case{submitButton("send", ""), "submit button without an address"}}) {
        openXFA(content);
        // The empty check neither permits a restored state nor shows alerts.
        const XFACertifiable answer = CheckXFAFormCertifiable(*context, {});
        EXPECT_EQ(answer.isCertifiable, !message) << answer.message.view();
        // For the case without a message this holds for any text, as every string contains the
        // empty one.
        EXPECT_THAT(std::string(answer.message.view()), HasSubstr(message ? message : ""));
        // True for two reasons: the first button has its own target, and for the second the data
        // hold no address.
        EXPECT_EQ(HasNoXFADataSubmitTarget(*context), true) << "the data names none either";
    }
}

TEST_F(XFACertification, TheConfigurationNamesTheApprovalsThatAreChecked)
{
    const auto settings = [](const std::string& viewer) {
        return "<config xmlns='http://www.xfa.org/schema/xci/3.1/'><present><pdf><interactive>1"
               "</interactive></pdf></present>"
            + viewer + "</config>";
    };
    // Puts both answers into one text, "checked" or "not", with " listed" added when isListed was
    // set.
    const auto ask = [&](const char* kind, const char* name) {
        bool isListed = false;
        const bool isChecked
            = IsXFAApprovalChecked(*context, xqString(kind), xqString(name), isListed);
        return std::string(isChecked ? "checked" : "not") + (isListed ? " listed" : "");
    };
    openXFA("<field name='a'/>", {},
        settings("<pellumo><validateApprovalSignatures>boss "
                 "clerk</validateApprovalSignatures></pellumo>"));
    // The capital letter shows that the kind is compared without regard to case.
    EXPECT_EQ(ask("Approval", "boss"), "checked listed");
    // "bos" is only the beginning of a listed name and must not count as one.
    EXPECT_EQ(ask("approval", "bos"), "not listed");
    EXPECT_EQ(ask("author", "bos"), "checked");
    // Without the list all approvals are checked, and isListed stays false.
    openXFA("<field name='a'/>", {}, settings(""));
    EXPECT_EQ(ask("approval", "boss"), "checked");
}

TEST_F(XFACertification, SecureDeliveryGoesWithoutTheAuthorsOwnScripts)
{
    // One event begins with the marker and has to go, its neighbour has to stay, and the second
    // button brings the cipher.
    openXFA("<field name='f'><ui><button/></ui><event activity='click'>"
        + script("// Secure Delivery script added by Pellumo\nx()")
        + "</event><event activity='enter'>" + script("own()") + "</event></field>"
        + submitButton("send", "http://a.invalid"));
    for (const char* name : {"f", "send"})
        RemoveXFASecureDelivery(
            *FindXFAFieldNode(context.get(), xqString("form[0]." + std::string(name) + "[0]")));
    // Joins the names and values of all XML nodes below the template, so that the removal is seen
    // in the template although form nodes were passed in.
    std::string left;
    for (const xqNodeImpl* node = context->getTemplateModel()->getXMLElement(); node;
         node = node->getNextInTree(context->getTemplateModel()->getXMLElement()))
        left += std::string(node->getNodeName().view()) + " "
            + std::string(node->getNodeValue().view());
    // "submit" has to be left, which shows that the cipher went without its submission.
    EXPECT_THAT(left,
        AllOf(Not(HasSubstr("Secure")), HasSubstr("own()"), Not(HasSubstr("encrypt")),
            HasSubstr("submit")));
}
