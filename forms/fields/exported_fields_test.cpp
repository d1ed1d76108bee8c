/*
 * Tests the exported entries from the caller's side: the fixture exports them and fetches the
 * tables, and the tests then call through those as another plug-in would. One test reads fields,
 * one changes them, and one reads and sets the look of widgets. Missing fields and an annotation
 * outside any field are asked about too, since callers may pass them.
 */
#include "forms/fields/exported_entries.h"

#include "forms/fields/testing.h"
#include "forms/plugin/exported_tables.h"
#include "pellumo/api/forms.h"
#include "pellumo/api/forms_private.h"

namespace {

class ExportedFieldsTest : public FieldsTest {
protected:
    // The entries are exported before the tables are fetched, and both come before the first call
    // through Forms or FormsPrivate.
    static void SetUpTestSuite()
    {
        FieldsTest::SetUpTestSuite();
        ExportFieldEntries();
        FormsTable::routines = FormsTableServer(extensionID, 0x10002);
        FormsPrivateHFTTable::routines = FormsPrivateTableServer(extensionID, 0x10000);
    }
};

}

TEST_F(ExportedFieldsTest, OtherPluginsReadFields)
{
    openFields("test-forms/plain.pdf");
    std::string names;
    // The visitor is a plain function pointer and can't capture, so the string travels as client
    // data.
    Forms.enumFields(
        document, true, false,
        [](CPDField* field, void* all) {
            static_cast<std::string*>(all)->append(Forms.getFieldName(field)).append(" ");
            return true;
        },
        &names);
    EXPECT_EQ(names, "first second ");

    CPDField* first = Forms.getFieldByName(document, "first");
    EXPECT_TRUE(Forms.isFieldValid(first) && Forms.fieldHasWidgets(first));
    EXPECT_TRUE(Forms.isMergedFieldWidget(first));
    EXPECT_EQ(Forms.getFieldFromCosObj(Forms.getFieldCosObj(first)), first);
    EXPECT_EQ(bytesOf(FormString::fromCosObj(Forms.getFieldValue(first))), "one");
    // Selector 1 reads the field's flags, 0 the annotation flags of its first widget.
    EXPECT_EQ(Forms.getFieldFlags(first, 1), 0U);
    EXPECT_EQ(Forms.getFieldFlags(first, 0), 4U);
    EXPECT_TRUE(Forms.hasZazoForm(document));
    EXPECT_FALSE(Forms.hasZazoForm(newDocument(1)));

    // A name that isn't found gives null, which the entries must take without a crash.
    CPDField* none = Forms.getFieldByName(document, "none");
    EXPECT_FALSE(Forms.isFieldValid(none) || Forms.fieldHasWidgets(none));
    EXPECT_EQ(Forms.getFieldName(none), nullptr);
    EXPECT_TRUE(IsNull(Forms.getFieldCosObj(none)) && IsNull(Forms.getFieldValue(none)));
}

TEST_F(ExportedFieldsTest, OtherPluginsChangeFields)
{
    openFields("test-forms/plain.pdf");
    CPDField* first = Forms.getFieldByName(document, "first");
    EXPECT_TRUE(Forms.setFieldValue(first, parse("(new)")));
    // The value is already there, so the second call answers false.
    EXPECT_FALSE(Forms.setFieldValue(first, parse("(new)")));
    EXPECT_EQ(valueOf(first), "new");
    // The reset leaves the field empty; it doesn't bring back the "one" that the file had.
    Forms.resetField(first);
    EXPECT_EQ(valueOf(first), "");
    // 4 adds and 5 clears: after both flags are added and flagRequired is cleared, flagMultiline
    // alone remains.
    Forms.setFieldFlags(first, 4, flagMultiline | flagRequired);
    Forms.setFieldFlags(first, 5, flagRequired);
    EXPECT_EQ(Forms.getFieldFlags(first, 1), flagMultiline);
    // This is no choice field, so the options are refused with 1.
    EXPECT_EQ(Forms.setChoiceFieldOptions(first, parse("[(a)]")), 1);
    FormsPrivate.setFieldTableMode(document, 3);
    EXPECT_EQ(tree->getMode(), 3);

    // Deletes the widget while the change is being announced. setFieldValue must survive that and
    // still answer true, and the field is gone afterwards.
    const TestListener deletes{FormsNotification::FieldValueDidChange, [&](auto& record) {
                                   tree->removeWidgetAnnot(
                                       record.field->getWidget(0)->getAnnot(), true);
                               }};
    EXPECT_TRUE(Forms.setFieldValue(Forms.getFieldByName(document, "second"), parse("(last)")));
    EXPECT_EQ(Forms.getFieldByName(document, "second"), nullptr);
}

TEST_F(ExportedFieldsTest, WidgetsTellAndTakeTheirLook)
{
    newForm(
        {"<< /T (a) /FT /Tx /Subtype /Widget /BS << /S /B /W 3 >> /MK << /BC [1 0 0] /R 90 >> >>"});
    PDAnnot widget = find("a")->getWidget(0)->getAnnot();
    // A widget annotation that no field owns, to ask for the defaults.
    PDAnnot stray = PDModel.annotFromCosObj(parse("<< /Subtype /Widget >>"));
    BorderStyle border;
    ColorSpec line, ground;
    EXPECT_TRUE(Forms.getWidgetBorder(widget, &border));
    EXPECT_EQ(border, (BorderStyle{BorderStyle::beveled, 3}));
    EXPECT_TRUE(Forms.getWidgetBorder(stray, &border));
    EXPECT_EQ(border, (BorderStyle{BorderStyle::solid, 1}));
    Forms.getWidgetColors(widget, &line, &ground);
    // /BC [1 0 0] has a full first component and zeros after it. There is no /BG, so the
    // background is transparent.
    EXPECT_EQ(line, (ColorSpec{ColorSpec::rgb, {fixedOne}}));
    EXPECT_EQ(ground, ColorSpec{ColorSpec::transparent});
    EXPECT_EQ(Forms.getWidgetRotation(widget), 90);
    EXPECT_EQ(Forms.getWidgetRotation(stray), 0);

    const ColorSpec gray{ColorSpec::gray, {fixedOne / 2}};
    // Null leaves the border color as it is.
    Forms.setWidgetColors(widget, nullptr, &gray);
    const BorderStyle dashed{BorderStyle::dashed, 2};
    Forms.setWidgetBorder(widget, &dashed);
    Forms.getWidgetColors(widget, &line, &ground);
    EXPECT_EQ(ground, gray);
    Forms.getWidgetBorder(widget, &border);
    EXPECT_EQ(border, dashed);
}
