#pragma once

#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_edit_handler.h"
#include "forms/fields/support/forms_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/cos/object_parser.h"
#include "pellumo/testing/plugin_test.h"
#include "pellumo/view/annotations.h"
#include "pellumo/view/drawing.h"

#include <functional>
#include <map>
#include <string>
#include <vector>

// A form on the screen whose widgets perform what the test says on their triggers. What the types
// of fields do is written down instead.
class WidgetHandlerTest : public pellumo::PluginTest {
protected:
    WidgetHandlerTest()
    {
        self = this;
        static const bool isRegistered = [] {
            ViewActionProcs procs;
            procs.perform = [](void*, PDAction action, ViewDoc) {
                const CosObj name = Cos.getDictEntry(PDModel.getActionCosObj(action), "Do"_atom);
                self->perform(pellumo::atomName(Cos.getNameAtom(name)));
            };
            PeluView.registerActionHandler(&procs, nullptr, "Test", "");
            return true;
        }();
        static_cast<void>(isRegistered);
        spyOn<"Tx">();
        spyOn<"Button">();
        spyOn<"CheckBox">();
        spyOn<"RadioButton">();
        document = CoreTool.newScratchDoc();
        addPage();
    }

    ~WidgetHandlerTest() override
    {
        stopSpying();
        self = nullptr;
    }

    // From now on fields do what their types do.
    void stopSpying()
    {
        for (const FieldEditHandler* handler : std::exchange(replaced_, {}))
            RegisterFieldEditHandler(*handler);
    }

    void addPage()
    {
        const PDPage page = PDModel.createPage(document, PDModel.getPageCount(document) - 1,
            {0, fixedFromInt(200), fixedFromInt(200), 0});
        PDModel.releasePage(page);
    }

    // A field that is one dictionary with its widget, or with a parent another widget of that
    // field. Widgets of 80 by 20 stand below each other on the last page, six a column; their
    // triggers perform actions of their own names.
    PDAnnot add(const std::string& name, const std::string& entries, CosObj parent = nullptr)
    {
        std::string triggers;
        for (const char* trigger : {"D", "U", "E", "X", "Fo", "Bl"})
            triggers
                += std::string{"/"} + trigger + " <</S /Test /Do /" + name + "." + trigger + ">>";
        const int place = static_cast<int>(widgets.size());
        const int left = 10 + 90 * (place / 6 % 2);
        const int top = 190 - 30 * (place % 6);
        const CosObj widget = parse("<</Type /Annot /Subtype /Widget /Rect [" + std::to_string(left)
            + " " + std::to_string(top - 20) + " " + std::to_string(left + 80) + " "
            + std::to_string(top) + "] /AA <<" + triggers + ">> "
            + (parent ? "" : "/T (" + name + ") ") + entries + ">>");
        const PDPage page = PDModel.acquirePage(document, PDModel.getPageCount(document) - 1);
        append(GetOrCreateArrayEntry(PDModel.getPageCosObj(page), "Annots"_atom), widget);
        PDModel.releasePage(page);
        if (parent) {
            Cos.putDictEntry(widget, "Parent"_atom, parent);
            append(GetOrCreateArrayEntry(parent, "Kids"_atom), widget);
        } else {
            append(getFields(), widget);
        }
        return widgets[name] = PDModel.annotFromCosObj(widget);
    }

    // For widgets of its own.
    CosObj addField(const std::string& name, const std::string& entries)
    {
        const CosObj field = parse("<</T (" + name + ") " + entries + ">>");
        append(getFields(), field);
        return field;
    }

    void setTrigger(const std::string& name, Atom trigger, const std::string& action)
    {
        const CosObj widget = PDModel.getAnnotCosObj(widgets[name]);
        Cos.putDictEntry(Cos.getDictEntry(widget, "AA"_atom), trigger, parse(action));
    }

    CosObj parse(const std::string& text)
    {
        const CosDoc objects = PDModel.getCosDoc(document);
        return CopyCosObject(
            objects, pellumo::cos::ObjectParser{*objects, text, 0}.parse().handle(), false, true);
    }

    void showForm()
    {
        shown = show(document);
        pageView = PeluView.getPageView(shown);
        PeluView.drawNow(pageView);
        log.clear();
    }

    void remove(const std::string& name)
    {
        const PDPage page = PDModel.acquirePage(document, PeluView.getCurrentPageNum(pageView));
        PDModel.removePageAnnot(page, PDModel.getPageAnnotIndex(page, widgets[name]));
        PDModel.releasePage(page);
    }

    DevicePoint centreOf(const std::string& name)
    {
        const DeviceRect rect = PeluView.getAnnotRect(pageView, widgets[name]);
        return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
    }
    void click(const std::string& name)
    {
        const auto [x, y] = centreOf(name);
        pellumo::view::click(pageView, x, y);
    }

    // What the page view would ask.
    ViewAnnotHandler& handlerOf(const std::string& name)
    {
        return *pellumo::view::annotHandler(widgets[name]);
    }

    std::vector<std::string> takeLog() { return std::exchange(log, {}); }

    static inline WidgetHandlerTest* self = nullptr;
    PDDoc document = nullptr;
    ViewDoc shown = nullptr;
    PageView pageView = nullptr;
    std::map<std::string, PDAnnot> widgets;
    std::map<std::string, std::function<void()>> when; // "name.trigger": what happens then
    std::vector<std::string> log;

private:
    static void append(CosObj array, CosObj item)
    {
        Cos.insertArrayItem(array, Cos.getArrayLength(array), item);
    }

    CosObj getFields()
    {
        return GetOrCreateArrayEntry(GetAllFields(document, true)->getFormDict(), "Fields"_atom);
    }

    void perform(const std::string& name)
    {
        log.push_back(name);
        if (const auto action = when.find(name); action != when.end())
            action->second();
    }

    static void note(const char* what, PDAnnot annotation)
    {
        for (const auto& [name, widget] : self->widgets)
            if (PDModel.annotsEqual(widget, annotation))
                self->log.push_back(name + " " + what);
    }

    template <detail::AtomName type> void spyOn()
    {
        static const FieldEditHandler spy = [] {
            FieldEditHandler handler;
            handler.getType = [] { return Atom{detail::cachedAtom<type>}; };
            handler.tracksPress = handler.getType() != "Tx"_atom;
            handler.draw = [](PDAnnot annotation, PageView, bool, const DeviceRect*) {
                if (formsState->pointerTracking)
                    note("draw with pointer", annotation);
                return false;
            };
            handler.keyDown = [](PDAnnot annotation, PageView, std::uint16_t, std::int16_t) {
                note("key", annotation);
                return true;
            };
            handler.focusChanged = [](PDAnnot annotation, PageView, bool gained) {
                note(gained ? "gains focus" : "loses focus", annotation);
                return true;
            };
            handler.mouseDown = [](PDAnnot annotation, PageView, std::int32_t, std::int32_t,
                                    std::int16_t, std::int16_t) { note("mouse down", annotation); };
            handler.activate = [](PDAnnot annotation, PageView) { note("activate", annotation); };
            handler.beginEdit = [](PDAnnot annotation, PageView, const FocusRecord*) {
                note("begin edit", annotation);
            };
            return handler;
        }();
        if (const FieldEditHandler* before = FindFieldEditHandler(spy.getType());
            before && before != &spy)
            replaced_.push_back(before);
        RegisterFieldEditHandler(spy);
    }

    std::vector<const FieldEditHandler*> replaced_;
};
