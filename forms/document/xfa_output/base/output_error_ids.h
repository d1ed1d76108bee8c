/*
 * Gives names to the message numbers of drawing and writing pages. A name goes straight into an
 * xqMessage, which is then logged, thrown or both, and logOnce uses the number to tell which
 * message it has sent already.
 */
#pragma once

#include <cstdint>

// What goes wrong where pages are drawn or written. The numbers are the keys of the texts.
namespace OutputError {
// The values are written out because each must stay with its text; a new name may go anywhere
// without moving the others, up to 65535.
enum Id : std::uint16_t {
    fieldWithLayoutScript = 12369,
    unknownDeviceSetting = 12371,
    cannotBeDrawn = 12374,
    cannotDecodeImage = 12389,
    textWithoutFont = 12406,
    fieldWithoutFont = 12407,
    unsupportedLineStyle = 12408,
    cornerTooThick = 12410,
    needsNewerPDF = 12580,
    cannotCreateDocument = 12581,
    cannotFinishFonts = 12582,
    cannotCreateStructure = 12584,
    fontNotInstalled = 12585,
    cannotAddFont = 12586,
    cannotCreatePattern = 12587,
    cannotStorePackets = 12589,
    cannotCreateField = 12592,
    invalidFieldName = 12593,
    unknownImageFit = 12599,
    cannotAddToStructure = 12601,
    cannotChangeStructure = 12602,
    fontLacksEncoding = 12605,
    fontNotEmbeddable = 12609,
    wrongPageLayout = 12610,
    noDocument = 12611,
    cannotDivideIntoCells = 12640,
    cannotCreateAppearance = 12641,
    fileMissing = 12647,
    cannotStoreImage = 12648,
    cannotStoreMedia = 12664,
    cannotAddBookmark = 12666,
    bookmarkWithoutTitle = 12667,
};
}
