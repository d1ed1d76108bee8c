/*
 * Reads and edits the characters of a FormString. Characters turns indexes into byte offsets, for
 * UTF-16 by walking from behind the mark with a surrogate pair as one character. The methods look
 * up offsets there, bring other texts to the string's own kind with textIn, and write the result
 * with setBytes or appendBytes. An offset of -1 means out of range and is tested before use.
 */
#include "forms/util/strings/form_string.h"

#include "forms/util/strings/marked_string.h"
#include "forms/util/strings/unicode_text.h"
#include "pellumo/api/core_tool.h"

#include <algorithm>
#include <cstring>
#include <string>

namespace {

// The characters of a string, walked by their offsets.
class Characters {
public:
    // Holds a view of the string's bytes, which a change makes stale, so editing methods get their
    // offsets from it before they write.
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
        // Steps back one unit, and one more when that lands on the second half of a pair: from 6,
        // behind a pair at 2, it goes to 4 and then 2. From the first character it gives an offset
        // before start(), which isIn refuses.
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
    bool isCutPairAt(int offset) const // its second half is missing at the end of the text
    {
        return wide_ && offset + 2 == end() && isHighSurrogate(unitAt(&text_[offset]));
    }
    int offsetOf(int index) const
    {
        if (index < 0)
            return -1;
        if (!wide_)
            return index < end() ? index : -1;
        // Has to walk, as pairs take 4 bytes and other characters 2: with a pair first, index 1 is
        // at 2 + 4 = 6.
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
        // Bytes may match across units: U+0141 U+4200 is 01 41 42 00, in which U+4142 seems to
        // stand at an odd offset. The second half of a pair is no start either.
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
    // Copied, since the bytes belong to a temporary. The mark is skipped only where there is a
    // string, as substr(2) throws on fewer than two bytes.
    return std::string(s.as(kind).bytes().substr(kind == FormString::utf16 && s ? 2 : 0));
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
        return compare(a.data(), b.data());
    return compare(a.as(FormString::utf16).data(), b.as(FormString::utf16).data());
}

}

bool FormString::isEmpty() const
{
    return length() <= (kind() == utf16 ? 2 : 0);
}

bool FormString::isBlank() const
{
    if (isEmpty())
        return true;
    // isEmpty() has made sure that there is a character to read.
    return kind() == utf16 ? unitAt(&bytes()[2]) == 0 : bytes()[0] == 0;
}

std::u16string FormString::units() const
{
    return fromBigEndian(textIn(*this, utf16));
}

void FormString::clear()
{
    if (*this)
        keepBytes(*this, Characters(*this).start());
}

int FormString::charCount() const
{
    return Characters(*this).count();
}

char32_t FormString::charAt(int index) const
{
    const Characters characters(*this);
    const int offset = characters.offsetOf(index);
    return offset < 0 || characters.isCutPairAt(offset) ? 0 : characters.at(offset);
}

char32_t FormString::lastChar() const
{
    const int offset = lastCharOffset();
    return offset < 0 ? 0 : Characters(*this).at(offset);
}

int FormString::lastCharOffset() const
{
    const Characters characters(*this);
    return isEmpty() ? -1 : characters.before(characters.end());
}

int FormString::offsetOf(int index) const
{
    return Characters(*this).offsetOf(index);
}

bool FormString::nextChar(char32_t& character, int& cursor) const
{
    const Characters characters(*this);
    // A cursor of 0 thus starts behind the mark.
    cursor = std::max(cursor, characters.start());
    if (!characters.isIn(cursor))
        return false;
    character = characters.at(cursor);
    cursor += characters.widthAt(cursor);
    return true;
}

bool FormString::previousChar(char32_t& character, int& cursor) const
{
    const Characters characters(*this);
    if (!characters.isIn(cursor))
        return false;
    character = characters.at(cursor);
    // From the first character this goes to 0 for UTF-16 and to -1 otherwise, both outside the
    // text, so the next call ends the walk. A walk starts at lastCharOffset().
    cursor = characters.before(cursor);
    return true;
}

int FormString::findChar(char32_t character, int start) const
{
    const Characters characters(*this);
    int offset = characters.offsetOf(start);
    // Index and offset move together, so the text is walked just once. A start out of range gives
    // -1 at once.
    for (int index = start; offset >= 0 && characters.isIn(offset); ++index) {
        if (characters.at(offset) == character)
            return index;
        offset += characters.widthAt(offset);
    }
    return -1;
}

int FormString::findLastChar(char32_t character) const
{
    const Characters characters(*this);
    int index = characters.count() - 1;
    // The index is tested before at() reads, since it is -1 for an empty string. It also ends at
    // -1 when the character isn't found.
    for (int offset = characters.offsetOf(index); index >= 0 && characters.at(offset) != character;
         --index)
        offset = characters.before(offset);
    return index;
}

int FormString::find(const FormString& pattern, int start) const
{
    const Characters characters(*this);
    const int from = characters.offsetOf(start);
    if (from < 0 || pattern.isEmpty())
        return -1;
    const int found = characters.find(textIn(pattern, kind()), from);
    return found < 0 ? -1 : characters.countUpTo(found);
}

FormString& FormString::append(const FormString& other)
{
    if (!other)
        return *this;
    // Takes over the other's kind with its bytes, and makes a null string a real one.
    if (isBlank())
        return *this = other;
    // Different kinds meet in UTF-16. This comes first, as textIn below is given the kind that
    // results.
    if (kind() != other.kind())
        convertTo(utf16);
    appendBytes(textIn(other, kind()));
    return *this;
}

FormString& FormString::appendCString(const char* text)
{
    // Unmarked text is added as it stands, in the string's own single-byte kind. Otherwise it is
    // read as UTF-16 or PDFDocEncoding, and append converts where kinds differ.
    if (text && !isBlank() && kind() != utf16 && !IsMarkedString(text))
        appendBytes(text);
    else if (text)
        append(FormString(text, detect));
    return *this;
}

void FormString::appendAsOwnKind(const FormString& other)
{
    // appendBytes would make a string of a null one.
    if (*this)
        appendBytes(textIn(other, kind()));
}

void FormString::appendChar(char32_t character)
{
    if (!*this)
        return;
    if (kind() != utf16) {
        // Keeps just the low byte, so the character must be a code of the string's own encoding.
        const char byte = static_cast<char>(character);
        return appendBytes({&byte, 1});
    }
    char16_t units[2] = {static_cast<char16_t>(character)};
    // U+1F600 becomes D83D DE00 and adds four bytes.
    const bool pair = EncodeSurrogates(character, units[0], units[1]);
    appendBytes(toBigEndian({units, pair ? 2u : 1u}));
}

void FormString::prepend(const char* text)
{
    if (*this && text && *text) {
        const int start = Characters(*this).start();
        replaceBytes(*this, start, start, textIn(FormString(text, detect), kind()));
    }
}

void FormString::keepChars(int count)
{
    // The start of the first character to go, or -1 when there are no more than `count`: "abc" is
    // cut at offset 2 for 2, and stays whole for 3.
    const int end = count > 0 ? offsetOf(count) : -1;
    if (end >= 0)
        keepBytes(*this, end);
}

void FormString::dropChars(int count)
{
    if (count <= 0)
        return;
    const Characters characters(*this);
    const int from = characters.offsetOf(count);
    if (from < 0)
        clear();
    else
        replaceBytes(*this, characters.start(), from, "");
}

void FormString::truncateUnits(int count)
{
    // Three units are 2 * 3 + 2 = 8 bytes with the mark, reckoned in 64 bits so that a large count
    // can't overflow. A pair may be cut in two here; charAt gives 0 for the half at the end.
    const std::int64_t wanted = kind() == utf16 ? std::int64_t{2} * count + 2 : count;
    if (count >= 0 && wanted < length())
        keepBytes(*this, static_cast<int>(wanted));
}

void FormString::trim()
{
    if (!*this)
        return;
    std::string text(bytes());
    // TrimSpaces works in place, so it gets a copy that ends with a zero unit, enough for either
    // width; the length is then measured anew.
    text.append(2, 0);
    TrimSpaces(text.data());
    setBytes({text.data(), StringLength(text.data())}, kind());
}

bool FormString::replace(const FormString& what, const FormString& by)
{
    if (!*this || !what || !by)
        return false;
    const std::string pattern = textIn(what, kind()), replacement = textIn(by, kind());
    const std::string_view old = bytes();
    if (pattern.empty() || old.find(pattern) == old.npos)
        return true;
    const Characters characters(*this);
    std::string text;
    int done = 0;
    // The search goes on behind each match, so replacements aren't searched: "aa" by "b" turns
    // "aaa" into "ba". `done` starts at 0 to take the mark along.
    for (int found; (found = characters.find(pattern, done)) >= 0;
         done = found + static_cast<int>(pattern.size()))
        text.append(old.substr(done, found - done)).append(replacement);
    // The quick search above also hits odd offsets, which Characters::find passes over, so there
    // may be nothing to write.
    if (done > 0)
        setBytes(text.append(old.substr(done)), kind());
    return true;
}

bool FormString::replaceRange(const FormString& by, int first, int last)
{
    const bool isPDFText = kind() == pdfDocEncoding || kind() == utf16;
    const Characters characters(*this);
    const int count = characters.count();
    if (!*this || !by || !isPDFText || count == 0)
        return false;
    // The count must be above 0 here, as clamp needs bounds in order. Of four characters, 1 to 9
    // means 1 to 3.
    first = std::clamp(first, 0, count - 1);
    last = std::clamp(last, 0, count - 1);
    if (first > last)
        return false;
    const int lastOffset = characters.offsetOf(last);
    replaceBytes(*this, characters.offsetOf(first), lastOffset + characters.widthAt(lastOffset),
        textIn(by, kind()));
    return true;
}

FormString FormString::substring(int start, int count) const
{
    FormString part(nullptr, kind());
    const Characters characters(*this);
    const int from = characters.offsetOf(std::max(start, 0));
    if (from < 0)
        return part;
    int to = from;
    // A count of -1 moves away from 0, so the end of the text stops the loop.
    for (; count-- != 0 && characters.isIn(to);)
        to += characters.widthAt(to);
    part.appendBytes(bytes().substr(from, to - from));
    return part;
}

std::vector<FormString> FormString::split(const FormString& separators, int maxPieces) const
{
    const FormString emptyPiece(nullptr, kind());
    const FormString breaks = separators.as(kind());
    const Characters characters(*this);
    std::vector<FormString> pieces;
    // With maxPieces 0 the size is compared with -1, so no piece is the last.
    const auto isLastPiece = [&] { return static_cast<int>(pieces.size()) == maxPieces - 1; };
    const auto addPiece = [&](int from, int to) {
        pieces.push_back(emptyPiece);
        pieces.back().appendBytes(bytes().substr(from, to - from));
    };

    int pieceStart = characters.start(), offset = pieceStart;
    while (characters.isIn(offset)) {
        int separator = isLastPiece() ? -1 : breaks.findChar(characters.at(offset));
        if (separator < 0) {
            offset += characters.widthAt(offset);
            continue;
        }
        addPiece(pieceStart, offset);
        // Of a separator of several characters, such as a line end, the rest goes with it.
        const int length = breaks.charCount();
        do
            offset += characters.widthAt(offset);
        // The rest must follow in the order of `separators`: with CR LF, one line end makes one
        // break, while LF LF makes two with an empty piece between.
        while (++separator < length && characters.isIn(offset)
            && characters.at(offset) == breaks.charAt(separator));
        pieceStart = offset;
    }
    // A separator at the end adds no empty piece: "a,b," gives two, unless maxPieces asks for
    // more.
    if (offset > pieceStart)
        addPiece(pieceStart, offset);
    if (static_cast<int>(pieces.size()) < maxPieces)
        pieces.resize(maxPieces, emptyPiece);
    return pieces;
}

int FormString::compareChars(const FormString& other) const
{
    return compareAlike(*this, other, CompareStrings);
}

int FormString::compareNoCase(const FormString& other) const
{
    return compareAlike(*this, other, CompareStringsNoCase);
}

int FormString::compare(const FormString& other) const
{
    if (!*this || !other)
        return 0;
    if (kind() == other.kind())
        return compareChars(other);
    // UTF-16 sorts behind every other kind, though its number is 2; the others go by number.
    if (kind() == utf16)
        return 1;
    return other.kind() == utf16 || kind() < other.kind() ? -1 : 1;
}

bool operator==(const FormString& a, const FormString& b)
{
    // Two null strings are equal by their pointers. Both are tested before comparing, since
    // compareChars also gives 0 for null.
    return a.record_ == b.record_ || (a && b && a.compareChars(b) == 0);
}
