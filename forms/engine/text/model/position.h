#pragma once

#include "forms/engine/base/geometry.h"
#include "forms/engine/base/objects.h"
#include "forms/engine/text/model/markup_sink.h"
#include "forms/engine/text/model/span_tree.h"

#include <optional>

class xqGfxEnv;
class xqTextFrame;
class xqTextPosn;
class xqTextRange;
class xqTextStream;
class xqTextStrItem;

enum class TextItemKind { end, text, field, embed, paragraph, nullFrame, nested };

inline constexpr std::size_t textEnd = static_cast<std::size_t>(-1); // any index is cut to the text
inline constexpr char32_t paragraphSeparator = 0x2029;
inline constexpr char32_t objectCharacter = 0xFFFC;

// Flags of steps and searches. Without one of those for frames, a null frame is loaded.
namespace TextStep {
inline constexpr unsigned peek = 0x1; // the position stays
inline constexpr unsigned overNested = 0x2; // a nested stream is one element
inline constexpr unsigned reportFrames = 0x4;
inline constexpr unsigned skipFrames = 0x8;
inline constexpr unsigned stopAtFrames = 0xC; // as if the text ended there
inline constexpr unsigned marksAsChars = 0x10;
inline constexpr unsigned noSnap = 0x20; // to the display's clusters
}

// Flags of the question which attributes are in force.
namespace TextLookup {
inline constexpr unsigned noClimb = 0x1; // to the parent stream
inline constexpr unsigned noDescend = 0x2; // into a nested stream
inline constexpr unsigned following = 0x4; // those of what follows, and never the typing attribute
inline constexpr unsigned askItem = 0x8; // a style's own
inline constexpr unsigned listItem = 0x10;
}

// A place between two elements of a stream, by its index: it doesn't follow edits, and must not
// outlive the stream. It is the one for walking and for temporaries, as it costs nothing to copy.
// An unattached position answers 0, null or false to everything, and does nothing.
class xqTextPosnBase : public xqTextMarkupBase {
public:
    xqTextPosnBase() = default;
    explicit xqTextPosnBase(xqTextStream* stream, std::size_t index = 0, bool affinity = false);
    xqTextPosnBase(const xqTextPosnBase& other);
    xqTextPosnBase& operator=(const xqTextPosnBase& other);

    explicit operator bool() const { return stream_; }
    xqTextStream* getStream() const { return stream_; }
    std::size_t getIndex() const { return state_ == State::filed ? getFiledIndex() : index_; }
    // In the same stream at the same index.
    bool isAt(const xqTextPosnBase& other) const
    {
        return stream_ == other.stream_ && getIndex() == other.getIndex();
    }

    // With affinity it stays before what is inserted right at it.
    bool hasAffinity() const { return affinity_; }
    void setAffinity(bool on) { affinity_ = on; }
    // Where a line wraps, its caret stands at the end of the upper one.
    bool isLineEndSide() const { return lineEndSide_; }
    void setLineEndSide(bool on) { lineEndSide_ = on; }
    // Its last visual step ran against the order of the text.
    bool isReversed() const { return reversed_; }
    void setReversed(bool on) { reversed_ = on; }
    // What is inserted through it goes right here, not into a style or out of one.
    bool insertsInPlace() const override { return insertsInPlace_; }
    void setInsertsInPlace(bool on) override { insertsInPlace_ = on; }

    // These clear all other flags.
    void attach(xqTextStream* stream, bool affinity = false) { attachAt(stream, 0, affinity); }
    void attachAt(xqTextStream* stream, std::size_t index, bool affinity = false);
    void attachAtIndex(xqTextStream* stream, std::size_t index)
    {
        attachAt(stream, index, affinity_);
    }
    void reset() { attach(nullptr); }
    void copyCursor(const xqTextPosnBase& other); // all but the stream
    void moveTo(const xqTextPosnBase& other); // of one in another stream, only the index
    std::size_t setIndex(std::size_t index);
    std::size_t countCharsBefore() const;

    // Elements. The character is 0 for those that are neither text nor a paragraph mark.

    TextItemKind next(unsigned flags = 0, char32_t* character = nullptr);
    TextItemKind prev(unsigned flags = 0, char32_t* character = nullptr);
    TextItemKind peekNext(unsigned flags = 0, char32_t* character = nullptr) const;
    TextItemKind peekPrev(unsigned flags = 0, char32_t* character = nullptr) const;
    // These pass over all other elements.
    char32_t nextChar(unsigned flags = 0);
    char32_t prevChar(unsigned flags = 0);
    xqTextField* nextField(bool peek = false);
    xqTextEmbed* nextEmbed(bool peek = false);
    xqTextNestedStream* nextNestedStream(bool peek = false);
    xqTextNestedStream* prevNestedStream(bool peek = false);
    const xqTextAttr* nextAttrRun(bool peek = false); // null at the end

    // Units; true when the position has moved. Objects are U+FFFC to the cluster steps.

    TextItemKind nextCluster(
        unsigned flags = 0, bool byDisplay = false, char32_t* character = nullptr);
    TextItemKind prevCluster(
        unsigned flags = 0, bool byDisplay = false, char32_t* character = nullptr);
    bool nextWord(bool byDisplay = false, bool useBreaks = false);
    bool prevWord(bool byDisplay = false, bool useBreaks = false);
    bool expandToWordStart(bool useBreaks = false);
    bool expandToWordEnd(bool useBreaks = false);
    bool moveToStart(bool visual = false);
    bool moveToEnd(bool visual = false);
    bool nextParagraph(unsigned flags = 0); // true when it has passed a mark
    bool prevParagraph(unsigned flags = 0);
    bool findParagraphStart();
    // False without a display, and when there is no such line.
    bool moveToLineStart(bool visual = false);
    bool moveToLineEnd(bool visual = false);
    bool moveLineUp();
    bool moveLineDown();
    bool moveToNextLineStart();
    bool isAtLineStart(bool firstOnly = false) const;

    // Editing. The stream's errors pass through.

    void insertChar(char32_t character);
    void insertText(const xqString& text) override;
    void insertParagraph(char32_t mark = 0) override;
    void insertStream(const xqTextStream& source, unsigned flags = 0);
    void insertNested(const xqTextNestedStream& nested, bool flag = false);
    void insertRange(const xqTextNestedStream& source, std::size_t start, std::size_t length,
        bool flag = false, const xqTextAttr* attr = nullptr) override;
    // These answer the copy that the stream holds.
    xqTextField* insertField(const xqTextField& field) override;
    using xqTextMarkupBase::insertEmbed; // as a sink it takes no objects
    xqTextEmbed* insertEmbed(const xqTextEmbed& object);
    void insertNullFrame(xqTextFrame& frame);
    void deleteItem();
    bool canInsertParagraph() const;
    bool canDeleteAt(bool forward) const; // whether an element stands on that side
    void applyAttr(const xqTextAttr& attr) override; // makes it the typing attribute
    // Unless raw, no combining sequence is cut and joined paragraphs get one format.
    void deleteForward(std::size_t count = 1, bool raw = false);
    void deleteBackward(std::size_t count = 1, bool raw = false);
    // How many elements go so that no sequence is cut; the position may move back for it.
    std::size_t adjustDeleteCount(std::size_t count);

    // Lives until the stream changes, unless an xqRef keeps it.
    const xqTextAttr* getAttrAt(unsigned flags = 0) const;
    const xqTextAttr& getAttrAtOrDefault(unsigned flags = 0) const; // the empty set for none
    const xqTextLegacy* getLegacy() const override;

    // Nested streams. `out` may be this position itself.

    bool enterNested(xqTextPosnBase& out, bool useElementBefore = false) const;
    bool exitNested(xqTextPosnBase& out) const;
    // Class 0 is the innermost stream, or the outermost; fields are never left.
    bool descendInto(xqTextPosnBase& out, bool useElementBefore = false, xqClassId id = 0) const;
    bool climbTo(xqTextPosnBase& out, xqClassId id = 0) const;
    bool findAtomicStream(xqTextPosnBase& out) const;
    // This one is the start of a span and the other its end.
    bool findCommonStream(const xqTextPosnBase& other, xqTextPosnBase& outThis,
        xqTextPosnBase& outOther, xqClassId id = 0) const;
    // All of a field's content stands at the field's index. 0 for a stream that is no ancestor.
    std::size_t indexInAncestor(const xqTextStream* ancestor, std::size_t base = 0) const;
    // The innermost style that wants the event, here or at the point.
    xqTextNestedStream* dispatchEventAt(int event, const xqMeasurePoint* point = nullptr);
    int queryEventAt(int event) const;

    // The display.

    bool getCaretRect(xqMeasureRect& rect, bool preferLater = false) const;
    xqMeasurePoint getCaretBaseline(bool preferLater = false) const;
    // `hitStream` gets the field or nested stream that was hit, or null.
    bool setFromPoint(const xqMeasurePoint& point, xqTextStream** hitStream = nullptr);
    void placeCaret(xqGfxEnv* key, bool preferLater = false) const; // scrolls it into view
    void relayout() const;

    // The spare position and range, which last until they are asked for again.
    const xqTextPosn& offsetByChars(std::ptrdiff_t count) const;
    const xqTextRange& spanByChars(std::ptrdiff_t start, std::ptrdiff_t length) const;

    // The item that holds the next element, and that element's offset in it.
    xqTextStrItem* getItem() const;
    std::size_t getOffset() const;

protected:
    // A registered position is loose while it knows its index, and filed while the stream does.
    enum class State : std::uint8_t { plain, loose, filed };
    State state_ = State::plain;

private:
    friend class xqTextStream;
    friend class TextPosnRegistry;

    std::size_t getFiledIndex() const;
    void storeIndex(std::size_t index);
    void bind(xqTextStream* stream);
    void resync() const;
    bool moveToPlaceOf(const xqTextPosnBase& other);
    TextItemKind stepCluster(bool forward, unsigned flags, bool byDisplay, char32_t* character);
    bool moveToLineEdge(bool atEnd, bool visual);
    bool moveLine(bool up);

    bool affinity_ = false;
    bool lineEndSide_ = false;
    bool reversed_ = false;
    bool insertsInPlace_ = false;
    xqTextStream* stream_ = nullptr;
    mutable std::size_t index_ = 0;
    // Item and offset hold for this revision of the stream, and the index of a filed position too.
    mutable std::uint64_t revision_ = 0;
    mutable xqTextStrItem* item_ = nullptr; // null when it must be looked up
    mutable std::size_t offset_ = 0;
    std::optional<xqMeasurement> goalX_; // what moves up and down aim at
};

// A position that stays with its text through all edits, and is unattached when its stream dies.
// Making, moving and destroying one takes constant time, and edits don't visit those far from them.
class xqTextPosn : public xqTextPosnBase, private SpanTree::Span {
public:
    xqTextPosn() { state_ = State::loose; }
    explicit xqTextPosn(xqTextStream* stream, std::size_t index = 0, bool affinity = false)
        : xqTextPosn()
    {
        attachAt(stream, index, affinity);
    }
    xqTextPosn(const xqTextPosnBase& other)
        : xqTextPosn()
    {
        *this = other;
    }
    xqTextPosn(const xqTextPosn& other)
        : xqTextPosn(static_cast<const xqTextPosnBase&>(other))
    {
    }
    using xqTextPosnBase::operator=;
    xqTextPosn& operator=(const xqTextPosn& other)
    {
        xqTextPosnBase::operator=(other);
        return *this;
    }
    ~xqTextPosn() override { reset(); }

private:
    friend class TextPosnRegistry;
    std::size_t looseSlot_ = 0;
};
