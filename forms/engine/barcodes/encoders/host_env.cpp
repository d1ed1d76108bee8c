/*
 * Answers the encoders' requests by calling the viewer. The host calls run inside succeeds, which
 * turns a failure there into false, and text for an encoder goes through CopyPMPText into its
 * buffer. Both conversions share convert and differ in direction only.
 */
#include "forms/engine/barcodes/encoders/host_env.h"

#include "forms/host/tables/host_calls.h"
#include "forms/util/files/host_process.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pmp_interface.h"

namespace {

template <class Calls> bool succeeds(Calls calls)
{
    return tryHost([&] { guardCallback(calls); }) == 0;
}

std::uint32_t convert(const char* string, std::uint32_t selector, bool toUTF8, char* buffer,
    std::uint32_t size, std::uint32_t* needed)
{
    const auto format = selector ? CAS::TextFormat::userInterface : CAS::TextFormat::platform;
    // Selector 0 means the platform's format and 1 the user interface's. A higher selector or a
    // null string fails before the host is called.
    const bool isDone = string && selector <= 1 && succeeds([&] {
        CAS::Text text;
        if (toUTF8)
            text.setFromBytes(string, format);
        else
            text.setFromUTF8(string);
        CopyPMPText(
            (toUTF8 ? text.utf8() : text.getBytesCopy(format)).c_str(), buffer, size, needed);
    });
    return isDone ? pmpSuccess : pmpCannotConvert;
}

}

std::string PMPPellumoEnv::getPluginFolder() const
{
    std::string name;
    succeeds([&] {
        CAS::Path folder = GetPluginExecutablePath().parent();
        // Leaving here, or a failure in the host, keeps the name empty, which stands for no
        // folder.
        if (!folder.hasPath())
            return;
        folder.appendName("PMP");
        name = folder.getNameAsText(CAS::PathName::posix).utf8();
    });
    return name;
}

std::uint32_t PMPPellumoEnv::getLocaleName(
    char* buffer, std::uint32_t size, std::uint32_t* needed) const
{
    constexpr std::size_t longestName = 27;
    succeeds([&] {
        LocaleQuery query;
        PeluView.getLocaleName(&query);
        // Ends the name after at most 27 characters, so that the copy has a terminator to stop at.
        query.name[longestName] = '\0';
        CopyPMPText(query.name, buffer, size, needed);
    });
    return pmpSuccess;
}

std::uint32_t PMPPellumoEnv::convertToTextForm(const char* string, std::uint32_t selector,
    char* buffer, std::uint32_t size, std::uint32_t* needed) const
{
    return convert(string, selector, true, buffer, size, needed);
}

std::uint32_t PMPPellumoEnv::convertFromTextForm(const char* string, std::uint32_t selector,
    char* buffer, std::uint32_t size, std::uint32_t* needed) const
{
    return convert(string, selector, false, buffer, size, needed);
}
