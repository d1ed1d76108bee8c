/*
 * Wraps a host text handle and converts between it and bytes in several formats. Input in a known
 * format ends in setFromBytesEx, which picks the host routine through newTextFromBytes; output
 * goes through getBytes or, for editing, through units, a view of UTF-16 in host order. Edits copy
 * the units, change the copy and set it again. The handle may be null, which counts as empty, and
 * bytes_ holds the memory behind some of the views that getBytes returns.
 */
#include "forms/host/values/text.h"

#include "forms/host/resources/ui_strings.h"
#include "forms/host/values/stream_data.h"
#include "forms/util/strings/marked_string.h"
#include "forms/util/strings/unicode_text.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/core.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <utility>

namespace CAS {
namespace {

// The encoding behind the formats that name one.
std::int32_t encodingOf(TextFormat format, std::int32_t code)
{
    switch (format) {
    case TextFormat::platform:
        return PDModel.getHostEncoding();
    case TextFormat::userInterface:
        return PeluView.getUIEncoding();
    default:
        return code;
    }
}

HostText newTextFromBytes(std::string_view bytes, TextFormat format, std::int32_t code)
{
    const auto length = static_cast<std::int32_t>(bytes.size());
    switch (format) {
    case TextFormat::script:
        return ASExtra.newTextFromScriptBytesN(bytes.data(), length, code);
    case TextFormat::encoded:
    case TextFormat::platform:
    case TextFormat::userInterface:
        return ASExtra.newTextFromEncodedN(bytes.data(), length, encodingOf(format, code));
    case TextFormat::unicode:
        return ASExtra.newTextFromStringN(bytes.data(), length, static_cast<std::int16_t>(code));
    // TextFormat::pdf comes here, and so does markedUTF16.
    default:
        return ASExtra.newTextFromPlainStringN(bytes.data(), length);
    }
}

std::size_t utf16Units(const char16_t* units)
{
    return std::char_traits<char16_t>::length(units);
}

// The bytes in front of the terminator, which is a zero byte or, for UTF-16, a zero unit.
std::size_t lengthOf(const char* bytes, TextFormat format, std::int32_t code)
{
    // UTF-16 can't be measured by zero bytes, as plain Latin letters contain one. Two units make 4
    // bytes.
    if (format == TextFormat::unicode && code != unicodeUTF8)
        return 2 * utf16Units(reinterpret_cast<const char16_t*>(bytes));
    return format == TextFormat::unicode ? std::char_traits<char>::length(bytes)
                                         : StringLength(bytes);
}

// Ethiopic has no digit zero: what stands in its place is another character.
constexpr char16_t ethiopicZero = 0x1368;
constexpr char16_t tamilZero = 0x0BE6; // not written by everybody

bool isDigitZero(char16_t unit)
{
    static constexpr char16_t zeros[]
        = {u'0', 0x0660, 0x06F0, 0x0966, 0x09E6, 0x0A66, 0x0AE6, 0x0B66, tamilZero, 0x0C66, 0x0CE6,
            0x0D66, 0x0E50, 0x0ED0, 0x0F20, 0x1040, ethiopicZero, 0x17E0, 0x1810, 0xFF10};
    return std::find(std::begin(zeros), std::end(zeros), unit) != std::end(zeros);
}

bool isWrittenWithoutZero(char16_t zero)
{
    return zero == tamilZero || zero == ethiopicZero;
}

}

// The platform and user interface formats get 0 because encodingOf looks their encoding up and
// ignores the code.
std::int32_t GetTextEncodingForFormat(TextFormat format)
{
    if (format == TextFormat::unicode)
        return unicodeHostOrder;
    return format == TextFormat::encoded ? PeluView.getUIEncoding() : 0;
}

Text::Text()
    : text_(ASExtra.newText())
{
}

// bytes_ is not copied, since it only backs views handed out by the other object. A null handle
// stays null.
Text::Text(const Text& other)
    : text_(other.text_ ? ASExtra.duplicateText(other.text_) : nullptr)
{
}

Text::Text(Text&& other) noexcept
    : text_(std::exchange(other.text_, nullptr))
    , bytes_(std::move(other.bytes_))
{
}

// The parameter is already a copy or a moved value; after the swap it takes the old handle and
// bytes away with it. Assigning a text to itself therefore works.
Text& Text::operator=(Text other) noexcept
{
    std::swap(text_, other.text_);
    std::swap(bytes_, other.bytes_);
    return *this;
}

// Duplicates the handle, so the caller keeps its own; own() takes the handle itself.
Text Text::fromTextHandle(HostText text)
{
    return Text{text ? ASExtra.duplicateText(text) : nullptr};
}

Text Text::own(HostText text)
{
    return Text{text};
}

Text Text::fromBytes(const char* bytes, TextFormat format, std::int32_t code)
{
    // Starts without a host text, as setFromBytes would replace it at once.
    Text text{nullptr};
    text.setFromBytes(bytes, format, code);
    return text;
}

Text Text::fromUTF8(std::string_view bytes)
{
    Text text;
    text.setFromUTF8(bytes);
    return text;
}

Text Text::fromInt(std::int32_t value)
{
    return Text{ASExtra.newTextFromInt(value)};
}

Text Text::fromChar(char c)
{
    const char string[] = {c, 0};
    return fromBytes(string);
}

Text Text::concat(const Text& first, const Text& second)
{
    Text text{first};
    text.append(second);
    return text;
}

Text Text::fromCosObject(CosObj object, bool useScript, std::int32_t script)
{
    // Without a script the bytes are PDF text; script -1 means the platform's encoding, and other
    // values name the script.
    const auto format = !useScript ? TextFormat::pdf
        : script == -1             ? TextFormat::platform
                                   : TextFormat::script;
    Text text{nullptr};
    switch (Cos.getObjectType(object)) {
    case CosKind::name:
        text.setFromBytes(Core.getAtomString(Cos.getNameAtom(object)), format, script);
        break;
    case CosKind::string: {
        std::int32_t length = 0;
        const char* bytes = Cos.getStringBytes(object, &length);
        // The length comes from the object, so zero bytes inside a string don't end it.
        text.setFromBytesEx({bytes, static_cast<std::size_t>(length)}, format, script);
        break;
    }
    case CosKind::stream:
        // Reading raises a host error beyond maxStreamData. An empty stream leaves the handle
        // null, whereas other kinds of object get an empty host text.
        if (const std::string data = ReadStreamData(object); !data.empty())
            text.setFromBytesEx(data, format, script);
        break;
    default:
        text.ensure();
    }
    return text;
}

// The caller now owns the handle. Views into bytes_ end here too.
HostText Text::release()
{
    bytes_.reset();
    return std::exchange(text_, nullptr);
}

void Text::ensure()
{
    if (!text_)
        text_ = ASExtra.newText();
}

// Leaves a null handle, not an empty host text; code that needs one calls ensure first.
void Text::clear()
{
    if (HostText text = release()) {
        ASExtra.makeTextEmpty(text);
        ASExtra.destroyText(text);
    }
}

// Null bytes give an empty host text. For Unicode the host finds the end itself, because the
// terminator depends on the code and UTF-16 has zero bytes inside.
void Text::setFromBytes(const char* bytes, TextFormat format, std::int32_t code)
{
    if (!bytes)
        *this = Text{};
    else if (format == TextFormat::unicode)
        *this = Text{ASExtra.newTextFromString(bytes, static_cast<std::int16_t>(code))};
    else
        setFromBytesEx({bytes, StringLength(bytes)}, format, code);
}

// The new text is made before the old one goes, so the bytes may be a view into this very text.
void Text::setFromBytesEx(std::string_view bytes, TextFormat format, std::int32_t code)
{
    *this = Text{newTextFromBytes(bytes, format, code)};
}

void Text::setFromUnicode(std::u16string_view units)
{
    setFromBytesEx({reinterpret_cast<const char*>(units.data()), 2 * units.size()},
        TextFormat::unicode, unicodeHostOrder);
}

void Text::setFromUTF8(std::string_view bytes)
{
    setFromBytesEx(bytes, TextFormat::unicode, unicodeUTF8);
}

void Text::setFromScriptCode(std::int16_t uiString)
{
    // The string is loaded into an existing handle, so there must be one.
    ensure();
    LoadUIStringByIndex(uiString, text_);
}

void Text::adopt(std::int32_t value)
{
    *this = fromInt(value);
}

// The pdf and markedUTF16 results lie in bytes_ and end with the next such call, an assignment or
// release. Use getBytesCopy to keep them longer.
std::string_view Text::getBytes(TextFormat format, std::int32_t code) const
{
    if (isEmpty())
        return {};
    const char* bytes = nullptr;
    switch (format) {
    case TextFormat::pdf: {
        std::int32_t length = 0;
        bytes_.reset(ASExtra.copyTextPlainString(text_, &length));
        return {bytes_.get(), static_cast<std::size_t>(length)};
    }
    case TextFormat::script:
        bytes = ASExtra.getTextScriptBytes(text_, code);
        break;
    case TextFormat::encoded:
    case TextFormat::platform:
    case TextFormat::userInterface:
        bytes = ASExtra.getTextEncoded(text_, encodingOf(format, code));
        break;
    case TextFormat::unicode:
        bytes = ASExtra.getTextUnicode(text_, static_cast<std::int16_t>(code));
        break;
    case TextFormat::markedUTF16: {
        // getBytesCopy builds this format itself for a text that isn't empty. The check at the top
        // guarantees that; without it the two methods could call each other forever.
        const std::string marked = getBytesCopy(format);
        bytes_.reset(static_cast<char*>(PeluSupport.allocMemory(marked.size())));
        return {bytes_.get(), marked.copy(bytes_.get(), marked.size())};
    }
    }
    return bytes ? std::string_view{bytes, lengthOf(bytes, format, code)} : std::string_view{};
}

std::string Text::getBytesCopy(TextFormat format, std::int32_t code) const
{
    // The byte order mark, then the units with the high byte first: "A" becomes FE FF 00 41. An
    // empty text gets no mark.
    if (format == TextFormat::markedUTF16 && !isEmpty())
        return "\xFE\xFF" + toBigEndian(units());
    return std::string{getBytes(format, code)};
}

std::size_t Text::byteLength(TextFormat format, std::int32_t code) const
{
    return getBytesCopy(format, code).size();
}

// The view ends before the first zero unit and belongs to the host text, so callers that change
// the text copy it first.
std::u16string_view Text::units() const
{
    const auto* units = isEmpty()
        ? nullptr
        : reinterpret_cast<const char16_t*>(ASExtra.getTextUnicode(text_, unicodeHostOrder));
    return units ? std::u16string_view{units, utf16Units(units)} : std::u16string_view{};
}

std::int32_t Text::toInt() const
{
    // Reads as far as there are digits: "12px" gives 12, and a text without a number gives 0.
    return static_cast<std::int32_t>(std::strtol(utf8().c_str(), nullptr, 10));
}

Atom Text::toAtom() const
{
    return isEmpty() ? Atom::none : Core.atomFromString(getBytes(TextFormat::userInterface).data());
}

bool Text::isEmpty() const
{
    return !text_ || ASExtra.isTextEmpty(text_);
}

int Text::compare(const Text& other) const
{
    // A missing host text sorts before an existing one, even an empty one; two missing ones are
    // equal.
    if (!text_ || !other.text_)
        return (text_ != nullptr) - (other.text_ != nullptr);
    return ASExtra.compareText(text_, other.text_);
}

// This is a search: it returns the unit index at which the other text first occurs, or -1. "cd" in
// "abcd" gives 2. An empty text contains nothing, but an empty other text is found at 0 in any
// that isn't.
std::int32_t Text::compareUnicode(const Text& other) const
{
    if (isEmpty())
        return -1;
    const auto found = units().find(other.units());
    return found == std::u16string_view::npos ? -1 : static_cast<std::int32_t>(found);
}

void Text::append(HostText text)
{
    if (!text || ASExtra.isTextEmpty(text))
        return;
    if (text_)
        ASExtra.appendText(text_, text);
    else
        text_ = ASExtra.duplicateText(text);
}

void Text::appendInt(std::int32_t value, int radix)
{
    if (radix == 10)
        append(fromInt(value));
    else
        appendUInt(static_cast<std::uint32_t>(value), radix);
}

void Text::appendUInt(std::uint32_t value, int radix)
{
    // Radix 2 needs the most, 32 digits. No terminator is written, so the length comes from the
    // end pointer.
    char digits[33];
    // std::to_chars is defined for 2 to 36 only; other radixes append nothing.
    if (radix < 2 || radix > 36)
        return;
    const auto end = std::to_chars(digits, std::end(digits), value, radix);
    Text text{nullptr};
    text.setFromUTF8({digits, static_cast<std::size_t>(end.ptr - digits)});
    append(text);
}

void Text::replace(const Text& find, const Text& with)
{
    if (text_)
        ASExtra.replaceText(text_, find.text_, with.text_);
}

void Text::replaceCString(const char* placeholder, const Text& with)
{
    if (text_)
        ASExtra.replaceTextPlaceholder(text_, placeholder, with.text_);
}

// Replaces %1, %2 and so on by the texts in that order: "%2-%1" with "a" and "b" gives "b-a". One
// digit counts, so "%12" is the first text followed by "2". Inserted texts are not searched for
// placeholders again.
void Text::fillIn(std::initializer_list<Text> texts)
{
    const std::u16string message{units()};
    std::u16string filled;
    for (std::size_t i = 0; i < message.size(); ++i) {
        // The subtraction ends in an unsigned type, so a character below '0' becomes a huge number
        // and fails the range check. The percent sign then stays as it is, as does one at the end.
        const std::size_t number
            = message[i] == u'%' && i + 1 < message.size() ? message[i + 1] - u'0' : 0;
        if (number >= 1 && number <= texts.size())
            filled += std::u16string{texts.begin()[number - 1].units()}, ++i;
        else
            filled += message[i];
    }
    setFromUnicode(filled);
}

void Text::normalizeLineEnds()
{
    if (text_)
        ASExtra.makeTextEmpty(text_);
}

void Text::removeSpaces(bool all)
{
    std::u16string text{units()};
    // The helpers work on the copy; when nothing is left, the handle is dropped.
    if (all ? RemoveSpacesUTF16(text) : TrimSpacesUTF16(text))
        setFromUnicode(text);
    else
        clear();
}

// Moves digits from one script to another by the distance from its zero: with 0x0660 as target,
// '7' becomes 0x0667. Nothing happens unless both arguments are zeros from the table.
void Text::convertDigits(char16_t fromZero, char16_t toZero)
{
    if (fromZero == toZero || !isDigitZero(fromZero) || !isDigitZero(toZero) || isEmpty())
        return;
    std::u16string text{units()};
    for (char16_t& unit : text) {
        if (unit < fromZero || unit > fromZero + 9)
            continue;
        const int digit = unit - fromZero;
        if (digit > 0)
            unit = static_cast<char16_t>(toZero + digit);
        else if (fromZero != ethiopicZero)
            unit = isWrittenWithoutZero(toZero) ? u'0' : toZero;
    }
    setFromUnicode(text);
}

// Finds the text between two markers. Offsets count bytes, two for each unit, so they are halved
// on the way in and doubled on the way out: "a[b]c" from 0 with "[" and "]" gives "b" and returns
// 8, just behind the end marker. The result is 0, with nothing in out, when the start marker isn't
// found.
std::int32_t Text::splitAtLength(
    std::int32_t offset, const Text& startMarker, const Text& endMarker, Text& out) const
{
    out.clear();
    const auto text = units();
    auto start = static_cast<std::size_t>(std::max(offset, 0)) / 2;
    if (text.size() <= start)
        return 0;
    start = text.find(startMarker.units(), start);
    if (start == std::u16string_view::npos)
        return 0;
    start += startMarker.utf16Length();

    const auto marker = endMarker.units();
    // Without an end marker, or when it is missing, the rest of the text is taken and the returned
    // offset is its end.
    const auto end = marker.empty() ? std::u16string_view::npos : text.find(marker, start);
    out.setFromUnicode(text.substr(start, end - start));
    const auto next = end == std::u16string_view::npos ? text.size() : end + marker.size();
    return static_cast<std::int32_t>(2 * next);
}

// Reads one field and moves the position, in bytes, behind its comma. In the text a, "b,c" the
// first call gives a and position 4, the second b,c and position 16. An empty field returns false
// although the position moves on, so false alone doesn't mean the end.
bool Text::nextCSVField(std::int32_t& position, Text& out) const
{
    out.clear();
    const auto text = units();
    auto next = static_cast<std::size_t>(std::max(position, 0)) / 2;
    while (next < text.size() && IsUnicodeSpace(text[next]))
        ++next;

    std::u16string field;
    bool quoted = false;
    // The step also runs after the comma that ends the field, which leaves next on the unit behind
    // it.
    for (bool ended = false; next < text.size() && !ended; ++next) {
        const char16_t unit = text[next];
        if (unit == u'"')
            quoted = !quoted;
        else if (unit == u'\\')
            ++next;
        else if (unit == u',' && !quoted)
            ended = true;
        else
            field += unit;
    }
    // next can lie beyond the text, for instance when the caller's position already did.
    position = static_cast<std::int32_t>(2 * std::min(next, text.size()));
    while (!field.empty() && IsUnicodeSpace(field.back()))
        field.pop_back();
    if (!field.empty())
        out.setFromUnicode(field);
    return !field.empty();
}

}
