/*
 * Turns each change of an edited text into a step that the host's undo list can undo and redo.
 * beginStep() captures the text before the change, endStep() narrows that to what changed, and
 * commitStep() merges the step into the latest one or gives it to the host. From then on the host
 * owns the step and frees it through the handler, while the recorder keeps plain pointers to it.
 * Steps can outlive the recorder, so its destructor detaches them.
 */
#include "forms/fields/textedit/editor/undo_recorder.h"

#include "forms/engine/text/edit/editor.h"
#include "forms/engine/widgets/editing/text_change.h"
#include "forms/fields/textedit/editor/text_spelling.h"
#include "forms/fields/textedit/text/characters.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/undo.h"

namespace {

// The code of the title for undoing such an edit; the next code is that for redoing it.
std::uint32_t undoTitleCodeOf(std::uint8_t kind)
{
    // Tested before the cast, as this kind is no attribute.
    if (kind == EditChangeRecord::textChange)
        return 1;
    switch (static_cast<TextAttributeId>(kind)) {
    case TextAttributeId::color:
        return 3;
    case TextAttributeId::alignment:
        return 7;
    case TextAttributeId::size:
        return 9;
    case TextAttributeId::typeface:
        return 11;
    default:
        return 5;
    }
}

std::uint32_t countCharsIn(const xqTextEditor& editor)
{
    // The character index of the text's end is the number of its characters.
    return static_cast<std::uint32_t>(CharIndexOf(xqTextPosnBase(editor.getStream(), textEnd)));
}

bool sameStyle(const CAgg& span, const CAgg& next)
{
    for (const Atom key : {"alignment"_atom, "fontFamily"_atom, "fontStyle"_atom, "fontWeight"_atom,
             "textColor"_atom, "textSize"_atom, "strikethrough"_atom, "underline"_atom}) {
        // Only keys that the earlier span has are compared, so two plain texts, whose spans are
        // empty, match.
        if (const CAgg* value = span.find(key);
            value && (!next.find(key) || *next.find(key) != *value))
            return false;
    }
    return true;
}

}

bool TextEditUndoStep::canMerge(const TextEditUndoStep& next) const
{
    // The next step must insert right behind this one and replace nothing. After "a" at 0 newEnd
    // is 1, so an insertion at 1 to 1 may merge, but a deletion of 0 to 1 may not.
    return !patches.empty() && endsInWord && next.endsInWord && next.start == newEnd
        && next.end == newEnd && sameStyle(style, next.style);
}

void TextEditUndoStep::append(TextEditUndoStep&& next)
{
    // Start, end and the replaced text stay those of the first step, so one undo takes back the
    // whole word.
    newEnd = next.newEnd;
    if (!patches.back().covers(next.patches.front()))
        patches.push_back(std::move(next.patches.front()));
}

void TextEditUndoStep::swapWith(xqTextStream& text, TextSpelling& spelling)
{
    if (patches.empty()) {
        // Captured before the text is replaced. From then on the step has a patch and takes the
        // other path, which can also redo.
        patches.emplace_back(text);
        xqTextRange range = CharRange(&text, start, newEnd);
        spelling.forget(range);
        range.replaceText(replaced);
        patches.front().narrow(text);
        return spelling.check(range, false);
    }
    // Patches A and B are undone as B, A and stay in that order; the next call reverses them again
    // and redoes A, B.
    std::ranges::reverse(patches);
    for (xqTextPatch& patch : patches) {
        const xqTextRange span = patch.getSpan(text);
        spelling.forget(span);
        patch.swapWith(text);
        spelling.check(span, false);
    }
}

struct TextEditUndoRecorder::Handler {
    static TextEditUndoStep& stepOf(UndoRecord record)
    {
        return *static_cast<TextEditUndoStep*>(PeluView.getUndoData(record));
    }

    template <bool isUndo> static bool apply(UndoRecord record)
    {
        // With the recorder gone or its group closed the text is left alone, yet the host is told
        // that all went well.
        if (TextEditUndoStep& step = stepOf(record); step.recorder && step.recorder->isGroupOpen_) {
            step.isUndone = isUndo;
            step.recorder->apply_(step, isUndo);
        }
        return true;
    }

    template <bool isUndo> static void getTitle(UndoRecord record, HostText title)
    {
        // Redoing adds one to the code: a color change is undone under 3 and redone under 4.
        PeluViewUserInterface.setUndoTitle(title, undoTitleCodeOf(stepOf(record).kind) + !isUndo);
    }

    static void free(UndoRecord record)
    {
        // Takes back the ownership that commitStep() released. The pointer also leaves the
        // recorder's list, or that would dangle.
        const std::unique_ptr<TextEditUndoStep> step{&stepOf(record)};
        if (step->recorder)
            std::erase(step->recorder->steps_, step.get());
    }

    static const UndoHandler* get()
    {
        static const UndoHandler handler{.type = textEditUndoType,
            .undo = hostCallback<apply<true>>(),
            .redo = hostCallback<apply<false>>(),
            .getUndoTitle = hostCallback<getTitle<true>>(),
            .getRedoTitle = hostCallback<getTitle<false>>(),
            .free = hostCallback<free>()};
        return &handler;
    }
};

TextEditUndoRecorder::TextEditUndoRecorder(ViewDoc view, const xqTextEditor& editor, Apply apply)
    : view_(view)
    , editor_(editor)
    , apply_(std::move(apply))
{
    PeluViewUserInterface.beginUndoGroup(view_);
}

TextEditUndoRecorder::~TextEditUndoRecorder()
{
    // An error of the host must not leave a destructor, and the steps below have to be detached in
    // any case.
    tryHost([&] { closeGroup(); });
    for (TextEditUndoStep* step : steps_) {
        step->recorder = nullptr;
        step->patches.clear(); // their attributes are the edit's
    }
}

void TextEditUndoRecorder::closeGroup()
{
    // The flag falls before the host is called, so a second call does nothing.
    if (std::exchange(isGroupOpen_, false))
        PeluViewUserInterface.endUndoGroup(view_, true);
}

std::unique_ptr<TextEditUndoStep> TextEditUndoRecorder::beginStep(
    const EditChangeRecord& change) const
{
    // Count and replaced text are read from the text as it still is, so this has to run before the
    // change.
    auto step = std::make_unique<TextEditUndoStep>(TextEditUndoStep{.kind = change.kind,
        .start = change.start,
        .end = change.end,
        .countBefore = countCharsIn(editor_),
        .replaced = CharRange(editor_.getStream(), change.start, change.end).getText()});
    step->patches.emplace_back(*editor_.getStream());

    CAgg spans = change.richChange;
    const CAS::Text text = CAS::Text::fromTextHandle(change.change.handle());
    // Text that ends in a blank or a line break closes the word: "ab" can be continued, "ab "
    // can't. Text of several spans has no single style to compare.
    step->endsInWord = change.kind == EditChangeRecord::textChange && !text.isEmpty()
        && std::u16string_view{u"\n\r "}.find(text.units().back()) == std::u16string_view::npos
        && spans.asArray().size() <= 1;
    if (step->endsInWord && !spans.asArray().empty())
        step->style = std::move(spans.asArray().front());
    return step;
}

bool TextEditUndoRecorder::endStep(TextEditUndoStep& step) const
{
    // Signed, as the text may shrink. Replacing 2 to 5 of ten characters by one leaves eight:
    // growth is -2 and newEnd is 3.
    const std::int64_t growth = std::int64_t{countCharsIn(editor_)} - step.countBefore;
    step.newEnd = static_cast<std::uint32_t>(std::max<std::int64_t>(step.start, step.end + growth));
    return step.patches.front().narrow(*editor_.getStream());
}

bool TextEditUndoRecorder::commitStep(std::unique_ptr<TextEditUndoStep> step, bool merge)
{
    if (!isGroupOpen_)
        return true;
    // Other editors have records of this type too.
    if (const UndoRecord top = merge ? PeluView.getTopUndo(view_, textEditUndoType) : nullptr) {
        // Found by address among this recorder's steps, so a record of another editor on top is
        // never merged into.
        const auto own = std::ranges::find(steps_, PeluView.getUndoData(top));
        if (own != steps_.end() && (*own)->canMerge(*step)) {
            (*own)->append(std::move(*step));
            return false;
        }
    }
    // The step is linked and listed before release() gives it to the host, whose callbacks rely on
    // both.
    step->recorder = this;
    steps_.push_back(step.get());
    PeluView.addUndo(view_, Handler::get(), step.release());
    return true;
}

std::vector<TextEditUndoStep> TextEditUndoRecorder::getPlainSteps() const
{
    std::vector<TextEditUndoStep> steps;
    for (const TextEditUndoStep* const step : steps_)
        if (!step->isUndone)
            steps.push_back({.kind = step->kind,
                .start = step->start,
                .end = step->end,
                .newEnd = step->newEnd,
                .replaced = step->replaced});
    return steps;
}
