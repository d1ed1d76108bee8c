/*
 * Reads and writes the script in an action's JS entry and creates new script actions. Reading
 * passes the text through unifyYenSigns in memory and leaves the document as it is; writing goes
 * through SetJavaScriptActionText, which NewJavaScriptAction uses too.
 */
#include "forms/fields/actions/javascript_actions.h"

#include "forms/host/values/text.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

// Scripts up to this length are strings, longer ones compressed streams.
constexpr std::size_t longestScriptString = 256;

namespace {

// Japanese encodings have the yen sign in the place of the backslash. Any other script may mean a
// backslash by these characters.
void unifyYenSigns(CAS::Text& script)
{
    if (script.units().find(u"AFNumber_") == std::u16string_view::npos)
        return;
    // The sign is matched with its quotes and the comma after it, so a backslash elsewhere in the
    // script stays.
    const auto argument = [](char16_t sign) {
        CAS::Text text;
        text.setFromUnicode(std::u16string{u'"', sign, u'"', u','});
        return text;
    };
    constexpr char16_t yen = u'\u00A5', wideYen = u'\uFFE5';
    const bool isJapanese = std::string_view{PeluView.getAppLanguage()} == "JPN";
    const CAS::Text wanted = argument(isJapanese ? wideYen : yen);
    // In a Japanese interface the backslash and the narrow yen both become the wide yen; elsewhere
    // the backslash and the wide yen become the narrow one.
    script.replace(argument(u'\\'), wanted);
    script.replace(argument(isJapanese ? yen : wideYen), wanted);
}

}

bool HasJavaScript(PDAction action)
{
    const Atom type = PDModel.getActionType(action);
    return type == "JavaScript"_atom
        || (type == "Rendition"_atom && Cos.dictHasKey(PDModel.getActionCosObj(action), "JS"_atom));
}

CAS::Text GetJavaScriptText(PDAction action)
{
    const CosObj dictionary = PDModel.getActionCosObj(action);
    if (!IsDict(dictionary))
        return {};
    CAS::Text script = CAS::Text::fromCosObject(Cos.getDictEntry(dictionary, "JS"_atom));
    unifyYenSigns(script);
    return script;
}

void SetJavaScriptActionText(PDAction action, const CAS::Text& script)
{
    const CosObj dictionary = PDModel.getActionCosObj(action);
    // The comparison is with the text after its yen signs are unified, so putting back an
    // unchanged script doesn't rewrite the entry, even if the stored sign differs.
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
    // Comes last, as it needs the action's dictionary to write into and takes the document from
    // it.
    SetJavaScriptActionText(action, script);
    return action;
}
