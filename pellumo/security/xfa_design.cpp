/*
 * Gathers the XML of an XFA form from a PDF's catalog and reduces it to texts that can be compared
 * between revisions. XMLReader drives expat and passes tags and text to its subclasses, which keep
 * a stack of open elements. DesignReader gives each element a path and a kind, mostly inherited
 * from its parent, and these decide which text it is added to. TakenDataReader then goes through
 * the same XML again for data that the design refers to, which needs the first pass finished.
 */
#include "pellumo/security/xfa_design.h"

#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/objects.h"
#include "pellumo/model/reading.h"
#include "pellumo/support/byte_stream.h"
#include "pellumo/support/support.h"

#include <algorithm>
#include <cstdint>
#include <expat.h>
#include <map>
#include <memory>
#include <string_view>

namespace pellumo::security {

using namespace model;

namespace {

class XMLReader {
public:
    void read(std::string_view xml)
    {
        // Expat puts the space between namespace and local name, which localName relies on. It
        // then does not report declarations such as xmlns as attributes, so they leave no trace.
        const std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> parser{
            XML_ParserCreateNS(nullptr, ' '), XML_ParserFree};
        XML_SetUserData(parser.get(), this);
        XML_SetElementHandler(
            parser.get(),
            [](void* self, const char* tag, const char** attributes) {
                // Sorted, so that the order in which a program writes attributes makes no
                // difference.
                Attributes sorted;
                for (; *attributes; attributes += 2)
                    sorted.emplace(localName(attributes[0]), attributes[1]);
                auto& reader = *static_cast<XMLReader*>(self);
                // Text before a child belongs to the parent, which must still be on top of the
                // stack.
                reader.takeText();
                reader.start(localName(tag), sorted);
                // Each path is as long as its element is deep.
                if (++reader.depth_ == deepest)
                    XML_StopParser(reader.parser_, false);
            },
            [](void* self, const char*) {
                auto& reader = *static_cast<XMLReader*>(self);
                reader.takeText();
                reader.end();
                --reader.depth_;
            });
        XML_SetCharacterDataHandler(parser.get(), [](void* self, const char* text, int size) {
            static_cast<XMLReader*>(self)->text_.append(text, static_cast<std::size_t>(size));
        });
        parser_ = parser.get();
        // What was read before a syntax error or a stop stays with the reader.
        XML_Parse(parser.get(), xml.data(), static_cast<int>(xml.size()), true);
    }

protected:
    using Attributes = std::map<std::string_view, std::string_view>;

    virtual ~XMLReader() = default;
    virtual void start(std::string_view tag, const Attributes& attributes) = 0;
    virtual void add(std::string_view text) = 0; // to the element that is open
    virtual void end() = 0;

private:
    // Whoever writes a form anew may choose its prefixes.
    static std::string_view localName(std::string_view name)
    {
        // "xdp xdp" gives "xdp". Without a namespace there is no space, and npos + 1 wraps to 0,
        // which keeps the whole name.
        return name.substr(name.rfind(' ') + 1);
    }

    void takeText()
    {
        if (const std::string text = withoutLayout(std::exchange(text_, {})); !text.empty())
            add(text);
    }

    static constexpr int deepest = 2000; // no form opens that goes on

    XML_Parser parser_ = nullptr;
    int depth_ = 0;
    std::string text_;
};

bool endsWithSteps(std::string_view path, std::string_view steps)
{
    // Whole steps must match: "f.land" ends with the step "land", "f.island" does not. Equal sizes
    // are tested first, as no character then stands before the steps.
    return path.ends_with(steps)
        && (path.size() == steps.size() || path[path.size() - steps.size() - 1] == '.');
}

// "lands.land" of "$record.lands.land[*]".
std::string stepsOf(std::string_view reference)
{
    // Drops a first step such as $record. Without a dot, min caps npos at the last character, so
    // "$record" alone leaves nothing.
    if (reference.starts_with('$'))
        reference.remove_prefix(std::min(reference.find('.'), reference.size() - 1) + 1);
    std::string steps;
    bool isInBrackets = false;
    // The flag rises before a character is tested and falls after it, so both brackets are skipped
    // too: "a[0].b" gives "a.b".
    for (const char each : reference) {
        isInBrackets |= each == '[';
        if (!isInBrackets)
            steps += each;
        isInBrackets &= each != ']';
    }
    return steps;
}

class DesignReader : public XMLReader {
public:
    explicit DesignReader(XFADesign& design)
        : design_{design}
    {
    }

    void readForm(const std::string& xml)
    {
        read(xml);
        // Waits until all is read, since the form packet may come before the template that names
        // the ambient parts.
        std::erase_if(design_.kept, [&](const XFADesign::Kept& kept) {
            return !kept.isList && ambient_.contains(kept.path);
        });
        addTakenData(xml);
    }

private:
    void addTakenData(std::string_view xml);

    // Decides which text an element goes to. Below the packets, a kind other than look and kept
    // holds for everything inside the element.
    enum class Kind : std::uint8_t {
        answers, // and other packets that people write
        look,
        choices,
        calculation,
        otherActions,
        kept,
        keptList,
        keptFormat,
        locales,
        settings,
    };
    struct Element {
        std::string path;
        Kind kind = Kind::answers;
    };

    static Kind kindOfPacket(std::string_view tag)
    {
        // A packet that is not listed counts as settings, so one of an unknown sort shows as a
        // change.
        constexpr std::string_view ofAnswers[]
            = {"datasets", "xfdf", "xmpmeta", "pdf", "Signature", "signature", "EncryptedData"};
        return tag == "template"                     ? Kind::look
            : tag == "form"                          ? Kind::kept
            : tag == "localeSet"                     ? Kind::locales
            : std::ranges::count(ofAnswers, tag) > 0 ? Kind::answers
                                                     : Kind::settings;
    }

    void start(std::string_view tag, const Attributes& attributes) override
    {
        // The root gets Kind::answers and so leaves no text. With the root alone open, this
        // element is a packet.
        Element element = open_.empty() ? Element{} : open_.back();
        if (open_.size() == 1)
            element.kind = kindOfPacket(tag);
        else if (element.kind == Kind::look || element.kind == Kind::kept)
            enter(element, tag, attributes);
        open_.push_back(std::move(element));
        add(tag);
        for (const auto& [key, value] : attributes)
            add(std::string{key} + '=' + std::string{value});
    }

    void enter(Element& element, std::string_view tag, const Attributes& attributes)
    {
        const auto attribute = [&](std::string_view key) {
            const auto found = attributes.find(key);
            return found == attributes.end() ? std::string{} : std::string{found->second};
        };
        // An element without a name, such as a field's calculate, keeps that field's path and so
        // adds to its part.
        if (const std::string name = attribute("name"); !name.empty())
            element.path += (element.path.empty() ? "" : ".") + name;
        if (element.kind == Kind::kept) {
            if (tag == "items")
                element.kind = Kind::keptList;
            else if (tag == "format")
                element.kind = Kind::keptFormat;
            if (const std::string locale = attribute("locale"); !locale.empty())
                design_.kept.insert({element.path, locale, false});
            return;
        }
        if (attribute("locale") == "ambient")
            ambient_.insert(element.path);
        if (tag == "imageEdit")
            design_.imageFields.insert(element.path);
        if (tag == "calculate")
            element.kind = Kind::calculation;
        else if (tag == "event" || tag == "validate" || tag == "variables")
            element.kind = Kind::otherActions;
        else if (tag == "items" || tag == "bindItems")
            element.kind = Kind::choices;
        // The kind must be settled by now, since taken_ copies the element: values for bindItems
        // go to the choices, those for setProperty to the look.
        if (const std::string steps = stepsOf(attribute("ref")); tag == "bind")
            filledIn_.push_back(steps);
        else if (!steps.empty() && (tag == "bindItems" || tag == "setProperty"))
            taken_.emplace_back(element, steps);
    }

    void add(std::string_view text) override
    {
        if (std::string* const all = textOf(open_.back()))
            all->append(text).append(1, '\n');
    }

    void end() override
    {
        // Marks the end, so that a child and a following sibling give different texts.
        add("/");
        const Element ended = std::move(open_.back());
        open_.pop_back();
        // Holds for the outermost element of a kept list or format, as those inside have a parent
        // of their own kind. Emptying keptText_ lets the next one start afresh.
        if (ended.kind != Kind::kept && !open_.empty() && open_.back().kind == Kind::kept)
            design_.kept.insert(
                {ended.path, std::exchange(keptText_, {}), ended.kind == Kind::keptList});
    }

    std::string* textOf(const Element& element) // null for what is no design
    {
        switch (element.kind) {
        case Kind::answers:
        case Kind::kept:
            return nullptr;
        case Kind::keptList:
        case Kind::keptFormat:
            return &keptText_;
        case Kind::locales:
            return &design_.locales;
        case Kind::settings:
            return &design_.settings;
        default:
            break;
        }
        // Elements with the same path share one part. An index is kept and not a pointer, since
        // the vector moves its parts as it grows; for the same reason the returned string must be
        // used before the next call.
        const auto [place, isNew] = places_.try_emplace(element.path, design_.parts.size());
        if (isNew)
            design_.parts.emplace_back(element.path, XFADesign::Part{});
        XFADesign::Part& part = design_.parts[place->second].second;
        return element.kind == Kind::look       ? &part.look
            : element.kind == Kind::choices     ? &part.choices
            : element.kind == Kind::calculation ? &part.actions.calculation
                                                : &part.actions.others;
    }

    XFADesign& design_;
    std::vector<Element> open_;
    std::string keptText_;
    std::map<std::string, std::size_t> places_; // in the parts
    std::vector<std::pair<Element, std::string>> taken_; // beside their values, from these data
    std::vector<std::string> filledIn_; // data that fields name as their own
    std::set<std::string> ambient_; // parts in the language of whoever fills them in
};

// The lists and texts that a form takes from its data.
class TakenDataReader : public XMLReader {
public:
    std::map<std::string, std::string> texts; // by the steps that lead there

private:
    struct Element {
        std::string path;
        std::string* text = nullptr;
    };

    void start(std::string_view tag, const Attributes& attributes) override
    {
        Element element = open_.empty() ? Element{} : open_.back();
        element.path.append(1, '.').append(tag);
        // Everything below a match inherits its text, so a whole group flows into one. Paths begin
        // with a dot here: ".xdp.datasets.data.f.lands.land" ends with the steps "lands.land".
        for (auto& [steps, text] : texts)
            if (!element.text && endsWithSteps(element.path, steps))
                element.text = &text;
        open_.push_back(std::move(element));
        for (const auto& [key, value] : attributes)
            add(value);
    }

    void add(std::string_view text) override
    {
        if (open_.back().text && open_.size() > ofData && open_[1].path == ".xdp.datasets")
            open_.back().text->append(text).append(1, '\n');
    }

    void end() override { open_.pop_back(); }

    static constexpr std::size_t ofData = 3; // they stand in xdp/datasets/data
    std::vector<Element> open_;
};

// Other data than people fill in are the author's, unless a script or a server writes them.
void DesignReader::addTakenData(std::string_view xml)
{
    // One mention among the events, validations or variables of any part leaves out the values for
    // the whole form.
    const auto writesData = [](const auto& part) {
        return std::ranges::any_of(
            std::initializer_list<const char*>{"datasets", "$data", "$record"},
            [&](const char* word) {
                return part.second.actions.others.find(word) != std::string::npos;
            });
    };
    if (taken_.empty() || design_.settings.find("wsdl") != std::string::npos
        || std::ranges::any_of(design_.parts, writesData))
        return;
    TakenDataReader data;
    for (const auto& taken : taken_) {
        // Steps that lead to a part or to a field's own data get no entry, and the reader matches
        // entries alone. With the parts "f" and "f.land", "lands.land" gets one and "f.land" does
        // not.
        const auto& steps = taken.second;
        if (std::ranges::none_of(
                design_.parts, [&](const auto& part) { return endsWithSteps(part.first, steps); })
            && std::ranges::none_of(
                filledIn_, [&](const std::string& own) { return endsWithSteps(own, steps); }))
            data.texts[steps];
    }
    data.read(xml);
    // Steps left out above get an empty entry here and add nothing. For "lands.land" the land's
    // name, such as "Mali", follows the text of its bindItems.
    for (const auto& [element, steps] : taken_)
        *textOf(element) += data.texts[steps];
}

}

std::string xfaFormOf(CosObj catalog)
{
    const CosObj packets = entryOf(entryOf(catalog, internAtom("AcroForm")), internAtom("XFA"));
    std::string xml;
    const auto add = [&](CosObj packet) {
        const ByteStream data = isKind(packet, CosKind::stream)
            ? cos::openStreamData(packet, CosData::decoded)
            : nullptr;
        if (!data)
            return;
        xml += readToEnd(data);
        support::closeStream(data);
    };
    // An XFA entry is one stream, or an array in which names and streams alternate. This call
    // takes the lone stream and the loop takes the others; names are no streams and are passed
    // over. The packets are pieces of one XML document, so their order matters.
    add(packets);
    for (std::int32_t i = 0; i < lengthOf(packets); ++i)
        add(itemOf(packets, i));
    return xml;
}

std::string runningXFAFormOf(CosObj catalog)
{
    std::string form;
    // Assigned after the last packet has been read, so an error leaves the form empty and not cut
    // short.
    catchError([&] { form = xfaFormOf(catalog); });
    return form;
}

XFADesign::XFADesign(const std::string& form)
{
    DesignReader{*this}.readForm(form);
}

}
