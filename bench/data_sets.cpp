// Returned forms go into a data set: 2,000 of them take at most 15 times as long as 200. So do
// the columns of a form of 10,000 fields against those of one of 1,000.

#include "forms/document/workflow/data_sets.h"
#include "bench/text_forms.h"
#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/open_documents.h"

using namespace pellumo;

namespace {

CAS::Path fileIn(const TemporaryFolder& folder, const std::string& name)
{
    return ParseRecordPath(text(folder.path / name));
}

// The caller owns the document that comes back; both benchmarks hand it to a FormFile right away.
PDDoc buildDataSet(PDDoc form, const CAS::Path& path)
{
    CAS::Cab settings = CAS::Cab::create();
    settings.putText("dataSetPath", MakeRecordPath(path));
    return BuildDataSetFile(*GetOpenDocuments().getDocStateForDocument(form), settings);
}

// All returned forms come from one open document. Its workflow state is changed and the document
// saved under the next name, 0.pdf, 1.pdf and so on, so each file has its own submission id
// although the fields are alike.
void addReturnedForms(benchmark::State& state)
{
    startViewer();
    const TemporaryFolder folder;
    const FormFile form{newForm(10)};
    std::vector<CAS::Path> returned;
    for (int i = 0; i < state.range(0); ++i) {
        DocFormState& record = *GetOpenDocuments().getDocStateForDocument(form.get());
        record.setWorkflowText("submissionId", text(std::to_string(i)));
        record.setWorkflowState(WorkflowState::returnedForm);
        // The reference holds only until the vector grows again, so it must not be used beyond
        // this turn of the loop.
        const CAS::Path& path = returned.emplace_back(fileIn(folder, std::to_string(i) + ".pdf"));
        PDModel.saveDoc(form.get(), 1, path.handle(), path.fileSystem());
    }
    for (auto _ : state) {
        // The set is built anew within the timed part, so its cost is included; with ten fields it
        // is the same for both arguments.
        const FormFile dataSet{buildDataSet(form.get(), fileIn(folder, "set.pdf"))};
        AddReturnedFormsToDataSet(dataSet.get(), returned);
    }
}
BENCHMARK(addReturnedForms)->Arg(200)->Arg(2000)->Iterations(1)->Unit(benchmark::kMillisecond);

void makeColumns(benchmark::State& state)
{
    startViewer();
    const TemporaryFolder folder;
    const FormFile form{newForm(static_cast<int>(state.range(0)))};
    // The data set is let go at the end of each iteration, before the next one is built at the
    // same path.
    for (auto _ : state)
        const FormFile dataSet{buildDataSet(form.get(), fileIn(folder, "set.pdf"))};
}
BENCHMARK(makeColumns)->Arg(1000)->Arg(10'000)->Iterations(3)->Unit(benchmark::kMillisecond);

}
