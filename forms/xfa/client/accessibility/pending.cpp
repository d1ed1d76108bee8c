/*
 * Lets code that talks to the accessibility tagger run unchanged where nothing is tagged. The
 * constructor keeps the two references, notifications return at once, and each lookup gives an
 * empty result. Callers therefore have to take null or nullopt as an ordinary answer for any node,
 * item, link or object.
 */
#include "forms/xfa/client/accessibility/accessibility_tagger.h"
#include "forms/xfa/client/accessibility/event_reports.h"

// The host has no assistive technology yet, and records nothing.

struct piXFAAccessibilityTagger::State { };

piXFAAccessibilityTagger::piXFAAccessibilityTagger(
    XFAZazoFormLayout& layout, piDocumentContext& form)
    : layout_(layout)
    , form_(form)
{
}
piXFAAccessibilityTagger::~piXFAAccessibilityTagger() = default;
void piXFAAccessibilityTagger::attachDocument(PDDoc) { }
void piXFAAccessibilityTagger::rebuild(bool) { }
void piXFAAccessibilityTagger::announceDocument() { }
AccessibleObject piXFAAccessibilityTagger::findObjectForNode(const XFALayoutNodeImpl*) const
{
    return nullptr;
}
AccessibleObject piXFAAccessibilityTagger::findPart(const XFALayoutNodeImpl*, Part) const
{
    return nullptr;
}
AccessibleObject piXFAAccessibilityTagger::findObjectForItem(std::uint32_t, std::size_t) const
{
    return nullptr;
}
AccessibleObject piXFAAccessibilityTagger::findObjectForLink(std::uint32_t, std::size_t) const
{
    return nullptr;
}
// With nullopt, an object without a node can't be mistaken for one whose id is 0.
std::optional<std::uint32_t> piXFAAccessibilityTagger::getNodeIdOfObject(AccessibleObject) const
{
    return std::nullopt;
}
void piXFAAccessibilityTagger::updateSignatureObject(PDAnnot, AccessibleObject) const { }

void ReportXFAFieldEvent(piXFAAccessibilityTagger*, XFAEditedFields&, XFAActivity, XFAEventInfo&) {
}
void RecordXFAFieldAction(PDDoc, const XFALayoutNode&, XFAActivityCode) { }
