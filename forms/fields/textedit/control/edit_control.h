#pragma once

#include "forms/engine/text/model/range.h"
#include "forms/fields/textedit/control/page_view_mgr.h"
#include "forms/fields/textedit/edit_client.h"
#include "forms/fields/textedit/editor/undo_recorder.h"
#include "forms/fields/textedit/services/pelu_interactive_context.h"
#include "pellumo/api/pelu_view.h"

#include <functional>
#include <optional>

class CaretLayer;
class PeluTextEditor;
class PeluTextScroller;
class PeluTextScrollerWnd;
class TextStyleShortcuts;
class XFABoxModel;

// Edits the text of one field in place, on its page. Its client says what the text means.
//
// Indices count characters and paragraph breaks, and EditChangeRecord::atEnd is allowed. Text space
// has its origin at the top left corner of the text box as the text is read, and y grows downwards.
// Whatever changes text or selection may end the edit, and the control is gone afterwards.
class PeluTextEditCtrl final : public AVPageViewMgr {
public:
    PeluTextEditCtrl(
        PLTSPeluInteractiveContext& context, std::unique_ptr<PeluTextEditClient> client);
    ~PeluTextEditCtrl() override;

    // Life and state: edit_control.cpp.

    void attach(PageView pageView, std::int32_t page, const FixedRect& fieldRect,
        const FixedRect& insets, std::int16_t annotRotation, bool externallyDriven);
    void setVisible(bool shown, bool scrollCaretIntoView);
    void setActive(bool active);
    void suspendRedraw() { redrawSuspended_ = true; }
    void resumeRedraw();
    void endEdit();
    bool abortIfValidating(); // then it takes no more events
    void recheckSpelling();
    void clearUndoGroup();

    PLTSPeluInteractiveContext& getContext() const { return context_; }
    PeluTextEditor& getEditor() const { return *editor_; }
    PeluTextHandler& getTextHandler() const { return context_.getHandler(); }
    PeluTextScroller* getScroller() const { return scroller_.get(); } // null unless it scrolls
    PageView getPageView() const { return pageView_; }
    PDAnnot getAnnot() const { return context_.getAnnot(); }
    std::int16_t getAnnotRotation() const { return annotRotation_; }
    bool isEditable() const { return context_.has(TextEditParams::editable); }
    bool isSpellCheckOn() const { return spellCheckOn_; }
    bool isShown() const { return shown_; }
    bool isActive() const { return active_; }
    bool isReplacingFromOutside() const { return replacingFromOutside_; }
    bool isTyping() const { return isTyping_; }

    // The editor's way to the client.
    bool validateChange(EditChangeRecord& change); // a host error refuses it
    void reportChange(const EditChangeRecord& change);
    void reportFieldFull(const EditChangeRecord& change);

    // Keys and commands: keys.cpp, commands.cpp.

    bool keyDown(std::u16string_view characters, std::int16_t modifiers);
    void handleTypedText(std::u16string_view characters, std::int16_t modifiers);
    void flushTypedText(); // inserts what waits for further keys

    bool canCopy() const;
    bool canCut() const;
    bool canPaste() const;
    bool canClear() const;
    bool canSelectAll() const;
    void copy();
    void cut();
    void paste();
    void clear();
    void selectAll();

    // What stands from the index on; the new text is selected.
    void replaceFrom(const CAS::Text& text, std::uint32_t index);
    void replaceRange(const CAS::Text& text, std::uint32_t start, std::uint32_t end);
    void setText(const CAS::Text& text);
    void replaceCharAtCaret(const CAS::Text& text);

    // Behind the text, selected: one that the person takes by moving the selection or by leaving
    // the field, and replaces by typing on.
    void suggest(const CAS::Text& rest);
    CAS::Text dropSuggestion(); // for what ends the edit when the person doesn't

    // Pointer and links: pointer.cpp, links.cpp. Points are in device units.

    // Two clicks select a word, three a line. The selection follows the pointer until the release.
    void trackMouse(std::int32_t x, std::int32_t y, std::int16_t clickCount);
    void adjustCursorAt(std::int32_t x, std::int32_t y);
    void popUpContextMenu(std::int32_t x, std::int32_t y);
    xqMeasurePoint deviceToTextPoint(std::int32_t x, std::int32_t y);
    // Whether the word is marked as misspelled.
    bool getWordAtPoint(
        std::int32_t x, std::int32_t y, CAS::Text& word, std::uint32_t& start, std::uint32_t& end);

    CAS::Text getLinkAddress() const; // no text in a plain field
    void setLinkAddress(const CAS::Text& address);
    void selectLink();
    void copyLinkAddress();
    void removeLink();

    // Drawing: drawing.cpp, spelling_marks.cpp.

    void drawForClient(PageView pageView, const DeviceRect& update);
    void addDirtyRect(const FixedRect& rect); // in text space
    void refresh(); // draws what is dirty
    void refreshAfterUndo(); // draws all
    // Lets the scripts of an XFA form count letters. They can't alter what was undone.
    void reportUndone(EditChangeRecord change);
    void redrawScrollBar();
    // Draws the mark of a misspelled word, or has its place drawn anew at the next refresh.
    void redrawRange(const xqTextRange& range, bool marked, DrawContext context = nullptr);
    void markRange(const xqTextRange& range) { redrawRange(range, true); }

    // The caret: caret.cpp.

    void setCaretPosition(FixedPoint point); // in text space
    void setCaretSize(Fixed width, Fixed height);
    void showCaret();
    void hideCaret();
    void requestScrollIntoView() { scrollIntoView_ = true; } // when the caret is next placed

    // Geometry: geometry.cpp. Rectangles are in page space.

    const FixedRect& getFieldRect() const { return fieldRect_; }
    const FixedRect& getInsets() const { return insets_; }
    FixedRect getTextBox() const;
    FixedMatrix getDisplayMatrix() const; // from the upright text box, y upwards
    FixedMatrix getTextToPageMatrix() const;
    FixedMatrix getPageToTextMatrix() const;
    FixedMatrix getFormMatrix() const; // from the upright field
    FixedRect getContentRect() const;
    FixedRect getFittedFieldRect() const; // that would just hold the text of a growing field
    void setInsets(const FixedRect& insets);
    void editorChanged(bool updateScrollBar, bool replaceBackground); // a growing field grows

    // Selection, attributes and value: selection.cpp.

    void select(std::uint32_t anchor, std::uint32_t focus);
    void getSelection(std::uint32_t& start, std::uint32_t& end) const;
    void getAnchorAndFocus(std::uint32_t& anchor, std::uint32_t& focus) const;
    xqTextHighlight getColouredSelection() const;
    // Scrolls to where the text of an XFA form's box begins.
    void placeCaretAtBoxContent(const XFABoxModel& box);

    bool getAttribute(TextAttributeId id, TextAttributeValue& value) const;
    void setAttribute(TextAttributeId id, const TextAttributeValue& value);
    void makePlain();
    // These raise a bad-parameter error for indices outside the text.
    bool getRangeAttribute(TextAttributeId id, TextAttributeValue& value, std::uint32_t start,
        std::uint32_t end) const;
    void setRangeAttribute(TextAttributeId id, const TextAttributeValue& value, std::uint32_t start,
        std::uint32_t end, bool recordUndo);
    CAS::Text getSelectionFontName() const;
    Atom getStyleFont(std::uint32_t index) const; // its resource name; Atom::none without a font

    CAS::Text getText() const; // lines end with "\r"
    CAS::Text getValueAsXML() const;
    void getValueAsCAgg(CAgg& spans) const;
    std::uint32_t getTextLength() const;
    CharAtCaret getCharAtCaret() const;
    bool isModified() const; // since the field was last offered the text

    // An edit may end only for a moment, and go on with what the person has typed, however the
    // field shows that by now. A text that was offered to the field, and taken or refused, isn't
    // offered again.
    struct TypedText {
        CAS::Text text;
        bool isOffered = false;
        CAS::Text suggested; // behind it
        std::vector<TextEditUndoStep> steps; // that have led to it
    };
    std::vector<TextEditUndoStep> getUndoSteps() const; // none of a rich text
    std::optional<TypedText> getTypedText() const; // nothing where the field can show it all again
    void putBack(const TypedText& typed);
    bool wasOffered() const { return offeredText_.has_value(); }

private:
    using Call = PLTSPeluInteractiveContext::Call;
    class SelectionMonitor;
    class CaretHide;

    void draw(PageView pageView, const DeviceRect& update) override;
    bool adjustCursor(PageView pageView, std::int32_t x, std::int32_t y) override;
    bool click(PageView pageView, std::int32_t x, std::int32_t y, std::int16_t modifiers,
        std::int16_t clickCount) override;
    bool contextClick(PageView pageView, std::int32_t x, std::int32_t y, std::int16_t modifiers,
        std::int16_t clickCount) override;
    void pageViewChanged(PageView pageView, std::int16_t changes) override;

    bool has(TextEditParams::Flags flag) const { return context_.has(flag); }
    bool isRich() const { return has(TextEditParams::richText); }
    const TextEditAttrs& style() const { return context_.getParams().attrs; }
    PDDoc getDocument() const;
    bool takesBareText() const;
    void makeScroller();
    void watchForThai();
    bool hasBar() const;
    bool isBarShown() const;
    static void onSelectionTypeNotification(ViewDoc view, Atom type, void* control);

    // With the caret hidden; then a moved selection is reported and the field refreshed. What the
    // engine refuses beeps. Before a command, characters that wait go in.
    void changeText(const std::function<void()>& change);
    void runCommand(const std::function<void()>& command);
    bool takeKey(std::u16string_view characters, std::int16_t modifiers);
    void recordCommitKey(char16_t key) const;
    bool takesTab(std::int16_t modifiers) const;
    bool runClipboardKey(char16_t key);
    bool runCommandKey(char16_t key, std::int16_t modifiers);
    void moveCaret(char16_t key, std::int16_t modifiers);
    void typeText(std::u16string characters);
    void insertTypedText();
    void substituteDigits(std::u16string& characters) const;
    bool readPastedStream(xqTextStream& stream) const;
    void offerLanguage(std::int32_t error) const;

    bool takesPointer(PageView pageView) const;
    void followPointer(DevicePoint last, SelectionMonitor& monitor);

    bool touchesUpdate(PageView pageView, const DeviceRect& update);
    enum class Target { pageView, offscreen }; // the latter is then copied onto the former
    void drawArea(const DeviceRect& area, Target target);
    void drawContent(const DeviceRect& clip, const FixedRect& textRect, Target target);
    void drawOnPageView(const std::function<void(DrawContext)>& draw);
    CosObj renderForm(const FixedRect& textRect, std::vector<FixedRect>& highlights);
    void compose(DrawContext context, CosObj form, const std::vector<FixedRect>& highlights);
    void invalidate();
    void rebuildBackground();
    void releaseBackground();
    void releaseBackgroundForm();
    DrawContext getOffscreen();
    void releaseOffscreen();
    DeviceRect getVisibleDeviceRect();
    bool limitToAperture(DeviceRect& rect) const;
    DeviceRect toDevice(const FixedRect& rect) { return pageRectToDevice(pageView_, rect); }
    Fixed getVerticalOffset() const; // by which the text is drawn higher than it is laid out

    void drawSpellingMarks(DrawContext context);
    void drawLineMark(DrawContext context, FixedPoint from, FixedPoint to);

    void updateCaret(bool force);
    void createCaret();
    DevicePoint getCaretDeviceSize() const;
    void scrollCaretIntoView(DevicePoint first, DevicePoint second);
    void beginCaretHide();
    void endCaretHide();
    void caretLeftView();
    void refreshCaret();
    static void onCaretCallback(void* control);
    static HostCallback<void(void*)> caretCallback();

    FixedPoint getUprightSize(const FixedRect& rect) const; // as the text sees it
    void growToContent(bool replaceBackground);
    void markGrownArea(const FixedRect& formerBox, bool widthGrew, bool heightGrew);

    void reportSelectionChange(std::uint32_t anchor, std::uint32_t focus, bool attrsChanged);
    void setFont(const TextAttributeValue& value);

    PLTSPeluInteractiveContext& context_;
    std::unique_ptr<PeluTextEditClient> client_;
    std::unique_ptr<CaretLayer> caretLayer_;
    std::unique_ptr<PeluTextScrollerWnd> scrollWindow_;
    std::unique_ptr<PeluTextScroller> scroller_;
    std::unique_ptr<PeluTextEditor> editor_;
    std::unique_ptr<TextStyleShortcuts> shortcuts_;

    PageView pageView_ = nullptr;
    FixedRect fieldRect_;
    FixedRect insets_;
    std::int16_t annotRotation_ = 0;
    std::int16_t pageRotation_ = 0;
    std::int16_t rotation_ = 0;
    bool autoSize_ = false;
    xqMeasureRect contentExtent_; // when the field last grew

    bool externallyDriven_ = true;
    bool shown_ = false;
    bool active_ = false;
    bool ending_ = false;
    bool inValidation_ = false;
    bool replacingFromOutside_ = false;
    bool isTyping_ = false; // a key's text goes in
    bool selectionNotified_ = false; // the selection is about to go
    std::optional<CAS::Text> offeredText_;

    // Characters that wait while further keys do, and how many may.
    xqString typedText_;
    std::size_t typedCount_ = 0;
    std::size_t typedBatch_ = 1;
    const void* hoveredLink_ = nullptr; // whose tooltip is shown

    std::optional<FixedRect> dirtyRect_;
    std::optional<FixedRect> uncoveredRect_; // of the page, to be painted after the field has grown
    DrawContext offscreen_ = nullptr;
    DrawContext background_ = nullptr;
    HostImage pageSnapshot_ = nullptr;
    CosObj backgroundForm_ = nullptr;
    bool snapshotting_ = false;
    bool backgroundClipped_ = false;
    bool offscreenClipped_ = false;
    bool scrollBarPending_ = false;
    bool redrawSuspended_ = false;
    bool spellCheckOn_ = false;
    ColorSpec spellColor_;

    bool caretVisible_ = false; // as the editor wants it
    bool caretCreated_ = false;
    int caretSuspended_ = 0; // by so many operations
    bool caretNeedsResize_ = false;
    bool caretOutOfView_ = false;
    bool scrollIntoView_ = false;
    FixedPoint caretPos_; // in page space, of the corner that is top left on the screen
    Fixed caretWidth_ = 0; // as the screen sees it
    Fixed caretHeight_ = 0;
};
