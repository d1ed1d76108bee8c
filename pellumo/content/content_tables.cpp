/*
 * Connects three API tables, for reading content, for writing it and for the content of pages,
 * with the functions that do the work. The table types are set up by including one builder file
 * three times with other macros, and a single function then sets the entries through a builder for
 * each table. Entries lead to functions of this namespace or of fonts, or to small lambdas that
 * turn a handle into its class and ask it. Objects are counted by reference, and the last release
 * deletes them.
 */
#include "pellumo/content/content_tables.h"

#include "pellumo/api/page_pde_content.h"
#include "pellumo/api/pdf_edit_read.h"
#include "pellumo/api/pdf_edit_write.h"
#include "pellumo/content/containers.h"
#include "pellumo/content/new_elements.h"
#include "pellumo/content/page_contents.h"
#include "pellumo/core/tables.h"
#include "pellumo/fonts/content_fonts.h"

// table_builder.inc takes its table from these two macros, so they must be set before each
// include. They get other values below without an #undef here, which the preprocessor accepts only
// if the included file undefines them.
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

// The handle must not be null, as it is dereferenced unchecked; releaseObject does accept null.
void acquireObject(ContentObject object)
{
    ++object->references;
}

void releaseObject(ContentObject object)
{
    // The count is lowered first and then compared: an object with one reference goes from 1 to 0
    // and is deleted, while one with two stays. The handle must not be used after the call that
    // reaches 0.
    if (object && --object->references == 0)
        delete object;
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
    // The cast is unchecked, so the handle must really be that of a Content. The lambdas here
    // capture nothing, which lets them turn into plain function pointers.
    reading.set(PDFEditRead.getContentElementCount, [](PageContent content) {
        return static_cast<std::int32_t>(static_cast<Content*>(content)->elements().size());
    });
    reading.set(PDFEditRead.getElementType,
        [](ContentElement element) { return static_cast<Element*>(element)->kind(); });
    reading.set(PDFEditRead.getTextBytes, getTextBytes);
    reading.set(PDFEditRead.getTextSize, getTextSize);
    reading.set(PDFEditRead.getContainerTag,
        [](ContentElement element) { return containerOf(element).tag; });
    // The pointer is written whatever the result, so it must not be null itself, and after false
    // it holds a null object.
    reading.set(PDFEditRead.getContainerDict, [](ContentElement element, CosObj* dictionary) {
        *dictionary = containerOf(element).readProperties();
        return *dictionary != nullptr;
    });
    // The return type is spelled out because the lambda would otherwise return a Content pointer
    // instead of the handle type. The result is the container's own content, and the lambda takes
    // no reference for the caller.
    reading.set(PDFEditRead.getContainerContent,
        [](ContentElement element) -> PageContent { return &containerOf(element).content(); });
    reading.set(PDFEditRead.getFontCosObj, fonts::getFontCosObj);
    reading.set(PDFEditRead.isFontEmbedded, fonts::isFontEmbedded);

    TableBuilder<PDFEditWriteTable> writing{0xA0000};
    writing.set(PDFEditWrite.newContent, newContent);
    writing.set(PDFEditWrite.addContentElement, addContentElement);
    writing.set(PDFEditWrite.removeContentElement, removeContentElement);
    writing.set(PDFEditWrite.contentToCosStream, contentToCosStream);
    writing.set(PDFEditWrite.setContentPage, setContentPage);
    writing.set(PDFEditWrite.setContentForm, setContentForm);
    writing.set(PDFEditWrite.setElementGState, setElementGState);
    writing.set(PDFEditWrite.setElementMatrix, setElementMatrix);
    writing.set(PDFEditWrite.setElementClip, setElementClip);
    writing.set(PDFEditWrite.newContainer, newContainer);
    writing.set(PDFEditWrite.setContainerContent, setContainerContent);
    writing.set(PDFEditWrite.newFormElement, newFormElement);
    writing.set(PDFEditWrite.newPattern, newPattern);
    writing.set(PDFEditWrite.newShading, newShading);
    writing.set(PDFEditWrite.newText, newText);
    writing.set(PDFEditWrite.addText, addText);
    writing.set(PDFEditWrite.setActualText, setActualText);
    writing.set(PDFEditWrite.newExtGState, newExtGState);
    writing.set(PDFEditWrite.setExtGStateFillOpacity, setExtGStateFillOpacity);
    writing.set(PDFEditWrite.setExtGStateStrokeOpacity, setExtGStateStrokeOpacity);
    writing.set(PDFEditWrite.getFormContent, getFormContent);
    writing.set(PDFEditWrite.newPath, newPath);
    writing.set(PDFEditWrite.addPathRect, addPathRect);
    writing.set(PDFEditWrite.setPathData, setPathData);
    writing.set(PDFEditWrite.setPathPaintOp, setPathPaintOp);
    writing.set(PDFEditWrite.newColorSpace, newColorSpace);
    writing.set(PDFEditWrite.newColorSpaceFromCos, newColorSpaceFromCos);
    writing.set(PDFEditWrite.newColorSpaceFromData, newColorSpaceFromData);
    writing.set(PDFEditWrite.newImage, newImage);
    writing.set(PDFEditWrite.newImageFromCosObj, newImageFromCosObj);
    writing.set(PDFEditWrite.setImageSoftMask, setImageSoftMask);
    // Fonts and encodings have their own namespace but share this table with the elements.
    writing.set(PDFEditWrite.newFont, fonts::newFont);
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
    pages.set(PagePDEContent.setContentFilters, setContentFilters);
    pages.set(PagePDEContent.setPageContent, setPageContent);
}

}
