/*
 * Sums up the open modal dialog in one note: tellNotice joins the words of its shown, childless
 * controls, and passes them on with direction marks escaped.
 */
#include "pellumo/app/notices.h"

#include "pellumo/api/direction_marks.h"
#include "pellumo/ui/controls/window.h"
#include "pellumo/ui/dialogs.h"

namespace pellumo {

void tellNotice()
{
    const WindowRecord* dialog = ui::modalWindow();
    if (!dialog || !dialog->root)
        return;
    std::string text;
    // A lone button leaves nothing to choose, so the first one is let pass; the second makes this
    // a dialog that asks.
    int buttons = 0;
    const bool asks = dialog->root->find([&](ui::Control& control) {
        if (!control.isShown() || !control.children.empty())
            return false;
        if (control.kind == "static_text")
            text += (text.empty() ? "" : " ") + ui::narrow(control.shownLabel());
        else if (control.kind == "button")
            return ++buttons > 1;
        return control.kind != "static_text" && control.kind != "picture" && control.kind != "gap";
    });
    if (!asks && !text.empty())
        ui::showNote(escapeDirectionMarks(text));
}

}
