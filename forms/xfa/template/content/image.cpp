/*
 * Holds a picture as a reference in "href" or as data in its text, and keeps one from hiding the
 * other. Setting a reference empties the text, and embedding data empties the reference; where
 * both are present, the reference is read. Copies, whether cloned or instantiated, also take along
 * the base locations when the application records them.
 */
#include "forms/xfa/template/content/image.h"

#include "forms/engine/base/base64.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/template/content/content_members.h"

xqString XFAImageImpl::getHref()
{
    return GetXFAObjectString(peekAttribute(XFATag::href).get());
}

xqString XFAImageImpl::getHrefOrData()
{
    const xqString href = getHref();
    return href.isEmpty() ? getValue() : href;
}

bool XFAImageImpl::isNull()
{
    const xqAttrImpl* nil = getXMLElement() ? getXMLElement()->getNilAttribute() : nullptr;
    // A reference counts as a value even without any text, unless the element says outright that
    // it is nil.
    if (!getHref().isEmpty() && !(nil && nil->getValueAtom() == "true"_xa))
        return false;
    return XFAContentImpl::isNull();
}

void XFAImageImpl::setAttribute(const XFAAttribute& value, XFATag tag)
{
    const XFANode held(this);
    // Taking over a prototype's empty reference must leave its picture to be taken over too.
    const bool isTakenOver = tag == XFATag::href && value && value->isEmpty()
        && (value == peekAttribute(tag) || requireModel().fragmentContext);
    XFAContentImpl::setAttribute(value, tag);
    // A new reference replaces the embedded picture. A null attribute leaves the text alone.
    if (tag == XFATag::href && value && !isTakenOver)
        setValue(xqString::getEmpty());
}

void XFAImageImpl::setImageData(std::string_view bytes, const xqString& contentType)
{
    const XFANode held(this);
    // Stored here because setEmbeddedData passes over an empty type, while this writes it.
    setText(contentType, XFATag::contentType);
    setEmbeddedData(EncodeBase64(bytes, true));
}

void XFAImageImpl::setEmbeddedData(const xqString& text, const xqString& contentType)
{
    const XFANode held(this);
    // Calls the base class, since the override above would empty the text and notify once more.
    // The reference goes first, so that peers told by setValue already read the new data.
    XFAContentImpl::setAttribute(XFAStringImpl::fromText(xqString::getEmpty()), XFATag::href);
    if (!contentType.isEmpty())
        setText(contentType, XFATag::contentType);
    setEnum(XFATransferEncoding::base64, XFATag::transferEncoding);
    setValue(text);
}

XFAAttribute XFAImageImpl::getDefaultAttribute(XFATag tag)
{
    return tag == XFATag::contentType ? XFAStringImpl::fromText("image/*"_xq)
                                      : XFAContentImpl::getDefaultAttribute(tag);
}

bool XFAImageImpl::isSameValue(XFAContentImpl& other)
{
    auto* image = castObject<XFAImageImpl>(&other);
    // The content type isn't compared, only the reference or, without one, the data.
    return image && IsSameXFAText(getHrefOrData(), image->getHrefOrData());
}

void XFAImageImpl::passBaseLocationsTo(XFANodeImpl* copy)
{
    auto* image = castObject<XFAImageImpl>(copy);
    const XFAAppModelImpl* appModel = getAppModel();
    if (!image || !appModel || !appModel->settings.recordsBaseLocations)
        return;
    const std::vector<xqFileId>& present = appModel->settings.baseLocations;
    image->baseLocations_ = baseLocations_;
    // The present locations follow those of the source: with 1 there and 2 and 3 present, the copy
    // has 1, 2, 3. Duplicates stay.
    image->baseLocations_.insert(image->baseLocations_.end(), present.begin(), present.end());
}

XFANode XFAImageImpl::clone(XFANodeImpl* parent, XFADepth depth)
{
    const XFANode copy = XFAContentImpl::clone(parent, depth);
    passBaseLocationsTo(copy.get());
    return copy;
}

XFANodeImpl* XFAImageImpl::instantiate(XFANodeImpl& parent, XFAProtoMode mode)
{
    XFANodeImpl* copy = XFAContentImpl::instantiate(parent, mode);
    passBaseLocationsTo(copy);
    return copy;
}

const XFAScriptClass& XFAImageImpl::scriptClass()
{
    return GetContentScriptClass<&XFAImageImpl::getHrefOrData, &XFAImageImpl::setFromText>("image");
}
