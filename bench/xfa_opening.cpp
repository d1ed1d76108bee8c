// PDFs with XFA forms, in the root of a clone. A form of ten times the fields may take fifteen
// times as long to open, and a value that is typed into it twice as long.

#include "bench/text_forms.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "pellumo/support/support.h"
#include "pellumo/view/view.h"

#include <fstream>

using namespace pellumo;

namespace {

// With that many fields, all of which have data, and one that follows the first.
std::filesystem::path writeForm(std::int64_t fields)
{
    const std::filesystem::path folder = std::filesystem::temp_directory_path();
    const std::string name = (folder / ("xfa-" + std::to_string(fields))).string();
    {
        std::ofstream xdp(name + ".xdp");
        xdp << "<xfa><template xmlns='http://www.xfa.org/schema/xfa-template/3.6/'>"
               "<subform name='form'><field name='last'><calculate><script>f0</script></calculate>"
               "</field>";
        for (std::int64_t i = 0; i < fields; ++i)
            xdp << "<field name='f" << i << "'/>";
        xdp << "</subform></template><xfa:datasets "
               "xmlns:xfa='http://www.xfa.org/schema/xfa-data/1.0/'>"
               "<xfa:data><form>";
        for (std::int64_t i = 0; i < fields; ++i)
            xdp << "<f" << i << ">" << i << "</f" << i << ">";
        xdp << "</form></xfa:data></xfa:datasets></xfa>";
    }
    const std::string command
        = "python3 resources/test-forms/xfa/to_pdf.py " + name + ".xdp " + name + ".pdf";
    if (std::system(command.c_str()) != 0)
        std::abort();
    return name + ".pdf";
}

ViewDoc show(const std::filesystem::path& file)
{
    const Path path = support::createPath(
        support::getDefaultFileSystem(), internAtom("POSIXPath"), file.c_str(), nullptr);
    const PDDoc document = model::openDoc(path, nullptr, nullptr, false);
    support::releasePath(nullptr, path);
    return view::openDocWindow(document, nullptr);
}

}

static void Open(benchmark::State& state)
{
    startViewer();
    const std::filesystem::path file = writeForm(state.range(0));
    for (auto _ : state)
        view::closeDoc(show(file));
}
BENCHMARK(Open)->Arg(1000)->Arg(10'000)->Unit(benchmark::kMillisecond);

static void TypeValue(benchmark::State& state)
{
    startViewer();
    const ViewDoc shown = show(writeForm(state.range(0)));
    CPDFieldTree* tree = GetAllFields(view::getPDFDocument(shown), true);
    CPDField* field
        = FindFieldByName(tree, FormString("form[0].f0[0]", FormString::pdfDocEncoding));
    int value = 0;
    for (auto _ : state)
        field->setValueText(
            FormString(std::to_string(++value).c_str(), FormString::pdfDocEncoding));
    view::closeDoc(shown);
}
BENCHMARK(TypeValue)->Arg(1000)->Arg(10'000);
