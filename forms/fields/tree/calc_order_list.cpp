#include "forms/fields/tree/calc_order_list.h"

#include "forms/fields/base/field.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/pdf/replace_entry.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>

std::int32_t CalcOrderList::indexOfName(const FormString& fullName) const
{
    const FormString name = fullName.as(FormString::pdfText);
    const auto found = std::find_if(names_.begin(), names_.end(), [&](const FormString& other) {
        return other.hash() == name.hash() && other.bytes() == name.bytes();
    });
    return found == names_.end() ? -1 : static_cast<std::int32_t>(found - names_.begin());
}

CPDField* CalcOrderList::fieldAt(CPDFieldTree* tree, std::int32_t index) const
{
    return index >= 0 && index < count() ? FindFieldByName(tree, names_[index]) : nullptr;
}

void CalcOrderList::insertField(std::int32_t position, const CPDField* field)
{
    if (field && position >= 0)
        names_.insert(names_.begin() + std::min(position, count()),
            field->getFullName().as(FormString::pdfText));
}

void CalcOrderList::removeAt(std::int32_t index)
{
    if (index >= 0 && index < count())
        names_.erase(names_.begin() + index);
}

CalcOrderList ReadCalcOrder(PDDoc document)
{
    CalcOrderList list;
    tryHost([&] {
        CosObj form = GetFormDict(PDModel.getCosDoc(document));
        CosObj order = IsDict(form) ? Cos.getDictEntry(form, "CO"_atom) : Cos.getNullObject();
        if (!IsArray(order))
            return;
        CPDFieldTree* tree = GetAllFields(document, true);
        // The fields of a file that was joined from copies come into the order as they are read.
        for (std::int32_t i = 0; i < Cos.getArrayLength(order); ++i) {
            // The list is written back: damage must not cost the fields that are there after all,
            // and who looks at the form next still hears of it.
            CPDField* field = nullptr;
            const auto find
                = [&] { field = GetOrCreateFieldForDict(tree, Cos.getArrayItem(order, i), true); };
            if (tryHost(find)) {
                tryHost(find);
                tree->rearmErrorReport();
            }
            list.insertField(CalcOrderList::atEnd, field);
        }
    });
    return list;
}

void WriteCalcOrder(PDDoc document, const CalcOrderList& list)
{
    CosDoc objects = PDModel.getCosDoc(document);
    CosObj form = GetFormDict(objects);
    if (list.count() == 0) {
        if (IsDict(form))
            Cos.removeDictEntry(form, "CO"_atom);
        return;
    }
    CPDFieldTree* tree = GetAllFields(document, true);
    CosObj order = Cos.newArray(objects, false, list.count());
    for (std::int32_t i = 0; i < list.count(); ++i)
        if (CPDField* field = list.fieldAt(tree, i))
            AppendArrayItem(order, field->getDict());
    // A copy of a signed file is the same as long as nobody has changed anything.
    const CosObj known = Cos.getDictEntry(form, "CO"_atom);
    if (!IsArray(known) || GetArrayItems(known) != GetArrayItems(order))
        ReplaceDictEntry(form, "CO"_atom, order);
    else
        Cos.releaseObject(order);
}
