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
    bool hasChanges() const override { return changeCount_ != 0; }
    // What goes past the listeners, but can be undone.
    void changeRecorded(std::uint8_t kind, const std::function<void()>& change);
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

    std::unique_ptr<TextEditUndoRecorder> undo_; // null while it edits nothing
    std::unique_ptr<TextSpelling> spelling_; // likewise
    std::unique_ptr<TextEditUndoStep> step_; // of the change that is being made
    std::pair<std::size_t, std::size_t> selectedBefore_; // it
    std::int32_t changeCount_ = 0; // of undo records
};

// Changes of attributes have the numbers of the attributes, without the one that means a text there
// and the next.
TextChangeKind KindOfTextAttribute(TextAttributeId id);
// As the viewer's own editor describes it. Of a change of attributes only the range.
EditChangeRecord DescribeWidgetTextChange(const xqWidgetTextChange& change);
