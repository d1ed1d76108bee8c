/*
 * Builds small pages from object literals, turns them into form XObjects and compares the boxes,
 * matrices and joined content with values worked out by hand. A second document serves as the
 * destination where copying between documents matters. The last tests cover what the forms are
 * built on: rectangle geometry, inheritance through Parent, and the copying of dictionary entries.
 */
#include "forms/fields/appearance/content/page_forms.h"

#include "forms/fields/appearance/content/content_writer.h"
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/appearance/testing.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/stream_data.h"

#include <gmock/gmock.h>
#include <tuple>

namespace {

using ::testing::HasSubstr;
using ::testing::Not;

std::string written(CosObj object)
{
    return pellumo::cos::text(object);
}

class PageFormsTest : public AppearanceTest {
protected:
    CosObj newPageDictionary(const char* entries)
    {
        return parse(cosDocument, std::string{"<< /Type /Page "} + entries + " >>");
    }

    // A separate destination, so that an object copied over can be told from one that is still the
    // page's.
    CosDoc otherDocument = PDModel.getCosDoc(open(CoreTool.newScratchDoc()));
};

TEST_F(PageFormsTest, PagesWithoutBoxesAreLetters)
{
    const CosObj form = MakePageFormXObjectFromDict(
        otherDocument, newPageDictionary("/Resources << /ProcSet [/PDF] >>"));
    EXPECT_EQ(Cos.getObjectDoc(form), otherDocument);
    EXPECT_EQ(GetRectEntry(form, "BBox"_atom), rectOf(0, 0, 612, 792));
    // Minus half of 612 and 792, which puts the middle of the page at the origin.
    EXPECT_EQ(written(Cos.getDictEntry(form, "Matrix"_atom)), "[1.0 0.0 0.0 1.0 -306.0 -396.0]");
    EXPECT_EQ(written(Cos.getDictEntry(form, "Resources"_atom)), "<</ProcSet [/PDF]>>");
    EXPECT_EQ(written(Cos.getDictEntry(form, "Name"_atom)), "/FRM");
    EXPECT_EQ(ReadStreamData(form), "q\nQ\n");
}

TEST_F(PageFormsTest, ContentsAreJoinedHoweverTheyAreNested)
{
    // Rotation and box are given to the parent alone, so the matrix at the end also proves that
    // both are inherited.
    const CosObj parent = parse(cosDocument, "<< /Rotate 90 /MediaBox [0 0 200 100] >>");
    const CosObj page = newPageDictionary("");
    Cos.putDictEntry(page, "Parent"_atom, parent);
    const CosObj inner = Cos.newArray(cosDocument, true, 2);
    Cos.putArrayItem(inner, 0, NewContentStream(cosDocument, "1 w\n"));
    // The array holds itself, so without a record of visited arrays the flattening wouldn't end.
    Cos.putArrayItem(inner, 1, inner);
    const CosObj contents = GetOrCreateArrayEntry(page, "Contents"_atom);
    Cos.putArrayItem(contents, 0, NewContentStream(cosDocument, "0 g"));
    // Index 1 was never filled, so the flattening also has to pass over an item that is neither
    // stream nor array.
    Cos.putArrayItem(contents, 2, inner);
    Cos.putArrayItem(contents, 3, NewContentStream(cosDocument, "f"));

    const CosObj form = MakePageFormXObjectFromDict(cosDocument, page);
    // "0 g" and "f" gain a line break, and "1 w" keeps the one it has.
    EXPECT_EQ(ReadStreamData(form), "q\n0 g\n1 w\nf\nQ\n");
    EXPECT_EQ(written(Cos.getDictEntry(form, "Matrix"_atom)), "[0.0 -1.0 1.0 0.0 -50.0 100.0]");
}

TEST_F(PageFormsTest, IconsShowWhatIsInTheirPartOfThePage)
{
    const PDPage page = PDModel.acquirePage(document, 0);
    // The rectangles cover 10 to 30, 100 to 150 and 300 to 309 in both directions.
    Cos.putDictEntry(PDModel.getPageCosObj(page), "Contents"_atom,
        NewContentStream(cosDocument, "10 10 20 20 re f 100 100 50 50 re f 300 300 9 9 re f"));
    // Each call leaves another annotation on the page, which adds to the count checked further
    // down. Keys the literal lacks are not set.
    const auto addAnnot = [&](const char* entries) {
        const PDAnnot annotation
            = PDModel.createPageAnnot(page, -2, "Square"_atom, rectOf(200, 200, 50, 50));
        const CosObj more = parse(cosDocument, entries);
        for (const Atom key : {"AP"_atom, "IRT"_atom, "RT"_atom, "F"_atom})
            CopyDictEntry(more, key, PDModel.getAnnotCosObj(annotation));
        return annotation;
    };
    // Flag 2 is Hidden and 32 is NoView. An IRT makes a reply unless RT names another relation.
    for (const auto& [entries, isIncluded] : std::initializer_list<std::pair<const char*, bool>>{
             {"<< /AP << >> >>", true},
             {"<< >>", false},
             {"<< /AP << >> /F 2 >>", false},
             {"<< /AP << >> /F 32 >>", false},
             {"<< /AP << >> /IRT << >> >>", false},
             {"<< /AP << >> /IRT << >> /RT /R >>", false},
             {"<< /AP << >> /IRT << >> /RT /Group >>", true},
         })
        EXPECT_EQ(IsAnnotIncludedInPageForm(page, addAnnot(entries)), isIncluded) << entries;

    // Covers 30 to 110: the first rectangle meets it at the point (30, 30) only, the second
    // overlaps it and the third lies outside.
    const FixedRect clip = rectOf(30, 30, 80, 80);
    const CosObj form = MakePageIconFormXObject(otherDocument, page, {true, &clip});
    const std::string content = ReadStreamData(form);
    EXPECT_EQ(GetRectEntry(form, "BBox"_atom), clip);
    EXPECT_THAT(content, HasSubstr("10 10 20 20 re")) << "it touches the corner";
    EXPECT_THAT(content, HasSubstr("100 100 50 50 re"));
    EXPECT_THAT(content, Not(HasSubstr("300 300")));
    EXPECT_LT(content.find("30 110 80 -80 re"), content.find("10 10 20 20 re")) << "the background";

    const CosObj whole = MakePageIconFormXObject(otherDocument, page, {});
    // Without a clip the box spans all three rectangles, from 10 to 309.
    EXPECT_EQ(GetRectEntry(whole, "BBox"_atom), rectOf(10, 10, 299, 299));

    // An appearance is turned by its matrix, and then fitted into the rectangle.
    const PDAnnot drawn = addAnnot("<< /AP << >> >>");
    const CosObj appearance = NewContentStream(cosDocument, "0 0 9 9 re f");
    const CosObj entries = parse(cosDocument, "<< /BBox [0 0 10 25] /Matrix [0 1 -1 0 0 0] >>");
    for (const Atom key : {"BBox"_atom, "Matrix"_atom})
        CopyDictEntry(entries, key, appearance);
    Cos.putDictEntry(
        Cos.getDictEntry(PDModel.getAnnotCosObj(drawn), "AP"_atom), "N"_atom, appearance);
    int count = -1;
    const CosObj marked
        = MakePageIconFormXObject(otherDocument, page, {.withAnnots = true}, &count);
    // The two annotations the table above expects to be included, and the one just drawn.
    EXPECT_EQ(count, 3);
    // The matrix turns the box of 10 by 25 into one of 25 by 10, lying from -25 to 0 across.
    // Filling 50 by 50 takes factors of 2 and 5, and the left edge at -50 needs an offset of 250
    // to reach 200.
    EXPECT_THAT(ReadStreamData(marked), HasSubstr("Q\nq 2 0 0 5 250 200 cm /Annot0 Do Q\n"));
    const CosObj forms
        = Cos.getDictEntry(Cos.getDictEntry(marked, "Resources"_atom), "XObject"_atom);
    EXPECT_EQ(ReadStreamData(Cos.getDictEntry(forms, "Annot0"_atom)), "0 0 9 9 re f");
    EXPECT_EQ(Cos.getObjectDoc(Cos.getDictEntry(forms, "Annot0"_atom)), otherDocument);
    PDModel.releasePage(page);
}

TEST_F(PageFormsTest, SecurityMayForbidIt)
{
    using Check = std::remove_cvref_t<decltype(PDModel.checkDocPermission)>;
    TableRoutine& entry = PDModelTable::routines[Check::number];
    const TableRoutine before = entry;
    // Replaces the host's permission check by one that refuses every operation, since 0 is the
    // sole answer that permits.
    entry = reinterpret_cast<TableRoutine>(
        Check::Routine{[](PDDoc, std::int32_t, std::int32_t, void*) -> std::int32_t { return 1; }});
    EXPECT_TRUE(IsNull(MakePageFormXObjectFromDict(otherDocument, newPageDictionary(""))));
    // Still true with the refusing routine in place, because a null document is never passed to
    // the host.
    EXPECT_TRUE(CheckPageFormPermission(nullptr));
    // The table is shared by the whole process, so later tests would be refused as well if the
    // entry weren't put back.
    entry = before;
}

TEST_F(PageFormsTest, PlacementPutsTheFormWhereThePageWas)
{
    // The rows show the rounding of 100.5 to 101, a quarter turn undone, the crop box taking
    // precedence with its middle at (20, 30), and a page without any box, whose middle is the
    // origin.
    for (const auto& [entries, placement] :
        std::initializer_list<std::pair<const char*, const char*>>{
            {"/MediaBox [0 0 100 201]", "q 1 0 0 1 50 101 cm /a#20b#2F1 Do Q"},
            {"/MediaBox [0 0 100 200] /Rotate 90", "q 0 1 -1 0 50 100 cm /a#20b#2F1 Do Q"},
            {"/MediaBox [0 0 9 9] /CropBox [10 10 30 50] /Rotate 180",
                "q -1 0 0 -1 20 30 cm /a#20b#2F1 Do Q"},
            {"", "q 1 0 0 1 0 0 cm /a#20b#2F1 Do Q"},
        })
        EXPECT_EQ(MakeXObjectPlacement(newPageDictionary(entries), "a b/1"), placement);
}

TEST_F(PageFormsTest, RectanglesMeetAndFit)
{
    FixedRect result;
    // They share the edge at x = 10, so they meet in a rectangle of no width that runs from 5 to
    // 10 in height.
    EXPECT_TRUE(IntersectFixedRect(result, rectOf(0, 0, 10, 10), rectOf(10, 5, 10, 10)));
    EXPECT_EQ(result, rectOf(10, 5, 0, 5));
    EXPECT_FALSE(IntersectFixedRect(result, rectOf(0, 0, 10, 10), rectOf(11, 0, 10, 10)));
    const FixedRect container = rectOf(0, 0, 100, 100);
    // 95 to 105 moves left by 5, and -20 to -10 moves up by 20.
    EXPECT_TRUE(FitRectInside(&result, container, rectOf(95, -20, 10, 10)));
    EXPECT_EQ(result, rectOf(90, 0, 10, 10));
    EXPECT_FALSE(FitRectInside(&result, container, rectOf(10, 50, 10, 200)));
    EXPECT_EQ(result, rectOf(10, -100, 10, 200)) << "its top is at the container's";
}

TEST_F(PageFormsTest, EntriesComeFromTheNearestAncestor)
{
    const CosObj root = Cos.getDocRoot(cosDocument);
    Cos.putDictEntry(root, formDictKey, parse(cosDocument, "<< /DA (form) >>"));
    const CosObj parent = parse(cosDocument, "<< /Q 1 >>"), field = parse(cosDocument, "<< >>");
    Cos.putDictEntry(field, "Parent"_atom, parent);
    EXPECT_EQ(written(GetInheritedEntry(field, "Q"_atom)), "1");
    // The form dictionary is no ancestor of the field; its DA is consulted only when the third
    // argument asks for it.
    EXPECT_TRUE(IsNull(GetInheritedEntry(field, "DA"_atom)));
    EXPECT_EQ(written(GetInheritedEntry(field, "DA"_atom, true)), "(form)");

    const CosObj first = Cos.newDictionary(cosDocument, true, 1);
    const CosObj second = Cos.newDictionary(cosDocument, true, 1);
    // Each is the other's parent, so the search for a key neither has must end in an error,
    // whichever it starts from.
    Cos.putDictEntry(first, "Parent"_atom, second);
    Cos.putDictEntry(second, "Parent"_atom, first);
    for (const CosObj start : {first, second})
        EXPECT_EQ(tryHost([&] { GetInheritedEntry(start, "Q"_atom); }), errParentLoop);
}

TEST_F(PageFormsTest, EntriesAreSharedMovedOrCopied)
{
    const CosObj shared = Cos.newDictionary(cosDocument, true, 1);
    const CosObj source = parse(cosDocument, "<< /Direct [1 2] >>");
    Cos.putDictEntry(source, "Shared"_atom, shared);
    const CosObj here = parse(cosDocument, "<< /Missing 1 >>"),
                 there = parse(otherDocument, "<< >>");
    // "Missing" is absent from the source, and copying it removes the entry the target had.
    for (const Atom key : {"Direct"_atom, "Shared"_atom, "Missing"_atom}) {
        CopyDictEntry(source, key, here);
        CopyDictEntry(source, key, there);
    }
    // Within a document an indirect object is shared and a direct one is copied, so that no direct
    // object has two owners. Another document gets a copy of either.
    EXPECT_EQ(Cos.getDictEntry(here, "Shared"_atom), shared);
    EXPECT_EQ(Cos.getObjectDoc(Cos.getDictEntry(there, "Shared"_atom)), otherDocument);
    EXPECT_NE(Cos.getDictEntry(here, "Direct"_atom), Cos.getDictEntry(source, "Direct"_atom));
    EXPECT_FALSE(Cos.dictHasKey(here, "Missing"_atom));

    const CosObj direct = Cos.getDictEntry(source, "Direct"_atom);
    // The last argument turns the copy into a move: the target gets the very same object and the
    // source loses its entry.
    CopyDictEntry(source, "Direct"_atom, here, true);
    EXPECT_EQ(Cos.getDictEntry(here, "Direct"_atom), direct);
    EXPECT_FALSE(Cos.dictHasKey(source, "Direct"_atom));

    // With both flags set, an indirect object of the same document is returned as it is; with
    // neither, a copy is made even there.
    EXPECT_EQ(CopyCosObject(cosDocument, shared, true, true), shared);
    EXPECT_NE(CopyCosObject(cosDocument, shared, false, false), shared);
    const CosObj own = CopyCosObject(otherDocument, source, true, true);
    EXPECT_TRUE(Cos.isIndirect(own));
    // The indirect dictionary inside was brought along, so the copy has no reference that leads
    // nowhere in the other document.
    EXPECT_EQ(Cos.getObjectType(Cos.getDictEntry(own, "Shared"_atom)), CosKind::dictionary);
}

}
