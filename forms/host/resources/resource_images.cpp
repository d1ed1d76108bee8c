/*
 * Makes host images from resource streams and keeps them by the name asked for. A new name is
 * first widened to its three looks, then the streams that open are joined into one image.
 */
#include "forms/host/resources/resource_images.h"

#include "forms/util/files/host_process.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace {

// The first resource that is there decides what kind of image the host makes.
HostImage MakeStateImage(const std::vector<std::string>& names)
{
    std::vector<ImageStateStream> states;
    std::int32_t kind = 0;
    for (const std::string& name : names) {
        const ByteStream stream = OpenResourceStream(name.c_str());
        if (!stream)
            continue;
        if (states.empty())
            kind = name.find(".png") != name.npos ? 3 : name.find(".bundle") != name.npos ? 4 : 0;
        // States are numbered by the streams found so far, from 0. A bundle is used alone, so the
        // search ends after it.
        states.push_back({stream, static_cast<std::uint16_t>(states.size())});
        if (kind == 4)
            break;
    }
    return states.empty() ? nullptr
                          : PeluView.newImageFromStreams(
                              kind, states.data(), static_cast<std::int32_t>(states.size()));
}

std::vector<std::string> looksOf(const std::string& name)
{
    // Only the letter before the last full stop decides. "Tool_D.png" gives the names with N, D
    // and H, in that order; "Save.png" stays alone.
    const std::size_t dot = name.rfind('.');
    if (dot == name.npos || dot == 0
        || std::string_view("NDH").find(name[dot - 1]) == std::string_view::npos)
        return {name};
    std::vector<std::string> names(3, name);
    names[0][dot - 1] = 'N';
    names[1][dot - 1] = 'D';
    names[2][dot - 1] = 'H';
    return names;
}

}

HostImage GetResourceImage(const char* name)
{
    if (!name || !*name)
        return nullptr;
    static std::map<std::string, HostImage, std::less<>> images;
    const auto known = images.find(std::string_view(name));
    if (known != images.end())
        return known->second;
    const HostImage image = MakeStateImage(looksOf(name));
    PeluViewUserInterface.setImageName(image, name);
    // Null is kept too, so a missing resource is searched for only once.
    return images[name] = image;
}
