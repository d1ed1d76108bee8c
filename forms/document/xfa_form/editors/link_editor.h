#pragma once

#include "forms/document/xfa_form/editors/client_editor.h"

// Follows the links in draws and in the captions of fields, read-only ones too. No event of the
// form runs for them.
class piXFALinkEditor final : public XFAClientEditor {
public:
    using XFAClientEditor::XFAClientEditor;

    bool handlesNode(const XFALayoutNode& node) const override;
    bool acceptsEvent(const XFALayoutNode& node, const xqWidgetActivation& activation) override;
    XFAHitArea getActiveArea(const XFALayoutNode& node) const override;
    bool editsDraws() const override { return true; }
    bool allowsReadOnlyPress() const override { return true; }
    bool firesEvents() const override { return false; }
    bool deactivate(const xqWidgetActivation& activation, bool commits) override;

    void onAction(xqWidget& widget) override;

protected:
    std::unique_ptr<xqWidget> createWidget() override;
    bool setupWidget(xqWidget& widget) override;
    void setCursor() override;
    bool hitTestNode(const xqMeasurePoint& point, const XFALayoutNode& node) const override;
    xqTextRegion* getLinkTextSource(const XFALayoutNode& node) const override;
    xqString formatToolTip(const xqString& link) const override;
};
