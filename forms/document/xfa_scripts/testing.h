/*
 * Gives tests a blank PDF whose document context carries XFA packets, so that scripts and events
 * run in a live form. openXFA makes packets from content and data and passes them to openPackets,
 * which sets up the context and the form; click, evaluate, js and formCalc then work on these two
 * members. One of the open methods must therefore come first.
 */
#pragma once

#include "forms/document/scripts/testing.h"
#include "forms/document/xfa_form/above/scripts.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/xfa/dom/events/event_info.h"
#include "forms/xfa/form/testing.h"

#include <gmock/gmock.h>

namespace XFATesting {

// CDATA lets a script hold < and & as they are, but the text must not contain "]]>". The
// attributes are inserted as written.
inline std::string javaScript(const std::string& text, const std::string& attributes = {})
{
    return "<script contentType='application/x-javascript' " + attributes + "><![CDATA[" + text
        + "]]></script>";
}

}

// A blank PDF on the screen whose context has the packets of an XDP, with both languages running as
// they do for the person.
class XFAScriptTest : public FormScriptTest {
protected:
    void TearDown() override
    {
        // The form works on the context's app model, so it goes before the base class takes the
        // document down.
        form.reset();
        FormScriptTest::TearDown();
    }

    // Merged, initialized and calculated.
    void openPackets(const XFATesting::Form::Packets& packets)
    {
        // On a second opening, the old form must go before its context is replaced.
        form.reset();
        showForm({});
        context = makeRef<piDocumentContext>(document);
        RegisterDocumentContext(document, context);
        context->resetModels();
        form = std::make_unique<XFATesting::Form>(packets, nullptr, context->getAppModel());
        // Installed before the form opens, so that scripts run by the opening find the services.
        InstallXFAWebServices(*context);
        form->open();
    }
    void openXFA(const std::string& content, const std::string& data = {},
        const std::string& version = "3.6")
    {
        XFATesting::Form::Options options;
        options.version = version;
        openPackets(XFATesting::Form::packetsOf(content, data, options));
    }

    void click(XFANodeImpl& node)
    {
        XFAEventInfo event;
        event.name = XFAActivityCode::click;
        event.target = &node;
        context->events().fireEvent(XFAActivity::click, &node, event);
    }

    // The result of a script of that node as a text; of a failed one, the console's line.
    std::string evaluate(const char* language, const std::string& script, const std::string& node)
    {
        // Cleared so that a line found afterwards comes from this script. An error comes first,
        // then the last console line, then the result: a script that prints "a" and returns 5
        // gives "a".
        console.clear();
        const XFAScriptValue result = form->at(node).evaluateScript(
            xqString(script), xqString(std::string("application/x-") + language));
        form->settle();
        if (result.isError())
            return "error " + std::to_string(result.getError().getFirstMessageId());
        return !console.empty() ? console.back()
            : result.isNull()   ? "null"
                                : result.toString().c_str();
    }
    std::string js(const std::string& script, const std::string& node = "$")
    {
        return evaluate("javascript", script, node);
    }
    std::string formCalc(const std::string& script, const std::string& node = "$")
    {
        return evaluate("formcalc", script, node);
    }

    xqRef<piDocumentContext> context;
    std::unique_ptr<XFATesting::Form> form;
};
