#include "forms/document/scripts/events/field_guards.h"
#include "forms/document/scripts/objects/field/field_call.h"
#include "forms/fields/base/display_mode.h"
#include "forms/fields/kinds/text/text_widget.h"
#include "forms/host/script_engine/script_values.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/values/cagg.h"
#include "pellumo/api/ascii.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

// How the widgets of any field look, and whether they show and print.

namespace {

constexpr const char* alignments[] = {"left", "center", "right"};
constexpr const char* borderStyles[] = {"solid", "dashed", "beveled", "inset", "underline"};

TextAttributes textAttributesOf(const ScriptCall& call)
{
    TextAttributes attributes;
    WidgetOf(call).getTextAttributes(attributes);
    return attributes;
}

void changeText(const ScriptCall& call, const TextAttributes& attributes, std::uint32_t mask)
{
    ChangeWidgets(call, [&](CWidget& widget) { widget.setTextAttributes(attributes, mask); });
}

void getAlignment(ScriptCall& call)
{
    const std::uint32_t alignment = WidgetOf<CTextWidget>(call).getAlignment();
    call.answer(alignments[alignment < std::size(alignments) ? alignment : 0]);
}

void setAlignment(ScriptCall& call)
{
    RequireChangeAllowed(call);
    FieldOfType(call, {"Tx"_atom});
    const auto quadding
        = static_cast<std::uint16_t>(IndexOfWord(call, alignments, call.toString()));
    changeText(call, {.quadding = quadding}, maskQuadding);
}

void answerColor(const ScriptCall& call, const ColorSpec& color)
{
    if (const ScriptValue array = ColorSpecToScriptColor(call.context(), color))
        call.answer(array);
}

ColorSpec newColor(const ScriptCall& call)
{
    RequireChangeAllowed(call);
    const auto color = ScriptColorToColorSpec(call.value());
    if (!color)
        call.fail();
    return *color;
}

template <void (CWidget::*get)(ColorSpec&)> void getColor(ScriptCall& call)
{
    ColorSpec color;
    (WidgetOf(call).*get)(color);
    answerColor(call, color);
}

template <void (CWidget::*set)(const ColorSpec&)> void setColor(ScriptCall& call)
{
    const ColorSpec color = newColor(call);
    ChangeWidgets(call, [&](CWidget& widget) { (widget.*set)(color); });
}

void getTextColor(ScriptCall& call)
{
    answerColor(call, textAttributesOf(call).fillColor);
}

void setTextColor(ScriptCall& call)
{
    const ColorSpec color = newColor(call);
    if (color.space == ColorSpec::transparent)
        call.fail();
    changeText(call, {.fillColor = color}, maskFillColor);
}

BorderStyle borderOf(const ScriptCall& call)
{
    BorderStyle border;
    WidgetOf(call).getBorderStyle(border);
    return border;
}

void changeBorder(const ScriptCall& call, const BorderStyle& border)
{
    ChangeWidgets(call, [&](CWidget& widget) { widget.setBorderStyle(border); });
}

void getBorderStyle(ScriptCall& call)
{
    call.answer(borderStyles[borderOf(call).style]);
}

void setBorderStyle(ScriptCall& call)
{
    RequireChangeAllowed(call);
    const std::string word = toASCIILower(call.toString());
    changeBorder(call, {IndexOfWord(call, borderStyles, word), BorderStyle::keepWidth});
}

void getBorderWidth(ScriptCall& call)
{
    call.answer(borderOf(call).width);
}

void setBorderWidth(ScriptCall& call)
{
    RequireChangeAllowed(call);
    changeBorder(call, {BorderStyle::keepStyle, call.toInt()});
}

void getTextFont(ScriptCall& call)
{
    call.answer(TextFromAtom(textAttributesOf(call).font));
}

void setTextFont(ScriptCall& call)
{
    RequireChangeAllowed(call);
    if (call.type() == ScriptType::undefined)
        call.fail();
    changeText(call, {.font = AtomFromText(call.toText())}, maskFont);
}

void getTextSize(ScriptCall& call)
{
    call.answer(double{PeluSupport.fixedToFloat(textAttributesOf(call).fontSize)});
}

void setTextSize(ScriptCall& call)
{
    RequireChangeAllowed(call);
    changeText(
        call, {.fontSize = PeluSupport.floatToFixed(ESHFT.toNumber(call.value()))}, maskFontSize);
}

bool isQuarterTurn(int degrees)
{
    return degrees >= 0 && degrees < 360 && degrees % 90 == 0;
}

void getRotation(ScriptCall& call)
{
    if (const int degrees = WidgetOf(call).getRotation(); isQuarterTurn(degrees))
        call.answer(degrees);
}

// Turns one widget alone, also where the object stands for a whole field.
void setRotation(ScriptCall& call)
{
    RequireChangeAllowed(call);
    if (call.type() != ScriptType::number)
        FailScriptCall(ScriptError::wrongType);
    const auto degrees = static_cast<std::int16_t>(call.toInt());
    CWidget* widget = FindWidgetOf(call);
    if (!widget || !isQuarterTurn(degrees))
        FailScriptCall(ScriptError::cannotGet);
    const WidgetGuard guard{*widget};
    widget->setRotation(degrees);
    if (guard)
        widget->regenerateAppearance();
}

void changeAnnotFlags(const ScriptCall& call, std::uint32_t bits, bool on)
{
    if (CWidget* widget = FindOwnWidgetOf(call))
        widget->setAnnotFlags(bits, on ? CWidget::addAnnotFlags : CWidget::clearAnnotFlags);
    else
        FieldOf(call).setFlags(on ? CPDField::addAnnotFlags : CPDField::clearAnnotFlags, bits);
}

template <std::uint32_t flag> void getAnnotFlag(ScriptCall& call)
{
    call.answer((WidgetOf(call).getAnnotFlags() & flag) != 0);
}

template <std::uint32_t flag> void setAnnotFlag(ScriptCall& call)
{
    RequireChangeAllowed(call);
    changeAnnotFlags(call, flag, call.toBool());
}

void getDisplay(ScriptCall& call)
{
    // Widgets that an XFA layout made remember what their form said.
    CWidget& widget = WidgetOf(call);
    const std::int32_t recorded
        = widget.getDriverTag() != -1 ? widget.getDriverTag() : widget.getField()->getDriverTag();
    if (recorded != -1)
        return call.answer(recorded == displayNoView ? displayVisible : recorded);
    call.answer(std::int32_t{AnnotFlagsToDisplay(widget.getAnnotFlags())});
}

void setDisplay(ScriptCall& call)
{
    RequireChangeAllowed(call);
    const std::int32_t mode = call.toInt();
    if (mode < displayVisible || mode > displayNoView)
        FailScriptCall(ScriptError::outOfRange);
    const auto [set, cleared] = DisplayToAnnotFlags(static_cast<DisplayMode>(mode));

    const PageView pageView = call.findPageView();
    if (pageView)
        PeluView.beginPageViewChange(pageView);
    const ReleaseGuard<PageView> bracket{
        pageView, [](PageView view) { PeluView.endPageViewChange(view); }};
    changeAnnotFlags(call, set, true);
    if (call.isAlive())
        changeAnnotFlags(call, cleared, false);
}

constexpr auto fillColor
    = Property<getColor<&CWidget::getBackgroundColor>, setColor<&CWidget::setBackgroundColor>>;
constexpr auto strokeColor
    = Property<getColor<&CWidget::getBorderColor>, setColor<&CWidget::setBorderColor>>;

constexpr ScriptMember appearanceMembers[] = {
    Property<getAlignment, setAlignment>("alignment"),
    fillColor("bgColor"),
    fillColor("fillColor"),
    strokeColor("borderColor"),
    strokeColor("strokeColor"),
    Property<getBorderStyle, setBorderStyle>("borderStyle"),
    Property<getBorderWidth, setBorderWidth>("borderWidth"),
    Property<getBorderWidth, setBorderWidth>("lineWidth"),
    Property<getTextColor, setTextColor>("fgColor"),
    Property<getTextColor, setTextColor>("textColor"),
    Property<getTextFont, setTextFont>("textFont"),
    Property<getTextSize, setTextSize>("textSize"),
    Property<getRotation, setRotation>("rotation"),
    Property<getAnnotFlag<annotHidden>, setAnnotFlag<annotHidden>>("hidden"),
    Property<getAnnotFlag<annotPrint>, setAnnotFlag<annotPrint>>("print"),
    Property<getDisplay, setDisplay>("display"),
};

}

std::span<const ScriptMember> FieldAppearanceMembers()
{
    return appearanceMembers;
}
