// The scans of a JPEG file: from bits to blocks.

#include "forms/engine/graphics/images/image_error_ids.h"
#include "forms/engine/graphics/images/jpeg_decoder.h"

#include <bit>

namespace {

std::int32_t decodeDCDifference(const xqGfxJpegHuffmanDecoder& table, JpegBitReader& bits)
{
    const int size = table.decode(bits);
    // A symbol can be up to 255, but decode leaves just 16 bits ready to be taken.
    if (size > 15)
        ThrowEngineError(ImageError::damagedHuffmanTable);
    return bits.receive(size);
}

void decodeACCoefficients(
    const xqGfxJpegHuffmanDecoder& table, JpegBitReader& bits, JpegBlock& block)
{
    for (int k = 1; k <= 63; ++k) {
        const int symbol = table.decode(bits);
        // The upper half of a symbol is the number of zeros before the coefficient, the lower half
        // the number of its bits.
        const int zeros = symbol >> 4, size = symbol & 15;
        k += zeros;
        // Without bits, 15 means 16 zeros: 15 are added here and one by the loop. Any other count
        // ends the block, and the rest stays 0.
        if (size == 0) {
            if (zeros != 15)
                return;
            continue;
        }
        // A run can lead past the block: at k = 49, 15 zeros give 64.
        if (k > 63)
            ThrowEngineError(ImageError::blockTooLong);
        block.set(k, bits.receive(size));
    }
}

// A block of a progressive scan, whose range is new.
void decodeFirstBits(const xqGfxJpegHuffmanDecoder& table, JpegBitReader& bits, JpegBlock& block,
    const JpegScanRange& range, std::uint32_t& endOfBlockRun)
{
    // An earlier block announced that this one has nothing new, so no bit may be read for it.
    if (endOfBlockRun != 0) {
        --endOfBlockRun;
        return;
    }
    for (int k = range.first; k <= range.last; ++k) {
        const int symbol = table.decode(bits);
        const int run = symbol >> 4, size = symbol & 15;
        if (size == 0 && run != 15) {
            // The run includes this block, hence the - 1. With run = 3 and the bits 101, 8 + 5 - 1
            // = 12 blocks to come are skipped.
            endOfBlockRun = (1U << run) + bits.readBits(run) - 1;
            return;
        }
        k += run;
        if (size == 0)
            continue;
        if (k > 63)
            ThrowEngineError(ImageError::firstScanBlockTooLong);
        // The scan holds only the upper bits; later refinements fill in those below lowBit.
        block.set(k, bits.receive(size) << range.lowBit);
    }
}

// A block of a progressive scan that brings the next bit of its range: of the coefficients that
// aren't 0 so far, and of those that no longer are.
class NextBit {
public:
    // Keeps references to all three, so an object must not outlive the block's visit. The step is
    // the value of the bit this scan brings, 4 for a lowBit of 2.
    NextBit(JpegBitReader& bits, JpegBlock& block, const JpegScanRange& range)
        : bits_(bits)
        , block_(block)
        , range_(range)
        , step_(1 << range.lowBit)
    {
    }

    void decode(const xqGfxJpegHuffmanDecoder& table, std::uint32_t& endOfBlockRun)
    {
        int k = range_.first;
        // Inside a run of ended blocks the loop is skipped altogether, but the known coefficients
        // still get their bits below.
        for (; k <= range_.last && endOfBlockRun == 0; ++k) {
            const int symbol = table.decode(bits_);
            const int run = symbol >> 4, size = symbol & 15;
            if (size > 1)
                ThrowEngineError(ImageError::invalidPartSize);
            if (size == 0 && run != 15) {
                // Unlike in decodeFirstBits this block is still counted, because its remaining
                // coefficients must be refined before the count goes down.
                endOfBlockRun = (1U << run) + bits_.readBits(run);
                break;
            }
            // The sign comes before the correction bits that passZeros reads, so it has to be read
            // first.
            const bool isPositive = size == 1 && bits_.readBits(1);
            k = passZeros(k, run);
            // For 16 zeros, passZeros stops at the sixteenth and the loop steps over it.
            if (size == 0)
                continue;
            if (k > range_.last)
                ThrowEngineError(ImageError::refinementOutOfRange);
            // Set only after passZeros, so the new coefficient isn't taken for an old one and
            // given a correction bit.
            block_.set(k, isPositive ? step_ : -step_);
        }
        if (endOfBlockRun != 0) {
            refineFrom(k);
            --endOfBlockRun;
        }
    }

private:
    // Returns the place of the zero after that many others, or one past the last.
    int passZeros(int k, int count)
    {
        // Only zeros count, while each coefficient on the way takes one bit. From k = 1 with a
        // count of 1 and only place 2 set, it passes 1, refines 2 and returns 3.
        for (; k <= range_.last; ++k) {
            if (block_.nonZero >> k & 1)
                refine(k);
            else if (count-- == 0)
                break;
        }
        return k;
    }
    void refineFrom(int k)
    {
        // Keeps the bits up to the range's end: for a last of 5 the shift is 58, which leaves the
        // lowest six.
        const std::uint64_t upToLast = ~std::uint64_t{0} >> (63 - range_.last);
        // The shifts clear the places before k. Removing the lowest bit each time visits the rest
        // in rising order, the order of their bits in the file.
        for (std::uint64_t rest = (block_.nonZero & upToLast) >> k << k; rest != 0;
             rest &= rest - 1)
            refine(std::countr_zero(rest));
    }
    void refine(int k)
    {
        const std::int32_t value = block_.coefficients[k];
        if (bits_.readBits(1))
            block_.set(k, value + (value > 0 ? step_ : -step_));
    }

    JpegBitReader& bits_;
    JpegBlock& block_;
    const JpegScanRange& range_;
    int step_;
};

}

void xqGfxJpegDecoder::checkTables(const Component& component, bool needsDC, bool needsAC) const
{
    if (!component.quantisationTable->isDefined)
        ThrowEngineError(ImageError::quantisationMissing);
    // The pointer is followed only if the scan needs that table.
    if (needsDC && !component.dcTable->isDefined())
        ThrowEngineError(ImageError::dcTableMissing);
    if (needsAC && !component.acTable->isDefined())
        ThrowEngineError(ImageError::acTableMissing);
}

// Calls decodeBlock(bits, component, row, column) for the scan's blocks in their order.
template <typename DecodeBlock>
void xqGfxJpegDecoder::visitBlocks(
    JpegBytes& file, std::span<Component* const> components, DecodeBlock decodeBlock)
{
    nextRestart_ = 0;
    resetPrediction();
    JpegBitReader bits{file};
    std::uint32_t untilRestart = restartInterval_;
    // Has to run before each unit, which is an MCU or, with one component, a block. As it looks
    // for a restart before a unit and not behind one, none is expected after the last.
    const auto startUnit = [&] {
        if (restartInterval_ == 0)
            return;
        if (untilRestart == 0) {
            // The marker is read from the file as bytes, so the bit reader must stop first and
            // start again behind it.
            bits.finish();
            processRestart(file);
            bits.start();
            untilRestart = restartInterval_;
        }
        --untilRestart;
    };

    // A component alone in its scan has no filling blocks: only those with pixels are coded, row
    // by row.
    if (components.size() == 1) {
        Component& component = *components[0];
        for (std::int32_t row = 0; row < component.blockRows; ++row) {
            for (std::int32_t column = 0; column < component.blockColumns; ++column) {
                startUnit();
                decodeBlock(bits, component, row, column);
            }
        }
        return bits.finish();
    }
    for (std::int32_t mcuRow = 0; mcuRow < mcuRows_; ++mcuRow) {
        for (std::int32_t mcuColumn = 0; mcuColumn < mcuColumns_; ++mcuColumn) {
            startUnit();
            for (Component* component : components) {
                const std::int32_t width = component->horizontalSampling;
                const std::int32_t height = component->verticalSampling;
                for (std::int32_t v = 0; v < height; ++v) {
                    // With two blocks across, MCU column 3 covers block columns 6 and 7.
                    for (std::int32_t h = 0; h < width; ++h)
                        decodeBlock(bits, *component, mcuRow * height + v, mcuColumn * width + h);
                }
            }
        }
    }
    bits.finish();
}

void xqGfxJpegDecoder::processRestart(JpegBytes& file)
{
    if (file.readByte() != 0xFF)
        ThrowEngineError(ImageError::restartMissing);
    std::uint8_t marker;
    // Any number of 0xFF may stand before the marker's code.
    do {
        marker = file.readByte();
    } while (marker == 0xFF);
    if (marker < 0xD0 || marker > 0xD7)
        ThrowEngineError(ImageError::restartMissing);
    if (marker - 0xD0 != nextRestart_)
        ThrowEngineError(ImageError::restartOutOfOrder);
    // The markers count from 0xD0 to 0xD7 and begin again, so a lost stretch of data shows as a
    // wrong number.
    nextRestart_ = (nextRestart_ + 1) % 8;
    resetPrediction();
}

void xqGfxJpegDecoder::resetPrediction()
{
    // Nothing may carry over a restart, neither the predictor nor a run of ended blocks.
    for (Component* component : scanComponents_)
        component->dcPredictor = component->endOfBlockRun = 0;
}

void xqGfxJpegDecoder::decodeSequentialScan(JpegBytes& file)
{
    visitBlocks(file, scanComponents_,
        [this](JpegBitReader& bits, Component& component, int row, int column) {
            // The file holds differences to the component's block before, so blocks must be
            // decoded in the order of the scan.
            component.dcPredictor += decodeDCDifference(*component.dcTable, bits);
            JpegBlock block;
            block.set(0, component.dcPredictor);
            decodeACCoefficients(*component.acTable, bits, block);
            // One scan brings all of a block's coefficients here, so its samples can be stored at
            // once and no block is kept.
            storeBlock(component, row, column, block);
        });
}

void xqGfxJpegDecoder::decodeProgressiveScan(
    JpegBytes& file, const JpegScanRange& range, bool isRefinement)
{
    const std::span first{scanComponents_.data(), 1}; // others of an AC scan are ignored
    if (range.first != 0 && isRefinement) {
        visitBlocks(
            file, first, [&](JpegBitReader& bits, Component& component, int row, int column) {
                NextBit{bits, blockAt(component, row, column), range}.decode(
                    *component.acTable, component.endOfBlockRun);
            });
    } else if (range.first != 0) {
        visitBlocks(
            file, first, [&](JpegBitReader& bits, Component& component, int row, int column) {
                decodeFirstBits(*component.acTable, bits, blockAt(component, row, column), range,
                    component.endOfBlockRun);
            });
    } else if (range.last != 0) {
        // A progressive scan can't bring the first coefficient together with others.
        ThrowEngineError(ImageError::invalidScanRange);
    } else if (isRefinement) {
        visitBlocks(file, scanComponents_,
            [&](JpegBitReader& bits, Component& component, int row, int column) {
                JpegBlock& block = blockAt(component, row, column);
                // The bit is simply put in, without regard to the sign, since the first scan
                // shifted the whole value: -3 << 1 is -6, and a 1 makes it -5.
                block.set(0, block.coefficients[0] | bits.readBits(1) << range.lowBit);
            });
    } else {
        visitBlocks(file, scanComponents_,
            [&](JpegBitReader& bits, Component& component, int row, int column) {
                component.dcPredictor += decodeDCDifference(*component.dcTable, bits);
                // The predictor stays unshifted, as the differences are in units of this scan: 5
                // with a lowBit of 1 is stored as 10.
                blockAt(component, row, column).set(0, component.dcPredictor << range.lowBit);
            });
    }
}
