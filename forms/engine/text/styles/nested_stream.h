#pragma once

#include "forms/engine/graphics/style.h"
#include "forms/engine/text/model/stream.h"

class xqTextStrStreamHolder;

// A stream that an item of another one holds.
class xqTextChildStream : public xqTextRefCounted, public xqTextStream {
public:
    const xqTextPosnBase* getParentPosn() const override;
    xqTextStream* getParentStream() const override;
    xqTextStrStreamHolder* getHolder() const { return holder_; }

protected:
    xqTextChildStream() = default;
    // With the source's services and legacy word, and the very items of the span.
    xqTextChildStream(
        const xqTextChildStream& source, std::size_t from = 0, std::size_t to = textEnd);

private:
    friend class xqTextStrStreamHolder;

    xqTextStrStreamHolder* holder_ = nullptr;
    mutable xqTextPosnBase parentPosn_;
};

// Where another style may go with respect to one.
enum class StyleRelation {
    noOpinion = -1,
    siblings, // either may lie in the other
    inside, // this one prefers to lie in the other
    outside,
    exclusive,
    mustBeInside,
    apart, // the other one goes beside it, not into it
    same,
};

// A span with a style, whose characters count in its parent as well.
class xqTextNestedStream : public xqTextChildStream, public xqGfxStyle {
public:
    static constexpr xqClassId classId = 18562;
    enum class DisplayKind { none, block, listItem, singleParagraph, inlineText };

    bool isKindOf(xqClassId id) const override { return id == classId || xqObj::isKindOf(id); }

    virtual void onAttach() { } // when it is first placed
    virtual void onDetach() { }
    virtual DisplayKind getDisplayKind() const { return DisplayKind::none; }
    bool holdsParagraphs() const; // it is a block, a list or an item of one
    virtual bool isListStyle() const { return false; }
    virtual StyleRelation compareStyle(const xqTextNestedStream&) const
    {
        return StyleRelation::noOpinion;
    }
    virtual bool equalsStyle(const xqTextNestedStream&) const { return false; } // so that they join

    // The same style with a copy of the content.
    xqRef<xqTextNestedStream> clone() const { return cloneRange(0, textEnd); }
    virtual xqRef<xqTextNestedStream> cloneRange(std::size_t from, std::size_t to) const = 0;
    // One that neither looks nor acts like a link.
    virtual xqRef<xqTextNestedStream> cloneRangeNeutral(std::size_t from, std::size_t to) const
    {
        return cloneRange(from, to);
    }
    virtual bool isNeutral() const { return false; }
    virtual bool selectsAsUnit() const { return false; }
    virtual int queryEvent(const xqTextPosnBase&, int /* event */) { return 0; } // 0: not for it
    virtual int handleEvent(const xqTextPosnBase&, int /* event */) { return 0; }

    // Gives its content the look that the sheet has for it, and takes that from a span that has
    // left it.
    virtual void applySheetAttr(xqStyleSheet*, const xqTextAttr* /* base */) { }
    virtual void removeSheetAttr(xqStyleSheet*, const xqTextAttr* /* base */, xqTextStream&,
        std::size_t /* from */, std::size_t /* to */) const
    {
    }
    // Something was deleted at that place behind it, in its parent.
    virtual void normalizeAt(const xqTextPosnBase&) { }
    virtual bool hasFormat() const { return false; }
    // True when it has put the span into such a style in its own way.
    virtual bool applyToRange(xqTextStream&, std::size_t /* from */, std::size_t /* to */) const
    {
        return false;
    }

protected:
    xqTextNestedStream() = default;
    xqTextNestedStream(const xqTextNestedStream& source, std::size_t from, std::size_t to)
        : xqTextChildStream(source, from, to)
    {
    }
    void notifyChange(unsigned flags, bool isInsert, std::size_t index, std::size_t count) override;
};

// What `a` says of `b`, else what `b` says of `a`, mirrored.
StyleRelation CompareStyles(const xqTextNestedStream* a, const xqTextNestedStream* b);
