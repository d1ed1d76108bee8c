/*
 * Runs each record through a compiled stylesheet and puts the resulting element in its place. The
 * constructor compiles the stylesheet and opens the debug file with its root element; transform
 * then adds one entry for a result or a failure, and the destructor closes the root. Without a
 * stylesheet there is nothing to run, so isGiven has to hold before transform is called.
 */
#include "forms/xfa/data/model/record_stylesheet.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/engine/xml/xml_error_ids.h"
#include "forms/xfa/dom/names/namespaces.h"

RecordStylesheet::RecordStylesheet(const XFAForwardLoad& load)
{
    // A stylesheet file wins over stylesheet text when both are given.
    if (!load.stylesheetFile.isEmpty()) {
        xqStreamFile file(xqFileId(load.stylesheetFile), {});
        stylesheet_ = std::make_unique<xqCompiledStylesheet>(file);
    } else if (!load.stylesheetText.isEmpty()) {
        xqFixedMemoryStreamFile text(load.stylesheetText.view());
        stylesheet_ = std::make_unique<xqCompiledStylesheet>(text);
    }
    if (load.debugFile.isEmpty())
        return;
    debugOutput_ = std::make_unique<xqStreamFile>(
        xqFileId(load.debugFile), xqStreamOpenMode{.access = xqStreamOpenMode::Access::write});
    debugOutput_->writeText(
        xqString("<?xml version=\"1.0\" encoding=\"UTF-8\"\n?><xfa:xsltDebug xmlns:xfa=\"")
            .append(XFANamespace::xsltDebug)
            .append("\"\n>"));
}

RecordStylesheet::~RecordStylesheet()
{
    try {
        if (debugOutput_) {
            debugOutput_->writeText("</xfa:xsltDebug\n>");
            debugOutput_->close();
        }
    } catch (const xqExFull&) {
        // There is nobody left to tell.
    }
}

void RecordStylesheet::writeResult(const xqNodeImpl& result)
{
    if (!debugOutput_)
        return;
    debugOutput_->writeText("<xfa:xsltResult>");
    SaveXML(*result.getOwnerDocument(), *debugOutput_, &result,
        {.format = xqXMLSaveOptions::Format::indented, .hasDeclaration = false});
    debugOutput_->writeText("</xfa:xsltResult>");
}

xqElement RecordStylesheet::transform(xqElementImpl& record)
{
    const xqDocument document = record.getOwnerDocument();
    xqMemoryStreamFile output;
    xqExFull error(XMLError::invalidTransformation);
    xqElement result;
    try {
        xqMemoryStreamFile input;
        SaveXML(*document, input, &record);
        input.seek(0);
        stylesheet_->transform(input, output);
        output.seek(0);
        const xqElement all = ParseXMLFragment(*document, output);
        // Only the first element of the output counts; text before it and elements after it are
        // dropped.
        for (xqNodeImpl* xml = all->getFirstChild(); xml && !result; xml = xml->getNextSibling())
            result = asElement(xml);
        // The result leaves the fragment first, so that it stands alone when it takes the record's
        // place.
        if (result)
            all->removeChild(result.get());
    } catch (const xqExFull& cause) {
        error.appendMessages(cause, true);
    }
    // Both ways of failing meet here: an exception, whose messages the error has taken over, and
    // output without an element. The raw output goes to the debug file before the error is thrown,
    // so it can still be looked at.
    if (!result) {
        writeResult(*document->createCDATASection(output.getText()));
        throw error;
    }
    writeResult(*result);
    if (xqNodeImpl* parent = record.getParentNode())
        parent->replaceChild(result, &record);
    return result;
}
