/*
 * Repairs the form of a document at the level of its dictionaries and then redraws it through the
 * field tree. CompleteForm is the full run: widgets found on the pages are linked into Fields,
 * copies are named apart, the calculation order is filled in, and then fields of one name are
 * joined and drawn. CompleteCalcOrder also works alone, and ListFieldsOfPages goes the other way,
 * from the tree back into Fields. LinkedFields serves both directions: it knows what Fields
 * already reaches, so that nothing is listed twice.
 */
#include "forms/document/pageview/documents/form_conversion.h"

#include "forms/document/pageview/documents/named_copies.h"
#include "forms/document/pageview/drawing/missing_appearances.h"
#include "forms/document/xfa_form/mirror/signed_revision.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/formats/foreign_amounts.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/fields/support/damage_held_back.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/tree/calc_order_list.h"
#include "forms/fields/tree/copy_names.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_type_names.h"
#include "forms/fields/tree/widget_values.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/held_page.h"
#include "pellumo/api/pd_model.h"
#include "system/work_limit.h"

#include <algorithm>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace {

// Each learns its page on the way.
std::vector<PDAnnot> widgetsOfPages(PDDoc document)
{
    std::vector<PDAnnot> widgets;
    // An error ends the work on its page alone: widgets collected before it stay, and the next
    // page is still read.
    for (std::int32_t index = 0; index < PDModel.getPageCount(document); ++index)
        tryHost([&] {
            const HeldPage page = HeldPage::own(PDModel.acquirePage(document, index));
            for (std::int32_t i = 0; i < PDModel.getPageAnnotCount(page.get()); ++i) {
                const PDAnnot annotation = PDModel.getPageAnnot(page.get(), i);
                const CosObj dictionary = PDModel.getAnnotCosObj(annotation);
                if (!IsDict(dictionary) || !IsWidgetDict(dictionary))
                    continue;
                // PagesOfFields looks at this entry first, so NameCopiesApart, which runs later,
                // can tell the page of a widget without a search.
                Cos.putDictEntry(dictionary, "P"_atom, PDModel.getPageCosObj(page.get()));
                // A dictionary with kids is a node of the tree and no leaf; its kids are met on
                // the pages themselves.
                if (!IsArray(Cos.getDictEntry(dictionary, "Kids"_atom)))
                    widgets.push_back(annotation);
            }
        });
    return widgets;
}

// One array may serve as Fields and as a page's Annots, and what leaves the one would leave the
// other.
CosObj unshareFields(CosObj form)
{
    const CosObj fields = GetOrCreateArrayEntry(form, "Fields"_atom);
    // A direct array has a single owner, so it can't be a page's Annots as well.
    if (!Cos.isIndirect(fields))
        return fields;
    const CosDoc document = Cos.getObjectDoc(form);
    const CosObj own = Cos.newArray(document, true, Cos.getArrayLength(fields));
    // References are taken over as they are, so the fields keep their identity. A direct
    // dictionary can't stand in two arrays and is copied.
    for (const CosObj field : GetArrayItems(fields))
        AppendArrayItem(
            own, Cos.isIndirect(field) ? field : Cos.copyObject(field, document, false));
    Cos.putDictEntry(form, "Fields"_atom, own);
    return own;
}

// The dictionaries that Fields leads to, and the way to make it lead to more.
class LinkedFields {
public:
    explicit LinkedFields(CosObj fields)
        : fields_(fields)
    {
        for (const CosObj field : GetArrayItems(fields_))
            markFrom(field);
    }

    bool contains(CosObj field) const { return linked_.contains(field); }

    // With the parents that it names. What has no name at the top is no field, and stays out.
    void link(CosObj widget)
    {
        // Holds the way up from the widget to the first ancestor that is already linked, or to the
        // top. It stays empty when the widget itself is linked.
        std::vector<CosObj> path;
        CosObj parent = widget;
        for (; IsDict(parent) && !linked_.contains(parent); parent = GetParentFieldDict(parent)) {
            // Parents that lead in a circle would otherwise never end.
            if (path.size() == maxFieldLevels)
                return;
            path.push_back(parent);
        }
        if (path.empty() || (!IsDict(parent) && !Cos.dictHasKey(path.back(), "T"_atom)))
            return;
        // A field that is its own widget would lose that by getting kids.
        if (IsDict(parent) && IsWidgetDict(parent) && !Cos.dictHasKey(parent, "Kids"_atom))
            return;
        // Goes back down from the top. For a widget W with parent P, below a linked Q, the path is
        // W, P: first P is put into the kids of Q, then W into the kids of P. If P already lists
        // W, markFrom(P) has marked it, and W is passed over.
        for (; !path.empty(); parent = path.back(), path.pop_back()) {
            if (linked_.contains(path.back()))
                continue;
            AppendArrayItem(
                IsDict(parent) ? GetOrCreateArrayEntry(parent, "Kids"_atom) : fields_, path.back());
            markFrom(path.back());
        }
    }

private:
    void markFrom(CosObj top)
    {
        // The arrays of kids are remembered along with the dictionaries, so shared or circular
        // ones are walked once.
        for (std::vector<CosObj> todo{top}; !todo.empty();) {
            const CosObj next = todo.back();
            todo.pop_back();
            if (!IsDict(next) || !linked_.insert(next).second)
                continue;
            if (const CosObj kids = Cos.getDictEntry(next, "Kids"_atom);
                IsArray(kids) && linked_.insert(kids).second)
                for (const CosObj kid : GetArrayItems(kids))
                    todo.push_back(kid);
        }
    }

    CosObj fields_;
    std::unordered_set<CosObj> linked_;
};

void joinFieldsOfSameNames(CPDFieldTree& tree)
{
    // The form holds the order by dictionaries, and a field that is joined may get a new one.
    const CalcOrderList order = ReadCalcOrder(tree.getDocument());
    // Has to be read before the first join, while the dictionaries it names are still those of the
    // form.
    bool joined = false;
    tree.forEachField(true, [&](CPDField* field) {
        // A field that can't be joined doesn't stop the others; the error report is armed again
        // for the next one.
        if (tryHost([&] { joined |= tree.joinNamesakes(field); }))
            tree.rearmErrorReport();
        return true;
    });
    if (joined)
        WriteCalcOrder(tree.getDocument(), order);
}

bool drawAllFields(CPDFieldTree& tree)
{
    bool allDrawn = true;
    // The walk ends early when the time is up. That counts as not drawn, just like an error in a
    // single field.
    const bool walked = tree.forEachField(true, [&](CPDField* field) {
        allDrawn &= !tryHost([&] {
            for (std::uint32_t i = 0; i < field->getWidgetCount(); ++i)
                if (CWidget* widget = field->getWidget(i))
                    widget->ensureFontResource();
            field->regenerateAppearances({}, true);
            // The states are taken in after the redrawing, since they go by the appearances that
            // the buttons have then.
            if (auto* buttons = dynamic_cast<CChkBxBasedField*>(field)) {
                buttons->refreshAppearanceStates();
                for (std::uint32_t i = 0; i < buttons->getWidgetCount(); ++i)
                    if (CChkBxBasedWidget* button = buttons->getButton(i))
                        button->takeStatesIn();
            }
        });
        return !os::WorkLimit::isPresentTimeUp(); // or whoever opens it fails
    });
    return walked && allDrawn;
}

}

// Collects the calculating fields that the order lacks, and changes nothing when there are none.
// An XFA form is left as it is.
void CompleteCalcOrder(PDDoc document)
{
    const CosObj form = GetFormDict(PDModel.getCosDoc(document));
    if (!IsDict(form) || HasXFAForm(document))
        return;
    // An empty order is still an order: the fields are added below just when the entry is missing.
    const bool hasOrder = !IsNull(Cos.getDictEntry(form, "CO"_atom));
    const std::vector<CosObj> ordered = GetArrayItems(Cos.getDictEntry(form, "CO"_atom));
    const std::unordered_set<CosObj> known{ordered.begin(), ordered.end()};
    std::vector<CosObj> calculated;
    std::unordered_set<CosObj> seen;
    std::vector<CosObj> todo = GetArrayItems(Cos.getDictEntry(form, "Fields"_atom));
    // The list grows while it is walked, hence the index in place of an iterator. Fields of one
    // level come before their kids: with A and B at the top and A1 below A, the order is A, B, A1.
    for (std::size_t i = 0; i < todo.size(); ++i) {
        const CosObj field = todo[i];
        // The order refers to fields, so a direct dictionary can't be listed. What was seen before
        // is skipped, which also ends circles.
        if (!IsDict(field) || !Cos.isIndirect(field) || !seen.insert(field).second)
            continue;
        if (!known.contains(field) && IsDict(Cos.getDictEntry(field, "AA"_atom))
            && HasCalculation(field))
            calculated.push_back(field);
        for (const CosObj kid : GetArrayItems(Cos.getDictEntry(field, "Kids"_atom)))
            todo.push_back(kid);
    }
    // Signatures that have come with the pages of a joined file are over another one.
    if (calculated.empty() || (HasSignedField(document) && SignedRevision{document}.get()))
        return;
    const DocFlagsGuard openingIsNoChange{document};
    CopyNames names;
    names.recognize(form);
    tryHost([&] { names.follow(form); });
    // Otherwise the author has left them out, but for those of a copy that was put behind his form.
    if (!hasOrder) {
        const CosObj order = GetOrCreateArrayEntry(form, "CO"_atom);
        for (const CosObj field : calculated)
            AppendArrayItem(order, field);
    }
    GetDocScriptState(document, true)->calcOrder.reset(); // to be read anew
}

// The steps depend on their order. Copies must be named apart before namesakes are joined, or the
// fields of two copies would become one. The calculation order must be complete before the join,
// which reads it and writes it back. The tree is asked for after the changes to the dictionaries.
void CompleteForm(PDDoc document)
{
    const DocFlagsGuard openingIsNoChange{document};
    const CosObj form = GetFormDict(PDModel.getCosDoc(document));
    const std::vector<PDAnnot> widgets = widgetsOfPages(document);
    LinkedFields fields{unshareFields(form)};
    for (const PDAnnot widget : widgets)
        fields.link(PDModel.getAnnotCosObj(widget));
    NameCopiesApart(document);
    CompleteCalcOrder(document);

    CPDFieldTree* tree = GetAllFields(document, true);
    if (!tree)
        return;
    const DamageHeldBack damage{*tree};
    joinFieldsOfSameNames(*tree);
    NoteForeignAmounts(document);
    // Without a complete drawing the entry stays, so that the missing appearances are still asked
    // for.
    if (drawAllFields(*tree))
        Cos.removeDictEntry(form, "NeedAppearances"_atom);
}

void ListFieldsOfPages(PDDoc document)
{
    const CosObj form = GetFormDict(PDModel.getCosDoc(document));
    CPDFieldTree* tree = GetAllFields(document, true);
    const bool isXFA = HasXFAForm(document);
    // Signed documents are left alone. Otherwise an XFA form is completed whatever the permissions
    // say, and another form needs the right to edit its fields.
    if (!tree || !IsDict(form) || !(isXFA || CanEditFormFields(document, nullptr))
        || HasSignedField(document))
        return;
    const DamageHeldBack damage{*tree};
    const LinkedFields listed{GetOrCreateArrayEntry(form, "Fields"_atom)};
    std::vector<CosObj> missing;
    // First collects and then links: the list is replaced by unshareFields, which isn't worth
    // doing when no field is missing.
    for (std::uint32_t i = 0; i < tree->getTerminalFieldCount(); ++i) {
        CPDField* field = tree->getTerminalField(i);
        // An XFA form lists its own fields, but not those of further copies and of other forms.
        if (const std::u16string name{field->getFullName().units()};
            isXFA && name.find(u'[') != name.npos && GetNameInOneForm(name) == name)
            continue;
        // A field that is already listed gets a null widget here and drops out with those that
        // have none.
        const CWidget* widget = listed.contains(field->getDict()) ? nullptr : field->getWidget(0);
        // A negative index means that the widget is on no page, and such a field isn't listed.
        if (widget && widget->getPageIndex() >= 0)
            missing.push_back(field->getDict());
    }
    if (missing.empty())
        return;
    LinkedFields fields{unshareFields(form)};
    for (const CosObj field : missing)
        fields.link(field);
}
