/*
 * Reads a WSDL file and the files it imports into a tree of nodes, and answers questions about
 * names, messages and SOAP bindings. load() parses the main file, and parse() calls itself for
 * child elements and, through processImport(), for imported files. When the main tree is complete,
 * linkBindings() joins the operations of the bindings to those of the port types. Nodes keep bare
 * pointers to their XML elements, so the document holds on to each XML file it has made nodes
 * from.
 */
#include "forms/document/xfa_services/wsdl/wsdl_model.h"

#include "forms/engine/schema/referenced_documents.h"
#include "forms/engine/xml/child_elements.h"

namespace {

using Kind = xqWSDLNode::Kind;

// The namespace of the SOAP 1.1 binding. Elements of the SOAP 1.2 binding have another and get no
// node.
constexpr char soapBindingNamespace[] = "http://schemas.xmlsoap.org/wsdl/soap/";
constexpr char soapOverHTTP[] = "http://schemas.xmlsoap.org/soap/http";

std::string lowerCase(xqString text)
{
    return std::string(text.toLowerRange().view());
}

// Nothing for an element that has no place there.
std::optional<Kind> kindOf(const xqElementImpl& element, Kind parent, bool isInBinding)
{
    using enum xqWSDLNode::Kind;
    // Each row says which kind an element of that name is below that parent. The rows of `input`
    // for SOAP elements serve `output` and `fault` as well.
    static constexpr struct {
        Kind parent;
        std::string_view name;
        Kind kind;
    } grammar[] = {{definitions, "types", types}, {definitions, "message", message},
        {definitions, "portType", portType}, {definitions, "binding", binding},
        {definitions, "service", service}, {message, "part", part},
        {portType, "operation", operation}, {binding, "operation", bindingOperation},
        {binding, "binding", soapBinding}, {operation, "input", input},
        {operation, "output", output}, {operation, "fault", fault},
        {bindingOperation, "input", input}, {bindingOperation, "output", output},
        {bindingOperation, "fault", fault}, {bindingOperation, "operation", soapOperation},
        {input, "body", soapBody}, {input, "header", soapHeader},
        {input, "headerdefault", soapHeaderDefault}, {fault, "fault", soapFault},
        {service, "port", port}, {port, "address", soapAddress}};
    const bool isMessage = parent == input || parent == output || parent == fault;
    // In a port type these have no children of interest; only in a binding do they hold SOAP
    // elements.
    if (isMessage && !isInBinding)
        return std::nullopt;
    // The comparison relies on the order of the kinds: those from soapBinding on must be in the
    // SOAP namespace, while those before it are known by their local name alone. Below a binding's
    // operation, "operation" is thus soapOperation, and only in that namespace.
    for (const auto& rule : grammar)
        if ((rule.parent == parent || (rule.parent == input && isMessage))
            && rule.name == element.getLocalName().view()
            && (rule.kind < soapBinding
                || element.getNamespaceURI().view() == soapBindingNamespace))
            return rule.kind;
    return std::nullopt;
}

// The casts in linkBindings() and parse(), and in the code that lists the operations, rely on
// these classes going with these kinds.
std::unique_ptr<xqWSDLNode> createNode(Kind kind)
{
    switch (kind) {
    case Kind::part:
        return std::make_unique<xqWSDLPart>();
    case Kind::operation:
        return std::make_unique<xqWSDLOperation>();
    case Kind::bindingOperation:
        return std::make_unique<xqWSDLBindingOperation>();
    default:
        return std::make_unique<xqWSDLNode>();
    }
}

}

xqAtom xqWSDLNode::lookupNamespace(xqAtom prefix) const
{
    // A default namespace is not looked up: a name without a prefix gets an empty one.
    return prefix.isEmpty() ? ""_xa : element_->lookupNamespaceURI(prefix);
}

std::vector<const xqWSDLNode*> xqWSDLNode::getChildrenOfKind(Kind kind) const
{
    std::vector<const xqWSDLNode*> found;
    for (const auto& child : children_)
        if (child->kind_ == kind)
            found.push_back(child.get());
    return found;
}

// An exact match goes before one that differs only in case, and among equals the first in the file
// wins. An empty name gives the first child of the kind, since parse() enters that one under it.
xqWSDLNode* xqWSDLNode::findNamed(Kind kind, const xqString& name) const
{
    if (const auto exact = byName_.find({kind, std::string(name.view())}); exact != byName_.end())
        return exact->second;
    const auto similar = byLowerName_.find({kind, lowerCase(name)});
    return similar == byLowerName_.end() ? nullptr : similar->second;
}

// The namespace of the name only has to be known; the search itself goes by the local name.
// Without a name it gives the first child of the kind.
const xqWSDLNode* xqWSDLNode::findChild(Kind kind, const xqString& qualifiedName) const
{
    const auto name = document_->resolveQName(qualifiedName, *this);
    return name ? findNamed(kind, name->localName) : nullptr;
}

const xqWSDLNode* xqWSDLNode::findChildNS(
    Kind kind, const xqString& name, const xqString& uri) const
{
    // An empty name is refused here, because findNamed() would take it for the first child.
    return !name.isEmpty() && uri.compareNoCase(targetNamespace_.view()) == 0
        ? findNamed(kind, name)
        : nullptr;
}

xqWSDLOperation::Transmission xqWSDLOperation::getTransmission() const
{
    const bool hasInput = findChild(Kind::input), hasOutput = findChild(Kind::output);
    if (!hasInput || !hasOutput)
        return hasInput ? Transmission::oneWay
            : hasOutput ? Transmission::notification
                        : Transmission::none;
    // With both present, their order in the file decides who speaks first. A child that is no
    // fault is sure to be found, so the iterator can be followed.
    const auto first = std::ranges::find_if(
        children_, [](const auto& child) { return child->getKind() != Kind::fault; });
    return (*first)->getKind() == Kind::input ? Transmission::requestResponse
                                              : Transmission::solicitResponse;
}

// A name that is given wins; otherwise it is the default of WSDL 1.1. For `GetPrice` with the
// input first they are `GetPriceRequest` and `GetPriceResponse`, and with the output first
// `GetPriceSolicit` and, for the input, `GetPriceResponse`. With one direction alone it is
// `GetPrice`.
xqString xqWSDLOperation::getMessageName(Kind direction) const
{
    const xqWSDLNode* node = findChild(direction);
    if (!node || !node->getName().isEmpty())
        return node ? node->getName() : xqString::getEmpty();
    const bool isInput = direction == Kind::input;
    xqString name = name_;
    if (getTransmission() == Transmission::requestResponse)
        name.append(isInput ? "Request" : "Response");
    else if (getTransmission() == Transmission::solicitResponse)
        name.append(isInput ? "Response" : "Solicit");
    return name;
}

const xqWSDLNode* xqWSDLOperation::getMessage(Kind direction) const
{
    const xqAtom name = GetWSDLAttribute(findChild(direction), "message"_xa);
    // Without this test, a missing attribute would give the first message of the file.
    return name.isEmpty() ? nullptr : document_->getDefinitions().findChild(Kind::message, name);
}

const xqWSDLNode* xqWSDLBindingOperation::getBody(Kind direction) const
{
    const xqWSDLNode* node = findChild(direction);
    return node ? node->findChild(Kind::soapBody) : nullptr;
}

xqWSDLBindingOperation::StyleAndUse xqWSDLBindingOperation::getStyleAndUse() const
{
    // The operation's own style goes before that of the binding. What is missing or unknown counts
    // as document style and, for the use, as literal: only "rpc" and "encoded" change it.
    xqAtom style = GetWSDLAttribute(getSOAPOperation(), "style"_xa);
    if (style.isEmpty())
        style = GetWSDLAttribute(getSOAPBinding(), "style"_xa);
    return {style != "rpc"_xa, GetWSDLAttribute(getInputBody(), "use"_xa) != "encoded"_xa,
        GetWSDLAttribute(getOutputBody(), "use"_xa) != "encoded"_xa};
}

bool xqWSDLBindingOperation::isHTTPTransport() const
{
    return GetWSDLAttribute(getSOAPBinding(), "transport"_xa).view() == soapOverHTTP;
}

// The file that is being read.
struct xqWSDLDocument::Scope {
    // One object serves the main file and all its imports.
    ReferencedDocuments& references;
    xqString folder;
    // For an imported file this is the namespace that the import element states, whatever the file
    // itself says.
    xqAtom targetNamespace;
    // Zero for the main file and one more with each import inside another.
    std::size_t depth;
};

std::unique_ptr<xqWSDLDocument> xqWSDLDocument::load(xqStreamFile& stream, const xqString& location)
{
    const xqDocument xml = LoadSelfContainedXML(stream);
    xqElementImpl* root = FirstChildElementNamed(xml.get(), "definitions"_xa);
    if (!root)
        return nullptr;
    auto document = std::make_unique<xqWSDLDocument>();
    document->location_ = location;
    // Before the parsing, as the nodes will point into it.
    document->documents_.push_back(xml);
    ReferencedDocuments references;
    document->definitions_ = document->parse(*root, Kind::definitions, nullptr,
        {references, GetFolderOfLocation(location), root->getAttribute("targetNamespace"_xa), 0});
    // Needs the finished tree, since a binding may stand before its port type in the file.
    document->linkBindings();
    return document;
}

std::unique_ptr<xqWSDLNode> xqWSDLDocument::parse(
    xqElementImpl& element, Kind kind, const xqWSDLNode* parent, const Scope& scope)
{
    std::unique_ptr<xqWSDLNode> node = createNode(kind);
    // Set before the children are read, because they look at their parent's kind and the searches
    // go through the document.
    node->document_ = this;
    node->parent_ = parent;
    node->element_ = &element;
    node->kind_ = kind;
    node->name_ = element.getAttribute("name"_xa);
    node->targetNamespace_ = scope.targetNamespace;
    const bool isInBinding = parent && parent->kind_ == Kind::bindingOperation;
    for (const xqElement& xml : GetChildElements(&element)) {
        if (kind == Kind::definitions && xml->getLocalName() == "import"_xa)
            processImport(*xml, scope);
        const std::optional<Kind> childKind = kindOf(*xml, kind, isInBinding);
        if (!childKind)
            continue;
        xqWSDLNode* child
            = node->children_.emplace_back(parse(*xml, *childKind, node.get(), scope)).get();
        // The first child of each kind is also entered under the empty name, which is how it is
        // found without one.
        node->byName_.try_emplace({*childKind, {}}, child);
        if (child->name_.isEmpty())
            continue;
        node->byName_.try_emplace({*childKind, std::string(child->name_.view())}, child);
        node->byLowerName_.try_emplace({*childKind, lowerCase(child->name_)}, child);
    }
    // The default names depend on whether there is an input and an output and on which comes
    // first, so they have to wait for all the children. They are not entered in the indexes.
    if (const auto* operation = dynamic_cast<xqWSDLOperation*>(node.get())) {
        if (xqWSDLNode* input = node->findNamed(Kind::input, {}))
            input->name_ = operation->getInputName();
        if (xqWSDLNode* output = node->findNamed(Kind::output, {}))
            output->name_ = operation->getOutputName();
    }
    return node;
}

void xqWSDLDocument::processImport(const xqElementImpl& element, const Scope& scope)
{
    const xqAtom given = element.getAttribute("location"_xa);
    const xqAtom uri = element.getAttribute("namespace"_xa);
    if (given.isEmpty() || scope.depth == maxReferenceDepth)
        return;
    const xqString location = ResolveLocation(given, scope.folder);
    // A file is read once for each namespace it is imported under. This also ends circles: if A
    // imports B and B imports A, then A is read a second time, but its import of B is found here.
    if (!imported_.emplace(lowerCase(location), lowerCase(uri)).second)
        return;
    const xqDocument xml = scope.references.load(location, scope.folder);
    if (!xml)
        return;
    documents_.push_back(xml);
    // Entered before the file is parsed, so that an import of the same namespace inside it doesn't
    // count as the first. The entry stays null if the file has no definitions, as with a plain
    // schema, but the namespace is known all the same.
    const bool isFirst = imports_.try_emplace(lowerCase(uri)).second;
    if (xqElementImpl* root = FirstChildElementNamed(xml.get(), "definitions"_xa)) {
        auto definitions = parse(*root, Kind::definitions, nullptr,
            {scope.references, GetFolderOfLocation(location), uri, scope.depth + 1});
        // Of several files with one namespace only the first keeps its definitions. The others are
        // still parsed, for the sake of their own imports.
        if (isFirst)
            imports_[lowerCase(uri)] = std::move(definitions);
    }
}

std::optional<xqWSDLDocument::ResolvedName> xqWSDLDocument::resolveQName(
    const xqString& name, const xqWSDLNode& context) const
{
    // While the document is read, only names without a prefix are asked for.
    const xqAtom own = definitions_ ? definitions_->getTargetNamespace() : ""_xa;
    // Such a name belongs to the target namespace of the main file, not to a default namespace.
    if (!name.containsChar(':'))
        return ResolvedName{name, own};
    const auto [prefix, localName] = SplitQName(InternAtom(name));
    // The prefix is looked up first in the file that the context comes from, found by its
    // namespace, and then in the main file. The entry may be null, while that file is read or for
    // want of definitions.
    const auto home = imports_.find(lowerCase(context.getTargetNamespace()));
    xqAtom uri
        = home != imports_.end() && home->second ? home->second->lookupNamespace(prefix) : ""_xa;
    if (uri.isEmpty())
        uri = definitions_->lookupNamespace(prefix);
    // The namespace has to be that of the main file or one that was imported; case doesn't matter.
    if (lowerCase(uri) != lowerCase(own) && !imports_.contains(lowerCase(uri)))
        return std::nullopt;
    return ResolvedName{localName, uri};
}

// Goes through the bindings of the main file, and finds a port type only if it is in that file and
// its target namespace. A binding without one is left as it is, with null operations.
void xqWSDLDocument::linkBindings()
{
    for (const xqWSDLNode* binding : definitions_->getChildrenOfKind(Kind::binding)) {
        const auto name = resolveQName(binding->getAttribute("type"_xa), *binding);
        const xqWSDLNode* portType = name
            ? definitions_->findChildNS(Kind::portType, name->localName, name->namespaceURI)
            : nullptr;
        if (!portType)
            continue;
        for (const auto& child : binding->children_) {
            auto* bound = dynamic_cast<xqWSDLBindingOperation*>(child.get());
            auto* operation = bound
                ? static_cast<xqWSDLOperation*>(portType->findNamed(Kind::operation, bound->name_))
                : nullptr;
            if (operation) {
                // Several bindings may offer the same operation, so it has a list of them, while
                // each of them has just the one operation.
                operation->bindingOperations.push_back(bound);
                bound->operation_ = operation;
            }
        }
    }
}
