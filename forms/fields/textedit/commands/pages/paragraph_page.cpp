/*
 * Shows and changes paragraph formatting: alignment, margins, spacing, first-line indent, line
 * spacing and direction. Tables tie simple controls to attributes, and both itemChanged and update
 * work from them; indents and line spacing need two controls together and have their own methods.
 * After a change, showChange has the displays refreshed. One flag, `isExactSpacingChosen_`,
 * carries the choice of exact spacing from itemChanged over to later updates.
 */
#include "forms/fields/textedit/commands/pages/paragraph_page.h"

#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/dialogkit/toolkit_items.h"
#include "forms/host/resources/resource_images.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>

namespace {

using Id = TextAttributeId;
using Value = TextAttributeValue;

// One button stands for one value of an attribute. Buttons with the same attribute form a group,
// of which update marks the one whose code matches.
struct AlignmentButton {
    ItemId item;
    Id attribute;
    std::int8_t code;
    const char* icon;
    UIStringId tooltip;
};
constexpr AlignmentButton buttons[] = {
    {"plft"_id, Id::alignment, Value::left, "C_TextLeft_N.png", IDS_PROPERTYALIGNLEFT_TOOLTIP},
    {"cntr"_id, Id::alignment, Value::centre, "C_TextCenter_N.png",
        IDS_PROPERTYALIGNCENTER_TOOLTIP},
    {"prgt"_id, Id::alignment, Value::right, "C_TextRight_N.png", IDS_PROPERTYALIGNRIGHT_TOOLTIP},
    {"dist"_id, Id::alignment, Value::justify, "C_TextJustify_N.png",
        IDS_PROPERTYALIGNJUSTIFIED_TOOLTIP},
    {"uppr"_id, Id::verticalAlignment, 0, "C_TextAbove_N.png", IDS_PROPERTYTEXTABOVE_TOOLTIP},
    {"midd"_id, Id::verticalAlignment, 1, "C_TextMiddle_N.png", IDS_PROPERTYTEXTMIDDLE_TOOLTIP},
    {"belw"_id, Id::verticalAlignment, 2, "C_TextBelow_N.png", IDS_PROPERTYTEXTBELOW_TOOLTIP},
};

struct LengthEntry {
    ItemId item;
    Id attribute;
};
// Adding a row is enough for a length to be both written and shown.
constexpr LengthEntry lengths[] = {{"left"_id, Id::leftMargin}, {"rght"_id, Id::rightMargin},
    {"abov"_id, Id::spaceBefore}, {"belo"_id, Id::spaceAfter}};

enum IndentKind { noIndent, firstLine, hanging }; // the entries of its pop-up

Fixed lengthIn(DialogItem entry)
{
    // The floor is one above the smallest 32-bit value, which has no positive counterpart:
    // chosenIndent negates this result, and -(-2147483648) would overflow.
    return std::max(PeluSupport.floatToFixed(UITCORE.getItemRealValue(entry)), -INT32_MAX);
}

void DrawPictureButton(ItemEvent event)
{
    // The client data is the icon's name from the `buttons` table.
    const auto* icon = static_cast<const char*>(UITCORE.getEventClientData(event));
    if (const DrawContext port = UITCORE.getEventPort(event))
        PeluViewUserInterface.drawImage(
            GetResourceImage(icon), UITCORE.getEventRect(event).widened(), port, 0);
}

void CreatePictureButton(DialogItem item, const AlignmentButton& description)
{
    const CUITPicturePushButton button{item};
    const KWTRect bounds = UITCORE.getItemBounds(button);
    // Both edges count as part of the button: bounds from 10 to 33 make a picture 24 wide.
    UITCORE.setPictureFormat(
        button, 1, bounds.right + 1 - bounds.left, bounds.bottom + 1 - bounds.top, 24);
    // The name is a string literal, so the pointer stays valid for as long as the button is drawn.
    // The cast only fits it to the client data type, and DrawPictureButton reads it as const
    // again.
    UITCORE.setDrawProc(
        button, hostCallback<DrawPictureButton>(), const_cast<char*>(description.icon));
    UITCORE.setItemOption(button, 1);
    // The copy gives the text a terminating null, and lasts until the call returns.
    UITCORE.setItemTooltip(
        button, std::u16string{MakeUIStringText(description.tooltip).units()}.c_str());
}

}

PeluTextEditParagraphPanel::PeluTextEditParagraphPanel()
    : PeluTextEditPropertyPanel("PPTextParagraph"_atom, IDS_TEXTPANEL_PARAGRAPH, 7210)
{
}

void PeluTextEditParagraphPanel::initControls()
{
    for (const AlignmentButton& button : buttons)
        CreatePictureButton(pageItem(button.item), button);
    if (const HostImage icon = GetResourceImage("C_TextSeparator_N.png"))
        separator_.init(pageItem("nada"_id), icon, false);
    // The order must match IndentKind, because the index of the chosen entry is compared with it.
    for (const UIStringId kind : {IDS_TEXTPANEL_NONE, IDS_TEXTPANEL_FIRST, IDS_TEXTPANEL_HANGING})
        AddListEntryFromResource(pageItem("frst"_id), kind);
    // The index of an entry is stored as the spacing code itself, so the order must follow the
    // codes.
    for (const UIStringId spacing : {IDS_TEXTPANEL_SINGLE, IDS_TEXTPANEL_15LINES,
             IDS_TEXTPANEL_DOUBLELINE, IDS_TEXTPANEL_EXACTLY})
        AddListEntryFromResource(pageItem("line"_id), spacing);
    SelectListEntryByIndex(pageItem("line"_id), 0);
}

void PeluTextEditParagraphPanel::itemChanged(
    PLTSInteractiveContext& context, DialogItem item, ItemId id)
{
    if (const auto button = std::ranges::find(buttons, id, &AlignmentButton::item);
        button != std::end(buttons)) {
        context.setAttribute(button->attribute, {.measured = {button->code}});
    } else if (const auto entry = std::ranges::find(lengths, id, &LengthEntry::item);
               entry != std::end(lengths)) {
        context.setAttribute(entry->attribute, {.length = lengthIn(item)});
    } else if (id == "byby"_id || id == "frst"_id) {
        // Either control changes the same attribute, so both are read together.
        context.setAttribute(Id::firstLineIndent, {.length = chosenIndent(id)});
    } else if (id == "line"_id) {
        const auto spacing = static_cast<std::int8_t>(GetSelectedListEntryIndex(item));
        // Remembered until another entry is chosen, so that update keeps the length field open
        // while the person has yet to fill it in.
        isExactSpacingChosen_ = spacing == Value::exactSpacing;
        context.setAttribute(Id::lineSpacing, {.measured = {spacing}});
    } else if (id == "atat"_id) {
        context.setAttribute(Id::lineSpacing, {.measured = {Value::exactSpacing, lengthIn(item)}});
    } else if (id == "pltr"_id || id == "prtl"_id) {
        // True if "pltr" was switched on or "prtl" was switched off, so either button alone
        // settles the direction.
        const bool isLeftToRight = UITCORE.getItemBooleanValue(item) == (id == "pltr"_id);
        context.setAttribute(Id::paragraphDirection,
            {.code = isLeftToRight ? Value::leftToRight : Value::rightToLeft});
    }
    showChange();
}

// Turns the pop-up and the amount into one signed length: above zero indents the first line, below
// zero makes it hang, and zero is no indent.
Fixed PeluTextEditParagraphPanel::chosenIndent(ItemId changed) const
{
    constexpr Fixed usual = fixedFromInt(12);
    const std::int32_t kind = GetSelectedListEntryIndex(pageItem("frst"_id));
    Fixed amount = lengthIn(pageItem("byby"_id));
    // Choosing a kind with the amount at 0 gives 12, as the indent would otherwise read back as
    // none. An amount of 18 is kept, and becomes -18 for a hanging indent. Choosing none drops it.
    if (changed == "frst"_id)
        amount = kind != firstLine && kind != hanging ? 0 : amount ? amount : usual;
    // An amount typed while the pop-up says none is returned as it is; if positive, the next
    // update shows it as a first-line indent.
    return kind == hanging ? -amount : amount;
}

void PeluTextEditParagraphPanel::update(PLTSInteractiveContext& context)
{
    for (const AlignmentButton& button : buttons) {
        // Without a value to read, the button is left as it was.
        if (const auto value = ReadAttribute(context, button.attribute))
            UITCORE.setItemBooleanValue(pageItem(button.item), value->code == button.code);
    }
    UITCORE.setItemVisible(pageItem("pclu"_id), PeluView.getBoolPref("Intl", "RTLUI", false));
    if (const auto direction = ReadAttribute(context, Id::paragraphDirection)) {
        UITCORE.setItemBooleanValue(pageItem("pltr"_id), direction->code == Value::leftToRight);
        UITCORE.setItemBooleanValue(pageItem("prtl"_id), direction->code == Value::rightToLeft);
    }
    for (const LengthEntry& entry : lengths) {
        if (const auto value = ReadAttribute(context, entry.attribute))
            UITCORE.setItemFloatValue(pageItem(entry.item), value->length);
    }
    if (const auto indent = ReadAttribute(context, Id::firstLineIndent))
        updateIndent(indent->length);
    updateLineSpacing(context);
}

void PeluTextEditParagraphPanel::updateIndent(Fixed indent)
{
    // The reverse of chosenIndent: -18 selects the hanging entry and shows 18 as the amount.
    SelectListEntryByIndex(pageItem("frst"_id),
        indent == 0      ? noIndent
            : indent > 0 ? firstLine
                         : hanging);
    UITCORE.setItemRealValue(pageItem("byby"_id), std::abs(PeluSupport.fixedToFloat(indent)));
}

void PeluTextEditParagraphPanel::updateLineSpacing(PLTSInteractiveContext& context)
{
    // Without a value the pop-up's text is cleared and the length field hidden. Once exact spacing
    // has been chosen, the pop-up is left alone, whatever code is read back.
    const auto spacing = ReadAttribute(context, Id::lineSpacing);
    if (!spacing)
        SetItemTextFromText(pageItem("line"_id), nullptr);
    else if (!isExactSpacingChosen_)
        SelectListEntryByIndex(pageItem("line"_id), spacing->measured.code);
    // The length and its labels show if exact spacing was read or has just been chosen, but not
    // without a value.
    const bool isExact
        = spacing && (isExactSpacingChosen_ || spacing->measured.code == Value::exactSpacing);
    for (const ItemId id : {"gAtt"_id, "atat"_id, "gPts"_id})
        UITCORE.setItemVisible(pageItem(id), isExact);
    if (spacing)
        UITCORE.setItemFloatValue(pageItem("atat"_id), spacing->measured.length);
}
