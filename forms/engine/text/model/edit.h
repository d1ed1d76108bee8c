#pragma once

#include "forms/engine/text/model/items.h"

#include <functional>

// One change of a text, and the steps that changes are made of. While it runs nothing is joined,
// freed or laid out, so that its steps can rely on their items and streams; edits that begin
// meanwhile are part of it.
class TextEdit {
public:
    // False when the display has no room for the result. The stream may be gone afterwards, if it
    // is a nested one that was emptied or joined to its neighbour.
    template <class Steps> static bool run(xqTextStream& stream, Steps steps)
    {
        TextEdit edit(stream);
        steps();
        return edit.finish();
    }

    // The same place in the first stream, from its own on, that is not nested in another.
    static xqTextPosnBase outermost(const xqTextPosnBase& position);
    static xqTextPosnBase outermost(const xqTextStream& stream, std::size_t index);
    static TextItems cloneSpan(const xqTextStream& source, std::size_t from, std::size_t to);
    static void fill(xqTextStream& unplaced, const TextItems& items);

    // These change the count, and tell positions, parents and display.
    static void putIn(
        xqTextStream& stream, std::size_t index, const TextItems& items, unsigned flags);
    static void remove(xqTextStream& stream, std::size_t from, std::size_t to, unsigned flags);

    // These leave every element at its index in the outermost stream.
    static xqTextStrItem& splitAt(xqTextStream& stream, std::size_t index); // the item from there
    static xqTextStrItem& wrap(xqTextStream& stream, std::size_t from, std::size_t to,
        const xqTextNestedStream& style, const xqTextAttr* attr = nullptr);
    static void dissolve(xqTextStrItem& holder); // its content takes its place
    static void hoist(xqTextStrItem& item); // out of its stream, which is split there
    // To a place right next to it in another stream; `common` holds both.
    static void move(xqTextStream& common, xqTextStream& source, std::size_t from, std::size_t to,
        xqTextStream& target, std::size_t index);
    static void limitNesting(xqTextStrItem& item); // by dissolving what lies too deep in it

    // The new attributes for the old, which may be null. It goes into nested streams and fields.
    using AttrChange = std::function<xqTextAttrRef(const xqTextAttr*)>;
    static void changeAttrs(
        xqTextStream& stream, std::size_t from, std::size_t to, const AttrChange& change);
    // `attr` laid over `base`, which is shared when that changes nothing. Either may be null.
    static xqTextAttrRef merge(
        const xqTextAttr* base, const xqTextAttr* attr, const xqTextServicePair& services);
    static xqTextAttr levelOf(const xqTextAttr& attr, bool paragraph, const xqTextStream& stream);
    // The attributes of the paragraph around the position; null for a last one that is empty.
    static const xqTextAttr* getParagraphAttr(const xqTextPosnBase& position);
    static xqTextAttrRef getInsertionAttr(const xqTextPosnBase& position);
    static const xqTextAttr* getTypingAttr(const xqTextPosnBase& position); // if it is there
    static void updateTypingAttr(xqTextStream& stream, unsigned flags);
    // The typing attribute of an outermost stream just as it is, and its index. It may be null.
    using Typing = std::pair<xqTextAttrRef, std::size_t>;
    static Typing saveTyping(const xqTextStream& stream);
    static void restoreTyping(xqTextStream& stream, const Typing& typing);

    static void reportChange(const xqTextStream& stream, std::size_t from, std::size_t to);
    static void touch(xqTextStrItem& item); // it is to be looked at when items are joined

private:
    friend class xqTextStream;

    explicit TextEdit(xqTextStream& stream);
    TextEdit(const TextEdit&) = delete;
    ~TextEdit();
    bool finish();

    static void link(xqTextStream& stream, xqTextStrItem& item, xqTextStrItem* before);
    static xqRef<xqTextStrItem> unlink(xqTextStrItem& item);
    static void relink(xqTextStrItem& first, const xqTextStrItem* end, xqTextStrItem& before);
    static void reportRestructuring(const xqTextStream& stream, std::size_t from, std::size_t to);
    static void join(xqTextStream& stream);
    static void append(xqTextStrItem& item, xqTextStrItem& next);
    static void limitNesting(xqTextStrItem& item, std::size_t room);
    static void changeOwnAttrs(
        xqTextStream& stream, std::size_t from, std::size_t to, const AttrChange& change);

    xqTextStream& stream_;
    xqTextStream& outermost_;
    xqTextDisplay* display_ = nullptr; // while this keeps it suspended
    TextItems kept_; // holders that were taken out
};
