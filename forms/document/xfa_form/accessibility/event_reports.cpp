#include "forms/document/xfa_form/accessibility/event_reports.h"

#include "forms/document/xfa_form/accessibility/accessibility_tagger.h"
#include "forms/document/xfa_form/accessibility/accessible_tree.h"
#include "forms/document/xfa_form/accessibility/current_item.h"
#include "forms/document/xfa_form/editors/choice_widgets.h"
#include "forms/document/xfa_form/rendering/xfa_cut_texts.h"
#include "forms/xfa/dom/events/event_info.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/nodes/live_layout_node.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/queries/widget_queries.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/zrvk_automation.h"

#include <algorithm>
#include <span>
#include <utility>

using Desc = AccessibleObjectDesc;

namespace {

// All these do nothing without an object.

void setValue(AccessibleObject object, const xqString& value)
{
    if (!object)
        return;
    const std::string text = ToHostAccessText(value);
    Desc record;
    record.mask = Desc::valueField;
    record.value = text.c_str();
    Access.setObjectProperties(object, &record);
}

void changeState(AccessibleObject object, std::uint32_t added, std::uint32_t removed)
{
    if (!object)
        return;
    Desc record;
    record.mask = Desc::stateField;
    Access.getObjectProperties(object, &record);
    record.state = (record.state & ~removed) | added;
    Access.setObjectProperties(object, &record);
}

void raise(std::int32_t event, AccessibleObject object)
{
    if (object)
        Access.raiseAccessibilityEvent(event, object);
}

void raiseValue(std::int32_t event, AccessibleObject object, const xqString& value)
{
    setValue(object, value);
    raise(event, object);
}

// All that is selected, in the order of the list.
xqString joinSelection(const xqListWidget& entries)
{
    std::vector<std::int32_t> selection = entries.getSelection();
    std::ranges::sort(selection);
    xqString joined;
    for (const std::int32_t index : selection)
        joined.append(joined.isEmpty() ? "" : ", ").append(entries.getEntryText(index));
    return joined;
}

// What a change makes of the text. The event tells of all that was typed, but the field may have no
// room for it, and scripts refuse and rewrite it.
xqString textAfterChange(const XFAEventInfo& event)
{
    xqString text = event.prevText;
    if (event.newText == event.prevText)
        return text;
    const std::int32_t start = std::max(std::min(event.selStart, event.selEnd), 0);
    const std::int32_t end = std::max({event.selStart, event.selEnd, 0});
    return text.replaceCodePoints(
        event.change, static_cast<std::size_t>(start), static_cast<std::size_t>(end - start));
}

void selectItems(const piXFAAccessibilityTagger& tagger, XFALayoutNodeImpl& node,
    AccessibleObject list, std::span<const std::uint32_t> selection, const xqString& chosen)
{
    const std::uint32_t id = XFALiveLayoutNodeImpl::of(node).getNodeId();
    std::vector<AccessibleObject> selected;
    for (const std::uint32_t index : selection)
        if (const AccessibleObject item = tagger.findObjectForItem(id, index))
            selected.push_back(item);
    if (!list)
        return;
    // Items that were selected before no longer are.
    Desc record;
    record.mask = Desc::selectedItemsField;
    Access.getObjectProperties(list, &record);
    const std::vector<AccessibleObject> before(
        record.selectedItems, record.selectedItems + record.selectedItemCount);
    if (selected.empty() && before.empty())
        return;
    for (const AccessibleObject item : before)
        if (tagger.getNodeIdOfObject(item))
            changeState(item, 0, Desc::selected);
    for (const AccessibleObject item : selected)
        changeState(item, Desc::selected, 0);

    const std::string value = ToHostAccessText(chosen);
    record.mask = Desc::valueField | Desc::selectedItemsField;
    record.value = value.c_str();
    record.selectedItems = selected.data();
    record.selectedItemCount = selected.size();
    Access.setObjectProperties(list, &record);
    raise(AccessibilityEvent::selection, list);
}

// One event of a field, on its way to the field's objects.
class FieldReport {
public:
    FieldReport(piXFAAccessibilityTagger& tagger, XFAEditedFields& fields, XFALayoutNodeImpl& node,
        XFAFieldImpl& field, const XFAEventInfo& event)
        : tagger_(tagger)
        , fields_(fields)
        , node_(node)
        , field_(field)
        , event_(event)
        , widget_(PeekXFAWidget(field))
        , object_(tagger.findObjectForNode(&node))
    {
    }

    void entered() const;
    void changed(bool hasLeft) const;
    void listOpened() const { TellListShown(tagger_, node_, true); }

private:
    AccessibleObject part(piXFAAccessibilityTagger::Part part) const
    {
        return tagger_.findPart(&node_, part);
    }
    void tellCutOff(bool hasLeft) const;
    void buttonChanged() const;
    void choiceChanged(bool hasLeft) const;
    void select(AccessibleObject list, const xqListWidget& entries, const xqString& chosen) const;

    piXFAAccessibilityTagger& tagger_;
    XFAEditedFields& fields_;
    XFALayoutNodeImpl& node_;
    XFAFieldImpl& field_;
    const XFAEventInfo& event_;
    XFANodeImpl* widget_;
    AccessibleObject object_;
};

void FieldReport::entered() const
{
    if (!object_)
        return;
    if (XFAAccessibleView* view = tagger_.getView()) {
        Desc record;
        if (const auto location = view->getWidgetDeviceRect(node_)) {
            record.mask = Desc::locationField;
            record.location = *location;
            Access.setObjectProperties(object_, &record);
        }
    }
    switch (GetXFATag(widget_)) {
    case XFATag::button:
    case XFATag::checkButton:
    case XFATag::choiceList:
    case XFATag::signature:
    case XFATag::imageEdit:
        return raise(AccessibilityEvent::focus, object_); // text boxes tell of it themselves
    case XFATag::dateTimeEdit:
        return setValue(object_, field_.getEditValue());
    default:
        return;
    }
}

// What is typed isn't drawn until its field is left.
void FieldReport::tellCutOff(bool hasLeft) const
{
    const bool isDrawn = hasLeft || event_.fullText == field_.getEditValue();
    changeState(object_, object_ && isDrawn && IsXFATextCut(node_) ? Desc::cutOff : Desc::noState,
        Desc::cutOff);
}

void FieldReport::changed(bool hasLeft) const
{
    tellCutOff(hasLeft);
    switch (GetXFATag(widget_)) {
    case XFATag::none:
    case XFATag::textEdit:
    case XFATag::numericEdit:
    case XFATag::dateTimeEdit:
        return setValue(object_, hasLeft ? field_.getFormattedValue() : event_.fullText);
    case XFATag::imageEdit:
        return setValue(object_, DescribeXFAImage(field_));
    case XFATag::barcode:
        return setValue(object_, event_.fullText);
    case XFATag::passwordEdit:
        return setValue(object_, MaskXFAPassword(*widget_, event_.fullText));
    case XFATag::checkButton:
        return buttonChanged();
    case XFATag::choiceList:
        return choiceChanged(hasLeft);
    default:
        return;
    }
}

void FieldReport::buttonChanged() const
{
    const xqString value = field_.getItemValue();
    const bool isOn = field_.isOn();
    const xqString neutral = field_.getNeutralValue().value_or(xqString());
    const bool isNeutral = !isOn && !neutral.isEmpty() && value == neutral;
    const auto state = isOn ? Desc::checked : isNeutral ? Desc::mixed : Desc::noState;
    changeState(object_, state, Desc::checked | Desc::mixed);
    raiseValue(AccessibilityEvent::stateChange, object_, value);
}

void FieldReport::choiceChanged(bool hasLeft) const
{
    const xqWidget* widget = fields_.findWidget(node_);
    const auto* combo = widget && widget->getType() == xqWidget::Type::combo
        ? static_cast<const xqComboWidget*>(widget)
        : nullptr;
    const xqWidget* listWidget = combo ? combo->getPart(xqWidget::Type::list) : widget;
    if (!listWidget || listWidget->getType() != xqWidget::Type::list)
        return raiseValue(AccessibilityEvent::selection, object_, event_.change);

    const auto& entries = static_cast<const xqListWidget&>(*listWidget);
    const bool hasParts = IsXFADropDownList(widget_);
    const xqString chosen = entries.isMultiple ? joinSelection(entries) : event_.change;
    const AccessibleObject list = hasParts ? part(piXFAAccessibilityTagger::Part::list) : object_;
    const AccessibleObject entry
        = hasParts ? part(piXFAAccessibilityTagger::Part::textEntry) : nullptr;
    if (combo && !listWidget->isActive() && !fields_.isNavigatingList()) {
        setValue(entry, event_.fullText);
        setValue(list, event_.fullText);
        if (hasLeft)
            changeState(list, Desc::invisible, 0);
    } else {
        select(list, entries, chosen);
        setValue(entry, event_.change);
    }
    raiseValue(AccessibilityEvent::valueChange, object_,
        entries.isMultiple && !hasLeft ? chosen : event_.fullText);
}

void FieldReport::select(
    AccessibleObject list, const xqListWidget& entries, const xqString& chosen) const
{
    std::vector<std::uint32_t> selection;
    // A list that shows only what begins like the text has other rows than the field has items.
    const auto* combo = dynamic_cast<const piComboWidget*>(fields_.findWidget(node_));
    for (const std::int32_t row : entries.getSelection())
        if (!combo || entries.getEntryText(row) == event_.fullText) // or else he types his own
            selection.push_back(static_cast<std::uint32_t>(combo && combo->shownEntries
                    ? combo->shownEntries->at(static_cast<std::size_t>(row))
                    : row));
    selectItems(tagger_, node_, list, selection, chosen);
}

}

void TellListShown(const piXFAAccessibilityTagger& tagger, XFALayoutNodeImpl& field, bool isShown)
{
    const AccessibleObject list = tagger.findPart(&field, piXFAAccessibilityTagger::Part::list);
    changeState(list, isShown ? Desc::noState : Desc::invisible, Desc::invisible);
}

void TellSelectedItems(const piXFAAccessibilityTagger& tagger, XFALayoutNodeImpl& field,
    std::span<const std::uint32_t> selection)
{
    using Part = piXFAAccessibilityTagger::Part;
    const AccessibleObject whole = tagger.findObjectForNode(&field);
    if (!whole)
        return;
    Desc told; // of the text that is in the field now, which its text box has, too
    told.mask = Desc::valueField;
    Access.getObjectProperties(whole, &told);
    setValue(tagger.findPart(&field, Part::textEntry), xqString(told.value));
    xqString chosen;
    for (const std::uint32_t index : selection) {
        Desc item;
        item.mask = Desc::valueField;
        if (const AccessibleObject object
            = tagger.findObjectForItem(XFALiveLayoutNodeImpl::of(field).getNodeId(), index))
            Access.getObjectProperties(object, &item);
        chosen.append(chosen.isEmpty() ? "" : ", ").append(item.value ? item.value : "");
    }
    const AccessibleObject list = tagger.findPart(&field, Part::list);
    if (!list) // the field has been told to have the row that the person is on
        setValue(whole, chosen);
    selectItems(tagger, field, list ? list : whole, selection, chosen);
}

// There is one in the whole program, as there is one focus.
static AccessibleObject currentItem = nullptr;

void TellNoCurrentItem(const piXFAAccessibilityTagger* tagger)
{
    const AccessibleObject former = std::exchange(currentItem, nullptr);
    if (former && tagger && tagger->getNodeIdOfObject(former))
        changeState(former, 0, Desc::focused);
}

void TellCurrentItem(
    const piXFAAccessibilityTagger* tagger, XFALayoutNodeImpl& list, std::int32_t index)
{
    TellNoCurrentItem(tagger);
    if (!tagger || index < 0 || !PeluSupport.isTableAvailable(AccessTable::routines))
        return;
    currentItem = tagger->findObjectForItem(
        XFALiveLayoutNodeImpl::of(list).getNodeId(), static_cast<std::size_t>(index));
    changeState(currentItem, Desc::focused, 0);
    raise(AccessibilityEvent::stateChange, currentItem);
}

void ReportXFAFieldEvent(piXFAAccessibilityTagger* tagger, XFAEditedFields& fields,
    XFAActivity activity, XFAEventInfo& event)
{
    XFALayoutNode node = fields.getFocusLayoutNode();
    const bool hasFocus = static_cast<bool>(node);
    const bool hasMovedOn = !hasFocus && activity == XFAActivity::exit;
    if (hasMovedOn)
        node = fields.getLastFocusLayoutNode();
    auto* field = node ? castObject<XFAFieldImpl>(node->getFormNode().get()) : nullptr;
    if (field && hasMovedOn)
        event.fullText = event.change = GetXFATag(PeekXFAWidget(*field)) == XFATag::choiceList
            ? GetShownXFAItems(*field)
            : field->getRawValueText();
    else if (activity == XFAActivity::change && !(field && IsXFAListBox(PeekXFAWidget(*field))))
        event.fullText = textAfterChange(event);
    if (activity == XFAActivity::enter || activity == XFAActivity::exit)
        TellNoCurrentItem(tagger);
    if (field && tagger && PeluSupport.isTableAvailable(AccessTable::routines)) {
        const FieldReport report(*tagger, fields, *node, *field, event);
        if (activity == XFAActivity::enter && hasFocus)
            report.entered();
        else if (activity == XFAActivity::exit || activity == XFAActivity::change)
            report.changed(activity == XFAActivity::exit);
        else if (activity == XFAActivity::postOpen && hasFocus)
            report.listOpened();
    }
    if (field && hasMovedOn)
        event.fullText = event.change = xqString::getEmpty();
}

void RecordXFAFieldAction(PDDoc document, const XFALayoutNode& field, XFAActivityCode action)
{
    constexpr XFAActivityCode kinds[] = {XFAActivityCode::click, XFAActivityCode::change,
        XFAActivityCode::enter, XFAActivityCode::exit, XFAActivityCode::calculate};
    const auto* kind = std::ranges::find(kinds, action);
    if (!ZRVK_Automation || kind == std::end(kinds) || !ZRVK_Automation.isRecording())
        return;
    constexpr std::int32_t ofForm = 1;
    if (field && field->getFormNode()->getModel())
        ZRVK_Automation.recordFormAction(ofForm,
            static_cast<std::int32_t>(kind - std::begin(kinds)) + 1, document,
            field->getFormNode()->getSOMExpression().c_str());
}
