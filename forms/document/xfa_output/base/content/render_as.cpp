/*
 * Draws the ready-made texts and lines of an object through the driver. The lists come with
 * positions measured from the node's corner, and drawOwnText() and drawOwnLine() move them to
 * where the device counts from. A piece with a font goes to the first, one without to the second.
 */
#include "forms/document/xfa_output/base/content/ready_pieces.h"
#include "forms/document/xfa_output/base/device_driver.h"

// Objects that bring their own picture: SVG in "renderAs", or records kept beside the node.
namespace {

XFATextRun runOf(const XFAReadyPiece& piece)
{
    return {.text = piece.text, .glyphs = piece.glyphs, .font = piece.font, .look = piece.look};
}

}

void DeviceDriver::drawRenderAs(BoxText which)
{
    XFANodeImpl& formNode = *getFormNode();
    const SVGGroup part = which == BoxText::value ? SVGGroup::content : SVGGroup::caption;
    // An SVG shuts out the records, even when it has no group for this part. The records are drawn
    // with the value only, so a caption doesn't draw them twice.
    if (!formNode.peekElement(XFATag::renderAs)) {
        if (which == BoxText::value)
            drawCachedPieces(formNode);
        return;
    }
    for (const XFAReadyPiece& piece : ListXFAReadyPieces(*node_, part, options_.fontService)) {
        if (piece.font)
            drawOwnText(piece.from, runOf(piece));
        else
            drawOwnLine(piece.from, piece.to, piece.colour, piece.thickness);
    }
}

void DeviceDriver::drawCachedPieces(XFANodeImpl& formNode)
{
    for (const XFAReadyPiece& piece : ListXFACachedPieces(formNode, options_.fontService)) {
        if (piece.font)
            drawOwnText(piece.from, runOf(piece));
        else
            drawOwnLine(piece.from, piece.to, piece.colour, piece.thickness);
    }
}

void DeviceDriver::drawOwnText(const xqMeasurePoint& position, const XFATextRun& run)
{
    // With the node at x 50 and its parent at 20, a text at 5 goes to 5 locally, to 35 in the
    // parent and to 55 on the page.
    const xqMeasurePoint by = isLocal ? xqMeasurePoint() : isRelative ? nodeOffset_ : nodeOrigin_;
    // Only the corner of box_ changes; its width and height stay as they were.
    box_.x = position.x + by.x;
    box_.y = position.y + by.y;
    drawHyperlink(run, true);
}

void DeviceDriver::drawOwnLine(const xqMeasurePoint& from, const xqMeasurePoint& to, XFARGB colour,
    const xqMeasurement& thickness)
{
    // Unlike texts, lines stand on the page also where the device wants them in their parent.
    const xqMeasurePoint by = isLocal ? xqMeasurePoint() : nodeOrigin_;
    strokeLine({.edge = {.thickness = thickness, .colour = colour, .cap = XFACap::square},
        .from = from + by,
        .to = to + by});
}
