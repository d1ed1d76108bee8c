/*
 * Drives form editing through menu commands, drawing and dialog items as a person would, and reads
 * the results back from the document. Opening a document sets the view, document and page view
 * that drawing, selecting and the lookups depend on, so that must come first. Names and rectangles
 * are given as strings, which makes them easy to compare with expected text.
 */
#pragma once

#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/values/text.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/ui/authoring/edit_mode.h"
#include "pellumo/ui/authoring/gestures.h"
#include "pellumo/ui/authoring/widget_selection.h"
#include "pellumo/ui/menus.h"
#include "pellumo/ui/testing.h"
#include "pellumo/ui/ui.h"
#include "pellumo/view/annotations.h"
#include "pellumo/view/undo.h"

// A document in the layout of form-edit mode, and a person who works on it. Pages count from 0.
class EditModeTest : public pellumo::ui::DialogTest {
protected:
    // One page of 600 by 800 for each rotation.
    void newDocument(const std::vector<int>& rotations = {0})
    {
        const PDDoc made = CoreTool.newScratchDoc();
        for (const int rotation : rotations) {
            // The new page goes after the last one: the position is -1 while the document has no
            // pages, then 0, then 1, so the pages stand in the order of the list.
            const HeldPage added = HeldPage::own(
                PDModel.createPage(made, PDModel.getPageCount(made) - 1, box(0, 0, 600, 800)));
            PDModel.setPageRotate(added.get(), rotation);
        }
        edit(show(made));
    }

    // Also serves a document that was made elsewhere; a second call turns the fixture to the newly
    // shown one.
    void edit(ViewDoc shown)
    {
        view = shown;
        document = PeluView.getPDFDocument(view);
        pageView = PeluView.getPageView(view);
        menu("PeluForm:Forms_EditFormInPellumo");
    }

    // Takes the lower left corner and then the upper right, while the fields of the rectangle run
    // left, top, right, bottom. So 0, 0, 600, 800 is stored as 0, 800, 600, 0 in fixed-point form.
    static FixedRect box(int left, int bottom, int right, int top)
    {
        return {fixedFromInt(left), fixedFromInt(top), fixedFromInt(right), fixedFromInt(bottom)};
    }
    HeldPage page(int index) { return HeldPage::own(PDModel.acquirePage(document, index)); }

    // The name is "GROUP:STATE" for a radio button, and empty for the proposed one.
    PDAnnot draw(
        const std::string& tool, const std::string& name, int x = 100, int y = 700, int on = 0)
    {
        // Both corners are the same point, so this is a click and the widget gets its usual size.
        const PDAnnot made
            = pellumo::ui::drawAnnot(view, Core.atomFromString(tool.c_str()), on, box(x, y, x, y));
        nameInPopup(name);
        return made;
    }
    static void nameInPopup(const std::string& name)
    {
        // Splits at the first colon: "Size:Large" puts "Large" in the value item and "Size" in the
        // group item.
        if (const std::size_t colon = name.find(':'); colon != name.npos) {
            pellumo::ui::setItem("fval", name.substr(colon + 1));
            pellumo::ui::setItem("fgrp", name.substr(0, colon));
        } else if (!name.empty()) {
            pellumo::ui::setItem("fnam", name);
        }
    }
    void pick(std::vector<PDAnnot> widgets)
    {
        pellumo::ui::announceViewEvent(ViewEvent::pressOutside);
        pellumo::ui::selectAnnots(view, std::move(widgets));
    }
    static void menu(const std::string& item) { pellumo::ui::chooseCommand(item); }
    void duplicate()
    {
        // The click on OK has to be arranged before the command that opens the dialog.
        inNextDialog([] { pellumo::ui::clickItem("OK"); });
        menu("PeluForm:Forms_DuplicateField");
    }

    CPDField* field(const std::string& name)
    {
        return FindFieldByName(GetAllFields(document, true), FormString::plain(name));
    }
    // A widget without a field gives readable text, so a failed comparison shows it.
    static std::string nameOf(PDAnnot widget)
    {
        const CPDField* own = GetFieldFromAnnot(widget);
        return own ? own->getFullName().toText().utf8() : "no field";
    }
    // Takes each annotation of the page, of whatever type, in the page's own order. The page is
    // held only for the length of each call.
    std::vector<PDAnnot> widgetsOn(int index)
    {
        std::vector<PDAnnot> widgets;
        for (int i = 0; i < PDModel.getPageAnnotCount(page(index).get()); ++i)
            widgets.push_back(PDModel.getPageAnnot(page(index).get(), i));
        return widgets;
    }
    // Two widgets of fields A and B give "A B"; a page without annotations gives an empty string.
    std::string namesOn(int index)
    {
        std::string names;
        for (const PDAnnot widget : widgetsOn(index))
            names += (names.empty() ? "" : " ") + nameOf(widget);
        return names;
    }
    // Writes left, bottom, right, top, the order in which box takes them. A fixed-point 6553600
    // divided by 65536 prints as 100.
    static std::string rectOf(PDAnnot widget)
    {
        const FixedRect rect = PDModel.getAnnotRect(widget);
        std::ostringstream text;
        text << rect.left / 65536.0 << ' ' << rect.bottom / 65536.0 << ' ' << rect.right / 65536.0
             << ' ' << rect.top / 65536.0;
        return text.str();
    }
    std::string undoTitle()
    {
        return pellumo::view::titleOfStep(view, pellumo::view::UndoWay::undo);
    }

    // These three are null until edit has run.
    ViewDoc view = nullptr;
    PDDoc document = nullptr;
    PageView pageView = nullptr;
};
