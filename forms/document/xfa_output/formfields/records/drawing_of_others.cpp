/*
 * Carries over what other programs have drawn on a page whose form is made anew. The page's
 * content is read and the form's own elements are taken out; the rest is split into what lay below
 * them and what lay above. Each part that isn't empty becomes a read-only watermark annotation,
 * put in front of the new page's other annotations so that the fields lie over it.
 * HasDrawingOfOthers does the same reading and just asks whether something is left.
 */
#include "forms/document/xfa_output/formfields/records/drawing_of_others.h"

#include "forms/document/xfa_output/formfields/records/page_reset.h"
#include "forms/fields/appearance/fonts/system_fonts.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"

namespace {

// The containers that the drivers make. Some programs put a whole page into a form before they draw
// on it.
bool isDrawnByForm(ContentElement element, int depth = 0)
{
    // Forms are opened at depths 0 to 3 and no deeper, which also ends the search in one that
    // contains itself.
    constexpr int deepest = 4;
    if (PDFEditRead.getElementType(element) == ElementKind::form && depth < deepest) {
        const CosObj form = PDFEditRead.getElementCosObj(element);
        const HeldContent<PageContent> content{
            PDFEditRead.newContentFromCos(form, Cos.getDictEntry(form, "Resources"_atom))};
        for (std::int32_t i = 0; i < PDFEditRead.getContentElementCount(content.get()); ++i)
            if (isDrawnByForm(PDFEditRead.getContentElement(content.get(), i), depth + 1))
                return true;
    }
    if (PDFEditRead.getElementType(element) != ElementKind::container)
        return false;
    CosObj properties = nullptr;
    return PDFEditRead.getContainerTag(element) == FormDrawingTag()
        || (PDFEditRead.getContainerDict(element, &properties) && IsDict(properties)
            && Cos.dictHasKey(properties, "T"_atom));
}

struct Drawing {
    HeldContent<PageContent> content;
    std::int32_t before = 0; // elements that lie below the form's own
};

Drawing readDrawing(PDPage page)
{
    const CosObj contents = Cos.getDictEntry(PDModel.getPageCosObj(page), "Contents"_atom);
    const CosObj resources = PDModel.getPageResources(page);
    if (!IsArray(contents) && Cos.getObjectType(contents) != CosKind::stream)
        return {};
    Drawing drawing{HeldContent<PageContent>{PDFEditRead.newContentFromCos(contents, resources)}};
    bool isWritten = false;
    // Backwards, so that a removal doesn't shift the elements still to be checked. `before` ends
    // as the lowest index removed: with elements 0 to 4 and the form's at 2 and 3 it becomes 3,
    // then 2, so 0 and 1 lay below.
    for (std::int32_t i = PDFEditRead.getContentElementCount(drawing.content.get()); i-- > 0;)
        if (isDrawnByForm(PDFEditRead.getContentElement(drawing.content.get(), i))) {
            PDFEditWrite.removeContentElement(drawing.content.get(), i);
            drawing.before = i;
            isWritten = true;
        }
    if (isWritten)
        return drawing;
    // Pages of older files have no containers. Who adds to one leaves its stream in front.
    if (!IsArray(contents) || Cos.getArrayLength(contents) < 2)
        return {};
    // From streams A, B and C the new array gets B and C. `before` stays 0 on this path, so what
    // they draw counts as lying above the form.
    const CosObj added = Cos.newArray(Cos.getObjectDoc(resources), false, 1);
    for (std::int32_t i = 1; i < Cos.getArrayLength(contents); ++i)
        Cos.putArrayItem(added, i - 1, Cos.getArrayItem(contents, i));
    return {HeldContent<PageContent>{PDFEditRead.newContentFromCos(added, resources)}};
}

CosObj makeForm(CosObj stream, CosObj resources, const FixedRect& box)
{
    Cos.putDictEntry(
        stream, "Subtype"_atom, Cos.newName(Cos.getObjectDoc(stream), false, "Form"_atom));
    Cos.putDictEntry(stream, "Resources"_atom, resources);
    PutRectEntry(stream, "BBox"_atom, box);
    return stream;
}

// It lies on the page now: what the form has written shows through it.
CosObj multiply(CosObj drawing, const FixedRect& box)
{
    const CosDoc document = Cos.getObjectDoc(drawing);
    const CosObj resources = Cos.newDictionary(document, false, 2);
    Cos.putDictEntry(
        GetOrCreateDictEntry(GetOrCreateDictEntry(resources, "ExtGState"_atom), "M"_atom),
        "BM"_atom, Cos.newName(document, false, "Multiply"_atom));
    Cos.putDictEntry(GetOrCreateDictEntry(resources, "XObject"_atom), "D"_atom, drawing);
    // The blend mode has to be set before the drawing is painted, hence one more form around it.
    // The two names must match those entered in the resources above.
    return makeForm(MakeCosStringOrStream(document, "/M gs /D Do", 0), resources, box);
}

bool addDrawing(PDPage page, const FixedRect& box, PageContent content, bool isBelow)
{
    if (PDFEditRead.getContentElementCount(content) == 0)
        return false;
    const CosDoc document = PDModel.getCosDoc(PDModel.getPageDoc(page));
    CosObj resources = nullptr;
    const CosObj stream = PDFEditWrite.contentToCosStream(content, document, true, &resources);
    const CosObj drawing = makeForm(stream, resources, box);

    constexpr std::int32_t first = -1, printedReadOnlyLocked = 4 | 64 | 128;
    const CosObj annotation
        = PDModel.getAnnotCosObj(PDModel.createPageAnnot(page, first, "Watermark"_atom, box));
    Cos.putDictEntry(annotation, "F"_atom, Cos.newInteger(document, false, printedReadOnlyLocked));
    Cos.putDictEntry(GetOrCreateDictEntry(annotation, "AP"_atom), "N"_atom,
        isBelow ? multiply(drawing, box) : drawing);
    BringOntoPage(annotation, page);
    return true;
}

}

Atom FormDrawingTag()
{
    return "ZRVK_Form"_atom;
}

bool KeepDrawingOfOthers(PDPage former, PDPage page)
{
    const Drawing drawing = readDrawing(former);
    if (!drawing.content)
        return false;
    const PageContent all = drawing.content.get();
    const HeldContent<PageContent> below{PDFEditWrite.newContent()};
    // Takes the front element each time and adds it behind the last one moved, so their order
    // stays. For the first, i - 1 is -1, which puts it at the start.
    for (std::int32_t i = 0; i < drawing.before; ++i) {
        PDFEditWrite.addContentElement(below.get(), i - 1, PDFEditRead.getContentElement(all, 0));
        PDFEditWrite.removeContentElement(all, 0);
    }
    const FixedRect box = PDModel.getMediaBox(former);
    // What lay above goes first: as each annotation is put in front of the others, the one added
    // last lies lowest. The second call stands left of the ||, or it would be left out once
    // something lay above.
    const bool isAbove = addDrawing(page, box, all, false);
    return addDrawing(page, box, below.get(), true) || isAbove;
}

bool HasDrawingOfOthers(PDPage page)
{
    // The form's elements are taken out of the content in memory; nothing here writes that back to
    // the page.
    const Drawing drawing = readDrawing(page);
    return drawing.content && PDFEditRead.getContentElementCount(drawing.content.get()) > 0;
}
