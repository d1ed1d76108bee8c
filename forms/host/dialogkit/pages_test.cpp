#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/dialogkit/prefs_panel.h"
#include "forms/host/dialogkit/property_panel.h"
#include "forms/host/dialogkit/views/input_views.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/atoms.h"
#include "pellumo/api/keys.h"
#include "pellumo/ui/pages/property_container.h"
#include "pellumo/ui/testing.h"

using namespace pellumo::ui;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

namespace {

std::string notes;

std::string heard()
{
    pellumo::view::runIdle();
    return std::exchange(notes, {});
}

// Its title is the name of a font.
struct PrefsPage : CPeluKWTPrefsPanel {
    PrefsPage(const char* name, UIStringId title)
        : CPeluKWTPrefsPanel(title, 6200, Atom::none)
        , name(name)
    {
    }
    void initItems() override { note("init"); }
    bool validate() override
    {
        note("validate");
        return GetItemText(item("text"_id)).utf8() != "bad";
    }
    void apply() override { note("apply:" + GetItemText(item("text"_id)).utf8()); }
    void releaseItems() override { note(item("delt"_id) || !item("text"_id) ? "late" : "release"); }
    void note(const std::string& what) { notes += name + "." + what + " "; }

    std::string name;
};

TEST_F(DialogTest, PreferencesAreAllValidatedBeforeAnyIsApplied)
{
    defineDialog("kwtFormsPrefs",
        "dialog(){ column(identifier:'root'){ edit(identifier:'text'); } "
        "absent(identifier:'delt'); }");
    notes.clear();
    PrefsPage symbol{"s", IDS_FONT_SYMBOL}, courier{"c", IDS_FONT_COURIER},
        unseen{"z", IDS_FONT_ZAPF_DINGBATS};
    inNextDialog([&] {
        setItem("text", "bad");
        courier.selectPanel(IDS_FONT_SYMBOL);
        setItem("text", "two");
        EXPECT_EQ(refusalOf([] { clickItem("OK"); }), "'Preferences' stays open");
        EXPECT_THAT(describeWindows(),
            HasSubstr("  *Courier\n  Forms\n  Symbol\n  Zapf Dingbats\ntext\tedit\t\tbad\n1"));
        setItem("text", "one");
        clickItem("OK");
    });
    chooseCommand("Preferences");
    EXPECT_EQ(heard(),
        "c.init s.init c.validate c.validate s.validate c.apply:one s.apply:two c.release "
        "s.release ");

    inNextDialog([] { setItem("List", "Symbol"); });
    chooseCommand("Preferences");
    EXPECT_EQ(heard(), "c.init s.init c.release s.release ");

    inNextDialog(closeAllWindows);
    chooseCommand("Preferences");
    EXPECT_EQ(heard(), "c.init c.release ") << "while its items exist";

    auto withdrawn = std::make_unique<PrefsPage>("w", IDS_FONT_HELV);
    inNextDialog([&] {
        setItem("List", "Helvetica");
        withdrawn.reset();
        EXPECT_THAT(describeWindows(), Not(HasSubstr("edit")));
    });
    chooseCommand("Preferences");
}

struct Page : CKWTPropertyPanel {
    Page(const char* name, UIStringId title)
        : CKWTPropertyPanel(Core.atomFromString(name), title, 7010)
    {
    }
    ~Page() override { notes += "deleted "; }
    void onItemNotify(DialogItem item, Notifier notifier, ItemId) override
    {
        if (!UITCORE.isNotifierType(notifier, userChangedNotifier))
            return;
        const std::string text = GetItemText(item).utf8();
        notes += std::string{Core.getAtomString(panelId)} + "=" + text + " ";
        if (text == "throw")
            throw std::runtime_error{"of the engine"};
        if (text == "deselect")
            PeluView.clearSelection(PeluView.getActiveViewDoc(), true);
        PeluViewUserInterface.notifySelectionChanged(PeluView.getActiveViewDoc(), Atom::none);
    }
};

// Serves a selection whose data tells whether its second page is offered, and the text tool.
struct PropertiesTest : DialogTest {
    ViewDoc document = nullptr;
    PropertyHandlerRecord handler;
    static inline PropertyContainer container;
    static inline bool offersSecond;

    void SetUp() override
    {
        static SelectionServer server{.getType = [] { return "Things"_atom; }};
        PeluView.registerSelectionServer(&server);
        defineDialog("kwtPropsBasic", "dialog(){ edit(identifier:'text'); }");
        const auto& ui = PeluViewUserInterface;
        handler.fillInterests = [](void*, HostCab interests) {
            for (const auto& [list, atom] :
                {std::pair{"Things", "Things"_atom}, {"Tools", "Tx"_atom}}) {
                const HostCab atoms = ASExtra.newCab();
                ASExtra.putCabAtom(atoms, nullptr, atom);
                ASExtra.putCabCab(interests, list, atoms);
            }
        };
        handler.createPanels = [](void*, ViewDoc, PropertyContainer own) {
            notes += "pages ";
            container = own;
            ui.addInspectorPanel(own, (new Page{"second", IDS_FONT_SYMBOL})->getPanelRecord(), 0);
            ui.addInspectorPanel(own, (new Page{"first", IDS_FONT_COURIER})->getPanelRecord(), 0);
            SetPanelItemText(
                NewPanelItemRef(own, "first"_atom, "text"_id), CAS::Text::fromInt(7).handle());
            ui.setPanelShown(own, "first"_atom, false);
            ui.selectInspectorPanel(own, "first"_atom);
            ui.resetInspector(own, 0);
        };
        handler.updateForSelection
            = [](void*, ViewDoc shown, PropertyContainer own, PropertyBar bar) {
                  notes += !shown ? "none " : own ? "update " : "bar ";
                  ui.setPropertyBarTitle(bar, CAS::Text::fromBytes("Bar").handle());
                  if (!own)
                      return;
                  ui.setInspectorTitle(own, CAS::Text::fromBytes("Things").handle());
                  ui.setPanelShown(own, "first"_atom, true);
                  ui.setPanelShown(own, "second"_atom, offersSecond);
              };
        handler.onPanelActivated = [](void*, ViewDoc, PropertyContainer, Atom page) {
            notes += std::string{Core.getAtomString(page)} + " ";
        };
        handler.setSelectionLocked = [](void*, ViewDoc, PropertyContainer, PropertyBar,
                                         bool locked) { notes += locked ? "lock " : "unlock "; };
        handler.createPropertyBar = [](void*, ViewDoc, PropertyBar bar) {
            notes += "made ";
            CAVCheckBoxView::create(ui.getPropertyBarHost(bar), "bold"_id);
        };
        handler.destroyPropertyBar = [](void*, PropertyBar) { notes += "unmade "; };
        ui.registerPropertyHandler(&handler);
        document = open("resources/sample.pdf");
        heard();
    }
    void select(bool second)
    {
        offersSecond = second;
        PeluView.setDocSelection(document, "Things"_atom, nullptr, true);
    }
};

TEST_F(PropertiesTest, TheHandlerHearsOfSelectionsAndFrontPages)
{
    EXPECT_EQ(refusalOf([] { chooseCommand("Properties"); }), "'Properties' is disabled");
    select(true);
    EXPECT_EQ(heard(), "made bar ");
    chooseCommand("Properties");
    EXPECT_EQ(heard(), "pages update first ");
    EXPECT_THAT(describeWindows(),
        EndsWith("\nThings\n*\ttab\tCourier\t\n\ttab\tSymbol\t\ntext\tedit\t\t7\n"
                 "lock\tcheck\tLocked\toff\n4\tbutton\tHelp\t\n2\tbutton\tClose\t\n"
                 "Bar\nbold\tcheck\t\toff\n"));

    clickItem("Symbol");
    setItem("text", "x");
    EXPECT_EQ(heard(), "second second=x bar ") << "a page's own change refreshes no page";
    setItem("Locked", "on");
    EXPECT_EQ(heard(), "lock update ");
    select(false);
    EXPECT_EQ(heard(), "update first ");
    EXPECT_THAT(refusalOf([] { clickItem("Symbol"); }), HasSubstr("is hidden"));
    EXPECT_NE(refusalOf([] { setItem("text", "throw"); }), "");

    clickItem("Close");
    heard();
    refreshProperties();
    EXPECT_EQ(heard(), "bar ");
    chooseCommand("Properties");
    EXPECT_EQ(heard(), "update ");
    closeAllWindows();
    EXPECT_EQ(heard(), "deleted deleted unmade ");
}

TEST_F(PropertiesTest, WithoutItsSelectionNoPageTakesInput)
{
    select(true);
    chooseCommand("Properties");
    setItem("text", "deselect");
    EXPECT_THAT(refusalOf([] { setItem("text", "x"); }), HasSubstr("is disabled"));
    EXPECT_THAT(describeWindows(), Not(HasSubstr("Bar")));

    PeluView.setActiveTool(PeluView.getToolByType("Tx"_atom), true);
    EXPECT_THAT(describeWindows(), HasSubstr("Bar"));
    EXPECT_THAT(refusalOf([] { setItem("Locked", "on"); }), HasSubstr("is disabled"));
    PeluView.setActiveTool(PeluView.getToolByType("Hand"_atom), true);

    select(true);
    setItem("text", "x");
    heard();
    pellumo::view::closeDoc(document);
    EXPECT_EQ(heard(), "none ");
    EXPECT_THAT(refusalOf([] { setItem("text", "x"); }), HasSubstr("is disabled"));
}

TEST_F(PropertiesTest, WhatIsTypedReachesItsOwnSelectionOrNone)
{
    const std::pair<std::function<void()>, bool> ways[] = {
        {[&] { pellumo::view::click(PeluView.getPageView(document), 1, 1); }, true},
        {[] { chooseCommand("Properties"); }, true},
        {closeWindow, true},
        {[] { pressKeyIn("text", escapeKey); }, false},
        {[&] { PeluView.clearSelection(document, true); }, false},
    };
    for (const auto& way : ways) {
        SCOPED_TRACE(&way - ways);
        select(true);
        chooseCommand("Properties");
        typeInto("text", u"x");
        heard();
        way.first();
        EXPECT_EQ(heard().starts_with("first="), way.second);
        select(true);
        chooseCommand("Properties");
        clickItem("Close");
        EXPECT_THAT(heard(), Not(HasSubstr("first=")));
    }
}

TEST_F(PropertiesTest, TheContextMenuOfTheSelectionIsLookedInLast)
{
    static SelectionServer server{.getType = [] { return "Words"_atom; }};
    server.contextMenu = [](ViewDoc, void*, std::int32_t, std::int32_t) {
        const Menu menu = PeluView.newMenu(nullptr, "", nullptr);
        const MenuItem item = PeluView.newMenuItem(CAS::Text::fromBytes("Spell...").handle(),
            "spell", nullptr, false, 0, 0, nullptr, nullptr);
        PeluView.setMenuItemExecute(
            item, [](void*) { notes += "spelt "; }, nullptr);
        PeluView.addMenuItem(menu, item, 0);
        PeluView.releaseMenuItem(item);
        PeluView.popUpMenu(nullptr, menu, 0, 0);
        PeluView.releaseMenu(menu);
        return true;
    };
    PeluView.registerSelectionServer(&server);
    PeluView.setDocSelection(document, "Words"_atom, nullptr, true);
    chooseCommand("Spell");
    EXPECT_EQ(refusalOf([] { chooseCommand("Smell"); }), "'Smell' is in no menu");
    EXPECT_EQ(heard(), "spelt ");
}

}
