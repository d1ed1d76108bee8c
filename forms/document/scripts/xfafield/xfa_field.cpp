/*
 * Finds the XFA node behind a script's field object and builds those objects. A script object
 * carries an AESXFAField in its private data; the members fetch it with XFAFieldRecordOf, and
 * XFAFieldParts then resolves it to a field and its widget. The record keeps a name and no node,
 * so the form may be rebuilt between two calls. Counting and naming fields go through one list,
 * which stays valid until the form reports a change that matters. Setters must pass
 * RequireXFAFieldChange before they touch a node.
 */
#include "forms/document/scripts/xfafield/xfa_field.h"

#include "forms/document/scripts/xfafield/xfa_fields.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/fields/tree/field_name.h"
#include "forms/host/script_engine/script_values.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/util/strings/number_suffix.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/queries/widget_queries.h"
#include "pellumo/api/pd_model.h"

namespace {

// recordKey marks the record in a field object's private data, prototypeKey the shared prototype
// in that of the global object.
constexpr char recordKey[] = "XFAField";
constexpr char prototypeKey[] = "XFAFieldProto";

XFAFieldImpl* asFormField(const XFANode& node)
{
    return IsXFAKindOf(node, classFormField) ? AsXFAField(node) : nullptr;
}

bool isSignature(const XFANode& node)
{
    return asFormField(node) && GetXFATag(PeekXFAChoice(node, XFATag::ui)) == XFATag::signature;
}

// Member 1 of "g" is looked up as "g.#field[1]". Numbers count from 0.
XFANode ResolveXFAFieldMember(piDocumentContext& form, const xqString& name, std::uint32_t index)
{
    return FindXFAFieldNode(
        &form, xqString(std::string(name.view()) + ".#field[" + std::to_string(index) + "]"));
}

// The fields of the form that was asked about last. Scripts count them and then ask for one after
// the other, so the list is kept until the form changes.
class ListedFields final : public xqPeerImpl {
public:
    // Returns a reference to the kept list, which the next call for another form or after a change
    // refills. The old links are cut first, so that nodes no longer listed cannot mark the new
    // list as out of date.
    const std::vector<XFANodeImpl*>& of(XFANodeImpl& form)
    {
        if (form_ == &form)
            return fields_;
        unlinkAll();
        fields_.clear();
        collect(form);
        form_ = &form;
        return fields_;
    }

    // Only marks the list as out of date; the next call of of() rebuilds it. Nodes that come, go
    // or move count if they are containers or cannot be identified, so a new value inside a field
    // does not cost a rebuild.
    void peerNotify(
        xqPeerImpl&, std::uint32_t event, const xqString& argument, xqObjImpl* object) override
    {
        constexpr std::uint32_t otherInstances = 0; // of a row, which are merged in silence
        const auto* const node = castObject<XFANodeImpl>(object);
        const bool isOther = event == XFANotification::childAdded
            || event == XFANotification::childRemoved || event == XFANotification::parentChanged;
        if (event == otherInstances || argument == "presence"_xq
            || (isOther && (!node || node->isContainer())))
            form_ = nullptr;
    }
    // form_ is compared by address alone. Dropping it here keeps a later form at the same address
    // from being taken for the old one.
    void peerDetached(xqPeerImpl&) override { form_ = nullptr; }

private:
    // Walks down through containers but stops at fields. Instance managers are watched too, as
    // they report merged rows. Hidden fields are watched although they are left out of the list,
    // so that showing one again is noticed. Only a field's own presence is asked for, not that of
    // its parents.
    void collect(XFANodeImpl& parent)
    {
        parent.addPeer(this);
        for (XFANodeImpl* child : parent.children()) {
            const XFAFieldImpl* const field = asFormField(child);
            if (child->isContainer() && !field)
                collect(*child);
            else if (field || child->getTag() == XFATag::instanceManager)
                child->addPeer(this);
            if (field && !isSignature(child)
                && child->getEnum<XFAPresence>(XFATag::presence) != XFAPresence::hidden)
                fields_.push_back(child);
        }
    }

    const XFANodeImpl* form_ = nullptr; // null when the list is out of date
    std::vector<XFANodeImpl*> fields_;
};

// Stays with the empty list when there is no form or the engine raises an error. One list serves
// all documents, so a caller must not hold the reference across a call for another one.
const std::vector<XFANodeImpl*>& listFields(PDDoc document)
{
    static const std::vector<XFANodeImpl*> none;
    static const xqRef<ListedFields> listed = makeRef<ListedFields>();
    const piDocumentContext* form = GetXFAFieldDocContext(document);
    const XFANode model = form ? form->getFormModel() : nullptr;
    const std::vector<XFANodeImpl*>* fields = &none;
    if (model)
        ReportingEngineErrors([&] { fields = &listed->of(*model); });
    return *fields;
}

// Tries the whole name first and only then reads a trailing number as a widget's. "g.1" names no
// node of its own, so it becomes widget 1 of "g". "g.7" and "n.0" give null, as the group has no
// such member and n is no group.
std::unique_ptr<AESXFAField> CreateXFAFieldObject(PDDoc document, FormString name)
{
    if (!GetXFAFieldDocContext(document) || !NormalizeFieldName(name))
        return nullptr;
    auto record
        = std::make_unique<AESXFAField>(document, XQStringFromFormString(name), std::nullopt);
    if (record->isValid())
        return record;
    const std::int32_t index = StripNumberSuffix(name, '.');
    if (index < 0)
        return nullptr;
    record = std::make_unique<AESXFAField>(document, XQStringFromFormString(name), index);
    return record->isValid() ? std::move(record) : nullptr;
}

// Each global object gets one prototype, built on first use and shared by its field objects.
ScriptObject getPrototype(ScriptContext context)
{
    const ScriptObject global = ESHFT.getGlobalObject(context);
    if (void* known = ESHFT.getPrivateData(global, prototypeKey))
        return static_cast<ScriptObject>(known);
    const ScriptObject prototype = ESHFT.newObjectOfClass(context, true, "XFAField", nullptr);
    for (const auto members :
        {XFAFieldValueMembers(), XFAFieldPlaceMembers(), XFAFieldBorderMembers(),
            XFAFieldTextMembers(), XFAFieldStateMembers(), XFAFieldListMembers()})
        DefineScriptMembers(prototype, members);
    ESHFT.keepObject(global, prototype, true);
    ESHFT.setPrivateData(global, prototypeKey, prototype);
    return prototype;
}

// Frees the record that FindXFAFieldScriptObject handed over. Private data that is still null does
// no harm, as deleting null does nothing.
bool destroyRecord(ScriptObject object)
{
    delete static_cast<AESXFAField*>(ESHFT.getPrivateData(object, recordKey));
    ESHFT.setPrivateData(object, recordKey, nullptr);
    return true;
}

}

// Asked anew at each use, so once the layout setting is gone, existing objects find no node and
// their values are undefined.
piDocumentContext* GetXFAFieldDocContext(PDDoc document)
{
    piDocumentContext* form = FindDocumentContext(document);
    return form && form->usesZazoFormLayout() ? form : nullptr;
}

bool AESXFAField::isValid()
{
    XFANode node;
    // An error during the lookup is reported and leaves the node null, which makes the name
    // invalid.
    ReportingEngineErrors([&] { node = findNode(Lookup::direct); });
    return node && !isSignature(node);
}

// Picks the widget by explicitIndex, then by the number in the name, then by defaultIndex. Without
// any of them the named node itself is the result, or under valuedMember the first of a group's
// fields that has a value.
XFANode AESXFAField::findNode(Lookup lookup, Index defaultIndex, Index explicitIndex)
{
    // An expression may run scripts.
    const xqRef<piDocumentContext> form = GetXFAFieldDocContext(document);
    if (!form)
        return nullptr;
    // A name with a number is taken for a group without looking; otherwise having a member 0
    // decides it. The answer is kept for the life of the record.
    if (!isGroup_)
        isGroup_ = widgetIndex || ResolveXFAFieldMember(*form, fieldName, 0);
    const Index index = explicitIndex ? explicitIndex : widgetIndex ? widgetIndex : defaultIndex;
    // A plain group name asked for its value ignores any index, so that f('g').value finds B in
    // the second button.
    const bool wantsValue = lookup == Lookup::valuedMember && !widgetIndex;
    if (*isGroup_ && index && !wantsValue) {
        const XFANode member = ResolveXFAFieldMember(*form, fieldName, *index);
        // A number in the name is binding and gives null if there is no such member. A number from
        // a caller falls back to member 0.
        return member || widgetIndex ? member : ResolveXFAFieldMember(*form, fieldName, 0);
    }
    const XFANode node = FindXFAFieldNode(form.get(), fieldName);
    if (node && *isGroup_ && wantsValue)
        for (XFANodeImpl* child : node->children())
            if (XFAFieldImpl* field = asFormField(child);
                field && !field->getRawValueText().isNull())
                return child;
    return node;
}

xqString AESXFAField::getWidgetName() const
{
    return widgetIndex
        ? xqString(std::string(fieldName.view()) + "." + std::to_string(*widgetIndex))
        : fieldName;
}

AESXFAField* XFAFieldRecordOf(const ScriptCall& call)
{
    // Comes first because the record must not be used for an object whose document is gone.
    if (!ESHFT.getObjectDoc(call.object()))
        FailScriptCall(ScriptError::deadObject);
    return static_cast<AESXFAField*>(ESHFT.getPrivateData(call.object(), recordKey));
}

// A document that may not be filled in refuses every caller, even one for which isTrusted() holds.
// Other callers also need a record and either the form permission or a caller that
// checkCallerRecord accepts from the list, which ends with an empty entry.
void RequireXFAFieldChange(const ScriptCall& call)
{
    static const ScriptCaller callers[] = {{"Doc"_atom}, {"Page"_atom}, {"Bookmark"_atom},
        {"Link"_atom}, {"Field"_atom}, {"Screen"_atom}, {"MediaPlayer"_atom}, {"OCG"_atom}, {}};
    const AESXFAField* record = XFAFieldRecordOf(call);
    if (!CanFillInForm(call.document(), nullptr))
        FailScriptCall(ScriptError::notAllowed);
    if (call.isTrusted())
        return;
    if (!record
        || !(call.isPermitted(permissionForm, modifyOperation)
            || (ESHFT.getCurrentContext() && ESHFT.checkCallerRecord(call.context(), callers, 1))))
        FailScriptCall(ScriptError::notAllowed);
}

XFAFieldParts::XFAFieldParts(
    const ScriptCall& call, AESXFAField::Lookup lookup, AESXFAField::Index index)
{
    if (AESXFAField* record = XFAFieldRecordOf(call))
        field = asFormField(record->findNode(lookup, index));
    // The field's own, since it may be changed.
    if (field && PeekXFAChoice(field, XFATag::ui))
        widget = field->getElement(XFATag::ui)->getOneOfChild();
}

bool XFAFieldParts::takesText() const
{
    return is(XFATag::textEdit) || is(XFATag::numericEdit) || is(XFATag::dateTimeEdit)
        || is(XFATag::passwordEdit);
}

bool XFAFieldParts::isListBox() const
{
    return IsXFAListBox(widget.get());
}

XFANodeImpl* XFAFieldParts::getGroup() const
{
    // is() is false without a widget, and a widget is set only together with a field, so the
    // parent can be asked for safely after it.
    return is(XFATag::checkButton) && IsXFAKindOf(field->getParent(), classExclGroup)
        ? field->getParent()
        : nullptr;
}

// Needs parts that test as true, since it dereferences the field without a check.
XFANodeImpl& XFAFieldParts::getFont() const
{
    XFANodeImpl* owner = is(XFATag::button) ? field->getElement(XFATag::caption) : field.get();
    return *owner->getElement(XFATag::font);
}

void RemoveXFAProperty(XFANodeImpl& owner, XFATag tag)
{
    auto* user = castObject<XFAProtoableNodeImpl>(&owner);
    // Clearing the node's own element is not enough where the prototype specifies the property, as
    // it would still show through. The node is therefore materialized first, and other nodes with
    // the same prototype keep theirs.
    if (user && user->hasProto() && user->getProto()->isPropertySpecified(tag))
        user->materialize(true);
    owner.setElement(nullptr, tag);
}

void AnswerEngineText(const ScriptCall& call, const xqString& text)
{
    call.answer(NewFormStringFromXQString(text));
}

// May run a script's toString, which can even close the document. Look up nodes after this call,
// not before it.
xqString ToEngineText(ScriptValue value)
{
    return xqString(ESHFT.toCString(value, true));
}

std::int32_t CountXFAFields(PDDoc document)
{
    return static_cast<std::int32_t>(listFields(document).size());
}

FormString GetXFAFieldName(PDDoc document, std::int32_t index)
{
    const std::vector<XFANodeImpl*>& fields = listFields(document);
    // An index out of range gives an empty name instead of an error: with nine fields, 9 is
    // already too high.
    if (index < 0 || index >= std::ssize(fields))
        return FormString::plain("");
    return NewFormStringFromXQString(fields[static_cast<std::size_t>(index)]->getSOMExpression());
}

ScriptObject FindXFAFieldScriptObject(ScriptContext context, PDDoc document, const FormString& name)
{
    std::unique_ptr<AESXFAField> record = CreateXFAFieldObject(document, name);
    if (!record)
        return nullptr;
    const ScriptObject object = ESHFT.newPlainObject(context, true, 0, getPrototype(context));
    ESHFT.setObjectClassName(context, object, "XFAField");
    ESHFT.setFinalizer(object, hostCallback<destroyRecord>());
    // From here on the script object owns the record, and the finalizer set above deletes it.
    ESHFT.setPrivateData(object, recordKey, record.release());
    return object;
}

void RefreshDynamicXFAFields(PDDoc document)
{
    if (const xqRef<piDocumentContext> form{FindDocumentContext(document, true)})
        form->rendering().rerender();
}
