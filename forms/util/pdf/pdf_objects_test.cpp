/*
 * Checks the Cos helpers on new documents without pages. Values are stored, read back and
 * compared, and some are then spoiled to see that the defaults come back. Arrays and appearances
 * that hold themselves show that the walks through them end. The embedded files are tested here
 * too, by the order of their names and by what is left after a removal.
 */
#include "forms/util/pdf/pdf_objects.h"

#include "forms/util/pdf/embedded_files.h"
#include "forms/util/pdf/replace_entry.h"
#include "pellumo/model/testing.h"

#include <string>

namespace {

using PdfObjectsTest = pellumo::ModelTest;

FormString plain(const char* text)
{
    return FormString::plain(text);
}

std::string textOf(CosObj object)
{
    return std::string(FormString::fromCosObj(object).bytes());
}

}

TEST_F(PdfObjectsTest, ObjectsAreComparedByValueEvenWhenEndless)
{
    const CosDoc document = PDModel.getCosDoc(newDocument(0));
    const auto array = [&](const char* text) {
        const CosObj made = Cos.newArray(document, true, 2);
        Cos.putArrayItem(made, 0, Cos.newInteger(document, false, 1));
        Cos.putArrayItem(made, 1, NewStringObject(document, text));
        return made;
    };
    EXPECT_TRUE(CosObjectsEquivalent(array("a"), array("a")));
    EXPECT_FALSE(CosObjectsEquivalent(array("a"), array("b")));
    // Both are empty, yet dictionaries match only when they are the same object.
    EXPECT_FALSE(CosObjectsEquivalent(
        Cos.newDictionary(document, false, 0), Cos.newDictionary(document, false, 0)));

    // Each array gets itself as both items. Every comparison then meets the same pair one level
    // deeper, until the call at depth 251 answers false. That answer ends the loops of all levels
    // above it, so the second items are never tried.
    const CosObj a = array("a"), b = array("a");
    for (const CosObj self : {a, b}) {
        Cos.putArrayItem(self, 0, self);
        Cos.putArrayItem(self, 1, self);
    }
    EXPECT_FALSE(CosObjectsEquivalent(a, b));
}

TEST_F(PdfObjectsTest, LooksThatHoldThemselvesCanBeRemoved)
{
    const CosDoc document = PDModel.getCosDoc(newDocument(0));
    const CosObj widget = Cos.newDictionary(document, true, 1),
                 looks = Cos.newDictionary(document, true, 1);
    // The look "N" is the appearance dictionary itself. releaseLooks goes into it once, and
    // releaseLook passes over the dictionary it finds there.
    Cos.putDictEntryString(looks, "N", looks);
    Cos.putDictEntryString(widget, "AP", looks);
    RemoveAppearances(widget);
    EXPECT_FALSE(Cos.dictHasKeyString(widget, "AP"));
}

TEST_F(PdfObjectsTest, RecordsAreStoredAsArrays)
{
    const CosDoc document = PDModel.getCosDoc(newDocument(0));
    const CosObj dictionary = Cos.newDictionary(document, true, 0);
    // Left 1, top 4, right 3, bottom 2: all differ, so a mix-up of the order would show. Item 1 of
    // the array must be the bottom.
    const FixedRect rect{1 << 16, 4 << 16, 3 << 16, 2 << 16};
    PutRectEntry(dictionary, "R"_atom, rect);
    EXPECT_EQ(GetRectEntry(dictionary, "R"_atom), rect);
    EXPECT_EQ(Cos.getFixed(Cos.getArrayItem(Cos.getDictEntry(dictionary, "R"_atom), 1)), 2 << 16);
    const FixedMatrix matrix{1, 2, 3, 4, 5, 6};
    PutMatrixEntry(dictionary, "M"_atom, matrix);
    EXPECT_EQ(GetMatrixEntry(dictionary, "M"_atom), matrix);
    EXPECT_EQ(GetMatrixEntry(dictionary, "none"_atom), FixedMatrix());

    const ColorSpec red{ColorSpec::rgb, {fixedOne}};
    PutColorArray(dictionary, "BC"_atom, red);
    // One above the limit, so nothing is written and the red from before is read below.
    PutColorArray(dictionary, "BC"_atom, {ColorSpec::gray, {fixedOne + 1}});
    EXPECT_EQ(GetColorArray(Cos.getDictEntry(dictionary, "BC"_atom)), red);
    PutColorArray(dictionary, "BC"_atom, {ColorSpec::transparent});
    EXPECT_EQ(Cos.getArrayLength(Cos.getDictEntry(dictionary, "BC"_atom)), 0);
    PutRectEntry(dictionary, "R"_atom, {});
    // The first two items are still numbers, but one bad item is enough for an empty rectangle.
    Cos.putArrayItem(
        Cos.getDictEntry(dictionary, "R"_atom), 2, NewStringObject(document, "no number"));
    EXPECT_EQ(GetRectEntry(dictionary, "R"_atom), FixedRect());

    EXPECT_EQ(Cos.getObjectType(MakeCosStringOrStream(document, "abc", 3)), CosKind::string);
    const CosObj stream = MakeCosStringOrStream(document, std::string(500, 'a'), 3);
    EXPECT_EQ(Cos.getObjectType(stream), CosKind::stream);
    // 500 equal bytes shrink to far less than 100, which shows that they were compressed.
    EXPECT_LT(Cos.getStreamLength(stream), 100);
    EXPECT_EQ(textOf(stream), std::string(500, 'a'));
}

TEST_F(PdfObjectsTest, EmbeddedFilesAreFoundByEitherFormOfTheirName)
{
    const PDDoc document = newDocument(0);
    const CosDoc cosDoc = PDModel.getCosDoc(document);
    EXPECT_EQ(CountEmbeddedFiles(document), 0);
    // Put in as b, then a, to show that the index follows the names and not the order of
    // insertion.
    EXPECT_TRUE(PutEmbeddedFile(document, plain("b.pdf"), Cos.newDictionary(cosDoc, true, 0)));
    EXPECT_TRUE(PutEmbeddedFile(document, plain("a.pdf"), Cos.newDictionary(cosDoc, true, 0)));
    EXPECT_EQ(CountEmbeddedFiles(document), 2);
    EXPECT_EQ(GetEmbeddedFileName(document, 0), plain("a.pdf"));
    // With two files, 2 is the first index past the end.
    EXPECT_EQ(GetEmbeddedFileName(document, 2), plain(""));
    EXPECT_TRUE(RemoveEmbeddedFile(document, plain("a.pdf")));
    EXPECT_EQ(GetEmbeddedFileName(document, 0), plain("b.pdf"));
    EXPECT_FALSE(HasEmbeddedFile(document, plain("a.pdf")));
}
