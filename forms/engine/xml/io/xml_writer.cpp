/*
 * Turns a document or one subtree into XML text in the stream's character set. Each save goes
 * through one writer, which walks the tree without recursion, collects its output in a buffer and
 * hands that to the stream when it is full or flushed, so a save has to end with a flush. The
 * elements still open and the namespace bindings in force stand in two lists that grow and shrink
 * together. They decide the indentation, which declarations are left out as repetitions and which
 * have to be added. Text is checked for valid UTF-8 first, then escaped, then fitted to a
 * character set that lacks characters.
 */
#include "forms/engine/xml/io/xml_writer.h"

#include "forms/engine/base/char_sets.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/package/utf8_text.h"

#include <unicode/utf8.h>

#include <algorithm>
#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace {

using Format = xqXMLSaveOptions::Format;

// The cast is unchecked, so the caller must know from the node's type that it carries character
// data.
const xqCharacterDataImpl& dataOf(const xqNodeImpl& node)
{
    return static_cast<const xqCharacterDataImpl&>(node);
}

// The bytes that need no escape where they stand. What XML may not allow starts with 0xED or 0xEF.
template <XMLTextContext context>
constexpr auto plainBytes = [] {
    std::array<bool, 256> plain{};
    // Control characters stay false and take the slow way through EscapeXMLText, and so does
    // everything from 0xED up, even where it turns out to be allowed.
    for (std::size_t byte = 0x20; byte < 0xED; ++byte)
        plain[byte] = byte != '&' && byte != '<';
    const bool isContent = context == XMLTextContext::content;
    // In an attribute a parser turns a bare line break or tab into a blank, so there they count as
    // needing an escape. A carriage return is plain nowhere, because parsers normalize it in
    // content too.
    plain['\n'] = plain['\t'] = isContent;
    // Content must not contain "]]>", so there ">" goes the slow way.
    plain['>'] = !isContent;
    plain['"'] = context != XMLTextContext::quotedAttribute;
    plain['\''] = context != XMLTextContext::apostropheAttribute;
    return plain;
}();

bool isPlain(std::string_view text, XMLTextContext context)
{
    const auto& plain = context == XMLTextContext::content ? plainBytes<XMLTextContext::content>
        : context == XMLTextContext::quotedAttribute
        ? plainBytes<XMLTextContext::quotedAttribute>
        : plainBytes<XMLTextContext::apostropheAttribute>;
    return std::ranges::all_of(text, [&](char c) { return plain[static_cast<unsigned char>(c)]; });
}

bool isSound(std::string_view text)
{
    // One byte of 0x80 or more leaves the top bit set in the result. Without it the text is ASCII,
    // which is valid UTF-8, and the full check is saved.
    unsigned char bits = 0; // of all bytes at once, as the machine can
    for (const char c : text)
        bits |= static_cast<unsigned char>(c);
    return bits < 0x80 || pkg::isUTF8(text);
}

// What keeps a text from being UTF-8 becomes U+FFFD: with it in the file no program would read any
// of the rest.
std::string repaired(std::string_view text)
{
    std::string result;
    const auto length = static_cast<std::int32_t>(text.size());
    for (std::int32_t i = 0; i < length;) {
        const std::int32_t start = i;
        UChar32 character = 0;
        // Moves i past one character, or past the ill-formed bytes, for which it gives a negative
        // value. So "a", 0xFF, "b" becomes "a", U+FFFD, "b".
        U8_NEXT(text.data(), i, length, character);
        result += character < 0 ? "\uFFFD" : text.substr(start, i - start);
    }
    return result;
}

// Solid text is what indentation must not touch: blanks next to it would become part of it.
bool isSolidText(const xqNodeImpl* node)
{
    return node && node->isText() && !node->isWhitespaceText();
}

// Text on its way to the stream. A file consists of very many very short pieces.
class TextBuffer {
public:
    explicit TextBuffer(xqStreamFile& stream)
        : stream_(stream)
    {
    }

    TextBuffer& append(std::string_view text)
    {
        // With 65000 bytes waiting, 536 are free, so a piece of 1000 first sends off the old ones
        // and then starts at the front. Flushing before a direct write keeps the pieces in order.
        if (text.size() > capacity - size_) {
            flush();
            if (text.size() > capacity) {
                stream_.writeText(text);
                return *this;
            }
        }
        text.copy(bytes_.get() + size_, text.size());
        size_ += text.size();
        return *this;
    }
    // The size is back at 0 before the stream gets the bytes, so a write that throws doesn't leave
    // them to be written a second time. No destructor does this: whoever appends must flush at the
    // end.
    void flush() { stream_.writeText({bytes_.get(), std::exchange(size_, 0)}); }

private:
    static constexpr std::size_t capacity = 64 * 1024;

    xqStreamFile& stream_;
    std::unique_ptr<char[]> bytes_ = std::make_unique_for_overwrite<char[]>(capacity);
    std::size_t size_ = 0;
};

// Writes one subtree. Deep trees are no problem: what is open stands in a list.
class XMLWriter {
public:
    XMLWriter(xqStreamFile& stream, const xqXMLSaveOptions& options)
        : stream_(stream)
        , buffer_(stream)
        , options_(options)
        , escapesPlainly_(options.escapes.references.isEmpty() && options.escapes.kept.isEmpty()
              && !options.escapes.low && !options.escapes.high)
    {
        // The UTF encodings can show every character, and without a converter nothing is checked
        // either. Only for the others does smallSet_ point to the converter, which must outlive
        // the writer.
        const xqCharConverter* converter = stream.getCharConverter();
        if (converter && !converter->isUTF8() && !converter->isUTF16() && !converter->isUTF32())
            smallSet_ = converter;
    }

    void writeTree(const xqNodeImpl& root);
    void writeDeclaration();
    void flush() { buffer_.flush(); }

private:
    struct Open {
        // Has at least one child to write once its start tag is complete, for startElement takes
        // childless ones off again at once.
        const xqElementImpl* element;
        // The format for what stands inside, and for the line breaks in its own tags. It is handed
        // down to the elements below through format().
        Format childFormat;
        std::size_t bindings; // how many there were outside
    };
    struct Binding {
        xqAtom prefix;
        xqAtom namespaceURI;
    };

    bool isSkipped(const xqNodeImpl& node) const;
    bool hasContent(const xqElementImpl& element) const;
    // True when its children are to be written.
    bool writeNode(const xqNodeImpl& node);
    bool startElement(const xqElementImpl& element);
    void endElement();
    void writeAttribute(const xqAttrImpl& attribute, const XMLName& name);
    const XMLName& nameToWrite(const xqElementImpl& element, const xqAttrImpl& attribute) const;
    void declareIfNeeded(const xqElementImpl& element, const XMLName& name);
    const Binding* findBinding(xqAtom prefix) const;
    void writeText(const xqCharacterDataImpl& text);
    void writeCDATA(std::string_view data);
    void writeApart(std::string_view data, char first, char second);
    void breakLine(const xqNodeImpl& node, bool looksBack);
    void indent(std::size_t level)
    {
        constexpr std::size_t deepest = 100; // else the blanks grow with the square of the depth
        put("\n").append(std::string(std::min(level, deepest) * options_.indentation, ' '));
    }
    void escape(std::string_view text, XMLTextContext context);
    void putWithReferences(const xqString& text, bool isCDATA = false);

    Format format() const { return open_.empty() ? options_.format : open_.back().childFormat; }
    std::size_t level() const { return open_.size(); }
    TextBuffer& put(std::string_view text) { return buffer_.append(text); }

    xqStreamFile& stream_;
    TextBuffer buffer_;
    // Only a reference, so the options must live as long as the writer.
    const xqXMLSaveOptions& options_;
    // True without any additional escapes asked for. Only then does the table of plain bytes tell
    // the whole truth about a text.
    const bool escapesPlainly_;
    const xqCharConverter* smallSet_ = nullptr; // one that lacks characters
    std::vector<Open> open_;
    std::vector<Binding> bindings_; // the innermost last
    std::vector<const xqAttrImpl*> attributes_; // of the element whose tag is being written
    std::vector<const XMLName*> names_; // under which those are written
};

void XMLWriter::writeDeclaration()
{
    // Without a converter the declaration names UTF-8. The line break after it is why breakLine
    // puts none before the first node.
    if (!options_.hasDeclaration)
        return;
    const xqCharConverter* converter = stream_.getCharConverter();
    put("<?xml version=\"1.0\" encoding=\"")
        .append((converter ? *converter : GetUTF8Converter()).getCharsetName());
    put("\"?>");
    if (options_.format != Format::compact || options_.breaksBetweenTopLevel)
        put("\n");
}

bool XMLWriter::isSkipped(const xqNodeImpl& node) const
{
    // Marked and excluded nodes are left out unless writesMarked is set. With writesKept alone,
    // those with the keep mark are still written.
    return (node.isMarked() || node.isExcluded()) && !options_.writesMarked
        && !(node.isKeepMark() && options_.writesKept);
}

bool XMLWriter::hasContent(const xqElementImpl& element) const
{
    for (const xqNodeImpl* child = element.getFirstChild(); child;
         child = child->getNextSibling()) {
        // Children that would leave no trace don't count, so an element that has only these is
        // closed like an empty one.
        const bool isEmptyText
            = child->getNodeType() == XMLNodeType::text && dataOf(*child).getDataLength() == 0;
        if (!isSkipped(*child) && !isEmptyText)
            return true;
    }
    return false;
}

void XMLWriter::writeTree(const xqNodeImpl& root)
{
    const xqNodeImpl* node = &root;
    while (true) {
        // True means that a start tag was written and at least one child exists, so going down
        // can't give null. Skipped nodes give false, and with them their whole subtree is passed
        // over.
        if (writeNode(*node)) {
            node = node->getFirstChild();
            continue;
        }
        // Closes every element whose last child is done. The node is read from the list before
        // endElement takes it off. For a root without content the list is empty at once, so the
        // root's siblings are never written.
        while (!open_.empty() && !node->getNextSibling()) {
            node = open_.back().element;
            endElement();
        }
        if (open_.empty())
            return;
        node = node->getNextSibling();
    }
}

bool XMLWriter::writeNode(const xqNodeImpl& node)
{
    if (isSkipped(node))
        return false;
    switch (node.getNodeType()) {
    case XMLNodeType::element:
        return startElement(static_cast<const xqElementImpl&>(node));
    case XMLNodeType::attribute:
        writeAttribute(
            static_cast<const xqAttrImpl&>(node), *static_cast<const xqAttrImpl&>(node).getName());
        break;
    case XMLNodeType::text:
        writeText(dataOf(node));
        break;
    case XMLNodeType::cdataSection:
        writeCDATA(dataOf(node).getData());
        break;
    case XMLNodeType::comment:
        breakLine(node, false);
        put("<!--");
        writeApart(dataOf(node).getData(), '-', '-');
        // A comment must not end in "--->", so a blank goes before the end when its text ends with
        // a hyphen.
        put(dataOf(node).getData().view().ends_with('-') ? " -->" : "-->");
        break;
    case XMLNodeType::processingInstruction:
        breakLine(node, false);
        put("<?").append(node.getNodeName().view());
        if (const xqString data = node.getNodeValue(); !data.isEmpty()) {
            put(" ");
            writeApart(data, '?', '>');
        }
        put("?>");
        break;
    default:
        break;
    }
    return false;
}

void XMLWriter::breakLine(const xqNodeImpl& node, bool looksBack)
{
    const xqNodeImpl* previous = node.getPreviousSibling();
    // Nothing precedes the very first node but perhaps the declaration, which brings its own line
    // break.
    if (level() == 0 && !previous)
        return;
    if (format() == Format::indented) {
        // An element right after solid text stays on its line, because a break there would change
        // the text. Comments and instructions pass false and get their own line in any case.
        if (!looksBack || !isSolidText(previous))
            indent(level());
    } else if (level() == 0
        && (options_.breaksBetweenTopLevel || format() == Format::breaksInTags)) {
        // With breaksInTags the breaks inside elements stand within the tags, where they add no
        // text. Only between top-level nodes is there one outside.
        put("\n");
    }
}

bool XMLWriter::startElement(const xqElementImpl& element)
{
    breakLine(element, true);
    put("<").append(element.getNodeName().view());
    // Comes after the line break, which belongs to the outer level, and before the attributes,
    // which expect level() to count this element. The number of bindings is taken before the tag
    // adds any.
    open_.push_back({&element, format(), bindings_.size()});

    attributes_.clear();
    for (const xqAttr& attribute : element.getAttributes())
        attributes_.push_back(attribute.get());
    if (options_.sortsNamespaces) {
        const auto others = std::stable_partition(attributes_.begin(), attributes_.end(),
            [](const xqAttrImpl* attribute) { return attribute->isNamespaceDeclaration(); });
        // "xmlns" comes before every "xmlns:...".
        std::sort(attributes_.begin(), others, [](const xqAttrImpl* a, const xqAttrImpl* b) {
            return a->getNodeName().view() < b->getNodeName().view();
        });
    }
    names_.clear();
    for (const xqAttrImpl* attribute : attributes_) {
        // Names are settled for all attributes before the first is written, since each choice
        // depends on the earlier ones. names_ and attributes_ run in step, index by index.
        names_.push_back(&nameToWrite(element, *attribute));
        declareIfNeeded(element, *names_.back());
    }
    for (std::size_t i = 0; i < attributes_.size(); ++i) {
        if (!isSkipped(*attributes_[i]))
            writeAttribute(*attributes_[i], *names_[i]);
    }
    // By now the element's own declarations are written and bound, so one is added here only if
    // the name still lacks it.
    declareIfNeeded(element, *element.getName());

    // Stands before the closing bracket, so "a" with an empty "b" comes out as "<a", break, "><b",
    // break, "/></a", break, ">".
    if (format() == Format::breaksInTags)
        put("\n");
    if (!hasContent(element)) {
        if (options_.closesEmptyElements) {
            put("></").append(element.getNodeName().view());
            put(format() == Format::breaksInTags ? "\n>" : ">");
        } else {
            put("/>");
        }
        // writeTree calls endElement only for elements with content, so an empty one has to clean
        // up here itself.
        bindings_.resize(open_.back().bindings);
        open_.pop_back();
        return false;
    }
    put(">");
    // Only now, as the start tag still follows the outer format. Everything below inherits the
    // compact one.
    if (element.keepsLayout() && format() == Format::indented)
        open_.back().childFormat = Format::compact;
    return true;
}

void XMLWriter::endElement()
{
    const xqElementImpl& element = *open_.back().element;
    const Format childFormat = open_.back().childFormat;
    bindings_.resize(open_.back().bindings);
    open_.pop_back();
    // The end tag gets its own line only where the start tag could have one and the last child is
    // an element, or white space after other children. "<a>text</a>" stays together, or the text
    // would grow by the blanks.
    if (childFormat == Format::indented && !isSolidText(element.getPreviousSibling())) {
        // Never null, for only elements with content are in the list.
        const xqNodeImpl* last = element.getLastChild();
        if (last->isElement() || (last->isWhitespaceText() && last->getPreviousSibling()))
            indent(level());
    }
    put("</").append(element.getNodeName().view());
    put(childFormat == Format::breaksInTags ? "\n>" : ">");
}

const XMLWriter::Binding* XMLWriter::findBinding(xqAtom prefix) const
{
    // Backwards, so that an inner declaration hides an outer one for the same prefix. The pointer
    // is good only until bindings_ changes.
    const auto found = std::find_if(bindings_.rbegin(), bindings_.rend(),
        [&](const Binding& binding) { return binding.prefix == prefix; });
    return found == bindings_.rend() ? nullptr : &*found;
}

// In one tag a prefix stands for one namespace. An attribute gets another prefix when the element,
// a declaration or an earlier attribute has its own for something else.
const XMLName& XMLWriter::nameToWrite(
    const xqElementImpl& element, const xqAttrImpl& attribute) const
{
    const XMLName& own = *attribute.getName();
    // Unprefixed attributes belong to no namespace, and "xml" is bound by the standard, so neither
    // can clash.
    if (own.isNamespaceDeclaration || !own.isPrefixed() || own.prefix == "xml"_xa)
        return own;
    const auto isTaken = [&](xqAtom prefix) {
        const auto clashes = [&](const XMLName* other) {
            return other->prefix == prefix && other->namespaceURI != own.namespaceURI;
        };
        const auto* declaration = element.getNamespaceDeclaration(prefix);
        return clashes(element.getName()) || std::ranges::any_of(names_, clashes)
            || (declaration && !isSkipped(*declaration)
                && declaration->getValueAtom() != own.namespaceURI);
    };
    const XMLName* name = &own;
    // The number is always added to the original prefix. On an element "p:a" of one namespace, an
    // attribute "p:x" of another is tried as "p1:x", then "p2:x", until a prefix is free or
    // already stands for its namespace.
    for (int number = 1; isTaken(name->prefix); ++number) {
        std::string text{own.prefix.view()};
        text.append(std::to_string(number)).append(":").append(own.localName.view());
        name = GetXMLName(own.namespaceURI, InternAtom(text));
    }
    return *name;
}

// A subtree that is written apart takes along what its ancestors declared.
void XMLWriter::declareIfNeeded(const xqElementImpl& element, const XMLName& name)
{
    // Names are compared by address. The difference matters without a prefix: an element then
    // takes the default namespace, while an attribute has none.
    const bool isElement = &name == element.getName();
    if (name.isNamespaceDeclaration || name.prefix == "xml"_xa
        || (!isElement && !name.isPrefixed()))
        return;
    const Binding* binding = findBinding(name.prefix);
    // An element without a namespace, inside one that binds the default namespace, fails this test
    // and gets xmlns="" so that it doesn't inherit it.
    if (binding ? binding->namespaceURI == name.namespaceURI : name.namespaceURI.isEmpty())
        return;
    const auto* own = element.getNamespaceDeclaration(name.isPrefixed() ? name.prefix : "xmlns"_xa);
    if (own && !isSkipped(*own))
        return; // it can't be declared again
    // Later names in this tag and everything inside find the binding here, until the element is
    // closed.
    bindings_.push_back({name.prefix, name.namespaceURI});
    put(" xmlns");
    if (name.isPrefixed())
        put(":").append(name.prefix.view());
    put("=\"");
    escape(name.namespaceURI.view(), XMLTextContext::quotedAttribute);
    put("\"");
}

void XMLWriter::writeAttribute(const xqAttrImpl& attribute, const XMLName& name)
{
    std::string_view value = attribute.getValueAtom().view();
    if (attribute.isNamespaceDeclaration()) {
        const xqAtom prefix = attribute.getName()->isPrefixed() ? attribute.getLocalName() : ""_xa;
        const Binding* binding = findBinding(prefix);
        // A declaration that only repeats what is in force is dropped, such as the same xmlns:p on
        // a child and its parent.
        if (binding ? binding->namespaceURI == attribute.getValueAtom() : value.empty())
            return;
        // Holds the document's own value even if templateNamespace replaces it below. So
        // descendants in that namespace still match and aren't given declarations of their own.
        bindings_.push_back({prefix, attribute.getValueAtom()});
    }
    // With a suffix length of 2, "a1-7" is written as "a1". A length beyond the value is ignored,
    // as remove_suffix must not go past the start.
    const std::size_t suffix = attribute.getIdSuffixLength();
    if (options_.removesIdSuffixes && suffix <= value.size())
        value.remove_suffix(suffix);
    // Level 1 is the outermost element written, whose entry is already in the list. An attribute
    // written alone has level 0, and the test keeps back() from an empty list.
    if (level() == 1 && options_.templateNamespace && attribute.getNodeName() == "xmlns"_xa
        && open_.back().element->getNodeName() == "template"_xa)
        value = options_.templateNamespace.view();
    put(" ").append(name.qualifiedName.view());
    put(options_.usesApostrophes ? "='" : "=\"");
    escape(value,
        options_.usesApostrophes ? XMLTextContext::apostropheAttribute
                                 : XMLTextContext::quotedAttribute);
    put(options_.usesApostrophes ? "'" : "\"");
}

void XMLWriter::writeText(const xqCharacterDataImpl& text)
{
    // Indentation replaces white space between nodes. White space that is an only child is the
    // element's value and stays.
    if (format() == Format::indented && (text.getPreviousSibling() || text.getNextSibling())
        && text.isWhitespaceText())
        return;
    if (text.isLoaded()) {
        escape(text.getData(), XMLTextContext::content);
        return;
    }
    // It is XML already.
    std::array<char, 16 * 1024> piece;
    for (std::size_t offset = 0; offset < text.getDataLength();) {
        const std::size_t count = text.readRange(piece.data(), offset, piece.size());
        // Without the exception a file that has become shorter would keep the loop going forever.
        if (count == 0)
            ThrowEngineMessage(xqMessage(EngineError::cannotReadFile, text.getSourceFile()));
        put({piece.data(), count});
        offset += count;
    }
}

// Comments and instructions know no escapes. A space keeps apart what would end them too soon.
void XMLWriter::writeApart(std::string_view data, char first, char second)
{
    if (!isSound(data))
        return writeApart(repaired(data), first, second);
    const char end[] = {first, second};
    // Only the first of the two characters is taken away, so runs are split as well: "a--b"
    // becomes "a- -b", and "---" becomes "- - -".
    for (std::size_t found; (found = data.find({end, 2})) != std::string_view::npos;) {
        put(data.substr(0, found + 1)).append(" ");
        data.remove_prefix(found + 1);
    }
    put(data);
}

void XMLWriter::writeCDATA(std::string_view data)
{
    if (!isSound(data))
        return writeCDATA(repaired(data));
    put("<![CDATA[");
    const auto write = [&](std::string_view piece) {
        if (smallSet_)
            putWithReferences(xqString(piece), true);
        else
            put(piece);
    };
    // Cuts between "]]" and ">", so "a]]>b" becomes "<![CDATA[a]]]]><![CDATA[>b]]>", which a
    // parser reads as the same text.
    for (std::size_t end; (end = data.find("]]>")) != std::string_view::npos;) {
        write(data.substr(0, end + 2));
        put("]]><![CDATA[");
        data.remove_prefix(end + 2);
    }
    write(data);
    put("]]>");
}

void XMLWriter::escape(std::string_view text, XMLTextContext context)
{
    if (!isSound(text))
        return escape(repaired(text), context);
    // Most texts need no escapes at all.
    if (escapesPlainly_ && !smallSet_ && isPlain(text, context)) {
        put(text);
        return;
    }
    // Escaping must come before the references of a small character set, whose own "&" would
    // otherwise be escaped.
    const xqString escaped = EscapeXMLText(xqString(text), context, options_.escapes);
    if (smallSet_)
        putWithReferences(escaped);
    else
        put(escaped);
}

// What the character set can't show would become a question mark. CDATA sections know no
// references, so these stand between two of them.
void XMLWriter::putWithReferences(const xqString& text, bool isCDATA)
{
    xqString result;
    for (std::size_t position = 0; position < text.length();) {
        const std::size_t start = position;
        // Moves position on to the next character, so start and position enclose the bytes of this
        // one.
        const char32_t character = text.nextCodePoint(position);
        // The converter gives "?" for what it lacks. ASCII is let through first, so a real
        // question mark isn't taken for a failure. In ISO 8859-1, U+20AC would become a reference.
        // Callers make sure that smallSet_ isn't null.
        if (character < 0x80 || smallSet_->fromUCS4({&character, 1}) != "?") {
            result.append(text.view().substr(start, position - start));
            continue;
        }
        if (isCDATA)
            result.append("]]>");
        AppendXMLCharRef(result, character);
        if (isCDATA)
            result.append("<![CDATA[");
    }
    put(result);
}

}

void WriteXMLDeclaration(xqStreamFile& stream, const xqXMLSaveOptions& options)
{
    XMLWriter writer(stream, options);
    writer.writeDeclaration();
    writer.flush();
}

void SaveXML(xqDocumentImpl& document, xqStreamFile& stream, const xqNodeImpl* node,
    const xqXMLSaveOptions& options)
{
    XMLWriter writer(stream, options);
    // A stream without a converter gets no declaration here, whatever the options say;
    // WriteXMLDeclaration doesn't ask for one.
    if (stream.getCharConverter())
        writer.writeDeclaration();
    if (node && node != &document) {
        writer.writeTree(*node);
    } else {
        // One writer serves all top-level nodes. Each writeTree leaves its lists empty, so no
        // binding passes from one to the next.
        for (node = document.getFirstChild(); node; node = node->getNextSibling())
            writer.writeTree(*node);
    }
    writer.flush();
}

void SaveXMLToFile(xqDocumentImpl& document, const xqFileId& file, const xqString& encoding,
    const xqNodeImpl* node, const xqXMLSaveOptions& options)
{
    // Texts that still stand in this very file would be gone once it is opened.
    const auto fullName = [](xqFileId id) {
        // The id is a copy, so the caller's stays as it is. Both sides are resolved the same way,
        // or two spellings of one file would not match.
        id.resolveFullName();
        return id.getNormalizedName();
    };
    const xqString target = fullName(file);
    // Goes through the whole document even if only one node is saved, since the other texts would
    // lose their source too. getData is called just to bring the text into memory.
    for (const xqNodeImpl* text = &document; text; text = text->getNextInTree(&document)) {
        if (text->isText() && !dataOf(*text).isLoaded()
            && fullName(xqFileId(dataOf(*text).getSourceFile())) == target)
            dataOf(*text).getData();
    }
    // Declared before the stream, which only gets a pointer to it, and so destroyed after it.
    const auto converter = xqCharConverter::createConverter(encoding);
    xqStreamFile stream(file, {.access = xqStreamOpenMode::Access::write});
    stream.setCharConverter(converter.get());
    SaveXML(document, stream, node, options);
    stream.close();
}
