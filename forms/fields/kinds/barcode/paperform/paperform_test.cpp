/*
 * Exercises two-dimensional barcode fields by what ends up in the document: the drawn appearance,
 * the stored scripts and the exported data. PaperFormTest builds a form with a barcode widget,
 * asks for its error and its appearance, and requires that the two agree. Further tests draw
 * through PMDBarcode from a hand-made description, follow the version scripts that a barcode field
 * brings, and run the string exports with host calls replaced for a scope. The last test checks
 * the image packer against zlib's own unpacking.
 */
#include "forms/document/datafiles/data_files.h"
#include "forms/document/formdata/testing.h"
#include "forms/engine/barcodes/encoders/data_preparation.h"
#include "forms/fields/above/scripts.h"
#include "forms/fields/appearance/content/content_writer.h"
#include "forms/fields/kinds/barcode/barcode_field.h"
#include "forms/fields/kinds/barcode/paperform/image_flate.h"
#include "forms/fields/kinds/barcode/paperform/pmd_barcode.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/testing/replaced.h"

#include <gmock/gmock.h>
#include <zlib.h>

#include <fstream>
#include <random>

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace {

class PaperFormTest : public FormDataTest {
protected:
    // The rectangle is 144 by 72 points, two inches by one, which matches the size in `qr`. The
    // description goes inside the PMD dictionary, the entries beside it on the widget.
    CBarcodeWidget& showBarcode(const std::string& description, const std::string& entries = "")
    {
        showForm({"<</Subtype /Widget /FT /Tx /T (code) /V (data) /Rect [0 0 144 72] /PMD <<"
            + description + ">>" + entries + ">>"});
        return static_cast<CBarcodeWidget&>(*find("code")->getWidget(0));
    }
    // "symbol", or the reason for the gray box.
    std::string outcomeOf(CBarcodeWidget& widget)
    {
        // The reason comes from one call and the drawing from another, so the two checks tie them
        // together: an image is drawn exactly when there is no reason, and 0.75 gray is set
        // exactly when there is one.
        const std::string reason = widget.getEncodingError(text("data")).utf8();
        widget.buildAppearance(text("data"), false);
        const std::string drawing = drawingOf("code");
        EXPECT_EQ(drawing.find(" Do") == drawing.npos, !reason.empty()) << drawing;
        EXPECT_EQ(drawing.find("0.75 g") == drawing.npos, reason.empty()) << drawing;
        return reason.empty() ? "symbol" : reason;
    }
    CosObj encryption()
    {
        const CosObj dictionary = Cos.newDictionary(PDModel.getCosDoc(document), false, 1);
        Cos.putDictEntry(
            dictionary, "Certificate"_atom, NewContentStream(PDModel.getCosDoc(document), "key"));
        return dictionary;
    }
    std::string storedScripts()
    {
        return describe(
            Cos.getDictEntry(Cos.getDocRoot(PDModel.getCosDoc(document)), "Names"_atom));
    }
};

const std::string qr = "/Symbology /QRCode /Width 2 /Height 1 ";
const std::string failed = "Barcode could not be drawn";

}

TEST_F(PaperFormTest, AWidgetShowsItsSymbolOrAGrayBoxWithAReason)
{
    struct Case {
        std::string description, outcome, entries = "";
    };
    // Resolution 0 counts as 300 dots an inch, a Caption of 7 is no string and so no caption, and
    // an array is skipped as a parameter, so those rows still draw.
    for (const Case& each :
        std::initializer_list<Case>{
            {qr, "symbol"},
            {qr + "/Resolution 0 /Caption <FEFF03A9> /Other [1] /ECC (x)", "symbol", "/DataPrep 1"},
            {qr + "/" + std::string(120, 'n') + " 1 /Caption 7", "symbol", "/MK <</R 90>>"},
            {"/Symbology /QRCode /Height 1", failed, "/MK <</R 90>>"},
            {qr, failed, "/DataPrep /Yes"},
            {qr + "/Resolution 2147483647", failed},
            {qr + "/Resolution 0.0001", "Barcode field is too small"},
            {"/Symbology /DataMatrix /moduleWidth 0.003 /Caption (c)",
                "Barcode field is too small"},
            {"/Symbology /PDF417 /Width 2 /Height 0.1", "Too much data for this barcode"},
            {"/Symbology (../QRCode)", "Barcode encoder is missing"},
            {"/Symbology 3", failed},
            {"", failed},
        })
        EXPECT_EQ(outcomeOf(showBarcode(each.description, each.entries)), each.outcome)
            << each.description;
}

TEST_F(PaperFormTest, ACertificateOnFieldOrWidgetKeepsTheDataOffThePaper)
{
    // The dotted name makes a parent field with a kid. The certificate goes on one of them at a
    // time, and even with /DataPrep 0 the call must throw and not hand back the plain data.
    for (const bool isOnField : {true, false}) {
        showForm({widget("code.x", "/FT /Tx /DataPrep 0 /PMD <<" + qr + ">>")});
        const CosObj field = Cos.getArrayItem(
            Cos.getDictEntry(GetAllFields(document, true)->getFormDict(), "Fields"_atom), 0);
        const CosObj kid = Cos.getArrayItem(Cos.getDictEntry(field, "Kids"_atom), 0);
        Cos.putDictEntry(isOnField ? field : kid, "Encrypt"_atom, encryption());
        EXPECT_THROW(PrepareWidgetData(kid, field, CAS::Text::fromBytes("secret").handle()),
            DataPrepCommon::Exception);
    }
    CBarcodeWidget& barcode = showBarcode(qr);
    Cos.putDictEntry(barcode.getAnnotDict(), "Encrypt"_atom, encryption());
    EXPECT_EQ(outcomeOf(barcode), "The encryption of the barcode data failed.");
}

TEST_F(PaperFormTest, AskingForTheErrorOrTheSizeAddsNothingToTheDocument)
{
    CBarcodeWidget& barcode = showBarcode(qr + "/Caption (c)");
    // Making an object uses up a number itself, so before + 1 means that nothing else was created
    // in between.
    const auto nextId = [&] { return Cos.getObjectNumber(parse("<<>>")); };
    const auto before = nextId();
    barcode.getEncodingError(text("data"));
    Fixed width = 0, height = 0;
    barcode.getPreferredSize(width, height);
    EXPECT_EQ(nextId(), before + 1);
    // The symbol is 87 dots wide and high, and at 300 an inch a dot is 72 / 300 = 0.24 points, so
    // 20.88 in all. Both sides get 1 point more, and the height another 6 for the caption band.
    // Fixed numbers have 16 fraction bits, hence 65536.
    EXPECT_NEAR(width / 65536.0, 87 * 0.24 + 1, 0.01);
    EXPECT_NEAR(height / 65536.0, 87 * 0.24 + 7, 0.01);

    barcode.setRect({0, height, width, 0});
    EXPECT_EQ(outcomeOf(barcode), "symbol");
}

TEST_F(PaperFormTest, ADescribedBarcodeIsDrawnIntoTheCallersAppearance)
{
    showForm({});
    XFABarcodeParams params{.type = OwnedText{CAS::Text::fromBytes("pdf417").release()},
        .data = OwnedText{CAS::Text::fromBytes("data").release()},
        .width = fixedFromInt(144),
        .height = fixedFromInt(78),
        .caption = OwnedText{CAS::Text::fromBytes("Caption").release()}};
    const auto draw = [&] {
        ContentWriter writer;
        writer.setBBox({0, params.height, params.width, 0});
        PMDBarcode{}.drawIntoAppearance(PDModel.getCosDoc(document), writer, params, nullptr);
        return writer.getContent();
    };
    // The band takes 6 of the 78 points, so one inch is asked of the encoder. The symbol's 72
    // points are then shared with the caption: 66 for the image, set 6 above the bottom.
    EXPECT_THAT(draw(), AllOf(HasSubstr("144 0 0 66 0 6 cm\n/PmdIm"), HasSubstr("(Caption)")));
    params.certificate = "key";
    params.certificateLength = 3;
    EXPECT_THAT(draw(), AllOf(HasSubstr("0.75 g"), Not(HasSubstr("Do"))));
}

TEST_F(PaperFormTest, ASymbolOfItsOwnSizeStandsWhereATextWould)
{
    showForm({});
    const XFABarcodeParams params{.type = OwnedText{CAS::Text::fromBytes("QRCode").release()},
        .data = OwnedText{CAS::Text::fromBytes("data").release()},
        .width = fixedFromInt(100),
        .height = fixedFromInt(60)};
    const auto draw = [&](TextEditAttrs::HorizontalAlign across, TextEditAttrs::VerticalAlign up) {
        ContentWriter writer;
        writer.setBBox({0, params.height, params.width, 0});
        TextEditAttrs place;
        place.hAlign = across;
        place.vAlign = up;
        PMDBarcode{}.drawIntoAppearance(
            PDModel.getCosDoc(document), writer, params, nullptr, &place);
        EXPECT_EQ(writer.getBBox().right, params.width);
        return writer.getContent();
    };
    // The symbol measures 20.88 points, so the top leaves 60 - 20.88 = 39.12 below it, and the
    // centre (100 - 20.88) / 2 = 39.56 beside it.
    EXPECT_THAT(draw(TextEditAttrs::left, TextEditAttrs::top),
        AllOf(HasSubstr("1 0 0 1 0 39.12 cm"), HasSubstr("20.88 0 0 20.88 0 0 cm")));
    EXPECT_THAT(
        draw(TextEditAttrs::centre, TextEditAttrs::bottom), HasSubstr("1 0 0 1 39.56 0 cm"));
}

TEST_F(PaperFormTest, TheDocumentAsksForTheHighestVersionThatItsBarcodesNeed)
{
    showScriptedForm();
    expect({{"global.ZRVK_PMD_Check = false; [global.ZRVK_PMD_Check, global.ZRVK_PMD_Installed, "
             "global.ZRVK_PMD_Version == app.viewerVersion] + ''",
        "true,true,true"}});

    // A field name that would close the string literal and add a statement of its own. The stored
    // script has to carry its quote, backslash and newline as Unicode escapes, and hacked staying
    // undefined shows that the name was read as text.
    const std::string hostile = "a\"); hacked = 1; (\"%version\\\n";
    run("ZRVK = {}");
    InstallPMDVersionScripts(document, text(hostile).toText(), "9.5");
    expect({{"ZRVK.PMD_Need_Version", "9.5"}, {"typeof hacked", "undefined"}});
    EXPECT_THAT(storedScripts(),
        AllOf(HasSubstr("FieldInit_" + hostile), HasSubstr("getField(\"a\\u0022); hacked"),
            HasSubstr("%version\\u005C\\u000A\").value = \"\";\r\n")));

    // Versions compare as numbers: 10 replaces 9.5, though it sorts first as text, and the lower
    // 7.05 then changes nothing.
    for (const char* version : {"10", "7.05"})
        InstallPMDVersionScripts(document, CAS::Text::fromBytes("b"), version);
    expect({{"ZRVK.PMD_Need_Version", "10"}});
    // A current value that is no number counts for nothing: 9 takes its place, and the statement
    // in it isn't run.
    run("ZRVK.PMD_Need_Version = '99; hacked = 1'");
    InstallPMDVersionScripts(document, CAS::Text::fromBytes("b"), "9");
    expect({{"ZRVK.PMD_Need_Version", "9"}, {"typeof hacked", "undefined"}});
    EXPECT_THAT(console, testing::IsEmpty());
    EXPECT_THAT(alerts, testing::IsEmpty());

    InstallPMDVersionScripts(document, CAS::Text::fromBytes("b"), "20");
    EXPECT_THAT(alerts, testing::ElementsAre(HasSubstr("requires a newer version")));
}

TEST_F(PaperFormTest, ANewBarcodeFieldBringsTheScripts)
{
    const auto addBarcode = [&] {
        const PDPage page = PDModel.acquirePage(document, 0);
        const PDAnnot widget = PDModel.createPageAnnot(page, -2, "Widget"_atom, {});
        PDModel.releasePage(page);
        return GetAllFields(document, true)->addWidgetToField(text("code"), "Barcode"_atom, widget);
    };
    showForm({});
    // With JavaScript switched off the scripts are still stored, but not run. The preference is on
    // again before `typeof ZRVK` is asked, so undefined there means that they hadn't run.
    PeluViewUserInterface.setBoolPref("JSPrefs", "EnableJS", false);
    EXPECT_TRUE(addBarcode());
    PeluViewUserInterface.setBoolPref("JSPrefs", "EnableJS", true);
    EXPECT_THAT(storedScripts(),
        AllOf(HasSubstr("FieldInit_code"), HasSubstr("Need_Version = 6.02;"), HasSubstr("_PMD1")));
    EXPECT_EQ(run("typeof ZRVK"), "undefined");
    for (const char* name : {"Žofie", "shipment"}) {
        CPDField* field = find("code") ? find("code") : find("Žofie");
        field->rename(text(name), nullptr, false);
        const std::string scripts = storedScripts();
        // The first and last match differ as soon as there are two, so a rename mustn't leave the
        // script of the old name behind.
        EXPECT_EQ(scripts.find("FieldInit_"), scripts.rfind("FieldInit_")) << scripts;
    }

    showForm({});
    // Reading the version takes the new field away in the middle of the installation, and the call
    // has to notice and report failure.
    run("ZRVK = {get PMD_Need_Version() { removeField('code'); return 9 }}");
    EXPECT_FALSE(addBarcode());
}

TEST_F(PaperFormTest, AFormsScriptGetsItsDataAsAString)
{
    // Octal 353 is ë in the encoding of PDF strings, and 8192 in Ff marks a password field, so
    // hush is expected only where bNoPassword is false.
    showScriptedForm({textField("a", "/V (Zo\353)"), textField("b", "/V <FEFF004103A9>"),
        textField("c", "/V (hush) /Ff 8192"), textField("d")});
    // The folder above the temporary files, found by way of a new one. It has to be empty at the
    // end, also after the exports that fail.
    const std::filesystem::path temporary
        = NewTempFile()->parent().parent().getNameAsText(CAS::PathName::posix).utf8();
    // The string exports mustn't go through these script functions, which a form can replace like
    // this.
    run("exportAsFDF = exportAsXFDF = function () { throw 'called' }");
    const auto result
        = [&](const std::string& call) { return ScriptObjectsTest::outcomeOf(call, "Field"); };

    for (const char* call : {"exportAsFDFStr()", "exportAsFDFStr({cHRef: 'http://x/y.pdf'})"})
        EXPECT_THAT(result(call),
            AllOf(testing::StartsWith("%FDF-1.2"), HasSubstr("(Zoë)"), HasSubstr("<FEFF004103A9>"),
                Not(HasSubstr("hush")), HasSubstr("%%EOF")));
    EXPECT_THAT(result("exportAsFDFStr({cHRef: 'y.pdf', aFields: ['d'], bAllFields: true})"),
        AllOf(
            HasSubstr("(y.pdf)"), HasSubstr("(d)"), Not(HasSubstr("/ID")), Not(HasSubstr("(a)"))));
    EXPECT_THAT(result("exportAsXFDFStr({cHRef: 'é&.pdf', bNoPassword: false, bBase64: true})"),
        AllOf(HasSubstr("href=\"é&amp;.pdf\""), HasSubstr("AΩ"), HasSubstr("hush")));
    expect(
        {
            {"exportAsTextStr({aFields: ['a']})", "a\rZoë\r"},
            {"exportAsTextStr({aFields: ['a', 'b']})", "a\tb\rZoë\tAΩ\r"},
            {"/<f href=\"\"/.test(exportAsXFDFStr({cHRef: ''}))", "true"},
            {"exportAsXFDFStr({bAnnotations: true})", "error 9"},
            {"exportAsXFDFStr({bAnnotations: true, bBase64: true}).substr(0, 7)", "PD94bWw"},
            {"getField('d').value = Array(9000).join('Ω'); /%%EOF/.test(exportAsFDFStr())", "true"},
            {"try { exportAsXFAStr() } catch (e) { e.number + ' ' + /no XML form/.test(e.message) "
             "}",
                "14 true"},
        },
        "Field");
    {
        const pellumo::Replaced failing{
            XFA.exportAnnotsAsXFDF, [](FileSystem, ::Path, CosDoc) { return false; }};
        EXPECT_EQ(result("exportAsXFDFStr()"), "error 14");
    }
    {
        const pellumo::Replaced refusing{PDModel.checkDocPermission, [](auto...) { return 1; }};
        EXPECT_EQ(result("exportAsTextStr()"), "error 11");
    }
    EXPECT_TRUE(std::filesystem::is_empty(temporary));
}

TEST_F(PaperFormTest, OnlyTheAddressOfAPackageChanges)
{
    // Static, so that the replacement below can call it without a capture. The text old.pdf also
    // stands in an element, and the first pdf element lacks the XDP namespace; only the href of
    // the last may change.
    static constexpr auto packageOf = [](const std::string& address) {
        return "<a>old.pdf</a><pdf href=\"data\"/><pdf href=\"" + address + "\" xmlns=\""
            + XFANamespace::xdp + "pdf/\"/>";
    };
    showScriptedForm();
    const pellumo::Replaced isXFA{XFA.isXFADocument, [](auto...) { return true; }};
    const pellumo::Replaced writing{
        XFA.exportFormDataEx, [](FileSystem fileSystem, ::Path path, auto...) {
            const CAS::Path file{path, fileSystem};
            std::ofstream{file.getNameAsText(CAS::PathName::posix).utf8()} << packageOf("old.pdf");
            return true;
        }};
    EXPECT_EQ(run("exportAsXFAStr()"), packageOf("old.pdf"));
    EXPECT_EQ(run("exportAsXFAStr('é\"&b')"), packageOf("é&quot;&amp;b"));

    const pellumo::Replaced failing{XFA.exportFormDataEx, [](auto...) { return false; }};
    EXPECT_EQ(run("try { exportAsXFAStr() } catch (e) { e.number }"), "12");
}

TEST(SymbolImage, UnpacksToItsSamples)
{
    std::minstd_rand random;
    // 258 is the longest match that deflate can express and 32768 the greatest distance, so the
    // last length tests lines whose predecessor is out of reach.
    for (const std::size_t lineBytes : {1, 2, 3, 5, 113, 258, 1000, 24577, 32768, 32769}) {
        std::string samples;
        // Runs of 1 to 299 bytes make 299 * 300 / 2 = 44850 bytes, more than the longest line, so
        // the copying below can't reach back before the start.
        for (std::size_t run = 1; run < 300; ++run)
            samples.append(run, static_cast<char>(random()));
        while (samples.size() < 100'000) {
            for (std::size_t count = random() % 600; count > 0; --count)
                samples += samples[samples.size() - lineBytes];
            samples += static_cast<char>(random());
        }
        const std::string packed = DeflateSymbolImage(samples, lineBytes);
        std::string unpacked(samples.size(), '\0');
        uLongf length = unpacked.size();
        EXPECT_EQ(uncompress(reinterpret_cast<Bytef*>(unpacked.data()), &length,
                      reinterpret_cast<const Bytef*>(packed.data()), packed.size()),
            Z_OK);
        EXPECT_TRUE(unpacked == samples) << lineBytes;
        EXPECT_LT(packed.size(), samples.size() / 10) << lineBytes;
    }
}
