/*
 * Keeps the bytes of a FormString in a Record on the heap, which copies share and count. The
 * constructors settle the kind and take a language escape off the text; reading methods look at
 * the record or answer for null. Changes go through edit(), which first gives the string a record
 * of its own and forgets the hash. The record goes when its last holder releases it.
 */
#include "forms/util/strings/form_string.h"

#include "forms/util/strings/bounded_string.h"
#include "forms/util/strings/marked_string.h"
#include "forms/util/strings/unicode_text.h"
#include "pellumo/api/ascii.h"

#include <cstdint>
#include <string.h>
#include <string>
#include <utility>

struct FormString::Record {
    std::uint32_t holders = 1;
    Kind kind = pdfDocEncoding;
    std::uint32_t hash = 0; // 0 until it is asked for
    std::uint16_t language = 0;
    std::uint16_t country = 0;
    bool secret = false;
    std::string storage; // the bytes; behind those of UTF-16 the first half of the zero unit

    Record() = default;
    Record(std::string_view bytes, Kind kind)
        : kind(kind)
        , storage(bytes)
    {
        // The zero that std::string keeps behind its bytes is the second half of the unit.
        if (kind == utf16)
            storage += '\0';
    }
    // A copy starts with one holder, whatever the count of the other.
    Record(const Record& other)
        : kind(other.kind)
        , hash(other.hash)
        , language(other.language)
        , country(other.country)
        , storage(other.storage)
    {
    }
    std::size_t length() const { return storage.size() - (kind == utf16 ? 1 : 0); }
    ~Record()
    {
        if (secret)
            explicit_bzero(storage.data(), storage.capacity());
    }
};

namespace {

constexpr std::string_view mark = "\xFE\xFF";

std::uint16_t letterPairAt(std::string_view bytes, std::size_t offset)
{
    return offset + 2 <= bytes.size() && isASCIILetter(bytes[offset])
            && isASCIILetter(bytes[offset + 1])
        ? unitAt(&bytes[offset])
        : 0;
}

// Bob Jenkins's lookup2 of 1996.
std::uint32_t lookup2(std::string_view bytes)
{
    std::uint32_t a = 0x9E3779B9, b = 0x9E3779B9, c = 725005;
    const auto mix = [&] {
        a = (a - b - c) ^ (c >> 13);
        b = (b - c - a) ^ (a << 8);
        c = (c - a - b) ^ (b >> 13);
        a = (a - b - c) ^ (c >> 12);
        b = (b - c - a) ^ (a << 16);
        c = (c - a - b) ^ (b >> 5);
        a = (a - b - c) ^ (c >> 3);
        b = (b - c - a) ^ (a << 10);
        c = (c - a - b) ^ (b >> 15);
    };
    const auto addBytes = [](std::uint32_t& word, std::string_view part, int shift) {
        for (std::size_t i = 0; i < part.size(); ++i, shift += 8)
            word += static_cast<std::uint32_t>(static_cast<unsigned char>(part[i])) << shift;
    };
    std::string_view rest = bytes;
    for (; rest.size() >= 12; rest.remove_prefix(12)) {
        addBytes(a, rest.substr(0, 4), 0);
        addBytes(b, rest.substr(4, 4), 0);
        addBytes(c, rest.substr(8, 4), 0);
        mix();
    }
    c += static_cast<std::uint32_t>(bytes.size());
    addBytes(a, rest.substr(0, 4), 0);
    addBytes(b, rest.size() > 4 ? rest.substr(4, 4) : "", 0);
    // The low byte of c is left to the length, so the last bytes begin at bit 8. Of 23 bytes, 11
    // remain after one round: four for a, four for b and three for c.
    addBytes(c, rest.size() > 8 ? rest.substr(8) : "", 8);
    mix();
    return c;
}

}

// The bytes themselves tell how they end: miUCSStrlen_safe looks for a zero unit behind a mark and
// for a zero byte otherwise, whatever the kind says.
FormString::FormString(const char* bytes, Kind kind)
    : FormString(bytes ? std::string_view(bytes, miUCSStrlen_safe(bytes, SIZE_MAX))
                       : std::string_view(kind == utf16 ? mark : ""),
        kind)
{
}

FormString::FormString(std::string_view bytes, Kind kind)
{
    const bool marked = bytes.starts_with(mark);
    // Text given as UTF-16 without its mark is taken as PDFDocEncoding.
    if (kind == detect || (kind == utf16 && !marked))
        kind = marked ? utf16 : pdfDocEncoding;
    if (kind == utf16)
        bytes.remove_suffix(bytes.size() % 2);
    if (kind == utf16 && bytes.size() >= 6 && unitAt(&bytes[2]) == 0x1B)
        takeLanguage(bytes);
    else
        record_ = new Record(bytes, kind);
}

// The text begins with an escape character, letters for a language and perhaps for a country, and
// another escape character.
void FormString::takeLanguage(std::string_view bytes)
{
    // Starts behind the mark and the first escape. For FE FF 00 1B "enUS" 00 1B the offset goes
    // from 4 to 6, 8 and 10, where the text begins. A country is looked for only after a language,
    // and the closing escape may be absent.
    std::size_t text = 4;
    const std::uint16_t language = letterPairAt(bytes, text);
    text += language ? 2 : 0;
    const std::uint16_t country = language ? letterPairAt(bytes, text) : 0;
    text += country ? 2 : 0;
    if (text + 2 <= bytes.size() && unitAt(&bytes[text]) == 0x1B)
        text += 2;
    record_ = new Record(std::string(mark).append(bytes.substr(text)), utf16);
    setLocale(language, country);
}

FormString::FormString(const FormString& other)
    : record_(other.record_)
{
    if (record_)
        ++record_->holders;
}

FormString::FormString(FormString&& other) noexcept
    : record_(std::exchange(other.record_, nullptr))
{
}

FormString& FormString::operator=(const FormString& other)
{
    return *this = FormString(other);
}

FormString& FormString::operator=(FormString&& other) noexcept
{
    // The old record goes with `taken`; a string moved to itself gets its record back.
    FormString taken(std::move(other));
    std::swap(record_, taken.record_);
    return *this;
}

FormString::~FormString()
{
    release();
}

void FormString::release()
{
    if (record_ && --record_->holders == 0)
        delete record_;
    record_ = nullptr;
}

FormString::Record& FormString::edit()
{
    if (!record_) {
        record_ = new Record;
    } else if (record_->holders > 1) {
        // Copied before release(), which sets record_ to null. The old record lives on with its
        // other holders.
        auto* own = new Record(*record_);
        release();
        record_ = own;
    }
    record_->hash = 0;
    return *record_;
}

FormString::Kind FormString::kind() const
{
    return record_ ? record_->kind : uiEncoding;
}

std::string_view FormString::bytes() const
{
    return record_ ? std::string_view(record_->storage.data(), record_->length())
                   : std::string_view("");
}

const char* FormString::data() const
{
    return record_ ? record_->storage.data() : nullptr;
}

int FormString::length() const
{
    return static_cast<int>(bytes().size());
}

std::uint16_t FormString::language() const
{
    return record_ ? record_->language : 0;
}

std::uint16_t FormString::country() const
{
    return record_ ? record_->country : 0;
}

std::uint32_t FormString::hash() const
{
    if (!record_)
        return 0;
    if (record_->hash == 0)
        record_->hash = lookup2(bytes());
    // 0 stands for a hash not yet computed, and for null, so a result of 0 is replaced.
    if (record_->hash == 0)
        record_->hash = 725005;
    return record_->hash;
}

void FormString::setBytes(std::string_view bytes, Kind kind)
{
    Record changed(bytes, kind); // they may be this string's own
    Record& record = edit();
    record.kind = kind;
    record.storage.swap(changed.storage);
}

void FormString::appendBytes(std::string_view bytes)
{
    Record& record = edit();
    // Goes in before the extra zero of UTF-16. The bytes must be of the string's kind and without
    // a mark.
    record.storage.insert(record.length(), bytes);
}

void FormString::setLocale(std::uint16_t language, std::uint16_t country)
{
    Record& record = edit();
    record.language = language;
    record.country = country;
}

void FormString::wipe()
{
    // The flag sits in the shared record, so whichever holder lets go last overwrites the bytes.
    if (record_)
        record_->secret = true;
    release();
}
