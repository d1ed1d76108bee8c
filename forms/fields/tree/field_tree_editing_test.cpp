/*
 * Edits small forms through the field tree and checks what becomes of their dictionaries. A test
 * writes its form as PDF source with newForm, then adds, removes, renames, pastes or duplicates
 * widgets, and mostly compares the text that form() makes of the Fields array. That text comes
 * from the dictionaries, while find() and GetFieldFromAnnot give field objects, so together they
 * show whether the two still agree. newForm has to come first, since the helpers work on the form
 * that it sets up.
 */
#include "forms/fields/testing.h"

#include "forms/fields/base/annot_handler.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/support/form_objects.h"
#include "forms/util/values/cagg.h"

namespace {

class FieldTreeEditingTest : public FieldsTest {
protected:
    // The form as its dictionaries tell it: "a(b*) c(* *)" is a group a with the field b, which is
    // one dictionary with its widget, and a field c with two widgets.
    std::string form() { return describe(Cos.getDictEntry(tree->getFormDict(), "Fields"_atom)); }

    // The widget is made before the tree looks at the name, so a call that ends in null has
    // created one as well.
    CPDField* add(const char* name, Atom type = "Tx"_atom)
    {
        return tree->addWidgetToField(plain(name), type, newWidget());
    }

    // The page is held just while the annotation is made; callers use the handle after its
    // release.
    PDAnnot newWidget()
    {
        const PDPage page = PDModel.acquirePage(document, 0);
        const PDAnnot widget = PDModel.createPageAnnot(page, -2, "Widget"_atom, {});
        PDModel.releasePage(page);
        return widget;
    }

    static PDAnnot widgetOf(CPDField* field, int index = 0)
    {
        return PDModel.annotFromCosObj(field->getWidgetAnnotDict(nullptr, index));
    }

    // Positions are those of the moment: once "first" gets a second widget, it stands behind "a"
    // and has another index. Tests that edit the form take their handles before that.
    CosObj rootField(int index)
    {
        return Cos.getArrayItem(Cos.getDictEntry(tree->getFormDict(), "Fields"_atom), index);
    }

private:
    // Goes down the Kids arrays and writes each entry as name, star, then kids in brackets. A
    // widget below its field has no T and leaves a bare star, so c with two such kids becomes "c"
    // + "(" + "* *" + ")".
    static std::string describe(CosObj fields)
    {
        std::string text;
        for (int i = 0; i < Cos.getArrayLength(fields); ++i) {
            CosObj field = Cos.getArrayItem(fields, i);
            text += i ? " " : "";
            if (CosObj name = Cos.getDictEntry(field, "T"_atom); !IsNull(name))
                text += bytesOf(FormString::fromCosObj(name));
            // A field that is one dictionary with its widget has the widget's Subtype; one that
            // keeps its widgets in Kids has none.
            if (Cos.dictHasKey(field, "Subtype"_atom))
                text += "*";
            if (CosObj kids = Cos.getDictEntry(field, "Kids"_atom); IsArray(kids))
                text += "(" + describe(kids) + ")";
        }
        return text;
    }
};

}

TEST_F(FieldTreeEditingTest, FieldsGrowAndShrinkWithTheirWidgets)
{
    newForm({"<< /T (first) /FT /Tx /V (one) /Subtype /Widget >>"});
    CPDField* field = add("a.b.c");
    ASSERT_NE(field, nullptr);
    EXPECT_EQ(form(), "first* a(b(c*))");
    EXPECT_EQ(field->getDict(), PDModel.getAnnotCosObj(widgetOf(field)));
    EXPECT_EQ(find("a.b.c"), field);
    ASSERT_NE(find("a.b"), nullptr);
    EXPECT_EQ(find("a.b")->getParent(), find("a"));

    // A second widget can't share the field's dictionary, so the field gets Kids. It moves to the
    // end of Fields by that, but must keep its value and its field object.
    EXPECT_EQ(add("first"), find("first"));
    EXPECT_EQ(form(), "a(b(c*)) first(* *)");
    EXPECT_EQ(valueOf(find("first")), "one");
    EXPECT_EQ(GetFieldFromAnnot(widgetOf(find("first"), 1)), find("first"));
    // With three widgets, taking one away leaves two, and Kids stay. Only the next removal, down
    // to one, joins field and widget in one dictionary again.
    add("first");
    tree->removeWidgetAnnot(widgetOf(find("first"), 1), true);
    EXPECT_EQ(form(), "a(b(c*)) first(* *)");
    tree->removeWidgetAnnot(widgetOf(find("first")), true);
    EXPECT_EQ(form(), "a(b(c*)) first*");
    EXPECT_EQ(valueOf(find("first")), "one");
    EXPECT_EQ(GetFieldFromAnnot(widgetOf(find("first"))), find("first"));

    std::string removed;
    const TestListener listener{FormsNotification::FieldWillBeRemoved,
        [&](auto& record) { removed += bytesOf(record.field->getFullName()) + " "; }};
    // The only widget of a.b.c takes its field along, and then each group that this leaves empty,
    // from the inside out. Listeners hear of each while its full name can still be asked for.
    tree->removeWidgetAnnot(widgetOf(field), true);
    EXPECT_EQ(removed, "a.b.c a.b a ");
    EXPECT_EQ(form(), "first*");
    EXPECT_EQ(find("a"), nullptr);
}

TEST_F(FieldTreeEditingTest, FieldsStayInTheGroupThatListsThemAlone)
{
    // Without Parent, only the group's Kids tell where a and b belong. The loading walk names them
    // from above, so it finds "group.a", where climbing from the dictionary would give just "a".
    // Edits have to find the list that holds the field in the same way.
    for (const bool renames : {false, true}) {
        newForm({"<< /T (group) >>"});
        for (const char* name : {"a", "b"}) {
            const std::string kid = std::string{"<< /FT /Tx /Subtype /Widget /T ("} + name + ") >>";
            Cos.removeDictEntry(addKid(rootField(0), kid.c_str()), "Parent"_atom);
        }
        ASSERT_NE(find("group.a"), nullptr);
        EXPECT_FALSE(Cos.dictHasKey(find("group.a")->getDict(), "Parent"_atom));
        if (renames)
            find("group.a")->rename(plain("alone"), nullptr, false);
        else
            add("group.a");
        EXPECT_EQ(form(), renames ? "group(b*) alone*" : "group(b* a(* *))");
    }
}

TEST_F(FieldTreeEditingTest, ButtonsThatTheFormListsAsWellGoAltogether)
{
    newForm({"<< /T (pay) /FT /Btn /Ff 32768 >>", "<< /T (other) /FT /Tx /Subtype /Widget >>"});
    const CosObj fields = Cos.getDictEntry(tree->getFormDict(), "Fields"_atom);
    // Each widget is one object listed twice, in the Kids of "pay" and in Fields. Removing it has
    // to clear both, or stars without a name would stay in form().
    for (int i = 0; i < 3; ++i)
        AppendArrayItem(fields, addKid(rootField(0), "<< /Subtype /Widget >>"));
    while (CPDField* pay = find("pay"))
        tree->removeWidgetAnnot(widgetOf(pay), true);
    EXPECT_EQ(form(), "other*");
}

// Those of an XFA form do whenever its pages are written, and it may be open for weeks.
TEST_F(FieldTreeEditingTest, WidgetsThatComeAndGoTakeNoNumbersForGood)
{
    // Each round gives "a" a second widget and takes it away again. If a round used up even one
    // object number, the new dictionary at the end would have a number above 2500; below 2000
    // means that they are used again.
    newForm({});
    add("a");
    const PDAnnot second = newWidget();
    for (int i = 0; i < 2500; ++i) {
        Cos.removeDictEntry(PDModel.getAnnotCosObj(second), "removed"_atom);
        ASSERT_EQ(tree->addWidgetToField(plain("a"), "Tx"_atom, second), find("a"));
        tree->removeWidgetAnnot(second, true);
        ASSERT_EQ(form(), "a*");
    }
    EXPECT_LT(Cos.getObjectNumber(Cos.newDictionary(PDModel.getCosDoc(document), true, 0)), 2000);
}

TEST_F(FieldTreeEditingTest, NamesAreCheckedAndRefusedAlike)
{
    newForm({"<< /T (text) /FT /Tx /Subtype /Widget >>", "<< /T (group) >>",
        "<< /T (emptied) /Kids [] >>", "<< /T (unseen) /FT /Tx /V (1) >>"});
    addKid(rootField(1), "<< /T (only) /FT /Tx /Subtype /Widget >>");
    // Makes a name of maxFieldLevels parts, which is one too many; substr(2) cuts off the first
    // "n." and gives the longest that is allowed.
    std::string deep = "n";
    for (int i = 1; i < maxFieldLevels; ++i)
        deep += ".n";
    // Usable names are really added, so later rows meet the fields of earlier ones. The deep name
    // has to come before its shorter form: no field "n" exists yet, and it is refused for its
    // depth alone.
    for (const auto& [name, type, result] :
        std::initializer_list<std::tuple<std::string, Atom, FieldNameCheck>>{
            {"new", "Tx"_atom, FieldNameCheck::usable},
            {"group.new", "Tx"_atom, FieldNameCheck::usable},
            {"text", "Tx"_atom, FieldNameCheck::usable},
            {"text", "ZqEmail"_atom, FieldNameCheck::usable},
            {"text", "Sig"_atom, FieldNameCheck::otherType},
            {"group", "Tx"_atom, FieldNameCheck::isGroup},
            {"emptied", "Tx"_atom, FieldNameCheck::usable},
            {"unseen", "Tx"_atom, FieldNameCheck::isGroup},
            {"text.below", "Tx"_atom, FieldNameCheck::belowTerminalField},
            {deep, "Tx"_atom, FieldNameCheck::belowTerminalField},
            {deep.substr(2), "Tx"_atom, FieldNameCheck::usable},
        }) {
        EXPECT_EQ(CheckFieldName(tree, plain(name), type), result) << name;
        // What the check promises and what adding does must not differ, for any row.
        EXPECT_EQ(add(name.c_str(), type) != nullptr, result == FieldNameCheck::usable) << name;
    }
    EXPECT_EQ(tree->computeFullName(find(deep.substr(2))->getDict()), plain(deep.substr(2)));
}

TEST_F(FieldTreeEditingTest, AFieldMayTakeTheNameOfTheGroupThatItLeavesEmpty)
{
    newForm({"<< /T (a) >>", "<< /T (full) >>"});
    addKid(addKid(rootField(0), "<< /T (b) >>"), "<< /T (c) /FT /Tx /Subtype /Widget >>");
    addKid(rootField(1), "<< /T (x) /FT /Tx /Subtype /Widget >>");
    addKid(rootField(1), "<< /T (y) /FT /Tx /Subtype /Widget >>");
    // The last argument is the field to be renamed, which the check has to treat as gone from its
    // old place.
    const auto check = [&](const char* name, const char* renamed) {
        return CheckFieldName(tree, plain(name), "Tx"_atom, find(renamed));
    };
    // Once c leaves, b and a are empty and go too, so both names become free. "full" still has y
    // when x leaves, and stays a group.
    EXPECT_EQ(check("a", "a.b.c"), FieldNameCheck::usable);
    EXPECT_EQ(check("a.b", "a.b.c"), FieldNameCheck::usable);
    EXPECT_EQ(check("full", "full.x"), FieldNameCheck::isGroup);
    EXPECT_EQ(check("a", "full.x"), FieldNameCheck::isGroup);
    // c would itself move below its old name, so nothing terminal is in the way. For full.x, c
    // stays where it is and blocks the name.
    EXPECT_EQ(check("a.b.c.d", "a.b.c"), FieldNameCheck::usable);
    EXPECT_EQ(check("a.b.c.d", "full.x"), FieldNameCheck::belowTerminalField);
}

TEST_F(FieldTreeEditingTest, NamesMeetWhateverTheirEncoding)
{
    // The literal is split because a hex escape takes all hex digits that follow, and "e" is one.
    newForm({"<< /T (Gr\xF6\xDF"
             "e) >>"});
    addKid(rootField(0), "<< /T <FEFF0045> /FT /Tx /Subtype /Widget >>"); // "E"
    addKid(rootField(0), "<< /T <FEFF0395> /FT /Tx /Subtype /Widget >>"); // a Greek one
    const auto wide = [](const char* bytes, std::size_t length) {
        return FormString(std::string_view{bytes, length}, FormString::utf16);
    };
    // The length is given since the bytes contain zeros: two for the byte order mark and two for
    // each of seven characters make 16.
    const FormString latin = wide("\xFE\xFF\0G\0r\0\xF6\0\xDF\0e\0.\0E", 16);
    const FormString greek = wide("\xFE\xFF\0G\0r\0\xF6\0\xDF\0e\0.\x03\x95", 16);
    ASSERT_NE(FindFieldByName(tree, greek), nullptr);
    EXPECT_NE(FindFieldByName(tree, greek), FindFieldByName(tree, latin));
    EXPECT_EQ(find("Gr\xF6\xDF"
                   "e.E"),
        FindFieldByName(tree, latin));
    // The group's name is stored in single bytes and the one given here is UTF-16; both must lead
    // to the same field, which then has two widgets.
    tree->addWidgetToField(latin, "Tx"_atom, newWidget());
    EXPECT_EQ(find("Gr\xF6\xDF"
                   "e.E")
                  ->getWidgetCount(),
        2U)
        << "and no second field";
}

TEST_F(FieldTreeEditingTest, WhatIsFilledInIsInAllDictionariesOfTheName)
{
    newForm({"<< /T (a) /FT /Tx /V (one) /Subtype /Widget >>",
        "<< /T (a) /FT /Tx /V (two) /Subtype /Widget >>",
        "<< /T (a) /FT /Btn /V /Yes /Subtype /Widget >>",
        "<< /T (b) /FT /Btn /Subtype /Widget /AS /Off /AP << /N << /x 1 0 R >> >> >>",
        "<< /T (b) /FT /Btn /V /y /Subtype /Widget /AS /y /AP << /N << /y 1 0 R >> >> >>"});
    // Makes objects for single widgets first, so that loading the whole form later has to fit in
    // fields that are known already.
    for (int i : {0, 1}) // before anybody asks for all fields
        EXPECT_NE(GetWidgetFromAnnot(PDModel.annotFromCosObj(rootField(i))), nullptr);
    const auto valuesInFile = [&] {
        std::string values;
        for (int i = 0; i < 5; ++i)
            values
                += bytesOf(FormString::fromCosObj(Cos.getDictEntry(rootField(i), "V"_atom))) + " ";
        return values;
    };
    EXPECT_EQ(valueOf(find("b")), "y") << "as the page shows";
    // Loading leaves "one" and "two" as they differ, but the first b, which had no V, now has the
    // y of the second.
    EXPECT_EQ(valuesInFile(), "one two Yes y y ");
    const PDAnnot second = PDModel.annotFromCosObj(rootField(1));
    EXPECT_EQ(GetFieldFromAnnot(second), find("a"));
    find("a")->setValueText(plain("new"));
    find("a")->regenerateAppearances({}, false);
    GetWidgetFromAnnot(PDModel.annotFromCosObj(rootField(3)))->getField()->setValueText(plain("x"));
    static_cast<CChkBxBasedField*>(find("b"))->refreshAppearanceStates();
    // A new value goes to both text dictionaries called "a". The button of that name keeps Yes,
    // because addNamesake refuses a dictionary of another type.
    EXPECT_EQ(valuesInFile(), "new new Yes x x ");
    EXPECT_TRUE(Cos.dictHasKey(rootField(1), "AP"_atom));
}

TEST_F(FieldTreeEditingTest, OneOfTwoDictionariesWithTheSameNameGoesAlone)
{
    newForm({"<< /T (name) /FT /Tx /V (one) /Subtype /Widget >>",
        "<< /T (name) /FT /Tx /V (two) /Subtype /Widget >>", "<< /T (name) /FT /Tx >>"});
    // The kid makes the third dictionary count as one with widgets; without it, addNamesake would
    // not join it to the field.
    addKid(rootField(2), "<< /Subtype /Widget >>");
    CPDField* field = find("name");
    const PDAnnot second = PDModel.annotFromCosObj(rootField(1));
    const PDAnnot kid
        = PDModel.annotFromCosObj(Cos.getArrayItem(Cos.getDictEntry(rootField(2), "Kids"_atom), 0));
    ASSERT_EQ(field->getWidgetCount(), 3u);
    // The third dictionary goes with its only widget, and the two that remain are brought together
    // as kids of one field.
    tree->removeWidgetAnnot(kid, true);
    EXPECT_EQ(form(), "name(* *)") << "whoever edits it puts it in order";
    tree->removeWidgetAnnot(second, true);
    EXPECT_EQ(form(), "name*");
    EXPECT_EQ(find("name"), field);
    EXPECT_EQ(valueOf(field), "one");
    tree->removeWidgetAnnot(widgetOf(field), true);
    EXPECT_EQ(form(), "");
    EXPECT_EQ(find("name"), nullptr);
}

TEST_F(FieldTreeEditingTest, AnyDictionaryWithTheNameMayHaveTheAnswer)
{
    newForm({"<< /T (name) /FT /Tx /V () /Subtype /Widget >>",
        "<< /T (name) /FT /Tx /V (Ann) /Subtype /Widget >>",
        "<< /T (agree) /FT /Btn /Subtype /Widget /AS /Off /AP << /N << /Yes null >> >> >>",
        "<< /T (agree) /FT /Btn /Subtype /Widget /V /Yes /AS /Yes >>"});
    // For both names the answer stands in the second dictionary, so reading just the first would
    // miss it.
    EXPECT_EQ(valueOf(find("name")) + " " + valueOf(find("agree")), "Ann Yes");
}

TEST_F(FieldTreeEditingTest, ListenersMayDeleteTheFieldThatGoes)
{
    newForm({"<< /T (a) /FT /Tx /Subtype /Widget >>"});
    // Kept apart from the field object, which the listener deletes in the middle of the removal.
    // The removal still has to take the dictionary out of the form.
    CosObj dictionary = find("a")->getDict();
    const TestListener listener{FormsNotification::FieldWillBeRemoved, [&](auto& record) {
                                    if (record.widget)
                                        tree->forgetFieldDict(dictionary, false);
                                }};
    tree->removeWidgetAnnot(PDModel.annotFromCosObj(dictionary), true);
    EXPECT_EQ(form(), "");
    EXPECT_EQ(find("a"), nullptr);
}

TEST_F(FieldTreeEditingTest, PastedFieldsBringTheirPropertiesOrLeaveNothing)
{
    newForm({"<< /T (text) /FT /Tx /TU (a hint) /Subtype /Widget >>"});
    CAgg field, widget;
    find("text")->getProperties(field);
    widget.getEntry("Page"_atom) = 0;
    widget.getEntry("Rect"_atom) = FixedRect{0, fixedOne, fixedOne, 0};
    // The copied properties include the old name; with a new one, the paste makes a field of its
    // own instead of meeting "text".
    field.getEntry("T"_atom) = plain("copy");
    CPDField* copy = tree->pasteField(field, widget);
    ASSERT_NE(copy, nullptr);
    EXPECT_EQ(copy, find("copy"));
    EXPECT_EQ(bytesOf(copy->getTooltip(FormString::pdfText)), "a hint");

    const PDPage page = PDModel.acquirePage(document, 0);
    field.getEntry("T"_atom) = plain("text.below");
    EXPECT_EQ(tree->pasteField(field, widget), nullptr);
    widget.removeKey("Rect"_atom);
    EXPECT_EQ(tree->pasteField(field, widget), nullptr);
    // The original and the one good copy: neither refused paste may leave its annotation behind.
    EXPECT_EQ(PDModel.getPageAnnotCount(page), 2);
    PDModel.releasePage(page);
}

TEST_F(FieldTreeEditingTest, AWidgetIsDuplicatedUnderItsNameOrANewOne)
{
    newForm({"<< /T (a) /FT /Tx /V (one) /Rect [0 0 10 10] /Subtype /Widget >>"});
    InstallWidgetAnnotHandler();
    const PDPage page = PDModel.acquirePage(document, 0);
    constexpr FixedRect place{
        fixedFromInt(20), fixedFromInt(60), fixedFromInt(60), fixedFromInt(20)};
    const CWidget* copy = tree->duplicateWidget(widgetOf(find("a")), page, place, plain("b"));
    ASSERT_NE(copy, nullptr);
    EXPECT_EQ(copy->getField(), find("b"));
    // The copy keeps its size and is centred in the place: 40 wide less 10 leaves 30, half of it
    // on each side, and 20 + 15 = 35.
    EXPECT_EQ(PDModel.getAnnotRect(copy->getAnnot()).left, fixedFromInt(35));
    EXPECT_EQ(valueOf(find("b")), "one");
    // With no name given, the copy becomes a second widget of "a", which moves behind "b" as it
    // gets Kids.
    EXPECT_NE(tree->duplicateWidget(widgetOf(find("a")), page, place, {}), nullptr);
    EXPECT_EQ(form(), "b* a(* *)");
    EXPECT_EQ(tree->duplicateWidget(widgetOf(find("b")), page, place, plain("a.c")), nullptr);
    PDModel.releasePage(page);
    RemoveWidgetAnnotHandler();
}
