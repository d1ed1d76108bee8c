/*
 * Presents a composite of two parts as a single text widget. The editing interface is passed to
 * the text part through ask, which gives an empty result while there is none, and mouse and key
 * events are shared out between the parts. Whether the list is open is read from the list itself,
 * so there is no second flag to keep in step. Both parts are owned here and must be added before
 * activate.
 */
#pragma once

#include "forms/engine/widgets/list_widget.h"
#include "forms/engine/widgets/text_widget.h"

// A text box with a button and a list that drops down, which is open while it is active. Its owner
// makes and places the two parts. What is picked in the list becomes the text.
class xqComboWidget : public xqTextWidgetBase {
public:
    xqComboWidget();
    ~xqComboWidget() override;

    // The first text box and the first list are its parts; others are mere children.
    void addPart(std::unique_ptr<xqWidget> child, bool capturesMouse, const xqMeasurePoint& origin);
    // Answers for the text and list types alone; other children give null even if they were added.
    xqWidget* getPart(Type type) const; // null when it has none
    void setListTop(const xqMeasurement& y);
    // Reaches just a list that is already there, so call it after addPart.
    void setMirrored(bool on);

    bool isListOpen() const { return list_ && list_->isActive(); }
    // Does nothing if the list is open. It may also stay closed, when it is empty or a listener
    // suppresses it.
    void openList(const xqWidgetActivation& activation);
    // For a listener of `onPrepareList`: the list doesn't open, or the key does nothing.
    void setSuppress(bool on) { isSuppressed_ = on; }
    // Takes a point in the combo's coordinates; gives nullopt when the list is closed or the point
    // lies off it.
    std::optional<xqString> getEntryAtPoint(const xqMeasurePoint& point) const;

    xqMeasureRect getRect() const override;
    xqMeasurePoint toDeviceCoords(const xqMeasurePoint& inContent) const override;
    bool onMouseDown(const xqMeasurePoint&, WidgetModifiers) override;
    bool onMouseMove(const xqMeasurePoint&, WidgetModifiers) override;
    bool onMouseUp(const xqMeasurePoint&, WidgetModifiers) override;
    bool onKeyDown(WidgetKey, WidgetModifiers) override;
    // Right clicks are taken wherever they fall and are not offered to the children.
    bool onRightMouseDown(const xqMeasurePoint&, WidgetModifiers) override { return true; }
    bool onRightMouseUp(const xqMeasurePoint&, WidgetModifiers) override { return true; }
    bool onDoubleClick(const xqMeasurePoint&, WidgetModifiers) override;
    bool onTripleClick(const xqMeasurePoint&, WidgetModifiers) override;
    bool activate(const xqWidgetActivation&) override; // EngineError::internal without both parts
    bool deactivate(const xqWidgetActivation&) override;

    // These are its text part's. Without one they do nothing, but `getSelection` raises
    // EngineError::internal.
    bool isEditable() const override { return ask(&xqTextWidget::isEditable); }
    bool isRichText() const override { return ask(&xqTextWidget::isRichText); }
    bool canCut() const override { return ask(&xqTextWidget::canCut); }
    void cut() override { ask(&xqTextWidget::cut); }
    bool canCopy() const override { return ask(&xqTextWidget::canCopy); }
    void copy() override { ask(&xqTextWidget::copy); }
    bool canPaste() const override { return ask(&xqTextWidget::canPaste); }
    void paste() override { ask(&xqTextWidget::paste); }
    bool canClear() const override { return ask(&xqTextWidget::canClear); }
    void clear() override { ask(&xqTextWidget::clear); }
    bool canSelectAll() const override { return ask(&xqTextWidget::canSelectAll); }
    void selectAll() override { ask(&xqTextWidget::selectAll); }
    const xqTextRange& getSelection() const override;
    xqString getSelectedText() const override { return ask(&xqTextWidget::getSelectedText); }
    void copySelectionToStream(xqTextStream& target) const override;
    void setSelection(std::size_t anchor, std::size_t focus) override;
    std::size_t getCharCount() const override { return ask(&xqTextWidget::getCharCount); }
    xqString getText() const override { return ask(&xqTextWidget::getText); }
    void setText(const xqString& text) override { ask(&xqTextWidget::setText, text); }
    // Null without a text part, so callers must check.
    xqTextStream* getTextStream() const override { return ask(&xqTextWidget::getTextStream); }
    void insertText(const xqString& text) override;
    void getSelectionAttr(xqTextAttr& out) const override;
    void setSelectionAttr(TextChangeKind kind, const xqTextAttr& attr) override;
    bool getWordAtPoint(const xqMeasurePoint&, xqString& word, xqTextRange& range) const override;
    xqTextRange getWordRangeAt(std::size_t index) const override;
    xqTextRange getLineRangeAt(std::size_t index) const override;
    xqTextRange getParagraphRangeAt(std::size_t index) const override;
    xqTextPosn getPositionAt(std::size_t index) const override;

    // In the combo's coordinates. This class only reads it, so whoever places the parts must set
    // it too.
    xqMeasureRect buttonRect;

protected:
    void onChildSelectionChanged(xqWidget& child) override;
    // True also after closing. Pass false for repaints when the caller repaints the area of the
    // list itself.
    bool toggleList(const xqWidgetActivation& activation, bool repaints = true);

    // Replaced at each activate, before the parts are activated.
    xqWidgetActivation lastActivation_{.kind = xqWidgetActivation::mouse, .flags = 1, .key = '0'};
    // When set, onKeyDown refuses every key and toDeviceCoords leaves out the shift for mirroring.
    bool takesNoKeys_ = false;

private:
    enum class Zone { none, button, text, list };

    // Calls a member of the text part, or returns a value-initialized result: canCut gives false,
    // getCharCount 0, getTextStream null. For void, Result() is valid and does nothing. The
    // arguments are passed on as lvalues, so output parameters reach the caller's variables. It
    // can't serve a member that returns a reference, as a reference has no empty value.
    template <class Call, class... Arguments>
    auto ask(Call call, Arguments&&... arguments) const
        -> std::invoke_result_t<Call, xqTextWidget*, Arguments...>
    {
        using Result = std::invoke_result_t<Call, xqTextWidget*, Arguments...>;
        return text_ ? (text_->*call)(arguments...) : Result();
    }
    bool isInList(const xqMeasurePoint& point) const;
    Zone zoneOf(const xqMeasurePoint& point) const;
    template <class Route> bool press(const xqMeasurePoint& point, Route route);
    bool handleKey(WidgetKey key, WidgetModifiers modifiers);

    // Sole owner of the children. text_ and list_ point to widgets held here, which stay where
    // they are when the vector grows.
    std::vector<std::unique_ptr<xqWidget>> owned_;
    xqTextWidget* text_ = nullptr;
    xqListWidget* list_ = nullptr;
    // Set by any mouse down that was taken, not just one on the button; onMouseUp refuses a
    // release without it.
    bool isPressed_ = false;
    bool isMirrored_ = false;
    // Lasts for one use: the next attempt to open the list or the next handled key clears it.
    bool isSuppressed_ = false;
};
