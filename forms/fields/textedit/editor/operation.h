#pragma once

#include "forms/fields/textedit/editor/editor.h"
#include "forms/fields/textedit/text/text_handler.h"

// What the editor's own files share.

// What a change does to the text, with the members that its code uses.
struct PeluTextEditor::Operation {
    enum Code { insertText, insertStream, insertParagraph, applyList, deleteRange, restyleRange };

    Code code;
    xqString text;
    xqTextStream* stream = nullptr; // a copy, which may be cut
    ListCommand list;
    xqTextRange range;
    Restyle restyle;
};

// While it lives, the text may outgrow a box that doesn't scroll.
class PeluTextEditor::TemporaryScroll {
public:
    explicit TemporaryScroll(PeluTextHandler& handler)
        : handler_(handler.isScrollable() ? nullptr : &handler)
    {
        if (handler_)
            handler_->enterTemporaryScroll();
    }
    TemporaryScroll(const TemporaryScroll&) = delete;
    ~TemporaryScroll() noexcept(false)
    {
        if (handler_)
            handler_->leaveTemporaryScroll();
    }

private:
    PeluTextHandler* handler_;
};
