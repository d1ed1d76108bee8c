#pragma once

#include "pellumo/api/authoring.h"

// What the host's form-edit mode asks about widgets; pellumo/api/authoring.h tells the rules.
// Creates, moves, resizes, deletes and copies the widgets of fields, with records for the undo
// list.
class CWidgetAuthoringHandler {
public:
    CWidgetAuthoringHandler();
    CWidgetAuthoringHandler(const CWidgetAuthoringHandler&) = delete;
    CWidgetAuthoringHandler& operator=(const CWidgetAuthoringHandler&) = delete;

    // The host deletes the handler when it is done with it.
    void registerWithHost();

private:
    void getToolbarDescription(HostCab tools);
    void getAnnotTypes(HostCab subtypes);
    std::uint32_t getDocAuthoringFlags(ViewDoc view, Atom tool);
    std::uint32_t getAnnotAuthoringFlags(ViewDoc view, PDAnnot annotation, Atom tool);
    std::int32_t createAtPoint(
        Atom type, PageView pageView, const FixedPoint* point, PDAnnot* made);
    // A rectangle without an area is a click, at the top left corner of a widget of the usual size.
    std::int32_t createInRect(Atom type, PageView pageView, const FixedRect* rect, PDAnnot* made);
    bool moveAnnot(PDAnnot annotation, PageView pageView, const FixedRect* rect);
    bool resizeAnnot(PDAnnot annotation, PageView pageView, const FixedRect* rect);
    bool deleteAnnot(PDAnnot annotation, PageView pageView);
    bool canCopyAnnot(ViewDoc view, PDPage page, PDAnnot annotation);
    PDAnnotCopy copyAnnot(ViewDoc view, PDPage page, PDAnnot annotation);
    bool canPasteAnnot(ViewDoc view, PDPage page, const FixedPoint* centre, PDAnnotCopy copy);
    PDAnnot pasteAnnot(ViewDoc view, PDPage page, const FixedPoint* centre, PDAnnotCopy copy);
    void destroyAnnotCopy(PDAnnotCopy copy);
    void addContextMenuItems(ViewDoc view, PageView pageView, Menu menu);
    bool getMinimumAnnotSize(PDAnnot annotation, Fixed* width, Fixed* height);

    static void formHasChanged(ViewDoc view);
    void makeRoomForSymbol(PDAnnot barcode, PageView pageView);

    AuthoringHandlerRecord record_;
};
