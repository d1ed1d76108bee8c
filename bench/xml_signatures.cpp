// Signs and verifies a data set, from its file to its file, beside xmlsec1. Ten times the rows may
// take fifteen times as long.

#include "bench/viewer.h"
#include "forms/xfa/security/dsig/dom_signature.h"
#include "forms/xfa/security/pki/host_pki.h"
#include "forms/xfa/security/xml/testing.h"
#include "pellumo/api/plugin.h"
#include "pellumo/security/testing.h"

#include <benchmark/benchmark.h>

namespace {

using pellumo::keys;

// The values travel as the second argument of each benchmark, so byId shows as byPath:0 and byPath
// as byPath:1.
enum Reference { byId, byPath };

xqFileId file(const char* name)
{
    return xqFileId(xqString((keys().folder / name).string()));
}

// With the signature inside the data.
void sign()
{
    piXFAPellumoPKI pki;
    const xqDocument document = LoadXMLFile(file("rows.xml"));
    // The data must be the first child of the root, so prepare writes no white space between the
    // two tags. It is both the one node to sign and the parent of the signature.
    const xqNode data = document->getDocumentElement()->getFirstChild();
    DomSignature(pki).sign({&data, 1}, data.get(), {});
    SaveXMLToFile(*document, file("signed.xml"), "UTF-8");
}

// Runs as the benchmarks' Setup, outside the timing. It signs once itself, because Verify and both
// runs of xmlsec1 need a signed.xml that fits the current arguments.
void prepare(const benchmark::State& state)
{
    pellumo::startViewer();
    static const pellumo::KeyHolder person;
    person.own({"ann"});

    // The Id is all that differs between the two kinds of input: without it, the signature has no
    // name by which to refer to the data.
    std::string text = state.range(1) == byId ? "<datasets><data Id='d'>" : "<datasets><data>";
    for (int row = 0; row < state.range(0); ++row) {
        const std::string number = std::to_string(row);
        text += "<row kind='order'><name>Customer " + number
            + "</name><city>Town &amp; more</city><total>" + number + ".25</total></row>";
    }
    keys().write("rows.xml", text + "</data></datasets>");
    sign();
}

void runXmlsec(benchmark::State& state, const std::string& arguments)
{
    for (auto _ : state) {
        // --id-attr tells xmlsec1 that Id on data is an identifier. Without a DTD it couldn't
        // resolve the reference otherwise.
        if (!keys().run("xmlsec1 " + arguments + " --id-attr:Id data signed.xml").succeeded)
            state.SkipWithError("xmlsec1 fails");
    }
}

void Sign(benchmark::State& state)
{
    for (auto _ : state)
        sign();
}

void Verify(benchmark::State& state)
{
    for (auto _ : state) {
        piXFAPellumoPKI pki;
        const xqDocument document = LoadXMLFile(file("signed.xml"));
        // From the root to the data and to its last child, which is where sign has put the
        // signature.
        const xqNodeImpl* signature
            = document->getDocumentElement()->getFirstChild()->getLastChild();
        if (DomSignature(pki).verify(signature, {}) != SignatureStatus::valid)
            state.SkipWithError("the signature is not valid");
    }
}

void SignWithXmlsec(benchmark::State& state)
{
    // xmlsec1 takes the signature already in signed.xml as its template and signs anew. It writes
    // to another file, so that each iteration starts from the same input.
    runXmlsec(state, "--sign --privkey-pem ann.key --trusted-pem authority.pem --output again.xml");
}

void VerifyWithXmlsec(benchmark::State& state)
{
    runXmlsec(state, "--verify --trusted-pem authority.pem");
}

template <Reference last> void sizes(benchmark::internal::Benchmark* benchmark)
{
    // Crosses both row counts with the references from byId to last: sizes<byPath> gives four
    // cases, sizes<byId> two. Real time is needed because xmlsec1 works in a process of its own,
    // whose CPU time the benchmark's doesn't include.
    benchmark->ArgsProduct({{10'000, 100'000}, benchmark::CreateDenseRange(byId, last, 1)})
        ->ArgNames({"rows", "byPath"})
        ->Setup(prepare)
        ->UseRealTime()
        ->Unit(benchmark::kMillisecond);
}

}

BENCHMARK(Sign)->Apply(sizes<byPath>);
BENCHMARK(Verify)->Apply(sizes<byPath>);
// By path, xmlsec1 is quadratic.
BENCHMARK(SignWithXmlsec)->Apply(sizes<byId>);
BENCHMARK(VerifyWithXmlsec)->Apply(sizes<byId>);
