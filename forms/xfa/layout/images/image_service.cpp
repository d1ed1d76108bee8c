/*
 * Finds the picture that belongs to a node of the form, keeps it in a store and gives it out as
 * pixels, size, reference or cache key. Registering a node resolves its source, from an embedded
 * object, bound data or its own value, and stores it under a key; the getters then go by the same
 * key. The key belongs to the data node where there is one, so fields bound to the same data share
 * a picture. Pictures of nodes that have left the form are let go by clearNodeLists, one call
 * later than their keys.
 */
#include "forms/xfa/layout/images/image_service.h"

#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/names/common_texts.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "forms/xfa/layout/images/href_service.h"
#include "forms/xfa/template/content/image.h"

namespace {

using Encoding = xqGfxImageSource::Encoding;
using ColourModel = xqGfxImageData::ColourModel;

[[noreturn]] void failFor(XFANodeImpl& node, const xqExFull& cause)
{
    const xqString name = node.getName().isEmpty() ? node.getSOMExpression(node.getModel())
                                                   : xqString(node.getName());
    xqExFull error = MakeXFAError(XFAError::cannotLoadImage, {name.view()});
    error.appendMessages(cause, true);
    throw error;
}

// The result of the work is passed on. An xqExFull comes out as cannotLoadImage with the node's
// name and the cause's messages appended, so the node must not be null; other exceptions pass
// through.
template <class Work> auto blaming(const XFANode& node, Work work)
{
    try {
        return work();
    } catch (const xqExFull& cause) {
        failFor(*node, cause);
    }
}

void requireBase64(XFANodeImpl& node, std::string_view encoding)
{
    if (encoding != "base64")
        failFor(node, MakeXFAError(XFAError::unsupportedImageEncoding, {encoding}));
}

bool allowsTiles(const XFANode& node)
{
    return node && node->hasCompatibilityFlag(XFACompatibilityFlag::tiledTiffImageSupport);
}

// Null for anything but a data value and a field that is bound.
XFANodeImpl* dataOf(const XFANode& node)
{
    if (auto* field = castObject<XFAFormFieldImpl>(node.get()))
        return field->getDataNode();
    return castObject<XFADataValueImpl>(node.get());
}

XFAImageImpl* posterOf(XFANodeImpl& object)
{
    return object.getText(XFATag::classId) == xfaSWFPlayerClassId
        ? castObject<XFAImageImpl>(object.getChildByTag(XFATag::image, 0))
        : nullptr;
}

XFAImageImpl* valueImageOf(const XFANode& node)
{
    return castObject<XFAImageImpl>(PeekXFAChoice(node, XFATag::value));
}

xqString hrefOf(XFANodeImpl& image)
{
    const XFAAttribute href = image.peekAttribute(XFATag::href);
    return href ? href->toString() : xqString::getEmpty();
}

xqString normalisedFileNameOf(XFANodeImpl& image)
{
    constexpr std::string_view key = "normalizedFileName=";
    xqString name;
    // Takes the text between the quote after the equals sign and the next one of its kind: 'a.png'
    // gives a.png. Without a closing quote the instruction is ignored, and of several good ones
    // the last wins.
    for (const xqString& instruction : image.getPIData("formServer"_xa, XFAInherit::yes)) {
        const std::size_t start = instruction.view().find(key);
        if (start == key.npos)
            continue;
        const std::string_view quoted = instruction.view().substr(start + key.size());
        if (const auto end = quoted.empty() ? key.npos : quoted.find(quoted[0], 1); end != key.npos)
            name = xqString(quoted.substr(1, end - 1));
    }
    return name;
}

// The name that the template gives goes with the template's reference.
bool hasOtherHrefThanTemplate(XFAImageImpl& image)
{
    // An image outside a form model, or one without an href of its own, still goes with the
    // template.
    if (!XFAFormModelImpl::of(&image) || !image.isPropertySpecified(XFATag::href, XFAInherit::no))
        return false;
    XFAProtoableNodeImpl* design = image.getProto();
    return !design || !design->isPropertySpecified(XFATag::href, XFAInherit::no)
        || hrefOf(*design) != hrefOf(image);
}

XFAImageService::ImageSource readTemplateImage(XFANodeImpl& node, XFAImageImpl& image)
{
    const xqString href = hrefOf(image);
    const xqString encoding = image.getText(XFATag::transferEncoding);
    if (href.isEmpty()) {
        requireBase64(node, encoding);
        return {{image.getValue()}, {}};
    }
    // A picture in the package has an href too but isn't marked as a reference, so registerImage
    // keeps its node out of hrefImageNodes.
    const bool isInPackage = encoding == "package";
    return {{href, !isInPackage, image.getBaseLocations(),
                isInPackage ? Encoding::package : Encoding::none},
        hasOtherHrefThanTemplate(image) ? xqString() : normalisedFileNameOf(image)};
}

xqAtom hrefOfData(XFANodeImpl& data, const xqElementImpl& element)
{
    // An href without a namespace comes first, even when it is empty. Otherwise the first one
    // counts whose namespace the data's model accepts.
    if (element.hasAttributeNS(""_xa, "href"_xa))
        return element.getAttribute("href"_xa);
    for (const auto& attribute : element.getAttributes())
        if (attribute->getLocalName() == "href"_xa && data.getModel()
            && data.getModel()->isCompatibleNS(attribute->getNamespaceURI()))
            return element.getAttributeValueNS(attribute->getNamespaceURI(), "href"_xa);
    return ""_xa;
}

XFAImageService::ImageSource readDataImage(const XFANode& node, XFANodeImpl& data)
{
    // An href wins over the content of the element, which is then not looked at. The encoding is
    // checked just where one is given.
    if (const xqElementImpl* element = data.getXMLElement()) {
        if (const xqAtom href = hrefOfData(data, *element); !href.isEmpty()) {
            XFAImageImpl* image = valueImageOf(node);
            return {{xqString(href), true, {}, Encoding::none},
                image ? normalisedFileNameOf(*image) : xqString()};
        }
        if (element->hasAttributeNS(""_xa, "transferEncoding"_xa))
            requireBase64(*node, element->getAttribute("transferEncoding"_xa).view());
    }
    auto* value = castObject<XFADataValueImpl>(&data);
    return {{value ? value->getValue() : xqString()}, {}};
}

}

void XFANodeSet::add(const XFANode& node)
{
    // One past the last place, so list() gives the nodes in the order of adding. Adding a node
    // again keeps its first place; after a removal it goes to the end.
    const std::uint64_t place = nodes_.empty() ? 0 : nodes_.rbegin()->first + 1;
    if (places_.emplace(node.get(), place).second)
        nodes_.emplace(place, node);
}

void XFANodeSet::remove(const XFANode& node)
{
    if (const auto place = places_.extract(node.get()))
        nodes_.erase(place.mapped());
}

std::vector<XFANode> XFANodeSet::list() const
{
    std::vector<XFANode> nodes;
    for (const auto& [place, node] : nodes_)
        nodes.push_back(node);
    return nodes;
}

XFAImageService::XFAImageService(const XFANode& common)
    : store_(GetTemplateBase(common), GetTemplateUri(common), xqGfxImageStore::noLimit)
{
}

XFAImageService::Key XFAImageService::getImageKey(const XFANode& node)
{
    // A barcode's picture belongs to the field itself, so it gets a key of its own even when the
    // field is bound.
    XFANodeImpl* data
        = GetXFATag(PeekXFAChoice(node, XFATag::ui)) == XFATag::barcode ? nullptr : dataOf(node);
    if (!data && !IsXFAKindOf(node, classField) && !IsXFAKindOf(node, classDraw))
        return {xqString::getEmpty()};
    XFANodeImpl* owner = data ? data : node.get();
    KeyedNode& keyed = keys_[owner];
    // The count just goes up, so a key isn't given out again after its node is gone. Keys are
    // digits without an underscore, which getImageByCacheKey relies on.
    if (!keyed.node)
        keyed = {owner, xqString(std::to_string(++keyCount_))};
    return {keyed.key, data != nullptr};
}

XFAImageService::ImageSource XFAImageService::resolveImageSource(const XFANode& node)
{
    XFAImageImpl* image = nullptr;
    // An embedded object is settled by its poster, without a look at bound data or the value, even
    // when there is no poster.
    if (XFANodeImpl* widget = PeekXFAChoice(node, XFATag::ui);
        GetXFATag(widget) == XFATag::exObject)
        image = posterOf(*widget);
    else if (XFANodeImpl* data = dataOf(node))
        return readDataImage(node, *data);
    else
        image = valueImageOf(node);
    return image ? readTemplateImage(*node, *image) : ImageSource{{.encoding = Encoding::none}, {}};
}

bool XFAImageService::hasImage(const XFANode& node) const
{
    XFAImageImpl* image = valueImageOf(node);
    XFANodeImpl* widget = PeekXFAChoice(node, XFATag::ui);
    if (!image && GetXFATag(widget) == XFATag::exObject)
        image = posterOf(*widget);
    if (!image)
        return GetXFATag(widget) == XFATag::barcode;
    return !hrefOf(*image).isEmpty() || !image->getValue().isEmpty();
}

void XFAImageService::registerImage(const XFANode& node)
{
    const ImageSource image = resolveImageSource(node);
    const xqGfxImageSource& source = image.source;
    // An empty source removes what was registered before, so registering again also serves for a
    // picture that has been cleared.
    if (source.value.isEmpty())
        return removeImage(node);
    const xqString key = getImageKey(node).text;
    // May throw; the lists and names below are then as they were.
    blaming(node, [&] { store_.setImage(key, source); });
    // A node can turn from a reference into embedded data or back, so the list is corrected both
    // ways.
    if (source.isReference)
        hrefImageNodes.add(node);
    else
        hrefImageNodes.remove(node);
    registeredImageNodes.add(node);
    if (image.normalisedFileName.isEmpty())
        normalisedFileNames_.erase(key);
    else
        normalisedFileNames_[key] = image.normalisedFileName;
}

void XFAImageService::registerImageData(
    const XFANode& node, const xqString& data, Encoding encoding)
{
    blaming(node, [&] { store_.setImage(getImageKey(node).text, {data, false, {}, encoding}); });
    registeredImageNodes.add(node);
}

void XFAImageService::forgetKey(const xqString& key)
{
    store_.removeImage(key);
    normalisedFileNames_.erase(key);
}

void XFAImageService::removeImage(const XFANode& node)
{
    forgetKey(getImageKey(node).text);
    hrefImageNodes.remove(node);
    registeredImageNodes.remove(node);
}

bool XFAImageService::isRegistered(const XFANode& node)
{
    return store_.hasImage(getImageKey(node).text);
}

void XFAImageService::clearNodeLists()
{
    hrefImageNodes = registeredImageNodes = pendingRichMediaNodes = {};
    // These are the keys found by the call before. Their pictures outlive the nodes by one round,
    // so a cache key handed out before can still be served. The exchange empties the list, which
    // is then filled anew below.
    for (const xqString& key : std::exchange(keysOfGone_, {}))
        forgetKey(key);
    std::erase_if(keys_, [&](const auto& entry) {
        const auto& [node, key] = entry.second;
        const bool isGone = !node->getModel() || !node->getParent();
        if (isGone)
            keysOfGone_.push_back(key);
        return isGone;
    });
}

xqMeasurement XFAImageService::getImageWidth(const XFANode& node)
try {
    // Here a failure gives zero and doesn't reach the caller, unlike in getImage.
    return store_.getWidth(getImageKey(node).text);
} catch (const xqExFull&) {
    return {};
}

xqMeasurement XFAImageService::getImageHeight(const XFANode& node)
try {
    return store_.getHeight(getImageKey(node).text);
} catch (const xqExFull&) {
    return {};
}

std::unique_ptr<xqGfxImageData> XFAImageService::getImage(const XFANode& node, std::uint32_t* slot)
{
    const xqString key = getImageKey(node).text;
    // Set before the loading, so the caller has it even when that throws.
    if (slot)
        *slot = store_.getIndex(key);
    return blaming(node, [&] { return store_.getImageCopy(key, false, allowsTiles(node)); });
}

xqString XFAImageService::getCacheKey(const XFANode& node, std::uint32_t* slot)
{
    const xqString key = getImageKey(node).text;
    if (slot)
        *slot = store_.getIndex(key);
    const xqGfxImageData* image
        = blaming(node, [&] { return store_.getDecodedImage(key, false, allowsTiles(node)); });
    if (!image || image->colourModel == ColourModel::none)
        return xqString::getEmpty();

    ColourModel model = image->colourModel;
    std::int32_t bits = image->bitsPerComponent;
    const ImageOutputSettings& device = outputSettings;
    // Describes the picture as the device will get it: plain gray, and anything on a device
    // without colour, counts as gray of at most 8 bits, or as bilevel where gray1BitA is the one
    // gray setting that is on. A 16-bit gray picture gets 8.
    if (model == ColourModel::bilevel || model == ColourModel::gray || !device.hasColour()) {
        const bool isBilevel = device.gray1BitA
            && !(device.gray1BitB || device.gray2Bit || device.gray4Bit || device.gray8Bit);
        model = isBilevel ? ColourModel::bilevel : ColourModel::gray;
        bits = std::min(bits, 8);
    }
    return xqString(
        std::to_string(static_cast<int>(model)) + "_" + std::to_string(bits) + "_" + key.c_str());
}

std::unique_ptr<xqGfxImageData> XFAImageService::getImageByCacheKey(const xqString& cacheKey)
{
    // Takes what follows the last underscore: "_8_17" at the end gives key 17. Without an
    // underscore, npos + 1 is 0 and the whole text is the key.
    return store_.getImageCopy(xqString(cacheKey.view().substr(cacheKey.view().rfind('_') + 1)));
}

xqString XFAImageService::getImageHref(const XFANode& node, xqString* normalisedName)
{
    const auto [key, isDataBound] = getImageKey(node);
    ImageSource found;
    // A registered reference is answered from the store. Failing that, bound data is read afresh,
    // and another node has no href.
    if (store_.isReference(key)) {
        const auto name = normalisedFileNames_.find(key);
        found = {{store_.getValue(key), true},
            name == normalisedFileNames_.end() ? xqString() : name->second};
    } else if (isDataBound)
        found = resolveImageSource(node);
    if (normalisedName && !found.normalisedFileName.isEmpty())
        *normalisedName = found.normalisedFileName;
    return found.source.isReference ? found.source.value : xqString::getEmpty();
}

std::string XFAImageService::readImageBytes(
    const xqString& href, const std::vector<xqFileId>& locations)
try {
    return store_.readReferenceBytes(href, locations);
} catch (const xqExFull&) {
    return {};
}

xqString XFAImageService::readImageText(
    const xqString& href, const std::vector<xqFileId>& locations)
try {
    return store_.readReferenceAsBase64(href, locations);
} catch (const xqExFull&) {
    return xqString::getEmpty();
}
