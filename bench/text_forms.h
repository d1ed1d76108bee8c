/*
 * Builds PDF forms straight from dictionaries and arrays, for benches that open them in the viewer
 * or read them from disk. The small helpers nest inside newForm, which hands back an open document
 * that its caller has to close. formPath saves one such form for the whole process, and the last
 * two functions time a separate program as a shell command.
 */
#pragma once

#include "bench/viewer.h"
#include "pellumo/cos/files.h"
#include "pellumo/cos/objects.h"

// Forms of many text fields, in the viewer and as a file.

namespace pellumo {

inline constexpr int fieldsOnPage = 20;

inline std::string nameOf(int field)
{
    return "field" + std::to_string(field);
}

inline CosObj string(CosDoc document, const std::string& text)
{
    return cos::newString(document, false, text.data(), static_cast<std::int32_t>(text.size()));
}

// Returns the value and not the dictionary, so that a new container can be stored and filled in
// one expression.
inline CosObj put(CosObj dictionary, const char* key, CosObj value)
{
    cos::putDictEntry(dictionary, internAtom(key), value);
    return value;
}

inline void append(CosObj array, CosObj item)
{
    cos::insertArrayItem(array, cos::getArrayLength(array), item);
}

// Text fields, written as a typical producer does.
inline PDDoc newForm(int fieldCount, int onPage = fieldsOnPage)
{
    const PDDoc document = model::newScratchDoc();
    const CosDoc objects = model::getCosDoc(document);
    const auto dictionary = [&](bool indirect) { return cos::newDictionary(objects, indirect, 8); };
    const auto name
        = [&](const char* text) { return cos::newNameFromString(objects, false, text); };
    const CosObj form = put(cos::getDocRoot(objects), "AcroForm", dictionary(true));
    const CosObj fields = put(form, "Fields", cos::newArray(objects, true, fieldCount));
    CosObj annotations = nullptr;
    for (int i = 0; i < fieldCount; ++i) {
        if (i % onPage == 0) {
            // The index names the page to insert after: field 0 gives -1, the front, and with 20
            // to a page field 20 gives 0, behind the first page. No fields means no page, and
            // onPage mustn't be 0.
            const PDPage page = model::createPage(
                document, i / onPage - 1, {0, fixedFromInt(842), fixedFromInt(595), 0});
            annotations
                = put(model::getPageCosObj(page), "Annots", cos::newArray(objects, false, onPage));
            model::releasePage(page);
        }
        // Field and widget are one dictionary. It has to be indirect, since both the form's Fields
        // and the page's Annots refer to it.
        const CosObj field = dictionary(true);
        append(fields, field);
        append(annotations, field);
        put(field, "Type", name("Annot"));
        put(field, "Subtype", name("Widget"));
        put(field, "FT", name("Tx"));
        put(field, "T", string(objects, nameOf(i)));
        put(field, "V", string(objects, "value " + std::to_string(i)));
        put(field, "DA", string(objects, "/Helv 10 Tf 0 g"));
        const CosObj rect = put(field, "Rect", cos::newArray(objects, false, 4));
        // Left, bottom, right, top: field 21 gets 50, 30, 250, 50. Rows are counted by
        // fieldsOnPage even if onPage is larger, so on a longer page field 20 lies where field 0
        // does.
        for (const int side : {50, 30 * (i % fieldsOnPage), 250, 30 * (i % fieldsOnPage) + 20})
            append(rect, cos::newInteger(objects, false, side));
        // From the inside out: AP goes into the field, N into AP, and the field's own rectangle
        // into N as its BBox.
        put(put(put(field, "AP", dictionary(false)), "N", dictionary(true)), "BBox", rect);
    }
    return document;
}

// The first call starts the viewer and writes the file, 10,000 fields on 500 pages. Later calls
// only return the path.
inline const std::string& formPath()
{
    static const std::string path = [] {
        startViewer();
        const std::string result = benchFolder() / "fields.pdf";
        const PDDoc document = newForm(10'000);
        cos::saveWhole(model::getCosDoc(document), result);
        model::closeDoc(document);
        return result;
    }();
    return path;
}

inline std::string programPath()
{
    // The link leads to the running bench, so the program is looked for beside it, whatever the
    // working directory is.
    return std::filesystem::read_symlink("/proc/self/exe").parent_path() / "pellumo";
}

inline void runProgram(benchmark::State& state, const std::string& command)
{
    // SkipWithError doesn't leave the loop by itself, hence the return.
    for (auto _ : state)
        if (std::system((command + " >/dev/null").c_str()) != 0)
            return state.SkipWithError("the program failed");
}

}
