/*
 * Answers for a form layout that has no pages: work requests return at once, and questions get
 * false, null, zero or an empty value. The layers agree with each other, from the general pass
 * through the form layout to the Zazo layout built on top, so a caller meets the same picture
 * whichever it asks. Two getters return references and can't express "nothing", so they throw
 * instead. Apart from what the constructors pass down, no call changes state, and so the order of
 * calls doesn't matter.
 */
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/layout/pass/layout_pass.h"
#include "forms/xfa/layout/pass/page_counts.h"
#include "forms/xfa/layout/pass/zazo_form_layout.h"

#include "forms/xfa/layout/incremental/object_peers.h"

// No form is laid out yet.

XFAFormLayout::XFAFormLayout(XFAAppModelImpl* appModel)
    : XFALayoutPass(appModel)
    , textResolver_(appModel)
{
}
XFAFormLayout::~XFAFormLayout() = default;
// Returns with no page made, so a caller can't take a finished call as proof that there are pages.
void XFAFormLayout::runLayout(bool) { }
XFAFormModelImpl* XFAFormLayout::getFormModel() const
{
    // Callers have to test for null, as LayoutObject::setReady does before it adds itself as a
    // peer of the form.
    return nullptr;
}
void XFAFormLayout::createLayoutPseudoModel(bool) { }
void XFAFormLayout::removeLayoutPseudoModel() { }
void XFAFormLayout::relayoutPageAreaContent(std::size_t) { }
void XFAFormLayout::addPage(const XFALayoutNode&, bool) { }
void XFAFormLayout::removeLastPage() { }
void XFAFormLayout::clearPages() { }
auto XFAFormLayout::getLayoutEnv() -> XFALayoutEnv&
{
    // A reference has to be bound to an object, and there is none to give. The throw also stands
    // in for the return statement: running off the end of this function would be undefined
    // behaviour.
    ThrowEngineError(16479);
}
XFALayoutNode XFAFormLayout::createLayoutNode(XFANodeImpl&)
{
    // An empty node, to be tested before it is dereferenced.
    return {};
}
XFALayoutNode XFAFormLayout::createLayoutNodeWithBoxModel(XFANodeImpl&, XFABoxModel)
{
    return {};
}
XFANode XFAFormLayout::resolveLeader(const xqString&, XFANodeImpl&, bool)
{
    return {};
}
void XFAFormLayout::discardPageArea(XFANodeImpl&) { }
void XFAFormLayout::enterPageSet(XFANodeImpl&) { }
void XFAFormLayout::beginContainer(XFANodeImpl&) { }
void XFAFormLayout::endContainer(XFANodeImpl&) { }
bool XFAFormLayout::useRenderProxy(XFANodeImpl&)
{
    return false;
}
void XFAFormLayout::prepareLayout() { }
bool XFAFormLayout::updateIncrementally()
{
    return false;
}
void XFAFormLayout::resetLayout(bool) { }
void XFAFormLayout::layoutRootContent(XFANodeImpl&) { }
void XFAFormLayout::layoutFinished() { }
void XFAFormLayout::refreshDirtyPages() { }
XFANodeImpl* XFAFormLayout::getRootSubform() const
{
    return nullptr;
}
XFANodeImpl* XFAFormLayout::getRootPageSet() const
{
    return nullptr;
}
void XFAFormLayout::beginRootLayout(XFANodeImpl&, XFALayoutPageState&) { }
void XFAFormLayout::endRootLayout(XFANodeImpl&, XFALayoutPageState&) { }
void XFAFormLayout::abandonLayout(XFALayoutPageState&) { }
XFALayoutPass::XFALayoutPass(XFAAppModelImpl* appModel)
    : appModel_(appModel)
{
}
XFALayoutPass::~XFALayoutPass() = default;
bool XFALayoutPass::isCompatibilityFlagSet(XFACompatibilityFlag) const
{
    return false;
}
bool XFALayoutPass::hasLayoutOverride(XFACompatibilityFlags) const
{
    return false;
}
// False here and false from isHidden too: a node that takes no part in the layout isn't thereby
// hidden, so neither answer can be derived from the other.
bool XFALayoutPass::takesPartInLayout(XFANodeImpl&)
{
    return false;
}
bool XFALayoutPass::isSubformSet(XFANodeImpl&)
{
    return false;
}
bool XFALayoutPass::isHidden(XFANodeImpl&)
{
    return false;
}
bool XFALayoutPass::canSplit(XFANodeImpl&)
{
    return false;
}
bool XFALayoutPass::useRenderProxy(XFANodeImpl&)
{
    return false;
}
bool XFALayoutPass::isSimpleTextNode(XFALayoutNodeImpl&, bool)
{
    return false;
}
XFANodeImpl* XFALayoutPass::findFirstLaidOutSubform(XFANodeImpl&)
{
    return nullptr;
}
bool ContainsXFABreak(XFANodeImpl&)
{
    return false;
}
bool HasXFAKeep(XFANodeImpl&)
{
    return false;
}
// Has to stay the "or" of the two functions above: false, as both of them are.
bool ContainsXFABreakOrKeep(XFANodeImpl&)
{
    return false;
}
bool XFAPageCounts::needsFirstNumber(std::int32_t) const
{
    return false;
}
void XFAPageCounts::addPage(std::int32_t, bool, std::int32_t) { }
void XFAPageCounts::removeLastPage(std::int32_t, bool) { }
void XFAPageCounts::requestRelayout(bool) { }
auto XFAPageCounts::getAll() const -> Counts
{
    // A value-initialised Counts, in which members without an initialiser of their own are zero.
    return {};
}
std::size_t XFAPageCounts::getPageNumber(std::size_t, bool) const
{
    // Zero, which LayoutObject::getPageSpan takes for a page without a number.
    return {};
}
XFAZazoFormLayout::XFAZazoFormLayout(const XFALayoutServices&, XFAAppModelImpl* appModel)
    : XFAFormLayout(appModel)
{
}
std::shared_ptr<XFAZazoFormLayout> XFAZazoFormLayout::create(
    const XFALayoutServices& services, XFAAppModelImpl* appModel)
{
    // The returned pointer is the owner of the new object. std::make_shared would need a
    // constructor that is accessible to it, which a plain new inside a member function doesn't.
    return std::shared_ptr<XFAZazoFormLayout>(new XFAZazoFormLayout(services, appModel));
}
XFAZazoFormLayout::~XFAZazoFormLayout() = default;
auto XFAZazoFormLayout::getInteractiveEnv() -> VADArozudirEdeduzOvo&
{
    // Throws for the same reason as getLayoutEnv, and with the same number.
    ThrowEngineError(16479);
}
XFAZazoFormLayoutNode XFAZazoFormLayout::findNodeById(std::uint32_t) const
{
    return {};
}
// This answer, isPageDirty and hasDirtyNodes have to agree. All are false, so the clearing methods
// have nothing to reset.
bool XFAZazoFormLayout::isDirty() const
{
    return false;
}
bool XFAZazoFormLayout::isPageDirty(std::size_t) const
{
    return false;
}
void XFAZazoFormLayout::clearDirty() { }
void XFAZazoFormLayout::clearPageDirty(std::size_t) { }
bool XFAZazoFormLayout::hasDirtyNodes() const
{
    return false;
}
XFALayoutNode XFAZazoFormLayout::createLayoutNode(XFANodeImpl&)
{
    return {};
}
XFALayoutNode XFAZazoFormLayout::createLayoutNodeWithBoxModel(XFANodeImpl&, XFABoxModel)
{
    return {};
}
XFALayoutNode XFAZazoFormLayout::findExistingLayoutNode(XFANodeImpl&)
{
    return {};
}
void XFAZazoFormLayout::enterPageSet(XFANodeImpl&) { }
void XFAZazoFormLayout::noteHiddenNode(XFANodeImpl&) { }
void XFAZazoFormLayout::noteSkippedNode(XFANodeImpl&) { }
void XFAZazoFormLayout::noteNodePair(XFANodeImpl&, XFANodeImpl&) { }
bool XFAZazoFormLayout::canUpdateIncrementally()
{
    return false;
}
bool XFAZazoFormLayout::updateIncrementally()
{
    return false;
}
void XFAZazoFormLayout::endIncrementalUpdate(bool) { }
void XFAZazoFormLayout::resetLayout(bool) { }
void XFAZazoFormLayout::endLayoutPass() { }
void XFAZazoFormLayout::layoutFinished() { }
void XFAZazoFormLayout::refreshDirtyPages() { }
std::uint32_t XFAZazoFormLayout::addNode(XFAZazoFormLayoutNodeImpl&)
{
    // Zero for each node, so the result doesn't tell nodes apart, and findNodeById finds nothing
    // under it.
    return {};
}
void XFAZazoFormLayout::removeNode(XFAZazoFormLayoutNodeImpl&) { }
XFABoxModel XFAZazoFormLayout::createBox(XFANodeImpl&)
{
    return {};
}
void XFAZazoFormLayout::noteBox(XFAZazoFormLayoutNodeImpl&) { }
void XFAZazoFormLayout::noteFormChange(
    XFAZazoFormLayoutNodeImpl&, xqPeerImpl&, std::uint32_t, const xqString&, xqObjImpl*)
{
}
void XFAZazoFormLayout::willAddInstance() { }
void XFAZazoFormLayout::willRemoveInstance(XFANodeImpl&) { }
void XFAZazoFormLayout::willMoveInstance(XFANodeImpl&) { }
void XFAZazoFormLayout::didAddInstance(XFANodeImpl&) { }
void XFAZazoFormLayout::didRemoveInstance(XFANodeImpl&) { }
void XFAZazoFormLayout::didMoveInstance(XFANodeImpl&) { }
bool XFAZazoFormLayout::insertPendingInstances()
{
    // False, and nothing was inserted: the notices about instances above record nothing that could
    // be waiting.
    return false;
}
