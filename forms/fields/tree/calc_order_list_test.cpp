/*
 * Follows the calculation order from the form's CO array into a list of names and back. The
 * fixture turns a list into a string in which a name without a field shows as "- ", so one
 * comparison covers order, repeats and lost fields. The first two tests work on lists of their
 * own, the last one on the list that the document keeps.
 */
#include "forms/fields/tree/calc_order_list.h"

#include "forms/fields/testing.h"
#include "forms/fields/tree/doc_script_state.h"

class CalcOrderListTest : public FieldsTest {
protected:
    std::string names(const CalcOrderList& list)
    {
        std::string all;
        for (int i = 0; i < list.count(); ++i) {
            const CPDField* field = list.fieldAt(tree, i);
            all += field ? bytesOf(field->getFullName()) + " " : "- ";
        }
        return all;
    }

    CosObj entry(const char* key)
    {
        return Cos.getDictEntry(tree->getFormDict(), Core.atomFromString(key));
    }
};

TEST_F(CalcOrderListTest, KeepsTheNamesOfFieldsAndWritesThoseThatExist)
{
    newForm({"<< /T (a) /FT /Tx /Subtype /Widget >>", "<< /T (b) /FT /Tx /Subtype /Widget >>"});
    CosObj order = GetOrCreateArrayEntry(tree->getFormDict(), "CO"_atom);
    // The string and the dictionary without a name lead to no field and are dropped when read; the
    // repeated "b" stays.
    for (CosObj item : {find("b")->getDict(), parse("(no field)"), find("a")->getDict(),
             parse("<< /V (c) >>"), find("b")->getDict()})
        Cos.insertArrayItem(order, Cos.getArrayLength(order), item);
    CalcOrderList list = ReadCalcOrder(document);
    EXPECT_EQ(names(list), "b a b ");

    // Names compare equal whatever the encoding they are asked for in.
    EXPECT_EQ(list.indexOfName(plain("a").as(FormString::utf16)), 1);
    // From "b a b" the two inserts make "a b a b a"; the next two do nothing. Removing index 2
    // leaves "a b b a", and index 7 is out of range.
    list.insertField(0, find("a"));
    list.insertField(CalcOrderList::atEnd, find("a"));
    list.insertField(-1, find("a"));
    list.insertField(0, nullptr);
    list.removeAt(2);
    list.removeAt(7);
    EXPECT_EQ(names(list), "a b b a ");

    // The list keeps the name of the deleted field, and only the lookup fails.
    tree->removeWidget(find("a"), find("a")->getWidget(0)->getAnnot(), true);
    EXPECT_EQ(names(list), "- b b - ");
    WriteCalcOrder(document, list);
    EXPECT_EQ(Cos.getArrayLength(entry("CO")), 2);
    EXPECT_EQ(Cos.getArrayItem(entry("CO"), 0), find("b")->getDict());
    WriteCalcOrder(document, {});
    EXPECT_TRUE(IsNull(entry("CO")));
}

TEST_F(CalcOrderListTest, DamageIsNoReasonToLoseAField)
{
    newForm({"<< /T (on no page) /FT /Tx >>", "<< /T (a) /FT /Tx /Subtype /Widget >>"});
    // Uses the array of all fields as the order, so that the field without a widget is in it.
    Cos.putDictEntry(
        tree->getFormDict(), "CO"_atom, Cos.getDictEntry(tree->getFormDict(), "Fields"_atom));
    EXPECT_EQ(names(ReadCalcOrder(document)), "on no page a ");
    // An error raised here shows that reading the order has not used up the report.
    tree->setPendingError();
    EXPECT_NE(tryHost([&] { tree->raisePendingError(); }), 0) << "nobody was told of it yet";
}

TEST_F(CalcOrderListTest, CalculatedFieldsAreInTheDocumentsOrderOnce)
{
    const std::string calculated = "/FT /Tx /Subtype /Widget /AA << /C << /S /JavaScript >> >> >>";
    newForm({"<< /T (sum) " + calculated, "<< /T (plain) /FT /Tx /Subtype /Widget >>",
        "<< /T (tax) " + calculated});
    // "plain" calculates nothing and is left out, and the second "tax" adds nothing.
    for (const char* name : {"tax", "plain", "sum", "tax"})
        AddFieldToCalcOrder(find(name));
    EXPECT_EQ(names(GetCalcOrderList(document)), "tax sum ");
    tree->removeWidgetAnnot(find("tax")->getWidget(0)->getAnnot(), true);
    EXPECT_EQ(names(GetCalcOrderList(document)), "sum ");
    // Releasing the state writes the order to the form, from which the last line reads it again.
    ReleaseDocScriptState(document, true);
    EXPECT_EQ(GetDocScriptState(document, false), nullptr);
    EXPECT_EQ(Cos.getArrayItem(entry("CO"), 0), find("sum")->getDict());
    EXPECT_EQ(names(GetCalcOrderList(document)), "sum ");
}
