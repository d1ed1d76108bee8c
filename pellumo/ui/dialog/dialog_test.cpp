#include "pellumo/api/color_picker.h"
#include "pellumo/api/keys.h"
#include "pellumo/ui/dialog/resource.h"
#include "pellumo/ui/testing.h"

namespace pellumo::ui {
namespace {

using testing::HasSubstr;

std::string heard;

// A modeless dialog whose procedure notes "id" for a final notifier and "id~" for typing.
struct ItemsTest : DialogTest {
    Dialog dialog = nullptr;

    void make(const std::string& items)
    {
        heard.clear();
        defineDialog("test", "dialog(label:'Test'){" + items + "}");
        dialog = UITCORE.createModelessDialog(nullptr, "test", 0, 2, nullptr, nullptr);
        UITCORE.setDialogNotifyProc(dialog, [](Dialog, Notifier notifier) {
            heard += nameOfId(UITCORE.getItemId(UITCORE.getNotifierItem(notifier)))
                + (UITCORE.isNotifierType(notifier, userChangedNotifier) ? " " : "~ ");
        });
        UITCORE.showDialog(dialog, true);
    }
    DialogItem item(ItemId id) { return UITCORE.getItemById(dialog, id); }
    void fill(ItemId id, std::initializer_list<const char16_t*> texts)
    {
        for (const char16_t* text : texts)
            UITCORE.setEntryText(UITCORE.newEntry(item(id)), text);
    }
};

TEST_F(ItemsTest, MalformedResourcesAreToldWithTheirLine)
{
    std::string deep = "dialog(){", many = deep;
    for (std::size_t i = 0; i <= mostResourceItems; ++i) {
        deep += "row(){";
        many += "gap();";
    }
    for (const auto& [text, why] : std::initializer_list<std::pair<std::string, const char*>>{
             {"", "a word is expected"},
             {"dialog(){\n knob();}", "line 2: there is no kind 'knob'"},
             {"dialog(){ edit(label:'open); }", "''' is expected"},
             {"dialog(){ edit(label:'\\", "''' is expected"},
             {"dialog(){ check(lines:2); }", "a check has no 'lines'"},
             {"dialog(){ edit(){ } }", "';' is expected"},
             {"dialog(){ gap(width:99999999999); }", "no number from 0 to 4000"},
             {"dialog(){ gap(identifier:'toolong'); }", "one to four characters"},
             {"dialog(){ gap(identifier:'a'); absent(identifier:'a   '); }", "'a' comes twice"},
             {"dialog(){ gap(vertical:''); }", "no alignment"},
             {"dialog(){} dialog(){}", "more behind"},
             {deep, "too deeply"},
             {many, "too many"},
         }) {
        defineDialog("bad", text);
        EXPECT_THAT(faultsOf([] {
            EXPECT_EQ(UITCORE.runModalDialog(nullptr, "bad", 0, 0, nullptr, nullptr), 0u);
        }),
            HasSubstr(why));
    }
}

TEST_F(ItemsTest, WhatIsMissingOrDoesNotFitIsAFault)
{
    make("check(identifier:'box'); absent(identifier:'delt');");
    EXPECT_EQ(faultsOf([&] {
        for (const ItemId id :
            {"delt"_id, okItemId, helpItemId, "bulb"_id, "pr03"_id, "gone"_id, 2u})
            EXPECT_FALSE(item(id));
        EXPECT_FALSE(UITCORE.newEntry(item("box"_id)));
        UITCORE.setItemText(nullptr, u"skipped");
        UITCORE.createModelessDialog(nullptr, "", 7999, 2, nullptr, nullptr);
    }),
        "test: there is no item 'gone'\ntest: there is no item '2'\n"
        "test: the check 'box' takes no call that is meant for lists\n"
        "7999: there is no such dialog\n");
}

TEST_F(ItemsTest, RowsAndColumnsPlaceTheItems)
{
    make("list(identifier:'list', width:200, height:100);"
         "row(horizontal:align_right, spacing:'4'){"
         "  picture(identifier:'pict', width:20, height:10, vertical: align_center);"
         "  gap(identifier:'gap', width:30, height:30); }");
    EXPECT_EQ(UITCORE.getItemBounds(item("list"_id)), (KWTRect{12, 12, 112, 212}));
    EXPECT_EQ(UITCORE.getItemBounds(item("pict"_id)), (KWTRect{130, 158, 140, 178}));
    EXPECT_EQ(UITCORE.getDialogLocalBounds(dialog), (KWTRect{0, 0, 162, 224}));
    UITCORE.setItemVisible(item("list"_id), false);
    UITCORE.relayoutView(item("gap"_id));
    EXPECT_EQ(UITCORE.getDialogLocalBounds(dialog), (KWTRect{0, 0, 54, 78}));
}

TEST_F(ItemsTest, AWizardPutsItsStepsAndPagesIntoTheHostsWindow)
{
    dialog = UITCORE.createModelessDialog(nullptr, "kwtWizardDialog", 0, 3, nullptr, nullptr);
    defineDialog("steps",
        "dialog(){ row(spacing:'0'){ gap(width:8); column(horizontal:align_fill, spacing:'0'){"
        "row(spacing:'4') \t{\tpicture(identifier:'wp01', width:21, height:23, horizontal: "
        "align_fill);\tstatic_text(identifier:'wt01', vertical: align_center, "
        "font_id:@dialog_font_bold);\t}\t} } }");
    defineDialog("page", "dialog(){ radio(identifier:'opt'); }");
    UITCORE.addDialogResourceItems(item("sprt"_id), nullptr, "steps", 0);
    EXPECT_TRUE(UITCORE.findChildItem(item("sprt"_id), "wt01"_id));
    // Each reading of a file has radios of its own.
    for (const ItemId root : {"pr01"_id, "pr02"_id})
        UITCORE.setItemBooleanValue(
            UITCORE.findChildItem(
                UITCORE.addDialogResourceItems(item("fram"_id), nullptr, "page", root), "opt"_id),
            true);
    EXPECT_TRUE(UITCORE.getItemBooleanValue(UITCORE.findChildItem(item("pr01"_id), "opt"_id)));
}

TEST_F(ItemsTest, ThePersonReadsAndFillsIn)
{
    make("static_text(label:'Name'); edit(identifier:'name', label:'Name', lines:2);"
         "edit(identifier:'pass', password:true); picture(); check(identifier:'box', label:'A: b');"
         "radio(identifier:'r1'); radio(identifier:'r2'); radio(identifier:'r3', set:'other');"
         "popup(identifier:'pop'); colour(identifier:'col'); slider(identifier:'sld');"
         "button(identifier:'off', label:'Off'); button(identifier:'hid', label:'Hidden');");
    fill("pop"_id, {u"One", u"Two", u"Three"});
    UITCORE.setEntryEnabled(UITCORE.getListEntry(item("pop"_id), 0), false);
    UITCORE.setItemEnabled(item("off"_id), false);
    UITCORE.setItemVisible(item("hid"_id), false);
    UITCORE.setItemBooleanValue(item("box"_id), true);
    UITCORE.setItemKnown(item("box"_id), false);
    UITCORE.setItemBooleanValue(item("r1"_id), true);
    UITCORE.setItemText(item("pop"_id), u"Two");
    EXPECT_EQ(heard, "") << "calls notify nobody";

    setItem("Name", "Zoë\tß");
    setItem("pass", "secret");
    clickItem("A: b");
    setItem("r3", "on");
    clickItem("r2");
    setItem("pop", "#3");
    setItem("col", "#ff8000");
    setItem("sld", "140");
    EXPECT_EQ(heard, "name~ name pass~ pass box r3 r2 pop col sld ");
    EXPECT_EQ(describeWindows(),
        "Test\n\tstatic_text\tName\t\nname\tedit\tName\tZoë\\tß\npass\tedit\t\t\n#1\tpicture\t\t\n"
        "box\tcheck\tA: b\ton\nr1\tradio\t\toff\nr2\tradio\t\ton\nr3\tradio\t\ton\n"
        "pop\tpopup\t\tThree\n  (One)\n  Two\n  "
        "*Three\ncol\tcolour\t\t#ff8000\nsld\tslider\t\t100\n"
        "(off\tbutton\tOff\t)\n");

    for (const auto& [name, value, why] : std::initializer_list<std::array<const char*, 3>>{
             {"Off", "", "is disabled"}, {"Hidden", "", "is hidden"}, {"what", "", "no item"},
             {"pop", "One", "doesn't offer"}, {"pop", "#4", "no entry"}, {"box", "yes", "'on' or"},
             {"col", "#ff80", "#rrggbb"}, {"name:x", "on", "no rows"}})
        EXPECT_THAT(refusalOf([&] { setItem(name, value); }), HasSubstr(why));
}

TEST_F(ItemsTest, TypingIsFinalWhenTheItemIsLeft)
{
    make("edit(identifier:'text'); combo(identifier:'size');");
    fill("size"_id, {u"10", u"12"});
    UITCORE.setItemTextLimit(item("text"_id), 3);
    UITCORE.setItemText(item("text"_id), u"old");
    UITCORE.selectItemText(item("text"_id));
    typeInto("text", u"a\bbcde");
    EXPECT_EQ(valueOf("text"), "bcd");
    heard.clear();
    setItem("size", "12");
    EXPECT_EQ(UITCORE.getEntryIndex(UITCORE.getSelectedEntry(item("size"_id))), 1);
    typeInto("size", u".5");
    pressKeyIn("size", tabKey);
    EXPECT_EQ(heard, "text size size~ size~ size ");
    EXPECT_EQ(valueOf("size"), "12.5");
    EXPECT_FALSE(UITCORE.getSelectedEntry(item("size"_id)));
}

TEST_F(ItemsTest, NumbersKeepTheirTextAndCountInPoints)
{
    make("number(identifier:'n');");
    const DialogItem number = item("n"_id);
    UITCORE.setItemUnits(number, ItemUnits::inches);
    UITCORE.setItemShowsUnits(number, true);
    UITCORE.setItemMinFloatValue(number, -fixedOne);
    UITCORE.setItemMaxIntValue(number, 720);
    for (const auto& [typed, points] : {std::pair{"1.50", 108.f}, {"25.4 mm", 72.f},
             {"2,54 cm", 72.f}, {"11", 720.f}, {"-3", -1.f}, {"nan", 0.f}, {"", 0.f}}) {
        setItem("n", typed);
        EXPECT_EQ(valueOf("n"), typed);
        EXPECT_FLOAT_EQ(UITCORE.getItemRealValue(number), points) << typed;
    }
    UITCORE.setItemFloatValue(number, 36 * fixedOne);
    EXPECT_EQ(valueOf("n"), "0.5 in");
    UITCORE.setItemUnits(number, ItemUnits::millimetres);
    EXPECT_EQ(valueOf("n"), "12.7 mm");
    EXPECT_EQ(UITCORE.getItemFloatValue(number), 36 * fixedOne);
    UITCORE.setItemMaxIntValue(number, 1000000000);
    UITCORE.setItemIntValue(number, 999999999);
    EXPECT_EQ(UITCORE.getItemIntValue(number), 999999999);
    EXPECT_EQ(UITCORE.getItemFloatValue(number), INT32_MAX);
}

TEST_F(ItemsTest, ListsKeepOrderAndSelectionThroughChanges)
{
    make("list(identifier:'list', multiple:true);");
    const DialogItem list = item("list"_id);
    fill("list"_id, {u"b", u"d", u"e"});
    UITCORE.setEntryText(UITCORE.insertEntry(list, 0), u"a");
    setItem("list", "e");
    setItem("list:a", "on");
    setItem("list:d", "on");
    UITCORE.setEntryText(UITCORE.insertEntry(list, 2), u"c");
    UITCORE.removeEntry(list, 1);
    EXPECT_THAT(describeWindows(), HasSubstr("  *a\n  c\n  *d\n  *e\n"));
    UITCORE.removeEntry(list, 0);
    EXPECT_EQ(UITCORE.getEntryIndex(UITCORE.getNthSelectedEntry(list, 1)), 2);
    EXPECT_EQ(
        UITCORE.getNextSelectedRow(UITCORE.getSelectedEntry(list)), UITCORE.getListEntry(list, 2));

    // Only a click on its picture comes near the dialog's left edge.
    UITCORE.moveDialog(dialog, 500, 300);
    UITCORE.addItemHandler(
        list, ItemEventKind::listClick,
        [](ItemEvent event) {
            heard += UITCORE.getEventPoint(event).x - 500 <= 39 ? "picture " : "text ";
            UITCORE.destroyEntry(UITCORE.getEventEntry(event));
        },
        nullptr);
    heard.clear();
    clickItem("list:c");
    doubleClickRow("list", "d");
    EXPECT_EQ(heard, "list picture list text ");
    EXPECT_EQ(UITCORE.getEntryCount(list), 1);
}

TEST_F(ItemsTest, ATableDrawsOnlyTheRowsInView)
{
    make("table(identifier:'tabl', height:100);");
    const DialogItem table = item("tabl"_id);
    UITCORE.addListColumn(table, u"Page", 100);
    UITCORE.addListColumn(table, u"Note", 100);
    UITCORE.setListRowHeight(table, 50);
    fill("tabl"_id, {u"1", u"2", u"3", u"4", u"5"});
    UITCORE.setListCellText(UITCORE.getListEntry(table, 3), 1, u"fourth");
    UITCORE.setListCellDrawer(
        table, 0,
        [](ListEntry row, DrawContext, KWTRect cell, void*) {
            heard += std::to_string(UITCORE.getEntryIndex(row)) + "@" + std::to_string(cell.top)
                + " ";
        },
        nullptr);
    describeWindows();
    setItem("tabl", "fourth");
    describeWindows();
    EXPECT_EQ(heard, "0@0 1@50 tabl 2@0 3@50 ");
    UITCORE.sortListColumn(table, 0, false);
    EXPECT_THAT(describeWindows(), HasSubstr("table\t\tPage | Note\n  5\t\n  *4\tfourth\n"));
    EXPECT_EQ(UITCORE.getEntryIndex(UITCORE.getSelectedEntry(table)), 1);
}

TEST_F(ItemsTest, AProcedureMayDestroyItsOwnDialog)
{
    make("edit(identifier:'text'); list(identifier:'list');");
    fill("list"_id, {u"a"});
    UITCORE.setDialogNotifyProc(dialog, [](Dialog self, Notifier) { UITCORE.destroyDialog(self); });
    UITCORE.setDialogDestroyProc(dialog, [](Dialog self) {
        heard += UITCORE.getItemById(self, "text"_id) ? "dialog " : "too late ";
        UITCORE.destroyDialog(self);
    });
    UITCORE.setListEntryDestroyProc(item("list"_id), [](ListEntry entry) {
        heard += "entry ";
        UITCORE.destroyEntry(entry);
    });
    UITCORE.setItemDestroyProc(item("text"_id), [](DialogItem self) {
        heard += "item ";
        UITCORE.destroyItem(self);
    });
    setItem("text", "x");
    EXPECT_EQ(heard, "dialog entry item ");
    EXPECT_EQ(describeWindows(), "");
}

TEST_F(ItemsTest, AnAlertShowsTheButtonsOfItsSet)
{
    std::vector<std::string> buttons;
    person().answerAlert = [&](const Alert& alert) {
        buttons = alert.buttons;
        return AlertAnswer{3};
    };
    AlertRecord record{.buttonSet = AlertRecord::yesNoCancel};
    EXPECT_EQ(PeluView.showAlert(&record), 3);
    EXPECT_THAT(buttons, testing::ElementsAre("Yes", "No", "Cancel"));
}

}
}
