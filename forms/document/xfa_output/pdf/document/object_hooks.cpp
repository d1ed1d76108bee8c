/*
 * Wraps the base driver's begin and end hooks for each kind of layout object. A begin hook lets
 * the base driver go first, then opens the object's form, its tags and its bookmarks; the end hook
 * closes them again, the form before the tag element. The record `object` says what is being drawn
 * now and is reset when a draw or field ends. Where wantsSpeakText() is false, the base driver and
 * the forms are left out, but tags may still hear of the object. The text hooks tell the tags
 * where runs, lines and styles begin.
 */
#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/engine/graphics/clusters.h"
#include "forms/xfa/dom/queries/node_paths.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <optional>

// What happens around each object: its form XObject, its element in the tree of tags, its bookmark.
// Where there is no output, the object is only told to the drivers that keep books.

void PDFRDriverBase::beginObjectForm(XFALayoutNodeImpl& node)
{
    if (usesObjectForms_)
        contents.openForm(node);
}

// makeForm takes the object's content off the stack, so that appendForm then writes into the
// parent's. Without a stream nothing is placed.
void PDFRDriverBase::endObjectForm(XFALayoutNodeImpl& node)
{
    if (!usesObjectForms_)
        return;
    const PDFPageContents::ObjectForm form = contents.makeForm(node);
    if (!form.stream)
        return;
    contents.placeForm(form.stream, node);
    contents.appendForm(node, form);
}

// Where the output isn't interactive, buttons and check buttons are merely drawn, and this notes
// what they were. A checkButton in an exclGroup becomes a radio button, one elsewhere a check box,
// and a plain button outside a group is a static button and nothing more.
void PDFRDriverBase::markStaticButton(XFANodeImpl& formNode)
{
    const XFATag widget = GetXFATag(getWidget());
    if (isInteractive || !formNode.isKindOf(classField)
        || (widget != XFATag::checkButton && widget != XFATag::button))
        return;
    object.isStaticButton = true;
    if (GetXFATag(formNode.getParent()) == XFATag::exclGroup)
        object.isRadioButton = true;
    else
        object.isCheckBox = widget == XFATag::checkButton;
}

void PDFRDriverBase::beginDraw(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    if (!wantsSpeakText()) {
        // The element of the object before must not stay current, or what follows would be taken
        // for a part of it.
        tags.currentElement = nullptr;
        if (tags.isOn && IsXFAContentDraw(node))
            tagUndrawnObject(node);
        return;
    }
    DeviceDriver::beginDraw(node, origin);
    // This replaces the whole record, so it has to come before markStaticButton, which adds to it.
    object = {.isBarcode = GetXFATag(getWidget()) == XFATag::barcode};
    markStaticButton(*node.getFormNode()); // some fields are drawn as draws
    beginObjectForm(node);
    tags.beginDraw(node);
    outline.beginBookmarks(node);
}

void PDFRDriverBase::endDraw(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    if (wantsSpeakText()) {
        DeviceDriver::endDraw(node, origin);
        endObject(node);
    }
    // The record is cleared even without output, so that no flag is left over for the next object.
    object = {};
    tags.clearObject();
}

void PDFRDriverBase::beginField(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    if (!wantsSpeakText()) {
        tags.currentElement = nullptr;
        if (tags.isOn)
            tagUndrawnObject(node);
        return;
    }
    DeviceDriver::beginField(node, origin);
    object = {.isField = true, .isBarcode = GetXFATag(getWidget()) == XFATag::barcode};
    markStaticButton(*node.getFormNode());
    beginObjectForm(node);
    tags.beginField(node);
    outline.beginBookmarks(node);
}

void PDFRDriverBase::endField(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    if (wantsSpeakText()) {
        DeviceDriver::endField(node, origin);
        endObject(node);
    }
    object = {};
    // This wish is kept with the images and not in the record, so clearing the record doesn't end
    // it.
    images.isWantedAsForm = false;
    tags.clearObject();
}

void PDFRDriverBase::endObject(XFALayoutNodeImpl& node)
{
    // The tags finish while the object's form is still open. Closing the form then attaches its
    // marked content, and after that the element itself can end.
    tags.finishObject(node);
    endObjectForm(node);
    tags.endObject(node);
    outline.endBookmarks();
}

void PDFRDriverBase::beginContainerElement(XFALayoutNodeImpl& node)
{
    tags.currentElement = nullptr;
    // closeContainerElement asks for the same version and flag, so that no element is closed that
    // wasn't opened.
    if (!tags.isOn || targetVersion_ < 160)
        return;
    if (wantsSpeakText())
        tags.beginContainerStructElement(node);
    else
        tagUndrawnContainer(node);
}

// The root subform gets a form and bookmarks but no container element, and endSubform leaves out
// closing one for it likewise.
void PDFRDriverBase::beginSubform(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    const bool isRoot = node.isRootSubform();
    if (!wantsSpeakText()) {
        if (!isRoot)
            beginContainerElement(node);
        return;
    }
    DeviceDriver::beginSubform(node, origin);
    beginObjectForm(node);
    if (!isRoot)
        beginContainerElement(node);
    outline.beginBookmarks(node);
}

void PDFRDriverBase::endSubform(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    tags.endTableHeaders(node);
    if (wantsSpeakText()) {
        DeviceDriver::endSubform(node, origin);
        endObjectForm(node);
    }
    // This stands outside the check for output, because beginSubform opens an element for undrawn
    // subforms, too.
    if (!node.isRootSubform())
        closeContainerElement();
    if (wantsSpeakText())
        outline.endBookmarks();
    tags.currentElement = nullptr;
}

void PDFRDriverBase::beginExclGroup(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    if (wantsSpeakText()) {
        DeviceDriver::beginExclGroup(node, origin);
        beginObjectForm(node);
    }
    // The element is opened with or without output, and endExclGroup closes it in both cases.
    beginContainerElement(node);
}

void PDFRDriverBase::endExclGroup(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    if (wantsSpeakText()) {
        DeviceDriver::endExclGroup(node, origin);
        endObjectForm(node);
        // The group's form is already in its parent here, while the container element is still
        // open.
        finishExclGroup(node);
    }
    closeContainerElement();
    tags.currentElement = nullptr;
}

// An area has a form and bookmarks but no element of its own in the tree of tags.
void PDFRDriverBase::beginArea(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    if (!wantsSpeakText())
        return;
    DeviceDriver::beginArea(node, origin);
    beginObjectForm(node);
    outline.beginBookmarks(node);
}

void PDFRDriverBase::endArea(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    if (!wantsSpeakText())
        return;
    DeviceDriver::endArea(node, origin);
    endObjectForm(node);
    outline.endBookmarks();
}

// A content area has a form and nothing else here: neither an element nor a bookmark.
void PDFRDriverBase::beginContentArea(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    if (!wantsSpeakText())
        return;
    DeviceDriver::beginContentArea(node, origin);
    beginObjectForm(node);
}

void PDFRDriverBase::endContentArea(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    if (!wantsSpeakText())
        return;
    DeviceDriver::endContentArea(node, origin);
    endObjectForm(node);
}

// From 160 on the box alone decides, by whether it has resolved references, and without a node the
// answer is no. For 150 and below, a paragraph aligned at the radix counts as well as what the
// base driver says.
bool PDFRDriverBase::isLayoutDependent()
{
    XFALayoutNodeImpl* node = getNode();
    if (targetVersion_ >= 160)
        return node && node->getBoxModel() && node->getBoxModel()->hasResolvedReferences();
    if (targetVersion_ > 150 || !node)
        return DeviceDriver::isLayoutDependent();
    XFANodeImpl* para = PeekXFAPath(node->getFormNode(), {XFATag::para});
    return (para && para->getEnum<XFAHAlign>(XFATag::hAlign) == XFAHAlign::radix)
        || DeviceDriver::isLayoutDependent();
}

void PDFRDriverBase::clusterHook(const xqGfxClusterList& clusters)
{
    texts.setClusters(clusters);
    // This is true for an empty list, too, as there is no cluster with characters in it.
    object.isOutsideText = std::ranges::all_of(
        clusters, [](const xqGfxCluster& cluster) { return cluster.chars.isEmpty(); });
    // The run begins at the lowest character of all clusters, which needn't be in the first one:
    // clusters that start at 7 and 3 give 3. Clusters without characters are passed over, and if
    // there are no others, start stays empty.
    std::optional<std::size_t> start;
    for (const xqGfxCluster& cluster : clusters)
        if (!cluster.chars.isEmpty())
            start = std::min(start.value_or(cluster.chars.first()), cluster.chars.first());
    tags.beginRun(start);
}

// The text of a link or an item is marked content of its own.
void PDFRDriverBase::setLabelText(const xqGfxStyle& style)
{
    DeviceDriver::setLabelText(style);
    tags.beginStyle(style);
}

// Ends the style that setLabelText began; the two have to come in pairs.
void PDFRDriverBase::clearLabelText()
{
    DeviceDriver::clearLabelText();
    tags.endStyle();
}

void PDFRDriverBase::textHook(std::u32string_view text)
{
    texts.setLine(text);
    tags.beginLine(text);
    // An empty line doesn't count as white space. Without the first check it would, since all_of
    // is true for no characters.
    object.isWhitespace = !text.empty() && std::ranges::all_of(text, [](char32_t c) {
        return u_isUWhiteSpace(static_cast<UChar32>(c));
    });
}
