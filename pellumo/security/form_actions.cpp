#include "pellumo/security/form_actions.h"

#include "pellumo/core/atoms.h"
#include "pellumo/cos/objects.h"
#include "pellumo/cos/stream_data.h"
#include "pellumo/model/object_text.h"
#include "pellumo/model/reading.h"
#include "pellumo/support/byte_stream.h"
#include "pellumo/support/support.h"

#include <algorithm>
#include <cstdint>
#include <expat.h>
#include <iterator>
#include <map>
#include <memory>
#include <string_view>
#include <unordered_set>

namespace pellumo::security {

using namespace model;

namespace {

// Programs have their own line ends and indentation. A line end itself may count, as behind a
// comment, and so may a blank.
std::string withoutLayout(std::string_view script)
{
    std::string text;
    char gap = 0;
    for (const char each : script)
        if (each == '\n' || each == '\r') {
            gap = '\n';
        } else if (each == ' ' || each == '\t') {
            gap = gap ? gap : ' ';
        } else {
            if (gap && !text.empty())
                text += gap;
            gap = 0;
            text += each;
        }
    return text;
}

// Pages and fields, to which actions lead, change by themselves.
bool isPlace(CosObj object)
{
    return isDictionary(object)
        && std::ranges::any_of(
            std::initializer_list<Atom>{"Parent"_atom, "Kids"_atom, "P"_atom, "FT"_atom},
            [&](Atom key) { return cos::dictHasKey(object, key); });
}

class ActionWriter {
public:
    std::string text;

    void add(CosObj object)
    {
        constexpr int deepest = 60;
        if (isNumber(object)) {
            text += std::to_string(cos::getFixed(object));
        } else if (isKind(object, CosKind::boolean)) {
            text += cos::getBoolean(object) ? "true" : "false";
        } else if (isKind(object, CosKind::name) || isKind(object, CosKind::string)) {
            text += withoutLayout(toText(object));
        } else if (isKind(object, CosKind::stream) || isPlace(object) || depth_ == deepest
            || (cos::isIndirect(object) && !seen_.insert(object).second)) {
            text += std::to_string(cos::getObjectNumber(object)) + " R";
        } else {
            ++depth_;
            for (std::int32_t i = 0; i < lengthOf(object); ++i)
                add(itemOf(object, i));
            std::map<Atom, CosObj> entries; // whoever writes them has an order of his own
            visitEntries(object, [&](Atom key, CosObj value) { entries.emplace(key, value); });
            entries.erase("Type"_atom);
            for (const auto& [key, value] : entries) {
                text += '/' + std::string{atomName(key)} + ' ';
                if (key == internAtom("JS")) // a long one may be a stream
                    text += withoutLayout(toText(value));
                else
                    add(value);
            }
            --depth_;
        }
        text += '\n';
    }

private:
    std::unordered_set<CosObj> seen_;
    int depth_ = 0;
};

std::string packetText(CosObj stream)
{
    std::string data;
    if (const ByteStream decoded = cos::openStreamData(stream, CosData::decoded)) {
        data = readToEnd(decoded);
        support::closeStream(decoded);
    }
    return data;
}

class DesignReader {
public:
    XFAActions read(std::string_view xml)
    {
        const std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> parser{
            XML_ParserCreate(nullptr), XML_ParserFree};
        XML_SetUserData(parser.get(), this);
        XML_SetElementHandler(
            parser.get(),
            [](void* self, const char* tag, const char** attributes) {
                static_cast<DesignReader*>(self)->start(tag, attributes);
            },
            [](void* self, const char*) { static_cast<DesignReader*>(self)->end(); });
        XML_SetCharacterDataHandler(parser.get(), [](void* self, const char* text, int size) {
            static_cast<DesignReader*>(self)->script_.append(text, static_cast<std::size_t>(size));
        });
        XML_Parse(parser.get(), xml.data(), static_cast<int>(xml.size()), true);
        return std::move(all_);
    }

private:
    enum class Part : std::uint8_t { design, calculation, others };
    struct Element {
        std::string path;
        Part part = Part::design;
    };

    void start(std::string_view tag, const char** attributes)
    {
        take();
        Element element = open_.empty() ? Element{} : open_.back();
        if (tag == "calculate")
            element.part = Part::calculation;
        else if (tag == "event" || tag == "validate" || tag == "variables")
            element.part = Part::others;
        std::map<std::string_view, std::string_view> sorted;
        for (; *attributes; attributes += 2)
            sorted.emplace(attributes[0], attributes[1]);
        if (element.part == Part::design && sorted.contains("name"))
            element.path += (element.path.empty() ? "" : ".") + std::string{sorted["name"]};
        open_.push_back(std::move(element));
        if (open_.back().part == Part::design)
            return;
        add(tag);
        for (const auto& [key, value] : sorted)
            add(std::string{key} + '=' + std::string{value});
    }

    void end()
    {
        take();
        open_.pop_back();
    }

    void take()
    {
        if (const std::string script = withoutLayout(script_);
            !script.empty() && !open_.empty() && open_.back().part != Part::design)
            add(script);
        script_.clear();
    }

    void add(std::string_view text)
    {
        const auto& [path, part] = open_.back();
        const auto [place, isNew] = places_.try_emplace(path, all_.size());
        if (isNew)
            all_.emplace_back(path, FormActions{});
        FormActions& actions = all_[place->second].second;
        (part == Part::calculation ? actions.calculation : actions.others)
            .append(text)
            .append(1, '\n');
    }

    std::vector<Element> open_;
    std::string script_;
    XFAActions all_;
    std::map<std::string, std::size_t> places_; // in these
};

}

void FormActions::add(const FormActions& more)
{
    calculation += more.calculation;
    others += more.others;
}

std::string describeAction(CosObj action)
{
    if (isNull(action))
        return "";
    ActionWriter writer;
    writer.add(action);
    return std::move(writer.text);
}

FormActions actionsOf(CosObj object)
{
    FormActions actions;
    std::map<Atom, CosObj> triggered;
    visitEntries(entryOf(object, "AA"_atom),
        [&](Atom trigger, CosObj action) { triggered.emplace(trigger, action); });
    for (const auto& [trigger, action] : triggered)
        if (trigger == "C"_atom)
            actions.calculation = describeAction(action);
        else
            actions.others += std::string{atomName(trigger)} + ' ' + describeAction(action);
    actions.others += describeAction(entryOf(object, "A"_atom));
    return actions;
}

std::vector<std::string> xfaDesignsOf(CosObj catalog)
{
    const CosObj packets = entryOf(entryOf(catalog, internAtom("AcroForm")), internAtom("XFA"));
    std::vector<std::string> designs;
    const auto add = [&](CosObj packet) {
        if (isKind(packet, CosKind::stream))
            designs.push_back(packetText(packet));
    };
    add(packets);
    for (std::int32_t i = 0; i + 1 < lengthOf(packets); i += 2)
        if (toText(itemOf(packets, i)) == "template")
            add(itemOf(packets, i + 1));
    return designs;
}

XFAActions xfaActionsOf(CosObj catalog)
{
    XFAActions all;
    for (const std::string& design : xfaDesignsOf(catalog))
        std::ranges::move(DesignReader{}.read(design), std::back_inserter(all));
    return all;
}

}
