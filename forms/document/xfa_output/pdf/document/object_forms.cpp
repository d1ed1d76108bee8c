/*
 * Turns each layout object into a form XObject by way of a stack of open contents. beginObjectForm
 * pushes an entry, what is drawn next goes into it, and endObjectForm pops it, makes a stream of
 * it, sets its matrix and puts it into the content below. Extents travel the same way: a form's
 * box grows with what its children cover, so that nothing of them is clipped. Begin and end have
 * to come in pairs, as both work on the top of the stack.
 */
#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/engine/base/messages.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "pellumo/api/pd_model.h"

// Every object as a form XObject of its own, inside that of its parent. The page then has the tree
// of the form, and a changed object can be written without the others.

namespace {

// Fields are told by their class, before the tag is looked at. A tag that isn't listed counts as a
// draw.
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

}

bool PDFRDriverBase::beginObjectForm(
    XFALayoutNodeImpl& node, const xqMeasurePoint&, PageContent content)
{
    if (!usesObjectForms_)
        return true;
    // This has to come before the push: the top entry is still that of the parent, whose box must
    // have room for this object.
    growOpenForm(node, node.getInflatedExtent());
    OpenContent open{.content = content, .extent = node.getInflatedExtent()};
    // A content that is handed in is merely borrowed. Without one, the entry makes and owns its
    // own, which lives until the form has been made.
    if (!content) {
        open.own.reset(PDFEditWrite.newContent());
        open.content = open.own.get();
        tags.nextNumber = 0; // each form counts for itself
    }
    contentStack_.push_back(std::move(open));
    return true;
}

void PDFRDriverBase::endObjectForm(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    if (!usesObjectForms_ || contentStack_.empty())
        return;
    // This pops the object's entry, so that appendContentElement below finds the parent's content
    // open.
    const ObjectForm form = makeObjectFormStream(node);
    if (!form.stream)
        return;
    onObjectFormMade(node, form.stream);
    placeObjectForm(form.stream, node, origin);
    // The container is a temporary, held until the end of this statement, which is long enough for
    // the call.
    appendContentElement(node, newObjectContainer(node, form).get());
}

void PDFRDriverBase::placeObjectForm(
    CosObj stream, XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    const auto [x, y] = getObjectOrigin(node, origin);
    // A stream without a matrix stands at the origin by the PDF standard. An old entry has to go,
    // or it would go on shifting the form.
    if (x == 0 && y == 0)
        Cos.removeDictEntry(stream, "Matrix"_atom);
    else
        PutMatrixEntry(stream, "Matrix"_atom, {fixedOne, 0, 0, fixedOne, toFixed(x), toFixed(y)});
}

HeldContent<ContentElement> PDFRDriverBase::newObjectContainer(
    XFALayoutNodeImpl& node, const ObjectForm& form)
{
    constexpr std::int32_t last = 0x7FFFFFFE;
    constexpr FixedMatrix identity;
    // The identity will do here, since the form's own matrix already says where it stands.
    const HeldContent<ContentElement> element{
        PDFEditWrite.newFormElement(form.stream, form.resources, &identity)};
    const HeldContent<PageContent> content{PDFEditWrite.newContent()};
    PDFEditWrite.addContentElement(content.get(), last, element.get());

    // The container is named by the path of the node as seen from its parent.
    XFANodeImpl& formNode = *node.getFormNode();
    const CosObj properties = Cos.newDictionary(getCosDocument(), false, 1);
    PutTextEntry(properties, "T"_atom,
        NewFormStringFromXQString(formNode.getSOMExpression(formNode.getParent())));
    HeldContent<ContentElement> container{
        PDFEditWrite.newContainer(kindOf(formNode), properties, true)};
    PDFEditWrite.setContainerContent(container.get(), content.get());
    return container;
}

void PDFRDriverBase::growOpenForm(XFALayoutNodeImpl& node, xqMeasureRect extent)
{
    if (!isInObjectForm())
        return;
    // The extent comes in the node's own coordinates and is moved into those of the parent's form.
    // With the node at (10, 20) and the parent's content starting at (5, 5), an extent from (0, 0)
    // to (100, 30) becomes one from (15, 25) to (115, 55).
    extent.offset(node.getPosition());
    if (XFALayoutNodeImpl* parent = node.getParent())
        extent.offset(parent->getContentExtent().getTopLeft());
    contentStack_.back().extent.unionWith(extent);
}

// Layout counts downwards and PDF upwards, so the vertical values change their sign, and a margin
// of 2 points is added on each side. An extent from (0, 0) to (100, 50) points gives left -2, top
// 2, right 102 and bottom -52.
void PDFRDriverBase::writeFormBox(CosObj stream, const xqMeasureRect& extent)
{
    constexpr double margin = 2;
    PutRectEntry(stream, "BBox"_atom,
        {toFixed(toPoints(extent.x0()) - margin), toFixed(margin - toPoints(extent.y0())),
            toFixed(toPoints(extent.x1()) + margin), toFixed(-margin - toPoints(extent.y1()))});
}

PDFRDriverBase::ObjectForm PDFRDriverBase::makeObjectFormStream(XFALayoutNodeImpl& node)
{
    // Moved into a local, the entry keeps its content alive until the stream has been made, though
    // it is off the stack.
    const OpenContent open = std::move(contentStack_.back());
    contentStack_.pop_back();
    // After the pop the top is the parent's entry. It grows again, as children may have made this
    // extent larger since beginObjectForm.
    growOpenForm(node, open.extent);

    ObjectForm form;
    const std::int32_t error = tryHost([&] {
        form.stream = PDFEditWrite.contentToCosStream(
            open.content, getCosDocument(), compression_.isOn, &form.resources);
        Cos.putDictEntry(
            form.stream, "Subtype"_atom, Cos.newName(getCosDocument(), false, "Form"_atom));
        writeFormBox(form.stream, open.extent);
        Cos.putDictEntry(form.stream, "Resources"_atom, form.resources);
        Cos.removeDictEntry(form.resources, "ProcSet"_atom);
        // The content is still held here, since its marked content is looked through for the tree
        // of tags.
        if (tags.isOn && targetVersion_ >= 160)
            tags.attachFormMarkedContent(form.stream, open.content, node);
    });
    if (error)
        raise(xqMessage(OutputError::cannotCreateAppearance));
    return form;
}

// Tells where the object's form begins in its parent's, in points upwards. It is worked out from
// the node and its parent; the point handed in isn't used. A node without a parent stands at (0,
// 0).
PDFRDriverBase::ObjectOrigin PDFRDriverBase::getObjectOrigin(
    XFALayoutNodeImpl& node, const xqMeasurePoint&)
{
    XFALayoutNodeImpl* parent = node.getParent();
    if (!parent)
        return {};
    const xqMeasureRect nominal = parent->getNominalExtent(), content = parent->getContentExtent();
    const double x = toPoints(node.getX()) + toPoints(content.x0());
    const double y = toPoints(node.getY()) + toPoints(content.y0());
    // On the page itself y counts from the top edge: with a page height of 792, a node 20 points
    // down stands at 772. Inside another form it stands at -20.
    if (node.isPageAreaContent())
        return {x, parent->getFormNode()->getTag() == XFATag::pageArea ? pageHeight_ - y : -y};
    if (node.getFormNode()->getTag() == XFATag::contentArea) {
        const double height = toPoints(nominal.y1()) - toPoints(nominal.y0());
        // A content area counts from the height of its parent, or from that of the page where the
        // parent has none.
        return {x, (height == 0 ? pageHeight_ : height) - y};
    }
    return {x, -y};
}
