/*
 * Reads which codes and texts the choice lists, radio buttons and check boxes of forms have, and
 * uses this to make cells from several forms comparable. ReadFormLists makes a FormLists of each
 * form, from the fields of a plain PDF or the nodes of a live XFA form, and ListsOfRows stores
 * equal ones once and lets rows point at them. findMixedLists then compares what all rows point at
 * and finds the columns where one code may mean different things. WriteTextsOfMixedCodes replaces
 * codes by texts in those columns, while TellMixedCodes leaves the cells as they are and adds
 * notes. A cell's meaning is looked up in the lists of its own row, so these must be added under
 * the row's key before either is called.
 */
#include "forms/document/formdata/spreadsheet/item_texts.h"

#include "forms/document/formdata/spreadsheet/input_files.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/fields/base/field.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/dialogkit/dialog_base.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/screen/name_notes.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/queries/captions.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/xfa.h"

#include <algorithm>
#include <cctype>
#include <string_view>
#include <unicode/uchar.h>
#include <unicode/ustring.h>
#include <unordered_map>
#include <unordered_set>

namespace {

// The versions of one list. A form in another language has other texts, and the same codes.
class ListVersions {
public:
    // The items have to stay where they are.
    void add(const ListItems& items, std::size_t language)
    {
        // Most lists are the same in all forms, and may be long.
        if (languages_.empty() && (equal_.empty() || *equal_.front().first == items))
            return static_cast<void>(equal_.emplace_back(&items, language));
        // The first list that differs ends the shortcut: those set aside are entered now, and as
        // addOther fills languages_, later lists go straight there. Lists that are all equal never
        // get this far and leave both flags false.
        for (const auto& [same, its] : std::exchange(equal_, {}))
            addOther(*same, its);
        addOther(items, language);
    }

    // Mixed means that within one language a code has two texts or a text has two codes. Other
    // texts means that a code has two texts in whatever languages.
    bool isMixed = false, hasOtherTexts = false;

private:
    using Items = std::map<std::u16string, std::u16string>;
    struct Language {
        Items texts, codes; // by each other
    };

    // Enters one list in the tables of its language and of all languages. With (1, Red) known, (1,
    // Rot) in another language sets hasOtherTexts alone, while (1, Green) in the same language
    // sets isMixed as well.
    void addOther(const ListItems& items, std::size_t language)
    {
        constexpr std::size_t mostLanguages = 24;
        // A list that has (1, Red) and (1, Green) would otherwise contradict itself and count as
        // mixed without any second form. Such shared codes are told of by tellOfSharedCodes.
        std::map<std::u16string, std::u16string> texts, codes; // the first of equal ones counts
        for (const auto& [code, text] : items)
            if (!code.empty()) {
                texts.emplace(code, text);
                codes.emplace(text, code);
            }
        Language& same = languages_[language];
        for (const auto& [code, text] : texts) {
            // The operator |= doesn't short-circuit, so the item is entered even if the flag is
            // set already. Later lists are compared with it.
            hasOtherTexts |= addItem(allTexts_, code, text);
            isMixed |= addItem(same.texts, code, text);
        }
        for (const auto& [text, code] : codes)
            isMixed |= addItem(same.codes, text, code);
        // With more languages than this, a column whose texts differ counts as mixed, even if no
        // single language contradicts itself.
        isMixed |= languages_.size() > mostLanguages && hasOtherTexts;
    }

    // Whether the key stands for something else already.
    static bool addItem(Items& items, const std::u16string& key, const std::u16string& value)
    {
        // An existing entry stays as it is, so all later values are compared with the first one.
        return items.emplace(key, value).first->second != value;
    }

    // Points into the FormLists of the caller, which must outlive the calls of add.
    std::vector<std::pair<const ListItems*, std::size_t>> equal_; // with their languages
    std::map<std::size_t, Language> languages_;
    Items allTexts_;
};

// Reduces a language tag to its first part in small letters, so that "de-AT" and "DE_ch" both
// become "de" and compare equal.
std::string primaryLanguage(std::string language)
{
    // Without a separator, find_first_of gives npos, and min then keeps the whole length.
    language.resize(std::min(language.find_first_of("-_"), language.size()));
    for (char& c : language)
        c = static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
    return language;
}

std::string languageOf(PDDoc form)
{
    const CosObj language = Cos.getDictEntry(Cos.getDocRoot(PDModel.getCosDoc(form)), "Lang"_atom);
    return primaryLanguage(FormString::fromCosObj(language).toText().utf8());
}

// Where several items can be chosen, XML has a column for each below that of the list.
const ListItems* findList(const FormLists& lists, std::u16string_view column)
{
    // The full name goes first, as a column can have a list of its own. Otherwise "a.b.item" is
    // looked up as "a.b". The pointer returned is into lists and is null when neither has one.
    auto list = lists.items.find(std::u16string{column});
    if (list == lists.items.end())
        list = lists.items.find(std::u16string{column.substr(0, column.rfind(u'.'))});
    return list == lists.items.end() ? nullptr : &list->second;
}

// Replaces each code in a cell by its text and leaves what is no code as it is. With the items (1,
// Red) and (2, Blue), a cell with the choices 1 and 2 gives "Red,Blue", and a cell with Red stays
// Red. Callers compare the result with the cell to see whether it held a code.
std::u16string showItems(const ListItems& items, std::u16string_view cell)
{
    // The views point into items, which is not changed while they are in use.
    const std::unordered_map<std::u16string_view, std::u16string_view> textsOfCodes{
        items.begin(), items.end()}; // the first of equal ones
    std::u16string texts;
    for (const CAS::Text& choice : SplitItems(cell, items)) {
        const std::u16string code{choice.units()};
        const auto text = textsOfCodes.find(code);
        (texts += texts.empty() ? u"" : u",") += text == textsOfCodes.end() ? code : text->second;
    }
    return texts;
}

// Nothing unless each has a text of its own: the question may stand in all.
ListItems readButtonTexts(CChkBxBasedField& buttons)
{
    ListItems items;
    std::set<std::u16string> texts;
    for (std::uint32_t i = 0; i < buttons.getWidgetCount(); ++i)
        if (CChkBxBasedWidget* const button = buttons.getButton(i)) {
            const FormString text = MakeValueString(
                Cos.getDictEntry(button->getAnnotDict(), "TU"_atom), FormString::utf16);
            // One empty or repeated text discards those of all the buttons, since a partial list
            // would tell some answers in words and others in codes.
            if (text.isEmpty() || !texts.emplace(text.units()).second)
                return {};
            items.emplace_back(button->getExportValue().units(), text.units());
        }
    return items;
}

// One option of a field as the form stores it now. A code may occur several times, so the place in
// the vector identifies the option, not the code.
struct CodedItem {
    std::u16string code;
    bool isChosen;
};

// Also of buttons, which have no texts.
std::vector<CodedItem> readCodes(CPDField& field)
{
    // The order is that of the buttons or options, as in ReadListItems. ReadAnsweredItems relies
    // on this to match both by place.
    std::vector<CodedItem> items;
    if (auto* const buttons = dynamic_cast<CChkBxBasedField*>(&field)) {
        for (std::uint32_t i = 0; i < buttons->getWidgetCount(); ++i)
            if (CChkBxBasedWidget* const button = buttons->getButton(i))
                items.emplace_back(std::u16string{button->getExportValue().units()},
                    IsWidgetStateCurrentValue(*button));
    } else if (auto* const list = dynamic_cast<CChoiceBasedField*>(&field)) {
        const ChoiceOptionList own = list->buildOptionList(FormString::utf16);
        for (const ChoiceOption& item : own.options)
            items.emplace_back(std::u16string{item.key().units()}, false);
        // The selection is given as places in own.options, and these are the places in items too,
        // as nothing else has been added.
        for (const std::uint32_t place : own.selected)
            items[place].isChosen = true;
    }
    return items;
}

// Whether only the value tells what was chosen.
bool isKnownByCode(CPDField& field)
{
    auto* const list = dynamic_cast<CChoiceBasedField*>(&field);
    // Without selected indices there is just the value, which can't tell apart two items with the
    // same code.
    return list && !list->getSelectedIndices();
}

// What findMixedLists found in all rows. A column is in at most one of the first two sets, and
// mixed goes first.
struct MixedLists {
    std::set<std::u16string> mixed, inOtherWords; // without places in rows
    std::set<std::u16string> otherNumbers; // of radio buttons without texts
};

// Counts the columns that have exactly the same items in the same order in both forms. The more
// there are, the more likely both are in one language.
std::ptrdiff_t countSameLists(const FormLists& one, const FormLists& other)
{
    return std::ranges::count_if(one.items, [&](const auto& list) {
        const auto same = other.items.find(list.first);
        return same != other.items.end() && same->second == list.second;
    });
}

// Names the columns that are a text field in some form and no list in that same form. A list in
// another form doesn't remove the name, for that is the very case in which written words stand
// beside codes.
std::set<std::u16string> listTextFields(const std::set<const FormLists*>& forms)
{
    std::set<std::u16string> texts;
    for (const FormLists* const form : forms) {
        std::set<std::u16string> lists; // that may show the same data
        for (const auto& [column, items] : form->items)
            lists.insert(WithoutIndices(column));
        for (const std::u16string& column : form->texts)
            if (std::u16string name = WithoutIndices(column); !lists.contains(name))
                texts.insert(std::move(name));
    }
    return texts;
}

MixedLists findMixedLists(const CollectedFiles& collected)
{
    // Thousands of rows may point at the same FormLists, so the set of addresses keeps each from
    // being compared more than once.
    std::set<const FormLists*> used;
    for (const auto& [key, lists] : collected.items.get())
        used.insert(lists.begin(), lists.end());
    // These need the forms with just text fields or buttons without words, too, so they are filled
    // before such forms are erased from the set below.
    CodesBesideWords beside;
    for (const std::u16string& text : listTextFields(used))
        beside.addText(text);
    NumbersOfButtons buttons;
    for (const FormLists* const form : used) {
        buttons.add(*form);
        for (const auto& [column, states] : form->states)
            beside.addButtons(WithoutIndices(column), states);
    }
    std::erase_if(
        used, [](const FormLists* form) { return form->items.empty() && form->buttons.empty(); });
    // Plain copies of an XFA form don't say in which language they are, and would fit all others.
    std::vector<const FormLists*> forms{used.begin(), used.end()};
    // Forms that say their language come first and found the groups that the others are then
    // matched with. Comparing contents instead of addresses keeps the order the same from run to
    // run.
    std::ranges::sort(forms, [](const FormLists* one, const FormLists* other) {
        return one->saysLanguage() == other->saysLanguage() ? *one < *other : one->saysLanguage();
    });
    std::map<std::u16string, ListVersions> versions;
    std::vector<const FormLists*> languages; // the first form of each
    for (const FormLists* const lists : forms) {
        // Finds the group whose first form shares the most lists with this one. That helps a form
        // that doesn't say its language. If it says it, or shares no list, its captions and
        // language decide instead, through hasLanguageOf.
        auto same = std::ranges::max_element(
            languages, {}, [&](const FormLists* first) { return countSameLists(*lists, *first); });
        if (same == languages.end() || lists->saysLanguage() || !countSameLists(*lists, **same))
            same = std::ranges::find_if(
                languages, [&](const FormLists* first) { return lists->hasLanguageOf(*first); });
        // The place is taken before push_back, which may invalidate the iterator. For a form that
        // fits no group, it is the old size, and so the place where the form is added next.
        const std::size_t language = same - languages.begin();
        if (same == languages.end())
            languages.push_back(lists);
        for (const auto& [column, items] : lists->items) {
            // Rows of a repeated section have the same list, so their indices are removed and all
            // of them are compared as one column.
            versions[WithoutIndices(column)].add(items, language);
            beside.addList(WithoutIndices(column), items, lists->buttons.contains(column));
        }
    }
    // The flags and the answers of beside hold only after all forms have been added, so they are
    // not asked any earlier.
    MixedLists found{.otherNumbers = buttons.findOthers()};
    for (const auto& [list, own] : versions)
        if (own.isMixed || beside.contains(list))
            found.mixed.insert(list);
        else if (own.hasOtherTexts)
            found.inOtherWords.insert(list);
    return found;
}

// Whether some list has two items with the same code, such as (1, Red) and (1, Green), so that the
// code alone doesn't tell which was chosen.
bool haveSharedCodes(const FormLists& form)
{
    return std::ranges::any_of(form.items, [](const auto& list) {
        std::set<std::u16string_view> codes;
        return !std::ranges::all_of(
            list.second, [&](const auto& item) { return codes.insert(item.first).second; });
    });
}

// Reports the cells whose code stands for several items of the row's list, with the text of the
// first of them. It reads codes, so it has to run before writeTexts puts texts in their place.
void tellOfSharedCodes(CollectedFiles& collected)
{
    std::map<const FormLists*, bool> known; // thousands of answers have the same
    const auto isConcerned = [&](const FormLists* form) {
        // The entry starts as false and gets its true value when the form is first met. The
        // reference found stays valid, as a map doesn't move its entries.
        const auto [found, isNew] = known.try_emplace(form);
        if (isNew)
            found->second = haveSharedCodes(*form);
        return found->second;
    };
    for (const auto& [key, forms] : collected.items.get()) {
        if (std::ranges::none_of(forms, isConcerned))
            continue;
        std::vector<XFAOwnValue> choices;
        for (const auto& [column, cell] : collected.rows[key]) {
            const std::vector<const ListItems*> versions = FindListVersions(forms, column.units());
            // Several versions are left out here: FindTextsOfCode adds the code to its results for
            // them, so that the cell counts as undecided.
            const auto* const item = versions.size() == 1
                ? FindSharedItem(*versions.front(), UnquoteCell(cell.units()))
                : nullptr;
            if (item)
                choices.emplace_back(column).value.setFromUnicode(*item);
        }
        collected.reports.addValues("ImportData/SharedCodes", GetRowName(key), choices);
    }
}

// They tell the language.
FormLists wordsOf(const FormLists& lists)
{
    // Without items, buttons and states, a row still takes part in finding out languages, but its
    // cells are no longer taken for codes.
    return {.captions = lists.captions, .language = lists.language};
}

// What stands in a column of texts for no item that any form has there.
class ItemsOfColumns {
public:
    ItemsOfColumns(const CollectedFiles& collected, const std::set<std::u16string>& columns)
    {
        std::set<const FormLists*> used;
        for (const auto& [key, lists] : collected.items.get())
            used.insert(lists.begin(), lists.end());
        for (const FormLists* const form : used)
            for (const auto& [column, items] : form->items)
                if (const std::u16string name = WithoutIndices(column); columns.contains(name)) {
                    // Indices are removed from the name, while closed is asked for the full
                    // column, as FormLists keeps the indices.
                    Items& known = items_[name];
                    // One form where something else can be written is enough to make this false
                    // for good. An unknown word in that column may then be an answer and not a
                    // code.
                    known.areAll &= form->closed.contains(column);
                    // The text is put in as its own code. SplitItems then knows the texts alone,
                    // and a binary search by the first member finds them.
                    for (const auto& [code, text] : items)
                        known.texts.emplace_back(text, text);
                }
        // Where some form has a text field, any word may be an answer, so nothing in that column
        // can be called a code.
        for (const std::u16string& text : listTextFields(used))
            items_.erase(text);
        for (auto& [column, known] : items_) { // thousands of forms may share most of them
            std::ranges::sort(known.texts);
            known.texts.erase(std::ranges::unique(known.texts).begin(), known.texts.end());
        }
    }

    // Also one of several choices.
    bool isCode(const std::u16string& column, const std::u16string& cell) const
    {
        // Columns that were erased or have no list anywhere give false, so in doubt a cell isn't
        // reported. Otherwise one part that is no known text is enough: with the texts Red and
        // Blue, "Red" gives false and "7" gives true.
        const auto known = items_.find(column);
        return known != items_.end() && known->second.areAll
            && std::ranges::any_of(
                SplitItems(cell, known->second.texts), [&](const CAS::Text& item) {
                    // The search needs the order made at the end of the constructor. Sorting by
                    // both members is also sorting by the first, as they are equal.
                    return !std::ranges::binary_search(known->second.texts,
                        std::u16string_view{item.units()}, {}, &ListItems::value_type::first);
                });
    }

private:
    // The texts of one column from all forms of all rows, sorted and without repeats once the
    // constructor is done.
    struct Items {
        ListItems texts; // each for itself
        bool areAll = true; // nobody can write anything else there
    };
    std::map<std::u16string, Items> items_;
};

// Adds one note that names the lists, or none if there are no lists, so callers need not check.
void tellOfLists(const char* message, const std::set<std::u16string>& lists, InputReports& reports)
{
    if (lists.empty())
        return;
    CAS::Text note = MakeUIStringTextByKey(std::string{"$$$/Dialogs/ExportData/"} + message);
    note.replaceCString("%1", ListNames(lists));
    reports.addNote(note);
}

// Who sees only the code must know of which answers it is unknown.
void tellOfUnknown(const char* message,
    const std::map<std::u16string, std::set<std::string>>& unknown, InputReports& reports)
{
    if (unknown.empty())
        return;
    // A row may have unknown codes in several columns. The sets name each column and row once, and
    // the vector below makes the rows accessible by number.
    std::set<std::u16string> columns;
    std::set<std::string> keys;
    for (const auto& [column, rows] : unknown) {
        columns.insert(column);
        keys.insert(rows.begin(), rows.end());
    }
    constexpr std::size_t mostNamed = 1'000;
    const std::vector<std::string> rows{keys.begin(), keys.end()};
    CAS::Text note = MakeUIStringTextByKey(std::string{"$$$/Dialogs/ExportData/"} + message);
    note.fillIn({ListNames(columns),
        CAS::Text::fromUTF8(ListInSentence(rows.size(), mostNamed,
            [&](std::size_t i) { return NameInMessage(GetRowName(rows[i])).utf8(); }))});
    reports.addNote(note);
}

// Passes on codes that look numbered and otherwise gives an empty set: more than one code is
// needed, and at least one has to end in a digit. {1, 2} and {Choice1, Choice2} stay, while {Yes,
// No} and a lone {1} become empty. An empty result means "no numbered buttons" wherever
// ButtonNumbers are used.
ButtonNumbers numbersAmong(ButtonNumbers codes)
{
    const auto isNumber = [](const std::u16string& code) {
        return !code.empty() && code.back() >= u'0' && code.back() <= u'9';
    };
    return codes.size() > 1 && std::ranges::any_of(codes, isNumber) ? codes : ButtonNumbers{};
}

// Gives codes for exclusion groups alone. The items of a choice list stay out of it, even if their
// codes are numbers.
ButtonNumbers readButtonNumbers(const XFANode& node, const ListItems& items)
{
    ButtonNumbers codes;
    if (castObject<XFAExclGroupImpl>(node.get()))
        for (const auto& [code, text] : items)
            codes.insert(code);
    return numbersAmong(std::move(codes));
}

}

// Two languages that are both known and differ settle it. Otherwise at least half of the captions
// that both forms have must be equal: 3 of 5 suffice, as 6 >= 5, but 2 of 5 don't. Without common
// captions the answer is true, so it means "nothing speaks against it".
bool FormLists::hasLanguageOf(const FormLists& other) const
{
    if (!language.empty() && !other.language.empty() && language != other.language)
        return false;
    std::size_t known = 0, same = 0;
    for (const auto& [column, caption] : captions)
        if (const auto own = other.captions.find(column); own != other.captions.end()) {
            ++known;
            same += own->second == caption;
        }
    return 2 * same >= known; // "Sport" is the same in many
}

// Entries that exist already win, as insert doesn't replace them. Captions and language are not
// taken over, so the form is still judged by its own.
void FormLists::addListsOf(const FormLists& other)
{
    items.insert(other.items.begin(), other.items.end());
    buttons.insert(other.buttons.begin(), other.buttons.end());
    states.insert(other.states.begin(), other.states.end());
    texts.insert(other.texts.begin(), other.texts.end());
}

// Gives a copy whose columns are named by the function. If it gives two columns the same name, the
// first one entered stays, as emplace doesn't replace it.
FormLists FormLists::rename(const std::function<std::u16string(const std::u16string&)>& name) const
{
    FormLists renamed{.language = language};
    for (const auto& [column, list] : items)
        renamed.items.emplace(name(column), list);
    for (const auto& [column, caption] : captions)
        renamed.captions.emplace(name(column), caption);
    for (const auto& [column, numbers] : buttons)
        renamed.buttons.emplace(name(column), numbers);
    for (const auto& [column, own] : states)
        renamed.states.emplace(name(column), own);
    for (const std::u16string& column : texts)
        renamed.texts.insert(name(column));
    return renamed;
}

// Whether the row has an answer that this form's lists can't take. Empty cells and columns where
// anything may be written are passed over.
bool FormLists::lackItemOf(const ExportRow& row) const
{
    return std::ranges::any_of(row, [&](const auto& cell) {
        const std::u16string name{cell.first.units()}, chosen = UnquoteCell(cell.second.units());
        if (chosen.empty() || !closed.contains(name))
            return false;
        // at relies on each closed column having items, and throws otherwise. ReadFormLists and
        // NoteUnknownCodes enter a column in closed just together with its list.
        const ListItems& list = items.at(name);
        return !AreItems(list, SplitItems(chosen, list));
    });
}

// Gives the different lists that the forms have for one column, compared by content. The pointers
// are into the forms and hold as long as these are unchanged. An empty result means that none has
// a list there.
std::vector<const ListItems*> FindListVersions(
    const std::set<const FormLists*>& forms, std::u16string_view column)
{
    std::vector<const ListItems*> versions;
    for (const FormLists* const form : forms) {
        const ListItems* const items = findList(*form, column);
        if (items && std::ranges::none_of(versions, [&](auto* known) { return *known == *items; }))
            versions.push_back(items);
    }
    return versions;
}

// Gives what the code may mean to the row's forms. One result is a definite answer, several leave
// it open, and none means that no form has a list for the column.
std::set<std::u16string> FindTextsOfCode(
    const std::set<const FormLists*>& forms, std::u16string_view column, const std::u16string& code)
{
    std::set<std::u16string> texts;
    const std::vector<const ListItems*> versions = FindListVersions(forms, column);
    for (const ListItems* const items : versions) {
        texts.insert(showItems(*items, code));
        // Here the code itself is added to make the result ambiguous. If 1 is both Red and Green
        // in one of two versions, the set gets Red and 1, and writeTexts leaves the cell alone.
        if (versions.size() > 1 && FindSharedItem(*items, code))
            texts.insert(code);
    }
    return texts;
}

// Whether each choice is a code or a text of the list. The exact lookup is the quick way, and
// HasItem, which goes through all items and ignores case, is needed for the rest. No choices at
// all give true.
bool AreItems(const ListItems& items, const std::vector<CAS::Text>& choices)
{
    std::unordered_set<std::u16string_view> known;
    for (const auto& [code, text] : items)
        known.insert({code, text});
    return std::ranges::all_of(choices, [&](const CAS::Text& each) {
        return known.contains(each.units()) || HasItem(items, each.units());
    });
}

// Whether a cell with several lines is written text and not several choices. Some form must have a
// text field there, and no list may know all the parts. Without any list for the column, the text
// field decides alone.
bool AreTypedLines(const std::set<const FormLists*>& forms, std::u16string_view column,
    const std::u16string& lines)
{
    return std::ranges::any_of(forms, [&](const FormLists* form) {
        return form->texts.contains(std::u16string{column});
    }) && std::ranges::none_of(FindListVersions(forms, column), [&](const ListItems* items) {
        return AreItems(*items, SplitItems(lines, *items));
    });
}

// One version suffices that splits the cell into two or more parts and knows all of them. A single
// item that has a separator in its text must not count, so the splitting is done with the items at
// hand.
bool AreSeveralItems(
    const std::set<const FormLists*>& forms, std::u16string_view column, const std::u16string& cell)
{
    return std::ranges::any_of(FindListVersions(forms, column), [&](const ListItems* items) {
        const std::vector<CAS::Text> choices = SplitItems(cell, *items);
        return choices.size() > 1 && AreItems(*items, choices);
    });
}

// The caller chooses with readItems whether all items are read, as by ReadListItems, or those that
// fit the present answer, as by ReadAnsweredItems. It is used for plain forms alone, as those with
// XFA are passed to the other overload.
FormLists ReadFormLists(PDDoc form, ListItems (*readItems)(CPDField&))
{
    FormLists lists;
    if (XFA.isXFADocument(form)) { // whose fields alone may have other codes
        const piDocumentContext* const live = FindDocumentContext(form, true);
        XFAFormModelImpl* const model = live ? GetXFAFormModel(live->getAppModel()) : nullptr;
        // Without a live model the result is empty, which later reads as a form without lists and
        // without a language.
        return model ? ReadFormLists(*model) : lists;
    }
    lists.language = languageOf(form);
    if (CPDFieldTree* const fields = GetAllFields(form, true))
        fields->forEachField(true, [&](CPDField* field) {
            const std::u16string name{field->getFullName().units()};
            tryHost([&] {
                if (const FormString caption = field->getTooltip(FormString::utf16);
                    !caption.isEmpty())
                    lists.captions.emplace(name, caption.units());
            });
            if (field->getType() == "Tx"_atom)
                lists.texts.insert(name);
            if (field->getType() == "ComboBox"_atom || field->getType() == "ListBox"_atom)
                tryHost([&] {
                    lists.items[name] = readItems(*field);
                    // Empty lists and combo boxes that take other text stay out of closed, since
                    // an unknown word there is no sign of a wrong item.
                    if (!lists.items[name].empty() && !(field->getFlags() & flagEdit))
                        lists.closed.insert(name);
                });
            if (dynamic_cast<CChkBxBasedField*>(field))
                tryHost([&] {
                    // Buttons with numbers are entered here whether or not they have texts.
                    // NumbersOfButtons tells the two apart by looking for the same column in
                    // items.
                    if (ButtonNumbers numbers = ReadButtonNumbers(*field); !numbers.empty())
                        lists.buttons[name] = std::move(numbers);
                    // A column of buttons gets either items or states. The states are the codes of
                    // buttons without texts, and CodesBesideWords compares them with the codes of
                    // lists in other forms.
                    if (ListItems items = readItems(*field); !items.empty())
                        lists.items[name] = std::move(items);
                    else if (auto states = ReadWordlessStates(*field); !states.empty())
                        lists.states[name] = std::move(states);
                });
            return true;
        });
    return lists;
}

FormLists ReadFormLists(XFAFormModelImpl& form)
{
    FormLists lists;
    const XFAFormNodes nodes{form};
    for (const XFANode& node : nodes.getFields()) {
        // Nodes without data are left out, as the columns are named after the data node and not
        // after the field.
        XFANodeImpl* const data = GetXFABoundData(node.get());
        if (!data)
            continue;
        if (XFAFieldImpl* const field = AsXFAField(node))
            lists.language = primaryLanguage(std::string{field->resolveLocaleName().view()});
        ListItems items = ReadListItems(node);
        const XFATag widget = GetXFATag(PeekXFAWidget(*node));
        const bool isTyped = widget == XFATag::textEdit || widget == XFATag::numericEdit
            || widget == XFATag::dateTimeEdit;
        // Passes over what is neither a list nor typed. A choice list without items goes on and
        // gets an empty entry, which keeps listTextFields from taking its column for a text field.
        if (items.empty() && widget != XFATag::choiceList && !isTyped)
            continue;
        const std::u16string name{CAS::Text::fromUTF8(
            WithoutXFARoot(std::string{data->getSOMExpression().view()}, ColumnNames::ofData))
                                      .units()};
        if (isTyped) {
            lists.texts.insert(name);
            continue;
        }
        // Numbered buttons whose items are all their own text, which is what ReadListItems gives
        // without captions, are entered as numbers alone. With texts of their own they go on and
        // are entered as items as well.
        if (ButtonNumbers numbers = readButtonNumbers(node, items); !numbers.empty()) {
            lists.buttons[name] = std::move(numbers);
            // Their texts may stand beside the buttons, and in none of them.
            if (std::ranges::all_of(
                    items, [](const auto& item) { return item.first == item.second; }))
                continue;
        }
        if (const xqString caption = GetNodeCaptionText(node); !caption.isEmpty())
            lists.captions.emplace(name, NewASTextFromXQString(caption).units());
        // This has to come before items is moved from below, as it asks whether there are any.
        if (XFANodeImpl* const list = PeekXFAWidget(*node);
            widget == XFATag::choiceList && !items.empty() && !list->getFlag(XFATag::textEntry))
            lists.closed.insert(name);
        lists.items[name] = std::move(items);
    }
    return lists;
}

// Compares two forms by their document languages and by the captions of fields that both have. If
// a form has no fields to compare, the answer is true, as in hasLanguageOf when nothing speaks
// against it.
bool AreInOneLanguage(PDDoc form, PDDoc other)
{
    constexpr std::size_t mostCaptions = 50;
    FormLists own{.language = languageOf(form)}, others{.language = languageOf(other)};
    CPDFieldTree* const fields = GetAllFields(form, true);
    CPDFieldTree* const otherFields = GetAllFields(other, true);
    if (!fields || !otherFields)
        return true;
    fields->forEachField(true, [&](CPDField* field) {
        CPDField* const same = FindFieldByName(otherFields, field->getFullName());
        const FormString caption = field->getTooltip(FormString::utf16),
                         otherCaption = same ? same->getTooltip(FormString::utf16) : FormString{};
        // A caption that one side lacks says nothing about the language, so it is entered for
        // neither and doesn't use up the limit.
        if (!caption.isEmpty() && !otherCaption.isEmpty()) {
            const std::u16string name{field->getFullName().units()};
            own.captions.emplace(name, caption.units());
            others.captions.emplace(name, otherCaption.units());
        }
        // False ends the walk through the fields, so that large forms are not read to their end
        // once there are enough common captions.
        return own.captions.size() < mostCaptions;
    });
    return own.hasLanguageOf(others);
}

// Hands over codes and texts together, since a cell may hold either, depending on whether
// writeTexts has already been there.
std::vector<CAS::Text> SplitItems(std::u16string_view chosen, const ListItems& items)
{
    std::vector<std::u16string> words;
    for (const auto& [code, text] : items) {
        words.push_back(code);
        words.push_back(text);
    }
    return SplitItems(chosen, words);
}

bool HasItems(CPDField& field)
{
    return dynamic_cast<CChoiceBasedField*>(&field) || dynamic_cast<CChkBxBasedField*>(&field);
}

// Expects a field for which HasItems is true. Anything that is no button is cast to a choice field
// unchecked.
ListItems ReadListItems(CPDField& list)
{
    ListItems items;
    if (auto* const buttons = dynamic_cast<CChkBxBasedField*>(&list))
        return ReadButtonNumbers(list).empty() ? items : readButtonTexts(*buttons);
    for (const ChoiceOption& item :
        static_cast<CChoiceBasedField&>(list).buildOptionList(FormString::utf16).options)
        items.emplace_back(item.key().units(), item.display.units());
    return items;
}

// The codes are a set, so buttons that share one code count as one. Two buttons with the code 1
// are therefore not numbered buttons.
ButtonNumbers ReadButtonNumbers(CPDField& field)
{
    ButtonNumbers codes;
    if (auto* const buttons = dynamic_cast<CChkBxBasedField*>(&field))
        for (std::uint32_t i = 0; i < buttons->getWidgetCount(); ++i)
            if (CChkBxBasedWidget* const button = buttons->getButton(i))
                codes.emplace(button->getExportValue().units());
    return numbersAmong(std::move(codes));
}

// Gives the codes of all buttons, chosen or not, if ReadListItems finds no items for them. Choice
// fields give an empty set.
std::set<std::u16string> ReadWordlessStates(CPDField& field)
{
    std::set<std::u16string> states;
    auto* const buttons = dynamic_cast<CChkBxBasedField*>(&field);
    if (buttons && ReadListItems(field).empty())
        for (const auto& [code, isChosen] : readCodes(field))
            states.insert(code);
    return states;
}

// Finds the code of the button with this text. With the items (1, 2) and (2, 3), the text 3 gives
// the code 2, but 2 gives nothing: it is the text of the first and the code of the second, and so
// is not clearly a text.
std::optional<FormString> FindButtonOfText(CPDField& buttons, const FormString& text)
{
    const ListItems items = ReadListItems(buttons);
    const auto item = std::ranges::find(items, text.units(), &ListItems::value_type::second);
    if (item == items.end() || FindItemText(items, text.units()))
        return std::nullopt;
    CAS::Text code;
    code.setFromUnicode(item->first);
    return FormString::fromText(code.handle());
}

// Drops the items that share their code with the chosen one, so that looking up the code finds the
// right text. If Green is chosen among (1, Red), (1, Green) and (2, Blue), then Green and Blue
// remain, and 1 now means Green. Lists without shared codes come back whole.
ListItems ReadAnsweredItems(CPDField& field)
{
    ListItems items = ReadListItems(field), answered;
    std::set<std::u16string_view> known;
    if (std::ranges::all_of(
            items, [&](const auto& item) { return known.insert(item.first).second; }))
        return items;
    const std::vector<CodedItem> codes = readCodes(field);
    // Items and codes are matched by place, which needs equal sizes. If just the value is known,
    // it can't be told which of the equal ones was chosen, so all of them stay.
    if (items.size() != codes.size() || isKnownByCode(field))
        return items;
    std::set<std::u16string_view> chosen;
    for (const auto& [code, isChosen] : codes)
        if (isChosen)
            chosen.insert(code);
    // The set chosen has views into codes and not into items, so moving items out doesn't disturb
    // it.
    for (std::size_t i = 0; i < items.size(); ++i)
        if (codes[i].isChosen || !chosen.contains(codes[i].code))
            answered.push_back(std::move(items[i]));
    return answered;
}

// Gives the place of a chosen item that has the same code as an earlier one that isn't chosen.
// Reading the code back would find the earlier one. For the codes A, B, B with the third chosen,
// this is 2; with the second chosen, it is nothing.
std::optional<std::size_t> FindItemUnknownToData(CPDField& field)
{
    if (IsNull(field.getEntry("V"_atom))) // nothing is chosen, however many there are
        return std::nullopt;
    const std::vector<CodedItem> items = readCodes(field);
    std::unordered_set<std::u16string_view> others;
    for (std::size_t i = 0; i < items.size(); ++i)
        if (!items[i].isChosen)
            others.insert(items[i].code);
        else if (others.contains(items[i].code))
            return i;
    return std::nullopt;
}

// Whether numbers of one field may mean something else in the other. Different sets count, unless
// both fields have texts, for then the texts can tell what belongs together.
bool HaveOtherNumbers(CPDField& buttons, CPDField& others)
{
    // HasItems has to be asked first, as ReadListItems casts whatever is no button to a choice
    // field.
    const auto haveTexts
        = [](CPDField& field) { return HasItems(field) && !ReadListItems(field).empty(); };
    return ReadButtonNumbers(buttons) != ReadButtonNumbers(others)
        && !(haveTexts(buttons) && haveTexts(others));
}

// Buttons without a caption get their code as text, by which ReadFormLists knows them. Nodes that
// are neither an exclusion group nor a choice list give no items.
ListItems ReadListItems(const XFANode& node)
{
    ListItems items;
    const auto add = [&](const xqString& code, const xqString& text) {
        items.emplace_back(
            NewASTextFromXQString(code).units(), NewASTextFromXQString(text).units());
    };
    if (auto* const group = castObject<XFAExclGroupImpl>(node.get())) {
        for (const XFAField& button : group->getMembers()) {
            const xqString code = button->getOnValue().value_or(xqString{}),
                           caption = GetNodeCaptionText(button);
            add(code, caption.isEmpty() ? code : caption);
        }
        return items;
    }
    XFAFieldImpl* const field = AsXFAField(node);
    if (field && GetXFATag(PeekXFAWidget(*field)) == XFATag::choiceList)
        for (std::int32_t i = 0, count = field->getItemCount(); i < count; ++i)
            add(field->getSaveItem(i), field->getDisplayItem(i));
    return items;
}

// Whether codes can't be carried over from one list to the other. Against (1, Red) and (2, Blue),
// a list with (2, Red) differs at once. One with (1, Red) and (2, Green) does too, as it shares a
// text but has another for 2. With (1, Rot) and (2, Blau) no text is shared, which looks like a
// translation, so the answer is false.
bool HaveOtherCodes(const ListItems& items, const ListItems& others)
{
    std::map<std::u16string_view, std::u16string_view> codes, texts; // the first of equal ones
    for (const auto& [code, text] : items) {
        codes.emplace(text, code);
        texts.emplace(code, text);
    }
    std::set<std::u16string_view> seenTexts, seenCodes;
    bool hasSameTexts = false, hasOtherItems = false;
    for (const auto& [code, text] : others) {
        // Each text is judged by its first item in others, just as codes has the first one of
        // items. Repeats would otherwise look like contradictions within equal lists.
        if (const auto same = codes.find(text);
            same != codes.end() && seenTexts.insert(text).second) {
            if (same->second != code)
                return true;
            hasSameTexts = true;
        }
        if (const auto same = texts.find(code);
            same != texts.end() && seenCodes.insert(code).second)
            hasOtherItems |= same->second != text;
    }
    return hasSameTexts && hasOtherItems;
}

// Gives the text of the first item with exactly this code, as a pointer into items. Null means
// that there is no such code, while an item without text gives an empty string.
const std::u16string* FindItemText(const ListItems& items, std::u16string_view code)
{
    const auto item = std::ranges::find(items, code, &ListItems::value_type::first);
    return item == items.end() ? nullptr : &item->second;
}

// Compares without regard to case, with codes as well as texts. Lengths must be equal in UTF-16
// units, so "STRASSE" doesn't match "straße".
bool HasItem(const ListItems& items, std::u16string_view codeOrText)
{
    const auto isAlike = [&](const std::u16string& word) {
        UErrorCode status = U_ZERO_ERROR;
        return word.size() == codeOrText.size()
            && u_strCaseCompare(word.data(), static_cast<int32_t>(word.size()), codeOrText.data(),
                   static_cast<int32_t>(codeOrText.size()), U_FOLD_CASE_DEFAULT, &status)
            == 0;
    };
    return std::ranges::any_of(
        items, [&](const auto& item) { return isAlike(item.first) || isAlike(item.second); });
}

// Null says that the code is unique or unknown. If several items have it, the result is the text
// of the first, which is what a lookup by code would show.
const std::u16string* FindSharedItem(const ListItems& items, std::u16string_view code)
{
    return std::ranges::count(items, code, &ListItems::value_type::first) > 1
        ? FindItemText(items, code)
        : nullptr;
}

// Lists the answers of a plain form whose code fits several items while the form doesn't say which
// was selected. Forms with XFA give an empty result.
std::vector<XFAOwnValue> FindSharedChoices(PDDoc form)
{
    std::vector<XFAOwnValue> choices;
    CPDFieldTree* const fields = HasXFAForm(form) ? nullptr : GetAllFields(form, true);
    if (fields)
        fields->forEachField(true, [&](CPDField* field) {
            tryHost([&] {
                if (!isKnownByCode(*field))
                    return;
                const FormString code = field->getValueKey(FormString::utf16);
                const ListItems items = ReadListItems(*field);
                if (const auto* item = FindSharedItem(items, code.units()))
                    choices.emplace_back(field->getFullName().toText()).value.setFromUnicode(*item);
            });
            return true;
        });
    return choices;
}

// Translates a code chosen in others into one for items. If 1 is Red in others and items has (2,
// Red), the result is 2. If items has no Red but gives 1 to Blue, the result is nothing, as 1
// would change the answer. What others doesn't know is passed on as it is.
std::optional<std::u16string> FindChosenItem(
    const ListItems& items, const ListItems& others, std::u16string_view chosen)
{
    const auto code = &ListItems::value_type::first, text = &ListItems::value_type::second;
    const auto there = std::ranges::find(others, chosen, code);
    if (there == others.end() || std::ranges::find(items, *there) != items.end())
        return std::u16string{chosen};
    if (const auto same = std::ranges::find(items, there->second, text); same != items.end())
        return same->first;
    // Where code and text are the same, the word is the answer itself and may be kept, unless it
    // is a code for something else in items.
    const bool isText = there->first == there->second; // which some lists take from everybody
    return isText && std::ranges::find(items, chosen, code) == items.end()
        ? std::optional<std::u16string>{chosen}
        : std::nullopt;
}

void CodesBesideWords::addList(
    const std::u16string& column, const ListItems& items, bool areButtons)
{
    // An item whose code is its text can't be confused with a word, so it is not collected. A
    // column with no other items is then never found by contains.
    for (const auto& [code, text] : items)
        if (code != text) {
            codes_[column].insert(code);
            if (!areButtons)
                lists_.insert(column);
        }
}

void CodesBesideWords::addButtons(const std::u16string& column, std::set<std::u16string> states)
{
    if (!states.empty())
        states_[column].insert(std::move(states));
}

// Whether codes of a list share the column with something that isn't one of them: written text, or
// the states of buttons without words. Without collected codes it is false. All forms must have
// been added before.
bool CodesBesideWords::contains(const std::u16string& column) const
{
    const auto codes = codes_.find(column);
    if (codes == codes_.end())
        return false;
    const auto isCode = [&](const std::u16string& state) { return codes->second.contains(state); };
    // The second button is not the item with the code 2.
    const auto areOthers = [&](const std::set<std::u16string>& states) {
        // With the codes 1 and 2 from buttons that have texts, the wordless states {1, 2} fit.
        // From a choice list they don't, because numbers of buttons may just be places.
        return std::ranges::none_of(states, isCode)
            || (lists_.contains(column) && !numbersAmong(states).empty());
    };
    const auto buttons = states_.find(column);
    return texts_.contains(column)
        || (buttons != states_.end() && std::ranges::any_of(buttons->second, areOthers));
}

// Collects the different sets of numbers that a column has in the forms. An empty set stands for a
// form where the column is a list or a text field.
void NumbersOfButtons::add(const FormLists& form)
{
    for (const auto& [column, numbers] : form.buttons) {
        numbers_[WithoutIndices(column)].insert(numbers);
        if (!form.items.contains(column))
            withoutTexts_.insert(WithoutIndices(column));
    }
    // Lists have none, nor has what people write.
    for (const auto& [column, items] : form.items)
        if (!form.buttons.contains(column))
            numbers_[WithoutIndices(column)].emplace();
    for (const std::u16string& text : listTextFields({&form}))
        if (std::ranges::none_of(form.buttons,
                [&](const auto& buttons) { return WithoutIndices(buttons.first) == text; }))
            numbers_[text].emplace();
}

std::set<std::u16string> NumbersOfButtons::findOthers() const
{
    std::set<std::u16string> others;
    // More than one set means that the forms disagree, as with {1, 2} in one and {1, 2, 3} in
    // another, or with buttons in one and a list in another. The lookup can't fail, since add
    // enters a column in numbers_ before withoutTexts_.
    for (const std::u16string& column : withoutTexts_)
        if (numbers_.at(column).size() > 1)
            others.insert(column);
    return others;
}

void ListsOfRows::add(const std::string& rowKey, FormLists lists)
{
    // Rows have pointers to the stored copy, and equal lists share one. That keeps memory low for
    // many answers to one form, and lets findMixedLists compare each once.
    ofRows_[rowKey].insert(&*known_.insert(std::move(lists)).first);
}

void ListsOfRows::rename(
    const std::string& rowKey, const std::function<std::u16string(const std::u16string&)>& name)
{
    const auto row = ofRows_.find(rowKey);
    if (row == ofRows_.end())
        return;
    // Stored lists may belong to other rows too, so they are not changed: the row gets renamed
    // copies. Its set is emptied first, because add inserts into that same set while the loop is
    // running.
    for (const FormLists* const lists : std::exchange(row->second, {}))
        add(rowKey, lists->rename(name));
}

// Takes the lists from one row, whose cells are then no longer looked up as codes. Captions and
// language stay for telling the languages apart.
void ListsOfRows::dropItems(const std::string& rowKey)
{
    const auto row = ofRows_.find(rowKey);
    if (row == ofRows_.end())
        return;
    for (const FormLists* const lists : std::exchange(row->second, {}))
        add(rowKey, wordsOf(*lists));
}

// Sorts out a row's cells with lists that don't belong to it for certain. With (1, Red), a cell
// with "Red" shows that the list fits, so it is kept for the row. A cell with "1" could mean
// something else and is entered in unknownCodes instead.
void NoteUnknownCodes(const std::string& rowKey, const FormLists& lists, CollectedFiles& collected)
{
    FormLists known = wordsOf(lists); // with those lists whose items the row has in words
    for (const auto& [column, cell] : collected.rows[rowKey]) {
        const std::u16string code = UnquoteCell(cell.units());
        const ListItems* const items = findList(lists, column.units());
        // The full name is looked up here, without the fallback of findList. If it is found,
        // findList has found the same entry, so items isn't null.
        if (const auto list = lists.items.find(std::u16string{column.units()});
            list != lists.items.end() && !code.empty() && !FindItemText(*items, code)
            && HasItem(*items, code)) {
            known.items.insert(*list);
            if (lists.closed.contains(list->first))
                known.closed.insert(list->first);
        }
        const auto buttons = lists.buttons.find(std::u16string{column.units()});
        // A changed text shows that the cell had a code in it. Numbers of buttons are asked for
        // separately, as buttons without texts have no items that could change them.
        if ((items && !code.empty() && showItems(*items, code) != code)
            || (buttons != lists.buttons.end() && buttons->second.contains(code)))
            collected.unknownCodes[WithoutIndices(column.units())].insert(rowKey);
    }
    collected.items.add(rowKey, std::move(known));
}

// Reports without changing cells, for output that keeps the codes. That forms have other words for
// the same codes isn't told here, as the codes still agree.
void TellMixedCodes(CollectedFiles& collected)
{
    tellOfUnknown("UnknownCodes", collected.unknownCodes, collected.reports);
    tellOfUnknown("UnknownDates", collected.openDates, collected.reports);
    const MixedLists found = findMixedLists(collected);
    tellOfLists("MixedXMLCodes", found.mixed, collected.reports);
    collected.reports.addOtherNumbers(found.otherNumbers);
}

// Of buttons in a form of the row, which have no other text for it.
static bool isState(
    const std::set<const FormLists*>& forms, const CAS::Text& column, const std::u16string& text)
{
    // "Off" is accepted for any buttons without words, although it isn't among their codes when no
    // button is chosen.
    return std::ranges::any_of(forms, [&](const FormLists* form) {
        const auto buttons = form->states.find(std::u16string{column.units()});
        return buttons != form->states.end() && (text == u"Off" || buttons->second.contains(text));
    });
}

// Replaces codes by texts in the mixed columns, row by row with the lists of that row. It also
// fills unknownCodes, so it has to run before these are reported.
static void writeTexts(CollectedFiles& collected, const std::set<std::u16string>& mixed)
{
    if (mixed.empty())
        return;
    const ItemsOfColumns known{collected, mixed};
    for (const auto& [key, lists] : collected.items.get()) {
        std::vector<XFAOwnValue> undecided;
        for (auto& [column, cell] : collected.rows[key]) {
            const std::u16string text = UnquoteCell(cell.units()),
                                 name = WithoutIndices(column.units());
            // The second lookup is for the columns below a list with several choices, which have
            // one more part in their names than the list in mixed.
            if (text.empty()
                || !(mixed.contains(name) || mixed.contains(name.substr(0, name.rfind(u'.')))))
                continue;
            const std::set<std::u16string> shown = FindTextsOfCode(lists, column.units(), text);
            // One meaning is written into the cell. Several leave the code in place and report it
            // as undecided. With none, the row has no list for the column and the cell stays.
            if (shown.size() == 1)
                cell.setFromUnicode(QuoteCell(*shown.begin()));
            else if (!shown.empty())
                undecided.emplace_back(column).value.setFromUnicode(text);
            // The cell is read again, since it may have its text by now: a 1 that has become Red
            // is known, while a 7 that no list explains is noted. Undecided cells are left out, as
            // they are reported already.
            if (shown.size() <= 1 && !isState(lists, column, text)
                && known.isCode(name, UnquoteCell(cell.units())))
                collected.unknownCodes[name].insert(key);
        }
        collected.reports.addValues("InputReports/Undecided", GetRowName(key), undecided);
    }
}

// The order matters: shared codes are read before writeTexts replaces them, and unknown codes are
// told of after it has added its own.
void WriteTextsOfMixedCodes(CollectedFiles& collected)
{
    tellOfSharedCodes(collected);
    const auto [mixed, inOtherWords, otherNumbers] = findMixedLists(collected);
    writeTexts(collected, mixed);
    tellOfUnknown("UnknownCodes", collected.unknownCodes, collected.reports);
    tellOfUnknown("UnknownDates", collected.openDates, collected.reports);
    tellOfLists("MixedCodes", mixed, collected.reports);
    tellOfLists("OtherWords", inOtherWords, collected.reports);
    collected.reports.addOtherNumbers(otherNumbers);
}
