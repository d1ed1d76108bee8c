#include "forms/fields/kinds/text/text_field.h"
#include "forms/fields/kinds/text/text_widget.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/dom/queries/node_paths.h"

#include <algorithm>

// A long text of an XFA form may go on in another widget, on the next page. What one can't hold is
// the next one's.

namespace {

bool isBreak(char16_t unit)
{
    return unit == u' ' || unit == u'\r' || unit == u'\n' || unit == u'\t';
}

// The last place up to there where a line may end; the place itself in the middle of a word that
// fills everything.
std::size_t lineEndBefore(std::u16string_view text, std::size_t from, std::size_t place)
{
    if (place >= text.size())
        return text.size();
    for (std::size_t end = place; end > from; --end)
        if (isBreak(text[end]))
            return end;
    return std::max(place, from + 1);
}

}

bool CTextWidget::isPartOfSeveral() const
{
    const XFANode node = field_.getWidgetCount() > 1 && (field_.getFlags() & flagMultiline)
            && !(field_.getFlags() & flagRichText)
        ? field_.getXFANode(true)
        : nullptr;
    if (!IsXFAKindOf(node, classField))
        return false;
    // What stands on each page of a kind shows the same everywhere.
    for (XFANodeImpl* parent = node->getParent(); parent; parent = parent->getParent())
        if (parent->getTag() == XFATag::pageArea)
            return false;
    return true;
}

bool CTextWidget::canHold(std::u16string_view text)
{
    CAS::Text part;
    part.setFromUnicode(text);
    const DrawnText drawn = drawTextAppearance(FormString::fromText(part.handle()), true, false);
    Cos.destroyObject(drawn.appearance);
    return !drawn.overflows;
}

// As much as the widget can hold from there on.
std::size_t CTextWidget::findEndOfPart(std::u16string_view text, std::size_t from)
{
    std::size_t fitting = from, step = 64;
    while (fitting + step < text.size() && canHold(text.substr(from, fitting + step - from))) {
        fitting += step;
        step *= 2;
    }
    std::size_t tooMuch = std::min(fitting + step, text.size());
    if (tooMuch == text.size() && canHold(text.substr(from)))
        return text.size();
    while (fitting + 1 < tooMuch) {
        const std::size_t middle = fitting + (tooMuch - fitting) / 2;
        (canHold(text.substr(from, middle - from)) ? fitting : tooMuch) = middle;
    }
    return lineEndBefore(text, from, fitting);
}

FormString CTextWidget::takeOwnPart(const FormString& value)
{
    CTextField::Parts& parts = field_.parts;
    const CAS::Text whole = value.toText();
    if (whole.units() != parts.text)
        parts = {std::u16string(whole.units()), {}};
    const std::u16string_view text = parts.text;
    const std::size_t count = field_.getWidgetCount();
    while (parts.ranges.size() <= getIndex()) {
        std::size_t start = parts.ranges.empty() ? 0 : parts.ranges.back().second;
        if (start > 0 && start < text.size() && isBreak(text[start])) // its line ends there anyway
            start += text.substr(start).starts_with(u"\r\n") ? 2 : 1;
        const std::size_t index = parts.ranges.size();
        auto* const widget = index + 1 < count
            ? static_cast<CTextWidget*>(field_.getWidget(static_cast<std::uint32_t>(index)))
            : nullptr;
        parts.ranges.emplace_back(start, widget ? widget->findEndOfPart(text, start) : text.size());
    }
    const auto [start, end] = parts.ranges[getIndex()];
    if (start == end) // and not null, which would stand for the field's own value
        return FormString::plain("");
    CAS::Text part;
    part.setFromUnicode(text.substr(start, end - start));
    return FormString::fromText(part.handle());
}
