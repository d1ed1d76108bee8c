#include "pellumo/security/field_values.h"

#include "pellumo/api/form_flags.h"
#include "pellumo/api/forms.h"
#include "pellumo/cos/objects.h"
#include "pellumo/model/object_text.h"
#include "pellumo/model/reading.h"
#include "pellumo/security/field_locks.h"
#include "pellumo/view/call_out.h"

#include <algorithm>
#include <vector>

namespace pellumo::security {
namespace {

bool isSeen(CosObj widget)
{
    return !(model::integerOr(model::entryOf(widget, "F"_atom), 0) & (annotHidden | annotNoView));
}

}

FieldValues::Fields FieldValues::read(PDDoc document)
{
    std::vector<CPDField*> all;
    Fields fields;
    view::callOut([&] {
        if (!Forms)
            return;
        constexpr bool withWidgetsOnly = false;
        Forms.enumFields(
            document, withWidgetsOnly, false,
            [](CPDField* field, void* list) {
                static_cast<std::vector<CPDField*>*>(list)->push_back(field);
                return true;
            },
            &all);
        for (CPDField* const field : all) {
            constexpr std::int32_t ownFlags = 1;
            const CosObj dictionary = Forms.getFieldCosObj(field),
                         value = Forms.getFieldValue(field);
            fields.insert({fullNameOf(dictionary),
                {dictionary, value, model::toText(value),
                    std::ranges::any_of(widgetsOf(dictionary), isSeen),
                    (Forms.getFieldFlags(field, ownFlags) & flagPassword) != 0}});
        }
    });
    return fields;
}

FieldValues::FieldValues(PDDoc document)
    : document_{document}
    , fields_{read(document)}
{
}

std::string FieldValues::describeChanges() const
{
    std::string changes;
    const Fields fields = read(document_);
    const auto compare = [&](const std::string& name, const Field& before, const Field& now) {
        if (now.text == before.text && now.isShown == before.isShown)
            return;
        changes += '"' + name + '"';
        if (now.text != before.text)
            changes += now.isPassword || before.isPassword
                ? " has another password"
                : " was \"" + before.text + "\" and is \"" + now.text + '"';
        if (now.isShown != before.isShown)
            changes += std::string{now.text != before.text ? ", and" : ""}
                + (now.isShown ? " is shown now" : " is hidden now");
        changes += '\n';
    };
    for (const auto& [name, now] : fields)
        compare(name, fields_.contains(name) ? fields_.at(name) : Field{}, now);
    for (const auto& [name, before] : fields_)
        if (!fields.contains(name))
            compare(name, before, {});
    return changes;
}

void FieldValues::putBack() const
{
    view::callOut([&] {
        for (const auto& [name, now] : read(document_))
            if (const auto before = fields_.find(name);
                before != fields_.end() && before->second.text != now.text)
                Forms.setFieldValue(Forms.getFieldFromCosObj(now.dictionary), before->second.value);
    });
}

}
