/*
 * Reads a file of parameter sets with Expat and fills a collection of cabs. parse feeds the file
 * in chunks; Expat calls back through forward into startElement, endElement and characters, which
 * watch for the root element and pass what lies below it on to CParamSetParserV1. The root's
 * version and locale have to be known first, since they decide how the values are read. An error
 * in a handler is kept in error_, later events are then ignored, and parse throws it after the
 * last chunk.
 */
#include "forms/fields/kinds/barcode/paramsets/param_set_parser.h"

#include "forms/fields/kinds/barcode/paramsets/number_locale.h"
#include "forms/host/files/file.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/pelu_support.h"

#include <expat.h>

#include <algorithm>
#include <utility>

using Error = CParamSetParser::Error;

namespace {

constexpr std::string_view rootName = "barcodeParameterList";

std::string_view attribute(const char** attributes, std::string_view name, const char* absent = "")
{
    for (; *attributes; attributes += 2)
        if (attributes[0] == name)
            return attributes[1];
    return absent;
}

}

// Reads what stands below the root in version 1.0.
class CParamSetParserV1 {
public:
    CParamSetParserV1(CAS::Cab& result, NumberLocale locale)
        : locale_(std::move(locale))
        , result_(result)
    {
        result_.clear(true);
    }

    void startElement(std::string_view name, const char** attributes)
    {
        openElements_.emplace_back(name);
        text_.clear();
        if (name == "barcodeParameters")
            beginSet(attributes);
        else if (name == "parameter")
            beginParameter(attributes);
    }

    void endElement(std::string_view name)
    {
        if (openElements_.empty() || name != openElements_.back())
            throw Error{Error::malformed};
        if (name == "barcodeParameters")
            endSet();
        else if (name == "description")
            endDescription();
        openElements_.pop_back();
        text_.clear();
    }

    void characters(std::string_view data)
    {
        if (text_.size() + data.size() > CParamSetParser::maxFileSize) // by way of entities
            throw Error{Error::tooLarge};
        text_ += data;
    }

private:
    void beginSet(const char** attributes)
    {
        // A parameter or description met outside a set went into the cab that is replaced here, so
        // it doesn't reach this set.
        set_ = CAS::Cab::create();
        putText("Name", attribute(attributes, "name"));
        putText("Symbology", attribute(attributes, "symbology"));
    }

    void endSet()
    {
        if (nextIndex_ == CParamSetParser::maxSets)
            throw Error{Error::tooLarge};
        result_.putCab(nextIndex_++, std::exchange(set_, CAS::Cab::create()));
    }

    void endDescription() { putText("Description", text_.empty() ? " " : trim(text_)); }

    void beginParameter(const char** attributes)
    {
        const std::string name{attribute(attributes, "name")};
        const std::string_view value = attribute(attributes, "value");
        if (!isValidName(name))
            throw Error{Error::malformed};
        // Three of these keys come from the set's own attributes and its description. Skipping
        // them keeps a parameter from overwriting those, or from marking the set as built-in.
        if (IsNeverAParameter(name))
            return;
        // Integers are tried first, because parseReal would accept 12 as well. In "C" 12.0 fails
        // as an integer and becomes a real, and so does 3000000000, which doesn't fit 32 bits.
        // What is neither a number nor true or false stays text, and an absent value becomes empty
        // text.
        if (const auto integer = locale_.parseInteger(value))
            set_.putInt(name, *integer);
        else if (const auto real = locale_.parseReal(value))
            set_.putDouble(name, *real);
        else if (const auto truth = locale_.parseBoolean(value))
            set_.putBool(name, *truth);
        else
            putText(name, value);
    }

    void putText(const CAS::CabKey& key, std::string_view utf8)
    {
        CAS::Text text = CAS::Text::fromUTF8(utf8);
        set_.putTextAdopt(key, std::move(text));
    }

    static std::string_view trim(std::string_view text)
    {
        constexpr std::string_view space = " \t\r\n";
        // If there is nothing but white space, find_last_not_of gives npos, adding 1 wraps it to
        // 0, and the result is empty.
        text = text.substr(0, text.find_last_not_of(space) + 1);
        return text.substr(std::min(text.find_first_not_of(space), text.size()));
    }

    static bool isValidName(std::string_view name)
    {
        // Spaces may stand within a name but not at its ends. The range is checked before isalnum,
        // which depends on the C locale and could accept bytes from 0x80 on.
        return !name.empty() && name.front() != ' ' && name.back() != ' '
            && std::ranges::all_of(name, [](unsigned char c) {
                   return c < 0x80 && (std::isalnum(c) || c == '_' || c == ' ');
               });
    }

    NumberLocale locale_;
    CAS::Cab& result_;
    std::int32_t nextIndex_ = 0;
    std::vector<std::string> openElements_;
    CAS::Cab set_ = CAS::Cab::create();
    std::string text_; // since the last tag
};

bool IsNeverAParameter(std::string_view key)
{
    return key == "Name" || key == "Symbology" || key == "Description" || key == "PMA_Reserved";
}

CParamSetParser::CParamSetParser(CAS::Cab& result)
    : result_(result)
{
}

// Defined here, where CParamSetParserV1 is a complete type, because the unique pointer in sets_
// needs that to delete it.
CParamSetParser::~CParamSetParser() = default;

// Nothing may be thrown through Expat. The first error counts.
template <auto handler, class... Arguments>
void CParamSetParser::forward(void* parser, Arguments... arguments)
{
    auto& self = *static_cast<CParamSetParser*>(parser);
    // Expat goes on calling after an error, so what follows it is dropped here.
    if (self.error_)
        return;
    try {
        if (tryHost([&] { (self.*handler)(arguments...); }))
            self.error_ = Error::unreadable;
    } catch (const Error& error) {
        self.error_ = error.code;
    } catch (...) {
        self.error_ = Error::unreadable;
    }
}

void CParamSetParser::parse(const CAS::Path& path)
{
    const std::unique_ptr<XML_ParserStruct, void (*)(XML_Parser)> expat{
        XML_ParserCreate(nullptr), XML_ParserFree};
    if (!expat)
        throw Error{Error::unreadable};
    XML_SetUserData(expat.get(), this);
    XML_SetElementHandler(expat.get(), forward<&CParamSetParser::startElement>,
        forward<&CParamSetParser::endElement>);
    XML_SetCharacterDataHandler(expat.get(), forward<&CParamSetParser::characters>);

    CAS::File file;
    file.open(path, fileOpenRead);
    if (file.size() > maxFileSize)
        throw Error{Error::tooLarge};
    char chunk[4096];
    for (bool isLast = false; !isLast;) {
        const std::uint32_t count = file.read(chunk, sizeof chunk);
        // A short read marks the end. A file of exactly 8192 bytes needs a third read, which gives
        // 0 bytes and ends the parse.
        isLast = count < sizeof chunk;
        if (XML_Parse(expat.get(), chunk, static_cast<int>(count), isLast) != XML_STATUS_OK)
            throw Error{Error::malformed};
    }
    if (error_)
        throw Error{error_};
}

void CParamSetParser::startElement(const char* name, const char** attributes)
{
    // Counts elements outside the root too. Entities can make many elements out of a small file,
    // so the limit on the file's size isn't enough.
    if (++elements_ > maxElements)
        throw Error{Error::tooLarge};
    if (name == rootName)
        beginSets(attribute(attributes, "version", "1.0"), attribute(attributes, "locale"));
    else if (sets_)
        sets_->startElement(name, attributes);
}

void CParamSetParser::endElement(const char* name)
{
    if (name == rootName)
        sets_.reset();
    else if (sets_)
        sets_->endElement(name);
}

void CParamSetParser::characters(const char* data, int length)
{
    if (sets_)
        sets_->characters({data, static_cast<std::size_t>(length)});
}

void CParamSetParser::beginSets(std::string_view version, std::string_view localeName)
{
    if (version != "1.0")
        throw Error{Error::unknownVersion};
    // An absent locale arrives here as the empty name, which means "C"; an absent version has
    // already become 1.0 in startElement.
    std::optional<NumberLocale> locale = NumberLocale::named(localeName);
    if (!locale)
        throw Error{Error::unknownLocale};
    sets_ = std::make_unique<CParamSetParserV1>(result_, std::move(*locale));
}
