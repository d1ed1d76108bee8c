#pragma once

#include "forms/engine/base/peers.h"
#include "forms/xfa/dom/names/tags.h"
#include "forms/xfa/dom/node/node_ref.h"

class CPDField;
class piDocumentContext;

// Shows in the document's field what scripts and people do to the form field behind it: its value,
// its items, whether it can be seen and filled in, and how it looks. One that listens to a subform
// hands down to the fields in it what holds for them too.
class piFormListener final : public xqPeerImpl {
public:
    static constexpr xqClassId classId = 21889;

    piFormListener(piDocumentContext& form, XFANode node)
        : form_(form)
        , node_(std::move(node))
    {
    }

    bool isKindOf(xqClassId id) const override { return id == classId || xqPeerImpl::isKindOf(id); }
    void peerNotify(xqPeerImpl& source, std::uint32_t event, const xqString& argument,
        xqObjImpl* object) override;
    // Null for a subform. The document may have removed it since: only good to compare with.
    CPDField* getShownField() const;
    bool isNodeThere() const { return node_->getModel(); }

private:
    void takeAttribute(CPDField& field, XFATag attribute);
    void takeLook(CPDField& field, XFATag attribute, const XFANode& changed);
    void takeColor(CPDField& field, XFANodeImpl& color);
    void takeContent(CPDField& field, const XFANode& changed);

    piDocumentContext& form_; // which owns the listeners
    XFANode node_;
};
