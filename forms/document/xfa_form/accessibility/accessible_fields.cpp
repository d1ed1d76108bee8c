/*
 * Adds form fields to the accessible tree: the cell, the caption, the object for the widget and,
 * for lists and combo boxes, the entries below it. addField first derives a role from the widget,
 * and that role decides which states and value are read and whether addCaption and addChoices run.
 * One description is filled in step by step and put once it is complete; addChoices then gets a
 * copy with the new object as its parent. fields_ remembers the fields already added. The free
 * functions at the end turn stored values into what is to be told, such as shown entries or a
 * masked password.
 */
#include "forms/document/xfa_form/accessibility/accessibility_tagger.h"
#include "forms/document/xfa_form/accessibility/accessible_tree.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_form/rendering/xfa_cut_texts.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/fields/base/widget.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/values/text.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/content_box.h"
#include "forms/xfa/layout/layout_queries.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/image.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/queries/captions.h"
#include "forms/xfa/template/queries/widget_queries.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/form_flags.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <sstream>

using Desc = AccessibleObjectDesc;

namespace {

// The widget alone doesn't settle the role: a check button inside an exclGroup is a radio button,
// and a dateTimeEdit that holds a time is plain editable text. stateOf relies on the first of
// these when it reads the parent of a radio button.
std::uint32_t roleOf(XFAFieldImpl& field, XFANodeImpl* widget)
{
    switch (GetXFATag(widget)) {
    case XFATag::none: // text is what a field is made for
    case XFATag::textEdit:
    case XFATag::numericEdit:
    case XFATag::passwordEdit:
        return Desc::editableText;
    case XFATag::dateTimeEdit: // a time has no calendar
        return GetXFAValueContent(field).getTag() == XFATag::time ? Desc::editableText
                                                                  : Desc::dateEditor;
    case XFATag::choiceList:
        return IsXFADropDownList(widget) ? Desc::comboBox : Desc::list;
    case XFATag::checkButton:
        return GetXFATag(field.getParent()) == XFATag::exclGroup ? Desc::radioButton
                                                                 : Desc::checkButton;
    case XFATag::button:
        return Desc::pushButton;
    case XFATag::signature:
        return Desc::signature;
    case XFATag::imageEdit:
        return Desc::imageMap;
    case XFATag::barcode:
        return Desc::barcode;
    default:
        return Desc::noRole;
    }
}

// Only the level `error` makes a value required. A missing validate element or another level
// doesn't.
bool isRequired(XFANodeImpl& container)
{
    XFANodeImpl* validate = container.peekElement(XFATag::validate);
    return validate && validate->getEnum<XFATestLevel>(XFATag::nullTest) == XFATestLevel::error;
}

// Needs the role that roleOf gave for the same widget, since several states depend on both. The
// result is added to what the description already has.
std::uint32_t stateOf(XFAFieldImpl& field, XFANodeImpl* widget, std::uint32_t role)
{
    std::uint32_t state
        = role == Desc::barcode || role == Desc::noRole ? Desc::noState : Desc::focusable;
    if (field.getEffectiveAccess() != XFAAccess::open)
        state |= Desc::readOnly;
    // For a radio button the rule may stand at the group instead of the single button, so either
    // one is enough.
    if (isRequired(field) || (role == Desc::radioButton && isRequired(*field.getParent())))
        state |= Desc::required;
    if (GetXFATag(widget) == XFATag::passwordEdit)
        state |= Desc::protectedText;
    if (GetXFATag(widget) == XFATag::textEdit && widget->getFlag(XFATag::multiLine))
        state |= flagMultiline; // as the document's own fields have it, for there is no such state
    // flagEdit and flagMultiSelect are field flags put among the states, in the same way as
    // flagMultiline above.
    if (GetXFATag(widget) == XFATag::choiceList && role == Desc::comboBox
        && widget->getFlag(XFATag::textEntry))
        state |= flagEdit;
    if (GetXFATag(widget) == XFATag::choiceList && role == Desc::list
        && widget->getEnum<XFAOpen>(XFATag::open) == XFAOpen::multiSelect)
        state |= flagMultiSelect;
    if (role == Desc::checkButton || role == Desc::radioButton) {
        const xqString value = field.getItemValue();
        const xqString neutral = field.getNeutralValue().value_or(xqString());
        // The neutral value is tested first, and only for check buttons. With "1" for on and "2"
        // for neutral, the value "2" gives mixed, "1" gives checked and "0" neither.
        if (role == Desc::checkButton && !neutral.isEmpty() && value == neutral)
            state |= Desc::mixed;
        else if (value == field.getOnValue().value_or(xqString()))
            state |= Desc::checked;
    }
    return state;
}

// Collects stored values, not shown texts; addChoices compares them with the save list. Empty
// values are left out, so an entry that stores an empty string never counts as selected.
std::unordered_set<xqString> findSelection(XFAFieldImpl& field)
{
    auto* several = castObject<XFAExDataImpl>(PeekXFAValueContent(field));
    std::unordered_set<xqString> selection;
    for (const xqString& value : several ? several->getValues() : std::vector{field.getItemValue()})
        if (!value.isEmpty())
            selection.insert(value);
    return selection;
}

// Null and nodes that aren't content both give an empty string, so callers needn't test first.
xqString textOf(XFANodeImpl* item)
{
    auto* content = castObject<XFAContentImpl>(item);
    return content ? content->getValue() : xqString();
}

}

void XFAAccessibleTree::addField(XFALayoutNodeImpl& node, AccessibleObject parent)
{
    auto& field = *castObject<XFAFieldImpl>(node.getFormNode().get());
    // A field can be reached through more than one layout node. Only the first gets objects, and
    // this test must come before addCell so that a repeat leaves no empty cell.
    if (!fields_.insert(&field).second)
        return;
    const Cell cell = addCell(node, parent);
    const std::uint32_t role = roleOf(field, PeekXFAWidget(field));
    XFAAccessibleDescription description = describe(node, cell.parent, role);
    description.name = GetSpokenFieldName(&field);
    // A nameless radio button is named by its own text item, preceded by the group's plain name if
    // the group has no spoken one.
    if (description.name.isEmpty() && role == Desc::radioButton) {
        XFANodeImpl* const group = field.getParent();
        description.name = JoinSpokenTexts(
            GetSpokenFieldName(group).isEmpty() ? xqString(group->getName()) : xqString(),
            PeekXFAText(&field, {XFATag::items, XFATag::text}));
    }
    describeWidget(field, node, description);
    // A push button has its caption in its own description, from describeWidget, so a separate
    // object would say it twice. Other captions are put ahead of their field.
    if (role != Desc::pushButton)
        addCaption(node, cell.parent);
    const AccessibleObject object = objects_.put(node, description);
    if (role == Desc::comboBox || role == Desc::list) {
        // From here on the field's object is the parent, so the entries hang below it.
        description.parent = object;
        addChoices(field, node, description);
    }
    tellTable(cell.kind, node, object);
}

void XFAAccessibleTree::addCaption(XFALayoutNodeImpl& node, AccessibleObject parent)
{
    const XFANode& field = node.getFormNode();
    xqString text = GetCaptionText(&node, XFACaptionSource::node);
    if (text.isEmpty()) // nothing stands there that the field's own name wouldn't say
        return;
    if (!AccessibleSwitch::showsCaptions())
        text = GetSpeakText(field);
    // The caption is a part of the same layout node, and the part kind tells its object from the
    // field's. It is never marked as edited, even while the field is.
    XFAAccessibleDescription caption = describePart(node, parent, Desc::staticText);
    caption.isEdited = false;
    // With speaking disabled the caption still gets its object, but no value.
    if (XFANodeImpl* speak = PeekXFAPath(field, {XFATag::assist, XFATag::speak});
        !speak || !speak->getFlag(XFATag::disable))
        caption.value = text;
    objects_.put(node, caption, XFAAccessiblePart::caption);
}

// Adds state and value to a description that already has its role. The value is set in stages: by
// role first, then replaced by the mask for a password, or by the raw value if still empty.
void XFAAccessibleTree::describeWidget(
    XFAFieldImpl& field, XFALayoutNodeImpl& node, XFAAccessibleDescription& description)
{
    XFANodeImpl* widget = PeekXFAWidget(field);
    description.state |= stateOf(field, widget, description.role);
    // A document that can't be filled in makes fields read-only whatever their own access says.
    // Push buttons and signatures are exempt.
    if (description.role != Desc::pushButton && description.role != Desc::signature
        && !CanFillInForm(form_.getDocument(), nullptr))
        description.state |= Desc::readOnly;
    switch (description.role) {
    case Desc::imageMap:
        description.value = DescribeXFAImage(field);
        // Returns at once, because the fallback at the end would put the raw image value in place
        // of an empty description.
        return;
    case Desc::pushButton:
        description.text = GetCaptionText(&node, XFACaptionSource::node);
        break;
    case Desc::comboBox:
    case Desc::list: // people know entries by what they show
        description.value = GetShownXFAItems(field);
        break;
    case Desc::dateEditor:
        description.value = field.getFormattedValue();
        break;
    case Desc::signature:
        if (const CWidget* shown = form_.fields().findWidgetForFormNode(&field))
            DescribeSignatureWidget(form_.getDocument(), shown->getAnnot(), description);
        break;
    default:
        if (description.role == Desc::editableText)
            description.value = field.getFormattedValue();
        break;
    }
    const bool isText = description.role == Desc::editableText
        || description.role == Desc::dateEditor || description.role == Desc::comboBox;
    // While the field is being edited, cut text isn't reported.
    if (isText && !description.isEdited && IsXFATextCut(node))
        description.state |= Desc::cutOff;
    // This has to come after the switch, which has stored the readable password as editable text.
    // An empty mask stays empty, since the raw value is used only in the other branch.
    if (description.state & Desc::protectedText)
        description.value = MaskXFAPassword(*widget, field.getRawValueText());
    else if (description.value.isEmpty())
        description.value = field.getRawValueText();
}

// Takes the description by value and uses its parent as the place for the entries. A field without
// a display list gets no entries and no list part.
void XFAAccessibleTree::addChoices(
    XFAFieldImpl& field, XFALayoutNodeImpl& node, XFAAccessibleDescription description)
{
    const auto [display, save] = field.getItemLists(XFAFieldImpl::Items::peek);
    if (!display)
        return;
    AccessibleObject list = description.parent;
    // A combo box gets a list of its own between box and entries, marked invisible. After the
    // exchange `list` is that new part and `box` the combo box, so an editable combo box has its
    // text entry beside the list, not in it.
    if (description.role == Desc::comboBox) {
        XFAAccessibleDescription part
            = describePart(node, list, Desc::list, Desc::focusable | Desc::invisible);
        part.value = description.value;
        const AccessibleObject box
            = std::exchange(list, objects_.put(node, part, XFAAccessiblePart::list));
        if (PeekXFAWidget(field)->getFlag(XFATag::textEntry)) {
            part.parent = box;
            part.role = Desc::editableText;
            part.state = Desc::focusable;
            objects_.put(node, part, XFAAccessiblePart::textEntry);
        }
    }

    const std::unordered_set<xqString> selection = findSelection(field);
    XFANodeImpl* saved = save ? save->getFirstChild() : nullptr;
    std::vector<AccessibleObject> selected;
    std::size_t index = 0;
    for (XFANodeImpl* shown : display->children()) {
        const xqString text = textOf(shown);
        const bool isSelected = saved && selection.contains(textOf(saved));
        // Both lists advance together, even past an entry without text, or later entries would be
        // matched with the wrong stored value. The number counts such entries too: for "A", "" and
        // "C" the items get 0 and 2.
        saved = saved ? saved->getNextSibling() : nullptr;
        const std::size_t own = index++;
        if (text.isEmpty())
            continue;
        XFAAccessibleDescription item = describePart(node, list, Desc::listItem,
            Desc::focusable | (isSelected ? Desc::selected : Desc::noState));
        item.value = text;
        const AccessibleObject object = objects_.put(node, item, XFAAccessiblePart::item, own);
        if (isSelected)
            selected.push_back(object);
    }
    // During editing the selection isn't set from here.
    if (description.isEdited)
        return;
    Desc record;
    record.mask = Desc::selectedItemsField;
    // The record only points into `selected`, so the vector must live until the call below is
    // done. With nothing selected the count is 0 and is still passed on.
    record.selectedItems = selected.data();
    record.selectedItemCount = selected.size();
    Access.setObjectProperties(list, &record);
}

// Several are stored a line each.
xqString GetShownXFAItems(XFAFieldImpl& field)
{
    const xqString raw = field.getRawValueText();
    if (!raw.findChar('\n'))
        return field.getEditValue();
    xqString items;
    // The raw values "1" and "3", shown as "One" and "Three", become "One, Three". A value without
    // a display text stands for itself.
    std::istringstream lines{std::string(raw.view())};
    for (std::string line; std::getline(lines, line);) {
        const xqString shown = field.lookupDisplayText(xqString(line));
        items.append(items.isEmpty() ? "" : ", ").append(shown.isEmpty() ? xqString(line) : shown);
    }
    return items;
}

// Says only that there is an image, in the words of the user interface, and gives an empty string
// if the field has no data or reference for one.
xqString DescribeXFAImage(XFANodeImpl& field)
{
    auto* const image = castObject<XFAImageImpl>(PeekXFAValueContent(field));
    return image && !image->getHrefOrData().isEmpty()
        ? xqString(MakeUIStringTextByKey("$$$/Fields/HasImage").utf8())
        : xqString();
}

xqString MaskXFAPassword(XFANodeImpl& passwordEdit, const xqString& password)
{
    std::size_t end = 0;
    const xqString mask = passwordEdit.getText(XFATag::passwordChar);
    // Only the first code point of passwordChar is used. If it is zero, the result is empty and
    // not even the length is told.
    const char32_t character = mask.nextCodePoint(end);
    xqString masked;
    // Counts code points, not bytes, so an accented letter stored as one code point adds one mask
    // character: with "*", "né" gives "**".
    for (std::size_t i = character ? password.countCodePoints() : 0; i > 0; --i)
        masked.appendCodePoint(character);
    return masked;
}

// Replaces the name and value set so far if the annotation's handler can supply them; otherwise
// both stay. An empty value is filled later by describeWidget from the raw value.
void DescribeSignatureWidget(
    PDDoc document, PDAnnot annotation, XFAAccessibleDescription& description)
{
    ViewAnnotHandler* handler = PeluView.getAnnotHandlerByType(PDModel.getAnnotType(annotation));
    const auto ask = [&](std::int32_t kind) {
        const CAS::Text text;
        handler->getInfoText(handler, annotation, nullptr, kind, text.handle());
        return xqString(text.utf8());
    };
    if (handler && handler->getInfoText) {
        description.name = ask(0);
        description.value = ask(1);
    }
    // What verifying the signature has found, by the host's numbers for that.
    constexpr std::uint32_t states[] = {Desc::checked, Desc::checked, Desc::invalidSignature,
        Desc::checked, Desc::checked | Desc::invalidSignature};
    // Without the signature table the result is the array's size, which adds no state. A negative
    // answer becomes a huge number in the cast and fails the same test, so only 0 to 4 are looked
    // up; 4 adds both checked and invalidSignature.
    const auto found = DigSigHFT
        ? static_cast<std::size_t>(DigSigHFT.getSignatureFieldState(document, annotation, 0))
        : std::size(states);
    if (found < std::size(states))
        description.state |= states[found];
}
