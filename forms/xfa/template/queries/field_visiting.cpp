/*
 * Walks a container depth first and hands its form fields to a visitor until that returns false.
 */
#include "forms/xfa/template/queries/field_visiting.h"

#include "forms/engine/base/at_end.h"
#include "forms/xfa/dom/queries/node_paths.h"

namespace {

bool formFieldVisitBusy = false;

}

bool VisitFormFields(const XFANode& container, const XFAFieldVisitor& visitor)
{
    if (!container || !container->isContainer() || container->getTag() == XFATag::draw)
        return true;
    if (container->isKindOf(classFormField))
        return visitor(*container);
    // The visitor may change the children, so the loop runs over a snapshot and skips those that
    // have since left this container.
    return std::ranges::all_of(container->children().snapshot(), [&](const XFANode& child) {
        return child->getParent() != container.get() || VisitFormFields(child, visitor);
    });
}

bool VisitFormFieldsGuarded(const XFANode& container, const XFAFieldVisitor& visitor)
{
    // The node is tested first, so a call without one never sets the flag.
    if (!container || std::exchange(formFieldVisitBusy, true))
        return false;
    const AtEnd release([] { formFieldVisitBusy = false; });
    return VisitFormFields(container, visitor);
}
