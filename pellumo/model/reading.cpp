/*
 * Converts between rectangles or texts and the objects that hold them in a document.
 */
#include "pellumo/model/reading.h"

#include "pellumo/api/limits.h"
#include "pellumo/support/support.h"
#include "pellumo/text/text.h"

#include <algorithm>

namespace pellumo::model {

FixedRect rectOr(CosObj array, FixedRect fallback)
{
    Fixed numbers[4];
    for (int i = 0; i < 4; ++i) {
        const CosObj item = itemOf(array, i);
        if (!isNumber(item))
            return fallback;
        numbers[i] = cos::getFixed(item);
    }
    // Sorts each pair of corners: [90 10 10 80] gives left 10, right 90, bottom 10, top 80.
    const auto [left, right] = std::minmax(numbers[0], numbers[2]);
    const auto [bottom, top] = std::minmax(numbers[1], numbers[3]);
    return limited(FixedRect{left, top, right, bottom});
}

CosObj newTextString(CosDoc document, HostText text)
{
    std::int32_t length = 0;
    char* bytes = text::copyTextPlainString(text, &length);
    const CosObj string = cos::newString(document, false, bytes, length);
    // The text's plain copy belongs to this function, so it is freed once the string object is
    // made.
    support::freeMemory(bytes);
    return string;
}

CosObj newRect(CosDoc document, const FixedRect& rect)
{
    CosObj array = cos::newArray(document, false, 4);
    // The file's order differs from that of FixedRect, which has the top second.
    for (int index = 0; Fixed number : {rect.left, rect.bottom, rect.right, rect.top})
        cos::putArrayItem(array, index++, cos::newFixed(document, false, number));
    return array;
}

void putRect(CosObj dictionary, Atom key, const FixedRect& rect)
{
    // Fetched before the put, after which the key no longer leads to it.
    const CosObj former = cos::getDictEntry(dictionary, key);
    cos::putDictEntry(dictionary, key, newRect(cos::getObjectDoc(dictionary), rect));
    cos::releaseObject(former);
}

}
