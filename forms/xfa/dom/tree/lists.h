#pragma once

#include "forms/xfa/dom/tree/tree.h"

// Objects in order, as scripts get them. Scripts can't change a plain list.
class XFAListImpl : public XFAObjectImpl {
public:
    XFA_CLASS_ID(29359, XFAObjectImpl)

    XFAListImpl();

    virtual std::size_t getLength() const;
    // EngineError::indexOutOfRange past the end.
    virtual xqObjImpl* getItem(std::size_t index) const;

    // A read-only list ignores all three.
    virtual void append(xqObjImpl* object);
    virtual void remove(xqObjImpl* object); // the first of them
    virtual void insert(xqObjImpl* object, xqObjImpl* before); // nothing when `before` isn't here
    void setReadOnly(bool isReadOnly) { isReadOnly_ = isReadOnly; }
    bool isReadOnly() const { return isReadOnly_; }

    // Whether a script may.
    virtual bool appendPermsCheck(XFATreeImpl& node);
    virtual bool removePermsCheck(XFATreeImpl& node);
    virtual bool insertPermsCheck(XFATreeImpl& node, XFATreeImpl& before);

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

protected:
    explicit XFAListImpl(xqAtom className);

private:
    std::vector<xqObjRef> items_;
    bool isReadOnly_ = false;
};

using XFAList = xqRef<XFAListImpl>;

// Which trees a walk collects. As it stands: all.
class XFATreeListFilter {
public:
    virtual ~XFATreeListFilter() = default;
    virtual bool accept(XFATreeImpl&) { return true; }
    virtual bool descend(XFATreeImpl&) { return true; }
    virtual bool isDone() { return false; }
    virtual void reset() { }
};

class XFATagnameFilter : public XFATreeListFilter {
public:
    explicit XFATagnameFilter(xqAtom className) // no atom accepts nothing
        : className_(className)
    {
    }
    void setName(xqAtom className) { className_ = className; }
    bool accept(XFATreeImpl& tree) override { return tree.getClassName() == className_; }

private:
    xqAtom className_;
};

class SOMNameFilter : public XFATreeListFilter {
public:
    explicit SOMNameFilter(const xqString& stepName)
        : stepName_(stepName)
    {
    }
    bool accept(XFATreeImpl& tree) override { return tree.getSOMName() == stepName_; }

private:
    xqString stepName_;
};

// A list of trees. A live one is the children of its owner, and changing it moves them; a plain one
// is a result, which keeps what it has.
class XFATreeListImpl : public XFAListImpl {
public:
    XFA_CLASS_ID(29329, XFAListImpl)

    XFATreeListImpl(); // plain
    explicit XFATreeListImpl(XFATreeImpl& owner); // live, and read-only if the owner is by now
    static xqRef<XFATreeListImpl> of(const std::vector<XFATreeImpl*>& trees);

    std::size_t getLength() const override;
    XFATreeImpl* getItem(std::size_t index) const override;
    std::vector<XFATree> snapshot() const;
    xqRef<XFATreeListImpl> copy() const; // a plain one

    void append(xqObjImpl* object) override;
    void remove(xqObjImpl* object) override;
    void insert(xqObjImpl* object, xqObjImpl* before) override;
    bool appendPermsCheck(XFATreeImpl& node) override;
    bool removePermsCheck(XFATreeImpl& node) override;
    bool insertPermsCheck(XFATreeImpl& node, XFATreeImpl& before) override;

    // Appends what stands below the root, down to that many levels; 0 is all. XFAError::listIsFixed
    // for a live list.
    void collect(XFATreeListFilter& filter, XFATreeImpl& root, std::size_t depthLimit = 0);
    // No atom stands for any name, or any class. These walk the list: to pair many trees with those
    // of another list, take XFAOccurrences.
    XFATreeImpl* findItem(xqAtom name, xqAtom className, std::size_t occurrence) const;
    std::optional<std::size_t> getOccurrence(XFATreeImpl& tree) const;
    XFATreeImpl* namedItem(const xqString& name) const;

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    XFATree owner_;
};

using XFATreeList = xqRef<XFATreeListImpl>;
