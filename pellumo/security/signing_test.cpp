/*
 * Signs small forms on disk and has them judged by outside programs: qpdf checks the structure of
 * the file, and pdfsig the signature. A test gives the person a key, opens a form, certifies it,
 * and then looks at the open document and at the file in `path`. The table at the end needs no
 * document and checks when a shown text counts as another number than its value.
 */
#include "pellumo/api/numeric_text.h"
#include "pellumo/model/testing.h"
#include "pellumo/security/document_signing.h"
#include "pellumo/security/testing.h"
#include "pellumo/ui/dialogs.h"

#include <gmock/gmock.h>

namespace pellumo::security {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

// openForm has to come before verify, since it sets `path`, and `person.own` before certify, which
// takes the first identity and throws if there is none.
struct Signing : ModelTest {
    // A file whose page has a signature field and one for a text.
    PDDoc openForm(const std::string& encryption = {})
    {
        const PDDoc document = newDocument(1);
        const CosDoc objects = PDModel.getCosDoc(document);
        const CosObj form
            = cos::parseInto(objects, "<< /Fields [<< /T (name) /FT /Tx /V (secret) >>] >>");
        Cos.putDictEntry(Cos.getDocRoot(objects), internAtom("AcroForm"), form);
        // Put both in the page's Annots and in the form's Fields, so one dictionary is the field
        // and its widget.
        const CosObj seal = Cos.newDictionary(objects, true, 5);
        for (const auto& [key, value] : std::initializer_list<std::pair<const char*, const char*>>{
                 {"T", "(seal)"}, {"FT", "/Sig"}, {"Type", "/Annot"}, {"Subtype", "/Widget"},
                 {"Rect", "[0 0 90 30]"}})
            Cos.putDictEntry(seal, internAtom(key), cos::parseInto(objects, value));
        const CosObj widgets = Cos.newArray(objects, false, 1);
        Cos.insertArrayItem(widgets, 0, seal);
        Cos.putDictEntry(dictionaryOf(document, 0), internAtom("Annots"), widgets);
        // Goes in front of the text field, so index 0 is the seal that certify signs, and index 1
        // the text that fillIn changes.
        Cos.insertArrayItem(Cos.getDictEntry(form, internAtom("Fields")), 0, seal);
        const std::string file = saveToNewFile(document, "plain.pdf");
        path = newFile("form.pdf");
        // The tests go on with the copy that qpdf writes, which is encrypted if the options say
        // so.
        EXPECT_TRUE(bench.run("qpdf " + encryption + " " + file + " " + path).succeeded);
        return openFile(path);
    }

    static CosObj fieldOf(PDDoc document, int index)
    {
        const CosObj form
            = Cos.getDictEntry(Cos.getDocRoot(PDModel.getCosDoc(document)), internAtom("AcroForm"));
        return Cos.getArrayItem(Cos.getDictEntry(form, internAtom("Fields")), index);
    }

    static bool certify(PDDoc document)
    {
        const Identity signer = findIdentities().at(0);
        return signDocument(document, fieldOf(document, 0), signer, unlock(signer),
            Certification::permitsFillInAndComments, FieldValues{document});
    }

    // `value` is in PDF syntax, so a text needs its parentheses. It is saved at once, because
    // verify reads the file and not the open document.
    void fillIn(PDDoc document, const char* value) const
    {
        Cos.putDictEntry(fieldOf(document, 1), internAtom("V"),
            cos::parseInto(PDModel.getCosDoc(document), value));
        PDModel.saveDoc(document, SaveParams::full, nullptr, nullptr);
    }

    // With -nocert pdfsig does not validate the certificate, so the keys of the tests need no
    // known issuer, and the result speaks of the signed bytes.
    std::string verify(const std::string& options = {}) const
    {
        return bench.run("pdfsig -nocert " + options + " " + path).output;
    }

    Workbench bench;
    KeyHolder person;
    std::string path;
};

TEST_F(Signing, HoldsForTheFileAsItWasAndLetsOthersFillItIn)
{
    person.own({"ann"});
    const PDDoc document = openForm();
    ASSERT_TRUE(certify(document));
    EXPECT_TRUE(CoreTool.isDocCertified(document));
    // Signing has to save the document itself and leave no change pending.
    EXPECT_EQ(PDModel.getDocFlags(document) & docModified, 0U);
    EXPECT_THAT(verify(),
        AllOf(HasSubstr("Signature is Valid"), HasSubstr("Total document signed"),
            HasSubstr("Signer Certificate Common Name: ann")));
    EXPECT_TRUE(bench.run("qpdf --check " + path).succeeded);
    EXPECT_FALSE(certify(document)) << "it is signed already";

    fillIn(document, "(new)");
    // The new value comes after the signed bytes, so the signature still holds, but no longer for
    // the whole file.
    EXPECT_THAT(verify(), AllOf(HasSubstr("Signature is Valid"), HasSubstr("Not total document")));
}

TEST_F(Signing, TheValueIsFoundWithoutTheKeyOfAnEncryptedFile)
{
    person.own({"ann"});
    ASSERT_TRUE(certify(openForm("--encrypt '' owner 256 --")));
    EXPECT_THAT(verify(), HasSubstr("Signature is Valid"));
    // PDF leaves the Contents of a signature out of the encryption of strings. pdfsig has found it
    // in the file, and here the program has to find it through its own objects after opening the
    // file again.
    EXPECT_TRUE(DigSigPrivHFT.canRemoveCertification(openFile(path))) << "it is read otherwise";
}

TEST_F(Signing, OnlyItsAuthorTakesACertificationOutAndNothingOfItStays)
{
    person.own({"ann"});
    const PDDoc document = openForm();
    ASSERT_TRUE(certify(document));
    EXPECT_EQ(DigSigHFT.getCertificationField(document), fieldOf(document, 0));
    person.own({"dan"});
    EXPECT_FALSE(DigSigPrivHFT.canRemoveCertification(document));
    person.own({"ann", "dan"});
    EXPECT_TRUE(DigSigPrivHFT.canRemoveCertification(document));

    // With dan's key alone the reset has to leave both the certification and the signed field as
    // they are.
    person.own({"dan"});
    DigSigHFT.resetSigField(document, fieldOf(document, 0));
    EXPECT_TRUE(CoreTool.isDocCertified(document)) << "a reset has taken it out";
    EXPECT_TRUE(DigSigHFT.isSigFieldSigned(document, fieldOf(document, 0), nullptr));
    person.own({"ann"});
    // Answer 2 declines, and the default answer further down agrees.
    ui::person().answerAlert = [](const ui::Alert&) { return ui::AlertAnswer{2}; };
    DigSigHFT.resetSigField(document, fieldOf(document, 0));
    EXPECT_TRUE(CoreTool.isDocCertified(document)) << "he didn't mean to";
    ui::person().answerAlert = [](const ui::Alert&) { return ui::AlertAnswer{}; };
    DigSigHFT.resetSigField(document, fieldOf(document, 0));
    EXPECT_FALSE(CoreTool.isDocCertified(document));
    EXPECT_EQ(Cos.getObjectType(DigSigHFT.getCertificationField(document)), CosKind::null);
    fillIn(document, "(new)");
    // "secret" was the first value of the text field. If the save had only appended the new one,
    // the old bytes would still be found here.
    EXPECT_THAT(bench.run("cat " + path).output,
        AllOf(Not(HasSubstr("ByteRange")), Not(HasSubstr("secret"))));
    // The emptied field can be signed again.
    ASSERT_TRUE(certify(document));
    EXPECT_THAT(verify(), HasSubstr("Signature is Valid"));
}

TEST(ShownNumbers, AreOthersUnlessTheyWereOnlyFormatted)
{
    // True marks a text that shows another number: 100000 as 1,000.00 is off by a factor of 100.
    // Rounding 0.195 to 20%, separators of either style, parentheses for a minus, or the day out
    // of a date are only format, and a word without digits is no other number either.
    for (const auto& [value, shown, isOther] :
        std::initializer_list<std::tuple<const char*, const char*, bool>>{{"999999", "100", true},
            {"100000", "1,000.00 EUR", true}, {"1", "100", true},
            {"1234.567", "EUR 1.234,57", false}, {"-5", "(5.00)", false}, {"0.195", "19.5%", false},
            {"0.195", "20%", false}, {"1200", "1,200", false}, {"123456789", "123-45-6789", false},
            {"0", "-", false}, {"2026-12-31", "31", false}, {"7", "seven", false}})
        EXPECT_EQ(showsOtherNumber(value, shown), isOther) << value << " as " << shown;
}

}
}
