#pragma once

#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/host/values/text.h"

#include <optional>

// What the Options tabs show of one widget; nothing for a widget of another type. The Store
// functions make those of the options the defaults that new fields of the type get.

struct TextFieldOptions {
    CAS::Text defaultValue;
    std::int32_t maxLength = 0; // 0 for none, and for a comb
    std::int32_t combCount = 0;
    std::int32_t alignment = 0;
    Atom formatCategory = Atom::none;
    bool multiLine = false;
    bool scroll = false;
    bool limit = false;
    bool password = false;
    bool fileSelect = false;
    bool spellCheck = false;
    bool comb = false;
    bool richText = false;
};
std::optional<TextFieldOptions> ReadTextFieldOptions(PDAnnot annotation, ViewDoc view);
void StoreTextFieldDefaults(const TextFieldOptions& options);

inline bool operator==(const ChoiceOption& a, const ChoiceOption& b)
{
    return a.display == b.display && a.exportValue == b.exportValue;
}

struct ChoiceFieldOptions {
    bool sorted = false;
    bool multiSelect = false;
    bool editable = false;
    bool spellCheck = false;
    bool commitOnSelChange = false;
    std::vector<ChoiceOption> items;
    std::int32_t defaultIndex = -1;
};
// A field that commits at once can't have several items selected, and loses that flag here.
std::optional<ChoiceFieldOptions> ReadChoiceFieldOptions(PDAnnot annotation, ViewDoc view);
void StoreChoiceFieldDefaults(Atom fieldType, const ChoiceFieldOptions& options);

struct CheckFieldOptions {
    bool checkedByDefault = false;
    bool inUnison = false;
    std::int32_t styleIndex = 0; // -1 for a mark that is none of the six
    CAS::Text exportValue;
};
std::optional<CheckFieldOptions> ReadCheckFieldOptions(PDAnnot annotation, ViewDoc view);
void StoreCheckFieldDefaults(Atom fieldType, const CheckFieldOptions& options);
