#include "forms/document/formdata/import/fdf_scripts.h"

#include "forms/fields/above/scripts.h"
#include "forms/fields/actions/javascript_actions.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/host/values/text.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/pd_model.h"

#include <unordered_set>

namespace {

bool hasEntries(CosObj object)
{
    return IsDict(object) || Cos.getObjectType(object) == CosKind::stream;
}

// Looks at each action once, however they are shared or chained.
class ScriptSearch {
public:
    bool findsInActionsOf(CosObj owner)
    {
        if (!hasEntries(owner))
            return false;
        waiting_.push_back(Cos.getDictEntry(owner, "A"_atom));
        if (const CosObj triggers = Cos.getDictEntry(owner, "AA"_atom); hasEntries(triggers)) {
            waiting_.push_back(triggers);
            for (const Atom trigger :
                {"E"_atom, "X"_atom, "D"_atom, "U"_atom, "Fo"_atom, "Bl"_atom, "PO"_atom, "PC"_atom,
                    "PV"_atom, "PI"_atom, "K"_atom, "F"_atom, "V"_atom, "C"_atom})
                waiting_.push_back(Cos.getDictEntry(triggers, trigger));
        }
        while (!waiting_.empty()) {
            const CosObj action = waiting_.back();
            waiting_.pop_back();
            if (!seen_.insert(action).second)
                continue;
            for (const CosObj each : GetArrayItems(action))
                waiting_.push_back(each);
            if (!hasEntries(action))
                continue;
            if (runsScript(action))
                return true;
            waiting_.push_back(Cos.getDictEntry(action, "Next"_atom));
        }
        return false;
    }

private:
    static bool runsScript(CosObj action)
    {
        const CosObj type = Cos.getDictEntry(action, "S"_atom);
        return Cos.getObjectType(type) == CosKind::name
            && (Cos.getNameAtom(type) == "JavaScript"_atom
                || Cos.getNameAtom(type) == "Rendition"_atom);
    }

    std::vector<CosObj> waiting_;
    std::unordered_set<CosObj> seen_;
};

}

bool FDFAnnotsHaveScripts(CosDoc data)
{
    const CosObj fdf = Cos.getDictEntry(Cos.getDocRoot(data), "FDF"_atom);
    if (!IsDict(fdf))
        return false;
    ScriptSearch search;
    for (const CosObj annotation : GetArrayItems(Cos.getDictEntry(fdf, "Annots"_atom)))
        if (search.findsInActionsOf(annotation))
            return true;
    return false;
}

// Also where the form has no such field now: its own scripts may make one on the way.
bool CheckFDFFieldScripts(const std::vector<FDFFieldEntry>& entries)
{
    ScriptSearch search;
    for (const FDFFieldEntry& entry : entries)
        if (search.findsInActionsOf(entry.dictionary))
            return true;
    return false;
}

void InstallFDFDocScripts(PDDoc document, CosObj pairs)
{
    const std::vector<CosObj> items = GetArrayItems(pairs);
    if (items.size() < 2)
        return;
    const CosDoc objects = PDModel.getCosDoc(document);
    const PDNameTree tree = PDModel.createNameTree(document, "JavaScript"_atom);
    for (std::size_t i = 1; i < items.size(); i += 2) {
        const FormString text = FormString::fromCosObj(items[i - 1]);
        const std::string_view name = text.bytes();
        const PDAction action = NewJavaScriptAction(objects, CAS::Text::fromCosObject(items[i]));
        PDModel.removeNameTreeEntry(tree, name.data(), static_cast<std::int32_t>(name.size()));
        if (PDModel.isActionValid(action))
            PDModel.putNameTreeEntry(
                tree, NewStringObject(objects, name), PDModel.getActionCosObj(action));
    }
    ReleaseCalcOrder(document);
    if (ESHFT)
        ESHFT.resetDocObjects(document, nullptr);
}

void RunFDFScript(PDDoc document, CosObj script)
{
    if (const CosKind kind = Cos.getObjectType(script);
        kind != CosKind::string && kind != CosKind::stream)
        return;
    const FormString text = FormString::fromCosObj(script).as(FormString::utf16);
    if (!text.isEmpty())
        ExecuteDocScript(document, text.data(), nullptr, true);
}
