/*
 * Reads the characters of pages and their places in a process apart, so that a page that hangs or
 * grows too large costs no more than itself. readPages writes the document to a string, and the
 * other process opens it, reads page after page with readPage and sends each as bytes, which
 * toPage turns back on this side. PagesTime limits the processor time of all this, and remembers
 * across files what earlier ones took. Pages that get no result are still handed on, marked as
 * unread.
 */
#include "pellumo/graphics/page_reader.h"

#include "pellumo/core/errors.h"
#include "pellumo/graphics/painting_library.h"
#include "pellumo/graphics/right_to_left.h"
#include "pellumo/support/apart.h"
#include "pellumo/support/support.h"
#include "system/time_guard.h"
#include "system/work_limit.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <functional>
#include <memory>
#include <set>
#include <sys/resource.h>
#include <tuple>
#include <type_traits>
#include <unicode/uchar.h>
#include <unicode/utf8.h>
#include <unistd.h>
#include <utility>

namespace pellumo::graphics {
namespace {

using namespace std::chrono_literals;

// In the order of the page. Poppler has turned around what it knows to run from right to left, and
// marks that. A cluster with accents was told in the order of reading, and has come into the other.
std::u32string drawnCharacters(const std::string& text)
{
    // Neither of these two is kept. A run of a, b, c between them comes out as c, b, a, but stays
    // as it is when it has a combining character.
    constexpr char32_t rightToLeft = 0x202B, endOfRun = 0x202C;
    std::u32string characters;
    std::size_t run = 0;
    const auto length = static_cast<std::int32_t>(text.size());
    for (std::int32_t i = 0; i < length;) {
        UChar32 next = 0;
        // Moves `i` on by at least a byte and gives U+FFFD for malformed ones, so the loop ends on
        // any input.
        U8_NEXT_OR_FFFD(text.data(), i, length, next);
        const auto character = static_cast<char32_t>(next);
        if (character == rightToLeft)
            run = characters.size();
        else if (character != endOfRun)
            characters += character;
        else if (const auto start = characters.begin() + static_cast<std::ptrdiff_t>(run);
                 std::none_of(start, characters.end(), [](char32_t one) {
                     return u_getCombiningClass(static_cast<UChar32>(one)) != 0;
                 }))
            std::reverse(start, characters.end());
    }
    return characters;
}

void readColours(
    const PaintingLibrary& library, PopplerPage* page, std::vector<PageText::Box>& boxes)
{
    GList* const words = library.poppler_page_get_text_attributes(page);
    for (const GList* word = words; word; word = word->next) {
        const auto& [font, size, isUnderlined, colour, first, last]
            = *static_cast<const PopplerTextAttributes*>(word->data);
        // Rounds 16 bits to 8, as 0xFFFF is 255 * 257: 1028 gives 1156 / 257 = 4, the part that
        // was written into the contents.
        const auto part = [](guint16 intensity) { return (intensity + 128U) / 257; };
        const std::uint32_t rgb
            = part(colour.red) << 16 | part(colour.green) << 8 | part(colour.blue);
        // `last` belongs to the word. There may be fewer boxes than the attributes count, hence
        // the bounds.
        for (int i = std::max(first, 0); i <= last && i < std::ssize(boxes); ++i)
            boxes[static_cast<std::size_t>(i)].colour = rgb;
    }
    library.poppler_page_free_text_attributes(words);
}

bool isMostlyPictures(const PaintingLibrary& library, PopplerPage* page)
{
    double width = 0, height = 0, covered = 0;
    library.poppler_page_get_size(page, &width, &height);
    GList* const pictures = library.poppler_page_get_image_mapping(page);
    for (const GList* picture = pictures; picture; picture = picture->next) {
        const PopplerRectangle& place
            = static_cast<const PopplerImageMapping*>(picture->data)->area;
        // The corners may come in either order. Pictures that overlap count more than once.
        covered += std::abs((place.x2 - place.x1) * (place.y2 - place.y1));
    }
    library.poppler_page_free_image_mapping(pictures);
    return covered > width * height / 2;
}

PageText readPage(const PaintingLibrary& library, PopplerPage* page, Medium medium)
{
    // Only who has drawn the page knows what its annotations say.
    cairo_surface_t* const surface = library.cairo_image_surface_create(CAIRO_FORMAT_A8, 1, 1);
    cairo_t* const context = library.cairo_create(surface);
    library.poppler_page_render(page, context);
    library.cairo_destroy(context);
    library.cairo_surface_destroy(surface);

    const std::unique_ptr<char, void (*)(void*)> text{
        library.poppler_page_get_text(page), library.g_free};
    PopplerRectangle* places = nullptr;
    unsigned count = 0;
    library.poppler_page_get_text_layout(page, &places, &count);
    const std::unique_ptr<PopplerRectangle, void (*)(void*)> owned{places, library.g_free};
    PageText read;
    read.characters = drawnCharacters(text ? text.get() : "");
    // Leaves one box for each character, and keeps the loop within `places` when there are fewer
    // of them.
    read.characters.resize(std::min<std::size_t>(read.characters.size(), count));
    for (std::size_t i = 0; i < read.characters.size(); ++i)
        read.boxes.push_back({places[i].x1, places[i].y1, places[i].x2, places[i].y2, 0});
    // Goes by poppler's positions in the text, so it comes before revealLetters works on the page.
    // For another medium the colours stay 0.
    if (medium == Medium::readerOfOrder)
        readColours(library, page, read.boxes);
    revealLetters(read);
    read.isPicture = isMostlyPictures(library, page);
    return read;
}

template <typename Items> void write(std::string& bytes, const Items& items)
{
    // The items are copied as raw memory, which is defined for such types alone.
    static_assert(std::is_trivially_copyable_v<typename Items::value_type>);
    bytes.append(reinterpret_cast<const char*>(items.data()),
        items.size() * sizeof(typename Items::value_type));
}

// Gives false when the bytes end before.
template <typename Items>
bool read(const std::string& bytes, std::size_t& at, Items& items, std::size_t count)
{
    // Divides, since a product with a huge count could overflow, and asks before resize, so that
    // such a count claims no memory. `at` moves by checked lengths alone and never passes the end.
    if (count > (bytes.size() - at) / sizeof(typename Items::value_type))
        return false;
    items.resize(count);
    const std::size_t length = count * sizeof(typename Items::value_type);
    std::copy_n(bytes.data() + at, length, reinterpret_cast<char*>(items.data()));
    at += length;
    return true;
}

std::string toBytes(const PageText& page)
{
    // One count stands for both characters and boxes, so these must be equally many. Where a count
    // has 8 bytes and a box 40, three characters make 8 + 12 + 120 + 2 = 142 bytes. Even an empty
    // page has more than one byte, which tells it from the one-letter signals of readPages.
    std::string bytes;
    write(bytes, std::vector{page.characters.size()});
    write(bytes, page.characters);
    write(bytes, page.boxes);
    write(bytes, std::vector<char>{page.isPicture, page.isUnread});
    return bytes;
}

// A hostile file may have taken over the process that has sent them.
PageText toPage(const std::string& bytes)
{
    PageText page;
    std::vector<std::size_t> count;
    std::string flags;
    std::size_t at = 0;
    // Bytes that end too early make the whole page unread, and nothing of it is kept.
    if (!read(bytes, at, count, 1) || !read(bytes, at, page.characters, count.front())
        || !read(bytes, at, page.boxes, count.front()) || !read(bytes, at, flags, 2))
        return {.isUnread = true};
    page.isPicture = flags[0] != 0;
    page.isUnread = flags[1] != 0;
    return page;
}

}

std::chrono::milliseconds timeOfEndedProcesses()
{
    // Counts children that have ended and been waited for. One that still runs adds nothing yet.
    rusage used{};
    getrusage(RUSAGE_CHILDREN, &used);
    const auto inMilliseconds = [](const timeval& time) {
        return std::chrono::milliseconds{time.tv_sec * 1000 + time.tv_usec / 1000};
    };
    return inMilliseconds(used.ru_utime) + inMilliseconds(used.ru_stime);
}

static std::chrono::milliseconds takenByFiles{0}; // beyond the moment that each has

// Needs the order in which the members are declared, as `taken_` uses `most_`. With 60 s at most
// and 35 s taken by files, 35 - 20 = 15 s are missing and 45 s are left; with 100 s taken, the
// clamp stops at 59 and leaves the moment. The inner max keeps the upper bound of the clamp from
// falling below 0.
PagesTime::PagesTime()
    : start_{timeOfEndedProcesses()}
    , most_{os::TimeGuard::timeForPart() / 2}
    , taken_{std::clamp(takenByFiles - spare, 0ms, std::max(most_ - moment, 0ms))}
{
}

PagesTime::~PagesTime()
{
    takenByFiles += std::max(timeOfEndedProcesses() - start_ - moment, 0ms);
}

std::chrono::milliseconds PagesTime::left() const
{
    // Can be negative, as a process is counted after it has ended.
    return most_ - taken_ - (timeOfEndedProcesses() - start_);
}

void PagesTime::countAnew()
{
    takenByFiles = 0ms;
}

void readPages(CosDoc document, std::span<const std::int32_t> pages,
    const std::vector<CosObj>& without, const PageRoutine& take, Medium medium)
{
    // Those that took too long would do so again, each time that somebody asks what is there.
    static std::set<std::tuple<std::size_t, Medium, std::int32_t>> unreadPages;
    const PaintingLibrary& library = paintingLibrary();
    PlacedAnnotations nowhere;
    for (const CosObj annotation : without)
        nowhere.emplace_back(annotation, std::nullopt);
    const std::string file = writeForPainting(document, {}, nowhere, medium);
    const std::size_t digest = std::hash<std::string>{}(file);
    const PagesTime time;
    const std::string isReadable = "r", othersRead = "o"; // the rest of the pages
    std::size_t next = 0;
    // `next` is the first page that has not been handed on. A page is remembered as unread when
    // the file had its whole time; with less, it may do better later.
    const auto takeUnread = [&] {
        if (time.isWhole())
            unreadPages.emplace(digest, medium, pages[next]);
        take(next++, {.isUnread = true});
    };
    const auto readRest = [&](const support::PartRoutine& send) {
        const PageFile source{file};
        // Sent once the file is open, so that its absence tells a file that can't be read from a
        // page that can't.
        send(isReadable);
        // The painting library keeps what it has made of each page and its annotations.
        constexpr std::int64_t mostKept = std::int64_t{256} << 20;
        // Beyond this size the process stops after a page, and a new one goes on with the rest.
        const std::int64_t full = os::processSize(::getpid()) + mostKept;
        for (const std::int32_t index : pages.subspan(next)) {
            PageText text{.isUnread = unreadPages.contains({digest, medium, index})};
            if (!text.isUnread)
                if (const auto page = source.getPage(index))
                    text = readPage(library, page.get(), medium);
            send(toBytes(text));
            if (os::processSize(::getpid()) > full)
                return send(othersRead);
        }
    };
    // Each run starts at `next`, so pages that have arrived are not read again.
    for (int timesStuck = 0; next < pages.size() && time.left().count() > 0;) {
        bool canBeRead = false, goesOn = false;
        const bool hasEnded
            = support::runApartByParts(time.left(), readRest, [&](const std::string& part) {
                  canBeRead |= part == isReadable;
                  goesOn |= part == othersRead;
                  if (part.size() > 1 && next < pages.size())
                      take(next++, toPage(part));
              });
        constexpr int mostTimesStuck = 5;
        // The first four runs that don't end are repeated from the page where they stopped. From
        // the fifth on, each gives that page up and goes on behind it, since the count is not
        // reset.
        if (goesOn || (!hasEnded && ++timesStuck < mostTimesStuck))
            continue;
        if (!canBeRead)
            raiseError(errUnreadableDoc);
        if (next < pages.size())
            takeUnread();
    }
    // The time is used up, but `take` is still called for each place that is left.
    while (next < pages.size())
        takeUnread();
}

// readPages raises no error for a single unread page, so who can't do without one asks here.
void requireRead(const PageText& page)
{
    if (page.isUnread)
        raiseError(support::registerErrorString(4, "A page takes too long to be read."));
}

}
