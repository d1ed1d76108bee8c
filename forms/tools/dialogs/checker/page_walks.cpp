/*
 * Writes the marked content and the annotations of the pages as text and registers the form
 * XObjects met on the way. walkPages holds one page at a time and passes it to dumpPage or
 * checkPageAnnots. For content, walkContent and dumpForm call each other down through nested
 * forms; a form inside a Field container ends that descent and goes to scanMCIDs. The struct
 * parent numbers of the forms collect in contentParents_, which the structure checks read, so
 * those checks need the content walk to have run before them.
 */
#include "forms/tools/dialogs/checker/checker_text.h"
#include "forms/tools/dialogs/checker/doc_checker.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/page_pde_content.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pdf_edit_read.h"
#include "pellumo/api/pdf_edit_write.h"

#include <algorithm>

// The checker's walks over the content and the annotations of the pages.

namespace {

// A missing entry and an entry of another kind both give an empty text, so callers can use the
// result without checking the kind first.
xqString stringEntry(CosObj dictionary, Atom key)
{
    const CosObj entry = GetEntryOrNull(dictionary, key);
    return IsCosKind(entry, CosKind::string) ? CosKeyText(entry) : xqString{};
}

}

void CDynamicDocChecker::ContentReleaser::operator()(PageContent content) const
{
    PDFEditRead.releaseObject(content);
}

void CDynamicDocChecker::walkPageContent()
{
    write("Walking PDF CONTENT\n");
    walkPages(&CDynamicDocChecker::dumpPage);
    // The contents are cached by form object across all pages, so a form drawn on several pages is
    // fetched once; they are dropped only when the last page is done.
    formContents_.clear();
}

void CDynamicDocChecker::walkAnnots()
{
    write("Walking PDF Annots\n");
    walkPages(&CDynamicDocChecker::checkPageAnnots);
    write("End Walking PDF Annots\n");
}

// The walks differ only in the method passed in. mayVisit is asked before each page as well as
// inside the walks, so a walk that has to stop does not acquire the remaining pages.
void CDynamicDocChecker::walkPages(void (CDynamicDocChecker::*walk)(PDPage))
{
    const std::int32_t count = PDModel.getPageCount(document_);
    writeFormatted("Number of Pages: %d\n", count);
    for (std::int32_t index = 0; index < count && mayVisit(); ++index) {
        const HeldPage page = HeldPage::own(PDModel.acquirePage(document_, index));
        // Pages are acquired counting from 0 but written counting from 1: index 0 appears as Page
        // 1.
        writeFormatted("Page %d\n", index + 1);
        (this->*walk)(page.get());
    }
}

void CDynamicDocChecker::dumpPage(PDPage page)
{
    const PageContent content = PagePDEContent.acquirePageContent(page);
    // Runs at the end of the scope, after walkContent has finished with the elements taken from
    // this content.
    const AtEnd release{[&] { PagePDEContent.releasePageContent(page); }};
    const FixedMatrix matrix = PDModel.getPageDefaultMatrix(page);
    WriteFixedRect(output_, PDModel.getMediaBox(page), "MediaBox");
    WriteMatrixOffset(output_, matrix);
    write(" \nStart Page Content");
    walkContent(content, 1, matrix);
    write("\nEnd Page Content\n");
}

// Covers two levels per call: the containers directly in the content, then the forms directly in
// each container. A form outside a container, or a container inside another, is passed over here.
// The depth serves only the indentation.
void CDynamicDocChecker::walkContent(
    PageContent content, std::size_t depth, const FixedMatrix& matrix)
{
    const std::string indent(depth, ' ');
    for (std::int32_t i = 0; i < PDFEditRead.getContentElementCount(content) && mayVisit(); ++i) {
        const ContentElement container = PDFEditRead.getContentElement(content, i);
        if (PDFEditRead.getElementType(container) != ElementKind::container)
            continue;
        const Atom tag = PDFEditRead.getContainerTag(container);
        write(" \n" + indent + std::string{AtomText(tag)} + " ");
        CosObj properties;
        // Without a property dictionary the tag has already been written, but the forms inside the
        // container are not visited.
        if (!PDFEditRead.getContainerDict(container, &properties))
            continue;
        const xqString name = stringEntry(properties, "T"_atom);
        write(name);
        const bool isField = tag == "Field"_atom;
        if (const CosObj mapping = GetEntryOrNull(properties, "TM"_atom);
            isField && IsCosKind(mapping, CosKind::string))
            write(indent + CosKeyText(mapping).c_str());

        const PageContent inside = PDFEditRead.getContainerContent(container);
        for (std::int32_t j = 0; j < PDFEditRead.getContentElementCount(inside) && mayVisit();
             ++j) {
            const ContentElement form = PDFEditRead.getContentElement(inside, j);
            if (PDFEditRead.getElementType(form) != ElementKind::form)
                continue;
            dumpForm(form, name, isField, depth, matrix);
            if (j >= 2) {
                write("More than one form in the content!!!!\n");
                break;
            }
        }
    }
}

void CDynamicDocChecker::dumpForm(
    ContentElement form, Text name, bool isField, std::size_t depth, FixedMatrix matrix)
{
    const CosObj object = PDFEditRead.getElementCosObj(form);
    WriteObjectId(output_, object);
    registerObject(name, "XObject- PDEContent", object);
    // The matrix is this call's own copy, so the shift reaches the form and the forms nested in
    // it, but not its siblings. With a page offset h of 10, a form whose own h is 5 is written at
    // 15, and a form inside it with h 3 at 18.
    if (!IsNull(GetEntryOrNull(object, "Matrix"_atom))) {
        const FixedMatrix own = GetMatrixEntry(object, "Matrix"_atom);
        matrix.h = AddFixed(matrix.h, own.h);
        matrix.v = AddFixed(matrix.v, own.v);
        WriteMatrixOffset(output_, matrix);
    }
    WriteFixedRect(output_, PDFEditRead.getElementBBox(form), "BBox ");
    const std::optional<std::int32_t> number = writeStructParent(object);
    contentParents_.add(number, object);
    // The form of a Field is only scanned, not walked. The error needs both a caption with an MCID
    // and a form without a number; the scan stands first in the condition so that its lines are
    // written even if there is a number.
    enter(object, [&] {
        if (!isField)
            walkContent(contentOf(form), depth + 1, matrix);
        else if (scanMCIDs(contentOf(form), depth + 1) && !number)
            write(" ERROR: Has an MCID, should have a structparent\n");
    });
}

// The first request for a form object creates an empty slot and fills it; later requests return
// the same content. The map keeps ownership, so callers must not release the result.
PageContent CDynamicDocChecker::contentOf(ContentElement form)
{
    auto& content = formContents_[PDFEditRead.getElementCosObj(form)];
    if (!content)
        content.reset(PDFEditWrite.getFormContent(form));
    return content.get();
}

// Writes the tag of each container, and the MCID of those tagged Caption, Artifact or SpeakText.
// Only a Caption with an integer MCID makes the result true: an Artifact with MCID 3 is written
// but does not count.
bool CDynamicDocChecker::scanMCIDs(PageContent content, std::size_t depth)
{
    bool captionHasOne = false;
    for (std::int32_t i = 0; i < PDFEditRead.getContentElementCount(content) && mayVisit(); ++i) {
        const ContentElement container = PDFEditRead.getContentElement(content, i);
        if (PDFEditRead.getElementType(container) != ElementKind::container)
            continue;
        const Atom tag = PDFEditRead.getContainerTag(container);
        write("\n" + std::string(depth, ' ') + " Stream has: " + std::string{AtomText(tag)});
        CosObj properties;
        if ((tag != "Caption"_atom && tag != "Artifact"_atom && tag != "SpeakText"_atom)
            || !PDFEditRead.getContainerDict(container, &properties))
            continue;
        if (const CosObj id = GetEntryOrNull(properties, "MCID"_atom);
            IsCosKind(id, CosKind::integer)) {
            writeFormatted(" MCID %d", Cos.getInteger(id));
            captionHasOne |= tag == "Caption"_atom;
        }
    }
    return captionHasOne;
}

// StructParents is tried first and wins: with StructParents 4 and StructParent 7 the result is 4.
// An entry that is not an integer is treated like a missing one.
std::optional<std::int32_t> CDynamicDocChecker::writeStructParent(CosObj object)
{
    for (const Atom key : {Atom{"StructParents"_atom}, Atom{"StructParent"_atom}}) {
        if (const CosObj entry = GetEntryOrNull(object, key); IsCosKind(entry, CosKind::integer)) {
            const std::int32_t number = Cos.getInteger(entry);
            writeFormatted(" %s %d ", AtomText(key).data(), number);
            return number;
        }
    }
    write(": No structParent or StructParents Key.");
    return std::nullopt;
}

void CDynamicDocChecker::checkPageAnnots(PDPage page)
{
    const CosObj dictionary = PDModel.getPageCosObj(page);
    const CosObj annotations = GetEntryOrNull(dictionary, "Annots"_atom);
    for (std::int32_t k = 0; k < GetLengthOrZero(annotations) && mayVisit(); ++k) {
        const CosObj annotation = Cos.getArrayItem(annotations, k);
        WriteObjectId(output_, annotation);
        const CosObj named = GetEntryOrNull(annotation, "P"_atom);
        // An annotation without a page dictionary under P gets only a warning, since P may be left
        // out; an error is kept for a P that names a different page than the one listing the
        // annotation.
        if (!IsDict(named))
            writeFormatted(" WARNING: Annots array: Page does not exist page %d on annot %d ",
                PDModel.getPageNumber(page), k);
        else if (!Cos.objectsEqual(named, dictionary))
            writeFormatted(" ERROR: Annots array: Page does not agree page %d on annot %d ",
                PDModel.getPageNumber(page), k);
        write("\n");
    }
}
