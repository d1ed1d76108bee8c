#include "forms/host/dialogkit/views/custom_draw_view.h"
#include "forms/host/dialogkit/views/dialog_view.h"
#include "forms/host/dialogkit/views/notification_panel.h"
#include "forms/host/dialogkit/views/selector_views.h"
#include "forms/host/dialogkit/views/text_menu_combo.h"
#include "forms/host/dialogkit/views/tree_view.h"
#include "forms/host/resources/resource_images.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "pellumo/api/keys.h"
#include "pellumo/ui/testing.h"
#include "pellumo/ui/views/tree.h"

using namespace pellumo::ui;
using pellumo::view::runIdle;
using testing::EndsWith;
using testing::HasSubstr;

namespace {

std::string notes;

std::string heard()
{
    return std::exchange(notes, {});
}

CAS::Text textOf(const std::string& bytes)
{
    return CAS::Text::fromBytes(bytes.c_str());
}

std::string bytesOf(HostText text)
{
    return CAS::Text::fromTextHandle(text).utf8();
}

void noteView(HostView, void* word)
{
    notes += static_cast<const char*>(word);
}

struct ViewsTest : DialogTest {
    Window window = PeluView.newWindow(2, 0, nullptr);
    HostView root = CAVTableContainerView::createRoot(window, "root"_id);

    void SetUp() override
    {
        PeluView.showWindow(window);
        notes.clear();
    }
};

TEST_F(ViewsTest, WrappersLetGoOfViewsAndViewsOfWrappers)
{
    CAVTableContainerView row{CAVTableContainerView::create(root, nullptr, "row"_id)};
    CAVCheckBoxView box{CAVCheckBoxView::create(row.view(), "box"_id)};
    const CAVCheckBoxView copy = box;
    {
        CAVStaticTextView link{CAVStaticTextView::create(row.view(), "link"_id)};
        link.setClickProc(noteView);
        link.setClickData(const_cast<char*>("first "));
        clickItem("link");
        link.setClickData(const_cast<char*>("second "));
        CAVStaticTextView{link}.setText(textOf("More").handle());
        clickItem("More");
        link.setEnterProc([](HostView, void*) { throw std::bad_alloc{}; });
        hoverOverItem("link", true);
    }
    EXPECT_EQ(heard(), "first second ");
    EXPECT_THAT(refusalOf([] { clickItem("link"); }), HasSubstr("can't be pressed"));
    EXPECT_THAT(faultsOf([&] { CAVPopupButtonView{box.view()}.removeAllItems(); }),
        HasSubstr("the check 'box' takes no call"));

    const ViewObserver noteGoing = [](std::int32_t, HostView view, void*) {
        notes += nameOfId(PeluViewUserInterface.getViewId(view)) + " ";
    };
    for (const HostView view : {row.view(), box.view()})
        PeluViewUserInterface.addViewObserver(view, viewGoing, noteGoing, nullptr);
    PeluView.destroyWindow(window);
    EXPECT_EQ(heard(), "box row ");
    EXPECT_FALSE(row.view() || box.view() || copy.view());
    box.setChecked(false);
    EXPECT_FALSE(box.isVisible());
}

TEST_F(ViewsTest, ContainersPlaceWhatTheyShow)
{
    CAVTableContainerView grid{CAVTableContainerView::create(root, nullptr, 0)};
    grid.setColumnCount(2);
    grid.setMargins({1, 2, 3, 4});
    grid.setRowSpacing(10);
    grid.setColumnSpacing(5);
    std::vector<CAVGapView> gaps;
    for (int i = 0; i < 3; ++i)
        gaps.emplace_back(CAVGapView::createSized(grid.view(), 20, 20, 20, 0)).setWidth(30);
    EXPECT_EQ(grid.preferredSize(), (DevicePoint{69, 56}));
    EXPECT_EQ(gaps[2].getBounds(), (DeviceRect{1, 32, 31, 52}));
    grid.release();

    const HostView scroll = scrollProcs().create(root, 0);
    const HostView flip = flipContainerProcs().create(scroll, 0);
    const CAVGapView hidden{CAVGapView::createSized(flip, 100, 0, -1, 0)};
    CAVGapView::createSized(flip, 1000, 0, -1, 0);
    const CAVGapView last{CAVGapView::createSized(scroll, 40, 0, -1, 0)};
    flipContainerProcs().showChild(flip, 1);
    EXPECT_FALSE(hidden.isVisible());
    scrollProcs().bringIntoSight(scroll, last.view());
    EXPECT_EQ(last.getBounds().bottom, CAVBaseView{scroll}.getBounds().bottom);
}

TEST_F(ViewsTest, SelectorsReportWhatThePersonPicks)
{
    static const LineStyleRecord solid{"S"_atom}, dashed{"D"_atom, 1, {3 * fixedOne}};
    CAVLineStyleSelectView style{CAVLineStyleSelectView::create(root, "wlss"_id)};
    style.addStyle(&solid);
    style.addStyle(&dashed);
    style.setStyle(&solid, false);
    style.setChangeProc(
        [](const LineStyleRecord* now, void*) {
            notes += now == &dashed ? "dashed " : now ? "? " : "none ";
        },
        nullptr);
    const ViewValueProc noteValue
        = [](std::int32_t value, void*) { notes += std::to_string(value) + " "; };
    CAVLineWeightSelectView weight{CAVLineWeightSelectView::create(root, "wlws"_id)};
    weight.setChangeProc(noteValue, nullptr);
    textAlignProcs().setChangeProc(textAlignProcs().create(root, "ttal"_id), noteValue, nullptr);
    CAVColorSelectView colour{CAVColorSelectView::create(root, 1, "wfcs"_id)};
    colour.setColour(nullptr);
    colour.setChangeProc(
        [](const HostColor& now, void*) { notes += std::to_string(now.space) + " "; }, nullptr);
    EXPECT_EQ(valueOf("wlss") + " " + valueOf("wfcs"), "Solid mixed");

    setItem("wlss", "Dashed");
    setItem("Line Style", "No Line");
    setItem("wlws", "2");
    setItem("ttal", "Right");
    setItem("Fill Color", "none");
    EXPECT_EQ(heard(), "dashed none 131072 2 127 ");
}

TEST_F(ViewsTest, AComboReportsPresetsAndTypedTexts)
{
    CTextMenuCombo combo{root, "fste"_id, "fspb"_id, true};
    for (const char* size : {"10", "12"})
        AddComboPreset(combo, textOf(size).handle());
    SetComboChangeProc(
        combo, [](void*, HostText text) { notes += bytesOf(text) + " "; }, nullptr);
    setItem("fspb", "12");
    EXPECT_THAT(
        describeWindows(), HasSubstr("fste\tedit\t\t12\nfspb\tbutton\t\t\n  [] 10\n  *[] 12\n"));
    setItem("fste", "11");
    EXPECT_THAT(describeWindows(), HasSubstr("  [] 10\n  [] 12\n"));
    EXPECT_EQ(heard(), "12 11 ");

    combo.textEntry.setValidateProc([](HostView, HostText, void*) { return false; });
    setItem("fste", "refused");
    EXPECT_EQ(valueOf("fste"), "11");
    SetComboState(combo, false);
    EXPECT_THAT(refusalOf([] { setItem("fspb", "10"); }), HasSubstr("is disabled"));
}

TEST_F(ViewsTest, AFixedWidthTextWrapsOrNarrows)
{
    const auto note = CFixedWidthStaticTextView::create(root, 250, 0, nullptr, nullptr);
    const std::string longText(150, 'm');
    DevicePoint line;
    PeluViewUserInterface.measureText(nullptr, textOf(longText).handle(),
        PeluViewUserInterface.getUIFont(-11, 0), &line.x, &line.y);
    note->setText(textOf(longText).handle());
    EXPECT_EQ(note->preferredSize(), (DevicePoint{250, (line.x + 224) / 225 * line.y}));
    note->setText(textOf("Short").handle());
    EXPECT_LT(note->preferredSize().x, 60);
    EXPECT_EQ(note->preferredSize().y, line.y);
    EXPECT_EQ(valueOf("#1"), "Short");
    note->maximumWidth = 1;
    EXPECT_GT(note->preferredSize().y, line.y);
}

TEST_F(ViewsTest, ADialogViewEndsByItsButtonsOrItsWindow)
{
    struct Palette : CAVDialogView {
        using CAVDialogView::CAVDialogView;
        void build(ViewDoc, void*) override
        {
            for (const ItemId id : {okItemId, cancelItemId, helpItemId})
                if (!findView(id))
                    CAVPropertyButtonView::create(findView("root"_id), id);
        }
        void onEndModal(std::int32_t result) override
        {
            notes += "end" + std::to_string(result) + " ";
        }
        void handleEvent(std::int32_t, HostView) override { notes += "event "; }
        bool validate() override { return CAVCheckBoxView{findView("sure"_id)}.isChecked(); }
    } palette{window};
    CAVCheckBoxView::create(root, "sure"_id);
    inNextDialog([] {
        EXPECT_THAT(refusalOf([] { clickItem("1"); }), HasSubstr("stays open"));
        clickItem("4");
        clickItem("sure");
        clickItem("1");
    });
    EXPECT_EQ(palette.runModal(nullptr, nullptr), 1);
    inNextDialog([] { clickItem("sure"); });
    EXPECT_EQ(palette.runModal(nullptr, nullptr), 2);
    EXPECT_EQ(heard(), "event end1 event end2 ");
    closeAllWindows();
    EXPECT_FALSE(palette.window());
}

struct NoticeTest : DialogTest, CNotificationPanel::Listener {
    ViewDoc document = open("resources/sample.pdf");
    CNotificationPanel panel;
    bool takesClicks = false;
    int presses = 0;

    void show(const char* text)
    {
        panel.ShowInDocument(document, textOf(text).handle(), GetResourceImage("C_Info_Xl_N.png"));
    }
    bool clicked(CNotificationPanel&, std::int32_t, std::int32_t) override { return takesClicks; }
    void buttonPressed(CNotificationPanel&) override { ++presses; }
};

TEST_F(NoticeTest, FadesAfterFiftyIdleCalls)
{
    show("Replaced");
    show("Sent");
    for (int call = 0; call < 50; ++call)
        runIdle(5);
    EXPECT_THAT(describeWindows(),
        EndsWith("\nPage View\n#1\tnotice\t\t100%\n#2\tpicture\t\tC_Info_Xl_N.png\n"
                 "\tstatic_text\tSent\t\n#3\tpicture\t\tA_ProgressStop_15x15_N.png\n"));
    for (int call = 0; call < 7; ++call)
        runIdle(5);
    EXPECT_EQ(valueOf("#1"), "12%");
    EXPECT_EQ(
        static_cast<Box&>(findControl("#1")).background, (HostColor{1, {0x1818, 0x1818, 0x1818}}));
    runIdle(5);
    EXPECT_FALSE(panel.isShown());
    EXPECT_THAT(describeWindows(), testing::Not(HasSubstr("Page View")));
}

TEST_F(NoticeTest, StaysUntilItIsDismissedOrItsSurroundingsGo)
{
    panel.listener = this;
    panel.mode = CNotificationPanel::Mode::withButton;
    takesClicks = true;
    panel.ShowAsWindow(textOf("Offline").handle(), nullptr);
    EXPECT_EQ(allWindows().back()->frame.right, 760);
    clickItem("Offline");
    runIdle(1000);
    EXPECT_TRUE(panel.isShown());
    clickItem(MakeUIStringText(IDS_SHAREDWF_OFFLINE_WORK_BEZEL).utf8());
    EXPECT_TRUE(panel.isShown()) << "not inside the view's callback";
    runIdle();
    EXPECT_EQ(std::pair(panel.isShown(), presses), std::pair(false, 1));
    panel.ShowAsWindow(textOf("Offline").handle(), nullptr);
    closeWindow();
    runIdle();
    EXPECT_FALSE(panel.isShown());

    {
        CNotificationPanel brief;
        brief.ShowAsWindow(textOf("Brief").handle(), nullptr);
        clickItem("Brief");
    }
    runIdle(5);
    panel.mode = CNotificationPanel::Mode::fading;
    show("Sent");
    pellumo::view::closeDoc(document);
    EXPECT_FALSE(panel.isShown());
    for (int call = 0; call < 58; ++call)
        runIdle(5);
    EXPECT_TRUE(allWindows().empty());
}

// A node's data is its label, and "lazy" gets a child when it is first opened.
struct TreeTest : ViewsTest {
    static inline CAVTreeViewClass* tree;
    CAVTreeViewClass wrapper;

    static std::string& nameOf(TreeNode node)
    {
        return *static_cast<std::string*>(tree->getNodeData(node));
    }
    static TreeNode add(const char* name, TreePosition position, TreeNode relative)
    {
        const TreeNode node = tree->insertNode(position, relative);
        tree->setNodeData(node, new std::string{name});
        return node;
    }
    static std::vector<TreeNode> selected()
    {
        std::vector<TreeNode> nodes(static_cast<std::size_t>(tree->getSelectedNodes(nullptr, 0)));
        tree->getSelectedNodes(nodes.data(), static_cast<std::int32_t>(nodes.size()));
        return nodes;
    }
    static std::string shown()
    {
        return describeWindows().substr(std::string_view{"\ntree\ttree\t\t\n"}.size());
    }

    void SetUp() override
    {
        ViewsTest::SetUp();
        wrapper.setView(createView<Tree>(root, "tree"_id, nullptr));
        tree = &wrapper;
        tree->setLabelHandler([](HostView, TreeNode node, HostText label) {
            ASExtra.copyText(label, textOf(nameOf(node)).handle());
        });
        tree->setExpansionHandler([](HostView, TreeNode node) {
            if (nameOf(node) == "lazy" && !tree->getRelatedNode(TreeRelation::firstChild, node))
                add("child", TreePosition::lastChild, node);
        });
        tree->setSelectionHandler([](HostView, TreeNode node) {
            notes += (tree->isNodeSelected(node) ? "+" : "-") + nameOf(node) + " ";
        });
        tree->setDestroyNodeHandler([](HostView, TreeNode node) {
            notes += "~" + nameOf(node) + " ";
            delete &nameOf(node);
        });
        tree->setDestroyTreeHandler([](HostView, void*) { notes += "~tree"; });
        const TreeNode lazy = add("lazy", TreePosition::lastChild, nullptr);
        add("z", TreePosition::after, lazy);
        add("a", TreePosition::before, lazy);
        tree->setNodeExpanded(lazy, true);
        tree->setNodeExpanded(lazy, false);
    }
};

TEST_F(TreeTest, HandlersHearOfCallsAndOfThePerson)
{
    EXPECT_EQ(shown(), "  a\n  lazy\t...\n  z\n");
    EXPECT_THAT(refusalOf([] { setItem("tree", "child"); }), HasSubstr("shows no node"));
    tree->setIsSelectedHandler([](HostView, TreeNode node) {
        tree->setNodeExpanded(node, nameOf(node) == "lazy");
        return false;
    });
    static_cast<Tree&>(findControl("tree")).revealSelection();
    EXPECT_THAT(shown(), HasSubstr("child"));
    clickItem("tree:lazy");
    EXPECT_THAT(shown(), testing::Not(HasSubstr("child")));
    clickItem("tree:lazy");
    setItem("tree", "z");
    setItem("tree:#3", "on");
    tree->selectNode(tree->getRelatedNode(TreeRelation::firstChild, tree->getRootNode()));
    EXPECT_EQ(shown(), "  *a\n  lazy\n    *child\n  *z\n");
    EXPECT_EQ(nameOf(selected()[1]), "child");
    tree->setActivateHandler([](HostView, TreeNode) { notes += "activated "; });
    doubleClickRow("tree", "z");
    EXPECT_EQ(heard(), "+z +child +a -a -child activated ");

    tree->enumerateNodes([](TreeNode node, void*) {
        if (nameOf(node) == "a")
            tree->removeNode(tree->getRelatedNode(TreeRelation::next, node));
        return true;
    });
    PeluView.destroyWindow(window);
    EXPECT_EQ(heard(), "~child ~lazy ~a ~z ~tree");
}

TEST_F(TreeTest, NodesAreRenamedDraggedAndDeleted)
{
    tree->setCanRenameHandler([](HostView, TreeNode) { return true; });
    tree->setRenameHandler([](HostView, TreeNode node, HostText label) {
        nameOf(node) = bytesOf(label);
        return true;
    });
    tree->setCanDropHandler([](ViewDoc, std::int32_t, TreePosition position, TreeNode) {
        return position == TreePosition::after;
    });
    tree->setDropHandler([](ViewDoc, std::int32_t, TreePosition position, TreeNode target) {
        add(nameOf(selected()[0]).c_str(), position, target);
        tree->removeNode(selected()[0]);
        return true;
    });
    tree->setCanDeleteHandler([](ViewDoc, std::int32_t count) { return count == 1; });
    tree->setDeleteHandler([](ViewDoc, std::int32_t) {
        tree->removeNode(selected()[0]);
        return true;
    });

    setItem("tree", "a");
    tree->editNodeLabel(selected()[0]);
    setItem("tree", "b");
    EXPECT_THAT(refusalOf([] { dragRow("tree", "b", TreePosition::lastChild, "z"); }),
        HasSubstr("no drop"));
    dragRow("tree", "b", TreePosition::after, "z");
    EXPECT_EQ(shown(), "  lazy\t...\n  z\n  b\n");
    setItem("tree", "lazy");
    setItem("tree:z", "on");
    EXPECT_THAT(refusalOf([] { pressKeyIn("tree", deleteKey); }), HasSubstr("can't delete"));
    setItem("tree:z", "off");
    pressKeyIn("tree", deleteKey);
    EXPECT_EQ(shown(), "  z\n  b\n");
}

}
