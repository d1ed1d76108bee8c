/*
 * Makes the script objects that stand for fields and single widgets, and the prototype that holds
 * their members. An object is made on the first request and its handle kept as named data of its
 * field or widget, so later requests give the same one. When that owner goes, ReleaseFieldObject
 * marks the object dead and releases it, so members called by scripts that still hold it can fail
 * instead of using a stale pointer.
 */
#include "forms/document/scripts/objects/field/field_object.h"

#include "forms/document/scripts/objects/field/field_call.h"
#include "forms/host/script_engine/brackets.h"
#include "forms/host/tables/host_callback.h"

#include <algorithm>

namespace {

// Scripts that copy one field's properties to another go by this order.
constexpr std::string_view memberOrder[] = {"alignment", "bgColor", "fillColor", "borderColor",
    "strokeColor", "borderStyle", "borderWidth", "lineWidth", "calcOrderIndex", "charLimit",
    "defaultValue", "delay", "doc", "editable", "fgColor", "textColor", "hidden", "rotation",
    "highlight", "buttonPosition", "buttonScaleHow", "buttonScaleWhen", "buttonAlignX",
    "buttonAlignY", "multiline", "name", "userName", "numItems", "password", "print", "readonly",
    "required", "style", "textFont", "textSize", "type", "value", "valueAsString", "richValue",
    "defaultStyle", "display", "multipleSelection", "currentValueIndices", "fileSelect",
    "submitName", "doNotSpellCheck", "doNotScroll", "rect", "page", "exportValues", "comb",
    "radiosInUnison", "commitOnSelChange", "buttonFitBounds", "richText", "getArray", "buttonClick",
    "isSivornField", "buttonImportIcon", "buttonGetIcon", "buttonSetIcon", "buttonGetCaption",
    "buttonSetCaption", "getItemAt", "insertItemAt", "setItems", "clear", "clearItems",
    "deleteItemAt", "setFocus", "setAction", "doAction", "setExportValues", "browseForFileToSubmit",
    "isDefaultChecked", "defaultIsChecked", "isBoxChecked", "checkThisBox"};

std::vector<ScriptMember> collectMembers()
{
    std::vector<ScriptMember> all;
    for (const auto some : {FieldValueMembers(), FieldAppearanceMembers(), FieldActionMembers(),
             TextFieldMembers(), ChoiceFieldMembers(), CheckBoxMembers(), PushButtonMembers()})
        all.insert(all.end(), some.begin(), some.end());
    // The sort key is the position in memberOrder. A name absent from that table gets its end and
    // so comes after all listed ones, in no fixed order among several such names.
    std::ranges::sort(all, {},
        [](const ScriptMember& member) { return std::ranges::find(memberOrder, member.name); });
    return all;
}

bool releasePrototype(ScriptObject prototype)
{
    ESHFT.releaseObject(prototype);
    return true;
}

ScriptObject GetFieldPrototype(ScriptContext context)
{
    const ScriptObject global = ESHFT.getGlobalObject(context);
    // There is one prototype for each global object, while the sorted member table below is built
    // once and shared.
    if (void* known = ESHFT.getPrivateData(global, "fieldProto"))
        return static_cast<ScriptObject>(known);
    static const std::vector<ScriptMember> members = collectMembers();
    const ScriptObject prototype = ESHFT.newObjectOfClass(context, false, "Field", nullptr);
    DefineScriptMembers(prototype, members);
    ESHFT.setFinalizer(prototype, hostCallback<releasePrototype>());
    ESHFT.setPrivateData(global, "fieldProto", prototype);
    return prototype;
}

void ReleaseFieldObject(std::uint64_t handle)
{
    const auto object = reinterpret_cast<ScriptObject>(handle);
    // Marking comes first, as the object may not outlast the release.
    MarkScriptObject(object, "Dead");
    ESHFT.releaseObject(object);
}

template <class Owner>
ScriptObject objectOf(Owner& owner, ScriptContext context, CPDField& field, CWidget* widget)
{
    static const FormString key{"FieldJSObjectProp", FormString::pdfDocEncoding};
    // One key serves both kinds, because a field and its widget hold their data separately. A
    // stored 0 means that no object exists yet.
    if (const std::uint64_t known = owner.getNamedData(key))
        return reinterpret_cast<ScriptObject>(known);

    const StScriptContext bracket{context};
    const ScriptObject object = ESHFT.newPlainObject(context, false, 0, GetFieldPrototype(context));
    MarkScriptObject(object, "ESLockable");
    ESHFT.setObjectClassName(context, object, "Field");
    if (!widget)
        ESHFT.setParentObject(object, ESHFT.getDocObject(field.getDocument()));
    ESHFT.attachObjectData(object, field.getDocument());
    ESHFT.setPrivateData(object, "Field", &field);
    // Null marks an object for the whole field; FindWidgetOf then takes the field's first widget.
    ESHFT.setPrivateData(object, "Widget", widget);
    owner.setNamedData(key, reinterpret_cast<std::uint64_t>(object), ReleaseFieldObject);
    return object;
}

}

ScriptObject GetFieldObject(ScriptContext context, CPDField* field)
{
    return field ? objectOf(*field, context, *field, nullptr) : nullptr;
}

ScriptObject GetWidgetObject(ScriptContext context, CWidget* widget)
{
    // A widget's object also knows its field, so members that need only the field work on it too.
    return widget ? objectOf(*widget, context, *widget->getField(), widget) : nullptr;
}
