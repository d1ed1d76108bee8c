#include "pellumo/core/atoms.h"
#include "pellumo/fonts/engine/interfaces.h"
#include "pellumo/graphics/port/port.h"
#include "pellumo/ui/ui.h"
#include "pellumo/xml/xslt.h"

#include <algorithm>
#include <string_view>

namespace pellumo::ui {

HostTable acquireHostTable(Atom name, std::uint32_t version)
{
    const char* text = atomName(name);
    return text ? findTable(text, version) : nullptr;
}

bool checkFileHeader(const char* bytes, std::int32_t count, const char* marker)
{
    // Other data may stand before the marker of a file that still opens.
    const std::string_view start{bytes, static_cast<std::size_t>(std::clamp(count, 0, 1024))};
    return start.find(marker ? marker : "%PDF-") != start.npos;
}

bool isBehaviorSwitchOn(const char* name, bool fallback)
{
    // A label on a page is told as it stands there, also where its field has a tool tip.
    constexpr std::string_view labelsAreCaptions = "3833058";
    return getBoolPref("BehaviorSwitches", name, fallback || name == labelsAreCaptions);
}

bool queryServiceSupport()
{
    return false; // there is no workflow service to reach
}

FrameworkLookup getFrameworkProc()
{
    return [](const char* name) -> void* {
        if (std::string_view(name) == xsltInterfaceName)
            return const_cast<XSLTProcessor*>(&xml::getXSLTProcessor());
        if (void* const found = graphics::findGraphicsInterface(name))
            return found;
        return fonts::findFontEngineInterface(name);
    };
}

bool hasFileSourceDoc(PDDoc)
{
    return false; // no document is opened out of another one
}

PDDoc getFileSourceDoc(PDDoc)
{
    return nullptr;
}

}
