// A PDF of 100 MB comes out of the XML package that carries it. That may take twice as long as
// xmllint and base64 need together, and no more memory than one of 1 MB.

#include "bench/text_forms.h"
#include "forms/document/xfa_form/xdp/xdp_forms.h"
#include "forms/engine/base/base64.h"
#include "forms/host/files/path.h"
#include "forms/xfa/dom/names/namespaces.h"

#include <fstream>
#include <random>

using namespace pellumo;

namespace {

constexpr std::size_t megabyte = 1'000'000;

// Its text alone, and the package around it.
std::filesystem::path textOf(std::int64_t megabytes)
{
    return benchFolder() / (std::to_string(megabytes) + ".txt");
}

std::filesystem::path packageOf(std::int64_t megabytes)
{
    const std::filesystem::path path = benchFolder() / (std::to_string(megabytes) + ".xdp");
    if (std::filesystem::exists(path))
        return path;
    std::string pdf = "%PDF-";
    std::minstd_rand random(1);
    while (pdf.size() < static_cast<std::size_t>(megabytes) * megabyte)
        pdf += static_cast<char>(random());
    const xqString base64 = EncodeBase64(pdf);
    std::string lines;
    for (std::size_t i = 0; i < base64.length(); i += 76)
        lines.append(base64.view().substr(i, 76)).append("\n");
    std::ofstream(textOf(megabytes)) << lines;
    std::ofstream(path) << "<xdp:xdp xmlns:xdp='" << XFANamespace::xdp << "'><pdf xmlns='"
                        << XFANamespace::xdpPDF << "'><document><?KeepOnDisk?><chunk>" << lines
                        << "</chunk></document></pdf></xdp:xdp>";
    return path;
}

CAS::Path pathOf(const std::filesystem::path& file)
{
    CAS::Path path;
    path.fromString(file.c_str(), CAS::PathSyntax::platform);
    return path;
}

// The most that the process had at once since the last call.
double takePeakMegabytes()
{
    std::ifstream status("/proc/self/status");
    double kilobytes = 0;
    for (std::string word; status >> word;)
        if (word == "VmHWM:")
            status >> kilobytes;
    std::ofstream("/proc/self/clear_refs") << "5";
    return kilobytes / 1000;
}

void takeOut(benchmark::State& state)
{
    startViewer();
    const std::filesystem::path package = packageOf(state.range(0)), pdf = benchFolder() / "a.pdf";
    malloc_trim(0);
    takePeakMegabytes();
    const double before = takePeakMegabytes();
    for (auto _ : state)
        OpenXDPAsPDF(pathOf(package), pathOf(pdf));
    state.counters["MB"] = takePeakMegabytes() - before;
    if (std::filesystem::file_size(pdf) != static_cast<std::size_t>(state.range(0)) * megabyte)
        state.SkipWithError("something is missing");
}
BENCHMARK(takeOut)->Arg(1)->Arg(100)->UseRealTime()->Unit(benchmark::kMillisecond);

void readAndDecode(benchmark::State& state)
{
    const std::string package = packageOf(state.range(0));
    runProgram(state,
        "xmllint --huge --noout " + package + " && base64 -d " + textOf(state.range(0)).string());
}
BENCHMARK(readAndDecode)->Arg(100)->UseRealTime()->Unit(benchmark::kMillisecond);

}
