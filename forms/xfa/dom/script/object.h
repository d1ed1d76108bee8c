#pragma once

#include "forms/engine/base/peers.h"
#include "forms/xfa/dom/names/tags.h"
#include "forms/xfa/dom/values/attribute.h"
#include "forms/xfa/dom/values/script_value.h"

#include <span>
#include <vector>

class XFADispatcherMap;
class XFAObjectImpl;
class XFAScriptClass;
struct XFAScriptMethodRecord;
struct XFAScriptPropertyRecord;

// Learns what a calculation reads.
class XFADependencyTracker {
public:
    virtual ~XFADependencyTracker() = default;
    virtual void hasRead(XFAObjectImpl& object) = 0;
    virtual void aboutToRead(XFAObjectImpl& object, const xqString& name) = 0;
};

// A step or a script names a thing by its name, or behind "#" by its class.
enum class XFABy : bool { className, name };

// A property that the object has by what it holds, not by its class: a child, an attribute.
struct XFADynamicProperty {
    // Nothing, and false, when the property is gone. There may be no setter.
    std::optional<XFAScriptValue> (*get)(XFAObjectImpl& object, xqAtom name) = nullptr;
    bool (*set)(XFAObjectImpl& object, xqAtom name, const XFAScriptValue& value) = nullptr;
    bool isReadable = true;
    bool isWritable = false;
    XFAScriptValue::Kind type = XFAScriptValue::Kind::object;
    XFASince since;
};

struct ScriptMemberInfo {
    enum class Access { readOnly, writeOnly, readWrite } access = Access::readOnly;
    XFAScriptValue::Kind type = XFAScriptValue::Kind::any; // of a method: its result's
    XFASince since;
    bool isDynamic = false;
    const XFAScriptMethodRecord* method = nullptr; // has the parameters
};

struct XFAScriptAccess {
    XFADependencyTracker* tracker = nullptr;
    bool specifiedOnly = false; // reading makes no defaults
    bool isQuiet = false; // an unknown name is answered with nothing, not with an error
};

// Whatever a script can hold.
class XFAObjectImpl : public xqPeerImpl {
public:
    XFA_CLASS_ID(29285, xqPeerImpl)

    // The name of an element, else of the object's class.
    xqAtom getClassName() const { return className_; }
    // The tag of an element; XFATag::none for other objects.
    XFATag getTag() const { return tag_; }

    // An unknown name gives an error value. Nothing comes only where the access is quiet. The empty
    // name is the default property's.
    std::optional<XFAScriptValue> getScriptProperty(
        const xqString& name, const XFAScriptAccess& access = {});
    // False where it is quiet about an unknown name.
    bool setScriptProperty(const xqString& name, const XFAScriptValue& value, bool isQuiet = false);
    std::optional<XFAScriptValue> callScriptMethod(const xqString& name,
        std::span<const XFAScriptValue> arguments, const XFAScriptAccess& access = {});

    virtual std::optional<ScriptMemberInfo> lookupScriptProperty(
        const xqString& name, bool dynamicOnly = false);
    virtual std::optional<ScriptMemberInfo> lookupScriptMethod(const xqString& name);
    std::vector<xqString> listScriptMethods(
        XFAVersion limit, XFAAvailability mask, bool ofAllClasses);
    // "getFocus" is listed even where it is newer than the limit.
    void setOffersGetFocus(bool offers) { offersGetFocus_ = offers; }

    // A class with members of its own has both, and names its base's scriptClass as the parent.
    static const XFAScriptClass& scriptClass();
    virtual const XFAScriptClass& getScriptClass() const { return scriptClass(); }
    virtual XFAObjectImpl& getScriptThis() { return *this; }
    virtual const XFAScriptPropertyRecord* findScriptProperty(xqAtom name);
    virtual const XFAScriptMethodRecord* findScriptMethod(xqAtom name);

    virtual std::optional<XFADynamicProperty> getDynamicProperty(
        xqAtom name, XFABy by, bool specifiedOnly);
    enum class DynamicNames : bool { properties, children };
    virtual void listDynamicProperties(std::vector<xqString>& names, DynamicNames which);

    virtual bool checkAncestorPerms(); // XFAError::noSuchMethod for what is no tree
    virtual XFAVersionVerdict judgeVersion(const XFASince& since, XFAReport report);
    virtual void logError(const xqExFull& error);
    // Null for an object that hears no events, and for one that has none yet unless it is created.
    virtual XFADispatcherMap* getDispatcherMap(bool create);

protected:
    explicit XFAObjectImpl(xqAtom className, XFATag tag = XFATag::none)
        : className_(className)
        , tag_(tag)
    {
    }

private:
    xqAtom className_;
    XFATag tag_;
    bool offersGetFocus_ = false;
};

using XFAObject = xqRef<XFAObjectImpl>;

// False for a tree that is, or stands below one that is, closed to scripts.
bool IsScriptAccessAllowed(XFAObjectImpl& object);

// An object for scripts that has no nodes: $host, $event, $layout. All have the same class id, so
// castObject can't tell one from another.
class XFAPseudoModelImpl : public XFAObjectImpl {
public:
    XFA_CLASS_ID(29321, XFAObjectImpl)

    ~XFAPseudoModelImpl() override;
    // What its shortcut leads to.
    virtual XFAObject getTarget() { return this; }
    XFADispatcherMap* getDispatcherMap(bool create) override;

protected:
    explicit XFAPseudoModelImpl(xqAtom className);

private:
    std::unique_ptr<XFADispatcherMap> dispatchers_;
};

using XFAPseudoModel = xqRef<XFAPseudoModelImpl>;

// Keeps an object from telling its peers anything, and puts back what it found.
class PeerNotificationMute {
public:
    explicit PeerNotificationMute(xqPeerImpl& object, bool mutes = true)
        : object_(mutes && !object.isMuted() ? &object : nullptr)
    {
        if (object_)
            object_->setMuted(true);
    }
    ~PeerNotificationMute()
    {
        if (object_)
            object_->setMuted(false);
    }
    PeerNotificationMute(const PeerNotificationMute&) = delete;

private:
    xqPeer object_;
};
