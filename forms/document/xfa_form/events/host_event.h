#pragma once

#include "forms/xfa/dom/events/event_pseudo_model.h"

// `$event` of an open document: the person learns that a script has called his action off.
class piEventPseudoModelImpl final : public XFAEventPseudoModelImpl {
public:
    using XFAEventPseudoModelImpl::XFAEventPseudoModelImpl;

    bool checkActionCancelled(xqAtom action) override;
};
