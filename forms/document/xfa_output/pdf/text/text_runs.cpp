/*
 * Puts a run of text on the page as a content element, files it under a layer or in the structure
 * tree, and lays link annotations over it. drawHyperlink has the element made, hands it to
 * placeText and then, if there is a target, to linkText. object.link remembers the last link
 * between runs, so that the words of one link can share an annotation. Vertical positions count
 * from the top of the page and are flipped for PDF.
 */
#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/engine/base/messages.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>

// Runs of text, and the annotations of links and fields.

bool PDFRDriverBase::drawHyperlink(const XFATextRun& run, bool isUntransformed)
{
    if (run.text.isEmpty() && run.glyphs.empty())
        return true;
    // Taken only when there is something to show, so an empty run leaves the flag for the next
    // one.
    const bool endsContent = std::exchange(object.isWhitespace, false);
    DeviceDriver::drawHyperlink(run, isUntransformed);
    setCurrentExtent(getBox());
    const auto& [origin, sine, cosine] = getTextPlace();
    const HeldContent<ContentElement> element
        = texts.makeElement(run, {toPoints(origin.x), flipY(toPoints(origin.y)), cosine, sine});
    if (!element) {
        log(xqMessage(OutputError::textWithoutFont, run.text), 3);
        return false;
    }
    placeText(element.get(), endsContent);
    // A run without a target ends the link, so a later run with the same target gets an annotation
    // of its own.
    if (getLinkTarget().isEmpty())
        object.link = {};
    else if (getNode())
        linkText(PDFEditRead.getElementBBox(element.get()), run.text);
    return true;
}

void PDFRDriverBase::placeText(ContentElement element, bool endsContent)
{
    if (!tags.isOn)
        return contents.appendInLayer(element);
    if (!object.isCaption) {
        // A blank line belongs to the paragraph above it.
        if (std::exchange(object.startsParagraph, false) && !endsContent)
            tags.beginParagraph();
        tags.setItemMark(object.isOutsideText);
        tags.appendToStructContent(element, "P");
        if (endsContent)
            tags.flushObjectContent();
        return;
    }
    const bool isPlainButton = GetXFATag(getWidget()) == XFATag::button && !isInteractive
        && targetVersion_ < 165 && getNode() && !getNode()->isPageAreaContent();
    if (isPlainButton)
        contents.appendInLayer(element);
    else
        tags.appendCaptionContent(element);
}

void PDFRDriverBase::linkText(const FixedRect& box, const xqString& text)
{
    FixedRect rect = box;
    if (usesObjectForms_) { // the text counts from the object's corner, and the link from the
                            // page's
        const Fixed dx = toFixed(toPoints(getNodeOrigin().x));
        // On a page 792 points high, an object at y 50 adds 742, so a box whose top is at -8 ends
        // up at 734.
        const Fixed dy = toFixed(pageHeight_ - toPoints(getNodeOrigin().y));
        rect = {rect.left + dx, rect.top + dy, rect.right + dx, rect.bottom + dy};
    }
    // In a justified line, each word is drawn on its own.
    if (ObjectState::Link& last = object.link; last.annotation && last.target == getLinkTarget()
        && last.rect.bottom < rect.top && rect.bottom < last.rect.top
        && rect.left >= last.rect.left) {
        // The boxes overlap in height, so the annotation grows to cover both: 88 to 100 and 103 to
        // 118 become 88 to 118. A run on the next line, or one that starts further left, gets a
        // new annotation.
        last.rect = {last.rect.left, std::max(last.rect.top, rect.top),
            std::max(last.rect.right, rect.right), std::min(last.rect.bottom, rect.bottom)};
        // Runs are joined from left to right, so in a line read from the right the later run is
        // the earlier text.
        last.text = tags.isLineFromRight() ? xqString(text).append(last.text)
                                           : xqString(last.text).append(text);
        PDModel.setAnnotRect(last.annotation, last.rect);
        return PutTextEntry(PDModel.getAnnotCosObj(last.annotation), "Contents"_atom,
            NewFormStringFromXQString(last.text));
    }
    const PDAnnot link = addLinkAnnot(*getNode(), rect);
    // Kept even when no annotation was made; the null annotation then stops the next run from
    // being merged.
    object.link = {link, getLinkTarget(), text, rect};
    if (!link)
        return;
    const CosDoc document = getCosDocument();
    const CosObj annotation = PDModel.getAnnotCosObj(link);
    PDModel.setLinkBorder(link, 0);
    if (!text.isEmpty()) // what a screen reader says
        PutTextEntry(annotation, "Contents"_atom, NewFormStringFromXQString(text));
    const CosObj action = Cos.newDictionary(document, false, 2);
    Cos.putDictEntry(action, "S"_atom, Cos.newName(document, false, "URI"_atom));
    Cos.putDictEntry(action, "URI"_atom, NewStringObject(document, getLinkTarget().view()));
    PDModel.setLinkAction(link, PDModel.actionFromCosObj(action));
    if (!getOptions().usesFormLayout) {
        // The count is raised below, which gives the object's next link another name.
        const std::string name = std::string(buildElementId(*getFormNode()).view())
            + std::string(linkNamePart) + std::to_string(object.hyperlinkCount) + "]";
        PutTextEntry(annotation, "NM"_atom, NewFormStringFromXQString(xqString(name)));
    }
    if (!IsDict(Cos.getDictEntry(annotation, "P"_atom)))
        Cos.putDictEntry(annotation, "P"_atom, PDModel.getPageCosObj(currentPage_));
    constexpr std::int32_t last = -2;
    PDModel.addPageAnnot(currentPage_, last, link);
    ++object.hyperlinkCount;
    if (tags.isOn)
        tags.addLink(annotation);
}

PDAnnot PDFRDriverBase::addLinkAnnot(XFALayoutNodeImpl&, const FixedRect& rect)
{
    const PDAnnot link = PDModel.addNewAnnot(currentPage_, "Link"_atom, rect);
    layers.attachOC(PDModel.getAnnotCosObj(link));
    return link;
}

PDAnnot PDFRDriverBase::addWidgetAnnot(XFALayoutNodeImpl&, const xqMeasurePoint&)
{
    const auto& [x, y, width, height] = extent_;
    // extent_ counts downwards from the top: on a page 792 points high, y 60 and height 20 give a
    // top of 732 and a bottom of 712.
    const double top = pageHeight_ - y;
    const PDAnnot widget = PDModel.addNewAnnot(currentPage_, "Widget"_atom,
        {toFixed(x), toFixed(top), toFixed(x + width), toFixed(top - height)});
    // Viewers that know only how layers begin would never print that one. Its flags say enough.
    if (getRelevance() != XFAPrintRelevance::printedOnly)
        layers.attachOC(PDModel.getAnnotCosObj(widget));
    return widget;
}
