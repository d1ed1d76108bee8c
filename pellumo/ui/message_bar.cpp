/*
 * Finds out what the document message bar holds by asking the command that knows of forms. Both
 * public functions pass the key they want through askForContent and read the answer from the
 * cabinet that comes back. Nothing is kept between calls, so the answer fits the document's
 * present state.
 */
#include "pellumo/core/atoms.h"
#include "pellumo/text/cab_record.h"
#include "pellumo/ui/document_windows.h"
#include "pellumo/ui/host_commands.h"
#include "pellumo/ui/menus.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/utf8.h"

namespace pellumo::ui {
namespace {

// What the command that knows of forms says to the keys. Empty when the bar is hidden.
CabCabinet askForContent(ViewDoc document, std::initializer_list<const char*> keys)
{
    const HostCommand command = findCommand(internAtom("DocHasFormInfo"));
    if (!document || !command || !showsMessageBar(document))
        return nullptr;
    // Must come before getProps, which is not given a document itself.
    setCommandDocument(command, document);
    CabCabinet content{text::newCab()};
    // Each key goes in with false in its place, and the answer is read under the same key.
    for (const char* key : keys)
        text::putCabBool(content.get(), key, false);
    handlerOf(command).getProps(command, content.get());
    return content;
}

}

std::string describeMessageBar(ViewDoc document)
{
    const CabCabinet content = askForContent(document, {"MDCE:Description"});
    const HostText description
        = content ? text::getCabText(content.get(), "MDCE:Description") : nullptr;
    // A hidden bar gives an empty string, while a bar without a description still gives a line
    // break.
    if (!content)
        return {};
    std::string lines = (description ? toUTF8(description) : "") + "\n";
    if (const Toolbar toolbar = getMessageBarToolbar(document))
        lines += describeToolbar(toolbar, "  ");
    return lines;
}

Toolbar getMessageBarToolbar(ViewDoc document)
{
    const CabCabinet content = askForContent(document, {"MDCE:ToolBar"});
    const char* name
        = content ? atomName(text::getCabAtom(content.get(), "MDCE:ToolBar", Atom::none)) : nullptr;
    return name ? getToolbar(name) : nullptr;
}

}
