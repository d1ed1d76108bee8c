#include "pellumo/content/content_tables.h"

#include "pellumo/api/page_pde_content.h"
#include "pellumo/api/pdf_edit_read.h"
#include "pellumo/api/pdf_edit_write.h"
#include "pellumo/content/containers.h"
#include "pellumo/core/tables.h"
#include "pellumo/fonts/content_fonts.h"

#define PELU_TABLE_TYPE PDFEditReadTable
#define PELU_ENTRIES "pellumo/api/entries/PDFEditRead.def"
#include "pellumo/core/table_builder.inc"
#define PELU_TABLE_TYPE PDFEditWriteTable
#define PELU_ENTRIES "pellumo/api/entries/PDFEditWrite.def"
#include "pellumo/core/table_builder.inc"
#define PELU_TABLE_TYPE PagePDEContentTable
#define PELU_ENTRIES "pellumo/api/entries/PagePDEContent.def"
#include "pellumo/core/table_builder.inc"

namespace pellumo::content {
namespace {

void acquireObject(ContentObject object)
{
    ++object->references;
}

void releaseObject(ContentObject object)
{
    if (object && --object->references == 0)
        delete object;
}

ElementKind kindOf(ContentElement handle)
{
    const auto* element = static_cast<Element*>(handle);
    if (dynamic_cast<const Container*>(element))
        return ElementKind::container;
    return element->isForm() ? ElementKind::form : ElementKind::other;
}

}

void installContentTables()
{
    TableBuilder<PDFEditReadTable> reading{0xA0000};
    reading.set(PDFEditRead.acquireObject, acquireObject);
    reading.set(PDFEditRead.releaseObject, releaseObject);
    reading.set(PDFEditRead.getContentElement, getContentElement);
    reading.set(PDFEditRead.getElementBBox, getElementBBox);
    reading.set(PDFEditRead.getElementCosObj, getElementCosObj);
    reading.set(PDFEditRead.newContentFromCos, newContentFromCos);
    reading.set(PDFEditRead.getContentElementCount, [](PageContent content) {
        return static_cast<std::int32_t>(static_cast<Content*>(content)->slots().size());
    });
    reading.set(PDFEditRead.getElementType, kindOf);
    reading.set(PDFEditRead.getContainerTag,
        [](ContentElement element) { return containerOf(element).tag; });
    reading.set(PDFEditRead.getContainerDict, [](ContentElement element, CosObj* dictionary) {
        *dictionary = containerOf(element).readProperties();
        return *dictionary != nullptr;
    });
    reading.set(PDFEditRead.getContainerContent,
        [](ContentElement element) -> PageContent { return &containerOf(element).content; });
    reading.set(PDFEditRead.getFontCosObj, fonts::getFontCosObj);
    reading.set(PDFEditRead.isFontEmbedded, fonts::isFontEmbedded);

    TableBuilder<PDFEditWriteTable> writing{0xA0000};
    writing.set(PDFEditWrite.newContent, newContent);
    writing.set(PDFEditWrite.addContentElement, addContentElement);
    writing.set(PDFEditWrite.removeContentElement, removeContentElement);
    writing.set(PDFEditWrite.contentToCosStream, contentToCosStream);
    writing.set(PDFEditWrite.setElementGState, setElementGState);
    writing.set(PDFEditWrite.getFormContent, getFormContent);
    writing.set(PDFEditWrite.newPath, newPath);
    writing.set(PDFEditWrite.addPathRect, addPathRect);
    writing.set(PDFEditWrite.setPathPaintOp, setPathPaintOp);
    writing.set(PDFEditWrite.newColorSpace, newColorSpace);
    writing.set(PDFEditWrite.newColorSpaceFromData, newColorSpaceFromData);
    writing.set(PDFEditWrite.newImage, newImage);
    writing.set(PDFEditWrite.newImageFromCosObj, newImageFromCosObj);
    writing.set(PDFEditWrite.newFontFromCosObj, fonts::newFontFromCosObj);
    writing.set(PDFEditWrite.newFontFromSysFont, fonts::newFontFromSysFont);
    writing.set(PDFEditWrite.getActualTextSpans, fonts::getActualTextSpans);
    writing.set(PDFEditWrite.releaseActualTextSpans, fonts::releaseActualTextSpans);
    writing.set(PDFEditWrite.finishFont, fonts::finishFont);
    writing.set(PDFEditWrite.newEncoding, fonts::newEncoding);
    writing.set(PDFEditWrite.newEncodingFromCMap, fonts::newEncodingFromCMap);
    writing.set(PDFEditWrite.getSysFontCreateFlags, fonts::getSysFontCreateFlags);

    TableBuilder<PagePDEContentTable> pages{0x60000};
    pages.set(PagePDEContent.acquirePageContent, acquirePageContent);
    pages.set(PagePDEContent.releasePageContent, releasePageContent);
}

}
