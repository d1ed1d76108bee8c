#pragma once

#include "pellumo/api/pelu_view.h"

#include <span>
#include <vector>

namespace pellumo::view {

// Null for annotations of a type that nobody handles.
ViewAnnotHandler* annotHandler(PDAnnot annotation);

// Where the annotation lies among others: higher ones on top.
Fixed layerOf(PDAnnot annotation);

// So that the window shows all of it, or else its top left.
void scrollIntoView(PageView pageView, const DeviceRect& rect);

// The page that lists the annotation, or -1.
std::int32_t annotPage(PageView pageView, PDAnnot annotation);

// Neither its own flags nor optional content hide the annotation on the screen.
bool isAnnotOnScreen(PDDoc document, PDAnnot annotation);

// The annotations of a page in the order of Tab, those that nobody sees left out, but for the one
// that is named.
std::vector<PDAnnot> tabOrder(PageView pageView, std::int32_t page, PDAnnot hidden = nullptr);

// A page that is ordered by rows or columns comes to list its annotations so; those that nobody
// sees keep their places. Nobody is told. Whether any has moved.
bool sortAnnotsInTabOrder(PageView pageView, std::int32_t page);

// For a plug-in to free, and null for none. Their number.
std::int32_t handOver(std::span<const PDAnnot> list, PDAnnot** annotations);

// While one lives, a click there reaches the annotation, whatever lies over it.
class Aim {
public:
    explicit Aim(PDAnnot target);
    ~Aim();
    Aim(const Aim&) = delete;
    Aim& operator=(const Aim&) = delete;

private:
    PDAnnot former_;
};

// Whether one lives, for another annotation than this.
bool isAimedPast(PDAnnot annotation);

// Makes a page current while it exists; -1 changes nothing.
class CurrentPage {
public:
    CurrentPage(PageView pageView, std::int32_t page);
    ~CurrentPage();
    CurrentPage(const CurrentPage&) = delete;
    CurrentPage& operator=(const CurrentPage&) = delete;

private:
    PageView pageView_;
    std::int32_t page_;
    std::int32_t former_;
};

}
