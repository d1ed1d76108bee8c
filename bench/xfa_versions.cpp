// Two versions of an XFA form, in the root of a clone. A form of ten times the fields may take
// fifteen times as long.

#include "bench/xfa_files.h"
#include "forms/host/values/cab.h"
#include "forms/xfa/client/document_context.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "pellumo/api/xfa.h"

using namespace pellumo;

namespace {

std::filesystem::path writeForm(std::int64_t fields)
{
    std::string content
        = "<pageSet><pageArea><contentArea w='200mm' h='250mm'/><medium short='210mm' "
          "long='297mm'/></pageArea></pageSet><subform name='body' layout='tb'>";
    for (std::int64_t i = 0; i < fields; ++i)
        content += "<field name='f" + std::to_string(i) + "' w='50mm' h='10mm'/>";
    content += "</subform>";
    return writeXFAForm("versions-" + std::to_string(fields), content, {});
}

}

// All fields differ, and each is on one of many pages.
static void Compare(benchmark::State& state)
{
    startViewer();
    const std::filesystem::path file = writeForm(state.range(0));
    const ViewDoc one = showFile(file);
    std::filesystem::copy(
        file, file.string() + ".copy.pdf", std::filesystem::copy_options::overwrite_existing);
    const ViewDoc other = showFile(file.string() + ".copy.pdf");
    const PDDoc changed = view::getPDFDocument(one);
    for (std::int64_t i = 0; i < state.range(0); ++i)
        SetXFARawValue(*FindXFAFieldNode(FindDocumentContext(changed),
                           xqString("form[0].body[0].f" + std::to_string(i) + "[0]")),
            "new"_xq);
    for (auto _ : state) {
        const CAS::Cab differences = CAS::Cab::create();
        XFA.compareDocumentVersions(changed, view::getPDFDocument(other), 0, differences.handle());
        if (differences.numKeys() != state.range(0))
            state.SkipWithError("differences are missing");
    }
    view::closeDoc(one);
    view::closeDoc(other);
}
BENCHMARK(Compare)->Arg(1000)->Arg(10'000)->Unit(benchmark::kMillisecond);
