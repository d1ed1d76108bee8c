#include "forms/document/pageview/drawing/other_looks.h"

#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/text.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/direction_marks.h"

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

}

std::string DescribeOtherLooks(PDDoc document, PDDoc copy)
{
    std::string lines;
    CPDFieldTree* const ofCopy = GetAllFields(copy, true);
    GetAllFields(document, true)->forEachField(true, [&](CPDField* field) {
        CPDField* const inCopy
            = isTextOrChoice(*field) ? FindFieldByName(ofCopy, field->getFullName()) : nullptr;
        const FormString value = field->getValueKey(FormString::utf16);
        if (!inCopy
            || inCopy->getValueKey(FormString::utf16) != value) // filled in since, and drawn
            return true;
        if (const auto words = findOtherWords(*field, *inCopy))
            lines += '"' + escapeDirectionMarks(field->getFullName().toText().utf8()) + "\" is \""
                + escapeDirectionMarks(value.toText().utf8()) + "\", and its page says \""
                + escapeDirectionMarks(words->utf8()) + "\"\n";
        return true;
    });
    return lines;
}
