/*
 * Routes each finished element by the state of the current object and the current layer. With tags
 * on, some elements go into the structure; the rest are appended to the open content, inside an
 * "OC" container if there is a group for the layer. Whole contents can be wrapped in the same way,
 * while annotations get the group as an entry.
 */
#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/engine/base/messages.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"

// Where finished pieces of an object go: into its tagged content, onto a layer or onto the page.

namespace {

constexpr std::int32_t lastElement = 0x7FFFFFFE;

HeldContent<ContentElement> newLayerContainer(CosObj group, PageContent content)
{
    HeldContent<ContentElement> container{PDFEditWrite.newContainer("OC"_atom, group, false)};
    PDFEditWrite.setContainerContent(container.get(), content);
    return container;
}

HeldContent<PageContent> contentOf(ContentElement element)
{
    HeldContent<PageContent> content{PDFEditWrite.newContent()};
    PDFEditWrite.addContentElement(content.get(), lastElement, element);
    return content;
}

}

void PDFRDriverBase::placeElement(ContentElement element, bool isLine)
{
    // The order of the tests matters: a line of a barcode on a static button becomes a Figure, not
    // a Form.
    if (tags.isOn && isLine && object.isBarcode)
        tags.appendToStructContent(element, "Figure");
    else if (tags.isOn && object.isStaticButton && targetVersion_ >= 165)
        tags.appendToStructContent(element, "Form");
    else
        appendElementInLayer(element);
}

void PDFRDriverBase::appendElementInLayer(ContentElement element, bool allowsLayer)
{
    const std::int32_t error = tryHost([&] {
        const CosObj group = allowsLayer ? layers.getCurrentGroup() : nullptr;
        // The temporary holders live until this call ends, so the container and its content are
        // still there while it is appended.
        appendToOpenContent(
            group ? newLayerContainer(group, contentOf(element).get()).get() : element);
    });
    if (error)
        raise(xqMessage(OutputError::cannotAddToStructure));
}

bool PDFRDriverBase::wrapContentInLayer(HeldContent<PageContent>& content)
{
    // The result says whether there was a group; without one the content stays as it was.
    const CosObj group = layers.getCurrentGroup();
    if (group)
        content = contentOf(newLayerContainer(group, content.get()).get());
    return group;
}

bool PDFRDriverBase::attachLayerOC(CosObj annotation)
{
    const CosObj group = layers.getCurrentGroup();
    if (group && IsDict(group))
        Cos.putDictEntry(annotation, "OC"_atom, group);
    return group;
}

void PDFRDriverBase::processDocumentLayers()
{
    if (PDModel.docHasOC(pdfDocument_))
        tryHost([&] { PDModel.processDocOC(pdfDocument_); });
}
