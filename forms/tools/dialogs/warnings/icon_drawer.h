#pragma once

#include "forms/host/dialogkit/icon_items.h"

// Draws a named image over the whole of a picture item, which may go before or after it. A name
// without an image changes nothing.
class CKWTIconDrawer : private CUITIconItem {
public:
    explicit CKWTIconDrawer(DialogItem item);

    void setPictureByName(const char* name, bool repaint); // one of the host's
    void setPluginPicture(const char* name, bool repaint);

private:
    void setPicture(HostImage image, bool repaint);
    void draw(DrawContext context) override;
};
