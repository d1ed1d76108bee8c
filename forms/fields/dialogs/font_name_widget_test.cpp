/*
 * Checks the font list in both of its controls, a dialog pop-up and a pop-up view, against
 * installed fonts and fonts written into a form. The fixture opens a document and a dialog with an
 * empty pop-up; each test then builds a widget of its own with the flags it needs. The later tests
 * also commit a chosen font and look for it in the form's resources or in a saved file.
 */
#include "forms/fields/dialogs/font_name_widget.h"

#include "forms/engine/fonts/testing.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/dialogs/font_name_view.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/dialogkit/views/container_views.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/ui/testing.h"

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
    std::vector<std::string> rows() const
    {
        std::vector<std::string> texts;
        // The loop ends at the first index that has no entry.
        for (std::int32_t i = 0; const ListEntry entry = UITCORE.getListEntry(list, i); ++i)
            texts.push_back(GetEntryText(entry).utf8());
        return texts;
    }
    // With a family it writes a TrueType font that has a descriptor. Without one it writes a Type0
    // font whose DescendantFonts is a number where PDF wants an array, which makes it a damaged
    // font.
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
    // fc-list prints a line for each face, so the set folds the faces of a family into one name.
    // The size check keeps an empty or failed listing from passing as a match.
    std::set<std::string> families;
    std::istringstream listed{outputOf("fc-list -f '%{family[0]}\\n'")};
    for (std::string line; std::getline(listed, line);)
        families.insert(line);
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
    // The scratch document has no form, so the name can only come from the key, which a family
    // list allows.
    widget.selectFont("Unknown"_atom);
    EXPECT_EQ(valueOf("font"), "Unknown");
    EXPECT_TRUE(IsNull(GetFormDict(PDModel.getCosDoc(empty))));
    PDModel.closeDoc(empty);

    addFont("Damaged", nullptr);
    addFont("F2", "Zebra");
    addFont("F1", "Aardvark");
    addFont("F3", "Zebra");
    addFont("Helv", "Not Helvetica");
    // The widget still refers to the closed document until this call. Of the five fonts two rows
    // remain: F2 and F3 share Zebra, Damaged is skipped, and Helv is a standard alias. The refill
    // also drops the Unknown row.
    widget.setDocumentAndRefresh(objects);
    EXPECT_THAT(rows(),
        testing::ElementsAre("Aardvark", "Zebra", "", "Courier", "Helvetica", testing::_, "Symbol",
            "Zapf Dingbats", ""));
    EXPECT_EQ(widget.getEntryKey(1), "Zebra"_atom);
    EXPECT_EQ(widget.getEntryKey(2), Atom::none);
}

TEST_F(FontListTest, SpecialEntriesComeAndGoAndAChosenFontJoinsTheForm)
{
    addFont("Foreign", "Foreign Family");
    const Window window = PeluView.newWindow(2, 0, nullptr);
    // The flags are the standard and system groups with the blank and unlisted rows. Form fonts
    // are not asked for, so Foreign can only appear as an unlisted row.
    CAVFontNameWidget widget{CAVTableContainerView::createRoot(window, 0), 0x33000000, objects,
        nullptr, nullptr, "fnpp"_id};
    PeluView.showWindow(window);
    widget.rebuild();
    const std::int32_t count = widget.getEntryCount();

    // The second call must not add another row; the unlisted one stays at index count, right after
    // the regular rows.
    widget.selectFont("Foreign"_atom);
    widget.selectFont("Foreign"_atom);
    EXPECT_TRUE(widget.isUnlistedEntry(count));
    widget.selectBlankEntry();
    EXPECT_EQ(valueOf("fnpp"), "(mixed)");
    EXPECT_EQ(widget.commitEntry(widget.getSelection(), objects), Atom::none);
    // This font is in no group and not in the resources, and the list is not by family, so nothing
    // is selected.
    widget.selectFont("Nowhere"_atom);
    EXPECT_EQ(widget.getSelection(), -1);
    widget.selectFont("Courier"_atom);
    // Both special rows are gone again, so the count is back where it began.
    EXPECT_EQ(widget.getEntryCount(), count);
    EXPECT_EQ(widget.commitEntry(widget.getSelection(), objects), "Cour"_atom);

    setItem("fnpp", "DejaVu Serif");
    EXPECT_EQ(widget.commitEntry(widget.getSelection(), objects), "DejaVuSerif"_atom);
    EXPECT_TRUE(IsDict(LookupDRFont(GetZazoFormDefaultResources(objects), "DejaVuSerif"_atom)));
}

TEST_F(FontListTest, AFontThatIsChosenForAFieldIsInTheSavedFile)
{
    CKWTFontNameWidget widget{list, Widget::withStandardFonts | Widget::withSystemFonts, objects};
    CPDField* field = FindFieldByName(GetAllFields(document, true), FormString::plain("first"));
    ASSERT_TRUE(field);
    field->setValueFromText(CAS::Text::fromBytes("Jane").handle());
    // The process id keeps test runs that overlap from writing to the same file.
    const std::string file = std::filesystem::temp_directory_path()
        / ("chosen-font-" + std::to_string(getpid()) + ".pdf");
    // Courier is expected as a plain Type 1 font, while the two installed fonts must be TrueType
    // and embedded, which is the yes that pdffonts prints.
    for (const auto& [name, expected] : {std::pair{"Courier", "\nCourier +Type 1 "},
             {"DejaVu Serif", "DejaVuSerif +TrueType +[A-Za-z]+ +yes"},
             {"Liberation Mono Bold", "LiberationMono-Bold +TrueType +[A-Za-z]+ +yes"}}) {
        setItem("font", name);
        const Atom key = widget.commitEntry(widget.getSelection(), objects);
        // The committed key names the font resource, so commitEntry has to run before the widget
        // is given its attributes.
        field->getWidget(0)->setTextAttributes(
            {.font = MapFontAliasToBaseName(key), .fontResource = key},
            maskFont | maskFontResource);
        field->getWidget(0)->regenerateAppearance();
        SaveParams params;
        params.flags = SaveParams::full;
        params.path = PeluSupport.createPath(nullptr, "POSIXPath"_atom, file.c_str(), nullptr);
        PDModel.saveWithParams(document, &params);
        PeluSupport.releasePath(nullptr, params.path);
        EXPECT_THAT(outputOf("pdffonts " + file), testing::ContainsRegex(expected));
    }
    std::filesystem::remove(file);
}

}
