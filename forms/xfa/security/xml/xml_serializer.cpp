/*
 * Writes nodes as canonical XML, inclusive or exclusive, with or without comments. XMLSerializer
 * turns its settings into rules and starts a fresh CanonicalWriter for each subtree, or for each
 * pass over a node set. The writer walks in document order and keeps two scopes side by side, what
 * prefixes mean in the tree and what the text has declared so far; a start tag declares from their
 * difference. Each element is entered, which adds to the scopes, and must be left again, which
 * takes them back to their old sizes.
 */
#include "forms/xfa/security/xml/xml_serializer.h"

#include "forms/engine/base/io/stream_file.h"
#include "forms/engine/base/xml_text.h"
#include "forms/engine/xml/element.h"
#include "forms/engine/xml/query/document_order.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

namespace {

// What names stand for at one place of a walk through a tree.
class NamespaceScope {
public:
    struct Change {
        xqAtom name;
        xqAtom before;
    };

    // No atom for a name that stands for nothing.
    xqAtom find(xqAtom name) const
    {
        const auto found = values_.find(name);
        return found == values_.end() ? xqAtom() : found->second;
    }
    // False when it stood for that already.
    bool push(xqAtom name, xqAtom value)
    {
        // A new name starts with no atom here, so binding it to no atom counts as no change.
        xqAtom& current = values_[name];
        if (current == value)
            return false;
        changes_.push_back({name, std::exchange(current, value)});
        return true;
    }
    std::size_t size() const { return changes_.size(); }
    std::span<const Change> since(std::size_t size) const
    {
        // The span points into changes_, so it holds only until the next push or popTo of the same
        // scope.
        return std::span(changes_).subspan(size);
    }
    void popTo(std::size_t size)
    {
        // Undoing goes from the last change to the first, so a name bound twice gets its oldest
        // value back: p bound to a, then b, returns to a, then to nothing.
        for (; changes_.size() > size; changes_.pop_back())
            values_[changes_.back().name] = changes_.back().before;
    }

private:
    std::unordered_map<xqAtom, xqAtom> values_;
    std::vector<Change> changes_;
};

xqAtom xmlNamespace()
{
    return "http://www.w3.org/XML/1998/namespace"_xa;
}

struct CanonicalRules {
    bool withComments;
    bool exclusive;
    bool showsHidden;
    // Makes exclusive output also declare prefixes that no name uses, if they are bound inside the
    // subtree; values and texts may refer to them.
    bool keepsMeaning;
    const xqNodeImpl* omitted;
    std::unordered_set<xqAtom> inclusivePrefixes;
};

// One pass through a tree. Elements that aren't written are entered all the same, for what they
// declare.
class CanonicalWriter {
public:
    CanonicalWriter(const CanonicalRules& rules, std::string& text)
        : rules_(rules)
        , text_(text)
    {
        // Both scopes start with the default namespace bound to the empty name, so a tree without
        // namespaces gets no xmlns="".
        inScope_.push(""_xa, ""_xa);
        written_.push(""_xa, ""_xa);
    }

    void writeSubtree(const xqNodeImpl& root);
    // The members that lie in the tree of the first; returns the others.
    std::span<const xqNode> writeMembers(std::span<const xqNode> members);

private:
    struct Attribute {
        const XMLName* name;
        xqAtom value;
    };
    struct Open {
        const xqElementImpl* element;
        bool isWritten;
        bool isHidden;
        // The sizes of the scopes outside.
        std::size_t inScope;
        std::size_t written;
        std::size_t xmlAttributes;
        std::size_t firstUnwritten;
    };

    void walk(const xqNodeImpl& root);
    bool takeMember(const xqNodeImpl& node);
    bool isHidden(const xqNodeImpl& node) const;
    void canonicalizeNode(const xqNodeImpl& node);
    void enter(const xqElementImpl& element, bool isWritten, bool isHidden);
    void leave();
    void collectAttributes(const xqElementImpl& element, bool isHidden);
    void collectInheritedContext(const xqElementImpl& element);
    void writeDeclarations(const xqElementImpl& element);
    void writeAttributes();
    void writeMarkup(const xqNodeImpl& node, std::initializer_list<std::string_view> parts);
    void writeValue(xqAtom value);

    const CanonicalRules& rules_;
    std::string& text_;
    bool takesAll_ = true;
    std::span<const xqNode> members_; // that are still to come
    bool isBehindDocumentElement_ = false;

    std::vector<Open> open_;
    NamespaceScope inScope_; // namespaces by their prefixes, in the tree
    NamespaceScope written_; // and in the text
    NamespaceScope xmlAttributes_; // the values of "xml:lang" and its like
    std::size_t firstUnwritten_ = 0; // of inScope_: bound inside the innermost written element
    std::size_t firstInside_ = 0; // of inScope_: bound inside the subtree
    // The attributes of the tag that is being written.
    std::vector<Attribute> attributes_;
    std::vector<xqAtom> prefixes_;
};

void CanonicalWriter::writeSubtree(const xqNodeImpl& root)
{
    std::vector<const xqElementImpl*> ancestors;
    // The ancestors are entered from the outermost inwards, so that the nearest binding wins. They
    // count as neither written nor hidden: no tag appears for them, and a hidden ancestor doesn't
    // hide the subtree. They are never left, since the writer ends with this call.
    for (const xqNodeImpl* node = root.getParentNode(); asElement(node);
         node = node->getParentNode())
        ancestors.push_back(asElement(node));
    std::reverse(ancestors.begin(), ancestors.end());
    for (const xqElementImpl* ancestor : ancestors)
        enter(*ancestor, false, false);

    // For a b with xmlns="" inside an a with xmlns="urn:a", the text would otherwise seem to say
    // already that b has no namespace, and the declaration would be dropped.
    if (!inScope_.find(""_xa).isEmpty() && rules_.keepsMeaning)
        written_.push(""_xa, {}); // so that a name in no namespace says so
    firstInside_ = inScope_.size();
    if (ancestors.empty()) {
        // A comment or instruction written on its own has to know on which side of the document
        // element it stands, as its line feed depends on that.
        for (const xqNodeImpl* node = &root; (node = node->getPreviousSibling());)
            isBehindDocumentElement_ |= node->isElement();
    }
    walk(root);
}

std::span<const xqNode> CanonicalWriter::writeMembers(std::span<const xqNode> members)
{
    takesAll_ = false;
    members_ = members;
    // Members have to come in document order, as only the front one is looked for. One that lies
    // before the current place, or in another tree, is left for the caller's next pass.
    walk(GetTreeRoot(*members.front()));
    return members_;
}

void CanonicalWriter::walk(const xqNodeImpl& root)
{
    const std::size_t outside = open_.size();
    for (const xqNodeImpl* node = &root; node && (takesAll_ || !members_.empty());
         node = node->getNextInTree(&root)) {
        // An element is closed when the next node turns out not to be its child, so one without
        // children is closed at the very next step.
        while (open_.size() > outside && open_.back().element != node->getParentNode())
            leave();
        canonicalizeNode(*node);
    }
    while (open_.size() > outside)
        leave();
}

bool CanonicalWriter::takeMember(const xqNodeImpl& node)
{
    if (takesAll_)
        return true;
    // Comparing with the front alone keeps the walk linear, but a member that is passed over
    // blocks those after it.
    if (members_.empty() || members_.front() != &node)
        return false;
    members_ = members_.subspan(1);
    return true;
}

bool CanonicalWriter::isHidden(const xqNodeImpl& node) const
{
    // The omitted node is hidden even where showsHidden is set.
    return &node == rules_.omitted || (!rules_.showsHidden && !IsSaved(node));
}

void CanonicalWriter::canonicalizeNode(const xqNodeImpl& node)
{
    // The member is taken before its visibility is looked at, so that hidden members are used up
    // too. Hiding passes from an element to its descendants; a hidden element that is no member
    // doesn't hide the members inside it.
    const bool isMember = takeMember(node);
    const bool hides = (isMember && isHidden(node)) || (!open_.empty() && open_.back().isHidden);
    const bool isWritten = isMember && !hides;
    if (const xqElementImpl* element = asElement(&node)) {
        const bool hasWrittenParent = !open_.empty() && open_.back().isWritten;
        isBehindDocumentElement_ = true;
        enter(*element, isWritten, hides);
        collectAttributes(*element, hides);
        // In a node set an attribute can be a member without its element; it is then written with
        // no tag around it. For a hidden element the list is empty.
        if (!isWritten)
            return writeAttributes();
        // Only an element at the top of the output needs this; others have a written parent that
        // already carries the xml: attributes.
        if (!hasWrittenParent && !rules_.exclusive)
            collectInheritedContext(*element);
        text_.append("<").append(element->getNodeName().view());
        // The attributes must be collected by now, because in exclusive form their prefixes decide
        // what is declared.
        writeDeclarations(*element);
        writeAttributes();
        text_ += '>';
        return;
    }
    if (!isWritten)
        return;

    const xqString value = node.getNodeValue();
    switch (node.getNodeType()) {
    case XMLNodeType::text:
    case XMLNodeType::cdataSection:
        // Outside the document element it is the file's layout.
        if (!node.getParentNode() || node.getParentNode()->getNodeType() != XMLNodeType::document)
            text_ += EscapeXMLText(value, XMLTextContext::content).view();
        break;
    // Reached when the walk starts at an attribute; those of an element are written with its tag.
    case XMLNodeType::attribute:
        attributes_ = {{node.getName(), InternAtom(value)}};
        writeAttributes();
        break;
    case XMLNodeType::comment:
        if (rules_.withComments)
            writeMarkup(node, {"<!--", value, "-->"});
        break;
    case XMLNodeType::processingInstruction:
        writeMarkup(
            node, {"<?", node.getNodeName().view(), value.isEmpty() ? "" : " ", value, "?>"});
        break;
    default:
        break;
    }
}

void CanonicalWriter::enter(const xqElementImpl& element, bool isWritten, bool hides)
{
    // The sizes are noted before anything is pushed, so that leave can undo all that this element
    // adds.
    open_.push_back({&element, isWritten, hides, inScope_.size(), written_.size(),
        xmlAttributes_.size(), firstUnwritten_});
    // Names bind their prefixes even without a declaration, so a tree put together in memory gets
    // the declarations it needs.
    inScope_.push(element.getPrefix(), element.getNamespaceURI());
    for (const xqAttr& attribute : element.getAttributes()) {
        if (attribute->isNamespaceDeclaration() || !attribute->getName()->isPrefixed())
            continue;
        if (attribute->getPrefix() != "xml"_xa)
            inScope_.push(attribute->getPrefix(), attribute->getNamespaceURI());
        else if (!isHidden(*attribute))
            xmlAttributes_.push(attribute->getNodeName(), attribute->getValueAtom());
    }
    // Declarations come last: where they contradict a name, they are what a saved file says.
    for (const xqAttr& attribute : element.getAttributes()) {
        if (attribute->isNamespaceDeclaration() && !isHidden(*attribute))
            inScope_.push(attribute->getName()->isPrefixed() ? attribute->getLocalName() : ""_xa,
                attribute->getValueAtom());
    }
}

void CanonicalWriter::leave()
{
    const Open& open = open_.back();
    if (open.isWritten)
        text_.append("</").append(open.element->getNodeName().view()) += '>';
    inScope_.popTo(open.inScope);
    written_.popTo(open.written);
    xmlAttributes_.popTo(open.xmlAttributes);
    // Two written siblings inside an unwritten element both need its declarations. The first moves
    // firstUnwritten_ past them, and this moves it back for the second.
    firstUnwritten_ = open.firstUnwritten;
    open_.pop_back();
}

void CanonicalWriter::collectAttributes(const xqElementImpl& element, bool hides)
{
    attributes_.clear();
    for (const xqAttr& attribute : element.getAttributes()) {
        // takeMember comes before the checks for hiding: a hidden attribute left at the front
        // would block the members after it.
        if (!attribute->isNamespaceDeclaration() && takeMember(*attribute) && !hides
            && !isHidden(*attribute))
            attributes_.push_back({attribute->getName(), attribute->getValueAtom()});
    }
}

void CanonicalWriter::collectInheritedContext(const xqElementImpl& element)
{
    for (const auto& [qualifiedName, before] : xmlAttributes_.since(0)) {
        const XMLName* name = GetXMLName(xmlNamespace(), qualifiedName);
        // No earlier value marks the first change of a name, so each name is taken once, with its
        // innermost value: xml:lang "en" outside and "de" inside give one attribute, "de". The
        // element's own attribute takes precedence.
        if (!before && !element.hasAttributeNS(xmlNamespace(), name->localName))
            attributes_.push_back({name, xmlAttributes_.find(qualifiedName)});
    }
}

void CanonicalWriter::writeDeclarations(const xqElementImpl& element)
{
    prefixes_.clear();
    const auto declare = [&](xqAtom prefix) {
        const xqAtom uri = inScope_.find(prefix);
        // push answers whether the text lacks this binding, so nothing is declared twice, neither
        // within one tag nor again below it.
        if (uri && prefix != "xml"_xa && written_.push(prefix, uri))
            prefixes_.push_back(prefix);
    };
    // declare pushes to written_, not to inScope_, so the span stays valid during the loop.
    for (const auto& change : inScope_.since(firstUnwritten_)) {
        // firstUnwritten_ is the index of the change at hand. Below firstInside_ it was bound by
        // an ancestor of the subtree, and keepsMeaning alone doesn't have it declared.
        if (!rules_.exclusive || rules_.inclusivePrefixes.contains(change.name)
            || (rules_.keepsMeaning && firstUnwritten_ >= firstInside_))
            declare(change.name);
        ++firstUnwritten_;
    }
    // Prefixes that names here use are declared wherever they were bound, even if the loop passed
    // over them at an outer element.
    if (rules_.exclusive) {
        declare(element.getPrefix());
        for (const Attribute& attribute : attributes_) {
            if (attribute.name->isPrefixed())
                declare(attribute.name->prefix);
        }
    }

    // Canonical form orders declarations by prefix; the empty one, for the default namespace,
    // comes first.
    std::ranges::sort(prefixes_, {}, &xqAtom::view);
    for (const xqAtom prefix : prefixes_) {
        text_.append(prefix.isEmpty() ? " xmlns" : " xmlns:").append(prefix.view());
        writeValue(written_.find(prefix));
    }
}

void CanonicalWriter::writeAttributes()
{
    // The order follows the namespace, not the prefix: b:a in urn:1 comes before a:b in urn:2, and
    // attributes without a prefix come before both.
    std::ranges::sort(attributes_, {}, [](const Attribute& attribute) {
        const XMLName& name = *attribute.name;
        return std::pair(name.isPrefixed() ? name.namespaceURI.view() : "", name.localName.view());
    });
    for (const auto& [name, value] : attributes_) {
        text_.append(" ").append(name->qualifiedName.view());
        writeValue(value);
    }
}

// Beside the document element, a line feed stands towards it.
void CanonicalWriter::writeMarkup(
    const xqNodeImpl& node, std::initializer_list<std::string_view> parts)
{
    // With a comment on each side the text is <!--x-->, line feed, <a></a>, line feed, <!--y-->,
    // and no line feed at the ends.
    const bool isTopLevel
        = node.getParentNode() && node.getParentNode()->getNodeType() == XMLNodeType::document;
    if (isTopLevel && isBehindDocumentElement_)
        text_ += '\n';
    for (const std::string_view part : parts)
        text_ += part;
    if (isTopLevel && !isBehindDocumentElement_)
        text_ += '\n';
}

void CanonicalWriter::writeValue(xqAtom value)
{
    text_.append("=\"").append(EscapeXMLText(value, XMLTextContext::quotedAttribute).view()) += '"';
}

}

bool IsSaved(const xqNodeImpl& node)
{
    // A keep mark outweighs both other marks.
    return !(node.isMarked() || node.isExcluded()) || node.isKeepMark();
}

bool KeepsComments(CanonicalMethod method)
{
    const auto code = static_cast<std::uint32_t>(method);
    return code == 0 || code == 2 || code == 4;
}

bool IsExclusive(CanonicalMethod method)
{
    return method == CanonicalMethod::exclusive || method == CanonicalMethod::exclusiveWithComments;
}

CanonicalMethod MakeCanonicalMethod(bool isExclusive, bool keepsComments)
{
    // Even codes keep comments, as KeepsComments expects: exclusive without comments is 2 + 1 = 3.
    // Code 4 isn't made here.
    return CanonicalMethod((isExclusive ? 2 : 0) + (keepsComments ? 0 : 1));
}

XMLSerializer::XMLSerializer(xqNode node, bool showsHidden)
    : showsHidden_(showsHidden)
{
    setNode(std::move(node));
}

XMLSerializer::XMLSerializer(std::vector<xqNode> nodes, bool deep, bool showsHidden)
    : showsHidden_(showsHidden)
{
    setNodeSet(std::move(nodes), deep);
}

void XMLSerializer::setNode(xqNode node)
{
    setNodeSet({std::move(node)}, true);
}

void XMLSerializer::setNodeSet(std::vector<xqNode> nodes, bool deep)
{
    // No pass ever takes a namespace declaration, so one left at the front would keep the loop in
    // serializeToBuffer from ending. Declarations are written from the scopes instead.
    std::erase_if(
        nodes, [](const xqNode& node) { return !node || node->getName()->isNamespaceDeclaration; });
    nodes_ = std::move(nodes);
    deep_ = deep;
}

std::string XMLSerializer::serializeToBuffer(
    CanonicalMethod method, std::span<const xqAtom> inclusivePrefixes) const
{
    // keepsMeaning_ counts only in exclusive form, as the inclusive one declares unused prefixes
    // anyway.
    const CanonicalRules rules{KeepsComments(method), IsExclusive(method), showsHidden_,
        keepsMeaning_ && IsExclusive(method), omitted_.get(),
        {inclusivePrefixes.begin(), inclusivePrefixes.end()}};
    std::string text;
    if (deep_) {
        // With a new writer for each node, no declaration carries over from the text of the one
        // before. A node listed together with its ancestor is written twice.
        for (const xqNode& node : nodes_)
            CanonicalWriter(rules, text).writeSubtree(*node);
    } else {
        // Each pass has to take at least its first member, or this wouldn't end.
        for (std::span<const xqNode> members = nodes_; !members.empty();)
            members = CanonicalWriter(rules, text).writeMembers(members);
    }
    return text;
}

void XMLSerializer::serializeToStream(
    xqStreamFile& stream, CanonicalMethod method, std::span<const xqAtom> inclusivePrefixes) const
{
    stream.writeText(serializeToBuffer(method, inclusivePrefixes));
}
