/*
 * Writes the selected fields into a host file as the body of an HTTP form post and answers its
 * content type. WriteHTMLFormData selects the records, settles the encoding and whether the body
 * is multipart, empties the file and passes each field to a BodyWriter. The writer gathers text in
 * unwritten_ and sends it to the file after each piece of a copied file and in finish(). Therefore
 * finish() has to be called last, or the end of the body is lost. The two table entries add the
 * check of the document's permission.
 */
#include "forms/document/formdata/export/html_body.h"

#include "forms/document/formdata/export/content_types.h"
#include "forms/document/formdata/export/field_selection.h"
#include "forms/document/formdata/export/required_fields.h"
#include "forms/fields/base/field.h"
#include "forms/fields/formats/date_formats.h"
#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/fields/support/form_objects.h"
#include "forms/host/resources/cursors.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_writing.h"
#include "pellumo/api/ascii.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>

namespace {

// Works on bytes that are already encoded, so a character of several bytes becomes several
// escapes. "a b&c" gives "a+b%26c": the escaped ampersand can't be taken for the end of a pair.
void AppendURLEncoded(std::string& out, std::string_view bytes)
{
    for (const char byte : bytes) {
        if (isASCIILetterOrDigit(byte) || byte == '*' || byte == '-' || byte == '.' || byte == '_')
            out += byte;
        else if (byte == ' ')
            out += '+';
        else
            out += lowerPercentEscape(byte);
    }
}

// In quotes, with nothing that could end them or the header.
std::string quotedForHeader(std::string_view bytes)
{
    std::string out = "\"";
    for (const char byte : bytes)
        if (byte == '"' || byte == '\r' || byte == '\n')
            out += percentEscape(byte);
        else
            out += byte;
    return out + '"';
}

std::string newBoundary()
{
    // Fifteen random numbers give one digit each, which with the 27 hyphens makes 42 characters,
    // within the 70 that MIME allows. The data isn't searched for the boundary; the random digits
    // are what makes a clash unlikely.
    std::uint32_t numbers[15];
    if (!CoreTool.generateRandomBytes(numbers, sizeof numbers))
        raiseHostError(errGeneral);
    std::string boundary(27, '-');
    for (const std::uint32_t number : numbers)
        boundary += static_cast<char>('0' + number % 10);
    return boundary;
}

FormString withCRLF(FormString text)
{
    // The order matters. "a\r\nb\nc" becomes "a\rb\rc" and then "a\r\nb\r\nc". Without the first
    // step the pair \r\n would end up as two line breaks.
    text.replace(FormString::plain("\r\n"), FormString::plain("\r"));
    text.replace(FormString::plain("\n"), FormString::plain("\r"));
    text.replace(FormString::plain("\r"), FormString::plain("\r\n"));
    return text;
}

// Builds one body. It keeps a reference to the encoding, which must outlive it. An empty boundary_
// is the sign of a URL-encoded body throughout.
class BodyWriter {
public:
    BodyWriter(
        HostFile output, const DataEncoding& encoding, bool isMultipart, bool canonicalFormat)
        : output_{output}
        , encoding_{encoding}
        , boundary_{isMultipart ? newBoundary() : ""}
        , canonicalFormat_{canonicalFormat}
    {
        // The opening delimiter. Each part then begins with a line break and ends with the next
        // delimiter, so that finish() has to add just the two closing hyphens.
        if (isMultipart)
            unwritten_ = "--" + boundary_;
    }

    void writeField(CPDField& field)
    {
        FormString exportName = field.getMappingName(FormString::pdfText);
        if (exportName.isEmpty())
            exportName = field.getFullName();
        // In a multipart header line breaks are left alone here, since quotedForHeader escapes
        // them.
        const std::string name
            = encoding_.encode(boundary_.empty() ? withCRLF(exportName) : exportName);
        if (SelectsFile(field))
            return writeFilePart(name, GetChosenFile(field));

        // Getting a value may run scripts that delete the field. The guard is asked before each
        // item, and the remaining items are skipped once the field has gone.
        const FieldGuard guard{field};
        const bool isChoice
            = field.getType() == "ComboBox"_atom || field.getType() == "ListBox"_atom;
        CosObj value = field.getEntry("V"_atom);
        // A choice field whose value is a single space counts as empty and is sent as a name
        // without a value.
        if (isChoice && Cos.getObjectType(value) == CosKind::string
            && FormString::fromCosObj(value).bytes() == " ")
            value = Cos.getNullObject();
        // Each item of an array makes a pair of its own: the values "a" and "b" of a list n give
        // n=a&n=b. An empty array makes none.
        for (const CosObj item : IsArray(value) ? GetArrayItems(value) : std::vector{value})
            if (const auto bytes = guard ? GetHTMLFieldValueBytes(field, item) : std::nullopt)
                writePair(name, *bytes);
    }

    void writeExtraPairs(const FormString& text)
    {
        constexpr std::size_t longestName = 257;
        const std::string bytes = encoding_.encode(text);
        // The separators are looked for as single bytes, which doesn't work where a character
        // takes two, so the extra pairs are left out in UTF-16.
        if (encoding_.name() == "utf-16"_atom)
            return;
        // In "go.x=1&go.y=2" the positions are 4, 6 and 11, which gives go.x with 1 and go.y with
        // 2. Where a separator is missing, the searches after it find nothing either, so that
        // testing the last one is enough.
        const std::size_t first = bytes.find('='), between = bytes.find('&', first),
                          second = bytes.find('=', between);
        // Without two full pairs the whole text is taken as one name with an empty value, as for a
        // button's name alone.
        if (second == bytes.npos)
            return writePair(bytes, "");
        writePair(bytes.substr(0, std::min(first, longestName)),
            bytes.substr(first + 1, between - first - 1));
        writePair(bytes.substr(between + 1, std::min(second - between - 1, longestName)),
            bytes.substr(second + 1));
    }

    // Answers the content type.
    std::string finish()
    {
        if (!boundary_.empty())
            unwritten_ += "--\r\n";
        flush();
        return boundary_.empty()
            ? "application/x-www-form-urlencoded; charset=" + encoding_.charset()
            : "multipart/form-data; boundary=" + boundary_;
    }

private:
    // Nothing for a value that makes no pair.
    std::optional<std::string> GetHTMLFieldValueBytes(CPDField& field, CosObj value) const
    {
        const CosKind kind = Cos.getObjectType(value);
        // An empty string still makes a pair, "name=", unlike nullopt, which leaves the field out.
        if (kind == CosKind::null)
            return "";
        if (kind == CosKind::name)
            return encoding_.encode(ReadableState(FormString::fromCosObj(value)));
        if (kind != CosKind::string && kind != CosKind::stream)
            return std::nullopt;
        const FormString text = FormString::fromCosObj(value);
        // An empty result means that there is no canonical date to send; the text then goes out as
        // it was entered.
        if (const FormString canonical
            = canonicalFormat_ ? ParseFieldDateToPDFDate(field, text) : FormString{})
            return encoding_.encode(canonical);
        return encoding_.encode(withCRLF(text).as(FormString::pdfText));
    }

    void writePair(std::string_view name, std::string_view value)
    {
        if (boundary_.empty())
            WriteURLEncodedPair(name, value);
        else
            WriteMultipartPart(name, "", [&] { unwritten_ += value; });
    }

    void WriteURLEncodedPair(std::string_view name, std::string_view value)
    {
        // Nothing is flushed between pairs of a URL-encoded body, so an empty buffer means that
        // this is the first pair.
        if (!unwritten_.empty())
            unwritten_ += '&';
        AppendURLEncoded(unwritten_, name);
        unwritten_ += '=';
        AppendURLEncoded(unwritten_, value);
    }

    void WriteMultipartPart(
        std::string_view name, std::string_view moreOfHeader, const auto& writeData)
    {
        unwritten_ += "\r\nContent-Disposition: form-data; name=" + quotedForHeader(name);
        unwritten_.append(moreOfHeader).append("\r\n\r\n");
        // A callback, because the data of a file may be flushed piece by piece in here. The header
        // is already in the buffer by then and so reaches the file first.
        writeData();
        unwritten_ += "\r\n--" + boundary_;
    }

    void writeFilePart(std::string_view name, const CAS::Path& path)
    {
        // A field without a chosen file still gets its part, with filename="" and no data.
        const std::string fileName = path.hasPath() ? path.toPathStringBuffered() : "";
        std::string header = "; filename=" + quotedForHeader(fileName);
        const ContentTypeEntry* known = FindContentTypeByFileName(fileName);
        if (const std::string type
            = known ? std::string{known->mimeType} : LookUpMIMETypeForFileName(fileName);
            !type.empty())
            header += "\r\nContent-Type: " + type;
        WriteMultipartPart(name, header, [&] { copyFile(path); });
    }

    void copyFile(const CAS::Path& path)
    {
        CAS::File file;
        // A file that can't be opened leaves its part empty, and the export goes on.
        if (!path.hasPath() || tryHost([&] { file.open(path, fileOpenRead); }))
            return;
        char piece[16384];
        while (const std::uint32_t count = file.read(piece, sizeof piece)) {
            unwritten_.append(piece, count);
            // Flushed after each piece, so memory holds no more than about 16 KB of the file at a
            // time.
            flush();
        }
    }

    void flush()
    {
        WriteAllBytes(output_, unwritten_);
        unwritten_.clear();
    }

    HostFile output_;
    const DataEncoding& encoding_;
    const std::string boundary_; // empty for a URL-encoded body
    const bool canonicalFormat_;
    std::string unwritten_;
};

}

std::string WriteHTMLFormData(
    PDDoc document, CosObj fields, HostFile output, const HTMLBodyOptions& options)
{
    const WaitCursor cursor;
    const ViewDoc view = PeluView.findViewDoc(document);
    // Selecting comes before the output is emptied: if a required field has no value, the error
    // leaves the old content in place.
    const std::vector<FDFExportRecord> records = SelectFieldsForExport(document,
        {.mode = FieldSelectionContext::html,
            .view = view,
            .fields = fields,
            .include = options.include,
            .includeEmpty = options.includeEmpty,
            .checkRequired = true});
    const FormString extraPairs{options.extraPairs, FormString::detect};
    const DataEncoding asked{options.encoding};
    // No encoding, or one that can't convert, becomes UTF-8.
    const DataEncoding encoding = asked.converts() ? asked : DataEncoding{"utf-8"_atom};
    // URL-encoded pairs have no place for a file's content, so a single field that selects a file
    // turns the whole body into multipart.
    const bool isMultipart = std::any_of(records.begin(), records.end(), [&](const auto& record) {
        CPDField* field = FindExportedField(document, record);
        return field && SelectsFile(*field);
    });

    PeluSupport.setFilePosition(output, 0);
    PeluSupport.setFileSize(output, 0);
    BodyWriter body{output, encoding, isMultipart, options.canonicalFormat};
    // Each field is looked up again, as scripts run for an earlier one may have deleted it. A
    // field that selects files is skipped if the body was begun as URL-encoded.
    for (const FDFExportRecord& record : records)
        if (CPDField* field = FindExportedField(document, record);
            field && (isMultipart || !SelectsFile(*field)))
            body.writeField(*field);
    if (options.extraPairs)
        body.writeExtraPairs(extraPairs);
    const std::string contentType = body.finish();
    // Reached once everything is written; an error on the way leaves the highlight as it is.
    EndRequiredFieldHighlight(view);
    return contentType;
}

void ExportHTMLFormData(
    PDDoc document, CosObj fields, bool include, bool includeEmpty, HostFile output)
{
    // Has to live until the call below returns, since it destroys the converted list when it goes.
    const FieldListAsNames names{document, fields};
    ExportHTMLFormDataForFieldList(document, names.get(), include, includeEmpty, output, nullptr);
}

void ExportHTMLFormDataForFieldList(PDDoc document, CosObj fields, bool include, bool includeEmpty,
    HostFile output, const char* extraPairs)
{
    if (!MayExportFormData(document))
        raiseHostError(errNotPermitted);
    WriteHTMLFormData(document, fields, output,
        {.include = include, .includeEmpty = includeEmpty, .extraPairs = extraPairs});
}
