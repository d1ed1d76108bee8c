/*
 * Checks that undo and redo of changes made in the properties dialog restore a form exactly.
 * describeForm turns the form into a sorted set of lines and differences compares such a set with
 * the present form, so a test takes a description before and after a change and expects the
 * fitting one back. Some tests make chosen changes to shared dictionaries, refused values and
 * radio buttons. The last one makes random changes with changeSomething in a number of sample
 * files.
 */
#include "forms/tools/dialogs/properties/testing.h"

#include "forms/fields/above/scripts.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "pellumo/ui/controls/list.h"

#include <random>

using namespace pellumo::ui;

namespace {

class PropertiesUndoTest : public PropertiesTest {
protected:
    std::vector<PDAnnot> allWidgets()
    {
        std::vector<PDAnnot> all;
        GetAllFields(document, true)->forEachField(true, [&](CPDField* field) {
            field->forEachWidget([&](CWidget& each) { all.push_back(each.getAnnot()); });
            return true;
        });
        return all;
    }

    // A line for each setting of each widget.
    std::set<std::string> describeForm()
    {
        std::set<std::string> lines;
        for (const PDAnnot annotation : allWidgets()) {
            CWidget& widget = *GetWidgetFromAnnot(annotation);
            CPDField& field = *widget.getField();
            const std::string name = utf8(field.getFullName());
            auto* button = dynamic_cast<CChkBxBasedWidget*>(&widget);
            // Buttons go by their index within the field, so a button that comes back in another
            // place shows up as a difference. Other widgets go by their id.
            const std::string place
                = name + '#' + std::to_string(button ? widget.getIndex() : widget.getWidgetId());
            const auto add = [&](const std::string& key, const std::string& value) {
                lines.insert(place + ' ' + key + ' ' + value);
            };
            const auto addEntries = [&](CosObj owner, std::initializer_list<const char*> keys) {
                for (const char* key : keys)
                    add(key, pellumo::cos::text(Cos.getDictEntry(owner, pellumo::cos::key(key))));
            };
            addEntries(widget.getAnnotDict(), {"BS", "Border", "MK"});
            addEntries(field.getDict(), {"I", "Lock", "MaxLen"});
            add("DA", pellumo::cos::text(widget.getDAEntry()));
            std::string value = utf8(field.getValueKey(FormString::utf16));
            // "a\r\nb" and "a\rb" thus count as the same value.
            std::erase(value, '\n'); // of a line's end, which is tidied up
            add("value", value);
            add("default", utf8(field.getDVText(FormString::utf16)));
            add("tooltip", utf8(field.getTooltip(FormString::utf16)));
            const FixedRect rect = PDModel.getAnnotRect(annotation);
            add("numbers",
                testing::PrintToString(std::tuple{field.getFlags(), widget.getAnnotFlags(),
                    widget.getAlignment(), rect.left, rect.top, rect.right, rect.bottom}));
            for (const char* trigger : {"K", "F", "V", "C"})
                add(trigger, script(name, trigger));
            // Buttons are described by export value and state instead of Opt, so an Opt that is
            // written differently but means the same for them is no difference.
            if (!button)
                addEntries(field.getDict(), {"Opt"});
            else
                add("state",
                    testing::PrintToString(std::tuple{utf8(button->getExportValue()),
                        IsWidgetStateCurrentValue(*button), IsWidgetStateDefaultValue(*button),
                        button->getAppearanceState() == button->getOnState()}));
        }
        return lines;
    }

    std::string differences(const std::set<std::string>& wanted)
    {
        const std::set<std::string> present = describeForm();
        std::ostringstream lines;
        // Both ranges must be sorted, which std::set sees to. A changed setting gives two lines,
        // the old one as missing and the new one as too much; equal forms give an empty string.
        std::ranges::set_difference(
            wanted, present, std::ostream_iterator<std::string>{lines, " is missing\n"});
        std::ranges::set_difference(
            present, wanted, std::ostream_iterator<std::string>{lines, " is too much\n"});
        return lines.str();
    }

    // In any tab of one or two widgets. Says what it was.
    std::string changeSomething(std::mt19937& random)
    {
        // The collection must not be empty, as its size is the divisor.
        const auto anyOf = [&](const auto& all) { return all[random() % std::size(all)]; };
        const std::vector<PDAnnot> all = allWidgets();
        std::vector widgets{anyOf(all)};
        // In about a quarter of the calls a second widget is tried, and it joins only if it is
        // another one on the same page, since openTabOn selects on a single page.
        if (const PDAnnot other = anyOf(all); random() % 4 == 0 && other != widgets[0]
            && GetAnnotPageIndex(other) == GetAnnotPageIndex(widgets[0]))
            widgets.push_back(other);
        openTabOn("General", widgets);
        Control& bar = *findControl("General").parent;
        std::vector<Control*> tabs, items;
        for (const auto& tab : bar.children)
            if (tab->visible)
                tabs.push_back(tab.get());
        anyOf(tabs)->click();
        // The callback collects and returns false each time, so that find goes on through all the
        // controls instead of stopping at a match.
        bar.parent->find([&](Control& item) {
            if (item.id && item.id != "lock"_id && item.isShown() && item.isEnabled()
                && item.takesValue())
                items.push_back(&item);
            return false;
        });
        Control& item = *anyOf(items);
        const auto* list = dynamic_cast<List*>(&item);
        // The order of the cases matters: a list takes a row, counted from 1 as in "#1", and the
        // name is dealt with before other typed items. It becomes the full name of some field,
        // perhaps with a "2" behind it, so it may well meet a name that is already in use.
        const std::string value = list && list->count() > 0
            ? '#' + std::to_string(1 + random() % list->count())
            : item.id == "name"_id
            ? utf8(GetFieldFromAnnot(anyOf(all))->getFullName()) + anyOf(std::array{"", "2"})
            : item.typing()        ? anyOf(std::array{"3", "40", "a\rb", "Ж", ""})
            : item.value() == "on" ? "off"
            : item.value() == "off" || item.value() == "mixed" ? "on"
                                                               : "#ff8000";
        // Put together before the change, which may give the field another name.
        const std::string deed = utf8(GetFieldFromAnnot(widgets[0])->getFullName()) + ' '
            + nameOfId(item.id) + '=' + value;
        try {
            item.set(value);
        } catch (const Refused&) {
        }
        pellumo::view::runIdle();
        return deed;
    }
};

TEST_F(PropertiesUndoTest, AChangeSparesFieldsThatShareADictionary)
{
    showForm({textField("a"), textField("b")});
    for (const auto& [key, text] :
        {Step{"MK", "<</BC [0] /R 90>>"}, {"BS", "<</S /D /W 0.5 /D [1 2]>>"}, {"AP", "<<>>"},
            {"AA", "<</V " + scriptAction("v") + ">>"}}) {
        // Parsed once for each key, outside the inner loop, so that both fields are given the same
        // object.
        const CosObj shared = parse(text);
        for (const char* name : {"a", "b"})
            Cos.putDictEntry(find(name)->getDict(), pellumo::cos::key(key.c_str()), shared);
    }
    openTab("General", {"a"});
    set({{"rota", "0"}});
    click("Appearance");
    set({{"styl", "Inset"}});
    // This item is the choice of no validation, which empties the script of "a" while "b" has to
    // keep its own.
    click("Validate");
    set({{"rad1", "on"}});
    // The pieces are the rotation 90, the border style /D, the script v and null, the last because
    // no appearance of "a" may turn up in the AP of "b".
    EXPECT_EQ(entry("b", {"MK", "R"}) + entry("b", {"BS", "S"}) + script("b", "V")
            + entry("b", {"AP", "N"}),
        "90/Dvnull");
    // One undo for each of the three changes, the latest first.
    EXPECT_TRUE(undo() && undo() && undo());
    EXPECT_EQ(entry("a", {"BS"}) + entry("a", {"MK", "R"}) + script("a", "V"),
        "<</S /D/W 0.5/D [1 2]>>90v");
}

TEST_F(PropertiesUndoTest, AValueComesBackThoughTheScriptsWouldRefuseIt)
{
    // 1234 lies above the maximum of 99, so the script would refuse it if it were typed, while 12
    // passes.
    showForm(
        {textField("a", "/V (1234) " + actions({{"V", "AFRange_Validate(false, 0, true, 99)"}}))});
    openTab("Options", {"a"});
    set({{"limi", "on"}});
    run("getField('a').value = 12");
    EXPECT_EQ(valueOf("a"), "12");
    EXPECT_TRUE(undo());
    EXPECT_EQ(valueOf("a"), "1234");
    chooseCommand("Clear");
    EXPECT_TRUE(undo());
    EXPECT_EQ(valueOf("a"), "1234");
    // An alert here would mean that undo had put the old value to the scripts.
    EXPECT_THAT(alerts, testing::ElementsAre());
}

TEST_F(PropertiesUndoTest, ButtonsKeepTheirPlacesValueAndDefault)
{
    openForm("numbered-radio-buttons.pdf");
    const auto button
        = [&](std::uint32_t index) { return find("colour")->getWidget(index)->getAnnot(); };
    // All buttons get the same export value, so from here on only their places tell them apart.
    openTab("Options", {"colour"});
    set({{"expt", "same"}});
    openTabOn("Options", {button(1)});
    set({{"chec", "on"}});
    for (const auto& [index, tab, step] : std::initializer_list<std::tuple<int, const char*, Step>>{
             {0, "General", {"name", "other"}},
             {1, "General", {"name", "other"}},
             {1, "Options", {"expt", "Ж"}},
             {2, "Options", {"chec", "on"}},
             {2, "Options", {"inun", "on"}},
         }) {
        openTabOn(tab, {button(index)});
        const auto before = describeForm();
        set({step});
        const auto after = describeForm();
        // A step without effect would make the comparisons below hold for no reason.
        EXPECT_NE(after, before);
        // The last turn is an undo, so each row starts from the same form; button() needs this, as
        // it looks up "colour" and its indexes anew.
        for (const bool undoes : {true, false, true}) {
            EXPECT_TRUE(undoes ? undo() : redo());
            EXPECT_EQ(differences(undoes ? before : after), "") << index << step.first;
        }
    }
}

TEST_F(PropertiesUndoTest, OtherButtonsAreNotDrawnAnew)
{
    openForm("../sample.pdf");
    // Gives the appearance of button 0, which is not selected below; only button 1 leaves the
    // field and comes back. The object itself is compared, not its text.
    const auto drawn = [&] { return find("colour")->getWidget(0)->getCurrentAppearance(); };
    const CosObj byAuthor = drawn();
    openTabOn("General", {find("colour")->getWidget(1)->getAnnot()});
    set({{"name", "other"}});
    EXPECT_TRUE(undo());
    EXPECT_EQ(drawn(), byAuthor);
}

TEST_F(PropertiesUndoTest, EachChangeIsTakenBackAndMadeAgainExactly)
{
    // The number is for each file. For text that is no number atoi gives 0, and then no step is
    // made.
    const int steps
        = std::getenv("STEPS") ? std::atoi(std::getenv("STEPS")) : 25; // more, to search
    for (const char* file : {"../sample.pdf", "reportlab.pdf", "reportlab-buttons.pdf",
             "libreoffice.pdf", "numbered-radio-buttons.pdf", "same-name.pdf",
             "scripted/hyperref.pdf", "scripted/scribus.pdf", "scripted/pdfkit.pdf"}) {
        openForm(file);
        // Made anew with the default seed for each file, so the random numbers are the same in
        // each run and a failure can be repeated.
        std::mt19937 random;
        for (int step = 0; step < steps; ++step) {
            RunCalculations(document, nullptr); // as each undo does
            // Some steps change nothing, and undo would then take back an earlier one if the list
            // still held it. For the same reason the results of undo and redo are not checked
            // here.
            pellumo::view::clearUndoList(view);
            const auto before = describeForm();
            const std::string deed = changeSomething(random);
            // Both descriptions are taken after a calculation, so that values which only the
            // calculation changes do not count as differences.
            RunCalculations(document, nullptr);
            const auto after = describeForm();
            undo();
            EXPECT_EQ(differences(before), "") << file << ": undo of " << deed;
            redo();
            EXPECT_EQ(differences(after), "") << file << ": redo of " << deed;
        }
    }
}

}
