/*
 * Keeps a stack of open contents, the page's at the bottom and one for each object form above it,
 * and adds finished elements to the top one. place() sorts an element into tagged content, or into
 * an artifact and a layer, and append() writes it. openForm() pushes an entry; makeForm() pops it
 * and makes a stream, which placeForm() and appendForm() then put into the parent's content. The
 * box of each open form grows with its children, so that they aren't clipped.
 */
#include "forms/document/xfa_output/pdf/document/page_contents.h"

#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/engine/base/messages.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/content_box.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>

namespace {

constexpr std::int32_t lastElement = 0x7FFFFFFE;
constexpr auto toFixed = PDFRDriverBase::toFixed;

// The class of field is asked for first, whatever the tag. Tags that aren't listed count as draws.
Atom kindOf(XFANodeImpl& formNode)
{
    if (formNode.isKindOf(classField))
        return "Field"_atom;
    switch (formNode.getTag()) {
    case XFATag::subform:
        return "Subform"_atom;
    case XFATag::area:
        return "Area"_atom;
    case XFATag::contentArea:
        return "ContentArea"_atom;
    case XFATag::exclGroup:
        return "ExclGroup"_atom;
    default:
        return "Draw"_atom;
    }
}

// Borders and fills say nothing: who has the page read to him doesn't hear of them.
HeldContent<ContentElement> makeArtifact(ContentElement element)
{
    // A container takes a content and not a single element, so the element gets a content of its
    // own first.
    const HeldContent<PageContent> content{PDFEditWrite.newContent()};
    PDFEditWrite.addContentElement(content.get(), lastElement, element);
    HeldContent<ContentElement> artifact{PDFEditWrite.newContainer("Artifact"_atom, nullptr, true)};
    PDFEditWrite.setContainerContent(artifact.get(), content.get());
    return artifact;
}

// A line that begins inside its box is drawn whole, even where the box ends.
xqMeasureRect findDrawnExtent(XFALayoutNodeImpl& node)
{
    xqMeasureRect extent = node.getInflatedExtent();
    auto* const box = castObject<XFABoxModelContentImpl>(node.getBoxModel().get());
    // Only a draw that isn't rotated and whose text overflows needs more than its box.
    if (!box || node.getFormNode()->getTag() != XFATag::draw || box->isRotated()
        || !box->isContentOverflowing())
        return extent;
    // The text is measured from the content's corner and moved here into the node's coordinates.
    const xqMeasureRect text = OffsetRect(
        box->getTextDisplay()->getTextRect(false), box->getContentExtent().getTopLeft());
    // The extent grows up and down but not sideways. A box from 0 to 20 with text from 2 to 32
    // gives 0 to 32.
    extent.setVerticalRange(std::min(extent.y0(), text.y0()), std::max(extent.y1(), text.y1()));
    return extent;
}

}

void PDFPageContents::place(ContentElement element, bool isLine)
{
    PDFTagger& tags = driver_.tags;
    // Lines of barcodes and shapes are tagged as figures, static buttons as forms from version 165
    // on. In a tagged document the rest becomes an artifact, and without tags the element goes in
    // as it is.
    if (tags.isOn && ((isLine && driver_.object.isBarcode) || tags.isShape()))
        tags.appendToStructContent(element, "Figure");
    else if (tags.isOn && driver_.object.isStaticButton && driver_.getTargetVersion() >= 165)
        tags.appendToStructContent(element, "Form");
    else
        appendInLayer(tags.isOn ? makeArtifact(element).get() : element);
}

void PDFPageContents::append(ContentElement element)
{
    // Without an open content, or where the page's is null, the element is dropped without an
    // error.
    if (const PageContent content = getOpen())
        PDFEditWrite.addContentElement(content, lastElement, element);
}

void PDFPageContents::appendInLayer(ContentElement element, bool allowsLayer)
{
    const std::int32_t error = tryHost([&] {
        // The layer has to be held until append() is done. An element that gets no layer goes in
        // by itself.
        const HeldContent<ContentElement> layer
            = allowsLayer ? driver_.layers.wrap(element) : nullptr;
        append(layer ? layer.get() : element);
    });
    if (error)
        driver_.raise(xqMessage(OutputError::cannotAddToStructure));
}

void PDFPageContents::addTransparencyGroup()
{
    const CosObj page = PDModel.getPageCosObj(driver_.getCurrentPage());
    // A group that the page already has is left as it is.
    if (Cos.dictHasKey(page, "Group"_atom))
        return;
    const CosDoc document = driver_.getCosDocument();
    const CosObj group = Cos.newDictionary(document, false, 2);
    Cos.putDictEntry(group, "CS"_atom, Cos.newName(document, false, "DeviceRGB"_atom));
    Cos.putDictEntry(group, "S"_atom, Cos.newName(document, false, "Transparency"_atom));
    Cos.putDictEntry(page, "Group"_atom, group);
}

// Objects as forms

void PDFPageContents::openForm(XFALayoutNodeImpl& node)
{
    const xqMeasureRect extent = findDrawnExtent(node);
    // The parent's entry is still on top here. After the push this would widen the object's own
    // box instead.
    growOpenForm(node, extent);
    HeldContent<PageContent> own{PDFEditWrite.newContent()};
    // The order of the members matters: own.get() is read before own is moved from, as a braced
    // list is evaluated from left to right.
    open_.push_back({.content = own.get(), .own = std::move(own), .extent = extent});
    driver_.tags.nextNumber = 0; // each form counts for itself
}

// Hands the content over to the caller and ends the entry without making a stream. There must be a
// form open: for the page's entry `own` is empty, and it would be popped all the same.
HeldContent<PageContent> PDFPageContents::takeFormContent()
{
    HeldContent<PageContent> content = std::move(open_.back().own);
    open_.pop_back();
    return content;
}

void PDFPageContents::placeForm(CosObj stream, XFALayoutNodeImpl& node)
{
    const auto [x, y] = findOrigin(node);
    // A form at the origin needs no matrix, but one from an earlier placing has to go, or the form
    // would stay shifted.
    if (x == 0 && y == 0)
        Cos.removeDictEntry(stream, "Matrix"_atom);
    else
        PutMatrixEntry(stream, "Matrix"_atom, {fixedOne, 0, 0, fixedOne, toFixed(x), toFixed(y)});
}

void PDFPageContents::appendForm(XFALayoutNodeImpl& node, const ObjectForm& form)
{
    append(newFormContainer(node, form).get());
}

// Nests the form's element in a content and that in a container, which bears the node's kind and
// its path from the parent.
HeldContent<ContentElement> PDFPageContents::newFormContainer(
    XFALayoutNodeImpl& node, const ObjectForm& form)
{
    constexpr FixedMatrix identity;
    // The matrix is the identity because placeForm has put the offset into the stream itself; here
    // it would count twice.
    const HeldContent<ContentElement> element{
        PDFEditWrite.newFormElement(form.stream, form.resources, &identity)};
    const HeldContent<PageContent> content{PDFEditWrite.newContent()};
    PDFEditWrite.addContentElement(content.get(), lastElement, element.get());

    XFANodeImpl& formNode = *node.getFormNode();
    const CosObj properties = Cos.newDictionary(driver_.getCosDocument(), false, 1);
    PutTextEntry(properties, "T"_atom,
        NewFormStringFromXQString(formNode.getSOMExpression(formNode.getParent())));
    HeldContent<ContentElement> container{
        PDFEditWrite.newContainer(kindOf(formNode), properties, true)};
    Cos.destroyObject(properties);
    PDFEditWrite.setContainerContent(container.get(), content.get());
    return container;
}

void PDFPageContents::growOpenForm(XFALayoutNodeImpl& node, xqMeasureRect extent)
{
    // openPage pushes an entry even for a null content, so the first one is the page's and an
    // object's form needs a second.
    if (open_.size() < 2) // the page's alone
        return;
    // Moves the extent from the node's coordinates into the parent's: first by the node's
    // position, then by the corner of the parent's content. A node at (10, 20) in a content that
    // starts at (0, 5) moves its extent by (10, 25).
    extent.offset(node.getPosition());
    if (XFALayoutNodeImpl* parent = node.getParent())
        extent.offset(parent->getContentExtent().getTopLeft());
    open_.back().extent.unionWith(extent);
}

void PDFPageContents::writeFormBox(CosObj stream, const xqMeasureRect& extent)
{
    constexpr double margin = 2;
    // The sides are left, top, right and bottom, with y turned upwards and 2 points to spare. An
    // extent from (10, 5) to (110, 45) points gives 8, -3, 112 and -47.
    PutRectEntry(stream, "BBox"_atom,
        {toFixed(driver_.toPoints(extent.x0()) - margin),
            toFixed(margin - driver_.toPoints(extent.y0())),
            toFixed(driver_.toPoints(extent.x1()) + margin),
            toFixed(-margin - driver_.toPoints(extent.y1()))});
}

// Needs an entry from openForm on top of the stack. A failure on the way is raised as an error, so
// no half-made form is returned.
PDFPageContents::ObjectForm PDFPageContents::makeForm(XFALayoutNodeImpl& node)
{
    // The local owns the content from here on, and so keeps it until the stream is made and its
    // marked content attached.
    const Open open = std::move(open_.back());
    open_.pop_back();
    // With the entry gone, this widens the parent's box by all that the object has come to cover,
    // children included.
    growOpenForm(node, open.extent);

    ObjectForm form;
    const std::int32_t error = tryHost([&] {
        form.stream = PDFEditWrite.contentToCosStream(
            open.content, driver_.getCosDocument(), driver_.getCompression().isOn, &form.resources);
        Cos.putDictEntry(
            form.stream, "Subtype"_atom, Cos.newName(driver_.getCosDocument(), false, "Form"_atom));
        writeFormBox(form.stream, open.extent);
        Cos.putDictEntry(form.stream, "Resources"_atom, form.resources);
        // The resources are already in the stream's dictionary, and the entry is taken out of that
        // same object.
        Cos.removeDictEntry(form.resources, "ProcSet"_atom);
        if (driver_.tags.isOn && driver_.getTargetVersion() >= 160)
            driver_.tags.attachFormMarkedContent(form.stream, open.content, node);
    });
    if (error)
        driver_.raise(xqMessage(OutputError::cannotCreateAppearance));
    return form;
}

// Works out where the form stands in its parent's, in points upwards. Without a parent that is (0,
// 0).
PDFPageContents::Origin PDFPageContents::findOrigin(XFALayoutNodeImpl& node) const
{
    XFALayoutNodeImpl* parent = node.getParent();
    if (!parent)
        return {};
    const xqMeasureRect nominal = parent->getNominalExtent(), content = parent->getContentExtent();
    const double x = driver_.toPoints(node.getX()) + driver_.toPoints(content.x0());
    const double y = driver_.toPoints(node.getY()) + driver_.toPoints(content.y0());
    // Right on a page area, y is counted from the page's top: 30 points down on a page of 792 is
    // 762. In another parent it is -30.
    if (node.isPageAreaContent())
        return {x,
            parent->getFormNode()->getTag() == XFATag::pageArea ? driver_.getPageHeight() - y : -y};
    if (node.getFormNode()->getTag() == XFATag::contentArea) {
        // A content area is measured from its parent's height, and a parent with a height of 0 is
        // taken to be as high as the page.
        const double height = driver_.toPoints(nominal.y1()) - driver_.toPoints(nominal.y0());
        return {x, (height == 0 ? driver_.getPageHeight() : height) - y};
    }
    return {x, -y};
}
