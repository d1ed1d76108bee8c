/*
 * Clears a form, then puts back what belongs to its author. Before the clearing, one visit to the
 * fields notes three things: the texts of open fields if the form has no answers yet, the values
 * of closed PDF fields, and the values of closed XFA fields that no script fills or opens. Whether
 * a script does so is judged by searching the text of the scripts for field names. ClearForm and
 * the reset come next, and the notes are written back last, so everything that depends on the
 * filled form has to be read before ClearForm.
 */
#include "forms/document/workflow/datasets/removing_answers.h"

#include "forms/document/formdata/form_reset.h"
#include "forms/document/formdata/form_scripts.h"
#include "forms/document/formdata/import/given_values.h"
#include "forms/document/workflow/data_sets.h"
#include "forms/document/workflow/datasets/form_data.h"
#include "forms/document/workflow/datasets/set_by_entries.h"
#include "forms/document/workflow/doc_form_state.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/field_adaptor.h"
#include "forms/document/xfa_form/loading/entry_scripts.h"
#include "forms/document/xfa_form/packets/stored_form.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/fields/above/responses.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/actions/javascript_actions.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <cctype>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace {

struct Scripts {
    std::string all, opening; // `opening` may show or unlock fields
};

// With the names of what they stand in, which they needn't say.
void addScripts(const xqElementImpl& parent, const std::string& owners, Scripts& scripts)
{
    // A script in the field Price of the subform Order may say this.presence = "visible" and name
    // nobody. The owners put Order and Price in front of it, so that canBeOpened finds either
    // name.
    for (const xqElement& child : GetChildElements(&parent)) {
        if (child->getLocalName() != "script"_xa) {
            const xqString name{child->getAttribute("name"_xa)};
            addScripts(*child, owners + ' ' + std::string{name.view()}, scripts);
            continue;
        }
        // The text may be split into several nodes, such as plain text beside a CDATA section.
        std::string text;
        for (const xqNodeImpl* part = child->getFirstChild(); part; part = part->getNextSibling())
            text += part->getNodeValue().view();
        if (text.find("presence") != text.npos || text.find("access") != text.npos)
            scripts.opening += owners + ' ' + text;
        scripts.all += text + '\n';
    }
}

Scripts readScripts(PDDoc form)
{
    Scripts scripts;
    if (!HasXFAForm(form)) {
        scripts.all = JoinScripts(form);
        return scripts;
    }
    const xqDocument xdp = ParseStoredXDP(PDModel.getCosDoc(form));
    if (const xqElementImpl* const design
        = xdp ? FirstChildElementNamed(xdp->getDocumentElement(), "template"_xa) : nullptr)
        addScripts(*design, {}, scripts);
    return scripts;
}

// Whether a script puts something there, as one that grants a reduction does: what the field holds
// follows from somebody's answers then.
bool isWritten(std::string_view name, const std::string& scripts)
{
    for (std::size_t at = 0; (at = scripts.find(name, at)) != scripts.npos;) {
        // Total isn't meant by SubTotal. The end of the name needs no such test: in "Totals = 5"
        // the rest begins with "s", which is no assignment.
        const bool isPartOfOther
            = at > 0 && std::isalnum(static_cast<unsigned char>(scripts[at - 1]));
        at += name.size();
        if (isPartOfOther)
            continue;
        std::string_view rest = std::string_view{scripts}.substr(at);
        const auto skip = [&](const char* characters) {
            rest.remove_prefix(std::min(rest.find_first_not_of(characters), rest.size()));
        };
        // In getField("Total").value = 5 the rest is ").value = 5 with a quote in front. Quote and
        // bracket go, then .value, then the space, and "=" is left, so the field is written. With
        // "==" it is only compared, and the search goes on behind it.
        skip("\"')] ");
        for (const std::string_view value : {".value", ".rawValue"})
            if (rest.starts_with(value))
                rest.remove_prefix(value.size());
        skip(" ");
        if (rest.starts_with('=') && !rest.starts_with("=="))
            return true;
    }
    return false;
}

// Whether they name what hides or locks the field: itself, or something around it.
bool canBeOpened(XFANodeImpl& field, const std::string& scripts)
{
    const auto isClosed = [](XFANodeImpl& node) {
        return (node.isValidAttribute(XFATag::presence)
                   && node.getEnum<XFAPresence>(XFATag::presence) != XFAPresence::visible)
            || (node.isValidAttribute(XFATag::access)
                && node.getEnum<XFAAccess>(XFATag::access) != XFAAccess::open);
    };
    // Goes up from the field to the outermost container, as a closed subform closes what is in it.
    // The name may be found within a longer word: in doubt the field counts as one that can be
    // opened, and stays empty.
    for (XFANodeImpl* node = &field; node && node->isContainer(); node = node->getParent())
        if (isClosed(*node) && scripts.find(node->getName().view()) != scripts.npos)
            return true;
    return false;
}

}

void RemoveAnswers(PDDoc form)
{
    using Kind = FieldAdaptor::Kind;
    const Scripts scripts = readScripts(form);
    std::vector<std::pair<CPDField*, CosObj>> ofFields;
    piDocumentContext* const context = FindDocumentContext(form, true);
    std::vector<std::pair<xqString, xqString>> ofXFA; // by their names: clearing makes fields anew
    XFAFormModelImpl* const model = context ? GetXFAFormModel(context->getAppModel()) : nullptr;
    DocFormState* const state = GetOpenDocuments().getDocStateForDocument(form);
    const std::set<const XFANodeImpl*> forEntries = model && state && HasFilledFields(form)
        ? ListXFAFieldsForEntries(*model)
        : std::set<const XFANodeImpl*>{};
    // Being in the list isn't enough; a script must also assign something to the field. Such a
    // value isn't noted, so it isn't put back.
    const auto isSetByEntries = [&](XFANodeImpl& field) {
        return forEntries.contains(&field) && isWritten(field.getName().view(), scripts.all);
    };
    // What an author has ticked or chosen for all is no answer, though a reset may not know of it.
    const bool isBlank = !TotalsOfCopies::hasAnswers(form);
    std::vector<std::pair<CPDField*, std::vector<FormString>>> begun;
    bool isAnyOpen = false; // a form may lock all answers once somebody has given them
    VisitDocumentFields(form, [&](const FieldAdaptor& field) {
        const bool isOpen = IsForPeople(form, field);
        isAnyOpen = isAnyOpen || isOpen;
        if (isBlank && isOpen && field.getPDField())
            begun.emplace_back(field.getPDField(), GetTexts(*field.getPDField()));
        // Open fields are to be emptied, and calculated ones get their values from the form.
        // Returning true goes on with the next field.
        if (field.getKind() == Kind::pushButton || field.getKind() == Kind::signature || isOpen
            || field.isCalculated())
            return true;
        if (CPDField* const own = field.getPDField())
            ofFields.emplace_back(
                own, CopyCosObject(PDModel.getCosDoc(form), own->getEntry("V"_atom), true, false));
        else if (xqString value = GetXFARawValueText(*field.getXFANode()); !value.isEmpty()
                 && !isSetByEntries(*field.getXFANode())
                 && !canBeOpened(*field.getXFANode(), scripts.opening))
            ofXFA.emplace_back(field.getXFANode()->getSOMExpression(context->getFormModel().get()),
                std::move(value));
        return true;
    });
    const auto mayFollow = [&](const auto& own) {
        return !IsBlankValue(own.second)
            && isWritten(own.first->getFullName().toText().utf8(), scripts.all);
    };
    // Looking for fields that follow from entries is left out unless a closed field has a value
    // and a script assigns to it.
    const bool mayFollowEntries = std::ranges::any_of(ofFields, mayFollow);
    // This looks at the form as people have filled it in, and TryEntries further down at the
    // cleared one, so the two can't change places with ClearForm.
    const FieldNames setByEntries = mayFollowEntries ? FindSetByEntries(form) : FieldNames{};
    ClearForm(form);
    if (context) // whoever gets it has the date of his own day
        ResetFormFields(form, Cos.getNullObject(), true);
    const auto setNow
        = setByEntries.empty() ? std::map<std::u16string, FormString>{} : TryEntries(form);
    for (const auto& [field, value] : ofFields) {
        const std::u16string name{field->getFullName().units()};
        if (!isAnyOpen || IsNull(value))
            continue;
        // A value that followed from somebody's answers is replaced by what the empty form gives,
        // or stays cleared if it gives none. Any other value comes back, unless the reset has left
        // something there and a script writes the field: then the script's new value counts.
        if (setByEntries.contains(name)) {
            if (const auto now = setNow.find(name); now != setNow.end())
                SetGivenTexts(*field, {now->second});
        } else if (IsBlankValue(field->getEntry("V"_atom))
            || !isWritten(field->getFullName().toText().utf8(), scripts.all)) {
            SetGivenValue(*field, value);
        }
    }
    // Only fields that the clearing has changed are written.
    for (const auto& [field, texts] : begun)
        if (GetTexts(*field) != texts)
            SetGivenTexts(*field, texts);
    // The nodes are looked up anew by name, and one that is gone is passed over. A value that a
    // script has just set stays, as with the PDF fields.
    for (const auto& [name, value] : ofXFA)
        if (const XFANode field = FindXFAFieldNode(context, name); field
            && (GetXFARawValueText(*field).isEmpty()
                || !isWritten(field->getName().view(), scripts.all)))
            SetXFARawValue(*field, value);
    // The calculations have run without the values that were put back just now.
    if (context && !ofXFA.empty())
        context->recalculate();
}
