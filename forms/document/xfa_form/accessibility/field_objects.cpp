/*
 * Finds the accessible object that belongs to a form field or to one of its annotations, and
 * passes changes of a selection or a list on to assistive technology. Both templates take the same
 * path: from the document's context to the tagger and the XFA node, then to the first layout piece
 * of that node. Without a form or a tagger the lookups give null and the reports do nothing.
 */
#include "forms/document/xfa_form/accessibility/accessibility_tagger.h"
#include "forms/document/xfa_form/accessibility/current_item.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/fields/above/accessible_form.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "pellumo/api/pelu_support.h"

namespace {

template <class FieldOrWidget>
AccessibleObject findObject(piDocumentContext* form, FieldOrWidget&& shown)
{
    const piXFAAccessibilityTagger* tagger = form ? form->rendering().getAccessibility() : nullptr;
    const XFANode node = tagger ? form->findNode(shown) : nullptr;
    if (!IsXFAKindOf(node, classFormField))
        return nullptr; // a group's buttons have their objects, and the group only a name
    const XFALayoutNode piece = form->rendering().getLayout()->getFirstLayoutNode(*node);
    return tagger->findObjectForNode(piece.get());
}

template <class Tell> void tellOf(CPDField& field, Tell tell)
{
    piDocumentContext* form = FindDocumentContext(field.getDocument(), true);
    const piXFAAccessibilityTagger* tagger = form ? form->rendering().getAccessibility() : nullptr;
    const XFANode node = tagger ? form->findNode(field) : nullptr;
    // Reports need the host's table of access routines; a lookup, as in findObject, makes no such
    // demand.
    if (!IsXFAKindOf(node, classFormField) || !PeluSupport.isTableAvailable(AccessTable::routines))
        return;
    if (const XFALayoutNode piece = form->rendering().getLayout()->getFirstLayoutNode(*node))
        tell(*tagger, *piece);
}

}

AccessibleObject FindAccessibleFormObject(CPDField& field)
{
    return findObject(FindDocumentContext(field.getDocument(), true), field);
}

void TellFormSelection(
    CPDField& field, std::span<const std::uint32_t> selection, std::optional<std::uint32_t> current)
{
    tellOf(field, [&](const piXFAAccessibilityTagger& tagger, XFALayoutNodeImpl& piece) {
        TellSelectedItems(tagger, piece, selection);
        // The test is for presence, not for the value: item 0 is told, an empty optional is not.
        if (current)
            TellCurrentItem(&tagger, piece, static_cast<std::int32_t>(*current));
    });
}

void TellFormListShown(CPDField& field, bool isShown)
{
    tellOf(field, [&](const piXFAAccessibilityTagger& tagger, XFALayoutNodeImpl& piece) {
        TellListShown(tagger, piece, isShown);
    });
}

AccessibleObject FindAccessibleFormObject(PDAnnot widget)
{
    const CPDField* field = GetFieldFromAnnot(widget);
    // The field serves to reach the document; the node is then looked up from the annotation
    // itself.
    return field ? findObject(FindDocumentContext(field->getDocument(), true), widget) : nullptr;
}
