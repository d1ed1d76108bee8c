// Reads a dialog resource and places its items. Seeds: resources/en/dialogs.
//
// Needs: pellumo/ui/dialog/resource.cpp pellumo/ui/controls pellumo/graphics/ui_font.cpp
// Needs: pellumo/text/encodings.cpp pellumo/text/single_byte_encodings.cpp

#include "pellumo/ui/dialog/resource.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    try {
        const auto root
            = pellumo::ui::readDialogResource("fuzz", {reinterpret_cast<const char*>(bytes), size});
        const DevicePoint whole = root->size();
        root->place({0, 0, whole.x, whole.y});
    } catch (const pellumo::ui::MalformedResource&) {
    }
    return 0;
}

// fontconfig keeps its configuration behind offsets, where the leak checker can't follow.
extern "C" const char* __lsan_default_suppressions()
{
    return "leak:libfontconfig";
}
