/*
 * Keeps one save callback for each kind and calls them around the writing of a document: prepare
 * before it, the destructor after it.
 */
#include "pellumo/model/save_callbacks.h"

#include "pellumo/core/errors.h"

#include <map>
#include <ranges>
#include <utility>

namespace pellumo::model {
namespace {

enum SavePhase : std::uint16_t { beforeWriting = 0, afterWriting = 1 };

// It outlives everything: a plug-in that is never unloaded takes its own back as the process ends.
std::map<std::int32_t, std::pair<SaveCallback, void*>>& saveCallbacks()
{
    static auto& callbacks = *new std::map<std::int32_t, std::pair<SaveCallback, void*>>;
    return callbacks;
}

}

void registerSaveCallback(SaveCallback callback, std::int32_t kind, void* clientData)
{
    if (callback)
        saveCallbacks()[kind] = {callback, clientData};
    else
        saveCallbacks().erase(kind);
}

void SaveCallbacksAtWork::prepare()
{
    // Works on a copy, so a callback may register or remove callbacks without upsetting the loop.
    const auto registered = saveCallbacks();
    for (const auto& [callback, clientData] : registered | std::views::values) {
        // Noted before the call, so one that raises is still told afterwards.
        asked_.push_back({callback, clientData});
        callback(document_, beforeWriting, clientData, flags_);
    }
}

SaveCallbacksAtWork::~SaveCallbacksAtWork()
{
    // Undoes in reverse order. Errors are caught because a destructor must not let them out.
    for (const Asked& asked : asked_ | std::views::reverse)
        catchError([&] { asked.callback(document_, afterWriting, asked.clientData, flags_); });
}

}
