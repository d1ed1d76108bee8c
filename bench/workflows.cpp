// What it costs to know of many workflows: of 2,000, recording an answer, building a feed of the
// tracker and removing a folder with all its forms each take at most 15 times as long as of 200.

#include "bench/text_forms.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/tracker/feeds.h"
#include "forms/document/workflow/workflow_store.h"
#include "pellumo/api/workflow_names.h"
#include "pellumo/tracker/panel.h"

using namespace pellumo;

namespace {

// All lie in one folder of the tracker, and each has an answer.
void fillStore(std::int64_t count)
{
    // The lock is held until after the commit, which is done once for all records and not once for
    // each.
    const WorkflowStoreLock lock;
    GetWorkflowStore().addFolder(CWorkflowInfo::initiated, text("all"));
    for (std::int64_t i = 0; i < count; ++i) {
        const CAS::Text id = text("workflow " + std::to_string(i));
        // The record isn't handed back after it is filled, so this relies on getting a handle to
        // the stored record and not a copy.
        CAS::Cab record = GetWorkflowStore().createWorkflowRecord(id);
        record.putText("workflowId", id);
        record.putInt("userRole", CWorkflowInfo::initiated);
        record.putText("sentDate", CurrentDateText());
        record.putText("trackerFolder", text("all"));
        CAS::Cab responses, response;
        response.putText("name", text("Jane"));
        // Filled from the inside out, as each Cab is moved into the next and can't be used
        // afterwards.
        responses.putCab(RespondentKey(text("jane@example.org")), std::move(response));
        record.putCab("responses", std::move(responses));
    }
    GetWorkflowStore().commitStore();
}

void recordAnswer(benchmark::State& state)
{
    startViewer();
    fillStore(state.range(0));
    int answers = 0;
    // Workflow 7 exists in both sizes. A new id each time makes every answer a new one, though all
    // come from the same address.
    for (auto _ : state)
        GetWorkflowStore().recordResponses(text("workflow 7"),
            {{.id = text(std::to_string(++answers)),
                .name = text("Ann"),
                .email = text("ann@example.org"),
                .date = CurrentDateText()}});
    // The store outlives this function, which the library may call several times. Without the
    // removal the next fill would come on top of this one, and 2,000 would no longer be 2,000.
    GetWorkflowStore().removeFolder(CWorkflowInfo::initiated, text("all"));
}
BENCHMARK(recordAnswer)->Arg(200)->Arg(2000)->Unit(benchmark::kMillisecond);

void buildFeed(benchmark::State& state)
{
    startViewer();
    fillStore(state.range(0));
    const TrackerSuperGroup superGroup{.feedUrn = TrackerURN::formsSuperGroup};
    {
        // The source has a block of its own so that it is gone before its folder is removed.
        CFormSource source{CWorkflowInfo::initiated, superGroup};
        for (auto _ : state) {
            // Without this a later pass could be given the feed that an earlier one built.
            source.invalidate();
            benchmark::DoNotOptimize(source.buildChannel().toCab().handle());
        }
        tracker::endTracker();
    }
    GetWorkflowStore().removeFolder(CWorkflowInfo::initiated, text("all"));
}
BENCHMARK(buildFeed)->Arg(200)->Arg(2000)->Unit(benchmark::kMillisecond);

// A removal leaves nothing for the next pass, so each one fills the store again with the timer
// stopped. The fixed number of iterations also limits these fills, whose time the library doesn't
// see.
void removeFolder(benchmark::State& state)
{
    startViewer();
    for (auto _ : state) {
        state.PauseTiming();
        fillStore(state.range(0));
        state.ResumeTiming();
        GetWorkflowStore().removeFolder(CWorkflowInfo::initiated, text("all"));
    }
}
BENCHMARK(removeFolder)->Arg(200)->Arg(2000)->Iterations(5)->Unit(benchmark::kMillisecond);

}
