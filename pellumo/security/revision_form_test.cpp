/*
 * Builds two revisions of a small document whose three text fields share or swap names, and checks
 * that a RevisionForm keeps each field under the name it had before. The values tell the fields
 * apart, since the names are what changes.
 */
#include "pellumo/cos/files.h"
#include "pellumo/cos/testing.h"
#include "pellumo/model/object_text.h"
#include "pellumo/model/reading.h"
#include "pellumo/security/revision_form.h"

#include <string>
#include <vector>

namespace pellumo::security {
namespace {

struct RevisionFormTest : cos::CosTest { };

// Programs that join files leave such fields, and this one names them apart when it fills them in.
TEST_F(RevisionFormTest, FindsEachFieldOfOneNameInLaterRevisions)
{
    const auto revisionOf = [&](const std::string& second, const std::string& third) {
        CosDoc document = nullptr;
        cos::openBytes("%PDF-1.7\n1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj\n"
                       "2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 9 9]>> endobj\n"
                       "3 0 obj <</Type/Page/Parent 2 0 R/Annots[4 0 R 5 0 R 6 0 R]>> endobj\n"
                       "4 0 obj <</Subtype/Widget/FT/Tx/T(iban)/V(1)>> endobj\n"
                       "5 0 obj <</Subtype/Widget/FT/Tx"
                + second + ">> endobj\n6 0 obj <</Subtype/Widget/FT/Tx" + third
                + ">> endobj\ntrailer <</Root 1 0 R>>\n%%EOF\n",
            cos::pdfMark, document);
        return open(document);
    };
    const RevisionForm before{
        revisionOf("/T(iban)/V(2)", "/T(iban)/V(3)"), ShownLooks::Fonts::byName};
    EXPECT_EQ(before.names, (std::vector<std::string>{"iban", "iban_2", "iban_3"}));
    // Objects 5 and 6 now say iban_3 and iban_2, the reverse of what they are called in "before".
    // After nameAsIn, object 5 is iban_2 and object 6 is iban_3, which gives 1, 4, 5. Going by the
    // written names would give 154.
    RevisionForm now{revisionOf("/T(iban_3)/V(4)", "/T(iban_2)/V(5)"), ShownLooks::Fonts::byName};
    now.nameAsIn(before);
    const auto valueOf = [&](const char* name) {
        return model::toText(model::entryOf(now.findField(name), "V"_atom));
    };
    EXPECT_EQ(valueOf("iban") + valueOf("iban_2") + valueOf("iban_3"), "145");
}

}
}
