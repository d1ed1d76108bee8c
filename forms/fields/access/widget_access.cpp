#include "forms/fields/access/widget_access.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/held_page.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/containers/container.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/pd_model.h"

namespace {

bool isRestricted(XFAAccess access)
{
    return access == XFAAccess::protected_ || access == XFAAccess::readOnly;
}

// Whether nothing lies over the widget that people can see.
bool isUncovered(PDDoc document, CPDField* field, PDAnnot annotation)
{
    CWidget* widget = field->findWidget(annotation);
    if (!widget)
        return false;
    constexpr std::uint32_t unseen = annotInvisible | annotHidden | annotNoView;
    bool covered = false;
    tryHost([&] {
        const HeldPage page = HeldPage::own(PDModel.acquirePage(document, widget->getPageIndex()));
        const FixedRect rect = PDModel.getAnnotRect(annotation);
        const std::int32_t place = PDModel.getPageAnnotIndex(page.get(), annotation);
        const std::int32_t count = place < 0 ? 0 : PDModel.getPageAnnotCount(page.get());
        for (std::int32_t i = place + 1; i < count && !covered; ++i) {
            const PDAnnot other = PDModel.getPageAnnot(page.get(), i);
            FixedRect common;
            covered = PDModel.getAnnotType(other) == "Widget"_atom
                && !(PDModel.getAnnotFlags(other) & unseen)
                && IntersectFixedRect(common, PDModel.getAnnotRect(other), rect);
        }
    });
    return !covered;
}

// Whether people may select the text of a read-only field.
bool isTextSelectable(PDDoc document, CPDField* field, PDAnnot annotation)
{
    const Atom type = field->getType();
    if (HasXFAForm(document) && (type == "Tx"_atom || type == "ComboBox"_atom)) {
        const XFANode node = field->getXFANode(true);
        return IsXFAKindOf(node, classContainer) && node->isPropertySpecified(XFATag::access)
            && isRestricted(GetXFAEffectiveAccess(*node));
    }
    return type == "Tx"_atom && isUncovered(document, field, annotation);
}

// The form node of a radio button, which may be closed while others of its group are open. Null for
// other fields, and outside XFA forms.
XFANode findButtonNode(CPDField& field, PDAnnot annotation)
{
    XFAFormOfFields* form = field.getType() == "RadioButton"_atom
        ? FindXFAFormOfFields(field.getDocument(), true)
        : nullptr;
    return form ? form->findNode(annotation) : nullptr;
}

// Asks the form node of a field, which says who may use it.
bool canNodeTakeFocus(const XFANode& node, PDDoc document)
{
    if (GetXFAEffectivePresence(*node) != XFAPresence::visible)
        return false;
    if (!IsXFAKindOf(node, classContainer) || !node->isValidAttribute(XFATag::access))
        return true;
    const XFAAccess access = GetXFAEffectiveAccess(*node);
    if (access != XFAAccess::open && access != XFAAccess::readOnly)
        return false;
    if (CanFillInForm(document, nullptr))
        return true;
    // Buttons and signatures are not filled in.
    const XFATag ui = GetXFATag(PeekXFAChoice(node, XFATag::ui));
    return IsXFAKindOf(node, classFormField) && (ui == XFATag::signature || ui == XFATag::button);
}

}

bool IsWidgetInteractive(PDDoc document, CPDField* field, PDAnnot annotation, bool* selectable)
{
    if (selectable)
        *selectable = false;
    if (!field || (PDModel.getAnnotFlags(annotation) & (annotHidden | annotNoView)))
        return false;
    const Atom type = field->getType();
    const bool isSigned = type == "Sig"_atom && DigSigHFT
        && DigSigHFT.isSigFieldSigned(document, field->getDict(), nullptr);
    const std::uint32_t flags = field->getFlags();
    if (flags & flagFileSelect)
        return false;
    if (isSigned || !IsReadOnlyWidget(field, annotation))
        return type == "Button"_atom || type == "Sig"_atom || CanFillInForm(document, nullptr);
    if (selectable)
        *selectable = isTextSelectable(document, field, annotation);
    return false;
}

bool CanWidgetTakeFocus(PDAnnot annotation)
{
    if (PDModel.getAnnotType(annotation) != "Widget"_atom)
        return false;
    CPDField* field = GetFieldFromAnnot(annotation);
    if (!field)
        return true;
    const XFANode node = field->getXFANode(true);
    if (!node)
        return IsWidgetInteractive(field->getDocument(), field, annotation);
    const XFANode button = findButtonNode(*field, annotation);
    return canNodeTakeFocus(node, field->getDocument())
        && (!button || canNodeTakeFocus(button, field->getDocument()));
}

bool IsReadOnlyWidget(CPDField* field, PDAnnot annotation)
{
    if (field->getFlags() & flagReadOnly)
        return true;
    const XFANode button = findButtonNode(*field, annotation);
    return button && isRestricted(GetXFAEffectiveAccess(*button));
}

bool IsRequiredField(CPDField* field)
{
    if (const XFANode node = field->getXFANode(true);
        IsXFAKindOf(node, classField) || IsXFAKindOf(node, classExclGroup))
        return node->peekElementOrDefault(XFATag::validate)->getEnum<XFATestLevel>(XFATag::nullTest)
            == XFATestLevel::error;
    return field->getFlags() & flagRequired;
}
