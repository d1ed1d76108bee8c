/*
 * Brings the options of a choice field on the page in line with the item lists of its XFA field.
 * The items are read into an option list and compared with what the page field has, and just a
 * difference leads to a change, with the former state kept and the appearances drawn anew. Fields
 * whose items can't have changed are turned away before any list is built.
 */
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/undo/value_steps.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"

namespace {

// Where data has filled the list, and no web service or database.
bool areItemsData(XFANodeImpl& field)
{
    // One binding without a connection is enough, even if others name one.
    for (std::size_t i = 0; XFANodeImpl* binding = field.getChildByTag(XFATag::bindItems, i); ++i)
        if (binding->getText(XFATag::connection).isEmpty())
            return true;
    return false;
}

// Without a display list the result is empty, which makes the caller clear the field's options.
ChoiceOptionList itemsOf(XFAFieldImpl& field)
{
    ChoiceOptionList list;
    const auto [display, save] = field.getItemLists(XFAFieldImpl::Items::peek);
    if (!display)
        return list;
    const std::size_t count = display->getChildCount();
    // Keys are taken from the save list just when it is another list of the same length. With
    // three shown items and two saved ones, each shown text serves as its own key.
    const bool hasOwnKeys = save && save != display && save->getChildCount() == count;
    const xqString value = field.getItemValue();
    for (std::size_t i = 0; i < count; ++i) {
        const xqString shown = display->getItemText(i).value_or(xqString::getEmpty());
        const xqString key
            = hasOwnKeys ? save->getItemText(i).value_or(xqString::getEmpty()) : shown;
        if (key == value && list.selected.empty()) // several may have one key
            list.selected = {static_cast<std::uint32_t>(i)};
        // An item without a key of its own gets an empty one here, though the selection above is
        // found by its shown text.
        list.options.push_back({NewFormStringFromXQString(shown),
            hasOwnKeys ? NewFormStringFromXQString(key) : FormString()});
    }
    return list;
}

bool haveSameItems(const ChoiceOptionList& a, const ChoiceOptionList& b)
{
    // Order, shown texts and keys count, but not the selection. A new value alone therefore
    // doesn't rewrite the options.
    return std::ranges::equal(
        a.options, b.options, [](const ChoiceOption& one, const ChoiceOption& other) {
            return one.display.compareChars(other.display) == 0
                && one.key().compareChars(other.key()) == 0;
        });
}

}

void XFAFieldMirror::syncChoiceListItems(XFANodeImpl& node, bool isForced)
{
    XFAFieldImpl* field = AsXFAField(&node);
    XFANodeImpl* widget = field ? PeekXFAWidget(*field) : nullptr;
    if (GetXFATag(widget) != XFATag::choiceList)
        return;
    // Three reasons let a field through: the caller forces it, a restored form state meets a list
    // filled from data, or its items were noted as changed. The test for an empty set spares
    // working out the field's expression.
    if (!isForced && !(isFormStateRestored && areItemsData(*field))
        && (changedItemFields.empty() || !changedItemFields.contains(field->getSOMExpression())))
        return;
    auto* shown = dynamic_cast<CChoiceBasedField*>(GetBoundField(&node));
    if (!shown)
        return;
    tryHost([&] {
        const ItemsChanging changing(*this);
        const FieldGuard guard(*shown);
        const ChoiceOptionList items = itemsOf(*field);
        if (haveSameItems(items, shown->buildOptionList(FormString::utf16)))
            return;
        // Has to come before the options are set, or the state kept would be the new one.
        KeepFormerState(*shown);
        if (items.options.empty())
            shown->setOptArray(nullptr);
        else
            shown->setOptionList(items);
        // Setting the options may remove the field, so the guard is asked before it is used again.
        if (guard)
            shown->regenerateAppearances({}, false);
    });
}
