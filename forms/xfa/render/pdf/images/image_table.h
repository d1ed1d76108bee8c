#pragma once

#include "forms/appearance/fonts/system_fonts.h"
#include "forms/engine/base/xq_string.h"

#include <map>

// The pictures of a document, each of which stands in the file once.
class PDFImageTable {
public:
    // The image XObject made for that picture; null when there is none yet.
    CosObj find(const xqString& key) const
    {
        const auto found = images_.find(key);
        return found == images_.end() ? nullptr : found->second;
    }
    void keep(const xqString& key, CosObj image) { images_[key] = image; }

    // A form element that shows the picture of a field, for the field's icon instead of the page.
    // also: imageAppearanceRequest, pendingAppearanceForm
    bool isWantedAsForm = false;
    HeldContent<ContentElement> form;

private:
    std::map<xqString, CosObj> images_;
};
