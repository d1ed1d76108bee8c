#include "forms/host/dialogkit/dialog.h"

#include "forms/host/resources/resource_context.h"
#include "forms/host/resources/resource_images.h"
#include "forms/host/tables/host_callback.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "system/clock.h"

#include <algorithm>

namespace {

CPeluKWTDialog* objectOf(Dialog dialog)
{
    return static_cast<CPeluKWTDialog*>(UITCORE.getDialogUserData(dialog));
}

constexpr std::uint32_t floatingLayer = 2, dialogLayer = 3;
constexpr std::int32_t arrowCursor = 0, waitCursor = 1112;

struct WindowKind {
    std::uint32_t layer;
    std::uint32_t flags;
};

WindowKind windowKindOf(Dialog dialog)
{
    switch (UITCORE.getDialogStyle(dialog)) {
    case 0:
    case 10:
    case 16:
    case 17:
    case 18:
        return {dialogLayer, 0x8A000000};
    case 2:
    case 3:
        return {floatingLayer, 0x5A000000};
    case 4:
    case 5:
        return {floatingLayer, 0xDA000000};
    case 7:
        return {floatingLayer, 0x1A000000};
    default:
        return {dialogLayer, 0x08000000};
    }
}

void setStandardCursor(std::int32_t id)
{
    PeluView.setCursor(PeluView.getStandardCursor(id));
}

// Pages and modeless dialogs end in any order, so they share one installation of the provider.
int livingDialogs = 0;
ImageProvider savedImageProvider = nullptr;

}

CPeluKWTDialogOKButtonItem::CPeluKWTDialogOKButtonItem(DialogItem item, CPeluKWTDialog& dialog)
    : BaseKWTItem(item, &dialog)
    , dialog_(dialog)
{
}

CPeluKWTDialogOKButtonItem::~CPeluKWTDialogOKButtonItem()
{
    dialog_.okItem_ = nullptr;
}

void CPeluKWTDialogOKButtonItem::notify(Notifier notifier)
{
    const DialogItem button = item(); // a modeless dialog may delete itself, and this with it
    if (!UITCORE.isNotifierType(notifier, userChangedNotifier) || dialog_.onOKButton())
        UITCORE.defaultItemNotify(button, notifier);
}

CPeluKWTDialogHelpButtonItem::CPeluKWTDialogHelpButtonItem(DialogItem item, CPeluKWTDialog& dialog)
    : BaseKWTItem(item, &dialog)
    , dialog_(dialog)
{
}

CPeluKWTDialogHelpButtonItem::~CPeluKWTDialogHelpButtonItem()
{
    dialog_.helpItem_ = nullptr;
}

void CPeluKWTDialogHelpButtonItem::notify(Notifier notifier)
{
    if (UITCORE.isNotifierType(notifier, userChangedNotifier))
        dialog_.showHelp();
    BaseKWTItem::notify(notifier);
}

CPeluKWTDialog::CPeluKWTDialog(ViewDoc parent)
    : parentWindow(parent ? parent : GetHostFrontWindow())
{
    setStandardCursor(waitCursor);
    setStandardCursor(arrowCursor);
    if (livingDialogs == 0)
        savedImageProvider
            = PeluViewUserInterface.setImageProvider(hostCallback<GetResourceImage>());
    ++livingDialogs;
}

CPeluKWTDialog::~CPeluKWTDialog()
{
    deleteButtonItems();
    if (--livingDialogs == 0)
        PeluViewUserInterface.setImageProvider(CallbackMaker::make(savedImageProvider));
    if (!dialog_ || ownedByCreator)
        return;
    UITCORE.setDialogUserData(dialog_, nullptr);
    UITCORE.setDialogNotifyProc(dialog_, nullptr);
    UITCORE.setDialogDestroyProc(dialog_, nullptr);
    UITCORE.destroyDialog(dialog_);
}

ItemId CPeluKWTDialog::runModal(std::uint32_t dialogId, const char* name)
{
    const StKWTResourceContext resources;
    PrepareHostForModalDialog();
    ownedByCreator = true;
    initDone_ = false;
    const ItemId result = UITCORE.runModalDialog(UITCORE.getResourceContext(),
        LookupKWTDialogName(name, dialogId, ""), dialogId, 0, hostCallback<KWTDialogInitProc>(),
        this);
    dialog_ = nullptr; // an init that failed early has installed no destroy procedure
    return result;
}

bool CPeluKWTDialog::createModeless(std::uint32_t dialogId, std::int32_t style, const char* name)
{
    const StKWTResourceContext resources;
    PrepareHostForModalDialog();
    ownedByCreator = true; // or a failed init would delete the object under its caller
    dialog_ = UITCORE.createModelessDialog(UITCORE.getResourceContext(),
        LookupKWTDialogName(name, dialogId, ""), dialogId, style, hostCallback<KWTDialogInitProc>(),
        this);
    ownedByCreator = !dialog_;
    return dialog_ != nullptr;
}

std::int32_t KWTDialogInitProc(Dialog dialog)
{
    CPeluKWTDialog* object = objectOf(dialog);
    if (!object)
        return errCannotInit;
    object->dialog_ = dialog;
    std::int32_t result = 0;
    if (StopErrors([&] { result = object->init(); }))
        result = errCannotInit;
    object->initDone_ = true;
    return result;
}

void CPeluKWTDialog::notifyProc(Dialog dialog, Notifier notifier)
{
    CPeluKWTDialog* object = objectOf(dialog);
    if (object && !object->initDone_)
        UITCORE.defaultDialogNotify(dialog, notifier);
    else if (object)
        StopErrors([&] { object->notify(notifier); });
}

void CPeluKWTDialog::destroyProc(Dialog dialog)
{
    CPeluKWTDialog* object = objectOf(dialog);
    if (!object)
        return;
    StopErrors([&] { object->end(); });
    if (object->ownedByCreator)
        object->dialog_ = nullptr;
    else
        StopErrors([&] { delete object; });
}

std::int32_t CPeluKWTDialog::init()
{
    PrepareHostForModalDialog();
    UITCORE.setDialogNotifyProc(dialog_, hostCallback<notifyProc>());
    UITCORE.setDialogDestroyProc(dialog_, hostCallback<destroyProc>());
    if (const std::int32_t error = tryHost([&] { makeHostWindow(); }))
        return error;
    if (const DialogItem ok = item(okItemId))
        okItem_ = new CPeluKWTDialogOKButtonItem(ok, *this);
    if (const DialogItem help = item(helpItemId))
        helpItem_ = new CPeluKWTDialogHelpButtonItem(help, *this);
    initItems();
    place();
    if (hostWindow)
        PeluView.selectWindow(hostWindow);
    setStandardCursor(arrowCursor);
    return 0;
}

void CPeluKWTDialog::makeHostWindow()
{
    windowLayer_ = getWindowLayer();
    hostWindow = PeluView.newDialogWindow(
        windowLayer_, getWindowFlags(), extensionID, UITCORE.getDialogWindowRef(dialog_));
    if (windowLayer_ == dialogLayer)
        PeluViewUserInterface.attachToParentWindow(hostWindow, parentWindow);
}

void CPeluKWTDialog::place()
{
    const KWTRect saved = getSavedBounds();
    if (saved == KWTRect{}) {
        if (hostWindow)
            PeluView.centerWindow(hostWindow);
    } else if (saved.right > saved.left && saved.bottom > saved.top) {
        UITCORE.setDialogBounds(dialog_, saved);
    } else {
        UITCORE.moveDialog(dialog_, saved.left, saved.top);
    }
}

void CPeluKWTDialog::notify(Notifier notifier)
{
    UITCORE.defaultDialogNotify(dialog_, notifier);
    if (UITCORE.isNotifierType(notifier, windowMovedNotifier)
        || UITCORE.isNotifierType(notifier, boundsChangedNotifier))
        saveBounds(UITCORE.getDialogBounds(dialog_));
}

void CPeluKWTDialog::end()
{
    hide();
    StopErrors([&] { onDestroy(); }); // or the object would keep a window that is gone
    if (const Window window = std::exchange(hostWindow, nullptr))
        tryHost([&] {
            if (windowLayer_ == dialogLayer)
                PeluViewUserInterface.detachFromParentWindow(window);
            PeluView.destroyWindow(window);
        });
    deleteButtonItems();
}

void CPeluKWTDialog::deleteButtonItems()
{
    delete okItem_;
    delete helpItem_;
}

void CPeluKWTDialog::show(bool shown)
{
    if (!shown)
        return hide();
    if (hostWindow)
        tryHost([&] { PeluView.showWindow(hostWindow); });
    UITCORE.showDialog(dialog_, true);
}

void CPeluKWTDialog::hide()
{
    if (hostWindow)
        tryHost([&] { PeluView.hideWindow(hostWindow); });
    UITCORE.showDialog(dialog_, false);
}

bool CPeluKWTDialog::onOK()
{
    if (!validate())
        return false;
    apply();
    return true;
}

void CPeluKWTDialog::showHelp()
{
    PeluView.showHelpTopic(helpRecord_ ? helpRecord_->c_str() : nullptr);
}

void CPeluKWTDialog::setHelpRecord(const char* topic)
{
    helpRecord_ = topic ? std::optional<std::string>{topic} : std::nullopt;
}

void CPeluKWTDialog::onIdle()
{
    if (firstIdleTick == 0)
        firstIdleTick = os::tickCount();
}

void CPeluKWTDialog::checkCancel(bool& cancelled)
{
    void* clientData = nullptr;
    const TestProc wantsToStop = PeluView.getCancelProc(&clientData);
    if (wantsToStop && wantsToStop(clientData))
        cancelled = true;
    else
        onIdle();
}

std::uint32_t CPeluKWTDialog::getWindowLayer() const
{
    return windowKindOf(dialog_).layer;
}

std::uint32_t CPeluKWTDialog::getWindowFlags() const
{
    return windowKindOf(dialog_).flags;
}

KWTRect LoadDialogPosition(const char* section)
{
    const auto edge = [&](const char* key) {
        return static_cast<std::int16_t>(
            std::clamp(PeluView.getIntPref(section, key, 0), INT16_MIN, INT16_MAX));
    };
    const std::int16_t top = edge("PositionTop");
    const std::int16_t left = edge("PositionLeft");
    return {top, left, top, left};
}

void StoreDialogPosition(const char* section, KWTRect bounds)
{
    PeluViewUserInterface.setIntPref(section, "PositionTop", bounds.top);
    PeluViewUserInterface.setIntPref(section, "PositionLeft", bounds.left);
    PeluViewUserInterface.setIntPref(section, "PositionWidth", bounds.right - bounds.left);
    PeluViewUserInterface.setIntPref(section, "PositionHeight", bounds.bottom - bounds.top);
}
