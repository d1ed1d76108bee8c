#include "forms/document/xfa_form/mirror/forbidden_changes.h"

#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/signed_revision.h"
#include "forms/document/xfa_form/mirror/stored_values.h"
#include "forms/fields/base/field.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/direction_marks.h"
#include "pellumo/api/numeric_text.h"

namespace {

bool forbidsAllChanges(PDDoc document)
{
    constexpr std::int32_t noChanges = 1;
    bool isClosed = false;
    tryHost([&] {
        const CosObj field = DigSigHFT ? DigSigHFT.getCertificationField(document) : nullptr;
        const CosObj signature = IsDict(field) ? Cos.getDictEntry(field, "V"_atom) : field;
        const CosObj references
            = IsDict(signature) ? Cos.getDictEntry(signature, "Reference"_atom) : signature;
        if (!IsArray(references))
            return;
        for (const CosObj reference : GetArrayItems(references))
            if (const CosObj rules = IsDict(reference)
                    ? Cos.getDictEntry(reference, "TransformParams"_atom)
                    : reference;
                IsDict(rules))
                if (const auto level = GetDictValueOfType(rules, "P"_atom, CosKind::integer))
                    isClosed = isClosed || Cos.getInteger(*level) == noChanges;
    });
    return isClosed;
}

bool showsChange(PDDoc document, PDDoc signedDocument, const xqString& name)
{
    const auto find = [&](PDDoc each) {
        return FindFieldByName(GetAllFields(each, true), NewFormStringFromXQString(name));
    };
    CPDField *const now = find(document), *const before = find(signedDocument);
    return now && before
        && now->getValueKey(FormString::utf16) != before->getValueKey(FormString::utf16);
}

bool isPassword(const XFANode& field)
{
    return GetXFATag(PeekXFAChoice(field, XFATag::ui)) == XFATag::passwordEdit;
}

}

std::string DescribeForbiddenXFAChanges(
    PDDoc document, XFAFormModelImpl& form, const std::unordered_set<const XFANodeImpl*>& locked)
{
    const bool isClosed = forbidsAllChanges(document);
    if (locked.empty() && !isClosed)
        return {};
    const SignedRevision revision{document};
    if (!revision.get() || revision.get() == document)
        return {};
    XFAStoredValues stored{revision.get()};
    XFAFormModelImpl* const signedForm = stored.merge();
    if (!signedForm)
        return {};
    const XFAFormNodes asSigned{*signedForm}, present{form};
    std::string changes;
    for (const XFANode& before : asSigned.getFields()) {
        const xqString name = before->getSOMExpression(signedForm);
        const XFANode now = present.find(std::string{name.view()});
        if (!now || !(isClosed || locked.contains(now.get())) || !GetXFABoundData(before.get())
            || !GetXFABoundData(now.get())
            || GetXFATag(before->getParent()) == XFATag::exclGroup) // which tells the choice
            continue;
        const xqString was = GetXFARawValueText(*before), is = GetXFARawValueText(*now);
        if (isSameValue(was.view(), is.view()) || showsChange(document, revision.get(), name))
            continue;
        const std::string change = isPassword(before)
            ? " has another password"
            : " was \"" + std::string{was.view()} + "\" and is \"" + std::string{is.view()} + '"';
        changes += "\n\"" + std::string{name.view()} + '"' + change;
    }
    return escapeDirectionMarks(changes);
}
