#pragma once

#include "forms/engine/shaping/types.h"

namespace shaping {

class IWRFontAccess;

// Walks the fonts of a font access, in the order of its list. The end is null.
class WRFontEnumerator {
public:
    explicit WRFontEnumerator(IWRFontAccess& access);
    WRFontEnumerator(const WRFontEnumerator&) = delete;
    ~WRFontEnumerator();

    FontID nextFamily(); // the first font of the next item that has one
    FontID nextFont();

    template <class Test> FontID findFont(Test isWanted)
    {
        FontID font = nextFont();
        while (font && !isWanted(font))
            font = nextFont();
        return font;
    }

private:
    void releaseItem();

    IWRFontAccess& access_;
    FontList list_;
    FontListItem item_ = nullptr;
    int itemCount_;
    int nextItem_ = 0;
    int fontCount_ = 0;
    int fontIndex_ = 0;
};

}
