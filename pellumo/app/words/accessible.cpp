/*
 * Prints a document as an assistive technology would hear it, a line for each item, and answers
 * questions about the item with the focus. readDocument takes the description that the viewer can
 * read from the document; where there is none, readFields builds one from widgets, links and page
 * text. Its steps depend on each other: map widgets to field names, find the stops of Tab,
 * describe the pages, name links and buttons by the page, then merge in the texts. Handlers called
 * on the way can run scripts that remove fields, so fields are looked up again by name.
 */
#include "pellumo/app/words/accessible.h"

#include "pellumo/api/form_flags.h"
#include "pellumo/api/forms.h"
#include "pellumo/api/layout_time.h"
#include "pellumo/api/xfa.h"
#include "pellumo/app/answers.h"
#include "pellumo/app/form_fields.h"
#include "pellumo/app/form_user.h"
#include "pellumo/app/words/described_page.h"
#include "pellumo/app/words/named_fields.h"
#include "pellumo/app/words/page_frames.h"
#include "pellumo/app/words/page_sight.h"
#include "pellumo/app/words/tagged_reading.h"
#include "pellumo/app/words/typing.h"
#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/objects.h"
#include "pellumo/model/model.h"
#include "pellumo/model/object_text.h"
#include "pellumo/model/reading.h"
#include "pellumo/text/text.h"
#include "pellumo/ui/terminal.h"
#include "pellumo/ui/utf8.h"
#include "pellumo/ui/views/calendar.h"
#include "pellumo/view/accessibility.h"
#include "pellumo/view/annotations.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/selection.h"
#include "pellumo/view/text_finder.h"
#include "pellumo/view/view.h"
#include "system/reading/box_names.h"
#include "system/reading/page_reading.h"
#include "system/work_limit.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <iterator>
#include <limits>
#include <map>
#include <ostream>
#include <unicode/dtfmtsym.h>
#include <unicode/locid.h>
#include <unicode/utf8.h>
#include <unordered_map>
#include <unordered_set>
#include <utility>

namespace pellumo {

using namespace os;

namespace {

using Desc = AccessibleObjectDesc;
using view::AccessibleItem;

constexpr std::uint32_t calendarRole = 0x20003; // of the viewer's own, which no plug-in describes

const char* nameOfRole(std::uint32_t role)
{
    static const std::unordered_map<std::uint32_t, const char*> names{
        {Desc::document, "document"},
        {Desc::group, "group"},
        {Desc::table, "table"},
        {Desc::columnHeader, "column header"},
        {rowHeaderRole, "row header"},
        {Desc::row, "row"},
        {Desc::cell, "cell"},
        {Desc::link, "link"},
        {Desc::list, "list"},
        {Desc::listItem, "item"},
        {Desc::graphic, "picture"},
        {Desc::staticText, "text"},
        {Desc::editableText, "text field"},
        {Desc::pushButton, "button"},
        {Desc::checkButton, "check box"},
        {Desc::radioButton, "radio button"},
        {Desc::comboBox, "dropdown"},
        {Desc::dateEditor, "date field"},
        {calendarRole, "calendar"},
        {Desc::heading, "heading"},
        {Desc::imageMap, "image field"},
        {Desc::page, "page"},
        {Desc::signature, "signature field"},
        {Desc::barcode, "barcode"},
    };
    const auto found = names.find(role);
    return found == names.end() ? "part" : found->second;
}

std::string namesOfStates(std::uint32_t state)
{
    // Two sets of flags meet in one word here: the states of the description and the flags of form
    // fields, such as flagMultiline. The names come in the order of this table, so a required
    // field with the focus reads "focused, required".
    std::string names;
    for (const auto& [flag, name] : std::initializer_list<std::pair<std::uint32_t, const char*>>{
             {Desc::focused, "focused"},
             {Desc::selected, "selected"},
             {Desc::checked, "checked"},
             {Desc::mixed, "neither checked nor cleared"},
             {Desc::readOnly, "read-only"},
             {Desc::required, "required"},
             {Desc::protectedText, "password"},
             {flagMultiline, "several lines"},
             {flagEdit, "takes any text"},
             {flagMultiSelect, "takes several items"},
             {Desc::namesFile, "takes the path of a file"},
             {Desc::cutOff, "cut off"},
             {Desc::expanded, "open"},
             {Desc::invisible, "closed"},
             {Desc::busy, "busy"},
         })
        if (state & flag)
            names.append(names.empty() ? "" : ", ").append(name);
    return names;
}

void* findTextProcedure(const std::string& name, const std::string& type)
{
    return text::getCabPointer(view::accessibleTextProcedures(), name.c_str(), type.c_str());
}

// Where the caret stands in a text that is being edited, unless at its end, or which part of it is
// selected. Nothing for others.
std::string describeSelection(const AccessibleItem& edited)
{
    const bool isText = edited.role == Desc::editableText || edited.role == Desc::dateEditor;
    if (!isText || !(edited.state & Desc::focused) || !view::accessibleTextProcedures())
        return {};
    const auto find = [](const std::string& name) {
        // For "GetCaretOffset" this asks for the key "GetCaretOffsetProc" with the type
        // "AAAGetCaretOffsetProc". The casts below rest on that type name, so key, type and cast
        // have to be changed together.
        return findTextProcedure(name + "Proc", "AAA" + name + "Proc");
    };
    const auto getRange
        = reinterpret_cast<AccessibleTextProcs::GetNthSelectionRange>(find("GetNthSelectionRange"));
    const auto getCaret
        = reinterpret_cast<AccessibleTextProcs::GetCaretOffset>(find("GetCaretOffset"));
    void* const data = findTextProcedure("GetCaretOffsetData", "void*");
    if (!getRange || !getCaret)
        return {};

    // Between its characters.
    std::vector<std::size_t> places;
    // Collects the byte at which each character starts, and the end. "aé" takes three bytes and
    // gives 0, 1 and 3, so its length is 2. The procedures' numbers are taken as characters, and
    // these places turn them into bytes without cutting a character apart.
    for (std::size_t i = 0; i <= edited.value.size(); ++i)
        if (i == edited.value.size() || !U8_IS_TRAIL(edited.value[i]))
            places.push_back(i);
    const std::size_t length = places.size() - 1;
    std::int32_t range[2] = {};
    if (view::callOut([&] { return getRange(0, range, data); })) {
        const std::size_t start = std::min<std::size_t>(range[0], length);
        const std::size_t end = std::min<std::size_t>(range[1], length);
        // An empty text ends here too, as both ends are cut to 0. A selection of the whole is left
        // to the word "selected", which markSelectedText brings in, and what is selected in a
        // password must not be printed.
        if (end - start == length || edited.state & Desc::protectedText)
            return {};
        const std::string selected
            = edited.value.substr(places[start], places[end] - places[start]);
        return ", selection " + inQuotes(onOneLine(selected));
    }
    const std::int32_t caret = view::callOut([&] { return getCaret(data); });
    // A negative answer and a caret at the end say nothing. In "abcd", 4 is passed over and 2
    // gives "caret after 2 of 4 characters".
    if (caret < 0 || static_cast<std::size_t>(caret) >= length)
        return {};
    if (caret == 0)
        return ", caret at the start";
    return ", caret after " + std::to_string(caret) + " of " + std::to_string(length)
        + " characters";
}

void print(std::ostream& output, const AccessibleItem& item, std::size_t depth)
{
    // Four columns with tabs between them: role, name, value and states. onOneLine escapes tabs
    // and line ends in the texts, so that a value of several lines neither breaks the columns nor
    // spills into a second line. Depth shows as two spaces a level.
    output << std::string(2 * depth, ' ') << nameOfRole(item.role) << '\t'
           << onOneLine(item.name.empty() ? item.text : item.name)
           << '\t'
           // A box is heard as checked or not; what it stores for that says nothing.
           << (item.role == Desc::checkButton ? "" : onOneLine(item.value)) << '\t'
           << namesOfStates(item.state) << describeSelection(item) << '\n';
    for (const AccessibleItem& child : item.children)
        print(output, child, depth + 1);
}

// The fields of a document that nobody has described, as the handler of their widgets tells of
// them.

std::uint32_t roleOf(CPDField* field)
{
    switch (typeOf(field)) {
    case FieldType::text:
        return Desc::editableText;
    case FieldType::checkBox:
        return Desc::checkButton;
    case FieldType::radioButtons:
        return Desc::radioButton;
    case FieldType::button:
        return Desc::pushButton;
    case FieldType::list:
        return Desc::list;
    case FieldType::dropDown:
        return Desc::comboBox;
    case FieldType::signature:
        return Desc::signature;
    default:
        return Desc::noRole;
    }
}

std::string askHandler(PDAnnot widget, std::int32_t kind)
{
    // Without a handler that answers, this gives an empty string, and describeWidget then falls
    // back on the field's full name. The host's text belongs to this function, which destroys it
    // once it has been copied.
    ViewAnnotHandler* handler = view::annotHandler(widget);
    if (!handler || !handler->getInfoText)
        return {};
    const HostText text = text::newText();
    view::callOut([&] { return handler->getInfoText(handler, widget, nullptr, kind, text); });
    std::string told = ui::toUTF8(text);
    text::destroyText(text);
    // One line end, whoever wrote it.
    for (const std::string_view written : {"\r\n", "\u2029"})
        for (std::size_t end = 0; (end = told.find(written, end)) != told.npos;)
            told.replace(end, written.size(), 1, '\n');
    return told;
}

// What a list offers. Its value has those that are selected, one after the other.
std::vector<AccessibleItem> describeOptions(
    CPDField* field, std::string_view selected, const std::string& current)
{
    std::vector<AccessibleItem> items;
    for (const Option& option : optionsOf(field)) {
        AccessibleItem& item = items.emplace_back();
        item.role = Desc::listItem;
        item.value = option.shown;
        constexpr std::string_view separator = ", ";
        // Eats the value from its front, so it must name the selected options in the order in
        // which the field has them. For "Red, Blue" and the options Red, Green and Blue, Red is
        // taken with its separator, Green doesn't match, and Blue equals the rest. Comparing with
        // the separator keeps "Red" from matching "Reddish".
        if (selected == option.shown || selected.starts_with(option.shown + separator.data())) {
            item.state |= Desc::selected;
            selected.remove_prefix(
                std::min(selected.size(), option.shown.size() + separator.size()));
        }
        if (!current.empty() && current == option.shown)
            item.state |= Desc::focused;
    }
    return items;
}

// The scripts that say how a value looks may take away any field. So the widgets have the names of
// theirs.
class FieldsByWidget {
public:
    explicit FieldsByWidget(PDDoc document)
        : document_{document}
    {
    }

    void clear() { names_.clear(); }
    // Keeps the name that a widget was given first; adding it again changes nothing.
    void add(CosObj widget, CPDField* field) { names_.emplace(widget, fullNameOf(field)); }
    // Null where there is none any more.
    CPDField* find(CosObj widget) const
    {
        const auto name = names_.find(widget);
        return name == names_.end() ? nullptr : findField(document_, name->second);
    }
    // The map has no order, so this is some widget, not the first of a page. That is enough for
    // findStops, which needs it just to start from.
    CosObj first() const { return names_.empty() ? nullptr : names_.begin()->first; }

private:
    PDDoc document_;
    std::unordered_map<CosObj, std::string> names_;
};

// The widget stands for all of these places.
AccessibleItem describeWidget(PageView pageView, const FieldsByWidget& fields, PDAnnot widget,
    const std::vector<PDAnnot>& places)
{
    constexpr std::int32_t name = 0, value = 1;
    CPDField* field = fields.find(model::getAnnotCosObj(widget));
    AccessibleItem item;
    item.role = roleOf(field);
    const std::string fullName = fullNameOf(field);
    item.name = askHandler(widget, name);
    const bool isNamed = !item.name.empty();
    // The full name stands in until something better is found: nameByPages and nameBoxes may
    // replace it with words from the page.
    if (!isNamed)
        item.name = fullName;
    const bool hasFocus = std::ranges::any_of(
        places, [&](PDAnnot place) { return view::isFocusAnnot(pageView, place); });
    const bool isList = item.role == Desc::list;
    // The row's text is copied because the next call to the handler can change or remove what this
    // points to.
    const AccessibleItem* told = view::findAccessibleOf(field);
    // While somebody goes through a list, its plug-in tells of each row.
    const std::string current = isList && hasFocus && told ? told->value : "";
    const std::string shown = askHandler(widget, value);
    // Asking for the value can run the script that formats it, and that may take the field away.
    // Then the item is returned with the role and name it has so far. What was found before the
    // call must not be used after it.
    if (field = fields.find(model::getAnnotCosObj(widget)); !field)
        return item;
    if ((told = view::findAccessibleOf(field))) { // which has the widget's states now
        item.state = told->state;
        if (told->role == Desc::dateEditor)
            item.role = told->role;
    }
    // A button without a name of its own carries that of its whole group, so its state is told to
    // set it apart from the others. nameBoxes clears this again when it finds words for the
    // button.
    if (item.role == Desc::radioButton)
        item.value = isNamed ? "" : readableState(exportValue(field, widget));
    else if (item.role != Desc::checkButton)
        item.value = shown;
    if (isList || item.role == Desc::comboBox)
        item.children = describeOptions(field, shown, current);
    if (hasFocus)
        item.state |= Desc::focused;
    return item;
}

// Tab stops at links, too.
AccessibleItem describeLink(PageView pageView, PDAnnot link)
{
    AccessibleItem item;
    item.role = Desc::link;
    const CosObj own = model::getAnnotCosObj(link);
    // The note of the annotation serves as the name until nameByPages finds text in its place.
    // markFocusedLink compares this name and the address below with those of links in a described
    // document.
    item.name = model::toText(model::entryOf(own, "Contents"_atom));
    item.value = model::toText(model::entryOf(model::entryOf(own, "A"_atom), "URI"_atom));
    if (view::isFocusAnnot(pageView, link))
        item.state = Desc::focused;
    return item;
}

// Several where the link's text goes on on the next line.
std::vector<FixedRect> placesOf(PDAnnot link)
{
    const CosObj corners = model::entryOf(model::getAnnotCosObj(link), "QuadPoints"_atom);
    std::vector<FixedRect> places;
    // A place takes eight numbers, x and y for four corners. Sixteen give two places, twelve give
    // one, as the unfinished rest is left out. The least and greatest of the four are used, so it
    // doesn't matter in which order the corners are written.
    for (std::int32_t first = 0; first + 8 <= model::lengthOf(corners); first += 8) {
        std::array<Fixed, 4> x, y;
        for (std::int32_t i = 0; i < 4; ++i) {
            x[i] = model::fixedOr(model::itemOf(corners, first + 2 * i), 0);
            y[i] = model::fixedOr(model::itemOf(corners, first + 2 * i + 1), 0);
        }
        const auto [left, right] = std::ranges::minmax(x);
        const auto [bottom, top] = std::ranges::minmax(y);
        places.push_back({left, top, right, bottom});
    }
    // Without a whole group of corners the annotation's rectangle is the one place, so the result
    // is not empty.
    return places.empty() ? std::vector{model::getAnnotRect(link)} : places;
}

// Some programs write the caption of a button into its picture alone.
bool isButtonWithoutWords(CPDField* field, PDAnnot widget)
{
    const CosObj look = model::entryOf(model::getAnnotCosObj(widget), "MK"_atom);
    return typeOf(field) == FieldType::button
        && model::toText(model::entryOf(Forms.getFieldCosObj(field), "TU"_atom)).empty()
        && model::toText(model::entryOf(look, "CA"_atom)).empty();
}

// A form that describes its own pages doesn't hear when an annotation has the focus that shows one
// of its links.
bool markFocusedLink(AccessibleItem& item, const AccessibleItem& link)
{
    // The search ends at the first match. Of two links with the same address and the same words,
    // the earlier one in the tree is marked, not both.
    if (item.role == Desc::link && item.value == link.value && item.text == link.name) {
        item.state |= Desc::focused;
        return true;
    }
    return std::ranges::any_of(
        item.children, [&](AccessibleItem& child) { return markFocusedLink(child, link); });
}

// The next letter replaces it, and who can't see must know that.
void markSelectedText(AccessibleItem& item)
{
    // This doesn't look for a selection itself. The caller must have made sure that there is one,
    // as printAccessible does by asking whether there is something to clear.
    if (item.state & Desc::focused && !(item.state & Desc::readOnly) && !item.value.empty()
        && (item.role == Desc::editableText || item.role == Desc::dateEditor))
        item.state |= Desc::selected;
    for (AccessibleItem& child : item.children)
        markSelectedText(child);
}

// In English where nobody knows the language.
std::string nameOfWeekday(std::int32_t day, const std::string& language)
{
    std::string name;
    for (const char* const one : {language.c_str(), "en"}) {
        // A document without a language, or with one that can't be parsed, leads on to the second
        // round with "en".
        const icu::Locale locale{one};
        UErrorCode error = U_ZERO_ERROR;
        if (locale.isBogus() || !*locale.getLanguage())
            continue;
        const icu::DateFormatSymbols symbols{locale, error};
        std::int32_t count = 0;
        if (U_FAILURE(error))
            continue;
        const icu::UnicodeString* const names = symbols.getWeekdays(count); // from 1 on
        // The list has nothing at 0 and Sunday at 1, so the day counts from Sunday as 0: day 1 in
        // "de" takes the entry at 2, "Montag". A day beyond the list gives an empty name.
        return day + 1 < count ? names[day + 1].toUTF8String(name) : name;
    }
    return name;
}

// The calendar takes the keys of the field below which it has opened.
bool addCalendar(AccessibleItem& item, ui::Calendar& calendar, const std::string& languageAround)
{
    // An item without a language of its own takes that of the nearest item around it, and the
    // outermost take the document's.
    const std::string& language = item.language.empty() ? languageAround : item.language;
    // Children are asked first, so the calendar goes below the innermost item that has the focus,
    // and below no second one.
    for (AccessibleItem& child : item.children)
        if (addCalendar(child, calendar, language))
            return true;
    if (!(item.state & Desc::focused))
        return false;
    AccessibleItem& days = item.children.emplace_back();
    days.role = calendarRole;
    days.name = nameOfWeekday(calendar.date().dayOfWeek, language);
    days.value = calendar.value();
    days.state = Desc::focused;
    return true;
}

// The field of a widget, all buttons of a radio group alike, or a link.
CosObj placeholderOf(CosObj annotation, const FieldsByWidget& fields)
{
    CPDField* const field = fields.find(annotation);
    return field ? Forms.getFieldCosObj(field) : annotation;
}

// Where Tab stops in a form that has an order of its own. None for other documents, whose pages
// have the order.
using Stops = std::unordered_map<CosObj, std::size_t>;
Stops findStops(PageView pageView, const FieldsByWidget& fields)
{
    enum Direction : std::int32_t { last = 1, next = 2 };
    Stops places;
    ViewAnnotHandler* handler = view::getAnnotHandlerByType(internAtom("Widget"));
    if (!XFA || !XFA.isXFADocument(view::getPDFDocument(view::getPageViewDoc(pageView)))
        || !fields.first() || !handler || !handler->nextTabAnnot)
        return places;
    PDAnnot stop = model::annotFromCosObj(fields.first());
    std::unordered_set<CosObj> passed;
    // Starts from an arbitrary widget and asks for the last stop, because going on from there
    // leads to the true first. With A, B and C, C gets the highest number, A gets 1 and B gets 2;
    // then C comes again, and as it has been passed the search ends. That also ends it in an order
    // that runs in a circle without its last.
    for (std::int32_t direction = last;; direction = next) {
        std::int32_t page = 0;
        // Emptied before the call, so that a handler that finds no stop ends the search instead of
        // leaving the old one here.
        const PDAnnot from = std::exchange(stop, nullptr);
        if (!view::callOut([&] {
                return handler->nextTabAnnot(handler, from, pageView, direction, &stop, &page);
            })
            || !stop || !passed.insert(model::getAnnotCosObj(stop)).second)
            return places;
        // Behind the last one comes the first.
        constexpr std::size_t end = std::numeric_limits<std::size_t>::max();
        // Buttons of one group share a key, and the first place that the group was given stays.
        places.emplace(placeholderOf(model::getAnnotCosObj(stop), fields),
            direction == last ? end : places.size());
    }
}

struct DescribedLink {
    AccessibleItem item;
    std::vector<FixedRect> places;
    CosObj source = nullptr; // its annotation
};

struct DescribedPage {
    std::vector<AccessibleItem> items; // its fields
    // As describePage fills them, items, stops and sources run side by side. Later code goes from
    // a stop to the other two by the stop's number and not by its position, so that number must
    // stay the index of the item.
    std::vector<TabStop> stops; // where they are
    std::vector<FixedRect> frames; // around some of them
    std::int32_t rotation = 0;
    std::vector<CosObj> sources; // the annotations of the fields
    std::vector<DescribedLink> links;
    std::vector<FixedRect> covered; // by links, buttons and boxes: what stands there is theirs
    std::vector<std::size_t> withoutWords; // those of the items that are buttons without a name
    std::vector<std::size_t> namelessBoxes; // of the items, too; in their order
};

// Links, and buttons whose author gave them no name, are called what stands in their places.
void nameByPages(PDDoc document, std::vector<DescribedPage>& pages)
{
    std::vector<std::vector<std::vector<FixedRect>>> places(pages.size());
    for (std::size_t i = 0; i < pages.size(); ++i) {
        // The places go out in this order, buttons first and then links, and the texts come back
        // in the same one. The two loops below must match these. A link on two lines is one entry
        // with two rectangles and gets one text.
        for (const std::size_t button : pages[i].withoutWords)
            places[i].push_back({pages[i].stops[button].place});
        for (const DescribedLink& link : pages[i].links)
            places[i].push_back(link.places);
    }
    catchError([&] { // pages are read by a library that may be missing
        std::vector<std::vector<std::string>> texts = view::readTextsAt(document, places);
        for (std::size_t i = 0; i < pages.size(); ++i) {
            auto text = texts[i].begin();
            const auto name = [&](AccessibleItem& item) {
                // The iterator moves on for an empty text as well, or the names that follow would
                // go to the wrong items. Where the page says nothing, the old name stays.
                if (std::string own = std::move(*text++); !own.empty())
                    item.name = std::move(own);
            };
            for (const std::size_t button : pages[i].withoutWords)
                name(pages[i].items[button]);
            for (DescribedLink& link : pages[i].links)
                name(link.item);
        }
    });
}

TabStop::Kind kindOf(CPDField* field)
{
    switch (typeOf(field)) {
    case FieldType::checkBox:
    case FieldType::radioButtons:
        return TabStop::Kind::box;
    case FieldType::button:
        return TabStop::Kind::button;
    default:
        return TabStop::Kind::field;
    }
}

// "age", or all of "f[0].age[0]"
bool isNameOfField(const std::string& name, const std::string& fullName)
{
    const std::string last = fullName.substr(fullName.rfind('.') + 1); // 0 when there is none
    return name == fullName || name == last.substr(0, last.find('['));
}

// The fields of a page in the order of Tab, and its links. Where Tab doesn't stop, a field follows
// the one before.
DescribedPage describePage(
    PageView pageView, std::int32_t page, const FieldsByWidget& fields, const Stops& stops)
{
    DescribedPage described;
    const PDPage shown
        = model::acquirePage(view::getPDFDocument(view::getPageViewDoc(pageView)), page);
    described.rotation = model::getPageRotate(shown);
    described.frames = findFrames(shown);
    model::releasePage(shown);
    std::vector<std::pair<std::size_t, PDAnnot>> order;
    // Carries over from one widget to the next. If P has place 2, Q has none and R has 1, then Q
    // takes the 2 of P before it, and the stable sort gives R, P, Q. Without any stops the places
    // are all 0 and the order is that of the view.
    std::size_t place = 0;
    for (const PDAnnot annotation : view::tabOrder(pageView, page)) {
        const CosObj own = model::getAnnotCosObj(annotation);
        CPDField* const field = fields.find(own);
        if (!field && model::getAnnotType(annotation) != "Link"_atom)
            continue;
        if (!field) {
            described.links.push_back(
                {describeLink(pageView, annotation), placesOf(annotation), own});
            // What is covered is left out of the page's texts later, or the words of a link would
            // be told twice, in the link and beside it.
            std::ranges::copy(described.links.back().places, std::back_inserter(described.covered));
            continue;
        }
        if (kindOf(field) != TabStop::Kind::field)
            described.covered.push_back(model::getAnnotRect(annotation));
        // Where a form leads from field to field, a text that goes on on the next page is one.
        if (!stops.empty() && typeOf(field) == FieldType::text
            && model::getAnnotCosObj(widgetsOf(field).front()) != own)
            continue;
        if (const auto stop = stops.find(placeholderOf(own, fields)); stop != stops.end())
            place = stop->second;
        order.emplace_back(place, annotation);
    }
    // Each is compared with those beside it, and a file can have any number in one place.
    constexpr std::size_t mostFields = 30'000;
    if (order.size() > mostFields)
        raiseError(errTakesTooLong);
    std::ranges::stable_sort(order, {}, [](const auto& one) { return one.first; });
    std::vector<AccessibleItem>& items = described.items;
    for (const auto& [stop, annotation] : order) {
        // Describing the widgets before this one may have removed its field, so it is looked up
        // anew and passed over if it is gone.
        CPDField* const field = fields.find(model::getAnnotCosObj(annotation));
        if (!field)
            continue;
        if (os::WorkLimit::isPresentTimeUp()) // which those who tell of a widget pass over
            raiseError(errTakesTooLong);
        // The other widgets of such a text were left out above, so the one item has to answer for
        // the focus of them all.
        const bool isWhole = !stops.empty() && typeOf(field) == FieldType::text;
        if (stops.empty() && isButtonWithoutWords(field, annotation))
            described.withoutWords.push_back(items.size());
        const bool isBox = kindOf(field) == TabStop::Kind::box;
        // Read before describeWidget, after which the field may be gone. In a form with an order
        // of its own, a box that is named just like its field counts as nameless below.
        const std::string ownName = isBox && !stops.empty() ? fullNameOf(field) : "";
        described.sources.push_back(model::getAnnotCosObj(annotation));
        // The item is added after its stop, so the size is the index that it will have. The same
        // holds for withoutWords above; namelessBoxes is filled afterwards and takes one less.
        described.stops.push_back({items.size(), kindOf(field), model::getAnnotRect(annotation)});
        items.push_back(describeWidget(
            pageView, fields, annotation, isWhole ? widgetsOf(field) : std::vector{annotation}));
        // The template of an XFA form has names for most.
        if (isBox
            && (stops.empty() ? !hasToolTip(described.sources.back())
                              : isNameOfField(items.back().name, ownName)))
            described.namelessBoxes.push_back(items.size() - 1);
    }
    return described;
}

bool isItem(const std::string& text)
{
    // Looks at what stands before the first space, or at the whole text if there is none.
    return isItemNumber(text.substr(0, text.find(' ')));
}

// Whether a line goes on with the paragraph of the last one, which may have begun with the number
// of an item.
bool isSameParagraph(const FixedRect& last, const FixedRect& line, bool isBehindNumber)
{
    // The limits go by the height of the new line. At a height of 12, the heights may differ by
    // less than 1.5 and the gap or overlap must be under 6. The line may start less than 12 to
    // either side of the last one's start, or less than 48 to its right behind an item's number,
    // where texts are often indented.
    const double height = heightOf(line);
    const double indent = double(line.left) - last.left;
    return std::abs(heightOf(last) - height) < height / 8 && indent > -height
        && indent < (isBehindNumber ? 4 : 1) * height
        && std::abs(double(last.bottom) - line.top) < height / 2;
}

// Boxes whose author gave them no name are called by the words around them.
void nameBoxes(DescribedPage& page, const PageTexts& texts, const ReadPage& read,
    const std::function<std::string(std::size_t)>& getParagraph)
{
    if (page.namelessBoxes.empty())
        return;
    const std::vector<BoxName> names = findNamesOfBoxes(texts, read, page.stops, getParagraph);
    for (std::size_t i = 0; i < names.size(); ++i) {
        // The names come in the order of the stops, so the item is found through the stop's
        // number. The binary search needs namelessBoxes in rising order, which describePage gives
        // by adding indexes as the items grow.
        const std::size_t number = page.stops[i].number;
        if (names[i].answer.empty() || !std::ranges::binary_search(page.namelessBoxes, number))
            continue;
        AccessibleItem& item = page.items[number];
        item.name = names[i].getWhole();
        // The state's name was told because the button had no name; now it would be noise.
        if (item.role == Desc::radioButton)
            item.value.clear();
    }
}

// Puts what the page says between its fields, with the links in their texts. Lines of one paragraph
// are one text, and so is a row of a table.
std::vector<PagePart> withTexts(DescribedPage page, const std::vector<view::ShownText>& texts)
{
    // From here on places are compared as the sight turns them. Frames and link places have to be
    // turned like the texts and added before readPage, which sorts them into lines together.
    const PageSight sight{texts, page.stops, page.rotation};
    PageTexts shown = sight.see(texts, page.stops);
    auto& [seen, drawn, words, frames] = shown;
    for (const FixedRect& frame : page.frames)
        frames.push_back(sight.turn(frame));
    std::vector<std::size_t> links; // behind the texts: of which link each place is
    for (std::size_t i = 0; i < page.links.size(); ++i)
        for (const FixedRect& place : page.links[i].places) {
            // These go in behind the texts and in step with the list of links. With 5 texts, a
            // link on two lines and a link on one, the links are 0, 0, 1, and index 7 in a line
            // means entry 2, the second link. The words are not extended, so an index has to be
            // checked before its word is read.
            seen.push_back(sight.turn(place));
            drawn.push_back(0);
            links.push_back(i);
        }
    ReadPage read = readPage(shown, page.stops);
    auto& [lines, places] = read;
    const auto wordsOf = [&](const PageLine& line) {
        std::string all;
        for (const std::size_t k : line.texts)
            all += k < words.size() ? words[k] : "";
        return all;
    };

    // A sentence that a link cuts into pieces may run the other way than its page.
    for (PageLine& line : lines) {
        std::int32_t fromRight = 0;
        for (const std::size_t k : line.texts)
            fromRight += k < words.size() ? lettersFromRight(words[k]) : 0;
        // The letters of the whole line are summed, so a few words of the other direction don't
        // turn it. A sum of 0, as in a line of links alone, leaves the order as it is.
        if (fromRight != 0 && (fromRight > 0) != sight.isFromRight())
            std::ranges::reverse(line.texts);
    }

    struct Told {
        std::vector<PagePart> parts;
        // Says something only once there are parts, which is why goesOn tests for them first. It
        // is an index into the lines, not into the parts.
        std::size_t lastLine = 0;
    };
    std::map<TextPlace, Told> between;
    // A row counts as one of a table when the line before or after it, in reading order, shares
    // it. One line alone in its row is in a table only if it lies in a cell.
    const auto isInTable = [&](std::size_t line) {
        return lines[line].isInCell || (line > 0 && lines[line - 1].row == lines[line].row)
            || (line + 1 < lines.size() && lines[line + 1].row == lines[line].row);
    };
    const auto areInOneCell = [&](const FixedRect& one, const FixedRect& other) {
        // Two lines are apart as soon as one frame has the middle of one and not that of the
        // other. Frames around both, such as that of a whole table, don't part them.
        return std::ranges::none_of(shown.frames, [&](const FixedRect& frame) {
            const auto isInside = [&](const FixedRect& line) {
                return middleOf(line) > frame.bottom && middleOf(line) < frame.top
                    && centerOf(line) > frame.left && centerOf(line) < frame.right;
            };
            return isInside(one) != isInside(other);
        });
    };
    struct Paragraph {
        // Positions and not pointers, since the parts move in memory while more are added. The end
        // is one behind the last.
        std::size_t first, end; // among the parts of its place
    };
    std::vector<Paragraph> paragraphs;
    std::vector<std::size_t> paragraphOf; // each line
    std::size_t number = 0;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        auto& [parts, last] = between[places[i]];
        const CosObj labelled
            = places[i].isLabel ? page.sources[page.stops[places[i].stop].number] : nullptr;
        // A line goes on with the last one of its place, not with the one just before it in the
        // page. Both must be in the same frame, and a label before its field always starts anew.
        // Pieces of one row belong together; otherwise both lines have to lie outside of tables,
        // and a line that begins with an item's number opens its own paragraph.
        bool goesOn = !parts.empty() && (places[i].isAfter || !places[i].isLabel)
            && lines[last].frame == lines[i].frame
            && (lines[last].row == lines[i].row
                || (!isInTable(last) && !isInTable(i) && !isItem(wordsOf(lines[i]))
                    && isSameParagraph(
                        lines[last].place, lines[i].place, isItem(wordsOf(lines[last])))
                    && areInOneCell(lines[last].place, lines[i].place)));
        if (!goesOn)
            paragraphs.push_back({parts.size(), parts.size()});
        // One entry for each line, at the line's index. It must be added before the last line is
        // overwritten below, as it takes that line's paragraph.
        paragraphOf.push_back(goesOn ? paragraphOf[last] : paragraphs.size() - 1);
        last = i;
        for (const std::size_t k : lines[i].texts) {
            if (k >= texts.size()) {
                DescribedLink& link = page.links[links[k - texts.size()]];
                // The link is moved out at its first place, and its empty source marks it as told.
                // Its later places add no second item.
                if (link.source) // it may go on on the next line
                    parts.push_back({std::move(link.item), seen[k],
                        std::exchange(link.source, nullptr), labelled, places[i].isAfter});
                parts.back().frame = lines[i].frame;
                continue;
            }
            if (words[k].empty())
                continue;
            // A text is appended only to a text with the same mark. A link, a picture or another
            // mark starts a new part, though the paragraph may still run on: "See", a link and
            // "for more" are three parts of one paragraph.
            goesOn = goesOn && !parts.empty() && parts.back().item.role == Desc::staticText
                && !texts[k].picture && parts.back().mark == texts[k].mark;
            if (!goesOn)
                parts.push_back({{}, {}, texts[k].picture, labelled, places[i].isAfter,
                    texts[k].mark, number, texts[k].goesOnInWord, lines[i].frame, seen[k]});
            ++number;
            AccessibleItem& item = parts.back().item;
            item.role = texts[k].picture ? Desc::graphic : Desc::staticText;
            (texts[k].picture ? item.name : item.value).append(goesOn ? " " : "").append(words[k]);
            // Moves along with the latest piece, while the place given last when the part was made
            // stays that of its first.
            parts.back().place = seen[k];
            goesOn = true;
        }
        paragraphs[paragraphOf[i]].end = parts.size();
    }
    // Has to come after the loop, when the paragraphs are complete, and before the merging below,
    // which moves items and parts away. The function given here joins the parts of a line's
    // paragraph with spaces, so words inside links become part of a box's name.
    nameBoxes(page, shown, read, [&](std::size_t line) {
        const auto [first, end] = paragraphs[paragraphOf[line]];
        const std::vector<PagePart>& parts = between[places[line]].parts;
        std::string all;
        for (std::size_t i = first; i < end; ++i)
            all.append(all.empty() ? "" : " ")
                .append(parts[i].item.name.empty() ? parts[i].item.value : parts[i].item.name);
        return all;
    });
    std::vector<PagePart> all;
    auto next = between.begin();
    // The map is sorted by place, so one pass is enough: before field i goes whatever sorts below
    // its limit, and the iterator never goes back. Texts that belong behind the field wait for a
    // later turn.
    const auto addUntil = [&](const TextPlace& end) {
        for (; next != between.end() && next->first < end; ++next)
            std::ranges::move(next->second.parts, std::back_inserter(all));
    };
    for (std::size_t i = 0; i < page.stops.size(); ++i) {
        const TabStop& stop = page.stops[i];
        addUntil({i, true, true});
        all.push_back({std::move(page.items[stop.number]), stop.place, page.sources[stop.number]});
        all.back().frame = stop.frame;
    }
    // The limit is one beyond the number of fields, so that what stands behind the last field is
    // taken along, as are the texts of a page without fields.
    addUntil({page.stops.size() + 1});
    return all;
}

// The places and descriptions of pictures, by the dictionary of their page, as tagged documents
// have them.
using Pictures = std::unordered_map<CosObj, std::vector<view::ShownText>>;

Pictures findPictures(PDDoc document)
{
    Pictures pictures;
    std::unordered_set<CosObj> passed;
    std::vector<CosObj> waiting{
        model::entryOf(cos::getDocRoot(model::getCosDoc(document)), "StructTreeRoot"_atom)};
    // Walks the tree with a list of its own instead of calling itself, so a deep tree doesn't use
    // up the stack. Elements already passed are skipped; without that, a file whose elements lead
    // back to each other would keep this running.
    while (!waiting.empty()) {
        const CosObj element = waiting.back();
        waiting.pop_back();
        if (!passed.insert(element).second)
            continue;
        for (std::int32_t i = 0; i < model::lengthOf(element); ++i)
            waiting.push_back(model::itemOf(element, i));
        if (!model::isDictionary(element))
            continue;
        waiting.push_back(model::entryOf(element, "K"_atom));
        const std::string description = model::toText(model::entryOf(element, "Alt"_atom));
        const FixedRect place
            = model::rectOr(model::entryOf(model::entryOf(element, "A"_atom), "BBox"_atom), {});
        // Without a box the rectangle is empty, left and right being equal, and the picture is
        // dropped, as nobody could tell where among the texts it belongs.
        if (!description.empty() && place.left < place.right)
            pictures[model::entryOf(element, "Pg"_atom)].push_back(
                {place, description, 0, false, element});
    }
    return pictures;
}

// The same as the viewer's, but tells which pages are unread.
std::vector<std::vector<view::ShownText>> readTextsBeside(
    PDDoc document, const std::vector<std::vector<FixedRect>>& covered)
{
    // Made to its full length first, so that a failure leaves an empty list for each page. The
    // callers go by page number and rely on that.
    std::vector<std::vector<view::ShownText>> texts(covered.size());
    // Pages are read by a library that may be missing.
    catchError([&] { texts = view::readTextsBeside(document, covered); });
    std::size_t first = 0, count = 0;
    // The count rises for unread pages alone, and the first of them gives its number, counted from
    // 1. If pages 3, 7 and 9 are unread, the message says "Page 3 and 2 more take".
    for (std::size_t i = 0; i < texts.size(); ++i)
        if (!texts[i].empty() && texts[i].back().text == view::unreadPage && count++ == 0)
            first = i + 1;
    if (count > 0) {
        ui::tellPerson("Page " + std::to_string(first)
            + (count > 1 ? " and " + std::to_string(count - 1) + " more take" : " takes")
            + " too long to be read. What stands there beside the fields is not told.");
        wasWarned() = true;
    }
    return texts;
}

// With what they say and show beside their fields.
std::vector<std::vector<PagePart>> readParts(PDDoc document, std::vector<DescribedPage> pages)
{
    std::vector<std::vector<FixedRect>> covered;
    for (const DescribedPage& page : pages)
        covered.push_back(page.covered);
    std::vector<std::vector<view::ShownText>> texts = readTextsBeside(document, covered);
    Pictures pictures = findPictures(document);
    std::vector<std::vector<PagePart>> parts;
    for (std::size_t i = 0; i < pages.size(); ++i) {
        const PDPage page = model::acquirePage(document, static_cast<std::int32_t>(i));
        std::vector<view::ShownText>& described = pictures[model::getPageCosObj(page)];
        // A single text without words stands for a page that is just a picture. It gets a sentence
        // in its place, unless the tags describe a picture on that page; then the description says
        // more and the empty entry goes.
        if (texts[i].size() == 1 && texts[i].front().text.empty()) {
            if (described.empty())
                texts[i].front().text = "This page is a picture without text";
            else
                texts[i].clear();
        }
        // From here on the described pictures are handled like the page's other texts, and
        // withTexts finds their place among them.
        std::ranges::move(described, std::back_inserter(texts[i]));
        model::releasePage(page);
        parts.push_back(withTexts(std::move(pages[i]), texts[i]));
    }
    return parts;
}

enum class Reading { fields, everything };

AccessibleItem readFields(ViewDoc document, Reading reading)
{
    const PDDoc shown = view::getPDFDocument(document);
    const view::CallScope scope; // a form may close itself here
    FieldsByWidget fields{shown};
    readPastDamage([&] {
        // The walk over the fields may have come some way before it met damage; if it is run
        // again, it must start with an empty map.
        fields.clear();
        Forms.enumFields(
            shown, true, false,
            [](CPDField* field, void* all) {
                for (const PDAnnot widget : widgetsOf(field))
                    static_cast<FieldsByWidget*>(all)->add(model::getAnnotCosObj(widget), field);
                return true;
            },
            &fields);
    });
    AccessibleItem root;
    root.role = Desc::document;
    const PageView pageView = view::getPageView(document);
    // Several dictionaries of one name are one field, which knows the first. Its own may be on the
    // page beside its widgets.
    for (std::int32_t index = 0; index < model::getPageCount(shown); ++index)
        for (const PDAnnot widget : view::tabOrder(pageView, index))
            if (const CosObj own = model::getAnnotCosObj(widget); !fields.find(own))
                if (CPDField* field = Forms.getFieldFromCosObj(own);
                    field && Forms.getFieldCosObj(field) != own)
                    fields.add(own, field);
    // Needs the complete map: a widget missing from it would stand for itself here, not for its
    // field.
    const auto stops = findStops(pageView, fields);
    std::vector<DescribedPage> pages;
    for (std::int32_t index = 0; index < model::getPageCount(shown); ++index)
        pages.push_back(describePage(pageView, index, fields, stops));
    nameByPages(shown, pages);
    std::vector<std::vector<AccessibleItem>> items;
    // Reading the texts of the pages is spared when just fields are asked for. The links then
    // stand behind the fields of their page instead of among them.
    if (reading == Reading::everything)
        items = arrangeByTags(shown, readParts(shown, std::move(pages)));
    else
        for (DescribedPage& page : pages) {
            items.push_back(std::move(page.items));
            for (DescribedLink& link : page.links)
                items.back().push_back(std::move(link.item));
        }
    for (std::vector<AccessibleItem>& ofPage : items) {
        AccessibleItem& page = root.children.emplace_back();
        page.role = Desc::page;
        page.children = std::move(ofPage);
    }
    return root;
}

// The first of its parts that has one.
DeviceRect firstPlaceIn(const AccessibleItem& item)
{
    // A rectangle as it is first made counts as none. The item's own place wins; otherwise the
    // children are searched in order, each with its own children, until one has a place.
    DeviceRect place = item.location;
    for (const AccessibleItem& child : item.children)
        if (place == DeviceRect())
            place = firstPlaceIn(child);
    return place;
}

// Those of the form may stand behind others of their document.
void arrangeDescribedPages(AccessibleItem& document, PageView pageView)
{
    const PDDoc shown = view::getPDFDocument(view::getPageViewDoc(pageView));
    const std::int32_t count = model::getPageCount(shown);
    std::vector<std::vector<view::ShownText>> texts = readTextsBeside(
        shown, std::vector<std::vector<FixedRect>>(static_cast<std::size_t>(count)));
    auto described = document.children.begin();
    for (std::int32_t number = 0; number < count; ++number) {
        const view::CurrentPage current{pageView, number};
        const PDPage page = model::acquirePage(shown, number);
        const DeviceRect whole = view::pageRectToDevice(pageView, model::getCropBox(page));
        const std::int32_t rotation = model::getPageRotate(page);
        model::releasePage(page);
        DeviceRect first;
        // Parts that have no place anywhere can't be matched with a page. They are stepped over
        // and stay as they are.
        while (described != document.children.end()
            && (first = firstPlaceIn(*described)) == DeviceRect())
            ++described;
        // If the page ends at 800 and the next described part starts at 900, this page has no
        // description. The part isn't used up and is compared with the next page.
        if (described == document.children.end() || first.top >= whole.bottom)
            continue;
        // The step forward comes with the call, so a described part is arranged with the texts of
        // one page only.
        arrangeDescribedPage(*described++,
            {std::move(texts[static_cast<std::size_t>(number)]), rotation,
                [&](const DeviceRect& rect) { return view::deviceRectToPage(pageView, rect); }});
    }
}

AccessibleItem readDocument(const FormUser& user, Reading reading)
{
    view::startAssistiveTechnology();
    AccessibleItem document = view::readAccessibleDocument(view::getPDFDocument(user.document()));
    const PageView pageView = view::getPageView(user.document());
    // Fetched before the fields are read, because asking their handlers can move the focus or
    // delete the annotation. That is why it is tested again before it is used below.
    const PDAnnot focus = view::getFocusAnnot(pageView);
    // No object means that the description came back without a document behind it. readFields
    // leaves it empty as well, so the step for focused links below is skipped there; describeLink
    // has marked them already.
    if (!document.object)
        document = readFields(user.document(), reading);
    else if (reading == Reading::everything)
        arrangeDescribedPages(document, view::getPageView(user.document()));
    if (document.object && focus && model::isAnnotValid(focus)
        && model::getAnnotType(focus) == "Link"_atom)
        markFocusedLink(document, describeLink(pageView, focus));
    return document;
}

const AccessibleItem* findFocusIn(const AccessibleItem& item)
{
    // The item is tested before its children. In a list that is being used, both the list and its
    // current row have the focus, and the list is the answer.
    if (item.state & Desc::focused)
        return &item;
    for (const AccessibleItem& child : item.children)
        if (const AccessibleItem* const focus = findFocusIn(child))
            return focus;
    return nullptr;
}

AccessibleItem readFocus(const FormUser& user)
{
    const AccessibleItem document = readDocument(user, Reading::fields);
    const AccessibleItem* const focus = findFocusIn(document);
    // A copy, since the pointer leads into the document, which ends with this function.
    return focus ? *focus : AccessibleItem{};
}

}

std::string nameOfFocus(const FormUser& user)
{
    // Reads the fields of the whole document again at each call, which can run handlers and
    // scripts; so does isFocusOfOneLine.
    return readFocus(user).name;
}

bool isFocusOfOneLine(const FormUser& user)
{
    const AccessibleItem focus = readFocus(user);
    return !(focus.state & flagMultiline)
        && (focus.role == Desc::editableText || focus.role == Desc::dateEditor
            || focus.role == Desc::comboBox);
}

void printAccessible(FormUser& user, Arguments)
{
    AccessibleItem document = readDocument(user, Reading::everything);
    // An open calendar takes the keys, so a selection in the field above it isn't marked.
    // Otherwise, being able to clear something while a text is edited is the sign that some of it
    // is selected.
    if (ui::Calendar* const calendar = findOpenCalendar())
        addCalendar(document, *calendar,
            model::toText(model::entryOf(
                cos::getDocRoot(model::getCosDoc(view::getPDFDocument(user.document()))),
                "Lang"_atom)));
    else if (isEditingText(user.document())
        && view::canPerform(user.document(), view::EditCommand::clear))
        markSelectedText(document);
    print(user.output(), document, 0);
}

}
