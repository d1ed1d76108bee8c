/*
 * Plays a person at the options tab of push buttons and checks what the widgets store as well as
 * what the items show. A test adds its buttons, opens the tab with showOptions and then works the
 * items by their ids. Each script for a dialog is queued with inNextDialog before the click or
 * call that opens it. The answers of the file chooser and of alerts come from hooks on person(),
 * which a test sets before they are needed.
 */
#include "forms/fields/kinds/push_button/button_widget.h"
#include "forms/fields/kinds/push_button/icon_fit.h"
#include "forms/host/tables/exported_entries.h"
#include "forms/tools/authoring/fieldspanel/testing.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/cos/files.h"
#include "pellumo/testing/workbench.h"
#include "pellumo/view/opening.h"

namespace {

using namespace pellumo::ui;

struct ButtonOptionsTest : LayoutTest {
    // The name doubles as the normal caption, so two buttons with different names also differ in
    // their captions.
    CButtonWidget& addButton(const char* name)
    {
        auto& button = static_cast<CButtonWidget&>(*GetWidgetFromAnnot(add(name, "Button")));
        button.setMKString("CA"_atom, plain(name));
        return button;
    }
    void showOptions(std::vector<PDAnnot> widgets)
    {
        pick(std::move(widgets));
        chooseCommand("Properties");
        clickItem("Options");
    }
    static std::string captionOf(CButtonWidget& button, Atom key = "CA"_atom)
    {
        return button.getMKString(key, FormString::pdfText).toText().utf8();
    }
    // Runs inside the icon dialog. The chooser's answer must be in place before "brow" is clicked;
    // look runs between the choice and OK, while the chosen file is still on show.
    static void chooseIcon(
        const std::string& file, const std::function<void()>& look = [] {})
    {
        // Captures by copy, because the hook stays installed after this function has returned.
        person().chooseFiles = [=](const FileDialog&) {
            return std::vector<std::string>{std::filesystem::absolute(file)};
        };
        clickItem("brow");
        look();
        clickItem("OK");
    }
};

TEST_F(ButtonOptionsTest, CaptionsThatDifferStayUntilOneIsTyped)
{
    CButtonWidget &a = addButton("a"), &b = addButton("b");
    // Makes the highlight of b differ from that of a, and "stat" starts out disabled. Once both
    // are set to Push, the test can switch it to Down.
    b.setHighlightMode("O"_atom);
    showOptions({a.getAnnot(), b.getAnnot()});
    EXPECT_FALSE(findControl("stat").isEnabled());
    setItem("high", "Push");
    setItem("layo", "Icon top, label bottom");
    setItem("stat", "Down");
    // Types a backslash and an r, not a carriage return. Neither character shows up in the caption
    // read back below, which is "Pressed".
    setItem("text", "Pres\\rsed");
    setItem("stat", "Up");
    // The Up captions are still "a" and "b", so the item shows neither.
    EXPECT_EQ(valueOf("text"), "");
    inNextDialog([] { chooseIcon("resources/sample.pdf"); });
    clickItem("icon");
    // Up captions "a" and "b" are untouched, and the Down caption went to b as well: "a" + "b" +
    // "Pressed".
    EXPECT_EQ(captionOf(a) + captionOf(b) + captionOf(b, "AC"_atom), "abPressed");
    EXPECT_EQ(Cos.getObjectType(b.getIcon("I"_atom)), CosKind::stream);

    setItem("layo", "Icon only");
    EXPECT_FALSE(findControl("text").isEnabled());
    setItem("high", "None");
    // Without a highlight the Down caption is gone, while the Up caption stays although its item
    // is disabled.
    EXPECT_EQ(captionOf(a) + captionOf(b, "AC"_atom), "a");
    chooseCommand("Undo");
    // A single Undo brings the Down caption back to both buttons.
    EXPECT_EQ(captionOf(a, "AC"_atom) + captionOf(b, "AC"_atom), "PressedPressed");
    clickItem("clar");
    EXPECT_TRUE(IsNull(a.getIcon("I"_atom)));
    EXPECT_FALSE(findControl("clar").isEnabled());
}

TEST_F(ButtonOptionsTest, TheIconIsAPageOfAFileThatIsRemembered)
{
    CButtonWidget& button = addButton("a");
    button.setCaptionPosition(1);
    showOptions({button.getAnnot()});
    const std::string file = std::filesystem::path{std::getenv("XDG_CONFIG_HOME")} / "pages.pdf";
    // Crops the page to 100 by 50 before the file is saved. The preview expected below is 61 wide
    // and 31 high, which keeps that shape.
    PDModel.setCropBox(page(1).get(), {0, fixedFromInt(50), fixedFromInt(100), 0});
    pellumo::cos::saveWhole(PDModel.getCosDoc(document), file);

    inNextDialog([&] {
        chooseIcon(file, [] {
            setItem("list", "#2");
            const auto drawn = findControl("list").paint();
            ASSERT_EQ(drawn.size(), 1u);
            EXPECT_NEAR(drawn[0].rect.bottom - drawn[0].rect.top, 120, 1);
        });
    });
    clickItem("icon");
    const auto preview = findControl("samp").paint();
    ASSERT_EQ(preview.size(), 1u);
    EXPECT_EQ(preview[0].rect, (DeviceRect{2, 17, 63, 48}));

    // Nothing is chosen this time: the dialog comes up with the former file, at the page picked
    // before.
    inNextDialog([] {
        describeWindows(); // draws the list
        EXPECT_EQ(findControl("txt1").text(), u"2 of 3");
    });
    clickItem("icon");

    // Its security now forbids it, whether it is remembered or chosen.
    const CosObj icon = button.getIcon("I"_atom);
    // Rewrites the file under the same path, so the remembered path now leads to the restricted
    // file.
    ASSERT_EQ(
        std::system(
            ("qpdf --encrypt '' owner 256 --modify=none --extract=n -- --replace-input " + file)
                .c_str()),
        0);
    int alerts = 0;
    person().answerAlert = [&](const Alert&) {
        ++alerts;
        // Puts the default chooser back, so a chooser that opens after the alert isn't given the
        // same file again.
        person().chooseFiles = Person{}.chooseFiles;
        return AlertAnswer{};
    };
    inNextDialog([&] { chooseIcon(file); });
    clickItem("icon");
    EXPECT_EQ(alerts, 2);
    EXPECT_EQ(button.getIcon("I"_atom), icon);

    std::filesystem::remove(file);
    inNextDialog([] { EXPECT_FALSE(findControl("OK").isEnabled()); });
    clickItem("icon");

    setItem("layo", "Label over icon");
    pellumo::view::closeDoc(view);
    // With its document closed the tab still exists, but its sample must draw nothing.
    EXPECT_TRUE(findControl("samp").paint().empty());
}

TEST_F(ButtonOptionsTest, OtherPlugInsAskForAnIconUnderTheirOwnTitle)
{
    CosObj icon = nullptr;
    const CosDoc objects = PDModel.getCosDoc(document);
    // The script leaves without choosing, so the call returns false and the icon stays null.
    inNextDialog([] { EXPECT_EQ(findControl("brow").window()->title, u"Stamp"); });
    EXPECT_FALSE(FormsPrivate.showSelectAppearanceDialog(
        objects, &icon, nullptr, CAS::Text::fromBytes("Stamp").handle()));
    EXPECT_FALSE(icon);
    inNextDialog([] { chooseIcon("resources/sample.pdf"); });
    ASSERT_TRUE(Forms.showSelectAppearanceDialog(objects, &icon, nullptr, nullptr));
    // The icon has to belong to the document that asked for it, not to the file it was taken from.
    EXPECT_EQ(Cos.getObjectDoc(icon), objects);
}

TEST_F(ButtonOptionsTest, ALockedFileGivesAnIconForItsPassword)
{
    const pellumo::Workbench bench;
    // The source path is made absolute because the command writes locked.pdf into the folder of
    // the bench.
    bench.run("qpdf --encrypt open owner 256 -- "
        + std::filesystem::absolute("resources/letter.pdf").string() + " locked.pdf");
    pellumo::view::documentPasswordQuestion() = [](const std::string&) { return "open"; };
    CosObj icon = nullptr;
    inNextDialog([&] { chooseIcon(bench.folder / "locked.pdf"); });
    EXPECT_TRUE(
        Forms.showSelectAppearanceDialog(PDModel.getCosDoc(document), &icon, nullptr, nullptr));
    // The hook is global and would otherwise answer in later tests too.
    pellumo::view::documentPasswordQuestion() = nullptr;
}

TEST_F(ButtonOptionsTest, EachButtonKeepsThePlacementThatWasNotTouched)
{
    CButtonWidget &a = addButton("a"), &b = addButton("b");
    // 32768 + 100 = 32868, which a slider shows as 50. Writing 50 percent back would give 32768,
    // so a lost remainder is noticed.
    constexpr Fixed aboutHalf = fixedOne / 2 + 100; // between two steps of a slider
    a.setIconFit({.vertical = aboutHalf});
    b.setIconFit({.scaleWhen = "N"_atom, .vertical = 0});
    showOptions({a.getAnnot(), b.getAnnot()});
    setItem("layo", "Icon only");
    inNextDialog([] {
        setItem("hpop", "Non-proportionally");
        EXPECT_FALSE(findControl("widt").isEnabled());
        setItem("hpop", "Proportionally");
        // Moves the slider away and lets the reset bring it back to 50, where it stood for a. That
        // counts as untouched, so both buttons keep their own vertical value.
        setItem("heig", "0");
        clickItem("rese");
        setItem("widt", "100");
        EXPECT_EQ(findControl("text").text(), u"(100, 50)");
        // At 100 percent the right edges of the icon and the button meet.
        EXPECT_EQ(findControl("icon").frame.right, findControl("butt").frame.right);
        EXPECT_EQ(valueOf("icon"), "Icon");
        clickItem("OK");
    });
    clickItem("advn");
    EXPECT_EQ(a.getIconFit(), (IconFit{.horizontal = fixedOne, .vertical = aboutHalf}));
    EXPECT_EQ(
        b.getIconFit(), (IconFit{.scaleWhen = "N"_atom, .horizontal = fixedOne, .vertical = 0}));
}

}
