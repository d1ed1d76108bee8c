/*
 * Checks that shadows go on reading their objects when documents close, are saved or can't be
 * copied from, and that what the table copied is given back. Most tests make a shadow, let the
 * document go through the event and then read through the handle. The last one is about page
 * values in a `CAgg` instead, which have to compare by the page they stand for.
 */
#include "forms/util/values/cos_obj_shadow.h"

#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/values/cagg.h"
#include "pellumo/api/errors.h"
#include "pellumo/core/errors.h"
#include "pellumo/model/testing.h"

#include <algorithm>
#include <string>
#include <vector>

namespace {

using DocumentValuesTest = pellumo::ModelTest;

std::string textOf(CosObj object)
{
    return std::string(FormString::fromCosObj(object).bytes());
}

}

// Two handles share one entry, so after the close both must read the same copy, contents included.
TEST_F(DocumentValuesTest, ShadowsMoveOutOfADocumentThatCloses)
{
    const PDDoc document = CoreTool.newScratchDoc();
    const CosDoc cosDoc = PDModel.getCosDoc(document);
    const CosObj array = Cos.newArray(cosDoc, true, 1);
    Cos.putArrayItem(array, 0, NewStringObject(cosDoc, "x"));
    const CosObjShadow shadow(array);
    const CosObjShadow same = shadow;
    EXPECT_EQ(shadow.getObject(), array) << "not before";
    PDModel.closeDoc(document);
    EXPECT_EQ(textOf(Cos.getArrayItem(shadow.getObject(), 0)), "x");
    EXPECT_EQ(same.getObject(), shadow.getObject());
}

TEST_F(DocumentValuesTest, WhatShadowsLeaveBehindInASavedDocumentGoes)
{
    const PDDoc document = newDocument(1);
    const CosDoc cosDoc = PDModel.getCosDoc(document);
    // A direct object, which the table has to release itself after copying it, as the document
    // stays open after the save.
    const CosObj copy = Cos.newArray(cosDoc, false, 0);
    const CosObjShadow shadow(copy);
    saveToNewFile(document, "saved.pdf");
    constexpr int mostInHand = 1000;
    // A thousand more arrays are released before the check, so that it doesn't depend on the first
    // release taking effect at once.
    for (int i = 0; i < mostInHand; ++i)
        Cos.releaseObject(Cos.newArray(cosDoc, false, 0));
    EXPECT_TRUE(IsNull(copy));
    EXPECT_FALSE(IsNull(shadow.getObject()));
}

// Each step that can be undone has some.
TEST_F(DocumentValuesTest, WhatAShadowedObjectRefersToGoesWithIt)
{
    // A bare Cos document has no PDDoc, so each shadow of `look` copies the dictionary at once,
    // along with the indirect font that it refers to.
    const CosDoc source = Cos.newDocument();
    const CosObj look = Cos.newDictionary(source, false, 1);
    Cos.putDictEntry(look, "Font"_atom, Cos.newDictionary(source, true, 0));
    // Lives through the whole loop, so the scratch document always has a user and the table is not
    // made anew between the rounds.
    const CosObjShadow first(look);
    std::int32_t highest = 0;
    for (int i = 0; i < 2500; ++i) {
        const CosObjShadow shadow(look);
        const CosObj font = Cos.getDictEntry(shadow.getObject(), "Font"_atom);
        highest = std::max(highest, Cos.getObjectNumber(font));
    }
    // If the fonts stayed behind, 2500 rounds would need at least 2500 object numbers. A highest
    // number below 2000 shows that numbers are used again.
    EXPECT_LT(highest, 2000);
    EXPECT_TRUE(IsDict(Cos.getDictEntry(first.getObject(), "Font"_atom)));
    Cos.closeDocument(source);
}

TEST_F(DocumentValuesTest, ShadowsOfTheSameNameStayApartWhenTheirDocumentsClose)
{
    std::vector<CosObjShadow> shadows;
    for (int i = 0; i < 2; ++i) {
        const PDDoc document = CoreTool.newScratchDoc();
        shadows.emplace_back(Cos.newName(PDModel.getCosDoc(document), false, "On"_atom));
        PDModel.closeDoc(document);
    }
    // Shares the second entry. Clearing the vector then removes the first entry, whose moved name
    // equals the second, and `remove` must not pick the wrong one of the two.
    const CosObjShadow last = shadows.back();
    shadows.clear();
    EXPECT_EQ(Cos.getNameAtom(last.getObject()), "On"_atom);
}

TEST_F(DocumentValuesTest, ShadowsOfObjectsThatCantMoveReadTheNullObject)
{
    const PDDoc document = CoreTool.newScratchDoc();
    const CosObj object = Cos.newDictionary(PDModel.getCosDoc(document), true, 0);
    const CosObjShadow shadow(object);
    // A reference to the slot in the host's table, so that the assignment below replaces the
    // routine for every caller. It is put back right after the close, since later code needs the
    // working one.
    TableRoutine& copyObject = CosTable::routines[Cos.copyObject.number];
    const TableRoutine working = copyObject;
    copyObject = reinterpret_cast<TableRoutine>(
        +[](CosObj, CosDoc, bool) -> CosObj { pellumo::raiseError(errOutOfMemory); });
    PDModel.closeDoc(document);
    copyObject = working;
    EXPECT_TRUE(IsNull(shadow.getObject()));
}

TEST_F(DocumentValuesTest, PagesAreHeldByTheirValues)
{
    const PDDoc document = newDocument(2);
    CAgg first = HeldPage::own(PDModel.acquirePage(document, 0));
    const CAgg copy = first;
    const CosObj dictionary = first.asCosObj(nullptr);
    // The page's dictionary, turned back into a page, has to equal the page it came from, while
    // another page and an empty `HeldPage` must differ.
    CAgg found = dictionary;
    found.convertTo(CAgg::Type::Page);
    EXPECT_EQ(found, copy);
    EXPECT_EQ(CAgg(copy).asInt(), 0);
    EXPECT_NE(copy, CAgg(HeldPage::own(PDModel.acquirePage(document, 1))));
    EXPECT_NE(copy, CAgg(HeldPage()));
}
