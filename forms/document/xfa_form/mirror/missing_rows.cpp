/*
 * Adds rows to the form for fields whose names point at rows it doesn't have. The name is followed
 * from the outermost step inwards, and where a step leads nowhere, the instance manager of that
 * name gets more rows before the walk goes on. The three entry points share this walk and differ
 * in what follows: one carries the values shown on the pages over into the new rows, one has the
 * pages written anew, and one makes the rows without events and leaves it at that.
 */
#include "forms/document/xfa_form/mirror/missing_rows.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_form/rendering/page_writer.h"
#include "forms/engine/base/exceptions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/instance_manager.h"

#include <charconv>
#include <ranges>
#include <set>
#include <string>

namespace {

constexpr std::size_t maxMissingRows = 10'000; // the number comes from a field's name

std::string nameOf(const CPDField& field)
{
    return std::string(XQStringFromFormString(field.getFullName()).view());
}

enum class MadeFor { typing, opening };

// "row[3]": adds rows until there is the fourth.
bool makeRows(XFANodeImpl& parent, std::string_view step, MadeFor purpose)
{
    // Several managers under one parent may have the same name, and the index runs through the
    // rows of them all. The last one gets what is missing. With 2 and 1 rows and "row[4]", count
    // is 3 and wanted is 1 + 4 - 3 + 1 = 3, which makes five rows in total.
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
    // An index below the count belongs to a row that exists, so adding more wouldn't help. The
    // check also keeps the subtraction after it from wrapping around.
    if (!last || index < count || index - count >= maxMissingRows)
        return false;
    const std::size_t wanted = last->getCount() + index - count + 1;
    if (purpose == MadeFor::opening) {
        last->setCountWithoutEvents(wanted);
        // The manager may end up with another number than it was asked for; then the step counts
        // as failed.
        return last->getCount() == wanted;
    }
    // A negative maximum means no limit.
    if (const std::int32_t most = last->getMax();
        most >= 0 && wanted > static_cast<std::size_t>(most))
        ThrowEngineText(xqString("The form has room for " + std::to_string(most) + " of \""
            + std::string(name.view()) + "\", and all are there."));
    last->setInstances(static_cast<std::int32_t>(wanted));
    return true;
}

// The start of the names of all rows that are as new as the first one; empty when there is none.
std::string makeRowsAround(XFANodeImpl* form, const std::string& field, MadeFor purpose)
{
    // The last step is the field itself; it has no "]." behind it and is never made here.
    std::string firstMade;
    XFANode parent = form;
    std::size_t start = 0;
    for (std::size_t end = field.find("]."); parent && end != std::string::npos;
         end = field.find("].", start)) {
        const xqString place(field.substr(0, end + 1));
        XFANode next = FindXFAFieldNode(form, place);
        if (!next
            && makeRows(*parent, std::string_view(field).substr(start, end + 1 - start), purpose)) {
            // The lookup is repeated, since the walk needs the new row as the parent of the next
            // step. If it still finds nothing, the loop ends.
            next = FindXFAFieldNode(form, place);
            // Cut right behind the bracket: for "form[0].row[3].name[0]" this is "form[0].row[",
            // so the fields of row[2] match as well if that row was made along the way. Rows made
            // further in begin with the same text, so the first prefix is enough.
            if (firstMade.empty())
                firstMade = field.substr(0, field.rfind('[', end) + 1);
        }
        parent = next;
        start = end + 2;
    }
    return firstMade;
}

// Data without a value would else empty them.
void takeShownValues(piDocumentContext& form, const std::string& rows, const CPDField& edited)
{
    CPDFieldTree* const tree = GetAllFields(form.getDocument(), true);
    if (!tree)
        return;
    tree->forEachField(true, [&](CPDField* field) {
        // The prefix also fits rows that were there before. Their fields have a form node already
        // and are passed over, as is the edited field itself.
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
    const std::string made
        = makeRowsAround(form.getFormModel().get(), nameOf(field), MadeFor::typing);
    // Also the case where the rows in the name were all there already.
    if (made.empty())
        return nullptr;
    takeShownValues(form, made, field);
    return form.fields().findFormNodeForField(field);
}

void MakeMissingRows(piDocumentContext& form, const std::vector<FormString>& fields)
{
    XFAFormModelImpl* const model = GetXFAFormModel(form.getAppModel());
    if (fields.empty() || !model || !HasOwnXFAPages(form.getDocument()))
        return;
    std::set<std::string> seen;
    bool hasNew = false;
    for (const FormString& field : fields | std::views::reverse) { // the last row makes all
        const std::string name{XQStringFromFormString(field).view()};
        // Fields of the same row share what stands before the last dot, so "row[2].a[0]" and
        // "row[2].b[0]" cause one attempt.
        if (!seen.insert(name.substr(0, name.rfind('.'))).second)
            continue;
        try {
            hasNew |= !makeRowsAround(model, name, MadeFor::typing).empty();
        } catch (const xqException&) { // whoever fills them in hears which have no field
        }
    }
    // Done once, after the loop, however many rows were made.
    if (hasNew)
        form.rendering().regenerate(false);
}

void MakeMissingRows(XFAFormModelImpl& form, const CPDField& field)
{
    makeRowsAround(&form, nameOf(field), MadeFor::opening);
}
