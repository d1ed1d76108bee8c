#pragma once

#include "pellumo/api/types.h"

// While a document is saved, printed or sent, nothing in it is being edited, and its fields have
// what was typed. Afterwards the person goes on where he was, with his own text and without a word
// to scripts, unless these have led him elsewhere meanwhile.
class EditPause {
public:
    explicit EditPause(ViewDoc view); // null is for a document that nobody sees
    ~EditPause();
    EditPause(const EditPause&) = delete;

    static bool isOn(ViewDoc view);

private:
    ViewDoc view_;
};

void ListenToEditPauses();
