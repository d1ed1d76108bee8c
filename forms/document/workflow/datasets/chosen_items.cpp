/*
 * Carries choices of lists, dropdowns and button groups from one version of a field to another.
 * The items of each field are read into a common list, and the rest is searching: a value is found
 * among the answer's own items, what it shows is looked up among the reader's, and the value there
 * is taken. Several choices travel as one text with commas, which split takes apart and readAs
 * joins again. Words that a cell would confuse with another item's value get an invisible mark,
 * which ShowChoices removes.
 */
#include "forms/document/workflow/datasets/chosen_items.h"

#include "forms/document/formdata/spreadsheet/data_rows.h"
#include "forms/document/formdata/spreadsheet/item_texts.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/util/strings/engine_strings.h"

#include <algorithm>
#include <optional>
#include <set>
#include <string>
#include <vector>

namespace {

using Kind = FieldAdaptor::Kind;

// Comparisons by meaning use what is shown, cells and data hold the value, and the code is what a
// translated list still has in common with its original.
struct Item {
    CAS::Text shown, value, code; // the last two differ in dropdowns of XFA forms
};

// None for other fields.
std::vector<Item> itemsOf(
    const FieldAdaptor& field, ListItems (*readItems)(CPDField&) = ReadListItems)
{
    std::vector<Item> items;
    const Kind kind = field.getKind();
    CPDField* const own = field.getPDField();
    // A field of the file is asked whether it has items. One that is known by its XFA node alone
    // goes by its kind.
    if (own ? !HasItems(*own)
            : kind != Kind::listBox && kind != Kind::comboBox && kind != Kind::exclusionGroup)
        return items;
    for (const auto& [code, text] : own ? readItems(*own) : ReadListItems(field.getXFANode())) {
        Item& item = items.emplace_back();
        item.shown.setFromUnicode(text);
        item.code.setFromUnicode(code);
        // An XFA dropdown item with the code "2" and the text "Blue" gets the value "Blue". In a
        // field of the file, its value would be "2".
        item.value = kind == Kind::comboBox && !own ? item.shown : item.code;
    }
    return items;
}

// The first match counts where several items are alike. The result points into the list, which has
// to outlive it.
const Item* find(const std::vector<Item>& items, CAS::Text Item::*key, const CAS::Text& text)
{
    const auto found = std::ranges::find_if(
        items, [&](const Item& item) { return (item.*key).compare(text) == 0; });
    return found == items.end() ? nullptr : &*found;
}

bool haveOtherValues(const std::vector<Item>& items, const std::vector<Item>& others)
{
    // The values are passed where codes are expected, so an XFA dropdown is compared by its texts
    // alone.
    const auto codesOf = [](const std::vector<Item>& list) {
        ListItems codes;
        for (const auto& [shown, value, code] : list)
            codes.emplace_back(value.units(), shown.units());
        return codes;
    };
    return HaveOtherCodes(codesOf(items), codesOf(others));
}

// A single one may have commas of its own.
std::vector<CAS::Text> split(const std::vector<Item>& items, Kind kind, const CAS::Text& choices)
{
    // In a list box "1,2" becomes two values, unless one item has just that value. Other kinds
    // have a single choice, and their text stays whole.
    return kind != Kind::listBox || find(items, &Item::value, choices) ? std::vector{choices}
                                                                       : SplitChoices(choices);
}

// It stands in front of words in a cell that would be taken for the value of another item.
constexpr char16_t noValue = u'\u2060'; // which nobody sees

CAS::Text markWords(const std::vector<Item>& items, Kind kind, const CAS::Text& words)
{
    // If "2" is the value of an item that shows "Blue", the typed word "2" is marked. If that item
    // shows "2" itself, both readings mean the same and the word stays as it is.
    const bool isList = kind == Kind::comboBox || kind == Kind::listBox; // others show their values
    const Item* const other = isList ? find(items, &Item::value, words) : nullptr;
    CAS::Text marked = words;
    if (other && other->shown.compare(words) != 0)
        marked.setFromUnicode(noValue + std::u16string{words.units()});
    return marked;
}

CAS::Text show(const std::vector<Item>& items, Kind kind, const CAS::Text& choices)
{
    std::string list;
    for (const CAS::Text& value : split(items, kind, choices)) {
        // A value that belongs to no item is passed on as it was written.
        const Item* const chosen = find(items, &Item::value, value);
        list += (list.empty() ? "" : ",") + (chosen ? chosen->shown : value).utf8();
    }
    return CAS::Text::fromUTF8(list);
}

// With haveSameValues, choices stay unchanged as long as the two lists don't contradict each
// other. With haveOwnTexts, a chosen item that the reader lacks is written out in words.
enum class Translations { haveSameValues, haveOwnTexts };

CAS::Text readAs(const FieldAdaptor& reader, const FieldAdaptor& own, const CAS::Text& choices,
    Translations translations)
{
    const Kind kind = own.getKind();
    // An XFA form that nobody has opened is known by its mirror, which has other values. So has a
    // copy that has lost its XFA part: the table shows that as it does the others.
    const bool isCopy = translations == Translations::haveOwnTexts && own.getPDField();
    // A field of another kind has no comparable values, so the table gets the words that the
    // answer showed.
    if (translations == Translations::haveOwnTexts && reader.getKind() != kind)
        return ReadWordsForTable(reader, show(itemsOf(own, ReadAnsweredItems), kind, choices));
    // A field of the file and a field of an XFA tree have different values for their items, and
    // such a pair is left alone unless it is the copy described above.
    if (choices.isEmpty() || reader.getKind() != kind
        || (!reader.getPDField() != !own.getPDField() && !isCopy))
        return choices;
    const std::vector<Item> items = itemsOf(own, ReadAnsweredItems);
    std::vector<Item> others = itemsOf(reader);
    // The cells of an XFA form's dropdown hold what it shows, so the codes in its mirror are
    // replaced before anything is compared.
    if (isCopy && kind == Kind::comboBox && reader.getPDField()
        && HasXFAForm(reader.getPDField()->getDocument()))
        for (Item& other : others)
            other.value = other.shown;
    std::vector<CAS::Text> values = split(items, kind, choices);
    // A value that is no item of the answer counts as understood, since there is no text by which
    // it could be translated.
    const auto meansSame = [&](const CAS::Text& value) {
        const Item* const chosen = find(items, &Item::value, value);
        const Item* const there = find(others, &Item::value, value);
        return !chosen || (there && there->shown.compare(chosen->shown) == 0);
    };
    if (std::ranges::all_of(values, meansSame)
        || (translations == Translations::haveSameValues && !haveOtherValues(items, others)))
        return choices;
    std::string list;
    // If "2" shows "Blue" in the answer and the reader has "Blue" as "1", the result is "1".
    // Without "Blue" in the reader, the word itself is written, marked only for the table.
    for (const CAS::Text& value : values) {
        const Item* const chosen = find(items, &Item::value, value);
        const Item* there = chosen ? find(others, &Item::shown, chosen->shown) : nullptr;
        if (there && find(others, &Item::value, there->value) != there)
            there = nullptr; // its value would be that of an item before it
        const bool isWords = !there && chosen && translations == Translations::haveOwnTexts;
        const std::string read = (there ? there->value
                : isWords               ? markWords(others, kind, chosen->shown)
                : chosen                ? chosen->shown
                                        : value)
                                     .utf8();
        list += (list.empty() ? "" : ",") + (kind == Kind::listBox ? EscapeChoice(read) : read);
    }
    return CAS::Text::fromUTF8(list);
}

}

CAS::Text ReadWordsForTable(const FieldAdaptor& reader, const CAS::Text& words)
{
    if (!reader)
        return words;
    const std::vector<Item> items = itemsOf(reader);
    const Kind kind = reader.getKind();
    // The whole text is tried first, as an item's value may contain commas. Only a list box whose
    // whole text needed no mark is looked at part by part.
    const CAS::Text marked = markWords(items, kind, words);
    if (kind != Kind::listBox || marked.compare(words) != 0)
        return marked;
    std::string list; // a part of "1,2" might be taken for an item, too
    for (const CAS::Text& part : SplitChoices(words))
        list += (list.empty() ? "" : ",") + EscapeChoice(markWords(items, kind, part).utf8());
    return CAS::Text::fromUTF8(list);
}

CAS::Text ReadChoicesAs(
    const FieldAdaptor& reader, const FieldAdaptor& own, const CAS::Text& choices)
{
    return readAs(reader, own, choices, Translations::haveSameValues);
}

CAS::Text ReadChoicesForTable(
    const FieldAdaptor& reader, const FieldAdaptor& own, const CAS::Text& choices)
{
    return readAs(reader, own, choices, Translations::haveOwnTexts);
}

bool HasOtherCodes(const FieldAdaptor& reader, const FieldAdaptor& own)
{
    // Without both fields, or with fields of different kinds, the answer is no.
    return reader && own && reader.getKind() == own.getKind()
        && haveOtherValues(itemsOf(own), itemsOf(reader));
}

namespace {

// With radio buttons that have no texts of their own. One box alone offers nothing.
std::vector<Item> choicesOf(const FieldAdaptor& field, ListItems (*readItems)(CPDField&))
{
    std::vector<Item> items = itemsOf(field, readItems);
    const std::set<std::u16string> states = items.empty() && field.getPDField()
        ? ReadWordlessStates(*field.getPDField())
        : std::set<std::u16string>{};
    if (states.size() > 1)
        for (const std::u16string& state : states) {
            // Text, value and code are all the name of the state, so the comparisons by text work
            // for these buttons, too.
            Item& item = items.emplace_back();
            item.code.setFromUnicode(state);
            item.shown = item.value = item.code;
        }
    return items;
}

}

CAS::Text FindChoicesNotOffered(
    const FieldAdaptor& reader, const FieldAdaptor& own, const CAS::Text& choices)
{
    // Dropdowns and list boxes may be compared with each other, while check boxes and button
    // groups are compared with their own kind alone.
    const auto isForOne = [](const FieldAdaptor& field) {
        return field.getKind() != Kind::listBox && field.getKind() != Kind::comboBox;
    };
    if (choices.isEmpty() || !reader || !own
        || (isForOne(own) ? reader.getKind() != own.getKind() : isForOne(reader)))
        return {};
    const std::vector<Item> items = choicesOf(own, ReadAnsweredItems),
                            others = choicesOf(reader, ReadListItems);
    const auto isThere = [](const std::vector<Item>& list, const Item& item) {
        return std::ranges::any_of(list, [&](const Item& other) {
            return FoldName(other.shown).compare(FoldName(item.shown)) == 0;
        });
    };
    // Worked out at the first item that is missing, and then kept for the others: the list counts
    // as translated if none of its own texts is in the reader.
    std::optional<bool> isTranslated;
    std::string list;
    for (const CAS::Text& value : split(items, own.getKind(), choices)) {
        const Item* const chosen = find(items, &Item::value, value);
        if (others.empty() || !chosen || value.isEmpty() || FoldName(chosen->shown).isEmpty()
            || isThere(others, *chosen))
            continue;
        if (!isTranslated)
            isTranslated = std::ranges::none_of(
                items, [&](const Item& item) { return isThere(others, item); });
        // With "Rot" (1) and "Blau" (2) against "Red" (1) and "Blue" (2), no text agrees, and
        // "Rot" is not reported because its code 1 exists there. If one text did agree, a missing
        // one would be reported whatever its code.
        if (!*isTranslated || !find(others, &Item::code, chosen->code))
            list += (list.empty() ? "" : ",") + chosen->shown.utf8();
    }
    return CAS::Text::fromUTF8(list);
}

bool IsOwnItem(const FieldAdaptor& reader, const FieldAdaptor& own, const CAS::Text& typed)
{
    const std::vector<Item> items = choicesOf(own, ReadAnsweredItems);
    return std::ranges::any_of(split(items, own.getKind(), typed), [&](const CAS::Text& text) {
        // The typed words are what an item shows, while FindChoicesNotOffered expects its value,
        // so they are translated in between.
        const Item* const chosen = find(items, &Item::shown, text);
        return chosen && !FindChoicesNotOffered(reader, own, chosen->value).isEmpty();
    });
}

bool ShowsItem(const FieldAdaptor& list, const CAS::Text& text)
{
    return list && find(itemsOf(list), &Item::shown, text);
}

CAS::Text ShowChoices(const FieldAdaptor& field, const CAS::Text& choices)
{
    std::u16string shown{show(itemsOf(field), field.getKind(), choices).units()};
    // Marks that markWords has put into a cell are taken out, so that the result equals the plain
    // words again.
    std::erase(shown, noValue);
    CAS::Text text;
    text.setFromUnicode(shown);
    return text;
}
