#pragma once

#include "forms/xfa/dom/names/enums.h"
#include "forms/xfa/layout/nodes/layout_node.h"

class XFALiveLayoutNodeImpl;

// What such nodes need of the layout that made them.
class XFALayoutNodeOwner {
public:
    virtual std::uint32_t addNode(XFALiveLayoutNodeImpl& node) = 0; // gives its id
    virtual void removeNode(XFALiveLayoutNodeImpl& node) = 0; // which is ending
    virtual XFABoxModel createBox(XFANodeImpl& formNode) = 0; // a full one, in place of a proxy
    // It has got a box that wants to be measured anew whenever the form may have changed, or it has
    // one no more.
    virtual void noteBox(XFALiveLayoutNodeImpl& node) = 0;
    // What the form node says, once for all its pieces.
    virtual void noteFormChange(XFALiveLayoutNodeImpl& firstPiece, xqPeerImpl& source,
        std::uint32_t event, const xqString& argument, xqObjImpl* object)
        = 0;

protected:
    ~XFALayoutNodeOwner() = default;
};

// A piece that fields or drawings of the document show. It has an id, by which those know it, and
// two kinds of damage: what the next pass has to repair, and what is to be drawn or written again.
//
// Either kind marks the way up to the page, and clearing the last of it clears the way. So whoever
// looks for damage passes over subtrees that answer false to `isDirty(true)`, or to
// `isRenderDamaged(true)`.
class XFALiveLayoutNodeImpl final : public XFALayoutNodeImpl {
public:
    XFA_CLASS_ID(31505, XFALayoutNodeImpl)

    enum LayoutDamage : std::uint16_t {
        UnrepairableDamage = 0x1, // only a full pass helps
        TranslateDamage = 0x2,
        SizeDamage = 0x4,
        BoxModelDamage = 0x8,
        PresenceDamage = 0x10,
        ValueDamage = 0x20,
        NewRowDamage = 0x40, // its cells don't know the table's columns yet
        ChildAddedDamage = 0x80,
        ChildRemoveDamage = 0x100,
        allLayoutDamage = 0x1FF,
    };
    enum RenderDamage : std::uint16_t {
        FullRenderDamage = 0x1, // all below it, too
        LocalRenderDamage = 0x2,
        ReservedRenderDamage = 0x4,
        TranslateRenderDamage = 0x8,
        ValueRenderDamage = 0x10,
        ParentTranslateRenderDamage = 0x20,
        ParentChangedRenderDamage = 0x80,
        SemiFullPageRenderDamage = 0x100,
        NewRenderNode = 0x200, // no damage in itself
        BlankRenderDamage = 0x400, // nor is this
        DescendantRenderDamage = 0x800, // of a page
        countedRenderDamage = 0x9FF, // what makes a node damaged
        allRenderDamage = 0xFFF,
    };

    // The owner may be null. It is to call forgetOwner before it ends.
    XFALiveLayoutNodeImpl(XFANodeImpl& formNode, XFABoxModel box, XFALayoutNodeOwner* owner);
    ~XFALiveLayoutNodeImpl() override;
    static XFALiveLayoutNodeImpl& of(XFALayoutNodeImpl& node) // which must be one
    {
        return static_cast<XFALiveLayoutNodeImpl&>(node);
    }
    XFALayoutNodeOwner* getOwner() const { return owner_; }
    void forgetOwner() { owner_ = nullptr; }
    std::uint32_t getNodeId() const { return id_; } // from 1; 0 without an owner

    // Any of these bits.
    bool hasLayoutDamage(unsigned damage) const { return layoutDamage_ & damage; }
    void addLayoutDamage(unsigned damage);
    void clearLayoutDamage(unsigned damage);
    bool isDirty(bool deep) const override;
    bool isClean(bool /* deep */) const override { return !hasLayoutDamage(UnrepairableDamage); }
    void clearDirty(bool deep) override;

    bool hasRenderDamage(unsigned damage) const { return renderDamage_ & damage; }
    // Either way the page then counts as damaged, unless this is NewRenderNode or
    // BlankRenderDamage.
    void setRenderDamage(unsigned damage, bool isOn = true);
    bool isRenderDamaged(bool deep = false) const
    {
        return hasRenderDamage(countedRenderDamage) || (deep && children_.isRenderDamaged);
    }
    static std::uint64_t timesRenderDamaged() { return timesRenderDamaged_; } // of all nodes
    void clearRenderDamage(bool deep); // what isn't counted, too
    void markNewSubtree(); // FullRenderDamage on it and on all below it

    bool hasLayoutProxyBoxModel() const;
    // These two give it a full box in place of one that only has a size, or is drawn from what the
    // template brings. The second does so only when that one asks for it.
    void resolveLayoutProxy();
    void resolveRenderProxy();
    void setBoxModel(XFABoxModel box) override;

    // False when its form node has said the same before.
    bool notePresence(XFAPresence presence);

    bool isLayoutInstantiated() const; // a leader or trailer
    // Whether a node of the form has that tag, or lies in one that has. Null doesn't.
    static bool isWithin(const XFANodeImpl* formNode, XFATag tag);
    void peerNotify(xqPeerImpl& source, std::uint32_t event, const xqString& argument,
        xqObjImpl* object) override;

protected:
    void childAttached(const XFALayoutNodeImpl& child) override;
    void childWillLeave(const XFALayoutNodeImpl& child) override;

private:
    // What there is at a node or anywhere below it.
    struct Marks {
        bool operator==(const Marks&) const = default;
        bool hasLayoutDamage;
        bool isRenderDamaged;
        bool hasRenderDamage; // of any bit
    };
    Marks getMarks() const;
    // Above a node whose marks were these.
    void passMarksOn(Marks before);
    void countChild(const Marks& marks, int change);
    void markPage(); // or what else stands at the top

    static inline std::uint64_t timesRenderDamaged_ = 0;

    XFALayoutNodeOwner* owner_;
    std::uint32_t id_ = 0;
    std::uint16_t layoutDamage_ = 0;
    std::uint16_t renderDamage_ = NewRenderNode;
    XFAPresence presence_{}; // none that there is, until the form node says one
    // How many children have each mark. So it is known when the last one loses it.
    struct {
        std::uint32_t hasLayoutDamage = 0;
        std::uint32_t isRenderDamaged = 0;
        std::uint32_t hasRenderDamage = 0;
    } children_;
};

using XFALiveLayoutNode = xqRef<XFALiveLayoutNodeImpl>;

// The first piece of a form node in a layout: of those that have this owner. Null when it has none.
XFALiveLayoutNodeImpl* FindLiveLayoutNode(
    const XFANodeImpl& formNode, const XFALayoutNodeOwner& owner);
