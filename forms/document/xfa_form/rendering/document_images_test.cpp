/*
 * Checks that PDFImageHandler finds a picture by its name whichever way the key in the name tree
 * is written, and that an unknown name is refused.
 */
#include "forms/document/xfa_form/rendering/document_images.h"

#include "forms/document/scripts/testing.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/cos/testing.h"

TEST_F(FormScriptTest, PicturesOfAFormAreFoundHoweverTheirNamesAreWritten)
{
    showForm({});
    const CosDoc file = PDModel.getCosDoc(document);
    const CosObj names = GetOrCreateDictEntry(Cos.getDocRoot(file), "Names"_atom);
    // a.png as UTF-16, b.png as it is, and é.png as UTF-16 and as one byte of the PDF encoding.
    Cos.putDictEntry(names, "XFAImages"_atom,
        pellumo::cos::parseInto(file,
            "<< /Names [(b.png) (no stream) <E92E706E67> 1 <FEFF0061002E0070006E0067> 2 "
            "<FEFF00E9002E0070006E0067> 3 <FEFF65E5> 4] >>"));
    // The array goes key, value, key, value, so the values are at the odd places 1 to 9. What was
    // parsed there only holds the place until the streams are put in. The keys stand in the order
    // of their bytes, 62, E9, FEFF0061, FEFF00E9, FEFF65E5, as a name tree needs them.
    const CosObj items = Cos.getDictEntry(Cos.getDictEntry(names, "XFAImages"_atom), "Names"_atom);
    for (const auto& [place, bytes] :
        {std::pair{1, "b"}, {3, "e"}, {5, "a"}, {7, "e16"}, {9, "sun"}})
        Cos.putArrayItem(items, place, MakeCosStringOrStream(file, bytes, 0));
    // é.png is in the tree twice, and "e" rather than "e16" shows that the spelling of one byte
    // goes first. c.png has no entry, so loadImage has to return false for it.
    for (const auto& [name, expected] : {std::pair{"a.png", "a"}, {"b.png", "b"},
             {"\xC3\xA9.png", "e"}, {"\xE6\x97\xA5", "sun"}, {"c.png", ""}}) {
        xqMemoryStreamFile picture;
        EXPECT_EQ(PDFImageHandler(document).loadImage(xqString(name), picture), *expected != 0);
        EXPECT_EQ(picture.getData(), expected) << name;
    }
}
