/*
 * Supplies tests with a dynamic XFA form that is filled in through simulated input. openLive
 * writes template and data into one XDP file, has a script make a PDF of it, and opens that. The
 * other helpers find a field's layout node by name, turn it into a place on the screen and send
 * clicks or keys there. They rely on the manager, so openLive has to succeed first.
 */
#pragma once

#include "forms/util/screen/current_page.h"
#include "forms/xfa/client/display/xfa_display.h"
#include "forms/xfa/client/editing/client_editor.h"
#include "forms/xfa/client/editors/host_manager.h"
#include "forms/xfa/client/rendering/form_rendering.h"
#include "forms/xfa/client/testing.h"
#include "forms/xfa/layout/layout_queries.h"
#include "forms/xfa/layout/pass/zazo_form_layout.h"
#include "pellumo/view/input.h"

// A dynamic form on the screen, drawn live, and somebody who fills it in with pointer and keys.
class LiveXFATest : public StaticXFATest {
protected:
    LiveXFATest() { setenv("PELLUMO_LIVE_FORMS", "1", 1); }
    ~LiveXFATest() override { unsetenv("PELLUMO_LIVE_FORMS"); }

    // What stands in the root subform, which goes down the page.
    void openLive(const std::string& content, const std::string& data = {})
    {
        // The data goes into an element named form, like the root subform, so that the two bind by
        // name. Without data that element is empty.
        bench.write("form.xdp",
            "<xfa><template xmlns='http://www.xfa.org/schema/xfa-template/3.3/'>"
            "<subform name='form' locale='en_US' layout='tb'><pageSet><pageArea>"
            "<contentArea x='1in' y='1in' w='6in' h='9in'/><medium short='8.5in' long='11in'/>"
            "</pageArea></pageSet>"
                + content
                + "</subform></template><xfa:datasets "
                  "xmlns:xfa='http://www.xfa.org/schema/xfa-data/1.0/'><xfa:data><form>"
                + data + "</form></xfa:data></xfa:datasets></xfa>");
        const std::string script
            = std::filesystem::absolute("resources/test-forms/xfa/to_pdf.py").string();
        const auto made = bench.run("python3 " + script + " form.xdp form.pdf --dynamic");
        ASSERT_TRUE(made.succeeded) << made.errors;
        openFile("form.pdf");
        ASSERT_TRUE(context && manager());
        // Lets work that was put off until idle time finish before the first input.
        pellumo::view::runIdle();
    }

    piXFAClientManager* manager()
    {
        // Null when the form has no driver, which is what openLive checks.
        return static_cast<piXFAClientManager*>(context->rendering().getZazoFormLayoutDriver());
    }
    PageView pageView() { return PeluView.getPageView(view); }
    XFALayoutNode place(const std::string& name)
    {
        return FindLayoutNode(manager()->getLayout(),
            FindXFAFieldNode(context.get(), xqString("form[0]." + name + "[0]")));
    }
    // Into the middle of its widget, or at a share of its width.
    void click(const std::string& name, double across = 0.5)
    {
        // A widget from 100 to 300 and a share of 0.25 give x = 100 + 50 = 150. The field has to
        // be laid out, as its node is dereferenced.
        const DeviceRect rect = manager()->getDisplay().getNodeDeviceRect(*place(name), true);
        pellumo::view::click(pageView(),
            rect.left + static_cast<std::int32_t>((rect.right - rect.left) * across),
            (rect.top + rect.bottom) / 2);
    }
    void keys(std::u16string_view typed) { pellumo::view::typeText(pageView(), typed); }
    void key(char16_t pressed, std::int16_t modifiers = 0)
    {
        pellumo::view::pressKey(pageView(), pressed, modifiers);
    }
    // Ends the edit without a key or a press, and without moving to another field as Tab would.
    void leave() { manager()->setFocus(nullptr, activationByProgram); }

    // `ui` and `more` are markup that is inserted as it stands. The fixed typeface and size keep
    // the text's extent from depending on a default font.
    static std::string fieldOf(
        const std::string& name, const std::string& ui, const std::string& more = {})
    {
        return "<field name='" + name + "' w='3in' h='0.4in'><ui>" + ui + "</ui>"
            + "<font typeface='Liberation Sans' size='10pt'/>" + more + "</field>";
    }
};
