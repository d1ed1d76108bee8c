/*
 * Carries an index outwards through streams that hold one another, each step asking the stream for
 * its parent position. A nested stream adds its own index to the holder's, while a field counts as
 * the single place where it stands.
 */
#include "forms/engine/text/display/line/stream_places.h"

#include "forms/engine/text/styles/nested_stream.h"

namespace {

bool isNested(const xqTextStream& stream)
{
    return stream.isKindOf(xqTextNestedStream::classId);
}

}

StreamPlace StreamPlace::lifted() const
{
    StreamPlace place = *this;
    while (place.stream && isNested(*place.stream)) {
        const std::optional<StreamPlace> holder = place.getHolder();
        if (!holder)
            break;
        // Index 3 in a nested stream held at 10 becomes 13 in its holder.
        place = {holder->stream, holder->index + place.index};
    }
    return place;
}

std::optional<std::size_t> StreamPlace::indexIn(const xqTextStream* outer, bool& isInField) const
{
    isInField = false;
    StreamPlace place = *this;
    while (place.stream != outer) {
        const std::optional<StreamPlace> holder = place.getHolder();
        if (!holder)
            return std::nullopt;
        // Has to come before `place` moves on, as it asks about the stream being left.
        isInField = isInField || !isNested(*place.stream);
        place = {holder->stream, holder->index + (isNested(*place.stream) ? place.index : 0)};
    }
    return place.index;
}

std::optional<StreamPlace> StreamPlace::getHolder() const
{
    const xqTextPosnBase* parent = stream ? stream->getParentPosn() : nullptr;
    return parent && *parent ? std::optional<StreamPlace>(*parent) : std::nullopt;
}
