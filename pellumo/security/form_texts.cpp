/*
 * Reads what an XFA form says, and where its fields stand, from two reports of the XFA plug-in.
 * For the texts, FormTextReader runs expat over XML: start pushes an Element for each tag, which
 * inherits much from its parent, addText gives characters to the text that the innermost element
 * belongs to, and the end of a tag pops its element. Elements know their texts by index, because
 * texts_ may move while it grows. What is quoted can be settled only after parsing, by noteQuoted.
 * The places come as plain lines and need no parser.
 */
#include "pellumo/security/form_texts.h"

#include "pellumo/api/xfa.h"
#include "pellumo/support/support.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <expat.h>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <sstream>
#include <string_view>

namespace pellumo::security {
namespace {

constexpr std::string_view quoting = ":embed"; // the attribute of a text that shows another one

// The order of the parts counts. std::hash promises equal results only within one run of the
// program, so these values can be compared between two documents read now, but not stored.
void mix(std::size_t& look, std::string_view part)
{
    look = look * 31 + std::hash<std::string_view>{}(part);
}

// Whatever else stands in a field is drawn, or tells how.
bool isAsideFromLook(std::string_view tag)
{
    constexpr std::string_view tags[] = {"assist", "bind", "calculate", "connect", "desc", "event",
        "extras", "keep", "setProperty", "signature", "traversal", "validate"};
    return std::ranges::count(tags, tag) > 0;
}

// A form writes down the font and the margins that fields have anyway once somebody has asked for
// them.
bool isOfDefaultText(std::string_view value)
{
    constexpr std::string_view values[] = {"0", "0,0,0", "0in", "0pt", "100%", "10pt", "Courier",
        "SRGB", "all", "hidden", "left", "none", "normal", "top"};
    return std::ranges::count(values, value) > 0;
}

// strtod stops at the unit. A number without a known unit counts as inches, so "0.5" gives 36
// points, as "0.5in" does, and an empty text gives 0.
double pointsIn(const std::string& measure) // "0.1pt", "0.02in"
{
    constexpr std::pair<std::string_view, double> units[]
        = {{"in", 72}, {"mm", 72 / 25.4}, {"cm", 72 / 2.54}, {"pt", 1}};
    const auto* const unit = std::ranges::find_if(
        units, [&](const auto& each) { return measure.ends_with(each.first); });
    return std::strtod(measure.c_str(), nullptr) * (unit == std::end(units) ? 72 : unit->second);
}

// An empty size means that none was given, which is no reason to object. "0.02in" is 1.44 points
// and too small, "2pt" is not. A width or height of 0 is too small, unlike letters of 0.
bool isTooSmall(const std::string& size, bool isOfLetters) // letters of 0 fit the field
{
    constexpr double smallest = 2;
    const double points = pointsIn(size);
    return !size.empty() && !(isOfLetters && points == 0) && points < smallest;
}

// The darkest of the three parts decides: 250 in the example makes it pale, while "255,255,0" is
// not. A text without three numbers isn't pale either.
bool isPale(const std::string& color) // "255,255,250"
{
    int red = 0, green = 0, blue = 0;
    constexpr int palest = 230;
    return std::sscanf(color.c_str(), "%d ,%d ,%d", &red, &green, &blue) == 3
        && std::min({red, green, blue}) >= palest;
}

// Good for one report, since its members gather state from the first tag to the last.
class FormTextReader {
public:
    std::vector<FormText> read(std::string_view xml)
    {
        const std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> parser{
            XML_ParserCreate(nullptr), XML_ParserFree};
        XML_SetUserData(parser.get(), this);
        XML_SetElementHandler(
            parser.get(),
            [](void* self, const char* tag, const char** attributes) {
                static_cast<FormTextReader*>(self)->start(tag, attributes);
            },
            [](void* self, const char*) { static_cast<FormTextReader*>(self)->open_.pop_back(); });
        XML_SetCharacterDataHandler(parser.get(), [](void* self, const char* text, int size) {
            static_cast<FormTextReader*>(self)->addText({text, static_cast<std::size_t>(size)});
        });
        // Searched before parsing, because the data come before the texts that may quote them, and
        // start must know by then whether to keep them.
        hasQuotes_ = xml.find(quoting) != xml.npos;
        XML_Parse(parser.get(), xml.data(), static_cast<int>(xml.size()), true);
        if (hasQuotes_)
            noteQuoted();
        return std::move(texts_);
    }

private:
    using Counts = std::map<std::string, int>; // by names, and by tags behind "#"
    // One open tag. Its defaults also serve as the parent of the root.
    struct Element {
        std::string path; // empty outside of the form
        bool isShown = true;
        // Shared rather than copied, so that a transparent object and the one around it go on with
        // the same numbers.
        std::shared_ptr<Counts> counts; // of what stands in it; null where no objects stand
        std::size_t text = none; // that it belongs to
        std::size_t border = none;
        bool isInValue = false;
        bool isOfData = false;
        bool isAside = false;
        bool isOfText = false;
        bool isOfFont = false;
        bool isOfWords = false;
        bool hasNoData = false;
        std::size_t place = 0; // by its attributes, and those of what it stands in
        double left = 0, top = 0; // of what stands in it
        bool isFlowing = false; // the layout finds the places there
        bool isForScreen = false;
    };

    void addText(std::string_view text)
    {
        // There is an open element, as expat reports characters only inside the root. Mixing them
        // one by one keeps the look the same however expat has cut the text: "ab" at once would
        // hash differently from "a" and then "b".
        const Element& element = open_.back();
        if (element.isInValue)
            texts_[element.text].text += text;
        else if (element.text != none && !element.isAside)
            for (const char character : text) // which comes in pieces of any size
                mix(lookOf(element), {&character, 1});
    }

    // The reference points into texts_, so it must be used before another text is added.
    std::size_t& lookOf(const Element& element)
    {
        FormText& text = texts_[element.text];
        return element.isOfWords ? text.words : text.look;
    }

    void start(const std::string& tag, const char** attributes)
    {
        const Element parent = open_.empty() ? Element{} : open_.back();
        std::string name, id, presence = "visible", size, color;
        bool hasNoData = parent.hasNoData || tag == "pageSet", isFlat = false;
        std::size_t place = parent.place;
        // Places add up from the outside: a field at x "0.5in" in a subform at "1in" has a left of
        // 108 points. In a flowing parent the sum begins again at 0, and the object's own x and y
        // are passed over.
        double left = parent.isFlowing ? 0 : parent.left, top = parent.isFlowing ? 0 : parent.top;
        bool isFlowing = false, isForScreen = parent.isForScreen;
        const bool isOfText = parent.isOfText || tag == "font" || tag == "para" || tag == "margin";
        // Expat gives names and values in turn, with a null behind the last pair.
        for (; *attributes; attributes += 2) {
            const std::string_view key = attributes[0];
            if (key == "name")
                name = attributes[1];
            else if (key == "presence")
                presence = attributes[1];
            else if (key == "id")
                id = attributes[1];
            else if (key == "size" && tag == "font")
                size = attributes[1];
            else if (key == "value" && tag == "color")
                color = attributes[1];
            else if ((key == "w" || key == "h") && (tag == "field" || tag == "draw"))
                isFlat |= isTooSmall(attributes[1], false);
            else if (key.ends_with(quoting) && parent.text != none && parent.isShown
                && !parent.isOfData)
                quoted_.insert(lastNameIn(attributes[1]));
            // This asks for the parent's layout, not the tag's own, so it doesn't matter whether x
            // or layout comes first among the attributes.
            if (!parent.isFlowing && isObject(tag) && (key == "x" || key == "y"))
                (key == "x" ? left : top) += pointsIn(attributes[1]);
            else if (key == "layout")
                isFlowing = attributes[1] != std::string_view{"position"};
            else if (key == "relevant")
                isForScreen |= attributes[1] == std::string_view{"-print"};
            // "once" leaves the inherited value alone, "none" sets it, and other values clear it,
            // even below a pageSet. The bind is a child of its field, so the result is handed to
            // the field's text further down.
            if (tag == "bind" && key == "match" && attributes[1] != std::string_view{"once"})
                hasNoData = attributes[1] == std::string_view{"none"};
            // What enters the place must be able to change the drawing. An object's own presence
            // is left out because isShown has it, while that of a part inside a text counts.
            // Within a value only the style does.
            if (key != "name" && key != "access" && key != "xmlns"
                && (key != "presence" || parent.text != none)
                && (!parent.isInValue || key == "style")
                && !(isOfText && isOfDefaultText(attributes[1]))) {
                mix(place, key);
                mix(place, attributes[1]);
            }
        }
        // What is set here passes on to everything inside: a field in a hidden subform is hidden,
        // whatever its own presence says.
        Element element{.isShown = parent.isShown && presence == "visible",
            .text = parent.text,
            .isAside = parent.isAside || isAsideFromLook(tag),
            .isOfText = isOfText,
            .isOfFont = parent.isOfFont || tag == "font",
            .isOfWords = parent.isOfWords || tag == "items" || tag == "format",
            .hasNoData = hasNoData,
            .place = place,
            .left = left,
            .top = top,
            .isFlowing = isFlowing,
            .isForScreen = isForScreen};
        if (hasQuotes_ && !id.empty() && !name.empty())
            names_.emplace(std::move(id), name);
        // Each tag of the data gets a text of its own, with the tags joined by dots as its path,
        // such as "xfa:data.order.price". isInValue makes addText store the characters there.
        if (hasQuotes_ && (parent.isOfData || (open_.size() == 2 && tag == "xfa:data"))) {
            element.path = parent.path + (parent.path.empty() ? "" : ".") + tag;
            element.isOfData = element.isInValue = true;
            add(element, false);
            texts_.back().isShown = false;
            // Raised with each such text, so that the indices below it are those of the data.
            dataTexts_ = texts_.size();
        } else if (tag == "form" && open_.size() == 1) {
            // Objects get texts only where their parent has counts, so those outside of the form
            // give none.
            element.counts = std::make_shared<Counts>();
        } else if (parent.counts && tag == "caption") {
            element.path = parent.path + ".caption";
            add(element, true);
        } else if (parent.border != none && tag == "border") {
            element.text = parent.border;
        } else if (parent.counts && isObject(tag)) {
            // Counted for named objects too: behind one named field, an unnamed one is
            // "#field[1]". The "#" keeps tags apart from names in the same map.
            const int ofTag = (*parent.counts)['#' + tag]++;
            // Equal names are told apart by their order: the second "price" in a subform is
            // "price[1]".
            const int ofName = name.empty() ? ofTag : (*parent.counts)[name]++;
            element.path = parent.path + (parent.path.empty() ? "" : ".")
                + (name.empty() ? '#' + tag : name) + '[' + std::to_string(ofName) + ']';
            // Others count what stands in these with their own.
            const bool isTransparent = name.empty() || tag == "area" || tag == "subformSet";
            element.counts = isTransparent ? parent.counts : std::make_shared<Counts>();
            if (tag == "field" || tag == "draw") {
                add(element, tag == "draw");
                texts_.back().isFaint = isFlat;
            }
            if (tag == "subform" || tag == "exclGroup") { // which may have none yet
                // Taken before the push, when the size is the index that the new text will have. A
                // border tag inside finds its text by it.
                element.border = texts_.size();
                texts_.push_back({.name = element.path + ".border",
                    .isShown = element.isShown,
                    .isFixed = true,
                    .look = place,
                    .isBorder = true});
            }
        } else if (parent.text != none) {
            texts_[parent.text].isResult |= tag == "calculate";
            if (tag == "bind")
                texts_[parent.text].hasNoData = hasNoData;
            // Only a value directly in a field, draw or caption holds its text, since such a
            // parent has a path that equals the text's name. One deeper down, as in a border, has
            // a parent without a path, and counts for the look.
            element.isInValue
                = parent.isInValue || (tag == "value" && parent.path == texts_[parent.text].name);
            // One small or pale font is enough to make the whole text faint.
            if (!element.isAside && element.isOfFont)
                texts_[parent.text].isFaint |= isTooSmall(size, true) || isPale(color);
            texts_[parent.text].isTyped
                |= tag == "textEdit" || tag == "numericEdit" || tag == "dateTimeEdit";
            if (tag == "passwordEdit" || (tag == "image" && element.isInValue))
                texts_[parent.text].secret = tag == "image" ? "picture" : "password";
            // The place differs from the parent's only if the tag has attributes that count. So a
            // tag that a form adds without saying anything new leaves the look as it was.
            if (!element.isAside && tag != "value" && place != parent.place)
                mix(lookOf(element), tag + std::to_string(place));
        }
        // For each tag, even one that nothing above cares for, because the end handler pops one
        // each time.
        open_.push_back(std::move(element));
    }

    // Leaves the new text's index in the element, from which the tags inside inherit it. The look
    // begins with the place, so a moved object looks different even if its contents stay.
    void add(Element& element, bool isFixed)
    {
        element.text = texts_.size();
        texts_.push_back({.name = element.path,
            .isShown = element.isShown,
            .isFixed = isFixed,
            .hasNoData = element.hasNoData,
            .look = element.place,
            .isForScreen = element.isForScreen,
            .left = element.left,
            .top = element.top});
    }

    // References are paths, or ids of the template. Which of several objects of one name is meant
    // hardly matters: all of them count.
    void noteQuoted()
    {
        // A quote may name an id, while texts are known by names, so the name behind a quoted id
        // is added before the texts are compared.
        for (const auto& [id, name] : names_)
            if (quoted_.contains(id))
                quoted_.insert(name);
        std::set<std::string> ofFields;
        // Backwards, because the data come first: once the loop reaches them, ofFields has the
        // names of the form. If "price" is quoted and "order[0].price[0]" exists, that one is
        // marked and the "price" of the data is not.
        for (std::size_t i = texts_.size(); i-- > 0;) {
            const std::string name = lastNameIn(texts_[i].name);
            const bool isOfData = i < dataTexts_;
            texts_[i].isQuoted = quoted_.contains(name) && !(isOfData && ofFields.contains(name));
            if (!isOfData)
                ofFields.insert(name);
        }
        std::erase_if(texts_, [this, i = std::size_t{}](const FormText& text) mutable {
            return i++ < dataTexts_ && !text.isQuoted;
        });
    }

    // "order[0].price[1]" gives "price", and "#total" gives "total". A path with neither sign
    // comes back whole, as npos + 1 is 0.
    static std::string lastNameIn(std::string_view path)
    {
        if (path.ends_with(']'))
            path = path.substr(0, path.rfind('['));
        return std::string{path.substr(path.find_last_of(".#") + 1)};
    }

    // The tags that get a number and a step in the path, and whose x and y shift what stands in
    // them.
    static bool isObject(std::string_view tag)
    {
        constexpr std::string_view objects[] = {
            "subform", "subformSet", "area", "exclGroup", "pageSet", "pageArea", "field", "draw"};
        return std::ranges::count(objects, tag) > 0;
    }

    // The largest index there is, so no text can have it.
    static constexpr std::size_t none = static_cast<std::size_t>(-1);
    std::vector<Element> open_;
    std::vector<FormText> texts_;
    std::size_t dataTexts_ = 0; // which come first
    bool hasQuotes_ = false;
    std::set<std::string> quoted_;
    std::map<std::string, std::string> names_; // by their ids
};

}

// Empty for each failure, so callers can't tell a form without a report from a document that is no
// XFA form.
static std::string readReport(PDDoc document, std::int32_t kind)
{
    void* report = nullptr;
    std::int32_t length = 0;
    if (!XFA || !XFA.isXFADocument(document)
        || !XFA.getDocModAnalysis(document, kind, &report, &length) || !report)
        return {};
    // The report is ours to free. The returned string has its copy before held lets go.
    const std::unique_ptr<void, decltype(&support::freeMemory)> held{report, support::freeMemory};
    return {static_cast<const char*>(report), static_cast<std::size_t>(length)};
}

std::vector<FormText> readFormTexts(PDDoc document)
{
    constexpr std::int32_t withDataAndEqualRows = 4;
    const std::string xml = readReport(document, withDataAndEqualRows);
    return xml.empty() ? std::vector<FormText>{} : FormTextReader{}.read(xml);
}

std::vector<FieldPlace> readFieldPlaces(PDDoc document)
{
    constexpr std::int32_t placesOfFields = 5;
    std::vector<FieldPlace> places;
    std::istringstream lines{readReport(document, placesOfFields)};
    FieldPlace place;
    // Refers into place, so reading the four sides fills the place that is then copied into the
    // list.
    content::Box& box = place.box;
    // Each line has the page, the four sides, the path and then what was typed, which may hold
    // blanks and so is read up to the line's end. ignore skips the one character before it. The
    // first line that doesn't fit ends the list, and nothing half read is added.
    while (lines >> place.page >> box.left >> box.bottom >> box.right >> box.top
        && lines >> place.path && std::getline(lines.ignore(), place.typed))
        places.push_back(place);
    return places;
}

}
