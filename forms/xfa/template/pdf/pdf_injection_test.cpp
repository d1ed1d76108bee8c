/*
 * Injects descriptions into a field inside a group, flattens the form's fields, and checks the
 * result both in memory and in the saved file. The file is read back with the qpdf command line
 * tool, which has to be installed along with a shell.
 */
#include "forms/xfa/template/pdf/pdf_injection.h"

#include "forms/engine/fonts/testing.h"
#include "forms/fields/testing.h"
#include "forms/xfa/template/testing.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

using PdfInjection = FieldsTest;

TEST_F(PdfInjection, DescribedObjectsAndLiftedFieldsAreInTheFile)
{
    const CosObj fields = Cos.getDictEntry(
        newForm({"<< /T (group) >>", "<< /T (plain) /FT /Tx >>"}).getFormDict(), "Fields"_atom);
    const CosObj group = Cos.getArrayItem(fields, 0);
    const CosObj sum = addKid(group, "<< /T (sum) /FT /Tx /AA << /C << /S /JavaScript >> >> >>");
    addKid(group, "<< /T (button) /FT /Btn >>");
    const CosObj kids = Cos.getDictEntry(group, "Kids"_atom);
    // The group becomes its own kid and sum is listed twice, so the walk has to stop at what it
    // has visited.
    Cos.putArrayItem(kids, 2, group);
    Cos.putArrayItem(kids, 3, sum);

    std::string descriptions;
    // The broken description comes first, to show that the later ones are still read. The value
    // '4k' is no integer and should arrive as null.
    for (const char* xml : {"<broken", "<Ff type='integer' value='4096'/>",
             "<More type='dictionary'><N type='name' value='Żółć'/><L type='array'>"
             "<i type='string' value='Żółć'/><i type='integer' value='4k'/><i type='number' "
             "value='1.5'/>"
             "</L><S type='stream' value='q Q'/></More>"})
        descriptions += std::string("<exData><![CDATA[") + xml + "]]></exData>";
    const XFATesting::Design design(
        "<extras><extras name='PellumoFieldInject'>" + descriptions + "</extras></extras>");
    InjectPdfEntries(design.at("$"), sum);
    FlattenFieldArray(fields);

    // What remains is plain, which was at the top already, then sum and the button. Kids are
    // lifted from the last one, and that is the second listing of sum, so it comes before the
    // button.
    ASSERT_EQ(Cos.getArrayLength(fields), 3);
    EXPECT_EQ(Cos.getArrayItem(fields, 1), sum);
    EXPECT_TRUE(IsNull(Cos.getDictEntry(sum, "Parent"_atom)));
    EXPECT_EQ(Cos.getArrayLength(Cos.getDictEntry(tree->getFormDict(), "CO"_atom)), 1);

    const std::string file = save();
    EXPECT_EQ(std::system(("qpdf --check " + file + " >/dev/null").c_str()), 0);
    const std::string json
        = outputOf("qpdf --json --json-stream-data=inline " + file + " | tr -d ' \\n'");
    for (const char* part : {"\"/Ff\":4096", "\"/N\":\"/Żółć\"", "[\"u:Żółć\",null,1.5]", "cSBR"})
        EXPECT_THAT(json, HasSubstr(part));
}
