#include "forms/document/xfa_output/toq/fields/shown_list.h"

#include "forms/engine/text/layout/display.h"
#include "forms/engine/widgets/editing/auto_font_size.h"
#include "forms/xfa/dom/kinds/generic_node.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/form/nodes/proto_copy.h"
#include "forms/xfa/layout/box/content_box.h"
#include "forms/xfa/layout/choice_font_size.h"
#include "forms/xfa/layout/environment/layout_env.h"
#include "forms/xfa/layout/pass/layout_pass.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/queries/widget_queries.h"
#include "pellumo/api/ascii.h"

#include <algorithm>
#include <unordered_map>

namespace {

std::vector<xqString> getSelectedValues(XFAFieldImpl& field)
{
    if (auto* const several = castObject<XFAExDataImpl>(PeekXFAValueContent(field)))
        return several->getValues();
    return {field.getItemValue()};
}

// By the texts that are saved, whatever the case of their letters; in the order of the values.
std::vector<std::size_t> findSelectedItems(XFAFieldImpl& field)
{
    std::unordered_map<std::string, std::vector<std::size_t>> places;
    std::size_t place = 0;
    if (const auto items = field.getItemLists(XFAFieldImpl::Items::peek).save)
        for (XFANodeImpl* item : items->children())
            places[toASCIILower(GetXFANodeText(*item).view())].push_back(place++);
    std::vector<std::size_t> selected;
    for (const xqString& value : getSelectedValues(field)) {
        const auto found = places.find(toASCIILower(value.view()));
        if (!value.isEmpty() && found != places.end())
            selected.insert(selected.end(), found->second.begin(), found->second.end());
    }
    return selected;
}

}

XFAShownList LayOutShownList(XFALayoutNodeImpl& list, XFALayoutPass& layout)
{
    auto* const field = castObject<XFAFieldImpl>(list.getFormNode().get());
    if (!field || field->getItemCount() == 0)
        return {};
    const XFANode copy = CreateProtoCopy(field);
    auto* const shown = castObject<XFAFieldImpl>(copy.get());
    if (!shown)
        return {};
    // The value may be a number, or a text of few letters; its items are neither.
    XFANodeImpl* const value = shown->getElement(XFATag::value);
    value->setOneOfChild(value->requireModel().createNode(XFATag::text).get());
    const bool isSideways = list.getBoxModel()->getRotation() % 180 != 0;
    const auto setLength = [&](XFATag tag, const xqMeasurement& length) {
        shown->setAttribute(makeRef<XFAMeasurementImpl>(length), tag);
    };
    setLength(XFATag::w, isSideways ? list.getHeight() : list.getWidth());
    setLength(XFATag::h, isSideways ? list.getWidth() : list.getHeight());
    XFANodeImpl* const para = shown->getElement(XFATag::para);
    para->setText("top"_xq, XFATag::vAlign); // as in a field of the document
    if (para->getEnum<XFAHAlign>(XFATag::hAlign) == XFAHAlign::justify)
        para->setText("justifyAll"_xq, XFATag::hAlign);

    const xqMeasureRect content = list.getContentExtent();
    const bool isAutomatic = IsFontSizeZero(field, XFAFontOf::object);
    const auto layOutFrom = [&](std::size_t first) -> XFALayoutNode {
        xqString text = xqString::getEmpty();
        const auto count = static_cast<std::size_t>(field->getItemCount());
        for (std::size_t index = first; index < count; ++index) {
            text.append(field->getDisplayItem(static_cast<std::int32_t>(index)));
            if (index + 1 < count)
                text.appendChar('\n');
        }
        shown->setRawValue(text);
        const XFALayoutNode items = new XFALayoutNodeImpl(
            *shown, CreateXFABoxModel(*shown, layout.getLayoutEnv(), false));
        if (isAutomatic)
            ComputeChoiceFontSize(GetLayoutNodeTextRegion(items),
                {{}, {}, content.getWidth(), content.getHeight()}, &list, true);
        return items;
    };
    XFAShownList result{.items = layOutFrom(0), .selected = findSelectedItems(*field)};
    auto* const box = result.items->getBoxModel().as<XFABoxModelContentImpl>();
    const xqTextDisplay* const display = box ? box->getTextDisplay() : nullptr;
    if (!display || result.selected.empty())
        return result;
    // The last line that fits entirely shows the first selected one.
    const std::size_t wanted = result.selected.front();
    if (display->getLineTop(wanted) > content.getHeight())
        while (result.first < wanted
            && display->getLinesExtent(result.first, wanted + 1) > content.getHeight())
            ++result.first;
    constexpr xqMeasurement barelySeen(MeasureUnit::point, 1000);
    const auto [top, bottom] = std::ranges::minmax(result.selected);
    result.hidesSelected = top < result.first
        || display->getLinesExtent(result.first, bottom + 1) > content.getHeight() + barelySeen;
    if (result.first > 0)
        result.items = layOutFrom(result.first);
    return result;
}
