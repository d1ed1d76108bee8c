/*
 * Registers three actions for accessible fields and carries them out when the host calls back. A
 * callback gets an object and a document, and findTarget leads from these to the display and the
 * layout node that the client manager then scrolls to, focuses or sends a key. The tagger has to
 * be there before registerFieldActions, which does nothing without one; ensureAccessibilityTagger
 * makes it once the display is attached.
 */
#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/values/cab.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "pellumo/api/as_extra.h"

// What assistive technology can do with a field. The host may ask for it when the document has long
// lost its form: so it knows the document alone.

namespace {

struct ActionTarget {
    std::shared_ptr<piXFADisplay> display; // which lives until the action is over
    XFALayoutNode node; // null when there is nothing to act on
};

ActionTarget findTarget(AccessibleObject object, void* document)
{
    const piDocumentContext* form = FindDocumentContext(static_cast<PDDoc>(document), true);
    const XFAFormRendering* rendering = form ? &form->rendering() : nullptr;
    auto* manager = rendering ? rendering->getClientManager() : nullptr;
    const piXFAAccessibilityTagger* tagger = manager ? rendering->getAccessibility() : nullptr;
    const auto id = tagger ? tagger->getNodeIdOfObject(object) : std::nullopt;
    // An id proves that manager is there too, since the tagger is fetched only when there is a
    // manager. The dereferences below rest on that.
    if (!id)
        return {};
    // The layout may have no node for the id even though the display is found. So the actions test
    // the node, and where there is one, there is a display as well.
    return {manager->getDisplay().shared_from_this(), rendering->getLayout()->findNodeById(*id)};
}

bool actionScrollTo(AccessibleObject object, void*, void* document)
{
    const auto [display, node] = findTarget(object, document);
    return node && display->getClientManager()->scrollIntoView(node);
}

bool actionTakeFocus(AccessibleObject object, void* document)
{
    const auto [display, node] = findTarget(object, document);
    if (!node)
        return false;
    // Whether the scrolling worked does not matter here: the answer is that of setFocus.
    display->getClientManager()->scrollIntoView(node);
    return display->getClientManager()->setFocus(node, activationByProgram);
}

bool actionDefaultAction(AccessibleObject object, void* document)
{
    const auto [display, node] = findTarget(object, document);
    if (!node)
        return false;
    // The focus has to come first, because keyDown names no field.
    display->getClientManager()->setFocus(node, activationByProgram);
    return display->getClientManager()->keyDown(WidgetKeys::enter, {});
}

}

void piXFADisplay::ensureAccessibilityTagger()
{
    if (tagger_ || !isAttached_)
        return;
    tagger_ = std::make_unique<piXFAAccessibilityTagger>(*layout_, form_);
    tagger_->setView(this);
}

bool piXFADisplay::isEdited(const XFALayoutNodeImpl& node)
{
    // Compares the layout node itself, so another piece of the same field does not count as
    // edited.
    return manager_ && manager_->getFocusLayoutNode().get() == &node;
}

void piXFADisplay::registerFieldActions()
{
    if (!tagger_)
        return;
    tagger_->announceDocument();
    const auto make = [&](HostCallback<void()> routine, const char* trigger,
                          const char* description) {
        return AccessibleAction{routine, form_.getDocument(), trigger, description, "alt + z"};
    };
    // The cab below gets the addresses of these three locals, so they have to stay in place
    // through the registration.
    AccessibleAction scrollTo
        = make(hostCallback<actionScrollTo>(), "arrow key navigation", "Scroll to this field");
    AccessibleAction takeFocus
        = make(hostCallback<actionTakeFocus>(), "left mouse click", "Set focus to this field");
    AccessibleAction defaultAction = make(
        hostCallback<actionDefaultAction>(), "left mouse click", "Default action for this field");
    const CAS::Cab actions = CAS::Cab::create();
    const auto add = [&](const char* name, AccessibleAction& action) {
        ASExtra.putCabPointer(actions.handle(), name, AccessibleAction::typeName, &action, nullptr);
    };
    add("ScrollTo", scrollTo);
    add("TakeFocus", takeFocus);
    add("DefaultAction", defaultAction);
    Access.registerAccessibleActions(actions.handle());
}
