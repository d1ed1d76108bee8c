#pragma once

#include "pellumo/graphics/pdf_content.h"

#include <chrono>
#include <functional>
#include <span>
#include <string>
#include <vector>

namespace pellumo::graphics {

// Characters in the order in which they are read, and where each of them stands: in points from the
// left top corner of the page as it is seen. Lines end with a line feed.
struct PageText {
    struct Box {
        double left = 0, top = 0, right = 0, bottom = 0;
        std::uint32_t colour = 0; // as `colourMarks` has made it; 0 when nobody has asked
    };
    std::u32string characters;
    std::vector<Box> boxes;
    bool isPicture = false; // as of a scanner, which covers most of the page
    bool isUnread = false; // it takes too much time or memory, or its process has failed
};

// Hands on what these pages say on the screen, with their annotations but for these: one after the
// other, with its place among them, since their letters take a hundred times as much as the text.
// Text that is drawn invisibly, as over the picture of a scanned page, counts. A page that can't be
// read keeps no other one from that. Raises errMissingLibrary without poppler.
using PageRoutine = std::function<void(std::size_t place, PageText page)>;
void readPages(CosDoc document, std::span<const std::int32_t> pages,
    const std::vector<CosObj>& without, const PageRoutine& take, Medium medium = Medium::reader);
// Which read pages, among others: how much of the processor they have had.
std::chrono::milliseconds timeOfEndedProcesses();

// While pages of a file are gone through, which have half the time that is left: what they say is
// for somebody. Many files can each have pages that take all their time,
// as signed answers to a form may. So what one takes beyond a moment is no longer there for those
// behind it, which are left with that moment, until the person does the next thing.
class PagesTime {
public:
    PagesTime();
    ~PagesTime();
    PagesTime(const PagesTime&) = delete;

    std::chrono::milliseconds left() const;
    bool isWhole() const { return taken_.count() == 0; } // nothing is missing of it

    static void countAnew();
    static inline std::chrono::milliseconds moment{1'000}, spare{20'000}; // before it is missing

private:
    const std::chrono::milliseconds start_, most_, taken_;
};
void requireRead(const PageText& page); // raises an error if it is unread

}
