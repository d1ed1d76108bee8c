#pragma once

#include "forms/document/xfa_form/editors/client_editor.h"

// Lets the person choose a picture for an image field.
class piXFAImageEditor final : public XFAClientEditor {
public:
    explicit piXFAImageEditor(XFAClientManager& manager)
        : XFAClientEditor(manager, Changes::values)
    {
    }

    bool handlesNode(const XFALayoutNode& node) const override;
    void onAction(xqWidget& widget) override;

protected:
    std::unique_ptr<xqWidget> createWidget() override;
    bool setupWidget(xqWidget&) override { return setUpWidgetGeometry(); }
    void setCursor() override;
};
