/*
 * Sets up a form in a window and drives it as a user would, with clicks and keys. A test calls
 * showForm or openForm first: both fill document, view and pageView, which the other methods read.
 * After that it clicks and types into fields by name and checks the result with valueOf or
 * entryOf.
 */
#pragma once

#include "forms/fields/testing.h"
#include "forms/host/values/text.h"
#include "pellumo/testing/plugin_test.h"
#include "pellumo/view/annotations.h"
#include "pellumo/view/drawing.h"
#include "pellumo/view/saving.h"

#include <string>
#include <utility>
#include <vector>

// A form on the screen, and a person who fills it in.
class FormFillingTest : public pellumo::PluginTest {
protected:
    // Fields by name with their entries. Each has one widget of 100 by 20 on a page of 200 by 200,
    // below each other, unless its entries say where.
    void showForm(std::initializer_list<std::pair<std::string, std::string>> fields)
    {
        document = CoreTool.newScratchDoc();
        PDModel.releasePage(
            PDModel.createPage(document, -1, {0, fixedFromInt(200), fixedFromInt(200), 0}));
        // Tops go down by 30, which leaves 10 between widgets: the first gets [10 170 110 190],
        // the second [10 140 110 160].
        for (int top = 190; const auto& [name, entries] : fields) {
            add("<</Type /Annot /Subtype /Widget /T (" + name + ") /Rect [10 "
                + std::to_string(top - 20) + " 110 " + std::to_string(top)
                + "] /DA (/Helv 10 Tf 0 g) /MK <<>> " + entries + ">>");
            top -= 30;
        }
        openWindow(show(document));
    }
    void openForm(const std::string& file)
    {
        // The document is asked of the view, so the window comes first.
        openWindow(open(file));
        document = PeluView.getPDFDocument(view);
    }

    CPDField* find(const std::string& name)
    {
        return FindFieldByName(GetAllFields(document, true), FormString::plain(name));
    }
    // The field must exist and have a widget: the result of find isn't tested here. click and
    // remove rely on this too.
    PDAnnot widgetOf(const std::string& name) { return find(name)->getWidget(0)->getAnnot(); }
    std::string valueOf(const std::string& name)
    {
        CPDField* field = find(name);
        // A field that find doesn't know reads as "gone", so a test can check for its absence.
        return field ? field->getValueString(FormString::utf16).toText().utf8() : "gone";
    }
    std::string entryOf(const std::string& name, Atom key)
    {
        return FormString::fromCosObj(Cos.getDictEntry(find(name)->getDict(), key)).toText().utf8();
    }

    // In the middle of the widget, or so far from its left edge.
    void click(const std::string& name, int fromLeft = 0)
    {
        // With a widget from 20 to 120, a fromLeft of 0 clicks at 70 and 5 at 25. As 0 stands for
        // the middle, the left edge itself can't be asked for.
        const DeviceRect rect = PeluView.getAnnotRect(pageView, widgetOf(name));
        pellumo::view::click(pageView,
            fromLeft ? rect.left + fromLeft : (rect.left + rect.right) / 2,
            (rect.top + rect.bottom) / 2);
    }
    void type(std::u16string_view text) { pellumo::view::typeText(pageView, text); }
    void press(char16_t key, std::int16_t modifiers = 0)
    {
        pellumo::view::pressKey(pageView, key, modifiers);
    }
    void leave() { pellumo::view::click(pageView, -1, -1); }
    void remove(const std::string& name)
    {
        // Takes the annotation off the first page; the form's Fields array isn't touched here.
        const PDAnnot widget = widgetOf(name);
        const PDPage page = PDModel.acquirePage(document, 0);
        PDModel.removePageAnnot(page, PDModel.getPageAnnotIndex(page, widget));
        PDModel.releasePage(page);
    }

    PDDoc document = nullptr;
    ViewDoc view = nullptr;
    PageView pageView = nullptr;

private:
    void openWindow(ViewDoc window)
    {
        view = window;
        pageView = PeluView.getPageView(view);
        PeluView.drawNow(pageView);
        pellumo::view::runIdle(60);
    }
    void add(const std::string& widget)
    {
        const CosDoc objects = PDModel.getCosDoc(document);
        const CosObj field = CopyCosObject(
            objects, pellumo::cos::ObjectParser{*objects, widget, 0}.parse().handle(), false, true);
        const PDPage page = PDModel.acquirePage(document, 0);
        // Field and widget are one dictionary, so the same object goes to the end of both the
        // page's Annots and the form's Fields.
        for (CosObj array : {GetOrCreateArrayEntry(PDModel.getPageCosObj(page), "Annots"_atom),
                 GetOrCreateArrayEntry(GetAllFields(document, true)->getFormDict(), "Fields"_atom)})
            Cos.insertArrayItem(array, Cos.getArrayLength(array), field);
        PDModel.releasePage(page);
    }
};
