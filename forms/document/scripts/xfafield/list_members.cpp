/*
 * Scripts use these members to read and change the items of a choice list and the selection in it.
 * Shown texts and saved values sit in two parallel lists, and the functions that edit items change
 * both, so that an index means the same entry in each. Readers ask for the lists with Items::peek,
 * editors with Items::paired through requireChangeableItems. A selection is written to the field's
 * value by select, as one text or as a list of texts, and getCurrentValueIndices turns either form
 * back into indices.
 */
#include "forms/document/scripts/xfafield/xfa_field.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/host/script_engine/script_values.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/items.h"
#include "forms/xfa/template/content/value.h"
#include "pellumo/api/ascii.h"

// What these members select is stored by its shown text, not by the value that is saved.

namespace {

using Items = XFAFieldImpl::Items;

// Fails the call for anything but a choice list, so callers use field and widget without a test of
// their own.
XFAFieldParts requireList(const ScriptCall& call)
{
    XFAFieldParts parts(call);
    if (!parts.is(XFATag::choiceList))
        call.fail();
    return parts;
}

bool selectsSeveral(const XFAFieldParts& list)
{
    return list.widget->getEnum<XFAOpen>(XFATag::open) == XFAOpen::multiSelect;
}

// Both are null for a list that selects several: those keep their items.
XFAFieldImpl::ItemLists requireChangeableItems(const ScriptCall& call)
{
    const XFAFieldParts list = requireList(call);
    // Callers test only the display list and, when it is null, return without an error or a
    // change.
    return selectsSeveral(list) ? XFAFieldImpl::ItemLists()
                                : list.field->getItemLists(Items::paired);
}

xqString textOf(XFANodeImpl* entry)
{
    // A null entry, or one that is not text, gives the empty string, so the result of a failed
    // lookup can be passed straight in.
    auto* text = castObject<XFATextImpl>(entry);
    return text ? xqString(text->getText().view()) : xqString::getEmpty();
}

// Adds a text for every child, even an empty one, so that positions in the vector match item
// indices.
std::vector<xqString> textsOf(XFAItemsImpl& items)
{
    std::vector<xqString> texts;
    for (XFANodeImpl* entry : items.children())
        texts.push_back(textOf(entry));
    return texts;
}

void select(XFAFieldImpl& field, std::span<const xqString> texts)
{
    auto& value = static_cast<XFAValueImpl&>(*field.getElement(XFATag::value));
    // One text is stored as plain text; any other number goes into exData, which can hold several.
    // The casts rely on replaceContent returning content of the kind asked for.
    if (texts.size() == 1)
        return static_cast<XFATextImpl&>(*value.replaceContent(XFATag::text)).setValue(texts[0]);
    const XFANode content = value.replaceContent(XFATag::exData);
    content->setText("text/xml"_xq, XFATag::contentType);
    static_cast<XFAExDataImpl&>(*content).setValues(texts);
}

void getNumItems(ScriptCall& call)
{
    const auto items = requireList(call).field->getItemLists(Items::peek).display;
    call.answer(items ? static_cast<std::int32_t>(items->getChildCount()) : 0);
}

// Stricter than requireList, which a combo box passes too.
XFAFieldParts requireListBox(const ScriptCall& call)
{
    XFAFieldParts parts(call);
    if (!parts.isListBox())
        call.fail();
    return parts;
}

void getMultipleSelection(ScriptCall& call)
{
    call.answer(selectsSeveral(requireListBox(call)));
}

void setMultipleSelection(ScriptCall& call)
{
    RequireXFAFieldChange(call);
    const bool several = call.toBool();
    // The attribute is written only if the answer would change, so false does not overwrite an
    // open mode that already allows just one selection.
    if (const XFAFieldParts list = requireListBox(call); selectsSeveral(list) != several)
        list.widget->setEnum(several ? XFAOpen::multiSelect : XFAOpen::always, XFATag::open);
}

void getCommitOnSelChange(ScriptCall& call)
{
    call.answer(
        requireList(call).widget->getEnum<XFACommitOn>(XFATag::commitOn) == XFACommitOn::select);
}

void setCommitOnSelChange(ScriptCall& call)
{
    RequireXFAFieldChange(call);
    const XFACommitOn moment = call.toBool() ? XFACommitOn::select : XFACommitOn::exit;
    requireList(call).widget->setEnum(moment, XFATag::commitOn);
}

void getCurrentValueIndices(ScriptCall& call)
{
    const XFAField field = requireList(call).field;
    const auto items = field->getItemLists(Items::peek).display;
    std::vector<xqString> selected;
    // Without items there is nothing to look up: content stays null, selected stays empty and the
    // answer is -1, as for a field with no value. The two casts match the two forms that select
    // writes.
    XFANodeImpl* content = items ? PeekXFAChoice(field, XFATag::value) : nullptr;
    if (auto* text = castObject<XFATextImpl>(content))
        selected = {text->getValue()};
    else if (auto* list = castObject<XFAExDataImpl>(content))
        selected = list->getValues();
    if (selected.empty())
        return call.answer(-1);

    // Texts are compared without regard to the case of ASCII letters. As emplace keeps the first
    // entry for a key, items "Red", "Blue", "red" put "RED" at 0 and "Blue" at 1; the index
    // advances for duplicates too.
    const auto folded = [](const xqString& text) { return toASCIILower(text.view()); };
    std::unordered_map<std::string, double> places;
    for (double index = 0; const xqString& text : textsOf(*items))
        places.emplace(folded(text), index++);
    std::vector<double> indices;
    for (const xqString& text : selected) {
        const auto place = places.find(folded(text));
        // A selected text that is no item keeps its position in the answer as -1.
        indices.push_back(place == places.end() ? -1 : place->second);
    }
    // One index is answered as a number, several as an array.
    indices.size() == 1 ? call.answer(indices[0]) : call.answer(indices);
}

void setCurrentValueIndices(ScriptCall& call)
{
    if (!XFAFieldParts(call))
        call.fail();
    // Selecting fills in the form and leaves its design alone, hence this check where the members
    // that edit items use RequireXFAFieldChange.
    if (!CanFillInForm(call.document(), nullptr))
        FailScriptCall(ScriptError::notAllowed);
    std::vector<std::int32_t> indices;
    // A value that is neither number nor object leaves indices empty, which fails below.
    if (call.type() == ScriptType::number)
        indices = {call.toInt()};
    else if (call.type() == ScriptType::object)
        ForEachScriptElement(
            call.toObject(), [&](ScriptValue index) { indices.push_back(ESHFT.toInt(index)); });

    const XFAFieldParts list = requireList(call);
    const auto items = list.field->getItemLists(Items::peek).display;
    // Indices must rise strictly: adjacent_find looks for a neighbour that is not larger, so 0, 2,
    // 5 passes while 2, 2 and 3, 1 fail. That order makes it enough to test the first against 0
    // and the last against the item count. The test for empty must stay ahead of front() and
    // back().
    if (!items || indices.empty() || (indices.size() > 1 && !selectsSeveral(list))
        || std::ranges::adjacent_find(indices, std::greater_equal()) != indices.end()
        || indices.front() < 0 || std::cmp_greater_equal(indices.back(), items->getChildCount()))
        call.fail();
    std::vector<xqString> texts;
    for (const std::int32_t index : indices)
        texts.push_back(textOf(items->getChildAt(static_cast<std::size_t>(index))));
    select(*list.field, texts);
}

void getItemAt(ScriptCall& call)
{
    XFAFieldRecordOf(call);
    std::int32_t index = 0;
    bool wantsExportValue = true;
    call.parse({{"nIdx", index, Parameter::required}, {"bExportValue", wantsExportValue}});
    const auto [display, save] = requireList(call).field->getItemLists(Items::peek);
    const auto items = wantsExportValue ? save : display;
    if (!items)
        return;
    // A negative index answers with the empty text, one past the end with the last item: of three
    // items, index 7 gives the third.
    XFANodeImpl* entry = index < 0 ? nullptr : items->getChildAt(static_cast<std::size_t>(index));
    AnswerEngineText(call, textOf(entry || index < 0 ? entry : items->getLastChild()));
}

void deleteItemAt(ScriptCall& call)
{
    RequireXFAFieldChange(call);
    // The default makes a call without an index fail below, though a list that selects several
    // returns before that.
    std::int32_t index = -1;
    call.parse({{"nIdx", index}});
    const auto [display, save] = requireChangeableItems(call);
    if (!display)
        return;
    if (index < 0)
        call.fail();
    // Both lists lose the same index, or the later pairs of shown and saved texts would no longer
    // match.
    for (const auto& items : {display, save})
        items->removeItem(static_cast<std::size_t>(index));
}

void insertItemAt(ScriptCall& call)
{
    RequireXFAFieldChange(call);
    FormString givenName, givenValue;
    std::int32_t index = 0;
    call.parse(
        {{"cName", givenName, Parameter::required}, {"cExport", givenValue}, {"nIdx", index}});
    const xqString name = XQStringFromFormString(givenName);
    const xqString value = XQStringFromFormString(givenValue);
    if (name.isEmpty())
        FailScriptCall(ScriptError::refusedArgument);
    const auto [display, save] = requireChangeableItems(call);
    // A shown text that is already there is not added again, as the selection is stored by that
    // text and could not tell the two apart.
    if (!display || std::ranges::count(textsOf(*display), name) > 0)
        return;
    // Without an export value the name is saved as well as shown.
    for (const auto& [items, text] :
        {std::pair{display, name}, std::pair{save, value.isEmpty() ? name : value}}) {
        // The item is appended, then moved in front of the one at the index. With A, B, C and
        // index 1, D is appended and moved before B, giving A, D, B, C. Index 3 finds D itself,
        // which must not be inserted before itself; a negative or larger index also leaves it
        // last.
        items->addItem(text);
        const XFANode entry = items->getLastChild();
        XFANodeImpl* before
            = index < 0 ? nullptr : items->getChildAt(static_cast<std::size_t>(index));
        if (before && before != entry.get())
            items->insertChild(*entry, *before);
    }
}

void setItems(ScriptCall& call)
{
    RequireXFAFieldChange(call);
    ScriptObject array = nullptr;
    call.parse({{"oArray", array, Parameter::required}});
    // The whole array is converted before a list is touched, so a failure halfway leaves the old
    // items in place.
    std::vector<std::pair<xqString, xqString>> entries; // shown and saved
    ForEachScriptElement(array, [&](ScriptValue element) {
        const ScriptObject pair = ESHFT.getValueType(element) == ScriptType::object
            ? ESHFT.toObject(element, true)
            : nullptr;
        // An array of two gives the shown and the saved text; any other element serves as both.
        // ["Red", "r"] shows Red and saves r, while "Blue" is shown and saved alike.
        const bool isPair = ESHFT.getArrayLength(pair) == 2;
        const xqString shown = ToEngineText(isPair ? GetScriptElement(pair, 0) : element);
        entries.emplace_back(shown, isPair ? ToEngineText(GetScriptElement(pair, 1)) : shown);
    });
    if (entries.empty())
        FailScriptCall(ScriptError::refusedArgument);

    const auto [display, save] = requireChangeableItems(call);
    if (!display)
        return;
    display->removeAllItems();
    save->removeAllItems();
    for (const auto& [shown, saved] : entries) {
        display->addItem(shown);
        save->addItem(saved);
    }
    // With two or more entries the first becomes the field's value; a single entry leaves the
    // value alone. The span covers one text, so select stores it as plain text.
    if (entries.size() > 1)
        select(*requireList(call).field, {&entries.front().first, 1});
}

void clearItems(ScriptCall& call)
{
    RequireXFAFieldChange(call);
    // Only the items are removed here; the field's value is not written.
    if (const auto [display, save] = requireChangeableItems(call); display) {
        display->removeAllItems();
        save->removeAllItems();
    }
}

constexpr ScriptMember listMembers[] = {
    ReadOnly<getNumItems>("numItems"),
    Property<getMultipleSelection, setMultipleSelection>("multipleSelection"),
    Property<getCurrentValueIndices, setCurrentValueIndices>("currentValueIndices"),
    Property<getCommitOnSelChange, setCommitOnSelChange>("commitOnSelChange"),
    Method<getItemAt>("getItemAt"),
    Method<insertItemAt>("insertItemAt"),
    Method<setItems>("setItems"),
    Method<clearItems>("clear"),
    Method<clearItems>("clearItems"),
    Method<deleteItemAt>("deleteItemAt"),
};

}

std::span<const ScriptMember> XFAFieldListMembers()
{
    return listMembers;
}
