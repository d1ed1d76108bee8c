/*
 * Writes a form into a PDF document that is already open, in place of the pages it has. Opening
 * takes the document from the options and removes its old tags; closing only lets go of it. At the
 * start of a pass the pages of others are counted, and createPage() relies on that number when it
 * reuses, replaces or cuts off pages. The functions for tags keep the elements of pages in step
 * with this: one goes with its page, and one that is written again returns to the place that its
 * page number gives.
 */
#include "forms/document/xfa_output/formfields/drivers/af_driver.h"

#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/document/xfa_output/formfields/drivers/page_grant.h"
#include "forms/document/xfa_output/formfields/records/drawing_of_others.h"
#include "forms/document/xfa_output/formfields/records/form_pages.h"
#include "forms/document/xfa_output/formfields/records/page_reset.h"
#include "forms/document/xfa_output/formfields/records/surplus_page.h"
#include "forms/document/xfa_output/pdf/entries/document_entries.h"
#include "forms/engine/base/messages.h"
#include "forms/fields/appearance/fonts/document/pelu_font_service.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/support/form_writing.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>

// The document

void AFDriver::openDocument()
{
    PDFRDriverBase::openDocument();
    applyOutputOptions();
    newPdfDocument();
    const PDDoc document = getPdfDocument();
    // Both objects live until the end of the function, so they span the removal of the tags and
    // the work on the layers.
    const FormWriting writing(document);
    const PageGrant grant(document);
    removeStructTree();
    layers.processDocumentLayers();
    WriteDisplayDocTitle(*this);
}

// The next driver makes its own pictures and fonts.
void AFDriver::closeDocument()
{
    // Pictures and fonts go while the document is still set, since closePdfDocument() forgets it.
    images.release();
    fonts.releaseOwnFonts();
    fonts.releaseFontCache();
    closePdfDocument();
}

void AFDriver::newPdfDocument()
{
    if (!getOptions().document)
        raise(xqMessage(OutputError::noDocument));
    setPdfDocument(getOptions().document);
}

void AFDriver::selectCompression()
{
    PDFRDriverBase::selectCompression();
    if (getCompression().isOn)
        compression().filter = "FlateDecode"_atom;
}

// Where not only a few glyphs are embedded, the pages have the same fonts as the fields.
HeldContent<ContentFont> AFDriver::createFont(const PDFFontRequest& request)
{
    auto* const service = dynamic_cast<PeluFontService*>(getOptions().fontService);
    // The base class makes the font for any other font service, for none at all, and for subsets.
    if (!service || request.embedding == EmbedMode::subset)
        return PDFRDriverBase::createFont(request);
    const CosObj font = service->getFontResource(request.instance, false).dictionary;
    if (!font || IsNull(font))
        return {};
    const CosDoc document = getCosDocument();
    // A reference in a PDF file reaches only objects of the same file, so a font from another
    // document is copied into this one first.
    return HeldContent<ContentFont>{PDFEditWrite.newFontFromCosObj(
        Cos.getObjectDoc(font) == document ? font : CopyCosObject(document, font, true, true))};
}

void AFDriver::beginRenderPass()
{
    forgetOpenObjects();
    // Counted once for the pass. With 7 pages in the document and 2 of others, countFormPages()
    // gives 5, and follows as createPage() adds and deletes pages of the form.
    pagesOfOthers_ = static_cast<std::int32_t>(ListPagesOfOthers(getPdfDocument()).size());
    WriteDocLanguage(*this); // the form has none before its data are merged
    if (tags.isOn)
        beginStructTree();
}

bool AFDriver::endRenderPass()
{
    const bool result = PDFRDriverBase::endRenderPass();
    // These elements belong to the pass that has ended; the next one must not go on with them.
    tags.documentElement = tags.pageElement = tags.currentElement = nullptr;
    fonts.finishFonts();
    return result;
}

// Pages

std::int32_t AFDriver::countFormPages() const
{
    return PDModel.getPageCount(getPdfDocument()) - pagesOfOthers_;
}

// Whoever reads the page later finds by the container what the form has drawn there.
PageContent AFDriver::acquirePageContent()
{
    const PageContent page = PDFRDriverBase::acquirePageContent();
    // Only an empty page gets a container. On one with content the drawing goes on at the level of
    // the page.
    if (PDFEditRead.getContentElementCount(page) > 0)
        return page;
    const HeldContent<PageContent> content{PDFEditWrite.newContent()};
    const HeldContent<ContentElement> container{
        PDFEditWrite.newContainer(FormDrawingTag(), nullptr, true)};
    // The container takes the new content, and that inner content is what the caller gets: all
    // that is drawn from here on lands inside the container.
    PDFEditWrite.setContainerContent(container.get(), content.get());
    constexpr std::int32_t last = 0x7FFFFFFE;
    PDFEditWrite.addContentElement(page, last, container.get());
    return content.get();
}

PDPage AFDriver::createPage(const XFARenderedPage& page, const FixedRect& mediaBox, bool& isNew)
{
    rememberPageNumber(page.number);
    const PDDoc document = getPdfDocument();
    const std::int32_t count = countFormPages();
    const auto index = static_cast<std::int32_t>(page.number) - 1;
    // One whose content comes later stays as it is until then.
    isNew = index >= count || !requireNode(*page.node).hasRenderDamage(Node::BlankRenderDamage);
    PDPage result = nullptr;
    // A page that is there and has no blank damage is used again, with its content.
    if (!isNew) {
        result = PDModel.acquirePage(document, index);
    } else {
        requireNode(*page.node).setRenderDamage(Node::FullRenderDamage); // it begins empty
        // The new page comes behind the one at the given index. For number 2 of 3 pages that is
        // index 1: the former page stays at 1 until it is deleted below, and the new one then
        // moves up to 1. For a number beyond the form's pages it is the last of them, so the new
        // page stands before those of others.
        result = PDModel.createPage(document, std::min(index, count - 1), mediaBox);
        if (index < count) {
            const HeldPage former = HeldPage::own(PDModel.acquirePage(document, index));
            // All that others have put on the former page must move before deletePages() takes the
            // rest away with it.
            MoveFieldsOfOthers(former.get(), result, getAppModel());
            MoveComments(former.get(), result);
            MoveLinksOfOthers(former.get(), result);
            KeepDrawingOfOthers(former.get(), result);
            removePageElement(tags.documentElement, page.number);
            PDModel.deletePages(document, index, index);
        }
    }
    // The count from above still holds, as a replaced page doesn't change it. When 5 pages become
    // 3, the elements of pages 5 and 4 go, the pages at index 3 and 4 hand over what others put
    // there to the one at index 2, and both are deleted.
    if (const auto pageCount = static_cast<std::int32_t>(page.count); pageCount < count) {
        // From the last one down, so that a removal doesn't shift the elements still to come.
        for (std::int32_t number = count; number > pageCount; --number)
            removePageElement(tags.documentElement, static_cast<std::size_t>(number));
        const HeldPage last = HeldPage::own(PDModel.acquirePage(document, pageCount - 1));
        for (std::int32_t i = pageCount; i < count; ++i)
            rescueFromSurplusPage(
                HeldPage::own(PDModel.acquirePage(document, i)).get(), last.get());
        PDModel.deletePages(document, pageCount, count - 1);
    }
    return result;
}

void AFDriver::rescueFromSurplusPage(PDPage surplus, PDPage last, bool isDrawnOn)
{
    // Once set, it stays set, whatever later pages bring.
    hasRescuedAny |= RescueFromSurplusPage(surplus, last, getAppModel(), isDrawnOn);
    for (const CosObj link : ListLinksOfOthers(surplus)) {
        const CosObj action = Cos.getDictEntry(link, "A"_atom);
        const CAS::Text target = IsDict(action)
            ? CAS::Text::fromCosObject(Cos.getDictEntry(action, "URI"_atom))
            : CAS::Text();
        // A link that has no address in its action counts as "another place". The set keeps each
        // target once, however many links lead there.
        lostLinks.insert(target.isEmpty() ? "another place" : target.utf8());
    }
}

void AFDriver::releaseCurrentPage()
{
    // Has to come first, while there is still a current page.
    refreshCurrentPage();
    PDFRDriverBase::releaseCurrentPage();
}

void AFDriver::refreshCurrentPage()
{
    PDModel.setPageContentChanged(getCurrentPage());
    const ViewDoc view = PeluView.findViewDoc(getPdfDocument());
    // A document that is in no view needs no redrawing.
    if (const PageView pageView = view ? PeluView.getPageView(view) : nullptr)
        PeluView.invalidateRect(pageView, nullptr);
}

AFDriver::Node& AFDriver::requireNode(XFALayoutNodeImpl& node)
{
    // Checked before the node is used as a Node, so that one of another layout ends in an error.
    if (!castObject<Node>(&node))
        raise(xqMessage(OutputError::wrongPageLayout));
    return Node::of(node);
}

// The tree of tags. Objects that weren't written again keep their elements, and so do containers.

void AFDriver::closePageStructure()
{
    if (!tags.isOn || tags.levels.empty())
        return;
    const CosObj page = tags.levels.back().record->element;
    // The old kids go before the structure is closed, or those that come back would stand among
    // them in the wrong order.
    if (page)
        takeElementKids(page);
    tags.closePageStructure();
    if (!page)
        return;
    // An element from an earlier pass still hangs in the tree. It is taken out, so that it isn't
    // listed twice after the insertion below.
    if (const CosObj parent = PDSRead.getElementParent(page); !IsNull(parent))
        PDSWrite.removeElementKid(parent, page);
    const std::int32_t last = PDSRead.getStructElemKidCount(tags.documentElement) - 1;
    // The element goes behind the kid at this index: page 3 behind index 1, which makes it index
    // 2, where removePageElement() looks for it. Page 1 gives -1, before all others. With fewer
    // kids than that it goes to the end.
    PDSWrite.insertElementKid(
        tags.documentElement, std::min(static_cast<std::int32_t>(pageNumber_) - 2, last), page);
}

void AFDriver::closeContainerElement()
{
    if (!tags.isOn || tags.levels.empty())
        return;
    // Content that is still pending belongs to the container, so it is written before the level is
    // closed.
    tags.flushObjectContent();
    if (const CosObj container = tags.levels.back().record->element)
        takeElementKids(container);
    tags.closeContainerStructure();
    tags.popStructureContainer();
}

void AFDriver::takeElementKids(CosObj element)
{
    // Backwards, because each removal moves up the kids behind it. Kids that are no elements, such
    // as marked content, stay where they are.
    for (std::int32_t i = PDSRead.getStructElemKidCount(element); i-- > 0;) {
        CosObj kid = nullptr;
        if (PDSRead.getStructElemKid(element, i, &kid) == "StructElem"_atom && !IsNull(kid)
            && PDSRead.getStructElemType(kid) != "P"_atom) // a group's caption
            PDSWrite.removeElementKid(element, kid);
    }
}

void AFDriver::removePageElement(CosObj documentElement, std::size_t pageNumber)
{
    const auto index = static_cast<std::int32_t>(pageNumber) - 1;
    CosObj page = nullptr;
    // An index without an element is passed over, as when the document has fewer elements than
    // pages.
    if (!tags.isOn || !documentElement || index >= PDSRead.getStructElemKidCount(documentElement)
        || PDSRead.getStructElemKid(documentElement, index, &page) != "StructElem"_atom)
        return;
    PDSWrite.removeElementKid(documentElement, page);
    PDSWrite.detachElement(page);
}

void AFDriver::removeStructTree()
{
    const PDDoc document = getPdfDocument();
    CosObj root = nullptr;
    if (!PDSRead.getStructTreeRoot(document, &root))
        return;
    for (std::int32_t i = PDSRead.getRootKidCount(root); i-- > 0;) {
        const CosObj kid = PDSRead.getRootKid(root, i);
        if (IsNull(kid))
            continue;
        PDSWrite.removeRootKid(root, kid);
        PDSWrite.detachElement(kid);
    }
    PDSWrite.removeStructTreeRoot(document);
    // This entry tells readers that the document is tagged, which no longer holds without the
    // tree.
    Cos.removeDictEntry(Cos.getDocRoot(getCosDocument()), "MarkInfo"_atom);
}
