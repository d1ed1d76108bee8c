/*
 * Has an encoder plug-in make a symbol and keeps it as a Base64 bitmap with its size. generate
 * starts the plug-in system, encodes into a local symbol, and sets the members after that has
 * worked; errors come back as result codes.
 */
#include "forms/engine/barcodes/encoders/bc_pmd.h"

#include "forms/engine/barcodes/encoders/host_env.h"
#include "forms/engine/barcodes/encoders/symbol_encoder.h"
#include "forms/engine/base/base64.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/pmp_interface.h"

namespace {

constexpr std::uint32_t dotsPerInch = 300;

// With a palette of black and white.
std::string toBitmapFile(const EncodedSymbol& symbol)
{
    constexpr std::uint32_t headersSize = 62, infoSize = 40;
    constexpr auto dotsPerMetre = static_cast<std::uint32_t>(dotsPerInch * 39.37 + 0.5);
    // A file row is filled up to a multiple of four bytes: 87 dots take 11 bytes in the symbol and
    // 12 in the file.
    const std::uint32_t sourceRow = (symbol.width + 7) / 8, fileRow = (symbol.width + 31) / 32 * 4;
    const std::uint32_t imageSize = fileRow * symbol.height;
    constexpr std::uint32_t onePlaneOfOneBit = 0x00010001;

    std::string file = "BM";
    // "BM" and these fifteen words make the 62 bytes of headersSize, lowest byte first. The last
    // two are the palette, in which 0 is black and 1 white.
    for (const std::uint32_t word :
        {headersSize + imageSize, 0U, headersSize, infoSize, symbol.width, symbol.height,
            onePlaneOfOneBit, 0U, imageSize, dotsPerMetre, dotsPerMetre, 0U, 0U, 0U, 0xFFFFFFFFU})
        for (const int shift : {0, 8, 16, 24})
            file += static_cast<char>(word >> shift);
    // A bitmap with a positive height stores its bottom row first.
    for (std::size_t row = symbol.height; row-- > 0;)
        file.append(symbol.bits, row * sourceRow, sourceRow).append(fileRow - sourceRow, '\0');
    return file;
}

xqMeasurement lengthOf(std::uint32_t dots)
{
    return xqMeasurement::of(dots, MeasureUnit::inch) / dotsPerInch;
}

}

xqBcPMD::Result xqBcPMD::generate()
{
    try {
        StartPluginSystem(std::make_unique<BcPmdHostEnv>());
        EncodedSymbol symbol;
        if (tryHost([&] { symbol = EncodeSymbol(parameters_, data_); }) || symbol.bits.empty())
            return failed;
        image_ = EncodeBase64(toBitmapFile(symbol), true);
        width_ = lengthOf(symbol.width);
        height_ = lengthOf(symbol.height);
        return generated;
    } catch (const PaperMetaPluginException& error) {
        return error.code == pmpBadParameter ? badParameters
            : error.code == pmpTooMuchData   ? tooMuchData
                                             : failed;
    } catch (...) {
        // An unknown symbology also ends here, as its exception is of another type.
        return failed;
    }
}
