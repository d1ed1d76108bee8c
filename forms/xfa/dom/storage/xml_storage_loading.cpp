/*
 * Reads XML into an app model under options that outlive the call. loadStream and loadFile both
 * end in load, which parses the caller's options, picks one of three ways to read, takes the
 * options that the document itself carries, and then builds or merges the models. loadPackets and
 * loadDocument read plainly instead and show each packet to a visitor before the models are built.
 * The option records are the shared state: what one load sets still holds for the next load or
 * save.
 */
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/engine/xml/query/xslt.h"
#include "forms/engine/xml/xml_error_ids.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/storage/forward_load.h"
#include "forms/xfa/dom/storage/xml_storage.h"

namespace {

bool isInstruction(const xqNodeImpl& xml, xqAtom target)
{
    return xml.getNodeType() == XMLNodeType::processingInstruction && xml.getNodeName() == target;
}

// What the stylesheet made: nothing yet, a document, or a text that is none.
void writeDebugFile(
    const xqString& name, const xqDocumentImpl* result, const std::optional<xqString>& text = {})
{
    if (name.isEmpty())
        return;
    const xqAtom space = InternAtom(XFANamespace::xsltDebug);
    const xqDocument document = xqDocumentImpl::create();
    const xqNode root = document->appendChild(document->createElementNS(space, "xfa:xsltDebug"_xa));
    if (result || text) {
        const xqNode holder
            = root->appendChild(document->createElementNS(space, "xfa:xsltResult"_xa));
        // The nodes belong to another document, so copies are imported and the result stays whole.
        // A document type can't stand inside an element and is left out.
        for (const xqNodeImpl* xml = result ? result->getFirstChild() : nullptr; xml;
             xml = xml->getNextSibling())
            if (xml->getNodeType() != XMLNodeType::documentType)
                holder->appendChild(document->importNode(*xml, true));
        if (text)
            holder->appendChild(document->createTextNode(*text));
    }
    SaveXMLToFile(*document, xqFileId(name), "UTF-8"_xq, nullptr, {.closesEmptyElements = true});
}

}

void XFAXMLStorage::setOption(const xqString& name, const xqString& value, bool isFixed)
{
    // Only records in this list can be set by name, so a new option record has to be added here
    // too.
    XFAOptionRecord* const options[] = {&generator_, &apiVersion_, &processXSL_, &stylesheetFile_,
        &incrementalLoad_, &model_, &setPI_, &xfaOption_, &format_, &encoding_, &indentLevel_,
        &quote_, &entityChars_, &minEntity_, &maxEntity_, &stylesheetText_};
    SetOptionByName("xfd", options, name, value, isFixed);
}

// Options take effect one by one, so those before a malformed one stay set when this throws. In
// format="pretty" the equals sign is at 6 and the closing quote at 14, so the value starts at 8
// with length 14 - 6 - 2 = 6, and reading goes on at 15.
void XFAXMLStorage::parseOptions(const xqString& text, XFAModelImpl* model)
{
    xqDocumentImpl* document = model ? model->getXMLDocument() : nullptr;
    for (std::size_t position = 0;
         (position += text.spanIn(xqString::getWhitespaceSet(), position)) < text.length();) {
        const auto equals = text.findChar('=', position);
        const xqString name
            = text.substring(position, equals ? *equals - position : xqString::toEnd);
        // With the equals sign at the very end this reads the terminating zero, which is no quote,
        // and so the text counts as malformed.
        const char quote = equals ? text.c_str()[*equals + 1] : '\0';
        const auto end
            = quote == '"' || quote == '\'' ? text.findChar(quote, *equals + 2) : std::nullopt;
        if (!end)
            ThrowXFAError(XFAError::malformedOptions, {name});
        if (name.containsChar('_') && !name.view().starts_with("xfd_"))
            ThrowXFAError(XFAError::unknownOption, {name});
        setOption(name, text.substring(*equals + 2, *end - *equals - 2));
        position = *end + 1;

        // The first word of the value is the target and the rest its new text. Without a document
        // nothing is written, but the record is still reset below.
        if (xqString instruction = textOf(setPI_); document)
            if (const auto target = instruction.takeWord())
                setProcessingInstruction(
                    *document, InternAtom(*target), instruction.trimLeadingSpace());
        if (document && xfaOption_.isSet()) {
            xqString present = getProcessingInstruction("xfa"_xa, *document);
            setProcessingInstruction(*document, "xfa"_xa,
                present.append(present.isEmpty() ? "" : " ").append(xfaOption_.getString()));
        }
        // Both are commands rather than settings. Left set, they would be carried out again after
        // each further option, and the XFAOption text would be appended each time.
        setPI_.reset();
        xfaOption_.reset();
    }
}

// This changes the document: with a="1" and b="2" in two instructions, the first becomes a="1"
// b="2" and the second is removed. No match gives an empty string.
xqString XFAXMLStorage::getProcessingInstruction(xqAtom target, xqDocumentImpl& document)
{
    xqNodeImpl* first = nullptr;
    xqString rest;
    for (xqNode next = document.getFirstChild(); next;) {
        // The next node is fetched first, because a removed node no longer leads to its sibling.
        const xqNode xml = std::exchange(next, next->getNextSibling());
        if (!isInstruction(*xml, target))
            continue;
        if (!first)
            first = xml.get();
        else
            rest.appendChar(' ').append(document.removeChild(xml.get())->getNodeValue());
    }
    if (!rest.isEmpty())
        first->setNodeValue(first->getNodeValue().append(rest));
    return first ? first->getNodeValue() : xqString::getEmpty();
}

// Looks only at what stands before the document element. Where no instruction matches, a new one
// goes in front of everything.
void XFAXMLStorage::setProcessingInstruction(
    xqDocumentImpl& document, xqAtom target, const xqString& text)
{
    for (xqNodeImpl* xml = document.getFirstChild(); xml && !xml->isElement();
         xml = xml->getNextSibling())
        if (isInstruction(*xml, target))
            return xml->setNodeValue(text);
    document.insertBefore(
        document.createProcessingInstruction(target, text), document.getFirstChild());
}

// A document doesn't choose the files that are read for the next one.
void XFAXMLStorage::takeOptionsOf(xqDocumentImpl& document, XFAModelImpl& model)
{
    // The options may change the instructions that they stand in.
    std::vector<xqString> texts;
    for (const xqNodeImpl* xml = document.getFirstChild(); xml; xml = xml->getNextSibling())
        if (isInstruction(*xml, "xfa"_xa))
            texts.push_back(xml->getNodeValue());
    // Works on a copy, so that an option that throws leaves this object's settings as they were.
    XFAXMLStorage changed = *this;
    for (const xqString& text : texts)
        changed.parseOptions(text, &model);
    changed.stylesheetFile_ = stylesheetFile_;
    changed.stylesheetText_ = stylesheetText_;
    *this = changed;
}

xqDocument XFAXMLStorage::parse(xqStreamFile& stream) const
{
    // Unless processXSL is set to false, a stylesheet that the document names is applied.
    return LoadXML(stream, {.appliesStylesheet = !processXSL_.isSet() || processXSL_.getBoolean()});
}

// A stylesheet file goes before a stylesheet text when both are set. The output is kept in memory,
// so that when it can't be parsed its raw text can go into the debug file and the parser's
// messages into the error. Errors of the transformation itself pass through unchanged.
xqDocument XFAXMLStorage::readTransformed(xqStreamFile& stream, const xqString& debugFile)
{
    xqMemoryStreamFile output;
    if (stylesheetFile_.isSet()) {
        xqStreamFile stylesheet(xqFileId(stylesheetFile_.getString()), {});
        xqCompiledStylesheet(stylesheet).transform(stream, output);
    } else {
        xqFixedMemoryStreamFile stylesheet(stylesheetText_.getString().view());
        xqCompiledStylesheet(stylesheet).transform(stream, output);
    }
    xqDocument document;
    try {
        xqFixedMemoryStreamFile result(output.getData());
        document = parse(result);
    } catch (const xqExFull& cause) {
        writeDebugFile(debugFile, nullptr, output.getText());
        xqExFull error(XMLError::invalidTransformation);
        error.appendMessages(cause, true);
        throw error;
    }
    writeDebugFile(debugFile, document.get());
    return document;
}

// Only the data model reads on by itself; every other packet needs all of its XML.
xqDocument XFAXMLStorage::readForward(XFAAppModelImpl& appModel,
    const std::shared_ptr<xqStreamFile>& stream, const xqString& debugFile)
{
    // The load object shares the stream and goes to the app model below, so reading can continue
    // after this method returns. The stylesheet and the debug file travel with it, since load
    // doesn't call readTransformed on this path.
    auto load = std::make_unique<XFAForwardLoad>(stream);
    load->stylesheetFile = textOf(stylesheetFile_);
    load->stylesheetText = textOf(stylesheetText_);
    load->debugFile = debugFile;
    const xqDocument document = load->loader.getDocument();
    const auto root = load->loader.nextLoadedElement();
    // An XDP root, an unknown element or no element at all gives no factory, and then everything
    // is read at once. Only a data packet that is itself the root is left partly read.
    const XFAModelFactoryImpl* factory = root && !IsXFARootElement(*root->element)
        ? appModel.findFactory(*root->element)
        : nullptr;
    if (!factory || factory->getPacketTag() != XFATag::dataModel)
        while (load->loader.nextLoadedElement()) { }
    appModel.addForwardLoad(std::move(load));
    return document;
}

// Takes out packets of known models other than the one named by the Model option. Packets without
// a factory stay, and so does a root that is no XDP.
void XFAXMLStorage::dropOtherModels(XFAAppModelImpl& appModel, xqElementImpl& root) const
{
    if (!model_.isSet() || !IsXFARootElement(root))
        return;
    for (xqNode next = root.getFirstChild(); next;) {
        const xqNode packet = std::exchange(next, next->getNextSibling());
        if (XFAModelFactoryImpl* factory
            = packet->isElement() ? appModel.findFactory(*packet) : nullptr;
            factory && !factory->isPacketName(InternAtom(model_.getString())))
            root.removeChild(packet.get());
    }
}

void XFAXMLStorage::buildModels(XFAAppModelImpl& appModel, xqElementImpl& root) const
{
    // Holds the document's own generator and version if it gave them, which is why takeOptionsOf
    // has to come before.
    const XFACreatorInfo creator(getGenerator(), getAPIVersion());
    // What loading tidies up is no change that anybody made.
    const XMLTrackingPause pause(*root.getOwnerDocument());
    if (appModel.getXMLNode())
        appModel.mergePacket(root, creator);
    else
        appModel.loadPacket(root, creator);
}

bool XFAXMLStorage::load(XFAAppModelImpl& appModel, const std::shared_ptr<xqStreamFile>& stream,
    const xqString& options, const xqString& debugFile)
{
    // The caller's options come first, as they choose the way to read. Those of the document are
    // known only after reading: its Model still counts for this load, but its processXSL or
    // incrementalLoad only for later ones.
    parseOptions(options, &appModel);
    writeDebugFile(debugFile, nullptr);
    // Choice 1 is forwardOnly. It goes before a stylesheet, so with both set readForward is used.
    const bool isForward = incrementalLoad_.getMatchIndex() == 1;
    const bool isTransformed = stylesheetFile_.isSet() || stylesheetText_.isSet();
    const xqDocument document = isForward ? readForward(appModel, stream, debugFile)
        : isTransformed                   ? readTransformed(*stream, debugFile)
                                          : parse(*stream);
    takeOptionsOf(*document, appModel);
    const xqElement root = document->getDocumentElement();
    if (!root)
        return false;
    dropOtherModels(appModel, *root);
    buildModels(appModel, *root);
    return true;
}

bool XFAXMLStorage::loadStream(XFAAppModelImpl& appModel, xqStreamFile& stream,
    const xqString& options, const xqString& debugFile)
{
    // A shared pointer with an empty owner: it points to the caller's stream but never deletes it.
    // Hence a forward load can't keep that stream alive, while the one made in loadFile lives as
    // long as somebody shares it.
    return load(appModel, std::shared_ptr<xqStreamFile>(std::shared_ptr<void>(), &stream), options,
        debugFile);
}

bool XFAXMLStorage::loadFile(
    XFAAppModelImpl& appModel, const xqString& options, const xqString& debugFile)
{
    return load(appModel, std::make_shared<xqStreamFile>(baseFile_, xqStreamOpenMode()), options,
        debugFile);
}

bool XFAXMLStorage::loadPackets(XFAAppModelImpl& appModel, xqStreamFile& stream,
    const PacketVisitor& visitor, bool needsXFARoot)
{
    // The stylesheet options and incrementalLoad aren't looked at here. The document is a
    // temporary that lives until loadDocument returns.
    return loadDocument(appModel, *LoadXML(stream), visitor, needsXFARoot);
}

bool XFAXMLStorage::loadDocument(XFAAppModelImpl& appModel, xqDocumentImpl& document,
    const PacketVisitor& visitor, bool needsXFARoot)
{
    takeOptionsOf(document, appModel);
    const xqElement root = document.getDocumentElement();
    if (!root || (needsXFARoot && !IsXFARootElement(*root)))
        return false;
    const auto visit = [&](xqNodeImpl& xml) {
        visitor(makeRef<XFAPacketImpl>(XFANodeInit{nullptr, &appModel, &xml}));
    };
    if (visitor && !IsXFARootElement(*root))
        visit(*root);
    else if (visitor)
        for (xqNode next = root->getFirstChild(); next;)
            if (const xqNode packet = std::exchange(next, next->getNextSibling());
                packet->isElement())
                visit(*packet);
    buildModels(appModel, *root);
    return true;
}
