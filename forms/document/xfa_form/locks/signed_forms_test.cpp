/*
 * Signs forms with a real identity and checks, with outside PDF tools and by typing, that the lock
 * comes and goes with the signature. Two further tests put in the signature of another program by
 * hand and reopen the file. Each test runs for a static form and for a dynamic one that is drawn
 * live. openForm has to be called before the other helpers, as it sets the options by which they
 * tell the two kinds apart.
 */
#include "forms/document/xfa_form/testing.h"
#include "forms/util/pdf/held_page.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/security/document_signing.h"
#include "pellumo/security/testing.h"
#include "pellumo/ui/dialogs.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// Forms whose field "seal" locks "a" once it is signed, with pages of their own and drawn live.
class SignedXFAForms : public LiveXFATest, public WithParamInterface<const char*> {
protected:
    void openForm()
    {
        // Set before the form is opened. isLive reads it later: empty options mean a static form.
        pdfOptions = GetParam();
        const auto field = [](const std::string& name, const std::string& ui, int y) {
            return "<field name='" + name + "' w='200pt' h='20pt' y='" + std::to_string(y)
                + "pt'><ui>" + ui + "</ui></field>";
        };
        openLive(field("a", "<textEdit/>", 0) + field("b", "<textEdit/>", 30)
            + field("seal",
                "<signature type='PDF1.6'><manifest action='include'><ref>$template.form.a</ref>"
                "</manifest></signature>",
                60)
            + "<field name='sum' w='200pt' h='20pt' y='90pt'><ui><textEdit/></ui><calculate>"
              "<script>Concat(b, \"!\")</script></calculate></field>");
        ASSERT_TRUE(context);
    }
    bool isLive() const { return !pdfOptions.empty(); }

    // Takes the first identity there is, and at(0) throws where there is none, so a test has to
    // give person a key first.
    bool sign()
    {
        const pellumo::security::Identity signer = pellumo::security::findIdentities().at(0);
        return pellumo::security::signDocument(document, field("seal").getDict(), signer,
            pellumo::security::unlock(signer), pellumo::security::Certification::none,
            pellumo::security::FieldValues{document});
    }
    // The fields in which a person can.
    std::string typeEverywhere()
    {
        // Gives "ab" while both fields are open and "b" once a is locked. Each successful try
        // leaves another "x" in the field. A live form gets its focus by a click on the display, a
        // static one through the widget's annotation, and each has to lose it the same way before
        // the value is read again.
        std::string names;
        const PageView pageView = PeluView.getPageView(view);
        for (const char* name : {"a", "b"}) {
            const std::string before = inForm(name);
            if (isLive())
                click(name);
            else
                PeluView.setFocusAnnot(pageView, field(name).getWidget(0)->getAnnot(), nullptr);
            pellumo::view::typeText(pageView, u"x");
            if (isLive())
                display().killFocus();
            else
                PeluView.clearFocusAnnot(pageView);
            names += inForm(name) != before ? name : "";
        }
        return names;
    }
    void saveAndOpenAgain(const std::string& name)
    {
        // The copy gets its own name, so form.pdf stays behind as it was saved.
        PDModel.saveDoc(document, SaveParams::full, nullptr, nullptr);
        std::filesystem::copy(bench.folder / "form.pdf", bench.folder / name);
        openFile(name);
        ASSERT_TRUE(context);
    }
    // Puts the field's rectangle, the number of annotations on the first page and the number of
    // pages into one text, which differs as soon as signing or saving rebuilds the pages.
    std::string placeOfSeal()
    {
        const HeldPage page = HeldPage::own(PDModel.acquirePage(document, 0));
        return pellumo::cos::text(Cos.getDictEntry(field("seal").getDict(), "Rect"_atom)) + " "
            + std::to_string(PDModel.getPageAnnotCount(page.get())) + " "
            + std::to_string(PDModel.getPageCount(document));
    }
    std::string print(const std::string& command) { return bench.run(command).output; }

    pellumo::KeyHolder person;
};

}

TEST_P(SignedXFAForms, AreLockedUntilTheirSignatureIsCleared)
{
    person.own({"ann"});
    openForm();
    EXPECT_EQ(typeEverywhere(), "ab");
    const std::string place = placeOfSeal();
    ASSERT_TRUE(sign());
    // "Total document signed" means that the signature covers the file to its end, so nothing may
    // be written after it.
    EXPECT_THAT(print("pdfsig -nocert form.pdf"),
        AllOf(HasSubstr("Signature is Valid"), HasSubstr("Total document signed")));
    EXPECT_THAT(
        print("qpdf --json form.pdf"), AllOf(HasSubstr("/FieldMDP"), HasSubstr("u:form[0].a[0]")));
    // The page that a dynamic file holds for other programs says "Please wait", while a static one
    // shows the form itself.
    EXPECT_EQ(print("pdftotext form.pdf -").find("Please wait") != std::string::npos, isLive());
    EXPECT_EQ(placeOfSeal(), place);
    // A save adds nothing as long as nobody has changed anything.
    const std::string asSigned = bench.read("form.pdf");
    // Saves once in the open document and once after opening it again, and both times the bytes
    // must stay the same. They are compared as a bool, so a failure doesn't print two whole PDFs.
    for (const bool isOpenedAgain : {false, true}) {
        if (isOpenedAgain)
            openFile("form.pdf");
        PDModel.saveDoc(document, SaveParams::full, nullptr, nullptr);
        EXPECT_TRUE(bench.read("form.pdf") == asSigned);
    }
    EXPECT_EQ(typeEverywhere(), "b");

    saveAndOpenAgain("signed.pdf");
    // b has been changed and saved since, so the signature must still be valid but need no longer
    // cover the whole file.
    EXPECT_THAT(print("pdfsig -nocert signed.pdf"), HasSubstr("Signature is Valid"));
    EXPECT_EQ(placeOfSeal(), place);
    EXPECT_EQ(typeEverywhere(), "b");
    // An alert that comes up while the signature is cleared gets a default answer, so the test
    // doesn't wait for a person.
    pellumo::ui::person().answerAlert
        = [](const pellumo::ui::Alert&) { return pellumo::ui::AlertAnswer{}; };
    DigSigHFT.resetSigField(document, field("seal").getDict());
    EXPECT_EQ(typeEverywhere(), "ab");
    EXPECT_TRUE(sign());
    EXPECT_EQ(typeEverywhere(), "b");
}

TEST_P(SignedXFAForms, AreLockedAsTheyAreOpenedWhenAnotherProgramHasSignedThem)
{
    openForm();
    // Nothing applies the lock here, and the signature has no /Reference. Opening the file has to
    // find the signed field and close what its manifest names.
    Cos.putDictEntry(
        field("seal").getDict(), "V"_atom, parse("<</Type /Sig /Contents <00> /Name (other)>>"));
    saveAndOpenAgain("signed.pdf");
    EXPECT_EQ(typeEverywhere(), "b");
}

// Which knows the fields of the PDF alone.
TEST_P(SignedXFAForms, KeepTheValuesThatAnotherProgramHasLocked)
{
    openForm();
    // The signature locks sum, which the template's manifest doesn't mention, and names it in two
    // spellings, with and without the last index.
    Cos.putDictEntry(field("seal").getDict(), "V"_atom,
        parse("<</Type /Sig /Contents <00> /Reference [<</TransformMethod /FieldMDP "
              "/TransformParams <</Action /Include /Fields [(form[0].sum)(form[0].sum[0])]>> >>] "
              ">>"));
    saveAndOpenAgain("signed.pdf");
    EXPECT_EQ(typeEverywhere(), "b");
    PDModel.saveDoc(document, SaveParams::full, nullptr, nullptr);
    openFile("signed.pdf");
    EXPECT_EQ(inForm("b"), "x");
    // sum was calculated as "!" while b was empty. With "x" in b a new calculation would give
    // "x!", so the old value shows that the lock held.
    EXPECT_EQ(inForm("sum"), "!");
}

// The name comes from the first character of the parameter: the empty string has only its closing
// zero and gives "Static", " --dynamic" begins with a space and gives "Live".
INSTANTIATE_TEST_SUITE_P(, SignedXFAForms, Values("", " --dynamic"),
    [](const auto& kind) { return *kind.param ? "Live" : "Static"; });
