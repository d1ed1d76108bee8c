#pragma once

#include "forms/document/xfa_form/editors/client_editor.h"

// Signature fields are fields of the document, too. What people do to one here goes to the
// document's field, which also draws itself.
class piXFASignatureEditor final : public XFAClientEditor {
public:
    using XFAClientEditor::XFAClientEditor;

    bool handlesNode(const XFALayoutNode& node) const override;
    bool activate(const XFALayoutNode& node, const xqWidgetActivation& activation) override;
    bool deactivate(const xqWidgetActivation& activation, bool commits) override;
    bool allowsReadOnlyPress() const override { return true; } // signatures have more to show
    bool mouseUp(const XFAPagePoint& at, const XFALayoutNode& node) override;
    bool contextClick(const XFAPagePoint& at, const XFALayoutNode& node) override;
    void onAction(xqWidget& widget) override;

protected:
    std::unique_ptr<xqWidget> createWidget() override;
    bool setupWidget(xqWidget&) override { return setUpWidgetGeometry(); }
    void setCursor() override;

private:
    void showPress() const;

    PDAnnot annotation_ = nullptr; // of the document's field, while this one is edited
    XFAPagePoint released_; // where the mouse button was, last
};
