#pragma once

#include "forms/xfa/client/editing/client_editor.h"

// Gives the focus to a signature field, which is one of the document, too: its annotation there
// takes all presses, and every key but Tab.
class piXFASignatureEditor final : public XFAClientEditor {
public:
    using XFAClientEditor::XFAClientEditor;

    bool handlesNode(const XFALayoutNode& node) const override;
    bool acceptsEvent(const XFALayoutNode& node, const xqWidgetActivation& activation) override;
    bool activate(const XFALayoutNode& node, const xqWidgetActivation& activation) override;
    bool deactivate(const xqWidgetActivation& activation, bool commits) override;
    bool isSelection() const override { return true; }

protected:
    std::unique_ptr<xqWidget> createWidget() override;
    bool setupWidget(xqWidget&) override { return setUpWidgetGeometry(); }
};
