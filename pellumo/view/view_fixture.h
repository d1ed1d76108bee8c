/*
 * Gives tests a document on screen whose pages carry named boxes. `open` builds the pages, shows
 * them and empties the log. From then on the page view's calls reach the handler, which passes
 * them to `tell`; that writes a line with the box's name and gives the usual answer or the one set
 * in `when`. Tests read the lines with `takeLog`.
 */
#pragma once

#include "pellumo/core/atoms.h"
#include "pellumo/model/model.h"
#include "pellumo/testing/host_test.h"
#include "pellumo/view/input.h"
#include "pellumo/view/view.h"

#include <functional>
#include <map>
#include <string>
#include <vector>

namespace pellumo::view {

// A document of small pages with named boxes on them: annotations whose handler writes down what
// the page view asks of it.
struct ViewTest : HostTest {
    ViewTest()
    {
        // The handler's routines capture nothing, so they reach the fixture through this pointer.
        self = this;
        // Has to be the type that `open` gives its annotations, or the handler would not be
        // theirs.
        handler.getType = [](ViewAnnotHandler*) { return internAtom("Box"); };
        handler.canPerformOp = [](ViewAnnotHandler*, PDAnnot box, PageView, std::uint16_t operation,
                                   const FocusRecord* request) {
            // The origin is only written when there is a request, so the line, and with it the key
            // in `when`, differs between the two cases.
            const std::string origin = request ? " by " + std::to_string(request->origin) : "";
            return self->tell(box, "can " + std::to_string(operation) + origin, true);
        };
        handler.performOp = [](ViewAnnotHandler*, PDAnnot box, PageView, std::uint16_t operation,
                                const FocusRecord*) {
            return self->tell(box, "do " + std::to_string(operation), true);
        };
        // Keys are answered with false unless `when` says otherwise, unlike the other questions
        // here.
        handler.keyDownInView
            = [](ViewAnnotHandler*, PDAnnot box, PageView, std::uint16_t key, std::int16_t) {
                  return self->tell(box, "key " + std::to_string(key), false);
              };
        handler.pointerEnter
            = [](ViewAnnotHandler*, PDAnnot box, PageView) { self->tell(box, "enter", true); };
        handler.pointerExit
            = [](ViewAnnotHandler*, PDAnnot box, PageView) { self->tell(box, "exit", true); };
        handler.click = [](ViewAnnotHandler*, PDAnnot box, PageView, std::int32_t, std::int32_t,
                            std::int16_t, std::int16_t) { return self->tell(box, "click", true); };
        handler.draw = [](ViewAnnotHandler*, PDAnnot box, PageView, const DeviceRect*) {
            self->tell(box, "draw", true);
        };
        PeluView.registerAnnotHandler(&handler);
    }

    ~ViewTest() override
    {
        // A test may have closed the document itself.
        if (findViewDoc(document))
            closeDoc(findViewDoc(document));
        // The handler is a member, so its address must not stay registered after the fixture is
        // gone.
        PeluView.unregisterAnnotHandler(&handler);
    }

    // A page of 200 by 100 points for each list of names, with boxes of 20 by 20 from left to
    // right.
    void open(const std::vector<std::vector<std::string>>& pages)
    {
        document = model::newScratchDoc();
        for (std::int32_t index = 0; const auto& names : pages) {
            // Takes the page to insert after: -1 for the first, 0 for the second. Annotations are
            // counted in the same way below.
            PDPage page = model::createPage(
                document, index++ - 1, {0, fixedFromInt(100), fixedFromInt(200), 0});
            for (std::int32_t i = 0; const std::string& name : names) {
                // Boxes start at 10, 40, 70 and so on, with gaps of 10. The sixth ends at 180, so
                // a seventh would reach beyond the page.
                const Fixed left = fixedFromInt(10 + 30 * i);
                // Names have to differ across all pages: a second box of the same name takes the
                // place of the first in the map, and calls for the first are no longer logged.
                boxes[name] = model::createPageAnnot(page, i - 1, internAtom("Box"),
                    {left, fixedFromInt(60), left + fixedFromInt(20), fixedFromInt(40)});
                ++i;
            }
            model::releasePage(page);
        }
        shown = openDocWindow(document, nullptr);
        pageView = getPageView(shown);
        // Draws before the log is emptied, so that a test starts without the lines of the first
        // drawing.
        drawNow(pageView);
        log.clear();
    }

    // What was written down since the last call, without what drawing asked.
    std::vector<std::string> takeLog()
    {
        std::vector<std::string> taken = std::exchange(log, {});
        std::erase_if(taken, [](const std::string& line) { return line.ends_with(" draw"); });
        return taken;
    }

    bool tell(PDAnnot box, const std::string& what, bool answer)
    {
        for (const auto& [name, annotation] : boxes) {
            if (!model::annotsEqual(annotation, box))
                continue;
            log.push_back(name + " " + what);
            // The key is the same text as the logged line, such as "a click". The line is written
            // first, so anything the function causes is logged after it.
            const auto special = when.find(name + " " + what);
            return special == when.end() ? answer : special->second();
        }
        // Boxes that `open` didn't make get the usual answer and leave no line.
        return answer;
    }

    static inline ViewTest* self = nullptr;
    ViewAnnotHandler handler;
    PDDoc document = nullptr;
    ViewDoc shown = nullptr;
    PageView pageView = nullptr;
    std::map<std::string, PDAnnot> boxes;
    std::vector<std::string> log;
    std::map<std::string, std::function<bool()>> when; // "name what": what the box does and answers
};

}
