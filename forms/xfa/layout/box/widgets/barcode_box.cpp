/*
 * Makes a barcode from a field's value and puts it as an embed into a small text display. The
 * place beside the caption is settled first, since the symbol takes its available width, and a bar
 * height that isn't stated, from the content area. A barcode with a size of its own then makes the
 * box grow. Text output and drawing use the symbol made last.
 */
#include "forms/xfa/layout/box/widgets/barcode_box.h"

#include "forms/engine/barcodes/barcode_embed.h"
#include "forms/xfa/layout/box/text_look.h"
#include "forms/xfa/layout/environment/layout_env.h"
#include "forms/xfa/template/barcodes/barcode_attributes.h"
#include "forms/xfa/template/barcodes/barcode_resolver.h"
#include "forms/xfa/template/content/value.h"

void XFABoxModelBarcodeImpl::resetLayout()
{
    // The embed belongs to the symbol's text, so neither may outlast the other.
    embed_ = nullptr;
    symbol_ = nullptr;
    XFABoxModelSymbolImpl::resetLayout();
}

void XFABoxModelBarcodeImpl::place()
{
    placeBesideCaption();
    makeSymbol();
    // The text may be wider than the bars; the wider of the two decides.
    if (embed_ && embed_->getBarcode().hasIntrinsicSize())
        growToSymbol({std::max(embed_->getWidth(), embed_->getBarcode().getTextWidth()),
            embed_->getHeight()});
}

void XFABoxModelBarcodeImpl::makeSymbol()
{
    embed_ = nullptr;
    symbol_ = nullptr;
    hasEncodingError_ = false;
    XFANodeImpl& formNode = *getFormNode();
    XFANodeImpl* widget = PeekXFAWidget(formNode);
    // Each return from here on leaves the box without a symbol, but only data that the barcode
    // can't hold counts as an encoding error.
    auto* value = castObject<XFAContentImpl>(PeekXFAValueContent(formNode));
    if (!value || !widget || widget->getTag() != XFATag::barcode)
        return;
    const xqString data = XFABarcodeResolver::encodeData(value->getValue(), XFACharEncoding::none);
    if (data.isEmpty())
        return;

    const xqMeasureRect room = getContentRect();
    xqBarcodeRequest request = ReadXFABarcode(*widget, data);
    request.availableWidth = room.getWidth();
    constexpr xqMeasurement widestModule(
        MeasureUnit::inch, 720'000); // so that their sum is in range
    request.moduleWidth
        = std::clamp(GetXFABoxLength(request.moduleWidth), xqMeasurement(), widestModule);
    // A negative height becomes zero, and zero takes the height of the content area.
    request.barHeight = std::max(xqMeasurement(), GetXFABoxLength(request.barHeight));
    if (request.barHeight == xqMeasurement())
        request.barHeight = room.getHeight();
    const std::unique_ptr<xqBarcode> barcode = CreateBarcode(request);
    hasEncodingError_ = barcode && !barcode->canHoldData();
    if (!barcode || hasEncodingError_)
        return;
    const xqTextAttr look = ReadXFAFontLook(formNode, env_, formNode.resolveLocaleName());
    barcode->setServices(env_.getTextServices());
    barcode->setLegacyFlags(env_.textLegacy);
    barcode->setTextAttr(look);

    symbol_ = makeRef<XFAOMRADisplayImpl>(env_, xqString::getEmpty());
    // The embed is passed as a temporary; the one to keep is the one that the insertion returns.
    embed_
        = static_cast<xqBcEmbed*>(symbol_->getRange().getStart().insertEmbed(xqBcEmbed(*barcode)));
    symbol_->getRange().setTextAttr(look);
}

xqString XFABoxModelBarcodeImpl::getContentText(const char* format) const
{
    if (!embed_ || std::string_view(format) != "plain"
        || embed_->getBarcode().getTextFlags() == xqBcTextFlags::none)
        return {};
    std::u32string text = embed_->getBarcode().getDisplayText();
    // Works on a local copy, so the barcode keeps its text.
    embed_->getBarcode().stripControlSequences(text);
    return xqString(text);
}

bool XFABoxModelBarcodeImpl::drawContent(const XFATextDrawing& drawing)
{
    return env_.renderTextDisplay(
        drawing, symbol_ ? &symbol_->getDisplay() : nullptr, getRotation());
}
