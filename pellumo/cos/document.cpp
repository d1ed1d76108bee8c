#include "pellumo/cos/document.h"

#include "pellumo/core/errors.h"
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
    if (serial == Value::maxSerial)
        raiseError(errOutOfMemory, "too many documents were opened");
    return ++serial;
}

std::uint32_t nextNodeId()
{
    static std::uint32_t id = 0;
    return ++id;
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
    if (formerNodes.size() > mostFormerNodes) {
        const CosObj node = formerNodes.front();
        formerNodes.pop_front();
        keysLeftOut.erase(node);
        *node = {.document = this,
            .number = 0,
            .id = nextNodeId(),
            .revision = atRevision,
            .content = std::move(content)};
        return node;
    }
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
    if (reusableNumbers.empty())
        reuseDroppedNumbers();
    if (reusableNumbers.empty()) {
        objects.emplace_back();
        return static_cast<std::uint32_t>(objects.size() - 1);
    }
    const std::uint32_t number = reusableNumbers.back();
    reusableNumbers.pop_back();
    return number;
}

// Those that nothing refers to: no object of the document, nor what is kept to undo an edit. That
// takes a look at every node, so it waits until there are new numbers enough to be worth it.
void CosDocRecord::reuseDroppedNumbers()
{
    if (enumerations > 0
        || droppedNumbers.size()
            < droppedNumbersInUse + std::max<std::size_t>(100, nodes.size() / 100))
        return;
    if (isSigned(*this)) // those of a signed file keep what they mean
        return droppedNumbers.clear();
    std::vector<bool> isNamed(objects.size());
    const auto take = [&](Value value) {
        if (value.isReference() && value.referredNumber() < isNamed.size())
            isNamed[value.referredNumber()] = true;
    };
    for (CosObjRecord& node : nodes) {
        if (const Array* array = arrayOf(&node))
            std::ranges::for_each(*array, take);
        else if (const Dictionary* dictionary = dictionaryOf(&node))
            std::ranges::for_each(dictionary->values, take);
    }
    const auto unnamed = std::ranges::partition(
        droppedNumbers, [&](std::uint32_t number) { return isNamed[number]; });
    for (const std::uint32_t number : unnamed)
        objects[number] = {};
    reusableNumbers.assign(unnamed.begin(), unnamed.end());
    std::ranges::sort(reusableNumbers, std::greater{});
    droppedNumbers.erase(unnamed.begin(), unnamed.end());
    droppedNumbersInUse = droppedNumbers.size();
}

void CosDocRecord::makeIndirect(CosObj node)
{
    node->number = takeFreeNumber();
    objects[node->number] = {node, 0, IndirectObject::State::read, false};
}

Value CosDocRecord::resolve(Value value)
{
    if (value.isReference()) {
        const std::uint32_t number = value.referredNumber();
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
        IndirectObject& object() { return document.objects[number]; }
        ~Reading()
        {
            --depth;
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

Stream* streamOf(CosObj node)
{
    const auto stream = std::get_if<std::unique_ptr<Stream>>(&node->content);
    return stream ? stream->get() : nullptr;
}

}
