#include "pellumo/app/words/named_fields.h"

#include "pellumo/app/form_fields.h"
#include "pellumo/app/refusal.h"
#include "pellumo/view/annotations.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <functional>

namespace pellumo {

CPDField* lookUpField(ViewDoc document, const std::string& name)
{
    CPDField* field = nullptr;
    readPastDamage([&] { field = findField(view::getPDFDocument(document), name); });
    return field;
}

CPDField* requireField(ViewDoc document, const std::string& name)
{
    CPDField* field = name.empty() ? nullptr : lookUpField(document, name);
    if (!field)
        throw Refusal{"there is no field " + inQuotes(name)};
    return field;
}

void refuseReadOnly(CPDField* field, const std::string& name)
{
    if (isReadOnly(field))
        throw Refusal{inQuotes(name) + " is read-only"};
}

std::vector<PDAnnot> shownWidgets(ViewDoc document, CPDField* field, const std::string& name)
{
    std::vector<PDAnnot> widgets = widgetsOf(field);
    if (widgets.empty())
        throw Refusal{inQuotes(name) + " stands on no page"};
    std::erase_if(widgets, [&](PDAnnot widget) {
        return !view::isAnnotOnScreen(view::getPDFDocument(document), widget);
    });
    if (widgets.empty())
        throw Refusal{inQuotes(name) + " is hidden"};
    return widgets;
}

std::vector<PDAnnot>::const_iterator findButton(
    CPDField* field, const std::vector<PDAnnot>& widgets, const std::string& wanted)
{
    const auto found = std::ranges::find(widgets, wanted, std::bind_front(exportValue, field));
    return found != widgets.end() ? found : std::ranges::find(widgets, wanted, onState);
}

PDAnnot firstWidget(ViewDoc document, CPDField* field, const std::string& name)
{
    return shownWidgets(document, field, name).front();
}

}
