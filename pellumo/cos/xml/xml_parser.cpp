/*
 * Turns XML into the objects of a document, with Expat calling back for each tag and run of text.
 * A stack holds the open elements: a container gets its node at the start tag, so that its
 * children can be put into it, and goes into its own holder at the end tag. An identifier gets its
 * object number when it is first met, in a reference or a definition, counting on from the
 * document's table. The nodes wait beside that table until the XML has been read to its end, and
 * commit then moves them in, so a refused XML adds no objects.
 */
#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/document.h"
#include "pellumo/cos/lexer.h"
#include "pellumo/cos/numbers.h"
#include "pellumo/cos/objects.h"
#include "pellumo/cos/xml/cos_xml.h"
#include "pellumo/text/encodings.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <exception>
#include <expat.h>
#include <limits>
#include <optional>
#include <unordered_map>

namespace pellumo::cos {
namespace {

// Atoms are few, and are never given back.
constexpr std::size_t maxNewNames = 16'000;

[[noreturn]] void refuse(const char* what)
{
    raiseError(errBadParameter, what);
}

class Attributes {
public:
    explicit Attributes(const char** pairs)
        : pairs_{pairs}
    {
    }

    const char* find(std::string_view name) const // null when it is missing
    {
        // Expat gives names and values in turn, with a null after the last pair.
        for (const char** pair = pairs_; *pair; pair += 2) {
            if (pair[0] == name)
                return pair[1];
        }
        return nullptr;
    }
    // A missing attribute and an empty one look the same here. Where the difference counts, as for
    // REF and DEFINE, find is used instead.
    std::string_view operator[](std::string_view name) const
    {
        const char* value = find(name);
        return value ? value : "";
    }

private:
    const char** pairs_;
};

// Takes the one-byte encoding where it loses nothing, and UTF-16BE behind its mark otherwise. Text
// whose encoded bytes happen to begin like one of the two marks goes to UTF-16BE as well, or it
// would later be read as Unicode: "þÿ" would become FE FF.
std::string pdfText(std::string_view utf8)
{
    const std::u16string units = decodeUnicode(utf8, 2);
    EncodedText encoded = encodeText(units, pdfDocEncoding);
    if (encoded.lossy || encoded.bytes.starts_with("\xFE\xFF")
        || encoded.bytes.starts_with("\xEF\xBB\xBF"))
        return "\xFE\xFF" + encodeUnicode(units, 0);
    return std::move(encoded.bytes);
}

// 0 for what is no number. Exponents are taken, as far as a PDF file can hold the result.
Number numberOf(std::string_view text)
{
    // Blanks and plus signs in front are dropped and the rest ends at the next space, so " 2.50 "
    // is read as "2.50". The min covers text that is blank throughout, where the search finds
    // nothing.
    text.remove_prefix(std::min(text.find_first_not_of(" +"), text.size()));
    text = text.substr(0, text.find(' '));
    Number number;
    if (!parseNumber(text, number)) {
        double real = 0;
        std::from_chars(text.data(), text.data() + text.size(), real);
        // Text that from_chars can't read leaves the 0 in place, so "abc" becomes the real 0.0,
        // even in an INT.
        number = std::isnan(real) ? 0 : real;
    }
    constexpr double largest = std::numeric_limits<float>::max();
    // Infinity ends up at the limit too, and so does 1e300.
    if (const auto real = std::get_if<double>(&number))
        *real = std::clamp(*real, -largest, largest);
    return number;
}

// Serves for one parse: the stack, the numbers and the count of new names are not reset.
class XMLParser {
public:
    explicit XMLParser(CosDocRecord& document)
        : document_{document}
        , root_{getDocRoot(&document)}
    {
    }

    void parse(const std::function<std::string_view()>& read);

private:
    // What is skipped takes its children with it, for a skipped holder gives them no kind of their
    // own.
    enum class Kind { skipped, pdf, catalog, info, object, string, data };
    // An element from its start tag to its end tag. The value has no node when it is a reference
    // or a small scalar, and then no child is taken into it.
    struct Open {
        Kind kind = Kind::skipped;
        Value value;
        Atom key = Atom::none;
        std::optional<std::string> identifier; // that it defines
        bool isHex = false;
        bool isDecoded = false; // the data of a stream
    };

    // Runs a handler's work and keeps what it throws for parse to raise again. Expat may still
    // make some calls after it has been stopped, so nothing more is done once an error is held.
    template <class Step> static void guard(void* self, Step step);
    void start(std::string_view tag, const Attributes& attributes);
    void startObject(Open& element, std::string_view tag, const Attributes& attributes);
    void end();
    void endStream(const Open& element);
    Value define(const Open& element);
    void store(Value value, Atom key);
    Value numberValue(std::string_view text);
    Atom nameOf(const Attributes& attributes, const std::string& attribute);
    std::uint32_t numberFor(const std::string& identifier);
    void commit();

    CosDocRecord& document_;
    const CosObj root_;
    XML_Parser expat_ = nullptr;
    std::exception_ptr error_; // none may pass through Expat
    std::vector<Open> open_;
    // One buffer is enough: STRING and DATA take no children that gather text, so no two of them
    // fill it at once.
    std::string text_;
    std::size_t newNames_ = 0;

    // The document gets these when all is read. The objects follow its own; null for one that is
    // not defined.
    std::vector<CosObj> objects_;
    // From the identifiers in the XML to object numbers. That of the catalog leads to the
    // document's root.
    std::unordered_map<std::string, std::uint32_t> numbers_;
    CosObj catalog_ = nullptr;
    Value info_;
};

template <class Step> void XMLParser::guard(void* self, Step step)
{
    auto& parser = *static_cast<XMLParser*>(self);
    try {
        if (!parser.error_)
            step(parser);
    } catch (...) {
        parser.error_ = std::current_exception();
        XML_StopParser(parser.expat_, XML_FALSE);
    }
}

void XMLParser::parse(const std::function<std::string_view()>& read)
{
    const std::unique_ptr<XML_ParserStruct, void (*)(XML_Parser)> expat{
        XML_ParserCreate(nullptr), XML_ParserFree};
    if (!(expat_ = expat.get()))
        raiseError(errOutOfMemory);
    XML_SetUserData(expat_, this);
    XML_SetElementHandler(
        expat_,
        [](void* self, const char* tag, const char** attributes) {
            guard(self, [&](XMLParser& parser) { parser.start(tag, Attributes{attributes}); });
        },
        [](void* self, const char*) { guard(self, [](XMLParser& parser) { parser.end(); }); });
    XML_SetCharacterDataHandler(expat_, [](void* self, const char* text, int length) {
        guard(self, [&](XMLParser& parser) {
            // Text comes in pieces of any length, so it is gathered here and decoded at the end
            // tag. The stack isn't empty, as Expat reports text only inside the outermost element.
            if (const Kind kind = parser.open_.back().kind;
                kind == Kind::string || kind == Kind::data)
                parser.text_.append(text, static_cast<std::size_t>(length));
        });
    });
    for (bool isLast = false; !isLast;) {
        const std::string_view block = read();
        isLast = block.empty();
        // The last call has no bytes but tells Expat that the XML is over, which is when elements
        // still open become an error.
        const auto status = XML_Parse(expat_, block.data(), static_cast<int>(block.size()), isLast);
        // This goes before the status: a stopped parser reports a failure too, and that would hide
        // the error which stopped it.
        if (error_)
            std::rethrow_exception(error_);
        if (status != XML_STATUS_OK)
            refuse(XML_ErrorString(XML_GetErrorCode(expat_)));
    }
    commit();
}

// The holder decides what a tag may be. Whatever fits nowhere is still pushed, as skipped, because
// end takes one element off the stack for each end tag.
void XMLParser::start(std::string_view tag, const Attributes& attributes)
{
    if (open_.size() == maxXMLDepth)
        refuse("the XML is nested too deep");
    Open element;
    const Kind holder = open_.empty() ? Kind::skipped : open_.back().kind;
    // Null for a DICT that is only a REF, so anything written inside such an element is ignored.
    const CosObj node = holder == Kind::object ? open_.back().value.node() : nullptr;
    if (open_.empty() && tag == "PDF") {
        element.kind = Kind::pdf;
    } else if (holder == Kind::pdf && (tag == "CATALOG" || tag == "INFO")) {
        // DATA has to be tried before the general case, since a stream's dictionary would
        // otherwise take it for an entry.
        element.kind = tag == "INFO" ? Kind::info : Kind::catalog;
    } else if (node && streamOf(node) && tag == "DATA") {
        element.kind = Kind::data;
        // Kept with the stream until its end tag, because Filter may come after the data.
        open_.back().isDecoded = attributes["MODE"] == "FILTERED";
    } else if (holder == Kind::catalog || holder == Kind::info
        || (node && (arrayOf(node) || dictionaryOf(node)))) {
        startObject(element, tag, attributes);
    }
    element.isHex = attributes["ENCODING"] == "HEX";
    // The first DICT with a node is the catalog. Its identifier is tied to the root now and not at
    // the end tag, so that objects inside it can refer to it.
    if (holder == Kind::catalog && !catalog_ && tag == "DICT" && element.value.node()) {
        catalog_ = element.value.node();
        numbers_[element.identifier.value_or("")] = root_->number;
    }
    open_.push_back(std::move(element));
}

void XMLParser::startObject(Open& element, std::string_view tag, const Attributes& attributes)
{
    const auto make = [&](Content content) {
        return Value{document_.makeNode(std::move(content), document_.revision)};
    };
    element.kind = Kind::object;
    element.key = nameOf(attributes, "KEY");
    // REF goes before DEFINE. An empty REF leaves the value null, and any other reserves a number
    // even if the definition comes later or not at all.
    if (const char* identifier = attributes.find("REF")) {
        if (*identifier)
            element.value = Value::reference(numberFor(identifier), 0);
        return;
    }
    // A stream can only be an indirect object in PDF, so one without DEFINE gets an empty
    // identifier, which stands for a new number.
    if (const char* identifier = attributes.find("DEFINE"); identifier || tag == "STREAM")
        element.identifier = identifier ? identifier : "";

    if (tag == "DICT") {
        element.value = make(Dictionary{});
    } else if (tag == "ARRAY") {
        element.value = make(Array{});
    } else if (tag == "STREAM") {
        element.value = make(std::make_unique<Stream>());
    } else if (tag == "STRING") {
        element.kind = Kind::string;
        // The content is put in at the end tag, when all of the text has come.
        element.value = make(std::string{});
    } else if (tag == "NAME") {
        const Atom name = nameOf(attributes, "VAL");
        element.value = Value::name(document_.serial, name == Atom::none ? ""_atom : name);
    } else if (tag == "INT" || tag == "FIXED") {
        element.value = numberValue(attributes["VAL"]);
    } else if (tag == "BOOL") {
        element.value = Value::boolean(document_.serial, attributes["VAL"] == "true");
    } else if (tag != "NULL") {
        element.kind = Kind::skipped;
    }
}

void XMLParser::end()
{
    // The element leaves the stack first, so that the back of the stack is its holder from here
    // on.
    const Open element = std::move(open_.back());
    open_.pop_back();
    if (element.kind == Kind::data) {
        streamOf(open_.back().value.node())->bytes = element.isHex ? decodeHexString(text_) : text_;
        text_.clear();
    } else if (element.kind == Kind::string) {
        element.value.node()->content = element.isHex ? decodeHexString(text_) : pdfText(text_);
        element.value.node()->isHex = element.isHex;
        text_.clear();
    }
    // The catalog is stored nowhere: commit moves its content into the root.
    const CosObj node = element.value.node();
    if ((element.kind != Kind::object && element.kind != Kind::string)
        || (node && node == catalog_))
        return;
    if (node && streamOf(node))
        endStream(element);
    store(define(element), element.key);
}

void XMLParser::endStream(const Open& element)
{
    Stream& stream = *streamOf(element.value.node());
    // Such data is stored as it stands, so a filter that stayed in the dictionary would be applied
    // to bytes that were never encoded.
    if (element.isDecoded) {
        stream.dictionary.remove("Filter"_atom);
        stream.dictionary.remove("DecodeParms"_atom);
    }
    // The length is taken from the bytes that were read, whatever the XML says: two bytes under a
    // Length of 99 get 2.
    stream.dictionary.put("Length"_atom, numberValue(std::to_string(stream.bytes.size())));
}

// What stands for the object in its container. Of two definitions, references mean the first that
// ends.
Value XMLParser::define(const Open& element)
{
    // Without an identifier the object stays direct. A null defines nothing, so a later definition
    // may still take the identifier.
    if (!element.identifier || element.value.isNull())
        return element.value;
    const std::size_t first = document_.objects.size();
    std::uint32_t number = numberFor(*element.identifier);
    // A number below first is that of the root, and a filled place is an earlier definition. In
    // both cases this object gets a new number and the references keep what they have.
    if (number < first || objects_[number - first])
        number = numberFor("");
    // A small scalar has no node of its own, but needs one to stand in the table.
    objects_[number - first] = element.value.node()
        ? element.value.node()
        : document_.makeNode(element.value, document_.revision);
    return Value::reference(number, 0);
}

void XMLParser::store(Value value, Atom key)
{
    const Open& holder = open_.back();
    // Of several values in INFO the last one stays. Further values directly in CATALOG fall
    // through and are dropped.
    if (holder.kind == Kind::info)
        info_ = value;
    if (holder.kind != Kind::object)
        return;
    if (Array* items = arrayOf(holder.value.node()))
        items->push_back(value);
    else if (key != Atom::none && !value.isNull())
        dictionaryOf(holder.value.node())->put(key, value);
}

Value XMLParser::numberValue(std::string_view text)
{
    const Number number = numberOf(text);
    // Decimals and integers of 32 bits fit into the value itself, while larger integers and other
    // reals need a node. So 2147483647 is held directly and 2147483648 is not.
    if (const auto decimal = std::get_if<Decimal>(&number))
        return Value::decimal(document_.serial, decimal->digits, decimal->places);
    const auto integer = std::get_if<std::int64_t>(&number);
    if (!integer)
        return Value{document_.makeNode(std::get<double>(number), document_.revision)};
    return *integer == static_cast<std::int32_t>(*integer)
        ? Value::integer(document_.serial, static_cast<std::int32_t>(*integer))
        : Value{document_.makeNode(*integer, document_.revision)};
}

// None when the attribute is missing.
Atom XMLParser::nameOf(const Attributes& attributes, const std::string& attribute)
{
    const char* text = attributes.find(attribute);
    if (!text)
        return Atom::none;
    // The bytes in HEX win over the readable form, which may be only an approximation. The name
    // ends at the first zero byte.
    const char* digits = attributes.find(attribute + "HEX");
    const std::string name = digits ? decodeHexString(digits).c_str() : text;
    // Names already known as atoms cost nothing, so only those that this XML adds are counted.
    if (findAtom(name) == Atom::none && ++newNames_ > maxNewNames)
        refuse("the XML has too many different names");
    return internAtom(name);
}

// A new one for each empty identifier.
std::uint32_t XMLParser::numberFor(const std::string& identifier)
{
    const auto next = static_cast<std::uint32_t>(document_.objects.size() + objects_.size());
    const std::uint32_t number
        = identifier.empty() ? next : numbers_.emplace(identifier, next).first->second;
    // Known identifiers have numbers below next, so equality means a new one, and its place has to
    // be added at once to keep the count right. With 2 objects in the document and 3 places here,
    // next is 5.
    if (number == next)
        objects_.push_back(nullptr);
    return number;
}

void XMLParser::commit()
{
    // The last chance to refuse, before the document is changed.
    if (!catalog_ || !isIndirect(root_))
        refuse("the XML holds no catalog");
    // Places are filled strictly in order, as the numbers were given out by position. A number
    // that was referred to but never defined gets an empty entry, or all later objects would slip
    // down by one.
    for (const CosObj node : objects_) {
        if (node)
            document_.makeIndirect(node);
        else
            document_.objects.emplace_back();
    }
    // The root object stays and only its content is replaced, so references by its number go on
    // working.
    root_->content = std::move(catalog_->content);
    if (!info_.isNull())
        dictionaryOf(document_.trailer)->put("Info"_atom, info_);
    document_.isDirty = true;
}

}

void parseXML(const std::function<std::string_view()>& read, CosDoc document)
{
    XMLParser{*document}.parse(read);
}

}
