/*
 * Gets, sets, copies, selects and removes the link at the selection of a rich text; in a plain one
 * these methods change nothing. The two that edit share one pattern inside runCommand: widen the
 * selection to whole links, then insert a stream in its place.
 */
#include "forms/fields/textedit/control/edit_control.h"
#include "forms/fields/textedit/editor/editor.h"
#include "forms/fields/textedit/services/pasteboard.h"
#include "forms/fields/textedit/text/link_style.h"
#include "forms/util/strings/engine_strings.h"

namespace {

xqTextRange withWholeLinks(xqTextRange range)
{
    range.expandToAtomic();
    return range;
}

}

CAS::Text PeluTextEditCtrl::getLinkAddress() const
{
    if (!isRich())
        return CAS::Text::own(nullptr);
    const xqStyleAnchor* link = FindAnchorForRange(editor_->getSelection());
    return link ? NewASTextFromXQString(link->getHref()) : CAS::Text{};
}

void PeluTextEditCtrl::setLinkAddress(const CAS::Text& address)
{
    if (!isRich())
        return;
    runCommand([&] {
        // Widening changes the selection, so its ends are taken first and put back last. The
        // indexes still fit, as the inserted stream is the copied text with the link put round it.
        std::uint32_t anchor = 0, focus = 0;
        getAnchorAndFocus(anchor, focus);
        editor_->select(withWholeLinks(editor_->getSelection()));
        xqTextStream linked;
        editor_->copySelectionToStream(linked);
        piStyleAnchor link{getDocument()};
        link.setHref(xqString{address.utf8()});
        link.setStyleSheet(editor_->getStream()->getStyleSheet());
        xqTextRange{&linked}.wrapInStyle(link);
        editor_->breakMerge = true;
        editor_->insertStream(linked);
        editor_->selectRange(anchor, focus);
    });
}

void PeluTextEditCtrl::selectLink()
{
    if (isRich())
        runCommand([&] { editor_->select(withWholeLinks(editor_->getSelection())); });
}

void PeluTextEditCtrl::copyLinkAddress()
{
    // Empty for a plain field as well as for no link; the pasteboard then keeps what it has.
    if (const CAS::Text address = getLinkAddress(); !address.isEmpty())
        WritePasteboardString(address, true);
}

void PeluTextEditCtrl::removeLink()
{
    if (!isRich())
        return;
    runCommand([&] {
        const xqStyleAnchor* link = FindAnchorForRange(editor_->getSelection());
        if (!link)
            return;
        // The link's own text, not the selection's, so a caret inside the link is enough. It is
        // read before insertStream replaces the linked text.
        const xqTextStream plain{link->getPlainText()};
        editor_->select(withWholeLinks(editor_->getSelection()));
        editor_->breakMerge = true;
        editor_->insertStream(plain);
    });
}
