/*
 * Carries a change in a form node over to the document field bound to it. peerNotify sorts the
 * events: rows that come and go only mark a sync as pending, a subform passes access and presence
 * down to the listeners below it, and what happens to a field or group goes to takeAttribute,
 * takeLook or takeContent, or refreshes the choice items. Those set flags, style, tooltip or value
 * of the CPDField. Values come in through piFieldValueBridge, which pulls them from the node and
 * not from the event.
 */
#include "forms/document/xfa_form/mirror/form_listener.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/document/xfa_output/formfields/records/form_pages.h"
#include "forms/fields/base/border_style.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/text_attributes.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/util/values/color_spec.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/queries/display_state.h"

namespace {

void setFlag(CPDField& field, std::uint32_t flag, bool isOn)
{
    field.setFlags(isOn ? CPDField::addFlags : CPDField::clearFlags, flag);
}

// The widgets tell that it is the form's doing: others close the field alone.
void setClosed(CPDField& field, bool isClosed)
{
    setFlag(field, flagReadOnly, isClosed);
    field.setFlags(isClosed ? CPDField::addAnnotFlags : CPDField::clearAnnotFlags, annotReadOnly);
}

void redraw(CPDField& field)
{
    field.regenerateAppearances({}, false);
}

// The nearest subforms, groups and fields get the event as if it were their own. Containers of
// other kinds are only searched through, while a nested subform is told once and hands the event
// further down itself, by the rules in peerNotify. No object is passed on, and takeAttribute needs
// none.
void handDown(const XFANode& parent, std::uint32_t event, const xqString& argument)
{
    for (const XFANode& child : parent->children().snapshot()) {
        const XFATag tag = child->getTag();
        if (tag != XFATag::subform && tag != XFATag::exclGroup && tag != XFATag::field) {
            if (child->isContainer())
                handDown(child, event, argument);
        } else if (const xqPeer listener = FindFieldFormListener(child)) {
            listener->peerNotify(*child, event, argument, nullptr);
        }
    }
}

// Whatever its unit is.
std::int32_t widthOf(const xqMeasurement& measurement)
{
    const double thickness = measurement.toUnits(measurement.getUnit());
    // The number counts as written, without conversion: 0.5 gives 1, 1.6 gives 2, and anything
    // above 2.5 gives 3. Zero and less give no border.
    return thickness <= 0 ? 0 : thickness <= 1.5 ? 1 : thickness <= 2.5 ? 2 : 3;
}

// Whether people can use none of the group's buttons.
bool isClosed(XFANodeImpl& group)
{
    // One open button is enough to keep the group open. A group without fields counts as closed.
    for (XFANodeImpl* child : group.children())
        if (IsXFAKindOf(child, classFormField) && GetXFAEffectiveAccess(*child) == XFAAccess::open)
            return false;
    return true;
}

bool isVisible(XFANodeImpl& border)
{
    return border.getEnum<XFAPresence>(XFATag::presence) == XFAPresence::visible;
}

}

void piFormListener::peerNotify(
    xqPeerImpl&, std::uint32_t event, const xqString& argument, xqObjImpl* object)
{
    using namespace XFANotification;
    // Nothing can be mirrored while notifications are ignored, once the node has left its model,
    // or when there is no document.
    if (ignoresNotifications() || !node_->getModel() || !form_.getDocument())
        return;
    // Keeps this listener alive until the method ends, even if something called below drops the
    // last other reference to it.
    const xqPeer held(this);
    const XFATag tag = LookupXFATagByText(argument.view()).value_or(XFATag::none);
    // Other rows are behind the fields that stay where they are. A new one is merged in silence,
    // and only its manager speaks of it.
    const auto rowsHaveChanged
        = [&] { form_.fields().isSyncPending |= !form_.needsDynamicRender(true); };
    // Whatever the event, an instance manager means rows, so neither event nor argument is looked
    // at.
    if (node_->getTag() == XFATag::instanceManager)
        return rowsHaveChanged();
    if (node_->getTag() == XFATag::subform) {
        // Access is handed down in every form, presence only where the template lacks the
        // v27Scripting flag. Each field then works out its own effective state, so the subform's
        // new value needn't be passed along.
        if (event == attributeChanged
            && (tag == XFATag::access
                || (tag == XFATag::presence
                    && !form_.hasTemplateFlag(XFACompatibilityFlag::v27Scripting))))
            handDown(node_, event, argument);
        // The fields aren't matched with the rows here, only marked for it. A mark set earlier
        // stays, even if this change would need none.
        if ((event == childAdded || event == childRemoved) && tag == XFATag::subform)
            rowsHaveChanged();
        return;
    }
    CPDField* field = GetBoundField(node_);
    // A node may have no field, or one that the document has since removed. Both are left alone.
    if (!field || field->isRemoved())
        return;
    // A field of the document that can't follow doesn't stop the form's script.
    tryHost([&] {
        const XFAFieldMirror::ItemsChanging changing(form_.fields());
        // Null when the event brings no node. A childAttributeChanged without one is dropped,
        // while takeContent allows for it.
        const XFANode changed = castObject<XFANodeImpl>(object);
        if (event == attributeChanged)
            takeAttribute(*field, tag);
        else if (event == childAttributeChanged && changed)
            takeLook(*field, tag, changed);
        else if (event == childValueChanged || event == valueChanged)
            takeContent(*field, changed);
        else if (event == childAdded || event == childRemoved || event == descendantAdded
            || event == descendantRemoved)
            if (tag == XFATag::items || tag == XFATag::text)
                form_.fields().syncChoiceListItems(*node_, true);
    });
}

CPDField* piFormListener::getShownField() const
{
    return GetBoundField(node_);
}

// The buttons of an exclusion group share one field. So access is worked out over all of them,
// while presence goes to the button's own widget where one is found, since hiding one button must
// not hide the others. If the node is the group itself, the local group is null and it is handled
// like a single field.
void piFormListener::takeAttribute(CPDField& field, XFATag attribute)
{
    XFANodeImpl* const group
        = GetXFATag(node_->getParent()) == XFATag::exclGroup ? node_->getParent() : nullptr;
    if (attribute == XFATag::access) {
        // Whose signature locks a field has also signed its widget.
        if (group ? group->isAccessDenied() : node_->isAccessDenied())
            return;
        // Outside a group, nonInteractive leaves the flags as they are. Of the other values, only
        // open opens the field.
        const XFAAccess access = GetXFAEffectiveAccess(*node_);
        if (group) // the others are as open as before
            setClosed(field, isClosed(*group));
        else if (access != XFAAccess::nonInteractive)
            setClosed(field, access != XFAAccess::open);
    } else if (attribute == XFATag::presence) {
        CWidget* const button = group ? form_.fields().findWidgetForFormNode(node_) : nullptr;
        const auto change = [&](CPDField::FlagsOperation operation, std::uint32_t flags) {
            button ? button->setAnnotFlags(flags, operation) : field.setFlags(operation, flags);
        };
        // With the v29FieldPresence flag, a field made visible loses annotHidden alone, so one
        // that also has annotNoView keeps that.
        const bool showsOnScreen = !form_.hasTemplateFlag(XFACompatibilityFlag::v29FieldPresence);
        const XFAPresence presence = GetXFAEffectivePresence(*node_);
        // Any presence other than visible or invisible sets annotHidden only if no form pages were
        // noted, and otherwise changes nothing.
        if (presence == XFAPresence::visible) {
            change(
                CPDField::clearAnnotFlags, showsOnScreen ? annotHidden | annotNoView : annotHidden);
            // Some programs take a field that they hide off the paper as well.
            if (GetInheritedPrintRelevance(node_) != XFAPrintRelevance::shownOnly)
                change(CPDField::addAnnotFlags, annotPrint);
        } else if (presence == XFAPresence::invisible || !HasNotedFormPages(form_.getDocument())) {
            // Pages that were written of the form are written again without a hidden field, and
            // keep it once they are signed.
            change(CPDField::addAnnotFlags, annotHidden);
        }
    }
}

// The node is the element whose attribute changed, not the field itself. The same attribute can
// occur on different elements, so a case may first check the field's type or the element's parent,
// and ignore what doesn't fit.
void piFormListener::takeLook(CPDField& field, XFATag attribute, const XFANode& changed)
{
    const XFANode parent = changed->getParent();
    switch (attribute) {
    case XFATag::value:
        if (changed->getTag() == XFATag::color)
            takeColor(field, *changed);
        return;
    case XFATag::hAlign: {
        const auto align = changed->getEnum<XFAHAlign>(XFATag::hAlign);
        TextAttributes text;
        // Quadding is 0 for left, 1 for centred and 2 for right, so justified text ends up at the
        // left too. The mask limits the change to the alignment.
        text.quadding = align == XFAHAlign::center ? 1 : align == XFAHAlign::right ? 2 : 0;
        field.setWidgetsTextStyle(text, maskQuadding);
        return redraw(field);
    }
    case XFATag::href:
        if (field.getType() == "Button"_atom)
            piFieldValueBridge(form_, field, node_).pullFromXFA();
        return;
    case XFATag::maxChars:
    case XFATag::maxLength:
        if (auto* text = dynamic_cast<CTextField*>(&field)) {
            // Clamped before the cast, since -1 would otherwise turn into 4294967295. A negative
            // limit becomes 0.
            text->setMaxLen(
                static_cast<std::uint32_t>(std::max(changed->getInteger(attribute), 0)));
            redraw(field);
        }
        return;
    case XFATag::multiLine:
        if (field.getType() == "Tx"_atom) {
            setFlag(field, flagMultiline, changed->getFlag(XFATag::multiLine));
            redraw(field);
        }
        return;
    case XFATag::textEntry:
        if (field.getType() == "ComboBox"_atom)
            setFlag(field, flagEdit, changed->getFlag(XFATag::textEntry));
        return;
    case XFATag::thickness:
        if (GetXFATag(parent) != XFATag::border)
            return;
        // A border that isn't visible gets width 0 whatever its thickness. keepStyle leaves dashes
        // or bevels as they were.
        field.setBorderStyle({BorderStyle::keepStyle,
            isVisible(*parent) ? widthOf(changed->getMeasurement(XFATag::thickness)) : 0});
        return redraw(field);
    case XFATag::stroke: {
        if (GetXFATag(parent) != XFATag::border || !isVisible(*parent)
            || parent->getEnum<XFAHand>(XFATag::hand) != XFAHand::right)
            return;
        const auto stroke = changed->getEnum<XFAStroke>(XFATag::stroke);
        // Strokes that aren't listed here, dotted ones for instance, become solid. keepWidth
        // leaves the width to the thickness case.
        field.setBorderStyle({stroke == XFAStroke::dashed ? BorderStyle::dashed
                : stroke == XFAStroke::raised             ? BorderStyle::beveled
                : stroke == XFAStroke::lowered            ? BorderStyle::inset
                                                          : BorderStyle::solid,
            BorderStyle::keepWidth});
        return redraw(field);
    }
    default:
        return;
    }
}

// "red,green,blue", each up to 255.
void piFormListener::takeColor(CPDField& field, XFANodeImpl& color)
{
    // Missing parts come out as 0 and others are clamped: "255,128" gives 255, 128, 0 and
    // "300,-5,12" gives 255, 0, 12.
    std::array<std::uint8_t, 3> parts{};
    const xqString value = color.getText(XFATag::value);
    // Only a view into value, which therefore has to outlive the loop.
    std::string_view text = value.view();
    for (std::uint8_t& part : parts) {
        const std::size_t comma = std::min(text.find(','), text.size());
        part = static_cast<std::uint8_t>(
            std::clamp(std::atoi(std::string(text.substr(0, comma)).c_str()), 0, 255));
        // Skips the comma too, but no more than is left. Once the text is used up it stays empty,
        // and atoi makes 0 of that.
        text.remove_prefix(std::min(comma + 1, text.size()));
    }
    ColorSpec shown;
    shown.setRGB8(parts[0], parts[1], parts[2]);
    const XFANode parent = color.getParent();
    // The parent decides what is coloured: outside a fill it is the border, a fill directly in a
    // border is the background, and any other fill, such as a font's, is the text.
    if (GetXFATag(parent) != XFATag::fill) {
        field.setBorderColor(shown);
    } else if (GetXFATag(parent->getParent()) == XFATag::border) {
        field.setBackgroundColor(shown);
    } else {
        TextAttributes style;
        style.fillColor = shown;
        field.setWidgetsTextStyle(style, maskFillColor);
    }
    redraw(field);
}

void piFormListener::takeContent(CPDField& field, const XFANode& changed)
{
    const XFANode parent = changed ? changed->getParent() : nullptr;
    // The event may concern the toolTip or a node in it. Either way the text is read afresh from
    // the listener's own node, and the value isn't touched.
    if (GetXFATag(changed) == XFATag::toolTip || GetXFATag(parent) == XFATag::toolTip)
        return field.setTooltip(
            NewFormStringFromXQString(PeekXFAText(node_, {XFATag::assist, XFATag::toolTip})));
    // No return here: after a change in the items the value is pulled as well.
    if (GetXFATag(parent) == XFATag::items)
        form_.fields().syncChoiceListItems(*node_, true);
    if (!form_.needsDynamicRender(true))
        piFieldValueBridge(form_, field, node_).pullFromXFA();
}
