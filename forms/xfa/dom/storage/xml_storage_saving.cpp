/*
 * Writes models back as XML, either the whole document of one model or chosen packets inside a
 * wrapper. Each save first parses its options, because prepareSave turns the option records into
 * save options and also stamps the document's xfa instruction. The writing itself runs between a
 * model's prepareSave and postSave. saveFile is saveStream into a replacement that takes the
 * file's place only at the end.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "forms/xfa/dom/storage/xml_storage.h"
#include "system/replacement.h"

namespace {

constexpr const char* generatorName = "XFA2_4";
constexpr const char* packageGeneratorName = "XQXPF_Maker";
constexpr const char* apiVersion = "3.6.14118.0";
constexpr std::int32_t widestIndentation = 100;

xqDocumentImpl& documentOf(XFANodeImpl& node)
{
    return node.requireModel().documentFor(node.getXMLNode());
}

// The model puts back what it has changed for the save, also when that fails.
void saveBetweenHooks(XFAModelImpl& model, const std::function<void()>& write)
{
    // Stands outside the try: if it throws, postSave isn't called.
    model.prepareSave(false);
    try {
        write();
    } catch (...) {
        model.postSave();
        throw;
    }
    model.postSave();
}

}

void XFAXMLStorage::setPseudoAttribute(
    xqString& text, std::string_view name, std::string_view value)
{
    const auto found = text.find(std::string(name) + '=');
    // For generator="A" the name has 9 characters, so open is 10, the place of the quote. The
    // closing quote is at 12, and 12 - 10 - 1 = 1 character is replaced from 11 on. Without a
    // quoted value under that name, a new pair is appended.
    const std::size_t open = found.value_or(0) + name.size() + 1;
    const char quote = found ? text.c_str()[open] : '\0';
    if (quote != '"' && quote != '\'')
        text.append(text.isEmpty() ? "" : " ")
            .append(name)
            .append("=\"")
            .append(value)
            .appendChar('"');
    else
        text.replace(value, open + 1,
            std::max(text.findChar(quote, open + 1).value_or(text.length() - 1), open + 1) - open
                - 1);
}

xqXMLSaveOptions XFAXMLStorage::prepareSave(xqDocumentImpl& document)
{
    const xqElementImpl* root = document.getDocumentElement();
    // Replaces a generator that loading has taken from a document, so getGenerator names this
    // program's own after a save.
    generator_.setValue(
        root && root->getNodeName() == "xqxpf:XPF"_xa ? packageGeneratorName : generatorName);
    // The stamp shouldn't be tracked as a change to the document.
    const XMLTrackingPause pause(document);
    // Other pseudo-attributes of the instruction are kept; only the two below are replaced or
    // added.
    xqString stamp = getProcessingInstruction("xfa"_xa, document);
    setPseudoAttribute(stamp, "generator", getGenerator());
    setPseudoAttribute(stamp, "APIVersion", apiVersion);
    setProcessingInstruction(document, "xfa"_xa, stamp);

    // Unset and negative numbers count as 0. An indentLevel of 250 becomes 100 below, and -3
    // becomes 0.
    const auto numberOf = [](const XFAOptionRecord& option) {
        return option.isSet() ? std::max(option.getInteger(), 0) : 0;
    };
    xqXMLSaveOptions options;
    if (format_.isSet())
        options.format = static_cast<xqXMLSaveOptions::Format>(format_.getMatchIndex());
    if (indentLevel_.isSet())
        options.indentation
            = static_cast<std::size_t>(std::min(numberOf(indentLevel_), widestIndentation));
    options.escapes = {textOf(entityChars_), static_cast<char32_t>(numberOf(minEntity_)),
        static_cast<char32_t>(numberOf(maxEntity_))};
    options.usesApostrophes = quote_.getMatchIndex() == 0;
    return options;
}

void XFAXMLStorage::saveStream(XFAModelImpl& model, xqStreamFile& stream, const xqString& options)
{
    parseOptions(options, &model);
    xqDocumentImpl& document = documentOf(model);
    const xqXMLSaveOptions saveOptions = prepareSave(document);
    saveBetweenHooks(model, [&] { SaveXML(document, stream, nullptr, saveOptions); });
}

void XFAXMLStorage::saveFile(XFAModelImpl& model, const xqString& options)
{
    // The new text goes to a path of its own. If saveStream throws, commit is never reached; the
    // stream is closed before it, so that all data is written by then.
    const auto replacement = os::Replacement::begin(baseFile_.getName().c_str());
    if (replacement) {
        xqStreamFile stream(xqFileId(xqString(replacement->path().c_str())),
            {.access = xqStreamOpenMode::Access::write});
        saveStream(model, stream, options);
        stream.close();
    }
    if (!replacement || !replacement->commit())
        ThrowXFAError(EngineError::cannotMoveFile,
            {replacement ? replacement->path().c_str() : "", baseFile_.getName()});
}

void XFAXMLStorage::saveXDP(const xqString& wrapperName, xqStreamFile& stream,
    std::span<const XFANode> packets, const xqString& optionText)
{
    // Without a model, setPI and XFAOption have no effect here.
    parseOptions(optionText, nullptr);
    xqXMLSaveOptions options;
    if (!packets.empty()) {
        // The first packet's document supplies the instruction for the whole output. With no
        // packets there is neither declaration nor instruction, just the empty wrapper.
        xqDocumentImpl& document = documentOf(*packets.front());
        options = prepareSave(document);
        WriteXMLDeclaration(stream, options);
        stream.writeText(
            xqString("<?xfa ").append(getProcessingInstruction("xfa"_xa, document)).append("?>\n"));
    }
    // The declaration is already out, and a second one inside the wrapper would make the XML
    // malformed.
    options.hasDeclaration = false;

    const xqString name = wrapperName.isEmpty() ? "xdp:xdp"_xq : wrapperName;
    xqString start = xqString("<").append(name);
    // Only the standard wrapper gets the namespace, time stamp and uuid; a named one is written
    // bare.
    if (wrapperName.isEmpty()) {
        start.append(" xmlns:xdp=\"").append(XFANamespace::xdp).appendChar('"');
        XFAAppModelImpl* appModel = packets.empty() ? nullptr : packets.front()->getAppModel();
        for (const XFATag tag : {XFATag::timeStamp, XFATag::uuid})
            if (const xqString value = appModel ? appModel->getText(tag) : xqString();
                !value.isEmpty())
                start.appendChar(' ')
                    .append(GetXFATagString(tag))
                    .append("=\"")
                    .append(EscapeXMLText(value, XMLTextContext::quotedAttribute))
                    .appendChar('"');
    }
    stream.writeText(start.appendChar('>'));
    for (const XFANode& packet : packets) {
        stream.writeText("\n");
        // Each packet may belong to another model, so each gets its own pair of hooks.
        if (packet->getXMLNode())
            saveBetweenHooks(packet->requireModel(), [&] { packet->writeXML(stream, options); });
    }
    stream.writeText(xqString("</").append(name).append(">\n"));
}
