/*
 * Writes check boxes and radio buttons. A button outside an exclusion group becomes a check box
 * field of its own, while those in a group become widgets of one radio button field named after
 * the group. The default appearance is written before the widget joins its field; then come its
 * export value, the value of the field and the drawing. The appearance states are refreshed last,
 * since they choose among appearances that must exist by then.
 */
#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/document/xfa_output/formfields/fields/field_writer.h"
#include "forms/engine/base/messages.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/fields/field.h"

namespace {

// Glyphs of ZapfDingbats.
char markOf(XFANodeImpl& ui)
{
    switch (ui.getEnum<XFAMark>(XFATag::mark)) {
    case XFAMark::check:
        return '4';
    case XFAMark::circle:
        return 'l';
    case XFAMark::cross:
        return '6';
    case XFAMark::diamond:
        return 'u';
    case XFAMark::square:
        return 'n';
    case XFAMark::star:
        return 'H';
    default:
        // A mark that isn't listed follows the shape: round gets the glyph of circle, anything
        // else '8'.
        return ui.getEnum<XFAShape>(XFATag::shape) == XFAShape::round ? 'l' : '8';
    }
}

}

// Each says its answer, too. The first can't before the second comes: until then it is the field.
void AFDriver::FieldWriter::nameButtons(CPDField& field, XFANodeImpl& group)
{
    // A group called "Size" with the answer "Large" gives "Size: Large". The answer is appended to
    // a temporary string, so toolTip_ stays as it is for the second call. An empty answer writes
    // nothing.
    const auto name = [&](CosObj button, XFALayoutNodeImpl& place) {
        if (const xqString answer = driver_.makeSpeakText(place); !answer.isEmpty())
            PutTextEntry(button, "TU"_atom,
                NewFormStringFromXQString(xqString(toolTip_).append(": ").append(answer)));
    };
    name(dictionary_, node_);
    const CosObj first = field.getWidgetAnnotDict(nullptr, 0);
    // A first button with a tooltip of its own has been named before, so later buttons of the
    // group stop here.
    if (Cos.dictHasKey(first, "TU"_atom))
        return;
    // The first widget is known only by its annotation. Its NM entry holds the element id that
    // writeCheckField put there, which leads back to its form node.
    const FormString id = FormString::fromCosObj(Cos.getDictEntry(first, "NM"_atom));
    for (XFANodeImpl* button : group.children())
        if (IsXFAKindOf(button, classField)
            && NewFormStringFromXQString(driver_.buildElementId(*button)) == id)
            if (const XFALayoutNode place = driver_.getLayout()->getFirstLayoutNode(*button))
                name(first, *place);
}

// The buttons of an exclusion group are one field.
bool AFDriver::FieldWriter::writeCheckField()
{
    XFANodeImpl* const parent = formNode_.getParent();
    XFANodeImpl* const group = GetXFATag(parent) == XFATag::exclGroup ? parent : nullptr;
    FormString name = name_;
    if (group) {
        // All buttons of the group ask for this same name, and so end up in one field. A group
        // without a name can't have one, and the button isn't written.
        name = NewFormStringFromXQString(driver_.buildElementId(*group));
        if (name.isEmpty()) {
            driver_.log(
                xqMessage(OutputError::invalidFieldName, xqString(formNode_.getName())), logError);
            return false;
        }
        XFALayoutNodeImpl* const place = node_.getParent();
        toolTip_ = place ? driver_.makeSpeakText(*place) : xqString();
        if (toolTip_.isEmpty())
            toolTip_ = xqString(group->getName());
    }

    const Atom font = "ZaDb"_atom;
    // The default appearance refers to the font by this name, so the form's default resources must
    // have it.
    GetOrAddDRFont(GetZazoFormDefaultResources(driver_.getCosDocument()), font);
    constexpr double ofCheck = 0.7, ofOthers = 0.8, margin = 2;
    const char mark = markOf(ui_);
    // With XFA the glyph follows the widget: a height of 20 gives 14 for '4' and 16 for other
    // marks. Otherwise the font size loses the margin, 10 becoming 8, unless it is 2 or less.
    double size = fontSize_;
    if (driver_.shouldWriteXFA())
        size = driver_.getCurrentExtent().height * (mark == '4' ? ofCheck : ofOthers);
    else if (size > margin)
        size -= margin;
    driver_.fonts.setDefaultAppearance(
        dictionary_, "ZaDb", size, colour_.getRed(), colour_.getGreen(), colour_.getBlue());

    auto* const field = dynamic_cast<CChkBxBasedField*>(
        joinField(group ? "RadioButton"_atom : "CheckBox"_atom, name));
    if (!field)
        return false;
    if (group) {
        PutTextEntry(dictionary_, "NM"_atom, name_);
        // A field with a single widget can share its dictionary. Once the two differ, the first
        // widget has one of its own, which can take a tooltip without changing the field's.
        if (field->getDict() != dictionary_)
            nameButtons(*field, *group);
    }
    auto& formField = static_cast<XFAFieldImpl&>(formNode_);
    xqString on = formField.getOnValue().value_or(xqString());
    if (auto* const button = dynamic_cast<CChkBxBasedWidget*>(field->findWidget(annotation_))) {
        button->setStyleChar(mark);
        // The replacement is kept in "on", because the value set below must equal the export value
        // for the button to show as on. If the form calls being off "On", the button is exported
        // as "Yes".
        if (!CanNameXFABox(on)) // nor is it called as the form calls being off
            on = formField.getOffValue() == "On"_xq ? "Yes"_xq : "On"_xq;
        button->setExportValue(NewFormStringFromXQString(on));
    }
    const bool isOn = formField.isOn();
    // A button of a group that is off passes on the answer chosen in the group, not its own off
    // value.
    const xqString value = isOn ? on
        : group                 ? driver_.scope_.chosen
                                : formField.getOffValue().value_or(xqString());
    if (isOn || !group || value != "Off"_xq) // which is another button's, and would put that out
        field->setValueText(NewFormStringFromXQString(value));
    if (!drawWidget(*field))
        return false;
    field->refreshAppearanceStates();
    return true;
}
