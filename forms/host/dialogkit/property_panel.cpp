/*
 * Presents a property tab to its container as a record of functions that find their object through
 * the record's client field. The container asks for the page dialog, and createPageDialog builds,
 * prepares and measures it. The measured size is stored for getSize, which answers 0 by 0 until
 * then. The free functions at the end reach an item of a tab by container, page and item code,
 * without a pointer to the tab object.
 */
#include "forms/host/dialogkit/property_panel.h"

#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/resource_context.h"
#include "forms/host/resources/ui_form_strings.h"
#include "forms/host/tables/host_callback.h"

namespace {

constexpr std::int32_t panelStyle = 2;

CKWTPropertyPanel* pageOf(PropertyPageRecord* record)
{
    return static_cast<CKWTPropertyPanel*>(record->client);
}

Dialog createPage(PropertyPageRecord* record)
{
    return record->client ? pageOf(record)->createPageDialog() : nullptr;
}

// The record is a member of the page, so it goes together with the object and can't be used
// afterwards.
void deletePage(PropertyPageRecord* record)
{
    delete pageOf(record);
}

Atom getPageId(PropertyPageRecord* record)
{
    return record->client ? pageOf(record)->panelId : Atom::none;
}

void notifyPage(PropertyPageRecord* record, DialogItem item, Notifier notifier, ItemId id)
{
    if (record->client)
        pageOf(record)->onItemNotify(item, notifier, id);
}

}

CKWTPropertyPanel::CKWTPropertyPanel(
    Atom panelId, std::int32_t titleStringId, std::uint32_t dialogId)
    : panelId(panelId)
    , titleStringId_(titleStringId)
    , dialogId_(dialogId)
{
    constexpr auto getTitle = [](PropertyPageRecord* record) -> HostText {
        if (!record->client)
            return nullptr;
        char bytes[128];
        LoadUIStringBytes(pageOf(record)->titleStringId_, bytes, sizeof bytes);
        // The caller gets the bare handle, which release takes out of the temporary Text before
        // that is destroyed.
        return CAS::Text::fromBytes(bytes, CAS::TextFormat::userInterface).release();
    };
    constexpr auto getSize
        = [](PropertyPageRecord* record, std::uint32_t* width, std::uint32_t* height) {
              if (!record->client)
                  return;
              *width = pageOf(record)->width_;
              *height = pageOf(record)->height_;
          };
    panelRecord_ = {.client = this,
        .createPage = hostCallback<createPage>(),
        .deletePage = hostCallback<deletePage>(),
        .getPageId = hostCallback<getPageId>(),
        .getTitle = hostCallback<getTitle>(),
        .getSize = hostCallback<getSize>(),
        .onItemNotify = hostCallback<notifyPage>()};
}

Dialog CKWTPropertyPanel::createDialog()
{
    const StKWTResourceContext resources;
    return CreateUnboundDialog(dialogId_, 0);
}

Dialog CKWTPropertyPanel::createPageDialog()
{
    const StKWTResourceContext resources;
    Dialog page = CreateUnboundDialog(dialogId_, panelStyle);
    // Runs before the measuring, so that changes to the page's size count in what getSize reports.
    preparePageDialog(page);
    const KWTRect bounds = UITCORE.getDialogBounds(page);
    width_ = static_cast<std::uint32_t>(bounds.right - bounds.left);
    height_ = static_cast<std::uint32_t>(bounds.bottom - bounds.top);
    return page;
}

PanelItemRef NewPanelItemRef(PropertyContainer panel, Atom pageId, ItemId itemCode)
{
    // The fields stand in another order than the parameters: the item code comes first.
    return {itemCode, panel, pageId};
}

ItemId GetPanelItemCode(const PanelItemRef& reference)
{
    return reference.itemCode;
}

void SetPanelItemText(const PanelItemRef& reference, HostText text)
{
    // The item is looked up at each call, so a reference holds no item handle that could go stale.
    SetItemTextFromText(
        PeluViewUserInterface.getPanelItem(reference.panel, reference.pageId, reference.itemCode),
        text);
}
