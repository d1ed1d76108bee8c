/*
 * Tests signature fields and their widgets with a small signature service of the fixture's own.
 * For each test its routines replace the host's table, and isSigned and resets steer and record
 * what they do. The tests cover which changes a signed field refuses, the frame of an unsigned
 * widget, the copy shown without its background, the release of an appearance and the fitting of a
 * signature to its widget.
 */
#include "forms/fields/kinds/signature/signature_field.h"

#include "forms/fields/base/text_attributes.h"
#include "forms/fields/testing.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/errors.h"

namespace {

// Global, because the table holds plain function pointers and the lambdas stored there can't
// capture anything.
bool isSigned;
int resets;

// The signature service, as far as fields ask it.
class SignatureFieldTest : public FieldsTest {
protected:
    void SetUp() override
    {
        FieldsTest::SetUp();
        // The entry's type gives both the slot and the signature. A lambda that doesn't match
        // Entry::Routine fails to compile, although the table itself stores untyped routines.
        const auto set = []<class Entry>(const Entry&, typename Entry::Routine routine) {
            entries[Entry::number] = reinterpret_cast<TableRoutine>(routine);
        };
        set(DigSigHFT.isSigFieldSigned, [](PDDoc, CosObj, void*) { return isSigned; });
        set(DigSigHFT.enumSigFields, [](PDDoc, bool (*)(PDDoc, CosObj, void*), void*) {});
        set(DigSigHFT.getCertificationField, [](PDDoc) { return Cos.getNullObject(); });
        set(DigSigHFT.resetSigField, [](PDDoc, CosObj) { ++resets; });
        set(DigSigHFT.getBlankSigAppearance,
            [](CosDoc, std::int32_t) { return Cos.getNullObject(); });
        // Slots that are not set above stay null, so a test may only reach code that calls these
        // five routines.
        former_ = std::exchange(DigSigHFTTable::routines, entries);
        // These outlive a single test and must start afresh in each.
        isSigned = false;
        resets = 0;
    }
    void TearDown() override
    {
        // The former table goes back before the base class clears up.
        DigSigHFTTable::routines = former_;
        FieldsTest::TearDown();
    }

    CSigWidget& newWidget(const std::string& entries)
    {
        // Field and widget share one dictionary here, so entries may hold both field keys such as
        // /V and widget keys such as /MK.
        newForm({"<< /T (s) /FT /Sig /Subtype /Widget /Rect [0 0 100 50] " + entries + " >>"});
        return dynamic_cast<CSigWidget&>(*find("s")->getWidget(0));
    }
    CosObj newStream(const std::string& content, const std::string& attributes)
    {
        ByteStream source = PeluSupport.openMemoryReadStream(content.data(), content.size());
        CosObj stream = Cos.newStream(PDModel.getCosDoc(document), true, source, 0, false,
            parse(attributes), Cos.getNullObject(), -1);
        PeluSupport.closeStream(source);
        return stream;
    }
    CosObj normalAppearance(CWidget& widget)
    {
        return Cos.getDictEntry(Cos.getDictEntry(widget.getAnnotDict(), "AP"_atom), "N"_atom);
    }

private:
    static inline TableRoutine entries[32];
    HostTable former_ = nullptr;
};

}

TEST_F(SignatureFieldTest, ASignedFieldIsNeitherCopiedNorGivenMoreWidgets)
{
    newWidget("");
    CPDField* field = find("s");
    EXPECT_TRUE(field->canChangeValue(false));
    EXPECT_FALSE(field->canChangeValue(true));
    isSigned = true;
    EXPECT_FALSE(field->canChangeValue(false));
    // A reset is still passed on for a signed field, since the service decides about it.
    EXPECT_TRUE(field->resetToDefault(true));
    EXPECT_EQ(resets, 1);
}

TEST_F(SignatureFieldTest, NoTextTakesThePlaceOfASignature)
{
    newWidget("/V << /Type /Sig >>");
    // The empty text matters most: it is what emptying the form would set.
    for (const char* const text : {"", "Ann"})
        EXPECT_FALSE(find("s")->setValueText(FormString::plain(text)));
    EXPECT_EQ(Cos.getObjectType(find("s")->getEntry("V"_atom)), CosKind::dictionary);
}

TEST_F(SignatureFieldTest, AnUnsignedWidgetIsAnEmptyFrame)
{
    CSigWidget& widget = newWidget("/MK << /BC [1 0 0] >>");
    widget.buildAppearance({}, false);
    CosObj frame = normalAppearance(widget);
    EXPECT_EQ(Cos.getObjectType(frame), CosKind::stream);
    // The same widget now counts as signed, so the second build must leave the frame object in
    // place.
    Cos.putDictEntry(widget.getAnnotDict(), "V"_atom, parse("<< /Type /Sig >>"));
    widget.buildAppearance({}, false);
    EXPECT_EQ(normalAppearance(widget), frame) << "a signed one keeps its appearance";

    const ColorSpec red{ColorSpec::rgb, {fixedOne, 0, 0, 0}};
    CosObj highlighted = widget.getHighlightAppearance(&red, nullptr, Atom::none, Atom::none);
    EXPECT_EQ(Cos.getObjectType(highlighted), CosKind::stream);
    // Equal colours must return the very object that was drawn before.
    EXPECT_EQ(widget.getHighlightAppearance(&red, nullptr, Atom::none, Atom::none), highlighted);
    EXPECT_TRUE(IsNull(widget.getHighlightAppearance(nullptr, nullptr, Atom::none, Atom::none)));
}

TEST_F(SignatureFieldTest, TheBackgroundOfASignatureIsLeftOutOnTheScreen)
{
    CSigWidget& widget = newWidget("/V << >> /MK << /BC [0] >> /BS << /S /B /W 3 >>");
    isSigned = true;
    // The layers start with n2 and get their background as n0 below, which is enough to be
    // recognized as a layered signature.
    CosObj layers = newStream("", "<< /Resources << /XObject << /n2 0 >> >> >>");
    CosObj background = newStream("background", "<< >>");
    const auto xObjects = [](CosObj stream) {
        return Cos.getDictEntry(Cos.getDictEntry(stream, "Resources"_atom), "XObject"_atom);
    };
    Cos.putDictEntry(xObjects(layers), "n0"_atom, background);
    CosObj appearance = newStream("", "<< /Resources << /XObject << >> >> >>");
    Cos.putDictEntry(xObjects(appearance), "FRM"_atom, layers);
    widget.setNormalAppearance(Atom::none, appearance);

    CosObj shown = widget.getStateAppearance(0);
    EXPECT_NE(shown, appearance);
    CosObj cleared
        = Cos.getDictEntry(xObjects(Cos.getDictEntry(xObjects(shown), "FRM"_atom)), "n0"_atom);
    // The bevelled border of width 3 takes 6 units on each side, which leaves 100 - 12 = 88 by 50
    // - 12 = 38 of the widget.
    EXPECT_NE(bytesOf(FormString::fromCosObj(cleared)).find("6 6 88 38 re"), std::string::npos)
        << bytesOf(FormString::fromCosObj(cleared));
    // The original keeps its background, so the copy must have reached down to the layers.
    EXPECT_EQ(Cos.getDictEntry(xObjects(layers), "n0"_atom), background);
    // Mode 0 gives the kept copy again, mode 1 the stored appearance itself.
    EXPECT_EQ(widget.getStateAppearance(0), shown);
    EXPECT_EQ(widget.getStateAppearance(1), appearance);

    // An appearance may lead back to itself.
    Cos.putDictEntry(xObjects(layers), "n1"_atom, appearance);
    // The path now runs from the appearance through FRM and n1 back to the start. The release must
    // end all the same, and still reach the layers.
    widget.releaseAppearance(appearance);
    EXPECT_TRUE(IsNull(layers));
}

TEST_F(SignatureFieldTest, ASignatureKeepsItsProportions)
{
    // Only the first content has the expected form. The second has a Q too many and the third a
    // number too few, so their boxes stay as they were.
    for (const auto& [content, expected] :
        std::initializer_list<std::pair<const char*, const char*>>{
            {"q 1 0 0 1 0 0 cm /FRM Do Q", "[0.0 0.0 80.0 40.0]"},
            {"q 1 0 0 1 0 0 cm /FRM Do Q Q", "[0 0 1 1]"},
            {"q 1 0 0 1 0 cm /FRM Do Q", "[0 0 1 1]"},
        }) {
        CSigWidget& widget = newWidget("/V << >>");
        CosObj form = newStream("", "<< /BBox [0 0 40 40] >>");
        CosObj appearance
            = newStream(content, "<< /BBox [0 0 1 1] /Resources << /XObject << >> >> >>");
        Cos.putDictEntry(
            Cos.getDictEntry(Cos.getDictEntry(appearance, "Resources"_atom), "XObject"_atom),
            "FRM"_atom, form);
        widget.setNormalAppearance(Atom::none, appearance);
        // True also where nothing is fitted, as it only tells that a signature is there and no
        // error came up.
        EXPECT_TRUE(widget.fitAppearanceToRect());
        EXPECT_EQ(
            pellumo::cos::text(Cos.getDictEntry(normalAppearance(widget), "BBox"_atom)), expected)
            << content;
    }
    EXPECT_FALSE(newWidget("").fitAppearanceToRect());
}
