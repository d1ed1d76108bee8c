/*
 * Checks undo and redo of form edits by working the editor as a user does: fields are drawn,
 * picked, changed by menu and filled in through clicks and typing. The fixture turns the whole
 * form into lines of text, so that the states before an edit, after its undo and after its redo
 * can be compared. One test makes long random runs of such edits and walks the undo list from end
 * to end. The others pin single cases, such as titles, grouping, calculated values, and entries
 * that must outlast a deletion. The document, its view and the selection are shared by the
 * helpers, so most deeds act on what was picked or drawn last.
 */
#include "forms/fields/undo/field_edit_undo.h"

#include "forms/fields/actions/javascript_actions.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/testing.h"
#include "forms/tools/authoring/editmode/testing.h"

#include <random>

namespace {

using namespace pellumo::ui;
using pellumo::view::UndoWay;

class FieldEditUndoTest : public EditModeTest {
protected:
    std::vector<PDAnnot> allWidgets()
    {
        std::vector<PDAnnot> all;
        for (int index = 0; index < PDModel.getPageCount(document); ++index)
            std::ranges::copy(widgetsOn(index), std::back_inserter(all));
        return all;
    }

    // A line for each widget, in no order of the file's.
    std::multiset<std::string> describeForm()
    {
        // Text instead of object references lets a widget that was deleted and restored count as
        // the same. A multiset keeps equal lines apart, as two pasted widgets may give, and has
        // them sorted, which set_difference needs.
        std::multiset<std::string> lines;
        for (const PDAnnot annotation : allWidgets()) {
            CWidget* widget = GetWidgetFromAnnot(annotation);
            CPDField* own = widget->getField();
            std::ostringstream line;
            // Whether V exists is written next to its text, because an empty value and a missing
            // one would otherwise read alike.
            line << nameOf(annotation) << ' ' << Core.getAtomString(own->getType()) << " = "
                 << own->getValueKey(FormString::pdfText).toText().utf8()
                 << Cos.dictHasKey(own->getDict(), "V"_atom) << " flags " << own->getFlags() << '/'
                 << widget->getAnnotFlags() << " page " << widget->getPageIndex() << " at "
                 << rectOf(annotation) << " turned " << widget->getRotation();
            if (auto* button = dynamic_cast<CChkBxBasedWidget*>(widget))
                line << ' ' << button->getExportValue().toText().utf8()
                     << (button->getAppearanceState() == button->getOnState() ? " on" : " off");
            lines.insert(line.str());
        }
        // A field left behind without widgets has no line of its own; only this count gives it
        // away.
        lines.insert(
            std::to_string(GetAllFields(document, true)->getTerminalFieldCount()) + " fields");
        return lines;
    }

    // Empty when the form is as wanted. A changed widget gives two lines, its old state as missing
    // and its new one as too much; a line wanted twice but present once is reported once.
    std::string differences(const std::multiset<std::string>& wanted)
    {
        const auto present = describeForm();
        std::ostringstream lines;
        std::ranges::set_difference(
            wanted, present, std::ostream_iterator<std::string>{lines, " is missing\n"});
        std::ranges::set_difference(
            present, wanted, std::ostream_iterator<std::string>{lines, " is too much\n"});
        return lines.str();
    }

    // Leaves the layout for the preview, since values are entered there, and returns to the layout
    // at the end. With an empty text it is a mere click, which is how the radio buttons are
    // chosen.
    void fillIn(PDAnnot widget, const std::u16string& text)
    {
        menu("PeluForm:PreviewLayout");
        pellumo::view::scrollAnnotIntoView(pageView, widget);
        const pellumo::view::CurrentPage current{
            pageView, pellumo::view::annotPage(pageView, widget)};
        // Taken after scrolling, which shifts the place of the widget in device coordinates.
        const DeviceRect rect = PeluView.getAnnotRect(pageView, widget);
        pellumo::view::click(pageView, (rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2);
        if (PeluView.getSelectionType(view) != Atom::none)
            pellumo::view::typeText(pageView, text);
        // A click outside the page takes the focus from the field, so that the entry is finished
        // before the layout comes back.
        pellumo::view::click(pageView, -1, -1);
        menu("PeluForm:EditLayout");
    }

    // Some of it is refused, which is as good.
    void doSomething(std::mt19937& random)
    {
        // Gives 0 to limit - 1, so the limit must not be 0.
        const auto below = [&](std::size_t limit) { return static_cast<int>(random() % limit); };
        // So few names make edits collide: a repeated one meets a field that exists, and "c" is
        // also the parent of "c.d" and "c.e". A radio button gets a suffix, as in "size:M", that
        // tells it from the others of its group.
        const auto anyName = [&](bool isRadio) {
            const std::string name = std::array{"a", "b", "c.d", "c.e", "c", "size"}[below(6)];
            return isRadio ? name + ":" + std::array{"S", "M", "L"}[below(3)] : name;
        };
        const std::vector<PDAnnot> all = allWidgets();
        // An empty form gets a new field, as there is no widget to choose below. Otherwise 0 and 1
        // draw, 2 to 10 have their cases, and 11 and 12 fill in a text.
        const int deed = all.empty() ? 0 : below(13);
        if (deed < 2) {
            const std::string tool = std::array{"Tx", "Tx", "RadioButton", "RadioButton",
                "CheckBox", "ComboBox", "ListBox", "Button", "Sig"}[below(9)];
            draw(tool, anyName(tool == "RadioButton"), below(600), below(800),
                below(PDModel.getPageCount(document)));
            return;
        }
        const PDAnnot one = all[below(all.size())];
        // For deeds 2 to 7 about half the picks ask for a second widget, which may turn out to be
        // the same one. Resizing, renaming, undoing and filling in start with a single widget.
        pick({one, deed < 8 && below(2) ? all[below(all.size())] : one});
        switch (deed) {
        case 2:
            return moveSelection(view, {fixedFromInt(below(400)), fixedFromInt(below(700))});
        case 3:
            // Falls through to paste what was just taken. Case 4 alone pastes what an earlier step
            // has left, if there is anything.
            menu(below(2) ? "Copy" : "Cut");
            [[fallthrough]];
        case 4:
            PeluView.goToPage(pageView, below(PDModel.getPageCount(document)));
            return menu("Paste");
        case 5:
            return menu("Clear");
        case 6:
            return menu("PeluForm:Field_Required");
        case 7:
            // From 30 widgets on this deed does nothing, so that duplicating can't keep
            // multiplying the form.
            if (all.size() < 30 && isMenuItemEnabled(findMenuItem("PeluForm:Forms_DuplicateField")))
                duplicate();
            return;
        case 8:
            return resizeSelection(view, box(50, 50, 80 + below(200), 70 + below(100)));
        case 9:
            menu("PeluForm:Field_Rename");
            return nameInPopup(anyName(GetFieldFromAnnot(one)->getType() == "RadioButton"_atom));
        // An undo amid the edits lets the next ones start from the middle of the undo list.
        case 10:
            return menu("Undo");
        default:
            return fillIn(one, std::u16string(1, static_cast<char16_t>(u'A' + below(26))));
        }
    }

    void takeAllSteps(UndoWay way)
    {
        // A step that fails ends the loop, which could otherwise try the same one forever. The
        // assertion leaves this function only; the caller goes on to its comparison.
        while (pellumo::view::canTakeStep(view, way))
            ASSERT_TRUE(pellumo::view::takeStep(view, way));
    }
};

TEST_F(FieldEditUndoTest, UndoingAllGivesTheFirstFormAndRedoingAllTheLast)
{
    const int runs = std::getenv("RUNS") ? std::atoi(std::getenv("RUNS")) : 12; // more, to search
    for (int seed = 0; seed < runs; ++seed) {
        SCOPED_TRACE(seed);
        std::mt19937 random(seed);
        // Odd seeds start with an empty document of three pages, the even ones with a file: 0, 4
        // and 8 take the second, 2, 6 and 10 the first.
        if (seed % 2)
            newDocument({0, 90, 180});
        else
            edit(open(seed % 4 ? "resources/sample.pdf" : "resources/test-forms/reportlab.pdf"));
        if (CPDField* reset = field("clear")) // which nothing takes back
            reset->getTree().deleteFieldAnnots(reset);
        // Without this the undoing below could go back past the state described next, into the
        // preparation.
        pellumo::view::clearUndoList(view);
        const auto first = describeForm();
        // A refused deed, such as a disabled command, must not end the run, so its message is
        // dropped.
        for (int step = 0; step < 40; ++step)
            refusalOf([&] { doSomething(random); });
        pick({});
        // When the run ends with an undo, steps are still waiting to be redone. They are taken
        // first, so that the last state is the one at the end of the list.
        takeAllSteps(UndoWay::redo);
        const auto last = describeForm();
        // The second round shows that steps which were undone and redone can be undone just as
        // well again.
        for (int round = 0; round < 2; ++round) {
            takeAllSteps(UndoWay::undo);
            ASSERT_EQ(differences(first), "");
            takeAllSteps(UndoWay::redo);
            ASSERT_EQ(differences(last), "");
        }
        pellumo::view::closeDoc(view);
    }
}

TEST_F(FieldEditUndoTest, EachCommandIsOneStepWithItsTitle)
{
    newDocument({0, 0});
    // The "%1" in the name must appear in the titles as it stands and not be taken for a
    // placeholder.
    const PDAnnot one = draw("Tx", "one%1");
    EXPECT_EQ(undoTitle(), "Undo Change of Properties of 'one%1'");
    resizeSelection(view, box(10, 10, 90, 40));
    EXPECT_EQ(undoTitle(), "Undo Resizing of 'one%1'");
    pick({one, draw("CheckBox", "two")});
    // The two widgets are picked once, so each undo has to leave a selection that the next deed
    // can work on.
    for (const auto& [deed, title] :
        std::initializer_list<std::pair<std::function<void()>, const char*>>{
            {[&] {
                 moveSelection(view, {0, fixedFromInt(750)});
             },
                "Undo Move of Multiple Fields"},
            {[&] { menu("PeluForm:Field_Required"); },
                "Undo Change of Properties of Multiple Fields"},
            {[&] { duplicate(); }, "Undo Creation of Multiple Fields"},
            {[&] { menu("Clear"); }, "Undo Deletion of Multiple Fields"},
        }) {
        const auto before = describeForm();
        deed();
        EXPECT_EQ(undoTitle(), title);
        // Makes sure that the deed did something; otherwise the comparison after the undo would
        // prove nothing.
        EXPECT_NE(describeForm(), before) << title;
        menu("Undo");
        EXPECT_EQ(describeForm(), before) << title;
    }
}

TEST_F(FieldEditUndoTest, UndoingAMoveLeavesTheValueAsTheFileHasIt)
{
    newDocument();
    draw("Tx", "file");
    field("file")->setFlags(CPDField::addFlags, flagFileSelect);
    // Written straight into the dictionary, as a file would have it, and not through the field's
    // setter.
    Cos.putDictEntry(
        field("file")->getDict(), "V"_atom, NewStringObject(PDModel.getCosDoc(document), "a.txt"));
    moveSelection(view, {0, fixedFromInt(500)});
    menu("Undo");
    EXPECT_EQ(field("file")->getValueKey(FormString::pdfText).bytes(), "a.txt");
}

TEST_F(FieldEditUndoTest, ATextComesBackWithItsOwnLineEnds)
{
    edit(open("resources/test-forms/libreoffice.pdf"));
    const auto first = describeForm();
    const PDAnnot remarks = field("remarks")->getWidget(0)->getAnnot();
    fillIn(remarks, u"more");
    ASSERT_NE(differences(first), "");
    menu("Undo");
    EXPECT_EQ(differences(first), "");
    pick({remarks});
    menu("Clear");
    menu("Undo");
    EXPECT_EQ(differences(first), "");
}

TEST_F(FieldEditUndoTest, ADeletedWidgetComesBackInItsLayerAndWithItsSeedValues)
{
    newDocument();
    // An indirect object, so that equality at the end means a reference to this very dictionary
    // and not to a copy.
    const CosObj shared = Cos.newDictionary(PDModel.getCosDoc(document), true, 0);
    const CosObj made = PDModel.getAnnotCosObj(draw("Sig", "name"));
    for (const Atom key : {"OC"_atom, "SV"_atom})
        Cos.putDictEntry(made, key, shared);
    menu("Clear");
    menu("Undo");
    for (const Atom key : {"OC"_atom, "SV"_atom})
        EXPECT_EQ(Cos.getDictEntry(PDModel.getAnnotCosObj(widgetsOn(0).at(0)), key), shared);
}

TEST_F(FieldEditUndoTest, TheFontOfAFieldMayBeMissing)
{
    newDocument();
    const PDAnnot widget = draw("Tx", "name");
    Cos.putDictEntry(PDModel.getAnnotCosObj(widget), "DA"_atom,
        NewStringObject(PDModel.getCosDoc(document), "/F13 10 Tf 0 g"));
    // Each entry is a step of its own: two undos lead back to the empty value, two redos to the
    // last one.
    fillIn(widget, u"Ann");
    fillIn(widget, u"e");
    const auto last = describeForm();
    menu("Undo");
    menu("Undo");
    EXPECT_EQ(field("name")->getValueKey(FormString::pdfText).toText().utf8(), "");
    menu("Redo");
    menu("Redo");
    EXPECT_EQ(differences(last), "");
    EXPECT_EQ(FormString::fromCosObj(field("name")->getWidget(0)->getDAEntry()).bytes(),
        "/F13 10 Tf 0 g");
}

TEST_F(FieldEditUndoTest, ACheckBoxLooksPressedAsItsFileSays)
{
    newDocument();
    const PDAnnot box = draw("CheckBox", "agreed");
    Cos.putDictEntry(PDModel.getAnnotCosObj(box), "H"_atom,
        Cos.newName(PDModel.getCosDoc(document), false, "P"_atom));
    menu("PeluForm:Field_Required");
    menu("Undo");
    EXPECT_TRUE(Cos.dictHasKey(PDModel.getAnnotCosObj(widgetsOn(0).at(0)), "H"_atom));
}

TEST_F(FieldEditUndoTest, AGroupComesBackWithItsAnswer)
{
    newDocument();
    draw("RadioButton", "size:S", 100, 100);
    draw("RadioButton", "size:M", 200, 100);
    // Both places are tried, because the answer must survive whether the chosen button is the
    // first or the second of the group.
    for (const std::size_t chosen : {0, 1}) {
        fillIn(widgetsOn(0).at(chosen), u"");
        const auto before = describeForm();
        pick(widgetsOn(0));
        menu("Clear");
        EXPECT_EQ(widgetsOn(0).size(), 0u);
        menu("Undo");
        EXPECT_EQ(differences(before), "") << chosen;
    }
}

TEST_F(FieldEditUndoTest, ADeletedFieldDoesNotComeBackUnderANameOfAnotherType)
{
    newDocument();
    draw("Tx", "name");
    menu("Clear");
    const PDAnnot other
        = PDModel.createPageAnnot(page(0).get(), -2, "Widget"_atom, box(0, 0, 9, 9));
    // Added past the undo list, so the deletion is still its latest step, but the name now belongs
    // to a check box.
    GetAllFields(document, true)
        ->addWidgetToField(FormString::plain("name"), "CheckBox"_atom, other);
    EXPECT_EQ(refusalOf([] { menu("Undo"); }), "'Undo' is disabled");
}

TEST_F(FieldEditUndoTest, FailsWhenAListenerDeletesTheFieldMeanwhile)
{
    newDocument();
    const PDAnnot widget = draw("Tx", "name");
    fillIn(widget, u"Ann");
    // Set up after the entry, so that the deletion strikes during the undo. The step must then
    // report failure, and the field stays gone.
    const TestListener deleter{
        FormsNotification::FieldValueDidChange, [&](FormsNotificationRecord& record) {
            record.field->getTree().deleteFieldAnnots(record.field);
        }};
    EXPECT_FALSE(pellumo::view::takeStep(view, UndoWay::undo));
    EXPECT_EQ(namesOn(0), "");
}

TEST_F(FieldEditUndoTest, CalculatesForAnswersAloneAndTakesTheResultsBack)
{
    newDocument();
    const std::vector<PDAnnot> parts{draw("Tx", "a", 10, 700), draw("Tx", "b", 10, 600)};
    draw("Tx", "runs", 10, 500);
    // The script adds 1 to the field's own value, which thus counts the calculations.
    field("runs")->setTriggerAction("C"_atom,
        NewJavaScriptAction(
            PDModel.getCosDoc(document), CAS::Text::fromBytes("event.value = +event.value + 1")));
    const auto runs
        = [&] { return field("runs")->getValueKey(FormString::pdfText).toText().toInt(); };
    RunWidgetEdits(view, parts,
        [](PDAnnot, CPDField& each, CWidget&) { each.setValueText(FormString::plain("1")); });
    EXPECT_EQ(runs(), 0) << "the layout was edited";
    fillIn(parts[0], u"2");
    EXPECT_EQ(runs(), 1);
    // The kept result comes back without a calculation, which would have made it 2.
    menu("Undo");
    EXPECT_EQ(runs(), 0);
    menu("Redo");
    EXPECT_EQ(runs(), 1);
    field("b")->setValueText(FormString::plain("3")); // in no step, as imports do
    EXPECT_EQ(runs(), 2);
    // The 0 kept by the step dates from before the change of "b", so it can't be the final result;
    // one calculation on top of it gives 1.
    menu("Undo");
    EXPECT_EQ(runs(), 1) << "the former result is outdated";
}

TEST_F(FieldEditUndoTest, AFailingEditClosesItsGroupAndLeavesNoRecord)
{
    newDocument();
    const std::vector<PDAnnot> widgets{draw("Tx", "a"), draw("Tx", "b"), draw("Tx", "c")};
    // The flag is set before the error is raised, so "b" is changed although its edit fails.
    const auto edit = [&](PDAnnot annotation, CPDField& each, CWidget&) {
        each.setFlags(CPDField::addFlags, flagReadOnly);
        if (annotation == widgets[1])
            raiseHostError(errNotPermitted);
    };
    EXPECT_EQ(tryHost([&] { RunWidgetEdits(view, widgets, edit); }), errNotPermitted);
    // One undo resets "a", whose edit was complete. The edit of "b" has no record and its flag
    // stays; "c" was not reached.
    menu("Undo");
    EXPECT_EQ(field("a")->getFlags(), 0u);
    EXPECT_EQ(field("b")->getFlags(), flagReadOnly);
    EXPECT_EQ(field("c")->getFlags(), 0u);
}

}
