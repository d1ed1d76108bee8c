#include "forms/fields/textedit/commands/property_handler.h"

#include "forms/engine/base/at_end.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/textedit/commands/format_toolbar.h"
#include "forms/fields/textedit/commands/pages/font_page.h"
#include "forms/fields/textedit/commands/pages/link_page.h"
#include "forms/fields/textedit/commands/pages/paragraph_page.h"
#include "forms/fields/textedit/commands/pages/tabs_page.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/values/cab.h"
#include "pellumo/api/as_extra.h"

namespace {

const auto& ui = PeluViewUserInterface;

bool isLinkPageRequested = false;
bool arePagesBuilt = false;

PeluTextEditPropertyPanel* pageOf(PropertyPageRecord* record)
{
    return record
        ? static_cast<PeluTextEditPropertyPanel*>(static_cast<CKWTPropertyPanel*>(record->client))
        : nullptr;
}

void DeclareTextSelectionTypes(void*, HostCab interests)
{
    CAS::Cab types = CAS::Cab::create();
    ASExtra.putCabAtom(types.handle(), nullptr, GetTextSelectionType());
    CAS::Cab::borrow(interests).putCab(
        Core.getAtomString(GetTextSelectionType()), std::move(types));
}

template <class Page> void addPage(PropertyContainer container, std::int32_t index)
{
    auto* const page = new Page;
    const AtEnd unlessTaken([&] {
        if (!ui.getPanelRecord(container, page->panelId))
            delete page;
    });
    page->addToContainer(container, index);
}

void BuildTextPropertyPages(void*, ViewDoc, PropertyContainer container)
{
    if (std::exchange(arePagesBuilt, true))
        return;
    tryHost([&] {
        addPage<PeluTextEditFontPanel>(container, 0);
        addPage<PeluTextEditParagraphPanel>(container, 1);
        addPage<PeluTextEditTabsPanel>(container, 2);
        addPage<PeluTextEditLinkPanel>(container, 3);
        ui.resetInspector(container, 0);
        ui.selectInspectorPanel(
            container, isLinkPageRequested ? "PPTextLink"_atom : "PPTextFont"_atom);
    });
}

void CreateTextFormatToolbar(void*, ViewDoc, PropertyBar bar)
{
    ui.setPropertyBarClient(bar, new TextFormatToolbar{ui.getPropertyBarHost(bar)});
}

TextFormatToolbar* toolbarOf(PropertyBar bar)
{
    return static_cast<TextFormatToolbar*>(ui.getPropertyBarClient(bar));
}

void DestroyTextFormatToolbar(void*, PropertyBar bar)
{
    delete toolbarOf(bar);
    ui.setPropertyBarClient(bar, nullptr);
}

void OnTextPropertyPageShown(void*, ViewDoc, PropertyContainer container, Atom name)
{
    if (PeluTextEditPropertyPanel* page = pageOf(ui.getPanelRecord(container, name)))
        page->refresh();
}

std::uint32_t GetTextPropertyApplicability(void*, ViewDoc view)
{
    PLTSInteractiveContext* context = FindActiveTextContext(view);
    if (!context || !context->allowsRichText() || !context->isEditable())
        return 0;
    const std::int8_t kind = context->getContentKind();
    return kind == 1 || kind == 2 ? 1 : kind == PLTSInteractiveContext::richContent ? 11 : 0;
}

void refresh(void*, ViewDoc view, PropertyContainer container, PropertyBar bar)
{
    RefreshTextProperties(view, container, bar);
}

}

void RegisterTextPropertyHandler()
{
    static PropertyHandlerRecord handler;
    handler = {.fillInterests = hostCallback<DeclareTextSelectionTypes>(),
        .updateForSelection = hostCallback<refresh>(),
        .createPanels = hostCallback<BuildTextPropertyPages>(),
        .createPropertyBar = hostCallback<CreateTextFormatToolbar>(),
        .destroyPropertyBar = hostCallback<DestroyTextFormatToolbar>(),
        .onPanelActivated = hostCallback<OnTextPropertyPageShown>(),
        .getSelectionState = hostCallback<GetTextPropertyApplicability>(),
        .name = "AVTE"_atom};
    arePagesBuilt = false;
    ui.registerPropertyHandler(&handler);
}

void RefreshTextProperties(ViewDoc view, PropertyContainer container, PropertyBar bar)
{
    PLTSInteractiveContext* context = FindActiveTextContext(view);
    if (!context || !context->allowsRichText())
        return;
    CAS::Text title = context->getTitle();
    if (!title.handle())
        title = MakeUIStringText(IDS_PROPERTY_TITLE);
    if (TextFormatToolbar* toolbar = toolbarOf(bar)) {
        toolbar->update(view, *context);
        ui.setPropertyBarTitle(bar, title.handle());
    }
    if (!container)
        return;

    ui.setInspectorTitle(container, title.handle());
    for (const Atom name :
        {"PPTextFont"_atom, "PPTextParagraph"_atom, "PPTextTabs"_atom, "PPTextLink"_atom}) {
        if (PeluTextEditPropertyPanel* page = pageOf(ui.getPanelRecord(container, name)))
            page->serve(view, bar);
    }
    ui.setPanelShown(container, "PPTextTabs"_atom, HasXFAForm(PeluView.getPDFDocument(view)));
    ui.setPanelShown(container, "PPTextLink"_atom, context->allowsLinks());
    if (context->allowsLinks() && isLinkPageRequested)
        ui.selectInspectorPanel(container, "PPTextLink"_atom);
    if (PeluTextEditPropertyPanel* page = pageOf(ui.getCurrentPanelRecord(container)))
        page->refresh();
}

void ShowLinkPage(ViewDoc view)
{
    isLinkPageRequested = true;
    const AtEnd done([] { isLinkPageRequested = false; });
    PeluView.showSelectionProperties(view);
}
