#pragma once

#include "forms/engine/text/model/stream.h"

#include <string>

// What a stream is made of. Those that hold streams are with the styles.
class xqTextStrItem : public xqTextRefCounted, private SpanTree::Span {
public:
    TextItemKind getItemKind() const { return kind_; }
    bool is(TextItemKind kind) const { return kind_ == kind; }
    std::size_t getCount() const { return getLength(); }
    const xqTextAttr* getStoredAttr() const { return attr_.get(); } // may be null
    void setAttr(xqTextAttrRef attr) { attr_ = std::move(attr); }

    // Its place, while it has one. The end item has no next.
    xqTextStream* getStream() const { return stream_; }
    std::size_t getIndex() const { return getStart(); }
    xqTextStrItem* getNextItem() const { return static_cast<xqTextStrItem*>(getNext()); }
    xqTextStrItem* getPreviousItem() const { return static_cast<xqTextStrItem*>(getPrevious()); }

    // The element at the offset.
    virtual TextItemKind getKind(std::size_t offset, char32_t& character) const;
    virtual const xqTextAttr* getAttr() const { return attr_.get(); }
    virtual xqTextNestedStream* getNestedStream() const { return nullptr; }
    virtual xqTextField* getField() const { return nullptr; }
    virtual xqTextEmbed* getEmbed() const { return nullptr; }
    virtual xqTextFrame* getFrame() const { return nullptr; }
    virtual xqTextStream* getHeldStream() const { return nullptr; } // a nested one or a field

    virtual bool isEqual(const xqTextStrItem& /* of its kind */) const { return true; }
    virtual bool sameAttrs(const xqTextStrItem& /* the next */) const { return false; } // they join
    virtual xqRef<xqTextStrItem> cloneRange(std::size_t from, std::size_t count) const = 0;
    virtual void setServices(const xqTextServicePair&) { } // for what it holds
    virtual void setLegacy(const xqTextLegacy&) { }
    virtual void onPlaced() { }

    virtual void write(
        xqTextMarkupBase&, std::size_t /* from */, std::size_t /* count */, bool /* fields */) const
    {
    }
    // Adds the display characters from the offset on; true, with `out` set, at a mandatory break.
    virtual bool findHardBreak(
        std::size_t offset, std::size_t& distance, xqTextPosnBase& out) const;
    // The positions lie in it or at its ends. False when nothing behind it is to be added.
    virtual bool addToDisplay(const xqTextPosnBase& from, const xqTextPosnBase& to,
        xqTextDispLineBuilder& builder) const = 0;

protected:
    xqTextStrItem(TextItemKind kind, std::size_t count, xqTextAttrRef attr);
    void setCount(std::size_t count) { setLength(count); }

private:
    friend class TextEdit;
    friend class xqTextStream;

    TextItemKind kind_;
    bool isUnjoined_ = false;
    xqTextStream* stream_ = nullptr;
    xqTextAttrRef attr_;
};

using TextItems = std::vector<xqRef<xqTextStrItem>>;

class xqTextStrEnd final : public xqTextStrItem {
public:
    xqTextStrEnd()
        : xqTextStrItem(TextItemKind::end, 0, nullptr)
    {
    }
    xqRef<xqTextStrItem> cloneRange(std::size_t, std::size_t) const override;
    bool addToDisplay(
        const xqTextPosnBase&, const xqTextPosnBase&, xqTextDispLineBuilder&) const override
    {
        return true;
    }
};

class xqTextStrText final : public xqTextStrItem {
public:
    xqTextStrText(std::u32string_view text, xqTextAttrRef attr);

    std::u32string_view getText() const { return std::u32string_view(buffer_).substr(skipped_); }
    void merge(std::u32string_view text, std::size_t offset);
    void removeChars(std::size_t from, std::size_t count);
    xqRef<xqTextStrText> split(std::size_t offset); // gives away what is behind it

    TextItemKind getKind(std::size_t offset, char32_t& character) const override;
    bool isEqual(const xqTextStrItem& other) const override;
    bool sameAttrs(const xqTextStrItem& other) const override;
    xqRef<xqTextStrItem> cloneRange(std::size_t from, std::size_t count) const override;
    void write(xqTextMarkupBase& sink, std::size_t from, std::size_t count, bool) const override;
    bool findHardBreak(
        std::size_t offset, std::size_t& distance, xqTextPosnBase& out) const override;
    bool addToDisplay(const xqTextPosnBase& from, const xqTextPosnBase& to,
        xqTextDispLineBuilder& builder) const override;

private:
    std::u32string buffer_;
    std::size_t skipped_ = 0; // so that piece after piece can be split off a long run's start
};

class xqTextStrPara final : public xqTextStrItem {
public:
    explicit xqTextStrPara(xqTextAttrRef attr)
        : xqTextStrItem(TextItemKind::paragraph, 1, std::move(attr))
    {
    }

    TextItemKind getKind(std::size_t, char32_t& character) const override;
    xqRef<xqTextStrItem> cloneRange(std::size_t, std::size_t) const override;
    void write(xqTextMarkupBase& sink, std::size_t, std::size_t, bool) const override;
    bool findHardBreak(std::size_t, std::size_t&, xqTextPosnBase& out) const override;
    bool addToDisplay(const xqTextPosnBase& from, const xqTextPosnBase&,
        xqTextDispLineBuilder& builder) const override;

private:
    char32_t getCharacter() const;
};

class xqTextStrEmbed final : public xqTextStrItem {
public:
    xqTextStrEmbed(const xqTextEmbed& model, xqTextAttrRef attr);
    ~xqTextStrEmbed() override;

    xqTextEmbed* getEmbed() const override { return object_.get(); }
    bool isEqual(const xqTextStrItem& other) const override;
    xqRef<xqTextStrItem> cloneRange(std::size_t, std::size_t) const override;
    void setServices(const xqTextServicePair& services) override;
    void setLegacy(const xqTextLegacy& legacy) override;
    void write(xqTextMarkupBase& sink, std::size_t, std::size_t, bool fieldsAsText) const override;
    bool addToDisplay(const xqTextPosnBase& from, const xqTextPosnBase&,
        xqTextDispLineBuilder& builder) const override;

private:
    xqRef<xqTextEmbed> object_;
};

// Stands for the text of a frame that hasn't been loaded.
class xqTextStrNullFrame final : public xqTextStrItem {
public:
    xqTextStrNullFrame(xqTextFrame& frame, xqTextAttrRef attr);
    ~xqTextStrNullFrame() override;

    xqTextFrame* getFrame() const override { return frame_.get(); }
    void load() const; // may take it out of its stream
    bool isEqual(const xqTextStrItem& other) const override { return frame_ == other.getFrame(); }
    xqRef<xqTextStrItem> cloneRange(std::size_t, std::size_t) const override;
    bool addToDisplay(
        const xqTextPosnBase&, const xqTextPosnBase&, xqTextDispLineBuilder&) const override
    {
        return false;
    }

private:
    xqRef<xqTextFrame> frame_;
};

// Calls `visit(item, offset, count)` for the part of each item that lies between the indexes.
template <class Visit>
void ForEachPiece(const xqTextStream& stream, std::size_t from, std::size_t to, Visit visit)
{
    to = std::min(to, stream.getCharCount());
    std::size_t offset = from;
    for (xqTextStrItem* item = &stream.findItem(offset); from < to; item = item->getNextItem()) {
        const std::size_t count = std::min(item->getCount() - offset, to - from);
        visit(*item, std::exchange(offset, 0), count);
        from += count;
    }
}

// The same for the items of nested streams, in place of those that hold them.
template <class Visit>
void ForEachLeaf(const xqTextStream& stream, std::size_t from, std::size_t to, const Visit& visit)
{
    ForEachPiece(stream, from, to, [&](xqTextStrItem& item, std::size_t offset, std::size_t count) {
        if (item.is(TextItemKind::nested))
            ForEachLeaf(*item.getHeldStream(), offset, offset + count, visit);
        else
            visit(item);
    });
}

// The code points that a stream takes of the text.
std::u32string DecodeStreamText(std::string_view text);
