#pragma once

#include <cstdint>

// What goes wrong in drawing. The numbers are the keys of the texts.
namespace GraphicsError {
enum Id : std::uint16_t {
    noDevice = 17508,
    drawingNotBegun = 17510,
    unknownResolution = 17548,
    noEarlierOrigin = 17549,
    noEarlierRotation = 17550,
    noEarlierClip = 17551,
    invalidColourScale = 17608,
    charWithoutCluster = 17629,
    charInSeveralClusters = 17630,
    charOutsideText = 17631,
    glyphWithoutCluster = 17632,
    glyphInSeveralClusters = 17633,
    glyphOutsideText = 17634,
    notInPool = 17729,
    typefaceMissing = 17748,
    notAttached = 17829,
    nothingToScroll = 17868,
};
}
