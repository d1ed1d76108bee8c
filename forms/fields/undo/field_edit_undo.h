#pragma once

#include "forms/fields/undo/value_steps.h"
#include "pellumo/api/types.h"

#include <functional>
#include <memory>
#include <span>

class CPDField;
class CWidget;
class FormString;

// Edits of fields and widgets in the host's undo list.

enum class FieldEdit {
    propertyChange = 0,
    resize = 1,
    move = 2,
    valueChange = 3,
    deletion = 4,
    creation = 5,
};

// Keeps the state before an edit for the document's undo list. To be called before the change, and
// after a creation. The title has the new name when there is one; a null view is looked for. False
// when it wasn't recorded: an undo is running, a FieldDeletionMark is set, or the field is signed.
bool RecordFieldEdit(FieldEdit edit, CWidget* widget, const FormString& newName, ViewDoc view);

// The same for an edit that may come to nothing: without registerWithHost it is forgotten.
class FieldEditUndo {
public:
    FieldEditUndo(FieldEdit edit, CWidget* widget, ViewDoc view);
    ~FieldEditUndo();
    void registerWithHost();

    class Record;

private:
    std::unique_ptr<Record> record_;
    ValueStep step_;
};

// Whoever drops an edit has entered nothing: what the scripts of its keystrokes have made of other
// fields goes with it.
void TakeBackKeystrokes(CPDField& field, ViewDoc view);

// What has changed without an edit, as a step of its own.
void RecordValueChanges(std::shared_ptr<FormerValues> values, ViewDoc view);

// For what scripts have changed as the focus came to that field or left it. An undo moves the
// focus, too: while one runs, what was lost by that is given back, but for the field's own value,
// unless the undo has just made that. False when none runs.
bool TakeBackForUndo(FormerValues& values, CosObj field, ViewDoc view);

// What the latest step has kept of other fields, when it is an edit of that field; null otherwise.
std::shared_ptr<FormerValues> FindLatestEditValues(CPDField& field);

// While one lives a field is being deleted, and the widgets that go leave nothing to undo.
class FieldDeletionMark {
public:
    FieldDeletionMark() { ++count_; }
    ~FieldDeletionMark() { --count_; }
    FieldDeletionMark(const FieldDeletionMark&) = delete;
    FieldDeletionMark& operator=(const FieldDeletionMark&) = delete;

    static bool isSet() { return count_ > 0; }

private:
    static int count_;
};

// Whether undo or redo is giving a field a state that it has had. Its scripts have no say in that.
bool IsRestoringField();

// All that is recorded between on and off is one step. Groups nest.
void SetUndoGrouping(ViewDoc view, bool on);

// The same for a scope; without a view it does nothing.
class UndoGroup {
public:
    explicit UndoGroup(ViewDoc view);
    ~UndoGroup();
    UndoGroup(const UndoGroup&) = delete;
    UndoGroup& operator=(const UndoGroup&) = delete;

private:
    ViewDoc view_;
};

// Edits each widget that has a field, as one step of the undo list. A host error ends it, and is
// raised again when the step is closed.
using WidgetEdit = std::function<void(PDAnnot annotation, CPDField& field, CWidget& widget)>;
void RunWidgetEdits(
    ViewDoc view, std::span<const PDAnnot> widgets, const WidgetEdit& edit, bool withUndo = true);
