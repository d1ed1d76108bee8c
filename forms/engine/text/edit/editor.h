#pragma once

#include "forms/engine/text/model/range.h"
#include "forms/engine/text/styles/lists.h"

#include <memory>
#include <optional>

// Edits a stream at a selection, and keeps caret and highlight in step. Commands are made of the
// virtual operations, so that an override sees all of them. The stream's errors pass through;
// without a stream nothing happens. A replacement for which there is no room leaves the text as it
// was.
class xqTextEditor {
public:
    // Whether a selection that is being extended takes in the links at its ends.
    enum class Atomic { never, unlessInsideOne, always };

    struct ListSettings {
        bool operator==(const ListSettings&) const = default;
        StyleKind kind = StyleKind::none; // ordered or unordered; none for a list without markers
        ListFormat format = ListFormat::byKind;
        std::int32_t start = 1;
        bool continuation = false; // numbers begin with those of the items around
    };
    struct ListCommand : ListSettings {
        bool force = false;
    };

    xqTextEditor() = default;
    // The environment, which may be null, shows the caret and outlives the editor.
    xqTextEditor(xqTextStream* stream, xqGfxEnv* caretEnvironment, bool selectAll = false);
    xqTextEditor(const xqTextEditor& other);
    xqTextEditor& operator=(const xqTextEditor&) = delete;
    virtual ~xqTextEditor();
    virtual std::unique_ptr<xqTextEditor> clone() const;

    void attachStream(xqTextStream* stream, bool selectAll); // else the caret is at its end
    xqTextStream* getStream() const { return selection_.getStream(); }
    xqGfxEnv* getCaretEnvironment() const { return caretEnvironment_; }
    void setCaretEnvironment(xqGfxEnv* environment) { caretEnvironment_ = environment; }
    bool isActive() const { return isActive_; }
    void setActive(bool active); // only an active one shows caret and selection

    const xqTextRange& getSelection() const { return selection_; }
    void setSelection(const xqTextRange& range);
    void select(xqTextRange range) { setSelection(range); }
    void selectCopy(xqTextRange range) { setSelection(range); }
    virtual void selectWord(bool useBreaks = false, bool tabCheck = false);
    virtual void expandToAtomic();
    virtual void selectLine();
    virtual void selectParagraph();
    virtual void selectAll();
    virtual void collapseToEnd();

    virtual std::size_t getSelectedCharCount() const;
    virtual xqString getSelectedText() const;
    virtual xqTextStream& copySelectionToStream(xqTextStream& target) const;
    virtual xqMeasurePoint getSelectionStartPoint() const; // the top of its caret
    virtual xqMeasurePoint getSelectionEndPoint() const; // the bottom
    virtual void getSelectionAttr(xqTextAttr& out) const;

    virtual void setSelectionAttr(const xqTextAttr& attr);
    virtual void insertChar(char32_t character, bool keepSelected = false);
    virtual void insertText(const xqString& text, bool keepSelected = false);
    virtual void insertStream(const xqTextStream& stream, bool keepSelected = false);
    virtual void insertParagraph();
    bool wasParagraphInserted() const { return wasParagraphInserted_; } // an empty item takes none
    virtual void deleteChar(bool forward); // next to the focus, whatever is selected
    virtual void deleteWord(bool forward, bool useBreaks); // the direction is for overrides
    virtual void deleteLine();
    virtual void deleteParagraph();
    virtual void deleteAll();
    virtual void deleteSelection();
    void refresh(bool keepSelected); // after an edit

    virtual void notifyChanged(bool flag);
    virtual void toViewCoords(const xqGfxEnv* view, xqMeasurePoint& point) const;
    virtual void toTextCoords(const xqGfxEnv* view, xqMeasurePoint& point) const;
    virtual xqAngle getRotation() const { return {}; }
    virtual void updateCaret();

    // These answer whether the focus has moved. Logical moves follow the order of the text, others
    // that of the display.
    bool moveByCluster(bool forward, bool extend, bool logical, Atomic = Atomic::never);
    bool moveByWord(
        bool forward, bool extend, bool logical, bool useBreaks, Atomic = Atomic::never);
    // To what stands beside the caret on the display, or out of the selection.
    bool moveByArrow(bool toRight, bool extend);
    bool moveByLine(bool down, bool extend, Atomic = Atomic::never);
    bool moveByParagraph(bool forward, bool extend, Atomic = Atomic::never);
    bool moveToBoundary(
        bool wholeStream, bool toEnd, bool extend, bool logical, Atomic = Atomic::never);
    // Whether something is at that point of the view. With `reportNested` a field there is selected
    // whole; a style that takes the event for itself leaves the selection as it is.
    bool moveToPoint(xqMeasurePoint point, bool extend, bool reportNested = false,
        std::optional<int> event = std::nullopt, Atomic = Atomic::never);
    xqTextNestedStream* dispatchEventAtPoint(int event, xqMeasurePoint point); // null for none
    void applyCaretMove(
        const xqTextPosnBase& focus, bool extend, Atomic, const xqTextStream* nested = nullptr);

    static ListCommand makeListCommand(
        StyleKind kind, ListFormat format, std::int32_t start, bool continuation, bool force)
    {
        return {{kind, format, start, continuation}, force};
    }
    static std::optional<ListSettings> getListState(const xqTextRange& range); // outside lists none
    // Whether it would change the list there. It takes over what that has and it doesn't name.
    bool isListCommandEffective(const xqTextRange& range, ListCommand& command) const;
    void applyListCommand(xqTextRange range, ListCommand command);
    static void setListContinuation(const xqTextRange& range, bool continuation);

protected:
    xqTextRange selection_;

private:
    template <class Change> void changeSelection(Change change);
    template <class Replace> void replaceSelection(bool keepSelected, Replace replace);
    template <class Move> bool moveFocus(bool extend, Atomic, Move move);
    xqTextDisplay* getDisplay() const;
    xqTextDisplay* getShownDisplay() const;
    xqMeasurePoint getScrollOffset(const xqGfxEnv* view) const;

    xqGfxEnv* caretEnvironment_ = nullptr;
    bool isActive_ = true;
    bool wasParagraphInserted_ = true;
};
