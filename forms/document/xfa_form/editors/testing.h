#pragma once

#include "forms/document/xfa_form/editors/client_editor.h"
#include "forms/document/xfa_form/testing.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "pellumo/view/input.h"

// Somebody fills in a form that is drawn live, with pointer and keys. What stands in the root
// subform goes down the page.
class XFAEditingTest : public LiveXFATest {
protected:
    XFAEditingTest() { rootAttributes = "layout='tb'"; }

    void openLive(const std::string& content, const std::string& data = {})
    {
        LiveXFATest::openLive(content, data);
        ASSERT_TRUE(context && manager());
        pellumo::view::runIdle();
    }

    XFAClientManager* manager() { return context->rendering().getClientManager(); }
    PageView pageView() { return PeluView.getPageView(view); }
    XFALayoutNode place(const std::string& name)
    {
        return FindLayoutNode(manager()->getLayout(),
            FindXFAFieldNode(context.get(), xqString("form[0]." + name + "[0]")));
    }
    // Into the middle of its widget, or at a share of its width.
    void click(const std::string& name, double across = 0.5)
    {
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
    void leave() { manager()->setFocus(nullptr, activationByProgram); }

    static std::string fieldOf(
        const std::string& name, const std::string& ui, const std::string& more = {})
    {
        return "<field name='" + name + "' w='3in' h='0.4in'><ui>" + ui + "</ui>"
            + "<font typeface='Liberation Sans' size='10pt'/>" + more + "</field>";
    }
};
