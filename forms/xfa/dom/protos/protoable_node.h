#pragma once

#include "forms/xfa/dom/node/node.h"

struct FragmentContext;

// Whether a prototype's content is read through a link, or copied so that it stands on its own.
enum class XFAProtoMode : bool { shared, copying };

// How what a prototype brings is marked in the XML.
struct XFAProtoMarks {
    bool leftOut = false; // when saved
    bool fragment = false; // comes from another document
};

// A node that has from another one, its prototype, whatever it doesn't state itself. A template's
// node names it in "use" or "usehref"; a form's node has the template's. The node is then one of
// the prototype's users, and hears of its changes.
class XFAProtoableNodeImpl : public XFANodeImpl {
public:
    XFA_CLASS_ID(29288, XFANodeImpl)

    explicit XFAProtoableNodeImpl(const XFANodeInit& init);
    ~XFAProtoableNodeImpl() override;

    XFAProtoableNodeImpl* getProto() const { return proto_.get(); }
    bool hasProto() const { return static_cast<bool>(proto_); }
    // Brings its children in. False for the node itself; a ring raises XFAError::basedOnItself.
    bool setProto(XFAProtoableNodeImpl& proto, XFAProtoMode mode = XFAProtoMode::shared,
        XFAProtoMarks marks = {});
    void setProtoLink(XFAProtoableNodeImpl& proto); // brings in its transparent properties alone
    bool reapplyProto(XFAProtoMode mode);
    void detachProto();
    // For the end of its model: nodes whose children use each other would hold each other for ever.
    void releaseProto();
    void materialize(bool cutsLinks); // what it inherits becomes its own, all the way down
    // The parent's new last child, which has this node as its prototype or is a copy of it.
    virtual XFANodeImpl* instantiate(XFANodeImpl& parent, XFAProtoMode mode);

    // In the order in which they came, unless they were moved.
    std::size_t getUserCount() const;
    XFAProtoableNodeImpl* getUser(std::size_t index) const; // null past the end
    std::optional<std::size_t> findUserByParent(const XFANodeImpl& parent) const;
    std::size_t getPlaceAmongUsers() const; // of its prototype, which it must have
    void moveUser(std::size_t from, std::size_t to);

    enum class Reference : bool { use, usehref };
    // False when there is nothing to do for that attribute.
    bool resolveReference(Reference which);
    bool isFragmentReference() const { return isExternal_; }
    XFANodeImpl* getFragmentSource() const; // the node of another document that was copied
    void clearFragment();
    void clearFragmentSources();

    // The attribute is inherited only where a prototype states it, and else the node's own default.
    virtual bool isProtoRestricted(XFATag tag);
    // The copy of a fragment gives its ids a prefix: references to them follow, and are listed.
    virtual void prefixReferences(const xqString& prefix, std::vector<xqAtom>* ids);

    XFAAttribute readAttribute(XFATag tag, XFARead read, XFACheck check) override;
    XFANodeImpl* readElement(
        XFATag tag, std::size_t occurrence, XFARead read, XFACheck check) override;
    XFANodeImpl* readOneOfChild(XFARead read) override;
    void setAttribute(const XFAAttribute& value, XFATag tag) override;
    XFANodeImpl* setElement(XFANodeImpl* node, XFATag tag, std::size_t occurrence = 0) override;
    XFANodeImpl* setOneOfChild(XFANodeImpl* node) override;
    bool isPropertyTypeSpecified(
        XFATag tag, XFAPropertyType type, XFAInherit inherit, std::size_t occurrence) override;
    bool isDefault(XFAInherit inherit = XFAInherit::no) override;
    using XFANodeImpl::clone;
    XFANode clone(XFANodeImpl* parent, XFADepth depth) override;
    xqAttrImpl* getXMLAttributeNode(xqAtom name, XFAInherit inherit = XFAInherit::no) override;
    std::vector<xqString> getPIData(xqAtom target, XFAInherit inherit = XFAInherit::no) override;
    std::vector<xqString> getPIValues(
        xqAtom target, const xqString& key, XFAInherit inherit = XFAInherit::no) override;
    std::vector<xqString> listPIs(XFAInherit inherit = XFAInherit::no) override;
    void prepareSave(bool forScript) override;
    void setAccessDenied(bool isDenied) override;
    void notifyPeers(std::uint32_t event, const xqString& argument, xqObjImpl* object) override;

protected:
    void markAs(XFAProtoMode mode); // what is shared is a default, and a copy is none

private:
    // Prototypes are merged by recursion, which a file can drive: XFAError::cannotBePlaced beyond
    // maxXFADepth.
    struct NestingLevel {
        explicit NestingLevel(XFANodeImpl& node);
        ~NestingLevel();
    };

    std::span<XFAProtoableNodeImpl*> users() const;
    void removeUser(XFAProtoableNodeImpl& user);
    void numberUsers(std::size_t from, std::size_t to) const;
    void link(XFAProtoableNodeImpl* proto);
    void checkChain(const XFAProtoableNodeImpl& proto);
    void forgetInheritedName();
    XFANodeImpl* inherit(XFAProtoableNodeImpl& protosChild);

    void merge(XFAProtoableNodeImpl& proto, XFAProtoMode mode, XFAProtoMarks marks);
    void copyAttributes(XFAProtoableNodeImpl& proto, FragmentContext* context, XFAProtoMarks marks);
    void mergeChildren(XFAProtoableNodeImpl& proto, XFAProtoMode mode, XFAProtoMarks marks);
    void applyProtoChild(XFANodeImpl& child, XFANodeImpl* match, bool creates, XFAProtoMode mode,
        XFAProtoMarks marks);

    void followReferences(); // anew
    void resolveOwnReference();
    void followLocalReference(XFATag attribute, const xqString& whole, const xqString& reference);
    void followExternalReference(const xqString& reference);
    void reportUnresolved(XFATag attribute, const xqString& reference);

    bool isExternal_ : 1 = false; // its "usehref" names another document
    bool isFragmentApplied_ : 1 = false;
    bool isUnresolvable_ : 1 = false;
    bool isResolving_ : 1 = false;
    std::uint32_t placeAmongUsers_ = 0;
    xqRef<XFAProtoableNodeImpl> proto_;
};

using XFAProtoableNode = xqRef<XFAProtoableNodeImpl>;

// "proto": holds prototypes, and is no level to an expression.
class XFAProtoImpl : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(29317, XFAProtoableNodeImpl)

    explicit XFAProtoImpl(const XFANodeInit& init);
};
