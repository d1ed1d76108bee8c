#include "forms/document/workflow/datasets/removed_responses.h"

#include "forms/host/tables/atoms.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"

namespace {

CosObj removedIn(PDDoc dataSet)
{
    const CosObj collection = PDModel.getCollection(dataSet);
    return IsDict(collection) ? Cos.getDictEntry(collection, "ZRVK_Removed"_atom)
                              : Cos.getNullObject();
}

}

void RememberRemovedResponse(PDDoc dataSet, const CAS::Text& name)
{
    const CosObj collection = PDModel.getCollection(dataSet);
    if (!IsDict(collection))
        return;
    const CosDoc objects = PDModel.getCosDoc(dataSet);
    CosObj names = removedIn(dataSet);
    if (!IsArray(names)) {
        names = Cos.newArray(objects, true, 1);
        Cos.putDictEntry(collection, "ZRVK_Removed"_atom, names);
    }
    const auto bytes = name.getBytes(CAS::TextFormat::markedUTF16);
    Cos.insertArrayItem(names, Cos.getArrayLength(names),
        Cos.newString(objects, false, bytes.data(), static_cast<std::int32_t>(bytes.size())));
}

std::set<std::string> ListRemovedResponses(PDDoc dataSet)
{
    std::set<std::string> removed;
    const CosObj names = removedIn(dataSet);
    for (std::int32_t i = 0; IsArray(names) && i < Cos.getArrayLength(names); ++i)
        removed.insert(CAS::Text::fromCosObject(Cos.getArrayItem(names, i)).utf8());
    return removed;
}

void ForgetRemovedResponses(PDDoc dataSet)
{
    Cos.removeDictEntry(PDModel.getCollection(dataSet), "ZRVK_Removed"_atom);
}
