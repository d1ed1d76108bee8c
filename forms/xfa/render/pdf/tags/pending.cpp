/*
 * Keeps the tagger off while the driver can still call it at each step of a pass. Beginning the
 * tree clears isOn, and the steps for pages, containers and objects change nothing. Content must
 * not get lost on the way, so what is handed over for an object or a caption goes on to the driver
 * at once, in the order of the calls.
 */
#include "forms/xfa/render/pdf/pdf_driver.h"

// No page is tagged yet.

PDFTagger::PDFTagger(PDFRDriverBase& driver)
    : driver_(driver)
{
}
PDFTagger::~PDFTagger() = default;
void PDFTagger::forget() { }
void PDFTagger::beginStructTree()
{
    isOn = false;
}
void PDFTagger::createStructTreeRoot() { }
void PDFTagger::beginPageStructElement(XFALayoutNodeImpl&, std::size_t) { }
void PDFTagger::endPage() { }
void PDFTagger::beginContainerStructElement(XFALayoutNodeImpl&) { }
void PDFTagger::dropTableHeaderRows(XFANodeImpl&) { }
void PDFTagger::openLevel(XFALayoutNodeImpl*, CosObj) { }
void PDFTagger::addToLevel(XFALayoutNodeImpl&, CosObj) { }
void PDFTagger::closePageStructure() { }
void PDFTagger::closeContainerStructure() { }
void PDFTagger::popStructureContainer() { }
void PDFTagger::beginDraw(XFALayoutNodeImpl&, bool) { }
void PDFTagger::beginField(XFALayoutNodeImpl&, bool) { }
void PDFTagger::finishObject(XFALayoutNodeImpl&) { }
void PDFTagger::endObject(XFALayoutNodeImpl&) { }
void PDFTagger::clearObject() { }
void PDFTagger::tagWidgetAnnotation(CosObj) { }
// The type is dropped, and nothing is held back for flushObjectContent to write.
void PDFTagger::appendToStructContent(ContentElement element, const char*)
{
    driver_.appendElementInLayer(element);
}
void PDFTagger::appendCaptionContent(ContentElement element)
{
    driver_.appendElementInLayer(element);
}
void PDFTagger::flushObjectContent() { }
void PDFTagger::addLink(CosObj) { }
void PDFTagger::attachFormMarkedContent(CosObj, PageContent, XFALayoutNodeImpl&) { }
bool IsXFAContentDraw(XFALayoutNodeImpl&)
{
    return false;
}
