#pragma once

#include "forms/document/xfa_form/editing/kinds/text_editor.h"
#include "forms/document/xfa_form/editors/text_selection.h"
#include "forms/document/xfa_form/editors/text_suggestions.h"

class piTextWidget;

// The editor of texts with all that the viewer offers for a text.
class piXFATextEditor : public XFATextEditor {
public:
    explicit piXFATextEditor(XFAClientManager& manager);

    bool activate(const XFALayoutNode& node, const xqWidgetActivation& activation) override;
    bool deactivate(const xqWidgetActivation& activation, bool commits) override;
    bool isSelection() const override { return selection_.isOn(); }
    bool allowsReadOnlyPress() const override; // so that text can be copied
    void onViewChange(std::uint16_t changes) override;
    bool keyDown(WidgetKey key, WidgetModifiers modifiers) override;
    bool rightMouseDown(const XFAPagePoint& at, const XFALayoutNode&) override
    {
        return isActiveEditor() && hitTest(at); // its menu follows
    }
    bool contextClick(const XFAPagePoint& at, const XFALayoutNode& node) override;
    bool adjustCursor(const XFAPagePoint& at, const XFALayoutNode& node) override;

    bool mouseDown(const XFAPagePoint& at, const XFALayoutNode& node) override;
    std::vector<LivePart> getLiveParts() const override;

    bool onTextWillChange(xqWidget& widget, xqWidgetTextChange& change) override;
    void onTextStreamChanged(xqWidget& widget, xqWidgetTextChange& change) override;
    void onSelectionChanged(xqWidget& widget) override;
    void onFormatStateChanged(xqWidget& widget) override;

protected:
    std::unique_ptr<xqWidget> createWidget() override;
    bool setupWidget(xqWidget& widget) override;
    bool mayOverrideCalculation() override;
    xqString formatToolTip(const xqString& link) const override;
    bool linksNeedModifier() const override { return allowsReadOnlyPress(); }

    piTextWidget* getTextBox() const; // null before the first field

private:
    XFATextSelection selection_;
    XFATextSuggestions suggestions_;
    bool opensList_ = false; // with a press into the field that is being edited already
};
