/*
 * Answers the export methods of the Doc object with strings. The data are written to a scratch
 * file in the wanted format and read back with the encoding that suits it. For FDF and XFDF an FDF
 * document is built first, in which the form's address and the kind of strings are adjusted before
 * the writing; tab text is written straight from the fields. XFA data come as an XDP package,
 * whose address is replaced in the text after the reading.
 */
#include "forms/document/scripts/barcode/barcode_support.h"

#include "forms/document/datafiles/data_file_names.h"
#include "forms/document/datafiles/data_files.h"
#include "forms/document/scripts/objects/doc/data_export.h"
#include "forms/engine/base/base64.h"
#include "forms/engine/base/xml_text.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/script_engine/engine_ready.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/values/stream_data.h"
#include "forms/util/files/file_names.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/xfa.h"

#include <unordered_set>

// The form's data as a string. They pass through a file of which no script learns, and name the
// form without the folder of the person who has it.

namespace {

enum class Reading { byMark, utf8, plain, base64 };

CAS::Text ReadFileAsText(const CAS::Path& path, Reading reading)
{
    constexpr std::string_view utf8Mark = "\xEF\xBB\xBF";
    const ASUtil::CMemBlob content = CAS::File::readAll(path, maxStreamData);
    const std::string_view bytes{reinterpret_cast<const char*>(content.data()), content.size()};
    CAS::Text text;
    // The mark of UTF-8 is looked for before the reading asks for UTF-8, so it is dropped for utf8
    // and byMark alike. Without a mark, byMark falls back to the platform's encoding.
    if (reading == Reading::base64)
        text.setFromUTF8(EncodeBase64(bytes));
    else if (reading == Reading::plain)
        text.setFromBytesEx(bytes, CAS::TextFormat::pdf);
    else if (bytes.starts_with(utf8Mark))
        text.setFromUTF8(bytes.substr(utf8Mark.size()));
    else if (reading == Reading::utf8)
        text.setFromUTF8(bytes);
    else
        text.setFromBytesEx(bytes, CAS::TextFormat::platform);
    return text;
}

// Has the FDF written without the bytes that would end or spoil a text: strings in UTF-16 in
// hexadecimal, and long values as strings instead of compressed streams.
void makeFitForText(CosDoc data)
{
    // A list of waiting objects takes the place of recursion, so deep nesting costs no stack. The
    // set of seen ones ends the walk where an object leads back to one above it.
    std::vector<CosObj> waiting{Cos.getDocRoot(data)};
    std::unordered_set<CosObj> seen;
    while (!waiting.empty()) {
        const CosObj object = waiting.back();
        waiting.pop_back();
        if (!seen.insert(object).second)
            continue;
        if (IsArray(object)) {
            for (std::int32_t i = 0; i < Cos.getArrayLength(object); ++i)
                waiting.push_back(Cos.getArrayItem(object, i));
        } else if (IsDict(object)) {
            // Done before the entries are listed, so that the new strings are listed too and get
            // the test for hexadecimal below.
            for (const Atom key : {"V"_atom, "RV"_atom})
                if (const auto stream = GetDictValueOfType(object, key, CosKind::stream))
                    Cos.putDictEntry(object, key, NewStringObject(data, ReadStreamData(*stream)));
            Cos.enumerateEntries(object, hostCallback<[](CosObj, CosObj value, void* list) {
                static_cast<std::vector<CosObj>*>(list)->push_back(value);
                return true;
            }>(),
                &waiting);
        } else if (Cos.getObjectType(object) == CosKind::string) {
            std::int32_t length = 0;
            const char* start = Cos.getStringBytes(object, &length);
            const std::string_view bytes(start, length);
            // UTF-16 text begins with FE FF and has a zero byte in each plain letter: "A" is FE FF
            // 00 41, and the 00 would end the text.
            if (bytes.starts_with("\xFE\xFF") || bytes.find('\0') != bytes.npos)
                Cos.setStringHex(object, true);
        }
    }
}

void nameForm(CosDoc data, const FormString& address)
{
    const CosObj fdf = RequireFDFDict(data);
    // Without the mark of UTF-16, a file's name is read in the reader's own encoding.
    const CAS::Text name = address.toText();
    // The lengths agree only where each character takes one byte in UTF-8: "a" has 1 and 1, "é"
    // has 2 bytes but 1 unit.
    const bool isASCII = name.utf8().size() == name.utf16Length();
    Cos.putDictEntry(fdf, "F"_atom,
        NewStringObject(
            data, isASCII ? name.utf8() : name.getBytesCopy(CAS::TextFormat::markedUTF16)));
    // These entries would still tell of the file that the data came from, beside the new F.
    Cos.removeDictEntry(fdf, "ID"_atom);
    Cos.removeDictEntry(fdf, "ZRVK_Lists"_atom);
    Cos.removeDictEntry(fdf, "UF"_atom);
}

CAS::Text exportThroughFile(
    const ScriptCall& call, CosObj fields, const DataExport& how, const FormString& address)
{
    const DataFile file = ShareScratchFile(MakeTempDataFilePath(how.format));
    if (how.format == formatTabText) {
        WriteExportedText(call, fields, how, *file);
        return ReadFileAsText(*file, Reading::byMark);
    }
    // With annotations and no address the bytes come back in base64, in either format. Otherwise
    // FDF is read in the encoding of PDF and XFDF as UTF-8.
    const Reading reading = how.annotations && !address ? Reading::base64
        : how.format == formatFDF                       ? Reading::plain
                                                        : Reading::utf8;
    const OwnedFDF data = BuildExportedFDF(call, fields, how, GetPathOfDocument(call.document()));
    if (address)
        nameForm(data.get(), address);
    // After nameForm, so that a name in UTF-16 is put in hexadecimal as well. Base64 can carry any
    // bytes and doesn't need this.
    if (reading == Reading::plain)
        makeFitForText(data.get());
    WriteExportedFDF(call, data.get(), how.format, *file);
    return ReadFileAsText(*file, reading);
}

template <DataFormat format> void ExportFormDataAsString(ScriptCall& call)
{
    DataExport how{format};
    FormString address;
    bool asBase64 = false;
    call.parse({{"bAllFields", how.allFields}, {"bNoPassword", how.noPassword},
        {"aFields", how.fields}, {"bFlags", how.withFlags}, {"bAnnotations", how.annotations},
        {"cHRef", address}, {"bBase64", asBase64}});
    // Tested before the flag is cleared for tab text, so exportAsTextStr refuses annotations
    // without bBase64 too.
    if (how.annotations && !asBase64)
        FailScriptCall(ScriptError::notPossibleNow);
    // What the export to a file of that format doesn't take.
    how.annotations &= format != formatTabText;
    how.withFlags &= format == formatFDF || (format == formatXFDF && address);

    const FieldNameList fields{call, ReadExportedFieldNames(call, how), how.withFlags};
    CAS::Text text;
    const auto exportWith
        = [&](const FormString& href) { text = exportThroughFile(call, fields.get(), how, href); };
    // tryHost gives something other than 0 when the export with the address raised an error; then
    // it is done once more without one. An error of that second export reaches the script.
    if (!address || tryHost([&] { exportWith(address); }))
        exportWith({});
    call.answer(FormString::fromText(text.handle()));
}

// Makes an XDP package name another PDF. One that names none stays as it is.
void setFormAddress(std::string& package, std::string_view address)
{
    constexpr std::string_view before = "<pdf href=\"";
    const std::string after = std::string{"\" xmlns=\""} + XFANamespace::xdp + "pdf/\"";
    for (std::size_t at = 0; (at = package.find(before, at)) != package.npos;) {
        at += before.size();
        const std::size_t end = package.find('"', at);
        // The closing quote must be followed directly by the namespace of the pdf packet, or the
        // search goes on behind this place. An empty href, where end equals at, counts as naming
        // none. Only the first match is replaced.
        if (end != package.npos && end > at && package.compare(end, after.size(), after) == 0) {
            package.replace(at, end - at,
                EscapeXMLText(xqString(address), XMLTextContext::quotedAttribute).view());
            return;
        }
    }
}

void ExportXFADataAsString(ScriptCall& call)
{
    if (!XFA.isXFADocument(call.document()))
        FailScriptCall(ScriptError::failed, MakeUIStringText(IDS_ERMSG_CANTEXPTXFA).utf8());
    FormString address;
    call.parse({{"cHRef", address}});
    if (!call.isTrusted())
        call.requirePermission(permissionForm, exportDataOperation);

    constexpr std::int32_t xdp = 1;
    constexpr const char* packets[] = {"datasets", nullptr};
    const DataFile file = ShareScratchFile(MakeTempDataFilePath(formatXDP));
    if (!XFA.exportFormDataEx(
            file->fileSystem(), file->handle(), call.document(), xdp, packets, nullptr))
        FailScriptCall(ScriptError::hostError);
    CAS::Text text = ReadFileAsText(*file, Reading::utf8);
    const CAS::Path own = GetPathOfDocument(call.document());
    // Without cHRef the document's own file name goes in, stripped of its folder. With neither,
    // the package stays as it was exported.
    if (address || own.hasPath()) {
        call.reportHostErrorsAs(ScriptError::deadObject);
        std::string package = text.utf8();
        setFormAddress(package, (address ? address.toText() : GetFileName(own)).utf8());
        text.setFromUTF8(package);
    }
    call.answer(FormString::fromText(text.handle()));
}

constexpr ScriptMember methods[] = {
    Method<ExportFormDataAsString<formatFDF>>("exportAsFDFStr"),
    Method<ExportFormDataAsString<formatXFDF>>("exportAsXFDFStr"),
    Method<ExportFormDataAsString<formatTabText>>("exportAsTextStr"),
    Method<ExportXFADataAsString>("exportAsXFAStr"),
};

void registerMethods()
{
    ESHFT.registerDocObjectCreator(
        hostCallback<[](ScriptContext, ScriptObject doc) { DefineScriptMembers(doc, methods); }>(),
        "Doc", 0);
}

}

void RegisterDocExportMethods()
{
    WhenScriptEngineIsReady<registerMethods>();
}
