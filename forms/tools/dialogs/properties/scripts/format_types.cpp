/*
 * Holds one class per kind of format, each translating between the items of the format panel and
 * the scripts of a field. The panel calls load() to fill the items from the scripts,
 * onItemChanged() to learn whether something is to be written, and apply() to build the scripts
 * again. The numeric types keep the parsed settings between these calls, while the others read the
 * items when needed. All of them work on the scripts of the tab they were made with, which must
 * outlive them. At the end, a table ties category numbers to stored names and labels, and a
 * factory makes the matching object.
 */
#include "forms/tools/dialogs/properties/scripts/format_types.h"

#include "forms/document/scripts/events/script_event.h"
#include "forms/fields/base/field.h"
#include "forms/fields/formats/format_settings.h"
#include "forms/fields/support/type_defaults.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/script_engine/brackets.h"
#include "forms/host/script_engine/ces.h"
#include "forms/host/script_engine/string_escapes.h"
#include "forms/host/tables/atoms.h"

#include <algorithm>

namespace {

struct Category {
    // The name a field's scripts store for the category. FindFormatCategory() compares it as an
    // atom, so a changed spelling would make existing fields load as general.
    const char* name;
    FormatStrings strings;
};
// Joins the three ids from one word: DATE gives IDS_FORMAT_DATE_NAME, IDS_FORMAT_DATE_DESC and
// IDS_FORMAT_DATE_CLUSTER.
#define STRINGS(NAME)                                                                              \
    {                                                                                              \
        IDS_FORMAT_##NAME##_NAME, IDS_FORMAT_##NAME##_DESC, IDS_FORMAT_##NAME##_CLUSTER            \
    }
// The rows must follow the numbers of FormatCategory, because the table is indexed by them and an
// index is turned back into a category.
constexpr Category categories[formatCategoryCount] = {
    {"General", STRINGS(GENERAL)},
    {"Number", STRINGS(NUMBER)},
    {"Percent", STRINGS(PERCENT)},
    {"Date", STRINGS(DATE)},
    {"Time", STRINGS(TIME)},
    {"Special", STRINGS(SPECIAL)},
    {"Custom", STRINGS(CUSTOM)},
    {"SecureMasked", STRINGS(SECURE_MASKED)},
};
#undef STRINGS

constexpr ItemId decimalsItem = "c0p1"_id, separatorsItem = "c0p2"_id;
constexpr ItemId currencyItem = "c0p3"_id, positionItem = "c0p4"_id;
constexpr ItemId parenthesesItem = "c0b1"_id, redItem = "c0b2"_id;
constexpr ItemId listItem = "c1l1"_id, patternItem = "c1e1"_id;

// The strings PREFIX1, PREFIX2 and so on, as far as they go.
std::vector<CAS::Text> loadNumberedStrings(const std::string& prefix)
{
    std::vector<CAS::Text> texts;
    for (;;) {
        // The next number follows from the count so far: after two strings, number 3 is asked for.
        // The first empty text ends the list, so a gap in the numbering hides whatever comes after
        // it.
        CAS::Text text = MakeUIStringTextByKey(prefix + std::to_string(texts.size() + 1));
        if (text.isEmpty())
            return texts;
        texts.push_back(std::move(text));
    }
}

CAS::Text withoutEscapes(const CAS::Text& text)
{
    return DecodeScriptStringEscapes(FormString::fromText(text.handle())).toText();
}

// A script that fails leaves the value as it is.
CAS::Text runFormatScript(const FieldScripts& scripts, const char* value)
{
    // The script changes this value in place through the event, which borrows it. It is therefore
    // declared before the event, so that it outlives it, and is read after the run.
    FormString sample{value, FormString::pdfDocEncoding};
    ScriptEvent event{scripts.document, "Field"_atom, "Format"_atom};
    event.putBool("bWillCommit", true);
    event.lend("esValue", sample);
    event.run(FormString::fromText(scripts.format.handle()));
    return sample.toText();
}

// General means no format at all, so applying it empties both scripts. It adds no items or options
// of its own.
class CGeneralFormat : public CFormatType {
public:
    using CFormatType::CFormatType;

    void apply() override { tab.scripts.format = tab.scripts.keystroke = {}; }
};

// The settings are the working copy: load() parses them from the scripts, a changed item alters
// one part of them, and apply() builds both scripts from the whole. Parts that no item has touched
// thus keep their parsed values.
class CNumberFormat : public CFormatType {
public:
    explicit CNumberFormat(CFormatTab& tab)
        : CFormatType(tab)
    {
        constexpr const char* prefix = "IDS_PNFCS_MENU_";
        for (const CAS::Text& label : loadNumberedStrings(prefix)) {
            // One currency is added per label, so this number stays in step with the label at
            // hand. The same key with a suffix leads to the symbol as scripts write it and to its
            // older form.
            const std::string key = prefix + std::to_string(currencies_.size() + 1);
            const CAS::Text inScript = MakeUIStringTextByKey(key + "_SYM");
            const Currency& added = currencies_.emplace_back(Currency{inScript,
                withoutEscapes(inScript), withoutEscapes(MakeUIStringTextByKey(key + "_LEGACYJ"))});
            // The symbol itself is the list entry. The label is used where there is no symbol to
            // show, as for an entry that stands for no currency.
            AddListEntry(
                tab.getItem(currencyItem), (inScript.isEmpty() ? label : added.symbol).handle());
        }
    }

    std::vector<ItemId> getItemIds() const override
    {
        return {"c0s1"_id, decimalsItem, "c0s2"_id, separatorsItem, "c0s3"_id, currencyItem,
            "c0s4"_id, positionItem, "c0c1"_id, parenthesesItem, redItem, "stex"_id, "stet"_id};
    }

    void load() override
    {
        settings_ = ParseNumberFormatScript(tab.scripts);
        tab.selectListEntry(decimalsItem, settings_.decimals);
        tab.selectListEntry(separatorsItem, settings_.separatorStyle);
        showCurrency();
        tab.selectListEntry(positionItem, settings_.currencyPosition);
        tab.setItemChecked(redItem, settings_.isRed());
        // Styles 2 and 3 are the ones with parentheses; see onItemChanged() for how the number is
        // put together.
        tab.setItemChecked(
            parenthesesItem, settings_.negativeStyle == 2 || settings_.negativeStyle == 3);
    }

    bool onItemChanged(ItemId id) override
    {
        if (id == redItem || id == parenthesesItem) {
            // Red adds 1 and parentheses add 2, so neither gives 0, red alone 1, parentheses alone
            // 2 and both together 3.
            settings_.negativeStyle
                = tab.isItemChecked(redItem) + 2 * tab.isItemChecked(parenthesesItem);
            return true;
        }
        const std::int32_t index = tab.getSelectedListIndex(id);
        if (id == decimalsItem) {
            settings_.decimals = static_cast<std::int16_t>(index);
        } else if (id == separatorsItem) {
            settings_.separatorStyle = index;
        } else if (id == positionItem) {
            settings_.currencyPosition = index;
            settings_.currency.removeSpaces(false);
        } else if (index < std::ssize(currencies_)) {
            settings_.currency = currencies_[index].inScript;
            // Removes that extra entry, which is no longer needed once one of the known currencies
            // has been chosen.
            showCurrency();
        }
        return true;
    }

    void apply() override { BuildNumberFormatScripts(settings_, tab.scripts); }

    // The script may have left the text red.
    CFormatTab::Edit getSideEffect(ItemId id) const override
    {
        // Needed just when red has been switched off by this very change. In other cases a null
        // edit leaves the colours alone.
        if (id != redItem || tab.isItemChecked(redItem))
            return nullptr;
        return [](CPDField& field, CWidget& widget) {
            const ColorSpec black;
            // Sets the colour for the field type's defaults as well as for the widget.
            StoreColorDefault(field.getType(), "TextColor", black);
            widget.setTextAttributes({.fillColor = black}, maskFillColor);
        };
    }

    FormatSample makeSample() const override
    {
        // A negative value with thousands and four decimals makes the separators, the rounding and
        // the negative style visible. Red is passed along separately, because running the script
        // yields text alone.
        return {runFormatScript(tab.scripts, "-4123.0345"), settings_.isRed()};
    }

private:
    struct Currency {
        CAS::Text inScript; // with escapes
        CAS::Text symbol;
        CAS::Text legacySymbol; // what Japanese versions wrote; mostly empty
    };

    // A symbol that is none of ours has an entry of its own, as long as the field has it.
    void showCurrency()
    {
        const DialogItem list = tab.getItem(currencyItem);
        const auto known = static_cast<std::int32_t>(currencies_.size());
        // At most one entry can follow the known ones, and it goes before a new one may be added,
        // so that symbols of earlier fields don't pile up.
        if (UITCORE.getEntryCount(list) > known)
            UITCORE.removeEntry(list, known);
        CAS::Text symbol = withoutEscapes(settings_.currency);
        // If decoding leaves nothing, the text is used as it was written, so that the field's
        // symbol still shows up in the list.
        if (symbol.isEmpty())
            symbol = settings_.currency;
        symbol.removeSpaces(false);
        const auto found = std::ranges::find_if(currencies_, [&](const Currency& each) {
            // The older form is compared only for a symbol that isn't empty. As most older forms
            // are empty, a field without a currency would otherwise match the first of them.
            return each.symbol.units() == symbol.units()
                || (!symbol.isEmpty() && each.legacySymbol.units() == symbol.units());
        });
        if (found == currencies_.end())
            AddListEntry(list, symbol.handle());
        // This also works for a symbol that wasn't found: with 30 known currencies the added entry
        // has index 30, which is also the distance from begin() to end().
        tab.selectListEntry(currencyItem, static_cast<std::int32_t>(found - currencies_.begin()));
        // Without a symbol there is nothing to place before or after the number.
        tab.enableItem(positionItem, !symbol.isEmpty());
    }

    // In the order of the list entries, so that an index in the list is an index here.
    std::vector<Currency> currencies_;
    NumberFormatSettings settings_;
};

// Works like the number format, with decimals and separators as its only settings.
class CPercentFormat : public CFormatType {
public:
    using CFormatType::CFormatType;

    std::vector<ItemId> getItemIds() const override
    {
        return {"c0s1"_id, decimalsItem, "c0s2"_id, separatorsItem, "stex"_id, "stet"_id};
    }

    void load() override
    {
        settings_ = ParsePercentFormatScript(tab.scripts);
        tab.selectListEntry(decimalsItem, settings_.decimals);
        tab.selectListEntry(separatorsItem, settings_.separatorStyle);
    }

    bool onItemChanged(ItemId id) override
    {
        if (id == decimalsItem)
            settings_.decimals = static_cast<std::int16_t>(tab.getSelectedListIndex(id));
        else
            settings_.separatorStyle = tab.getSelectedListIndex(id);
        return true;
    }

    void apply() override { BuildPercentFormatScripts(settings_, tab.scripts); }
    FormatSample makeSample() const override { return {runFormatScript(tab.scripts, "67.32342")}; }

private:
    PercentFormatSettings settings_;
};

// A list of formats, whose last entry lets the person write a pattern of his own. That is written
// when he has, and not when he picks the entry.
class CListFormat : public CFormatType {
public:
    CListFormat(CFormatTab& tab, std::vector<CAS::Text> labels, UIStringId customLabel)
        : CFormatType(tab)
        , optionLabels(std::move(labels))
        , customEntryIndex(static_cast<std::int32_t>(optionLabels.size()))
    {
        optionLabels.push_back(MakeUIStringText(customLabel));
    }

    std::vector<ItemId> getItemIds() const override
    {
        // The pattern item appears only with the last entry, so the panel has to ask again after a
        // new selection.
        return isCustom() ? std::vector{listItem, patternItem} : std::vector{listItem};
    }

    bool onItemChanged(ItemId id) override
    {
        if (id == patternItem)
            return true;
        // Returning false for the last entry keeps the old scripts until a pattern is entered. The
        // panel still refreshes its items, which brings up the pattern item.
        if (isCustom() || tab.getSelectedListIndex(listItem) < 0)
            return false;
        // Picking a ready-made entry discards the own pattern, so that the last entry starts out
        // blank if it is chosen later.
        tab.setItemText(patternItem, {});
        return true;
    }

protected:
    bool isCustom() const { return tab.getSelectedListIndex(listItem) == customEntryIndex; }

    void fillList(std::int32_t selected, const CAS::Text& ownPattern)
    {
        // The list is built from scratch because load() can run many times on the same item.
        ClearListItem(tab.getItem(listItem));
        for (const CAS::Text& label : optionLabels)
            AddListEntry(tab.getItem(listItem), label.handle());
        // Comes before the pattern is set, as isCustom() looks at the selection.
        tab.selectListEntry(listItem, selected);
        tab.setItemText(patternItem, isCustom() ? ownPattern : CAS::Text{});
    }

    std::vector<CAS::Text> optionLabels;
    const std::int32_t customEntryIndex;
};

// Dates and times, whose entries are the patterns themselves.
class CMomentFormat : public CListFormat {
public:
    using Read = CAS::Text(const FieldScripts&);
    using Write = void(const CAS::Text&, FieldScripts&);

    // The same class serves dates and times; they differ in the prefix of their patterns and in
    // the two functions that read and write the scripts.
    CMomentFormat(CFormatTab& tab, const char* labelPrefix, Read* read, Write* write)
        : CListFormat(tab, loadNumberedStrings(labelPrefix), IDS_FORMAT_CUSTOM_NAME)
        , read_(read)
        , write_(write)
    {
    }

    std::vector<ItemId> getItemIds() const override
    {
        std::vector<ItemId> ids = CListFormat::getItemIds();
        ids.insert(ids.end(), {"stex"_id, "stet"_id});
        return ids;
    }

    void load() override
    {
        const CAS::Text pattern = read_(tab.scripts);
        std::int32_t index = 0;
        // Without a match the index stops at customEntryIndex. With three known patterns, an
        // unknown one gives 3, the last entry, and is shown there as the user's own.
        while (index < customEntryIndex && optionLabels[index].compare(pattern) != 0)
            ++index;
        fillList(index, pattern);
    }

    void apply() override { write_(getPattern(), tab.scripts); }

    FormatSample makeSample() const override
    try {
        // The sample comes from util.printd with the present moment, not from the format script.
        // It therefore follows a pattern that is still being typed and hasn't reached the scripts.
        const StScriptContext bracket{ESHFT.getWorkContext()};
        const CES::Context context{bracket.get()};
        return {*CES::GetGlobalObject(context)
                     .prop("util")
                     .prop("printd")
                     .call2(CES::Val::fromText(context, getPattern().handle()),
                         CES::NewObject(context, "Date"))
                     .toText()};
    } catch (const CES::Val&) {
        // A script error, for instance over a pattern that can't be used, leaves the sample empty.
        return {};
    }

private:
    CAS::Text getPattern() const
    {
        // The label of the last entry is a name and not a pattern, so in that case the text comes
        // from the pattern item.
        return isCustom() ? tab.getItemText(patternItem)
                          : GetEntryText(GetSelectedListEntry(tab.getItem(listItem)));
    }

    Read* const read_;
    Write* const write_;
};

// The index of an entry is the kind of special format, in both directions, so the order of the
// labels below must match the numbers the format scripts use. The last entry takes a mask.
class CSpecialFormat : public CListFormat {
public:
    explicit CSpecialFormat(CFormatTab& tab)
        : CListFormat(tab,
            {MakeUIStringText(IDS_PSF_ZIP), MakeUIStringText(IDS_PSF_ZIP_PLUS_4),
                MakeUIStringText(IDS_PSF_PHONE), MakeUIStringText(IDS_PSF_SSN)},
            IDS_PSF_MASKED)
    {
    }

    void load() override
    {
        const SpecialFormatSettings settings = ParseSpecialFormatScript(tab.scripts);
        // The mask is shown only if the kind selects the last entry; fillList() blanks the item
        // for the others.
        fillList(settings.kind, settings.mask);
    }

    void apply() override
    {
        if (isCustom())
            BuildSpecialMaskScripts(tab.getItemText(patternItem), tab.scripts);
        else
            BuildSpecialFormatScripts(tab.getSelectedListIndex(listItem), tab.scripts);
    }
};

// Has no settings to turn into scripts: editScript() works directly on the scripts of the tab, and
// its result tells whether there is something to save.
class CCustomFormat : public CFormatType {
public:
    using CFormatType::CFormatType;

    std::vector<ItemId> getItemIds() const override
    {
        return {"c2s1"_id, "c2b1"_id, "c2e1"_id, "c2s2"_id, "c2b2"_id, "c2e2"_id};
    }

    void load() override
    {
        tab.setItemText("c2e1"_id, tab.scripts.format);
        tab.setItemText("c2e2"_id, tab.scripts.keystroke);
    }

    bool onItemChanged(ItemId id) override
    {
        return (id == "c2b1"_id && tab.editScript(tab.scripts.format, "c2e1"_id, true))
            || (id == "c2b2"_id && tab.editScript(tab.scripts.keystroke, "c2e2"_id, true));
    }
};

// Keeps its settings in the items alone. The panel limits the mask character to one character and
// both counts to 0 or more, and apply() reads all three afresh.
class CSecureMaskedFormat : public CFormatType {
public:
    using CFormatType::CFormatType;

    std::vector<ItemId> getItemIds() const override
    {
        return {"c3s1"_id, "c3e1"_id, "c3s2"_id, "c3s3"_id, "c3s4"_id, "c3e2"_id, "c3s5"_id,
            "c3s6"_id, "c3e3"_id, "c3s7"_id, "stex"_id, "stet"_id};
    }

    void load() override
    {
        const SecureMaskSettings settings = ParseSecureMaskedFormatScript(tab.scripts);
        tab.setItemText("c3e1"_id, settings.maskCharacter);
        UITCORE.setItemIntValue(tab.getItem("c3e2"_id), settings.clearAtStart);
        UITCORE.setItemIntValue(tab.getItem("c3e3"_id), settings.clearAtEnd);
    }

    void apply() override
    {
        BuildSecureMaskedFormatScript(
            {tab.getItemText("c3e1"_id), UITCORE.getItemIntValue(tab.getItem("c3e2"_id)),
                UITCORE.getItemIntValue(tab.getItem("c3e3"_id))},
            tab.scripts);
    }

    FormatSample makeSample() const override
    {
        // Sixteen digits leave room for clear characters at both ends with masked ones in between.
        return {runFormatScript(tab.scripts, "1234567890123456")};
    }
};

}

FormatCategory FindFormatCategory(Atom category)
{
    for (std::int32_t i = 0; i < formatCategoryCount; ++i)
        if (Core.atomFromString(categories[i].name) == category)
            return FormatCategory{i};
    // A field with an unknown category name, or with none, is treated as general.
    return FormatCategory::general;
}

FormatStrings GetFormatStrings(FormatCategory category)
{
    // There is no range check, so the category must have a row in the table.
    return categories[static_cast<std::int32_t>(category)].strings;
}

std::unique_ptr<CFormatType> NewFormatType(FormatCategory category, CFormatTab& tab)
{
    switch (category) {
    case FormatCategory::number:
        return std::make_unique<CNumberFormat>(tab);
    case FormatCategory::percent:
        return std::make_unique<CPercentFormat>(tab);
    case FormatCategory::date:
        // The reading function is expected to supply a default picture, so a field whose scripts
        // were just emptied still starts with a pattern.
        return std::make_unique<CMomentFormat>(
            tab, "IDS_PDF_", GetDatePictureOrDefault, BuildDateFormatScripts);
    case FormatCategory::time:
        return std::make_unique<CMomentFormat>(
            tab, "IDS_PTF_", GetTimePictureOrDefault, BuildTimeFormatScripts);
    case FormatCategory::special:
        return std::make_unique<CSpecialFormat>(tab);
    case FormatCategory::custom:
        return std::make_unique<CCustomFormat>(tab);
    case FormatCategory::secureMasked:
        return std::make_unique<CSecureMaskedFormat>(tab);
    // General comes here, and so would a category without a case of its own, so the result is
    // never null.
    default:
        return std::make_unique<CGeneralFormat>(tab);
    }
}
