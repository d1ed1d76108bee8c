#pragma once

#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/undo/field_edit_undo.h"

// While one lives, the plug-in writes the fields of a document itself, as when it shows an XFA form
// by them. That isn't a person who fills the form in: no script or listener hears of the values,
// nothing is calculated, no XFA form takes them over, there is nothing to undo, and the document
// doesn't count as changed.
class FormWriting {
public:
    explicit FormWriting(PDDoc document) // null is none
        : document_(document)
        , flags_(document)
        , outer_(innermost_)
    {
        innermost_ = this;
    }
    ~FormWriting() { innermost_ = outer_; }
    FormWriting(const FormWriting&) = delete;
    FormWriting& operator=(const FormWriting&) = delete;

    static bool isUnderWay(PDDoc document)
    {
        const FormWriting* writing = innermost_;
        while (writing && writing->document_ != document)
            writing = writing->outer_;
        return writing;
    }

private:
    PDDoc document_;
    DocFlagsGuard flags_;
    FieldDeletionMark nothingToUndo_;
    const FormWriting* outer_;
    static inline const FormWriting* innermost_ = nullptr;
};
