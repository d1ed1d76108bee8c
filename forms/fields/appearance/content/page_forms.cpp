/*
 * Turns a page into a form XObject: it picks the part to show, optionally edits the page's
 * content, joins the content streams into one and adds the annotations' appearances.
 * MakePageFormXObject is the way in for the other makers; it checks the permission and catches
 * host errors around makePageForm. The form has its origin in the middle of the page, and
 * MakeXObjectPlacement computes the inverse of that move and turn for drawing it back in place.
 */
#include "forms/fields/appearance/content/page_forms.h"

#include "forms/fields/appearance/content/content_writer.h"
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/appearance/fonts/system_fonts.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/stream_data.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/ascii.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/form_flags.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <set>
#include <string_view>
#include <vector>

namespace {

constexpr FixedRect letterPage{0, fixedFromInt(792), fixedFromInt(612), 0};

// Added in 64 bits, since the sum of two coordinates may not fit a Fixed.
constexpr Fixed middleOf(Fixed a, Fixed b)
{
    return static_cast<Fixed>((std::int64_t{a} + b) / 2);
}

bool isInsideOut(const FixedRect& rect)
{
    return rect.left > rect.right || rect.bottom > rect.top;
}

// An inside-out box stands for "nothing yet" and is replaced. Merging with it would stretch the
// result to sides that hold nothing.
void include(FixedRect& box, const FixedRect& rect)
{
    if (isInsideOut(box)) {
        box = rect;
        return;
    }
    box = {std::min(box.left, rect.left), std::max(box.top, rect.top),
        std::max(box.right, rect.right), std::min(box.bottom, rect.bottom)};
}

// Used for the bounds as well as for the drawing, so the box takes account of the same annotations
// that are drawn.
std::vector<PDAnnot> includedAnnots(PDPage page)
{
    std::vector<PDAnnot> annotations;
    const std::int32_t count = PDModel.getPageAnnotCount(page);
    for (std::int32_t i = 0; i < count; ++i)
        if (const PDAnnot annotation = PDModel.getPageAnnot(page, i);
            IsAnnotIncludedInPageForm(page, annotation))
            annotations.push_back(annotation);
    return annotations;
}

// What the page shows within its crop box.
FixedRect visibleBounds(PDPage page, bool withAnnots)
{
    FixedRect box = PDModel.getPageBounds(page);
    if (withAnnots)
        for (const PDAnnot annotation : includedAnnots(page))
            include(box, PDModel.getAnnotRect(annotation));
    const FixedRect cropBox = PDModel.getCropBox(page);
    // Nothing on the page has an extent, so the whole crop box is shown instead of an inside-out
    // form.
    if (isInsideOut(box))
        return cropBox;
    IntersectFixedRect(box, box, cropBox);
    return box;
}

// The crop box goes first, wherever in the page's ancestry it is; an entry that is no array is
// passed over.
FixedRect boxOfDictionary(CosObj pageDictionary)
{
    for (const Atom key : {"CropBox"_atom, "MediaBox"_atom})
        if (const CosObj box = GetInheritedEntry(pageDictionary, key); IsArray(box))
            return GetRectFromArray(box);
    return letterPage;
}

HeldContent<ContentElement> newWhiteRectangle(const FixedRect& box)
{
    HeldContent<ContentElement> path{PDFEditWrite.newPath()};
    // Starts at the top left with a negative height: a box from 30 to 110 both ways becomes "30
    // 110 80 -80 re".
    PDFEditWrite.addPathRect(
        path.get(), box.left, box.top, box.right - box.left, box.bottom - box.top);
    constexpr std::int32_t fill = 2;
    PDFEditWrite.setPathPaintOp(path.get(), fill);
    // The state below just carries the handle of the colour space, so this has to stay held until
    // the state was given to the element.
    const HeldContent<ContentColorSpace> gray{PDFEditWrite.newColorSpace("DeviceGray"_atom)};
    GraphicsState state;
    state.flags = 3;
    state.fill.space = gray.get();
    state.fill.components[0] = fixedOne;
    PDFEditWrite.setElementGState(path.get(), &state);
    return path;
}

void removeElementsOutside(PageContent content, const FixedRect& clip)
{
    tryHost([&] { // the elements behind a damaged one stay
        for (std::int32_t i = 0; PDFEditRead.getContentElement(content, i);) {
            FixedRect common;
            const ContentElement element = PDFEditRead.getContentElement(content, i);
            if (!IntersectFixedRect(common, PDFEditRead.getElementBBox(element), clip)) {
                // Removal moves the next element to this index, so i advances only past elements
                // that stay.
                PDFEditWrite.removeContentElement(content, i);
                continue;
            }
            // A container is first judged by its own box, and only one that meets the clip is
            // searched for elements to remove.
            if (PDFEditRead.getElementType(element) == ElementKind::container)
                removeElementsOutside(PDFEditRead.getContainerContent(element), clip);
            ++i;
        }
    });
}

// The streams in an array of them, in order. Arrays may hold each other.
std::vector<CosObj> flattenContents(CosObj contents)
{
    std::vector<CosObj> streams;
    std::vector<CosObj> waiting{contents}; // the next one last
    std::set<CosObj> arrays;
    while (!waiting.empty()) {
        const CosObj next = waiting.back();
        waiting.pop_back();
        if (Cos.getObjectType(next) == CosKind::stream)
            streams.push_back(next);
        else if (IsArray(next) && arrays.insert(next).second)
            for (std::int32_t i = Cos.getArrayLength(next); i-- > 0;)
                waiting.push_back(Cos.getArrayItem(next, i));
    }
    return streams;
}

void appendStream(std::string& content, CosObj stream)
{
    // The limit is shared: each stream may take just what the ones before it left over.
    const std::string data = ReadStreamData(stream, maxStreamData - content.size());
    content += data;
    // A line break keeps the last token of one stream from growing together with the first of the
    // next: "0 g" and "1 w" would otherwise read as "0 g1 w".
    if (!data.empty() && data.back() != '\n' && data.back() != '\0')
        content += '\n';
}

// Moves the middle of the box to the origin and turns the page upright.
FixedMatrix uprightMatrix(const FixedRect& box, int rotation)
{
    FixedMatrix matrix;
    matrix.h = -box.left - widthOf(box) / 2;
    matrix.v = -box.bottom - heightOf(box) / 2;
    // Page rotation is clockwise and RotateFixedMatrix counter-clockwise, hence 360 minus it. A
    // box of 200 by 100 with rotation 90 moves by -100 and -50, and the turn by 270 makes that an
    // offset of -50 and 100.
    RotateFixedMatrix(matrix, 360 - rotation);
    return matrix;
}

CosObj makePageForm(CosDoc destination, PDPage page, CosObj pageDictionary,
    const PageFormOptions& options, int* annotCount)
{
    CosObj contents = Cos.getDictEntry(pageDictionary, "Contents"_atom);
    CosObj resources = GetInheritedEntry(pageDictionary, "Resources"_atom);
    const CosObj group = GetInheritedEntry(pageDictionary, "Group"_atom);
    // An explicit clip wins. Without one, an open page is measured by what it shows, and a bare
    // dictionary by its boxes.
    const FixedRect box = options.clip ? *options.clip
        : page                         ? visibleBounds(page, options.withAnnots)
                                       : boxOfDictionary(pageDictionary);

    // Content is taken apart only when a background or a clip asks for it and the host offers both
    // tables. Otherwise the streams are joined as they are, and a clip merely becomes the form's
    // box.
    if ((options.whiteBackground || options.clip)
        && PeluSupport.isTableAvailable(PDFEditReadTable::routines)
        && PeluSupport.isTableAvailable(PDFEditWriteTable::routines)) {
        const HeldContent<PageContent> content{PDFEditRead.newContentFromCos(contents, resources)};
        // Position -1 puts the rectangle before the other elements, so the page is painted over
        // it.
        if (options.whiteBackground)
            PDFEditWrite.addContentElement(content.get(), -1, newWhiteRectangle(box).get());
        if (options.clip)
            removeElementsOutside(content.get(), *options.clip);
        // The resources are replaced along with the stream, because the new content refers to the
        // ones made for the destination.
        contents = PDFEditWrite.contentToCosStream(content.get(), destination, true, &resources);
    } else {
        // Copied even within the same document, so annotation resources added below don't end up
        // in the page's own dictionary.
        resources = CopyCosObject(destination, resources, false, false);
    }

    CosObj annotContent = Cos.getNullObject();
    if (options.withAnnots && page && PeluSupport.isTableAvailable(DigSigPrivHFTTable::routines)) {
        const std::vector<PDAnnot> annotations = includedAnnots(page);
        // The annotation content refers to forms by names it enters here, so there must be a
        // dictionary even if the page had no resources.
        if (!IsDict(resources))
            resources = Cos.newDictionary(destination, true, 1);
        const auto count = static_cast<std::int32_t>(annotations.size());
        annotContent = DigSigPrivHFT.makeAnnotsContent(
            PDModel.getPageDoc(page), page, annotations.data(), count, resources);
        if (annotCount)
            *annotCount = count;
    }

    // Saving and restoring the state keeps the page's colours and matrix from affecting the
    // annotations, whose content follows the Q.
    std::string content = "q\n";
    for (const CosObj stream : flattenContents(contents))
        appendStream(content, stream);
    content += "Q\n";
    if (!IsNull(annotContent))
        appendStream(content, annotContent);

    const CosObj form = NewContentStream(destination, content, true);
    const int rotation = page ? PDModel.getPageRotate(page) : GetPageRotate(pageDictionary);
    // The remainder of a negative number is negative, so -90 is brought to 270 first.
    MakeFormXObject(form, box, uprightMatrix(box, (rotation % 360 + 360) % 360));
    Cos.putDictEntry(form, "Name"_atom, Cos.newName(destination, false, "FRM"_atom));
    Cos.putDictEntry(form, "Resources"_atom, resources);
    if (!IsNull(group))
        Cos.putDictEntry(form, "Group"_atom, Cos.copyObject(group, destination, true));
    return form;
}

}

// A result of 0 means permitted, and one of the two operations is enough. A null document is
// accepted before the host is asked.
bool CheckPageFormPermission(PDDoc document)
{
    const auto isPermitted = [&](std::int32_t operation) {
        return PDModel.checkDocPermission(document, permissionDocument, operation, nullptr) == 0;
    };
    return !document || isPermitted(copyOperation) || isPermitted(changeSecurityOperation);
}

CosObj MakePageFormXObject(CosDoc destination, PDPage page, CosObj pageDictionary,
    const PageFormOptions& options, int* annotCount)
{
    // Set first, so that a refused call, or one that draws no annotations, reports 0.
    if (annotCount)
        *annotCount = 0;
    CosObj form = Cos.getNullObject();
    const std::int32_t error = tryHost([&] {
        // The document asked is the one that owns the page dictionary, not the destination.
        if (CheckPageFormPermission(PDModel.docFromCosDoc(Cos.getObjectDoc(pageDictionary))))
            form = makePageForm(destination, page, pageDictionary, options, annotCount);
    });
    return error ? Cos.getNullObject() : form;
}

CosObj MakePageFormXObjectFromDict(CosDoc destination, CosObj pageDictionary)
{
    return MakePageFormXObject(destination, nullptr, pageDictionary);
}

CosObj MakePageIconFormXObject(
    CosDoc destination, PDPage page, const PageFormOptions& options, int* annotCount)
{
    return MakePageFormXObject(destination, page, PDModel.getPageCosObj(page), options, annotCount);
}

bool IsAnnotIncludedInPageForm(PDPage page, PDAnnot annotation)
{
    const CosObj dictionary = PDModel.getAnnotCosObj(annotation);
    if ((PDModel.getAnnotFlags(annotation) & (annotHidden | annotNoView)) != 0
        || !Cos.dictHasKey(dictionary, "AP"_atom))
        return false;
    if (Cos.dictHasKey(dictionary, "IRT"_atom)) {
        const CosObj relation = Cos.getDictEntry(dictionary, "RT"_atom);
        // A missing RT counts as R, a reply. Other names, such as Group, leave the annotation
        // included although it has an IRT.
        if (Cos.getObjectType(relation) != CosKind::name || Cos.getNameAtom(relation) == "R"_atom)
            return false;
    }
    AnnotHandler* handler = PDModel.getAnnotHandlerByType(PDModel.getAnnotType(annotation));
    AnnotInfo* info
        = handler && handler->getInfo ? handler->getInfo(handler, annotation, page) : nullptr;
    // Without a handler, or without information from it, the tests above decide alone.
    if (!info)
        return true;
    // Worked out before the handler gets to delete the information.
    const bool isShown = info->layer >= 0 && (info->flags & AnnotInfo::printable) != 0;
    if (handler->deleteInfo)
        handler->deleteInfo(handler, info);
    return isShown;
}

std::string MakeXObjectPlacement(CosObj pageDictionary, const char* xobjectName)
{
    const FixedRect box = GetPageBox(pageDictionary);
    FixedMatrix matrix;
    matrix.h = -middleOf(box.left, box.right);
    matrix.v = -middleOf(box.top, box.bottom);
    // The same turn as in uprightMatrix: the clockwise quarter turns swap, and a half turn is its
    // own opposite. For a box of 100 by 200 with rotation 90, the inverse below is 0 1 -1 0 50
    // 100.
    if (const int rotation = GetPageRotate(pageDictionary))
        RotateFixedMatrix(matrix, rotation == 90 ? 270 : rotation == 270 ? 90 : rotation);
    PeluSupport.invertMatrix(&matrix, &matrix);

    std::string content = "q ";
    // Rounded to whole numbers by adding a half before the shift: 100.5 becomes 101. The sum is
    // made in 64 bits so that it can't overflow.
    for (const Fixed number : {matrix.a, matrix.b, matrix.c, matrix.d, matrix.h, matrix.v})
        content.append(std::to_string((std::int64_t{number} + fixedOne / 2) >> 16)).append(" ");
    content += "cm /";
    for (const char c : std::string_view{xobjectName}) {
        const auto byte = static_cast<unsigned char>(c);
        // Blanks, bytes outside printable ASCII, delimiters and # itself would end or change the
        // name, so they are written as # and two hex digits: "a b/1" becomes "a#20b#2F1".
        if (byte >= 33 && byte <= 126
            && std::string_view{"#%()/<>[]{}"}.find(c) == std::string::npos)
            content += c;
        else
            content.append("#").append(toHex({&c, 1}));
    }
    return content + " Do Q";
}

// Unlike boxOfDictionary, this has no letter page to fall back on.
FixedRect GetPageBox(CosObj pageDictionary)
{
    CosObj box = GetInheritedEntry(pageDictionary, "CropBox"_atom);
    if (IsNull(box))
        box = GetInheritedEntry(pageDictionary, "MediaBox"_atom);
    return GetRectFromArray(box);
}

// A rotation that isn't an integer object counts as 0. The value is returned as it stands, and
// makePageForm brings it into the range from 0 to 359 itself.
int GetPageRotate(CosObj pageDictionary)
{
    const CosObj rotation = GetInheritedEntry(pageDictionary, "Rotate"_atom);
    return Cos.getObjectType(rotation) == CosKind::integer ? Cos.getInteger(rotation) : 0;
}
