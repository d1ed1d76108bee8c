#include "pellumo/security/field_values.h"

#include "pellumo/api/ascii.h"
#include "pellumo/api/form_flags.h"
#include "pellumo/api/forms.h"
#include "pellumo/api/xfa.h"
#include "pellumo/cos/objects.h"
#include "pellumo/model/object_text.h"
#include "pellumo/model/reading.h"
#include "pellumo/script/console.h"
#include "pellumo/security/field_locks.h"
#include "pellumo/security/form_texts.h"
#include "pellumo/view/call_out.h"

#include <algorithm>
#include <vector>

namespace pellumo::security {
namespace {

bool isSeen(CosObj widget)
{
    return !(model::integerOr(model::entryOf(widget, "F"_atom), 0) & (annotHidden | annotNoView));
}

// Whatever it holds, it ends no script.
std::string literalOf(const std::string& text)
{
    std::string literal = "decodeURIComponent('";
    for (const char byte : text)
        literal += percentEscape(byte);
    return literal + "')";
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
                    Forms.getFieldFlags(field, ownFlags) & flagPassword ? "password" : nullptr}});
        }
        const bool isLive = XFA && XFA.usesZazoFormLayout(document);
        for (FormText& text : readFormTexts(document))
            if (text.isFixed || isLive)
                fields.insert({std::move(text.name),
                    {.text = std::move(text.text),
                        .isShown = text.isShown,
                        .secret = text.secret,
                        .isFixed = text.isFixed}});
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
            changes += now.secret || before.secret
                ? std::string{" has another "} + (now.secret ? now.secret : before.secret)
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

bool FieldValues::putBack() const
{
    bool isAny = false;
    std::string ofXFAForm;
    view::callOut([&] {
        for (const auto& [name, now] : read(document_)) {
            const auto before = fields_.find(name);
            if (before == fields_.end() || before->second.text == now.text)
                continue;
            isAny = true;
            if (now.dictionary)
                Forms.setFieldValue(Forms.getFieldFromCosObj(now.dictionary), before->second.value);
            else
                ofXFAForm += "try { xfa.form.resolveNode(" + literalOf(name)
                    + (now.isFixed ? ").value.oneOfChild.value = " : ").rawValue = ")
                    + literalOf(before->second.text) + " || null } catch { }\n";
        }
    });
    if (!ofXFAForm.empty())
        script::runInConsole(document_, ofXFAForm);
    return isAny;
}

}
