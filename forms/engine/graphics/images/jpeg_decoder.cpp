/*
 * Turns the rest of a stream, a JPEG file read into memory, into the pixels of an image. Markers
 * drive the work: tables are stored as they come, the frame header fixes the components, their
 * block counts and the image's format, and scans refer to both. So the frame header must come
 * before the first scan, while tables may be replaced between scans. Progressive scans share
 * blocks that last from one to the next; sequential ones do without. Errors rise as exceptions to
 * decode, which settles what is left of the image.
 */
#include "forms/engine/graphics/images/jpeg_decoder.h"

#include "forms/engine/base/io/stream_file.h"
#include "forms/engine/graphics/images/image_data.h"
#include "forms/engine/graphics/images/image_error_ids.h"

#include <algorithm>
#include <string>
#include <utility>

namespace {

// The byte that follows 0xFF. Markers that are merely refused stand as numbers in readMarker.
enum Marker : std::uint8_t {
    startOfFrame0 = 0xC0,
    startOfFrame1 = 0xC1,
    startOfFrame2 = 0xC2, // progressive
    huffmanTables = 0xC4,
    startOfImage = 0xD8,
    endOfImage = 0xD9,
    startOfScan = 0xDA,
    quantisationTables = 0xDB,
    restartInterval = 0xDD,
    hierarchy = 0xDE,
    application0 = 0xE0,
    application14 = 0xEE,
    application15 = 0xEF,
    comment = 0xFE
};

constexpr double defaultResolution = 72;
// A few bytes of a scan can make the decoder visit the whole image. Real files have ten scans or
// so.
constexpr std::int32_t maxScans = 1'000;
constexpr std::int64_t maxVisitedBlocks = 100'000'000; // the largest image a dozen times

// For values from 0 and divisors above 0: 17 samples in blocks of 8 make (17 + 7) / 8 = 3 blocks.
std::int32_t divideUp(std::int32_t value, std::int32_t divisor)
{
    return (value + divisor - 1) / divisor;
}

// The stored length counts its own two bytes, so what is left to read is 2 less. A stored 0 or 1
// gives a negative result, which callers have to expect.
std::int32_t readLength(JpegBytes& file)
{
    return file.readNumber() - 2;
}

void skipSegment(JpegBytes& file)
{
    const std::int32_t length = readLength(file);
    // Must come before the cast, which would turn -1 into an enormous size.
    if (length < 0)
        ThrowEngineError(ImageError::jpegEndsEarly);
    file.readBytes(static_cast<std::size_t>(length));
}

// The bytes must reach at least to position + size, as subspan doesn't check it.
template <std::size_t size>
bool hasTextAt(std::span<const std::uint8_t> bytes, std::size_t position,
    const std::array<std::uint8_t, size>& text)
{
    return std::ranges::equal(bytes.subspan(position, size), text);
}

}

// Errors in the file and other failures end differently: the first blank the pixels, the others
// keep what was decoded so far. Both are passed on to the caller.
void xqGfxJpegDecoder::decode(xqStreamFile& stream, xqGfxImageData& data)
{
    const std::int64_t start = stream.tell();
    const std::string bytes = stream.readRest();
    JpegBytes file{{reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()}};
    // The other methods write size, format and resolution through this pointer, so it has to be
    // set before readFile.
    data_ = &data;
    try {
        readFile(file);
    } catch (const xqExFull&) {
        std::ranges::fill(data.pixels, 0);
        throw;
    } catch (...) { // out of memory: what there is can be shown
        writeImage();
        throw;
    }
    writeImage();
    while (file.size() != 0) {
        if (const std::uint8_t byte = file.readByte(); byte != '\r' && byte != '\n')
            break;
    }
    // The file was read in one go, so the position is worked out from what the decoder used: all
    // bytes less those still left.
    stream.seek(start + static_cast<std::int64_t>(bytes.size() - file.size()));
}

// Goes from marker to marker and passes over whatever stands between them. A file that stops
// without an end marker runs out of bytes in readByte, which raises jpegEndsEarly.
void xqGfxJpegDecoder::readFile(JpegBytes& file)
{
    readFileHeader(file);
    while (!isEndSeen_) {
        if (file.readByte() == 0xFF)
            readMarker(file);
    }
    if (!components_.empty() && !components_[0].hasScan) // the colours alone show nothing
        ThrowEngineError(ImageError::jpegEndsEarly);
}

void xqGfxJpegDecoder::readFileHeader(JpegBytes& file)
{
    // The size is asked first so that an empty or one-byte file is called no JPEG rather than one
    // that ends early.
    if (file.size() < 2 || file.readNumber() != (0xFF00 | startOfImage))
        ThrowEngineError(ImageError::notJPEG);
    if (skipHeaderCheck)
        return data_->setResolution(defaultResolution, defaultResolution);

    // A copy, to look ahead without moving the file. In the case of quantisation tables the marker
    // is thus still there for readFile.
    JpegBytes segment = file;
    if (segment.readByte() != 0xFF)
        ThrowEngineError(ImageError::jpegWithoutHeader);
    switch (segment.readByte()) {
    case application0: {
        // Counted from the two length bytes: the text is at 2, the unit at 9 and the two densities
        // at 10 and 12.
        const auto header = segment.readBytes(16);
        if (!hasTextAt(header, 2, std::to_array<std::uint8_t>({'J', 'F', 'I', 'F'})))
            ThrowEngineError(ImageError::invalidJPEGHeader);
        setResolution(header.subspan(9, 5));
        break;
    }
    case application14: // says how colours were transformed, which is always taken to be the same
        if (!hasTextAt(segment.readBytes(14), 2,
                std::to_array<std::uint8_t>({0x41, 0x64, 0x6F, 0x62, 0x65})))
            ThrowEngineError(ImageError::invalidJPEGHeader);
        data_->setResolution(defaultResolution, defaultResolution);
        break;
    case quantisationTables: // the frame header sets the resolution
        return;
    default:
        ThrowEngineError(ImageError::jpegWithoutHeader);
    }
    // Now the file itself passes the marker and the segment, by the stated length and not by how
    // much was looked at above.
    file.readBytes(2);
    skipSegment(file);
}

// The unit, and two bytes for each axis.
void xqGfxJpegDecoder::setResolution(std::span<const std::uint8_t> density)
{
    constexpr std::uint8_t ratioOnly = 0, perInch = 1, perCentimetre = 2;
    std::int32_t x = density[1] << 8 | density[2];
    std::int32_t y = density[3] << 8 | density[4];
    // If one axis is missing it takes the value of the other. Both are 0 after this only if both
    // were, which also keeps the divisions below from dividing by 0.
    if (x == 0)
        x = y;
    if (y == 0)
        y = x;
    // 100 per centimetre become 254 per inch. A bare ratio of 2 to 1 gives 144 by 72; the division
    // is in whole numbers, so 3 to 2 counts as 1 to 1.
    if (x != 0 && density[0] == perInch)
        data_->setResolution(x, y);
    else if (x != 0 && density[0] == perCentimetre)
        data_->setResolution(x * 2.54, y * 2.54);
    else if (x != 0 && density[0] == ratioOnly)
        data_->setResolution(
            defaultResolution * std::max(x / y, 1), defaultResolution * std::max(y / x, 1));
    else
        data_->setResolution(defaultResolution, defaultResolution);
}

// After its 0xFF.
void xqGfxJpegDecoder::readMarker(JpegBytes& file)
{
    std::uint8_t marker;
    // 0xFF may be repeated as filler before a marker, and 0 after it means a data byte, so neither
    // is taken for a marker.
    do {
        marker = file.readByte();
    } while (marker == 0xFF || marker == 0);

    switch (marker) {
    case startOfFrame0:
    case startOfFrame1:
    case startOfFrame2:
        return readFrameHeader(file, marker == startOfFrame2);
    case huffmanTables:
        return readHuffmanTables(file);
    case quantisationTables:
        return readQuantisationTables(file);
    case startOfScan:
        return readScan(file);
    case restartInterval:
        // Called to get past the length; its value isn't needed.
        readLength(file);
        restartInterval_ = file.readNumber();
        return;
    case endOfImage:
        isEndSeen_ = true;
        return;
    case startOfImage:
        // A second start is put up with until a scan has been seen.
        if (scanCount_ != 0)
            ThrowEngineError(ImageError::repeatedStartOrInvalidSampling);
        return;
    case 0xC3: // lossless
        ThrowEngineError(ImageError::losslessJPEG);
    case 0xC5: // differential ones
        ThrowEngineError(ImageError::differentialSequentialJPEG);
    case 0xC6:
        ThrowEngineError(ImageError::differentialProgressiveJPEG);
    case 0xC7:
        ThrowEngineError(ImageError::differentialLosslessJPEG);
    case 0xC9: // with arithmetic coding
    case 0xCA:
    case 0xCB:
    case 0xCD:
    case 0xCE:
    case 0xCF:
        ThrowEngineError(ImageError::arithmeticJPEG);
    case hierarchy:
        ThrowEngineError(ImageError::hierarchicalJPEG);
    default:
        // Comments and application segments are skipped unread. Whatever else gets here, such as
        // 0xDC, is an error.
        if (marker != comment && (marker < application0 || marker > application15))
            ThrowEngineError(ImageError::unknownMarker);
        skipSegment(file);
    }
}

void xqGfxJpegDecoder::readQuantisationTables(JpegBytes& file)
{
    // Each table takes 65 bytes, a selector and 64 values, so a stored length of 132 leaves 130
    // for two tables.
    for (std::int32_t rest = readLength(file); rest > 0; rest -= 65) {
        const std::uint8_t selector = file.readByte();
        const std::size_t id = selector & 15;
        const int precision = selector >> 4;
        if (id >= quantisationTables_.size())
            ThrowEngineError(ImageError::invalidQuantisationNumber);
        // Precision 1 means values of two bytes, which JpegQuantisationTable can't hold.
        if (precision != 0)
            ThrowEngineError(precision == 1 ? ImageError::unsupportedPrecision
                                            : ImageError::invalidQuantisationPrecision);
        quantisationTables_[id].set(file.readBytes(64).first<64>());
    }
}

void xqGfxJpegDecoder::readHuffmanTables(JpegBytes& file)
{
    std::int32_t rest = readLength(file);
    while (rest > 0) {
        const std::uint8_t selector = file.readByte();
        const std::size_t id = selector & 15;
        if (id >= dcTables_.size())
            ThrowEngineError(ImageError::invalidHuffmanNumber);
        // The selector's upper half picks the kind, 0 for DC and anything else for AC. What read
        // returns, and one for the selector, is taken off the length.
        rest -= 1 + (selector >> 4 == 0 ? dcTables_ : acTables_)[id].read(file);
    }
    // Below 0 means that the last table went on beyond the end of its segment.
    if (rest < 0)
        ThrowEngineError(ImageError::damagedHuffmanTable);
}

void xqGfxJpegDecoder::readFrameHeader(JpegBytes& file, bool isProgressive)
{
    // A second frame would add to components_ and could move the elements that scanComponents_
    // points to.
    if (!components_.empty())
        ThrowEngineError(ImageError::repeatedStartOrInvalidSampling);
    isProgressive_ = isProgressive;
    const std::int32_t length = readLength(file);
    if (file.readByte() != 8)
        ThrowEngineError(ImageError::unsupportedPrecision);
    height_ = file.readNumber();
    width_ = file.readNumber();
    const std::int32_t count = file.readByte();
    if (count != 1 && count != 3)
        ThrowEngineError(ImageError::unsupportedComponentCount);
    // Precision, height, width and count take 6 bytes and each component 3, which makes 9 for grey
    // and 15 for colour.
    if (length != 6 + 3 * count)
        ThrowEngineError(ImageError::wrongFrameLength);
    for (std::int32_t i = 0; i < count; ++i)
        readComponent(file);
    // Waits until the last component is read, because block counts depend on the largest sampling
    // factors among them.
    measureComponents(file.size());
    setImageFormat();
}

void xqGfxJpegDecoder::readComponent(JpegBytes& file)
{
    Component component;
    component.id = file.readByte();
    // Scans name components by id, so an id must be unique.
    if (component.id == 255
        || std::ranges::find(components_, component.id, &Component::id) != components_.end())
        ThrowEngineError(ImageError::invalidComponent);
    const std::uint8_t sampling = file.readByte();
    // 0x21 means 2 across and 1 down. The check for 1 to 4 also keeps measureComponents from
    // dividing by 0.
    component.horizontalSampling = sampling >> 4;
    component.verticalSampling = sampling & 15;
    for (const std::int32_t factor : {component.horizontalSampling, component.verticalSampling}) {
        if (factor < 1 || factor > 4)
            ThrowEngineError(ImageError::repeatedStartOrInvalidSampling);
    }
    const std::uint8_t table = file.readByte();
    if (table >= quantisationTables_.size())
        ThrowEngineError(ImageError::impossibleQuantisation);
    // A pointer and not a copy, so that a table defined or replaced after the frame header still
    // counts.
    component.quantisationTable = &quantisationTables_[table];
    components_.push_back(std::move(component));
}

// Say 35 by 20 pixels, the first component sampled 2 by 2 and the others 1 by 1. There are 3 by 2
// MCUs. The first component has 5 by 3 blocks but stores 6 by 4, to fill whole MCUs; each of the
// others has 18 by 10 samples in 3 by 2 blocks, and stores as many.
void xqGfxJpegDecoder::measureComponents(std::size_t fileSize)
{
    const std::int32_t horizontal
        = std::ranges::max(components_, {}, &Component::horizontalSampling).horizontalSampling;
    const std::int32_t vertical
        = std::ranges::max(components_, {}, &Component::verticalSampling).verticalSampling;
    mcuColumns_ = divideUp(width_, 8 * horizontal);
    mcuRows_ = divideUp(height_, 8 * vertical);

    std::size_t blockCount = 0;
    std::int32_t offsetInRow = 0;
    for (Component& component : components_) {
        // In a row of the image each component has width_ bytes of its own, starting at 0, width_
        // and 2 * width_.
        component.offsetInRow = std::exchange(offsetInRow, offsetInRow + width_);
        // A sample covers whole pixels.
        if (horizontal % component.horizontalSampling != 0
            || vertical % component.verticalSampling != 0)
            ThrowEngineError(ImageError::repeatedStartOrInvalidSampling);
        component.horizontalFactor = horizontal / component.horizontalSampling;
        component.verticalFactor = vertical / component.verticalSampling;
        component.sampleColumns = divideUp(width_, component.horizontalFactor);
        component.sampleRows = divideUp(height_, component.verticalFactor);
        component.blockColumns = divideUp(component.sampleColumns, 8);
        component.blockRows = divideUp(component.sampleRows, 8);
        component.storedColumns = mcuColumns_ * component.horizontalSampling;
        component.storedRows = mcuRows_ * component.verticalSampling;
        blockCount += static_cast<std::size_t>(component.blockColumns) * component.blockRows;
    }
    // A block takes a bit at least, so that a few bytes can't ask for all memory.
    if (blockCount / 8 > fileSize)
        ThrowEngineError(ImageError::jpegEndsEarly);
}

void xqGfxJpegDecoder::setImageFormat()
{
    using Model = xqGfxImageData::ColourModel;
    if (components_.size() == 1) {
        data_->setSizeAndFill(width_, height_, 0);
        data_->setFormat(Model::indexed, width_, 1, 8);
        // Colour n of the palette is grey level n, so samples can serve as indices unchanged.
        for (int level = 0; level < 256; ++level)
            data_->addPaletteColour(level, level, level, 256);
    } else {
        data_->setSizeAndFill(3 * width_, height_, 0);
        data_->setFormat(Model::rgb, width_, 3, 8);
    }
    // Still 0 if the file went straight on to a quantisation table, as readFileHeader then sets
    // nothing.
    if (data_->resolution == 0)
        data_->resolution = defaultResolution;
}

void xqGfxJpegDecoder::readScan(JpegBytes& file)
{
    if (components_.empty())
        ThrowEngineError(ImageError::scanBeforeFrame);
    readLength(file);
    const std::int32_t count = file.readByte();
    // The count is tested first, so scanCount_ goes up for scans with a possible count alone.
    // readMarker also uses it to tell whether a scan has begun.
    if (count < 1 || count > 3 || ++scanCount_ > maxScans)
        ThrowEngineError(ImageError::invalidScan);
    scanComponents_.clear();
    for (std::int32_t i = 0; i < count; ++i) {
        const auto component = std::ranges::find(components_, file.readByte(), &Component::id);
        if (component == components_.end())
            ThrowEngineError(ImageError::scanOfUnknownComponent);
        // The lower half of the byte numbers the AC table, the upper half the DC table.
        const std::uint8_t tables = file.readByte();
        const std::size_t acTable = tables & 15;
        const std::size_t dcTable = tables >> 4;
        if (acTable >= acTables_.size())
            ThrowEngineError(ImageError::invalidHuffmanNumber);
        // Adds up over all scans of the file. For the 35 by 20 image above, a scan of all three
        // components adds 15 + 6 + 6 = 27.
        visitedBlocks_ += std::int64_t{component->blockColumns} * component->blockRows;
        if (visitedBlocks_ > maxVisitedBlocks)
            ThrowEngineError(ImageError::invalidScan);
        component->acTable = &acTables_[acTable];
        // A DC number out of range isn't an error here: the AC number, already checked, is used
        // for both.
        component->dcTable = &dcTables_[dcTable < dcTables_.size() ? dcTable : acTable];
        scanComponents_.push_back(&*component);
    }
    // Braces make the two reads happen from left to right, first before last; arguments in
    // parentheses would leave the order open.
    JpegScanRange range{file.readByte(), file.readByte(), 0};
    const std::uint8_t bits = file.readByte(); // above those of an earlier scan
    range.lowBit = bits & 15;
    // Both are indices into the 64 coefficients of a block.
    if (range.last > 63)
        ThrowEngineError(ImageError::invalidScanRange);
    // A sequential scan needs both kinds of table. A progressive one needs the DC table if it
    // starts at coefficient 0, and otherwise the AC table.
    for (Component* component : scanComponents_) {
        checkTables(
            *component, !isProgressive_ || range.first == 0, !isProgressive_ || range.first != 0);
        // Has room for the blocks that fill up the last MCUs too. In later scans the size is the
        // same, so the resize keeps what earlier ones left there.
        if (isProgressive_)
            component->blocks.resize(
                static_cast<std::size_t>(component->storedColumns) * component->storedRows);
        component->hasScan = true;
    }
    // Progressive decoding is also told whether this scan adds bits to those of an earlier one.
    // Sequential decoding isn't given the range.
    if (isProgressive_)
        decodeProgressiveScan(file, range, bits >> 4 != 0);
    else
        decodeSequentialScan(file);
}
