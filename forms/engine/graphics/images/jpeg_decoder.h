#pragma once

#include "forms/engine/graphics/images/jpeg_bits.h"
#include "forms/engine/graphics/images/jpeg_data_unit.h"
#include "forms/engine/graphics/images/jpeg_huffman.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

class xqGfxImageData;
class xqStreamFile;

// What a progressive scan brings: bits of these coefficients, from this one up.
struct JpegScanRange {
    int first, last;
    int lowBit;
};

// Decodes one JPEG file of 8-bit samples, baseline or progressive with Huffman codes: one component
// becomes indices into a grey palette, three are taken for luminance and chrominance and become
// RGB. Everything else raises xqExFull, and so does a file without its end marker.
class xqGfxJpegDecoder {
public:
    // For files that begin with an Exif segment: any first segment will do, and the resolution is
    // 72.
    bool skipHeaderCheck = false;

    // From the stream's position on. Afterwards the stream is behind the file and the line ends
    // that follow it.
    void decode(xqStreamFile& stream, xqGfxImageData& data);

private:
    struct Component {
        std::uint8_t id;
        std::int32_t horizontalSampling, verticalSampling; // blocks in each MCU
        const JpegQuantisationTable* quantisationTable;
        const xqGfxJpegHuffmanDecoder* dcTable = nullptr;
        const xqGfxJpegHuffmanDecoder* acTable = nullptr;

        // How many pixels a sample covers.
        std::int32_t horizontalFactor = 0, verticalFactor = 0;
        std::int32_t sampleColumns = 0, sampleRows = 0;
        // Blocks with pixels of the image, and how many fill whole MCUs.
        std::int32_t blockColumns = 0, blockRows = 0;
        std::int32_t storedColumns = 0, storedRows = 0;
        // Where each row of its samples waits in a row of the image's pixels.
        std::int32_t offsetInRow = 0;

        std::uint32_t dcPredictor = 0; // damaged files may make it wrap
        std::uint32_t endOfBlockRun = 0; // blocks to come without new coefficients

        bool hasScan = false;
        std::vector<JpegBlock> blocks; // row by row, of progressive files
    };

    void readFile(JpegBytes& file);
    void readFileHeader(JpegBytes& file);
    void setResolution(std::span<const std::uint8_t> density);
    void readMarker(JpegBytes& file);
    void readQuantisationTables(JpegBytes& file);
    void readHuffmanTables(JpegBytes& file);
    void readFrameHeader(JpegBytes& file, bool isProgressive);
    void readComponent(JpegBytes& file);
    void measureComponents(std::size_t fileSize);
    void setImageFormat();
    void readScan(JpegBytes& file);

    void checkTables(const Component& component, bool needsDC, bool needsAC) const;
    void decodeSequentialScan(JpegBytes& file);
    void decodeProgressiveScan(JpegBytes& file, const JpegScanRange& range, bool isRefinement);
    template <typename DecodeBlock>
    void visitBlocks(
        JpegBytes& file, std::span<Component* const> components, DecodeBlock decodeBlock);
    void processRestart(JpegBytes& file);
    void resetPrediction();

    JpegBlock& blockAt(Component& component, std::int32_t row, std::int32_t column) const;
    void storeBlock(
        const Component& component, std::int32_t row, std::int32_t column, const JpegBlock& block);
    void writeImage();

    std::array<xqGfxJpegHuffmanDecoder, 4> dcTables_;
    std::array<xqGfxJpegHuffmanDecoder, 4> acTables_;
    std::array<JpegQuantisationTable, 4> quantisationTables_;

    xqGfxImageData* data_ = nullptr;
    std::int32_t width_ = 0, height_ = 0;
    std::int32_t mcuColumns_ = 0, mcuRows_ = 0;
    bool isProgressive_ = false;
    std::vector<Component> components_; // none before the frame header
    std::vector<Component*> scanComponents_;
    std::uint32_t restartInterval_ = 0; // 0 for none
    std::uint8_t nextRestart_ = 0;
    std::int32_t scanCount_ = 0;
    std::int64_t visitedBlocks_ = 0; // by all scans
    bool isEndSeen_ = false;
};
