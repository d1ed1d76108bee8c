#pragma once

#include "forms/document/xfa_form/editors/client_editor.h"
#include "pellumo/api/pd3d.h"

// Gives the focus to a field that plays SWF content. What is done there goes to the viewer, whose
// annotation lies over the field and draws it.
class piXFASWFEditor final : public XFAClientEditor {
public:
    explicit piXFASWFEditor(XFAClientManager& manager);
    ~piXFASWFEditor() override;

    bool handlesNode(const XFALayoutNode& node) const override;
    bool allowsReadOnlyPress() const override { return true; }
    bool deactivate(const xqWidgetActivation& activation, bool commits) override;

protected:
    std::unique_ptr<xqWidget> createWidget() override;
    bool setupWidget(xqWidget&) override { return setUpWidgetGeometry(); }
    void setCursor() override;

private:
    static void onPlayerEvent(std::uint32_t kind, const MediaEvent* event, void* self);
};
