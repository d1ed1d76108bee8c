#include "forms/fields/textedit/commands/pages/tabs_page.h"

#include "forms/fields/textedit/editor/user_units.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/strings/engine_strings.h"

#include <algorithm>

namespace {

constexpr std::uint32_t stopDialogId = 7320;
constexpr UIStringId alignmentNames[] = {IDS_TEXTPANEL_TAB_LEFT, IDS_TEXTPANEL_TAB_CENTER,
    IDS_TEXTPANEL_TAB_RIGHT, IDS_TEXTPANEL_TAB_DECIMAL};

UIStringId UnitNameText()
{
    switch (GetUserUnit()) {
    case MeasureUnit::inch:
        return IDS_BARCODE_IN;
    case MeasureUnit::millimetre:
        return IDS_BARCODE_MM;
    case MeasureUnit::centimetre:
        return IDS_BARCODE_CM;
    case MeasureUnit::pica:
        return IDS_TABSTOP_PIC;
    default:
        return IDS_BARCODE_PTS;
    }
}

std::u16string uiString(UIStringId id)
{
    return std::u16string{MakeUIStringText(id).units()};
}

std::u16string positionText(Fixed position)
{
    const double number = MeasurementFromUserUnits(position).toUnits(GetUserUnit());
    std::u16string text{NewASTextFromXQString(xqString().assignDouble(number, 2, false)).units()};
    std::ranges::replace(text, u'.', PeluViewUserInterface.getDecimalSeparator());
    return text;
}

void limitToPositions(DialogItem entry)
{
    UITCORE.setItemMaxFloatValue(entry, fixedFromInt(32766));
    UITCORE.setItemMinFloatValue(entry, 0);
}

}

void CKWTAddTabStopDlg::setup(Stop stop, bool replacesIt)
{
    stop_ = stop;
    replacesStop_ = replacesIt;
    if (dialog())
        showStop();
}

void CKWTAddTabStopDlg::initItems()
{
    for (const UIStringId name : alignmentNames)
        AddListEntryFromResource(item("adal"_id), name);
    limitToPositions(item("adpt"_id));
    showStop();
}

void CKWTAddTabStopDlg::showStop()
{
    SetDialogTextFromResource(dialog(), replacesStop_ ? IDS_TABSTOP_EDIT : IDS_TABSTOP_ADD);
    UITCORE.setItemFloatValue(item("adpt"_id), stop_.length);
    SelectListEntryByIndex(item("adal"_id), stop_.code);
    SetItemTextFromResource(item("albl"_id), UnitNameText());
}

bool CKWTAddTabStopDlg::onOK()
{
    const Stop given{static_cast<std::int8_t>(GetSelectedListEntryIndex(item("adal"_id))),
        UITCORE.getItemFloatValue(item("adpt"_id))};
    return owner_.changeTabStops(replacesStop_ ? std::optional{stop_.length} : std::nullopt, given);
}

PeluTextEditTabsPanel::PeluTextEditTabsPanel()
    : PeluTextEditPropertyPanel("PPTextTabs"_atom, IDS_TEXTPANEL_TABS, 7340)
{
}

PeluTextEditTabsPanel::~PeluTextEditTabsPanel()
{
    UITCORE.destroyDialog(tabDialog_.dialog());
}

template <void (PeluTextEditTabsPanel::*action)()>
void PeluTextEditTabsPanel::onClick(ItemEvent event)
{
    (static_cast<PeluTextEditTabsPanel*>(UITCORE.getEventClientData(event))->*action)();
}

void PeluTextEditTabsPanel::initControls()
{
    using Page = PeluTextEditTabsPanel;
    const DialogItem list = pageItem("lsts"_id);
    const auto width = static_cast<std::int32_t>(150 * PeluViewUserInterface.getScaleFactor());
    alignmentColumn_ = UITCORE.addListColumn(list, uiString(IDS_TABSTOP_ALIGNMENT).c_str(), width);
    positionColumn_ = UITCORE.addListColumn(list, uiString(IDS_TABSTOP_LENGTH).c_str(), width);

    const auto edit = hostCallback<onClick<&Page::editTabStop>>();
    UITCORE.addItemHandler(list, ItemEventKind::doubleClick, edit, this);
    UITCORE.addItemHandler(pageItem("edts"_id), ItemEventKind::button, edit, this);
    UITCORE.addItemHandler(pageItem("adts"_id), ItemEventKind::button,
        hostCallback<onClick<&Page::addTabStop>>(), this);
    UITCORE.addItemHandler(pageItem("dlts"_id), ItemEventKind::button,
        hostCallback<onClick<&Page::deleteSelectedTabStop>>(), this);
    limitToPositions(pageItem("dtbs"_id));

    constexpr std::int32_t floating = 2;
    tabDialog_.createModeless(stopDialogId, floating);
    tabDialog_.ownedByCreator = true;
    tabDialog_.hide();
}

void PeluTextEditTabsPanel::itemChanged(PLTSInteractiveContext& context, DialogItem item, ItemId id)
{
    if (id == "lsts"_id) {
        enableStopButtons();
    } else if (id == "dtbs"_id) {
        context.setAttribute(
            TextAttributeId::tabInterval, {.length = UITCORE.getItemFloatValue(item)});
        showChange();
    }
}

void PeluTextEditTabsPanel::update(PLTSInteractiveContext& context)
{
    if (const auto interval = ReadAttribute(context, TextAttributeId::tabInterval))
        UITCORE.setItemFloatValue(pageItem("dtbs"_id), interval->length);
    const auto stops = ReadAttribute(context, TextAttributeId::tabStops);
    UITCORE.setDialogEnabled(pageDialog_, stops.has_value());
    UITCORE.setItemEnabled(pageItem("adts"_id), stops.has_value());
    SetItemTextFromResource(pageItem("tlbl"_id), UnitNameText());
    UITCORE.removeAllRows(pageItem("lsts"_id));
    rows_.clear();
    for (std::uint32_t i = 0; stops && i < stops->tabs.count; ++i)
        addTabStopRow(stops->tabs.stops[i]);
    enableStopButtons();
}

void PeluTextEditTabsPanel::addTabStopRow(Stop stop)
{
    const ListEntry row = UITCORE.newEntry(pageItem("lsts"_id));
    UITCORE.setListCellText(row, alignmentColumn_, uiString(alignmentNames[stop.code]).c_str());
    UITCORE.setListCellText(row, positionColumn_, positionText(stop.length).c_str());
    rows_.push_back(stop);
}

std::optional<PeluTextEditTabsPanel::Stop> PeluTextEditTabsPanel::selectedStop() const
{
    const std::int32_t row = GetSelectedListEntryIndex(pageItem("lsts"_id));
    return row < 0 ? std::nullopt : std::optional{rows_.at(row)};
}

void PeluTextEditTabsPanel::enableStopButtons()
{
    const bool areEnabled = selectedStop() && !UITCORE.isDialogVisible(tabDialog_.dialog());
    for (const ItemId button : {"edts"_id, "dlts"_id})
        UITCORE.setItemEnabled(pageItem(button), areEnabled);
}

void PeluTextEditTabsPanel::addTabStop()
{
    PLTSInteractiveContext* context = findContext();
    const auto next
        = context ? ReadAttribute(*context, TextAttributeId::nextDefaultTab) : std::nullopt;
    askForStop({0, next ? next->length : 0}, false);
}

void PeluTextEditTabsPanel::editTabStop()
{
    if (const std::optional<Stop> stop = selectedStop())
        askForStop(*stop, true);
}

void PeluTextEditTabsPanel::deleteSelectedTabStop()
{
    if (const std::optional<Stop> stop = selectedStop())
        changeTabStops(stop->length, std::nullopt);
}

void PeluTextEditTabsPanel::askForStop(Stop stop, bool replacesIt)
{
    if (PeluViewUserInterface.isModelessUIRestricted()) {
        CKWTAddTabStopDlg modal{*this};
        modal.setup(stop, replacesIt);
        modal.runModal(stopDialogId);
    } else {
        tabDialog_.setup(stop, replacesIt);
        tabDialog_.show(true);
    }
    enableStopButtons();
}

bool PeluTextEditTabsPanel::changeTabStops(std::optional<Fixed> removed, std::optional<Stop> added)
{
    PLTSInteractiveContext* context = findContext();
    auto value = context ? ReadAttribute(*context, TextAttributeId::tabStops) : std::nullopt;
    if (!value)
        return false;
    auto& [stops, count] = value->tabs;
    count = static_cast<std::uint32_t>(std::remove_if(stops, stops + count, [&](Stop stop) {
        return stop.length == removed;
    }) - stops);
    if (added && count < std::size(stops))
        stops[count++] = *added;
    context->setAttribute(TextAttributeId::tabStops, *value);
    showChange();
    return true;
}
