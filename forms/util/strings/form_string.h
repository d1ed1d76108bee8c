#pragma once

#include "pellumo/api/types.h"

#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

namespace CAS {
class Text;
}

// The text of the forms code: bytes in one of several encodings, or UTF-16BE behind the mark FE FF.
// PDFDocEncoding and UTF-16BE are the two forms of a PDF text string.
//
// A FormString is a value: copies share their bytes until one of them changes. It may be null,
// which is no string at all and not the empty string; every operation takes a null string and
// answers as for an empty one unless it says otherwise. Used on the host's main thread only.
class FormString {
public:
    enum Kind : std::uint32_t {
        uiEncoding = 0,
        pdfDocEncoding = 1,
        utf16 = 2,
        detect = 3, // given with bytes: UTF-16 when they start with FE FF, else PDFDocEncoding
        pdfText = 3, // as a target: PDFDocEncoding where that holds every character, else UTF-16
        japanese = 4,
        hostEncoding = 5,
        roman = 6,
        cyrillic = 7,
        arabic = 8,
        hebrew = 9,
        centralEuropean = 10,
        greek = 11,
        turkish = 12,
        traditionalChinese = 13,
        simplifiedChinese = 14,
        korean = 15,
        platformEncoding = 16,
        croatian = 17,
        icelandic = 18,
        romanian = 19,
        ukrainian = 20,
        bestFit = 22, // as a target: the kind that suits the text best
    };

    FormString() = default;
    // A copy of the bytes up to their terminator: a zero byte, or a zero unit for UTF-16. Null
    // bytes give an empty string. A language escape in front of UTF-16 text becomes its language
    // and country.
    FormString(const char* bytes, Kind kind);
    // All of the bytes.
    FormString(std::string_view bytes, Kind kind);

    FormString(const FormString& other);
    FormString(FormString&& other) noexcept;
    FormString& operator=(const FormString& other);
    FormString& operator=(FormString&& other) noexcept;
    ~FormString();

    // Whether there is a string at all, be it empty.
    explicit operator bool() const { return record_ != nullptr; }

    Kind kind() const; // never detect or pdfText; uiEncoding for null
    // The bytes in use, with the mark of UTF-16 text. A zero byte follows them, or a zero unit.
    std::string_view bytes() const;
    // ISO 639 and ISO 3166 codes, first letter in the high byte; 0 for none.
    std::uint16_t language() const;
    std::uint16_t country() const;
    std::uint32_t hash() const; // of the bytes; 0 for null alone

    // The bytes must be those of the kind, the mark included. Language and country stay.
    void setBytes(std::string_view bytes, Kind kind);
    void appendBytes(std::string_view bytes);
    void setLocale(std::uint16_t language, std::uint16_t country);
    // Makes the string null. Its bytes are overwritten as soon as no copy shares them.
    void wipe();

    // Appends text of any kind; a string without text takes over the other one. Null adds nothing.
    FormString& append(const FormString& other);
    FormString& appendCString(const char* text);

    // The same characters, whatever the kinds; null equals null alone.
    friend bool operator==(const FormString& a, const FormString& b);

private:
    struct Record;
    void takeLanguage(std::string_view bytes);
    Record& edit();
    void release();

    Record* record_ = nullptr;
};

// Making strings

FormString NewFormStringFromResource(std::int32_t uiStringId);
FormString NewFormStringFromCosObj(CosObj object);
FormString CloneFormStringAs(const FormString& s, FormString::Kind kind);

void WipeAndFreeFormString(FormString& s);

// Reading. Indexes count characters (code points; bytes of other text than UTF-16) from 0, offsets
// count bytes. Single-byte characters are read as PDFDocEncoding.

const char* GetFormStringData(const FormString& s); // null for a null string
int GetFormStringLength(const FormString& s); // in bytes, with the mark
FormString::Kind GetFormStringKind(const FormString& s);
int GetFormStringCharCount(const FormString& s);
bool IsFormStringEmpty(const FormString& s);
bool IsFormStringBlank(const FormString& s); // empty, or starting with a zero character
char32_t GetFormStringChar(const FormString& s, int index); // 0 when out of range
char32_t GetLastFormStringChar(const FormString& s); // 0 when empty
int LastCharOffset(const FormString& s); // -1 when empty
int CharIndexToOffset(const FormString& s, int index); // -1 when out of range
// Read the character at the cursor, an offset, and step over it or back; false at the ends.
bool NextFormStringChar(const FormString& s, char32_t& character, int& cursor);
bool PrevFormStringChar(const FormString& s, char32_t& character, int& cursor);
bool IsHighSurrogateAt(const FormString& s, int offset);
bool IsLowSurrogateAt(const FormString& s, int offset);
// The index of the first equal character from the start on, or -1.
int FindFormStringCharFrom(const FormString& s, char32_t character, int start, bool forward);
int FindFormStringChar(const FormString& s, char32_t character, bool fromStart);
std::u16string GetFormStringUnits(const FormString& s); // as UTF-16, without the mark
std::uint32_t HashFormString(const FormString& s); // never 0 for a string

// Setting makes a string of a null one; appending to it does nothing.

void SetFormString(FormString& s, const char* bytes, FormString::Kind kind);
void SetFormStringBytes(FormString& s, const char* bytes, FormString::Kind kind, int length);
void SetFormStringUTF16(FormString& s, const char* bigEndianUnits, int byteCount);
// Reads the same bytes in another way. Without the mark they can't be UTF-16.
void SetFormStringKind(FormString& s, FormString::Kind kind);
void ClearFormString(FormString& s);
// Bytes behind FE FF go to UTF-16 text, others to text of another kind. A mismatch changes nothing
// and answers false.
bool AppendFormString(FormString& s, const char* bytes);
// Converts each string to the kind of `s`. Nothing is appended when the first of them is empty.
void AppendFormStrings(FormString& s, std::initializer_list<FormString> others);
void PrependToFormString(FormString& s, const char* text);
void AppendCharToFormString(FormString& s, char32_t character);
// Replaces the contents by at most 4097 bytes. False, and no change, for null and UTF-16 strings.
[[gnu::format(printf, 2, 3)]] bool FormStringPrintf(FormString& s, const char* format, ...);

// Comparing: below 0, 0 or above 0; 0 when either is null.

int CompareFormStringChars(const FormString& a, const FormString& b);
int CompareFormStringsNoCase(const FormString& a, const FormString& b);
int CompareFormStrings(const FormString& a, const FormString& b); // by kind, then by characters

// Searching and editing

int FindInFormString(const FormString& s, const FormString& pattern, int start); // index or -1
bool ReplaceInFormString(FormString& s, const FormString& find, const FormString& replacement);
// Replaces the characters first to last, both included. False for kinds that are no PDF text.
bool ReplaceFormStringRange(FormString& s, const FormString& replacement, int first, int last);
// -1 as count: all the rest. False when there is nothing to copy.
bool SubFormString(FormString& destination, const FormString& source, int start, int count);
void KeepFormStringChars(FormString& s, int count); // 0 keeps all
void TruncateFormStringUnits(FormString& s, int count);
void DropLeadingChars(FormString& s, int count);
void TrimFormString(FormString& s);
// The pieces between characters of `separators`. With maxPieces above 0 there are exactly that
// many, the last one holding all the rest.
std::vector<FormString> SplitFormString(
    const FormString& s, const FormString& separators, int maxPieces);

// Encodings

// Characters that a single-byte kind can't hold become bullets; the result is then false.
bool ConvertFormString(FormString& s, FormString::Kind kind);
std::int32_t KindToHostEncoding(FormString::Kind kind);
FormString::Kind HostEncodingToKind(std::int32_t encoding);
FormString::Kind GuessFormStringKind(const FormString& s);
FormString::Kind BestFormStringKind(const FormString& s, FormString::Kind wanted);

// Host texts and PDF objects

CAS::Text FormStringToText(const FormString& s);
FormString FormStringFromText(HostText text); // a null text gives an empty string
// Null and numbers, names and strings as their text; "<<dict>>", "[array]", the data of a stream.
void PrintCosObjToFormString(FormString& s, CosObj object);
