/*
 * Scripts read and change the fill, edges, line style, line width and text colour of an XFA field
 * through the property table at the end. Getters and setters build an XFAFieldParts from the call,
 * and those concerned with the border reach its node through borderOf. Setters for lines write to
 * each edge that edgesOf finds, whereas the matching getters answer from the first edge alone. A
 * setter runs RequireXFAFieldChange and converts the script's value before it touches a node, so a
 * refused value leaves the field as it was.
 */
#include "forms/document/scripts/xfafield/xfa_field.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/host/script_engine/script_values.h"
#include "forms/xfa/config/device/device_model.h"
#include "forms/xfa/config/device/device_nodes.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/properties/color.h"

namespace {

using enum AESXFAField::Lookup;

constexpr std::size_t sides = 4;

// A button's border is taken from the field node, that of other widgets from the widget node. The
// parts must not be empty, as the chosen pointer is dereferenced at once; callers test them first.
XFANodeImpl& borderOf(const XFAFieldParts& parts)
{
    XFANodeImpl& owner = parts.is(XFATag::button) ? *parts.field : *parts.widget;
    XFANodeImpl* border = owner.getElement(XFATag::border);
    if (!border)
        ThrowEngineError(XFAError::noSuchProperty); // such a widget has none
    return *border;
}

// The edges that it has; none is made.
std::vector<XFANode> edgesOf(const XFAFieldParts& parts)
{
    std::vector<XFANode> edges;
    // Empty parts give an empty list, so a setter that loops over the result does nothing.
    // Otherwise indices 0 to 3 are tried in turn and the first missing edge ends the loop; the
    // peek comes first so that getElement is asked only for an edge that is there.
    if (parts)
        for (XFANodeImpl& border = borderOf(parts);
             edges.size() < sides && border.peekElement(XFATag::edge, edges.size());)
            edges.emplace_back(border.getElement(XFATag::edge, edges.size()));
    return edges;
}

// Colours

void answerColor(const ScriptCall& call, XFANodeImpl* node, bool blackIsGray = false)
{
    // A missing node arrives as null and is answered with "T", the script's mark for transparent.
    auto* color = castObject<XFAColorImpl>(node);
    if (!color)
        return call.answer("T");
    const auto [red, green, blue] = color->getRGB();
    // Capped before it is narrowed: 300 gives 255, where a bare cast would wrap to 44.
    const auto byte
        = [](std::uint32_t value) { return static_cast<std::uint8_t>(std::min(value, 255U)); };
    ColorSpec answer;
    // With blackIsGray, 0, 0, 0 skips setRGB8 and the default ColorSpec is converted instead; 0,
    // 0, 1 still goes out as RGB.
    if (red || green || blue || !blackIsGray)
        answer.setRGB8(byte(red), byte(green), byte(blue));
    call.answer(ColorSpecToScriptColor(call.context(), answer));
}

ColorSpec requireColor(const ScriptCall& call)
{
    RequireXFAFieldChange(call);
    const std::optional<ColorSpec> color = ScriptColorToColorSpec(call.value());
    // The dereference below relies on fail() not returning.
    if (!color)
        call.fail();
    return *color;
}

void paint(XFANodeImpl& owner, const ColorSpec& color)
{
    // Transparent is stored as the absence of a color element, which is what answerColor turns
    // back into "T". Colours of other spaces are stored by their RGB values, so the space itself
    // is not kept.
    if (color.space == ColorSpec::transparent)
        return RemoveXFAProperty(owner, XFATag::color);
    const auto [red, green, blue] = color.getRGB8();
    castObject<XFAColorImpl>(owner.getElement(XFATag::color))->setRGB(red, green, blue);
}

void getFillColor(ScriptCall& call)
{
    if (const XFAFieldParts parts{call, valuedMember})
        answerColor(call, PeekXFAPath(&borderOf(parts), {XFATag::fill, XFATag::color}));
}

void setFillColor(ScriptCall& call)
{
    const ColorSpec color = requireColor(call);
    if (const XFAFieldParts parts{call})
        paint(*borderOf(parts).getElement(XFATag::fill), color);
}

void getStrokeColor(ScriptCall& call)
{
    const XFAFieldParts parts{call, valuedMember};
    if (!parts)
        return;
    const std::vector<XFANode> edges = edgesOf(parts);
    // Stays null for a border without edges, which then reads as transparent. If the first edge
    // has no color of its own, a button answers with the default one and other widgets with "T".
    XFANodeImpl* color = nullptr;
    if (!edges.empty())
        color = parts.is(XFATag::button) ? edges[0]->peekElementOrDefault(XFATag::color)
                                         : edges[0]->peekElement(XFATag::color);
    answerColor(call, color);
}

void setStrokeColor(ScriptCall& call)
{
    const ColorSpec color = requireColor(call);
    for (const XFANode& edge : edgesOf(XFAFieldParts{call}))
        paint(*edge, color);
}

void getTextColor(ScriptCall& call)
{
    // Black text takes the gray branch of answerColor, unlike a black fill or edge.
    if (const XFAFieldParts parts{call, valuedMember})
        answerColor(
            call, parts.getFont().getElement(XFATag::fill)->getElement(XFATag::color), true);
}

void setTextColor(ScriptCall& call)
{
    const ColorSpec color = requireColor(call);
    if (const XFAFieldParts parts{call})
        paint(*parts.getFont().getElement(XFATag::fill), color);
}

// Lines

double thicknessOf(XFANodeImpl& edge)
{
    return edge.getMeasurement(XFATag::thickness).toUnits(MeasureUnit::point);
}

// Searches depth first: the node itself, then the subtree of each child in order. The first style
// with exactly this name wins, and null means that there is none.
XDCLineStyleImpl* findLineStyle(XFANodeImpl& parent, std::string_view name)
{
    auto* style = castObject<XDCLineStyleImpl>(&parent);
    if (style && style->getName().view() == name)
        return style;
    for (XFANodeImpl* child : parent.children())
        if (XDCLineStyleImpl* found = findLineStyle(*child, name))
            return found;
    return nullptr;
}

// Dashes are drawn only where the form's output device has a pattern for them.
bool showsDashes(XFANodeImpl& edge)
{
    // A missing application model or device, or a thickness of zero or less, leaves the style
    // null, and the edge then counts as not dashed. The style is looked up by the stroke's text,
    // since the device names its patterns by text.
    XDCModelImpl* device = edge.getAppModel() ? GetXDCModel(*edge.getAppModel()) : nullptr;
    XDCLineStyleImpl* style = device && thicknessOf(edge) > 0
        ? findLineStyle(*device, edge.getText(XFATag::stroke))
        : nullptr;
    return style && !style->getPattern().empty();
}

void getBorderStyle(ScriptCall& call)
{
    const XFAFieldParts parts{call, valuedMember};
    if (!parts)
        return;
    XFANodeImpl& edge = *borderOf(parts).getElement(XFATag::edge);
    switch (edge.getEnum<XFAStroke>(XFATag::stroke)) {
    case XFAStroke::solid:
        return call.answer("solid");
    case XFAStroke::raised:
    case XFAStroke::embossed:
        return call.answer("beveled");
    case XFAStroke::lowered:
    case XFAStroke::etched:
        return call.answer("inset");
    default:
        // Strokes without a case above, dashed among them, depend on the device: one that it has
        // no pattern for reads as "solid".
        return call.answer(showsDashes(edge) ? "dashed" : "solid");
    }
}

void setBorderStyle(ScriptCall& call)
{
    // Names are matched without regard to case. Embossed and etched are read back as "beveled" and
    // "inset", while "underline" is stored as a solid stroke and so reads as "solid".
    constexpr std::pair<const char*, XFAStroke> strokes[] = {{"solid", XFAStroke::solid},
        {"dashed", XFAStroke::dashed}, {"beveled", XFAStroke::embossed},
        {"inset", XFAStroke::etched}, {"underline", XFAStroke::solid}};
    RequireXFAFieldChange(call);
    const xqString name = ToEngineText(call.value());
    const auto stroke = std::ranges::find_if(
        strokes, [&](const auto& known) { return name.compareNoCase(known.first) == 0; });
    if (stroke == std::end(strokes))
        call.fail();
    for (const XFANode& edge : edgesOf(XFAFieldParts{call}))
        edge->setEnum(stroke->second, XFATag::stroke);
}

void getLineWidth(ScriptCall& call)
{
    if (const XFAFieldParts parts{call, valuedMember}) {
        const double points = thicknessOf(*borderOf(parts).getElement(XFATag::edge));
        // Scripts see whole widths from 0 to 3: 0.5 points gives 1, 1.5 gives 2, and 2.5 or more
        // gives 3.
        call.answer(points <= 0 ? 0 : points < 1.5 ? 1 : points < 2.5 ? 2 : 3);
    }
}

void setLineWidth(ScriptCall& call)
{
    RequireXFAFieldChange(call);
    // The unit goes into the text, so 2 is stored as "2pt", and thicknessOf reads it back in
    // points.
    const xqString thickness(std::to_string(call.toInt()) + "pt");
    for (const XFANode& edge : edgesOf(XFAFieldParts{call}))
        edge->setText(thickness, XFATag::thickness);
}

constexpr ScriptMember members[] = {
    Property<getFillColor, setFillColor>("bgColor"),
    Property<getFillColor, setFillColor>("fillColor"),
    Property<getStrokeColor, setStrokeColor>("borderColor"),
    Property<getStrokeColor, setStrokeColor>("strokeColor"),
    Property<getBorderStyle, setBorderStyle>("borderStyle"),
    Property<getLineWidth, setLineWidth>("borderWidth"),
    Property<getLineWidth, setLineWidth>("lineWidth"),
    Property<getTextColor, setTextColor>("fgColor"),
    Property<getTextColor, setTextColor>("textColor"),
};

}

std::span<const ScriptMember> XFAFieldBorderMembers()
{
    return members;
}
