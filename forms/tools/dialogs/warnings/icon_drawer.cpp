#include "forms/tools/dialogs/warnings/icon_drawer.h"

#include "forms/host/resources/resource_images.h"
#include "pellumo/api/pelu_view_user_interface.h"

CKWTIconDrawer::CKWTIconDrawer(DialogItem item)
{
    init(item, nullptr, true);
    // Both edges belong to this picture.
    const double scale = PeluViewUserInterface.getScaleFactor();
    UITCORE.setPictureFormat(picture, 1,
        static_cast<std::int32_t>((rectangle.right - rectangle.left + 1) * scale),
        static_cast<std::int32_t>((rectangle.bottom - rectangle.top + 1) * scale), 24);
}

void CKWTIconDrawer::setPictureByName(const char* name, bool repaint)
{
    setPicture(PeluViewUserInterface.getIconByName(name), repaint);
}

void CKWTIconDrawer::setPluginPicture(const char* name, bool repaint)
{
    setPicture(GetResourceImage(name), repaint);
}

void CKWTIconDrawer::setPicture(HostImage image, bool repaint)
{
    if (!image || image == icon)
        return;
    icon = image;
    if (repaint)
        UITCORE.invalidateItem(picture);
}

void CKWTIconDrawer::draw(DrawContext context)
{
    if (icon)
        PeluViewUserInterface.drawImage(icon, UITCORE.getItemBounds(picture).widened(), context, 0);
}
