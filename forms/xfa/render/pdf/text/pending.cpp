/*
 * Leaves hyperlinks to DeviceDriver and answers requests for fonts and annotations with empty
 * values. Whoever calls these methods has to take an empty annotation or a null font as an answer.
 */
#include "forms/xfa/render/pdf/pdf_driver.h"

// Texts, their fonts and annotations aren't written yet.

bool PDFRDriverBase::drawHyperlink(const XFATextRun& run, bool isUntransformed)
{
    return DeviceDriver::drawHyperlink(run, isUntransformed);
}
PDAnnot PDFRDriverBase::addWidgetAnnot(XFALayoutNodeImpl&, const xqMeasurePoint&)
{
    return {};
}
PDAnnot PDFRDriverBase::addLinkAnnot(XFALayoutNodeImpl&, const FixedRect&)
{
    return {};
}
HeldContent<ContentFont> PDFRDriverBase::createFont(const PDFFontRequest&)
{
    return {};
}
PDFFontTable::PDFFontTable(PDFRDriverBase& driver)
    : driver_(driver)
{
}
PDFFontTable::~PDFFontTable() = default;
// Null for every instance, which the header allows for fonts that can't be had.
const PDFFontTable::Font* PDFFontTable::resolveFont(const xqFontInstance&)
{
    return nullptr;
}
void PDFFontTable::finishFonts() { }
void PDFFontTable::releaseFontCache() { }
void PDFFontTable::ensureDefaultFont() { }
void PDFFontTable::setDefaultAppearance(CosObj, const std::string&, double, double, double, double)
{
}
