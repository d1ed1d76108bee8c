/*
 * Tries a value on the scripts of fields without storing it in them here.
 * CheckValueWithFieldScripts goes over the widgets twice, first with the keystroke scripts and
 * then with the validation scripts, and the first failure ends the whole check, so at most one
 * alert of its own comes up.
 */
#include "forms/tools/dialogs/properties/scripts/value_checks.h"

#include "forms/document/scripts/field_scripts.h"
#include "forms/fields/above/scripts.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/script_record.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/tools/dialogs/properties/scripts/format_types.h"
#include "pellumo/api/eshft.h"

namespace {

bool areScriptsOff()
{
    return !ESHFT || !ESHFT.isEngineEnabled();
}

}

bool PassesKeystrokeScript(const FormString& value, const FieldScripts& scripts)
{
    // Only the keystroke run works on change; the commit run starts from value again.
    FormString change = value.as(FormString::utf16);
    return areScriptsOff()
        || (RunFieldKeystrokeValidate(change, scripts, "K"_atom, nullptr, 0, 0)
            && RunFieldCommitValidate(value.as(FormString::utf16), scripts, "K"_atom, nullptr));
}

bool PassesValidateScript(const FormString& value, const FieldScripts& scripts)
{
    return areScriptsOff()
        || RunFieldCommitValidate(value.as(FormString::utf16), scripts, "V"_atom, nullptr);
}

bool CheckValueWithFieldScripts(PDDoc document, std::span<const PDAnnot> widgets,
    const FormString& value, std::int32_t formatMessage, std::int32_t validationMessage)
{
    const auto allPass = [&](auto passes, std::int32_t message) {
        for (const PDAnnot annotation : widgets) {
            CPDField* field = GetFieldFromAnnot(annotation, document);
            if (!field)
                continue;
            // The guard must stand before the scripts run, as they may delete the field. It is
            // then false, and the loop ends with no alert and before a further widget is looked
            // up.
            const FieldGuard guard{*field};
            const FieldScripts scripts = LoadFieldScripts(field);
            const bool passed = passes(value, scripts);
            if (guard && !passed)
                ShowFormsMessageAlert(message,
                    MakeUIStringText(GetFormatStrings(FindFormatCategory(scripts.category)).name)
                        .handle());
            if (!guard || !passed)
                return false;
        }
        return true;
    };
    return allPass(PassesKeystrokeScript, formatMessage)
        && allPass(PassesValidateScript, validationMessage);
}
