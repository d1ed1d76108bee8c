/*
 * Drives the parameter set dialogs, the import and export of "bps" files and the symbology lookups
 * with simulated clicks, and compares the outcome as text. The fixture starts with no stored sets,
 * answers alerts with one button while recording their messages, and gives file dialogs one fixed
 * path. Steps run inside manage, which opens the managing dialog and ends it with OK; edit opens a
 * second dialog from within those steps. What was kept is then read through a fresh CPMAPref and
 * flattened by describe.
 */
#include "forms/engine/fonts/testing.h"
#include "forms/fields/kinds/barcode/paramsets/manage_params_dialog.h"
#include "forms/fields/kinds/barcode/paramsets/number_locale.h"
#include "forms/fields/kinds/barcode/paramsets/params_editors.h"
#include "forms/fields/kinds/barcode/paramsets/pma_pref.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/values/cab_entries.h"
#include "pellumo/testing/replaced.h"
#include "pellumo/testing/workbench.h"
#include "pellumo/ui/preferences.h"
#include "pellumo/ui/testing.h"

#include <random>

using namespace pellumo::ui;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// Writes a cabinet as key=value pairs in the order ListCabEntries gives them, so a whole
// collection compares with one string. Nested cabinets recurse into braces. Quotes keep the text
// '5 ' apart from the number 5, and std::to_string gives reals six decimals, so 1234.5 reads
// 1234.500000.
std::string describe(const CAS::Cab& cabinet)
{
    std::string text;
    for (const auto& [key, type] : ListCabEntries(cabinet.handle())) {
        text += (text.empty() ? "" : " ") + key + "=";
        if (type == CabType::cabinet)
            text += "{" + describe(cabinet.getCab(key)) + "}";
        else if (type == CabType::text)
            text += "'" + cabinet.getText(key).utf8() + "'";
        else if (type == CabType::real)
            text += std::to_string(ASExtra.getCabDouble(cabinet.handle(), key.c_str(), 0));
        else if (type == CabType::boolean)
            text += cabinet.getBool(key, false) ? "true" : "false";
        else
            text += std::to_string(cabinet.getInt(key, 0));
    }
    return text;
}

class ParamSetsTest : public DialogTest {
protected:
    ParamSetsTest()
    {
        // Sets left by an earlier test would otherwise turn up in stored() and shift the numbers
        // of the new ones.
        preferences.setUserParamSets({});
        // The button is looked up when the alert comes, so the same answer serves questions and
        // plain messages alike.
        person().answerAlert = [this](const Alert& alert) {
            alerts.push_back(alert.message);
            return AlertAnswer{button};
        };
        person().chooseFiles = [this](const FileDialog&) { return std::vector{file}; };
    }

    // Alerts are cleared first, so afterwards they belong to this session alone. The steps are
    // handed over before the dialog opens, and the closing OK is what a test relies on to have its
    // changes stored.
    void manage(const std::function<void()>& steps)
    {
        alerts.clear();
        inNextDialog([&] {
            steps();
            clickItem("OK");
        });
        RunManageParamsDialog(preferences);
    }
    void edit(const char* button, const std::function<void()>& steps)
    {
        inNextDialog(steps);
        clickItem(button);
    }
    void importFile(const std::string& content)
    {
        bench.write("sets.bps", content);
        manage([] { clickItem("Import"); });
    }
    // These builders paste their arguments in unescaped, so callers write entities themselves and
    // can also produce broken XML on purpose.
    static std::string listOf(const std::string& sets, const std::string& attributes = "")
    {
        return "<barcodeParameterList " + attributes + ">" + sets + "</barcodeParameterList>";
    }
    static std::string setOf(
        const std::string& name, const std::string& symbology, const std::string& inside = "")
    {
        return "<barcodeParameters name='" + name + "' symbology='" + symbology + "'>" + inside
            + "</barcodeParameters>";
    }
    static std::string parameter(const std::string& name, const std::string& value)
    {
        return "<parameter name='" + name + "' value='" + value + "'/>";
    }
    static std::string stored() { return describe(CPMAPref{}.getUserParamSets()); }

    pellumo::Workbench bench;
    std::string file = bench.folder / "sets.bps";
    CPMAPref preferences;
    std::vector<std::string> alerts;
    std::int32_t button = 1;
};

}

TEST_F(ParamSetsTest, BuiltInSetsAreFoundAndDescribed)
{
    CAS::Cab set;
    // The document scanner set exists for PDF417 but not for QR Code, so name and symbology have
    // to match together.
    EXPECT_FALSE(CSymbologyDispatcher::applyReservedDefaults(
        "QRCode"_atom, IDS_BARCODE_DCND_DOCSCANNER, set));
    // The lower-case atom still finds the PDF417 row, because names are folded before they are
    // compared.
    EXPECT_TRUE(
        CSymbologyDispatcher::applyReservedDefaults("pdf417"_atom, IDS_BARCODE_DCND_HANDHELD, set));
    EXPECT_EQ(describe(set), "XSymWidth=4 XSymHeight=12 ECC=5");
    EXPECT_THROW(CSymbologyDispatcher::resolveSymbology("DataGlyph"_atom),
        CSymbologyDispatcher::UnknownSymbologyException);

    // Shows one set under different symbologies and page units; the set holds width 4, height 12
    // and level 5.
    const auto rowsOf = [&](Atom symbology, int unit) {
        PeluView.setAppPref(39, unit);
        std::vector<ParamRow> rows;
        CSymbologyDispatcher::describeParams(symbology, set, rows);
        std::string values;
        for (const ParamRow& row : rows)
            values += row.value.utf8() + "|";
        return values;
    };
    // 4/300 inch is 0.0133 in, and the ratio is 12 / 4 = 3.
    EXPECT_EQ(rowsOf("PDF417"_atom, 1), "0.0133 in|3|5|");
    // 4 * 25.4 / 300 gives 0.339 mm. Level 5 lies past the QR Code letters, so a message takes the
    // place of a letter.
    EXPECT_EQ(rowsOf("QRCode"_atom, 2), "0.339 mm|Unknown level|");
    // 4 * 72 / 300 gives 0.96 pt; Data Matrix has no further rows.
    EXPECT_EQ(rowsOf("DataMatrix"_atom, 0), "0.96 pt|");
}

TEST_F(ParamSetsTest, CustomDialogsBringValuesIntoBounds)
{
    struct Case {
        Atom symbology;
        int width, height, level;
        const char* saved;
    };
    // Opening and confirming a dialog is enough to correct a set. For PDF417, 20 by 100 becomes
    // width 12, ratio 100 / 12 = 8 is cut to 4, and the height is saved as 48. QR Code level 9 has
    // no entry and falls back to the first. Keys that a symbology doesn't edit, such as the height
    // of 1, pass through unchanged.
    for (const Case& each : std::initializer_list<Case>{
             {"PDF417"_atom, 0, 0, -1, "XSymWidth=3 XSymHeight=6 ECC=4"},
             {"PDF417"_atom, 20, 100, 12, "XSymWidth=12 XSymHeight=48 ECC=8"},
             {"PDF417"_atom, 4, 10, 0, "XSymWidth=4 XSymHeight=8 ECC=0"},
             {"QRCode"_atom, 1, 1, 2, "XSymWidth=2 XSymHeight=1 ECC=2"},
             {"QRCode"_atom, 5, 1, 9, "XSymWidth=5 XSymHeight=1 ECC=0"},
             {"DataMatrix"_atom, 13, 1, 9, "XSymWidth=12 XSymHeight=1 ECC=9"},
         }) {
        CAS::Cab set;
        set.putInt("XSymWidth", each.width);
        set.putInt("XSymHeight", each.height);
        set.putInt("ECC", each.level);
        const auto dialog = CSymbologyDispatcher::createCustomParamsDialog(each.symbology, set);
        inNextDialog([] { clickItem("OK"); });
        EXPECT_EQ(dialog->runModal(), okItemId);
        EXPECT_EQ(describe(dialog->getParams()), each.saved);
    }
}

TEST_F(ParamSetsTest, SetsAreCopiedEditedAndDeleted)
{
    manage([&] {
        setItem("lst1", "Document Scanner");
        // Built-in sets can't be deleted; a refusal is a message that isn't empty.
        EXPECT_NE(refusalOf([] { clickItem("Delete"); }), "");
        edit("New", [&] {
            EXPECT_EQ(valueOf("name"), "Copy of Document Scanner");
            // A name may be neither empty nor that of a built-in set.
            for (const char* refused : {"", "Fax Server"}) {
                setItem("name", refused);
                EXPECT_NE(refusalOf([] { clickItem("OK"); }), "");
            }
            setItem("name", "Mine");
            setItem("desc", "");
            // Changing the symbology brings up the QR Code items, with the level at its first
            // letter.
            setItem("symb", "QR Code");
            EXPECT_EQ(valueOf("qecc"), "L");
            setItem("qecc", "H");
            clickItem("OK");
        });
        edit("New", [] { clickItem("OK"); });
    });
    // The emptied description isn't stored, and neither is a height for QR Code. The second set
    // holds the editor's defaults: width 3, ratio 2 and level 4.
    EXPECT_EQ(stored(),
        "0={Name='Mine' Symbology='QRCode' XSymWidth=4 ECC=3} "
        "1={Name='Untitled' Symbology='PDF417' XSymWidth=3 XSymHeight=6 ECC=4}");

    manage([&] {
        setItem("lst1", "Mine");
        edit("Edit", [] {
            setItem("qecc", "M");
            clickItem("OK");
        });
    });
    // Saving under its own name still asks before replacing. The set keeps its number 0, with M
    // stored as level 1.
    EXPECT_THAT(alerts, ElementsAre(HasSubstr("for QR Code with the name \"Mine\"")));
    EXPECT_THAT(stored(), HasSubstr("0={Name='Mine' Symbology='QRCode' XSymWidth=4 ECC=1}"));

    manage([] {
        setItem("lst1", "Mine");
        // Adds a second entry to the selection, so one click deletes both sets.
        setItem("lst1:Untitled", "on");
        clickItem("Delete");
    });
    EXPECT_EQ(stored(), "");
}

TEST_F(ParamSetsTest, SetsComeBackFromTheirFileInAnotherLocale)
{
    // Covers how values get their types: "-1234567" becomes an integer, "1234.5" a real, and "5 "
    // stays text because of its trailing blank. The description loses its outer blanks, the
    // symbology takes its registered spelling, and the parameters Name and PMA_Reserved are
    // dropped.
    importFile(listOf(setOf("A &amp; &quot;ë&quot;&#10;", "qrcode",
        "<description> two\nlines &lt; </description>" + parameter("Big", "-1234567")
            + parameter("Real", "1234.5") + parameter("Text", "5 ") + parameter("Name", "other")
            + parameter("PMA_Reserved", "true"))));
    const std::string expected
        = "0={Name='A & \"ë\"\n' Symbology='QRCode' Description='two\nlines <' "
          "Big=-1234567 Real=1234.500000 Text='5 '}";
    // Goes through the saved preferences, so the line break and the non-ASCII letters must survive
    // there too.
    savePreferences();
    reloadPreferences();
    EXPECT_EQ(stored(), expected);

    const auto exportMine = [] {
        setItem("lst1", "#8");
        clickItem("Export");
    };
    {
        // The German locale lasts until the end of this block. The import below therefore runs in
        // the host's own locale and has to go by the one named in the file.
        const pellumo::Replaced german{PeluView.getLocaleName,
            [](LocaleQuery* query) { return std::strcpy(query->name, "de_DE") != nullptr; }};
        manage(exportMine);
    }
    EXPECT_THAT(alerts, ElementsAre(HasSubstr("have been saved")));
    outputOf("xmllint " + file);
    // Grouping dots and decimal commas follow de_DE, and the real is written with twelve
    // significant digits. The tabs and line breaks around the description come from the writer, as
    // does the blank last line.
    EXPECT_EQ(contentOf(file), R"(<?xml version="1.0" encoding="UTF-8"?>
<barcodeParameterList version="1.0" locale="de_DE">
	<barcodeParameters name="A &amp; &quot;ë&quot;&#10;" symbology="QRCode">
		<description>
			two
lines &lt;
		</description>
		<parameter name="Big" value="-1.234.567"/>
		<parameter name="Real" value="1.234,50000000"/>
		<parameter name="Text" value="5 "/>
	</barcodeParameters>
</barcodeParameterList>

)");
    importFile(contentOf(file));
    // The set is already there, so the import asks first; the answer replaces it with an equal
    // one.
    EXPECT_THAT(alerts, ElementsAre(HasSubstr("replace it")));
    EXPECT_EQ(stored(), expected);

    const std::string before = contentOf(file);
    // A write that reports 0 bytes makes the export fail. The earlier file must stay whole, since
    // the draft takes its place only on commit.
    const pellumo::Replaced fullDisk{PeluSupport.writeFile, [](auto...) { return 0U; }};
    manage(exportMine);
    EXPECT_THAT(alerts, ElementsAre(HasSubstr("unexpected error")));
    EXPECT_EQ(contentOf(file), before);
}

TEST_F(ParamSetsTest, NumbersAreReadAsTheirLocaleWritesThem)
{
    for (const char* name : {"C", "en_US.UTF-8", "de_CH", "fr_FR", "ar_EG", "zh_CN"}) {
        const NumberLocale locale = NumberLocale::named(name).value();
        for (const double number : {2.5, -1234567.25, 1e11, 1.5e-9, 2.5e40}) {
            // Twelve digits are enough to hold each of these numbers exactly as given, so reading
            // them back gives the same double. None is an int32: 1e11 and 2.5e40 are too large,
            // the others have a fraction.
            const std::string text = locale.formatSignificant(number, 12);
            EXPECT_EQ(locale.parseReal(text), number) << text;
            EXPECT_FALSE(locale.parseInteger(text)) << text;
        }
        // A leading blank is accepted, and the smallest int32 is read without overflow.
        EXPECT_EQ(locale.parseInteger(" " + locale.format(INT32_MIN)), INT32_MIN);
    }
    // In de_DE the dot groups thousands, so "2.5" is a misplaced group and not two and a half.
    for (const char* text : {"", "2.5", "1.23.4", "nan", "--1", "1e", "e5"})
        EXPECT_FALSE(NumberLocale::named("de_DE")->parseReal(text)) << text;
}

TEST_F(ParamSetsTest, ABadFileGivesOneAlertAndChangesNoSet)
{
    const std::string good = setOf("Good", "PDF417");
    std::string many, manySets;
    // One set more than maxSets allows, and below, more elements than maxElements.
    for (int i = 0; i < 501; ++i)
        manySets += good;
    for (int i = 0; i < 11'000; ++i)
        many += "<a/>";
    // Each of these files begins with a good set, except the empty one, yet nothing may be stored.
    const auto refuses = [&](const char* reason, const std::string& content) {
        importFile(content);
        EXPECT_THAT(alerts, ElementsAre(AllOf(HasSubstr("unexpected error"), HasSubstr(reason))))
            << content.substr(0, 200);
        EXPECT_EQ(stored(), "");
    };
    for (const std::string& content : {std::string{}, listOf(good) + "<",
             listOf(good + setOf("x", "PDF417", parameter("a-b", "1")))})
        refuses("damaged", content);
    refuses("too large", listOf(good + many));
    refuses("too large", listOf(manySets));
    refuses("newer program", listOf(good, "version='2.0'"));
    refuses("newer program",
        listOf(good + "<a><barcodeParameterList><b/></barcodeParameterList></a>", "version=''"));
    refuses("language", listOf(good, "locale='xx_XX'"));
    refuses("\"DataGlyph\"", listOf(good + setOf("x", "DataGlyph")));
    refuses("\"\"", listOf(good + "<barcodeParameters name='x'/>"));
    // Sets count only inside a list that is the root, so this file is read without complaint and
    // gives nothing.
    importFile("<other>" + good + listOf("") + good + "</other>");
    EXPECT_THAT(alerts, IsEmpty());
    EXPECT_EQ(stored(), "");

    // A clash with a built-in name ends the import differently from a damaged file: the set before
    // it is kept, and the one after it isn't read in.
    importFile(listOf(good + setOf("Fax Server", "pdf417") + setOf("Late", "PDF417")));
    EXPECT_THAT(alerts, ElementsAre(HasSubstr("built-in")));
    EXPECT_EQ(stored(), "0={Name='Good' Symbology='PDF417'}");
}

TEST_F(ParamSetsTest, DamagedFilesLeaveTheListUsable)
{
    const std::string whole = listOf(setOf("a", "QRCode",
                                         "<description>d</description>" + parameter("ECC", "2,000")
                                             + parameter("XSymWidth", "1.5e3")),
        "version='1.0' locale='en_US'");
    // The default seed makes the generator give the same numbers in each run.
    std::minstd_rand random;
    manage([&] {
        for (int round = 0; round < 500; ++round) {
            // Each round replaces up to two bytes of the sound file, in odd rounds with a piece of
            // the file of up to 29 bytes, otherwise with one arbitrary byte.
            std::string content = whole;
            content.replace(random() % whole.size(), random() % 3,
                round % 2 ? whole.substr(random() % whole.size(), random() % 30)
                          : std::string(1, static_cast<char>(random())));
            bench.write("sets.bps", content);
            const std::string before = stored();
            // All rounds share one dialog, so manage doesn't clear the alerts between them.
            alerts.clear();
            clickItem("Import");
            ASSERT_LE(alerts.size(), 1U) << content;
            // An import that reports an unexpected error must have left the stored sets as they
            // were; other alerts may go with a change.
            ASSERT_TRUE(
                alerts.empty() || !alerts[0].starts_with("An unexpected") || stored() == before)
                << content;
        }
    });
}
