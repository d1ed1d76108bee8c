#pragma once

#include "forms/fields/support/form_objects.h"
#include "forms/formdata/data_errors.h"
#include "forms/formdata/files/fdf_files.h"
#include "forms/host/tables/host_calls.h"
#include "forms/scripts/objects/testing.h"
#include "pellumo/testing/workbench.h"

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
        const std::string bytes{NewFormStringFromCosObj(object).bytes()};
        std::string inside;
        switch (Cos.getObjectType(object)) {
        case CosKind::name:
            return '/' + bytes;
        case CosKind::string:
            return '(' + bytes + ')';
        case CosKind::stream:
            return '{' + bytes + '}';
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
