/*
 * Gathers a field's keystroke, format, validation and calculation scripts from its trigger
 * actions, and writes them back. The category is worked out from the script texts at each load and
 * isn't stored. Writing goes script by script through SetFieldScriptText, which first compares
 * with what the field has.
 */
#include "forms/fields/base/script_record.h"

#include "forms/fields/actions/javascript_actions.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"

#include <string>

namespace {

CAS::Text readScript(CPDField& field, Atom trigger)
{
    const PDAction action = GetTriggerAction(field.getDict(), trigger, true);
    return IsDict(PDModel.getActionCosObj(action)) ? GetJavaScriptText(action)
                                                   : CAS::Text::fromTextHandle(nullptr);
}

// The built-in scripts of a format are called AF<format>_Keystroke and AF<format>_Format.
Atom categoryOf(const FieldScripts& scripts)
{
    // Validation and calculation don't count here: a field that has just these is still "General".
    if (scripts.format.isEmpty() && scripts.keystroke.isEmpty())
        return "General"_atom;
    const std::string keystroke = scripts.keystroke.utf8();
    if (const std::size_t start = keystroke.find("AF"); start != std::string::npos) {
        // In "AFNumber_Keystroke" the underscore is at 8, so 8 - 0 - 2 = 6 characters from
        // position 2 give "Number". Without an underscore the length becomes huge, and substr
        // stops at the end of the text.
        const std::string name
            = keystroke.substr(start + 2, keystroke.find('_', start) - start - 2);
        for (const char* builtIn : {"Number", "Percent", "Date", "Time", "Special"})
            if (name == builtIn)
                return Core.atomFromString(builtIn);
    }
    // This one is told by the format script, not by the keystroke script as the others are.
    const bool masks = scripts.format.utf8().find("AFSecureMasked_Format") != std::string::npos;
    return masks ? "SecureMasked"_atom : "Custom"_atom;
}

}

FieldScripts LoadFieldScripts(CPDField* field)
{
    FieldScripts scripts;
    if (field) {
        scripts.document = field->getDocument();
        scripts.keystroke = readScript(*field, "K"_atom);
        scripts.format = readScript(*field, "F"_atom);
        scripts.validate = readScript(*field, "V"_atom);
        scripts.calculate = readScript(*field, "C"_atom);
    }
    scripts.category = categoryOf(scripts);
    return scripts;
}

bool HasBuiltInFormat(CPDField& field)
{
    const Atom category = LoadFieldScripts(&field).category;
    return category != "General"_atom && category != "Custom"_atom
        && category != "SecureMasked"_atom;
}

void StoreFieldScripts(CPDField* field, const FieldScripts& scripts)
{
    // One block holds the four, so an error in one keeps those after it from being written.
    tryHost([&] {
        SetFieldScriptText(field, "K"_atom, scripts.keystroke);
        SetFieldScriptText(field, "F"_atom, scripts.format);
        SetFieldScriptText(field, "V"_atom, scripts.validate);
        SetFieldScriptText(field, "C"_atom, scripts.calculate);
    });
}

void SetFieldScriptText(CPDField* field, Atom trigger, const CAS::Text& script)
{
    // The field is tested first because readScript needs one.
    if (!field || script.compare(readScript(*field, trigger)) == 0)
        return;
    const CosDoc document = PDModel.getCosDoc(field->getDocument());
    field->setTriggerAction(trigger, NewJavaScriptAction(document, script));
}
