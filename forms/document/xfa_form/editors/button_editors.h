#pragma once

#include "forms/document/xfa_form/editors/client_editor.h"

// A push button. A click of the mouse is an event already; one of the keyboard becomes one here.
class XFAButtonEditor : public XFAClientEditor {
public:
    using XFAClientEditor::XFAClientEditor;

    bool handlesNode(const XFALayoutNode& node) const override;
    XFAHitArea getActiveArea(const XFALayoutNode&) const override { return XFAHitArea::nominal; }
    void fireMouseEnter(const XFALayoutNode& node) override;
    void fireMouseExit(const XFALayoutNode& node) override;
    XFALayoutNode buildStateNode(const XFALayoutNode& node) override;

    void onInvalidate(xqWidget& widget, const xqMeasureRect& rect, bool, bool) override;
    void onAction(xqWidget& widget) override;

protected:
    std::unique_ptr<xqWidget> createWidget() override;
    bool setupWidget(xqWidget& widget) override;
    void setCursor() override;
    xqString getValueText() const; // of a radio button, that of its group
    void fireChange(const xqString& former); // from that value to the one of now

private:
    void redraw(const XFALayoutNode& node);
};

// A check box that stands alone. A click takes it to its next state.
class XFACheckEditor final : public XFAButtonEditor {
public:
    explicit XFACheckEditor(XFAClientManager& manager)
        : XFAButtonEditor(manager, Changes::values)
    {
    }

    bool handlesNode(const XFALayoutNode& node) const override;
    XFAHitArea getActiveArea(const XFALayoutNode&) const override { return XFAHitArea::widget; }
    std::vector<LivePart> getLiveParts() const override;

    void onAction(xqWidget& widget) override;

protected:
    std::unique_ptr<xqWidget> createWidget() override;
    bool setupWidget(xqWidget&) override { return setUpWidgetGeometry(); }
};
