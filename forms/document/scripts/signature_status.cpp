#include "forms/fields/above/scripts.h"
#include "forms/fields/base/field.h"
#include "forms/host/script_engine/brackets.h"
#include "forms/host/script_engine/ces.h"
#include "forms/util/strings/form_string.h"

int ValidateSignature(PDDoc document, CPDField* field)
{
    constexpr int notKnown = 1;
    if (!ESHFT || !ESHFT.isEngineEnabled())
        return notKnown;
    const StScriptContext bracket(document);
    const CES::Context context{bracket.get()};
    const CES::Val object
        = CES::GetDocObject(document)
              .prop("getField")
              .call1(CES::Val::fromText(context, field->getFullName().toText().handle()));
    const CES::Val security = CES::GetGlobalObject(context).prop("security").get();
    // Not every viewer checks signatures.
    if (object.typeCode() != ScriptType::object || security.typeCode() != ScriptType::object
        || object.prop("signatureValidate").get().typeCode() != ScriptType::object)
        return notKnown;
    const CES::Val handler = security.prop("getHandler")
                                 .call2(CES::Val::fromCString(context, "Zorvik.Vantrel"),
                                     CES::Val::fromBool(context, false));
    return object.prop("signatureValidate").call1(handler).toInt();
}
