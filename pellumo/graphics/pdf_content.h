#pragma once

#include "pellumo/graphics/draw_list.h"

#include <optional>
#include <set>
#include <utility>
#include <vector>

// Pages and form XObjects, kept from when they are drawn until a picture is asked for.

namespace pellumo::graphics {

// The form, and those inside it, may be changed or destroyed afterwards. Fonts and other resources
// are read when they are needed.
DrawCall formCall(CosObj form, const DeviceRect& rect, std::int32_t pageRotation);
// An annotation whose file leaves its look to the viewer, as that is when a picture is asked for.
// The box of the page fills the rectangle.
DrawCall annotationCall(
    CosObj annotation, const FixedRect& box, const DeviceRect& rect, std::int32_t pageRotation);
std::shared_ptr<const PDFContent> keepPage(CosObj page, const FixedRect& crop);

// A PDF file whose one page shows it and no more: no other annotations. Empty when there is nothing
// to show, or its document has been closed.
std::string writeAsFile(const PDFContent& content, std::int32_t rotation);

// A document may have other layers and annotations for paper than for the screen. Who reads the
// screen's texts gets fonts that tell them as `revealLetters` expects, and who asks for their
// order, too, gets them in the colours of `colourMarks`.
enum class Medium { paper, reader, readerOfOrder };

// The dictionaries of annotations, and where each stands: nowhere without a rectangle.
using PlacedAnnotations = std::vector<std::pair<CosObj, std::optional<FixedRect>>>;

// The document as it is now, with all its other annotations and without a form, and with the layers
// that the medium shows; those pages, by their places in it, without their contents.
std::string writeForPainting(CosDoc document, const std::set<std::int32_t>& blankPages,
    const PlacedAnnotations& annotations, Medium medium);

}
