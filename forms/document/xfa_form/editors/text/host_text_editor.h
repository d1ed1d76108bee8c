#pragma once

#include "forms/engine/widgets/editing/widget_editor.h"
#include "forms/fields/textedit/editor/text_attributes.h"
#include "forms/fields/textedit/editor/text_spelling.h"
#include "forms/fields/textedit/editor/undo_recorder.h"

class piTextWidget;

// The editor of a text box whose changes are on the document's undo list, and whose misspelled
// words are marked, as long as it edits.
class piWidgetTextEditor final : public xqWidgetTextEditor {
public:
    explicit piWidgetTextEditor(piTextWidget& widget);
    ~piWidgetTextEditor() override;

    // Whether any change remains that was not undone.
    bool hasChanges() const override { return changeCount_ != 0 || suggestion_; }
    // What goes past the listeners, but can be undone.
    void changeRecorded(std::uint8_t kind, const std::function<void()>& change);
    std::vector<TextEditUndoStep> getPlainSteps() const;
    void takePlainSteps(std::vector<TextEditUndoStep> steps); // of an edit that goes on in this one
    // Puts a text behind all others, selected. It becomes part of what is typed, and a step of its
    // own for undo, once the selection moves; whatever would take its place removes it first. One
    // that doesn't fit stays out.
    void suggest(const xqString& rest);
    bool dropSuggestion(); // false when there is none
    xqString getSuggestion() const;

    void insertText(const xqString& text, bool keepSelected = false) override;
    void insertStream(const xqTextStream& stream, bool keepSelected = false) override;
    void insertParagraph() override;
    void deleteSelection() override;
    void updateCaret() override;

    TextSpelling* getSpelling() const { return spelling_.get(); } // null while it edits nothing

    void onAttach() override;
    void onDetach() override;
    void onChangeProposed(xqWidgetTextChange& change) override;
    void onChangeAccepted(xqWidgetTextChange& change) override;
    void onChangeCommitted(bool isCaretUntouched) override;
    void onChangeFailed(bool reverts) override;
    void onChangeApplied(xqWidgetTextChange& change) override;

private:
    void applyUndoRecord(TextEditUndoStep& step, bool isUndo);
    void swapText(TextEditUndoStep& step);
    void tellReader(std::uint32_t start);

    std::unique_ptr<TextEditUndoRecorder> undo_; // null while it edits nothing
    std::unique_ptr<TextSpelling> spelling_; // likewise
    std::unique_ptr<TextEditUndoStep> step_; // of the change that is being made
    std::pair<std::size_t, std::size_t> selectedBefore_; // it
    std::unique_ptr<TextEditUndoStep> suggestion_; // held back until that is taken
    std::int32_t changeCount_ = 0; // of undo records
};

// Changes of attributes have the numbers of the attributes, without the one that means a text there
// and the next.
TextChangeKind KindOfTextAttribute(TextAttributeId id);
// As the viewer's own editor describes it. Of a change of attributes only the range.
EditChangeRecord DescribeWidgetTextChange(const xqWidgetTextChange& change);
