/*
 * Draws a barcode by putting it as an embed into the text stream of a layout context and taking
 * the content that the driver collects. drawBarcode makes the engine's barcode from the
 * description, lets fill call setBarcodeContent to load the stream, and then draws into the
 * rectangle.
 */
#include "forms/engine/barcodes/barcode_embed.h"
#include "forms/engine/barcodes/barcode_factory.h"
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/kinds/barcode/paperform/pmd_barcode.h"
#include "forms/fields/textedit/gfx/lengths.h"
#include "forms/fields/textedit/services/layout_context.h"
#include "forms/fields/textedit/text/characters.h"

namespace {

std::unique_ptr<xqBarcode> CreateEngineBarcode(const XFABarcodeParams& barcode, Fixed boxWidth)
{
    using enum xqBcTextFlags;
    // The text location is an index into this table, so the order must not change: 1 gives
    // belowEmbedded, 4 gives above, and 5 or more gives none.
    constexpr xqBcTextFlags places[] = {none, belowEmbedded, below, aboveEmbedded, above};
    return CreateBarcode({.type = XQStringFromText(barcode.type.handle()),
        .data = XQStringFromText(barcode.data.handle()),
        .hasCheck = barcode.checksum != 0,
        .textFlags = barcode.textLocation < std::size(places) ? places[barcode.textLocation] : none,
        .barHeight = MeasurementFromFixed(barcode.moduleHeight),
        .moduleWidth = MeasurementFromFixed(barcode.moduleWidth),
        .availableWidth = MeasurementFromFixed(boxWidth),
        .dataLength = barcode.dataLength,
        .wideNarrowRatio = barcode.usesRatio
            ? std::optional(barcode.wideNarrowRatio / double{fixedOne})
            : std::nullopt});
}

}

bool IsBarcodeTypeName(HostText name)
{
    return IsEngineBarcodeType(XQStringFromText(name));
}

void PeluTextHandler::setBarcodeContent(xqBarcode& barcode, const TextEditAttrs& style)
{
    // What the stream held before is removed, so that the barcode stands in it alone.
    stream_->setText({});
    applyStyle(style, false);
    barcode.setFontService(fontService_);
    barcode.setTextAttr(baseAttr_);
    stream_->appendEmbed(*makeRef<xqBcEmbed>(barcode));
}

CAS::Text PLTSLayoutContext::drawBarcode(
    const XFABarcodeParams& description, const TextEditAttrs& style, const FixedRect& rect)
{
    const std::unique_ptr<xqBarcode> barcode = CreateEngineBarcode(description, widthOf(rect));
    // A barcode that cannot be made, or cannot hold its data, gives a null text before anything is
    // laid out.
    if (!barcode || !barcode->canHoldData())
        return CAS::Text::own(nullptr);
    fill(widthOf(rect), heightOf(rect), false, nullptr, false,
        [&] { handler_.setBarcodeContent(*barcode, style); });
    driver().clearVerticalAdjust();
    draw(rect, false);
    return driver().takeContent();
}
