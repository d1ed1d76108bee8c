#include "forms/engine/locale/fallback_list.h"
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/appearance/widget_appearance.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/kinds/list_box/list_box_parts.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>

// What a list on a page view starts from, and where its parts lie.

namespace {

void takeXFAText(ListBoxSetup& setup, const XFANode& formField)
{
    constexpr std::uint32_t centre = 1, right = 2;
    if (CAS::Text locale = NewASTextFromXQString(formField->resolveLocale().getName());
        locale.utf16Length() > 3)
        setup.locale = std::move(locale);
    if (const XFANode para = formField->peekElement(XFATag::para))
        if (const std::uint32_t align = para->getEnumValue(XFATag::hAlign) & 0xFFFF;
            align == centre || align == right)
            setup.text.quadding = static_cast<std::uint16_t>(align);
}

}

void FillListBoxSetup(ListBoxSetup& setup, CWidget& widget)
{
    auto& field = static_cast<CChoiceBasedField&>(*widget.getField());
    setup.widget = &widget;
    setup.rect = PDModel.getAnnotRect(widget.getAnnot());
    widget.getBorderColor(setup.borderColor);
    widget.getBackgroundColor(setup.background);
    widget.getTextAttributes(setup.text);
    setup.rotation = widget.getRotation();

    const std::uint32_t flags = field.getFlags();
    if (auto* list = dynamic_cast<CLstBxField*>(&field)) {
        widget.getBorderStyle(setup.border);
        setup.multipleSelection = flags & flagMultiSelect;
        setup.topIndex = list->getTopIndex();
    } else {
        setup.selectOnHover = true;
    }
    setup.commitOnSelectionChange = flags & flagCommitOnSelChange && !setup.multipleSelection;
    if (const XFANode node = field.getXFANode(true); IsXFAKindOf(node, classFormField))
        takeXFAText(setup, node);
    setup.content = field.getListContent();
}

CListBoxMetrics::CListBoxMetrics(const ListBoxSetup& setup, PageView pageView, bool rightToLeft)
    : CPDTEMetrics(pageView, setup.rect, setup.rotation)
    , rightToLeft_(rightToLeft)
{
    const Fixed inset = BorderInset(setup.border);
    setBorderMargins(inset, inset);
    setContentMargins(2 * inset, inset);
    addSubRect({});
    layOutScrollBar();
}

void CListBoxMetrics::setRect(const FixedRect& rect)
{
    CPDTEMetrics::setRect(rect);
    layOutScrollBar();
}

void CListBoxMetrics::layOutScrollBar()
{
    const Fixed width = getScrollBarWidth();
    const FixedRect rows = getBorderRect();
    setSubRect(scrollBar,
        {rightToLeft_ ? rows.left : rows.right - width, rows.bottom, width, heightOf(rows)});
}

void CListBoxMetrics::setItemCount(std::uint32_t count)
{
    CPDTEMetrics::setItemCount(count);
    heights_.assign(count, 0);
}

Fixed CListBoxMetrics::getItemHeight(std::uint32_t index) const
{
    const Fixed height = heights_[index];
    return height > 0 ? height : getLineHeight();
}

// The scroll bar

CListBoxScroll::CListBoxScroll(ListBoxEditControl& control, const PageViewHolder& holder)
    : CPDTEScroll(holder, control.getMetrics())
    , control_(control)
{
}

bool CListBoxScroll::isVisible() const
{
    return control_.getMetrics().hasScrollBar();
}

void CListBoxScroll::scrollToItem(std::int32_t index)
{
    control_.scrollTo(index);
}

void CListBoxScroll::scrollToFraction(float fraction)
{
    control_.scrollToFraction(fraction);
}

void CListBoxScroll::moveBy(std::int32_t rows)
{
    control_.scrollTo(static_cast<std::int32_t>(control_.getTopIndex()) + rows);
}

std::int32_t CListBoxScroll::pageLength() const
{
    return std::max(static_cast<std::int32_t>(control_.getMetrics().getVisibleRows()) - 1, 1);
}
