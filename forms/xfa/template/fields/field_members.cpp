/*
 * Builds the table through which scripts reach a field, tying names to functions and to the
 * versions that know them. Small adaptors stand in front of the field's methods: they turn script
 * values into texts, fill in arguments that were left out, and guard the calls that change items.
 * The table is made at the first call, kept from then on, and rests on the container's table.
 */
#include "forms/xfa/template/containers/shortcuts.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/results.h"

namespace {

using XFAScript::AnyText;

// A null field gives null to a script without its raw value being asked for.
XFAScriptValue getScriptValue(XFAFieldImpl& field)
{
    return field.isNull() ? XFAScriptValue(nullptr) : field.getRawValue();
}

// The setter is a template argument, so one function serves both formattedValue and editValue.
template <auto setter> void assignText(XFAFieldImpl& field, const XFAScriptValue& value)
{
    (field.*setter)(AnyText(value).text);
}

void assignResult(XFAFieldImpl& field, const XFAScriptValue& value)
{
    SetXFAResult(field, AnyText(value).text);
}

void addItem(XFAFieldImpl& field, const AnyText& display, std::optional<AnyText> save)
{
    // A stored text that was left out must stay absent and not become empty, as its mere presence
    // makes the field pair its lists.
    field.addItem(display.text, save ? std::optional(save->text) : std::nullopt);
}

bool setItems(XFAFieldImpl& field, const AnyText& list, std::optional<std::int32_t> columns)
{
    // Without a number of columns, the texts are both shown and stored.
    return field.setItems(list.text, columns.value_or(1));
}

bool isOpen(XFAFieldImpl& field)
{
    return field.checkAncestorPerms();
}

bool checkItemsEditable(XFAFieldImpl& field)
{
    // Has to come first: getItemLists with own may copy lists or write roles, which a call that is
    // refused must not do.
    if (!field.checkAncestorPerms())
        return false;
    const auto [display, save] = field.getItemLists(XFAFieldImpl::Items::own);
    // Both lists are asked because clearing empties both; one that is closed is enough to refuse.
    return display->isSubtreeAccessible() && save->isSubtreeAccessible();
}

}

const XFAScriptClass& XFAFieldImpl::scriptClass()
{
    using namespace XFAScript;
    using namespace XFAShortcuts;
    using Field = XFAFieldImpl;
    // foreColor runs the same two functions as fontColor, so either name reads what the other has
    // written.
    constexpr XFASince outdated{21, 0, 22};
    constexpr auto string = XFAScriptValue::Kind::string;
    static const XFAScriptClass fieldClass{"field", &XFAContainerImpl::scriptClass(),
        withSharedProperties({
            property<getScriptValue, assignResult>("rawValue", {21}),
            property<getScriptValue, assignResult>("", {21, 9}),
            ofKind(string,
                property<&Field::getFormattedValue, assignText<&Field::setFormattedValue>>(
                    "formattedValue", {21})),
            ofKind(string,
                property<&Field::getEditValue, assignText<&Field::setEditValue>>(
                    "editValue", {21})),
            property<getNullTest, setNullTest>("mandatory", {21}),
            property<getMessage<XFATag::scriptTest>, setMessage<XFATag::scriptTest>>(
                "message", outdated),
            property<getFontColor, setFontColor>("foreColor", outdated),
            property<getFillColor, setFillColor>("backColor", outdated),
            property<getMessage<XFATag::nullTest>, setMessage<XFATag::nullTest>>(
                "mandatoryMessage", {21}),
            property<getMessage<XFATag::formatTest>, setMessage<XFATag::formatTest>>(
                "formatMessage", {21}),
            property<getFontColor, setFontColor>("fontColor", {21}),
            property<&Field::findParentSubform>("parentSubform", {21}),
            property<&Field::getItemCount>("length", {25}),
            property<&Field::getSelectedIndex, &Field::setSelectedIndex>("selectedIndex", {25}),
        }),
        withSharedMethods({
            method<::addItem, isOpen>("addItem", {21}),
            method<&Field::clearItems, checkItemsEditable>("clearItems", {21}),
            method<&Field::getBoundItem>("boundItem", {21}),
            method<&Field::getItemState>("getItemState", {25}),
            method<&Field::setItemState, isOpen>("setItemState", {25}),
            method<&Field::getDisplayItem>("getDisplayItem", {25}),
            method<&Field::getSaveItem>("getSaveItem", {25}),
            method<&Field::deleteItem, isOpen>("deleteItem", {25}),
            method<::setItems, checkItemsEditable>("setItems", {28}),
        })};
    return fieldClass;
}
