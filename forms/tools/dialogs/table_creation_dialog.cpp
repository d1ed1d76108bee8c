#include "forms/tools/dialogs/table_creation_dialog.h"

#include "forms/fields/access/edit_rights.h"
#include "forms/fields/actions/javascript_actions.h"
#include "forms/fields/actions/renamed_fields.h"
#include "forms/fields/actions/scripts_naming_fields.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/copied_answers.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/undo/field_edit_undo.h"
#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/dialogkit/dialog.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/tools/authoring/editmode/edit_selection.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <unordered_map>

namespace {

constexpr std::int32_t gap = 2;

DevicePoint rememberedPosition{33, 99};
bool showsPreview = true;

// The table from left to right, or from top to bottom, in device units.
struct Axis {
    ItemId countItem, sizeItem, backItem, forthItem;
    std::int32_t start = 0, cell = 0; // of the selection
    std::int32_t pageStart = 0, pageEnd = 0;
    std::int32_t count = 1, total = 0, offset = 0;

    std::int32_t room() const { return pageEnd - start - offset; }
    std::int32_t shiftOf(std::int32_t index) const
    {
        return offset + index * (count > 1 ? cell + (total - cell * count) / (count - 1) : cell);
    }
};

class CTableCreationKWTDialog : public CPeluKWTDialog {
public:
    CTableCreationKWTDialog(ViewDoc view, std::vector<PDAnnot> widgets)
        : CPeluKWTDialog{view}
        , pageView_{PeluView.getPageView(view)}
        , widgets_{std::move(widgets)}
    {
    }

    void initItems() override
    {
        UITCORE.moveDialog(dialog(), rememberedPosition.x, rememberedPosition.y);
        float vertical = 1;
        PeluView.getDeviceScale(pageView_, &scale_, &vertical);
        DeviceRect all = PeluView.getAnnotRect(pageView_, widgets_.front());
        for (const PDAnnot widget : widgets_)
            all = UnionIntRects(all, PeluView.getAnnotRect(pageView_, widget));
        const DeviceRect page = PeluView.pageRectToDevice(
            pageView_, PDModel.getCropBox(PeluView.getPageViewPage(pageView_)));
        columns_ = {"cols"_id, "widt"_id, "left"_id, "rite"_id, all.left, all.right - all.left,
            page.left, page.right};
        rows_ = {"rows"_id, "heig"_id, "up"_id, "down"_id, all.top, all.bottom - all.top, page.top,
            page.bottom};
        for (Axis* axis : {&columns_, &rows_}) {
            UITCORE.setItemUnits(item(axis->countItem), ItemUnits::none);
            UITCORE.setItemMinIntValue(item(axis->countItem), 1);
            UITCORE.setItemIntValue(item(axis->countItem), std::min(updateMaximum(*axis), 2));
            UITCORE.setItemUnits(item(axis->sizeItem), GetPageUnits());
            takeCount(*axis);
        }
        updateArrows();
        UITCORE.setItemBooleanValue(item("prev"_id), showsPreview);
        PeluView.registerNotification(
            HostNotification::didDrawPageView, extensionID, hostCallback<onPageViewDrawn>(), this);
        drawPreview();
    }

    void notify(Notifier notifier) override
    {
        if (UITCORE.isNotifierType(notifier, userChangedNotifier)) {
            invalidatePreview();
            if (const ItemId id = UITCORE.getItemId(UITCORE.getNotifierItem(notifier));
                id != okItemId && id != cancelItemId) {
                follow(columns_, id);
                follow(rows_, id);
                showsPreview = UITCORE.getItemBooleanValue(item("prev"_id));
                updateArrows();
                drawPreview();
            }
        }
        CPeluKWTDialog::notify(notifier);
    }

    bool validate() override { return true; }

    void apply() override
    {
        if (!hasCopies())
            return;
        if (!canRenameSources()) {
            CAVAlert{parentWindow}.runWithMessageId(
                CAVAlert::error, AlertRecord::ok, IDS_ERROR_NAMETYPECLASH);
            return;
        }
        // What asks for the former names is told once all cells are there.
        FieldRenaming renaming{PeluView.getPDFDocument(parentWindow)};
        const bool ranScripts = ESHFT && ESHFT.isEngineEnabled();
        if (ESHFT)
            ESHFT.setEngineIdleState(false);
        PeluView.setLongOperation(true, 0);
        std::vector<FormString> names;
        for (const PDAnnot widget : widgets_)
            names.push_back(GetFieldFromAnnot(widget)->getFullName());
        tryHost([&] {
            const UndoGroup group{parentWindow};
            for (const PDAnnot widget : widgets_)
                createCopies(widget);
            renaming.addAskingScripts(calculateWithinCells(names));
            PeluView.invalidateRect(pageView_, nullptr);
        });
        PeluView.setLongOperation(false, 0);
        if (ESHFT)
            ESHFT.setEngineIdleState(ranScripts);
    }

    void onDestroy() override
    {
        PeluView.unregisterNotification(
            HostNotification::didDrawPageView, extensionID, hostCallback<onPageViewDrawn>(), this);
        const KWTRect bounds = UITCORE.getDialogBounds(dialog());
        rememberedPosition = {bounds.left, bounds.top};
    }

private:
    static ItemUnits GetPageUnits()
    {
        const std::intptr_t units = PeluView.getAppPref(39);
        return units >= 1 && units <= 4 ? static_cast<ItemUnits>(units + 1) : ItemUnits::points;
    }

    bool hasCopies() const { return rows_.count > 1 || columns_.count > 1; }

    // The items

    Fixed toPoints(std::int32_t units) const
    {
        return static_cast<Fixed>(std::clamp(units / double{scale_}, 0.0, 32767.0) * fixedOne);
    }

    // How many cells have room.
    std::int32_t updateMaximum(const Axis& axis)
    {
        const std::int32_t most = std::max((axis.room() + gap) / (axis.cell + gap), 1);
        UITCORE.setItemMaxFloatValue(
            item(axis.sizeItem), toPoints(std::max(axis.room(), axis.cell)));
        UITCORE.setItemMaxIntValue(item(axis.countItem), most);
        UITCORE.setItemEnabled(item(axis.countItem), most > 1);
        return most;
    }

    void takeCount(Axis& axis)
    {
        axis.count = UITCORE.getItemIntValue(item(axis.countItem));
        axis.total = (axis.cell + gap) * axis.count - gap;
        const DialogItem size = item(axis.sizeItem);
        UITCORE.setItemMinFloatValue(size, toPoints(axis.cell * axis.count));
        UITCORE.setItemFloatValue(size, toPoints(axis.total));
        UITCORE.setItemEnabled(size, axis.count > 1);
    }

    void follow(Axis& axis, ItemId changed)
    {
        if (changed == axis.sizeItem)
            axis.total = static_cast<std::int32_t>(
                std::lround(UITCORE.getItemRealValue(item(changed)) * scale_));
        if (changed == axis.backItem || changed == axis.forthItem) {
            axis.offset += changed == axis.backItem ? -1 : 1;
            updateMaximum(axis);
        }
        if (UITCORE.getItemIntValue(item(axis.countItem)) != axis.count)
            takeCount(axis);
    }

    void updateArrows()
    {
        for (Axis* axis : {&columns_, &rows_}) {
            if (!hasCopies() && std::exchange(axis->offset, 0) != 0)
                updateMaximum(*axis);
            UITCORE.setItemEnabled(
                item(axis->backItem), hasCopies() && axis->start + axis->offset > axis->pageStart);
            UITCORE.setItemEnabled(
                item(axis->forthItem), hasCopies() && axis->total < axis->room());
        }
    }

    // The table

    template <class Visit> void forEachCell(PDAnnot widget, Visit visit) const
    {
        const DeviceRect first = PeluView.getAnnotRect(pageView_, widget);
        for (std::int32_t row = 0; row < rows_.count; ++row)
            for (std::int32_t column = 0; column < columns_.count; ++column)
                visit(OffsetIntRect(first, columns_.shiftOf(column), rows_.shiftOf(row)), row,
                    column);
    }

    static void onPageViewDrawn(PageView pageView, void* self)
    {
        if (const auto& table = *static_cast<CTableCreationKWTDialog*>(self);
            pageView == table.pageView_)
            table.drawPreview();
    }

    void drawPreview() const
    {
        if (!showsPreview)
            return;
        const HostColor before = PeluView.getDrawingColor(pageView_);
        PeluView.setDrawingColor(pageView_, {ColorSpec::rgb, {0, 0, fixedOne}});
        for (const PDAnnot widget : widgets_)
            forEachCell(widget, [&](const DeviceRect& rect, std::int32_t, std::int32_t) {
                PeluView.drawRectOutline(pageView_, rect, 2, nullptr, 0);
            });
        PeluView.setDrawingColor(pageView_, before);
    }

    void invalidatePreview() const
    {
        const DeviceRect rect = OffsetIntRect({0, 0, columns_.total, rows_.total},
            columns_.start + columns_.offset, rows_.start + rows_.offset);
        PeluView.invalidateRect(pageView_, &rect);
    }

    FormString nameOfCell(FormString name, std::int32_t row, std::int32_t column) const
    {
        for (const auto& [axis, index] : {std::pair{&rows_, row}, std::pair{&columns_, column}})
            if (axis->count > 1)
                name.append(FormString::plain("." + std::to_string(index)));
        return name;
    }

    bool canRenameSources() const
    {
        return std::ranges::all_of(widgets_, [&](PDAnnot widget) {
            CPDField* field = GetFieldFromAnnot(widget);
            return field
                && CheckFieldName(&field->getTree(), nameOfCell(field->getFullName(), 0, 0),
                       field->getType(), field)
                == FieldNameCheck::usable;
        });
    }

    // The record of the renaming takes the move into the first cell back, too.
    void createCopies(PDAnnot source) const
    {
        CPDField* field = GetFieldFromAnnot(source);
        if (!field)
            return;
        CPDFieldTree& tree = field->getTree();
        const FormString name = field->getFullName();
        field->rename(nameOfCell(name, 0, 0), source, true);
        const CWidget* renamed = GetWidgetFromAnnot(source);
        if (!renamed)
            return;
        const HeldPage page
            = HeldPage::own(PDModel.acquirePage(tree.getDocument(), renamed->getPageIndex()));

        // Device units are whole numbers, and would round the widget's size.
        const FixedRect exact = PDModel.getAnnotRect(source);
        const FixedRect rounded
            = PeluView.deviceRectToPage(pageView_, PeluView.getAnnotRect(pageView_, source));
        forEachCell(source, [&](const DeviceRect& cell, std::int32_t row, std::int32_t column) {
            const FixedRect there = PeluView.deviceRectToPage(pageView_, cell);
            const Fixed dx = there.left - rounded.left, dy = there.top - rounded.top;
            const FixedRect rect{
                exact.left + dx, exact.top + dy, exact.right + dx, exact.bottom + dy};
            if (row == 0 && column == 0) {
                if (CWidget* widget = GetWidgetFromAnnot(source))
                    widget->setRect(rect);
                return;
            }
            CWidget* copy
                = tree.duplicateWidget(source, page.get(), rect, nameOfCell(name, row, column));
            if (!copy)
                return;
            const WidgetGuard guard{*copy};
            if (copy->getField()->getWidgetCount() == 1)
                DropCopiedAnswer(*copy->getField());
            if (guard)
                RecordFieldEdit(FieldEdit::creation, copy, {}, parentWindow);
        });
    }

    // What was calculated from other fields of the selection is calculated from those of its own
    // cell. The fields whose scripts somebody has written, and which name the former fields.
    std::set<std::u16string> calculateWithinCells(const std::vector<FormString>& names) const
    {
        const PDDoc document = PeluView.getPDFDocument(parentWindow);
        CPDFieldTree* tree = GetAllFields(document, true);
        std::set<std::u16string> cells;
        for (std::int32_t row = 0; row < rows_.count; ++row)
            for (std::int32_t column = 0; column < columns_.count; ++column) {
                std::unordered_map<std::u16string, std::u16string> inCell;
                for (const FormString& name : names)
                    inCell.emplace(name.units(), nameOfCell(name, row, column).units());
                for (const FormString& name : names)
                    if (CPDField* field = FindFieldByName(tree, nameOfCell(name, row, column))) {
                        cells.insert(field->getFullName().units());
                        calculateFrom(*field, inCell);
                    }
            }
        std::set<std::u16string> former, unchanged;
        for (const FormString& name : names)
            former.insert(name.units());
        std::ranges::set_intersection(FindScriptsNamingFields(document, *tree, former), cells,
            std::inserter(unchanged, unchanged.end()));
        return unchanged;
    }

    void calculateFrom(
        CPDField& field, const std::unordered_map<std::u16string, std::u16string>& names) const
    {
        const PDAction action = GetTriggerAction(field.getDict(), "C"_atom, true);
        if (!PDModel.isActionValid(action))
            return;
        const std::u16string script{GetJavaScriptText(action).units()};
        const std::u16string renamed = RenameFieldsInScript(script, names);
        if (renamed == script)
            return;
        RecordFieldEdit(FieldEdit::propertyChange, field.getWidget(0), {}, parentWindow);
        CAS::Text text;
        text.setFromUnicode(renamed);
        SetJavaScriptActionText(action, text);
    }

    PageView pageView_;
    std::vector<PDAnnot> widgets_;
    float scale_ = 1; // device units in a point
    Axis columns_{}, rows_{};
};

}

void PlaceMultipleFieldsCommand(void*)
{
    constexpr std::uint32_t dialogId = 6800;
    if (!CanPlaceMultipleFields(nullptr))
        return;
    const ViewDoc view = PeluView.getActiveViewDoc();
    std::vector<PDAnnot> widgets = GetFormEditSelection(view);
    if (std::ranges::any_of(
            widgets, [](PDAnnot each) { return GetFieldFromAnnot(each)->getWidgetCount() > 1; })) {
        CAVAlert{view}.runWithMessageId(
            CAVAlert::error, AlertRecord::ok, IDS_ERROR_CANNOTCREATETABLE);
        return;
    }
    PrepareHostForModalDialog();
    CTableCreationKWTDialog{view, std::move(widgets)}.runModal(dialogId);
}

bool CanPlaceMultipleFields(void*)
{
    constexpr std::int32_t inLayout = 1;
    const ViewDoc view = PeluView.getActiveViewDoc();
    const std::vector<PDAnnot> widgets = GetFormEditSelection(view);
    return !widgets.empty() && PeluViewUserInterface.getViewDocMode(view) == inLayout
        && std::ranges::all_of(widgets, [](PDAnnot each) {
               return CanChangeWidget(each) && PDModel.canCopyAnnot(nullptr, each);
           });
}
