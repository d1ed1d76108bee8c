/*
 * Links a barcode clone to its embed, and drops a display whose data change.
 */
#include "forms/engine/barcodes/barcode_embed.h"

xqBcEmbed::xqBcEmbed(const xqBarcode& barcode)
    : barcode_(barcode.clone())
{
    barcode_->ownerEmbed_ = this;
}

void xqBcField::onContentChanged()
{
    if (barcode_)
        barcode_->invalidateDisplay();
}
