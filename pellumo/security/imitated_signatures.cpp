#include "pellumo/security/imitated_signatures.h"

#include "pellumo/api/form_flags.h"
#include "pellumo/core/atoms.h"
#include "pellumo/model/model.h"
#include "pellumo/model/page_tree.h"
#include "pellumo/model/reading.h"
#include "pellumo/security/drawn_words.h"
#include "pellumo/security/field_locks.h"
#include "pellumo/security/security.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <numeric>
#include <unordered_map>
#include <unordered_set>

namespace pellumo::security {

using namespace model;

namespace {

bool isSeen(CosObj annotation)
{
    return !(integerOr(entryOf(annotation, "F"_atom), 0) & annotHidden);
}

// Many forms, and stamps, say there what to do, but no date.
bool saysDate(const DrawnWords& words)
{
    constexpr std::ptrdiff_t digitsOfDate = 6;
    return std::ranges::count_if(words.text, [](char letter) {
        return letter >= '0' && letter <= '9';
    }) >= digitsOfDate;
}

bool isDrawnByHand(CosObj annotation)
{
    const Atom type = nameOf(entryOf(annotation, "Subtype"_atom));
    if (type != internAtom("Stamp"))
        return type == internAtom("Ink");
    const DrawnWords words{annotation};
    return words.text.empty() ? words.hasPicture : saysDate(words);
}

FixedRect placeOf(CosObj annotation)
{
    return rectOr(entryOf(annotation, "Rect"_atom), {});
}

// Some viewers make a comment of each stroke of the pen. A line that only crosses the field belongs
// to something else, and so does a dot in it.
bool isSignedByHand(const FixedRect& field, const std::vector<FixedRect>& drawings)
{
    constexpr std::int64_t leastPart = 4;
    std::int64_t left = field.right, right = field.left;
    for (const FixedRect& each : drawings) {
        const Fixed x = std::midpoint(each.left, each.right),
                    y = std::midpoint(each.bottom, each.top);
        if (x < field.left || x > field.right || y < field.bottom || y > field.top)
            continue;
        left = std::min<std::int64_t>(left, each.left);
        right = std::max<std::int64_t>(right, each.right);
    }
    return (right - left) * leastPart > std::int64_t{field.right} - field.left;
}

// `fields` are known by their widgets.
std::unordered_set<CosObj> findSignedByHand(
    PDDoc document, const std::unordered_map<CosObj, CosObj>& fields)
{
    constexpr std::size_t mostDrawings = 1000; // on a page; each field there is compared with all
    std::unordered_set<CosObj> found;
    PageTree tree;
    if (fields.empty())
        return found;
    for (const CosObj page : tree.pages(getCosDoc(document))) {
        if (!isDictionary(page))
            continue;
        const CosObj annotations = entryOf(page, "Annots"_atom);
        std::vector<CosObj> widgets;
        for (std::int32_t i = 0; i < lengthOf(annotations); ++i)
            if (fields.contains(itemOf(annotations, i)))
                widgets.push_back(itemOf(annotations, i));
        std::vector<FixedRect> drawings;
        for (std::int32_t i = 0;
             !widgets.empty() && i < lengthOf(annotations) && drawings.size() < mostDrawings; ++i)
            if (const CosObj each = itemOf(annotations, i);
                isDictionary(each) && isSeen(each) && isDrawnByHand(each))
                drawings.push_back(placeOf(each));
        for (const CosObj widget : widgets)
            if (isSignedByHand(placeOf(widget), drawings))
                found.insert(fields.at(widget));
    }
    return found;
}

}

std::vector<std::string> findImitatedSignatures(PDDoc document)
{
    std::vector<CosObj> unsignedFields;
    enumSigFields(
        document,
        [](PDDoc owner, CosObj field, void* found) {
            if (!isSigFieldSigned(owner, field, nullptr))
                static_cast<std::vector<CosObj>*>(found)->push_back(field);
            return true;
        },
        &unsignedFields);
    std::unordered_map<CosObj, CosObj> fields;
    for (const CosObj field : unsignedFields)
        for (const CosObj widget : widgetsOf(field))
            if (isSeen(widget))
                fields.emplace(widget, field);
    std::unordered_set<CosObj> imitated = findSignedByHand(document, fields);
    for (const auto& [widget, field] : fields)
        if (!imitated.contains(field) && saysDate(DrawnWords{widget}))
            imitated.insert(field);
    std::vector<std::string> names;
    for (const CosObj field : unsignedFields)
        if (imitated.contains(field))
            names.push_back(fullNameOf(field));
    return names;
}

}
