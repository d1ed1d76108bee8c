// Two versions of an XFA form, and the locks of its signatures, in the root of a clone. A form of
// ten times the fields may take fifteen times as long.

#include "bench/xfa_files.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/locks/field_lock.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/values/cab.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/xfa.h"

using namespace pellumo;

namespace {

// The fields s0 to s9. Lock leaves s0 unsigned and applies its access, and signs the others.
constexpr int signatures = 10;

std::filesystem::path writeForm(std::int64_t fields)
{
    // The plain fields lie in the subform body and the signature fields beside it, so their paths
    // differ: form[0].body[0].f3[0], but form[0].s3[0]. The manifest of each signature names all
    // fields, so every one of them covers the whole form.
    std::string content = "<subform name='body' layout='tb'>";
    for (std::int64_t i = 0; i < fields; ++i)
        content += "<field name='f" + std::to_string(i) + "' w='50mm' h='10mm'/>";
    content += "</subform>";
    for (int i = 0; i < signatures; ++i)
        content += "<field name='s" + std::to_string(i)
            + "'><ui><signature type='PDF1.6'><manifest action='all'/></signature></ui></field>";
    return writeXFAForm(content, {});
}

// Finds only fields directly below the form, such as "s0", which becomes form[0].s0[0]. A field of
// the body would need "body[0]." before its name.
CPDField* find(PDDoc document, const std::string& name)
{
    return FindFieldByName(
        GetAllFields(document, true), FormString::plain(("form[0]." + name + "[0]").c_str()));
}

}

// All fields differ, and each is on one of many pages.
static void Compare(benchmark::State& state)
{
    startViewer();
    const std::filesystem::path file = writeForm(state.range(0));
    const ViewDoc one = showFile(file);
    // The copy is taken from the file on disk before any value is set, so the second document
    // keeps the empty fields. Overwriting lets a later run with the same path replace the copy
    // that an earlier one left.
    std::filesystem::copy(
        file, file.string() + ".copy.pdf", std::filesystem::copy_options::overwrite_existing);
    const ViewDoc other = showFile(file.string() + ".copy.pdf");
    const PDDoc changed = view::getPDFDocument(one);
    // Only the open first document changes, not its file.
    for (std::int64_t i = 0; i < state.range(0); ++i)
        SetXFARawValue(*FindXFAFieldNode(FindDocumentContext(changed),
                           xqString("form[0].body[0].f" + std::to_string(i) + "[0]")),
            "new"_xq);
    for (auto _ : state) {
        // A new cabinet for each comparison, so that keys of an earlier one can't make up for
        // missing ones. One key is expected for each changed field: 1,000 fields, 1,000 keys.
        const CAS::Cab differences = CAS::Cab::create();
        XFA.compareDocumentVersions(changed, view::getPDFDocument(other), 0, differences.handle());
        if (differences.numKeys() != state.range(0))
            state.SkipWithError("differences are missing");
    }
    view::closeDoc(one);
    view::closeDoc(other);
}
BENCHMARK(Compare)->Arg(1000)->Arg(10'000)->Unit(benchmark::kMillisecond);

// Ten signatures cover all fields; nine of them are signed when the tenth is cleared.
static void Lock(benchmark::State& state)
{
    startViewer();
    const ViewDoc shown = showFile(writeForm(state.range(0)));
    const PDDoc document = view::getPDFDocument(shown);
    const CosDoc objects = PDModel.getCosDoc(document);
    // Starts at 1 to keep s0 without a value. A signature field counts as signed by the dictionary
    // under its V, and a single byte will do as Contents here, as nothing in this benchmark
    // verifies it.
    for (int i = 1; i < signatures; ++i) {
        const CosObj signature = Cos.newDictionary(objects, false, 1);
        Cos.putDictEntryString(signature, "Contents", Cos.newString(objects, false, "x", 1));
        Cos.putDictEntryString(find(document, "s" + std::to_string(i))->getDict(), "V", signature);
    }
    CPDField* field = find(document, "s0");
    // Locking comes first and unlocking second, so that the next iteration again has fields to
    // lock. One iteration therefore measures both directions.
    for (auto _ : state)
        for (const unsigned changes : {piFieldMDP::lock | piFieldMDP::makeReadOnly,
                 piFieldMDP::unlock | piFieldMDP::restoreAccess})
            XFA.applyFieldMDPAccess(document, field, changes, true);
    view::closeDoc(shown);
}
BENCHMARK(Lock)->Arg(1000)->Arg(10'000)->Unit(benchmark::kMillisecond);
