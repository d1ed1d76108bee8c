#include "forms/engine/xml/document.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/xml/dtd.h"
#include "forms/engine/xml/identifiers.h"
#include "forms/engine/xml/xml_error_ids.h"

namespace {

const XMLName* documentName()
{
    static const XMLName* const name = GetPlainXMLName("#document"_xa);
    return name;
}

const XMLName* fragmentName()
{
    static const XMLName* const name = GetPlainXMLName("#document-fragment"_xa);
    return name;
}

}

xqDocumentFragmentImpl::xqDocumentFragmentImpl(Owner& owner)
    : xqNodeImpl(XMLNodeType::documentFragment, owner, fragmentName())
{
}

xqDocumentImpl::xqDocumentImpl()
    : xqNodeImpl(XMLNodeType::document, *new Owner{this}, documentName())
    , identifiers_(std::make_unique<XMLIdentifiers>())
{
    addGlobalIdAttribute("http://www.w3.org/XML/1998/namespace"_xa, "id"_xa);
}

// Nodes that somebody holds have no document from now on.
xqDocumentImpl::~xqDocumentImpl()
{
    owner_->document = nullptr;
}

xqDocument xqDocumentImpl::create()
{
    return new xqDocumentImpl;
}
xqNode xqDocumentImpl::copyAlone(Owner&) const
{
    return new xqDocumentImpl;
}

xqElementImpl* xqDocumentImpl::getDocumentElement() const
{
    xqNodeImpl* child = getFirstChild();
    while (child && !child->isElement())
        child = child->getNextSibling();
    return asElement(child);
}

xqElement xqDocumentImpl::createElementNS(xqAtom namespaceURI, xqAtom qualifiedName)
{
    return new xqElementImpl(*owner_, GetValidXMLName(namespaceURI, qualifiedName, false));
}

xqAttr xqDocumentImpl::createAttributeNS(xqAtom namespaceURI, xqAtom qualifiedName)
{
    return new xqAttrImpl(*owner_, GetValidXMLName(namespaceURI, qualifiedName, true), ""_xa);
}

xqCharacterData xqDocumentImpl::createTextNode(const xqString& text)
{
    return new xqCharacterDataImpl(XMLNodeType::text, *owner_, text);
}

xqCharacterData xqDocumentImpl::createCDATASection(const xqString& text)
{
    return new xqCharacterDataImpl(XMLNodeType::cdataSection, *owner_, text);
}

xqCharacterData xqDocumentImpl::createComment(const xqString& text)
{
    return new xqCharacterDataImpl(XMLNodeType::comment, *owner_, text);
}

xqProcessingInstruction xqDocumentImpl::createProcessingInstruction(
    xqAtom target, const xqString& data)
{
    return new xqProcessingInstructionImpl(*owner_, target, data);
}

xqRef<xqDocumentFragmentImpl> xqDocumentImpl::createFragment()
{
    return new xqDocumentFragmentImpl(*owner_);
}

xqElementImpl& xqDocumentImpl::createElementIn(xqNodeImpl& parent, const XMLName* name)
{
    const xqElement element(new xqElementImpl(*owner_, name));
    parent.markDirty();
    parent.link(*element, nullptr);
    return *element;
}

xqCharacterDataImpl& xqDocumentImpl::createTextIn(
    xqNodeImpl& parent, const xqString& text, XMLNodeType type)
{
    const xqCharacterData node(new xqCharacterDataImpl(type, *owner_, text));
    parent.markDirty();
    parent.link(*node, nullptr);
    return *node;
}

xqNode xqDocumentImpl::importNode(const xqNodeImpl& node, bool deep)
{
    if (node.getNodeType() == XMLNodeType::document)
        ThrowEngineError(XMLError::invalidPlace);
    return node.copyTree(*owner_, deep);
}

xqDTDSchemaImpl* xqDocumentImpl::getDTDSchema() const
{
    return dtdSchema_.get();
}

xqDTDSchemaImpl& xqDocumentImpl::ensureDTDSchema()
{
    if (!dtdSchema_)
        dtdSchema_ = makeRef<xqDTDSchemaImpl>(*this);
    return *dtdSchema_;
}

xqXPathEvaluatorImpl& xqDocumentImpl::getXPathEvaluator()
{
    if (!evaluator_)
        evaluator_ = makeRef<xqXPathEvaluatorImpl>();
    return *evaluator_;
}

void xqDocumentImpl::setSource(const xqString& name, const xqString& encoding, std::uint64_t size)
{
    sourceName_ = name;
    declaredEncoding_ = encoding;
    sourceSize_ = size;
}
