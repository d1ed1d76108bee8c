#include "pellumo/cos/number_gaps.h"

#include "pellumo/cos/document.h"
#include "pellumo/cos/files.h"
#include "pellumo/cos/pdf_file.h"

#include <algorithm>
#include <unordered_map>

namespace pellumo::cos {
namespace {

using Numbers = std::unordered_map<std::uint32_t, std::uint32_t>; // the new ones by the old

Numbers moveDown(CosDocRecord& document, std::uint32_t first)
{
    Numbers moved;
    const auto end = static_cast<std::uint32_t>(document.objects.size());
    for (std::uint32_t number = first; number < end; ++number) {
        const CosObj node = document.objects[number].node;
        if (!node || document.objects[number].generation != 0)
            continue;
        const std::uint32_t place = document.takeFreeNumber();
        if (place >= first) {
            document.reusableNumbers.push(place);
            break;
        }
        document.objects[place] = document.objects[number];
        document.objects[place].isSaved = false;
        document.objects[number].node = nullptr;
        document.objects[number].state = IndirectObject::State::destroyed;
        if (!document.isOfOpenedFile(number))
            document.droppedNumbers.push_back(number);
        node->number = place;
        node->revision = document.revision;
        moved.emplace(number, place);
    }
    return moved;
}

}

void closeNumberGaps(CosDoc document)
{
    const auto isThere = [](const IndirectObject& object) {
        return object.node || object.state == IndirectObject::State::unread;
    };
    constexpr std::size_t fewNumbers = 1000;
    const std::size_t enough = fewNumbers + 2 * std::ranges::count_if(document->objects, isThere);
    if (document->objects.size() <= enough || isSigned(*document) || !document->keysLeftOut.empty()
        || (document->file
            && (document->file->encryption() || document->file->crossReference().hasStreams)))
        return;
    // What isn't read yet may refer to them, too.
    for (std::uint32_t number = 1; number < document->objects.size(); ++number)
        document->resolve(Value::reference(number, document->objects[number].generation));
    const Numbers moved = moveDown(*document, static_cast<std::uint32_t>(enough));
    for (CosObjRecord& node : document->nodes) {
        const auto follow = [&](Value& value) {
            const auto found = value.isReference() && value.referredGeneration() == 0
                ? moved.find(value.referredNumber())
                : moved.end();
            if (found == moved.end())
                return;
            value = Value::reference(found->second, 0);
            node.revision = document->revision;
        };
        if (Array* const array = arrayOf(&node))
            std::ranges::for_each(*array, follow);
        else if (Dictionary* const dictionary = dictionaryOf(&node))
            std::ranges::for_each(dictionary->values, follow);
    }
}

}
