/*
 * Writes a small form into a document, runs the five dumps on it and looks for the key lines of
 * each in the resulting text. It covers a form and fields that agree, so no dump may report a
 * failure.
 */
#include "forms/document/xfa_output/formfields/dumps/dumps.h"

#include "forms/document/xfa_output/formfields/drivers/layout_driver.h"
#include "forms/document/xfa_output/formfields/testing.h"
#include "forms/fields/tree/field_tree.h"
#include "pellumo/testing/workbench.h"

#include <gmock/gmock.h>

using namespace XFATesting;
using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

class DumpsTest : public pellumo::PluginTest { };

// Field a is visible and gets a document field. Field b is hidden and gets none, which the dump of
// the form model must explain as invisible instead of calling it a failure.
TEST_F(DumpsTest, TellWhatHasBecomeOfAForm)
{
    FormInDocument<AFLayoutDriver> form(
        "<subform name='s' w='90pt' h='90pt'><field name='a' w='80pt' h='20pt'><ui><textEdit/></ui>"
        "</field><field name='b' w='80pt' h='20pt' presence='hidden'><ui><textEdit/></ui></field>"
        "</subform>");
    form.options.isDynamic = true;
    form.write();
    const pellumo::Workbench bench;
    // All dumps append to this one file, so the text read back holds all five sections.
    const std::string file = bench.folder / "dump.txt";
    const AFLayoutInfoStore& store = form.driver->getLayoutInfo();
    CPDFieldTree& tree = *GetAllFields(form.document, true);
    DumpLayout(file, *form.layout, "layout");
    DumpLayoutInfo(file, store, CheckLayoutInfo(*form.layout, store), "records");
    DumpPdf(file, form.document, "pages");
    DumpFields(file, tree, "fields");
    DumpFormModel(file, form.model(), tree, "form");
    const std::string text = bench.read("dump.txt");
    // Each part is looked for anywhere in the text, so the order of the sections isn't checked.
    // The whole text is printed if a match fails.
    EXPECT_THAT(text,
        AllOf(HasSubstr(std::string(65, '=') + "\nlayout\nPage 1\npageArea[P]id="),
            HasSubstr("records\nVerification succeeded\n"),
            HasSubstr("pages\nNumber of Pages: 1\nStart Catalog\n"), HasSubstr("Field a[0]"),
            HasSubstr("fields\n"), HasSubstr("form[0].s[0].a[0] : FormField:\n"),
            HasSubstr("form[0].s[0].b[0] : Invisible node, not in Peluforms DictFormField:\n"),
            Not(HasSubstr("FAILURE"))))
        << text;
}
