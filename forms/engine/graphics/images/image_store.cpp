/*
 * Keeps images by key, decodes them on demand and limits the memory they take. A key leads to an
 * index, the index to an entry, and equal sources lead to the same entry, which counts its keys
 * and goes with the last of them. getDecodedImage does the work for the other getters: it decodes,
 * charges the image against the limit for swollen files and then lets noteDecoded push out the
 * oldest images. Every path that gives up decoded pixels while the entry lives on or is removed
 * goes through dropImage, which keeps the totals right.
 */
#include "forms/engine/graphics/images/image_store.h"

#include "forms/engine/base/base64.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/graphics/images/image.h"
#include "forms/engine/graphics/images/image_error_ids.h"

#include <algorithm>
#include <utility>

namespace {

std::int64_t sizeOf(const xqGfxImageData& image)
{
    // Counts the pixels alone; alpha and the kept file are not part of the budget.
    return std::ssize(image.pixels);
}

// A scan has some fifty times the bytes of its file, a blank one more.
std::int64_t getSwollenBytes(const xqGfxImageData& image, const xqGfxImageSource& source)
{
    // Compared with the encoded text and not with the file: 400 characters allow 40,000 bytes, so
    // 250,000 bytes of pixels count as 210,000 swollen ones. References count as 0.
    constexpr std::int64_t usualGrowth = 100;
    return source.isReference
        ? 0
        : std::max<std::int64_t>(sizeOf(image) - usualGrowth * std::ssize(source.value.view()), 0);
}

xqMeasurement lengthOf(std::int32_t pixels, double pixelsPerInch)
{
    constexpr double defaultResolution = 72;
    // A resolution of 0 means that the file gave none; 144 pixels are then 2 inches.
    return xqMeasurement::of(
        pixels / (pixelsPerInch > 0 ? pixelsPerInch : defaultResolution), MeasureUnit::inch);
}

}

// Where a file is looked for matters to references alone.
bool xqGfxImageSource::operator==(const xqGfxImageSource& other) const
{
    // The folders count in their order, since the first hit wins. SourceHash looks at the value
    // alone, which agrees with this: equal sources have equal values.
    return isReference == other.isReference && encoding == other.encoding && value == other.value
        && (!isReference
            || std::ranges::equal(
                searchPaths, other.searchPaths, {}, &xqFileId::getName, &xqFileId::getName));
}

void xqGfxImageStore::clear()
{
    // nextIndex_ goes on from where it was, so an index from before can't come to mean another
    // image.
    keys_.clear();
    indices_.clear();
    decoded_.clear();
    entries_.clear();
    bytesHeld_ = swollenBytes_ = 0;
}

xqGfxImageStore::Entry* xqGfxImageStore::findEntry(const xqString& key) const
{
    const auto found = keys_.find(key);
    return found == keys_.end() ? nullptr : entries_.at(found->second).get();
}

void xqGfxImageStore::setImage(const xqString& key, const xqGfxImageSource& source)
{
    // Setting the same source again keeps the decoded image. After an unload that emptied the
    // source, it counts as a new one.
    if (const Entry* old = findEntry(key); old && old->source == source)
        return;

    const auto known = indices_.find(source);
    const bool isNew = known == indices_.end();
    // Checked before anything changes, so a full store keeps the key's old image. The entry that
    // the key would give up is still counted here.
    if (isNew && entries_.size() >= maxEntries)
        ThrowEngineError(EngineError::internal);
    const auto index = isNew ? nextIndex_++ : known->second;
    if (isNew) {
        entries_.emplace(index, std::make_unique<Entry>(Entry{source}));
        indices_.emplace(source, index);
    }
    ++entries_.at(index)->keyCount;
    removeImage(key);
    keys_[key] = index;
}

void xqGfxImageStore::removeImage(const xqString& key)
{
    const auto found = keys_.find(key);
    if (found == keys_.end())
        return;
    const auto entry = entries_.find(found->second);
    // The entry stays as long as other keys use it.
    keys_.erase(found);
    if (--entry->second->keyCount > 0)
        return;
    dropImage(*entry->second);
    // Looks the index up in entries_, so it has to run before the entry is erased.
    forgetSource(*entry->second);
    entries_.erase(entry);
}

void xqGfxImageStore::unloadImage(const xqString& key)
{
    if (Entry* entry = findEntry(key))
        unloadEntry(*entry);
}

void xqGfxImageStore::unloadEntry(Entry& entry)
{
    // An entry that isn't decoded keeps its source, so unloading twice or too early does no harm
    // to it.
    if (!entry.image)
        return;
    dropImage(entry);
    if (entry.keyCount > 1)
        return;
    // Must come before the value is emptied, because the lookup needs the source as it was.
    // Setting the former source later creates a new entry.
    forgetSource(entry);
    entry.source.value = {};
}

void xqGfxImageStore::forgetSource(const Entry& entry)
{
    const auto found = indices_.find(entry.source);
    // An unloaded entry may by now equal the source of another one; only its own mapping may go.
    if (found != indices_.end() && entries_.at(found->second).get() == &entry)
        indices_.erase(found);
}

void xqGfxImageStore::dropImage(Entry& entry)
{
    if (!entry.image)
        return;
    // The size must be taken while the pixels are there. The exchange sets the entry's share to 0,
    // so it is given back only once.
    bytesHeld_ -= sizeOf(*entry.image);
    swollenBytes_ -= std::exchange(entry.swollenBytes, 0);
    decoded_.erase(entry.decodeStamp);
    entry.image.reset();
}

bool xqGfxImageStore::isReference(const xqString& key) const
{
    const Entry* entry = findEntry(key);
    return entry && entry->source.isReference;
}

// The reference points into the entry and lasts no longer than its source does.
const xqString& xqGfxImageStore::getValue(const xqString& key) const
{
    static const xqString none;
    const Entry* entry = findEntry(key);
    return entry ? entry->source.value : none;
}

std::uint32_t xqGfxImageStore::getIndex(const xqString& key) const
{
    const auto found = keys_.find(key);
    return found == keys_.end() ? noIndex : found->second;
}

const xqGfxImageData* xqGfxImageStore::getDecodedImage(
    const xqString& key, bool cachedOnly, bool allowsTiles)
{
    Entry* entry = findEntry(key);
    // A decoded image answers every request, whichever value of allowsTiles it was decoded with.
    if (!entry || entry->image)
        return entry ? entry->image.get() : nullptr;
    // Inline images are decoded even then, as they need no file or network.
    if (entry->source.isReference && cachedOnly)
        return nullptr;
    // Stays set for the life of the entry, so a refused file isn't unpacked again, even after
    // others have made room.
    if (entry->isTooLarge)
        ThrowEngineError(EngineError::outOfMemory);
    std::optional<xqExFull>& failure = entry->failures[allowsTiles];
    if (failure)
        throw xqExFull(*failure);
    std::unique_ptr<xqGfxImageData> image;
    try {
        image = entry->source.isReference ? loadReferencedImage(entry->source)
                                          : decodeInlineImage(key, entry->source, allowsTiles);
    } catch (const xqExFull& error) {
        // Inline data fails the same way each time, so the error is kept and thrown again. A
        // reference may be there at the next attempt and is tried anew.
        if (!entry->source.isReference)
            failure = error;
        throw;
    }
    const std::int64_t swollenBytes = getSwollenBytes(*image, entry->source);
    // Images that don't swell are let in even when the limit has been reached.
    entry->isTooLarge = swollenBytes > 0 && swollenBytes_ + swollenBytes > maxSwollenBytes;
    if (entry->isTooLarge)
        ThrowEngineError(EngineError::outOfMemory);
    entry->image = std::move(image);
    swollenBytes_ += entry->swollenBytes = swollenBytes;
    // Needs the image in its entry to count it. It can't drop this one, which has the newest stamp
    // and would be the last left.
    noteDecoded(*entry);
    return entry->image.get();
}

std::unique_ptr<xqGfxImageData> xqGfxImageStore::decodeInlineImage(
    const xqString& key, const xqGfxImageSource& source, bool allowsTiles) const
{
    if (source.encoding != xqGfxImageSource::Encoding::base64)
        ThrowEngineMessage(xqMessage(ImageError::unsupportedEncoding, "NONE"_xq));
    auto image = std::make_unique<xqGfxImageData>();
    try {
        const std::string bytes = DecodeBase64(source.value);
        xqFixedMemoryStreamFile stream(bytes);
        xqGfxImage(stream, *image).decode(allowsTiles);
    } catch (xqExFull& error) {
        // Caught as non-const so that the rethrown error carries both messages, the decoder's
        // cause first and then the key.
        error.appendMessages(xqExFull(xqMessage(ImageError::cannotDecode, key)), true);
        throw;
    }
    image->sourceKind = xqGfxImageData::SourceKind::inlineData;
    return image;
}

std::unique_ptr<xqGfxImageData> xqGfxImageStore::loadReferencedImage(const xqGfxImageSource& source)
{
    auto image = std::make_unique<xqGfxImageData>();
    xqString location = source.value;
    // A handler that returns false leaves the reference to the search among files and addresses.
    if (xqMemoryStreamFile own; handler && handler->loadImage(source.value, own)) {
        // The handler's writing left the position at the end of the file.
        own.seek(0);
        xqGfxImage(own, *image).decode(false);
    } else {
        location = resolveReference(source.value, source.searchPaths);
        xqStreamFile stream(xqFileId(location), {});
        xqGfxImage(stream, *image).decode(false);
    }
    image->sourceInfo[2] = image->sourceInfo[4] = image->sourceInfo[5] = location;
    // Read after resolving, which may have added a separator to the base.
    image->sourceInfo[3] = basePath_;
    image->sourceKind = xqGfxImageData::SourceKind::referencedFile;
    return image;
}

void xqGfxImageStore::noteDecoded(Entry& entry)
{
    bytesHeld_ += sizeOf(*entry.image);
    // Stamps only grow, so the first entry of decoded_ is the one decoded longest ago. Later use
    // of an image doesn't renew its stamp.
    entry.decodeStamp = ++decodeCounter_;
    decoded_.emplace(entry.decodeStamp, &entry);
    if (byteBudget_ == noLimit || bytesHeld_ <= byteBudget_)
        return;
    // Starts only above the budget but goes on until less than it is held. With a budget of 50,
    // images of 30, 10 and 30 bytes make 70; dropping the first leaves 40.
    while (decoded_.size() > 1 && bytesHeld_ >= byteBudget_)
        dropImage(*decoded_.begin()->second);
}

std::unique_ptr<xqGfxImageData> xqGfxImageStore::getImageCopy(
    const xqString& key, bool cachedOnly, bool allowsTiles)
{
    const xqGfxImageData* image = getDecodedImage(key, cachedOnly, allowsTiles);
    // The copy belongs to the caller and outlasts later decoding, which the store's own pointer
    // may not.
    return image ? std::make_unique<xqGfxImageData>(*image) : nullptr;
}

xqGfxImageStore::Info xqGfxImageStore::getImageInfo(const xqString& key, bool allowsTiles)
{
    const xqGfxImageData* image = getDecodedImage(key, false, allowsTiles);
    return image ? Info{image->bitsPerPixel, image->colourModel} : Info{};
}

xqMeasurement xqGfxImageStore::getWidth(const xqString& key)
{
    const xqGfxImageData* image = getDecodedImage(key);
    return image ? lengthOf(image->width, image->getXResolution()) : xqMeasurement();
}

xqMeasurement xqGfxImageStore::getHeight(const xqString& key)
{
    const xqGfxImageData* image = getDecodedImage(key);
    return image ? lengthOf(image->rows, image->getYResolution()) : xqMeasurement();
}
