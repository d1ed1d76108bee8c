// An answer of 10,000 rows, and a WSDL file with 10,000 types and operations, take at most fifteen
// times as long as with 1,000.

#include "bench/text_forms.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_services/wsdl/operation_list.h"
#include "forms/document/xfa_services/wsdl/wsdl_model.h"
#include "forms/engine/base/io/protocol.h"
#include "forms/xfa/config/connections/connection_set.h"
#include "forms/xfa/form/testing.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pelu_support.h"

using namespace XFATesting;

namespace {

// With each "#" in the text replaced by the number.
std::string repeated(const benchmark::State& state, const char* text)
{
    // Numbers run from 0, and each "#" within one copy gets the same number, so names and
    // references match: copy 7 of the elements is e7 of type t:T7.
    std::string all;
    for (std::int64_t i = 0; i < state.range(0); ++i)
        all += xqString(text).replaceAll("#", std::to_string(i)).view();
    return all;
}

struct CannedProtocol final : xqProtocol {
    std::string answer;

    const char* getName() const override { return "canned"; }
    ProtocolResponse getResponse(const ProtocolRequest&, const xqString&) override
    {
        return {200, "text/xml", answer};
    }
    std::uint32_t checkAccess(const xqString&, std::uint32_t, std::uint32_t) override { return 1; }
};

// Times one run of the connection, from the canned request to the rows it fills. The document, the
// context and the empty form are made anew in each pass, so no pass meets the rows of the one
// before.
void remergingAnAnswer(benchmark::State& state)
{
    pellumo::startViewer();
    auto protocol = std::make_unique<CannedProtocol>();
    // The answer has to be filled in before the protocol is moved away, as the pointer is empty
    // after that.
    protocol->answer = "<Envelope><Body><out>" + repeated(state, "<item><n>#</n></item>")
        + "</out></Body></Envelope>";
    RegisterProtocol(std::move(protocol));
    // The row refers to all items of the answer, and its field to the n of its own item, by way of
    // "$".
    const auto imports = [](const std::string& reference) {
        return "<connect connection='ws' usage='importOnly' ref='" + reference + "'/>";
    };
    const auto packets
        = Form::packetsOf(rowsOf(imports("Body.out.item[*]") + fieldOf("n", imports("$.n"))), {},
            {.packets = "<connectionSet xmlns='http://www.xfa.org/schema/xfa-connection-set/2.8/'>"
                        "<wsdlConnection name='ws'><soapAddress>canned://h</soapAddress>"
                        "</wsdlConnection></connectionSet>"});
    for (auto _ : state) {
        state.PauseTiming();
        const PDDoc document = CoreTool.newScratchDoc();
        {
            // This block ends before closeDoc, so that form and context are gone while their
            // document is still open. The form is declared last and goes first, as it uses the
            // context's model.
            const auto context = makeRef<piDocumentContext>(document);
            context->resetModels();
            Form form(packets, nullptr, context->getAppModel());
            form.open();
            state.ResumeTiming();
            GetXFAConnectionSetModel(*form.xfa)->executeByName("ws", true);
            state.PauseTiming();
            // Indexes count from 0, so this is the last row of 1,000 and also exists among 10,000.
            // Its value is its number because the items were numbered the same way.
            if (form.value("Row[999].n") != "999")
                throw std::runtime_error("the answer has not arrived");
        }
        pellumo::model::closeDoc(document);
        // The timer must run again when the loop asks for its next pass.
        state.ResumeTiming();
    }
}

// Each message has a part of the type All, and All has one element for each of the numbered types.
// Code that expanded All anew for each message would take a million steps at 1,000 and a hundred
// million at 10,000, far beyond the allowed ratio.
void readingWSDL(benchmark::State& state)
{
    pellumo::startViewer();
    const std::string text
        = "<definitions xmlns:t='urn:t' xmlns:s='http://schemas.xmlsoap.org/wsdl/soap/' "
          "targetNamespace='urn:t'><types><schema targetNamespace='urn:t'>"
        + repeated(state, "<complexType name='T#'><attribute name='a' type='int'/></complexType>")
        + "<complexType name='All'><sequence>" + repeated(state, "<element name='e#' type='t:T#'/>")
        + "</sequence></complexType></schema></types>"
        + repeated(state, "<message name='m#'><part name='p' type='t:All'/></message>")
        + "<portType name='P'>"
        + repeated(state, "<operation name='o#'><input message='t:m#'/></operation>")
        + "</portType><binding name='B' type='t:P'>" + repeated(state, "<operation name='o#'/>")
        + "<s:binding transport='http://schemas.xmlsoap.org/soap/http'/></binding><service>"
          "<port binding='t:B'><s:address location='http://h/'/></port></service></definitions>";
    for (auto _ : state) {
        std::int64_t count = 0;
        // The callback counts the operations through the pointer. Its result is true each time, so
        // the enumeration goes on to the last one and the count can be compared with the argument.
        XFAEnumWSDLOperations(
            PeluSupport.openMemoryReadStream(text.data(), static_cast<std::uint32_t>(text.size())),
            [](const WSDLOperationInfo*, void* seen) {
                return ++*static_cast<std::int64_t*>(seen) > 0;
            },
            &count);
        xqFixedMemoryStreamFile stream(text);
        const auto document = xqWSDLDocument::load(stream, {});
        xqString root;
        // More than a check: createSchema is part of the timed work, and it runs only if the count
        // is right. It is asked for one message's part, not for each.
        if (count != state.range(0)
            || !static_cast<const xqWSDLPart*>(document->getDefinitions()
                                                   .findChild(xqWSDLNode::Kind::message)
                                                   ->findChild(xqWSDLNode::Kind::part))
                    ->createSchema(root))
            throw std::runtime_error("the file was not understood");
    }
}

BENCHMARK(remergingAnAnswer)->Arg(1'000)->Arg(10'000)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK(readingWSDL)->Arg(1'000)->Arg(10'000)->Iterations(3)->Unit(benchmark::kMillisecond);

}
