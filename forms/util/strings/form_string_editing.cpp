#include "forms/util/strings/form_string.h"

#include "forms/util/strings/marked_string.h"
#include "forms/util/strings/unicode_text.h"
#include "pellumo/api/core_tool.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <string>

namespace {

// The characters of a string, walked by their offsets.
class Characters {
public:
    explicit Characters(const FormString& s)
        : text_(s.bytes())
        , wide_(s.kind() == FormString::utf16)
    {
    }

    int start() const { return wide_ ? 2 : 0; }
    int end() const { return static_cast<int>(text_.size()); }
    bool isIn(int offset) const { return offset >= start() && offset + unit() <= end(); }
    int widthAt(int offset) const { return wide_ && isPairAt(offset) ? 4 : unit(); }
    // The start of the character before the one at the offset.
    int before(int offset) const
    {
        offset -= unit();
        return wide_ && offset - 2 >= start() && isPairAt(offset - 2) ? offset - 2 : offset;
    }
    char32_t at(int offset) const
    {
        if (!wide_)
            return fromPDFDocEncoding(text_[offset]);
        const char32_t first = unitAt(&text_[offset]);
        return isPairAt(offset) ? joinSurrogates(first, unitAt(&text_[offset + 2])) : first;
    }
    int offsetOf(int index) const
    {
        if (index < 0)
            return -1;
        if (!wide_)
            return index < end() ? index : -1;
        int offset = start();
        while (index-- > 0 && isIn(offset))
            offset += widthAt(offset);
        return isIn(offset) ? offset : -1;
    }
    int countUpTo(int endOffset) const
    {
        if (!wide_)
            return endOffset;
        int count = 0;
        for (int offset = start(); offset < endOffset && isIn(offset); offset += widthAt(offset))
            ++count;
        return count;
    }
    int count() const { return countUpTo(end()); }
    // Where the bytes next occur at the start of a character, or -1.
    int find(std::string_view bytes, int from) const
    {
        std::size_t found = text_.find(bytes, from);
        while (wide_ && found != text_.npos && (found % 2 != 0 || isInsidePair(found)))
            found = text_.find(bytes, found + 1);
        return found == text_.npos ? -1 : static_cast<int>(found);
    }

private:
    int unit() const { return wide_ ? 2 : 1; }
    bool isPairAt(int offset) const
    {
        return offset + 4 <= end() && isHighSurrogate(unitAt(&text_[offset]))
            && isLowSurrogate(unitAt(&text_[offset + 2]));
    }
    bool isInsidePair(std::size_t offset) const { return offset >= 4 && isPairAt(offset - 2); }

    static char32_t fromPDFDocEncoding(char c)
    {
        if (static_cast<unsigned char>(c) < 0x80)
            return c;
        char unit[2] = {};
        CoreTool.convertToUnicode(-10, &c, 1, unit, sizeof unit, nullptr);
        return unitAt(unit);
    }

    std::string_view text_;
    bool wide_;
};

// The text of `s` without the mark, in the given kind.
std::string textIn(const FormString& s, FormString::Kind kind)
{
    return std::string(
        CloneFormStringAs(s, kind).bytes().substr(kind == FormString::utf16 && s ? 2 : 0));
}

void replaceBytes(FormString& s, int from, int to, std::string_view by)
{
    const std::string_view old = s.bytes();
    std::string text;
    text.reserve(old.size() - (to - from) + by.size());
    text.append(old.substr(0, from)).append(by).append(old.substr(to));
    s.setBytes(text, s.kind());
}

void keepBytes(FormString& s, int count)
{
    s.setBytes(s.bytes().substr(0, count), s.kind());
}

// Calls `compare` with both texts in one encoding.
int compareAlike(const FormString& a, const FormString& b, int (*compare)(const char*, const char*))
{
    if (!a || !b)
        return 0;
    if (a.kind() == b.kind())
        return compare(GetFormStringData(a), GetFormStringData(b));
    return compare(GetFormStringData(CloneFormStringAs(a, FormString::utf16)),
        GetFormStringData(CloneFormStringAs(b, FormString::utf16)));
}

}

FormString& FormString::append(const FormString& other)
{
    if (!other)
        return *this;
    if (IsFormStringBlank(*this))
        return *this = other;
    if (kind() != other.kind())
        ConvertFormString(*this, utf16);
    appendBytes(textIn(other, kind()));
    return *this;
}

FormString& FormString::appendCString(const char* text)
{
    if (text && !IsFormStringBlank(*this) && kind() != utf16 && !IsMarkedString(text))
        AppendFormString(*this, text);
    else if (text)
        append(FormString(text, detect));
    return *this;
}

void WipeAndFreeFormString(FormString& s)
{
    s.wipe();
}

const char* GetFormStringData(const FormString& s)
{
    return s ? s.bytes().data() : nullptr;
}

int GetFormStringLength(const FormString& s)
{
    return static_cast<int>(s.bytes().size());
}

FormString::Kind GetFormStringKind(const FormString& s)
{
    return s.kind();
}

int GetFormStringCharCount(const FormString& s)
{
    return Characters(s).count();
}

bool IsFormStringEmpty(const FormString& s)
{
    return s.bytes().size() <= (s.kind() == FormString::utf16 ? 2 : 0);
}

bool IsFormStringBlank(const FormString& s)
{
    if (IsFormStringEmpty(s))
        return true;
    return s.kind() == FormString::utf16 ? unitAt(&s.bytes()[2]) == 0 : s.bytes()[0] == 0;
}

char32_t GetFormStringChar(const FormString& s, int index)
{
    const Characters characters(s);
    const int offset = characters.offsetOf(index);
    if (offset < 0 || (IsHighSurrogateAt(s, offset) && offset + 2 == characters.end()))
        return 0;
    return characters.at(offset);
}

char32_t GetLastFormStringChar(const FormString& s)
{
    const int offset = LastCharOffset(s);
    return offset < 0 ? 0 : Characters(s).at(offset);
}

int LastCharOffset(const FormString& s)
{
    const Characters characters(s);
    return IsFormStringEmpty(s) ? -1 : characters.before(characters.end());
}

int CharIndexToOffset(const FormString& s, int index)
{
    return Characters(s).offsetOf(index);
}

bool NextFormStringChar(const FormString& s, char32_t& character, int& cursor)
{
    const Characters characters(s);
    cursor = std::max(cursor, characters.start());
    if (!characters.isIn(cursor))
        return false;
    character = characters.at(cursor);
    cursor += characters.widthAt(cursor);
    return true;
}

bool PrevFormStringChar(const FormString& s, char32_t& character, int& cursor)
{
    const Characters characters(s);
    if (!characters.isIn(cursor))
        return false;
    character = characters.at(cursor);
    cursor = characters.before(cursor);
    return true;
}

bool IsHighSurrogateAt(const FormString& s, int offset)
{
    return s.kind() == FormString::utf16 && Characters(s).isIn(offset)
        && isHighSurrogate(unitAt(&s.bytes()[offset]));
}

bool IsLowSurrogateAt(const FormString& s, int offset)
{
    return s.kind() == FormString::utf16 && Characters(s).isIn(offset)
        && isLowSurrogate(unitAt(&s.bytes()[offset]));
}

int FindFormStringCharFrom(const FormString& s, char32_t character, int start, bool forward)
{
    const Characters characters(s);
    int offset = characters.offsetOf(start);
    for (int index = start; offset >= 0 && characters.isIn(offset); index += forward ? 1 : -1) {
        if (characters.at(offset) == character)
            return index;
        offset = forward ? offset + characters.widthAt(offset) : characters.before(offset);
    }
    return -1;
}

int FindFormStringChar(const FormString& s, char32_t character, bool fromStart)
{
    return FindFormStringCharFrom(
        s, character, fromStart ? 0 : GetFormStringCharCount(s) - 1, fromStart);
}

std::u16string GetFormStringUnits(const FormString& s)
{
    return fromBigEndian(textIn(s, FormString::utf16));
}

std::uint32_t HashFormString(const FormString& s)
{
    return s.hash();
}

void SetFormString(FormString& s, const char* bytes, FormString::Kind kind)
{
    s = FormString(bytes, kind);
}

void SetFormStringBytes(FormString& s, const char* bytes, FormString::Kind kind, int length)
{
    s = bytes && length > 0 ? FormString(std::string_view(bytes, length), kind)
                            : FormString(nullptr, kind);
}

void SetFormStringUTF16(FormString& s, const char* bigEndianUnits, int byteCount)
{
    std::string bytes = "\xFE\xFF";
    if (bigEndianUnits)
        bytes.append(bigEndianUnits, byteCount > 0 ? byteCount : UTF16ByteLength(bigEndianUnits));
    s = FormString(bytes, FormString::utf16);
}

void SetFormStringKind(FormString& s, FormString::Kind kind)
{
    if (s)
        s.setBytes(s.bytes(),
            kind == FormString::utf16 && !IsMarkedString(GetFormStringData(s))
                ? FormString::pdfDocEncoding
                : kind);
}

void ClearFormString(FormString& s)
{
    if (s)
        keepBytes(s, s.kind() == FormString::utf16 ? 2 : 0);
}

bool AppendFormString(FormString& s, const char* bytes)
{
    const bool marked = IsMarkedString(bytes);
    if (!s || !bytes || marked != (s.kind() == FormString::utf16))
        return false;
    s.appendBytes({bytes + (marked ? 2 : 0), StringLength(bytes) - (marked ? 2 : 0)});
    return true;
}

void AppendFormStrings(FormString& s, std::initializer_list<FormString> others)
{
    if (!s || others.size() == 0 || IsFormStringEmpty(*others.begin()))
        return;
    for (const FormString& other : others)
        s.appendBytes(textIn(other, s.kind()));
}

void PrependToFormString(FormString& s, const char* text)
{
    if (s && text && *text) {
        const int start = Characters(s).start();
        replaceBytes(s, start, start, textIn(FormString(text, FormString::detect), s.kind()));
    }
}

void AppendCharToFormString(FormString& s, char32_t character)
{
    if (!s)
        return;
    if (s.kind() != FormString::utf16) {
        const char byte = static_cast<char>(character);
        return s.appendBytes({&byte, 1});
    }
    char16_t units[2] = {static_cast<char16_t>(character)};
    const bool pair = EncodeSurrogates(character, units[0], units[1]);
    s.appendBytes(toBigEndian({units, pair ? 2u : 1u}));
}

bool FormStringPrintf(FormString& s, const char* format, ...)
{
    if (!s || s.kind() == FormString::utf16)
        return false;
    char buffer[4098];
    std::va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(buffer, sizeof buffer, format, arguments);
    va_end(arguments);
    s.setBytes(buffer, s.kind());
    return true;
}

int CompareFormStringChars(const FormString& a, const FormString& b)
{
    return compareAlike(a, b, CompareStrings);
}

int CompareFormStringsNoCase(const FormString& a, const FormString& b)
{
    return compareAlike(a, b, CompareStringsNoCase);
}

int CompareFormStrings(const FormString& a, const FormString& b)
{
    if (!a || !b)
        return 0;
    if (a.kind() == b.kind())
        return CompareFormStringChars(a, b);
    if (a.kind() == FormString::utf16)
        return 1;
    return b.kind() == FormString::utf16 || a.kind() < b.kind() ? -1 : 1;
}

bool operator==(const FormString& a, const FormString& b)
{
    return a.record_ == b.record_ || (a && b && CompareFormStringChars(a, b) == 0);
}

int FindInFormString(const FormString& s, const FormString& pattern, int start)
{
    const Characters characters(s);
    const int from = characters.offsetOf(start);
    if (from < 0 || IsFormStringEmpty(pattern))
        return -1;
    const int found = characters.find(textIn(pattern, s.kind()), from);
    return found < 0 ? -1 : characters.countUpTo(found);
}

bool ReplaceInFormString(FormString& s, const FormString& find, const FormString& replacement)
{
    if (!s || !find || !replacement)
        return false;
    const std::string what = textIn(find, s.kind()), by = textIn(replacement, s.kind());
    if (what.empty())
        return true;
    const Characters characters(s);
    const std::string_view old = s.bytes();
    std::string text;
    int done = 0;
    for (int found; (found = characters.find(what, done)) >= 0;
         done = found + static_cast<int>(what.size()))
        text.append(old.substr(done, found - done)).append(by);
    if (done > 0)
        s.setBytes(text.append(old.substr(done)), s.kind());
    return true;
}

bool ReplaceFormStringRange(FormString& s, const FormString& replacement, int first, int last)
{
    const bool isPDFText = s.kind() == FormString::pdfDocEncoding || s.kind() == FormString::utf16;
    const Characters characters(s);
    const int count = characters.count();
    if (!s || !replacement || !isPDFText || count == 0)
        return false;
    first = std::clamp(first, 0, count - 1);
    last = std::clamp(last, 0, count - 1);
    if (first > last)
        return false;
    const int lastOffset = characters.offsetOf(last);
    replaceBytes(s, characters.offsetOf(first), lastOffset + characters.widthAt(lastOffset),
        textIn(replacement, s.kind()));
    return true;
}

bool SubFormString(FormString& destination, const FormString& source, int start, int count)
{
    if (!destination || !source || count == 0)
        return false;
    const FormString whole = source; // the destination may be the source
    const Characters characters(whole);
    destination.setBytes(whole.bytes().substr(0, characters.start()), whole.kind());
    const int from = characters.offsetOf(std::max(start, 0));
    if (from < 0)
        return false;
    int to = from;
    for (; count-- != 0 && characters.isIn(to);)
        to += characters.widthAt(to);
    destination.appendBytes(whole.bytes().substr(from, to - from));
    return true;
}

void KeepFormStringChars(FormString& s, int count)
{
    const int end = count > 0 ? CharIndexToOffset(s, count) : -1;
    if (end >= 0)
        keepBytes(s, end);
}

void TruncateFormStringUnits(FormString& s, int count)
{
    const std::int64_t length = s.kind() == FormString::utf16 ? std::int64_t{2} * count + 2 : count;
    if (count >= 0 && length < GetFormStringLength(s))
        keepBytes(s, static_cast<int>(length));
}

void DropLeadingChars(FormString& s, int count)
{
    if (count <= 0)
        return;
    const Characters characters(s);
    const int from = characters.offsetOf(count);
    if (from < 0)
        ClearFormString(s);
    else
        replaceBytes(s, characters.start(), from, "");
}

void TrimFormString(FormString& s)
{
    if (!s)
        return;
    std::string text(s.bytes());
    text.append(2, 0);
    TrimSpaces(text.data());
    s.setBytes({text.data(), StringLength(text.data())}, s.kind());
}

std::vector<FormString> SplitFormString(
    const FormString& s, const FormString& separators, int maxPieces)
{
    const FormString emptyPiece(nullptr, s.kind());
    const FormString breaks = CloneFormStringAs(separators, s.kind());
    const Characters characters(s);
    std::vector<FormString> pieces;
    const auto isLastPiece = [&] { return static_cast<int>(pieces.size()) == maxPieces - 1; };
    const auto addPiece = [&](int from, int to) {
        pieces.push_back(emptyPiece);
        pieces.back().appendBytes(s.bytes().substr(from, to - from));
    };

    int pieceStart = characters.start(), offset = pieceStart;
    while (characters.isIn(offset)) {
        int separator
            = isLastPiece() ? -1 : FindFormStringChar(breaks, characters.at(offset), true);
        if (separator < 0) {
            offset += characters.widthAt(offset);
            continue;
        }
        addPiece(pieceStart, offset);
        // Of a separator of several characters, such as a line end, the rest goes with it.
        const int length = GetFormStringCharCount(breaks);
        do
            offset += characters.widthAt(offset);
        while (++separator < length && characters.isIn(offset)
            && characters.at(offset) == GetFormStringChar(breaks, separator));
        pieceStart = offset;
    }
    if (offset > pieceStart)
        addPiece(pieceStart, offset);
    if (static_cast<int>(pieces.size()) < maxPieces)
        pieces.resize(maxPieces, emptyPiece);
    return pieces;
}
