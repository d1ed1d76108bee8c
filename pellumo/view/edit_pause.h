/*
 * Tells the host at construction that editing pauses for a document, and at destruction that it
 * goes on.
 */
#pragma once

#include "pellumo/api/edit_pauses.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/view.h"

namespace pellumo::view {

// As long as the document is saved or printed.
class EditPause {
public:
    explicit EditPause(ViewDoc document)
        : document_{document}
    {
        notify(hostNotifications(), editPauses, document_);
    }
    ~EditPause()
    {
        // An error that left a destructor would end the program.
        catchError([this] { notify(hostNotifications(), editGoesOn, document_); });
    }
    EditPause(const EditPause&) = delete;

private:
    ViewDoc document_;
};

}
