#pragma once

#include "pellumo/api/pelu_view_user_interface.h"

// Form-edit mode. The host follows the pointer and keeps the selection; a handler is asked what may
// be done, and does it at the end of a gesture. Points and rectangles are in the space of the page
// view's current page.

struct AuthoringHandlerRecord {
    using Self = AuthoringHandlerRecord*;

    std::uint64_t size = sizeof(AuthoringHandlerRecord);
    void* clientData = nullptr;
    void (*getToolbarDescription)(Self, HostCab tools) = nullptr;
    // 0 keeps the tool from the document, and the gestures from the annotation.
    std::uint32_t (*getDocAuthoringFlags)(Self, ViewDoc, Atom tool) = nullptr;
    void (*getAnnotTypes)(Self, HostCab subtypes) = nullptr;
    std::uint32_t (*getAnnotAuthoringFlags)(Self, ViewDoc, PDAnnot, Atom tool) = nullptr;
    std::int32_t (*createAtPoint)(Self, Atom tool, PageView, const FixedPoint*, PDAnnot* made)
        = nullptr;
    std::int32_t (*createInRect)(Self, Atom tool, PageView, const FixedRect*, PDAnnot* made)
        = nullptr;
    bool (*moveAnnot)(Self, PDAnnot, PageView, const FixedRect*) = nullptr;
    bool (*resizeAnnot)(Self, PDAnnot, PageView, const FixedRect*) = nullptr;
    bool (*deleteAnnot)(Self, PDAnnot, PageView) = nullptr;
    bool (*canCopyAnnot)(Self, ViewDoc, PDPage, PDAnnot) = nullptr; // the page may be null
    PDAnnotCopy (*copyAnnot)(Self, ViewDoc, PDPage, PDAnnot) = nullptr;
    // Without a centre the annotation keeps its place.
    bool (*canPasteAnnot)(Self, ViewDoc, PDPage, const FixedPoint* centre, PDAnnotCopy) = nullptr;
    PDAnnot (*pasteAnnot)(Self, ViewDoc, PDPage, const FixedPoint* centre, PDAnnotCopy) = nullptr;
    void (*destroyAnnotCopy)(Self, PDAnnotCopy) = nullptr;
    void (*destroy)(Self) = nullptr; // before the plug-in unloads
    void (*addContextMenuItems)(Self, ViewDoc, PageView, Menu) = nullptr;
    // This host asks none of these.
    bool (*callbacks16To18[3])(Self) = {};
    void* (*callback19)(Self) = nullptr;
    bool (*getMinimumAnnotSize)(Self, PDAnnot, Fixed* width, Fixed* height) = nullptr;
};
static_assert(sizeof(AuthoringHandlerRecord) == 184);
static_assert(offsetof(AuthoringHandlerRecord, moveAnnot) == 16 + 6 * 8);
static_assert(offsetof(AuthoringHandlerRecord, destroy) == 16 + 14 * 8);

// What is about to happen outside a view that lies over the pages.
struct ViewEvent {
    enum Kind : std::uint16_t { pressOutside = 1, closingKey = 5 };

    std::uint16_t reserved[5] = {};
    Kind kind = pressOutside;
};
static_assert(offsetof(ViewEvent, kind) == 10);

struct StructureOptions {
    std::uint64_t size = sizeof(StructureOptions);
    std::uint32_t flags = 0;
    std::byte reserved[2788] = {};
};
static_assert(sizeof(StructureOptions) == 2800);
