#include "forms/xfa/render/pdf/pdf_driver.h"

// A form gets no bookmarks yet, and isn't stored with its pages.

bool PDFRDriverBase::embedXFA()
{
    return false;
}
void PDFOutline::beginBookmarks(XFALayoutNodeImpl&) { }
void PDFOutline::endBookmarks() { }
void PDFOutline::forget() { }
