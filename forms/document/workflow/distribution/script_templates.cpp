#include "forms/document/workflow/distribution/script_templates.h"

#include "forms/host/resources/resource_context.h"
#include "forms/host/values/host_memory.h"
#include "pellumo/api/uitcore.h"

CAS::Text LoadScriptTemplate(ScriptTemplate which)
{
    constexpr std::uint32_t scriptResource = 0x4A534354; // 'JSCT'
    const StKWTResourceContext resources;
    std::int32_t length = 0;
    const HostMemory<void> data{PeluViewUserInterface.loadResourceData(
        UITCORE.getResourceContext(), scriptResource, static_cast<std::int32_t>(which), &length)};
    CAS::Text script;
    if (data)
        script.setFromUTF8(
            {static_cast<const char*>(data.get()), static_cast<std::size_t>(length)});
    return script;
}

CAS::Text EscapeForScript(const CAS::Text& text)
{
    std::u16string escaped;
    for (const char16_t unit : text.units()) {
        constexpr char16_t lineSeparator = 0x2028, paragraphSeparator = 0x2029;
        if (unit == u'"' || unit == u'\\')
            escaped += u'\\';
        if (unit == u'\n')
            escaped += u"\\n";
        else if (unit == u'\r' || unit == lineSeparator || unit == paragraphSeparator)
            escaped += u' ';
        else
            escaped += unit;
    }
    CAS::Text script;
    script.setFromUnicode(escaped);
    return script;
}
