/*
 * Gives layout tests a fresh three-page document in form-edit mode, and short helpers to put
 * widgets on its pages and select them. SetUp makes the document and hands it to edit, which sets
 * the view and document that the other helpers rely on. Widgets are created straight through the
 * document model and then attached to a field by name, so several calls with one name can build up
 * a field with several widgets.
 */
#pragma once

#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/values/text.h"
#include "forms/tools/authoring/properties/property_handler.h"
#include "forms/util/pdf/held_page.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/ui/authoring/widget_selection.h"
#include "pellumo/ui/testing.h"

// A document in the layout of form-edit mode, whose fields are made without any tool or defaults.
class LayoutTest : public pellumo::ui::DialogTest {
protected:
    void SetUp() override
    {
        // The host forgets property handlers when its windows close, as they do after each test.
        pellumo::ui::closeAllWindows();
        TermWidgetPropertyHandler();
        InitWidgetPropertyHandler();
        const PDDoc empty = pellumo::model::newScratchDoc();
        // Each page goes behind the one before it, at -1, 0 and 1, and is released at once because
        // the document keeps it.
        for (int i = 0; i < 3; ++i)
            PDModel.releasePage(
                PDModel.createPage(empty, i - 1, {0, fixedFromInt(800), fixedFromInt(600), 0}));
        edit(show(empty));
    }
    // A test can call this again with another document; view and document have to change together,
    // as the helpers use both.
    void edit(ViewDoc shown)
    {
        view = shown;
        document = PeluView.getPDFDocument(view);
        PeluViewUserInterface.setFormEditMode(view, 0);
    }

    static FormString plain(const std::string& text) { return FormString::plain(text); }
    CPDField* field(const std::string& name) const
    {
        return FindFieldByName(GetAllFields(document, true), plain(name));
    }
    HeldPage page(int index) const { return HeldPage::own(PDModel.acquirePage(document, index)); }

    // Behind the annotation of that index; -2 is the last. Null when the name can't be had.
    PDAnnot add(const std::string& name, const char* type = "Tx", int pageIndex = 0, int after = -2)
    {
        // Keeps the page acquired through both the creation and a possible removal.
        const HeldPage held = page(pageIndex);
        const PDAnnot annotation = PDModel.createPageAnnot(held.get(), after, "Widget"_atom,
            {fixedFromInt(50), fixedFromInt(300), fixedFromInt(250), fixedFromInt(200)});
        if (GetAllFields(document, true)
                ->addWidgetToField(plain(name), Core.atomFromString(type), annotation))
            return annotation;
        // A refused name must not leave a stray annotation on the page. Its index is looked up
        // because the argument may be -2 and not a real position.
        PDModel.removePageAnnot(held.get(), PDModel.getPageAnnotIndex(held.get(), annotation));
        return nullptr;
    }
    void pick(std::vector<PDAnnot> widgets) { pellumo::ui::selectAnnots(view, std::move(widgets)); }
    // Gives the widget's own dictionary a V entry directly, without any signing. This suits a
    // field that shares one dictionary with its widget.
    static void sign(PDAnnot widget)
    {
        const CosObj dictionary = PDModel.getAnnotCosObj(widget);
        const CosDoc document = Cos.getObjectDoc(dictionary);
        const CosObj value = Cos.newDictionary(document, true, 1);
        Cos.putDictEntry(value, "Contents"_atom, Cos.newString(document, false, "", 0));
        Cos.putDictEntry(dictionary, "V"_atom, value);
    }

    ViewDoc view = nullptr;
    PDDoc document = nullptr;
};
