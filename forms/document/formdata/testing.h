#pragma once

#include "forms/document/datafiles/data_errors.h"
#include "forms/document/datafiles/fdf_files.h"
#include "forms/document/scripts/objects/testing.h"
#include "forms/fields/support/form_objects.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/stream_data.h"
#include "pellumo/testing/workbench.h"

// A file with the template "order", which has this field, and with a script of its own.
inline std::string templatesPDF(const std::string& field)
{
    return R"(%PDF-1.4
        1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R]>> /Names <<
            /Pages <</Names [(order) 3 0 R]>>
            /JavaScript <</Names [(s) <</S /JavaScript /JS (var brought = 7)>>]>> >> >> endobj
        2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
        3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 600 600] /Annots [4 0 R]
            /Contents 5 0 R>> endobj
        4 0 obj )"
        + field
        + " endobj 5 0 obj <</Length 12>> stream\n0 0 9 9 re f\nendstream endobj trailer <</Root 1 "
          "0 R>>";
}

// A scripted form, and a folder for its data.
class FormDataTest : public ScriptObjectsTest {
protected:
    CAS::Path pathOf(const std::string& name) const
    {
        return CAS::Path::own(PeluSupport.createPath(nullptr, "POSIXPath"_atom,
                                  (bench.folder / name).c_str(), nullptr),
            nullptr);
    }

    // With these entries in its FDF dictionary, and these objects from number 2 on.
    CAS::Path writeFDF(const std::string& entries, const std::vector<std::string>& objects = {},
        const std::string& name = "data.fdf") const
    {
        bench.write(name, fdfText(entries, objects));
        return pathOf(name);
    }
    SharedFDF fdf(const std::string& entries, const std::vector<std::string>& objects = {}) const
    {
        return OpenFDFFile(writeFDF(entries, objects));
    }
    static std::string fdfText(
        const std::string& entries, const std::vector<std::string>& objects = {})
    {
        std::string text = "%FDF-1.2\n1 0 obj <</FDF <<" + entries + ">> >> endobj\n";
        for (std::size_t i = 0; i < objects.size(); ++i)
            text += std::to_string(i + 2) + " 0 obj " + objects[i] + " endobj\n";
        return text + "trailer <</Root 1 0 R>>\n%%EOF\n";
    }
    static std::string stream(const std::string& data, const std::string& entries = "")
    {
        return "<<" + entries + " /Length " + std::to_string(data.size()) + ">> stream\n" + data
            + "\nendstream";
    }

    // As a file would have it, with the bytes of strings as they are and the data of streams.
    static std::string describe(CosObj object)
    {
        const std::string bytes{FormString::fromCosObj(object).bytes()};
        std::string inside;
        switch (Cos.getObjectType(object)) {
        case CosKind::name:
            return '/' + bytes;
        case CosKind::string:
            return '(' + bytes + ')';
        case CosKind::stream:
            return '{' + ReadStreamData(object) + '}';
        case CosKind::array:
            for (const CosObj item : GetArrayItems(object))
                inside += describe(item);
            return '[' + inside + ']';
        case CosKind::dictionary:
            Cos.enumerateEntries(
                object,
                [](CosObj key, CosObj value, void* text) {
                    *static_cast<std::string*>(text) += describe(key) + describe(value);
                    return true;
                },
                &inside);
            return '<' + inside + '>';
        default:
            return IsNull(object) ? "" : ' ' + bytes;
        }
    }

    const pellumo::Workbench bench;
};
