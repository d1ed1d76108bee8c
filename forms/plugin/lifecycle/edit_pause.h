#pragma once

#include "pellumo/api/types.h"

// While a document is saved or printed, nothing in it is being edited. The focus, the text of the
// edit and its caret come back afterwards, unless scripts have led the person elsewhere meanwhile.
class EditPause {
public:
    explicit EditPause(ViewDoc view);
    ~EditPause();
    EditPause(const EditPause&) = delete;

private:
    ViewDoc view_;
};

void ListenToEditPauses();
