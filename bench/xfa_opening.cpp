// PDFs with XFA forms, in the root of a clone. A form of ten times the fields may take fifteen
// times as long to open, and a value that is typed into it twice as long.

#include "bench/xfa_files.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"

using namespace pellumo;

namespace {

// With that many fields, all of which have data, and one that follows the first.
std::filesystem::path writeForm(std::int64_t fields)
{
    std::string content = "<field name='last'><calculate><script>f0</script></calculate></field>";
    std::string data;
    for (std::int64_t i = 0; i < fields; ++i) {
        const std::string name = "f" + std::to_string(i);
        content += "<field name='" + name + "'/>";
        data += "<" + name + ">" + std::to_string(i) + "</" + name + ">";
    }
    return writeXFAForm(content, data);
}

}

static void Open(benchmark::State& state)
{
    startViewer();
    const std::filesystem::path file = writeForm(state.range(0));
    for (auto _ : state)
        view::closeDoc(showFile(file));
}
BENCHMARK(Open)->Arg(1000)->Arg(10'000)->Unit(benchmark::kMillisecond);

static void TypeValue(benchmark::State& state)
{
    startViewer();
    const ViewDoc shown = showFile(writeForm(state.range(0)));
    CPDFieldTree* tree = GetAllFields(view::getPDFDocument(shown), true);
    CPDField* field = FindFieldByName(tree, FormString::plain("form[0].f0[0]"));
    int value = 0;
    for (auto _ : state)
        field->setValueText(FormString::plain(std::to_string(++value).c_str()));
    view::closeDoc(shown);
}
BENCHMARK(TypeValue)->Arg(1000)->Arg(10'000);
