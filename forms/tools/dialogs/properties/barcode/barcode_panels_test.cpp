/*
 * Drives the barcode tabs of the properties dialog by item ids, as a person would, and checks what
 * reaches the barcode's field and widget. The first test takes the script builder and detector on
 * their own. The others share a fixture that makes the fields, gives the barcode its symbology,
 * parameters and generated script, selects it and only then opens Properties, as the tabs read
 * their state when they load. Dialogs, alerts and file choices that a step opens are answered by
 * functions that must be set before that step.
 */
#include "forms/fields/base/script_record.h"
#include "forms/fields/kinds/barcode/barcode_field.h"
#include "forms/tools/authoring/fieldspanel/testing.h"
#include "forms/tools/dialogs/properties/barcode/barcode_defaults.h"
#include "forms/tools/dialogs/properties/barcode/value_script.h"

#include <fstream>

namespace {

using namespace pellumo::ui;
using testing::HasSubstr;

struct BarcodePanelsTest : LayoutTest {
    void SetUp() override
    {
        LayoutTest::SetUp();
        add("name");
        add(odd);
        field("name")->setValueText(plain("Ann"));
        field(odd)->setValueText(plain("7"));
        // The field list in TheValueIsEncodedAsChosen shows the two fields above but not this
        // password field.
        add("secret");
        field("secret")->setFlags(CPDField::addFlags, flagPassword);
        widget = static_cast<CBarcodeWidget*>(GetWidgetFromAnnot(add("code", "Barcode")));
        code = static_cast<CBarcodeField*>(widget->getField());
        widget->setSymbology("PDF417"_atom);
        widget->setParameters(ReadBarcodeDefaults().renderParams);
        SetNewBarcodeFieldValueScript(*code);
        pick({widget->getAnnot()});
        chooseCommand("Properties");
    }
    std::string value() const { return code->getValueString(FormString::pdfText).toText().utf8(); }

    static constexpr const char* odd = "x\"], y\\";
    CBarcodeWidget* widget = nullptr;
    CBarcodeField* code = nullptr;
};

TEST(BarcodeValueScript, HasTheFixedTextsThatOtherProgramsKnow)
{
    using enum BarcodeEncoding;
    // The lengths add up head, list, address and tail. For XFDF that is 107 + 11 + 11 + 76 = 205,
    // where the second 11 is the empty address with its key. The two tab forms differ by one, as
    // "false" is longer than "true".
    const std::size_t list = std::size("aFields: []") - 1;
    for (const auto& [encoding, length] : {std::pair{xfdf, 107 + list + 11 + 76},
             {values, 1267 + list + 96}, {namesAndValues, 1267 + list + 95}, {custom, 174}}) {
        std::u16string script = BuildBarcodeValueScript(encoding, {}, {});
        EXPECT_EQ(script.size(), length);
        EXPECT_EQ(DetectBarcodeValueMode(script), encoding);
        // One changed character in the head is enough for a generated script to count as custom.
        script[1] = u'?';
        EXPECT_EQ(DetectBarcodeValueMode(script), custom);
    }
}

TEST_F(BarcodePanelsTest, TheSymbologyKeepsItsDecodeCondition)
{
    clickItem("Options");
    EXPECT_EQ(valueOf("dcnd"), "Document Scanner");
    setItem("dcnd", "Fax Server");
    // Kept for two checks: the new symbology must change the parameters, and Undo must bring back
    // exactly these.
    const CAS::Cab forFax = widget->getParameters();
    setItem("symb", "QR Code");
    EXPECT_EQ(widget->getSymbology(), "QRCode"_atom);
    EXPECT_EQ(valueOf("dcnd"), "Fax Server");
    EXPECT_FALSE(forFax.equals(widget->getParameters().handle()));

    const BarcodeOptions before = ReadBarcodeDefaults();
    SaveBarcodeDefaults(ReadBarcodeOptions(*widget));
    EXPECT_EQ(ReadBarcodeDefaults().symbology, "QRCode"_atom);
    EXPECT_TRUE(ReadBarcodeDefaults().renderParams.equals(widget->getParameters().handle()));
    // Puts the earlier defaults back, so that QR Code does not stay the default after this test.
    SaveBarcodeDefaults(before);

    // Takes back the symbology alone. The Fax Server condition was an earlier step and stays.
    chooseCommand("Undo");
    EXPECT_EQ(valueOf("symb"), "PDF417");
    EXPECT_TRUE(forFax.equals(widget->getParameters().handle()));

    inNextDialog([] {}); // he cancels
    // Custom opens a dialog of its own. When that is cancelled the item must return to the
    // condition that still holds, and so must it after mng1.
    setItem("dcnd", "Custom");
    EXPECT_EQ(valueOf("dcnd"), "Fax Server");
    inNextDialog([] {});
    clickItem("mng1");
    EXPECT_EQ(valueOf("dcnd"), "Fax Server");
    inNextDialog([] {
        setItem("pecc", "8");
        clickItem("OK");
    });
    clickItem("dcst");
    // Only OK carries the chosen level into the parameters, and the condition then turns to Custom
    // without being chosen.
    EXPECT_EQ(widget->getParameters().getInt("ECC", -1), 8);
    EXPECT_EQ(valueOf("dcnd"), "Custom");

    // Sets a symbology behind the dialog's back that the list cannot show. Going to another tab
    // and back loads it again: the item stays blank and the mere display must not change the
    // widget.
    widget->setSymbology("Aztec"_atom);
    clickItem("General");
    clickItem("Options");
    EXPECT_EQ(valueOf("symb"), "");
    EXPECT_EQ(widget->getSymbology(), "Aztec"_atom);
}

TEST_F(BarcodePanelsTest, ABarcodeThatSharesTheSettingsKeepsThem)
{
    const CosObj shared = Cos.getDictEntry(widget->getAnnotDict(), "PMD"_atom);
    auto& other = static_cast<CBarcodeWidget&>(*GetWidgetFromAnnot(add("other", "Barcode")));
    for (const auto& [tab, item, text] :
        {std::tuple{"Options", "symb", "QR Code"}, {"Value", "capt", "mine"}}) {
        // Shares the dictionary anew in each round, because the edit of the round before gave the
        // first widget a dictionary of its own.
        for (CBarcodeWidget* each : {widget, &other})
            Cos.putDictEntry(each->getAnnotDict(), "PMD"_atom, shared);
        clickItem(tab);
        setItem(item, text);
    }
    // Both edits went to a private copy, so neither the other barcode nor the shared dictionary
    // shows a trace of them.
    EXPECT_EQ(other.getSymbology(), "PDF417"_atom);
    EXPECT_FALSE(Cos.dictHasKey(shared, "Caption"_atom));
}

TEST_F(BarcodePanelsTest, CompressionForHandheldScannersGetsAWarning)
{
    int warnings = 0;
    // The second answer carries true, and no alert follows it. The loop turns to "#1" three times,
    // but only the first two turns count: 2 warnings.
    person().answerAlert = [&](const Alert&) { return AlertAnswer{1, ++warnings == 2}; };
    clickItem("Options");
    setItem("comp", "on");
    EXPECT_EQ(warnings, 0);
    for (const char* condition : {"#1", "Fax Server", "#1", "Fax Server", "#1"})
        setItem("dcnd", condition);
    EXPECT_EQ(warnings, 2);
    EXPECT_EQ(code->getDataPrep(), CBarcodeField::compressData);
}

TEST_F(BarcodePanelsTest, TheValueIsEncodedAsChosen)
{
    clickItem("Value");
    EXPECT_EQ(valueOf("flds"), std::string{"name, "} + odd);
    setItem("bfld", "off");
    EXPECT_EQ(value(), "Ann\t7");
    // Makes the script custom and loads the tab again, so the field names can only come from the
    // list inside the custom script when rad2 returns to a generated one.
    setItem("rad3", "on");
    clickItem("General");
    clickItem("Value");
    setItem("rad2", "on");
    EXPECT_EQ(value(), "Ann\t7");
    setItem("bfld", "on");
    // The script joins the row of names and the row of values with a line feed, which is a
    // carriage return in the field's value.
    EXPECT_EQ(value(), std::string{"name\t"} + odd + "\rAnn\t7");

    setItem("pop1", "XML");
    // The caption is also the address in the XFDF script. Its quote is escaped twice, once for the
    // script and once for the XML, and arrives as an entity.
    setItem("capt", "a\"b");
    EXPECT_THAT(value(), HasSubstr("href=\"a&quot;b\""));
    chooseCommand("Undo");
    EXPECT_EQ(valueOf("capt"), "");

    setItem("rad3", "on");
    EXPECT_THAT(valueOf("java"), testing::StartsWith("/* Customize: */\r\ntry"));
    person().answerQuestion = [](const Question&) { return "event.value = 'mine'"; };
    clickItem("edit");
    EXPECT_EQ(value(), "mine");
    // The edited script has no field list any more, yet the way back to a generated one still
    // encodes the field.
    setItem("rad2", "on");
    EXPECT_THAT(value(), HasSubstr(">Ann</value"));
}

TEST_F(BarcodePanelsTest, TheCertificateComesFromAFileAndBackWithoutOne)
{
    // A self-signed certificate in DER form. Its private key is thrown away, since only the public
    // part is imported.
    const std::string file = std::filesystem::path{std::getenv("XDG_CONFIG_HOME")} / "to.cer";
    ASSERT_EQ(std::system(("openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes "
                           "-keyout /dev/null -subj /CN=Office -outform DER 2>/dev/null >"
                  + file)
                              .c_str()),
        0);
    findControl("Encryption").visible = true; // no setting shows the tab
    clickItem("Encryption");
    setItem("secr", "on"); // and he cancels
    EXPECT_EQ(valueOf("secr"), "off");

    person().chooseFiles = [&](const FileDialog&) { return std::vector{file}; };
    setItem("secr", "on");
    const std::string certificate = code->getCertificate();
    EXPECT_EQ(certificate.size(), std::filesystem::file_size(file));
    EXPECT_THAT(narrow(findControl("cpsb").text()), HasSubstr("Office"));
    // A raw certificate time ends in Z, so its absence shows that the date was formatted for
    // display.
    EXPECT_THAT(narrow(findControl("cpvt").text()), testing::Not(HasSubstr("Z")));

    // One byte more than the importer's limit of 65536. The refusal must leave the certificate
    // from before in place.
    std::ofstream{file} << std::string(65537, 'x');
    EXPECT_NE(refusalOf([] { clickItem("impf"); }), "");
    setItem("secr", "off");
    EXPECT_EQ(code->getCertificate(), "");
    // The file holds only junk by now, so the certificate can come from nowhere but the panel's
    // own memory.
    setItem("secr", "on");
    EXPECT_EQ(code->getCertificate(), certificate);
    EXPECT_EQ(refusalOf([] { clickItem("srch"); }), "Search for Certificate Not Yet Implemented");
}

}
