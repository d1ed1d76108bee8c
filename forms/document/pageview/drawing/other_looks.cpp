#include "forms/document/pageview/drawing/other_looks.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/support/told_value.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/text.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/queries/field_visiting.h"
#include "forms/xfa/template/queries/widget_queries.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/direction_marks.h"
#include "pellumo/api/numeric_text.h"

namespace {

bool isTextOrChoice(CPDField& field)
{
    const Atom type = field.getType();
    return (type == "Tx"_atom && !(field.getFlags() & flagPassword)) || type == "ComboBox"_atom
        || type == "ListBox"_atom;
}

bool isSeen(CWidget& widget)
{
    return !(widget.getAnnotFlags() & annotHidden) && widget.hasAppearance(Atom::none, Atom::none);
}

// Nothing where each says what it would if it were drawn anew.
std::optional<CAS::Text> findOtherWords(CPDField& field, CPDField& inCopy)
{
    for (std::uint32_t i = 0; i < std::min(field.getWidgetCount(), inCopy.getWidgetCount()); ++i) {
        CWidget* const widget = field.getWidget(i);
        CWidget* const drawnAnew = inCopy.getWidget(i);
        if (!widget || !drawnAnew || !isSeen(*widget))
            continue;
        const WidgetGuard isStillThere{*drawnAnew}; // format scripts may run
        drawnAnew->regenerateAppearance();
        if (!isStillThere)
            return std::nullopt;
        if (const HostText words
            = DigSigPrivHFT.findOtherWords(widget->getAnnotDict(), drawnAnew->getAnnotDict()))
            return CAS::Text::own(words);
    }
    return std::nullopt;
}

// Some programs fill in a box or a choice with a state that none of its buttons has or shows.
bool lacksItsTick(CPDField& field)
{
    const Atom type = field.getType();
    if ((type != "CheckBox"_atom && type != "RadioButton"_atom)
        || IsBlankValue(field.getEntry("V"_atom)))
        return false;
    bool isSeenEmpty = false, isTicked = false;
    field.forEachWidget([&](CWidget& widget) {
        const CosObj state = Cos.getDictEntry(widget.getAnnotDict(), "AS"_atom);
        const bool isOn
            = Cos.getObjectType(state) == CosKind::name && Cos.getNameAtom(state) != "Off"_atom;
        isTicked |= isOn;
        isSeenEmpty |= !isOn && isSeen(widget);
    });
    return isSeenEmpty && !isTicked;
}

std::string describe(const std::string& field, const std::string& value, const std::string& words)
{
    return '"' + escapeDirectionMarks(field) + "\" is \"" + escapeDirectionMarks(value)
        + "\", and its page says \"" + escapeDirectionMarks(words) + "\"\n";
}

}

std::string DescribeOtherLooks(PDDoc document, PDDoc copy)
{
    std::string lines;
    CPDFieldTree* const ofCopy = GetAllFields(copy, true);
    GetAllFields(document, true)->forEachField(true, [&](CPDField* field) {
        const FormString value = GetWholeValue(*field);
        if (lacksItsTick(*field))
            lines += describe(field->getFullName().toText().utf8(), value.toText().utf8(), "Off");
        CPDField* const inCopy
            = isTextOrChoice(*field) ? FindFieldByName(ofCopy, field->getFullName()) : nullptr;
        if (!inCopy || GetWholeValue(*inCopy) != value) // filled in since, and drawn
            return true;
        if (const auto words = findOtherWords(*field, *inCopy))
            lines += describe(
                field->getFullName().toText().utf8(), GetToldValue(*field).utf8(), words->utf8());
        return true;
    });
    return lines;
}

std::string DescribeXFAOtherNumbers(const piDocumentContext& form)
{
    std::string lines;
    const XFANode model = form.getFormModel();
    if (model)
        VisitFormFields(model, [&](XFANodeImpl& node) {
            auto& field = static_cast<XFAFieldImpl&>(node);
            const XFATag widget = GetXFATag(PeekXFAWidget(field));
            const bool isTyped = widget == XFATag::none || widget == XFATag::textEdit
                || widget == XFATag::numericEdit;
            if (!isTyped || field.isNull()
                || GetXFAEffectivePresence(field) != XFAPresence::visible)
                return true;
            const std::string value{GetXFARawValueText(field).view()},
                shown{field.getFormattedValue().view()};
            if (showsOtherNumber(value, shown))
                lines += describe(field.getSOMExpression(model.get()).c_str(), value, shown);
            return true;
        });
    return lines;
}
