/*
 * Keeps an XFA model's version and its namespace in step. The version is read from the namespace
 * of the packet the model is given, stays in sourceVersion_, may be raised by judgeVersion when a
 * newer feature is used, and goes back into the elements' namespaces before a save. The namespace
 * a form had before can be kept in a processing instruction, with its version cached in
 * originalVersion_. In both fields 0 means that no version is known.
 */
#include "forms/engine/base/number_text.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/model/reference_mapper.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"

#include <cmath>

namespace {

xqString formatVersion(XFAVersion version)
{
    return FormatEngineNumber(1, false, version / 10.0);
}

// One that was taken out of the document is gone.
xqNodeImpl* ifInPlace(xqNode& instruction)
{
    // Clears the caller's own handle, so that a later write makes a new instruction instead of
    // changing a detached one.
    if (instruction && !instruction->getParentNode())
        instruction = nullptr;
    return instruction.get();
}

}

xqAtom XFAModelImpl::getBaseNS()
{
    return ""_xa;
}

xqAtom XFAModelImpl::getCurrentNS()
{
    return ""_xa;
}

bool XFAModelImpl::isCompatibleNS(xqAtom namespaceURI)
{
    // Only the beginning is compared, so namespaces of one grammar pass whatever version follows
    // the base.
    return !namespaceURI.isEmpty() && namespaceURI.view().starts_with(getBaseNS().view());
}

XFAVersion XFAModelImpl::getVersion()
{
    const XFAVersion highest = getHighestVersion();
    // With a highest version of 36, a source of 33 gives 33, while 40 and 0 both give 36.
    return sourceVersion_ == 0 ? highest : std::min(sourceVersion_, highest);
}

XFAVersion XFAModelImpl::getVersionFromNS(const xqString& namespaceURI)
{
    const auto base = namespaceURI.find(getBaseNS().view());
    const std::size_t start = base.value_or(0) + getBaseNS().view().size();
    const auto end = base ? namespaceURI.findChar('/', start) : std::nullopt;
    // No tenth is exact in binary.
    const double tenths
        = end ? ParseEngineNumber(namespaceURI.substring(start, *end - start)) * 10 + 1e-9 : 0;
    // The small addition keeps a product such as 32.9999999999 from being cut to 32. The cap keeps
    // the cast in range, and NaN or a negative number fails the comparison and gives 0.
    return tenths > 0 ? static_cast<XFAVersion>(std::min(tenths, 1e6)) : 0;
}

xqString XFAModelImpl::buildVersionedNS(XFAVersion version)
{
    // The closing slash is what getVersionFromNS needs to read the number back: 33 puts 3.3/
    // behind the base.
    return version ? xqString(getBaseNS()).append(formatVersion(version)).appendChar('/')
                   : xqString::getEmpty();
}

xqAtom XFAModelImpl::getNS()
{
    if (const XFAVersion version = getVersion())
        return InternAtom(buildVersionedNS(version));
    return getSourceBelow() == XFASourceBelow::update ? getCurrentNS() : XFANodeImpl::getNS();
}

bool XFAModelImpl::isVersionSupported(XFAVersion version, XFAVersion available)
{
    return version <= available;
}

XFASourceBelow XFAModelImpl::getSourceBelow()
{
    return appModel_ ? appModel_->settings.sourceBelow : XFASourceBelow::update;
}

// The version is raised only after the refusals are ruled out: with a highest of 36, a source of
// 30 and a reported use of 33, sourceVersion_ becomes 33 if older sources are to be updated.
XFAVersionVerdict XFAModelImpl::judgeVersion(const XFASince& since, XFAReport report)
{
    const auto refusal = [](bool isFatal) {
        return isFatal ? XFAVersionVerdict::fatal : XFAVersionVerdict::refused;
    };
    if (!appModel_)
        return refusal(false);
    const XFAAppModelImpl::Settings& settings = appModel_->settings;
    // Under maintain this also catches versions above the highest, because getVersion is capped
    // there, so sourceAbove isn't consulted for them. During loading the refusal isn't fatal.
    if (!isVersionSupported(since.version, getVersion())
        && getSourceBelow() == XFASourceBelow::maintain)
        return refusal(!isLoading_);
    if (since.version > getHighestVersion())
        return refusal(settings.sourceAbove == XFASourceAbove::error);
    if (settings.targetVersion && !isVersionSupported(since.version, settings.targetVersion)
        && settings.outputBelow != XFAOutputBelow::update)
        return refusal(settings.outputBelow == XFAOutputBelow::error);
    // A packet that names no version counts as the newest, and mustn't become an old one by this.
    if (report == XFAReport::yes && settings.sourceBelow == XFASourceBelow::update
        && since.version > getVersion())
        sourceVersion_ = since.version;
    return XFAVersionVerdict::allowed;
}

void XFAModelImpl::takeVersionOf(const xqNodeImpl& packet)
{
    const XFAVersion version = getVersionFromNS(packet.getNamespaceURI());
    if (version > getHighestVersion() && appModel_) {
        XFAPseudoModelImpl* host = appModel_->getPseudoModel("$host"_xa);
        const auto name
            = host ? host->getScriptProperty("name"_xq, {.isQuiet = true}) : std::nullopt;
        const bool hasName = name && name->getKind() == XFAScriptValue::Kind::string
            && !name->getString().isEmpty();
        const xqExFull error = MakeXFAError(XFAError::packetTooNew,
            {packet.getNodeName().view(),
                hasName ? name->getString() : formatVersion(getHighestVersion())});
        // Thrown before sourceVersion_ is set, so the old version stays. Under warn the packet's
        // own number is stored, and getVersion caps it.
        if (appModel_->settings.sourceAbove == XFASourceAbove::error)
            throw error;
        addError(error);
    }
    sourceVersion_ = version;
}

void XFAModelImpl::setXMLNode(xqNodeImpl* xml)
{
    // The version comes first, so a throw leaves the old node in place. Setting the same node
    // again doesn't undo a raised version.
    if (xml && xml != getXMLNode())
        takeVersionOf(*xml);
    XFANodeImpl::setXMLNode(xml);
}

void XFAModelImpl::setNodeNamespace(xqNodeImpl& root, xqAtom namespaceURI)
{
    // What lies inside exData is passed over. Elements of foreign namespaces keep theirs, while
    // those with none or a compatible one are changed.
    for (xqNodeImpl* xml = &root; xml;
         xml = xml->getNextInTree(&root, xml->getLocalName() != "exData"_xa))
        if (const xqAtom present = xml->getNamespaceURI(); xml->isElement()
            && present != namespaceURI && (present.isEmpty() || isCompatibleNS(present)))
            SetNamespaceURI(*xml, namespaceURI, {});
}

void XFAModelImpl::setNamespace(xqAtom namespaceURI)
{
    sourceVersion_ = getVersionFromNS(namespaceURI);
    // Must be read before the tree is rewritten, while the old namespace is still there. The call
    // also clears a detached instruction, on which the test of originalVersionPI_ below relies.
    const xqString original = getOriginalNS(true);
    if (getXMLNode())
        setNodeNamespace(*getXMLNode(), namespaceURI);
    if (!originalVersionPI_ && !original.isEmpty() && original.view() != namespaceURI.view()
        && appModel_ && appModel_->settings.recordsOriginalNamespace)
        setOriginalVersionPI(original);
    originalVersion_ = 0;
}

void XFAModelImpl::refreshNamespace()
{
    setNamespace(getNS());
}

void XFAModelImpl::prepareSave(bool)
{
    const DocumentChangeGuard guard(*this);
    if (isNamespaceDirty_ || isModified())
        refreshNamespace();
}

xqString XFAModelImpl::getOriginalNS(bool orPresent)
{
    if (const xqNodeImpl* instruction = ifInPlace(originalVersionPI_))
        return instruction->getNodeValue();
    return orPresent ? xqString(XFANodeImpl::getNS()) : xqString::getEmpty();
}

XFAVersion XFAModelImpl::getOriginalVersion()
{
    // A namespace without a version leaves 0 here, so it is looked up again at the next call.
    if (originalVersion_ == 0) {
        const xqString recorded = getOriginalNS(false);
        originalVersion_
            = getVersionFromNS(recorded.isEmpty() ? xqString(XFANodeImpl::getNS()) : recorded);
    }
    return originalVersion_;
}

void XFAModelImpl::setOriginalVersion(XFAVersion version)
{
    if (version > getVersion())
        return;
    // Set first, because writeOriginalVersionPI builds its text from this field.
    originalVersion_ = version;
    if (version)
        writeOriginalVersionPI();
    else if (xqNodeImpl* instruction = ifInPlace(originalVersionPI_))
        instruction->getParentNode()->removeChild(instruction);
}

void XFAModelImpl::writeOriginalVersionPI()
{
    setOriginalVersionPI(buildVersionedNS(originalVersion_));
}

void XFAModelImpl::setOriginalVersionPI(const xqString& text)
{
    if (xqNodeImpl* instruction = ifInPlace(originalVersionPI_))
        instruction->setNodeValue(text);
    else if (xqElementImpl* packet = getXMLElement())
        originalVersionPI_ = packet->appendChild(
            documentFor(packet).createProcessingInstruction("originalXFAVersion"_xa, text));
}

bool XFAModelImpl::checkVersionCompliance(ReferenceMapper& target)
{
    return validateVersion(target.version, target.availability, XFADepth::deep, nullptr);
}

bool XFAModelImpl::embedsIdentityFont(const xqString& fontName)
{
    const xqNodeImpl* instruction = ifInPlace(embedIdentityFontPI_);
    const xqString names = instruction ? instruction->getNodeValue() : xqString();
    std::size_t position = 0;
    // The search gives an optional, so a match at position 0 counts too. A listed Courier matches
    // any font name that contains it, such as Courier-Bold.
    while (const auto name = names.nextToken(","_xq, position))
        if (fontName.find(*name))
            return true;
    return false;
}
