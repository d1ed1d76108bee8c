/*
 * Shows the link address of the selected text, and sets, replaces or removes it when the person
 * edits the field or uses the remove button.
 */
#include "forms/fields/textedit/commands/pages/link_page.h"

#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/tables/atoms.h"

PeluTextEditLinkPanel::PeluTextEditLinkPanel()
    : PeluTextEditPropertyPanel("PPTextLink"_atom, IDS_TEXTPANEL_LINK, 7205)
{
}

void PeluTextEditLinkPanel::update(PLTSInteractiveContext& context)
{
    const CAS::Text address = context.getLinkAddress();
    SetItemTextFromText(pageItem("hlnk"_id), address.handle());
    // An address can be entered only where there is a link already or some selected text to carry
    // one.
    UITCORE.setItemEnabled(
        pageItem("hlnk"_id), !address.isEmpty() || !context.getSelectedText().isEmpty());
    UITCORE.setItemEnabled(pageItem("rmhl"_id), !address.isEmpty());
}

void PeluTextEditLinkPanel::itemChanged(PLTSInteractiveContext& context, DialogItem item, ItemId id)
{
    const CAS::Text current = context.getLinkAddress();
    // Any item but the address field counts as a request to remove the link, the same as emptying
    // the field.
    const CAS::Text wanted = id == "hlnk"_id ? GetItemText(item) : CAS::Text{};
    if (wanted.units() == current.units())
        return;
    wanted.isEmpty() ? context.removeLink() : context.setLinkAddress(wanted);
    showChange();
}
