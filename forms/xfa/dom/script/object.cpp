/*
 * Carries out what a script does to an object by name: reading, writing, calling, and asking which
 * members there are. Each access goes to the object that getScriptThis gives. Properties are
 * looked for among the dynamic ones first and then among the fixed records of the class; methods
 * have only records. The version is checked before anything is run, then arguments and permission
 * where they apply. Reading or calling an unknown member gives an error value, while writing to
 * one throws, unless the access is quiet. The virtual functions near the end are the defaults for
 * objects that are no trees.
 */
#include "forms/xfa/dom/events/dispatcher_map.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/script/running_script.h"
#include "forms/xfa/dom/script/script_class.h"
#include "forms/xfa/dom/script/script_texts.h"

namespace {

struct MemberName {
    // "#field" becomes the class "field" and "field" the name "field": the comparison is true,
    // thus 1, just when there is a "#" to cut off.
    explicit MemberName(std::string_view text)
        : by(text.starts_with('#') ? XFABy::className : XFABy::name)
        , atom(InternAtom(text.substr(by == XFABy::className)))
    {
    }
    // Has to stand before atom, whose initializer reads it, since members are initialized in the
    // order of their declaration.
    XFABy by;
    xqAtom atom;
};

const XFAScriptMethodRecord* findMethod(XFAObjectImpl& object, const xqString& name)
{
    object.getScriptThis().getScriptClass(); // makes the atoms that are to be found
    return object.findScriptMethod(FindAtom(name));
}

// False when the member is too new for the document, and that is to be kept quiet.
bool checkVersion(XFAObjectImpl& object, const XFASince& since, const xqString& name, bool isQuiet)
{
    const XFAVersionVerdict verdict = object.judgeVersion(since, XFAReport::yes);
    if (verdict == XFAVersionVerdict::allowed)
        return true;
    if (verdict == XFAVersionVerdict::fatal && isQuiet)
        return false;
    // A fatal verdict is thrown. Any other that gets here is only logged, as a warning, and the
    // member works all the same, even for a quiet access.
    const xqExFull error = MakeXFAError(
        XFAError::memberNotInVersion, {object.getClassName().view(), name}, xfaWarning);
    if (verdict == XFAVersionVerdict::fatal)
        throw error;
    object.logError(error);
    return true;
}

// The message for a missing member without a name comes right behind that for one with a name.
xqExFull noSuchMember(std::uint16_t messageId, const XFAObjectImpl& object, const xqString& name)
{
    if (name.isEmpty())
        return MakeXFAError(
            static_cast<std::uint16_t>(messageId + 1), {object.getClassName().view()});
    return MakeXFAError(messageId, {object.getClassName().view(), name});
}

std::optional<XFAScriptValue> readProperty(
    XFAObjectImpl& object, const xqString& name, const XFAScriptAccess& access)
{
    const MemberName member(name);
    // The empty name, and "#" alone, skip the dynamic properties and go straight to the default
    // property's record.
    const auto dynamic = member.atom.isEmpty()
        ? std::nullopt
        : object.getDynamicProperty(member.atom, member.by, access.specifiedOnly);
    if (dynamic) {
        if (!checkVersion(object, dynamic->since, name, access.isQuiet))
            return std::nullopt;
        // A dynamic property may turn out to have no value, and then a fixed one of the same name
        // still gets its turn.
        if (auto value = dynamic->get ? dynamic->get(object, member.atom) : std::nullopt)
            return value;
    }
    const XFAScriptPropertyRecord* property = object.findScriptProperty(member.atom);
    if (property && property->get) {
        if (!checkVersion(object, property->since, name, access.isQuiet))
            return std::nullopt;
        return property->get(object, {}, access.tracker);
    }
    // Quiet covers only names that nothing answers to. A property that is known but can't be read
    // gives the error even then.
    if (!property && !dynamic && access.isQuiet)
        return std::nullopt;
    return noSuchMember(XFAError::noSuchProperty, object, name);
}

// Whether it is open but for the form as a whole, in which nobody may fill in anything any more;
// with a tag, in an element of that. Such a form writes the texts between its fields all the same,
// and shows or hides its parts, each time that it is opened: that is how its signer has seen them.
bool isOpenInForm(XFAObjectImpl& object, std::optional<XFATag> within = {})
{
    auto* tree
        = object.isKindOf(XFATreeImpl::classId) ? static_cast<XFATreeImpl*>(&object) : nullptr;
    bool isWithin = !within;
    // Stops below the form, so that the form's own access is not counted. A tree that never meets
    // a form ends as null, which makes the answer false, as it is for objects that are no trees.
    for (; tree && tree->getTag() != XFATag::form; tree = tree->getParent()) {
        if (tree->isAccessDenied())
            return false;
        // The object itself counts too, so an element with that tag is within itself.
        isWithin |= tree->getTag() == within;
    }
    return tree && isWithin;
}

bool writeDynamicProperty(XFAObjectImpl& object, const XFADynamicProperty& property,
    const xqString& name, xqAtom atom, const XFAScriptValue& value, bool isQuiet)
{
    if (!checkVersion(object, property.since, name, isQuiet))
        return false;
    if (property.set) {
        // A closed object is an error to an ordinary script. A script that runs while the form
        // opens is told that all went well and changes nothing, except for "presence" on an object
        // that is closed only by the form as a whole.
        if (!IsScriptAccessAllowed(object)) {
            if (!IsXFAFormOpeningScript())
                ThrowXFAError(XFAError::noPermission, {name});
            if (name != "presence" || !isOpenInForm(object))
                return true; // as in XFAObjectImpl::setScriptProperty
        }
        // An attribute takes text, so other kinds of value are converted first. A setter that
        // returns false has found the property gone, and the search goes on below.
        const bool takesText = property.type == XFAScriptValue::Kind::string;
        if (property.set(object, atom, takesText ? XFAScript::textOf(value) : value))
            return true;
    }
    const auto present = property.get ? property.get(object, atom) : std::nullopt;
    // Writing to an element means writing to its default property, which the empty name stands
    // for. The element then does its own checks of version, type and permission.
    if (present && present->getKind() == XFAScriptValue::Kind::object)
        if (auto* target = castObject<XFAObjectImpl>(present->getObject()))
            return target->setScriptProperty(xqString::getEmpty(), value, isQuiet);
    throw noSuchMember(XFAError::propertyNotSettable, object, name);
}

// Unlike isOpenInForm this asks only for the place, not for access, and the form itself counts as
// being in it.
bool isInForm(XFAObjectImpl& object)
{
    const auto* tree = castObject<XFATreeImpl>(&object);
    while (tree && tree->getTag() != XFATag::form)
        tree = tree->getParent();
    return tree;
}

void checkArguments(const XFAScriptMethodRecord& method, XFAScriptArguments arguments)
{
    if (arguments.size() < method.requiredCount)
        ThrowXFAError(XFAError::wrongArgumentCount, {method.name});
    // Types are checked before a surplus is. With one required parameter out of three, one to
    // three arguments pass; with four, a wrong type among the first three is reported rather than
    // the count. The smaller size keeps the index within both lists.
    for (std::size_t i = 0; i < std::min(arguments.size(), method.parameters.size()); ++i)
        if (!XFAScript::canPass(arguments[i], method.parameters[i]))
            ThrowEngineError(XFAError::wrongArgumentType);
    if (arguments.size() > method.parameters.size() && !method.takesMore)
        ThrowXFAError(XFAError::wrongArgumentCount, {method.name});
}

ScriptMemberInfo::Access accessOf(bool isReadable, bool isWritable)
{
    using enum ScriptMemberInfo::Access;
    // A member that can be neither read nor written would come out as readOnly, so both callers
    // turn such a member away first.
    return !isWritable ? readOnly : isReadable ? readWrite : writeOnly;
}

}

std::optional<XFAScriptValue> XFAObjectImpl::getScriptProperty(
    const xqString& name, const XFAScriptAccess& access)
{
    // The reference keeps the object alive should the access itself let go of the last other one.
    const XFAObject object(&getScriptThis());
    // The tracker hears of the name before the read and of the object after it, the latter only
    // when a value came that is no error.
    if (access.tracker)
        access.tracker->aboutToRead(*object, name);
    auto value = readProperty(*object, name, access);
    if (access.tracker && value && !value->isError())
        access.tracker->hasRead(*object);
    return value;
}

bool XFAObjectImpl::setScriptProperty(
    const xqString& name, const XFAScriptValue& value, bool isQuiet)
{
    const XFAObject object(&getScriptThis());
    // Comes before the lookup, so a text that there is no room for is refused whatever kind of
    // property it was meant for.
    RequireRoomForScriptText(*object, name, value);
    const MemberName member(name);
    // Asks with specifiedOnly off, so a property that is still at its default can be found and
    // written. Once a dynamic one is found, the fixed records are not consulted.
    if (!member.atom.isEmpty())
        if (const auto dynamic = object->getDynamicProperty(member.atom, member.by, false))
            return writeDynamicProperty(*object, *dynamic, name, member.atom, value, isQuiet);

    const XFAScriptPropertyRecord* property = object->findScriptProperty(member.atom);
    if (!property && isQuiet)
        return false;
    if (!property)
        throw noSuchMember(XFAError::propertyNotSettable, *object, name);
    if (!checkVersion(*object, property->since, name, isQuiet))
        return false;
    // Quiet is only about unknown names and versions. A property without a setter is an error in
    // any case.
    if (!property->set)
        ThrowXFAError(XFAError::propertyNotSettable, {object->getClassName().view(), name});
    if (!XFAScript::canPass(value, property->type))
        ThrowEngineError(XFAError::wrongArgumentType);
    if (property->mayWrite && !property->mayWrite(*object)) {
        if (IsXFAFormOpeningScript()) // what is locked stays, and nobody has asked for a change
            return true;
        ThrowXFAError(
            XFAError::noPermission, {name.isEmpty() ? object->getClassName().view() : name.view()});
    }

    // What the model only logs for others is an error to the script that caused it.
    const auto* node = castObject<XFANodeImpl>(object.get());
    // Compares the model's count before and after: if it goes from 3 to 4, the newest error is
    // taken out of the log and thrown. With more than one new error the earlier ones stay logged.
    // The write itself is not undone.
    const XFAModel model = node ? node->getModel() : nullptr;
    const std::size_t errorsBefore = model ? model->getErrorCount() : 0;
    property->set(*object, {&value, 1}, nullptr);
    if (model && model->getErrorCount() > errorsBefore)
        throw *model->removeLastError();
    return true;
}

std::optional<XFAScriptValue> XFAObjectImpl::callScriptMethod(
    const xqString& name, XFAScriptArguments arguments, const XFAScriptAccess& access)
{
    const XFAObject object(&getScriptThis());
    const XFAScriptMethodRecord* method = findMethod(*object, name);
    if (!method)
        return access.isQuiet
            ? std::nullopt
            : std::optional<XFAScriptValue>(noSuchMember(XFAError::noSuchMethod, *object, name));
    if (!checkVersion(*object, method->since, name, access.isQuiet))
        return std::nullopt;
    // Has to come before mayCall, which gets the same arguments and may count on their number and
    // types.
    checkArguments(*method, arguments);
    if (method->mayCall && !method->mayCall(*object, arguments))
        ThrowXFAError(XFAError::notAllowed, {name});
    if (isInForm(*object)) // data come as one text
        for (const XFAScriptValue& argument : arguments)
            RequireRoomForScriptText(*object, name, argument);
    XFAScriptValue result = method->call(*object, arguments, access.tracker);
    // The object counts as read by a call too, since the result may depend on it, but not where
    // the call gave an error.
    if (access.tracker && !result.isError())
        access.tracker->hasRead(*object);
    return result;
}

std::optional<ScriptMemberInfo> XFAObjectImpl::lookupScriptProperty(
    const xqString& name, bool dynamicOnly)
{
    const MemberName member(name);
    // Asks with specifiedOnly off, so properties that stand at their defaults are reported as
    // well.
    if (const auto dynamic = getScriptThis().getDynamicProperty(member.atom, member.by, false)) {
        if (!dynamic->isReadable && !dynamic->isWritable)
            return std::nullopt;
        return ScriptMemberInfo{accessOf(dynamic->isReadable, dynamic->isWritable), dynamic->type,
            dynamic->since, true};
    }
    // A name behind "#" is a class, and fixed properties have none, so only the dynamic ones can
    // answer to it.
    const auto* property
        = dynamicOnly || member.by == XFABy::className ? nullptr : findScriptProperty(member.atom);
    if (!property || (!property->get && !property->set))
        return std::nullopt;
    return ScriptMemberInfo{
        accessOf(property->get, property->set), property->type, property->since};
}

std::optional<ScriptMemberInfo> XFAObjectImpl::lookupScriptMethod(const xqString& name)
{
    const XFAScriptMethodRecord* method = findMethod(*this, name);
    if (!method)
        return std::nullopt;
    return ScriptMemberInfo{.type = method->resultType, .since = method->since, .method = method};
}

std::vector<xqString> XFAObjectImpl::listScriptMethods(
    XFAVersion limit, XFAAvailability mask, bool ofAllClasses)
{
    std::vector<xqString> names;
    const XFAScriptClass* members = &getScriptThis().getScriptClass();
    // The nearest class with members may be one that the object merely inherits from. Its name
    // then differs from the object's, and there is nothing of the object's own to list.
    if (!ofAllClasses && members->getName() != className_)
        return names;
    // Goes from the object's class up to its bases, so where a name occurs twice the more derived
    // method is the one that is kept.
    for (; members; members = ofAllClasses ? members->getParent() : nullptr) {
        for (const XFAScriptMethodRecord& method : members->methods()) {
            const xqString name = xqString::borrow(method.name);
            // The exception for getFocus lifts only the version limit; the method must still match
            // the mask.
            const bool isOffered
                = method.since.version <= limit || (offersGetFocus_ && name.view() == "getFocus");
            if (isOffered && (method.since.availability & mask)
                && std::ranges::count(names, name.view(), &xqString::view) == 0)
                names.push_back(name);
        }
    }
    return names;
}

// The root of the script classes. Its null parent is what ends the walk in listScriptMethods.
const XFAScriptClass& XFAObjectImpl::scriptClass()
{
    static const XFAScriptClass objectClass{"object", nullptr,
        {XFAScript::property<&XFAObjectImpl::getClassName>("className", {10, 9})}};
    return objectClass;
}

const XFAScriptPropertyRecord* XFAObjectImpl::findScriptProperty(xqAtom name)
{
    return getScriptThis().getScriptClass().findProperty(name);
}

const XFAScriptMethodRecord* XFAObjectImpl::findScriptMethod(xqAtom name)
{
    return getScriptThis().getScriptClass().findMethod(name);
}

// An object has no dynamic properties unless its class overrides this, so lookups go on to the
// fixed records.
std::optional<XFADynamicProperty> XFAObjectImpl::getDynamicProperty(xqAtom, XFABy, bool)
{
    return std::nullopt;
}

void XFAObjectImpl::listDynamicProperties(std::vector<xqString>&, DynamicNames) { }

// Throws instead of answering, so callers have to make sure of a tree first, as
// IsScriptAccessAllowed does.
bool XFAObjectImpl::checkAncestorPerms()
{
    ThrowXFAError(XFAError::noSuchMethod, {className_.view(), "checkAncestorPerms"});
}

// Allows every member, so for objects that keep this default checkVersion never gets as far as
// logging.
XFAVersionVerdict XFAObjectImpl::judgeVersion(const XFASince&, XFAReport)
{
    return XFAVersionVerdict::allowed;
}

void XFAObjectImpl::logError(const xqExFull&) { }

XFADispatcherMap* XFAObjectImpl::getDispatcherMap(bool)
{
    return nullptr;
}

bool IsScriptAccessAllowed(XFAObjectImpl& object)
{
    // The order matters: the kind is tested first because checkAncestorPerms throws for what is no
    // tree. The last case lets a script that runs while the form opens change a draw, or what is
    // in it, when nothing below the form is closed.
    return !object.isKindOf(XFATreeImpl::classId) || object.checkAncestorPerms()
        || (isOpenInForm(object, XFATag::draw) && IsXFAFormOpeningScript());
}

XFAPseudoModelImpl::XFAPseudoModelImpl(xqAtom className)
    : XFAObjectImpl(className)
{
}

// Defined here, where XFADispatcherMap is complete. The header only declares that class, and
// unique_ptr needs the whole of it to delete the map.
XFAPseudoModelImpl::~XFAPseudoModelImpl() = default;

XFADispatcherMap* XFAPseudoModelImpl::getDispatcherMap(bool create)
{
    // The map is made when it is first asked for with create, and the same one is returned from
    // then on. Asking without create gives null until then.
    if (create && !dispatchers_)
        dispatchers_ = std::make_unique<XFADispatcherMap>();
    return dispatchers_.get();
}
