/*
 * Checks the ratio parser, the corrections that a linear type makes to its request, and the names,
 * kinds and order of the values for an encoder. The last two read a small form with one barcode
 * field, for which a case states only the attributes and content that matter to it.
 */
#include "forms/xfa/template/barcodes/barcode_attributes.h"

#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/testing.h"
#include "pellumo/testing/host_test.h"

#include <sstream>

using namespace XFATesting;

namespace {

using XFABarcodeAttributes = pellumo::HostTest;

// The returned barcode belongs to the form, so the design must outlive its use.
struct BarcodeDesign : Design {
    explicit BarcodeDesign(const std::string& attributes, const std::string& content = {})
        : Design("<field name='f'><ui><barcode " + attributes + ">" + content
            + "</barcode></ui></field>")
    {
    }
    XFANodeImpl& barcode() const { return *PeekXFAChoice(&field(), XFATag::ui); }
};

}

TEST_F(XFABarcodeAttributes, ARatioIsOneNumberOrTwo)
{
    for (const auto& [text, ratio] : std::initializer_list<std::pair<const char*, double>>{
             {"3:1", 3}, {"5:2", 2.5}, {"2.5", 2.5}, {"1:2", 1}, {"0", 3}, {"", 3}})
        EXPECT_EQ(ParseWideNarrowRatio(text), ratio) << text;
}

TEST_F(XFABarcodeAttributes, TheTypeDecidesWhichOfThemCount)
{
    // The code3Of9 case has a start character too, which must not reach its data, as only codabar
    // takes it.
    for (const auto& [attributes, data, hasCheck, hasRatio] : {
             std::tuple{
                 "type='codabar' startChar='A' endChar='B' checksum='1mod10'", "A12B", false, true},
             {"type='code3Of9' startChar='A' checksum='1mod10'", "12", true, true},
             {"type='code128B'", "12", false, false},
             {"type='ean13' checksum='none'", "12", true, false},
         }) {
        // The temporary design lives until the end of this statement, long enough for the request
        // to be read.
        const xqBarcodeRequest request = ReadXFABarcode(BarcodeDesign(attributes).barcode(), "12");
        EXPECT_EQ(request.data.view(), data);
        EXPECT_EQ(request.hasCheck, hasCheck) << attributes;
        EXPECT_EQ(request.wideNarrowRatio.has_value(), hasRatio) << attributes;
        // Holds for codabar too, whose data has grown to four characters by then.
        EXPECT_EQ(request.dataLength, 2) << attributes;
        EXPECT_EQ(request.moduleWidth, xqMeasurement()) << attributes;
    }
}

TEST_F(XFABarcodeAttributes, AnEncoderGetsThemWithTheirTypes)
{
    // States moduleWidth twice: the text in the extras must replace the 1mm of the attribute.
    const BarcodeDesign design(
        "type='codeQR' moduleWidth='1mm' moduleHeight='0.5in' dataPrep='flateCompress' "
        "truncate='1' errorCorrectionLevel='2'",
        "<extras><integer name='Rows'>5</integer><extras><float name='Gap'>0.25</float>"
        "<boolean name='Fast'>1</boolean></extras><text name='moduleWidth'>wide</text></extras>");
    const PMPGenParamSet parameters = CollectXFABarcodeParameters(design.barcode());
    std::ostringstream text;
    for (const auto& [name, value] : parameters.parameters()) {
        // The index shows which kind the variant holds: here 0 is an integer, 2 a floating-point
        // number and 3 text.
        text << name << ':' << value.index() << '=';
        std::visit([&](const auto& typed) { text << typed << ' '; }, value);
    }
    EXPECT_EQ(text.str(),
        "dataPrep:3=flateCompress errorCorrectionLevel:3=2 moduleHeight:2=0.5 "
        "truncate:0=1 type:3=QRCode Rows:0=5 Gap:2=0.25 Fast:0=1 moduleWidth:3=wide ");
}
