/*
 * Gathers what a list control needs to start: from the widget its place and looks, from the field
 * its flags and content, and from an XFA node, if the field has one, locale and alignment. The XFA
 * part runs after the widget's text attributes are read, so its alignment wins.
 */
#include "forms/engine/locale/fallback_list.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/kinds/list_box/list_box_control.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

namespace {

void takeXFAText(ListBoxSetup& setup, const XFANode& formField)
{
    constexpr std::uint32_t centre = 1, right = 2;
    // A name of three characters or fewer counts as none: "en" leaves setup.locale alone, "en_US"
    // with five replaces it.
    if (CAS::Text locale = NewASTextFromXQString(formField->resolveLocale().getName());
        locale.utf16Length() > 3)
        setup.locale = std::move(locale);
    // Any alignment but centre and right leaves the quadding that the widget gave.
    if (const XFANode para = formField->peekElement(XFATag::para))
        if (const std::uint32_t align = para->getEnumValue(XFATag::hAlign) & 0xFFFF;
            align == centre || align == right)
            setup.text.quadding = static_cast<std::uint16_t>(align);
}

}

void FillListBoxSetup(ListBoxSetup& setup, CWidget& widget)
{
    auto& field = static_cast<CChoiceBasedField&>(*widget.getField());
    setup.widget = &widget;
    setup.rect = PDModel.getAnnotRect(widget.getAnnot());
    widget.getBorderColor(setup.borderColor);
    widget.getBackgroundColor(setup.background);
    widget.getTextAttributes(setup.text);
    setup.rotation = widget.getRotation();

    const std::uint32_t flags = field.getFlags();
    if (auto* list = dynamic_cast<CLstBxField*>(&field)) {
        widget.getBorderStyle(setup.border);
        setup.multipleSelection = flags & flagMultiSelect;
        setup.topIndex = list->getTopIndex();
    } else {
        setup.selectOnHover = true;
    }
    // Needs multipleSelection to be set already. With both flags set, a change of the selection
    // commits nothing.
    setup.commitOnSelectionChange = flags & flagCommitOnSelChange && !setup.multipleSelection;
    if (const XFANode node = field.getXFANode(true); IsXFAKindOf(node, classFormField))
        takeXFAText(setup, node);
    setup.content = field.getListContent();
}
