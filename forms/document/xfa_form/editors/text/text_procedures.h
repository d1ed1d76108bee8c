#pragma once

#include "forms/engine/text/model/range.h"
#include "forms/host/values/cab.h"
#include "pellumo/api/access.h"

class piTextWidget;

// Lets assistive technology read a text box while it is edited.
class piTextProcedures {
public:
    piTextProcedures(const piTextWidget& text, AccessibleObject field);
    ~piTextProcedures();
    piTextProcedures(const piTextProcedures&) = delete;

    void noteChange(const xqTextRange& range); // which has another text or look now
    void noteCaretMove() const;

private:
    struct Answers;

    // As it stands in the box: scripts may have made something else of what was typed.
    void tellText() const;

    const piTextWidget& text_;
    const AccessibleObject field_;
    CAS::Cab procedures_;
    xqTextRange changed_;
};
