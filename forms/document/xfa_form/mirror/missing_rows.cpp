#include "forms/document/xfa_form/mirror/missing_rows.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/engine/base/exceptions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/instance_manager.h"

#include <charconv>

namespace {

constexpr std::size_t maxMissingRows = 10'000; // the number comes from a field's name

std::string nameOf(const CPDField& field)
{
    return std::string(XQStringFromFormString(field.getFullName()).view());
}

// "row[3]": adds rows until there is the fourth.
bool makeRows(XFANodeImpl& parent, std::string_view step)
{
    const std::size_t bracket = step.rfind('[');
    std::size_t index = 0;
    if (bracket == std::string_view::npos
        || std::from_chars(step.data() + bracket + 1, step.data() + step.size(), index).ec
            != std::errc())
        return false;
    const xqString name(std::string(step.substr(0, bracket)));
    xqRef<XFAFormInstanceManagerImpl> last;
    std::size_t count = 0;
    for (XFANodeImpl* child : parent.children())
        if (auto* manager = castObject<XFAFormInstanceManagerImpl>(child); manager
            && manager->getTemplate()
            && EscapeSOMDots(manager->getTemplate()->getSOMName()) == name) {
            last = xqRef<XFAFormInstanceManagerImpl>(manager);
            count += manager->getCount();
        }
    if (!last || index < count || index - count >= maxMissingRows)
        return false;
    if (const std::int32_t most = last->getMax();
        most >= 0 && index - count + last->getCount() >= static_cast<std::size_t>(most))
        ThrowEngineText(xqString("The form has room for " + std::to_string(most) + " of \""
            + std::string(name.view()) + "\", and all are there."));
    last->setInstances(static_cast<std::int32_t>(last->getCount() + index - count + 1));
    return true;
}

// Data without a value would else empty them.
void takeShownValues(piDocumentContext& form, const std::string& rows, const CPDField& edited)
{
    CPDFieldTree* const tree = GetAllFields(form.getDocument(), true);
    if (!tree)
        return;
    tree->forEachField(true, [&](CPDField* field) {
        if (field == &edited || field->getXFANode(false) || !nameOf(*field).starts_with(rows)
            || (field->getType() != "Tx"_atom && field->getType() != "ComboBox"_atom))
            return true;
        const XFANode node = form.fields().findFormNodeForField(*field);
        const xqString value = XQStringFromFormString(field->getValueKey(FormString::utf16));
        if (node && !value.isEmpty())
            piFieldValueBridge(form, *field, node).pushToXFA(value, false);
        return true;
    });
}

}

XFANode MakeMissingRows(piDocumentContext& form, CPDField& field)
{
    const std::string name = nameOf(field);
    std::string firstMade;
    XFANode parent = form.getFormModel();
    std::size_t start = 0;
    for (std::size_t end = name.find("]."); parent && end != std::string::npos;
         end = name.find("].", start)) {
        const xqString place(name.substr(0, end + 1));
        XFANode next = FindXFAFieldNode(&form, place);
        if (!next && makeRows(*parent, std::string_view(name).substr(start, end + 1 - start))) {
            next = FindXFAFieldNode(&form, place);
            if (firstMade.empty())
                firstMade = name.substr(0, name.rfind('[', end) + 1);
        }
        parent = next;
        start = end + 2;
    }
    if (firstMade.empty())
        return nullptr;
    takeShownValues(form, firstMade, field);
    return form.fields().findFormNodeForField(field);
}
