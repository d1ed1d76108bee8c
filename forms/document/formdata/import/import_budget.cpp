/*
 * Keeps one running allowance for a file's data: visits count up, bytes count down, and a host
 * error is raised once either limit is passed. Walking an object graph and unpacking a stream draw
 * on the same remaining bytes, so what one uses the other no longer has.
 */
#include "forms/document/formdata/import/import_budget.h"

#include "forms/fields/support/form_objects.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/values/stream_data.h"
#include "pellumo/api/errors.h"

#include <unordered_set>
#include <vector>

namespace {

bool collectValue(CosObj, CosObj value, void* values)
{
    static_cast<std::vector<CosObj>*>(values)->push_back(value);
    return true;
}

}

void ImportBudget::visit()
{
    if (++visits_ > maxFDFFieldVisits)
        raiseHostError(errBadForm);
}

void ImportBudget::spend(std::size_t bytes)
{
    // Compared before subtracting, because the unsigned remainder would otherwise wrap round to a
    // huge allowance.
    if (bytes > bytesLeft_)
        raiseHostError(errOutOfMemory);
    bytesLeft_ -= bytes;
}

void ImportBudget::spendOn(CosObj root, bool readsStreams)
{
    constexpr std::size_t bytesOfAnyObject = 16;
    std::unordered_set<CosObj> seen;
    for (std::vector<CosObj> waiting{root}; !waiting.empty();) {
        const CosObj object = waiting.back();
        waiting.pop_back();
        // Charged before the check for repeats, so a long array of references to one object still
        // costs 16 bytes for each.
        spend(bytesOfAnyObject);
        // Entering an indirect object just once ends cycles.
        if (Cos.isIndirect(object) && !seen.insert(object).second)
            continue;
        switch (Cos.getObjectType(object)) {
        case CosKind::string: {
            std::int32_t length = 0;
            Cos.getStringBytes(object, &length);
            spend(length);
            break;
        }
        case CosKind::array:
            for (const CosObj item : GetArrayItems(object))
                waiting.push_back(item);
            break;
        case CosKind::stream:
            // The stored length is charged in either case, the unpacked one on top where streams
            // are read.
            spend(Cos.getStreamLength(object));
            // One that can't be unpacked is for its reader to complain about.
            if (readsStreams && tryHost([&] { unpack(object); }) == errOutOfMemory)
                raiseHostError(errOutOfMemory);
            [[fallthrough]];
        case CosKind::dictionary:
            Cos.enumerateEntries(object, hostCallback<collectValue>(), &waiting);
            break;
        default:
            break;
        }
    }
}

std::string ImportBudget::unpack(CosObj stream)
{
    std::string data = ReadStreamData(stream, bytesLeft_);
    spend(data.size());
    return data;
}
