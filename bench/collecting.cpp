// Answers that lie in a shared folder come into the data set: 1,000 of them take at most 15
// times as long as 100.

#include "bench/text_forms.h"
#include "forms/document/datafiles/xfdf/xfdf.h"
#include "forms/document/workflow/data_sets.h"
#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/manager/servers/async_store.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/open_documents.h"
#include "pellumo/api/workflow_names.h"
#include "pellumo/sync/synchronisation.h"

#include <fstream>

using namespace pellumo;
namespace fs = std::filesystem;

namespace {

// The share, the answers, the form and the data set are all made before the loop. The timed part
// opens the store, synchronises, scans the folder and imports what it finds.
void collectResponses(benchmark::State& state)
{
    startViewer();
    const TemporaryFolder share;
    const fs::path home = fs::path{std::getenv("XDG_CONFIG_HOME")} / "pellumo";
    fs::create_directories(home);
    // Maps the share's name to the temporary folder. The workspace URL in the settings below names
    // the same share, so the store finds the Responses folder there without a server.
    std::ofstream{home / "shares"} << "//files/team " << share.path.string() << "\n";
    const fs::path responses = share.path / "Responses";
    fs::create_directory(responses);
    // Each answer fills a single field with the answer's own number.
    for (int i = 0; i < state.range(0); ++i)
        std::ofstream{responses / (std::to_string(i) + ".xfdf")}
            << "<xfdf xmlns='" << GetXFDFNamespace().c_str() << "'><fields><field name='"
            << nameOf(0) << "'><value>" << i << "</value></field></fields></xfdf>";

    const FormFile form{newForm(10)};
    CAS::Cab settings = CAS::Cab::create();
    settings.putText("dataSetPath", text(share.path / "set.pdf"));
    settings.putText("driver", text(WorkflowDriver::sharedFolder));
    // The number of answers serves as the id, so the two runs have different ones, "100" and
    // "1000".
    settings.putText("workflowId", text(std::to_string(state.range(0))));
    settings.putText("workspaceURL", text("smb://files/team/"));
    const FormFile dataSet{
        BuildDataSetFile(*GetOpenDocuments().getDocStateForDocument(form.get()), settings)};
    for (auto _ : state) {
        CAsyncWFStore store{settings};
        store.openResponsesFolder();
        // Has to come between opening and scanning, so that the scan meets the complete folder.
        sync::finishSynchronisation();
        std::int32_t serverError = 0;
        const ImportedResponses imported
            = ImportArrivedResponses(*GetOpenDocuments().getDocStateForDocument(dataSet.get()),
                store.scanResponsesFolder(dataSet.get(), serverError));
        if (serverError || imported.count != state.range(0))
            state.SkipWithError("some are missing");
        store.close();
    }
}
// Just one iteration, since the data set is made before the loop: a second one would start with a
// set that already holds the answers.
BENCHMARK(collectResponses)->Arg(100)->Arg(1000)->Iterations(1)->Unit(benchmark::kMillisecond);

}
