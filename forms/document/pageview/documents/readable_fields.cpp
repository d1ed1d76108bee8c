/*
 * Estimates how much a form unfolds to when each field is read with everything that it shares or
 * inherits, and raises an error beyond fixed limits. RequireReadableFields walks the tree from the
 * form down, handing the length of the inherited list and the size of inherited texts to the kids.
 * SharedTexts adds up what is met repeatedly; its totals run over the whole form.
 */
#include "forms/document/pageview/documents/readable_fields.h"

#include "forms/fields/support/form_objects.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/stream_data.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/packed_data.h"
#include "pellumo/api/pd_model.h"

#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

namespace {

constexpr std::int64_t mostItems = 5'000'000, mostObjects = 20'000'000;
// 128 * 1,048,576 = 134,217,728 bytes.
constexpr std::int64_t mostRepeated = std::int64_t{128} << 20;

bool collectEntry(CosObj key, CosObj value, void* entries)
{
    static_cast<std::vector<std::pair<CosObj, CosObj>>*>(entries)->emplace_back(key, value);
    return true;
}

// What several fields have in common, each time after the first.
class SharedTexts {
public:
    // The texts of the field, which its kids inherit.
    std::int64_t countField(CosObj field)
    {
        std::int64_t own = 0;
        for (const auto& [key, value] : entriesOf(field)) {
            const Atom name = Cos.getNameAtom(key);
            if (name != "Parent"_atom && name != "Kids"_atom && name != "P"_atom
                && name != "Opt"_atom && name != "DR"_atom) // nobody reads fonts for a field
                count(value, 4);
            // Strings count twice over: above if several fields refer to the same object, and here
            // for the kids that inherit them.
            if (Cos.getObjectType(value) == CosKind::string)
                own += sizeOf(value);
        }
        return own;
    }

    void add(std::int64_t bytes)
    {
        if ((repeated_ += bytes) > mostRepeated)
            raiseHostError(errDecodesTooLarge);
    }

private:
    static std::vector<std::pair<CosObj, CosObj>> entriesOf(CosObj dictionary)
    {
        std::vector<std::pair<CosObj, CosObj>> entries;
        Cos.enumerateEntries(dictionary, hostCallback<collectEntry>(), &entries);
        return entries;
    }

    void count(CosObj object, int levels)
    {
        if (++objects_ > mostObjects)
            raiseHostError(errDecodesTooLarge);
        const CosKind kind = Cos.getObjectType(object);
        if (kind == CosKind::string || kind == CosKind::stream) {
            // The first meeting costs nothing and doesn't even measure the object; the second
            // measures it, and later ones use the remembered size. A stream of 10 MB in three
            // fields adds 0 + 10 + 10 = 20 MB.
            constexpr std::int64_t seenOnce = -1;
            const auto [known, isNew] = sizes_.try_emplace(object, seenOnce);
            if (isNew)
                return;
            if (known->second == seenOnce)
                known->second = sizeOf(object);
            add(known->second);
        } else if (kind == CosKind::array && levels > 0) {
            for (const CosObj item : GetArrayItems(object))
                count(item, levels - 1);
        } else if (kind == CosKind::dictionary && levels > 0
            && !Cos.dictHasKey(object, "Parent"_atom)) { // else a page, or another field
            for (const auto& [key, value] : entriesOf(object))
                count(value, levels - 1);
        }
    }

    static std::int64_t sizeOf(CosObj text)
    {
        std::int32_t length = 0;
        if (Cos.getObjectType(text) == CosKind::string)
            Cos.getStringBytes(text, &length);
        else if (tryHost([&] {
                     // Streams count with their decoded size. One that is too large to decode
                     // counts as the whole limit; after any other error the length stays 0.
                     length = static_cast<std::int32_t>(ReadStreamData(text, mostRepeated).size());
                 })
            == errOutOfMemory)
            return mostRepeated;
        return length;
    }

    std::unordered_map<CosObj, std::int64_t> sizes_;
    std::int64_t objects_ = 0, repeated_ = 0;
};

}

void RequireReadableFields(PDDoc document, SharedLists lists)
{
    std::int64_t count = 0;
    struct Node {
        CosObj field;
        std::int64_t items; // of the list that it inherits
        std::int64_t text;
    };
    SharedTexts texts;
    // Holds fields as well as arrays of kids, so that a tree that leads back to itself comes to an
    // end and a shared array is unfolded once.
    std::unordered_set<CosObj> seen;
    std::vector<Node> waiting{{GetFormDict(PDModel.getCosDoc(document)), 0, 0}};
    while (!waiting.empty()) {
        // A copy, because pop_back destroys the entry and both numbers change below before the
        // kids get them. The list of waiting nodes replaces recursion, so a deep tree doesn't use
        // up the stack.
        auto [field, items, text] = waiting.back();
        waiting.pop_back();
        if (!IsDict(field) || !seen.insert(field).second)
            continue;
        // A list of its own replaces the inherited one. A parent with 1,000 items and 5,001 kids
        // without lists makes 5,002 * 1,000 = 5,002,000, which is over the limit.
        if (const CosObj list = Cos.getDictEntry(field, "Opt"_atom); IsArray(list))
            items = Cos.getArrayLength(list);
        if ((count += items) > mostItems && lists == SharedLists::areRead)
            raiseHostError(errDecodesTooLarge);
        // Only inherited text is added, once for each node: 1 MB at a parent with 200 kids makes
        // 200 MB and raises the error.
        texts.add(text);
        // Strings of the form's own dictionary aren't inherited by its fields.
        if (Cos.dictHasKey(field, "Fields"_atom)) // the form itself
            text = 0;
        else
            text += texts.countField(field);
        for (const Atom key : {"Fields"_atom, "Kids"_atom})
            if (const CosObj kids = Cos.getDictEntry(field, key);
                IsArray(kids) && seen.insert(kids).second)
                for (const CosObj kid : GetArrayItems(kids))
                    waiting.push_back({kid, items, text});
    }
}
