/*
 * Turns the two texts with which a form names its writing tool into numbers: the id is looked up
 * in a fixed table, and the build is cut out of the version.
 */
#include "forms/xfa/dom/model/creator_info.h"

#include <cstdlib>

namespace {

constexpr struct {
    std::string_view id;
    std::int32_t code;
} knownCreators[] = {
    {"FormSketch1_0", 1},
    {"FormSketch2_0", 2},
    {"FormSketch3_0", 3},
    {"FormSketch4_0", 4},
    {"FormSketch5_0", 5},
    {"DeviceEditor1_0", 100},
    {"DeviceEditor1_1", 101},
    {"DeviceEditor1_3", 102},
    {"DeviceEditor2_0", 103},
    {"Formwright6_0", 50},
    {"FormwrightTemplate6_0", 51},
    {"FormwrightPartner6_0", 52},
    {"Formwright7_0", 53},
    {"FormwrightPartner7_0", 54},
    {"Formwright7_1", 55},
    {"FormwrightPartner7_1", 56},
    {"Formwright8_0", 57},
    {"FormwrightPartner8_0", 58},
    {"Vellhub", 200},
    {"XFA2_0", 150},
    {"XFA2_4", 154},
};

}

XFACreatorInfo::XFACreatorInfo(const xqString& creatorId, const xqString& creatorVersion)
{
    // An id must match exactly; one that isn't in the table leaves the code at 0.
    for (const auto& creator : knownCreators)
        if (creator.id == creatorId.view())
            code_ = creator.code;
    // Two parts are skipped and the third is read: "7.1.3284.0" gives 3284, while "7.1" leaves 0.
    std::size_t position = 0;
    if (creatorVersion.nextToken("."_xq, position) && creatorVersion.nextToken("."_xq, position))
        if (const auto build = creatorVersion.nextToken("."_xq, position))
            build_ = std::strtoll(build->c_str(), nullptr, 10);
}
