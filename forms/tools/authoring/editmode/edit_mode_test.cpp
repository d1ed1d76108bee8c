/*
 * Drives form-edit mode as a person would, by drawing widgets, running menu commands and typing
 * into the pop-up, and then reads back names, rectangles, flags and windows. Pages measure 600 by
 * 800 unless a crop box is set, and a click with the text tool makes a field of 150 by 22, by
 * default at (100, 700). namesOn lists a page's widgets in the order of its list, so one string
 * checks both presence and order. Sorting after an undo and calls to the structure library wait
 * for idle time, which is why runIdle comes before those checks.
 */
#include "forms/document/pageview/tabbing/tab_order_mode.h"
#include "forms/fields/pages/page_annots.h"
#include "forms/fields/support/form_objects.h"
#include "forms/host/preferences/forms_preferences.h"
#include "forms/host/preferences/preferences.h"
#include "forms/tools/authoring/editmode/testing.h"
#include "pellumo/api/keys.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/struct_lib.h"
#include "pellumo/ui/document_windows.h"

// Both macros have to be defined before table_builder.inc is included further down; the structure
// library test fills a table of this type.
#define PELU_TABLE_TYPE StructLibTable
#define PELU_ENTRIES "pellumo/api/entries/StructLib.def"
#include "forms/document/pageview/above/fields_panel.h"
#include "forms/fields/kinds/barcode/barcode_field.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/pages/tab_order.h"
#include "pellumo/core/table_builder.inc"
#include "pellumo/ui/pages/fields_panel.h"

namespace {

using namespace pellumo::ui;
using testing::HasSubstr;
using testing::Not;

// Drawing

TEST_F(EditModeTest, AClickIsTheTopLeftCornerAsThePersonSeesItAndStaysOnThePage)
{
    // One page for each rotation, so the page index times 90 is also the rotation expected of the
    // widget.
    newDocument({0, 90, 180, 270});
    struct Case {
        int page, x, y;
        const char* rect;
    };
    // The first four clicks are well inside the page. At (200, 300) the field reaches right and
    // down on page 0, but on page 1 it takes x 200 to 222 and y 300 to 450, because the lower left
    // corner is seen at the top left there. The last four are 5 units from the edges: on page 0 a
    // field from 595 to 745 is pushed back to 450 to 600, and one from -17 to 5 is raised to 0 to
    // 22.
    for (const auto& [on, x, y, rect] : std::initializer_list<Case>{
             {0, 200, 300, "200 278 350 300"}, {1, 200, 300, "200 300 222 450"},
             {2, 200, 300, "50 300 200 322"}, {3, 200, 300, "178 150 200 300"},
             {0, 595, 5, "450 0 600 22"}, {1, 595, 795, "578 650 600 800"},
             {2, 5, 795, "0 778 150 800"}, {3, 5, 5, "0 0 22 150"}}) {
        const PDAnnot made = draw("Tx", "", x, y, on);
        EXPECT_EQ(rectOf(made), rect) << on;
        EXPECT_EQ(GetWidgetFromAnnot(made)->getRotation(), 90 * on);
        EXPECT_THAT(annotsSelectedIn(view), testing::ElementsAre(made));
    }
    // A dragged rectangle is taken as it is, even though it is lower than a clicked field and
    // passes the right edge at 600.
    EXPECT_EQ(rectOf(drawAnnot(view, "Tx"_atom, 0, box(500, 10, 650, 15))), "500 10 650 15");
    EXPECT_EQ(refusalOf([&] { draw("Tx", "", 700, 10); }), "that is beside the page");
    EXPECT_EQ(refusalOf([&] { draw("PeluForm:Distribute", ""); }),
        "the document has no tool 'PeluForm:Distribute'");
}

TEST_F(EditModeTest, AllTypesShareOneCounterThatSkipsTakenNames)
{
    newDocument();
    const PDAnnot first = draw("Tx", "");
    // The number is read from the name after "Text", so the test doesn't depend on where the
    // counter starts.
    const int number = std::stoi(nameOf(first).substr(4));
    // The text field takes the name that the next check box would have had, so the check box has
    // to go one number further.
    nameInPopup("Check Box" + std::to_string(number + 1));
    EXPECT_EQ(nameOf(draw("CheckBox", "")), "Check Box" + std::to_string(number + 2));
    const PDAnnot block = draw("ZqSigBlock", "");
    // The third type continues the same count, and the number goes before the suffix that belongs
    // to the signature block.
    EXPECT_EQ(nameOf(block),
        "Signature Block" + std::to_string(number + 3) + "_sv_signer_signatureblock");
    EXPECT_EQ(rectOf(block), "100 656 250 700");
}

TEST_F(EditModeTest, ABarcodeWarnsOfEmptyFieldsUntilThePersonHasHadEnough)
{
    newDocument();
    // Answers are taken from the back, so {2, false} comes first and {1, true} second. A third
    // question would make at() throw on the empty vector.
    std::vector<AlertAnswer> answers{{1, true}, {2, false}};
    person().answerAlert = [&](const Alert&) {
        const AlertAnswer answer = answers.at(answers.size() - 1);
        answers.pop_back();
        return answer;
    };
    // A button alone causes no question: both answers are still there when the text field is
    // drawn.
    draw("Button", "");
    draw("Barcode", "");
    menu("Clear");
    draw("Tx", "");
    // The first answer calls the barcode off, and the tool falls back to the general one.
    EXPECT_EQ(refusalOf([&] { draw("Barcode", ""); }), "no field was made");
    EXPECT_EQ(getToolType(getActiveTool()), "Authoring"_atom);
    // The second answer lets this barcode be made, and the next one is drawn without a question.
    draw("Barcode", "");
    draw("Barcode", "");
    EXPECT_THAT(answers, testing::IsEmpty());
}

TEST_F(EditModeTest, ANewBarcodeGrowsUntilItHoldsTheForm)
{
    // On a page turned by 180 the corner seen at the top left is the lower right one. Growing has
    // to leave that corner at (400, 300) and extend the widget to the left and upwards in page
    // coordinates.
    newDocument({180});
    draw("Tx", "name");
    field("name")->setValueText(FormString::plain("Ann"));
    const PDAnnot barcode = draw("Barcode", "", 400, 300);
    const FixedRect rect = PDModel.getAnnotRect(barcode);
    EXPECT_EQ(rect.right, fixedFromInt(400));
    EXPECT_EQ(rect.bottom, fixedFromInt(300));
    // An empty error text means that the value, with the name field's content in it, fits the size
    // the widget has grown to.
    auto* widget = static_cast<CBarcodeWidget*>(GetWidgetFromAnnot(barcode));
    EXPECT_EQ(
        widget->getEncodingError(widget->getField()->getValueKey(FormString::pdfText)).utf8(), "");
    // Resizing is held to the same need for room: 20 by 20 is refused.
    EXPECT_EQ(refusalOf([&] { resizeSelection(view, box(0, 0, 20, 20)); }),
        "the field can't be as small as that");
    // One undo takes back the barcode together with its growth.
    menu("Undo");
    EXPECT_EQ(namesOn(0), "name");
}

TEST_F(EditModeTest, AToolThatIsKeptOpensNoPopup)
{
    newDocument();
    SetFormsBoolPreference(FormsPreference::KeepToolSelected, true);
    draw("CheckBox", "");
    // Set back before the checks, which look at what the drawing left behind: the tool is still
    // active and no name box is open.
    SetFormsBoolPreference(FormsPreference::KeepToolSelected, false);
    EXPECT_EQ(getToolType(getActiveTool()), "CheckBox"_atom);
    EXPECT_THAT(describeWindows(), Not(HasSubstr("fnam")));
}

// What stays as it is

TEST_F(EditModeTest, LockedAndSignedWidgetsStayAsTheyAre)
{
    newDocument();
    const PDAnnot free = draw("Tx", "free"), locked = draw("Tx", "locked"),
                  signature = draw("Sig", "signed");
    menu("Undo");
    menu("Redo"); // until it is signed it is a field like others
    // 128 is the Locked flag of PDF annotations.
    PDModel.setAnnotFlags(locked, 128);
    const CosDoc objects = PDModel.getCosDoc(document);
    // A value dictionary with Contents is what makes the signature field count as signed. From
    // then on Undo is disabled too, though it worked on the same field above.
    const CosObj value = Cos.newDictionary(objects, true, 1);
    Cos.putDictEntry(value, "Contents"_atom, Cos.newString(objects, false, "", 0));
    Cos.putDictEntry(PDModel.getAnnotCosObj(signature), "V"_atom, value);
    EXPECT_EQ(refusalOf([] { menu("Undo"); }), "'Undo' is disabled");
    for (const PDAnnot widget : {locked, signature}) {
        pick({widget});
        EXPECT_NE(refusalOf([&] { resizeSelection(view, box(0, 0, 50, 50)); }), "");
        for (const char* item : {"PeluForm:Field_Rename", "PeluForm:Field_Required",
                 "PeluForm:Forms_PlaceMultipleFields"})
            EXPECT_THAT(refusalOf([&] { menu(item); }), HasSubstr("is disabled")) << item;
        // With a free widget in the selection, moving, Clear and Cut are still refused as a whole,
        // so the free one stays in place as well. Required stays enabled, because one changeable
        // widget is enough for it, and it passes over the other.
        pick({free, widget});
        EXPECT_NE(refusalOf([&] { moveSelection(view, {}); }), "");
        for (const char* item : {"Clear", "Cut"})
            EXPECT_THAT(refusalOf([&] { menu(item); }), HasSubstr("is disabled")) << item;
        menu("PeluForm:Field_Required");
        EXPECT_EQ(GetFieldFromAnnot(widget)->getFlags(), 0u);
    }
    EXPECT_EQ(rectOf(free), "100 678 250 700");
    EXPECT_EQ(namesOn(0), "free locked signed");
}

// Damaged pages

TEST_F(EditModeTest, AWidgetThatIsListedTwiceAndNamesAnotherPageIsEditedAsAnyOther)
{
    newDocument({0, 0});
    const PDAnnot widget = draw("Tx", "name");
    // The damage is done in preview, so edit mode is entered anew with the page already damaged.
    menu("PeluForm:PreviewLayout");
    // The widget now names page 1 as its page while it is listed twice on page 0.
    Cos.putDictEntry(
        PDModel.getAnnotCosObj(widget), "P"_atom, PDModel.getPageCosObj(page(1).get()));
    AppendArrayItem(Cos.getDictEntry(PDModel.getPageCosObj(page(0).get()), "Annots"_atom),
        PDModel.getAnnotCosObj(widget));
    menu("PeluForm:EditLayout");
    pick({widget});
    duplicate();
    menu("Clear");
    // Clear has to remove both entries from page 0. The copy on page 1 shows that the widget was
    // duplicated from the page that lists it, not from the one it names.
    EXPECT_EQ(namesOn(0) + "|" + namesOn(1), "|name");
}

TEST_F(EditModeTest, PagesThatShareTheirListDoNotShareANewWidget)
{
    newDocument({0, 0, 0});
    menu("PeluForm:PreviewLayout");
    // A single indirect array serves as the annotation list of all three pages, so adding to it in
    // place would show each new widget on every page.
    const CosObj list = Cos.newArray(PDModel.getCosDoc(document), true, 0);
    for (const int index : {0, 1, 2})
        Cos.putDictEntry(PDModel.getPageCosObj(page(index).get()), "Annots"_atom, list);
    menu("PeluForm:EditLayout");
    draw("Tx", "a");
    draw("Tx", "b", 100, 700, 1);
    EXPECT_EQ(namesOn(0) + "|" + namesOn(1) + "|" + namesOn(2), "a|b|");
}

// The selection and its commands

TEST_F(EditModeTest, TheSelectionFollowsItsWidgets)
{
    newDocument({0, 0, 0});
    const PDAnnot one = draw("Tx", "one"), two = draw("Tx", "two", 100, 700, 1),
                  three = draw("Tx", "three", 100, 700, 2);
    int changes = 0;
    // The host's table holds untyped routines, so the lambda must not capture; the counter reaches
    // it through the data pointer.
    const auto count
        = reinterpret_cast<TableRoutine>(+[](ViewDoc, void* n) { ++*static_cast<int*>(n); });
    PeluView.registerNotification(HostNotification::didChangeSelection, nullptr, count, &changes);
    pick({two, three, one});
    // The view goes to the page of the widget picked first, not to the lowest page or the last.
    EXPECT_EQ(PeluView.getCurrentPageNum(pageView), 1);
    // The selection has to drop a widget that is removed by itself and one that goes with its
    // page.
    RemoveAnnotFromPage(page(1).get(), two);
    PDModel.deletePages(document, 2, 2);
    EXPECT_THAT(annotsSelectedIn(view), testing::ElementsAre(one));
    menu("PeluForm:PreviewLayout");
    EXPECT_THAT(annotsSelectedIn(view), testing::IsEmpty());
    // Has to happen before the counter goes out of scope, with the same routine and data as at
    // registration.
    PeluView.unregisterNotification(HostNotification::didChangeSelection, nullptr, count, &changes);
    // One change each for the pick, the removal, the page deletion and the switch to preview.
    EXPECT_EQ(changes, 4);
}

TEST_F(EditModeTest, ACopyOutlivesItsDocumentAndLeavesTheValueOfAFieldThatItJoins)
{
    newDocument();
    draw("Tx", "name", 440, 700);
    draw("CheckBox", "box", 500, 600);
    field("name")->setValueText(FormString::plain("copied"));
    menu("SelectAll");
    menu("Copy");
    // The source document is gone before the paste, so the copy can't lean on its objects.
    pellumo::view::closeDoc(view);

    newDocument();
    draw("Tx", "name");
    field("name")->setValueText(FormString::plain("own"));
    PDModel.setCropBox(page(0).get(), box(0, 0, 500, 800));
    // Nothing is selected before the paste, so the selection checked below consists of the pasted
    // widgets.
    pick({});
    menu("Paste");
    // The pasted text field becomes a second widget of the existing field, whose own value stays.
    EXPECT_EQ(namesOn(0), "name name box");
    EXPECT_EQ(field("name")->getValueKey(FormString::pdfText).bytes(), "own");
    ASSERT_EQ(annotsSelectedIn(view).size(), 2u);
    // The page is now 500 wide and the copied field reached 590, so both widgets shift left by 90:
    // 440 becomes 350 and 500 becomes 410. Their distance of 60 is kept.
    EXPECT_EQ(rectOf(annotsSelectedIn(view)[0]), "350 678 500 700");
    EXPECT_EQ(rectOf(annotsSelectedIn(view)[1]), "410 582 428 600");
}

TEST_F(EditModeTest, AButtonThatIsCutOutTakesTheAnswerAlong)
{
    newDocument();
    // The part after the colon is the button's choice, so index 1 below is "M".
    for (const std::string size : {"S", "M", "L"})
        draw("RadioButton", "size:" + size);
    auto& buttons = dynamic_cast<CChkBxBasedField&>(*field("size"));
    buttons.getButton(1)->toggle();
    buttons.getButton(1)->setDefaultChecked(true);
    // The value and the default value joined: "MM" means that both are M.
    const auto values = [&] {
        return std::string{field("size")->getValueKey(FormString::pdfText).bytes()}
        + std::string{field("size")->getDVText(FormString::pdfText).bytes()};
    };
    pick({buttons.getButton(1)->getAnnot()});
    menu("Cut");
    // With M gone, neither value may name a choice that no button has any more.
    EXPECT_EQ(values(), "OffOff");
    menu("Paste");
    EXPECT_EQ(values(), "MM");
    menu("Paste");
    // S and L remained after the cut, and two pastes make four. The second paste adds a button
    // without disturbing the values.
    EXPECT_EQ(field("size")->getWidgetCount(), 4u);
    EXPECT_EQ(values(), "MM");
}

TEST_F(EditModeTest, TheContextMenuOffersToolsAndCommands)
{
    newDocument();
    pick({draw("Tx", "name"), draw("Button", "go")});
    menu("PeluForm:Field_Required");
    // A push button doesn't support Required, so the command leaves its flags alone and sets only
    // the text field's.
    EXPECT_EQ(field("go")->getFlags(), flagPushbutton);
    const Menu context = PeluViewUserInterface.getAuthoringContextMenu(view);
    // A star stands for a marked item and a round bracket for a disabled one. Required is marked
    // although the button lacks the flag; Rename and Use As Default are disabled with two widgets
    // selected, and Duplicate with a single page.
    EXPECT_THAT(describeMenu(context),
        testing::MatchesRegex(
            "\\[PeluForm:Field_AddField.*Tx.*CheckBox.*RadioButton.*ListBox.*Barcode.*"
            "\n\\*\\[PeluForm:Field_Required.*\n\\(\\[PeluForm:Field_Rename.*Cut.*"
            "\n\\(\\[PeluForm:Field_UseAsDefault.*\n\\(\\[PeluForm:Forms_DuplicateField.*"
            "\n\\[PeluForm:Forms_SetTabOrder.*\n\\[PeluForm:Forms_PlaceMultipleFields.*"));
    PeluView.releaseMenu(context);
    menu("PeluForm:Field_Required");
    EXPECT_EQ(field("name")->getFlags(), 0u);
}

TEST_F(EditModeTest, DuplicatesLieAndStandAsTheirOriginalIsSeen)
{
    // The original is seen 100 from the left and 100 from the top of page 1, and each copy has to
    // be seen there too. On page 2, turned by 180, its right edge is therefore at 600 - 100 = 500.
    // On page 4 the crop box counts, so the left edge is at 100 + 100 = 200 and the top at 600 -
    // 100 = 500.
    newDocument({90, 0, 180, 270, 0});
    PDModel.setCropBox(page(4).get(), box(100, 100, 500, 600));
    draw("Tx", "name", 100, 700, 1);
    duplicate();
    const char* rects[] = {"100 100 122 250", "100 678 250 700", "350 100 500 122",
        "478 550 500 700", "200 478 350 500"};
    for (int index = 0; index < 5; ++index) {
        // Stops the test on an empty page, since the first widget is used next.
        ASSERT_EQ(namesOn(index), "name");
        EXPECT_EQ(rectOf(widgetsOn(index)[0]), rects[index]);
        EXPECT_EQ(GetWidgetFromAnnot(widgetsOn(index)[0])->getRotation(),
            PDModel.getPageRotate(page(index).get()));
    }
}

TEST_F(EditModeTest, DuplicatesLieWithinSmallerPages)
{
    newDocument({0, 0});
    // On a page of 300 by 80 the original's place, 400 from the left and 100 from the top, is
    // outside, so the copy is pushed back to the lower right corner.
    PDModel.setCropBox(page(1).get(), box(0, 0, 300, 80));
    draw("Tx", "name", 400, 700);
    duplicate();
    EXPECT_EQ(rectOf(widgetsOn(1)[0]), "150 0 300 22");
}

TEST_F(EditModeTest, PagesThatAreAlikeGetCopiesOfOneWidget)
{
    newDocument({0, 90, 90});
    const PDAnnot source = draw("Tx", "name");
    std::vector<PageGeometryRecord> cache;
    // The first copy is given a rectangle that no calculation would produce. Finding it again on
    // page 2 proves that the second copy came from the first through the cache, since both pages
    // are turned by 90.
    PDModel.setAnnotRect(
        CopyWidgetToPage(source, page(0).get(), page(1).get(), &cache), box(1, 2, 3, 4));
    EXPECT_EQ(rectOf(CopyWidgetToPage(source, page(0).get(), page(2).get(), &cache)), "1 2 3 4");
    EXPECT_EQ(cache.size(), 2u);
}

// The tab order

TEST_F(EditModeTest, APageInRowsIsSortedAfterGesturesAndTheirUndoing)
{
    newDocument();
    // Drawn from the bottom up, so the order of drawing differs from the order in rows.
    const PDAnnot low = draw("Tx", "low", 100, 100);
    draw("Tx", "right", 300, 700);
    CoreTool.setPageTabOrder(page(0).get(), "R"_atom);
    EXPECT_EQ(namesOn(0), "right low");
    draw("Tx", "left", 100, 700);
    EXPECT_EQ(namesOn(0), "left right low");
    pick({low});
    moveSelection(view, {0, fixedFromInt(790)});
    EXPECT_EQ(namesOn(0), "low left right");
    // The order after an undo is put right in idle time only, unlike the order after drawing or
    // moving.
    menu("Undo");
    pellumo::view::runIdle();
    EXPECT_EQ(namesOn(0), "left right low");
    CoreTool.setPageTabOrder(page(0).get(), "C"_atom);
    // In columns, low comes before right because it shares the left column with the first field.
    EXPECT_EQ(namesOn(0), "left low right");
}

TEST_F(EditModeTest, PanelNumbersAndTabKeyGoByThePagesList)
{
    // On a page turned by 90, a larger y is further right and a larger x further down. So a and b
    // form the upper row and c the lower one, and adding 400 to the x of a puts it below c.
    newDocument({90});
    draw("Tx", "c", 300, 100);
    draw("CheckBox", "b", 100, 400);
    draw("Tx", "a", 100, 100);
    for (const auto& [change, order] :
        std::initializer_list<std::pair<std::function<void()>, const char*>>{
            {[] { menu("PeluForm:Panel_OrderByRow"); }, "a b c"},
            {[&] {
                 pick({widgetsOn(0)[0]}), moveSelection(view, {fixedFromInt(400), 0});
             },
                "b c a"},
            {[] { menu("Undo"); }, "a b c"},
            {[&] { orderInFieldsPanel(view, "a", "b"); }, "b a c"},
        }) {
        change();
        pellumo::view::runIdle(60);
        EXPECT_EQ(namesOn(0), order);
        std::vector<FormString> labels;
        FieldsPanelGetLabels(view, labels);
        // The three fields and one label ahead of them, which is why labels are read from index 1
        // while tab numbers start at 0.
        ASSERT_EQ(labels.size(), 4u);
        // The Tab key moves the focus among fields in preview, so each round leaves edit mode and
        // comes back.
        menu("PeluForm:PreviewLayout");
        for (int number = 0; const PDAnnot widget : widgetsOn(0)) {
            pellumo::view::pressKey(pageView, tabKey);
            EXPECT_EQ(nameOf(PeluView.getFocusAnnot(pageView)), nameOf(widget)) << order;
            EXPECT_EQ(GetWidgetTabNumber(page(0).get(), widget), number);
            EXPECT_EQ(labels[++number].toText().utf8(), nameOf(widget)) << order;
        }
        menu("PeluForm:EditLayout");
    }
}

TEST_F(EditModeTest, AWidgetOutOfViewComesToTheMiddle)
{
    newDocument({0, 0});
    // The widget spans y 89 to 111, so its middle is 700 below the top of the page. An aperture
    // that starts at 400 has it 300 below its upper edge.
    const PDAnnot widget = draw("Tx", "", 100, 111);
    PeluView.goToPage(pageView, 0);
    ScrollPageViewToAnnot(pageView, widget);
    EXPECT_EQ(PeluView.getAperture(pageView).top, 400);
    PeluView.scrollTo(pageView, 0, 150);
    ScrollPageViewToAnnot(pageView, widget);
    // Here the widget is already in view, so the view must not move.
    EXPECT_EQ(PeluView.getAperture(pageView).top, 150);
}

TEST_F(EditModeTest, AWidgetThatMovesInTheOrderKeepsItsFlagsAndItsField)
{
    newDocument();
    const PDAnnot a = draw("Tx", "a"), b = draw("Tx", "b"), c = draw("Tx", "c");
    // Flags of 0 differ from those a new widget would be given, so a lost value would show.
    PDModel.setAnnotFlags(a, 0);
    const std::string step = undoTitle();
    // True places the widget after its neighbour and false before it: a b c becomes b a c, then c
    // b a.
    MoveAnnotNextTo(pageView, a, b, true);
    MoveAnnotNextTo(pageView, c, b, false);
    EXPECT_EQ(namesOn(0), "c b a");
    EXPECT_EQ(PDModel.getAnnotFlags(a), 0u);
    // Reordering adds no step of its own to the undo list.
    EXPECT_EQ(undoTitle(), step);
}

TEST_F(EditModeTest, TheStructureLibraryGetsTheWidgetsThatRemainEachWithItsPage)
{
    // Static, because the table's routine is a plain function pointer and its lambda can't capture
    // a local.
    static std::vector<std::string> calls;
    pellumo::TableBuilder<StructLibTable> table{0x10006};
    table.set(StructLib.addAnnotsToStructure,
        [](PDPage on, const PDAnnot* widgets, std::int32_t count, const StructureOptions*) {
            calls.push_back(std::to_string(PDModel.getPageNumber(on)));
            for (const PDAnnot widget : std::span{widgets, widgets + count})
                calls.back() += " " + nameOf(widget);
        });
    newDocument({0, 0, 0});
    const auto former
        = std::exchange(StructLibTable::routines, pellumo::findTable("StructLib", 0x10006));
    CoreTool.setPageTabOrder(page(2).get(), "R"_atom);
    draw("Tx", "a");
    draw("Tx", "b", 100, 700, 1);
    draw("Tx", "c");
    // Drawn and undone before idle time, so it must not be reported.
    draw("Tx", "");
    menu("Undo");
    // The page ordered by rows gets a widget too, but no call for it is expected.
    draw("Tx", "in rows", 100, 700, 2);
    EXPECT_THAT(calls, testing::IsEmpty());
    pellumo::view::runIdle(10);
    // One call for each page, with its widgets together. The list is emptied for the second half.
    EXPECT_THAT(std::exchange(calls, {}), testing::ElementsAre("0 a c", "1 b"));

    // Closing right after drawing leaves no idle time in between, yet the widget must still be
    // reported.
    draw("Tx", "last");
    pellumo::view::closeDoc(view);
    pellumo::view::runIdle(10);
    EXPECT_THAT(calls, testing::ElementsAre("0 last")) << "before the document closes";
    // The table is shared by the whole process, so the former one is put back for later tests.
    StructLibTable::routines = former;
}

TEST_F(EditModeTest, TabNumbersAreShownInTheLayoutAlone)
{
    newDocument();
    int instructions = 0;
    person().answerAlert = [&](const Alert&) { return ++instructions, AlertAnswer{}; };
    // The same command enters the mode and leaves it; the instructions appear only on entering.
    for (const bool shown : {true, false}) {
        menu("PeluForm:Forms_SetTabOrder");
        EXPECT_EQ(IsInTabOrderMode(view), shown);
    }
    EXPECT_EQ(instructions, 1);
    menu("PeluForm:PreviewLayout");
    EXPECT_THAT(refusalOf([] { menu("PeluForm:Forms_SetTabOrder"); }), HasSubstr("is disabled"));
}

TEST_F(EditModeTest, ANameThatDoesNotFitItsWidgetShowsAsATip)
{
    newDocument();
    draw("CheckBox", "a.rather.long.name", 100, 700);
    draw("Tx", "n", 100, 600);
    const auto tipAt = [&](int y) {
        // Window coordinates run downwards, so this is 5 to the right and 5 below the top left
        // corner of a widget drawn at (100, y).
        pellumo::view::postInput(pageView, {pellumo::view::InputEvent::move, 105, 805 - y});
        pellumo::view::runInput();
        return shownTooltip();
    };
    // The short name fits its field and needs no tip.
    EXPECT_EQ(tipAt(600), "");
    EXPECT_EQ(tipAt(700), "a.rather.long.name");
    EXPECT_EQ(tipAt(400), "");
    setActiveTool(getToolByType("Tx"_atom), true);
    EXPECT_EQ(tipAt(700), "a.rather.long.name") << "from one forms tool to another";
    menu("PeluForm:PreviewLayout");
    EXPECT_EQ(tipAt(700), "");
}

// The pop-up

TEST_F(EditModeTest, ATypedNameCountsHoweverThePopupCloses)
{
    newDocument();
    for (const auto& [name, ending] :
        std::initializer_list<std::pair<std::u16string, std::function<void()>>>{
            {u"gesture", [&] { draw("Tx", ""); }},
            {u"key", [&] { pressKeyIn("fnam", returnKey); }},
            {u"preview", [&] { setFormEditMode(view, 1); }},
        }) {
        const PDAnnot made = draw("Tx", "");
        const std::string proposed = nameOf(made);
        typeInto("fnam", name);
        ending();
        EXPECT_THAT(nameOf(made), testing::EndsWith(narrow(name)));
        EXPECT_THAT(describeWindows(), Not(HasSubstr("fnam\tedit\t\t" + nameOf(made))));
    }
    setFormEditMode(view, 0);
    draw("Tx", "");
    // The name is still being typed when the document closes; its window must not outlive the
    // view.
    typeInto("fnam", u"closing");
    pellumo::view::closeDoc(view);
    pellumo::view::runIdle(60);
    EXPECT_EQ(describeWindows(), "");
}

TEST_F(EditModeTest, ThePopupRefusesClashesAndFollowsItsField)
{
    newDocument();
    draw("CheckBox", "box");
    const PDAnnot made = draw("Tx", " .name. ");
    // Blanks and dots at the ends are dropped.
    EXPECT_EQ(nameOf(made), "name");
    EXPECT_THAT(refusalOf([] { setItem("fnam", "box"); }), HasSubstr("another type"));
    // Nothing is left of a name made of dots alone, so the field keeps the one it has.
    setItem("fnam", "..");
    setItem("freq", "on");
    EXPECT_EQ(field("name")->getFlags(), flagRequired);
    menu("Undo");
    EXPECT_EQ(valueOf("freq"), "off");
    // This change doesn't come from the pop-up, which has to show it all the same.
    field("name")->rename(FormString::plain("other"), nullptr, false);
    EXPECT_EQ(valueOf("fnam"), "other");
    // Locks the widget while its pop-up is open, after which a new name is refused.
    PDModel.setAnnotFlags(made, 128);
    EXPECT_NE(refusalOf([] { setItem("fnam", "locked"); }), "");
    RemoveAnnotFromPage(page(0).get(), made);
    EXPECT_THAT(describeWindows(), Not(HasSubstr("fnam")));
}

TEST_F(EditModeTest, ThePopupLiesBelowItsWidgetOrWhereThereIsRoom)
{
    newDocument();
    const auto top = [] { return ViewProcs.getBounds(&findControl("fnam")).top; };
    const PDAnnot high = draw("Tx", "", 100, 700);
    // Window coordinates grow downwards, so this means below the widget.
    EXPECT_GE(top(), PeluView.getAnnotRect(pageView, high).bottom);
    // Here the widget is about 570 below the top of the page and there is too little room under
    // it, so the pop-up goes above.
    const PDAnnot low = draw("Tx", "", 100, 230);
    EXPECT_LT(top(), PeluView.getAnnotRect(pageView, low).top);
    draw("Tx", "", 100, 790);
    // Scrolling takes the widget out of view, and the pop-up goes with it.
    pellumo::view::scrollTo(pageView, 0, 200);
    EXPECT_THAT(describeWindows(), Not(HasSubstr("fnam")));
}

TEST_F(EditModeTest, AnotherButtonJoinsTheGroupOnce)
{
    newDocument();
    draw("RadioButton", "size:S");
    EXPECT_THAT(describeWindows(), HasSubstr("at least two buttons"));
    clickItem("Add Another Button");
    EXPECT_EQ(getToolType(getActiveTool()), "RadioButton"_atom);
    // No name is given, so the button takes that of the group it was asked to join, which also
    // ends the warning.
    EXPECT_EQ(nameOf(draw("RadioButton", "")), "size");
    EXPECT_THAT(describeWindows(), Not(HasSubstr("fwrn")));
    // The blanks around S don't make it a different choice.
    setItem("fval", " S ");
    EXPECT_THAT(describeWindows(), HasSubstr("has the choice 'S'"));

    // Asks for another button, then the whole group goes and a text field takes its name. The next
    // radio button can't join that field and is refused; the request is then used up, so the one
    // after starts a new group.
    clickItem("fadd");
    menu("SelectAll");
    menu("Clear");
    draw("Tx", "size");
    EXPECT_EQ(refusalOf([&] { draw("RadioButton", ""); }), "no field was made");
    EXPECT_EQ(namesOn(0), "size");
    EXPECT_THAT(nameOf(draw("RadioButton", "")), testing::StartsWith("Group"));
}

TEST_F(EditModeTest, InAFormOfTheSignatureServiceThePopupChoosesTheRole)
{
    newDocument();
    // This entry in the form dictionary is what marks the form as one of the service, and it has
    // to be there before the pop-up opens.
    Cos.putDictEntry(GetAllFields(document, true)->getFormDict(), "ZRVK_Sivorn"_atom,
        Cos.newDictionary(PDModel.getCosDoc(document), false, 0));
    const PDAnnot signature = draw("ZqSig", "Buyer_sv_signer_signature");
    EXPECT_EQ(valueOf("frol"), "Signer");
    setItem("frol", "Signer 2");
    // The role is part of the name: only the middle piece changes, while "Buyer" and the ending
    // stay.
    EXPECT_EQ(nameOf(signature), "Buyer_sv_signer2_signature");
    const PDAnnot plain = draw("Tx", "Town");
    setItem("frol", "Sender");
    // A plain field has no such piece yet, so the role is appended.
    EXPECT_EQ(nameOf(plain), "Town_sv_sender");
}

}
