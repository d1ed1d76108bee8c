/*
 * Collects the boxes that a page's content draws and turns them into frames. Thick boxes are
 * frames at once, while thin ones are kept as flat or upright rules, from which joinRules then
 * builds the cells they enclose. The content has to be gathered completely before the rules are
 * joined, since a cell's sides may come from anywhere on the page.
 */
#include "pellumo/app/words/page_frames.h"

#include "pellumo/content/containers.h"
#include "pellumo/core/atoms.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"

#include <algorithm>
#include <cstddef>
#include <functional>
#include <iterator>
#include <utility>

namespace pellumo {
namespace {

using content::Box;

// With 400 rules or more, none are joined, as joinRules compares them in nested loops; thick boxes
// still count. With 2000 frames or more, the result is empty.
constexpr std::size_t mostRules = 400, mostFrames = 2000;
constexpr double thin = 3; // a rule, in points; they may miss each other by that, too

struct Shapes {
    std::vector<Box> flat, upright, frames;

    void add(content::Content& content)
    {
        for (content::Element* const element : content.elements()) {
            if (element->kind() == ElementKind::container) {
                add(static_cast<content::Container*>(element)->content());
                continue;
            }
            const Box box = element->box();
            if (element->kind() != ElementKind::other || element->object() || box.isEmpty())
                continue;
            const double width = box.right - box.left, height = box.top - box.bottom;
            // In points, 200 by 0.5 is flat, 0.5 by 200 upright and 200 by 20 a frame. A dot of 2
            // by 2 goes to the upright ones.
            if (width > thin && height > thin)
                frames.push_back(box);
            else if (width > height)
                flat.push_back(box);
            else
                upright.push_back(box);
        }
    }

    // Each place that has rules on all sides, and none from side to side.
    void joinRules()
    {
        // The order matters below: uprights next to each other in the list are neighbours on the
        // page, and the first fitting rule under a top is the nearest.
        std::ranges::sort(flat, std::greater{}, &Box::top);
        std::ranges::sort(upright, {}, &Box::left);
        for (const Box& top : flat) {
            const Box* left = nullptr;
            for (const Box& right : upright) {
                if (right.left < top.left - thin || right.right > top.right + thin
                    || right.top < top.bottom - thin || right.bottom > top.bottom - thin)
                    continue;
                // Each upright becomes the left side for the next one, even if this pair makes no
                // frame, so no frame reaches across an upright that hangs from its top.
                const Box* const side = std::exchange(left, &right);
                if (!side || right.left - side->right < thin)
                    continue;
                const auto bottom = std::ranges::find_if(flat, [&](const Box& rule) {
                    return rule.top < top.bottom - thin && rule.left < side->left + thin
                        && rule.right > right.right - thin;
                });
                // Both sides must reach down to the bottom rule. Say a top rule's lower edge is at
                // 700, uprights at 100 to 101 and 200 to 201 go down to 680, and the bottom rule's
                // upper edge is at 681: the frame is 101 to 200 and 681 to 700.
                if (bottom != flat.end()
                    && std::max(side->bottom, right.bottom) < bottom->top + thin)
                    frames.push_back({side->right, bottom->top, right.left, top.bottom});
            }
        }
    }
};

}

std::vector<FixedRect> findFrames(PDPage page)
{
    content::Content content{
        model::entryOf(model::getPageCosObj(page), "Contents"_atom), model::getPageResources(page)};
    Shapes shapes;
    shapes.add(content);
    if (shapes.flat.size() + shapes.upright.size() < mostRules)
        shapes.joinRules();
    std::vector<FixedRect> frames;
    if (shapes.frames.size() < mostFrames)
        std::ranges::transform(shapes.frames, std::back_inserter(frames),
            [](const Box& box) { return box.toFixed(); });
    return frames;
}

}
