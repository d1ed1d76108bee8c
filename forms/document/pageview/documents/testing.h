/*
 * Writes a small PDF from pieces of text, opens it in a view and gives tests short ways to its
 * fields and entries. A test calls openForm, or writes the file itself and calls openFile; until
 * then view and document are null and the other helpers have nothing to work on.
 */
#pragma once

#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/testing/plugin_test.h"

#include <fstream>
#include <string>
#include <unistd.h>
#include <vector>

// Small files on the screen, with the plug-in loaded.
class FormFileTest : public pellumo::PluginTest {
protected:
    // A test that never wrote the file is fine: remove then just returns false.
    ~FormFileTest() override { std::filesystem::remove(file); }

    // Object 3 is the page. The given ones are numbered from 4, and those that say `$` are widgets
    // on it, unless `page` has its own Annots. All but arrays get a dictionary's brackets.
    void openForm(const std::string& form, const std::vector<std::string>& objects,
        const std::string& page = "")
    {
        std::string body, annotations;
        int number = 4;
        for (std::string object : objects) {
            // Only the first `$` is replaced. If the first object is "/FT /Tx $", it becomes
            // widget 4 and "4 0 R " joins the page's annotations.
            if (const auto place = object.find('$'); place != object.npos) {
                object.replace(place, 1, "/Subtype /Widget /F 4 /Rect [10 10 90 30]");
                annotations += std::to_string(number) + " 0 R ";
            }
            body += std::to_string(number++) + " 0 obj "
                + (object.starts_with('[') ? object : "<<" + object + ">>") + " endobj\n";
        }
        // With Annots in `page` the collected list is dropped, as the page must not have the key
        // twice.
        annotations = page.find("/Annots") == page.npos ? " /Annots [" + annotations + "]" : "";
        // There is no cross-reference table, so the reader has to find the objects by itself. The
        // stream is a temporary, closed at the end of this statement and thus before the file is
        // opened.
        std::ofstream{file} << "%PDF-1.7\n1 0 obj <</Type /Catalog /Pages 2 0 R /"
                            << Core.getAtomString(formDictKey) << " <<" << form << ">> >> endobj\n"
                            << "2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj\n"
                            << "3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 200 100] "
                            << page << annotations << ">> endobj\n"
                            << body << "trailer <</Root 1 0 R>>\n";
        openFile();
    }

    void openFile()
    {
        view = open(file);
        document = PeluView.getPDFDocument(view);
    }

    CPDField* find(const char* name) { return Forms.getFieldByName(document, name); }
    std::string valueOf(const char* name)
    {
        CPDField* field = find(name);
        // Tells a missing field from one with an empty value.
        return field ? std::string{field->getValueKey(FormString::pdfText).bytes()} : "no field";
    }
    CosObj formEntry(Atom key)
    {
        return Cos.getDictEntry(GetFormDict(PDModel.getCosDoc(document)), key);
    }
    int annotationCount()
    {
        const PDPage page = PDModel.acquirePage(document, 0);
        const int count = PDModel.getPageAnnotCount(page);
        PDModel.releasePage(page);
        return count;
    }

    // The process id keeps tests that run at the same time in several processes from overwriting
    // each other's file.
    const std::filesystem::path file = std::filesystem::path{::testing::TempDir()}
        / ("pellumo-form-" + std::to_string(getpid()) + ".pdf");
    ViewDoc view = nullptr;
    PDDoc document = nullptr;
};
