/*
 * Gives the PDF driver its plain answers for shapes and layers. Content elements go straight into
 * the open content in the order of the calls, whatever the flag beside them says. Whether a node
 * is rendered, and how its borders, static text and graphics are drawn, is left to DeviceDriver.
 * The methods for lines, arcs, polygons and rectangles put nothing on the page and return true
 * whatever shape they get.
 */
#include "forms/xfa/render/pdf/pdf_driver.h"

// Shapes and layers aren't written yet.

void PDFRDriverBase::placeElement(ContentElement element, bool)
{
    appendToOpenContent(element);
}
void PDFRDriverBase::appendElementInLayer(ContentElement element, bool)
{
    appendToOpenContent(element);
}
// False means that no layer was put around the content. The holder comes by reference and isn't
// touched, so the caller still owns what is in it.
bool PDFRDriverBase::wrapContentInLayer(HeldContent<PageContent>&)
{
    return false;
}
bool PDFRDriverBase::attachLayerOC(CosObj)
{
    return false;
}
void PDFRDriverBase::processDocumentLayers() { }
bool PDFRDriverBase::isNodeRendered(XFANodeImpl& node)
{
    return DeviceDriver::isNodeRendered(node);
}
void PDFRDriverBase::drawNodeBorder(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    DeviceDriver::drawNodeBorder(node, origin);
}
void PDFRDriverBase::drawWidgetBorder(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    DeviceDriver::drawWidgetBorder(node, origin);
}
void PDFRDriverBase::drawStaticText(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    DeviceDriver::drawStaticText(node, origin);
}
bool PDFRDriverBase::drawGraphic(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    return DeviceDriver::drawGraphic(node, origin);
}
bool PDFRDriverBase::strokeLine(const XFALineShape&)
{
    return true;
}
bool PDFRDriverBase::fillArc(const XFAArcShape&, const XFAFillShape&)
{
    return true;
}
bool PDFRDriverBase::strokeArc(const XFAArcShape&)
{
    return true;
}
bool PDFRDriverBase::fillPolygon(std::span<const xqMeasurePoint>, const XFAEdge&)
{
    return true;
}
bool PDFRDriverBase::fillRectangle(const XFAOutline&, const XFAFillShape&)
{
    return true;
}
bool PDFRDriverBase::strokeSimpleRectangle(const XFAOutline&)
{
    return true;
}
bool PDFRDriverBase::strokeRoundRectangle(const XFAOutline&)
{
    return true;
}
bool PDFRDriverBase::strokeRectangle(const XFAOutline&)
{
    return true;
}
bool PDFRDriverBase::usesLineBevels() const
{
    return true;
}
