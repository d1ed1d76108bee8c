/*
 * Shows and changes the character formatting of edited text: typeface, size, style, colour,
 * underline, baseline shift, run direction and digits. Changes arrive in itemChanged by item id,
 * or in onColourChosen from the colour picker, and are written to the edit's context. Both then
 * call showChange so that the displays are refreshed. In the other direction, update reads the
 * attributes back into the controls. It also remembers the current size and the document whose
 * fonts are listed, which later calls compare against.
 */
#include "forms/fields/textedit/commands/pages/font_page.h"

#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "pellumo/api/color_picker.h"

#include <algorithm>

namespace {

using Id = TextAttributeId;
using Value = TextAttributeValue;

// The title also serves as the id of the pop-up entry, so a choice is found again by title, and an
// attribute's value by kind.
struct UnderlineEntry {
    UIStringId title;
    std::int8_t kind;
};
constexpr UnderlineEntry underlines[] = {{IDS_TEXTPANEL_NOUNDER, Value::noLine},
    {IDS_TEXTPANEL_UNDER, Value::singleLine}, {IDS_TEXTPANEL_DOUBLEUNDER, Value::doubleLine},
    {IDS_TEXTPANEL_WORDUNDER, Value::singleWords}, {IDS_TEXTPANEL_WORDDBUNDER, Value::doubleWords}};

constexpr ItemId directionRadios[] = {"taut"_id, "tltr"_id, "trtl"_id}; // by Value::Direction

// Accepts "12" and "10.5", but not "1.2.3", "-4" or "12 pt". Empty text and a lone point pass too,
// and are left to ParseFontSize.
bool IsDecimalNumberText(std::u16string_view text)
{
    return text.find_first_not_of(u"0123456789.") == text.npos
        && std::ranges::count(text, u'.') <= 1;
}

}

PeluTextEditFontPanel::PeluTextEditFontPanel()
    : PeluTextEditPropertyPanel("PPTextFont"_atom, IDS_TEXTPANEL_FONT, 7200)
{
}

void PeluTextEditFontPanel::initControls()
{
    fontList_
        = std::make_unique<CKWTFontNameWidget>(pageItem("fnpu"_id), typefaceListFlags, nullptr);
    for (const UIStringId size : offeredFontSizes)
        AddListEntryFromResource(pageItem("size"_id), size);
    // The entries are added in table order, because update selects them by their index in the
    // table.
    for (const UnderlineEntry& underline : underlines)
        UITCORE.setEntryId(
            AddListEntryFromResource(pageItem("undr"_id), underline.title), underline.title);
    // The picker keeps `this` as its client data and reports through onColourChosen, not through
    // itemChanged.
    const ColorPickerRecord picker{.item = pageItem("colr"_id),
        .color = {1},
        .options = {1, 1},
        .picked = hostCallback<onColourChosen>(),
        .clientData = this};
    colourPicker_ = PeluViewUserInterface.newColorPicker(&picker);
}

void PeluTextEditFontPanel::itemChanged(PLTSInteractiveContext& context, DialogItem item, ItemId id)
{
    switch (id) {
    case "bold"_id:
    case "ital"_id:
        context.setAttribute(
            id == "bold"_id ? Id::bold : Id::italic, {.flag = UITCORE.getItemBooleanValue(item)});
        break;
    case "strk"_id:
        context.setAttribute(Id::lineThrough, {.code = UITCORE.getItemBooleanValue(item)});
        break;
    case "undr"_id: {
        // The entry id is the title that initControls stored. If no title matches, a single line
        // is applied.
        const auto chosen = std::ranges::find(
            underlines, UITCORE.getEntryId(GetSelectedListEntry(item)), &UnderlineEntry::title);
        context.setAttribute(Id::underline,
            {.code
                = chosen == std::end(underlines) ? std::int8_t{Value::singleLine} : chosen->kind});
        break;
    }
    case "shft"_id: // the entry counts upwards
        context.setAttribute(
            Id::baselineShift, {.length = -std::max(UITCORE.getItemFloatValue(item), -INT32_MAX)});
        break;
    case "taut"_id:
    case "tltr"_id:
    case "trtl"_id:
        // A radio button that is being switched off is ignored; only the one switched on says
        // which direction is wanted.
        if (UITCORE.getItemBooleanValue(item)) {
            // The position in the table is the code, so "trtl" gives 2. Reordering the table would
            // change what is written.
            const auto direction = std::ranges::find(directionRadios, id) - directionRadios;
            context.setAttribute(Id::runDirection, {.code = static_cast<std::int8_t>(direction)});
        }
        break;
    case "digi"_id:
        context.setAttribute(Id::digits,
            {.digitZero = GetDigitSetZero(digitChoices_, GetSelectedListEntryIndex(item))});
        break;
    case "fnpu"_id:
        WriteTypeface(context, fontList_->getEntryKey(GetSelectedListEntryIndex(item)));
        break;
    case "size"_id:
        applySizeText(context, GetItemText(item));
        break;
    default:
        // An item that is not handled here changes nothing, so the refresh below is skipped.
        return;
    }
    // The edit may have ended when the attribute was set, so `context` must not be used from here
    // on.
    showChange();
}

void PeluTextEditFontPanel::applySizeText(PLTSInteractiveContext& context, const CAS::Text& text)
{
    // Text that is not a plain number counts as 0, which is never applied. Retyping the current
    // size is ignored as well. When the selection has several sizes, `currentSize_` is 0, so any
    // size that parses to something else is applied to all of it.
    const double size = IsDecimalNumberText(text.units()) ? ParseFontSize(text) : 0;
    if (size != 0 && size != currentSize_)
        context.setAttribute(Id::size, {.size = size});
}

void PeluTextEditFontPanel::onColourChosen(const HostColor& color, void* data)
{
    auto& page = *static_cast<PeluTextEditFontPanel*>(data);
    // The picker passes no context, so the edit is looked up now; it may have ended while the
    // picker was open.
    if (PLTSInteractiveContext* context = page.findContext())
        WriteTextColor(*context, color);
    page.showChange();
}

void PeluTextEditFontPanel::update(PLTSInteractiveContext& context)
{
    // The exchange stores the new document and yields the old one, so the font list is rebuilt
    // only when the document differs from the last one shown.
    if (const CosDoc document = context.getCosDocument();
        document != std::exchange(document_, document))
        fontList_->setDocumentAndRefresh(document);
    const Atom typeface = ReadTypeface(context);
    typeface == Atom::none ? fontList_->clearSelection() : fontList_->selectFont(typeface);
    currentSize_ = ReadFontSize(context);
    SetItemTextFromText(pageItem("size"_id), FormatFontSize(currentSize_).handle());

    if (const auto shift = ReadAttribute(context, Id::baselineShift))
        UITCORE.setItemFloatValue(pageItem("shft"_id), shift->length);
    // Where ReadAttribute yields nothing, the control keeps what it showed before. A kind that is
    // not in the table shows as the first entry, no underline.
    if (const auto underline = ReadAttribute(context, Id::underline)) {
        const auto entry = std::ranges::find(underlines, underline->code, &UnderlineEntry::kind);
        SelectListEntryByIndex(pageItem("undr"_id),
            entry == std::end(underlines) ? 0 : static_cast<std::int32_t>(entry - underlines));
    }
    for (const auto& [item, id] : {std::pair{"bold"_id, Id::bold}, {"ital"_id, Id::italic}}) {
        if (const auto style = ReadAttribute(context, id))
            UITCORE.setItemBooleanValue(pageItem(item), style->flag);
    }
    if (const auto line = ReadAttribute(context, Id::lineThrough))
        UITCORE.setItemBooleanValue(pageItem("strk"_id), line->code == 1);
    const std::optional<HostColor> color = ReadTextColor(context);
    // A null colour tells the picker that there is no single colour to show.
    PeluViewUserInterface.setColorPickerColor(colourPicker_, color ? &*color : nullptr);
    updateOptions(context);
}

void PeluTextEditFontPanel::updateOptions(PLTSInteractiveContext& context)
{
    const bool hasDirection = context.allowsTextDirection();
    // Native digits are offered only if they differ from the ordinary ones, that is, if their zero
    // is not U+0030.
    const bool hasDigits = context.allowsNativeDigits() && context.getNativeDigitZero() != U'0';
    UITCORE.setItemVisible(pageItem("opcl"_id), hasDirection || hasDigits);
    UITCORE.setItemVisible(pageItem("tdir"_id), hasDirection);
    const auto direction = ReadAttribute(context, Id::runDirection);
    // `code` counts along with the radio buttons: a direction of 1 marks "tltr" and clears the
    // other two.
    for (std::int8_t code = 0; const ItemId radio : directionRadios) {
        UITCORE.setItemVisible(pageItem(radio), hasDirection);
        if (direction)
            UITCORE.setItemBooleanValue(pageItem(radio), direction->code == code++);
    }

    const DialogItem digits = pageItem("digi"_id);
    UITCORE.setItemVisible(pageItem("digl"_id), hasDigits);
    UITCORE.setItemVisible(digits, hasDigits);
    if (!hasDigits)
        return;
    // Filled once and kept, since update runs again and again and would otherwise append the same
    // entries each time.
    if (digitChoices_.empty()) {
        digitChoices_ = ListDigitSets(static_cast<char16_t>(context.getNativeDigitZero()));
        for (const CAS::Text& choice : digitChoices_)
            AddListEntry(digits, choice.handle());
    }
    // Without a value for the digits, the default zero is looked up instead.
    const char32_t zero = ReadAttribute(context, Id::digits).value_or(Value{}).digitZero;
    SelectListEntryByIndex(digits, FindDigitSet(digitChoices_, static_cast<char16_t>(zero)));
}
