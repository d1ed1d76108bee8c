/*
 * Tests fields on small forms written as PDF dictionaries. Each test builds its form with newForm
 * and addKid, gets fields from the tree by name or dictionary, and calls their public methods. It
 * then checks the answers, and often the dictionaries underneath as well, since those are what a
 * file keeps. Several forms are damaged on purpose, with loops or nameless nodes, to show that
 * walks end and that only what can be mended is changed.
 */
#include "forms/fields/testing.h"

#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/script_record.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_name.h"
#include "forms/util/values/cagg.h"
#include "pellumo/api/errors.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

class FieldTest : public FieldsTest {
protected:
    // Lists fields with widgets by full name; groups don't appear, as the renaming test expects
    // "b.x" but no "b".
    std::vector<std::string> names()
    {
        std::vector<std::string> all;
        tree->forEachField(true, [&](CPDField* field) {
            all.push_back(bytesOf(field->getFullName()));
            return true;
        });
        return all;
    }
    CosObj rootField(int index)
    {
        return Cos.getArrayItem(Cos.getDictEntry(tree->getFormDict(), "Fields"_atom), index);
    }
};

// Left open on purpose: each use appends its own keys and the closing ">>".
const std::string text = "<< /FT /Tx /Subtype /Widget ";

}

TEST_F(FieldTest, NamelessDictionariesBetweenAFieldAndItsWidgetsAreDissolved)
{
    newForm({"<< /T (a) /FT /Tx >>"});
    CosObj field = rootField(0);
    addKid(field, "<< /Subtype /Widget /N 1 >>");
    CosObj node = addKid(field, "<< >>");
    addKid(addKid(node, "<< >>"), "<< /Subtype /Widget /N 2 >>");
    // The node's kids are now the nameless dictionary above widget 2, the node itself, and next
    // widget 3. Entering the loop again would never end or would count widgets twice.
    Cos.insertArrayItem(Cos.getDictEntry(node, "Kids"_atom), 1, node); // a loop
    addKid(node, "<< /Subtype /Widget /N 3 >>");
    addKid(field, "<< >>"); // leads to no widget
    addKid(field, "<< /Subtype /Widget /N 4 >>");
    // Building the form has marked the document as modified; cleared here, the flag at the end can
    // only come from the repair.
    PDModel.clearDocFlags(document, docModified);

    EXPECT_EQ(find("a")->getWidgetCount(), 4u);
    for (int i = 0; i < 4; ++i) {
        CosObj widget = find("a")->getWidgetAnnotDict(nullptr, i);
        EXPECT_EQ(Cos.getInteger(Cos.getDictEntry(widget, "N"_atom)), i + 1);
        // The widgets hung up to two dictionaries deeper; now each must name the field itself as
        // its parent.
        EXPECT_EQ(Cos.getDictEntry(widget, "Parent"_atom), field);
    }
    EXPECT_FALSE(PDModel.getDocFlags(document) & docModified) << "nobody asked for the repair";
}

TEST_F(FieldTest, ANamelessDictionaryAmongFieldsIsLeftAlone)
{
    newForm({"<< /T (p) >>"});
    addKid(rootField(0), "<< /T (a) /FT /Tx /Subtype /Widget >>");
    // Field "b" below inherits its type and `Q` from this dictionary, so dissolving it as in the
    // test above would change that field.
    CosObj node = addKid(rootField(0), "<< /FT /Tx /Q 2 >>");
    CosObj below = addKid(node, "<< /T (b) /Subtype /Widget >>");

    EXPECT_NE(tryHost([&] { GetOrCreateFieldForDict(tree, rootField(0), true); }), 0)
        << "the damage is reported";
    EXPECT_EQ(Cos.getDictEntry(below, "Parent"_atom), node);
    EXPECT_EQ(Cos.getArrayItem(Cos.getDictEntry(rootField(0), "Kids"_atom), 1), node);
}

TEST_F(FieldTest, AGroupPassesFlagsOnToTheFieldsBelow)
{
    newForm({"<< /T (a) >>"});
    addKid(addKid(rootField(0), "<< /T (b) >>"), text + "/T (c) /Ff 2 >>");
    addKid(rootField(0), text + "/T (d) /MEOptions 1 >>");
    // Damaged: the group is its own grandchild.
    CosObj inner = Cos.getArrayItem(Cos.getDictEntry(rootField(0), "Kids"_atom), 0);
    CPDField* group = GetOrCreateFieldForDict(tree, rootField(0), true);
    // Put in only after the group was made, so it is the walk of setFlags that meets the loop. It
    // also shifts "c" from index 0 to 1 among the kids.
    Cos.insertArrayItem(Cos.getDictEntry(inner, "Kids"_atom), 0, rootField(0));

    const auto flagsOf = [&](const char* kid, int index) {
        CosObj kids = Cos.getDictEntry(kid[0] == 'c' ? inner : rootField(0), "Kids"_atom);
        return GetOrCreateFieldForDict(tree, Cos.getArrayItem(kids, index), true)->getFlags();
    };
    group->setFlags(CPDField::addFlags, flagReadOnly);
    // The 2 that was there joined with the 1 of read-only.
    EXPECT_EQ(flagsOf("c", 1), 3u);
    EXPECT_EQ(flagsOf("d", 1), flagRightToLeft | flagReadOnly);
    // The group passes the flag on and stores none itself.
    EXPECT_FALSE(Cos.dictHasKey(rootField(0), "Ff"_atom));
}

TEST_F(FieldTest, TheRightToLeftFlagIsKeptTwice)
{
    newForm({text + "/T (a) /Ff 4098 /MEOptions 5 >>"});
    CPDField* field = find("a");
    // 4098 is 0x1002, and the lowest bit of the options 5 adds the right-to-left flag.
    EXPECT_EQ(field->getFlags(), 0x1002 | flagRightToLeft);
    field->setFlags(CPDField::clearFlags, flagRightToLeft);
    EXPECT_EQ(field->getFlags(), 0x1002u);
    // Of 5 only the lowest bit goes; the 4 belongs to something else and must stay.
    EXPECT_EQ(field->getMEOptions(), 4u);
    field->setFlags(CPDField::replaceFlags, 0);
    EXPECT_FALSE(Cos.dictHasKey(field->getDict(), "Ff"_atom));
    // U+0660 is the Arabic-Indic zero. Replacing all flags with 0 has left the remaining option
    // alone.
    EXPECT_EQ(field->getNativeZeroDigit(), 0x660u);
    field->setNativeZeroDigit('0');
    EXPECT_EQ(field->getNativeZeroDigit(), std::uint32_t{'0'});
}

TEST_F(FieldTest, KnowsWhatStandsBelowIt)
{
    // Names are compared part by part: "a.bc" begins with the letters of "a.b" but doesn't lie
    // below it. The last name is the UTF-16 form of "a.b" with a Cyrillic letter below, and counts
    // although its bytes differ.
    newForm({text + "/T (a.b) >>", text + "/T (a.b.c) >>", text + "/T (a.bc) >>",
        text + "/T <FEFF0061002E0062002E0416> >>"});
    std::vector<std::string> below;
    tree->forEachField(true, [&](CPDField* field) {
        if (find("a.b")->isSelfOrAncestorOf(*field))
            below.push_back(bytesOf(field->getFullName()));
        return true;
    });
    // The length is given because the zero bytes would otherwise end the string.
    EXPECT_THAT(
        below, ElementsAre("a.b", "a.b.c", std::string("\xFE\xFF\0a\0.\0b\0.\x04\x16", 12)));
}

TEST_F(FieldTest, RenamingMovesWidgetsToTheFieldOfTheNewName)
{
    newForm({"<< /T (a) >>", text + "/T (single) /V (one) >>", "<< /T (twice) /FT /Tx /V (two) >>",
        text + "/T (other) /V (three) >>", "<< /T (sign) /FT /Sig /Subtype /Widget >>"});
    addKid(rootField(0), text + "/T (x) >>");
    addKid(rootField(0), text + "/T (y) >>");
    addKid(rootField(2), "<< /Subtype /Widget >>");
    addKid(rootField(2), "<< /Subtype /Widget >>");

    // Names that are taken by another type or by a group, lie below a field, or are none.
    const auto refuses = [&](const char* name, const char* newName) {
        CPDField* field = find(name);
        EXPECT_EQ(field->rename(plain(newName), nullptr, false), field) << newName;
    };
    // In this order: a signature field, a group, a name below a field that has widgets, and no
    // name. A refused rename returns the same field.
    for (const char* newName : {"sign", "a", "single.two", ""})
        refuses("twice", newName);

    // The steps build on each other: "both" exists when "other" joins it, and "one" can be had
    // only after "one.two", the last field below it, has moved.
    for (const auto& [name, newName, value] : {
             std::tuple{"a", "b", ""}, {"single", "one.two", "one"}, {"twice", "both", "two"},
             {"other", "both", "two"}, // joins the other widgets and takes over their value
             {"one.two", "one", "one"}, // the group is empty by then
         }) {
        CPDField* field = find(name)->rename(plain(newName), nullptr, false);
        EXPECT_EQ(field, find(newName)) << newName;
        EXPECT_EQ(valueOf(field), value) << newName;
    }
    // Two widgets from "twice" and one from "other".
    EXPECT_EQ(find("both")->getWidgetCount(), 3u);
    EXPECT_THAT(names(), ElementsAre("b.x", "b.y", "both", "one", "sign"));
}

TEST_F(FieldTest, PropertiesMoveFromFieldToField)
{
    newForm({text
            + "/T (a) /Ff 2 /V (value) /DV (default) /TU (tip) /TM (export)"
              " /AA << /C << /S /JavaScript /JS (c) >> /V << /S /JavaScript /JS (v) >> >> >>",
        text + "/T (b) /TU (gone) /AA << /K << /S /JavaScript /JS (k) >> >> >>"});
    // Puts "a" at place 0, which getProperties then records as "CO".
    AddFieldToCalcOrder(find("a"));
    CAgg properties;
    find("a")->getProperties(properties);
    properties.removeKey("TU"_atom);
    // With the name of "a" still in it, setProperties would rename "b" and join the two fields.
    properties.getEntry("T"_atom) = plain("b");
    properties.makeSelfContained();

    CPDField* b = find("b")->setProperties(properties, nullptr);
    ASSERT_EQ(b, find("b"));
    EXPECT_EQ(valueOf(b), "value");
    EXPECT_EQ(bytesOf(b->getDVText(FormString::pdfText)), "default");
    EXPECT_EQ(b->getFlags(), 2u);
    // "gone" was there before; a key missing from the properties clears the entry.
    EXPECT_EQ(bytesOf(b->getTooltip(FormString::pdfText)), "");
    EXPECT_EQ(bytesOf(b->getMappingName(FormString::pdfText)), "export");
    const FieldScripts scripts = LoadFieldScripts(b);
    EXPECT_EQ(scripts.calculate.utf8(), "c");
    EXPECT_EQ(scripts.validate.utf8(), "v");
    // "a" has no keystroke action, so that of "b" is removed.
    EXPECT_TRUE(scripts.keystroke.isEmpty());
    EXPECT_EQ(GetCalcOrderList(document).indexOfName(plain("b")), 0) << "where the other one was";
}

// Each step that can be undone reads them.
TEST_F(FieldTest, ReadingPropertiesTakesNoNumberOfTheFile)
{
    newForm({text + "/T (a) /V (value) /DV (default) >>"});
    // Each call uses up one number itself. A difference of exactly 1 thus means that getProperties
    // took none for its copies of the value and the default.
    const auto nextNumber = [&] {
        return Cos.getObjectNumber(Cos.newDictionary(PDModel.getCosDoc(document), true, 0));
    };
    const std::int32_t before = nextNumber();
    CAgg properties;
    find("a")->getProperties(properties);
    EXPECT_EQ(nextNumber(), before + 1);
}

TEST_F(FieldTest, FieldsAreResetToTheirDefaults)
{
    newForm({"<< /T (a) >>"});
    addKid(rootField(0), text + "/T (x) /V (changed) /DV (default) >>");
    addKid(rootField(0), text + "/T (y) /V (changed) >>");
    // Asked of the group, the reset reaches both fields; "y" has no default and ends up empty.
    EXPECT_TRUE(find("a")->resetToDefault(true));
    EXPECT_EQ(valueOf(find("a.x")), "default");
    EXPECT_EQ(valueOf(find("a.y")), "");
}

TEST_F(FieldTest, ScriptsTellTheFormat)
{
    newForm({text + "/T (a) >>"});
    // No category is set before storing, so the one that comes back must be found in the scripts'
    // text.
    const auto categoryOf = [&](const char* keystroke, const char* format) {
        FieldScripts scripts;
        scripts.keystroke = CAS::Text::fromBytes(keystroke);
        scripts.format = CAS::Text::fromBytes(format);
        StoreFieldScripts(find("a"), scripts);
        return bytesOf(TextFromAtom(LoadFieldScripts(find("a")).category));
    };
    EXPECT_EQ(categoryOf("", ""), "General");
    // The keystroke script alone decides here, though the format script is unknown.
    EXPECT_EQ(categoryOf("AFNumber_Keystroke(2, 0, 0, 0, \"\", true);", "x"), "Number");
    EXPECT_EQ(categoryOf("", "event.value = 1"), "Custom");
    // The name is enough, even where the script only defines such a function.
    EXPECT_EQ(categoryOf("", "function AFSecureMasked_Format() {}"), "SecureMasked");
}

TEST_F(FieldTest, NumbersAreStoredWithAPoint)
{
    newForm({text + "/T (a) >>"});
    // The second argument of AFNumber_Format is the separator style. Styles 2 and 3 have a decimal
    // comma, so "1234,5" is stored with a point and shown with a comma. In style 0 the comma is no
    // decimal sign, and the text stays as typed. The second row shows that spaces between the
    // arguments don't matter.
    for (const auto& [format, stored, shown] : {
             std::tuple{"AFNumber_Format(2, 2, 0, 0, \"\", true);", "1234.5", "1234,5"},
             {"AFNumber_Format(2,3,0,0,\"\",true)", "1234.5", "1234,5"},
             {"AFNumber_Format(2, 0, 0, 0, \"\", true);", "1234,5", "1234,5"},
         }) {
        FieldScripts scripts;
        scripts.keystroke = CAS::Text::fromBytes("AFNumber_Keystroke()");
        scripts.format = CAS::Text::fromBytes(format);
        StoreFieldScripts(find("a"), scripts);
        // The second round stores the same "1234.5" as the first; without clearing, a leftover
        // would pass the check.
        find("a")->setValueText({});
        find("a")->setValueFromText(CAS::Text::fromBytes("1234,5").handle());
        EXPECT_EQ(valueOf(find("a")), stored) << format;
        EXPECT_EQ(bytesOf(find("a")->getValueString(FormString::pdfText)), shown) << format;
    }
}

TEST_F(FieldTest, NamesAreCleanedUp)
{
    // Empty parts and the spaces around a part go, while spaces within one stay.
    for (const auto& [typed, expected] : std::initializer_list<std::pair<const char*, const char*>>{
             {"..a...b..", "a.b"},
             {" a b ", "a b"},
             {". a .", "a"},
             {" . ", ""},
             {"", ""},
         }) {
        FormString name = plain(typed);
        // The result tells whether anything is left of the name.
        EXPECT_EQ(NormalizeFieldName(name), *expected != 0);
        EXPECT_EQ(bytesOf(name), expected);
    }
    // A character outside the basic plane, stored as the surrogates D842 DFB7, followed by "ab"
    // and a dot. Only the dot may go, and the pair must not be split.
    FormString wide{std::string_view("\xFE\xFF\xD8\x42\xDF\xB7\0a\0b\0.", 12), FormString::utf16};
    NormalizeFieldName(wide);
    EXPECT_EQ(wide.units(), u"𠮷ab");
}
