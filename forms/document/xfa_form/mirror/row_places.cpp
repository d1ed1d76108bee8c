/*
 * Compares the rows of a form with the fields that the document's pages offer for them. One part
 * counts rows without a field and data without a row. The others raise an error before rows are
 * added, removed or replaced by new data, if a signed form has no room for them or a signature
 * would lose its row. They share the list of signed fields and compare by full names without
 * nameless subforms, since those are dropped on both sides. The check of new data merges them in a
 * separate copy first.
 */
#include "forms/document/xfa_form/mirror/row_places.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/loading/permissions.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/stored_values.h"
#include "forms/document/xfa_form/rendering/page_writer.h"
#include "forms/document/xfa_output/formfields/records/form_pages.h"
#include "forms/engine/base/exceptions.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/dom/names/nameless_subforms.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/tree/child_index.h"
#include "forms/xfa/dom/tree/scopes.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/form/nodes/field_data.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/queries/field_visiting.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <optional>
#include <set>
#include <unordered_set>
#include <vector>

namespace {

bool hasShownField(XFANodeImpl& node)
{
    // Descends only where children have been merged, and stops at the first part that is bound to
    // a field of the document.
    for (XFANodeImpl* child : node.children())
        if (GetBoundField(child) || (HasMergedChildren(*child) && hasShownField(*child)))
            return true;
    return false;
}

bool isInSight(XFANodeImpl& node)
{
    return GetXFAEffectivePresence(node) == XFAPresence::visible;
}

bool hasVisibleField(XFANodeImpl& design)
{
    if (design.isValidAttribute(XFATag::presence) // sets of subforms have none
        && design.getEnum<XFAPresence>(XFATag::presence) != XFAPresence::visible)
        return false;
    // For a container, one path down to a field is enough, provided that no container along it is
    // hidden by its own presence.
    return design.getTag() == XFATag::field
        || (HasMergedChildren(design)
            && std::ranges::any_of(design.children(), [](XFANodeImpl* child) {
                   return child->isContainer() && hasVisibleField(*child);
               }));
}

// Where one of the rows is shown, the others ought to be. Pages that can be written anew have room
// for the first one, too. The layout puts its own on no page that stands in the file.
std::int32_t countHiddenRows(XFANodeImpl& node, bool canWritePages)
{
    std::int32_t count = 0;
    for (XFANodeImpl* child : node.children()) {
        if (auto* manager = castObject<XFAFormInstanceManagerImpl>(child)) {
            // Rows without a field are collected first and count only if some row of the same
            // manager ought to be seen. If two of three rows have fields, one is added; if none
            // has and the pages can't be written, nothing is.
            std::int32_t hidden = 0;
            bool isAnyExpected = false;
            for (XFANodeImpl* row : manager->getInstances())
                if (hasShownField(*row)) {
                    isAnyExpected = true;
                } else if (!XFAInstance::of(row)->isMadeByLayout) {
                    // Rows that the layout made neither count nor make others expected.
                    ++hidden;
                    isAnyExpected |= canWritePages && isInSight(*row) && hasVisibleField(*row);
                }
            count += isAnyExpected ? hidden : 0;
        }
        // Rows within rows have managers of their own and are judged separately, even where the
        // outer row is hidden.
        if (HasMergedChildren(*child))
            count += countHiddenRows(*child, canWritePages);
    }
    return count;
}

// One that got its data by their name, or by a reference to all of its kind. What stands on every
// page leaves data behind when there are fewer of them, for the next that come.
bool isLastAllowed(const XFAFormMerge& merge, XFANodeImpl& row)
{
    if (IsOnXFAPageArea(row))
        return false;
    const XFAInstance* instance = XFAInstance::of(&row);
    XFAFormInstanceManagerImpl* const manager = instance ? instance->getManager() : nullptr;
    // No manager and no limit both come out as a negative number, and then there is room for more.
    const std::int32_t max = manager ? manager->getMax() : -1;
    if (max < 0 || std::cmp_less(manager->getCount(), max))
        return false;
    const xqString reference = GetBindRef(row, {}).text;
    return IsByName(merge.getBindMatch(row)) || HasMultiNodeStep(reference.view());
}

enum class DataUse { empty, unused, used };

// What a group has in it counts as its own.
DataUse countSurplusRows(const XFAFormMerge& merge, XFADataNodeImpl& data, std::int32_t& count)
{
    // The values of DataUse are in ascending order, so that the greater one wins: a group is used
    // once anything in it is used, and unused if it merely has text that no part of the form took.
    auto* const value = castObject<XFADataValueImpl>(&data);
    DataUse use = data.isBound() || !data.formNodes.empty() ? DataUse::used
        : value && !value->getValue().isEmpty()             ? DataUse::unused
                                                            : DataUse::empty;
    // Depends on the order of the data: surplus is what follows a bound sibling of the same name
    // whose manager is full. With room for two rows and four filled "row" groups, the first two
    // put the name in here and the other two are counted. Empty ones aren't.
    std::unordered_set<xqAtom> full; // names of rows
    for (XFANodeImpl* child : data.children()) {
        XFADataNodeImpl* const part = XFADataNodeImpl::of(child);
        if (!part)
            continue;
        const DataUse ofPart = countSurplusRows(merge, *part, count);
        use = std::max(use, ofPart);
        if (std::ranges::any_of(
                part->formNodes, [&](XFANodeImpl* node) { return isLastAllowed(merge, *node); }))
            full.insert(part->getName());
        else if (ofPart == DataUse::unused && full.contains(part->getName()))
            ++count;
    }
    return use;
}

// Who signs a file here says so in its form's dictionary, which spares looking at all fields for
// each row. Of other programs, some don't.
bool isSignedAnywhere(piDocumentContext& form)
{
    const PDDoc document = form.getDocument();
    const CosObj entries = document ? GetFormDict(PDModel.getCosDoc(document)) : nullptr;
    if (!entries || !IsDict(entries))
        return false;
    // The key alone is enough, whatever its value. The caller still goes through the fields, so a
    // wrong hint costs time but doesn't make a form signed.
    if (Cos.dictHasKey(entries, "SigFlags"_atom))
        return true;
    // The slower search runs once, and its answer is kept with the form's permissions.
    std::optional<bool>& isSigned = form.permissions().isSignedByOthers;
    if (!isSigned)
        isSigned = !FindSignedFields(document).empty();
    return *isSigned;
}

std::vector<CPDField*> findSignedFields(piDocumentContext& form)
{
    const PDDoc document = form.getDocument();
    std::vector<CPDField*> fields;
    if (isSignedAnywhere(form))
        for (const CosObj dictionary : FindSignedFields(document))
            if (CPDField* const field
                = GetOrCreateFieldForDict(GetAllFields(document, true), dictionary, false))
                fields.push_back(field);
    return fields;
}

bool hasSignedPages(piDocumentContext& form)
{
    // Signatures alone don't fix the pages here: the form must also have pages noted in the file,
    // and not be laid out by this program's own form layout.
    return !form.usesZazoFormLayout() && !findSignedFields(form).empty()
        && HasNotedFormPages(form.getDocument());
}

std::set<std::string> namesOfFields(PDDoc document)
{
    // Sorted, because isOnPages looks for names by how they begin.
    std::set<std::string> names;
    GetAllFields(document, true)->forEachField(true, [&](CPDField* field) {
        names.insert(WithoutNamelessSubforms(
            std::string(XQStringFromFormString(field->getFullName()).view())));
        return true;
    });
    return names;
}

// What the names of a row's fields have of it: of one without a name, that is the first field.
XFANodeImpl& namedPartOf(XFANodeImpl& row)
{
    // Goes down through nested nameless subforms until something has a name. Where no child has a
    // visible field, the row stands for itself.
    if (row.getTag() == XFATag::subform && row.getName().isEmpty())
        for (XFANodeImpl* child : row.children())
            if (child->isContainer() && hasVisibleField(*child))
                return namedPartOf(*child);
    return row;
}

bool isOnPages(const std::set<std::string>& names, const std::string& row)
{
    if (names.contains(row))
        return true;
    // Names that begin alike stand together in the set, so the first one not before "row[1]."
    // tells whether there is any field in that row. A row that is itself a field was found above.
    const auto first = names.lower_bound(row + '.');
    return first != names.end() && first->starts_with(row + '.');
}

[[noreturn]] void refuseRow(std::string_view name)
{
    // The text promises that nothing was changed, so this has to be raised before the form or its
    // data are touched. The same goes for refuseToRemove.
    throw xqExFull(XFAError::rowsStay,
        xqString("The pages of a signed form stay as they are, and have no room for another \""
            + std::string(name) + "\". Nothing was changed."));
}

[[noreturn]] void refuseToRemove(const XFANode& row)
{
    throw xqExFull(XFAError::rowsStay,
        xqString("Somebody has signed in this \"" + std::string(row->getSOMName().view())
            + "\", so it stays where it is. Nothing was changed."));
}

XFANode findRowOf(const XFANode& field)
{
    // Stops at the innermost row; a field outside of any row is named itself.
    for (XFANode node = field; node; node = node->getParent())
        if (const XFAInstance* const row = XFAInstance::of(node.get()); row && row->getManager())
            return node;
    return field;
}

// A form's scripts may make rows for which it has no data.
void requireRowsOfSignatures(
    piDocumentContext& form, const std::vector<CPDField*>& fields, const XFAFormNodes& nodes)
{
    for (CPDField* const field : fields) {
        const std::string name(XQStringFromFormString(field->getFullName()).view());
        const XFANode node = field->getXFANode(true);
        // Nothing is lost if the field has no part in the present form, or if the new data still
        // lead to one.
        if (!node || nodes.find(name))
            continue;
        // Merges the data as they are stored, for comparison. If the signed field's row comes from
        // them, the new data would take it away. If it is missing there too, it didn't come from
        // the data, and its absence from the trial is no reason to refuse.
        XFAStoredValues asSigned(form.getDocument());
        XFAFormModelImpl* const model = asSigned.merge();
        if (model && XFAFormNodes(*model).find(name))
            refuseToRemove(findRowOf(node));
    }
}

}

XFARowsWithoutPlace CountXFARowsWithoutPlace(piDocumentContext& form)
{
    XFARowsWithoutPlace rows;
    XFAFormModelImpl* const model = GetXFAFormModel(form.getAppModel());
    XFANodeImpl* const root = model ? model->getFormRoot() : nullptr;
    if (!root)
        return rows;
    // Rows of the form are counted only where its pages aren't rendered dynamically. Surplus data
    // are counted in either case.
    if (!form.needsDynamicRender(true))
        rows.ofForm = countHiddenRows(
            *root, form.getAnalysis().isInteractive && HasOwnXFAPages(form.getDocument()));
    if (XFADataNodeImpl* const record = GetXFABoundData(root))
        countSurplusRows(model->merge(), *record, rows.ofData);
    return rows;
}

void RequireXFARowPlaces(
    piDocumentContext& form, XFAFormInstanceManagerImpl& manager, std::size_t count)
{
    XFANodeImpl& parent = *manager.getParent();
    XFANodeImpl& design = *manager.getTemplate();
    // What can't be seen needs no place. The signatures are looked at last, as that may take a
    // walk over the fields.
    if (!isInSight(parent) || !hasVisibleField(design) || !hasSignedPages(form))
        return;
    // Rows side by side may share a name, also those in subforms without one.
    const xqString name = namedPartOf(design).getSOMName();
    // `count` is the number of rows the manager is to have. Going from 2 to 3 rows gives 3 - 2 - 1
    // = 0, and the loop adds the containers of that name already in the scope. With just those
    // two, the result is 2, and "row[2]" has to be on the pages.
    std::size_t last = count - manager.getCount() - 1;
    XFATreeImpl& scope = ScopeOf(manager);
    for (XFATreeImpl* tree = nullptr; (tree = NextWithin(scope, XFAReach::scope, tree));)
        last += castObject<XFAContainerImpl>(tree) && tree->getSOMName() == name;
    const std::string row
        = WithoutNamelessSubforms(
              std::string(parent.getSOMExpression(parent.getModel()).view()) + '.')
        + EscapeSOMDots(name).c_str() + '[' + std::to_string(last) + ']';
    if (!isOnPages(namesOfFields(form.getDocument()), row))
        refuseRow(design.getSOMName().view());
}

void RequireXFARowsUnsigned(
    piDocumentContext& form, XFAFormInstanceManagerImpl& manager, std::size_t from, std::size_t end)
{
    // Climbs from each signed field through all rows around it, so a signature in an inner row
    // also holds the outer one. The range includes `from` and excludes `end`.
    for (CPDField* const field : findSignedFields(form))
        for (XFANode node = field->getXFANode(true); node; node = node->getParent())
            if (const XFAInstance* const row = XFAInstance::of(node.get()); row
                && row->getManager() == &manager && row->getPlace() >= from
                && row->getPlace() < end)
                refuseToRemove(node);
}

void RequireXFADataPlaces(
    piDocumentContext& form, const std::function<void(piCosDocument&)>& takeData)
{
    const std::vector<CPDField*> signedFields = findSignedFields(form);
    if (signedFields.empty())
        return;
    // The new data go into a trial of their own, and the form that is open is only read. An error
    // raised from here on leaves it as it was.
    XFAStoredValues trial(form.getDocument());
    takeData(trial);
    XFAFormModelImpl* const model = trial.merge();
    if (!model)
        return;
    const XFAFormNodes nodes(*model);
    // Comes before the question about pages, because a signature must keep its row even where the
    // pages could be written anew.
    requireRowsOfSignatures(form, signedFields, nodes);
    if (!hasSignedPages(form))
        return;
    const std::set<std::string> names = namesOfFields(form.getDocument());
    for (const XFANode& row : nodes.getRows()) {
        const XFAInstance* const instance = XFAInstance::of(row.get());
        if (!instance || !instance->getManager())
            continue;
        // Scripts of the form may take out empty ones, and hide others.
        const bool isFilled = !VisitFormFields(
            row, [](XFANodeImpl& field) { return !isInSight(field) || IsXFAFieldUnfilled(field); });
        // A row is filled as soon as one field in sight has something in it.
        if (!isFilled)
            continue;
        const std::string place = WithoutNamelessSubforms(
            std::string(namedPartOf(*row).getSOMExpression(model).view()));
        // A row that the open form has already is let through even if the pages have no field for
        // it; only additional ones need a place.
        if (!FindXFAFieldNode(&form, xqString(place)) && !isOnPages(names, place))
            refuseRow(row->getSOMName().view());
    }
}
