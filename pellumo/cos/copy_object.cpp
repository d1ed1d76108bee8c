/*
 * Copies an object with all its direct parts into a document, the same one or another. Direct
 * parts are copied by recursion, while each referenced object gets an empty numbered copy at once
 * and its content later, from a waiting list. A map from originals to copies makes an object that
 * is referred to twice arrive once. Without copyReferenced, references stay as they are within one
 * document and become null across two.
 */
#include "pellumo/core/errors.h"
#include "pellumo/cos/document.h"
#include "pellumo/cos/objects.h"
#include "pellumo/cos/stream_data.h"

#include <unordered_map>
#include <utility>
#include <vector>

namespace pellumo::cos {
namespace {

class ObjectCopier {
public:
    ObjectCopier(CosDocRecord& source, CosDocRecord& target, bool copyReferenced)
        : source_{source}
        , target_{target}
        , copyReferenced_{copyReferenced}
    {
    }

    CosObj copy(CosObj object)
    {
        const CosObj result = object->number ? beginIndirect(object) : makeCopy(object);
        // Chains of references can be as long as the document, so they wait here, not on the stack.
        while (!waiting_.empty()) {
            // Taken by value and popped first, because fill may add to the list and move its
            // elements.
            const auto [from, to] = waiting_.back();
            waiting_.pop_back();
            fill(from, to);
        }
        return result;
    }

private:
    // The copy is known before it has content, so that a cycle finds its way back.
    CosObj beginIndirect(CosObj object)
    {
        // If A refers to B and B back to A, the second visit to A finds its copy here and only
        // needs its number.
        const auto [found, isNew] = copies_.try_emplace(object);
        if (isNew) {
            found->second = target_.makeNode(Value{}, target_.revision);
            target_.makeIndirect(found->second);
            waiting_.emplace_back(object, found->second);
        }
        return found->second;
    }

    CosObj makeCopy(CosObj object)
    {
        const CosObj result = target_.makeNode(Value{}, target_.revision);
        fill(object, result);
        return result;
    }

    void fill(CosObj from, CosObj to)
    {
        to->isHex = from->isHex;
        if (const auto stream = streamOf(from)) {
            auto copy = std::make_unique<Stream>();
            copy->bytes = sharedBytes(from); // making it may change the dictionary
            copy->dictionary = copied(stream->dictionary);
            to->content = std::move(copy);
        } else if (const auto dictionary = dictionaryOf(from)) {
            to->content = copied(*dictionary);
        } else if (const auto array = arrayOf(from)) {
            Array copy;
            copy.reserve(array->size());
            for (const Value item : *array)
                copy.push_back(copied(item));
            to->content = std::move(copy);
        } else if (const auto string = std::get_if<std::string>(&from->content)) {
            to->content = *string;
        } else if (const auto real = std::get_if<double>(&from->content)) {
            to->content = *real;
        } else if (const auto wide = std::get_if<std::int64_t>(&from->content)) {
            to->content = *wide;
        } else {
            to->content = copied(std::get<Value>(from->content));
        }
    }

    Dictionary copied(const Dictionary& from)
    {
        Dictionary result;
        // An entry whose copy is null is left out, as when its reference can't be followed. Arrays
        // keep such nulls, since their later items would otherwise move up.
        for (std::size_t i = 0; i < from.keys.size(); ++i)
            if (const Value value = copied(from.values[i]); !value.isNull())
                result.put(from.keys[i], value);
        return result;
    }

    Value copied(Value value)
    {
        if (value.isReference() && !copyReferenced_)
            return &source_ == &target_ ? value : Value{};
        const bool isReference = value.isReference();
        value = source_.resolve(value);
        // Values without a node hold their content themselves and only need the serial of the new
        // document.
        if (!value.node())
            return value.in(target_.serial);
        // The generation is 0 because makeIndirect gives each new number that generation.
        if (isReference)
            return Value::reference(beginIndirect(value.node())->number, 0);
        const CosObj part = makeCopy(value.node());
        // The container that is being filled is the one holder of this part.
        part->holders = 1;
        return Value{part};
    }

    CosDocRecord& source_;
    CosDocRecord& target_;
    bool copyReferenced_;
    std::unordered_map<CosObj, CosObj> copies_;
    std::vector<std::pair<CosObj, CosObj>> waiting_;
};

}

CosObj copyObject(CosObj object, CosDoc target, bool copyReferenced)
{
    if (!target)
        raiseError(errBadParameter);
    target->isDirty = true;
    const Value value{object};
    if (getObjectType(object) == CosKind::null)
        return getNullObject();
    // A value that lives in the handle itself has no record to copy, and no source document to ask
    // for.
    if (!value.node())
        return value.in(target->serial).handle();
    const CosObj copy
        = ObjectCopier{*value.node()->document, *target, copyReferenced}.copy(value.node());
    // Nothing holds a direct result yet; whoever puts it into a container has to count itself.
    if (!copy->number)
        copy->holders = 0;
    return copy;
}

}
