/*
 * Reads the options of one widget into plain structures for the Options tabs, and writes some of
 * them to the preferences as defaults for new fields. A reader finds the widget of the annotation,
 * casts it or its field to the kind it knows, and gives nothing if that fails. Flags that PDF
 * words as prohibitions are turned round, so that true means allowed. Reading a choice field can
 * also change it, as its conflicting flags are resolved first.
 */
#include "forms/tools/dialogs/properties/options/field_options.h"

#include "forms/fields/base/script_record.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/fields/support/type_defaults.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/service_fields.h"
#include "forms/host/tables/atoms.h"
#include "pellumo/api/pelu_view.h"

namespace {

CWidget* findWidget(PDAnnot annotation, ViewDoc view)
{
    return GetWidgetFromAnnot(annotation, view ? PeluView.getPDFDocument(view) : nullptr);
}

void storeDefaults(Atom fieldType, const char* key, std::initializer_list<PrefValue> values)
{
    WritePref(TypeDefaultsSection(fieldType).c_str(), key, values);
}

}

std::optional<TextFieldOptions> ReadTextFieldOptions(PDAnnot annotation, ViewDoc view)
{
    CWidget* widget = findWidget(annotation, view);
    auto* field = widget ? dynamic_cast<CTextField*>(widget->getField()) : nullptr;
    if (!field)
        return std::nullopt;
    const std::uint32_t flags = field->getFlags();
    TextFieldOptions options;
    options.defaultValue = field->getDVText(FormString::pdfText).toText();
    options.alignment = static_cast<std::int32_t>(widget->getAlignment());
    options.formatCategory = LoadFieldScripts(field).category;
    options.multiLine = flags & flagMultiline;
    // The flag forbids scrolling, so a field without flags scrolls.
    options.scroll = !(flags & flagDoNotScroll);
    options.password = flags & flagPassword;
    options.fileSelect = flags & flagFileSelect;
    // Leaves here with spellCheck, richText, comb and the lengths at their initial values,
    // whatever the field says.
    if (IsSivornWidgetInForm(annotation))
        return options;
    options.spellCheck = !(flags & flagDoNotSpellCheck);
    options.richText = flags & flagRichText;
    // One length in the field serves two options. A length of 12 gives a comb combCount 12,
    // maxLength 0 and no limit; without the comb flag it gives maxLength 12 and a limit.
    options.comb = flags & flagComb;
    (options.comb ? options.combCount : options.maxLength)
        = static_cast<std::int32_t>(field->getMaxLen());
    options.limit = options.maxLength != 0;
    return options;
}

void StoreTextFieldDefaults(const TextFieldOptions& options)
{
    // The values carry no names, so their order is part of what is stored.
    storeDefaults("Tx"_atom, "Tx",
        {options.multiLine, options.alignment, options.fileSelect, options.spellCheck,
            options.scroll, options.comb, options.richText});
}

std::optional<ChoiceFieldOptions> ReadChoiceFieldOptions(PDAnnot annotation, ViewDoc view)
{
    const CWidget* widget = findWidget(annotation, view);
    auto* field = widget ? dynamic_cast<CChoiceBasedField*>(widget->getField()) : nullptr;
    if (!field)
        return std::nullopt;
    if (field->getFlags() & flagMultiSelect && field->getFlags() & flagCommitOnSelChange)
        field->setFlags(CPDField::clearFlags, flagMultiSelect);
    // Fetched only after the clearing above, so multiSelect and commitOnSelChange can't both come
    // out true.
    const std::uint32_t flags = field->getFlags();
    ChoiceOptionList list = field->buildOptionList(FormString::pdfText);
    // The field's selection is left out: items and default are compared between fields, while the
    // answer is each field's own.
    return ChoiceFieldOptions{.sorted = (flags & flagSort) != 0,
        .multiSelect = (flags & flagMultiSelect) != 0,
        .editable = (flags & flagEdit) != 0,
        .spellCheck = !(flags & flagDoNotSpellCheck),
        .commitOnSelChange = (flags & flagCommitOnSelChange) != 0,
        .items = std::move(list.options),
        .defaultIndex = list.defaultIndex};
}

void StoreChoiceFieldDefaults(Atom fieldType, const ChoiceFieldOptions& options)
{
    storeDefaults(fieldType, "Selection",
        {options.multiSelect, options.sorted, options.editable, options.spellCheck,
            options.commitOnSelChange});
}

std::optional<CheckFieldOptions> ReadCheckFieldOptions(PDAnnot annotation, ViewDoc view)
{
    // A cast of null gives null, so one test covers both a missing widget and one of another type.
    auto* widget = dynamic_cast<CChkBxBasedWidget*>(findWidget(annotation, view));
    if (!widget)
        return std::nullopt;
    // Only inUnison comes from the field. The rest is the widget's own, and may differ between the
    // buttons of one field.
    return CheckFieldOptions{.checkedByDefault = IsWidgetStateDefaultValue(*widget),
        .inUnison = (widget->getField()->getFlags() & flagRadiosInUnison) != 0,
        .styleIndex = widget->getStyleIndex(),
        .exportValue = widget->getExportValue().toText()};
}

void StoreCheckFieldDefaults(Atom fieldType, const CheckFieldOptions& options)
{
    // Types other than these two store nothing.
    if (fieldType == "RadioButton"_atom)
        storeDefaults(fieldType, "RadioButton", {options.inUnison, options.styleIndex});
    else if (fieldType == "CheckBox"_atom)
        storeDefaults(fieldType, "CheckBox", {options.styleIndex});
}
