/*
 * Stands in for a media player in tests by filling the PD3D table and handling clicks on RichMedia
 * annotations. A click makes the annotation active and tells the listeners, and only then does
 * getPlayer hand out a player for it. Requests to that player are recorded on the stage and
 * answered by the function the test has put there.
 */
#include "pellumo/view/stand_ins/media_player.h"

#include "pellumo/api/pd3d.h"
#include "pellumo/core/atoms.h"
#include "pellumo/core/tables.h"
#include "pellumo/model/model.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <cstring>

#define PELU_TABLE_TYPE PD3DTable
#define PELU_ENTRIES "pellumo/api/entries/PD3D.def"
#include "pellumo/core/table_builder.inc"

namespace pellumo::view {
namespace {

struct Listener {
    MediaEventCallback callback;
    void* clientData;
    // Callback and client data together identify a listener, both for removal and for the check in
    // setAnnotActive.
    bool operator==(const Listener&) const = default;
};
std::vector<Listener> listeners;

bool isAnnotActive(PDAnnot annotation)
{
    // Two handles may mean the same annotation, so they are compared by the model.
    return std::ranges::any_of(mediaStage().active,
        [&](PDAnnot active) { return model::annotsEqual(active, annotation); });
}

void setAnnotActive(PDAnnot annotation, bool isActive)
{
    // Removed first in either case, so that an annotation stands in the list at most once.
    // Activating it again still tells the listeners; deactivating tells nobody.
    std::erase_if(mediaStage().active,
        [&](PDAnnot active) { return model::annotsEqual(active, annotation); });
    if (!isActive)
        return;
    mediaStage().active.push_back(annotation);
    const MediaEvent::Data data{annotation, 1};
    const MediaEvent event{MediaEvent::ofAnnotation, &data};
    // Goes through a copy, since a callback may add or remove listeners. The look into the real
    // list skips those removed meanwhile.
    for (const Listener& listener : std::vector(listeners))
        if (std::ranges::find(listeners, listener) != listeners.end())
            callOut([&] { listener.callback(MediaEvent::activated, &event, listener.clientData); });
}

// The request is recorded even if it fails. Without an answer the call returns false and leaves
// reply as it was.
bool call(MediaPlayer*, const char* request, const char** reply)
{
    mediaStage().requests.emplace_back(request);
    const auto answer = mediaStage().answer ? mediaStage().answer(request) : std::nullopt;
    // The copy belongs to the caller, who gives it back through the player's second function;
    // strdup there matches free.
    if (answer)
        *reply = strdup(answer->c_str());
    return answer.has_value();
}

MediaPlayer* getPlayer(PDAnnot annotation)
{
    static MediaPlayer player{
        call, [](MediaPlayer*, const char* reply) { std::free(const_cast<char*>(reply)); }};
    return mediaStage().hasPlayer && isAnnotActive(annotation) ? &player : nullptr;
}

}

MediaStage& mediaStage()
{
    static MediaStage stage;
    return stage;
}

void switchOnMediaPlayer()
{
    TableBuilder<PD3DTable> table{0x80000};
    table.set(PD3D.addEventCallback, [](MediaEventCallback callback, void* clientData) {
        listeners.push_back({callback, clientData});
    });
    table.set(PD3D.removeEventCallback, [](MediaEventCallback callback, void* clientData) {
        std::erase(listeners, Listener{callback, clientData});
    });
    table.set(PD3D.getPlayer, getPlayer);
    table.set(PD3D.isAnnotActive, isAnnotActive);
    table.set(PD3D.setAnnotActive, setAnnotActive);

    // Static, so that the registered pointer stays valid after this function returns.
    static ViewAnnotHandler handler;
    handler.getType = [](ViewAnnotHandler*) { return "RichMedia"_atom; };
    handler.click = [](ViewAnnotHandler*, PDAnnot annotation, PageView, std::int32_t, std::int32_t,
                        std::int16_t, std::int16_t) {
        setAnnotActive(annotation, true);
        return true;
    };
    handler.contextClick = [](ViewAnnotHandler*, PDAnnot, PageView, std::int32_t, std::int32_t,
                               std::int16_t, std::int16_t) {
        ++mediaStage().contextClicks;
        return true;
    };
    registerAnnotHandler(&handler);
}

}
