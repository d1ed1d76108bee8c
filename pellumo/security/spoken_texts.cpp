/*
 * Flattens the structure tree of a document into an ordered list of texts, and tells whether a
 * later list differs. The constructor walks down from the root through add, which calls itself for
 * nested elements. areChangedIn then filters both finished lists and compares what is left, order
 * included.
 */
#include "pellumo/security/spoken_texts.h"

#include "pellumo/cos/objects.h"
#include "pellumo/model/object_text.h"
#include "pellumo/model/reading.h"

#include <string_view>

namespace pellumo::security {

using namespace model;

SpokenTexts::SpokenTexts(CosDoc document)
{
    add(entryOf(cos::getDocRoot(document), internAtom("StructTreeRoot")), 0, 0);
}

void SpokenTexts::add(CosObj element, std::int32_t page, int depth)
{
    // The tree comes from a file and may loop or share elements: seen_ lets an element in once,
    // and the depth limit bounds the recursion.
    constexpr int deepest = 200;
    if (!isDictionary(element) || depth > deepest || !seen_.insert(element).second)
        return;
    if (const CosObj own = entryOf(element, internAtom("Pg")); isDictionary(own))
        page = cos::getObjectNumber(own);
    const CosObj kids = entryOf(element, internAtom("K"));
    // The first kid decides for the texts of the whole element.
    const CosObj first = isKind(kids, CosKind::array) ? itemOf(kids, 0) : kids;
    const bool isOfAnnotation = !isNull(entryOf(first, internAtom("Obj")));
    for (const char* const key : {"Alt", "ActualText", "E"})
        if (const std::string text = toText(entryOf(element, internAtom(key))); !text.empty())
            parts_.push_back({key + (' ' + text), page, isOfAnnotation});
    const auto addKid = [&](CosObj kid) {
        const CosObj annotation = entryOf(kid, internAtom("Obj")),
                     ofKid = entryOf(kid, internAtom("Pg"));
        // A kid's own page goes before the inherited one: with 7 inherited and 12 on the kid, MCID
        // 3 becomes "content 12 3".
        const std::int32_t place = isDictionary(ofKid) ? cos::getObjectNumber(ofKid) : page;
        const CosObj content = isNumber(kid) ? kid : entryOf(kid, internAtom("MCID"));
        if (!isNull(annotation))
            parts_.push_back(
                {"annotation " + std::to_string(cos::getObjectNumber(annotation)), place, true});
        else if (isNumber(content))
            parts_.push_back(
                {"content " + std::to_string(place) + ' ' + std::to_string(integerOr(content, 0)),
                    place, false});
        else
            add(kid, page, depth + 1);
    };
    if (isKind(kids, CosKind::array))
        for (std::int32_t i = 0; i < lengthOf(kids); ++i)
            addKid(itemOf(kids, i));
    else
        addKid(kids);
}

bool SpokenTexts::areChangedIn(const SpokenTexts& later, const std::vector<CosObj>& pages) const
{
    // 0 is in the set, so that new parts without a page count as well.
    std::unordered_set<std::int32_t> ownPages{0};
    for (const CosObj page : pages)
        ownPages.insert(cos::getObjectNumber(page));
    const auto textsOf = [](const std::vector<Part>& parts) {
        std::unordered_set<std::string_view> texts;
        for (const Part& part : parts)
            texts.insert(part.text);
        return texts;
    };
    const auto were = textsOf(parts_), are = textsOf(later.parts_);
    // A lost annotation is skipped, while other lost parts make the lists differ. Known texts
    // count on whatever page they are now, so that a new order shows.
    std::vector<std::string_view> before, now;
    for (const Part& part : parts_)
        if (!part.isAnnotation || are.contains(part.text))
            before.push_back(part.text);
    for (const Part& part : later.parts_)
        if (were.contains(part.text) || (!part.isAnnotation && ownPages.contains(part.page)))
            now.push_back(part.text);
    return before != now;
}

}
