#include "pellumo/api/limits.h"
#include "pellumo/app/form_fields.h"
#include "pellumo/app/form_user.h"
#include "pellumo/app/words/named_fields.h"
#include "pellumo/app/words/words.h"
#include "pellumo/core/atoms.h"
#include "pellumo/support/support.h"
#include "pellumo/ui/authoring/edit_mode.h"
#include "pellumo/ui/authoring/gestures.h"
#include "pellumo/ui/authoring/widget_selection.h"
#include "pellumo/ui/hands.h"
#include "pellumo/ui/menus.h"
#include "pellumo/ui/pages/fields_panel.h"
#include "pellumo/ui/ui.h"
#include "pellumo/view/annotations.h"
#include "pellumo/view/view.h"

#include <charconv>
#include <cmath>

namespace pellumo {
namespace {

template <class Number> std::optional<Number> parseNumber(std::string_view text)
{
    Number number{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc{} && end == text.data() + text.size() ? std::optional{number}
                                                                    : std::nullopt;
}

struct Box {
    FixedRect rect;
    bool isPoint;
};

Box parseBox(const std::string& text)
{
    std::vector<Fixed> numbers;
    for (std::size_t start = 0, end = 0; end != text.npos; start = end + 1) {
        end = text.find(',', start);
        const auto number = parseNumber<double>(std::string_view{text}.substr(start, end - start));
        if (!number || !(std::abs(*number) <= maxCoordinate / fixedOne)) {
            numbers.clear();
            break;
        }
        numbers.push_back(support::floatToFixed(*number));
    }
    if (numbers.size() != 2 && numbers.size() != 4)
        throw Refusal{inQuotes(text) + " is neither X,Y nor X,Y,X,Y"};
    const auto [left, right] = std::minmax(numbers[0], numbers[numbers.size() - 2]);
    const auto [bottom, top] = std::minmax(numbers[1], numbers.back());
    if (right - left > maxSide || top - bottom > maxSide)
        throw Refusal{inQuotes(text) + " is larger than any page"};
    return {{left, top, right, bottom}, numbers.size() == 2};
}

void enterLayout(ViewDoc document)
{
    if (ui::isInLayout(document))
        return;
    if (ui::getFormEditMode(document, nullptr))
        ui::chooseCommand("PeluForm:EditLayout");
    else
        ui::choose(ui::findMenuItem("PeluForm:Forms_EditFormInPellumo"));
    if (!ui::isInLayout(document))
        throw Refusal{"the fields of this document can't be edited"};
}

void draw(FormUser& user, Arguments arguments)
{
    const std::string& name = arguments[1];
    const auto page = parseNumber<std::int32_t>(arguments[2]);
    if (!page || *page < 1)
        throw Refusal{inQuotes(arguments[2]) + " is no number of a page"};
    const FixedRect box = parseBox(arguments[3]).rect;
    actOnScreen([&] {
        enterLayout(user.document());
        ui::drawAnnot(user.document(), internAtom(arguments[0].c_str()), *page - 1, box);
        if (arguments[0] != "RadioButton")
            return name == "-" ? void() : ui::setItem("fnam", name);
        const std::size_t colon = name.rfind(':');
        if (colon != name.npos)
            ui::setItem("fval", name.substr(colon + 1));
        if (const std::string group = name.substr(0, colon); group != "-")
            ui::setItem("fgrp", group);
    });
}

// Where the name of a field ends. Names may hold these signs themselves, and so may states.
std::size_t endOfName(ViewDoc document, const std::string& target)
{
    if (lookUpField(document, target))
        return target.npos;
    const std::size_t last = target.find_last_of("#:");
    for (std::size_t sign = last; sign != target.npos && sign > 0;
         sign = target.find_last_of("#:", sign - 1))
        if (lookUpField(document, target.substr(0, sign)))
            return sign;
    return last;
}

std::vector<PDAnnot> widgetsNamed(ViewDoc document, const std::string& target)
{
    const std::size_t sign = endOfName(document, target);
    const std::string name = target.substr(0, sign);
    CPDField* field = requireField(document, name);
    std::vector<PDAnnot> widgets = allWidgetsOf(field);
    if (sign != target.npos) {
        const std::string which = target.substr(sign + 1);
        const auto index = target[sign] == '#'
            ? parseNumber<std::size_t>(which).value_or(widgets.size())
            : static_cast<std::size_t>(findButton(field, widgets, which) - widgets.begin());
        if (index >= widgets.size())
            throw Refusal{inQuotes(name) + " has no widget " + inQuotes(target.substr(sign))};
        widgets = {widgets[index]};
    }
    std::erase_if(widgets,
        [&](PDAnnot each) { return view::annotPage(view::getPageView(document), each) < 0; });
    if (widgets.empty())
        throw Refusal{inQuotes(target) + " stands on no page"};
    return widgets;
}

void pick(FormUser& user, Arguments arguments)
{
    const ViewDoc document = user.document();
    actOnScreen([&] {
        enterLayout(document);
        ui::announceViewEvent(ViewEvent::pressOutside);
        std::vector<PDAnnot> widgets = widgetsNamed(document, arguments[0]);
        if (const auto before = ui::annotsSelectedIn(document); user.previousWord() == "pick")
            widgets.insert(widgets.begin(), before.begin(), before.end());
        view::scrollAnnotIntoView(view::getPageView(document), widgets.front());
        ui::selectAnnots(document, std::move(widgets));
    });
}

void place(FormUser& user, Arguments arguments)
{
    const Box box = parseBox(arguments[0]);
    actOnScreen([&] {
        enterLayout(user.document());
        if (box.isPoint)
            ui::moveSelection(user.document(), {box.rect.left, box.rect.top});
        else
            ui::resizeSelection(user.document(), box.rect);
    });
}

void order(FormUser& user, Arguments arguments)
{
    actOnScreen([&] {
        enterLayout(user.document());
        ui::finishPendingWork(user.document());
        ui::orderInFieldsPanel(user.document(), arguments[0],
            arguments[1] == "-" ? std::nullopt : std::optional{arguments[1]});
    });
}

constexpr Word words[] = {
    {"draw", "TOOL NAME PAGE BOX",
        "clicks at X,Y or drags X,Y,X,Y with a tool, and names the new field", draw},
    {"pick", "NAME[#N|:STATE]", "selects the widgets of a field, or one; picks in a row add up",
        pick},
    {"place", "BOX", "moves the selection's top left corner, or gives one widget a rectangle",
        place},
    {"order", "NAME OTHER",
        "puts a field behind another in the tab order, or with - first on its page", order},
};

}

const WordSubject authoringWords{"Making a form", words};

}
