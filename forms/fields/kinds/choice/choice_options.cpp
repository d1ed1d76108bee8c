/*
 * Reads the items of a choice field from `Opt` and works out which are selected. The indices in
 * `I` are taken if they agree with `V`; failing that, what a combo box has drawn may decide
 * between items of equal value; failing that, the values in `V` are looked up among the items.
 * buildOptionList puts this together for the rest of the class, and getDisplayText follows a
 * similar order for the text to show. Apart from setOptArray, the code here only reads the
 * entries.
 */
#include "forms/fields/kinds/choice/choice_field.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/support/form_objects.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/pdf/replace_entry.h"
#include "pellumo/api/shown_text.h"

#include <set>
#include <string>
#include <unordered_set>

// The items of choice fields, and which of them are selected.

namespace {

FormString textOf(CosObj object, FormString::Kind kind)
{
    return FormString::fromCosObj(object).storedAs(kind);
}

FormString emptyText(FormString::Kind kind)
{
    return FormString::plain("").as(kind);
}

// An item is either one text or an array of export value and display text, in that order, while
// ChoiceOption has the display text first. [(a) (Apple)] gives {Apple, a}. An array with one
// element counts as plain text, with no export value.
ChoiceOption readOption(CosObj item, FormString::Kind kind)
{
    if (!IsArray(item))
        return {textOf(item, kind), {}};
    FormString exportValue = textOf(Cos.getArrayItem(item, 0), kind);
    if (Cos.getArrayLength(item) < 2)
        return {exportValue, {}};
    return {textOf(Cos.getArrayItem(item, 1), kind), std::move(exportValue)};
}

// Several items may have the value that another program has written alone. What it has drawn tells
// which of them was chosen.
std::optional<std::vector<std::uint32_t>> findDrawnItem(CChoiceBasedField& field, CosObj items)
{
    const CosObj value = field.getEntry("V"_atom);
    // Only a combo box shows its one choice as text, so for other fields, or without a string in
    // `V`, the drawing can't decide anything.
    if (!(field.getFlags() & flagCombo) || Cos.getObjectType(value) != CosKind::string
        || HasXFAForm(field.getDocument()) || !field.hasWidgets())
        return {};
    const CosObj looks = Cos.getDictEntry(field.getWidgetAnnotDict(nullptr, 0), "AP"_atom);
    const CosObj look = IsDict(looks) ? Cos.getDictEntry(looks, "N"_atom) : looks;
    if (Cos.getObjectType(look) != CosKind::stream)
        return {};
    const FormString key = textOf(value, FormString::pdfText);
    std::vector<std::pair<std::uint32_t, FormString>> same;
    // The index counts every item, matching or not, so that it stays the position in `Opt`.
    for (std::uint32_t i = 0; const CosObj item : GetArrayItems(items)) {
        if (textOf(IsArray(item) ? Cos.getArrayItem(item, 0) : item, FormString::pdfText) == key)
            same.emplace_back(i, readOption(item, FormString::pdfText).display);
        ++i;
    }
    // With one match or none there is nothing to decide, and the drawing need not be read.
    if (same.size() < 2)
        return {};
    const std::string drawn = CAS::Text::own(readDrawnText(look)).utf8();
    for (const auto& [place, text] : same)
        if (text.toText().utf8() == drawn)
            return std::vector{place};
    // When the drawn text is none of the candidates, the caller looks up `V` instead, which means
    // the first of them.
    return {};
}

std::vector<ChoiceOption> readOptions(CosObj items, FormString::Kind kind)
{
    std::vector<ChoiceOption> options;
    const std::int32_t count = IsArray(items) ? Cos.getArrayLength(items) : 0;
    options.reserve(count);
    for (std::int32_t i = 0; i < count; ++i)
        options.push_back(readOption(Cos.getArrayItem(items, i), kind));
    return options;
}

}

// Anything but an array gives exactly one string, so a missing value comes out as one text and not
// as an empty vector. Only an empty array gives none. Elements that are dictionaries stand for
// their own `V`.
std::vector<FormString> ValueStringsFromObject(CosObj value, FormString::Kind kind)
{
    if (!IsArray(value))
        return {textOf(value, kind)};
    std::vector<FormString> strings;
    const std::int32_t count = Cos.getArrayLength(value);
    for (std::int32_t i = 0; i < count; ++i) {
        CosObj item = Cos.getArrayItem(value, i);
        strings.push_back(textOf(IsDict(item) ? Cos.getDictEntry(item, "V"_atom) : item, kind));
    }
    return strings;
}

// Goes through the options once and strikes off each key at the first option that has it. The
// result therefore has the order of the options, and of several options with one key only the
// first is found. The keys Cherry, a, x, a give {0, 2}, with `all` false because x is left over.
// Without keys nothing is found, yet `all` is true, so callers have to check for an empty result
// too.
std::vector<std::uint32_t> FindOptions(
    const std::vector<ChoiceOption>& options, const std::vector<FormString>& keys, bool* all)
{
    std::unordered_set<std::u16string> wanted;
    for (const FormString& key : keys)
        wanted.insert(key.units());
    std::vector<std::uint32_t> found;
    for (std::uint32_t i = 0; i < options.size() && !wanted.empty(); ++i)
        if (wanted.erase(options[i].key().units()))
            found.push_back(i);
    if (all)
        *all = wanted.empty();
    return found;
}

// The field's own `Opt` goes first. Only when it is missing does the one in the first widget's
// dictionary count.
CosObj CChoiceBasedField::getOptArray()
{
    CosObj items = readEntry("Opt"_atom);
    if (IsNull(items) && hasWidgets())
        if (CosObj widget = getWidgetAnnotDict(nullptr, 0); IsDict(widget))
            return Cos.getDictEntry(widget, "Opt"_atom);
    return items;
}

void CChoiceBasedField::setOptArray(CosObj options)
{
    if (IsArray(options) && Cos.getArrayLength(options) > 0) {
        ReplaceDictEntry(getDict(), "Opt"_atom, options);
    } else {
        // Both places have to be cleared, or getOptArray would fall back to the widget's items
        // after the field's are gone.
        Cos.removeDictEntry(getDict(), "Opt"_atom);
        if (hasWidgets())
            if (CosObj widget = getWidgetAnnotDict(nullptr, 0); IsDict(widget))
                Cos.removeDictEntry(widget, "Opt"_atom);
    }
    // The old indices point into the old items, so they can't stay. A caller that wants a
    // selection has to commit it afterwards.
    ReplaceDictEntry(getDict(), "I"_atom, Cos.getNullObject());
}

std::vector<FormString> CChoiceBasedField::getValueStrings(FormString::Kind kind)
{
    return ValueStringsFromObject(getEntry("V"_atom), kind);
}

// Programs that know nothing of `I` leave it as it was when they write another value.
std::optional<std::vector<std::uint32_t>> CChoiceBasedField::getSelectedIndices()
{
    CosObj entry = readEntry("I"_atom);
    CosObj items = getOptArray();
    if (!IsArray(entry))
        return findDrawnItem(*this, items);
    const std::int32_t itemCount = IsArray(items) ? Cos.getArrayLength(items) : 0;
    // The set sorts the indices and drops duplicates: [2 9 0 2] with three items becomes {0, 2}.
    // Whatever is no integer or out of range is passed over.
    std::set<std::uint32_t> indices;
    for (CosObj index : GetArrayItems(entry))
        if (Cos.getObjectType(index) == CosKind::integer && Cos.getInteger(index) >= 0
            && Cos.getInteger(index) < itemCount)
            indices.insert(static_cast<std::uint32_t>(Cos.getInteger(index)));

    // The order of the values in `V` doesn't matter, but their number does: two selected items
    // that share a value need that value twice. With `V` (b) and `I` [0] the sets are {a} and {b},
    // so the indices are out of date.
    std::multiset<std::u16string> keys, values;
    for (const std::uint32_t index : indices)
        keys.insert(readOption(
            Cos.getArrayItem(items, static_cast<std::int32_t>(index)), FormString::pdfText)
                        .key()
                        .units());
    if (CosObj value = getEntry("V"_atom); !IsNull(value))
        for (const FormString& text : ValueStringsFromObject(value, FormString::pdfText))
            values.insert(text.units());
    if (keys != values)
        return findDrawnItem(*this, items);
    return std::vector(indices.begin(), indices.end());
}

ChoiceOptionList CChoiceBasedField::buildOptionList(FormString::Kind kind)
{
    ChoiceOptionList list;
    list.options = readOptions(getOptArray(), kind);
    if (list.options.empty())
        return list;

    if (std::vector<FormString> values = getValueStrings(FormString::pdfText); !values.empty()) {
        // A field for one item goes by the first value: [(b) (a)] selects item 1 alone.
        if (!(getFlags() & flagMultiSelect))
            values.resize(1);
        const auto indices = getSelectedIndices();
        list.selected = indices ? *indices : FindOptions(list.options, values);
    }
    // The default value is looked up by key like any other, and the first match wins. Without a
    // match defaultIndex keeps its initial value.
    if (const FormString byDefault = getDVText(kind); !byDefault.isEmpty())
        if (const auto found = FindOptions(list.options, {byDefault}); !found.empty())
            list.defaultIndex = static_cast<std::int32_t>(found.front());
    return list;
}

CAS::Text ChoiceListContent::getSelectedText() const
{
    CAS::Text items;
    for (const std::uint32_t index : selected) {
        // Indices beyond the texts are left out, so the content can be joined even if the two
        // don't fit together. {0, 2} of the fruits gives "Apple, Cherry".
        if (index >= texts.size())
            continue;
        if (!items.isEmpty())
            items.append(CAS::Text::fromUTF8(", "));
        items.append(texts[index]);
    }
    return items;
}

ChoiceListContent CChoiceBasedField::getListContent()
{
    ChoiceOptionList list = buildOptionList(FormString::pdfText);
    ChoiceListContent content;
    content.selected = std::move(list.selected);
    content.texts.reserve(list.options.size());
    for (const ChoiceOption& option : list.options)
        content.texts.push_back(option.display.toText());
    return content;
}

// An empty text gives an empty text, while a text that no item shows gives null, so callers can
// tell the two apart. For an item without an export value the result is the display text itself.
FormString CChoiceBasedField::exportValueForDisplay(const FormString& text, FormString::Kind kind)
{
    if (text.isEmpty())
        return emptyText(kind);
    for (CosObj item : GetArrayItems(getOptArray()))
        if (const ChoiceOption option = readOption(item, FormString::pdfText);
            option.display == text)
            return option.key().storedAs(kind);
    return {};
}

FormString CChoiceBasedField::displayValueForExport(const FormString& text, FormString::Kind kind)
{
    if (text.isEmpty())
        return emptyText(kind);
    // Only items with a separate display text are considered. For a plain item the result is null,
    // and getDisplayText then shows the value as it is.
    for (CosObj item : GetArrayItems(getOptArray()))
        if (IsArray(item) && Cos.getArrayLength(item) > 1
            && textOf(Cos.getArrayItem(item, 0), FormString::pdfText) == text)
            return readOption(item, FormString::pdfText).display.storedAs(kind);
    return {};
}

FormString CChoiceBasedField::getDisplayText(FormString::Kind kind)
{
    // The indices come before the value, since only they can tell apart items of equal value. Of
    // several selected items the first one's text is taken.
    if (const auto indices = getSelectedIndices(); indices && !indices->empty())
        return readOption(
            Cos.getArrayItem(getOptArray(), static_cast<std::int32_t>(indices->front())), kind)
            .display;
    // Some programs write an array for a single item.
    const std::vector<FormString> values = getValueStrings(FormString::pdfText);
    // Several values without indices that fit them have no one text that could be shown.
    if (values.size() != 1)
        return emptyText(kind);
    const FormString display = displayValueForExport(values.front(), kind);
    return display ? display : values.front();
}
