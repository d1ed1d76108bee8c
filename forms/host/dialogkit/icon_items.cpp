#include "forms/host/dialogkit/icon_items.h"

#include "forms/host/dialogkit/toolkit_items.h"
#include "forms/host/resources/resource_images.h"
#include "forms/host/tables/host_callback.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

CUITIconItem& iconItemOf(ItemEvent event)
{
    return *static_cast<CUITIconItem*>(UITCORE.getEventClientData(event));
}

void drawIconItem(ItemEvent event)
{
    if (const DrawContext context = UITCORE.getEventPort(event))
        StopErrors([&] { iconItemOf(event).draw(context); });
}

}

CUITIconItem::~CUITIconItem()
{
    detach();
}

void CUITIconItem::detach()
{
    UITCORE.removeItemHandler(picture, std::exchange(drawHandler_, 0));
    UITCORE.removeItemHandler(picture, std::exchange(goingHandler_, 0));
    picture = nullptr;
}

void CUITIconItem::init(DialogItem item, HostImage image, bool animated)
{
    detach();
    icon = image;
    picture = CUITPictureStatic{item};
    if (!picture)
        return;
    rectangle = UITCORE.getItemBounds(picture).widened();
    const double scale = PeluViewUserInterface.getScaleFactor();
    UITCORE.setPictureFormat(picture, animated ? 1 : 4,
        static_cast<std::int32_t>((rectangle.right - rectangle.left) * scale),
        static_cast<std::int32_t>((rectangle.bottom - rectangle.top) * scale), animated ? 24 : 32);
    UITCORE.setPictureImage(picture, animated ? nullptr : icon);
    UITCORE.invalidateItem(picture);
    if (animated)
        drawHandler_ = UITCORE.setDrawProc(picture, hostCallback<drawIconItem>(), this);
    constexpr auto forget = [](ItemEvent event) { iconItemOf(event).detach(); };
    goingHandler_
        = UITCORE.addItemHandler(picture, ItemEventKind::itemGoing, hostCallback<forget>(), this);
}

void CUITIconItem::draw(DrawContext context)
{
    if (icon)
        tryHost([&] { PeluViewUserInterface.drawImage(icon, rectangle, context, 1); });
}

void CKWTCustomIcon::draw(DrawContext context)
{
    if (!imageName && source == Source::host)
        imageName = "C_Info_Xl_N.png";
    if (!image_ && source == Source::host)
        image_ = PeluViewUserInterface.getIconByName(imageName);
    else if (!image_ && source == Source::bundle)
        image_ = GetResourceImage(imageName);
    if (!image_)
        return;
    const DrawContext limited
        = PeluViewUserInterface.beginRectDraw(context, UITCORE.getItemBounds(item()).widened());
    PeluViewUserInterface.drawIcon(limited, image_);
    PeluViewUserInterface.endRectDraw(context, limited);
}
