#pragma once

#include "forms/xfa/dom/script/object.h"

#include <iterator>

class XFAChildIndex;
class XFATreeListImpl;

struct SOMOptions {
    bool peekOnly = false; // makes no defaults, and finds only what is specified
    bool starMeansLast = false; // "[*]"
    bool nodesOnly = false; // a step that gives a plain value finds nothing
    XFADependencyTracker* tracker = nullptr;
    bool* passedDataLookup = nullptr; // set when a step went through an object with that mark
};

enum class XFAValidate : bool { no, yes };
// Whether a node that leaves its parent stops listening to events.
enum class XFADispatchers : bool { keep, release };

// The children of a tree, for loops that change nothing of them.
template <class Child> class XFAChildRange {
public:
    struct Iterator {
        using value_type = Child*;
        using difference_type = std::ptrdiff_t;
        Child* child = nullptr;

        Child* operator*() const { return child; }
        Iterator& operator++()
        {
            child = child->getNextSibling();
            return *this;
        }
        Iterator operator++(int) { return std::exchange(*this, {child->getNextSibling()}); }
        bool operator==(const Iterator&) const = default;
    };

    explicit XFAChildRange(Child* first)
        : first_(first)
    {
    }
    Iterator begin() const { return {first_}; }
    Iterator end() const { return {}; }
    // For loops that do change them, or that run scripts.
    std::vector<xqRef<Child>> snapshot() const
    {
        std::vector<xqRef<Child>> children;
        for (Child* child : *this)
            children.emplace_back(child);
        return children;
    }

private:
    Child* first_;
};

// What nodes and layout nodes share: a place in a tree, and the names by which SOM expressions find
// it. A tree holds its children; the pointers that it gives hold nothing.
//
// A transparent tree is no level to an expression: its children count among those of its parent.
// The scope of a tree is its first ancestor that is not transparent.
class XFATreeImpl : public XFAObjectImpl {
public:
    XFA_CLASS_ID(29328, XFAObjectImpl)

    ~XFATreeImpl() override;

    XFATreeImpl* getParent() const { return parent_; }
    XFATreeImpl* getFirstChild() const { return firstChild_; }
    XFATreeImpl* getLastChild() const { return firstChild_ ? firstChild_->previous_ : nullptr; }
    XFATreeImpl* getNextSibling() const { return next_; }
    XFATreeImpl* getPreviousSibling() const
    {
        return parent_ && parent_->firstChild_ != this ? previous_ : nullptr;
    }
    XFAChildRange<XFATreeImpl> children() const { return XFAChildRange{firstChild_}; }
    std::size_t getChildCount() const { return childCount_; }
    bool hasChildren() const { return firstChild_; }
    bool isAncestorOf(const XFATreeImpl& other) const; // not of itself

    // These walk only a few children: a tree with many keeps an index, which survives appends. Each
    // gives null when there is no such child.
    XFATreeImpl* getChildAt(std::size_t index);
    XFATreeImpl* getChildByName(xqAtom name, std::size_t occurrence = 0);
    XFATreeImpl* getChildByClassName(xqAtom className, std::size_t occurrence = 0);
    std::vector<XFATreeImpl*> findChildren(xqAtom name, XFABy by);
    std::size_t countChildren(xqAtom name, XFABy by);
    // How many children of its class stand before it.
    std::size_t getOccurrenceInParent();

    // The live list of the children.
    virtual xqRef<XFATreeListImpl> getNodes();

    // A child that has a parent moves. One that is this tree or an ancestor of it, or that would
    // stand deeper than maxXFADepth, raises XFAError::cannotBePlaced; nothing has changed then.
    virtual void appendChild(XFATreeImpl& child, XFAValidate validate = XFAValidate::yes);
    virtual void insertChild(
        XFATreeImpl& child, XFATreeImpl& before, XFAValidate validate = XFAValidate::yes);
    // The tree ends with this unless somebody holds it.
    virtual void remove(XFADispatchers dispatchers = XFADispatchers::release);
    // XFAError::nothingToRemove without children, EngineError::notAChild for another's child.
    void removeChild(XFATreeImpl& child);
    // Grows whenever any tree gets a child or another name: till then, what no expression found
    // stays missing.
    static std::uint64_t getChangeCount();
    // Set by every change of the children, cleared by who cares.
    bool haveChildrenChanged() const { return childrenChanged_; }
    void clearChildrenChanged() { childrenChanged_ = false; }

    // The empty atom for none. Whoever changes what getName or isTransparent answer calls
    // nameChanged.
    virtual xqAtom getName() = 0;
    virtual void setName(xqAtom name) = 0;
    virtual bool hasName();
    virtual xqAtom getTreeName() { return getName(); }
    virtual void setTreeName(xqAtom name) { setName(name); }
    virtual bool isTransparent() { return isTransparent_; }
    xqString getSOMName(); // its name, or "#" and its class name

    // Among its namesakes in its scope. By name, one that has none raises XFAError::namelessObject.
    virtual std::size_t getIndex(XFABy by);
    virtual xqRef<XFATreeListImpl> getAll(XFABy by);
    virtual XFATreeImpl* getSibling(std::size_t index, XFABy by); // or null
    virtual XFATreeImpl* getLastSibling(XFABy by); // the last of getAll
    virtual bool isSameName(XFATreeImpl& other, XFABy by);
    // A child, also one behind transparent ones; null when there is none.
    virtual XFATreeImpl* findDescendant(xqAtom name, XFABy by);

    // "a[0].#subform[1].b[0]", from the top or from below the root; "$" for the root itself.
    xqString getSOMExpression(XFATreeImpl* root = nullptr, bool omitsZeroIndex = false);
    xqString getShortestSOMExpression(XFATreeImpl& root); // empty unless it stands below the root
    virtual xqRef<XFATreeListImpl> resolveNodes(
        const xqString& expression, const SOMOptions& options = {});
    // Null when nothing is found; XFAError::severalFound for several.
    xqRef<XFATreeImpl> resolveNode(const xqString& expression, const SOMOptions& options = {});

    // For expressions that make what they name. The leaf is the last step's.
    virtual bool canCreateChildByName(bool isLeaf, xqAtom name);
    // Raises EngineError::internal where it can't.
    virtual XFATreeImpl* createChildByName(bool isLeaf, xqAtom name);

    // Makes the subtree read-only for good. A node that records it says so in its "lock" attribute.
    virtual void lock(bool records = true);
    bool isReadOnly() const { return isReadOnly_; }
    // Closes the subtree to scripts.
    virtual void setAccessDenied(bool isDenied);
    bool isAccessDenied() const { return isAccessDenied_; }
    static bool isAnyClosed(); // in any document: else no subtree needs a look
    bool checkAncestorPerms() override; // neither it nor an ancestor is closed
    bool isSubtreeAccessible() const; // nothing in it is

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }
    std::optional<XFADynamicProperty> getDynamicProperty(
        xqAtom name, XFABy by, bool specifiedOnly) override;
    void listDynamicProperties(std::vector<xqString>& names, DynamicNames which) override;

protected:
    // A parent takes it as its last child, and nobody is told.
    XFATreeImpl(XFATreeImpl* parent, xqAtom className, XFATag tag);

    void setTransparent(bool isTransparent);
    void setReadOnly(bool isReadOnly) { isReadOnly_ = isReadOnly; } // this tree alone
    void nameChanged();
    // Raises XFAError::namelessObject for a tree without a name.
    void requireName(XFABy by, const char* asked, const char* instead);
    // Whether findDescendant may find this child.
    virtual bool showsChildByName(XFATreeImpl&) { return true; }

    // Raises XFAError::cannotBePlaced as appendChild does.
    void checkPlace(XFATreeImpl& child);
    // The links and their notifications, without any check. The child has no parent; without
    // `before` it becomes the last.
    void attachChild(XFATreeImpl& child, XFATreeImpl* before);
    void detachFromParent();

private:
    friend class XFAChildIndex;

    void link(XFATreeImpl& child, XFATreeImpl* before);
    void unlink(); // the parent's reference is the caller's then

    bool isReadOnly_ : 1 = false;
    bool isTransparent_ : 1 = false;
    bool isAccessDenied_ : 1 = false;
    bool childrenChanged_ : 1 = true;
    std::uint32_t childCount_ = 0;
    XFATreeImpl* parent_ = nullptr;
    XFATreeImpl* firstChild_ = nullptr;
    XFATreeImpl* previous_ = nullptr; // of the first child: the last one
    XFATreeImpl* next_ = nullptr;
    std::unique_ptr<XFAChildIndex> index_;
};

using XFATree = xqRef<XFATreeImpl>;

// A backslash before each dot.
xqString EscapeSOMDots(const xqString& text);
