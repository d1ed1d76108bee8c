/*
 * Turns a choice list into a list box or combo box field. The open setting decides the kind and
 * the flags, which must be complete before joinField hands them to the field. The options are set
 * next, then the value, as text or as a set of selected indexes, and the widget is drawn last.
 */
#include "forms/document/xfa_output/formfields/fields/field_writer.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/typed_values.h"

namespace {

// One that exports what it shows says so once.
ChoiceOption optionOf(const xqString& display, const std::optional<xqString>& save)
{
    // "Red" saved as "1" gets both texts; "Red" saved as "Red", or with no saved text, gets only
    // the first.
    ChoiceOption option{NewFormStringFromXQString(display), {}};
    if (save && !(*save == display))
        option.exportValue = NewFormStringFromXQString(*save);
    return option;
}

}

bool AFDriver::FieldWriter::writeChoiceField()
{
    if (!writeTextStyle())
        return false;
    const auto open = ui_.getEnum<XFAOpen>(XFATag::open);
    const bool isMultiple = open == XFAOpen::multiSelect;
    const bool isList = isMultiple || open == XFAOpen::always;
    if (isMultiple)
        flags_ |= flagMultiSelect;
    // Typing and committing on selection are set for combo boxes only.
    if (!isList && ui_.getText(XFATag::textEntry) == "1"_xq)
        flags_ |= flagEdit;
    if (!isList && ui_.getEnum<XFACommitOn>(XFATag::commitOn) == XFACommitOn::select)
        flags_ |= flagCommitOnSelChange;
    auto* const field = dynamic_cast<CChoiceBasedField*>(
        joinField(isList ? "ListBox"_atom : "ComboBox"_atom, name_));
    if (!field)
        return false;

    auto& formField = static_cast<XFAFieldImpl&>(formNode_);
    const auto [display, save] = formField.getItemLists(XFAFieldImpl::Items::peek);
    ChoiceOptionList list;
    // The display list sets the length: the first index without a text ends it. Saved texts are
    // paired by index, and an item without one has no export value.
    for (std::size_t i = 0; display; ++i) {
        const std::optional<xqString> text = display->getItemText(i);
        if (!text)
            break;
        list.options.push_back(optionOf(*text, save ? save->getItemText(i) : std::nullopt));
    }
    field->setOptionList(list);

    auto* const selection
        = isMultiple ? castObject<XFAExDataImpl>(driver_.getValue().get()) : nullptr;
    // Anything but a multiple selection with rich data for its value is set as text.
    if (!selection) {
        field->setValueText(NewFormStringFromXQString(
            isList ? formField.getItemValue() : GetXFAListText(formField)));
        return drawWidget(*field);
    }
    std::vector<std::uint32_t> selected;
    // The index in the save list is also that of the option. With saved items a, b, c, the values
    // c and a select 2 and 0. A value that isn't found is left out.
    for (const xqString& value : selection->getValues())
        if (const auto index = save ? save->findItem(value) : std::nullopt)
            selected.push_back(static_cast<std::uint32_t>(*index));
    field->commitSelection(selected);
    return drawWidget(*field);
}
