/*
 * Builds an FDF document from the fields of a form. The calls for other plugins narrow down to
 * ExportFDFWithParams and from there to BuildFDF, which has the fields selected, writes their
 * records, and then adds the file name and the identifiers of the form. writeFields picks one
 * encoding for all records and sorts them by name; FieldsWriter turns each into a dictionary with
 * its value, its appearance or the keys asked for, and hangs it into a tree of Kids. The sorting
 * has to come first, since the writer remembers only the way to the record before.
 */
#include "forms/document/formdata/export/fdf_export.h"

#include "forms/document/datafiles/data_errors.h"
#include "forms/document/formdata/export/field_selection.h"
#include "forms/document/formdata/export/required_fields.h"
#include "forms/document/formdata/form_of_data.h"
#include "forms/document/pageview/edit_pause.h"
#include "forms/document/xfa_form/above/form_data.h"
#include "forms/fields/above/form_for_data.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/autofill/auto_fill.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/formats/date_formats.h"
#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/fields/kinds/push_button/button_widget.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/cursors.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/pdf/document_ids.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/forms.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>

namespace {

// Counted in bytes after encoding; a longer value becomes a stream.
constexpr std::size_t longestString = 32765;
constexpr std::uint32_t versionWithEncodings = 0x10003, versionWithRichText = 0x10005;

// Makes `Fields` of records that come in the order of their names.
class FieldsWriter {
public:
    FieldsWriter(
        PDDoc document, CosDoc data, const DataEncoding& encoding, const FDFOptions& options)
        : document_{document}
        , data_{data}
        , encoding_{encoding}
        , options_{options}
    {
    }

    CosObj fields() const { return fields_; }

    void write(const FDFExportRecord& record)
    {
        // A record whose field isn't found is passed over, but a field for which nothing can be
        // written still gets an entry with its name.
        CPDField* field = FindExportedField(document_, record);
        if (!field)
            return;
        const CosObj entry = Cos.newDictionary(data_, false, 2);
        if (!IsNull(record.keyList)) {
            writeKeys(*field, record.keyList, entry);
        } else {
            if (record.withAppearance)
                writeAppearance(*field, entry);
            writeValue(*field, entry);
        }
        PlaceFieldInFDFTree(record.name, entry);
    }

private:
    CosObj copy(CosObj object) { return CopyCosObject(data_, object, false, false); }

    static CosObj widgetEntry(CPDField& field, Atom key)
    {
        const CWidget* widget = field.getWidget(0);
        return widget ? Cos.getDictEntry(widget->getAnnotDict(), key) : Cos.getNullObject();
    }

    void writeKeys(CPDField& field, CosObj keyList, CosObj entry)
    {
        const FieldGuard guard{field};
        // The first item is the name of the field, or null for all of them, so the keys begin at
        // 1.
        for (std::int32_t i = 1; guard && i < Cos.getArrayLength(keyList); ++i) {
            const CosObj item = Cos.getArrayItem(keyList, i);
            if (Cos.getObjectType(item) != CosKind::name)
                continue;
            const Atom key = Cos.getNameAtom(item);
            if (key == "V"_atom) {
                writeValue(field, entry);
                continue;
            }
            // The field's own dictionary goes first; what stands only with the widgets is taken
            // from the first of them.
            CosObj value = Cos.getDictEntry(field.getDict(), key);
            if (IsNull(value))
                value = widgetEntry(field, key);
            // For the flags a 0 says that none is set, while a missing entry would say nothing.
            // Other keys that are stored nowhere are left out.
            if (!IsNull(value))
                Cos.putDictEntry(entry, key, copy(value));
            else if (key == "F"_atom || key == "Ff"_atom)
                Cos.putDictEntry(entry, key, Cos.newInteger(data_, false, 0));
        }
    }

    void writeAppearance(CPDField& field, CosObj entry)
    {
        if (field.getType() != "Button"_atom)
            return Cos.putDictEntry(entry, "AP"_atom, copy(widgetEntry(field, "AP"_atom)));
        auto* button = dynamic_cast<CButtonWidget*>(field.getWidget(0));
        if (!button)
            return;
        // Made before the icons are asked for, so a button without any gets an empty AP.
        const CosObj icons = GetOrCreateDictEntry(entry, "AP"_atom);
        for (const auto& [state, icon] :
            {std::pair{"N"_atom, "I"_atom}, {"D"_atom, "IX"_atom}, {"R"_atom, "RI"_atom}})
            Cos.putDictEntry(icons, state, copy(button->getIcon(icon)));
    }

    void writeValue(CPDField& field, CosObj entry)
    {
        if (field.getType() == "Button"_atom)
            return;
        const FieldGuard guard{field};
        const bool isRich = IsRichTextField(field);
        // For rich text this value belongs under RV; the V of the field's own dictionary follows
        // below as the plain text.
        const CosObj value = ConvertValueForFDF(field, guard, field.getEntry("V"_atom));
        Cos.putDictEntry(entry, isRich ? "RV"_atom : "V"_atom, value);
        if (!isRich || !guard)
            return;
        if (!IsNull(value))
            SetFDFVersionAtLeast(data_, versionWithRichText);
        Cos.putDictEntry(entry, "V"_atom,
            ConvertValueForFDF(field, guard, Cos.getDictEntry(field.getDict(), "V"_atom)));
    }

    CosObj ConvertValueForFDF(CPDField& field, const FieldGuard& guard, CosObj value)
    {
        if (!IsArray(value))
            return guard ? convertItem(field, value) : Cos.getNullObject();
        const std::vector<CosObj> items = GetArrayItems(value);
        // In PDF a null value in a dictionary is the same as no entry, so a list without a
        // selection gets no V.
        if (items.empty())
            return Cos.getNullObject();
        // An array inside it, which may be the same one, is no selection.
        const CosObj converted
            = Cos.newArray(data_, false, static_cast<std::int32_t>(items.size()));
        for (const CosObj item : items)
            if (guard && !IsArray(item)) {
                // A blank text without a default converts to null. That would drop a V, but here
                // the item has to keep its place, so it becomes an empty string.
                const CosObj each = convertItem(field, item);
                AppendArrayItem(converted, IsNull(each) ? NewStringObject(data_, "") : each);
            }
        return converted;
    }

    CosObj convertItem(CPDField& field, CosObj value)
    {
        switch (Cos.getObjectType(value)) {
        case CosKind::null:
            // A field that is selected without having a V gets an empty text, as /V() for one that
            // was blank from the start.
            return NewStringObject(data_, "");
        case CosKind::name:
            // The name of a state stays a name, as /Off, except where PDFDocEncoding is asked for
            // on a Japanese host.
            if (options_.encoding == "PDFDocEncoding"_atom && IsHostScriptJapanese())
                return NewStringObject(
                    data_, StateText(Cos.getNameAtom(value)).as(FormString::pdfText).bytes());
            return Cos.newName(data_, false, Cos.getNameAtom(value));
        case CosKind::integer: // as some programs store amounts
        case CosKind::fixed:
        case CosKind::string:
        case CosKind::stream:
            // For a field that selects a file the stored value is not what goes out: it is the
            // content of the file that GetChosenFile gives, and without one there is no value.
            return SelectsFile(field) ? embedFile(GetChosenFile(field)) : convertText(field, value);
        default:
            return Cos.copyObject(value, data_, false);
        }
    }

    // With /V <FEFF> and no default the field gets no V; with /V () and a default of 10 it gets
    // /V(), which tells that the 10 was taken out.
    CosObj convertText(CPDField& field, CosObj value)
    {
        FormString text = FormString::fromCosObj(value);
        // Some programs leave an empty text where somebody has taken out what the form begins with,
        // and others in each blank field, of which the data say nothing.
        if (text.isEmpty())
            return IsBlankValue(GetInheritedEntry(field.getDict(), "DV"_atom))
                ? Cos.getNullObject()
                : NewStringObject(data_, "");
        // 31.12.2024 in a field with the format dd.mm.yyyy becomes D:20241231; a value that gives
        // no date keeps its text.
        if (options_.canonicalFormat)
            if (FormString canonical = ParseFieldDateToPDFDate(field, text))
                text = std::move(canonical);
        return MakeCosStringOrStream(data_, encoding_.encode(text), longestString);
    }

    CosObj embedFile(const CAS::Path& path)
    {
        CAS::File file;
        // A file that can't be opened is left out and doesn't stop the export.
        if (!path.hasPath() || tryHost([&] { file.open(path, fileOpenRead); }))
            return Cos.getNullObject();
        return PDModel.getEmbeddedFileCosObj(
            PDModel.newEmbeddedFile(data_, file.handle(), "FlateDecode"_atom));
    }

    // A node is shared with the record before alone.
    void PlaceFieldInFDFTree(FormString name, CosObj entry)
    {
        const auto setName = [&](CosObj node, const FormString& part) {
            Cos.putDictEntry(node, "T"_atom, NewStringObject(data_, encoding_.encode(part)));
        };
        CosObj siblings = fields_;
        std::size_t level = 0;
        // Each turn takes one part off the name. a.b makes a node a and puts b into its Kids; a.c
        // then finds a still at level 0 and only adds c; ab.c differs there and starts a new node.
        // A period in the first place ends the loop, so no node gets an empty name.
        for (int dot; (dot = name.findChar(U'.')) > 0; ++level) {
            // A name may have maxFieldLevels parts, the last of which is the entry itself and no
            // node.
            if (level + 1 == maxFieldLevels) // it could not be imported
                RaiseFormDataError(FormDataError::exportFailed);
            FormString head = name;
            head.keepChars(dot);
            name.dropChars(dot + 1);
            if (level >= path_.size() || path_[level].name.bytes() != head.bytes()) {
                const CosObj node = Cos.newDictionary(data_, false, 2);
                setName(node, head);
                AppendArrayItem(siblings, node);
                // What lies deeper belonged to the old node, so it goes before the new one is
                // added.
                path_.resize(level);
                path_.push_back({head, GetOrCreateArrayEntry(node, "Kids"_atom)});
            }
            siblings = path_[level].kids;
        }
        // Only the parents of this record stay, so that the next one can't be put under a node of
        // another branch.
        path_.resize(level);
        setName(entry, name);
        AppendArrayItem(siblings, entry);
    }

    struct Node {
        FormString name;
        CosObj kids;
    };

    PDDoc document_;
    CosDoc data_;
    // Both are references, so the encoding and the options have to outlive the writer.
    const DataEncoding& encoding_;
    const FDFOptions& options_;
    // Made in data_, which therefore has to be declared, and so initialized, before it.
    CosObj fields_ = Cos.newArray(data_, false, 1);
    std::vector<Node> path_; // to the last record
};

void writeFields(
    PDDoc document, std::vector<FDFExportRecord> records, const FDFOptions& options, CosObj fdf)
{
    const CosDoc data = Cos.getObjectDoc(fdf);
    // Chosen from all records before the first is written, because the document has one Encoding
    // entry for names and values alike.
    const DataEncoding encoding = ChooseDataEncoding(options.encoding, document, records);
    std::reverse(records.begin(), records.end()); // of equal names the newest comes first
    // Stable, or the reversed order of equal names would be lost. Names with the same beginning
    // come to stand together, which PlaceFieldInFDFTree needs to put them under a common node.
    std::stable_sort(records.begin(), records.end(),
        [](const auto& a, const auto& b) { return a.name.compare(b.name) < 0; });
    FieldsWriter writer{document, data, encoding, options};
    for (const FDFExportRecord& record : records)
        writer.write(record);
    Cos.putDictEntry(fdf, "Fields"_atom, writer.fields());
    if (encoding.converts()) {
        Cos.putDictEntry(fdf, "Encoding"_atom, Cos.newName(data, false, encoding.name()));
        SetFDFVersionAtLeast(data, versionWithEncodings);
    }
}

void writeFileName(PDDoc document, const CAS::Path& location, CosObj fdf)
{
    const CAS::Path path = FindFormForData(document);
    if (!path.hasPath())
        return;
    Cos.putDictEntry(
        fdf, "F"_atom, NewStringObject(Cos.getObjectDoc(fdf), GetPathSpecString(path, location)));
    PutTextEntry(fdf, "UF"_atom, FormString::fromText(GetPathDisplayText(path, location).handle()));
}

void writeIdentifiers(PDDoc document, CosObj fdf)
{
    const CosDoc data = Cos.getObjectDoc(fdf);
    const CosObj parts = Cos.newArray(data, false, 2);
    for (const DocIdPart part : {DocIdPart::permanent, DocIdPart::changing}) {
        const CosObj string = NewStringObject(data, GetDocIdBytes(document, part));
        Cos.setStringHex(string, true);
        AppendArrayItem(parts, string);
    }
    Cos.putDictEntry(fdf, "ID"_atom, parts);
    if (const std::string lists = DigestLists(document); !lists.empty())
        Cos.putDictEntry(fdf, "ZRVK_Lists"_atom, NewStringObject(data, lists));
}

}

OwnedFDF BuildFDF(
    ViewDoc view, PDDoc document, CosObj fields, const FDFOptions& options, OwnedFDF into)
{
    SetAutoFillKeepEntries(view);
    const WaitCursor cursor;
    const EditPause pause{view};
    // An empty required field raises here, before a new document is made.
    std::vector<FDFExportRecord> records = SelectFieldsForExport(document,
        {.view = view,
            .fields = fields,
            .include = options.include,
            .includeEmpty = options.includeEmpty,
            .skipPasswords = options.skipPasswords,
            .checkRequired = options.checkRequired,
            .extraName = FormString(options.extraFieldName, FormString::detect)});

    // A document given in into is added to; its Fields are replaced only when there are records.
    OwnedFDF data = into ? std::move(into) : NewFDFDocument();
    const CosObj fdf = GetOrCreateDictEntry(Cos.getDocRoot(data.get()), "FDF"_atom);
    if (!records.empty())
        writeFields(document, std::move(records), options, fdf);
    if (!options.omitFileName)
        writeFileName(document, options.location, fdf);
    writeIdentifiers(document, fdf);
    EndRequiredFieldHighlight(view);
    return data;
}

OwnedFDF MakeFDFOfAllFields(PDDoc document, bool withPasswords)
{
    // With include off the list would name the exceptions, and it is null, so there are none.
    return BuildFDF(nullptr, document, Cos.getNullObject(),
        {.include = false,
            .includeEmpty = true,
            .skipPasswords = !withPasswords,
            .omitFileName = true,
            .encoding = "PDFDocEncoding"_atom});
}

CosObj MakeAllFieldsKeyList(CosDoc document)
{
    // The result is [[null /V /F /Ff]]; null stands for every field, and writeKeys begins behind
    // it.
    const CosObj keys = Cos.newArray(document, false, 4);
    AppendArrayItem(keys, Cos.getNullObject());
    for (const Atom key : {"V"_atom, "F"_atom, "Ff"_atom})
        AppendArrayItem(keys, Cos.newName(document, false, key));
    const CosObj list = Cos.newArray(document, false, 1);
    AppendArrayItem(list, keys);
    return list;
}

CosDoc ExportFDF(PDDoc document, CosObj fields, bool include, bool includeEmpty, bool toFile, void*,
    Path location)
{
    if (!MayExportFormData(document))
        return nullptr;
    // Kept in a variable, so that it lives through the call that uses its list.
    const FieldListAsNames names{document, fields};
    return ExportFDFForFieldList(
        document, names.get(), include, includeEmpty, toFile, nullptr, location, nullptr);
}

CosDoc ExportFDFForFieldList(PDDoc document, CosObj fields, bool include, bool includeEmpty,
    bool toFile, void*, Path location, const char* extraFieldName)
{
    // What goes to a file leaves out passwords and may lack required values; otherwise passwords
    // are included and an empty required field stops the export.
    const FDFExportParams params{.document = document,
        .fields = fields,
        .include = include,
        .includeEmpty = includeEmpty,
        .skipPasswords = toFile,
        .checkRequired = !toFile,
        .location = location,
        .extraFieldName = extraFieldName};
    return ExportFDFWithParams(&params);
}

CosDoc ExportFDFWithParams(const FDFExportParams* params)
{
    // The size tells whether the caller was built with the same struct, so it has to be compared
    // before the other members are read.
    if (!params || params->size != sizeof(FDFExportParams))
        raiseHostError(errBadParameter);
    // Null means that the document doesn't permit exporting; errors are raised instead.
    if (!MayExportFormData(params->document))
        return nullptr;
    // release() hands the document over to the caller, who owns it from here on.
    return BuildFDF(params->viewDoc, params->document, params->fields,
        {.include = params->include != 0,
            .includeEmpty = params->includeEmpty != 0,
            .skipPasswords = params->skipPasswords != 0,
            .checkRequired = params->checkRequired != 0,
            .encoding = params->encoding,
            .location = CAS::Path{params->location, params->fileSystem},
            .extraFieldName = params->extraFieldName})
        .release();
}
