/*
 * Holds the objects of a document and reads them from its file when they are first resolved. A
 * reference leads through the number to an entry in `objects`, and from there to a node, which
 * file->read supplies if it isn't there yet. Nodes that are given back rest in a queue before they
 * are used again, and their numbers become free only when dropUnnamed finds no reference to them.
 * The counts of holders decide which direct parts go along with an object, so changes to
 * containers have to keep them right.
 */
#include "pellumo/cos/document.h"

#include "pellumo/core/errors.h"
#include "pellumo/cos/files.h"
#include "pellumo/cos/limits.h"
#include "pellumo/cos/pdf_file.h"

#include <algorithm>
#include <functional>
#include <unordered_map>

using namespace pellumo;
using namespace pellumo::cos;

namespace {

std::unordered_map<std::uint32_t, CosDoc>& openDocuments()
{
    static std::unordered_map<std::uint32_t, CosDoc> documents;
    return documents;
}

std::uint32_t nextSerial()
{
    static std::uint32_t serial = 0;
    // Serials are never used twice, so that of a closed document finds nothing instead of a later
    // document.
    if (serial == Value::maxSerial)
        raiseError(errOutOfMemory, "too many documents were opened");
    return ++serial;
}

std::uint32_t nextNodeId()
{
    static std::uint32_t id = 0;
    return ++id;
}

template <class Visit> void visitValues(CosObj node, Visit visit)
{
    if (const Array* array = arrayOf(node))
        std::ranges::for_each(*array, visit);
    else if (const Dictionary* dictionary = dictionaryOf(node))
        std::ranges::for_each(dictionary->values, visit);
}

// The object itself, and the direct ones that nothing but it holds.
template <class Visit> void visitOwnNodes(CosObj object, Visit visit)
{
    // A list instead of recursion, so deep nesting doesn't use up the stack. Parts with several or
    // uncounted holders are left out, because something else may need them.
    std::vector<CosObj> waiting{object};
    while (!waiting.empty()) {
        const CosObj next = waiting.back();
        waiting.pop_back();
        visit(next);
        visitValues(next, [&](Value value) {
            if (const CosObj part = value.node(); part && part->holders == 1)
                waiting.push_back(part);
        });
    }
}

}

CosDocRecord::CosDocRecord()
    : serial{nextSerial()}
    , objects(1)
    , trailer{makeNode(Dictionary{}, 0)}
{
    openDocuments().emplace(serial, this);
}

CosDocRecord::~CosDocRecord()
{
    openDocuments().erase(serial);
}

CosObj CosDocRecord::makeNode(Content content, std::uint32_t atRevision)
{
    constexpr std::size_t mostFormerNodes = 10'000;
    // The oldest node is taken, and only when at least 10,000 others were given back after it.
    // Until then, a pointer that somebody has kept still meets an empty node and not a strange
    // object.
    if (formerNodes.size() > mostFormerNodes) {
        const CosObj node = formerNodes.front();
        formerNodes.pop_front();
        // These notes go by the address of the node and would otherwise pass to the new object.
        keysLeftOut.erase(node);
        *node = {.document = this,
            .number = 0,
            .id = nextNodeId(),
            .revision = atRevision,
            .content = std::move(content)};
        return node;
    }
    // The address is handed out, so `nodes` must never move its elements.
    return &nodes.emplace_back(CosObjRecord{.document = this,
        .number = 0,
        .id = nextNodeId(),
        .revision = atRevision,
        .content = std::move(content)});
}

std::uint32_t CosDocRecord::takeFreeNumber()
{
    if (file)
        file->findFreeNumbers(*this);
    dropUnnamed();
    if (reusableNumbers.empty()) {
        objects.emplace_back();
        return static_cast<std::uint32_t>(objects.size() - 1);
    }
    const std::uint32_t number = reusableNumbers.top();
    reusableNumbers.pop();
    return number;
}

// What was released goes unless something else refers to it, be it an object of the document or
// what is kept to undo an edit. That takes a look at every node, so it waits until there is new
// enough to be worth it.
void CosDocRecord::dropUnnamed()
{
    const auto candidates = [&] { return droppedNumbers.size() + releasedIndirect.size(); };
    if (enumerations > 0
        || candidates() < droppedNumbersInUse + std::max<std::size_t>(100, nodes.size() / 100))
        return;
    const bool keepsFile = isSigned(*this); // the numbers of a signed file keep what they mean
    std::erase_if(releasedIndirect, [&](const auto& entry) {
        const auto [node, id] = entry;
        // The entry is void if the node has been reused under another id, has lost its number or
        // is listed twice, which shows in its being loose already.
        if (node->id != id || !node->number || node->isLoose
            || (keepsFile && objects[node->number].isSaved))
            return true;
        visitOwnNodes(node, [](CosObj part) { part->isLoose = true; });
        return false;
    });
    std::vector<bool> isNamed(objects.size());
    std::vector<CosObj> staying;
    const auto take = [&](Value value) {
        // Each number is taken once, which also ends circles. The generation isn't compared, so a
        // reference with an outdated one still keeps the number.
        if (!value.isReference() || value.referredNumber() >= isNamed.size()
            || isNamed[value.referredNumber()])
            return;
        isNamed[value.referredNumber()] = true;
        if (const CosObj node = objects[value.referredNumber()].node; node && node->isLoose)
            staying.push_back(node);
    };
    // Starts from what is certain to stay. Loose objects that only refer to each other are not
    // reached from here and go together.
    for (CosObjRecord& node : nodes)
        if (!node.isLoose)
            visitValues(&node, take);
    while (!staying.empty()) {
        const CosObj node = staying.back();
        staying.pop_back();
        // What a staying object refers to stays as well, so `take` may add to the list while it is
        // worked off.
        visitOwnNodes(node, [&](CosObj part) {
            part->isLoose = false;
            visitValues(part, take);
        });
    }
    std::erase_if(releasedIndirect, [&](const auto& entry) {
        const CosObj node = entry.first;
        if (!node->isLoose)
            return false;
        // The number is noted and its entry emptied before it is cleared in the node, which is the
        // only place that tells it.
        droppedNumbers.push_back(node->number);
        objects[node->number].node = nullptr;
        objects[node->number].state = IndirectObject::State::destroyed;
        node->number = 0;
        giveBackWithParts(node);
        return true;
    });
    if (keepsFile) {
        droppedNumbers.clear();
    } else {
        std::erase_if(droppedNumbers, [&](std::uint32_t number) {
            // Numbers that are still named or saved remain candidates. They are counted below, so
            // that they alone don't set off the next search.
            if (isNamed[number] || objects[number].isSaved)
                return false;
            objects[number] = {};
            reusableNumbers.push(number);
            return true;
        });
    }
    droppedNumbersInUse = candidates();
}

bool CosDocRecord::isOfOpenedFile(std::uint32_t number) const
{
    // makeIndirect only gives generation 0, so any other one came with the file. The number has to
    // be within `objects`.
    return objects[number].generation != 0 || (file && file->hasObject(number));
}

void CosDocRecord::makeIndirect(CosObj node)
{
    node->number = takeFreeNumber();
    // Marked as read, because there is nothing in the file to fetch for it.
    objects[node->number] = {node, 0, IndirectObject::State::read, false};
}

Value CosDocRecord::resolve(Value value)
{
    if (value.isReference()) {
        const std::uint32_t number = value.referredNumber();
        // A reference with the wrong generation means an object that is gone, and reads as null
        // like a number out of range.
        if (number >= objects.size() || objects[number].generation != value.referredGeneration())
            return {};
        value = objects[number].node ? Value{objects[number].node} : read(number);
    }
    const CosObj node = value.node();
    if (node && node->content.index() == 0 && std::get<Value>(node->content).isNull())
        return {};
    return value;
}

Value CosDocRecord::read(std::uint32_t number)
{
    static int depth = 0;
    // An object whose reading asks for the object itself reads null meanwhile.
    if (objects[number].state != IndirectObject::State::unread || depth == maxReadingDepth)
        return {};
    struct Reading {
        // Looked up anew each time, since reading may enlarge `objects` and a kept reference would
        // then dangle.
        IndirectObject& object() { return document.objects[number]; }
        ~Reading()
        {
            --depth;
            // Still "reading" here means that an exception cut the work short. The object can then
            // be tried again.
            if (object().state == IndirectObject::State::reading)
                object().state = IndirectObject::State::unread;
        }
        CosDocRecord& document;
        std::uint32_t number;
    } reading{*this, number};
    ++depth;
    reading.object().state = IndirectObject::State::reading;

    const Value value = file->read(*this, number);
    if (value.isNull() || value.isReference()) {
        reading.object().state = IndirectObject::State::missing;
        return {};
    }
    // Even a plain integer gets a node, because an object with a number needs a record to carry
    // it.
    const CosObj node = value.node() ? value.node() : makeNode(value, 0);
    node->number = number;
    reading.object().node = node;
    reading.object().state = IndirectObject::State::read;
    return Value{node};
}

namespace pellumo::cos {

Value Dictionary::find(Atom key) const
{
    const auto found = std::find(keys.begin(), keys.end(), key);
    return found == keys.end() ? Value{} : values[found - keys.begin()];
}

void Dictionary::put(Atom key, Value value)
{
    // Keys and values are parallel arrays, so both must change together. An existing key keeps its
    // place. The holders aren't counted here; that is up to the caller.
    const auto found = std::find(keys.begin(), keys.end(), key);
    if (found != keys.end()) {
        values[found - keys.begin()] = value;
        return;
    }
    keys.push_back(key);
    values.push_back(value);
}

void Dictionary::remove(Atom key)
{
    const auto found = std::find(keys.begin(), keys.end(), key);
    if (found == keys.end())
        return;
    // The value goes first, because erasing the key makes `found` invalid.
    values.erase(values.begin() + (found - keys.begin()));
    keys.erase(found);
}

CosDoc findDocument(std::uint32_t serial)
{
    const auto found = openDocuments().find(serial);
    return found == openDocuments().end() ? nullptr : found->second;
}

Dictionary* dictionaryOf(CosObj node)
{
    if (const auto stream = streamOf(node))
        return &stream->dictionary;
    return std::get_if<Dictionary>(&node->content);
}

Array* arrayOf(CosObj node)
{
    return std::get_if<Array>(&node->content);
}

void countHolder(Value value)
{
    // Once the count has reached unknownHolders it stays there in both directions, so such a node
    // never drops to 0 and is never given back as a part.
    if (const CosObj node = value.node(); node && node->holders != CosObjRecord::unknownHolders)
        ++node->holders; // until there are too many to be counted
}

void discountHolder(Value value)
{
    if (const CosObj node = value.node(); node && node->holders != CosObjRecord::unknownHolders)
        --node->holders;
}

void giveBackWithParts(CosObj object)
{
    std::vector<CosObj> waiting{object};
    const auto letGo = [&](Value value) {
        discountHolder(value);
        if (const CosObj node = value.node(); node && node->holders == 0)
            waiting.push_back(node);
    };
    while (!waiting.empty()) {
        const CosObj next = waiting.back();
        waiting.pop_back();
        // The parts have to be visited before the content is cleared. A part follows only when its
        // last holder lets go; references have no node and are left alone.
        visitValues(next, letGo);
        next->content = Value{};
        next->document->formerNodes.push_back(next);
    }
}

Stream* streamOf(CosObj node)
{
    const auto stream = std::get_if<std::unique_ptr<Stream>>(&node->content);
    return stream ? stream->get() : nullptr;
}

}
