#pragma once

#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/uitcore.h"

// The pages that plug-ins put into windows of the host: properties, preferences and wizards.

// A tab of a property container.
struct PropertyPageRecord {
    std::uint64_t size = sizeof(PropertyPageRecord);
    void* client = nullptr;
    Dialog (*createPage)(PropertyPageRecord*) = nullptr; // hidden; the container destroys it
    void (*deletePage)(PropertyPageRecord*) = nullptr;
    Atom (*getPageId)(PropertyPageRecord*) = nullptr;
    HostText (*getTitle)(PropertyPageRecord*) = nullptr; // the container destroys it
    void (*getSize)(PropertyPageRecord*, std::uint32_t* width, std::uint32_t* height) = nullptr;
    // The container reports the error that this raises.
    void (*onItemNotify)(PropertyPageRecord*, DialogItem, Notifier, ItemId) = nullptr;
};
static_assert(sizeof(PropertyPageRecord) == 64 && offsetof(PropertyPageRecord, getPageId) == 32);

// Who shows the properties of some kinds of selection. Procedures may be null.
struct PropertyHandlerRecord {
    std::uint64_t size = sizeof(PropertyHandlerRecord);
    void* clientData = nullptr;
    // Puts cabinets of atoms into the cabinet: selection types under their own names, annotation
    // subtypes under "Annots" and "Treeview", and the types of tools under "Tools".
    void (*fillInterests)(void* clientData, HostCab interests) = nullptr;
    void (*slot3)() = nullptr;
    // The container is null while it is closed or has nothing to show.
    void (*updateForSelection)(void* clientData, ViewDoc, PropertyContainer, PropertyBar) = nullptr;
    void (*createPanels)(void* clientData, ViewDoc, PropertyContainer) = nullptr;
    void (*createPropertyBar)(void* clientData, ViewDoc, PropertyBar) = nullptr;
    void (*destroyPropertyBar)(void* clientData, PropertyBar) = nullptr;
    void (*onPanelActivated)(void* clientData, ViewDoc, PropertyContainer, Atom page) = nullptr;
    // Without it the container has no "Locked" box.
    void (*setSelectionLocked)(
        void* clientData, ViewDoc, PropertyContainer, PropertyBar, bool locked)
        = nullptr;
    // 0 when it has nothing to show for the document now.
    std::uint32_t (*getSelectionState)(void* clientData, ViewDoc) = nullptr;
    std::uint64_t reserved[2] = {};
    Atom name{};
};
static_assert(sizeof(PropertyHandlerRecord) == 112);
static_assert(offsetof(PropertyHandlerRecord, updateForSelection) == 32);
static_assert(offsetof(PropertyHandlerRecord, getSelectionState) == 80);
static_assert(offsetof(PropertyHandlerRecord, name) == 104);

// A category of the preferences dialog.
struct PrefsPanelRecord {
    std::uint64_t size = sizeof(PrefsPanelRecord);
    Atom key{};
    void* client = nullptr;
    HostText (*getTitle)(void* client) = nullptr; // lent
    // Builds the page when it is first shown, and fills in the right and bottom edge.
    void (*create)(DialogItem parent, DeviceRect* bounds, void* client) = nullptr;
    void (*release)(void* client) = nullptr; // while the items exist
    void (*show)(void* client) = nullptr;
    void (*hide)(void* client) = nullptr;
    bool (*validate)(void* client) = nullptr; // all pages are asked before any is applied
    void (*apply)(void* client) = nullptr;
    void (*hook)(void* client) = nullptr; // the dialog was cancelled
    bool (*query)(void* client) = nullptr;
};
static_assert(sizeof(PrefsPanelRecord) == 96 && offsetof(PrefsPanelRecord, client) == 16);

// The texts are lent for the life of the process.
struct WizardDescription {
    HostText title = nullptr;
    HostText back = nullptr;
    HostText next = nullptr;
    HostText finish = nullptr;
    HostText help = nullptr;
    HostText stepCounter = nullptr; // with "%1" for the step and "%2" for how many there are
    std::uint64_t reserved[3] = {};
    HostImage currentStep = nullptr;
    std::uint64_t resourceId = 0; // of the window; without one it is "kwtWizardDialog"
};
static_assert(sizeof(WizardDescription) == 88 && offsetof(WizardDescription, currentStep) == 72);
