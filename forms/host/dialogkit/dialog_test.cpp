#include "forms/host/dialogkit/dialog.h"

#include "forms/host/dialogkit/file_dialog_request.h"
#include "forms/host/dialogkit/icon_items.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/resource_images.h"
#include "forms/host/resources/ui_string_ids.h"
#include "pellumo/api/keys.h"
#include "pellumo/ui/testing.h"
#include "system/user_cancel.h"

using namespace pellumo::ui;
using testing::HasSubstr;

namespace {

constexpr std::uint32_t showHideId = 7160;

CAS::Text textOf(const char* bytes)
{
    return CAS::Text::fromBytes(bytes);
}

// Takes any name but an empty one.
struct NameDialog : CPeluKWTDialog {
    std::function<void()> onInit = [] {};
    std::string applied;
    std::string log;
    bool* deleted = nullptr;

    ~NameDialog() override
    {
        if (deleted)
            *deleted = true;
    }
    void initItems() override { onInit(); }
    bool validate() override
    {
        if (name() == "throw")
            throw std::bad_alloc{};
        if (name() == "alert")
            showNote("Not that name.");
        return !name().empty() && name() != "alert";
    }
    void apply() override { applied = name(); }
    void onDestroy() override { log += "destroyed with " + name(); }
    KWTRect getSavedBounds() override { return LoadDialogPosition("NameDialog"); }
    void saveBounds(KWTRect bounds) override { StoreDialogPosition("NameDialog", bounds); }
    std::string name() const { return GetItemText(item("name"_id)).utf8(); }
};

struct KitDialogTest : DialogTest {
    NameDialog& dialog = *new NameDialog;

    void SetUp() override
    {
        defineDialog("kwtShowHide",
            "dialog(label:'Name'){ picture(identifier:'bulb'); edit(identifier:'name');"
            "static_text(identifier:'note', width:120, height:16); list(identifier:'list');"
            "combo(identifier:'size'); row(){ button(identifier:4, label:'Help');"
            "button(identifier:1, label:'OK'); button(identifier:2, label:'Cancel'); } }");
    }
    void TearDown() override
    {
        delete &dialog;
        DialogTest::TearDown();
    }
    void showModeless()
    {
        ASSERT_TRUE(dialog.createModeless(showHideId, 2));
        dialog.show(true);
    }
};

TEST_F(KitDialogTest, OKClosesOnlyWhatIsValid)
{
    dialog.setHelpRecord("PI_Forms_Name");
    inNextDialog([&] {
        EXPECT_EQ(refusalOf([] { clickItem("OK"); }), "'Name' stays open");
        setItem("name", "alert");
        EXPECT_EQ(refusalOf([] { clickItem("OK"); }), "Not that name.");
        setItem("name", "throw");
        EXPECT_EQ(refusalOf([] { clickItem("OK"); }), "'Name' stays open");
        clickItem("Help");
        setItem("name", "Jane");
        pressKeyIn("name", returnKey);
    });
    EXPECT_EQ(dialog.runModal(showHideId), okItemId);
    EXPECT_EQ(dialog.applied, "Jane");
    EXPECT_EQ(dialog.log, "destroyed with Jane");
    EXPECT_EQ(shownHelpTopic(), "PI_Forms_Name");
    EXPECT_FALSE(dialog.dialog());
}

TEST_F(KitDialogTest, EveryOtherEndAppliesNothing)
{
    const ViewDoc document = open("resources/sample.pdf");
    for (const std::function<void()>& leave : std::initializer_list<std::function<void()>>{[] {},
             [] { clickItem("Cancel"); }, [] { pressKeyIn("name", escapeKey); }, closeWindow,
             [&] { pellumo::view::closeDoc(document); }}) {
        NameDialog own;
        inNextDialog([&] {
            setItem("name", "Jane");
            leave();
        });
        EXPECT_EQ(own.runModal(showHideId), cancelItemId);
        EXPECT_EQ(own.applied, "");
        EXPECT_EQ(own.log, "destroyed with Jane");
    }
    dialog.onInit = [] { throw std::runtime_error{"of the engine"}; };
    EXPECT_EQ(dialog.runModal(showHideId), 0u);
    EXPECT_EQ(describeWindows(), "");
}

TEST_F(KitDialogTest, RepliesFillTheEditsAndListsAndConfirm)
{
    std::deque<std::string> replies{"Jane", "b", "12", "spare"};
    dialog.onInit = [&] {
        for (const char* text : {"a", "b"})
            AddListEntry(dialog.item("list"_id), textOf(text).handle());
    };
    inNextDialog([&] {
        fillInAndConfirm(replies);
        EXPECT_EQ(GetSelectedListEntryIndex(dialog.item("list"_id)), 1);
    });
    EXPECT_EQ(dialog.runModal(showHideId), okItemId);
    EXPECT_EQ(dialog.applied, "Jane");
    EXPECT_THAT(replies, testing::ElementsAre("spare"));
}

TEST_F(KitDialogTest, ComesBackWhereItWasLeft)
{
    KWTRect size;
    inNextDialog([&] {
        size = UITCORE.getDialogLocalBounds(dialog.dialog());
        EXPECT_NEAR(UITCORE.getDialogBounds(dialog.dialog()).left, (1440 - size.right) / 2, 1);
        moveWindow(50, 100);
        resizeWindow(900, 900);
    });
    dialog.runModal(showHideId);
    EXPECT_EQ(PeluView.getIntPref("NameDialog", "PositionWidth", 0), 900);
    inNextDialog([&] {
        EXPECT_EQ(UITCORE.getDialogBounds(dialog.dialog()).widened(),
            (DeviceRect{50, 100, 50 + size.right, 100 + size.bottom}));
    });
    dialog.runModal(showHideId);
}

TEST_F(KitDialogTest, AModelessDialogAndItsObjectGoTogether)
{
    for (const bool byHost : {true, false}) {
        bool deleted = false;
        auto* own = new NameDialog;
        own->deleted = &deleted;
        ASSERT_TRUE(own->createModeless(showHideId, 7));
        EXPECT_EQ(own->getWindowFlags(), 0x1A000000u);
        own->show(true);
        clickItem("Cancel");
        EXPECT_FALSE(UITCORE.isDialogVisible(own->dialog()));
        byHost ? closeAllWindows() : delete own;
        EXPECT_TRUE(deleted);
        EXPECT_TRUE(allWindows().empty());
    }
    bool cancelled = false;
    os::requestUserCancel();
    dialog.checkCancel(cancelled);
    EXPECT_TRUE(cancelled);
}

TEST_F(DialogTest, TheImageProviderStaysUntilTheLastDialogGoes)
{
    const auto installed = [] {
        const ImageProvider provider = PeluViewUserInterface.setImageProvider(nullptr);
        PeluViewUserInterface.setImageProvider(provider);
        return provider != nullptr;
    };
    auto first = std::make_unique<NameDialog>();
    auto second = std::make_unique<NameDialog>();
    first.reset();
    EXPECT_TRUE(installed());
    second.reset();
    EXPECT_FALSE(installed());
}

TEST_F(KitDialogTest, EntryObjectsGoOnceWhoeverEndsThem)
{
    static int living, picks;
    struct Entry : BaseKWTEntry {
        Entry()
            : BaseKWTEntry(nullptr)
        {
            ++living;
        }
        ~Entry() override { --living; }
        void notify(Notifier) override { ++picks; }
    };
    showModeless();
    const DialogItem list = dialog.item("list"_id);
    for (int i = 0; i < 4; ++i)
        (new Entry)->create(list);
    setItem("list", "#2");
    EXPECT_EQ(picks, 1);
    delete BaseKWTEntry::of(GetSelectedListEntry(list));
    UITCORE.removeEntry(list, 0);
    EXPECT_EQ(living, 2);
    EXPECT_EQ(UITCORE.getEntryCount(list), 2);
    UITCORE.destroyItem(list);
    EXPECT_EQ(living, 0);
}

TEST_F(KitDialogTest, HelpersServeEveryKindOfList)
{
    showModeless();
    for (const ItemId id : {"list"_id, "size"_id}) {
        const DialogItem list = dialog.item(id);
        AddListEntry(list, textOf("first").handle(), true);
        AddSeparatorEntry(list);
        AddListEntryFromResource(list, IDS_FONT_HELV, true);
        EXPECT_EQ(UITCORE.getSelectedEntryCount(list), 1);
        SelectListEntryByIndex(list, 3);
        SelectListEntryByText(list, textOf("missing").handle());
        const CAS::Text value;
        GetListItemValueText(list, value.handle());
        EXPECT_EQ(value.utf8(), "Helvetica");
        SelectListEntryByText(list, textOf("first").handle());
        EXPECT_EQ(GetSelectedListEntryIndex(list), 0);
        ClearListItem(list);
        EXPECT_EQ(GetSelectedListEntryIndex(list), -1);
    }
    setItem("size", "typed");
    const CAS::Text text;
    GetListItemValueText(dialog.item("size"_id), text.handle());
    EXPECT_EQ(text.utf8(), "typed");

    SetItemTextFromResource(dialog.item("name"_id), IDS_FONT_SYMBOL);
    EXPECT_EQ(dialog.name(), "Symbol");
    SetItemTextFromText(dialog.item("name"_id), nullptr);
    GetItemTextInto(dialog.item("name"_id), text.handle());
    EXPECT_TRUE(text.isEmpty());
}

TEST_F(KitDialogTest, ATextMovesTheItemsBelowIt)
{
    showModeless();
    const DialogItem note = dialog.item("note"_id);
    const auto top = [&](ItemId id) { return UITCORE.getItemBounds(dialog.item(id)).top; };
    const auto height = [&] { return UITCORE.getDialogLocalBounds(dialog.dialog()).bottom; };
    const int name = top("name"_id), list = top("list"_id), size = top("size"_id), ok = top(1);
    const int before = height(), bottom = UITCORE.getItemBounds(note).bottom;

    const ItemId excluded[] = {"size"_id};
    SetItemTextWithRelayout(
        note, textOf("A text that is far too long for one line").handle(), excluded, false, true);
    const int grown = UITCORE.getItemBounds(note).bottom - bottom;
    EXPECT_GE(grown, 16);
    EXPECT_EQ(std::tuple(top("name"_id), top("list"_id), top("size"_id), top(1), height()),
        std::tuple(name, list + grown, size, ok + grown, before + grown));

    SetItemTextWithRelayout(note, nullptr, {}, false, false);
    EXPECT_EQ(top("list"_id), list + grown);
    EXPECT_FALSE(findControl("note").visible);
    SetItemTextWithRelayout(note, nullptr, {}, true, false);
    EXPECT_EQ(top("list"_id), top("note"_id));
}

TEST_F(KitDialogTest, IconsAreShownAndOutliveTheirItems)
{
    showModeless();
    CUITIconItem busy;
    busy.init(dialog.item("bulb"_id), GetResourceImage("A_Lightbulb_Lg_N.png"), true);
    EXPECT_EQ(valueOf("bulb"), "A_Lightbulb_Lg_N.png");
    busy.icon = GetResourceImage("C_Alert_Xl_N.png");
    UITCORE.invalidateItem(dialog.item("bulb"_id));
    EXPECT_EQ(valueOf("bulb"), "C_Alert_Xl_N.png");
    UITCORE.destroyItem(dialog.item("bulb"_id));

    auto* custom = new CKWTCustomIcon(nullptr, &dialog);
    custom->init(
        custom->create(dialog.dialog(), {0, 0, 16, 16}, "KWT Picture Static Type", "icon"_id),
        nullptr, true);
    EXPECT_EQ(valueOf("icon"), "C_Info_Xl_N.png");
}

TEST_F(DialogTest, FileRequestsReachThePersonAndKeepHisChoice)
{
    using Kind = CFileDialogRequest::Kind;
    for (const Kind kind : {Kind::open, Kind::save, Kind::folder}) {
        CFileDialogRequest request{kind};
        request.options = 0xFF;
        request.setTitle(IDS_FONT_SYMBOL);
        request.setInitialLocation({}, textOf("proposed").handle());
        request.addFilterWithType(IDS_FONT_HELV, "bps");
        person().chooseFiles = [&](const FileDialog& shown) {
            EXPECT_EQ(std::tuple(shown.title, shown.name, shown.extensions.at(0), shown.toSave,
                          shown.forFolder),
                std::tuple("Symbol", "proposed", "bps", kind == Kind::save, kind == Kind::folder));
            return std::vector<std::string>{"/tmp/a.bps", "/tmp/b.bps"};
        };
        ASSERT_TRUE(request.run());
        EXPECT_EQ(request.resultCount(), kind == Kind::open ? 2 : 1);
        EXPECT_THAT(request.getResult(0).toPathString(), HasSubstr("a.bps"));
        person() = {};
        EXPECT_FALSE(request.run());
        EXPECT_FALSE(request.getResult(0).hasPath());
    }
}

}
