/*
 * Answers what the drawing methods ask about the current object: whether it is seen, whether it is
 * printed, what is spoken for it and whether its content depends on the layout. Presence and
 * access come from the innermost record in containers_, so the answers hold only while the page
 * walk has the object's record on top. Presence is then weighed against the device's settings,
 * which can let an unseen object be output all the same.
 */
#include "forms/document/xfa_output/base/device_driver.h"

#include "forms/engine/base/words.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/queries/captions.h"
#include "forms/xfa/template/queries/labels.h"
#include "forms/xfa/template/queries/widget_queries.h"

namespace {

// Above 0, it isn't seen; what is hidden takes no place either.
int strictnessOf(std::optional<XFAPresence> presence)
{
    if (presence == XFAPresence::invisible)
        return 1;
    // Having no presence gives 0 just as visible does, so a caller must ask for visible first to
    // tell the two apart.
    return presence == XFAPresence::hidden || presence == XFAPresence::inactive ? 2 : 0;
}

}

std::optional<XFAPresence> DeviceDriver::getInheritedPresence() const
{
    return containers_.empty() ? std::nullopt : std::optional(containers_.back().presence);
}

std::optional<XFAAccess> DeviceDriver::getInheritedAccess() const
{
    if (containers_.empty())
        return std::nullopt;
    return GetXFAEffectiveAccess(*containers_.back().container);
}

// The stricter of the two wins: hidden inside an invisible container is hidden, and visible inside
// a hidden one stays hidden. At equal strictness the inherited one is taken. A container is
// answered by the record on top alone.
std::optional<XFAPresence> DeviceDriver::getEffectivePresence(XFANodeImpl& node) const
{
    const std::optional<XFAPresence> inherited = getInheritedPresence();
    if (node.isContainer())
        return inherited;
    const auto own = node.getEnum<XFAPresence>(XFATag::presence);
    return strictnessOf(inherited) < strictnessOf(own) ? own : inherited;
}

bool DeviceDriver::isNodeRendered(XFANodeImpl& node)
{
    const std::optional<XFAPresence> presence = getEffectivePresence(node);
    if (presence == XFAPresence::visible)
        return true;
    if (strictnessOf(presence) == 0)
        return false; // outside all containers nobody knows
    const bool isHidden = strictnessOf(presence) == 2;
    const XFANodeImpl* parent = node.getParent();
    const bool isOfField = parent && parent->getTag() == XFATag::field;
    const auto& supports = deviceOptions_.supports;
    // Tags without a case below keep this, so they are output only when visible.
    auto support = XFADeviceOptions::Support::never;
    switch (node.getTag()) {
    case XFATag::subform:
    case XFATag::exclGroup:
        return true; // what is in them decides for itself
    case XFATag::caption:
    case XFATag::border:
        if (!parent)
            return false;
        // Captions and borders follow what they belong to. Those of a field share one setting when
        // hidden but have one each when invisible; those of anything else count as boilerplate.
        if (!isOfField)
            support = isHidden ? supports.hiddenBoilerplate : supports.invisibleBoilerplate;
        else if (isHidden)
            support = supports.hiddenField;
        else
            support = node.getTag() == XFATag::caption ? supports.invisibleFieldCaption
                                                       : supports.invisibleFieldBorder;
        break;
    case XFATag::field:
        support = isHidden ? supports.hiddenField : supports.invisibleField;
        break;
    case XFATag::draw:
        support = isHidden ? supports.hiddenBoilerplate : supports.invisibleBoilerplate;
        break;
    default:
        break;
    }
    return support == XFADeviceOptions::Support::always
        || (support == XFADeviceOptions::Support::interactively && isInteractive);
}

// Walks from the object up to the root, and the first node that restricts printing decides for all
// below it. The answer is kept in relevance_, so that further questions don't walk again.
XFAPrintRelevance DeviceDriver::getRelevance()
{
    if (relevance_)
        return *relevance_;
    XFANodeImpl* start = getFormNode();
    // Old forms print all that isn't a live field, and "+print" says nothing there.
    const bool isLegacy
        = start && start->hasCompatibilityFlag(XFACompatibilityFlag::legacyPlusPrint);
    const bool isStatic = !isInteractive || getInheritedAccess() == XFAAccess::nonInteractive;
    relevance_ = XFAPrintRelevance::unrestricted;
    for (XFANodeImpl* node = start; node; node = node->getParent()) {
        // On output that isn't interactive this passes over every node of an old form, so the
        // answer is unrestricted. On interactive output it passes over draws and over fields that
        // nobody can fill in.
        if (isLegacy
            && (!isInteractive || node->getTag() == XFATag::draw
                || (node->getTag() == XFATag::field && isStatic)))
            continue;
        XFAPrintRelevance own = GetPrintRelevance(node);
        // Of the live fields in an old form, only a button keeps its own restriction.
        if (isLegacy && node->getTag() == XFATag::field
            && GetXFATag(PeekXFAChoice(node, XFATag::ui)) != XFATag::button)
            own = XFAPrintRelevance::unrestricted;
        if (own != XFAPrintRelevance::unrestricted) {
            relevance_ = own;
            break;
        }
    }
    return *relevance_;
}

xqString DeviceDriver::makeSpeakText(XFALayoutNodeImpl& node)
{
    const xqString inTable = GetXFALabel(node.getFormNode());
    // A label from the table goes before all else. The caption is handed over as a function, so
    // its text is worked out only if it is asked for.
    return !inTable.isEmpty()
        ? inTable
        : ::GetSpeakText(node.getFormNode(), [&] { return getCaptionText(node, true); });
}

// No value means that there is no caption text; an empty text means that there is one which this
// piece leaves to another. Speech on interactive output takes the text from the form node even
// where a box exists, since the box knows only its own piece.
std::optional<xqString> DeviceDriver::getCaptionText(XFALayoutNodeImpl& node, bool forSpeech)
{
    const XFANode& formNode = node.getFormNode();
    if (!formNode->isPropertySpecified(XFATag::caption))
        return std::nullopt;
    xqString text;
    if (const XFABoxModel& box = node.getBoxModel(); box && !(forSpeech && isInteractive)) {
        text = box->getCaptionText("plain");
        // This piece doesn't show it, and so is silent, too.
        if (forSpeech && text.isEmpty() && box->isSplitPiece())
            return text;
    } else {
        text = GetNodeCaptionText(formNode);
    }
    return text.isEmpty() ? std::nullopt : std::optional(text);
}

// Only fields can depend on the layout. One of three reasons is enough: references resolved in its
// box, a place on the page area, or a value that the layout fills in.
bool DeviceDriver::isLayoutDependent()
{
    if (!isField_ || !node_)
        return false;
    if (node_->getBoxModel() && node_->getBoxModel()->hasResolvedReferences())
        return true;
    if (node_->isPageAreaContent())
        return true;
    return IsFilledInByXFALayout(node_->getFormNode());
}

bool DeviceDriver::isContentOverflowing(XFALayoutNodeImpl& node)
{
    const XFABoxModel& box = node.getBoxModel();
    return box && (box->isContentOverflowing() || box->isCaptionOverflowing());
}
