/*
 * Loads the options of the selected text fields into the dialog items and writes a changed item
 * back to the fields. A table of boxes says which options shut each other out: loading uses it to
 * disable items, and turning a box uses it to clear conflicting options first. A change goes from
 * onItemChanged to a handler for that kind of item, which edits the fields through applyToFields;
 * that ends with a reload, so the dialog shows what was really stored. Guards are tested between
 * edits, because a field may not outlast one.
 */
#include "forms/tools/dialogs/properties/panels.h"

#include "forms/fields/kinds/text/text_field.h"
#include "forms/fields/tree/service_fields.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/tools/dialogs/properties/options/default_values.h"
#include "forms/tools/dialogs/properties/options/field_options.h"
#include "forms/tools/dialogs/properties/options/selected_options.h"
#include "forms/tools/dialogs/properties/scripts/value_checks.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/name_notes.h"

#include <set>

namespace {

constexpr ItemId dflt = "dflt"_id, algn = "algn"_id, mult = "mult"_id, scrl = "scrl"_id;
constexpr ItemId limi = "limi"_id, mlen = "mlen"_id, pass = "pass"_id, file = "file"_id;
constexpr ItemId spel = "spel"_id, comb = "comb"_id, clen = "clen"_id, rich = "rich"_id;

constexpr std::int32_t longestDefault = 30000, mostCells = 999, mostCharacters = 1000000000;

// A check box, and what it does to other items.
struct Box {
    ItemId id;
    bool TextFieldOptions::*member;
    std::initializer_list<ItemId> excluded; // while it is on
    ItemId needsIt = 0; // to be on
    ItemId frozen = 0; // while it is on
};
// An exclusion between two boxes is entered on both sides, as pass names mult and mult names pass;
// keep it so when adding one. File selection needs scrolling to be on and then freezes it.
const Box boxes[] = {
    {mult, &TextFieldOptions::multiLine, {pass, file, comb}},
    {scrl, &TextFieldOptions::scroll, {comb}, file},
    {limi, &TextFieldOptions::limit, {file, comb}, mlen},
    {pass, &TextFieldOptions::password, {mult, file, spel, comb, rich}},
    {file, &TextFieldOptions::fileSelect, {dflt, mult, limi, pass, spel, comb, rich}, 0, scrl},
    {spel, &TextFieldOptions::spellCheck, {pass, file, comb}},
    {comb, &TextFieldOptions::comb, {mult, scrl, limi, pass, file, spel, rich}, clen},
    {rich, &TextFieldOptions::richText, {pass, file, comb}},
};

// Whether that state of the box leaves no room for the item.
bool rulesOut(const Box& box, bool on, ItemId id)
{
    return on ? std::ranges::count(box.excluded, id) > 0 : box.needsIt == id;
}

bool hasBuiltInFormat(const TextFieldOptions& options)
{
    // For such a format mustDisable withholds multiline, file selection and rich text, unless the
    // option is already on.
    return options.formatCategory != "General"_atom && options.formatCategory != "Custom"_atom;
}

// An option that is on can always be turned off, whatever else the file has set.
bool mustDisable(const SelectedOptions<TextFieldOptions>& options, ItemId id)
{
    // Items such as mlen have no box of their own and count as not on; the end check keeps
    // own->member from being read for them.
    const auto own = std::ranges::find(boxes, id, &Box::id);
    const bool isOn = own != std::end(boxes) && options.any(own->member);
    return options.any([&](const TextFieldOptions& each) {
        return (!isOn && hasBuiltInFormat(each) && (id == mult || id == file || id == rich))
            || std::ranges::any_of(boxes, [&](const Box& box) {
                   // Freezing is tested without regard to isOn, so scrolling stays locked during
                   // file selection. Exclusions do heed it: with password and multiline both set,
                   // multiline stays enabled because it is on, while comb, which is off, is
                   // disabled.
                   const bool on = each.*box.member;
                   return (on && box.frozen == id) || (!isOn && rulesOut(box, on, id));
               });
    });
}

FormString onOneLine(FormString text)
{
    text.replace(FormString::plain("\r"), FormString::plain(" "));
    return text;
}

bool showsDefault(CTextField& field)
{
    const FormString value = GetPlainValueText(field, FormString::pdfText);
    // An empty value does not count as showing the default, even when the default is empty too.
    return !value.isEmpty() && value == field.getDVText(FormString::pdfText);
}

// A value that is the default one gets or loses its line breaks.
bool followsDefaultToOtherLines(CTextField& field, bool multiLine)
{
    // The flag is switched by now but the value still has its old form. When multiline goes on,
    // the value x y z is therefore compared with the default of three lines put on one line. A
    // default without a break needs no conversion.
    const FormString value = GetPlainValueText(field, FormString::pdfText);
    const FormString byDefault = field.getDVText(FormString::pdfText);
    return byDefault.findChar(U'\r') >= 0
        && value == (multiLine ? onOneLine(byDefault) : byDefault);
}

// What a limit starts with. It cuts nothing off that the field has.
std::uint32_t firstLimitOf(CTextField& field)
{
    constexpr int usual = 10;
    const int ofDefault = field.getDVText(FormString::pdfText).charCount();
    // No default and an empty value give 10, and a default abc gives 3; a value of 21 characters
    // raises either to 21.
    return static_cast<std::uint32_t>(std::max(
        ofDefault ? ofDefault : usual, GetPlainValueText(field, FormString::pdfText).charCount()));
}

void applyOption(CTextField& field, ItemId id, bool on)
{
    const FieldGuard guard{field};
    // Returns whether the field can still be used after the flag is written; when it cannot, the
    // cases below leave it alone.
    const auto putFlag = [&](FieldFlag flag, bool set) {
        field.setFlags(set ? CPDField::addFlags : CPDField::clearFlags, flag);
        return static_cast<bool>(guard);
    };
    switch (id) {
    case scrl:
        // The PDF flags for scrolling and spell checking say "do not", so the state of the box is
        // inverted.
        putFlag(flagDoNotScroll, !on);
        return;
    case spel:
        putFlag(flagDoNotSpellCheck, !on);
        return;
    case file:
        if (putFlag(flagFileSelect, on))
            field.resetToDefault(false);
        return;
    case mult:
        if (putFlag(flagMultiline, on) && followsDefaultToOtherLines(field, on))
            field.resetToDefault(false);
        break;
    case pass:
        putFlag(flagPassword, on);
        break;
    case rich:
        field.setRichText(on);
        break;
    default:
        // A limit has no flag and goes straight to the length, while comb sets its flag first.
        // Both share the stored maximum length, and 0 removes it.
        if (id == limi || putFlag(flagComb, on))
            field.setMaxLen(on ? firstLimitOf(field) : 0);
    }
    if (guard)
        field.regenerateAppearances({}, false);
}

class CPropsOptionsText : public CFieldPropertyPanel {
public:
    CPropsOptionsText()
        : CFieldPropertyPanel({"PPOptionsText", IDS_TAB_TEXT, 7090, "PI_Forms_OptionsText"})
    {
    }

private:
    void initItems() override;
    void loadFromWidgets() override;
    void onItemChanged(ItemId id) override;

    void showCount(ItemId id, std::int32_t count, bool agreed);
    void applyToFields(const std::function<void(CTextField&, CWidget&, const FieldGuard&)>& edit);
    void turnOption(const Box& box);
    void takeAlignment();
    void takeCount(ItemId id);
    void takeDefaultValue();
};

void CPropsOptionsText::initItems()
{
    addListEntries(algn, {IDS_ALIGN_LEFT, IDS_ALIGN_CENTER, IDS_ALIGN_RIGHT});
    UITCORE.setItemMaxIntValue(getItem(clen), mostCells);
    UITCORE.setItemMaxIntValue(getItem(mlen), mostCharacters);
    trackItems({dflt, "sdfl"_id, algn, "salg"_id, mult, scrl, limi, "slim"_id, mlen, pass, file,
        spel, comb, clen, "scom"_id, rich});
}

void CPropsOptionsText::showCount(ItemId id, std::int32_t count, bool agreed)
{
    // The minimum is 1 when the fields differ or share a count above 0. A shared count of 0 needs
    // a minimum of 0, or the item could not hold it.
    UITCORE.setItemMinIntValue(getItem(id), count > 0 || !agreed);
    setItemText(id, agreed ? CAS::Text::fromInt(count) : CAS::Text{});
    // Keeps the default within the count: 4 allows 4 characters, while 1000000 still allows no
    // more than 30000.
    if (agreed && count > 0)
        UITCORE.setItemTextLimit(getItem(dflt), std::min(count, longestDefault));
}

void CPropsOptionsText::loadFromWidgets()
{
    const SelectedOptions options{ReadTextFieldOptions, widgets, viewDocument};
    if (!options)
        return;
    const TextFieldOptions& first = options.first();
    setItemText(
        dflt, options.agree(&TextFieldOptions::defaultValue) ? first.defaultValue : CAS::Text{});
    // The widest limit comes first, since showCount narrows it where the fields share a count; the
    // other order would undo that.
    UITCORE.setItemTextLimit(getItem(dflt), longestDefault);
    selectListEntry(algn, first.alignment, options.agree(&TextFieldOptions::alignment));
    showCount(mlen, first.maxLength, options.agree(&TextFieldOptions::maxLength));
    showCount(clen, first.combCount, options.agree(&TextFieldOptions::combCount));
    for (const Box& box : boxes)
        setItemChecked(box.id, first.*box.member, options.agree(box.member));
    for (const ItemId id : {dflt, mult, scrl, limi, mlen, pass, file, spel, comb, clen, rich})
        enableItem(id, !mustDisable(options, id));

    // The first widget stands for the whole selection here. There is one, as options would
    // otherwise be empty.
    const bool isOfService = IsSivornWidgetInForm(widgets.front());
    SetItemTextFromResource(
        getItem(pass), isOfService ? IDS_FieldProps_Masked : IDS_FieldProps_Password);
    // Has to come after the loop above, which could enable these items again.
    if (isOfService)
        enableItems({spel, rich, limi, mlen, "slim"_id, comb, clen, "scom"_id}, false);
}

void CPropsOptionsText::onItemChanged(ItemId id)
{
    if (const auto box = std::ranges::find(boxes, id, &Box::id); box != std::end(boxes))
        turnOption(*box);
    else if (id == algn)
        takeAlignment();
    else if (id == mlen || id == clen)
        takeCount(id);
    else if (id == dflt)
        takeDefaultValue();
}

void CPropsOptionsText::applyToFields(
    const std::function<void(CTextField&, CWidget&, const FieldGuard&)>& edit)
{
    applyToWidgets([&](CPDField& field, CWidget& widget) {
        // Fields of another kind in the selection are passed over.
        if (auto* text = dynamic_cast<CTextField*>(&field))
            edit(*text, widget, FieldGuard{field});
    });
    reload();
}

// Of the other options, only those go that this change rules out.
void CPropsOptionsText::turnOption(const Box& box)
{
    const bool on = isItemChecked(box.id);
    applyToFields([&](CTextField& field, CWidget& widget, const FieldGuard& guard) {
        // Read anew on each call, because an earlier one may have changed the same field. A field
        // already in the wanted state is skipped, so its length is not computed again.
        const std::optional<TextFieldOptions> before
            = ReadTextFieldOptions(widget.getAnnot(), viewDocument);
        if (!before || (*before).*box.member == on)
            return;
        // Conflicting options go first. Limit and comb share the stored length: if limit were
        // turned off after comb came on, it would write 0 over the new cell count.
        for (const Box& other : boxes)
            if (guard && (*before).*other.member && rulesOut(box, on, other.id))
                applyOption(field, other.id, false);
        if (guard)
            applyOption(field, box.id, on);
    });
}

void CPropsOptionsText::takeAlignment()
{
    const auto alignment = takeListChoice(algn);
    if (!alignment)
        return;
    applyToFields([&](CTextField& field, CWidget& widget, const FieldGuard& guard) {
        const WidgetGuard widgetGuard{widget};
        widget.setAlignment(static_cast<std::uint32_t>(*alignment));
        if (widgetGuard)
            widget.regenerateAppearance();
        // A rich text value that is not the default is left as it is, since a reset would lose the
        // answer.
        if (guard && field.getFlags() & flagRichText && showsDefault(field))
            field.resetToDefault(false); // whose style has the alignment
    });
}

void CPropsOptionsText::takeCount(ItemId id)
{
    const CAS::Text typed = getItemText(id);
    // Fields with different counts load as an empty item, which must not be taken for 0.
    if (typed.isEmpty())
        return;
    // An entry such as 12a is dropped and the stored count shown again.
    if (!isNumericText(typed))
        return reload();
    const auto count = static_cast<std::uint32_t>(UITCORE.getItemIntValue(getItem(id)));
    std::set<std::u16string> longer;
    applyToFields([&](CTextField& field, CWidget&, const FieldGuard& guard) {
        // Measured before the field is changed. A count of 0 sets no limit, so nothing exceeds it.
        // The set holds a name once, even when several widgets of the field are selected.
        const auto length = GetPlainValueText(field, FormString::pdfText).charCount();
        if (count > 0 && static_cast<std::uint32_t>(length) > count)
            longer.insert(field.getFullName().units());
        // A value longer than the count is kept whole, and the note below tells of it by field
        // name.
        field.setMaxLen(count, CTextField::LongValue::stays);
        if (guard)
            field.regenerateAppearances({}, false);
    });
    ShowNoteWithNames(
        viewDocument, MakeUIStringTextByKey("$$$/Dialogs/FieldProperties/LongValues"), longer);
}

void CPropsOptionsText::takeDefaultValue()
{
    CAS::Text typed = getItemText(dflt);
    // The pairs go first: replacing the single \n first would turn \r\n into two breaks.
    typed.replaceCString("\r\n", CAS::Text::fromChar('\r'));
    typed.replaceCString("\n", CAS::Text::fromChar('\r'));
    const FormString value = FormString::fromText(typed.handle());
    // An empty default skips the scripts. After a refusal nothing has been written, so reload
    // brings back the old text, which is then selected for typing over.
    if (!typed.isEmpty()
        && !CheckValueWithFieldScripts(getDocument(), widgets, value, IDS_ERROR_TEXTDEFAULTFORMAT,
            IDS_ERROR_TEXTDEFAULTVALIDATE)) {
        reload();
        UITCORE.activateItem(getItem(dflt), true);
        UITCORE.selectItemText(getItem(dflt));
        return;
    }
    DefaultTakers takers;
    applyToFields([&](CTextField& field, CWidget&, const FieldGuard& guard) {
        // Also covers a field met again through another of its widgets.
        if (field.getDVText(FormString::pdfText) == value)
            return;
        // Has to be asked while the field still has its old default; setDVFromText replaces it.
        const bool follows = takers.follows(field);
        field.setDVFromText(typed.isEmpty() ? nullptr : typed.handle());
        if (!guard || !follows)
            return;
        field.resetToDefault(false);
        // Marks the value as one that came from the default, so that a later default is followed
        // as well: with 5 and then 6 typed, the value ends as 6.
        if (guard)
            DefaultTakers::given(field);
    });
}

}

std::unique_ptr<CFieldPropertyPanel> NewTextOptionsPanel()
{
    return std::make_unique<CPropsOptionsText>();
}
