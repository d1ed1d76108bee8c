/*
 * Turns a form's "filter" element into plain values for choosing certificates, and ties the
 * security objects to their document. Reading starts at readCertificateFilter(), which finds the
 * certificates element and hands it to one getter for each kind of demand. The getters add what
 * they find to the caller's values and answer separately whether it is required. They keep no
 * state; the only state is the link to the form, used for version checks and errors.
 */
#include "forms/xfa/security/pseudo_models/security_pseudo_model.h"

#include "forms/xfa/dom/kinds/generic_node.h"
#include "forms/xfa/dom/model/app_model.h"

namespace {

// Lets lookups be chained without checks between them: a null node or one of another kind gives
// null, which the callers here accept.
XFANodeImpl* childOf(XFANodeImpl* node, XFATag own, XFATag child)
{
    return node && node->getTag() == own ? node->peekElement(child) : nullptr;
}

// Only the first equals sign splits a part, so "CN= c=d" gives the key CN and the value " c=d". A
// part without one becomes a key with an empty value. Spaces are trimmed before the key only.
StringKeyedMap parseDistinguishedName(const xqString& text, const xqString& delimiters)
{
    StringKeyedMap parts;
    for (std::size_t position = 0; const auto part = text.nextToken(delimiters, position);) {
        const std::size_t equals = part->findChar('=').value_or(part->length());
        parts.insert(part->substring(0, equals).trimLeadingSpace(), part->substring(equals + 1));
    }
    return parts;
}

}

// Holds the model's link, not the model, so this object may outlive the form.
XFASecurityPseudoModelImpl::XFASecurityPseudoModelImpl(xqAtom className, XFAAppModelImpl* model)
    : XFAPseudoModelImpl(className)
    , model_(model ? model->getLink() : nullptr)
{
}

XFAAppModelImpl* XFASecurityPseudoModelImpl::getModel() const
{
    // Asked anew at each call, because the link's pointer becomes null once the form has gone.
    return model_ ? static_cast<XFAAppModelImpl*>(model_->model) : nullptr;
}

XFAVersionVerdict XFASecurityPseudoModelImpl::judgeVersion(const XFASince& since, XFAReport report)
{
    return getModel() ? getModel()->judgeVersion(since, report) : XFAVersionVerdict::allowed;
}

void XFASecurityPseudoModelImpl::logError(const xqExFull& error)
{
    if (getModel())
        getModel()->addError(error);
}

bool XFASecurityPseudoModelImpl::isRequired(XFANodeImpl* node)
{
    return node && node->getEnum<XFASeedValueType>(XFATag::type) == XFASeedValueType::required;
}

bool XFASecurityPseudoModelImpl::getTexts(
    XFANodeImpl* list, XFATag item, std::vector<xqString>& texts)
{
    if (!list)
        return false;
    // Texts are appended to what the caller already has. The answer doesn't depend on them: a list
    // without usable items can still be required.
    for (XFANodeImpl* child : list->children()) {
        if (const xqString text = GetXFANodeText(*child);
            child->getTag() == item && !text.isEmpty())
            texts.push_back(text);
    }
    return isRequired(list);
}

bool XFASecurityPseudoModelImpl::getHandler(XFANodeImpl* filter, xqString& handler)
{
    XFANodeImpl* element = childOf(filter, XFATag::filter, XFATag::handler);
    // An empty text leaves the caller's handler as it was.
    if (const xqString text = element ? GetXFANodeText(*element) : xqString(); !text.isEmpty())
        handler = text;
    return isRequired(element);
}

bool XFASecurityPseudoModelImpl::getIssuers(
    XFANodeImpl* certificates, std::vector<xqString>& issuers)
{
    return getTexts(
        childOf(certificates, XFATag::certificates, XFATag::issuers), XFATag::certificate, issuers);
}

bool XFASecurityPseudoModelImpl::getOIDs(XFANodeImpl* certificates, std::vector<xqString>& oids)
{
    return getTexts(childOf(certificates, XFATag::certificates, XFATag::oids), XFATag::oid, oids);
}

bool XFASecurityPseudoModelImpl::getSubjectDNs(
    XFANodeImpl* certificates, std::vector<StringKeyedMap>& names)
{
    XFANodeImpl* list = childOf(certificates, XFATag::certificates, XFATag::subjectDNs);
    if (!list)
        return false;
    // Does not use getTexts(), because each item is split by its own delimiter.
    for (XFANodeImpl* child : list->children()) {
        if (const xqString text = GetXFANodeText(*child);
            child->getTag() == XFATag::subjectDN && !text.isEmpty())
            names.push_back(parseDistinguishedName(text, child->getText(XFATag::delimiter)));
    }
    return isRequired(list);
}

bool XFASecurityPseudoModelImpl::getKeyUsage(XFANodeImpl* certificates, KeyUsageDemands& demands)
{
    // The position is the index in the demands, so crlSign fills demands[6]. The order must match
    // that of KeyUsageDemands, which may not be longer than this table.
    constexpr XFATag usages[] = {XFATag::digitalSignature, XFATag::nonRepudiation,
        XFATag::keyEncipherment, XFATag::dataEncipherment, XFATag::keyAgreement,
        XFATag::keyCertSign, XFATag::crlSign, XFATag::encipherOnly, XFATag::decipherOnly};
    XFANodeImpl* element = childOf(certificates, XFATag::certificates, XFATag::keyUsage);
    for (std::size_t i = 0; element && i < demands.size(); ++i)
        demands[i] = parseYesNo(element->getText(usages[i]));
    return isRequired(element);
}

std::int32_t XFASecurityPseudoModelImpl::parseYesNo(const xqString& text)
{
    // The comparison is exact: "Yes" gives -1, not 1.
    return text == "yes" ? 1 : text == "no" ? 0 : -1;
}

void XFASecurityPseudoModelImpl::readCertificateFilter(
    XFANodeImpl& filter, CertificateFilter& values)
{
    // May be null; the getters then answer false and add nothing. The flags are overwritten but
    // the lists grow, so values should start out empty.
    XFANodeImpl* certificates = childOf(&filter, XFATag::filter, XFATag::certificates);
    values.handlerRequired = getHandler(&filter, values.handler);
    values.issuersRequired = getIssuers(certificates, values.issuers);
    values.oidsRequired = getOIDs(certificates, values.oids);
    values.subjectDNsRequired = getSubjectDNs(certificates, values.subjectDNs);
    values.keyUsageRequired = getKeyUsage(certificates, values.keyUsage);
}
