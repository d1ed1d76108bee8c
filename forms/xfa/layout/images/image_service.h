#pragma once

#include "forms/engine/graphics/images/image_store.h"
#include "forms/xfa/dom/node/node.h"
#include "forms/xfa/dom/storage/services.h"

struct xqExObjSwfData;

// What the output device takes.
struct ImageOutputSettings {
    bool grayPolarity = false; // zero is black
    bool colourOutputA = false, colourOutputB = false; // colour needs both
    bool gray1BitA = true, gray1BitB = false, gray2Bit = false, gray4Bit = false, gray8Bit = true;

    bool hasColour() const { return colourOutputA && colourOutputB; }
};

// Each node once, in the order in which they came.
class XFANodeSet {
public:
    void add(const XFANode& node);
    void remove(const XFANode& node);
    std::vector<XFANode> list() const;

private:
    std::map<std::uint64_t, XFANode> nodes_;
    std::unordered_map<const XFANodeImpl*, std::uint64_t> places_;
};

// The pictures of an XFA form's fields and draws. They come from the form itself, from the handler
// or from an address, and never from a file of the machine.
//
// What goes wrong with a node's picture raises XFAError::cannotLoadImage, followed by the cause.
class XFAImageService final : public XFAService {
public:
    explicit XFAImageService(const XFANode& common); // "present.common", or null

    ImageOutputSettings outputSettings;
    void setDocumentPath(const xqString& path) { store_.secondaryBase = path; }
    void setImageHandler(const gfxImageHandler& handler) { store_.handler = handler.clone(); }

    // A bound field shares its data's key, but for barcodes, whose pictures show the same data in
    // different ways. No key is given twice; what can have no picture has the empty one.
    struct Key {
        xqString text;
        bool isDataBound = false;
    };
    Key getImageKey(const XFANode& node);

    struct ImageSource {
        xqGfxImageSource source; // its value is empty where there is no picture
        xqString normalisedFileName;
    };
    ImageSource resolveImageSource(const XFANode& node);
    bool hasImage(const XFANode& node) const; // every barcode has

    // Nothing is decoded before somebody asks for it. A node without a picture loses the one that
    // it had.
    void registerImage(const XFANode& node);
    void registerImageData(
        const XFANode& node, const xqString& data, xqGfxImageSource::Encoding encoding);
    void removeImage(const XFANode& node);
    bool isRegistered(const XFANode& node);
    // Also forgets the nodes that have left their model. Their pictures stay until the next time:
    // those that the layout makes anew, like page areas, mostly show the same ones.
    void clearNodeLists();
    XFANodeSet hrefImageNodes;
    XFANodeSet registeredImageNodes;
    XFANodeSet pendingRichMediaNodes; // that name media while there is no handler

    // These two give 0 for a picture that can't be had.
    xqMeasurement getImageWidth(const XFANode& node);
    xqMeasurement getImageHeight(const XFANode& node);
    // Null, or the empty text, unless it is registered. `slot` gets its place in the store.
    std::unique_ptr<xqGfxImageData> getImage(const XFANode& node, std::uint32_t* slot = nullptr);
    xqString getCacheKey(
        const XFANode& node, std::uint32_t* slot = nullptr); // as the device has it
    std::unique_ptr<xqGfxImageData> getImageByCacheKey(const xqString& cacheKey);
    bool hasSlot(std::uint32_t slot) const { return store_.hasIndex(slot); } // for any node

    // Empty for an embedded picture. The name stays as it is unless one is known.
    xqString getImageHref(const XFANode& node, xqString* normalisedName = nullptr);
    // Empty when the reference leads nowhere.
    std::string readImageBytes(const xqString& href, const std::vector<xqFileId>& locations = {});
    xqString readImageText(
        const xqString& href, const std::vector<xqFileId>& locations = {}); // Base64

    // The reference is what their errors name. The second is false when it leaves the picture
    // alone.
    void adaptImageToDevice(xqGfxImageData& image, const xqString& reference) const;
    bool convertToDeviceGray(xqGfxImageData& image, const xqString& reference) const;

    // Rich media. The first two raise XFAError::cannotPrepareMedia behind the cause.

    void prepareRichMediaPoster(const XFANode& field);
    std::unique_ptr<xqExObjSwfData> getRichMediaDescription(
        const XFANode& field); // null without media
    enum class MediaPass { poster, description, descriptionWithContents };
    void collectRichMedia(const XFANode& field, xqExObjSwfData& media, MediaPass pass);

private:
    struct KeyedNode {
        XFANode node; // held, so that no other gets its address
        xqString key;
    };

    void collectRichMediaAssets(XFANodeImpl& extras, xqExObjSwfData& media, MediaPass pass);
    void forgetKey(const xqString& key);

    xqGfxImageStore store_;
    std::unordered_map<const XFANodeImpl*, KeyedNode> keys_;
    std::vector<xqString> keysOfGone_;
    std::int64_t keyCount_ = 0;
    std::unordered_map<xqString, xqString> normalisedFileNames_; // by key
};
