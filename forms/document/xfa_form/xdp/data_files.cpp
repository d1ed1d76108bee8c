/*
 * Writes an open XFA form to files, as XDP packets or with its data alone as XML, as a package or
 * as URL-encoded pairs, and can put a comment into an existing XML file. Writing goes through
 * writeFile(), which hands a callback the stream of a draft and commits the draft when the
 * callback returns true. The XML and package exports first offer their data to
 * WriteTransformedData(), and write them as they stand where it returns false. The lookups at the
 * end find the node to export and the text by which an XDP refers to its PDF.
 */
#include "forms/document/xfa_form/xdp/data_files.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/packets/data_output.h"
#include "forms/engine/base/char_sets.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/fields/above/form_for_data.h"
#include "forms/host/files/replacement.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/screen/error_reports.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/dom/storage/xml_storage.h"
#include "forms/xfa/security/xenc/encrypted_data_node.h"
#include "pellumo/api/ascii.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

namespace {

// Gives true once the draft is committed. An error code from tryHost() is thrown again as an
// engine message for ReportingEngineErrors() around it, and the result stays false.
bool writeFile(const CAS::Path& path, const std::function<bool(xqStreamFile& stream)>& write)
{
    bool isWritten = false;
    ReportingEngineErrors([&] {
        const std::int32_t error = tryHost([&] {
            CAS::Replacement draft{path};
            xqStreamFile stream(
                xqFileId::fromHostPath(draft.path().fileSystem(), draft.path().handle()),
                {.access = xqStreamOpenMode::Access::write});
            const bool isWhole = write(stream);
            // Closed before the commit, so that nothing is still buffered when the draft takes the
            // target's place.
            stream.close();
            if (isWhole)
                draft.commit();
            isWritten = isWhole;
        });
        // The message names the target and not the draft, which the person has never heard of.
        if (error)
            ThrowEngineMessage(xqMessage(EngineError::cannotOpenFile,
                xqFileId::fromHostPath(path.fileSystem(), path.handle()).getName()));
    });
    return isWritten;
}

// Apart from the form, so that its data can take another shape.
XFAAppModel copyData(XFADataModelImpl& data)
{
    const xqXMLSaveOptions withoutMarked;
    xqMemoryStreamFile stream;
    data.saveXML(stream, &withoutMarked);
    // Saving leaves the position at the end, and loading reads on from where it stands.
    stream.seek(0);
    // The caller has to hold this model for as long as it uses the data model inside.
    const auto copy = makeRef<XFAAppModelImpl>();
    copy->addFactory(makeRef<XFADataModelFactoryImpl>());
    XFAXMLStorage().loadStream(*copy, stream);
    return copy;
}

// As web pages do it, but for the space, which isn't "+".
std::string percentEncode(std::string_view bytes)
{
    std::string encoded;
    // & and = are escaped too, so in the output they stand only where appendPairs() puts them: "a
    // b&c" becomes "a%20b%26c".
    for (const char c : bytes) {
        const bool isPlain = isASCIILetterOrDigit(c)
            || (c && std::string_view("!$'()*,-._").find(c) != std::string_view::npos);
        encoded += isPlain ? std::string(1, c) : lowerPercentEscape(c);
    }
    return encoded;
}

// Goes depth first, a value before its children. Names are written without their path, so two
// values of one name give two pairs. Values a and b holding "1" and "x y" give "a=1&b=x%20y". A
// marked node is left out with all that is below it.
void appendPairs(std::string& pairs, XFANodeImpl& node, const xqCharConverter& encoding)
{
    if (node.isMarked())
        return;
    // Converted first and escaped after, since an escape stands for a byte of the target encoding:
    // é is %c3%a9 in UTF-8, but %e9 in ISO-8859-1.
    const auto encode = [&](std::string_view text) {
        return percentEncode(encoding.convert(GetUTF8Converter(), text));
    };
    // A piece of text between elements has no name, and is in the value of what is around it.
    if (auto* value = castObject<XFADataValueImpl>(&node); value && !value->getName().isEmpty())
        pairs.append(pairs.empty() ? "" : "&")
            .append(encode(value->getName().view()))
            .append("=")
            .append(encode(value->getValue().view()));
    for (XFANodeImpl* child : node.children())
        appendPairs(pairs, *child, encoding);
}

}

bool ExportXDP(piDocumentContext& context, const CAS::Path& path, const CAS::Path& reference,
    const XDPPacketNames& packets, const xqString& encoding)
{
    const auto isNamed = [&](xqAtom name) { return IsXDPPacketSelected(packets, name, true); };
    // A file that takes in the PDF itself needs no path to it, so the text stays empty then.
    const xqString form
        = isNamed("pdf"_xa) ? xqString() : GetDocumentPathText(context.getDocument(), reference);
    return writeFile(path, [&](xqStreamFile& stream) {
        return context.exportXDP(stream, {packets, form}, !isNamed("*"_xa), encoding);
    });
}

bool ExportDataXML(piDocumentContext& context, const CAS::Path& path, const xqString& encoding)
{
    // Looked up before a file is begun. The error for missing data is thrown outside writeFile(),
    // so it goes on to the caller.
    const XFANode data = GetExportedDataNode(context);
    if (!data)
        ThrowEngineText("The form has no data yet, and nothing was written.");
    return writeFile(path, [&](xqStreamFile& stream) {
        SetXDPEncoding(stream, encoding, context.getTemplateVersion() < 28);
        // A callback, so that the same writing can feed a transformation or go straight to the
        // stream.
        const auto write = [&](xqStreamFile& output) {
            const xqXMLSaveOptions withoutMarked;
            data->saveXML(output, &withoutMarked);
        };
        if (!WriteTransformedData(*context.getAppModel(), stream, write))
            write(stream);
        return true;
    });
}

bool ExportDataXFD(piDocumentContext& context, const CAS::Path& path)
{
    // Without a data model the result is false and there is no message, unlike in ExportDataXML().
    XFADataModelImpl* data = GetXFADataModel(*context.getAppModel());
    return data && writeFile(path, [&](xqStreamFile& stream) {
        // The save format is a setting of the model, so it is changed on a copy and the open form
        // keeps its own. The copy has to outlive write, which refers to the package inside it.
        const XFAAppModel copy = copyData(*data);
        XFADataModelImpl& package = *GetXFADataModel(*copy);
        package.setSaveFormat(XFADataModelImpl::SaveFormat::package);
        const auto write
            = [&](xqStreamFile& output) { XFAXMLStorage().saveStream(package, output); };
        if (!WriteTransformedData(*context.getAppModel(), stream, write))
            write(stream);
        return true;
    });
}

bool ExportURLEncoded(piDocumentContext& context, const CAS::Path& path, const xqString& encoding)
{
    XFADataModelImpl* data = GetXFADataModel(*context.getAppModel());
    XFANodeImpl* root = data ? data->getAliasNode() : nullptr;
    return root && writeFile(path, [&](xqStreamFile& stream) {
        // An empty encoding, or one for which no converter is made, falls back to UTF-8.
        const auto converter
            = encoding.isEmpty() ? nullptr : xqCharConverter::createConverter(encoding.view());
        std::string pairs;
        appendPairs(pairs, *root, converter ? *converter : GetUTF8Converter());
        stream.writeBytes(pairs);
        return true;
    });
}

bool AddCommentToXMLFile(const CAS::Path& path, const xqString& text, const xqString& encoding)
{
    const xqFileId file = xqFileId::fromHostPath(path.fileSystem(), path.handle());
    xqDocument document;
    if (!file.fileExists() || !ReportingEngineErrors([&] {
            // Loaded in full before writeFile() starts on the same path; if this fails, nothing is
            // written.
            document = LoadXMLFile(file, {.refusesReferences = true});
            xqElementImpl& root = *document->getDocumentElement();
            root.insertBefore(document->createComment(text), root.getFirstChild());
        }))
        return false;
    const bool isWritten = writeFile(path, [&](xqStreamFile& stream) {
        SetXDPEncoding(stream, encoding);
        SaveXML(*document, stream, document->getDocumentElement());
        return true;
    });
    // Done last, as it goes by the path, where the new file stands only after the commit.
    if (isWritten)
        PeluSupport.setFileTypeCreator(path.fileSystem(), path.handle(), "TEXT", "PLMO");
    return isWritten;
}

xqString GetDocumentPathText(PDDoc document, const CAS::Path& reference)
{
    CAS::Path path = reference.hasPath() ? FindFormForData(document) : CAS::Path{};
    // Noted before the document's own file fills the path, as the two cases look alike afterwards.
    // With a reference but no form found, just the file name is given: /tmp/a.pdf becomes a.pdf.
    const bool isTemporary = reference.hasPath() && !path.hasPath();
    if (!path.hasPath())
        path.fromFile(PDModel.getDocFile(document));
    if (!path.hasPath())
        return {};
    if (isTemporary)
        return xqString(GetFileName(path).utf8());
    CAS::Text text;
    text.ensure();
    // The reference is handed on only for a path in the default file system; otherwise the text is
    // made without it.
    const bool isLocal = path.fileSystem() == PeluSupport.getDefaultFileSystem();
    PeluSupport.getPathDisplayText(
        path.fileSystem(), path.handle(), isLocal ? reference.handle() : nullptr, text.handle());
    return xqString(text.utf8());
}

XFANode GetExportedDataNode(const piDocumentContext& context)
{
    XFADataModelImpl* data = GetXFADataModel(*context.getAppModel());
    XFANodeImpl* root = data ? data->getAliasNode() : nullptr;
    if (!root)
        return nullptr;
    // While a submission has it encrypted, it is marked and stands behind what hides it.
    for (XFANodeImpl* holder : {static_cast<XFANodeImpl*>(data), root})
        if (XFANodeImpl* before = holder->getPreviousSibling();
            holder->isMarked() && XFAEncryptedDataImpl::isEncryptedDataNode(before))
            return before;
    // A snapshot, so that erasing takes records off this list and not out of the data.
    std::vector<XFANode> records = root->children().snapshot();
    // A single record stays even if it is marked. Of two with one marked, the other is returned;
    // of three with one marked, two are left, so the root is returned, as it is when there are
    // none.
    if (records.size() > 1)
        std::erase_if(records, [](const XFANode& record) { return record->isMarked(); });
    return records.size() == 1 ? records[0] : XFANode(root);
}
