/*
 * Checks how the field tree reads sound and damaged forms, finds and walks their fields, and
 * settles their types and values. Forms come from files through openFields or are written as PDF
 * text for newForm, with addKid for the levels below; both turn `document` and `tree` to the new
 * form. The tree reads the form only when somebody asks for fields, so a test can change
 * dictionaries first and set off the reading with find() or list(). Some tests also make sure that
 * reading doesn't mark the document as modified.
 */
#include "forms/fields/testing.h"

#include "forms/fields/support/form_objects.h"
#include "forms/host/values/stream_data.h"
#include "forms/host/values/text.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_support.h"

#include <gmock/gmock.h>

#include <map>
#include <string_view>
#include <tuple>

using testing::HasSubstr;

namespace {

std::string utf8(const FormString& text)
{
    return text.toText().utf8();
}

class FieldTreeTest : public FieldsTest {
protected:
    // Every field with its value, or why that can't be had.
    std::string list()
    {
        std::string text;
        // The walk may raise a host error. It ends here as a code, which becomes part of the text
        // that is compared.
        const std::int32_t error = tryHost([&] {
            tree->forEachField(false, [&](CPDField* field) {
                text += (text.empty() ? "" : "; ") + utf8(field->getFullName());
                // A group without widgets gives its name alone, as `person` does, while a field
                // with an empty value still gets its =.
                if (field->hasWidgets())
                    text += "=" + utf8(field->getValueKey(FormString::pdfText));
                return true;
            });
        });
        if (!error)
            return text;
        char message[200] = {};
        PeluSupport.getErrorString(error, message, sizeof message);
        // Two codes stand for the same outcome in these tests and give one text.
        return error == errBadForm || error == 4 ? "nests in itself" : message;
    }

    // Goes by the dictionaries alone, so it can be used before the tree has read them.
    CosObj rootField(int index)
    {
        return Cos.getArrayItem(Cos.getDictEntry(tree->getFormDict(), "Fields"_atom), index);
    }

    // The names that a walk comes by, and how it ends.
    std::string walk(const CPDFieldTree::FieldRoutine& routine, const char* startAfter = nullptr)
    {
        std::string names;
        // A routine that returns false ends the walk, which then returns false itself and shows as
        // "stopped".
        const bool whole = tree->forEachField(
            false,
            [&](CPDField* field) {
                names += utf8(field->getFullName()) + " ";
                return routine(field);
            },
            startAfter ? find(startAfter) : nullptr);
        return names + (whole ? "end" : "stopped");
    }
};

}

// Most of these files are read in spite of their damage: a kid without a name counts as a widget
// of its parent, and one without a link to its parent still gets its full name.
TEST_F(FieldTreeTest, RealFormsAreReadAndDamagedOnesRepairedOrRefused)
{
    for (const auto& [file, fields] : std::initializer_list<std::pair<std::string, std::string>>{
             {"plain", "first=one; second=two"},
             {"object-streams", "first=one; second=two"},
             {"broken-xref", "first=one; second=two"},
             {"reportlab",
                 "person; person.name=Jane Roe; person.имя=Анна Ковалёва; عنوان; "
                 "عنوان.مدينة=القاهرة; 住所; 住所.country=Ελλάδα; 住所.市=東京"},
             {"mixed-name-encodings", "Größe; Größe.Ελλάδα=one"},
             {"kids-without-names", "outer; outer.inner=; twice=shown twice"},
             {"missing-parents", "group; group.good=one; group.lost=three; group.silent=two"},
             {"same-name", "group; group.part=; name=one"},
             {"widget-on-no-page", "hidden=two; shown=one"},
         }) {
        openFields("test-forms/" + file + ".pdf");
        EXPECT_EQ(list(), fields) << file;
        // A second walk must neither raise an error nor find anything changed by the repairs of
        // the first.
        EXPECT_EQ(list(), fields) << file << ", asked again";
    }
    openFields("test-forms/libreoffice.pdf");
    EXPECT_THAT(list(), HasSubstr("surname=Krämer"));
    EXPECT_EQ(tree->getTerminalFieldCount(), 17U);
}

TEST_F(FieldTreeTest, DamageIsReportedOnce)
{
    openFields("test-forms/no-type.pdf");
    // The first walk ends with the message about the damage; the second goes through and gives
    // what could be read.
    EXPECT_THAT(list(), HasSubstr("fields"));
    EXPECT_EQ(list(), "group; typed=two");
    // After rearming, a pending error is raised once more. The next one is no longer raised but
    // still answered with true, and as that clears it, the call after it says false.
    tree->rearmErrorReport();
    tree->setPendingError();
    EXPECT_NE(tryHost([&] { tree->raisePendingError(); }), 0);
    tree->setPendingError();
    EXPECT_TRUE(tree->raisePendingError());
    EXPECT_FALSE(tree->raisePendingError());
}

// The first walk over each file fails, yet a sound field next to the damaged part must be there
// afterwards.
TEST_F(FieldTreeTest, APartThatNestsInItselfDoesNotCostTheRest)
{
    for (const char* file : {"levels-250", "levels-300", "loop", "long-names"}) {
        openFields("test-forms/" + std::string{file} + ".pdf");
        CosObj good = CopyCosObject(PDModel.getCosDoc(document),
            parse("<< /T (good) /FT /Tx /Subtype /Widget >>"), false, true);
        // Put in before anything has been read, at place 1, so a reader that gives up at the first
        // root field would miss it.
        Cos.insertArrayItem(Cos.getDictEntry(tree->getFormDict(), "Fields"_atom), 1, good);
        EXPECT_EQ(list(), "nests in itself") << file;
        EXPECT_THAT(list(), HasSubstr("good=")) << file;
        EXPECT_NE(find("good"), nullptr) << file;
    }
    // `document` is still the last of the four files. Its first annotation gets no field, even
    // when asked for with true.
    CosObj looped = Cos.getDictEntry(dictionaryOf(document, 0), "Annots"_atom);
    EXPECT_EQ(GetOrCreateFieldForDict(tree, Cos.getArrayItem(looped, 0), true), nullptr);
}

// Annotation, name and dictionary must all lead to the same object, as callers compare fields by
// their pointers.
TEST_F(FieldTreeTest, FieldsAreOneHoweverTheyAreFound)
{
    openFields("test-forms/reportlab.pdf");
    const PDPage page = PDModel.acquirePage(document, 0);
    for (int i = 0; i < PDModel.getPageAnnotCount(page); ++i) {
        PDAnnot annotation = PDModel.getPageAnnot(page, i);
        CPDField* field = GetFieldFromAnnot(annotation);
        ASSERT_NE(field, nullptr);
        const FormString& name = field->getFullName();
        EXPECT_EQ(FindFieldByName(tree, name), field);
        // The encoding of the name must not matter, or one field would be there twice.
        EXPECT_EQ(FindFieldByName(tree, name.as(FormString::utf16)), field);
        EXPECT_EQ(GetOrCreateFieldForDict(tree, field->getDict(), false), field);
        EXPECT_EQ(GetWidgetFromAnnot(annotation), field->getWidget(0));
    }
    PDModel.releasePage(page);
    EXPECT_EQ(find("person.nobody"), nullptr);
    // The empty name stands for the root, not for a field that wasn't found.
    EXPECT_EQ(find(""), tree->getRoot());
}

TEST_F(FieldTreeTest, AFieldMetBeforeItsParentTakesItsFullName)
{
    openFields("test-forms/missing-parents.pdf");
    CosObj fields = Cos.getDictEntry(tree->getFormDict(), "Fields"_atom);
    // Its link to the parent is missing, so asked for on its own it can't know that it belongs to
    // `group`.
    CosObj silent = Cos.getArrayItem(Cos.getDictEntry(Cos.getArrayItem(fields, 0), "Kids"_atom), 1);
    CPDField* field = GetOrCreateFieldForDict(tree, silent, true);
    EXPECT_EQ(utf8(field->getFullName()), "silent");
    // Looking up the full name reads the form from the top and comes to the same dictionary as a
    // kid of `group`. The object made earlier is kept and takes the longer name, so pointers to it
    // stay good and the short name finds nothing.
    EXPECT_EQ(find("group.silent"), field);
    EXPECT_EQ(find("silent"), nullptr);
}

TEST_F(FieldTreeTest, AValueOfAGroupIsThatOfEachFieldUntilItIsChanged)
{
    newForm({"<< /T (group) /FT /Tx /V (shared) >>"});
    const CosObj group = Cos.getArrayItem(Cos.getDictEntry(tree->getFormDict(), "Fields"_atom), 0);
    for (const char* kid : {"/T (a)", "/T (b)", "/T (c) /V (own)", "/T (d)"})
        addKid(group, "<< /Subtype /Widget " + std::string{kid} + " >>");
    PDModel.clearDocFlags(document, docModified);
    EXPECT_EQ(valueOf(find("group.a")) + " " + valueOf(find("group.c")), "shared own");
    EXPECT_FALSE(PDModel.getDocFlags(document) & docModified);
    // The new value has to go into `a` and not into the group: `a` then gives nothing and `b`
    // still gives "shared", which together make the text expected here.
    find("group.a")->setValueText(plain(""));
    EXPECT_EQ(valueOf(find("group.a")) + valueOf(find("group.b")), "shared");
    // Outside the group `d` has nobody to inherit from, so renaming must take the value along.
    EXPECT_EQ(valueOf(find("group.d")->rename(plain("alone"), nullptr, true)), "shared");
    // What others have signed stays as it is.
    EXPECT_TRUE(Cos.dictHasKey(group, "V"_atom));
    // Nobody changed `b`, so it goes on inheriting and gets no copy of the value.
    EXPECT_FALSE(Cos.dictHasKey(find("group.b")->getDict(), "V"_atom));
}

// Field and widgets may each hold a /V, and these may differ. Reading settles on one for the field
// and takes it out of the widgets. What the first widget draws helps to decide, because it shows
// which value was in use.
TEST_F(FieldTreeTest, AValueInAWidgetBelongsToItsField)
{
    // One form with a single field `a`. `widgets` has the entries of each kid, and `expected` is
    // the value that the field has once it was read.
    struct Case {
        const char* own;
        std::vector<std::string> widgets;
        const char* drawn; // by the first widget; null where it has no look
        const char* expected;
    };
    // Where the look shows the field's value, that one stays, also as hex (6E 65 77 is "new"),
    // with escapes, formatted as "EUR 1,222.50" or with a letter missing that the font lacks.
    // Where it shows the widget's, the widget wins. A text of two lines needs both of them drawn.
    // If the second widget differs from the first, its value can win as well. Between widgets with
    // /M the later one counts, whichever stands first.
    for (const Case& test : std::initializer_list<Case>{
             {"", {"/V (new)"}, "", "new"},
             {"/V (old)", {"/V (old)", "/V (new)"}, "(new) Tj", "new"},
             {"/V (old)", {"/V ()"}, "() Tj", ""},
             {"/V (new)", {"/V (old)"}, "(new) Tj", "new"},
             {"/V (\\(\366\\))", {"/V (old)"}, "(\\050\\366\\051) Tj", "(\366)"},
             {"/V (new)", {"/V (old)"}, "<6E6577> Tj", "new"},
             {"/V (new)", {"/V (old)", "/V (old)"}, "(new) Tj", "new"}, // on two pages
             {"/V (new)", {"/V (old)", "/V (newer)"}, "(new) Tj", "newer"},
             {"/V (My bike)", {"/V (My bike\rand my [dog])"}, "(My bike) Tj (and my [dog]) Tj",
                 "My bike\nand my [dog]"},
             {"/V (My bike)", {"/V (My bike\rand my dog)"}, "(My bike) Tj", "My bike"},
             {"/V (My bike\rand my dog)", {"/V (My bike)"}, "(My bike) Tj (and my dog) Tj",
                 "My bike\nand my dog"},
             {"/V ()", {"/V (old)"}, "", ""},
             {"/V (Jan Novak)", {"/V (JanNovak)"}, "(Jan Novak) Tj", "Jan Novak"},
             {"/V (1222.5)", {"/V (1250)"}, "(EUR 1,222.50) Tj", "1222.5"},
             {"/V (Dvo\370\341k)", {"/V (Dvorak)"}, "(Dvo\341k) Tj",
                 "Dvo\370\341k"}, // in a poor font
             {"/V (new)", {"/M (D:2027) /V (old)"}, nullptr, "new"},
             {"", {"/M (D:2027) /V (old)"}, "() Tj", ""},
             {"", {"/M (D:2027) /V <FEFFD83DDE01>"}, "() Tj",
                 "\xFE\xFF\xD8=\xDE\1"}, // no font had it
             {"", {"/V (new)"}, "() Tj", "new"}, // whoever wrote this draws nothing
             {"", {"/M (D:20270102) /V (new)", "/M (D:20270101) /V (old)"}, "(new) Tj", "new"},
             {"", {"/M (D:20270101) /V (old)", "/M (D:20270102) /V (new)"}, "(old) Tj", "new"},
             {"/FT /Ch /Ff 131072 /Opt [[(1) (One)] [(2) (Two)]] /V (2)", {"/V (1)"}, "(Two) Tj",
                 "2"},
             {"/FT /Ch /Ff 131072 /Opt [[(1) (One)] [(2) (Two)]] /V (2)", {"/V (1)"}, "(One) Tj",
                 "1"},
             {"/FT /Btn /V /Off", {"/V /Yes /AS /Off"}, "", "Off"},
             {"/FT /Btn /Ff 49152 /V /b", {"/V /a /AS /Off", "/AS /b"}, "", "b"},
         }) {
        const std::string own = test.own;
        // Fields are text unless a row brings its own /FT. For the choice fields the look has the
        // shown text, so "Two" stands for the value 2. For the buttons the expected value agrees
        // with the /AS of the widgets and not with their /V.
        newForm({"<< /T (a) " + (own.starts_with("/FT") ? own : "/FT /Tx " + own) + " >>"});
        const CosObj field = rootField(0);
        for (const std::string& entries : test.widgets)
            addKid(field, "<< /Subtype /Widget /AP << >> " + entries + " >>");
        const std::vector<CosObj> widgets = GetArrayItems(Cos.getDictEntry(field, "Kids"_atom));
        // Null leaves the widget without a look. An empty text still makes one, which sets the
        // font and shows nothing.
        if (test.drawn) {
            const CosObj look = MakeCosStringOrStream(
                PDModel.getCosDoc(document), "/F 9 Tf " + std::string{test.drawn}, 0);
            // The look needs a font with a known encoding, or its bytes couldn't be compared with
            // a value.
            Cos.putDictEntry(look, "Resources"_atom,
                parse("<< /Font << /F << /Subtype /Type1 /BaseFont /Helvetica "
                      "/Encoding /WinAnsiEncoding >> >> >>"));
            Cos.putDictEntry(Cos.getDictEntry(widgets.front(), "AP"_atom), "N"_atom, look);
        }
        // Moving the value is part of reading, so somebody who only looks must not be asked to
        // save.
        PDModel.clearDocFlags(document, docModified);
        EXPECT_EQ(valueOf(find("a")), test.expected) << test.own << test.drawn;
        EXPECT_FALSE(PDModel.getDocFlags(document) & docModified);
        for (const CosObj widget : widgets)
            EXPECT_FALSE(Cos.dictHasKey(widget, "V"_atom));
    }
}

// The first of three widgets brings `new` while the field says `old`. The second still draws `old`
// and loses its look, as that no longer fits. The third draws `new` already and keeps it. For a
// button, and in a form with a filled signature, the older look stays too.
TEST_F(FieldTreeTest, WhereAValueIsNewInOneWidgetTheOthersLoseTheirLooksWithTheOlderOne)
{
    for (const auto& [form, type, hasOlderLook] :
        std::initializer_list<std::tuple<const char*, const char*, bool>>{
            {"<< /T (b) /FT /Tx >>", "/FT /Tx", false},
            {"<< /T (b) /FT /Tx >>", "/FT /Btn", true},
            {"<< /T (seal) /FT /Sig /V << /Type /Sig /Contents <00> >> >>", "/FT /Tx", true},
        }) {
        newForm({"<< /T (a) /V (old) " + std::string{type} + " >>", form});
        const CosObj field = rootField(0);
        for (const std::string entries : {"/V (new)", "", ""})
            addKid(field, "<< /Subtype /Widget /AP << >> " + entries + " >>");
        const std::vector<CosObj> widgets = GetArrayItems(Cos.getDictEntry(field, "Kids"_atom));
        // In the order of the widgets. The first look shows neither value and is kept nonetheless.
        const char* const drawn[] = {"<0102> Tj", "(old) Tj", "(new) Tj"};
        for (std::size_t i = 0; i < widgets.size(); ++i)
            Cos.putDictEntry(Cos.getDictEntry(widgets[i], "AP"_atom), "N"_atom,
                MakeCosStringOrStream(PDModel.getCosDoc(document), drawn[i], 0));
        // Only called to have the form read, which is when the looks are dropped.
        find("a");
        EXPECT_TRUE(Cos.dictHasKey(widgets[0], "AP"_atom)) << type << form;
        EXPECT_EQ(Cos.dictHasKey(widgets[1], "AP"_atom), hasOlderLook) << type << form;
        EXPECT_TRUE(Cos.dictHasKey(widgets[2], "AP"_atom)) << type << form;
    }

    // Nobody draws an empty one anew.
    newForm({"<< /T (a) /V (old) /FT /Tx >>"});
    // The new value is empty here, so the look doesn't go as a whole: the part between BMC and EMC
    // with the old text is cut out, and the rectangle before it stays.
    addKid(rootField(0), "<< /Subtype /Widget /V () >>");
    const CosObj other = addKid(rootField(0), "<< /Subtype /Widget /AP << >> >>");
    Cos.putDictEntry(Cos.getDictEntry(other, "AP"_atom), "N"_atom,
        MakeCosStringOrStream(PDModel.getCosDoc(document), "0 0 9 9 re S /Tx BMC (old) Tj EMC", 0));
    find("a");
    EXPECT_EQ(ReadStreamData(Cos.getDictEntry(Cos.getDictEntry(other, "AP"_atom), "N"_atom)),
        "0 0 9 9 re S ");
}

TEST_F(FieldTreeTest, FieldsAreOfTheTypeThatTheirDictionariesTell)
{
    // A text field is a barcode only with /PMD; /DataPrep alone doesn't do. 98304 is 65536 +
    // 32768, the flags for a push button and a radio button together, and the push button wins.
    // Flags that aren't a number count as none, which leaves a check box.
    for (const auto& [entries, type] : std::initializer_list<std::pair<std::string, Atom>>{
             {"/FT /Tx", "Tx"_atom},
             {"/FT /Tx /PMD << >>", "Barcode"_atom},
             {"/FT /Tx /DataPrep 1", "Tx"_atom},
             {"/FT /Sig", "Sig"_atom},
             {"/FT /Btn", "CheckBox"_atom},
             {"/FT /Btn /Ff 98304", "Button"_atom}, // a radio button too, by its flags
             {"/FT /Btn /Ff (no number)", "CheckBox"_atom},
         }) {
        newForm({"<< /T (a) /Subtype /Widget " + entries + " >>"});
        ASSERT_NE(find("a"), nullptr) << entries;
        EXPECT_EQ(find("a")->getType(), type) << entries;
    }
    // /Text is no field type, so `a` gets no field. The other two are text fields whose /PMD is
    // found only in their widget, and that is enough.
    newForm({"<< /T (a) /Subtype /Widget /FT /Text >>", "<< /T (b) /FT /Tx /DataPrep 1 >>",
        "<< /T (c) /FT /Tx /Encrypt << >> >>"});
    for (const int index : {1, 2})
        addKid(rootField(index), "<< /Subtype /Widget /PMD << >> >>");
    EXPECT_EQ(find("a"), nullptr);
    EXPECT_EQ(find("b")->getType(), "Barcode"_atom);
    EXPECT_EQ(find("c")->getType(), "Barcode"_atom);
}

// A mark in a widget's dictionary keeps the tree from giving a field for it when asked with true,
// while asking with false still gives `a`.
TEST_F(FieldTreeTest, MarkedDictionariesHaveNoField)
{
    newForm({"<< /T (a) /FT /Tx >>"});
    CosObj widget = addKid(rootField(0), "<< /Subtype /Widget >>");
    for (const char* mark : {"renaming", "removed"}) {
        // The value is false on purpose: it is the presence of the key that counts.
        Cos.putDictEntryString(
            widget, mark, Cos.newBoolean(PDModel.getCosDoc(document), false, true));
        EXPECT_EQ(GetOrCreateFieldForDict(tree, widget, true), nullptr) << mark;
        EXPECT_EQ(GetOrCreateFieldForDict(tree, widget, false), find("a")) << mark;
        Cos.removeDictEntry(widget, Core.atomFromString(mark));
    }
    EXPECT_EQ(GetOrCreateFieldForDict(tree, widget, true), find("a"));
}

TEST_F(FieldTreeTest, SharedKidsAreWalkedOnce)
{
    // Two ways to each level make 2^60 to the last one.
    newForm({"<< /T (n) /FT /Tx >>"});
    CosObj level = rootField(0);
    for (int i = 0; i < 60; ++i) {
        CosObj next = addKid(level, i < 59 ? "<< /T (n) >>" : "<< /T (n) /Subtype /Widget >>");
        // The same kid stands twice in Kids, which doubles the number of ways at each level.
        Cos.insertArrayItem(Cos.getDictEntry(level, "Kids"_atom), 1, next);
        level = next;
    }
    int count = 0;
    // The count is never 0 after adding 1, so it also serves as the true that keeps the walk
    // going.
    tree->forEachField(false, [&](CPDField*) { return ++count; });
    // The root field and 60 levels below it, each met once.
    EXPECT_EQ(count, 61);
}

// Asking for the tree with true makes the form that is missing, with a default look and the fonts
// for it, and tells listeners once.
TEST_F(FieldTreeTest, ADocumentWithoutAFormGetsOneAndStaysUnmodified)
{
    document = newDocument(1);
    PDModel.clearDocFlags(document, docModified);
    int created = 0;
    // Counts only for this document, so a form made for another one doesn't matter.
    const TestListener listener{FormsNotification::PeluFormWasCreated,
        [&](auto& record) { created += record.document == document; }};
    tree = GetAllFields(document, true);
    // The form was added just by asking, so there is nothing that the user would have to save.
    EXPECT_EQ(PDModel.getDocFlags(document) & docModified, 0U);
    EXPECT_EQ(created, 1);
    CosObj form = tree->getFormDict();
    EXPECT_EQ(
        bytesOf(FormString::fromCosObj(Cos.getDictEntry(form, "DA"_atom))), "/Helv 0 Tf 0 g ");
    CosObj fonts = Cos.getDictEntry(Cos.getDictEntry(form, "DR"_atom), "Font"_atom);
    EXPECT_TRUE(Cos.dictHasKey(fonts, "Helv"_atom) && Cos.dictHasKey(fonts, "ZaDb"_atom));
    EXPECT_EQ(list(), "");
}

TEST_F(FieldTreeTest, AWalkSurvivesWhatItsRoutineDoes)
{
    const auto form = [&] {
        newForm({"<< /T (a) /FT /Tx /Subtype /Widget >>", "<< /T (b) /FT /Tx /Subtype /Widget >>",
            "<< /T (c) /FT /Tx /Subtype /Widget >>"});
    };
    // Takes away the first widget, which is the only one these fields have, so the field goes with
    // it.
    const auto remove = [&](CPDField* field) {
        tree->removeWidget(field, field->getWidget(0)->getAnnot(), true);
        return true;
    };
    form();
    // The walk begins behind `a`, not with it.
    EXPECT_EQ(walk([](CPDField*) { return true; }, "a"), "b c end");
    EXPECT_EQ(walk([&](CPDField* field) { return field != find("b"); }), "a b stopped");
    // The walk inside is refused and returns false, which the routine turns into true, so the
    // outer one goes on to the end.
    EXPECT_EQ(
        walk([&](CPDField*) { return !tree->forEachField(false, [](CPDField*) { return true; }); }),
        "a b c end")
        << "one walk at a time";
    // The error must come out with its own code. The walks after it also show that a walk cut
    // short doesn't block later ones.
    EXPECT_EQ(tryHost([&] { walk([](CPDField*) -> bool { raiseHostError(7); }); }), 7);
    // Every field deletes itself as it is visited, and the walk still has to reach the next one.
    EXPECT_EQ(walk(remove), "a b c end");
    EXPECT_EQ(list(), "");
    form();
    // `a` deletes the field that is next in line. The walk must skip it and not touch what is
    // gone.
    EXPECT_EQ(walk([&](CPDField* field) {
        if (CPDField* next = field == find("a") ? find("b") : nullptr)
            remove(next);
        return true;
    }),
        "a c end");
}

// The list is sorted by full name and has only fields with widgets, so `group` itself is never in
// it.
TEST_F(FieldTreeTest, TheListOfFieldsWithWidgetsFollowsTheForm)
{
    newForm({"<< /T (b) /FT /Tx /Subtype /Widget >>", "<< /T (group) >>",
        "<< /T (d) /FT /Tx /Subtype /Widget >>"});
    addKid(rootField(1), "<< /T (z) /FT /Tx /Subtype /Widget >>");
    const auto names = [&] {
        std::string all;
        for (std::uint32_t i = 0; i < tree->getTerminalFieldCount(); ++i)
            all += utf8(tree->getTerminalField(i)->getFullName()) + " ";
        return all;
    };
    // Has the list built once, so that the changes below meet one that exists and has to be kept
    // up.
    EXPECT_EQ(names(), "b d group.z ");
    const PDPage page = PDModel.acquirePage(document, 0);
    const auto add = [&](const char* name) {
        tree->addWidgetToField(
            plain(name), "Tx"_atom, PDModel.createPageAnnot(page, -2, "Widget"_atom, {}));
    };
    add("c");
    add("group.a");
    // The second `c` adds a widget to a field that is listed already, so the name must not come
    // twice.
    add("c");
    EXPECT_EQ(names(), "b c d group.a group.z ");
    tree->removeWidget(find("d"), find("d")->getWidget(0)->getAnnot(), true);
    EXPECT_EQ(names(), "b c group.a group.z ");
    // Four fields are left, with the places 0 to 3, so 4 is the first one past the end and gives
    // null.
    EXPECT_EQ(tree->getTerminalField(4), nullptr);
    EXPECT_TRUE(tree->hasTerminalFields());
    PDModel.releasePage(page);
}

TEST_F(FieldTreeTest, TheTreeGoesWithItsDocument)
{
    // Static, as is the number below, because the routine that destroys the property is a lambda
    // without captures and can't reach locals.
    static PDDoc closing;
    closing = CoreTool.newScratchDoc();
    EXPECT_EQ(GetAllFields(closing, false), nullptr);
    CPDFieldTree* own = GetAllFields(closing, true);
    EXPECT_EQ(GetAllFields(closing, false), own);
    static int destroyed = 0;
    // Runs while the document closes. Asking for the tree must give null by then, even with true,
    // or a new one would be left behind for a document that is going away.
    own->setProperty(plain("kept"), 5, [](std::uint64_t value) {
        destroyed = static_cast<int>(value);
        EXPECT_EQ(GetAllFields(closing, true), nullptr) << "and no other takes its place";
    });
    // Replaces the value but names no routine. The one given first stays and gets 7 at the end; it
    // doesn't run for the 5 that is replaced, when the tree is still there.
    own->setProperty(plain("kept"), 7);
    EXPECT_EQ(own->getProperty(plain("kept")), 7U);
    PDModel.closeDoc(closing);
    EXPECT_EQ(destroyed, 7);
}

TEST_F(FieldTreeTest, TheFormTellsHowItsTextLooks)
{
    openFields("test-forms/plain.pdf");
    // Changed in the dictionary after the file was opened. Font and size come from the file
    // itself, and only the alignment from this entry.
    Cos.putDictEntry(tree->getFormDict(), "Q"_atom, parse("2"));
    TextAttributes attributes;
    tree->getDefaultTextState(attributes);
    EXPECT_EQ(attributes.font, "Helvetica"_atom);
    EXPECT_EQ(attributes.fontSize, fixedFromInt(10));
    EXPECT_EQ(attributes.quadding, 2);
}
