#pragma once

#include "forms/fields/appearance/fonts/system_fonts.h"
#include "forms/util/pdf/release.h"
#include "forms/xfa/layout/images/image_placement.h"

#include <map>

// The pictures of a document, each of which stands in the file once.
class PDFImageTable {
public:
    struct Picture {
        CosObj object = nullptr; // an image XObject
        ImagePair size, resolution; // in pixels, and in pixels an inch
    };

    // By their places in the image service's store, where equal pictures have one, and no two ever
    // have the same. Null when it isn't in the document yet.
    const Picture* find(std::uint32_t slot) const
    {
        const auto found = pictures_.find(slot);
        return found == pictures_.end() ? nullptr : &found->second;
    }
    const Picture& keep(std::uint32_t slot, const Picture& picture)
    {
        return pictures_[slot] = picture;
    }
    void forget() { pictures_.clear(); } // the document has changed
    void release() const // from a document that stays open
    {
        for (const auto& [slot, picture] : pictures_)
            ReleaseWithParts(picture.object);
    }

    // A form element that shows the picture of a field, for the field's icon instead of the page.
    bool isWantedAsForm = false;
    HeldContent<ContentElement> form;

private:
    std::map<std::uint32_t, Picture> pictures_;
};
