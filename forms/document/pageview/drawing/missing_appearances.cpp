#include "forms/document/pageview/drawing/missing_appearances.h"

#include "forms/document/pageview/documents/damage_held_back.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"

#include <vector>

namespace {

bool isBlank(CosObj value)
{
    return Cos.getObjectType(value) == CosKind::string ? FormString::fromCosObj(value).isEmpty()
                                                       : IsNull(value);
}

// Whether it shows nothing of a text or a choice.
bool lacksItsValue(CWidget& widget)
{
    const CPDField& field = *widget.getField();
    const Atom type = field.getType();
    return (type == "Tx"_atom || type == "ComboBox"_atom || type == "ListBox"_atom)
        && !widget.hasAppearance(Atom::none, Atom::none) && !(widget.getAnnotFlags() & annotHidden)
        && !isBlank(GetInheritedEntry(field.getDict(), "V"_atom))
        && !HasXFAForm(widget.getDocument());
}

}

bool MakeMissingAppearance(CWidget& widget)
{
    const PDDoc document = widget.getDocument();
    if (widget.hasAppearance(Atom::none, Atom::none)
        || (!FormNeedsAppearances(PDModel.getCosDoc(document)) && !lacksItsValue(widget)))
        return true;
    const WidgetGuard isStillThere{widget};
    const DocFlagsGuard showingIsNoChange{document};
    tryHost([&] { widget.regenerateAppearance(); });
    return bool{isStillThere};
}

void MakeMissingAppearances(PDDoc document)
{
    CPDFieldTree* tree = GetAllFields(document, true);
    if (!tree)
        return;
    const DamageHeldBack damage{*tree};
    std::vector<std::uint32_t> found; // format scripts may delete fields
    for (std::uint32_t i = 0; i < tree->getTerminalFieldCount(); ++i)
        tree->getTerminalField(i)->forEachWidget([&](CWidget& widget) {
            if (lacksItsValue(widget))
                found.push_back(widget.getWidgetId());
        });
    for (const std::uint32_t id : found)
        if (CWidget* widget = FindWidgetById(id))
            MakeMissingAppearance(*widget);
}
