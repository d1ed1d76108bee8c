#include "forms/document/actions/submit/clicked_button.h"

#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/numbers.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>

namespace {

struct Click {
    explicit Click(ViewDoc view)
        : pageView(PeluView.getPageView(view))
        , point(PeluView.getMousePosition(pageView))
        , widget(PeluView.getAnnotAtPoint(pageView, point.x, point.y))
    {
        if (!widget || PDModel.getAnnotType(widget) != "Widget"_atom)
            return;
        CPDField* field = GetFieldFromAnnot(widget, PeluView.getPDFDocument(view));
        if (field && field->getType() == "Button"_atom)
            button = field;
    }

    PageView pageView;
    DevicePoint point;
    PDAnnot widget;
    CPDField* button = nullptr;
};

double inPoints(Fixed value)
{
    return static_cast<double>(value) / fixedOne;
}

double numberIn(CosObj dictionary, Atom key, double otherwise)
{
    const auto number
        = IsDict(dictionary) ? GetDictValueOfType(dictionary, key, CosKind::fixed) : std::nullopt;
    return number ? inPoints(CosNumberToFixed(*number)) : otherwise;
}

// From the top left corner inside the border, in the pixels of the web page that it once was.
DevicePoint placeInButton(const Click& click)
{
    const double inset = 2
        * numberIn(Cos.getDictEntry(PDModel.getAnnotCosObj(click.widget), "BS"_atom), "W"_atom, 0);
    const double zoom
        = numberIn(PDModel.getPageCosObj(PeluView.getPageViewPage(click.pageView)), "PZ"_atom, 1);
    const auto along = [&](Fixed start, Fixed end, Fixed at, int direction) {
        const double offset = direction * (inPoints(at) - inPoints(start)) - inset;
        const double last = direction * (inPoints(end) - inPoints(start)) - 1 - 2 * inset;
        return FloorToInt(std::max(0.0, std::min(offset, last)) * zoom + 0.5);
    };
    const FixedRect rect = PDModel.getAnnotRect(click.widget);
    const FixedPoint point = PeluView.devicePointToPage(click.pageView, click.point);
    return {along(rect.left, rect.right, point.x, 1), along(rect.top, rect.bottom, point.y, -1)};
}

}

FormString GetClickedButtonName(ViewDoc view)
{
    const Click click{view};
    return click.button ? click.button->getFullName() : FormString{};
}

FormString DescribeClickedButton(ViewDoc view, bool withCoordinates)
{
    const Click click{view};
    if (!click.button)
        return {};
    FormString name = click.button->getMappingName(FormString::pdfText);
    if (name.isEmpty())
        name = click.button->getFullName();
    else if (name.units() == u" ")
        name.clear();
    if (!withCoordinates)
        return name;

    const DevicePoint place = placeInButton(click);
    if (!name.isEmpty())
        name.appendCString(".");
    FormString pairs = name;
    pairs.appendCString(FormatString("x=%d&", place.x).c_str());
    return pairs.append(name).appendCString(FormatString("y=%d", place.y).c_str());
}
