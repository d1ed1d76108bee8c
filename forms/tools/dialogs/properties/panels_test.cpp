/*
 * Checks the General, Appearance and Position tabs through the dialog, along with the names of
 * service fields and the lists of digit sets. Tests open a form, select fields, change items and
 * compare both the dialog and the PDF entries, often after undo as well. An item that shown puts
 * in parentheses is disabled, though the list entry (mixed) has parentheses of its own.
 * Preferences changed along the way are put back by the test itself.
 */
#include "forms/tools/dialogs/properties/testing.h"

#include "forms/tools/dialogs/properties/service_names.h"
#include "forms/util/strings/digit_sets.h"

using namespace pellumo::ui;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

TEST_F(PropertiesTest, LookingAtEveryTabOfEveryFieldChangesNothing)
{
    for (const char* file :
        {"../sample.pdf", "reportlab.pdf", "reportlab-buttons.pdf", "libreoffice.pdf",
            "scripted/hyperref.pdf", "scripted/scribus.pdf", "scripted/pdfkit.pdf"}) {
        openForm(file);
        std::vector<PDAnnot> widgets;
        GetAllFields(document, true)->forEachField(true, [&](CPDField* field) {
            field->forEachWidget([&](CWidget& each) { widgets.push_back(each.getAnnot()); });
            return true;
        });
        // Opening the whole selection comes before markUnmodified, so the loop below measures what
        // looking at single widgets does.
        openTabOn("General", widgets);
        markUnmodified();
        for (const PDAnnot widget : widgets) {
            openTabOn("General", {widget});
            for (const auto& tab : findControl("General").parent->children)
                if (tab->visible) {
                    // The tab is both opened and described, so loading its items and reading them
                    // back are covered.
                    tab->click();
                    describeWindows();
                    ASSERT_FALSE(isModified()) << file << " " << narrow(tab->label);
                }
        }
        EXPECT_FALSE(undo()) << file;
    }
    EXPECT_THAT(alerts, ElementsAre());
}

TEST_F(PropertiesTest, OfFieldsThatDifferOnlyWhatIsTouchedIsWrittenAndAsOneStep)
{
    showForm({textField("a", "/Ff 1 /MK <</R 45>>"), textField("b", "/F 6 /Ff 2")});
    openTab("General", {"a", "b"});
    // The name is disabled because two fields cannot share one edit of it; visibility and rotation
    // are enabled and show their mixed entry.
    EXPECT_EQ(shown({"name", "vsbl", "rota", "read", "reqd"}), "()|(mixed)|(mixed)|mixed|mixed");
    set({{"vsbl", "(mixed)"}});
    // Choosing the mixed entry itself writes nothing, so there is no step to undo.
    EXPECT_FALSE(undo());
    set({{"vsbl", "Hidden but Printable"}, {"read", "on"}});
    const auto state = [&] {
        return entry("a", {"F"}) + " " + entry("b", {"F"}) + " " + entry("a", {"Ff"}) + " "
            + entry("b", {"Ff"}) + " " + entry("a", {"MK", "R"});
    };
    // 36 is 4 (print) plus 32 (no view). Read-only adds 1, so b goes from 2 to 3 and keeps its
    // required flag, and the angle 45 is untouched.
    EXPECT_EQ(state(), "36 36 1 3 45");
    EXPECT_TRUE(undo() && undo());
    EXPECT_EQ(state(), "4 6 1 2 45");
    EXPECT_EQ(shown({"vsbl", "read"}), "(mixed)|mixed");
    EXPECT_TRUE(redo());
    // One redo brings back the visibility of both fields but not read-only: each changed item is a
    // step of its own.
    EXPECT_EQ(state(), "36 36 1 2 45");

    openTab("General", {"a"});
    // An angle of 45 has no entry to show, so the item stays blank.
    EXPECT_EQ(shown({"rota"}), "");
}

TEST_F(PropertiesTest, ANameIsTakenUnlessAnotherTypeHasIt)
{
    showForm({textField("a", "/V (kept)"), widget("box", "/FT /Btn")});
    openTab("General", {"a"});
    set({{"name", "box"}});
    EXPECT_THAT(alerts, ElementsAre(HasSubstr("another type")));
    EXPECT_EQ(shown({"name"}), "a");
    set({{"name", " .größe.x "}, {"ttip", "Ваше имя"}});
    // The outer blanks and the leading dot are dropped, while the dot inside stays, as it
    // separates the levels of a field name.
    EXPECT_EQ(shown({"name"}), "größe.x");
    EXPECT_EQ(valueOf("größe.x"), "kept");
    EXPECT_EQ(utf8(find("größe.x")->getTooltip(FormString::utf16)), "Ваше имя");
    EXPECT_TRUE(undo() && undo());
    EXPECT_EQ(shown({"name", "ttip"}), "a|");
}

TEST_F(PropertiesTest, AServiceFormKeepsRoleAndKindInTheName)
{
    showForm({textField("due_date_sv_prefill_signatureblock")});
    // Has to be in the form dictionary before the tab is opened, so that the panel finds it on
    // loading.
    Cos.putDictEntry(
        GetAllFields(document, true)->getFormDict(), "ZRVK_Sivorn"_atom, parse("<<>>"));
    openTab("General", {"due_date_sv_prefill_signatureblock"});
    EXPECT_EQ(shown({"name", "fldt", "role", "vsbl"}),
        "due_date|Signature Block|Prefilled by Sender|(Visible)");
    // Each row starts from the name the row before it left. Base name, role and kind are joined in
    // that order: Plain Text adds no kind, and Anyone takes the role away together with its _sv_.
    for (const auto& [item, value, name] : std::initializer_list<std::array<const char*, 3>>{
             {"name", "x", "x_sv_prefill_signatureblock"},
             {"role", "Signer 1", "x_sv_signer1_signatureblock"},
             {"fldt", "Signature", "x_sv_signer1_signature"},
             {"role", "Prefilled by Sender", "x_sv_prefill_signature"},
             {"fldt", "Plain Text", "x_sv_prefill"},
             {"role", "Anyone", "x"},
         }) {
        set({{item, value}});
        EXPECT_TRUE(find(name)) << name;
    }
    EXPECT_EQ(FindSivornWidgetLabel(CAS::Text::fromBytes("due_date")).utf8(), "");
    EXPECT_EQ(GetSivornTypeToken("ZqName"_atom).utf8(), "_fullname");
}

TEST_F(PropertiesTest, ADigitSetMayBeginWithAMark)
{
    DigitSetList sets = ListDigitSets(u'\u0660');
    // U+206F is an invisible format character, so the zero of this set, U+0660, is its second
    // character.
    sets.emplace_back().setFromUnicode(u"\u206F\u0660\u0661");
    EXPECT_EQ(sets.front().utf8(), "0123456789");
    EXPECT_EQ(FindDigitSet(sets, u'\u0660'), 1);
    EXPECT_EQ(GetDigitSetZero(sets, 2), u'0');
}

TEST_F(PropertiesTest, AppearanceIsWrittenAPartAtATime)
{
    showForm({textField("a", "/BS <</S /D /W 2>> /Q 7"), textField("b", "/DA (/Cour 11 Tf 0 g)")});
    openTab("Appearance", {"a", "b"});
    // Double parentheses mean a mixed entry in a disabled item: the width opens up once there is a
    // border colour.
    EXPECT_EQ(shown({"brdr", "wdth", "size"}), "none|((mixed))|(mixed)");
    set({{"brdr", "#ff0000"}, {"wdth", "Thick"}, {"size", "abc"}});
    EXPECT_EQ(shown({"brdr", "wdth", "styl", "size"}), "#ff0000|Thick|(mixed)|(mixed)");
    // Thick is stored as 3 and red as 1 0 0, while a keeps its dashed style. The size abc was
    // dropped.
    EXPECT_EQ(
        entry("a", {"BS", "S"}) + entry("b", {"BS", "W"}) + entry("b", {"MK", "BC"}), "/D3[1 0 0]");
    // 500 and 1 are brought to the nearest size allowed, 300 and 2; Auto and a fraction are taken
    // as typed.
    for (const auto& [typed, taken] :
        {Step{"500", "300"}, {"1", "2"}, {"Auto", "Auto"}, {"7.5", "7.5"}}) {
        set({{"size", typed}});
        EXPECT_EQ(shown({"size"}), taken);
    }
    EXPECT_THAT(entry("b", {"DA"}), HasSubstr("/Cour 7.5 Tf"));
    set({{"font", "Times Bold"}, {"text", "#0000ff"}});
    EXPECT_THAT(
        entry("a", {"DA"}), testing::AllOf(HasSubstr("/TiBo 7.5 Tf"), HasSubstr("0 0 1 rg")));
    // Takes back the colour and the font, which leaves the size of 7.5 from the step before.
    EXPECT_TRUE(undo() && undo());
    EXPECT_THAT(entry("b", {"DA"}), HasSubstr("/Cour 7.5 Tf"));
}

TEST_F(PropertiesTest, AppearanceOffersWhatTheFieldsCanHave)
{
    showForm({widget("box", "/FT /Btn"), widget("sig", "/FT /Sig"),
        textField("red",
            actions({{"K", "AFNumber_Keystroke(2, 0, 1, 0, '', true)"},
                {"F", "AFNumber_Format(2, 0, 1, 0, '', true)"}}))});
    // Opens the tab anew on each call, so preferences set before it take effect. The tuple is
    // font, size and text colour.
    const auto enabled = [&](const char* name) {
        openTab("Appearance", {name});
        return std::tuple{findControl("font").isEnabled(), findControl("size").isEnabled(),
            findControl("text").isEnabled()};
    };
    EXPECT_EQ(enabled("box"), std::tuple(false, true, true));
    EXPECT_EQ(enabled("sig"), std::tuple(true, false, true));
    PeluViewUserInterface.setBoolPref("Intl", "RTLUI", true);
    EXPECT_EQ(enabled("red"), std::tuple(true, true, false));
    set({{"prtl", "on"}});
    // Right-to-left also aligns the text to the right, which is 2 in Q.
    EXPECT_EQ(shown({"pltr", "prtl"}) + entry("red", {"Q"}), "off|on2");
    PeluViewUserInterface.setBoolPref("Intl", "RTLUI", false);

    EXPECT_THAT(describeWindows(), testing::Not(HasSubstr("digi\t")));
    PeluViewUserInterface.setBoolPref("Intl", "DigitsUI", true);
    enabled("box");
    EXPECT_THAT(describeWindows(), testing::Not(HasSubstr("digi\t")));
    enabled("red");
    EXPECT_EQ(shown({"digi"}), "0123456789");
    PeluViewUserInterface.setBoolPref("Intl", "DigitsUI", false);

    set({{"lock", "on"}});
    EXPECT_FALSE(findControl("font").isEnabled());
    set({{"lock", "off"}});
    // Unlocking gives back the font but not the text colour, which was disabled for this field
    // before the lock.
    EXPECT_TRUE(findControl("font").isEnabled() && !findControl("text").isEnabled());
}

TEST_F(PropertiesTest, PositionsHoldOnAPageThatBeginsBelowZero)
{
    showForm({textField("a", "/Rect [10 20 110 40]"), textField("b", "/Rect [30 50 60 90]")});
    // With this box the origin lies inside the page, so negative coordinates are valid positions.
    Cos.putDictEntry(Cos.getDictEntry(find("a")->getDict(), "P"_atom), "MediaBox"_atom,
        parse("[-100 -100 300 300]"));
    const auto rects = [&] { return entry("a", {"Rect"}) + entry("b", {"Rect"}); };
    openTab("Position", {"a", "b"});
    set({{"unit", "Points"}});
    EXPECT_EQ(shown({"plef", "widt"}), "|");
    set({{"hwlk", "on"}, {"prig", "0"}, {"pbot", "-50"}});
    // With hwlk on, setting an edge moves the whole rectangle: a stays 100 by 20 and b 30 by 40.
    EXPECT_EQ(rects(), "[-100 -50 0 -30][-30 -50 0 -10]");
    EXPECT_EQ(shown({"prig", "widt"}), "0 pt|()");
    set({{"hwlk", "off"}, {"heig", "1 in"}, {"plef", "none"}});
    // An inch is 72 points, so both tops are at -50 + 72 = 22. The entry none is no length and
    // changes nothing.
    EXPECT_EQ(rects(), "[-100 -50 0 22][-30 -50 0 22]");
    EXPECT_TRUE(undo());
    EXPECT_EQ(rects(), "[-100 -50 0 -30][-30 -50 0 -10]");

    openTab("Position", {"b"});
    set({{"widt", "1000"}, {"unit", "Inches"}, {"ptop", "2"}});
    // From -30 a width of 1000 would end at 970, so it stops at the page edge of 300. Two inches
    // put the top at 144, and the bottom stays because hwlk is off.
    EXPECT_EQ(entry("b", {"Rect"}), "[-30 -50 300 144]");
}

}
