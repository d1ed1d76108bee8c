/*
 * Classifies the items of a line's map and counts the stream characters and caret places that they
 * stand for, from just the object mark, the stream length and the displayed count.
 */
#include "forms/engine/text/display/line/line_data.h"

xqTextDispPosn::xqTextDispPosn(const xqTextPosnBase& position)
    : xqTextDispPosn(position.getStream(), position.getIndex())
{
}

xqTextDispPosn::xqTextDispPosn(xqTextStream* stream, std::size_t index)
    : xqTextPosn(stream, index, true)
{
}

xqTextMapKind GetMapKind(const xqTextDispPosnItem& item)
{
    if (item.objectMark)
        return xqTextMapKind::object;
    if (item.streamLength == 0)
        return xqTextMapKind::plain;
    // Tested before the stream length, so one character shown for one also counts as manyToOne.
    if (item.count == 1)
        return xqTextMapKind::manyToOne;
    return item.streamLength == 1 ? xqTextMapKind::oneToMany : xqTextMapKind::other;
}

std::size_t CountStreamChars(const xqTextDispPosnItem& item)
{
    if (item.objectMark)
        return 0;
    return item.streamLength ? item.streamLength : item.count;
}

std::size_t CountSubPositions(const xqTextDispPosnItem& item)
{
    if (item.objectMark)
        return 0;
    // Three stream characters shown as one give 3 places, while one shown as three gives 1 for
    // each displayed character.
    return GetMapKind(item) == xqTextMapKind::manyToOne ? item.streamLength : 1;
}

void xqTextDispLineData::clear()
{
    characters.clear();
    classWords.clear();
    objects.clear();
    mapItems.clear();
    runs.clear();
    glyphs.clear();
    placements.clear();
    clusters.clear();
    charClusters.clear();
    advances.clear();
    extraSpacings.clear();
    levels.clear();
}
