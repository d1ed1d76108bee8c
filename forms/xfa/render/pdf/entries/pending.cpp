#include "forms/xfa/render/pdf/pdf_driver.h"

// A form gets no bookmarks yet, and isn't stored with its pages.

bool PDFRDriverBase::embedXFA()
{
    return false;
}
void PDFRDriverBase::writeDocLanguage() { }
void PDFRDriverBase::writeDisplayDocTitle() { }
void PDFRDriverBase::writeXMPMetadata() { }
PDFRDriverBase::FieldState PDFRDriverBase::setWidgetAnnotFlags(XFALayoutNodeImpl&, PDAnnot, bool)
{
    return {};
}
void PDFRDriverBase::writeSignatureSeedValue(CosObj) { }
void PDFOutline::beginBookmarks(XFALayoutNodeImpl&) { }
void PDFOutline::endBookmarks() { }
void PDFOutline::forget() { }
