// Rows of a form in an open document: calculating them in each language, removing them, registering
// their images and ordering their fields. Ten times the rows may take fifteen times as long.

#include "bench/text_forms.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/xfa/form/testing.h"
#include "forms/xfa/layout/images/image_service.h"
#include "forms/xfa/layout/traversal/traversal_service.h"
#include "pellumo/api/core_tool.h"

using namespace XFATesting;

namespace {

const std::string formCalc = calculation("price * count");
const std::string javaScript
    = "<calculate><script contentType='application/x-javascript'>"
      "var cost = price.rawValue; cost * count.rawValue</script></calculate>";

// Only the work is timed, on rows that have been merged and not yet calculated.
template <class Prepare, class Work>
void measure(benchmark::State& state, const std::string& amount, Prepare prepare, Work work)
{
    pellumo::startViewer();
    std::string data;
    for (std::int64_t i = 0; i < state.range(0); ++i)
        data += "<Row><price>" + std::to_string(i) + "</price><count>2</count></Row>";
    const auto packets
        = Form::packetsOf(rowsOf(fieldOf("price", "<traversal><traverse ref='amount'/></traversal>")
                              + fieldOf("count") + fieldOf("amount", amount)),
            data);
    for (auto _ : state) {
        state.PauseTiming();
        const PDDoc document = CoreTool.newScratchDoc();
        {
            const auto context = makeRef<piDocumentContext>(document);
            RegisterDocumentContext(document, context);
            context->resetModels();
            Form form(packets, nullptr, context->getAppModel());
            form.model().doMerge({.runsInitialize = false});
            prepare(form);
            state.ResumeTiming();
            work(form);
            state.PauseTiming();
            UnregisterDocumentContext(document);
        }
        pellumo::model::closeDoc(document);
        state.ResumeTiming();
    }
}

void nothing(Form&) { }

void calculateAll(Form& form)
{
    form.model().runCalculations(true, nullptr);
    if (form.value("Row[7].amount") != "14")
        throw std::runtime_error("nothing was calculated");
}

void calculate(benchmark::State& state, const std::string& script)
{
    measure(state, script, nothing, calculateAll);
}

void removeRows(benchmark::State& state, const std::string& script)
{
    measure(state, script, calculateAll, [&](Form& form) {
        for (auto row = static_cast<std::int32_t>(state.range(0)); row-- > 0;)
            form.rows().removeInstance(row);
    });
}

void registerImages(benchmark::State& state)
{
    measure(state, {}, nothing, [](Form& form) {
        XFAImageService images(nullptr);
        for (XFANodeImpl* row : form.at("$").children())
            if (XFANodeImpl* field = row->getChildByName("price"_xa))
                images.registerImage(field);
    });
}

void place(XFANodeImpl& node, XFALayoutNodeImpl& parent)
{
    const XFALayoutNode piece = makeRef<XFALayoutNodeImpl>(node);
    piece->setPosition({{}, {MeasureUnit::point, -std::int64_t(parent.getChildCount())}});
    parent.appendChild(*piece);
    for (XFANodeImpl* child : node.children())
        if (child->isContainer())
            place(*child, *piece);
}

void orderFields(benchmark::State& state)
{
    XFALayout layout;
    const auto layOut = [&](Form& form) {
        layout.clearPages();
        layout.addPage(makeRef<XFALayoutNodeImpl>(form.model()));
        place(form.at("$"), *layout.getPage(0));
    };
    measure(state, {}, layOut, [&](Form&) {
        XFALayoutNodeList order;
        XFATraversalService(layout).computeTraversalOrder(order, 0, true);
    });
}

void sizes(benchmark::internal::Benchmark* benchmark)
{
    benchmark->Arg(1000)->Arg(10'000)->Iterations(3)->Unit(benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(calculate, formcalc, formCalc)->Apply(sizes);
BENCHMARK_CAPTURE(calculate, javascript, javaScript)->Apply(sizes);
BENCHMARK_CAPTURE(removeRows, formcalc, formCalc)->Apply(sizes);
BENCHMARK_CAPTURE(removeRows, javascript, javaScript)->Apply(sizes);
BENCHMARK(registerImages)->Apply(sizes);
BENCHMARK(orderFields)->Apply(sizes);

}
