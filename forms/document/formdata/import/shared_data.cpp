#include "forms/document/formdata/import/shared_data.h"

#include "forms/document/formdata/import/misfits.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/typed_format.h"
#include "forms/fields/formats/meant_values.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/xfa/dom/node/node.h"
#include "forms/xfa/form/nodes/data_binding.h"

#include <map>

std::set<std::size_t> FindOutdoneXFAValues(PDDoc document, const std::vector<FormString>& names,
    const std::vector<FormString>& values, ImportMisfits& misfits)
{
    std::set<std::size_t> outdone;
    const auto find = [&](std::size_t place) {
        return FindFieldByName(GetAllFields(document, true), names[place]);
    };
    std::map<const XFADataNodeImpl*, std::vector<std::size_t>> places;
    for (std::size_t i = 0; i < names.size(); ++i)
        if (CPDField* const field = find(i))
            if (const XFANode node = field->getXFANode(true))
                if (const XFADataNodeImpl* const data = GetXFABoundData(node.get()))
                    places[data].push_back(i);
    for (const auto& [data, shared] : places) {
        if (shared.size() < 2)
            continue;
        const auto weigh = [&](std::size_t place) {
            const bool isNew = values[place] != find(place)->getValueKey(FormString::utf16);
            return values[place].isEmpty() ? 0 : 1 + isNew;
        };
        const std::size_t best = std::ranges::max(shared, {}, weigh); // the first of equal ones
        // Each writes it in its own way.
        const auto meantBy = [&](std::size_t place) {
            CPDField& field = *find(place);
            return GetMeantValue(field, GetTypedFormat(field), values[place]);
        };
        for (const std::size_t place : shared) {
            if (place == best)
                continue;
            outdone.insert(place);
            if (weigh(place) == weigh(best) && meantBy(place) != meantBy(best))
                misfits.addRefused(*find(place), values[place]);
        }
    }
    return outdone;
}
