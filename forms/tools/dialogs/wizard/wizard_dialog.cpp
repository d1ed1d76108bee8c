/*
 * Runs a wizard as one window whose pages are groups of items in a shared frame, with one page
 * shown at a time. run finds the range of enabled pages and opens the window; initItems builds the
 * step list and either all pages or none, and selectPanel creates a missing page on its first
 * visit. notify turns the buttons into page changes or an ending, asks the current page's canLeave
 * before moving, and passes other changes on to the page. A modal wizard just ends its dialog,
 * while a modeless one is destroyed later from an idle procedure.
 */
#include "forms/tools/dialogs/wizard/wizard_dialog.h"

#include "forms/engine/base/at_end.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/resource_context.h"
#include "forms/host/resources/resource_images.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_callback.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <string>

namespace {

// The items of a page's row are "wp01" and "wt01" with the last character counted up.
std::string describeStepList(std::int32_t rows)
{
    std::string text
        = "dialog(){ row(spacing:'0'){ gap(width:8); column(horizontal:align_fill, spacing:'0'){";
    for (std::int32_t i = 0; i < rows; ++i) {
        // Counts from '1', so row 0 gets "wp01" and row 8 gets "wp09". With a single digit the
        // scheme holds for up to nine pages.
        const char last = static_cast<char>('1' + i);
        text += "row(spacing:'4') { picture(identifier:'wp0";
        text += last;
        text += "', width:21, height:23, horizontal: align_fill); static_text(identifier:'wt0";
        text += last;
        text += "', vertical: align_center, font_id:@dialog_font_bold); }";
    }
    return text + "} } }";
}

}

CWizardIconItem::CWizardIconItem(std::int32_t titleStringId)
    : title_(MakeUIStringText(titleStringId))
{
}

void CWizardIconItem::attachRow(DialogItem pictureItem, DialogItem textItem)
{
    // Starts without a picture; selectPanel gives one to the row of the current page only.
    init(pictureItem, nullptr, true);
    text_ = CUITItem{textItem};
    SetItemTextFromText(text_, title_.handle());
}

void CWizardIconItem::setRowEnabled(bool enabled)
{
    // No picture item means that attachRow hasn't run yet, so there is no row to show or hide.
    if (!picture)
        return;
    UITCORE.setItemVisible(picture, enabled);
    UITCORE.setItemVisible(text_, enabled);
}

void CWizardIconItem::redraw()
{
    if (picture)
        UITCORE.invalidateItem(picture);
}

CWizardHandler::CWizardHandler(std::int32_t titleStringId, std::uint32_t resourceId, bool enabled)
    : resourceId_(resourceId)
    , rowItem_(titleStringId)
    , enabled_(enabled)
{
}

void CWizardHandler::createPanel(CWizardDialog& owner, CUITPane frame, bool initNow)
{
    // Has to live until the items are added, as the resource context is asked for below.
    const StKWTResourceContext resources;
    wizard = &owner;
    ItemId rootId = "pr01"_id;
    // Looks for the first free root id. Adding one to the id changes its last character, so with
    // "pr01" and "pr02" taken this page gets "pr03".
    while (owner.item(rootId))
        ++rootId;
    pageRoot_ = CUITItem{UITCORE.addDialogResourceItems(
        frame, UITCORE.getResourceContext(), LookupKWTDialogName("", resourceId_, ""), rootId)};
    // Hidden from the start, so a new page doesn't show on top of the current one before
    // selectPanel switches over.
    UITCORE.setItemVisible(pageRoot_, false);
    // Set when a page is made on its first visit. While all pages are being built, initItems calls
    // initPanel itself in a second pass.
    if (initNow) {
        owner.relayout();
        initPanel();
    }
    created_ = true;
}

void CWizardHandler::show(bool visible)
{
    UITCORE.setItemVisible(pageRoot_, visible);
}

void CWizardHandler::setEnabled(bool enabled)
{
    rowItem_.setRowEnabled(enabled);
    enabled_ = enabled;
}

DialogItem CWizardHandler::findItem(ItemId id) const
{
    // Searches only below this page's root, so different pages may use the same item ids.
    return UITCORE.findChildItem(pageRoot_, id);
}

CWizardDialog::CWizardDialog(const char* titleIconName, std::int32_t titleStringId)
    : titleStringId_(titleStringId)
    , titleIcon_(GetResourceImage(titleIconName))
{
}

CWizardDialog::~CWizardDialog()
{
    if (awaitsDeletion_) // the host may destroy the window first
        PeluView.unregisterIdleProc(hostCallback<DeleteWizardWhenIdle>(), this);
}

void CWizardDialog::loadDescription(WizardDescription& description)
{
    PeluViewUserInterface.getWizardDescription(&description);
}

bool CWizardDialog::runModal(Pages pages, bool modal, bool buildAll)
{
    return run(pages, modal, buildAll) == okItemId;
}

ItemId CWizardDialog::run(Pages pages, bool modal, bool buildAll)
{
    constexpr std::int32_t floatingStyle = 3;
    pages_ = pages;
    modal_ = modal;
    buildAll_ = buildAll;
    computeEnabledRange();
    loadDescription(description_);
    const auto id = static_cast<std::uint32_t>(description_.resourceId);
    const char* name = LookupKWTDialogName("", id, "kwtWizardDialog");
    if (modal) {
        // The pages belong to the caller, so they are let go as soon as the modal dialog has
        // ended.
        const ItemId result = CPeluKWTDialog::runModal(id, name);
        pages_ = {};
        return result;
    }
    // For a modeless wizard the result tells only whether the window could be opened: 0 if not,
    // okItemId if so. It is not the person's answer.
    if (!createModeless(id, floatingStyle, name))
        return 0;
    show(true);
    return okItemId;
}

// With three pages of which the middle one is disabled, the first is 0, the last 2 and the count
// 2. If none is enabled, the first stays at -1.
void CWizardDialog::computeEnabledRange()
{
    firstEnabled_ = -1;
    enabledCount_ = 0;
    for (std::int32_t i = 0; i < count(); ++i) {
        if (!page(i)->enabled_)
            continue;
        if (enabledCount_++ == 0)
            firstEnabled_ = i;
        lastEnabled_ = i;
    }
}

void CWizardDialog::initItems()
{
    SetDialogTextFromText(dialog(), description_.title);
    framePane_ = CUITPane{item("fram"_id)};
    stepPane = CUITPane{item("sprt"_id)};
    SetItemTextFromText(item("prev"_id), description_.back);
    SetItemTextFromText(item("next"_id), description_.next);
    SetItemTextFromText(item(helpItemId), description_.help);
    titleIconItem_.init(item("ticn"_id), titleIcon_, false);
    SetItemTextFromResource(item("tinm"_id), titleStringId_);
    // Must come before the loop, which looks up the rows it creates.
    buildStepList();
    for (std::int32_t i = 0; i < count(); ++i) {
        // The index is added to the id itself, so page 1 gets "wp01" + 1, which is "wp02", to
        // match describeStepList.
        const auto offset = static_cast<ItemId>(i);
        page(i)->rowItem_.attachRow(UITCORE.findChildItem(stepPane, "wp01"_id + offset),
            UITCORE.findChildItem(stepPane, "wt01"_id + offset));
        if (buildAll_)
            page(i)->createPanel(*this, framePane_, false);
    }
    // A second pass, so that every page exists before the first initPanel runs and may reach into
    // the wizard.
    for (std::int32_t i = 0; buildAll_ && i < count(); ++i) {
        page(i)->initPanel();
        if (i != getFirstPanelIndex())
            page(i)->show(false);
        if (!page(i)->enabled_)
            page(i)->setEnabled(false);
    }
    if (!pages_.empty()) {
        selectPanel(getFirstPanelIndex());
        relayout();
    }
}

void CWizardDialog::buildStepList()
{
    const char* name = "VIR2 Dialog Resource";
    const std::string text = describeStepList(count());
    // The text is registered only for as long as it takes to create the items from it, which
    // leaves the name free for the next wizard.
    UITCORE.registerDialogResource(name, text.c_str(), static_cast<std::uint32_t>(text.size()));
    UITCORE.addDialogResourceItems(stepPane, UITCORE.getResourceContext(), name, 0);
    UITCORE.unregisterDialogResource(name);
}

void CWizardDialog::relayout()
{
    UITCORE.relayoutView(UITCORE.getDialogRootView(dialog()));
}

// Null for an index outside the pages. The loops and checks below rely on this to notice the ends
// and the time before a page is selected.
CWizardHandler* CWizardDialog::page(std::int32_t index) const
{
    return index >= 0 && index < count() ? pages_[static_cast<std::size_t>(index)] : nullptr;
}

bool CWizardDialog::mayLeavePage() const
{
    return !page(current) || page(current)->canLeave();
}

// Switches pages without asking canLeave, which is up to the caller. An unknown index or the
// current one changes nothing.
void CWizardDialog::selectPanel(std::int32_t index)
{
    CWizardHandler* const former = page(current);
    CWizardHandler* const wanted = page(index);
    if (!wanted || index == current)
        return;
    // Created while the former page is still showing, so a page that is slow to build doesn't
    // leave the frame empty.
    if (!wanted->created_)
        wanted->createPanel(*this, framePane_, true);
    if (former) {
        former->show(false);
        former->onDeactivate();
    }
    wanted->show(true);
    if (former) {
        former->rowItem_.icon = nullptr;
        former->rowItem_.redraw();
    }
    // Set before the step text and buttons are updated, since both read it. onActivate comes last,
    // so a page can override what updateButtons has set.
    current = index;
    wanted->rowItem_.icon = description_.currentStep;
    wanted->rowItem_.redraw();
    updateStepText();
    updateButtons();
    wanted->onActivate();
}

void CWizardDialog::selectEnabledNeighbour(std::int32_t step)
{
    std::int32_t index = current + step;
    // Skips disabled pages: from page 0 with page 1 disabled, a step of +1 reaches page 2. Beyond
    // either end page gives null, the loop stops and selectPanel does nothing.
    while (page(index) && !page(index)->enabled_)
        index += step;
    selectPanel(index);
}

void CWizardDialog::updateStepText()
{
    std::int32_t position = 0;
    // Counts enabled pages only, each adding 1. With the middle one of three disabled, the last
    // page reads as step 2 of 2.
    for (std::int32_t i = 0; i <= current; ++i)
        position += page(i)->enabled_;
    CAS::Text text = CAS::Text::fromTextHandle(description_.stepCounter);
    text.fillIn({CAS::Text::fromInt(position), CAS::Text::fromInt(enabledCount_)});
    SetItemTextFromText(item("pinf"_id), text.handle());
    UITCORE.invalidateItem(item("pinf"_id));
}

void CWizardDialog::updateButtons()
{
    UITCORE.setItemEnabled(item("prev"_id), current > firstEnabled_);
    UITCORE.setItemEnabled(item("next"_id), true);
    // On the last enabled page the Next button becomes the one that finishes.
    SetItemTextFromText(
        item("next"_id), current < lastEnabled_ ? description_.next : description_.finish);
}

ItemId CWizardDialog::changedItem(Notifier notifier) const
{
    // Gives 0 for anything but a change made by the person, and once the pages have been let go.
    if (pages_.empty() || !UITCORE.isNotifierType(notifier, userChangedNotifier))
        return 0;
    return UITCORE.getItemId(UITCORE.getNotifierItem(notifier));
}

void CWizardDialog::notify(Notifier notifier)
{
    if (pages_.empty() || !UITCORE.isNotifierType(notifier, userChangedNotifier))
        return;
    // goingBack_ is true only while Back is being handled; this resets it however the switch is
    // left.
    const AtEnd forwardAgain{[&] { goingBack_ = false; }};
    switch (changedItem(notifier)) {
    case cancelItemId:
        onCancel();
        if (modal_)
            UITCORE.endModalDialog(dialog(), cancelItemId);
        else
            deleteWhenIdle();
        break;
    case "next"_id:
        if (!mayLeavePage())
            break;
        // On the last enabled page there is nowhere to go on to, so Next finishes the wizard.
        if (current < lastEnabled_)
            selectEnabledNeighbour(+1);
        else
            finishAndDelete();
        break;
    case "prev"_id:
        goingBack_ = true;
        if (mayLeavePage())
            selectEnabledNeighbour(-1);
        break;
    default:
        CPeluKWTDialog::notify(notifier);
        if (page(current))
            page(current)->onNotify(notifier);
    }
}

bool CWizardDialog::onOK()
{
    if (!mayLeavePage())
        return false;
    // Pages that were never visited may not have been created and have no items to read, so they
    // are passed over. If the current page refuses to be left, nothing is applied at all.
    for (CWizardHandler* each : pages_)
        if (each->created_)
            each->apply();
    return true;
}

void CWizardDialog::finish()
{
    if (modal_)
        UITCORE.endModalDialog(dialog(), okItemId);
    else
        show(false);
}

void CWizardDialog::finishAndDelete()
{
    finish();
    if (!modal_)
        deleteWhenIdle();
}

// Never inside the wizard's own notification.
void CWizardDialog::deleteWhenIdle()
{
    constexpr std::int32_t period = 10;
    // The exchange keeps a second call from registering the procedure twice.
    if (!std::exchange(awaitsDeletion_, true))
        PeluView.registerIdleProc(hostCallback<DeleteWizardWhenIdle>(), this, period);
}

// By way of the window, which takes the object with it: so the pages hear of their end.
void CWizardDialog::DeleteWizardWhenIdle(void* wizard)
{
    auto& self = *static_cast<CWizardDialog*>(wizard);
    PeluView.unregisterIdleProc(hostCallback<DeleteWizardWhenIdle>(), wizard);
    // Cleared before the window goes, since the destructor would otherwise unregister the
    // procedure again. Nothing may touch self after destroyDialog.
    self.awaitsDeletion_ = false;
    UITCORE.destroyDialog(self.dialog());
}

void CWizardDialog::destroyItems()
{
    // Emptying pages_ first makes notify and changedItem ignore anything that arrives while the
    // pages are being taken down.
    for (CWizardHandler* each : std::exchange(pages_, {}))
        if (each->created_) {
            each->show(false);
            each->destroyPanel();
        }
}
