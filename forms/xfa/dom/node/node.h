#pragma once

#include "forms/engine/xml/element.h"
#include "forms/xfa/dom/names/compatibility_flags.h"
#include "forms/xfa/dom/node/node_ref.h"
#include "forms/xfa/dom/schema/grammar.h"
#include "forms/xfa/dom/tree/tree.h"

class CompareListener;
class XFAAppModelImpl;
class XFAListImpl;
class XFANodeSchema;
class XFAProtoableNodeImpl;
class XFASchema;
class xqLocaleFallbackList;
class xqStreamFile;
struct SOMResult;
struct VersionIssue;
struct XFANodeExtras;
struct xqXMLSaveOptions;

// What the nodes of a model know of it. They may outlive it, and then have none.
struct XFAModelLink final : xqObjImpl {
    XFAModelImpl* model = nullptr;
};

// What reading a property does when the node itself lacks it.
enum class XFARead {
    peek, // makes nothing: a prototype's own, or null
    peekOrDefault, // a prototype's own; where there is none, the default is made
    get, // the node gets one of its own, as a default: of the prototype's, or of the grammar
};
// Whether a tag that is no such property of the node raises XFAError::noSuchProperty.
enum class XFACheck : bool { no, yes };
enum class XFAInherit : bool { no, yes }; // whether prototypes count
enum class XFADepth : bool { shallow, deep };

// What becomes of the node's content when XML is loaded into it.
enum class XFALoadMode { append, replaceNodes, replaceAll };

enum class XFAAssignMode : std::uint32_t { assign, createOrFail, createIfMissing, createNew };

struct XFACreateByExpression {
    enum class Mode { resolveOnly, createMissing, createNew } mode = Mode::createMissing;
    bool isLeaf = false; // the last step is a value, not a group
    bool keepsDefault = false; // defaults aren't taken over, and what is made is a default
    bool nodesOnly = false;
    std::vector<XFANode>* created = nullptr; // gets every new node
};

// An element of an XFA packet. Its attributes stand in its XML element, and every change of the
// tree of nodes is made in the XML too, so that the XML is always what is to be saved.
//
// A default is a node that was only made to be read. It is neither saved nor specified, and making
// it changes nothing, until something is set on it or below it.
//
// Errors are xqExFull. What needs a model raises EngineError::internal for a node without one.
class XFANodeImpl : public XFATreeImpl {
public:
    XFA_CLASS_ID(29316, XFATreeImpl)

    // Its class name is the name of the tag.
    explicit XFANodeImpl(const XFANodeInit& init);
    ~XFANodeImpl() override;

    // Where it stands. Parent and children of a node are nodes.

    XFANodeImpl* getParent() const { return asNode(XFATreeImpl::getParent()); }
    XFANodeImpl* getFirstChild() const { return asNode(XFATreeImpl::getFirstChild()); }
    XFANodeImpl* getLastChild() const { return asNode(XFATreeImpl::getLastChild()); }
    XFANodeImpl* getNextSibling() const { return asNode(XFATreeImpl::getNextSibling()); }
    XFANodeImpl* getPreviousSibling() const { return asNode(XFATreeImpl::getPreviousSibling()); }
    XFANodeImpl* getChildAt(std::size_t index) { return asNode(XFATreeImpl::getChildAt(index)); }
    XFANodeImpl* getChildByName(xqAtom name, std::size_t occurrence = 0)
    {
        return asNode(XFATreeImpl::getChildByName(name, occurrence));
    }
    XFAChildRange<XFANodeImpl> children() const { return XFAChildRange{getFirstChild()}; }
    virtual XFANodeImpl* getChildByTag(XFATag tag, std::size_t occurrence);

    XFAModelImpl* getModel() const { return model_ ? model_->model : nullptr; }
    XFAModelImpl& requireModel() const;
    void setModel(XFAModelImpl* model); // of this node alone
    XFAAppModelImpl* getAppModel() const; // null without a model too
    // As the application model answers; false without one.
    bool hasCompatibilityFlag(XFACompatibilityFlag flag) const;
    const XFANodeSchema& getNodeSchema() const;
    const XFASchema* findElementSchema() const; // the model's or its base
    const XFAChildReln* getChildRelation(XFATag tag) const; // null when it takes no such child
    xqAtom getTagName(XFATag tag) const;

    bool isContainer() const { return isContainer_; } // a subform, a field and the like
    virtual bool isProperty() const { return !isContainer_; } // its parent hears of its changes
    bool isContentNode() const { return isContentNode_; } // a typed value
    // The merge's note on data that it has given away.
    bool isBound() const { return isBound_; }
    void setBound(bool isBound) { isBound_ = isBound; }
    virtual bool isNull() { return false; }
    virtual void clearNullState() { }

    // Attributes. Those that the node lacks come from its prototype, then from the grammar.

    XFAAttribute getAttribute(XFATag tag)
    {
        return readAttribute(tag, XFARead::get, XFACheck::yes);
    }
    XFAAttribute peekAttribute(XFATag tag) // null unless somebody states it
    {
        return readAttribute(tag, XFARead::peek, XFACheck::no);
    }
    xqString getText(XFATag tag) { return getAttribute(tag)->toString(); }
    // These raise XFAError::wrongArgumentType for an attribute of another type.
    std::int32_t getInteger(XFATag tag);
    xqMeasurement getMeasurement(XFATag tag);
    bool getFlag(XFATag tag) { return getEnum<XFAFlag>(tag) == XFAFlag::on; }
    XFAEnumValue getEnumValue(XFATag tag);
    template <XFAEnumeration Enum> Enum getEnum(XFATag tag) { return Enum{getEnumValue(tag)}; }
    XFAEnumValue getEnumByName(const xqString& name);

    // A value of another type is converted by its text; null removes the attribute. Raises
    // XFAError::propertyNotSettable for one that the node can't have, and propertyAlreadySet for a
    // second id.
    virtual void setAttribute(const XFAAttribute& value, XFATag tag);
    void setText(const xqString& text, XFATag tag)
    {
        setAttribute(XFAStringImpl::fromText(text), tag);
    }
    void setEnum(XFAEnumeration auto value, XFATag tag)
    {
        setAttribute(XFAEnumImpl::of(value), tag);
    }

    // Properties that are elements. What peeking gives may be a prototype's: don't change it.

    XFANodeImpl* getElement(XFATag tag, std::size_t occurrence = 0)
    {
        return readElement(tag, occurrence, XFARead::get, XFACheck::no);
    }
    XFANodeImpl* peekElement(XFATag tag, std::size_t occurrence = 0)
    {
        return readElement(tag, occurrence, XFARead::peek, XFACheck::no);
    }
    XFANodeImpl* peekElementOrDefault(XFATag tag, std::size_t occurrence = 0)
    {
        return readElement(tag, occurrence, XFARead::peekOrDefault, XFACheck::no);
    }
    // Null for an element that has no choice of children.
    XFANodeImpl* getOneOfChild() { return readOneOfChild(XFARead::get); }
    XFANodeImpl* peekOneOfChild() { return readOneOfChild(XFARead::peek); }
    XFANodeImpl* peekOneOfChildOrDefault() { return readOneOfChild(XFARead::peekOrDefault); }

    // Null removes what is there; a node that has a parent is copied. Both give the node that was
    // put in, and null when none was.
    virtual XFANodeImpl* setElement(XFANodeImpl* node, XFATag tag, std::size_t occurrence = 0);
    virtual XFANodeImpl* setOneOfChild(XFANodeImpl* node);

    // Properties of either kind: an attribute's value or a node.

    xqObjRef getProperty(XFATag tag, std::size_t occurrence = 0);
    xqObjRef peekProperty(XFATag tag, std::size_t occurrence = 0);
    xqObjRef getPropertyByName(const xqString& name, std::size_t occurrence = 0);
    void setProperty(xqObjImpl* value, XFATag tag);
    void setPropertyByName(xqObjImpl* value, const xqString& name);
    // The first two know attributes and limited elements, the third every child too.
    bool isPropertySpecified(
        XFATag tag, XFAInherit inherit = XFAInherit::yes, std::size_t occurrence = 0);
    bool isPropertySpecifiedByName(
        const xqString& name, XFAInherit inherit = XFAInherit::yes, std::size_t occurrence = 0);
    bool isSpecified(XFATag tag, XFAInherit inherit = XFAInherit::yes, std::size_t occurrence = 0);

    struct Members {
        std::vector<XFANode> properties; // the limited elements
        std::vector<XFANode> children; // the unlimited ones
    };
    // Defaults that are asked for stand nowhere. With `firstOnly` there is one for each tag.
    struct WithDefaults {
        bool all = false;
        bool firstOnly = false;
    };
    virtual Members getPropertiesAndChildren(); // as they stand
    // In the grammar's order, inherited ones too.
    virtual Members collectProperties(WithDefaults defaults);
    std::vector<XFANode> getPropertyList(WithDefaults defaults); // both, and the one-of child

    // The locale that holds here, by name and with all that is known of it.
    xqString resolveLocaleName();
    xqLocaleFallbackList resolveLocale();

    // What stands behind the properties. Classes with rules of their own override these.

    virtual XFAAttribute readAttribute(XFATag tag, XFARead read, XFACheck check);
    virtual XFANodeImpl* readElement(
        XFATag tag, std::size_t occurrence, XFARead read, XFACheck check);
    virtual XFANodeImpl* readOneOfChild(XFARead read);
    virtual XFAPropertyType getPropertyType(XFATag tag);
    virtual bool isPropertyTypeSpecified(
        XFATag tag, XFAPropertyType type, XFAInherit inherit, std::size_t occurrence);
    virtual bool isValidAttribute(
        XFATag tag, XFAReport report = XFAReport::no, const XFAAttributeImpl* value = nullptr);
    virtual bool isValidElement(XFATag tag, XFAReport report = XFAReport::no);
    virtual XFAAttribute createAttributeValue(XFATag tag, const xqString& text);
    virtual XFAAttribute getDefaultAttribute(XFATag tag);
    virtual XFATag getDefaultChildTag(); // XFATag::none when there is none
    XFATag getDefaultOneOfTag();
    enum class Attach : bool { no, yes };
    virtual XFANode createChildNode(XFATag tag, std::size_t occurrence, Attach attach);
    XFANodeImpl* createDefaultChild(XFATag tag, std::size_t occurrence);
    XFANode createDetachedDefault(XFATag tag, std::size_t occurrence);
    // Logs XFAError::invalidPropertyValue.
    virtual void logInvalidValue(const xqString& propertyName, const xqString& value);
    virtual void logInvalidValueByTag(XFATag tag, const xqString& value);

    // Defaults

    // With prototypes: so is every one of those.
    virtual bool isDefault(XFAInherit inherit = XFAInherit::no);
    virtual void makeDefault(); // with all below it
    virtual void makeNonDefault(XFADepth depth = XFADepth::shallow);

    // Children. A refused child raises XFAError::cannotContain, or cannotInsert when it is
    // inserted, and nothing changes.

    void appendChild(XFATreeImpl& child, XFAValidate validate = XFAValidate::yes) override;
    void insertChild(
        XFATreeImpl& child, XFATreeImpl& before, XFAValidate validate = XFAValidate::yes) override;
    // EngineError::notAChild without a parent.
    void remove(XFADispatchers dispatchers = XFADispatchers::release) override;
    void replaceWith(XFANodeImpl& other); // nothing without a parent
    virtual void appendChildImpl(XFANodeImpl& child, XFAValidate validate);
    virtual void insertChildImpl(XFANodeImpl& child, XFANodeImpl& before, XFAValidate validate);
    // Raises the message in place of answering false, where one is given.
    virtual bool checkChildAllowed(XFATag tag, std::uint16_t messageId = 0);
    virtual void detach(XFADispatchers dispatchers);
    virtual void noteChildRemoved(XFANodeImpl& child);

    // A copy, in the parent's model and as its last child if there is one.
    virtual XFANode clone(XFANodeImpl* parent, XFADepth depth);
    XFANode clone(XFADepth depth) { return clone(nullptr, depth); }
    // A copy that has only those descendants, whole, and what leads to them.
    virtual XFANode filterToNodes(const XFATreeListImpl& nodes);

    // Names

    xqAtom getName() override;
    void setName(xqAtom name) override;
    void setNameQuiet(xqAtom name); // tells nobody
    bool hasName() override;
    bool isTransparent() override;
    std::size_t getIndex(XFABy by) override;
    xqRef<XFATreeListImpl> getAll(XFABy by) override;
    XFATreeImpl* getSibling(std::size_t index, XFABy by) override;
    XFATreeImpl* getLastSibling(XFABy by) override;
    bool isSameName(XFATreeImpl& other, XFABy by) override;

    xqString getID();
    void setID(const xqString& id);
    void replaceID(const xqString& id);
    xqString getOrCreateID();
    // The node of one of the two tags that "#id", "som(...)" or an expression names; null when
    // there is none, XFAError::basedOnItself for an ancestor.
    XFAProtoableNodeImpl* resolveNodeReference(XFATag tag, XFATag otherTag, XFANodeImpl& context,
        const xqString& reference, const SOMOptions& options = {});
    xqRef<XFAProtoableNodeImpl> resolveExternalProto(
        XFATag tag, XFATag otherTag, const xqString& reference, const SOMOptions& options = {});

    // Its XML: mostly an element, for some nodes an attribute or a text, and null for a few.

    xqNodeImpl* getXMLNode() const { return xml_.get(); }
    xqElementImpl* getXMLElement() const { return asElement(xml_.get()); }
    static XFANodeImpl* ofXMLNode(const xqNodeImpl* xml); // the node that stands for it, or null
    virtual void setXMLNode(xqNodeImpl* xml);
    void setXMLChangeNotification(bool wantsChanges); // its peers then hear "Dirtied"
    virtual xqAtom getNS();
    virtual xqAttrImpl* getXMLAttributeNode(xqAtom name, XFAInherit inherit = XFAInherit::no);
    // Past all checks; the peers are told. No atom is no value, which makes no new attribute.
    xqAttr setXMLAttribute(xqAtom name, xqAtom value);
    void removeXMLAttribute(xqAtom name);
    virtual void rebuildXMLTree();
    // Left out when the document is saved.
    virtual void setMarked(bool isMarked);
    bool isMarked() const { return xml_ && xml_->isMarked(); }
    // It or something below it, since it was loaded or this was cleared.
    bool isModified() const;
    void clearModified();

    virtual void loadXML(
        xqStreamFile& stream, bool ignoresRoot, XFALoadMode mode = XFALoadMode::append);
    // Without options, defaults are written too. `forScript` writes inherited values out.
    virtual void saveXML(
        xqStreamFile& stream, const xqXMLSaveOptions* options = nullptr, bool forScript = false);
    // Its XML as it stands, once that is prepared.
    virtual void writeXML(xqStreamFile& stream, const xqXMLSaveOptions& options);
    void saveFilteredXML(
        const XFATreeListImpl& nodes, xqStreamFile& stream, const xqXMLSaveOptions* options);
    void applyXSL(xqStreamFile& stylesheet, xqStreamFile& output);
    virtual void prepareSave(bool /* forScript */) { }

    // The processing instructions right inside its element. A keyed one starts with the key.
    virtual std::vector<xqString> getPIData(xqAtom target, XFAInherit inherit = XFAInherit::no);
    virtual std::vector<xqString> getPIValues(
        xqAtom target, const xqString& key, XFAInherit inherit = XFAInherit::no);
    virtual std::vector<xqString> listPIs(XFAInherit inherit = XFAInherit::no); // "target data"
    void addPI(xqAtom target, const xqString& data);
    void addPIValue(xqAtom target, const xqString& key, const xqString& value);
    void removePI(xqAtom target);
    void removePIValues(xqAtom target, const xqString& key);

    // The attributes by which any element can have a script; empty for those it lacks.
    xqString getEventScript(const xqNodeImpl* scriptElement = nullptr);
    xqString getEventRef();
    xqString getEventContentType(const xqNodeImpl* element = nullptr);
    void setEventScript(const xqString& script);
    void setEventRef(const xqString& reference);

    // Scripts

    // A script that fails gives its error as the value.
    XFAScriptValue evaluateScript(const xqString& script, const xqString& contentType,
        XFAActivityCode activity = XFAActivityCode::none, XFAReport report = XFAReport::yes);
    SOMResult resolveOrCreate(const xqString& expression, const XFACreateByExpression& how);
    XFANode assignNode(const xqString& expression, const xqString& value, XFAAssignMode mode);
    // No text assigns null. False when the expression finds nothing.
    bool assignValues(const xqString& expression, const std::optional<xqString>& value,
        const SOMOptions& options = {});
    void markSubtreeDependencies(XFADependencyTracker* tracker);

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }
    const XFAScriptPropertyRecord* findScriptProperty(xqAtom name) override;
    const XFAScriptMethodRecord* findScriptMethod(xqAtom name) override;
    std::optional<XFADynamicProperty> getDynamicProperty(
        xqAtom name, XFABy by, bool specifiedOnly) override;
    void listDynamicProperties(std::vector<xqString>& names, DynamicNames which) override;
    XFAVersionVerdict judgeVersion(const XFASince& since, XFAReport report) override;
    void logError(const xqExFull& error) override;
    XFADispatcherMap* getDispatcherMap(bool create) override;
    void releaseDispatchers();

    void lock(bool records = true) override;
    void notifyPeers(std::uint32_t event, const xqString& argument, xqObjImpl* object) override;
    void peerNotify(xqPeerImpl& source, std::uint32_t event, const xqString& argument,
        xqObjImpl* object) override;

    // Differences. Without a listener or a list, the first one ends the walk. See compare/.

    virtual bool compareWith(
        XFANodeImpl& other, XFANodeImpl* container, CompareListener* listener, std::uint32_t flags);
    virtual bool isAttributeEquivalent(XFANodeImpl& other, XFATag tag);
    void reportTextDifference(XFANodeImpl* container, const xqString& value,
        CompareListener& listener, std::uint32_t flags);
    virtual void collectDeltas(XFANodeImpl& saved, XFAListImpl* deltas);
    virtual bool validateVersion(
        XFAVersion target, XFAAvailability mask, XFADepth depth, std::vector<VersionIssue>* issues);

protected:
    bool showsChildByName(XFATreeImpl& child) override;
    void forgetName(); // for who changes where it comes from
    void setIsContainer(bool isContainer);
    void setIsContentNode() { isContentNode_ = true; }

    // What a property tells its parent of a change.
    void notifyParent(std::uint32_t event, const xqString& argument, xqObjImpl* object);

    // What few nodes have; null until it is needed.
    XFANodeExtras* extras() const { return extras_.get(); }
    XFANodeExtras& ensureExtras();

private:
    static XFANodeImpl* asNode(XFATreeImpl* tree) { return static_cast<XFANodeImpl*>(tree); }

    const XFASchema& requireSchema() const;
    XFATag requireTag(const xqString& name, std::uint16_t messageId) const;
    xqObjRef readProperty(XFATag tag, std::size_t occurrence, XFARead read);
    XFAPropertyType getTypeInParent(); // of a root: invalid
    XFANodeImpl* findOwnOneOfChild();
    void keepEarlierOccurrences();
    void noteAttributeChange(xqAtom name, xqAtom value);
    void releaseXMLNode();

    // False, or with a message its error.
    bool refuseChild(XFATag tag, std::uint16_t messageId, const xqExFull* cause) const;
    bool checkChildVersion(XFATag tag, std::uint16_t messageId);
    void placeChild(XFANodeImpl& child, XFANodeImpl* before);
    bool placeChildXML(xqNodeImpl& xml, XFANodeImpl* before);
    void moveToDocument(xqDocumentImpl& document);
    void setModelDeep(XFAModelImpl* model);

    struct Selection;
    XFANode copyAlone(XFANodeImpl* parent);
    XFANode copyTree(XFANodeImpl* parent, XFADepth depth, const Selection* selection);

    xqNode xml_;
    xqRef<XFAModelLink> model_;
    mutable const XFANodeSchema* nodeSchema_ = nullptr;
    xqAtom name_; // none until it is asked for
    std::unique_ptr<XFANodeExtras> extras_;
    bool isContainer_ : 1 = false;
    bool isContentNode_ : 1 = false;
    bool isBound_ : 1 = false;
};

// Changes of the node's XML document are none meanwhile, if it has one.
class DocumentChangeGuard {
public:
    explicit DocumentChangeGuard(const XFANodeImpl& node, bool pauses = true);
    ~DocumentChangeGuard();
    DocumentChangeGuard(const DocumentChangeGuard&) = delete;

private:
    xqNode document_; // null when it tracked nothing anyway
};
