/*
 * Puts a JavaScript from the plug-in's resources into a document's name tree of scripts, where its
 * name tells whether it is already there. loadScript reads the text and fills in a warning from
 * the UI strings, which escapedForScript has made fit for a quoted string. InstallTextUpdateScript
 * makes the tree if need be and adds the action once.
 */
#include "forms/fields/actions/text_update_script.h"

#include "forms/fields/actions/javascript_actions.h"
#include "forms/host/resources/resource_context.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/host_memory.h"
#include "forms/host/values/text.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/uitcore.h"

#include <string_view>

namespace {

// Also the key by which an earlier installation is recognised: under another name the script would
// be added a second time.
constexpr std::string_view scriptName = "!ZRVK::TextUpdate.js";
constexpr std::uint32_t scriptResource = 0x4A534354; // 'JSCT'
constexpr std::int32_t scriptId = 1060;

// Quotation marks and the like would end the string that the text stands in.
std::string escapedForScript(const CAS::Text& text)
{
    std::string escaped;
    // Going byte by byte is sound in UTF-8, where no byte of a longer character equals a quotation
    // mark, a backslash or a line feed. `say "hi"` becomes `say \"hi\"`.
    for (const char c : text.utf8()) {
        if (c == '"' || c == '\\')
            escaped += '\\';
        if (c == '\n')
            escaped += "\\n";
        else
            escaped += c;
    }
    return escaped;
}

CAS::Text loadScript()
{
    const StKWTResourceContext resources;
    std::int32_t length = 0;
    const HostMemory<void> data(PeluViewUserInterface.loadResourceData(
        UITCORE.getResourceContext(), scriptResource, scriptId, &length));
    CAS::Text script, warning, escaped;
    // Without the resource the script stays empty, and there is nothing to replace in it.
    if (data)
        script.setFromUTF8(
            {static_cast<const char*>(data.get()), static_cast<std::size_t>(length)});
    LoadUIStringByKey("IDS_VARIATIONS_OPEN_WARNING", warning.handle());
    escaped.setFromUTF8(escapedForScript(warning));
    script.replaceCString("%VARIATIONS_OPEN_WARNING%", escaped);
    return script;
}

}

void InstallTextUpdateScript(ViewDoc view)
{
    tryHost([&] {
        const PDDoc document = PeluView.getPDFDocument(view);
        PDNameTree scripts = PDModel.getNameTree(document, "JavaScript"_atom);
        if (!PDModel.isNameTreeValid(scripts))
            scripts = PDModel.createNameTree(document, "JavaScript"_atom);
        constexpr auto length = static_cast<std::int32_t>(scriptName.size());
        // An entry of this name is kept whatever it holds, and the resource isn't even loaded.
        if (!IsNull(PDModel.getNameTreeEntry(scripts, scriptName.data(), length)))
            return;
        const CosDoc cosDoc = PDModel.getCosDoc(document);
        const PDAction action = NewJavaScriptAction(cosDoc, loadScript());
        PDModel.putNameTreeEntry(scripts, Cos.newString(cosDoc, false, scriptName.data(), length),
            PDModel.getActionCosObj(action));
    });
}
