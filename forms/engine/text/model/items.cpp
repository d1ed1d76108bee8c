#include "forms/engine/text/model/items.h"

#include "forms/engine/base/unicode.h"
#include "forms/engine/text/display/line/line_builder.h"
#include "forms/engine/text/layout/sparse_stream.h"
#include "forms/engine/text/styles/embed.h"
#include "forms/engine/text/unicode/char_properties.h"

#include <algorithm>

// Malformed input yields U+FFFD and moves on by a single byte, so decoding picks up again at the
// next one. CR LF comes out as LF alone, while a CR with no LF behind it is kept.
std::u32string DecodeStreamText(std::string_view text)
{
    std::u32string characters;
    // A code point takes at least one byte, so this is enough for the whole result.
    characters.reserve(text.size());
    while (!text.empty()) {
        const auto [c, length] = DecodeUTF8Char(text).value_or(DecodedChar{0xFFFD, 1});
        text.remove_prefix(length);
        if (c == U'\r' && text.starts_with('\n'))
            continue;
        // Surrogates and values past U+10FFFF are replaced even if the decoder lets them through.
        characters += c > 0x10FFFF || (c >= 0xD800 && c <= 0xDFFF) ? U'\uFFFD' : c;
    }
    return characters;
}

xqTextStrItem::xqTextStrItem(TextItemKind kind, std::size_t count, xqTextAttrRef attr)
    : Span(count)
    , kind_(kind)
    , attr_(std::move(attr))
{
}

TextItemKind xqTextStrItem::getKind(std::size_t, char32_t& character) const
{
    character = 0;
    return kind_;
}

bool xqTextStrItem::findHardBreak(std::size_t offset, std::size_t& distance, xqTextPosnBase&) const
{
    // What is left of the item counts one display character per element: 1 for an embedded object,
    // 0 for the end.
    distance += getCount() - offset;
    return false;
}

xqRef<xqTextStrItem> xqTextStrEnd::cloneRange(std::size_t, std::size_t) const
{
    return new xqTextStrEnd;
}

xqTextStrText::xqTextStrText(std::u32string_view text, xqTextAttrRef attr)
    : xqTextStrItem(TextItemKind::text, text.size(), std::move(attr))
    , buffer_(text)
{
}

void xqTextStrText::merge(std::u32string_view text, std::size_t offset)
{
    buffer_.insert(skipped_ + offset, text);
    setCount(getCount() + text.size());
}

void xqTextStrText::removeChars(std::size_t from, std::size_t count)
{
    // Characters taken from the front stay in the buffer and are merely stepped over, which spares
    // moving the rest. Whoever touches buffer_ directly has to add skipped_ to the offset.
    if (from == 0)
        skipped_ += count;
    else
        buffer_.erase(skipped_ + from, count);
    setCount(getCount() - count);
}

// The shorter half is the one that is copied.
xqRef<xqTextStrText> xqTextStrText::split(std::size_t offset)
{
    const std::size_t rest = getCount() - offset;
    // Of 10 characters split at 8, the 2 behind are copied into the new item. Split at 3, the 3 in
    // front are copied, and the swap below then trades that copy for the large buffer.
    const bool copiesRest = rest < offset;
    const auto right = makeRef<xqTextStrText>(
        copiesRest ? getText().substr(offset) : getText().substr(0, offset), getStoredAttr());
    if (copiesRest) {
        buffer_.resize(skipped_ + offset);
    } else {
        buffer_.swap(right->buffer_);
        // The new item now has the old buffer, so it skips what was skipped before and the front
        // part as well: 4 skipped and a split at 3 make 7. This item holds just its own part and
        // skips nothing.
        right->skipped_ = std::exchange(skipped_, 0) + offset;
        right->setCount(rest);
    }
    setCount(offset);
    return right;
}

TextItemKind xqTextStrText::getKind(std::size_t offset, char32_t& character) const
{
    character = buffer_[skipped_ + offset];
    return TextItemKind::text;
}

bool xqTextStrText::isEqual(const xqTextStrItem& other) const
{
    // Case is ignored for A to Z only, and attributes play no part. The other item has to be a
    // text item, since the cast doesn't check.
    const auto lower = [](char32_t c) { return c >= U'A' && c <= U'Z' ? c + 32 : c; };
    return std::ranges::equal(
        getText(), static_cast<const xqTextStrText&>(other).getText(), {}, lower, lower);
}

bool xqTextStrText::sameAttrs(const xqTextStrItem& other) const
{
    return other.is(TextItemKind::text) && AttrsEqual(getStoredAttr(), other.getStoredAttr());
}

xqRef<xqTextStrItem> xqTextStrText::cloneRange(std::size_t from, std::size_t count) const
{
    return new xqTextStrText(getText().substr(from, count), getStoredAttr());
}

void xqTextStrText::write(xqTextMarkupBase& sink, std::size_t from, std::size_t count, bool) const
{
    // A string that is made of the whole would drop a U+FEFF at its start.
    sink.insertText(xqString().append(UCS4ToUTF8(getText().substr(from, count))));
}

bool xqTextStrText::findHardBreak(
    std::size_t offset, std::size_t& distance, xqTextPosnBase& out) const
{
    const std::u32string_view text = getText().substr(offset);
    const auto found = std::ranges::find_if(text, [](char32_t c) {
        // Printable ASCII is never a mandatory break, so the property lookup is left out for it.
        return (c < U' ' || c > U'~')
            && LineBreakClassOf(GetCharProperties(c)) == xqLineBreakClass::BK;
    });
    const auto passed = static_cast<std::size_t>(found - text.begin());
    distance += passed;
    if (found == text.end())
        return false;
    // The position is put in front of the break character, which isn't counted in the distance.
    // For "abcd", U+2028 and offset 2, the distance grows by 2 and the position is 4 past the
    // item's start.
    out.attachAtIndex(getStream(), getIndex() + offset + passed);
    return true;
}

bool xqTextStrText::addToDisplay(
    const xqTextPosnBase& from, const xqTextPosnBase& to, xqTextDispLineBuilder& builder) const
{
    builder.setAttr(getStoredAttr());
    xqTextPosnBase position = from;
    std::size_t index = from.getIndex();
    bool needsPosition = true;
    for (const char32_t c : getText().substr(from.getOffset(), to.getIndex() - index)) {
        if (needsPosition)
            position.setIndex(index);
        builder.addChar(c, needsPosition ? &position : nullptr);
        // A voicing mark may have become one character with its kana.
        needsPosition = c == 0x3099 || c == 0x309A;
        ++index;
        if (builder.isFull())
            return false;
    }
    return true;
}

char32_t xqTextStrPara::getCharacter() const
{
    // Depends on the stream's settings, so the mark must be in a stream when its character is
    // asked for.
    return getStream()->getLegacy().has(xqTextLegacy::lineFeedMarks) ? U'\n' : paragraphSeparator;
}

TextItemKind xqTextStrPara::getKind(std::size_t, char32_t& character) const
{
    character = getCharacter();
    return TextItemKind::paragraph;
}

xqRef<xqTextStrItem> xqTextStrPara::cloneRange(std::size_t, std::size_t) const
{
    return new xqTextStrPara(getStoredAttr());
}

void xqTextStrPara::write(xqTextMarkupBase& sink, std::size_t, std::size_t, bool) const
{
    sink.insertParagraph(getCharacter());
}

bool xqTextStrPara::findHardBreak(std::size_t, std::size_t&, xqTextPosnBase& out) const
{
    out.attachAtIndex(getStream(), getIndex());
    return true;
}

bool xqTextStrPara::addToDisplay(
    const xqTextPosnBase& from, const xqTextPosnBase&, xqTextDispLineBuilder& builder) const
{
    builder.setAttr(getStoredAttr());
    builder.addParagraphEnd(&from);
    return true;
}

xqTextStrEmbed::xqTextStrEmbed(const xqTextEmbed& model, xqTextAttrRef attr)
    : xqTextStrItem(TextItemKind::embed, 1, std::move(attr))
    , object_(model.clone())
{
    // The object is this item's own clone, so it can point back to one holder.
    object_->holder_ = this;
}

xqTextStrEmbed::~xqTextStrEmbed()
{
    // Others may still hold a reference to the object, which must not point to a destroyed item.
    object_->holder_ = nullptr;
}

bool xqTextStrEmbed::isEqual(const xqTextStrItem& other) const
{
    const xqTextEmbed& object = *other.getEmbed();
    // The class is compared first, so equals() is given an object with the same class id.
    return object_->getClassId() == object.getClassId() && object_->equals(object);
}

xqRef<xqTextStrItem> xqTextStrEmbed::cloneRange(std::size_t, std::size_t) const
{
    return new xqTextStrEmbed(*object_, getStoredAttr());
}

void xqTextStrEmbed::setServices(const xqTextServicePair& services)
{
    object_->setContext(services);
}

void xqTextStrEmbed::setLegacy(const xqTextLegacy& legacy)
{
    object_->setLegacy(legacy);
}

void xqTextStrEmbed::write(
    xqTextMarkupBase& sink, std::size_t, std::size_t, bool fieldsAsText) const
{
    sink.insertEmbed(*object_, fieldsAsText);
}

bool xqTextStrEmbed::addToDisplay(
    const xqTextPosnBase& from, const xqTextPosnBase&, xqTextDispLineBuilder& builder) const
{
    builder.setAttr(getStoredAttr());
    builder.addEmbed(*object_, &from);
    return true;
}

xqTextStrNullFrame::xqTextStrNullFrame(xqTextFrame& frame, xqTextAttrRef attr)
    : xqTextStrItem(TextItemKind::nullFrame, 1, std::move(attr))
    , frame_(&frame)
{
}

xqTextStrNullFrame::~xqTextStrNullFrame() = default;

void xqTextStrNullFrame::load() const
{
    // Releasing the frame may remove this item and frame_ with it; the local reference keeps the
    // frame alive until the call returns.
    const xqRef<xqTextFrame> frame = frame_;
    if (xqTextSparseStream* owner = frame->getStream())
        owner->releaseFrame(*frame);
}

xqRef<xqTextStrItem> xqTextStrNullFrame::cloneRange(std::size_t, std::size_t) const
{
    // The copy refers to the same frame, whereas an embedded object is cloned.
    return new xqTextStrNullFrame(*frame_, getStoredAttr());
}
