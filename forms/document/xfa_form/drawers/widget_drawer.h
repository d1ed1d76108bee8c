#pragma once

#include "forms/engine/base/geometry.h"
#include "pellumo/api/pelu_view.h"

class XFAClientEditor;
class piXFADisplay;
class xqWidget;

// Draws a page as it is while somebody works on it: buttons may look pressed or touched, and what
// the field with the focus shows comes from its editor.
class piTOQWidgetDrawer {
public:
    explicit piTOQWidgetDrawer(piXFADisplay& display)
        : display_(display)
    {
    }

    // In place of the page's content, on the port that the screen driver has.
    void drawPage(std::size_t page, const xqMeasureRect& update);
    // On the page view, over everything else: what is edited, and marks that belong to no page.
    void drawWidgets(PageView pageView, const DeviceRect& update);

private:
    void drawLiveParts(PageView pageView, const DeviceRect& update, XFAClientEditor& editor);
    void drawScrollBars(PageView pageView, const XFAClientEditor& editor);
    void drawSpellingMarks(PageView pageView, const XFAClientEditor& editor);
    void drawCaret(PageView pageView, const DeviceRect& update);
    void drawFocusFrame(PageView pageView, const XFAClientEditor& editor);
    void drawPressedHighlight(PageView pageView, const XFAClientEditor& editor);
    void drawRolloverBorder(PageView pageView);

    piXFADisplay& display_;
};
