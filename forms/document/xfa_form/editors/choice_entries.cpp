/*
 * Turns a choice field's items into list entries, finds the ones its value stands for and lays
 * them out for a list widget. Shown texts and saved values run in parallel, so one index serves
 * both, and it is also the number of the line in the laid-out text. That holds because each entry
 * is put into a single line, with its breaks made blanks. The scrolling and clipping helpers read
 * the list's display, so the list has to be attached before they are called.
 */
#include "forms/document/xfa_form/editors/choice_entries.h"

#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/display_streams.h"
#include "forms/engine/widgets/editing/auto_font_size.h"
#include "forms/engine/widgets/list_widget.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"

#include <unordered_map>

namespace {

std::vector<xqString> textsOf(XFAItemsImpl& items)
{
    std::vector<xqString> texts;
    texts.reserve(items.getChildCount());
    for (XFANodeImpl* const item : items.children()) {
        auto* const content = castObject<XFAContentImpl>(item);
        const xqString text = content ? content->getValue() : xqString();
        // An item without text still takes a place, or the later ones would slip against the other
        // list.
        texts.push_back(text.isNull() ? xqString::getEmpty() : text);
    }
    return texts;
}

std::vector<xqString> valuesOf(XFAFieldImpl& field)
{
    // Content of this kind may hold several values; otherwise there is one at most. An empty value
    // means no choice, so it doesn't pick an entry that was saved as empty.
    if (auto* const exData = castObject<XFAExDataImpl>(PeekXFAValueContent(field)))
        return exData->getValues();
    const xqString value = field.getItemValue();
    return value.isEmpty() ? std::vector<xqString>() : std::vector{value};
}

std::string inLowerCase(const xqString& text)
{
    std::string lower(text.view());
    // Only A to Z are folded, so accented letters must match in case.
    for (char& letter : lower)
        if (letter >= 'A' && letter <= 'Z')
            letter += 'a' - 'A';
    return lower;
}

// Its text is laid out once, whatever is done to it meanwhile.
class OneLayout {
public:
    // Has to exist before the first change to the region, and the region must outlive it: the
    // destructor ends the suspension.
    explicit OneLayout(xqTextRegion& region)
        : display_(region.createDisplay())
    {
        display_.suspend();
    }
    ~OneLayout() { display_.endSuspension(false); }
    OneLayout(const OneLayout&) = delete;

private:
    xqTextDisplay& display_;
};

xqString inOneLine(xqString text)
{
    // The pair is replaced first; otherwise a line break of two characters would leave two blanks.
    return text.replaceAll("\r\n", " ").replaceAll("\n", " ").replaceAll("\r", " ");
}

}

XFAChoiceEntries ReadXFAChoiceEntries(XFAFieldImpl& field)
{
    const auto [display, save] = field.getItemLists(XFAFieldImpl::Items::peek);
    if (!display)
        return {};
    XFAChoiceEntries entries{.shown = textsOf(*display), .saved = {}};
    if (save != display)
        entries.saved = textsOf(*save);
    // Missing values are filled from the shown texts: A, B, C with just 1 saved give 1, B, C. If
    // both lists are the same one, the loop copies it all.
    for (std::size_t i = entries.saved.size(); i < entries.shown.size(); ++i)
        entries.saved.push_back(entries.shown[i]);
    // Surplus values are cut off, as no entry would show them.
    entries.saved.resize(entries.shown.size());
    return entries;
}

std::vector<std::int32_t> FindXFAChosenEntries(XFAFieldImpl& field, const XFAChoiceEntries& all)
{
    const std::vector<xqString> values = valuesOf(field);
    if (values.empty())
        return {};
    // Saved values may repeat, so each key keeps all its places. With 1, 2, 1 saved, the value 1
    // chooses entries 0 and 2.
    std::unordered_map<std::string, std::vector<std::int32_t>> places;
    for (std::size_t i = 0; i < all.saved.size(); ++i)
        places[inLowerCase(all.saved[i])].push_back(static_cast<std::int32_t>(i));
    std::vector<std::int32_t> chosen;
    for (const xqString& value : values)
        if (const auto found = places.find(inLowerCase(value)); found != places.end())
            chosen.insert(chosen.end(), found->second.begin(), found->second.end());
    return chosen;
}

void SetXFAEntryLines(xqTextRegion& region, std::span<const xqString> entries)
{
    constexpr xqMeasurement unlimited(MeasureUnit::inch, -1);
    xqString text = xqString::getEmpty();
    for (const xqString& entry : entries) {
        // Compared by address, not by text, so that a later entry equal to the first still gets
        // its own line. An empty entry gives an empty line.
        if (&entry != &entries.front())
            text.appendChar('\n');
        text.append(inOneLine(entry));
    }
    const OneLayout layout(region);
    region.setOverflowCheck(false);
    region.setHeight(unlimited);
    region.setText(text);
    xqTextAttr look, own;
    // Read after setText, so that it is the look of the new text.
    region.getTextAttr(0, region.getCharCount(), look);
    if (look.getHorizontalAlign() == xqTextAttr::HorizontalAlign::justify)
        own.setHorizontalAlign(xqTextAttr::HorizontalAlign::justifyAll); // each is a last line
    own.setVerticalAlign(xqTextAttr::VerticalAlign::top);
    region.setTextAttr(0, textEnd, own);
}

void ShowXFAEntries(
    xqListWidget& list, xqTextRegion& region, xqGfxEnv& env, const std::vector<xqString>& entries)
{
    constexpr xqMeasurement gap(MeasureUnit::point, 4000);
    if (entries.empty())
        return list.attach(&region, &env);
    const xqMeasurement room = list.getContentRect().getHeight();
    // A long text is laid out once, at its final width.
    SetXFAEntryLines(region, std::span(entries).first(1));
    const xqMeasurement line = region.createDisplay().getLinesExtent(0, 1);
    list.setEntries(entries);
    list.attach(&region, &env);
    // Twelve lines of 10 in a room of 100 need 120, so the text is narrowed to leave space for the
    // bar; ten lines fit and keep the width.
    if (list.getScrollBar() && line * static_cast<std::int64_t>(entries.size()) > room) {
        // In a very narrow list the difference would be negative; zero is the least.
        const xqMeasurement width = std::max(
            xqMeasurement(), list.getExtent().getWidth() - list.getScrollBarWidth() - gap);
        region.setMinWidth(width);
        region.setWidth(width);
        region.setFixedWidth(width);
    }
    SetXFAEntryLines(region, entries);
}

std::int64_t FindXFATopEntry(const xqListWidget& list, std::int32_t entry)
{
    const xqTextDisplay& display = *list.getDisplay();
    const xqMeasurement room = list.getContentRect().getHeight();
    const auto last = static_cast<std::size_t>(entry);
    if (entry <= 0 || display.getLineTop(last) <= room)
        return 0;
    std::size_t top = last;
    while (top > 0 && display.getLinesExtent(top - 1, last + 1) <= room)
        --top;
    return static_cast<std::int64_t>(top);
}

xqString GetXFAClippedEntry(const xqListWidget& list, const std::optional<xqString>& entry)
{
    xqTextSparseStream* const text = entry ? list.getDisplay()->getStream() : nullptr;
    if (!text)
        return xqString::getEmpty();
    // Measured in a region of its own, so that the list's text isn't touched.
    xqTextRegion scratch;
    PrepareMeasureRegion(scratch, static_cast<xqTextRegion&>(*text));
    // Measured without breaks, as the list shows it, but returned with them.
    return MeasureTextWidth(scratch, inOneLine(*entry)) > list.getExtent().getWidth()
        ? *entry
        : xqString::getEmpty();
}
