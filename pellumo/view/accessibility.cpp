#include "pellumo/view/accessibility.h"

#include "pellumo/core/dormant_tables.h"
#include "pellumo/core/notifications.h"
#include "pellumo/core/tables.h"
#include "pellumo/text/text.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <map>
#include <memory>
#include <unordered_map>

#define PELU_TABLE_TYPE AccessTable
#define PELU_ENTRIES "pellumo/api/entries/Access.def"
#include "pellumo/core/table_builder.inc"

namespace pellumo::view {
namespace {

using Desc = AccessibleObjectDesc;

struct Object {
    AccessibleItem item; // its children stand in no list here
    AccessibleObject parent = nullptr;
    std::uint64_t place = 0; // among its siblings
    void* clientData = nullptr;
    PDDoc document = nullptr; // of the root of one
    std::map<std::string, AccessibleAction> actions;
};

std::unordered_map<AccessibleObject, std::unique_ptr<Object>> objects;
std::unordered_map<const void*, AccessibleObject> objectsOfPlugins; // by what they were made for
std::uint64_t lastPlace = 0;
AccessibleObject focusedObject = nullptr;
AccessibleObject announcedRoot = nullptr; // for the actions that come
HostCab textProcedures = nullptr;

Object* findObject(AccessibleObject object)
{
    const auto found = objects.find(object);
    return found == objects.end() ? nullptr : found->second.get();
}

Object& requireObject(AccessibleObject object)
{
    Object* found = findObject(object);
    if (!found)
        raiseError(errBadParameter);
    return *found;
}

AccessibleObject createObject(std::uint32_t role)
{
    auto object = std::make_unique<Object>();
    object->item.object = reinterpret_cast<AccessibleObject>(object.get());
    object->item.role = role;
    object->place = ++lastPlace;
    const AccessibleObject handle = object->item.object;
    objects.emplace(handle, std::move(object));
    return handle;
}

AccessibleObject newAccessibleObject()
{
    return createObject(Desc::noRole);
}

AccessibleObject createDocumentObject()
{
    return createObject(Desc::document);
}

AccessibleObject createPageObject()
{
    return createObject(Desc::page);
}

AccessibleObject createTableObject()
{
    return createObject(Desc::table);
}

AccessibleObject createTextObject()
{
    return createObject(Desc::staticText);
}

void forgetClient(const Object& object)
{
    const auto found = objectsOfPlugins.find(object.clientData);
    if (found != objectsOfPlugins.end() && found->second == object.item.object)
        objectsOfPlugins.erase(found);
}

void setObjectProperties(AccessibleObject handle, const AccessibleObjectDesc* properties)
{
    Object& object = requireObject(handle);
    AccessibleItem& item = object.item;
    const auto has = [&](Desc::Mask field) { return (properties->mask & field) != 0; };
    const auto take = [&](Desc::Mask field, std::string& text, const char* given) {
        if (has(field))
            text = given ? given : "";
    };
    if (has(Desc::parentField)) {
        object.parent = properties->parent;
        object.place = ++lastPlace;
    }
    if (has(Desc::clientDataField)) {
        forgetClient(object);
        object.clientData = properties->clientData;
        objectsOfPlugins[object.clientData] = handle;
    }
    if (has(Desc::roleField))
        item.role = properties->role;
    if (has(Desc::stateField))
        item.state = properties->state;
    take(Desc::textField, item.text, properties->text);
    take(Desc::nameField, item.name, properties->name);
    take(Desc::valueField, item.value, properties->value);
    take(Desc::languageField, item.language, properties->language);
    if (has(Desc::locationField))
        item.location = properties->location;
    if (has(Desc::selectedItemsField))
        item.selectedItems.assign(
            properties->selectedItems, properties->selectedItems + properties->selectedItemCount);
}

void getObjectProperties(AccessibleObject handle, AccessibleObjectDesc* properties)
{
    Object& object = requireObject(handle);
    AccessibleItem& item = object.item;
    const auto give = [&](Desc::Mask field, auto& target, const auto& value) {
        if (properties->mask & field)
            target = value;
    };
    give(Desc::parentField, properties->parent, object.parent);
    give(Desc::clientDataField, properties->clientData, object.clientData);
    give(Desc::roleField, properties->role, item.role);
    give(Desc::stateField, properties->state, item.state);
    give(Desc::textField, properties->text, item.text.c_str());
    give(Desc::nameField, properties->name, item.name.c_str());
    give(Desc::valueField, properties->value, item.value.c_str());
    give(Desc::languageField, properties->language, item.language.c_str());
    give(Desc::locationField, properties->location, item.location);
    give(Desc::selectedItemsField, properties->selectedItems, item.selectedItems.data());
    give(Desc::selectedItemsField, properties->selectedItemCount, item.selectedItems.size());
}

AccessibleObject createAccessibleObject(const AccessibleObjectDesc* description)
{
    const AccessibleObject object = createObject(Desc::noRole);
    setObjectProperties(object, description);
    return object;
}

void destroyAccessibleObject(AccessibleObject object)
{
    if (const Object* gone = findObject(object))
        forgetClient(*gone);
    objects.erase(object);
    for (AccessibleObject* held : {&focusedObject, &announcedRoot})
        if (*held == object)
            *held = nullptr;
}

void attachDocument(AccessibleObject root, const AccessibleDocumentRecord* document)
{
    requireObject(root).document = document->document;
}

std::uint8_t getDocumentMode(PDDoc)
{
    constexpr std::uint8_t wholeDocument = 0;
    return wholeDocument;
}

void setTableInfo(AccessibleObject table, const AccessibleTableInfo* info)
{
    using Info = AccessibleTableInfo;
    requireObject(table).item.rowCount = info->rowCount;
    if (!(info->mask & Info::cellField))
        return;
    AccessibleItem& cell = requireObject(info->cell).item;
    if (info->mask & Info::columnField)
        cell.column = static_cast<std::int32_t>(info->column);
    if (info->mask & Info::headersField)
        cell.headers.assign(info->headers, info->headers + info->headerCount);
}

void getTableInfo(AccessibleObject table, AccessibleTableInfo* info)
{
    info->rowCount = requireObject(table).item.rowCount;
}

void raiseAccessibilityEvent(std::int32_t event, AccessibleObject handle)
{
    requireObject(handle);
    if (event == AccessibilityEvent::focus)
        focusedObject = handle;
    if (event == AccessibilityEvent::actionsFollow)
        announcedRoot = handle;
    if (accessibilityListener())
        accessibilityListener()(event, handle);
}

void registerAccessibleActions(HostCab cabinet)
{
    Object* root = findObject(announcedRoot);
    if (!root)
        return;
    for (const char* name : {"ScrollTo", "TakeFocus", "DefaultAction"})
        if (const auto* action = static_cast<const AccessibleAction*>(
                text::getCabPointer(cabinet, name, AccessibleAction::typeName)))
            // Its texts live no longer than the call, and nobody reads them here.
            root->actions[name] = {action->procedure, action->clientData, "", "", ""};
}

void setTextProcedures(HostCab procedures)
{
    textProcedures = procedures;
}

}

void installAccessTable()
{
    TableBuilder<AccessTable> table{0x20000};
    table.set(Access.attachDocument, attachDocument);
    table.set(Access.createAccessibleObject, createAccessibleObject);
    table.set(Access.createDocumentObject, createDocumentObject);
    table.set(Access.createPageObject, createPageObject);
    table.set(Access.createTableObject, createTableObject);
    table.set(Access.createTextObject, createTextObject);
    table.set(Access.destroyAccessibleObject, destroyAccessibleObject);
    table.set(Access.getDocumentMode, getDocumentMode);
    table.set(Access.getObjectProperties, getObjectProperties);
    table.set(Access.getTableInfo, getTableInfo);
    table.set(Access.newAccessibleObject, newAccessibleObject);
    table.set(Access.raiseAccessibilityEvent, raiseAccessibilityEvent);
    table.set(Access.registerAccessibleActions, registerAccessibleActions);
    table.set(Access.setObjectProperties, setObjectProperties);
    table.set(Access.setTableInfo, setTableInfo);
    table.set(Access.setTextProcedures, setTextProcedures);
    dormantTables().insert(findTable(AccessTable::name, 0));
}

void startAssistiveTechnology()
{
    dormantTables().erase(findTable(AccessTable::name, 0));
    if (const ViewDoc active = getActiveViewDoc())
        notify(hostNotifications(), HostNotification::didActivateViewDoc, active);
}

const AccessibleItem* findAccessible(AccessibleObject object)
{
    const Object* found = findObject(object);
    return found ? &found->item : nullptr;
}

const AccessibleItem* findAccessibleOf(const void* clientData)
{
    const auto found = objectsOfPlugins.find(clientData);
    return found == objectsOfPlugins.end() ? nullptr : findAccessible(found->second);
}

AccessibleItem readAccessibleDocument(PDDoc document)
{
    AccessibleObject root = nullptr;
    std::unordered_map<AccessibleObject, std::vector<const Object*>> children;
    for (const auto& [handle, object] : objects) {
        if (object->document == document)
            root = handle;
        else
            children[object->parent].push_back(object.get());
    }
    const auto read = [&](const auto& self, const Object& object) -> AccessibleItem {
        AccessibleItem item = object.item;
        if (item.object == focusedObject)
            item.state |= Desc::focused;
        std::vector<const Object*> inside = std::move(children[item.object]);
        std::ranges::sort(inside, {}, &Object::place);
        for (const Object* child : inside)
            item.children.push_back(self(self, *child));
        return item;
    };
    return root ? read(read, *findObject(root)) : AccessibleItem();
}

void forgetAccessibleFocus()
{
    focusedObject = nullptr;
}

bool performAccessibleAction(AccessibleObject handle, const std::string& name)
{
    const Object* root = findObject(handle);
    while (root && root->parent)
        root = findObject(root->parent);
    const auto found
        = root ? root->actions.find(name) : decltype(Object::actions)::const_iterator();
    if (!root || found == root->actions.end())
        return false;
    const AccessibleAction action = found->second;
    return callOut([&] {
        return name == "ScrollTo"
            ? reinterpret_cast<AccessibleAction::ScrollProc>(action.procedure)(
                handle, nullptr, action.clientData)
            : reinterpret_cast<AccessibleAction::Proc>(action.procedure)(handle, action.clientData);
    });
}

HostCab accessibleTextProcedures()
{
    return textProcedures;
}

std::function<void(std::int32_t event, AccessibleObject object)>& accessibilityListener()
{
    static std::function<void(std::int32_t event, AccessibleObject object)> listener;
    return listener;
}

}
