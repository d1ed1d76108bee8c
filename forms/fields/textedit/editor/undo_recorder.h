#pragma once

#include "forms/engine/text/edit/patch.h"
#include "forms/fields/textedit/edit_client.h"

#include <functional>
#include <vector>

class TextEditUndoRecorder;
class TextSpelling;
class xqTextEditor;

inline constexpr char textEditUndoType[] = "PeluTextEdit_Undo";

// One change of an edited text, or a word that was typed. It keeps the engine's own items, as spans
// know neither links nor lists.
struct TextEditUndoStep {
    TextEditUndoRecorder* recorder = nullptr; // null once that is gone: the step does nothing then
    std::uint8_t kind = 0; // as in the change
    std::uint32_t start = 0;
    std::uint32_t end = 0; // of the range before the change
    std::uint32_t newEnd = 0; // and after it
    std::uint32_t countBefore = 0; // of all characters
    xqString replaced; // the plain text that stood in that range
    // The last one is put back first. In an edit that goes on after a pause there are none before
    // the step is undone.
    std::vector<xqTextPatch> patches;
    bool isUndone = false;

    bool endsInWord = false; // it inserted text of one style, which typing may go on with
    CAgg style; // the span of that text; empty in plain text

    bool canMerge(const TextEditUndoStep& next) const;
    void append(TextEditUndoStep&& next);
    // The text becomes what the step holds, and the step holds what the text was.
    void swapWith(xqTextStream& text, TextSpelling& spelling);
};

// Puts the changes of one editor on the undo list of its document, where they stay until the edit
// ends.
class TextEditUndoRecorder {
public:
    // Makes a step undone, or done again.
    using Apply = std::function<void(TextEditUndoStep& step, bool isUndo)>;
    TextEditUndoRecorder(ViewDoc view, const xqTextEditor& editor, Apply apply);
    TextEditUndoRecorder(const TextEditUndoRecorder&) = delete;
    ~TextEditUndoRecorder();

    void closeGroup();
    void forgetGroup() { isGroupOpen_ = false; }

    // Before and after the change. The second is false when the text is as it was.
    std::unique_ptr<TextEditUndoStep> beginStep(const EditChangeRecord& change) const;
    bool endStep(TextEditUndoStep& step) const;
    // True when it is a record of its own, and not merged into the one before.
    bool commitStep(std::unique_ptr<TextEditUndoStep> step, bool merge);
    // What can be undone, the latest last, for another edit of the same plain text.
    std::vector<TextEditUndoStep> getPlainSteps() const;

private:
    struct Handler;

    ViewDoc view_;
    const xqTextEditor& editor_;
    const Apply apply_;
    bool isGroupOpen_ = true;
    std::vector<TextEditUndoStep*> steps_; // that the host holds, the latest last
};
