/*
 * Drives the palette as a user would, with clicks, keys and context menus, and checks the tiles,
 * the field's text and the window. Each test starts in a text field with the caret before a
 * character that has two variations in its font; a second field has a font without them. Tiles are
 * compared as a string of their labels, in which a star marks the selected one.
 */
#include "forms/fields/above/palette_commands.h"

#include "forms/fields/textedit/testing.h"
#include "forms/tools/authoring/properties/appearance_values.h"
#include "pellumo/api/keys.h"
#include "pellumo/ui/controls/window.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/hands.h"
#include "pellumo/ui/menus.h"

#include <gmock/gmock.h>

namespace {

using namespace pellumo::ui;
using testing::HasSubstr;
using testing::Not;

struct VariationsPaletteTest : FormFillingTest {
    void SetUp() override
    {
        showForm({{"name", "/FT /Tx"}, {"latin", "/FT /Tx"}});
        CPropUtilsAppearance::writeFont(*find("name")->getWidget(0), "NotoSansCJKjp-Regular"_atom);
        click("name");
        type(u"葛A");
        // Moves the caret in front of the first character, the one with variations.
        press(homeKey);
    }
    void TearDown() override
    {
        // Takes back the menu answer set by a test, so that it does not reach the next one.
        person() = {};
        FormFillingTest::TearDown();
    }

    // The tiles in that container, with a star behind the one that has a double frame.
    static std::string tiles(ItemId container)
    {
        std::string labels;
        for (const auto& tile : findControl("fnam").window()->root->find(container)->children) {
            const auto thick = std::ranges::count(
                tile->paint(), DeviceRect{1, 1, 63, 63}, &pellumo::graphics::DrawCall::rect);
            labels += "[" + narrow(tile->label) + (thick ? "]*" : "]");
        }
        return labels;
    }
    static void chooseInMenuOf(const char* tile, const char* item)
    {
        // The answer must be in place before the click that opens the menu.
        person().chooseInMenu = [=](Menu menu) { return findShownItem(menu, item); };
        contextClickItem(tile);
    }

    static constexpr const char *first = "U+845B U+E0100", *second = "U+845B U+E0101";
};

TEST_F(VariationsPaletteTest, ATileReplacesTheCharacterAtTheCaret)
{
    ASSERT_TRUE(CanShowVariationsPalette(view));
    chooseCommand("Forms_Variations");
    EXPECT_EQ(tiles("base"_id), "[U+845B]");
    EXPECT_EQ(tiles("list"_id), "[U+845B U+E0100][U+845B U+E0101]");
    clickItem(second);
    EXPECT_EQ(tiles("list"_id), "[U+845B U+E0100][U+845B U+E0101]*");
    pressKeyIn(first, spaceKey);
    EXPECT_EQ(tiles("list"_id), "[U+845B U+E0100]*[U+845B U+E0101]");

    // Behind the last character there is nothing to vary, yet the font still has variations, so
    // the palette asks for a character.
    press(endKey);
    EXPECT_THAT(describeWindows(), HasSubstr("Select one character"));
    click("latin");
    // The variation chosen last, by key, has replaced the earlier one and left the A alone.
    EXPECT_EQ(valueOf("name"), "葛\U000E0100A");
    EXPECT_FALSE(CanShowVariationsPalette(view));
    EXPECT_THAT(describeWindows(), HasSubstr("This font has no"));
    const DeviceRect frame = findControl("fnam").window()->frame;
    // The collapsed height, since the second field's font offers nothing.
    EXPECT_EQ(frame.bottom - frame.top, 40);
}

TEST_F(VariationsPaletteTest, FavouritesAreKeptAndTheDocumentMayCloseAtAnyTime)
{
    // The second variation is added twice and must be stored once; the plain character has no such
    // command and must not turn up.
    ShowVariationsPaletteCommand();
    for (const char* tile : {second, second, first, "U+845B"})
        chooseInMenuOf(tile, "Annots:AddFavorite");
    setItem("cate", "Favorites");
    // The container for the plain character is empty here, and the list is in key order, not in
    // the order of adding.
    EXPECT_EQ(tiles("base"_id) + tiles("list"_id), "[U+845B U+E0100][U+845B U+E0101]");
    chooseInMenuOf(first, "Annots:DeleteVariation");
    closeWindow();
    EXPECT_THAT(describeWindows(), Not(HasSubstr("Variations")));
    ShowVariationsPaletteCommand();
    // The reopened palette still shows the favourites category, now without the deleted one.
    EXPECT_EQ(tiles("list"_id), "[U+845B U+E0101]");

    clickItem(second); // after which a refresh is due
    // Destroys the palette with its refresh still pending, which its destructor has to cancel.
    pellumo::view::closeDoc(view);
    EXPECT_THAT(describeWindows(), Not(HasSubstr("Variations")));
}

}
