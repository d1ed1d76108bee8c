#include "forms/xfa/client/display/xfa_display.h"

void piXFADisplay::registerWindowEvents() { }
void piXFADisplay::unregisterWindowEvents() { }
void piXFADisplay::ensureAccessibilityTagger() { }
void piXFADisplay::registerFieldActions() { }
void piXFADisplay::enumeratePageFonts(PDPage, PageContentProvider::FontProc, void*, void*) { }
