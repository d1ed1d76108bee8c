#pragma once

#include "forms/tools/authoring/editmode/authoring_handler.h"

// Creates, moves, resizes, deletes and copies the widgets of fields, with records for the undo
// list.
class CWidgetAuthoringHandler : public CAVAuthoringHandler {
public:
    void getToolbarDescription(HostCab tools) override;
    void getAnnotTypes(HostCab subtypes) override;
    std::uint32_t getDocAuthoringFlags(ViewDoc view, Atom tool) override;
    std::uint32_t getAnnotAuthoringFlags(ViewDoc view, PDAnnot annotation, Atom tool) override;
    std::int32_t createAtPoint(
        Atom type, PageView pageView, const FixedPoint* point, PDAnnot* made) override;
    // A rectangle without an area is a click, at the top left corner of a widget of the usual size.
    std::int32_t createInRect(
        Atom type, PageView pageView, const FixedRect* rect, PDAnnot* made) override;
    bool moveAnnot(PDAnnot annotation, PageView pageView, const FixedRect* rect) override;
    bool resizeAnnot(PDAnnot annotation, PageView pageView, const FixedRect* rect) override;
    bool deleteAnnot(PDAnnot annotation, PageView pageView) override;
    bool canCopyAnnot(ViewDoc view, PDPage page, PDAnnot annotation) override;
    PDAnnotCopy copyAnnot(ViewDoc view, PDPage page, PDAnnot annotation) override;
    bool canPasteAnnot(
        ViewDoc view, PDPage page, const FixedPoint* centre, PDAnnotCopy copy) override;
    PDAnnot pasteAnnot(
        ViewDoc view, PDPage page, const FixedPoint* centre, PDAnnotCopy copy) override;
    void destroyAnnotCopy(PDAnnotCopy copy) override;
    void addContextMenuItems(ViewDoc view, PageView pageView, Menu menu) override;
    bool getMinimumAnnotSize(PDAnnot annotation, Fixed* width, Fixed* height) override;

private:
    static void formHasChanged(ViewDoc view);
    void makeRoomForSymbol(PDAnnot barcode, PageView pageView);
};
