/*
 * Builds forms from short pieces of XML and drives them as an application would. A Form wraps
 * template and data into one package, loads it and installs services that write to its log;
 * opening it then merges, runs the initialize events and calculates. Changes made with type, fire
 * and run end in settle, so what is read afterwards has been recalculated. Results are compared as
 * short texts: single values, outlines, saved XML, the log and the error ids. The functions at the
 * end make the template pieces that a Form takes as content.
 */
#pragma once

#include "forms/document/xfa_scripts/formcalc/formcalc_handler.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/data/testing.h"
#include "forms/xfa/dom/host/host_pseudo_model.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "forms/xfa/form/nodes/instance_manager.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/testing.h"

// Does for a form what the document's layer does, and keeps a log in place of a person and a
// server.
namespace XFATesting {

using Log = std::vector<std::string>;

inline std::string nameOf(XFANodeImpl& node)
{
    return std::string(node.getName().view());
}

// Scripts write to the log with `xfa.host.messageBox`.
struct LoggingHost : XFAHostPseudoModelImpl {
    // Not owned, and written through without a test, so it must be set before a script can call
    // messageBox.
    Log* log = nullptr;
    bool calculates = true;

    // Logs the text alone and answers 1 at once, whatever the other arguments ask for, so a script
    // does not wait.
    std::int32_t messageBox(
        const xqString& text, const xqString&, std::int32_t, std::int32_t) override
    {
        log->emplace_back(text.view());
        return 1;
    }
    bool getCalculationsEnabled() override { return calculates; }
    void setCalculationsEnabled(bool isOn) override { calculates = isOn; }
};

// Logs and counts failed tests. Copies share the log through the pointer but each has its own
// count.
struct LoggingValidate : XFAValidateService {
    Log* log = nullptr;

    // A null test that fails on field A with the message "Needed" logs "null A: Needed", and
    // without a message "null A". The result is false throughout, so that the handlers below can
    // return it as their answer.
    bool fail(const char* test, XFANodeImpl& node, const xqString& message)
    {
        ++failureCount;
        log->push_back(std::string(test) + " " + nameOf(node) + (message.isEmpty() ? "" : ": ")
            + message.c_str());
        return false;
    }
    // The copy keeps the log and the switches of this service; just the count starts anew.
    std::unique_ptr<XFAValidateService> createRun() const override
    {
        auto run = std::make_unique<LoggingValidate>(*this);
        run->resetFailureCount();
        return run;
    }
    // Turns the result of fail round, so this handler answers true where the other three answer
    // false.
    bool scriptTestFailed(XFANodeImpl& node, const xqString&, const xqString&,
        const xqString& message, bool&) override
    {
        return !fail("script", node, message);
    }
    bool nullTestFailed(XFANodeImpl& node, const xqString& message, bool&) override
    {
        return fail("null", node, message);
    }
    // Beside logging, this sets disablesAll for the caller, which the null test leaves untouched.
    bool formatTestFailed(XFANodeImpl& node, const xqString& message, bool& disablesAll) override
    {
        disablesAll = true;
        return fail("format", node, message);
    }
    bool barcodeTestFailed(XFANodeImpl& node, const xqString&) override
    {
        return fail("barcode", node, {});
    }
    // Passes when no character other than a digit is found: "0123" passes, "12a" does not, and an
    // empty value passes too.
    bool testBarcode(XFANodeImpl&, const xqString&, const xqString& value) override
    {
        return value.view().find_first_not_of("0123456789") == std::string_view::npos;
    }
};

// Attributes are written with apostrophes, so that expected texts can stand in C++ literals
// without escapes.
inline std::string savedXML(XFANodeImpl& node)
{
    xqMemoryStreamFile stream;
    const xqXMLSaveOptions options{.format = xqXMLSaveOptions::Format::compact,
        .hasDeclaration = false,
        .usesApostrophes = true};
    node.saveXML(stream, &options);
    return std::string(stream.getData());
}

// The services hold a pointer to this object and to its log, so it must stay where it is and
// cannot be copied. The order of the members counts as well: xfa is declared last and released
// first, while the log, the functions and the host are still there.
struct Form {
    struct Options {
        std::string root; // further attributes of the root subform, "form"
        std::string description;
        std::string version = "3.6";
        // XML put behind the template and the data as it stands, so it must consist of whole
        // elements.
        std::string packets;
    };
    // A type of its own, so that a whole package is not mistaken for the template content that the
    // other constructor takes as a string.
    struct Packets {
        std::string xml;
    };

    Log log;
    // What the services do beside writing to the log.
    std::function<void(const XFASubmitRequest&)> onSubmit;
    std::function<void()> onExecute;
    // While this is empty, Server reports itself blocked; its exchange calls the function without
    // a test.
    std::function<std::string(const std::string& request)> server;
    const xqRef<LoggingHost> host = makeRef<LoggingHost>();
    XFAAppModel xfa;

    // Loaded, and not yet merged; without a model, into one whose `$host` writes to the log.
    explicit Form(const Packets& packets, PKI_Base* digests = nullptr, XFAAppModel given = nullptr)
        : xfa(given ? given : makeRef<XFAAppModelImpl>())
    {
        // A given model must bring its own factories, script handler and host. The host of this
        // object is then not connected, and the log gets just what the services write.
        if (!given) {
            xfa->addFactory(CreateXFATemplateModelFactory());
            xfa->addFactory(NewXFAConfigurationModelFactory());
            xfa->addFactory(NewXFALocaleSetModelFactory());
            xfa->addFactory(makeRef<XFADataModelFactoryImpl>());
            xfa->addScriptHandler(XFAFormCalcScriptHandler(*xfa));
            host->log = &log;
            xfa->addPseudoModel("$host"_xa, host);
        }
        xqFixedMemoryStreamFile stream(packets.xml);
        XFAXMLStorage().loadStream(*xfa, stream, {});
        // The test has to come before installServices, since model() follows the pointer without
        // looking.
        if (!GetXFAFormModel(xfa.get(), true))
            ThrowEngineError(EngineError::internal);
        installServices(digests);
    }
    // Opened. The data is what stands in the record; without any there is no such packet.
    explicit Form(
        const std::string& content, const std::string& data = {}, const Options& options = plain())
        : Form(packetsOf(content, data, options))
    {
        // The other constructor has installed the services by now, so events of the first merge
        // already reach the log.
        open();
    }
    Form(const Form&) = delete;

    // Serves as default argument in place of empty braces, which common compilers reject here: the
    // member initializers of Options are not usable until Form is complete.
    static Options plain() { return {}; }
    // The data is wrapped in an element with the name of the root subform: "<A>1</A>" becomes
    // "<form><A>1</A></form>".
    static Packets packetsOf(
        const std::string& content, const std::string& data = {}, const Options& options = plain())
    {
        // The further attributes land in the start tag behind name and locale, so they must not
        // repeat these two, or the XML is not well-formed.
        const std::string root
            = "<subform name='form' locale='en_US' " + options.root + ">" + content + "</subform>";
        // A description alone is enough for the packet, which then has no record in it.
        const bool hasData = !data.empty() || !options.description.empty();
        return {xdpWith(templateOf(root, options.version)
            + (hasData ? datasetsOf(
                   data.empty() ? "" : "<form>" + data + "</form>", options.description)
                       : "")
            + options.packets)};
    }

    XFAFormModelImpl& model() const { return *GetXFAFormModel(xfa.get()); }
    // Merges without the initialize events and runs them in a step of their own, before the first
    // calculation.
    void open()
    {
        model().doMerge({.runsInitialize = false, .restoresState = true});
        model().runInitializeEvents();
        const auto handler = model().getValidateService()->createRun();
        // Switched off on this run alone, which is a copy. A newly opened form thus logs no
        // failure of these three kinds, while script tests are not switched off; settle later uses
        // the model's own service with its own switches.
        handler->nullTestEnabled = handler->formatTestEnabled = handler->barcodeTestEnabled = false;
        model().runCalculations(true, handler.get());
    }
    void settle() const { model().runCalculations(false, model().getValidateService().get()); }

    // From the root subform; it must be there.
    template <class Node = XFANodeImpl> Node& at(const std::string& expression) const
    {
        // The cast of a null pointer gives null, so a path that leads nowhere and one that leads
        // to a node of another type end in the same exception.
        auto* node
            = dynamic_cast<Node*>(model().getFormRoot()->resolveNode(xqString(expression)).get());
        if (!node)
            throw std::runtime_error("nothing at " + expression);
        return *node;
    }
    XFAFormFieldImpl& field(const std::string& expression) const
    {
        return at<XFAFormFieldImpl>(expression);
    }
    // The default is the manager of the rows that rowsOf makes, whose name is that of the subform
    // behind an underscore.
    XFAFormInstanceManagerImpl& rows(const std::string& expression = "_Row") const
    {
        return at<XFAFormInstanceManagerImpl>(expression);
    }
    // A null value reads "null", which tells it from an empty one, which reads "".
    std::string value(const std::string& expression) const
    {
        const xqString text = GetXFARawValueText(at(expression));
        return text.isNull() ? "null" : text.c_str();
    }
    void type(const std::string& expression, const std::string& text) const
    {
        SetXFARawValue(at(expression), xqString(text));
        settle();
    }
    // What the event itself logs stands before what the calculation adds.
    void fire(const std::string& activity, const std::string& expression) const
    {
        model().executeEvent(xqString(activity), &at(expression));
        settle();
    }
    // The script runs on the root subform. A failing one does not throw: its message is returned
    // in place of the result, to be compared like any other text.
    std::string run(const std::string& script) const
    {
        const XFAScriptValue result = model().getFormRoot()->evaluateScript(xqString(script), {});
        settle();
        return result.isError() ? result.getError().getMessageText().c_str()
                                : result.toString().c_str();
    }

    // In short: "(field=1 Row(field=2))", without the root's name.
    static std::string outline(XFANodeImpl& node)
    {
        // An exclusion group ends the descent like a field: its own value is shown, not its
        // members.
        if (node.getTag() == XFATag::field || node.getTag() == XFATag::exclGroup)
            return nameOf(node) + "=" + GetXFARawValueText(node).c_str();
        std::string inside;
        for (XFANodeImpl* child : node.children())
            if (child->isContainer() && child->getTag() != XFATag::variables)
                inside += (inside.empty() ? "" : " ") + outline(*child);
        // The root is known by having the model as its parent. Other containers carry their name,
        // and one with nothing to show reads "Row()".
        return (node.getParent() == node.getModel() ? "" : nameOf(node)) + "(" + inside + ")";
    }
    std::string outline() const { return outline(*model().getFormRoot()); }
    std::string data() const
    {
        // The first record must exist. The namespace is spelled out because the members called
        // outline hide the function meant here, and the record's name is then cut from the front
        // by its length.
        XFANodeImpl& record = *model().getDataModel()->getAliasNode()->getFirstChild();
        return XFATesting::outline(record).substr(record.getName().view().size());
    }
    std::string save() const
    {
        xqMemoryStreamFile stream;
        XFAXMLStorage().saveXDP({}, stream, xfa->children().snapshot(), "format=\"raw\"");
        return std::string(stream.getData());
    }
    // These two since they were last asked for.
    Log takeLog() { return std::exchange(log, {}); }
    std::vector<std::uint16_t> takeErrors() const
    {
        std::vector<std::uint16_t> ids;
        // One id stands for each error, that of its first message.
        for (const xqExFull& error : xfa->getErrorList())
            ids.push_back(error.getFirstMessageId());
        xfa->clearErrorList();
        return ids;
    }

private:
    // Gives a service its clone by copying the whole of Self, so a copy keeps the pointer to the
    // form and logs to the same place. Self must be the class that derives from this one.
    template <class Service, class Self> struct Of : Service {
        Form* form = nullptr;
        std::unique_ptr<Service> clone() const override
        {
            return std::make_unique<Self>(static_cast<const Self&>(*this));
        }
    };
    // The line is logged before onSubmit is called, so it is there even if that function throws. A
    // target T with the packets template and datasets gives "submit T template datasets".
    struct Submit : Of<XFASubmitService, Submit> {
        void submit(const XFASubmitRequest& request) override
        {
            std::string line = std::string("submit ") + request.target.c_str();
            for (const xqString& name : request.packetNames)
                line += std::string(" ") + name.c_str();
            form->log.push_back(line);
            if (form->onSubmit)
                form->onSubmit(request);
        }
        void setExecEventPacket(XFAPacketImpl* packet) override
        {
            // Null stands for no packet and logs nothing.
            if (packet)
                form->log.push_back(savedXML(*packet));
        }
    };
    struct Execute : Of<XFAExecuteService, Execute> {
        void execute(const xqString& connection, XFARunAt, XFAExecuteType) override
        {
            form->log.push_back(std::string("execute ") + connection.c_str());
            if (form->onExecute)
                form->onExecute();
        }
    };
    struct Server : Of<XFAServerExchange, Server> {
        bool isBlocked() override { return !form->server; }
        xqString exchange(const xqString& request) override
        {
            return xqString(form->server(request.c_str()));
        }
        // Merges with the default options, not with the two that open sets.
        void refresh() override { form->model().doMerge({}); }
    };

    // The services are locals that end with this function, so their pointers must be set before
    // they are handed over: copies have to carry them already.
    void installServices(PKI_Base* digests)
    {
        LoggingValidate validate;
        Submit submit;
        Execute execute;
        Server exchange;
        validate.log = &log;
        submit.form = execute.form = exchange.form = this;
        model().setValidateService(validate);
        model().setSubmitService(&submit);
        model().setExecuteService(&execute);
        model().setServerHandler(&exchange);
        // Replaces the settings as a whole; those not named here get their defaults. Without
        // digests, saving computes no checksum.
        model().settings = {.runScripts = XFARunScripts::client,
            .validatesBeforeSubmit = true,
            .validatesBeforeExecute = true,
            .digestService = digests};
    }
};

// Pieces of templates.

inline std::string fieldOf(const std::string& name, const std::string& content = {})
{
    // As in the functions below, the arguments go into the XML unescaped: a name must not contain
    // an apostrophe, and the content must be well-formed.
    return "<field name='" + name + "'>" + content + "</field>";
}
inline std::string subformOf(const std::string& name, const std::string& content)
{
    return "<subform name='" + name + "'>" + content + "</subform>";
}
// By default there may be any number of rows, since a maximum of -1 sets no limit, and none is
// required.
inline std::string rowsOf(const std::string& content, const std::string& occur = "min='0' max='-1'")
{
    return subformOf("Row", "<occur " + occur + "/>" + content);
}
inline std::string boundTo(const std::string& reference)
{
    return "<bind match='dataRef' ref='" + reference + "'/>";
}
inline const std::string unbound = "<bind match='none'/>";
// No content type is given, so the script is read as FormCalc, the default of XFA.
inline std::string calculation(const std::string& script)
{
    return "<calculate><script>" + script + "</script></calculate>";
}
// The last argument goes into the start tag of the event and so must consist of attributes.
inline std::string on(
    const std::string& activity, const std::string& script, const std::string& more = {})
{
    return "<event activity='" + activity + "' " + more + "><script>" + script
        + "</script></event>";
}
// Writes "activity name" to the log.
inline std::string logs(const std::string& activity, const std::string& more = {})
{
    // Concat is a FormCalc function, and $ is the object that has the event: "enter" on field A
    // logs "enter A".
    return on(activity, "xfa.host.messageBox(Concat(\"" + activity + " \", $.name))", more);
}

}
