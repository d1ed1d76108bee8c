#include "forms/host/dialogkit/dialog.h"

#include "forms/host/resources/resource_images.h"
#include "forms/host/tables/host_callback.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "system/clock.h"

#include <algorithm>

namespace {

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
        PeluViewUserInterface.setImageProvider(savedImageProvider);
}

std::int32_t CPeluKWTDialog::init()
{
    if (const std::int32_t error = BaseKWTDialog::init())
        return error;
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
        windowLayer_, getWindowFlags(), extensionID, UITCORE.getDialogWindowRef(dialog()));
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
        UITCORE.setDialogBounds(dialog(), saved);
    } else {
        UITCORE.moveDialog(dialog(), saved.left, saved.top);
    }
}

void CPeluKWTDialog::notify(Notifier notifier)
{
    BaseKWTDialog::notify(notifier);
    if (UITCORE.isNotifierType(notifier, windowMovedNotifier)
        || UITCORE.isNotifierType(notifier, boundsChangedNotifier))
        saveBounds(UITCORE.getDialogBounds(dialog()));
}

void CPeluKWTDialog::destroyCallback()
{
    hide();
    StopErrors([&] { onDestroy(); }); // or the object would keep a window that is gone
    if (const Window window = std::exchange(hostWindow, nullptr))
        tryHost([&] {
            if (windowLayer_ == dialogLayer)
                PeluViewUserInterface.detachFromParentWindow(window);
            PeluView.destroyWindow(window);
        });
    BaseKWTDialog::destroyCallback();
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
    UITCORE.showDialog(dialog(), true);
}

void CPeluKWTDialog::hide()
{
    if (hostWindow)
        tryHost([&] { PeluView.hideWindow(hostWindow); });
    UITCORE.showDialog(dialog(), false);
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
    return windowKindOf(dialog()).layer;
}

std::uint32_t CPeluKWTDialog::getWindowFlags() const
{
    return windowKindOf(dialog()).flags;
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
