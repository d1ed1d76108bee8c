/*
 * Decides which borders and captions the page gets when a live field shows them itself, and when
 * the form's XFA goes into the file. The drawing methods return early for a part that the field's
 * widget has, and otherwise hand on to DeviceDriver. hasBorderInWidget is the common test for
 * borders, so page and widget don't both draw one.
 */
#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/xfa/dom/queries/node_paths.h"

// Which parts of an object are drawn: live fields of the document have looks of their own.

// Many viewers follow a widget's flags alone, and no layer, in what they show and print.
bool PDFRDriverBase::hasBorderInWidget(XFANodeImpl& owner)
{
    XFANodeImpl* const border = owner.peekElement(XFATag::border);
    // A widget's border lies inside its rectangle, as a right-handed one does. For restricted
    // objects the hand doesn't matter, but the frame must be plain in either case.
    return border
        && (border->getEnum<XFAHand>(XFATag::hand) == XFAHand::right
            || getRelevance() != XFAPrintRelevance::unrestricted)
        && ReadXFABorderLook(*border).isPlainFrame();
}

bool PDFRDriverBase::isNodeRendered(XFANodeImpl& node)
{
    if (!DeviceDriver::isNodeRendered(node))
        return false;
    // Drops one case alone: an invisible field with an image as its value, for a target below 160.
    // At 150 it is left out, at 160 it is drawn.
    return targetVersion_ >= 160 || node.getTag() != XFATag::field
        || getEffectivePresence(node) != XFAPresence::invisible
        || GetXFATag(PeekXFAChoice(&node, XFATag::value)) != XFATag::image;
}

void PDFRDriverBase::drawNodeBorder(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    if (isField() && isInteractive
        && GetXFATag(PeekXFAChoice(node.getFormNode(), XFATag::ui)) == XFATag::button
        && hasBorderInWidget(*node.getFormNode()))
        return;
    DeviceDriver::drawNodeBorder(node, origin);
}

void PDFRDriverBase::drawWidgetBorder(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    if (isField() && isInteractive && getWidget()) {
        switch (getWidget()->getTag()) {
        case XFATag::dateTimeEdit:
            // With this flag the border of a date field is drawn on the page, whatever its look.
            if (node.getFormNode()->hasCompatibilityFlag(XFACompatibilityFlag::v35Layout))
                break;
            [[fallthrough]];
        case XFATag::textEdit:
        case XFATag::numericEdit:
        case XFATag::checkButton:
        case XFATag::signature:
        case XFATag::passwordEdit:
        case XFATag::choiceList:
            // Returning here also skips the comb dividers, which are drawn below when the page
            // keeps the border.
            if (hasBorderInWidget(*getWidget()))
                return;
            break;
        default:
            break;
        }
    }
    DeviceDriver::drawWidgetBorder(node, origin);
    // A widget without a border has none of the lines between its cells either.
    if (isField() && isInteractive)
        drawCombDividers(node, origin);
}

void PDFRDriverBase::drawStaticText(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    // The caption of a live button belongs to its widget.
    if (isField() && isInteractive && GetXFATag(getWidget()) == XFATag::button)
        return;
    // The flag has to surround the call, so that what is drawn within it counts as caption and
    // what follows doesn't.
    object.isCaption = true;
    DeviceDriver::drawStaticText(node, origin);
    object.isCaption = false;
    if (node.getFormNode()->getTag() == XFATag::exclGroup)
        tags.finishGroupCaption(node);
}

bool PDFRDriverBase::shouldWriteXFA() const
{
    // At 150 a form must be interactive to qualify, above that it need not be.
    return getOptions().scriptModel == "XFA"_xq && (targetVersion_ > 150 || isInteractive);
}
