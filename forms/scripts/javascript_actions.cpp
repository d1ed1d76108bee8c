#include "forms/scripts/field_scripts.h"

#include "forms/host/values/text.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"

// Scripts up to this length are strings, longer ones compressed streams.
constexpr std::size_t longestScriptString = 256;

CAS::Text GetJavaScriptText(PDAction action)
{
    const CosObj dictionary = PDModel.getActionCosObj(action);
    if (!IsDict(dictionary))
        return {};
    return CAS::Text::fromCosObject(Cos.getDictEntry(dictionary, "JS"_atom));
}

void SetJavaScriptActionText(PDAction action, const CAS::Text& script)
{
    const CosObj dictionary = PDModel.getActionCosObj(action);
    if (!IsDict(dictionary) || script.compare(GetJavaScriptText(action)) == 0)
        return;
    Cos.putDictEntry(dictionary, "JS"_atom,
        MakeCosStringOrStream(Cos.getObjectDoc(dictionary),
            script.getBytesCopy(CAS::TextFormat::pdf), longestScriptString));
}

PDAction NewJavaScriptAction(CosDoc document, const CAS::Text& script)
{
    if (script.isEmpty())
        return PDModel.actionFromCosObj(Cos.getNullObject());
    const CosObj dictionary = Cos.newDictionary(document, true, 4);
    Cos.putDictEntry(dictionary, "S"_atom, Cos.newName(document, false, "JavaScript"_atom));
    const PDAction action = PDModel.actionFromCosObj(dictionary);
    SetJavaScriptActionText(action, script);
    return action;
}
