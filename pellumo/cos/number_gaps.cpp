/*
 * Renumbers objects so that the highest numbers in use come down and the gaps between them go.
 * findWritten() marks the numbers that the next file needs, MoveDown shifts marked objects from
 * above a limit to places below it, and closeNumberGaps() then turns every reference to the new
 * numbers. The order matters: all objects are loaded before the move, and references are changed
 * only when the whole map of old to new numbers is known.
 */
#include "pellumo/cos/number_gaps.h"

#include "pellumo/cos/document.h"
#include "pellumo/cos/files.h"
#include "pellumo/cos/pdf_file.h"
#include "pellumo/cos/reachable.h"

#include <algorithm>
#include <unordered_map>
#include <utility>
#include <vector>

namespace pellumo::cos {
namespace {

using Numbers = std::unordered_map<std::uint32_t, std::uint32_t>; // the new ones by the old

// By number, what the next file gets. All that the opened file has counts: what isn't read yet may
// refer to it, but to nothing newer.
std::vector<bool> findWritten(const CosDocRecord& document)
{
    std::vector<bool> isWritten(document.objects.size());
    Reachable reachable{document};
    reachable.addFrom(document.trailer);
    const auto take = [&](std::uint32_t number) {
        // Marks the number and adds what its node refers to, so the marks spread until next()
        // gives 0.
        isWritten[number] = true;
        if (const CosObj node = document.objects[number].node)
            reachable.addFrom(node);
    };
    for (std::uint32_t number = 1; number < isWritten.size(); ++number) {
        const IndirectObject& object = document.objects[number];
        if (document.isOfOpenedFile(number)
            && (object.node || object.state == IndirectObject::State::unread))
            take(number);
    }
    while (const std::uint32_t number = reachable.next())
        take(number);
    return isWritten;
}

// Holds document.enumerations raised for as long as it lives. A copy would lower it twice, so
// copying is ruled out. run() hands its map away and serves once.
class MoveDown {
public:
    MoveDown(CosDocRecord& document, std::vector<bool> isWritten, std::uint32_t first)
        : document_{document}
        , isWritten_{std::move(isWritten)}
        , first_{first}
    {
        document_.reusableNumbers.push(document_.takeFreeNumber()); // after a look at what may go
        ++document_.enumerations; // nothing goes meanwhile: references still have the old numbers
    }
    ~MoveDown() { --document_.enumerations; }
    MoveDown(const MoveDown&) = delete;

    Numbers run()
    {
        for (std::uint32_t number = first_; number < isWritten_.size(); ++number) {
            const CosObj node = document_.objects[number].node;
            // Only generation 0 moves, as the references are rewritten with that generation and
            // looked up by it.
            if (!isWritten_[number] || !node || document_.objects[number].generation != 0)
                continue;
            const std::uint32_t place = findPlace();
            if (place == 0)
                break;
            move(number, place);
            // Without this mark, findPlace() could take the object just moved here for one that
            // may be pushed out.
            isWritten_[place] = true;
            // The node belongs to its new number now; the old entry must not point to it as well.
            document_.objects[number].node = nullptr;
            document_.objects[number].state = IndirectObject::State::destroyed;
            if (!document_.isOfOpenedFile(number))
                document_.droppedNumbers.push_back(number);
        }
        return std::move(moved_);
    }

private:
    // 0 when there is none.
    std::uint32_t findPlace()
    {
        // A number from first_ up is no gain as a place, but it can take in an object that is
        // pushed out below.
        const std::uint32_t free = document_.takeFreeNumber();
        if (free < first_)
            return free;
        // What only Undo still has needs no low number.
        while (++lastKept_ < first_) {
            const IndirectObject& object = document_.objects[lastKept_];
            if (isWritten_[lastKept_] || !object.node || object.isSaved
                || document_.isOfOpenedFile(lastKept_))
                continue;
            // With first_ 200 and free 730, an unneeded object 7 goes to 730 and 7 becomes the
            // place. That move is in the map too, so references to 7 follow it.
            move(lastKept_, free);
            return lastKept_;
        }
        document_.reusableNumbers.push(free);
        return 0;
    }

    void move(std::uint32_t number, std::uint32_t place)
    {
        IndirectObject& object = document_.objects[place];
        // The whole entry is copied, then fitted to its place: the node carries its own number,
        // and isSaved told only of the old one.
        object = document_.objects[number];
        object.isSaved = false;
        object.node->number = place;
        object.node->revision = document_.revision;
        moved_.emplace(number, place);
    }

    CosDocRecord& document_;
    std::vector<bool> isWritten_;
    const std::uint32_t first_;
    std::uint32_t lastKept_ = 0;
    Numbers moved_;
};

}

void closeNumberGaps(CosDoc document)
{
    constexpr std::size_t fewNumbers = 100;
    if (document->objects.size() <= fewNumbers || isSigned(*document)
        || !document->keysLeftOut.empty()
        || (document->file
            && (document->file->encryption() || document->file->crossReference().hasStreams)))
        return;
    const std::vector<bool> isWritten = findWritten(*document);
    // With 50 written numbers the limit is 100 + 2 * 50 = 200. Nothing is done unless a written
    // number is 200 or higher, so small gaps cost no renumbering.
    const std::size_t enough = fewNumbers + 2 * std::ranges::count(isWritten, true);
    // The size is compared first, because begin() + enough may otherwise lie beyond the end.
    if (enough >= isWritten.size()
        || std::find(isWritten.begin() + enough, isWritten.end(), true) == isWritten.end())
        return;
    // What isn't read yet may refer to them, too.
    for (std::uint32_t number = 1; number < document->objects.size(); ++number)
        document->resolve(Value::reference(number, document->objects[number].generation));
    const Numbers moved = MoveDown{*document, isWritten, static_cast<std::uint32_t>(enough)}.run();
    // Nested arrays and dictionaries are nodes of their own, so one flat pass reaches their
    // references without recursion.
    for (CosObjRecord& node : document->nodes) {
        const auto follow = [&](Value& value) {
            const auto found = value.isReference() && value.referredGeneration() == 0
                ? moved.find(value.referredNumber())
                : moved.end();
            if (found == moved.end())
                return;
            value = Value::reference(found->second, 0);
            // Only a node whose reference has changed gets the new revision.
            node.revision = document->revision;
        };
        if (Array* const array = arrayOf(&node))
            std::ranges::for_each(*array, follow);
        else if (Dictionary* const dictionary = dictionaryOf(&node))
            std::ranges::for_each(dictionary->values, follow);
    }
}

}
