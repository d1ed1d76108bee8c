/*
 * Defines a text box that joins an editor, which holds the selection and changes the text, to a
 * view, which links the text with an environment and a scroll bar. The box owns both of them,
 * while region and environment are borrowed between `attach` and `detach`. Events and repaint
 * requests come in through the overrides and run under a busy count, so that one event leads to
 * one collected repaint. Subclasses adapt it by supplying their own editor, anchor style or scroll
 * bar.
 */
#pragma once

#include "forms/engine/widgets/editing/widget_editor.h"
#include "forms/engine/widgets/text_view.h"
#include "forms/engine/widgets/text_widget_base.h"

// Whether Return in an empty item, and Backspace at an item's start, take it out of its list. At
// first both do.
void SetListKeySwitches(bool forReturn, bool forBackspace);

// A box in which plain or rich text is edited. The text is its owner's region; before it was first
// attached to one, whatever needs the editor raises EngineError::internal. The editor's errors pass
// through, but not out of a key.
class xqTextWidget : public xqTextWidgetBase {
public:
    using Orientation = WidgetTextView::Orientation;

    xqTextWidget();
    ~xqTextWidget() override;

    void attach(xqTextRegion* region, xqGfxEnv* env); // nothing without both
    // `attach` and the destructor call this class's version by name, so a subclass can't count on
    // its override being run by them.
    virtual void detach();
    xqWidgetTextEditor& getEditor() const;
    xqGfxEnv* getEnvironment() const { return view_.getEnvironment(); }
    // Raises an error before the first `attach`, whereas `detach` simply returns then.
    virtual void deactivateEditor() { getEditor().setActive(false); }

    // `createsScrollBar` has an effect only for the vertical direction.
    void setupScrolling(Orientation orientation, bool createsScrollBar);
    // At most one direction scrolls at a time, as setting up one stops the other.
    std::optional<Orientation> getScrollKind() const;
    xqScrollWidget* getScrollBar() const { return view_.getScrollBar(); }
    bool hasVerticalScrollBar() const;

    // This and the next two are kept in the widget and can be set before `attach`. The settings
    // from `setEditorFitMode` on go straight to the editor and need it to exist.
    void setEditable(bool on) { isEditable_ = on; }
    void setRichText(bool on) { isRichText_ = on; }
    void setHostSetting(std::uint32_t value) { hostSetting_ = value; }
    std::uint32_t getHostSetting() const { return hostSetting_; }
    void setEditorFitMode(bool on) { getEditor().setFitsFont(on); }
    void setMaxChars(std::size_t maximum) { getEditor().setMaxChars(maximum); }
    void setMultiLine(bool on) { getEditor().isMultiLine = on; }
    bool isMultiLine() const { return getEditor().isMultiLine; }
    bool getEditorState() const { return getEditor().hasChanges(); }

    // One of another text stands for the same index in this one. Its line goes to the top.
    void moveCaretToPosition(const xqTextPosnBase& position);
    void normalizeEditorText();

    // While it is busy, what is to be repainted is collected.
    void beginBusy() { ++busyCount_; }
    void endBusy();

    xqMeasureRect getRect() const override;
    bool onMouseDown(const xqMeasurePoint&, WidgetModifiers) override;
    bool onMouseMove(const xqMeasurePoint&, WidgetModifiers) override;
    bool onMouseUp(const xqMeasurePoint&, WidgetModifiers) override;
    bool onKeyDown(WidgetKey, WidgetModifiers) override;
    bool onRightMouseDown(const xqMeasurePoint&, WidgetModifiers) override { return false; }
    bool onRightMouseUp(const xqMeasurePoint&, WidgetModifiers) override { return false; }
    bool onDoubleClick(const xqMeasurePoint&, WidgetModifiers) override;
    bool onTripleClick(const xqMeasurePoint&, WidgetModifiers) override;
    bool activate(const xqWidgetActivation&) override;
    bool deactivate(const xqWidgetActivation&) override;
    void invalidateRect(const xqMeasureRect& rect) override;

    bool isEditable() const override { return isEditable_; }
    bool isRichText() const override { return isRichText_; }
    // It has no clipboard of its own.
    bool canCut() const override { return isEditable() && canCopy(); }
    void cut() override;
    // This also makes `canCut` false. A subclass that allows copying therefore allows cutting too,
    // as long as the box is editable.
    bool canCopy() const override { return false; }
    void copy() override { }
    bool canPaste() const override { return false; }
    void paste() override { }
    bool canClear() const override { return isEditable() && !getSelection().isEmpty(); }
    // An empty insertion, so clearing takes the same path as other inserted text.
    void clear() override { insertText({}); }
    bool canSelectAll() const override;
    void selectAll() override { setSelection(0, getCharCount()); }
    // Refers to the editor's live selection, so whoever needs the old one after an edit has to
    // copy it first.
    const xqTextRange& getSelection() const override { return getEditor().getSelection(); }
    xqString getSelectedText() const override;
    void copySelectionToStream(xqTextStream& target) const override;
    void setSelection(std::size_t anchor, std::size_t focus) override;
    std::size_t getCharCount() const override { return getEditor().getCharCount(); }
    xqString getText() const override;
    void setText(const xqString& text) override;
    xqTextStream* getTextStream() const override { return getEditor().getStream(); }
    void insertText(const xqString& text) override;
    void getSelectionAttr(xqTextAttr& out) const override { getEditor().getSelectionAttr(out); }
    void setSelectionAttr(TextChangeKind kind, const xqTextAttr& attr) override;
    bool getWordAtPoint(const xqMeasurePoint&, xqString& word, xqTextRange& range) const override;
    xqString getLinkTarget() const override;
    void makeLink(const xqString& target) override;
    void expandSelectionToItems() override;
    void removeLink() override;
    void applyListFormat(const xqTextEditor::ListCommand& command) override;
    void notifyTextStreamChanged(xqWidgetTextChange& change) override;
    bool notifyTextWillChange(xqWidgetTextChange& change) override;
    xqTextRange getWordRangeAt(std::size_t index) const override;
    xqTextRange getLineRangeAt(std::size_t index) const override;
    xqTextRange getParagraphRangeAt(std::size_t index) const override;
    xqTextPosn getPositionAt(std::size_t index) const override;

protected:
    // Called by `attach` while there is no editor yet, so an override may rely on a fully
    // constructed widget.
    virtual std::unique_ptr<xqWidgetTextEditor> createEditor();
    virtual xqRef<xqStyleAnchor> createAnchorStyle() { return makeRef<xqStyleAnchor>(); }
    // Whoever wants a bar makes it here, and hands it to `setScrollBar`.
    virtual void createScrollBar() { }
    void setScrollBar(std::unique_ptr<xqScrollWidget> bar, const xqMeasurePoint& origin)
    {
        // The view takes ownership and adds the bar as a child, at `origin`. It replaces an
        // earlier bar, which is destroyed.
        view_.setScrollBar(std::move(bar), origin);
    }

    void onChildInvalidate(xqWidget& child, const xqMeasureRect&, bool erase, bool) override;
    // The bar's scrolling reaches the text through the listener that `view_` adds to it, so there
    // is nothing left to do for it here.
    void onChildAction(xqWidget&) override { }
    void onChildNavigate(xqWidget&, bool, WidgetKey, bool) override { }
    bool onChildTextWillChange(xqWidget&, xqWidgetTextChange&) override { return false; }
    void onChildTextStreamChanged(xqWidget&, xqWidgetTextChange&) override { }
    void onChildSelectionChanged(xqWidget&) override { }

    template <class Steps> bool whileBusy(Steps steps)
    {
        beginBusy();
        // Hands on the result of the steps, by which an event handler tells its caller whether the
        // event was taken.
        return RunThen(steps, [&] { endBusy(); });
    }
    // Busy, and afterwards the listeners hear when the selection has moved.
    template <class Steps> bool whileWatched(Steps steps)
    {
        return whileBusy([&] {
            const SelectionState before = getSelectionState();
            // Runs before the outer `endBusy`, so the listeners hear of the selection first, and
            // repaints that they cause join the same batch.
            return RunThen(steps, [&] { reportSelection(before); });
        });
    }

private:
    struct SelectionState {
        std::size_t start;
        std::size_t end;
        // Filled in for rich text alone. For plain text it stays as constructed, and the offsets
        // decide.
        xqTextAttr attr; // of rich text
    };

    SelectionState getSelectionState() const;
    void reportSelection(const SelectionState& before);
    // Its body is in the source file, so it can be used only there.
    template <class Select> bool selectAt(const xqMeasurePoint& point, Select select);
    bool handleKey(WidgetKey key, WidgetModifiers modifiers);
    void moveByKey(WidgetKey key, bool extends, bool isAlternate);
    void typeReturn(bool extends);
    void typeDelete(bool forward, bool byWord);
    xqTextRange getCaretAt(std::size_t index) const;

    // Declared before `editor_` and so destroyed after it. The view's own destructor then undoes
    // what an interrupted `detach` left behind.
    WidgetTextView view_{*this};
    // Null until the first `attach`. The event handlers use it unchecked inside `whileWatched`,
    // which reads the selection through `getEditor` beforehand and so raises the error in time.
    std::unique_ptr<xqWidgetTextEditor> editor_;
    // True from a press on the text until the next release.
    bool isSelecting_ = false;
    bool isEditable_ = true;
    bool isRichText_ = false;
    std::uint32_t hostSetting_ = 0;
    // A count and not a flag, because busy stretches nest: a watched step inside a busy mouse
    // handler brings it to 2.
    std::size_t busyCount_ = 0;
    // Areas gather here only while the box is busy, but the erase flag also passes through when it
    // isn't.
    CollectedRepaint pending_;
};
