/*
 * Tests the font list widget in a popup of a real dialog and in a view of its own, against the
 * fonts of the system and those in a form's default resources. The fixture opens a plain document
 * and a dialog, and lets tests add fonts, intact or damaged, and read the rows. The tests then
 * compare the rows, the keys behind them and what a choice adds to the form.
 */
#include "forms/ui/kit/font_name_widget.h"

#include "forms/appearance/fonts/default_resources.h"
#include "forms/ui/kit/item_helpers.h"
#include "forms/ui/kit/views/container_views.h"
#include "forms/ui/kit/views/font_name_view.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/ui/testing.h"

#include <cstring>
#include <set>

using namespace pellumo::ui;
using testing::HasSubstr;
using Widget = CFontNameWidget;

namespace {

struct FontListTest : DialogTest {
    PDDoc document = nullptr;
    CosDoc objects = nullptr;
    DialogItem list = nullptr;

    void SetUp() override
    {
        document = PeluView.getPDFDocument(open("resources/test-forms/plain.pdf"));
        objects = PDModel.getCosDoc(document);
        defineDialog("fonts", "dialog(){ popup(identifier:'font'); }");
        const Dialog dialog
            = UITCORE.createModelessDialog(nullptr, "fonts", 0, 2, nullptr, nullptr);
        UITCORE.showDialog(dialog, true);
        list = UITCORE.getItemById(dialog, "font"_id);
    }
    // Reads on until the host has no further entry, so an empty text counts as a row while a null
    // entry ends the list.
    std::vector<std::string> rows() const
    {
        std::vector<std::string> texts;
        for (std::int32_t i = 0; const ListEntry entry = UITCORE.getListEntry(list, i); ++i)
            texts.push_back(GetEntryText(entry).utf8());
        return texts;
    }
    // A null family makes a damaged font: a Type0 whose DescendantFonts is the integer 7 where an
    // array belongs. With a family it is a TrueType font whose descriptor names that family.
    void addFont(const char* name, const char* family)
    {
        const CosObj font = GetOrCreateDictEntry(
            GetOrCreateDictEntry(GetZazoFormDefaultResources(objects), "Font"_atom),
            Core.atomFromString(name), true);
        for (const auto& [key, value] : {std::pair{"Type"_atom, "Font"}, {"BaseFont"_atom, name},
                 {"Subtype"_atom, family ? "TrueType" : "Type0"}})
            Cos.putDictEntry(font, key, Cos.newName(objects, false, Core.atomFromString(value)));
        if (family)
            Cos.putDictEntry(GetOrCreateDictEntry(font, "FontDescriptor"_atom), "FontFamily"_atom,
                NewStringObject(objects, family));
        else
            Cos.putDictEntry(font, "DescendantFonts"_atom, Cos.newInteger(objects, false, 7));
    }
};

TEST_F(FontListTest, HasTheFamiliesThatFontconfigKnows)
{
    // A set, because fc-list prints a line for each font file and a family with several styles
    // would come up repeatedly.
    std::set<std::string> families;
    std::FILE* listed = popen("fc-list -f '%{family[0]}\\n'", "r");
    for (char line[256]; std::fgets(line, sizeof line, listed);)
        families.emplace(line, std::strcspn(line, "\n"));
    ASSERT_EQ(pclose(listed), 0);
    // Guards against a listing that is nearly empty, with which the comparison would prove little.
    ASSERT_GT(families.size(), 10u);

    const CKWTFontNameWidget widget{list, Widget::withSystemFonts | Widget::byFamily, nullptr};
    EXPECT_THAT(rows(), testing::UnorderedElementsAreArray(families));
}

TEST_F(FontListTest, ListingChangesNothingAndSkipsWhatIsDamaged)
{
    constexpr auto flags = Widget::withFormFonts | Widget::withStandardFonts | Widget::byFamily
        | Widget::withUnlistedEntry;
    const PDDoc empty = CoreTool.newScratchDoc();
    CKWTFontNameWidget widget{list, flags, PDModel.getCosDoc(empty)};
    widget.selectFont("Unknown"_atom);
    EXPECT_EQ(valueOf("font"), "Unknown");
    // Neither filling the list nor selecting a font may create the form dictionary in a document
    // without one.
    EXPECT_TRUE(IsNull(GetFormDict(PDModel.getCosDoc(empty))));
    PDModel.closeDoc(empty);

    addFont("Damaged", nullptr);
    addFont("F2", "Zebra");
    addFont("F1", "Aardvark");
    addFont("F3", "Zebra");
    addFont("Helv", "Not Helvetica");
    widget.setDocumentAndRefresh(objects);
    // Two fonts of the family Zebra make one row, and the damaged one makes none. Helv doesn't
    // appear under the family it was given. The wildcard accepts whatever stands between Helvetica
    // and Symbol.
    EXPECT_THAT(rows(),
        testing::ElementsAre("Aardvark", "Zebra", "", "Courier", "Helvetica", testing::_, "Symbol",
            "Zapf Dingbats", ""));
    // By family, the key is the family's name and not F2 or F3. The empty row has no key.
    EXPECT_EQ(widget.getEntryKey(1), "Zebra"_atom);
    EXPECT_EQ(widget.getEntryKey(2), Atom::none);
}

TEST_F(FontListTest, SpecialEntriesComeAndGoAndAChosenFontJoinsTheForm)
{
    addFont("Foreign", "Foreign Family");
    const Window window = PeluView.newWindow(2, 0, nullptr);
    CAVFontNameWidget widget{CAVTableContainerView::createRoot(window, 0), 0x33000000, objects,
        nullptr, nullptr, "fnpp"_id};
    PeluView.showWindow(window);
    widget.rebuild();
    // Taken before any selection, so it is also the index at which an added row will stand.
    const std::int32_t count = widget.getEntryCount();

    widget.selectFont("Foreign"_atom);
    // Selected twice on purpose: the unlisted row must still be found right behind the original
    // ones.
    widget.selectFont("Foreign"_atom);
    EXPECT_TRUE(widget.isUnlistedEntry(count));
    widget.selectBlankEntry();
    EXPECT_EQ(valueOf("fnpp"), "(mixed)");
    EXPECT_EQ(widget.commitEntry(widget.getSelection(), objects), Atom::none);
    widget.selectFont("Nowhere"_atom);
    // A font that is neither listed nor in the form can't be selected at all.
    EXPECT_EQ(widget.getSelection(), -1);
    widget.selectFont("Courier"_atom);
    // Choosing a listed font takes the added rows away again, so the count is back at its start.
    EXPECT_EQ(widget.getEntryCount(), count);
    EXPECT_EQ(widget.commitEntry(widget.getSelection(), objects), "Cour"_atom);

    setItem("fnpp", "DejaVu Serif");
    // Needs a system that has DejaVu Serif. Committing it returns its resource name, under which
    // the form's default resources must then hold a font dictionary.
    EXPECT_EQ(widget.commitEntry(widget.getSelection(), objects), "DejaVuSerif"_atom);
    EXPECT_TRUE(IsDict(LookupDRFont(GetZazoFormDefaultResources(objects), "DejaVuSerif"_atom)));
}

}
