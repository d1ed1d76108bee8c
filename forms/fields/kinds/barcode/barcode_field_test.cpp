/*
 * Checks, on small forms built from dictionary text, how a barcode field and its widget read and
 * write their PDF entries, and how the reference wrappers treat empty and closed objects.
 * newBarcode builds a form with the single field "a", and pmdOf prints the widget's PMD
 * dictionary, so that expectations cover the order of its entries as well as their values.
 */
#include "forms/fields/kinds/barcode/barcode_field.h"
#include "forms/fields/testing.h"

#include "forms/engine/barcodes/encoders/data_preparation.h"
#include "forms/fields/kinds/barcode/paperform/pmd_barcode.h"
#include "forms/fields/support/host_refs.h"

namespace {

class BarcodeFieldTest : public FieldsTest {
protected:
    CBarcodeField& newBarcode(const std::string& entries)
    {
        // The cast below is unchecked: the entries passed in must make the tree build a barcode
        // field, and the tests that call this all give it a PMD.
        newForm({"<< /T (a) /FT /Tx /Subtype /Widget /Rect [0 0 144 36] " + entries + " >>"});
        return static_cast<CBarcodeField&>(*find("a"));
    }
    static std::string pmdOf(CPDField& field)
    {
        return pellumo::cos::text(Cos.getDictEntry(field.getWidget(0)->getAnnotDict(), "PMD"_atom));
    }
};

}

TEST_F(BarcodeFieldTest, ParametersGoThroughACabinetButForThoseOfEverySymbology)
{
    CBarcodeField& field = newBarcode(
        "/PMD << /Symbology /PDF417 /Version 1 /nCodeWordRow 4 /ECC 2.5 /Old (x) /Round true >>");
    auto& widget = static_cast<CBarcodeWidget&>(*field.getWidget(0));
    CAS::Cab parameters = widget.getParameters();
    // Of the six entries Symbology and Version are reserved, which leaves nCodeWordRow, ECC, Old
    // and Round.
    EXPECT_EQ(parameters.numKeys(), 4);
    EXPECT_EQ(parameters.getInt("nCodeWordRow", 0), 4);
    parameters.removeKey("Old");
    parameters.putInt("Version", 7);
    parameters.putString("New", "text");
    widget.setParameters(parameters);
    // Version stays 1 because the cabinet's 7 is passed over, Old is gone because the cabinet
    // lacks it, and the two code word counts are 0 because the symbology is PDF417.
    EXPECT_EQ(pmdOf(field),
        "<</Symbology /PDF417/Version 1/nCodeWordRow 0/ECC 2.5/Round true/New (text)"
        "/nCodeWordCol 0>>");

    // A cabinet within the cabinet can't become a parameter. The call has to fail before it
    // changes anything, which the comparison with the earlier text proves.
    parameters.putCab("Inner", CAS::Cab::create());
    const std::string before = pmdOf(field);
    EXPECT_NE(tryHost([&] { widget.setParameters(parameters); }), 0);
    EXPECT_EQ(pmdOf(field), before);
}

TEST_F(BarcodeFieldTest, TheSymbolIsAsLargeAsTheWidget)
{
    CBarcodeField& field = newBarcode("/PMD << >>");
    // 72 points make 1 inch and 18 points a quarter of one.
    field.getWidget(0)->setRect({0, fixedFromInt(18), fixedFromInt(72), 0});
    EXPECT_EQ(pmdOf(field), "<</Width 1.0/Height 0.25>>");

    // A resolution that isn't above zero counts as 300 dots per inch: 150 dots are then half an
    // inch, or 36 points. At 600 they are 18 points.
    for (const double resolution : {300.0, 0.0, -1.0})
        EXPECT_EQ(BarcodeDotsToPoints(150, resolution), fixedFromInt(36)) << resolution;
    EXPECT_EQ(BarcodeDotsToPoints(150, 600), fixedFromInt(18));
}

TEST_F(BarcodeFieldTest, DataAreCompressedButNeverSentOutUnprotected)
{
    CBarcodeField& field = newBarcode("/PMD << >> /V (aaaaaaaaaaaaaaaaaaaaaaaaaaaaaa)");
    EXPECT_EQ(field.getDataPrep(), CBarcodeField::noDataPrep);
    EXPECT_EQ(field.prepareData().size(), 30);
    field.setDataPrep(CBarcodeField::compressData);
    EXPECT_EQ(field.prepareData().substr(0, 3), "\x81\x01\x78");
    EXPECT_LT(field.prepareData().size(), 20);

    // These bytes are no usable certificate, so preparing has to throw rather than return the data
    // unencrypted. Once the entry is removed, it works again.
    field.setCertificate("certificate");
    EXPECT_EQ(field.getCertificate(), "certificate");
    EXPECT_THROW(field.prepareData(), DataPrepCommon::Exception);
    field.removeCertificate();
    EXPECT_EQ(field.getCertificate(), "");
    EXPECT_NO_THROW(field.prepareData());
}

TEST_F(BarcodeFieldTest, ObjectsAreReadThroughReferences)
{
    newForm({});
    CosDoc objects = PDModel.getCosDoc(document);
    CosObjectRef object;
    object.newName(objects, "Name"_atom);
    EXPECT_EQ(object.getStringBytes().data(), nullptr);
    // A null text still makes a string object, but one whose text comes back with a null handle.
    object.newString(objects, nullptr);
    EXPECT_EQ(object.getType(), CosKind::string);
    EXPECT_EQ(object.copyToText().handle(), nullptr);
    object.newString(objects, CAS::Text::fromBytes("text").handle(), false, true);
    EXPECT_EQ(object.copyToText().utf8(), "text");
    EXPECT_EQ(CosDocRef{objects}.getPDDoc(), document);

    ByteStreamRef stream;
    char bytes[4] = {};
    // Reading without an open stream gives 0 bytes, and closing twice must do no harm.
    EXPECT_EQ(stream.read(bytes, 1, 4), 0u);
    stream.openMemory("ab");
    EXPECT_EQ(stream.read(bytes, 1, 4), 2u);
    stream.close();
    stream.close();
    EXPECT_EQ(stream.read(bytes, 1, 4), 0u);
}
