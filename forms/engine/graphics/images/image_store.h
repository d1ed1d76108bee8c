#pragma once

#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/file_id.h"
#include "forms/engine/base/measurement.h"
#include "forms/engine/graphics/images/image_data.h"
#include "forms/engine/graphics/images/image_handler.h"

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

// Where an image comes from. Equal sources share one decoded image.
struct xqGfxImageSource {
    enum class Encoding { none, base64, package };

    xqString value; // a name or address, or the encoded file itself
    bool isReference = false;
    std::vector<xqFileId> searchPaths = {}; // folders where a reference is looked for first
    Encoding encoding = Encoding::base64;

    bool operator==(const xqGfxImageSource& other) const;
};

// The images of one form, by the keys that its owner gives them. An image is decoded when somebody
// first asks for it.
class xqGfxImageStore {
public:
    static constexpr std::int64_t noLimit = -1;
    static constexpr std::size_t maxEntries = 32768;
    static constexpr std::uint32_t noIndex = UINT32_MAX;

    // The limit is the number of bytes of pixels to keep. Beyond it, those images go that were
    // decoded first; the last one always stays.
    xqGfxImageStore(
        const xqString& basePath, const xqString& secondaryBase, std::int64_t byteBudget)
        : secondaryBase(secondaryBase)
        , basePath_(basePath)
        , byteBudget_(byteBudget)
    {
    }

    // Relative references that aren't found at the first location are looked for here.
    xqString secondaryBase;
    // Loads all references; without one, they are files and addresses.
    std::unique_ptr<gfxImageHandler> handler;
    // A form can name any file of the machine, so whoever answers for the document decides whether
    // local files are opened. As long as they aren't, none seems to exist.
    bool allowsLocalFiles = false;
    std::int64_t maxSwollenBytes = std::int64_t{256} << 20;

    void clear();
    // Raises EngineError::internal when the store is full.
    void setImage(const xqString& key, const xqGfxImageSource& source);
    void removeImage(const xqString& key);
    // Gives the decoded image up, and its source as well unless another key has it.
    void unloadImage(const xqString& key);

    bool hasImage(const xqString& key) const { return keys_.contains(key); }
    bool isReference(const xqString& key) const;
    const xqString& getValue(const xqString& key) const; // empty for unknown keys
    // noIndex for unknown keys. No two images ever have the same.
    std::uint32_t getIndex(const xqString& key) const;
    bool hasIndex(std::uint32_t index) const { return entries_.contains(index); }

    // Null for unknown keys, and for references that aren't decoded yet when only those that are
    // were asked for. The image stays the store's, which may delete it when it decodes another one.
    // An image that can't be decoded raises the decoder's message. Small files that unpack to huge
    // images raise EngineError::outOfMemory once they have maxSwollenBytes together.
    const xqGfxImageData* getDecodedImage(
        const xqString& key, bool cachedOnly = false, bool allowsTiles = false);
    std::unique_ptr<xqGfxImageData> getImageCopy(
        const xqString& key, bool cachedOnly = false, bool allowsTiles = false);
    struct Info {
        std::int32_t bitsPerPixel = -1;
        xqGfxImageData::ColourModel colourModel = xqGfxImageData::ColourModel::none;
    };
    Info getImageInfo(const xqString& key, bool allowsTiles = false);
    // The size on paper; 0 without an image.
    xqMeasurement getWidth(const xqString& key);
    xqMeasurement getHeight(const xqString& key);

    // The file or address that a reference stands for. Raises ImageError::imageMissing when there
    // is none.
    xqString resolveReference(const xqString& href, const std::vector<xqFileId>& searchPaths = {});
    std::string readReferenceBytes(
        const xqString& href, const std::vector<xqFileId>& searchPaths = {});
    xqString readReferenceAsBase64(
        const xqString& href, const std::vector<xqFileId>& searchPaths = {});

private:
    struct Entry {
        xqGfxImageSource source;
        std::size_t keyCount = 0;
        std::unique_ptr<xqGfxImageData> image;
        std::uint64_t decodeStamp = 0; // while there is an image
        std::int64_t swollenBytes = 0;
        bool isTooLarge = false;
        std::optional<xqExFull> failures[2]; // without and with tiles: a file fails each time
    };

    Entry* findEntry(const xqString& key) const;
    void dropImage(Entry& entry);
    void unloadEntry(Entry& entry);
    void forgetSource(const Entry& entry);
    std::unique_ptr<xqGfxImageData> decodeInlineImage(
        const xqString& key, const xqGfxImageSource& source, bool allowsTiles) const;
    std::unique_ptr<xqGfxImageData> loadReferencedImage(const xqGfxImageSource& source);
    void noteDecoded(Entry& entry);

    std::optional<xqString> resolveAgainstBase(xqString& base, const xqString& name) const;
    bool isAllowed(const xqFileId& file) const { return allowsLocalFiles || !file.isLocal(); }
    bool isAvailable(const xqFileId& file) const { return isAllowed(file) && file.exists(); }

    xqString basePath_;
    std::unordered_map<xqString, std::uint32_t> keys_;
    std::unordered_map<std::uint32_t, std::unique_ptr<Entry>> entries_;
    std::uint32_t nextIndex_ = 0;
    struct SourceHash {
        std::size_t operator()(const xqGfxImageSource& source) const noexcept
        {
            return std::hash<xqString>{}(source.value);
        }
    };
    std::unordered_map<xqGfxImageSource, std::uint32_t, SourceHash> indices_;
    std::map<std::uint64_t, Entry*> decoded_; // by their stamps
    std::int64_t swollenBytes_ = 0; // by which inline images outgrow any photo or scan
    std::uint64_t decodeCounter_ = 0;
    std::int64_t byteBudget_;
    std::int64_t bytesHeld_ = 0;
};
