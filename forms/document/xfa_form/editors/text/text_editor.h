#pragma once

#include "forms/document/xfa_form/editors/client_editor.h"
#include "forms/document/xfa_form/editors/layout_driver.h"
#include "forms/document/xfa_form/editors/text/text_selection.h"
#include "forms/document/xfa_form/editors/text/text_suggestions.h"
#include "forms/engine/text/layout/display_streams.h"

class XFAFieldImpl;
class piTextWidget;

// Texts, numbers and passwords. The widget edits a copy of what the page shows, which the field
// gets when the edit ends, if the person has changed anything.
class XFATextEditor : public XFAClientEditor {
public:
    explicit XFATextEditor(XFAClientManager& manager);
    ~XFATextEditor() override;

    // The widget's, while a field is edited. Whatever may run scripts holds it, as they may end the
    // edit.
    const std::shared_ptr<xqTextRegion>& getEditedText() const { return text_; }

    bool handlesNode(const XFALayoutNode& node) const override;
    bool acceptsEvent(const XFALayoutNode& node, const xqWidgetActivation& activation) override;
    bool activate(const XFALayoutNode& node, const xqWidgetActivation& activation) override;
    bool deactivate(const xqWidgetActivation& activation, bool commits) override;
    std::optional<TypedText> getTypedText() const override;
    void putBack(const TypedText& typed) override;
    bool isEnteredByTyping() const override { return true; }
    void goBehindText() override { XFAClientEditor::keyDown(WidgetKeys::end, 0); }
    bool isSelection() const override { return selection_.isOn(); }
    bool allowsReadOnlyPress() const override; // so that text can be copied
    std::vector<LivePart> getLiveParts() const override;
    void onViewChange(std::uint16_t changes) override;
    void onCaretChange(bool isAllowed) override { driver_.allowCaret(isAllowed); }

    bool mouseDown(const XFAPagePoint& at, const XFALayoutNode& node) override;
    bool mouseDoubleClick(const XFAPagePoint& at, const XFALayoutNode& node) override;
    bool mouseTripleClick(const XFAPagePoint& at, const XFALayoutNode& node) override;
    bool mouseMove(const XFAPagePoint& at, const XFALayoutNode& node) override;
    bool rightMouseDown(const XFAPagePoint& at, const XFALayoutNode&) override
    {
        return isActiveEditor() && hitTest(at); // its menu follows
    }
    bool contextClick(const XFAPagePoint& at, const XFALayoutNode& node) override;
    bool adjustCursor(const XFAPagePoint& at, const XFALayoutNode& node) override;
    bool keyDown(WidgetKey key, WidgetModifiers modifiers) override;

    // The scripts of "change" see it before it is made, and may change it; then those of "full",
    // when the field doesn't take all of it.
    bool onTextWillChange(xqWidget& widget, xqWidgetTextChange& change) override;
    void onTextStreamChanged(xqWidget& widget, xqWidgetTextChange& change) override;
    void onSelectionChanged(xqWidget& widget) override;
    void onFormatStateChanged(xqWidget& widget) override;

protected:
    std::unique_ptr<xqWidget> createWidget() override;
    bool setupWidget(xqWidget& widget) override;
    // What the widget is to edit; null when the field can't be edited.
    virtual std::unique_ptr<xqTextRegion> createEditedText(const XFALayoutNode& node) const;
    void replayActivationEvent(xqWidget& widget, const xqWidgetActivation& activation) override;
    xqTextRegion* getLinkTextSource(const XFALayoutNode& node) const override;
    xqString formatToolTip(const xqString& link) const override;
    // Stores the text. Only called for one that has been changed.
    virtual void commit();

    XFAFieldImpl* getTextField() const; // that is edited, or null
    piTextWidget* getTextWidget() const; // null before the first field

private:
    struct Rules;
    void setUpText(const Rules& rules, XFAFieldImpl& field);
    void endEdit(const xqWidgetActivation& activation); // without a commit
    void dropSuggestion(); // for what ends the edit when the person doesn't
    bool hasNewText() const;
    bool hasRoomFor(XFAFieldImpl& field, const xqString& typed) const;
    XFAEventInfo describeChange(const xqWidgetTextChange& change) const;
    void reportUndone(
        const xqString& before, std::size_t start, std::size_t end, const xqString& change);
    bool select(const XFAPagePoint& at, const XFALayoutNode& node,
        bool (xqWidget::*press)(const xqMeasurePoint&, WidgetModifiers));
    // Whether a press on a link follows the link only with the third modifier key.
    bool linksNeedModifier() const { return allowsReadOnlyPress(); }
    xqStyleAnchor* findEditedLink(const XFAPagePoint& at) const; // or null

    std::shared_ptr<xqTextRegion> text_; // null unless a field is edited
    XFAClientLayoutDriver driver_;
    XFATextSelection selection_;
    XFATextSuggestions suggestions_;
    bool isNarrow_ = false; // a number must fit the box, though it scrolls while it is typed
    std::optional<xqString> offered_; // a text that was put back
    std::optional<xqString> overflow_; // all of a change that was cut, until its event
    bool opensList_ = false; // with a press into the field that is being edited already
};
