#pragma once

#include "forms/document/xfa_form/editors/button_editors.h"

// A check button of an exclusion group. The arrow keys go through the group, and turn on the button
// that they reach unless a modifier says otherwise.
class XFARadioEditor final : public XFAButtonEditor {
public:
    explicit XFARadioEditor(XFAClientManager& manager)
        : XFAButtonEditor(manager, Changes::values)
    {
    }

    bool handlesNode(const XFALayoutNode& node) const override;
    bool acceptsEvent(const XFALayoutNode& node, const xqWidgetActivation& activation) override;
    XFAHitArea getActiveArea(const XFALayoutNode&) const override { return XFAHitArea::widget; }
    std::vector<LivePart> getLiveParts() const override;

    void onAction(xqWidget& widget) override;
    void onNavigate(xqWidget& widget, bool forward, WidgetKey key, bool selects) override;

protected:
    std::unique_ptr<xqWidget> createWidget() override;
    bool setupWidget(xqWidget&) override { return setUpWidgetGeometry(); }
    bool mayOverrideCalculation() override; // of the whole group

private:
    bool select(XFANodeImpl& button); // false when it was on already, or stays off
    XFALayoutNode findNeighbour(bool forward);
};
