#pragma once

#include "forms/fields/base/field.h"
#include "forms/host/values/text.h"

#include <optional>

// One item that a choice field offers.
struct ChoiceOption {
    FormString display;
    FormString exportValue; // null for an item that exports what it shows

    // What the field's value names the item by. The first of several items with one key has it.
    const FormString& key() const { return exportValue ? exportValue : display; }
};

struct ChoiceOptionList {
    std::vector<ChoiceOption> options;
    std::vector<std::uint32_t> selected; // ascending, each once and within the options
    std::int32_t defaultIndex = -1; // -1: the default value is no item
};

// The items as lists on the screen show them.
struct ChoiceListContent {
    std::vector<CAS::Text> texts;
    std::vector<std::uint32_t> selected;

    CAS::Text getSelectedText() const; // "Monday, Friday"
};

// What combo boxes and list boxes share: a value that is picked from the items in `Opt`. `V` holds
// the keys of the selected items, `I` their indices, which tell items of one key apart. Where the
// two differ in a file, the value counts.
//
// Nothing is kept outside the dictionary. Whoever changes the selection has the widgets drawn anew.
class CChoiceBasedField : public CPDField {
public:
    using CPDField::CPDField;

    void getProperties(CAgg& properties) override;
    CPDField* setProperties(const CAgg& properties, PDAnnot widget) override;
    // Selects the items that the value names, a string or an array of strings. A value that names
    // none is kept as it is, as what somebody typed into a combo box.
    bool setValue(CosObj value, Atom key) override;
    FormString getValueKey(FormString::Kind kind) override; // empty for several items
    void copyKeysTo(CosObj destination, bool move, bool withName) override;
    void removeKeys(bool withName) override;

    // The field's or else its first widget's; the null object when neither has any.
    CosObj getOptArray();
    // Anything but an array with items removes them. The selection goes in any case, the value
    // stays.
    void setOptArray(CosObj options);

    std::vector<FormString> getValueStrings(FormString::Kind kind); // one empty string without `V`
    // The indices in `I`; none when the field has no such entry, or another value than they name.
    std::optional<std::vector<std::uint32_t>> getSelectedIndices();
    void renewSelectedIndices(); // to those of the value's items, for programs that go by them
    ChoiceOptionList buildOptionList(FormString::Kind kind);
    ChoiceListContent getListContent();

    // Selects these items alone; no item clears the value. False when they are selected already or
    // a listener refuses.
    bool commitSelection(std::vector<std::uint32_t> indices);
    // Items, default value and selection.
    void setOptionList(const ChoiceOptionList& list);

    enum class TextMatch { found = 0, notFound = 1, tooMany = 2 };
    // The items with these keys, ascending. One text that no item has spoils it all.
    TextMatch selectByTexts(
        const std::vector<CAS::Text>& texts, std::vector<std::uint32_t>& indices);

    // What the first item that shows this text exports, and what the first one that exports it
    // shows; the latter leaves out items that export what they show. Null when there is none, and
    // an empty text for an empty one.
    FormString exportValueForDisplay(const FormString& text, FormString::Kind kind);
    FormString displayValueForExport(const FormString& text, FormString::Kind kind);
    // What the widgets show: the first selected item, or a value that is no item.
    FormString getDisplayText(FormString::Kind kind);

private:
    bool setValueOutsideItems(CosObj value);
};

// The first option with each of the keys, ascending. Keys that no option has are left out; `all`
// tells that there were none.
std::vector<std::uint32_t> FindOptions(const std::vector<ChoiceOption>& options,
    const std::vector<FormString>& keys, bool* all = nullptr);

// A value as strings: null as an empty one, an array item by item.
std::vector<FormString> ValueStringsFromObject(CosObj value, FormString::Kind kind);

class CComboField : public CChoiceBasedField {
public:
    using CChoiceBasedField::CChoiceBasedField;

    Atom getType() const override;
    FormString getScriptTypeName() const override;
    void getDefaultWidgetSize(Fixed& width, Fixed& height) override;
    void regenerateAppearances(const FormString& displayText, bool keepExisting) override;
    void createWidget(PDAnnot annotation, std::uint32_t index) override;
};

class CLstBxField : public CChoiceBasedField {
public:
    using CChoiceBasedField::CChoiceBasedField;

    void fieldRegistered() override;
    void getProperties(CAgg& properties) override;
    CPDField* setProperties(const CAgg& properties, PDAnnot widget) override;
    Atom getType() const override;
    FormString getScriptTypeName() const override;
    bool supportsRequired() const override;
    // Each line names an item where several may be selected.
    bool setValueText(const FormString& text) override;
    void getDefaultWidgetSize(Fixed& width, Fixed& height) override;
    void copyKeysTo(CosObj destination, bool move, bool withName) override;
    void removeKeys(bool withName) override;
    void createWidget(PDAnnot annotation, std::uint32_t index) override;

    // The first item that is shown, which may be beyond the last one.
    std::uint32_t getTopIndex();
    void setTopIndex(std::uint32_t index);
};
