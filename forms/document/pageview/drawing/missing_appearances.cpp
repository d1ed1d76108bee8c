#include "forms/document/pageview/drawing/missing_appearances.h"

#include "forms/document/pageview/documents/damage_held_back.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/widget_values.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"
#include "system/work_limit.h"

#include <algorithm>
#include <set>
#include <vector>

namespace {

bool isBlank(CosObj value)
{
    return Cos.getObjectType(value) == CosKind::string ? FormString::fromCosObj(value).isEmpty()
                                                       : IsNull(value);
}

// Whether it shows nothing of a text, a choice or the label of a button.
bool lacksItsValue(CWidget& widget)
{
    const CPDField& field = *widget.getField();
    const Atom type = field.getType();
    const bool hasText = type == "Tx"_atom || type == "ComboBox"_atom || type == "ListBox"_atom;
    const CosObj design = Cos.getDictEntry(widget.getAnnotDict(), "MK"_atom);
    return !widget.hasAppearance(Atom::none, Atom::none) && !(widget.getAnnotFlags() & annotHidden)
        && (hasText ? !isBlank(GetInheritedEntry(field.getDict(), "V"_atom))
                    : type == "Button"_atom && IsDict(design) && Cos.dictHasKey(design, "CA"_atom))
        // An XFA form draws its fields itself, unless somebody has signed it.
        && (!HasXFAForm(widget.getDocument()) || HasSignedField(widget.getDocument()));
}

// Whether a combo box has the look of items that aren't chosen. Some programs draw all of them, and
// one sees the first. On the screen it is drawn anew.
bool showsAnotherItem(CWidget& widget)
{
    auto* field = dynamic_cast<CComboField*>(widget.getField());
    if (!field || !field->getNamesakes().empty() || HasXFAForm(widget.getDocument()))
        return false;
    const std::string content = GetDrawnContent(widget.getAnnotDict());
    if (content.empty())
        return false;
    const FormString chosen = field->getDisplayText(FormString::pdfText);
    if (chosen.isEmpty())
        return false;
    return std::ranges::any_of(
        field->buildOptionList(FormString::pdfText).options, [&](const ChoiceOption& item) {
            return !item.display.isEmpty() && item.display != chosen
                && DrawsText(content, item.display);
        });
}

bool isLocked(CWidget& widget)
{
    CPDField* const field = widget.getField();
    return field && field->getType() != "Sig"_atom
        && (IsLockedBySignature(*field) || IsLockedInXFAForm(*field));
}

// Whether a text or a choice still shows what it said before another program has filled it in. One
// whose look can't be read counts, too: drawn anew, it says the same.
bool showsOlderValue(CWidget& widget)
{
    const CPDField& field = *widget.getField();
    const Atom type = field.getType();
    if ((type != "Tx"_atom && type != "ComboBox"_atom && type != "ListBox"_atom)
        || (widget.getAnnotFlags() & annotHidden) || isLocked(widget))
        return false;
    const CosObj value = GetInheritedEntry(field.getDict(), "V"_atom);
    const std::string content = GetDrawnContent(widget.getAnnotDict());
    if (isBlank(value))
        return content.find("Tj") != content.npos || content.find("TJ") != content.npos;
    return Cos.getObjectType(value) != CosKind::string
        || !DrawsText(content, FormString::fromCosObj(value));
}

// Widgets that a signature locks, and that have a look for the screen and for paper alone.
std::set<std::uint32_t>& lentLooks()
{
    static std::set<std::uint32_t> widgets;
    return widgets;
}

void takeLooksBack(PDDoc document)
{
    const DocFlagsGuard unchanged{document};
    std::erase_if(lentLooks(), [&](std::uint32_t id) {
        CWidget* const widget = FindWidgetById(id);
        if (widget && widget->getDocument() == document && isLocked(*widget))
            Cos.removeDictEntry(widget->getAnnotDict(), "AP"_atom);
        return !widget || widget->getDocument() == document;
    });
}

// False when a format script has deleted the widget.
bool makeAppearance(CWidget& widget)
{
    const WidgetGuard isStillThere{widget};
    const DocFlagsGuard showingIsNoChange{widget.getDocument()};
    tryHost([&] { widget.regenerateAppearance(); });
    if (isStillThere && isLocked(widget))
        lentLooks().insert(widget.getWidgetId());
    return bool{isStillThere};
}

}

bool MakeMissingAppearance(CWidget& widget)
{
    if (widget.hasAppearance(Atom::none, Atom::none)
        || (!FormNeedsAppearances(PDModel.getCosDoc(widget.getDocument()))
            && !lacksItsValue(widget)))
        return true;
    return makeAppearance(widget);
}

void MakeMissingAppearances(PDDoc document, LockedWidgets locked)
{
    CPDFieldTree* tree = GetAllFields(document, true);
    if (!tree)
        return;
    const os::TimeLimit time{longestDrawing};
    const DamageHeldBack damage{*tree};
    if (locked == LockedWidgets::leftOut)
        takeLooksBack(document);
    const bool isSigned = HasSignedField(document); // and what was signed stays
    // Any other form has been completed as it was opened.
    const bool areLeftToViewers = isSigned && FormNeedsAppearances(PDModel.getCosDoc(document));
    std::vector<std::uint32_t> found; // format scripts may delete fields
    for (std::uint32_t i = 0; i < tree->getTerminalFieldCount(); ++i)
        tree->getTerminalField(i)->forEachWidget([&](CWidget& widget) {
            if (time.isUp() || (isSigned && locked == LockedWidgets::leftOut && isLocked(widget)))
                return;
            if (lacksItsValue(widget) || (!isSigned && showsAnotherItem(widget))
                || (areLeftToViewers && showsOlderValue(widget)))
                found.push_back(widget.getWidgetId());
        });
    for (const std::uint32_t id : found) {
        if (time.isUp()) // whoever asked for them fails
            break;
        if (CWidget* widget = FindWidgetById(id))
            makeAppearance(*widget);
    }
}
