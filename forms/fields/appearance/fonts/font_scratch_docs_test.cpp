/*
 * Gives a form one font of its own, an empty dictionary named Own, and checks that the scratch
 * document has a copy of it. The pair must also be found from both sides, and a second request
 * must return the same scratch document.
 */
#include "forms/fields/appearance/fonts/font_scratch_docs.h"

#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/model/testing.h"

using FontScratchDocsTest = pellumo::ModelTest;

TEST_F(FontScratchDocsTest, ScratchDocumentsHaveTheFontsOfTheForm)
{
    const PDDoc document = newDocument(0);
    const CosDoc cosDoc = PDModel.getCosDoc(document);
    const CosObj form = GetOrCreateDictEntry(Cos.getDocRoot(cosDoc), formDictKey, true);
    const CosObj fonts = GetOrCreateDictEntry(GetOrCreateDictEntry(form, "DR"_atom), "Font"_atom);
    Cos.putDictEntry(fonts, "Own"_atom, Cos.newDictionary(cosDoc, true, 0));

    const CosDoc scratch = GetFontScratchDoc(document);
    EXPECT_EQ(GetFontScratchDoc(document), scratch);
    EXPECT_EQ(FindDocOfScratch(scratch), document);
    // An ordinary document isn't the scratch of another, not even one that has a scratch document
    // itself.
    EXPECT_EQ(FindDocOfScratch(cosDoc), nullptr);
    const CosObj copies
        = Cos.getDictEntry(Cos.getDictEntry(GetFormDict(scratch), "DR"_atom), "Font"_atom);
    EXPECT_TRUE(IsDict(Cos.getDictEntry(copies, "Own"_atom)));
}
