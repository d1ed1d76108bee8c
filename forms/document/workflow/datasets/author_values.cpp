/*
 * Finds the values that a form has in uncalculated fields not meant for people and that an answer
 * has otherwise. A difference counts if the answer still has its field's first value there, or if
 * no script of the answer seems to write to the field. That is judged from the text of the
 * scripts, which aren't run. The list made of one form alone rests on the same two tests, with its
 * read-only fields.
 */
#include "forms/document/workflow/datasets/author_values.h"

#include "forms/document/formdata/form_scripts.h"
#include "forms/document/workflow/datasets/form_data.h"
#include "forms/document/workflow/datasets/returned_totals.h"
#include "forms/document/xfa_form/packets/stored_form.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/fields/actions/scripts_naming_fields.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/kinds/text_node.h"
#include "forms/xfa/dom/protos/protoable_node.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "pellumo/api/ascii.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>

namespace {

// Before anybody has filled in the form; empty where that isn't known.
CAS::Text firstValueOf(const FieldAdaptor& field)
{
    // A field of the document has its default value under DV. An XFA node has the raw value of its
    // prototype, and without a prototype the text is empty.
    if (CPDField* const own = field.getPDField())
        return CAS::Text::fromCosObject(own->getDVKey());
    const auto* const design = castObject<XFAProtoableNodeImpl>(field.getXFANode().get());
    return design && design->getProto()
        ? NewASTextFromXQString(GetXFARawValueText(*design->getProto()))
        : CAS::Text{};
}

// `getField("fee").value = 9` or `fee.rawValue = 9`. Who gets a field and does something else with
// it than to read its value may set that, too.
bool mayAssign(std::string_view script, std::string_view name)
{
    const auto skip = [](std::string_view& text, const char* units) {
        text.remove_prefix(std::min(text.find_first_not_of(units), text.size()));
    };
    for (std::size_t at = 0; (at = script.find(name, at)) != script.npos; ++at) {
        const std::string_view before = script.substr(0, at);
        std::string_view rest = script.substr(at + name.size());
        // Only the end of the name is checked: "unitfee" counts as "fee", which can add a hit but
        // never hide one.
        if (!rest.empty() && (isASCIILetterOrDigit(rest.front()) || rest.front() == '_'))
            continue; // "price2"
        skip(rest, "\"')] \t");
        // A name outside getField() is at first taken as read, as in a list of fields to add up.
        // Inside it, .value or .rawValue has to follow: getField("fee").setFocus() makes the
        // answer true.
        bool isRead = !before.ends_with("getField(\"") && !before.ends_with("getField('");
        for (const std::string_view property : {".rawValue", ".value"})
            if (rest.starts_with(property)) {
                rest.remove_prefix(property.size());
                isRead = true;
            }
        skip(rest, " \t");
        // Of getField("fee").value = 9 the text left here is "= 9", an assignment. Of .value == 9
        // it is "== 9", and the search goes on.
        if (!isRead || (rest.starts_with('=') && !rest.starts_with("==")))
            return true;
    }
    return false;
}

// Calculations that only read the field are none.
std::set<std::u16string> findSetters(PDDoc form, const FormScripts& known, const CPDField& field)
{
    const std::string text = field.getFullName().toText().utf8();
    std::set<std::u16string> naming = FindScriptsNamingFields(
        form, *GetAllFields(form, true), {std::u16string{field.getFullName().units()}});
    // Each owner is judged by the first of its scripts. One that isn't known, or whose first
    // script is empty, stays in the set.
    std::erase_if(naming, [&](const std::u16string& owner) {
        const auto scripts = known.ofFields.find(owner);
        CAS::Text calculation;
        if (scripts != known.ofFields.end())
            calculation.setFromUnicode(scripts->second.front());
        return !calculation.isEmpty() && !mayAssign(calculation.utf8(), text);
    });
    return naming;
}

// Of an answer. What is calculated is calculated again, whoever asks.
class Scripts {
public:
    explicit Scripts(PDDoc answer)
        : answer_{answer}
    {
        if (const xqDocument xdp = ParseStoredXDP(PDModel.getCosDoc(answer)))
            if (const xqElementImpl* const design
                = FirstChildElementNamed(xdp->getDocumentElement(), "template"_xa))
                addOfTemplate(*design);
    }

    bool maySet(const FieldAdaptor& field)
    {
        CPDField* const own = field.getPDField();
        if (!own) {
            // A bare mention in an event script is enough, even within a longer name, while
            // calculations have to assign. Only the node's own name is sought, without its
            // parents.
            const std::string name{field.getXFANode()->getName().view()};
            return ofEvents_.find(name) != std::string::npos || mayAssign(ofCalculations_, name);
        }
        if (!plain_)
            plain_ = ReadFormScripts(answer_);
        return !findSetters(answer_, *plain_, *own).empty();
    }

private:
    void addOfTemplate(const xqElementImpl& parent)
    {
        // The parent element decides which text a script goes to. The line feed keeps the words of
        // two scripts apart.
        for (const xqElement& child : GetChildElements(&parent))
            if (child->getLocalName() != "script"_xa)
                addOfTemplate(*child);
            else
                (parent.getLocalName() == "calculate"_xa ? ofCalculations_ : ofEvents_)
                    .append(CollectXMLValues(child.get()).view())
                    .append(1, '\n');
    }

    const PDDoc answer_;
    std::string ofEvents_, ofCalculations_; // of an XFA form
    std::optional<FormScripts> plain_;
};

}

AuthorValues FindOtherAuthorValues(PDDoc form, PDDoc answer)
{
    AuthorValues others;
    std::optional<Scripts> scripts;
    const DataValues sent = CollectDataValues(answer);
    for (const FieldAdaptor& field : CollectDataObjects(form)) {
        if (field.isCalculated() || IsForPeople(form, field))
            continue;
        const auto found = sent.find(GetDataName(field));
        if (found == sent.end())
            continue;
        const auto& [name, value] = *found;
        const CAS::Text own
            = field.getPDField() ? GetDataText(field).value_or(CAS::Text{}) : firstValueOf(field);
        if (own.isEmpty() || value.text.isEmpty() || IsSameTotal(own, value.text)
            || value.field.isCalculated() || IsForPeople(answer, value.field))
            continue;
        // Say the form has 120 and the answer 100. If 100 is the answer's first value too, no
        // script is asked and 120 is listed. If its first value is 120, somebody or something has
        // put in 100, and 120 is listed only if no script may have done so.
        if (!IsSameTotal(firstValueOf(value.field), value.text)) {
            if (!scripts)
                scripts.emplace(answer);
            if (scripts->maySet(value.field))
                continue;
        }
        others.emplace(name, own);
    }
    return others;
}

AuthorValues ListAuthorValues(PDDoc form)
{
    AuthorValues values;
    Scripts scripts{form};
    for (const FieldAdaptor& field : CollectDataObjects(form)) {
        const CAS::Text text = field.isReadOnly() && !field.isCalculated()
            ? GetDataText(field).value_or(CAS::Text{})
            : CAS::Text{};
        // A value equal to the first one is listed even where a script may write to the field.
        if (!text.isEmpty() && (IsSameTotal(firstValueOf(field), text) || !scripts.maySet(field)))
            values.emplace(GetDataName(field), text);
    }
    return values;
}

std::set<std::u16string> FindScriptsSetting(PDDoc form, const CPDField& field)
{
    return findSetters(form, ReadFormScripts(form), field);
}
