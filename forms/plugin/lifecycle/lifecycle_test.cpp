/*
 * Builds small PDF files from text, opens them and checks what opening, typing, calculating and
 * saving do to their fields. Many checks first save a copy over the file and open it again, so
 * that they see what was stored and not what is in memory. In the calls of openForm() the first
 * string becomes object 4, the next one object 5 and so on, while 2 0 R is the page tree. Strings
 * that begin with a dollar sign are widgets on the page.
 */
#include "forms/document/pageview/documents/testing.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/testing.h"
#include "forms/fields/tree/doc_script_state.h"

#include <iterator>

namespace {

class LifecycleTest : public FormFileTest {
protected:
    // The bytes of a copy, which takes the place of the file.
    std::string save()
    {
        SaveParams params;
        params.flags = SaveParams::full | SaveParams::copy;
        // The document in memory stays open and unchanged by the copy; a test that wants to see
        // the file has to call openFile() afterwards.
        PDModel.saveWithParams(document, &params);
        std::ifstream stream{file};
        return {std::istreambuf_iterator<char>{stream}, {}};
    }

    void type(const char* name, const char* text)
    {
        // The field has to exist, as find() is not checked. A failed assertion leaves only this
        // helper, and the test goes on after it.
        ASSERT_TRUE(find(name)->setValueText(FormString::plain(text)));
    }

    // Joins the /T entries of the fields in /CO without separators, so tests use names of one
    // letter. It reads the partial names, not the full ones with their groups.
    std::string calculationOrder()
    {
        std::string names;
        const CosObj order = formEntry("CO"_atom);
        for (int i = 0; i < Cos.getArrayLength(order); ++i)
            names += FormString::fromCosObj(Cos.getDictEntry(Cos.getArrayItem(order, i), "T"_atom))
                         .bytes();
        return names;
    }

    static bool isDrawn(CPDField* field, std::uint32_t widget = 0)
    {
        // Counts a widget as drawn if it has an appearance for its current state; what that shows
        // is not examined.
        return !IsNull(field->getWidget(widget)->getCurrentAppearance());
    }
};

}

TEST_F(LifecycleTest, NoFieldGetsIntoThePageTree)
{
    // The page tree is the parent of a field in all three cases, and in the second it is itself
    // listed as a field. In the last one only object 5 is listed, and object 4 has to be found
    // through the page.
    for (const std::string fields : {"4 0 R 5 0 R", "2 0 R 5 0 R", "5 0 R"}) {
        openForm("/NeedAppearances true /Fields [" + fields + "]",
            {"$ /FT /Tx /T (a) /Parent 2 0 R", "$ /FT /Tx /T (a)"});
        const CosObj pages
            = Cos.getDictEntry(Cos.getDocRoot(PDModel.getCosDoc(document)), "Pages"_atom);
        // The page tree still has its one page: no widget was added to its kids and the page was
        // not removed.
        EXPECT_EQ(Cos.getArrayLength(Cos.getDictEntry(pages, "Kids"_atom)), 1) << fields;
        EXPECT_EQ(find("a")->getWidgetCount(), 2u) << fields;
    }
}

TEST_F(LifecycleTest, ThePageTreeOutlivesAFieldThatNamesItAsAKid)
{
    // The field claims the page tree as its second kid, next to its real widget. Only the widget
    // may count, and the saved file must still have a page tree with its one page.
    openForm("/Fields [4 0 R]", {"/FT /Tx /T (a) /Kids [5 0 R 2 0 R]", "$ /Parent 4 0 R"});
    EXPECT_EQ(find("a")->getWidgetCount(), 1u);
    EXPECT_NE(save().find("/Count 1"), std::string::npos);
}

TEST_F(LifecycleTest, APageKeepsItsWidgetsWhenItsAnnotationsAreAlsoTheFields)
{
    // Object 6 is one array that serves as both /Fields and /Annots. Joining the two fields named
    // a shortens the list of fields; done in place, that would take a widget from the page as
    // well.
    openForm("/NeedAppearances true /Fields 6 0 R",
        {"$ /FT /Tx /T (a)", "$ /FT /Tx /T (a)", "[4 0 R 5 0 R]"}, "/Annots 6 0 R");
    EXPECT_EQ(find("a")->getWidgetCount(), 2u);
    EXPECT_EQ(annotationCount(), 2);
}

TEST_F(LifecycleTest, AFormThatNeedsAppearancesIsCompletedAndLosesNothing)
{
    // The strings are objects 4 to 13. Object 5 is on no page, 7 is a second c missing from
    // /Fields, 9 is a field without a widget, 10 names the group as its parent but is not among
    // its kids, 12 is a button with the name of a text field, and 13 is a widget with no field
    // entries at all.
    openForm(
        "/NeedAppearances true /Fields [4 0 R 5 0 R 6 0 R 8 0 R 11 0 R] /CO [6 0 R 5 0 R 4 0 R]",
        {
            "$ /FT /Tx /T (a) /V (shown)",
            "/Subtype /Widget /Rect [0 0 9 9] /FT /Tx /T (b) /V (kept)",
            "$ /FT /Tx /T (c)",
            "$ /FT /Tx /T (c) /V (second)",
            "/T (group) /TU (tip) /Kids [9 0 R]",
            "/FT /Tx /T (unseen) /V (too) /Parent 8 0 R",
            "$ /FT /Tx /T (stray) /V (found) /Parent 8 0 R",
            "$ /FT /Sig /T (signed) /V <</Type /Sig>>",
            "$ /FT /Btn /T (a)",
            "$",
        });
    save();
    openFile();
    tryHost([&] { GetAllFields(document, true)->load(); }); // a field without a widget is told of
    EXPECT_TRUE(IsNull(formEntry("NeedAppearances"_atom)));
    for (auto [name, value] : {std::pair{"a", "shown"}, {"b", "kept"}, {"c", "second"},
             {"group.unseen", "too"}, {"group.stray", "found"}})
        EXPECT_EQ(valueOf(name), value) << name;
    // Objects 6 and 7 became two widgets of one field, which took the value of the one that had
    // any.
    ASSERT_EQ(find("c")->getWidgetCount(), 2u);
    EXPECT_TRUE(isDrawn(find("a")) && isDrawn(find("c"), 1) && isDrawn(find("group.stray")));
    EXPECT_TRUE(Cos.dictHasKey(find("group")->getDict(), "TU"_atom));
    EXPECT_TRUE(Cos.dictHasKey(find("signed")->getDict(), "V"_atom));
    // /CO lists objects 6, 5 and 4, which are c, b and a; joining the two fields named c must not
    // lose its place.
    EXPECT_EQ(calculationOrder(), "cba");
    // Seven of the strings above begin with a dollar sign, so no widget has left the page.
    EXPECT_EQ(annotationCount(), 7);
}

TEST_F(LifecycleTest, ABoxThatIsTickedByItsValueAloneIsTickedOnThePage)
{
    // The value is Yes but the state is Off, and the looks are in object 6, which other boxes
    // could use too.
    openForm("/NeedAppearances true /Fields [4 0 R]",
        {"$ /FT /Btn /T (a) /V /Yes /AS /Off /AP <</N 6 0 R>>", "/Length 0", "/Yes 5 0 R"});
    EXPECT_FALSE(PDModel.getDocFlags(document) & docModified) << "nobody has done anything";
    save();
    openFile();
    EXPECT_TRUE(IsNull(formEntry("NeedAppearances"_atom)));
    const CosObj appearances = Cos.getDictEntry(find("a")->getDict(), "AP"_atom);
    // /N was a reference to object 6. A direct dictionary shows that the box got looks of its own
    // and the shared object was not altered for it.
    EXPECT_FALSE(Cos.isIndirect(Cos.getDictEntry(appearances, "N"_atom))) << "others show no tick";
    EXPECT_EQ(valueOf("a"), "Yes");
}

TEST_F(LifecycleTest, OtherFormsAreLeftAsTheyAre)
{
    // Without the need for appearances the unlisted field b is not added to /Fields, and opening
    // does not mark the document as changed.
    openForm("/NeedAppearances false /Fields [4 0 R]", {"$ /FT /Tx /T (a)", "$ /FT /Tx /T (b)"});
    EXPECT_EQ(Cos.getArrayLength(formEntry("Fields"_atom)), 1);
    EXPECT_FALSE(PDModel.getDocFlags(document) & docModified);
}

TEST_F(LifecycleTest, ASavedFormListsFieldsThatWereOnItsPagesAlone)
{
    openForm("/Fields [4 0 R]",
        {"$ /FT /Tx /T (a)", "$ /FT /Tx /T (stray) /V (x)", "/T (group) /Kids [7 0 R]",
            "$ /FT /Tx /T (b) /V (y) /Parent 6 0 R"});
    save();
    openFile();
    EXPECT_EQ(Cos.getArrayLength(formEntry("Fields"_atom)), 1) << "nobody has changed anything";
    const PDPage page = PDModel.acquirePage(document, 0);
    // The widgets that /Fields leaves out belong to fields already, although the list in the file
    // is still the old one.
    for (int i = 0; i < PDModel.getPageAnnotCount(page); ++i)
        EXPECT_TRUE(GetFieldFromAnnot(PDModel.getPageAnnot(page, i)));
    PDModel.releasePage(page);
    type("a", "new");
    save();
    openFile();
    // One edit was enough to have the list completed: a, stray and group. The field b is reached
    // through its group and gets no entry of its own.
    EXPECT_EQ(Cos.getArrayLength(formEntry("Fields"_atom)), 3);
    EXPECT_EQ(valueOf("a") + valueOf("stray") + valueOf("group.b"), "newxy");
}

TEST_F(LifecycleTest, CopiesOfAFormThatWereJoinedKeepTheirAnswers)
{
    // The lists name the fields of both pages, those of the first page only, or nothing, some with
    // a request for appearances and one with a reference to object 99, which does not exist. The
    // signature fields 10 and 11 are in none of them.
    for (const char* fields : {"/Fields [5 0 R 6 0 R 8 0 R 9 0 R]",
             "/NeedAppearances true /Fields [5 0 R 6 0 R 8 0 R 9 0 R]",
             "/NeedAppearances true /Fields [5 0 R 6 0 R]", "/Fields [5 0 R 99 0 R 6 0 R]", ""}) {
        // The file has no cross-reference table, so its objects have to be found by reading
        // through it.
        std::ofstream{file} << "%PDF-1.7\n1 0 obj <</Type /Catalog /Pages 2 0 R "
                            << "/OpenAction [4 0 R /Fit] /" // it may have scripts
                            << Core.getAtomString(formDictKey) << " <<" << fields << R"(>> >> endobj
2 0 obj <</Type /Pages /Kids [4 0 R 7 0 R] /Count 2 /MediaBox [0 0 200 100]>> endobj
4 0 obj <</Type /Page /Parent 2 0 R /Annots [5 0 R 6 0 R 10 0 R]>> endobj
5 0 obj <</Subtype /Widget /Rect [9 9 99 30] /P 4 0 R /FT /Tx /T (name) /V (Ann)>> endobj
6 0 obj <</Subtype /Widget /Rect [9 40 99 60] /P 4 0 R /FT /Tx /T (size)>> endobj
7 0 obj <</Type /Page /Parent 2 0 R /Annots [8 0 R 9 0 R 11 0 R]>> endobj
8 0 obj <</Subtype /Widget /Rect [9 9 99 30] /P 7 0 R /FT /Tx /T (name) /V (Bob)>> endobj
9 0 obj <</Subtype /Widget /Rect [9 40 99 60] /P 7 0 R /FT /Tx /T (size)>> endobj
10 0 obj <</Subtype /Widget /Rect [9 70 99 90] /P 4 0 R /FT /Sig /T (seal)>> endobj
11 0 obj <</Subtype /Widget /Rect [9 70 99 90] /P 7 0 R /FT /Sig /T (seal)>> endobj
trailer <</Root 1 0 R>>
)";
        openFile();
        EXPECT_EQ(tryHost([&] { GetAllFields(document, true)->load(); }), 0) << fields;
        // The fields of the second page have been told apart by now, yet that alone must not count
        // as a change by the person.
        EXPECT_FALSE(PDModel.getDocFlags(document) & docModified);
        EXPECT_EQ(valueOf("name") + valueOf("name_2"), "AnnBob") << fields;
        EXPECT_TRUE(find("seal_2")) << fields;
        type("size_2", "L");
        save();
        openFile();
        // Ann, Bob, an empty size and L: what was typed into the second copy did not reach the
        // first.
        EXPECT_EQ(
            valueOf("name") + valueOf("name_2") + valueOf("size") + valueOf("size_2"), "AnnBobL")
            << fields;
    }
}

TEST_F(LifecycleTest, ABlankFormThatWasJoinedWithAFilledOneStaysBlank)
{
    // With 8 0 R each page has a font object of its own, as after joining two files. With 7 0 R
    // both pages share one, as in a document made in one piece.
    for (const std::string font : {"8 0 R", "7 0 R"}) {
        std::ofstream{file} << "%PDF-1.7\n1 0 obj <</Type /Catalog /Pages 2 0 R /"
                            << Core.getAtomString(formDictKey)
                            << R"( <</Fields [5 0 R 6 0 R]>> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R 4 0 R] /Count 2 /MediaBox [0 0 200 100]>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /Annots [5 0 R] /Resources <</Font <</F 7 0 R>> >> >> endobj
4 0 obj <</Type /Page /Parent 2 0 R /Annots [6 0 R] /Resources <</Font <</F )"
                            << font << R"(>> >> >> endobj
5 0 obj <</Subtype /Widget /Rect [9 9 99 30] /FT /Tx /T (name) /V (Ann)>> endobj
6 0 obj <</Subtype /Widget /Rect [9 9 99 30] /FT /Tx /T (name) /V ()>> endobj
7 0 obj <</Type /Font /Subtype /Type1 /BaseFont /Helvetica>> endobj
8 0 obj <</Type /Font /Subtype /Type1 /BaseFont /Helvetica>> endobj
trailer <</Root 1 0 R>>
)";
        openFile();
        EXPECT_EQ(valueOf("name"), "Ann");
        // Only the joined pages get a separate name_2, which stays blank; with the shared font
        // both widgets are places of the one field name.
        EXPECT_EQ(find("name_2") != nullptr, font == "8 0 R") << "an author's own copy";
    }
}

// As where "tenant.name" and "landlord.name" have lost their groups, or a program has given all
// rows of a table the same names.
TEST_F(LifecycleTest, FieldsOfOneNameKeepTheirAnswers)
{
    // A check box without its state: the name of the value is added where the string is used, for
    // example Yes followed by /AS /Yes.
    const std::string box = "$ /FT /Btn /AP <</N <</Yes null>> >> /T (agrees) /V /";
    for (const char* fields : {"", "4 0 R 5 0 R 6 0 R 7 0 R 8 0 R 9 0 R 10 0 R"}) {
        // Three fields are called name, two city and two agrees. Both cities have the same value,
        // and the last name has none, so a differing value is not what alone sets fields apart.
        openForm("/Fields [" + std::string{fields} + "]",
            {"$ /FT /Tx /T (name) /V (Ann)", "$ /FT /Tx /T (city) /V (Wien)", box + "Yes /AS /Yes",
                "$ /FT /Tx /T (name) /V (Bob)", "$ /FT /Tx /T (city) /V (Wien)",
                box + "Off /AS /Off", "$ /FT /Tx /T (name)"});
        type("name_3", "Cat");
        type("city_2", "Graz");
        save();
        openFile();
        // The third name had no value, and what was typed there has not spread to Ann and Bob.
        EXPECT_EQ(valueOf("name") + valueOf("name_2") + valueOf("name_3"), "AnnBobCat") << fields;
        EXPECT_EQ(valueOf("city") + valueOf("city_2"), "WienGraz") << fields;
        EXPECT_EQ(valueOf("agrees") + valueOf("agrees_2"), "YesOff") << fields;
    }
    const std::string name = "$ /FT /Tx /T (name) /Parent ";
    openForm("/Fields [4 0 R]",
        {"/T (row) /Kids [5 0 R 6 0 R]", name + "4 0 R /V (Ann)", name + "4 0 R /V (Bob)"});
    EXPECT_EQ(valueOf("row.name") + valueOf("row.name_2"), "AnnBob");
    // Here the groups share a name and not the fields in one group, so the number goes to the
    // second group: row_2.name, not row.name_2.
    openForm("/Fields [4 0 R 5 0 R]",
        {"/T (row) /Kids [6 0 R]", "/T (row) /Kids [7 0 R]", name + "4 0 R /V (Ann)",
            name + "5 0 R /V (Bob)"});
    EXPECT_EQ(valueOf("row.name") + valueOf("row_2.name"), "AnnBob");

    // Places of one field.
    const std::string button = "$ /FT /Btn /Ff 49152 /T (pay) /V /A /AP <</N <</";
    // The texts have equal values, and the buttons share the value A while offering the states A
    // and B. These remain widgets of one field each, so no numbered name may appear.
    openForm("/Fields []",
        {"$ /FT /Tx /T (name) /V (Ann)", "$ /FT /Tx /T (name) /V (Ann)",
            button + "A null>> >> /AS /A", button + "B null>> >> /AS /Off"});
    EXPECT_FALSE(find("name_2") || find("pay_2"));
}

TEST_F(LifecycleTest, EachOfTheJoinedCopiesHasItsOwnTotals)
{
    const std::string form = "%PDF-1.7\n1 0 obj <</Type /Catalog /Pages 2 0 R /"
        + std::string{Core.getAtomString(formDictKey)}
        + " <</Fields [5 0 R 6 0 R 7 0 R] /CO [6 0 R 7 0 R]>> >> endobj\n"
          "2 0 obj <</Type /Pages /Kids [3 0 R 4 0 R] /Count 2 /MediaBox [0 0 200 100]>> endobj\n"
          "3 0 obj <</Type /Page /Parent 2 0 R /Annots [5 0 R 6 0 R 7 0 R]>> endobj\n"
          "4 0 obj <</Type /Page /Parent 2 0 R /Annots [8 0 R 9 0 R 10 0 R]>> endobj\n";
    std::ofstream out{file};
    out << form;
    // The first round writes objects 5 to 7 for one page, the second 8 to 10 for the other.
    // /Fields and /CO name only the first three.
    for (const int first : {5, 8}) {
        const auto add = [&](int number, const std::string& entries) {
            out << first + number << " 0 obj <</Subtype /Widget /Rect [9 9 99 30] /FT /Tx "
                << entries << ">> endobj\n";
        };
        add(0, "/T (a) /V (" + std::to_string(first) + ")");
        add(1,
            "/T (twice) /AA <</C <</S /JavaScript /JS (event.value = 2 * "
            "this.getField\\('a'\\).value)>> >>");
        // The script puts the name together while it runs, so its text does not show that it reads
        // a.
        add(2,
            "/T (other) /V (kept) /AA <</C <</S /JavaScript /JS (event.value = getField\\('' + "
            "'a'\\).value)>> >>");
    }
    out << "trailer <</Root 1 0 R>>\n";
    out.close();
    openFile();
    type("a_2", "4");
    // a is still 5, so twice is 10; a_2 became 4, so twice_2 is 8. The field other_2 keeps its
    // stored value and does not take the 5 of the first copy.
    EXPECT_EQ(valueOf("twice") + " " + valueOf("twice_2") + " " + valueOf("other_2"), "10 8 kept");
}

TEST_F(LifecycleTest, AFileShowsTheValuesThatAProgramHasOnlyStored)
{
    openForm("/Fields [4 0 R 5 0 R 6 0 R]",
        {"$ /FT /Tx /T (a) /V (x)", "$ /FT /Ch /T (b) /Opt [(x) (y)] /V (y)", "$ /FT /Tx /T (c)"});
    save();
    openFile();
    EXPECT_TRUE(isDrawn(find("a")) && isDrawn(find("b")));
    // A field without a value gets no appearance, so only stored values lead to drawing.
    EXPECT_FALSE(isDrawn(find("c")));
}

TEST_F(LifecycleTest, ADamagedFormIsCompletedAndItsDamageStillTold)
{
    // Object 4 is its own kid and object 6 its own parent, so whoever follows kids or parents must
    // be able to stop.
    openForm("/NeedAppearances true /Fields [4 0 R 5 0 R]",
        {"/T (loop) /Kids [4 0 R]", "$ /FT /Tx /T (a) /V (x)", "$ /FT /Tx /T (b) /Parent 6 0 R"});
    EXPECT_TRUE(IsNull(formEntry("NeedAppearances"_atom)));
    // Completing the form has not used up the error: loading the fields still reports it.
    EXPECT_NE(tryHost([&] { GetAllFields(document, true)->load(); }), 0);
    EXPECT_TRUE(isDrawn(find("a")));
}

TEST_F(LifecycleTest, AStateThatIsNoStreamIsDrawnWhenItIsChosen)
{
    openForm("/Fields [4 0 R]", {"$ /FT /Btn /T (a) /MK <</CA (4)>> /AP <</N <</Yes <<>> >> >>"});
    // The cast relies on the /Btn field being made as a check box. The state Yes has only an empty
    // dictionary, which cannot be shown, so choosing it has to draw a stream.
    static_cast<CChkBxBasedWidget*>(find("a")->getWidget(0))->toggle();
    EXPECT_TRUE(isDrawn(find("a")));
}

TEST_F(LifecycleTest, NothingKeepsAPasswordInTheFile)
{
    openForm("/Fields [4 0 R 5 0 R 6 0 R]",
        {"$ /FT /Tx /T (plain)", "$ /FT /Tx /T (secret) /Ff 8192",
            "$ /FT /Tx /T (pin) /Ff 8192 /DV (0000)"});
    type("plain", "public");
    type("pin", "1234");
    type("secret", "hunter2");
    EXPECT_EQ(save().find("hunter2"), std::string::npos);
    // Only the file goes without the passwords; the open document keeps what was typed.
    EXPECT_EQ(valueOf("secret") + valueOf("pin"), "hunter21234") << "whoever types goes on";
    openFile();
    // After opening again, secret is empty and pin is back at its default 0000, while the ordinary
    // text was stored.
    EXPECT_EQ(valueOf("plain") + valueOf("secret") + valueOf("pin"), "public0000");
    EXPECT_TRUE(isDrawn(find("secret")));

    CPDFieldTree* tree = GetAllFields(document, true);
    // Opening the file has emptied the field, so the password is typed again for the saves that
    // follow.
    type("secret", "hunter2");
    tree->forEachField(true, [&](CPDField*) {
        // Saving has to take the value out even while the tree is being walked by somebody else.
        EXPECT_EQ(save().find("hunter2"), std::string::npos) << "during a walk";
        return false;
    });

    tree->setPendingError();
    EXPECT_EQ(save().find("hunter2"), std::string::npos) << "in a damaged form";
    // The pending error survives the save and is still reported to the next one who loads the
    // fields.
    EXPECT_NE(tryHost([&] { tree->load(); }), 0);

    // Refuses each change of a value while it exists. Leaving the password out must therefore not
    // depend on the field accepting an empty value.
    const TestListener refusal{FormsNotification::FieldValueWillChange,
        [](FormsNotificationRecord& record) { record.result = 1; }};
    EXPECT_EQ(save().find("hunter2"), std::string::npos) << "when the field must have a value";
}

TEST_F(LifecycleTest, AChangedCalculationOrderIsSaved)
{
    openForm("/Fields [4 0 R 5 0 R] /CO [4 0 R]", {"$ /FT /Tx /T (a)", "$ /FT /Tx /T (b)"});
    // Puts b before a, the only entry so far, which makes the order ba in the saved file.
    GetCalcOrderList(document).insertField(0, find("b"));
    save();
    openFile();
    EXPECT_EQ(calculationOrder(), "ba");
}
