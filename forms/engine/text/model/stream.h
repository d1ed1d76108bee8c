#pragma once

#include "forms/engine/text/attr/text_attr.h"
#include "forms/engine/text/model/position_registry.h"

#include <memory>
#include <vector>

class TextEdit;
class xqMarkupIn;
class xqStyleSheet;
class xqTextContext;
class xqTextDisplay;
class xqTextDispLineBuilder;

// What a notification leaves out.
namespace TextNotify {
inline constexpr unsigned keepTyping = 0x2;
inline constexpr unsigned noDisplay = 0x4;
inline constexpr unsigned rebaseTyping = 0x10; // it takes the paragraph's attributes, and stays
}

namespace TextInsert {
inline constexpr unsigned neverMerge = 0x1; // the item at the position is split instead
inline constexpr unsigned noUndo = 0x2; // when the display refuses it
inline constexpr unsigned noBlockFixUp = 0x4; // a block before it gets no closing mark
inline constexpr unsigned splitStyles = 0x8; // at the paragraph marks inserted
inline constexpr unsigned splitListItems = 0x10;
inline constexpr unsigned inPlace = 0x20; // not into a style or out of one
inline constexpr unsigned setTyping = 0x40;
}

// Rich text: runs of characters, paragraph marks, objects, fields and nested streams, each with its
// attributes. Every element has one index, and a nested stream those of its content. Text is
// checked as it enters: what is no UTF-8 becomes U+FFFD, and CR LF becomes LF.
//
// Callers edit through positions and ranges. An edit takes time by the logarithm of the length.
class xqTextStream : public xqObj {
public:
    static constexpr xqClassId classId = 18532;
    // A style that would lie deeper is inserted as its content alone.
    static constexpr std::size_t maxNesting = 100;

    xqTextStream();
    explicit xqTextStream(const xqString& text);
    // These copy the content alone, and have no font service.
    xqTextStream(const xqTextStream& source, xqGfxAttrPool* attrPool = nullptr);
    xqTextStream(const xqTextStream& source, std::size_t from, std::size_t to);
    xqTextStream& operator=(const xqTextStream& other) { return assign(other); }
    ~xqTextStream() override;

    bool isKindOf(xqClassId id) const override { return id == classId || xqObj::isKindOf(id); }
    xqClassId getClassId() const override { return classId; }

    // Drops display, positions, content and typing attribute.
    void clear();

    // The content as a whole.

    std::size_t getCharCount() const { return items_.getTotal(); }
    bool isEmpty() const { return getCharCount() == 0; }
    std::size_t getCountableChars() const { return getCharCount() - uncountable_; } // no fields
    void clampSpan(std::size_t& index, std::size_t& count) const;
    xqTextStrItem& getFirstItem() const; // the end item is always there
    // The item that holds the element at the index, which becomes the offset in it.
    xqTextStrItem& findItem(std::size_t& index) const;
    bool endsWithParagraph() const;

    void setText(const xqString& text);
    xqTextStream& assign(const xqTextStream& other);
    void replaceWithMarkup(xqMarkupIn& reader);
    xqString getPlainText(bool fieldsAsText = false) const;
    void writeMarkup(xqTextMarkupBase& writer, const xqTextAttr* baseAttr = nullptr,
        bool relative = false, bool fieldsAsText = false) const;
    void appendText(const xqString& text);
    void appendStream(const xqTextStream& other);
    void appendEmbed(const xqTextEmbed& object);
    void setAttrAtEnd(const xqTextAttr& attr);
    bool isEqual(const xqTextStream& other) const; // whatever the attributes and the ASCII case
    bool containsLineFeed() const;
    // Not those of nested streams.
    void collectFields(std::vector<xqTextField*>& fields) const;
    void collectEmbeds(std::vector<xqTextEmbed*>& objects) const;
    void collectAttrRuns(std::vector<xqTextRange>& ranges);

    // Settings.

    std::size_t getMaxChars() const { return maxChars_; } // 0 for any number
    // TextError::longerThanLimit when there are more already.
    void setMaxChars(std::size_t maximum, bool force = false);
    bool canAddChars(std::size_t count) const; // insertions don't ask this themselves
    bool isMultiLine() const { return isMultiLine_; }
    void setMultiLine(bool on); // TextError::hasSeveralLines when it has a line feed
    void setListPasteFlag(bool on) { pastesIntoLists_ = on; }
    const xqTextLegacy& getLegacy() const { return legacy_; }
    void setLegacy(const xqTextLegacy& legacy);
    const xqTextServicePair& getServices() const { return services_; }
    void setServices(const xqTextServicePair& services);
    void setAttrPool(xqGfxAttrPool* pool);
    void setFontService(xqFontService* service);

    // Display and parents.

    virtual xqStyleSheet* getStyleSheet(const xqTextStream* fallback = nullptr) const;
    virtual xqTextContext* getContext() const;
    // Where its parent holds it, or null; good until the next edit.
    virtual const xqTextPosnBase* getParentPosn() const { return nullptr; }
    virtual xqTextStream* getParentStream() const { return nullptr; }
    bool isSameOrNestedIn(const xqTextStream* ancestor) const;
    xqTextStream* findAncestor(xqClassId id = 0); // the first that is of the class or not nested
    bool indexInAncestor(
        const xqTextStream* ancestor, xqTextPosnBase& out, std::size_t offset) const;

    xqTextDisplay* getDisplay() const; // its own or an ancestor's
    void setDisplay(xqTextDisplay* display) { display_ = display; } // for the display to call
    bool refreshDisplay(bool full = false);
    void suspendDisplay(bool begin, bool noFlush = false);
    // Meanwhile the positions in it and in its ancestors keep their indexes.
    void suspendEdits(bool begin);
    bool areEditsSuspended() const { return suspensionCount_ > 0; }
    bool isBusy() const { return busyCount_ > 0; } // no frames are loaded then

    // Walking, with the flags of TextStep and TextLookup.

    void seekIndex(xqTextPosnBase& position, std::size_t index) const;
    TextItemKind step(
        xqTextPosnBase& position, bool forward, unsigned flags, char32_t* character = nullptr);
    // Up to behind such an element; false at the end.
    bool searchForward(xqTextPosnBase& position, TextItemKind kind, unsigned flags);
    bool searchBackward(xqTextPosnBase& position, TextItemKind kind, unsigned flags);
    char32_t nextChar(xqTextPosnBase& position, unsigned flags);
    char32_t prevChar(xqTextPosnBase& position, unsigned flags);
    xqTextField* nextField(xqTextPosnBase& position, bool peek);
    xqTextEmbed* nextEmbed(xqTextPosnBase& position, bool peek);
    xqTextNestedStream* nextNestedStream(xqTextPosnBase& position, bool peek);
    xqTextNestedStream* prevNestedStream(xqTextPosnBase& position, bool peek);
    const xqTextAttr* nextAttrRun(xqTextPosnBase& position, bool peek);
    const xqTextAttr* getAttrAt(const xqTextPosnBase& position, unsigned flags = 0) const;
    const xqTextAttr& getAttrAtOrDefault(const xqTextPosnBase& position, unsigned flags = 0) const;
    // Where what is inserted at the position belongs.
    xqTextPosnBase normaliseInsertPosn(const xqTextPosnBase& position) const;

    // The display characters up to the next paragraph mark or mandatory break, wherever that is:
    // `out` stands before it, in its innermost stream, or else at the end of the outermost.
    std::size_t findHardBreak(const xqTextPosnBase& from, xqTextPosnBase& out);
    // Hands over what lies between two positions, which may be in any streams of the text. True
    // when that was all up to the end; a null frame stops it.
    bool addToDisplay(
        const xqTextPosnBase& from, const xqTextPosnBase& to, xqTextDispLineBuilder& builder);
    // The same without leaving this stream; the positions lie in it, or in a field below it.
    virtual bool addOwnItems(
        const xqTextPosnBase& from, const xqTextPosnBase& to, xqTextDispLineBuilder& builder);
    // findHardBreak without leaving this stream: `out` is at its end when there is none.
    virtual std::size_t findOwnHardBreak(const xqTextPosnBase& from, xqTextPosnBase& out);

    bool isAtListItemStart(const xqTextPosnBase& position) const;
    bool canInsertParagraph(const xqTextPosnBase& position) const; // not next to an empty item
    const xqTextAttr* getListItemAttr(const xqTextPosnBase& position) const; // of the item before

    // Editing. A line feed in a single-line stream raises TextError::holdsOneLine before anything
    // changes; what the display has no room for is taken out again and raises noRoom.

    void insertText(const xqTextPosnBase& position, const xqString& text);
    void insertChar(const xqTextPosnBase& position, char32_t character);
    void insertParagraph(const xqTextPosnBase& position);
    void insertParagraphKeepTyping(const xqTextPosnBase& position);
    xqTextField* insertField(const xqTextPosnBase& position, const xqTextField& field);
    xqTextEmbed* insertEmbed(const xqTextPosnBase& position, const xqTextEmbed& object);
    void insertNullFrame(const xqTextPosnBase& position, xqTextFrame& frame);
    // Without flags, what joins a paragraph takes on its format.
    void insertStream(const xqTextPosnBase& position, const xqTextStream& source,
        unsigned flags = 0, std::size_t from = 0, std::size_t to = textEnd);
    void insertNested(const xqTextPosnBase& position, const xqTextNestedStream& nested,
        bool noUndo = false, const xqTextAttr* attr = nullptr);
    void insertItem(const xqTextPosnBase& position, xqRef<xqTextStrItem> item, unsigned notifyFlags,
        unsigned insertFlags);
    void insertMarkupAt(const xqTextPosnBase& position, xqMarkupIn& reader);
    // Raw, the paragraphs that it joins keep their formats.
    void deleteForward(
        const xqTextPosnBase& position, std::size_t count, unsigned notifyFlags, bool raw);
    void deleteItem(const xqTextPosnBase& position);
    void replaceText(
        const xqTextPosnBase& position, std::size_t count, const xqString& text, bool raw);
    void replaceWithStream(
        xqTextPosnBase& position, std::size_t count, const xqTextStream& source, bool raw);
    void copySpanTo(xqTextStream& target, std::size_t from, std::size_t to) const;
    bool mergeListItems(const xqTextStream& source, const xqTextPosnBase& position);

    // What the next text gets that is typed there. Null drops it, but not from an empty stream.
    void setTypingAttr(const xqTextPosnBase* position, const xqTextAttr* attr);
    void applyAttrAt(const xqTextPosnBase& position, const xqTextAttr& attr);

    // Spans, by their indexes.

    void getTextAttr(std::size_t from, std::size_t to, xqTextAttr& out) const;
    void setTextAttr(std::size_t from, std::size_t to, const xqTextAttr& attr, bool exact = false);
    void inheritAttr(const xqTextAttr& attr);
    void writeSpan(std::size_t from, std::size_t to, xqTextMarkupBase& writer,
        const xqTextAttr* baseAttr = nullptr, bool relative = false,
        bool fieldsAsText = false) const;
    xqString getTextOf(std::size_t from, std::size_t to, bool fieldsAsText = false) const;
    bool wrapInStyle(std::size_t from, std::size_t to, const xqTextNestedStream& style,
        bool directly = false, const xqTextAttr* attr = nullptr);
    // These take content out of the nested stream at the index, or discard it.
    void unwrapNested(const xqTextPosnBase& position, bool discard = false);
    void unwrapSpan(std::size_t index, std::size_t count, bool discard = false);
    void splitNested(const xqTextPosnBase& position, std::size_t count);
    bool indentRange(std::size_t from, std::size_t to, const xqMeasurement* step, bool outdent);
    virtual bool indentSpan(
        std::size_t from, std::size_t to, const xqMeasurement* step, bool outdent);

protected:
    // After every insertion and deletion.
    virtual void endEdit() { }
    virtual void noteItemChange(const xqTextStrItem&) { } // it has just come, or is about to go
    // The items have changed by that many characters: positions, typing attribute and display
    // follow.
    virtual void notifyChange(unsigned flags, bool isInsert, std::size_t index, std::size_t count);

private:
    friend class xqTextPosnBase;
    friend class xqTextNestedStream;
    friend class TextEdit;

    struct Typing {
        xqTextPosn position;
        xqTextAttrRef attr;
    };

    void removeAll();

    SpanTree items_;
    std::size_t uncountable_ = 0;
    std::vector<xqRef<xqTextStrItem>> unjoined_; // may be empty, or fit their neighbours
    TextPosnRegistry positions_;
    std::uint64_t revision_ = 1; // changes when positions must look for their items again
    TextEdit* edit_ = nullptr; // under way in it or in a stream nested in it
    xqTextLegacy legacy_;
    xqTextServicePair services_;
    xqTextDisplay* display_ = nullptr;
    std::unique_ptr<Typing> typing_; // nested streams use that of the outermost
    std::size_t maxChars_ = 0;
    std::size_t busyCount_ = 0;
    std::size_t suspensionCount_ = 0;
    bool isMultiLine_ = true;
    bool pastesIntoLists_ = false;
};

// The stream as one of that class, by its class id; null when it is another.
template <class Stream> Stream* castStream(xqTextStream* stream)
{
    return stream && stream->isKindOf(Stream::classId) ? static_cast<Stream*>(stream) : nullptr;
}
template <class Stream> const Stream* castStream(const xqTextStream* stream)
{
    return castStream<Stream>(const_cast<xqTextStream*>(stream));
}
