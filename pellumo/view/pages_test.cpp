/*
 * Checks where pages stand in the column, how rectangles travel to the device and back, and what
 * scrolling, zooming and deleting pages do to the current page. The numbers rest on the fixture's
 * pages, 200 wide and 100 high, on the gap of 8 between them, and on an aperture 600 high.
 */
#include "pellumo/api/notifications.h"
#include "pellumo/view/view_fixture.h"

namespace pellumo::view {
namespace {

using PagesTest = ViewTest;

TEST_F(PagesTest, RectanglesGoToTheDeviceAndBack)
{
    open({{}, {}});
    const FixedRect rect{fixedFromInt(10), fixedFromInt(60), fixedFromInt(30), fixedFromInt(40)};
    // The second page lies 108 units down: 100 of paper and the gap.
    for (auto [rotation, zoom, expected] :
        std::initializer_list<std::tuple<int, double, DeviceRect>>{
            {0, 1, {10, 148, 30, 168}},
            {90, 1, {40, 118, 60, 138}},
            {180, 1, {170, 148, 190, 168}},
            {270, 1, {40, 278, 60, 298}},
            {0, 2, {20, 288, 60, 328}},
        }) {
        PDPage page = model::acquirePage(document, 1);
        // The zoom stays 1 in the first four rows, so these hold only if turning a page also drops
        // the places worked out before.
        model::setPageRotate(page, rotation);
        model::releasePage(page);
        setZoom(pageView, zoom);
        // Conversions follow the current page, so the second one has to be made current first.
        PeluView.setPageViewPageNum(pageView, 1);
        EXPECT_EQ(PeluView.pageRectToDevice(pageView, rect), expected) << rotation << " " << zoom;
        EXPECT_EQ(PeluView.deviceRectToPage(pageView, expected), rect) << rotation << " " << zoom;
        const FixedMatrix matrix = PeluView.getPageViewMatrix(pageView);
        // Either a or b is zero at each of these rotations, so their sum has the size of the zoom.
        EXPECT_EQ(std::abs(matrix.a + matrix.b), static_cast<Fixed>(zoom * fixedOne));
    }
}

TEST_F(PagesTest, ScrollingTurnsPages)
{
    open(std::vector<std::vector<std::string>>(20));
    EXPECT_EQ(PeluView.getFirstShownPage(pageView), 0);
    EXPECT_EQ(PeluView.getLastShownPage(pageView), 5); // 600 units show five pages and some paper

    std::vector<std::int32_t> changes;
    const auto hear = +[](PageView, std::int32_t change, void* heard) {
        static_cast<std::vector<std::int32_t>*>(heard)->push_back(change);
    };
    PeluView.registerNotification(HostNotification::didChangePageView, nullptr,
        reinterpret_cast<TableRoutine>(hear), &changes);
    PeluView.goToPage(pageView, 9);
    EXPECT_TRUE(PeluView.isPageShown(pageView, 9));
    // Page 8 ends at 8 * 108 + 100 = 964, and the aperture now starts at 972.
    EXPECT_FALSE(PeluView.isPageShown(pageView, 8));
    EXPECT_EQ(PeluView.getCurrentPageNum(pageView), 9);
    scrollTo(pageView, 0, 0);
    EXPECT_EQ(PeluView.getCurrentPageNum(pageView), 0);
    setZoom(pageView, 2);
    PeluView.unregisterNotification(HostNotification::didChangePageView, nullptr,
        reinterpret_cast<TableRoutine>(hear), &changes);
    // Going to page 9 scrolls and turns in one announcement. Scrolling back makes two, since page
    // 9 is out of sight only afterwards. Zooming at the upper left corner moves nothing and so
    // reports the zoom alone.
    EXPECT_EQ(changes,
        (std::vector<std::int32_t>{
            pageViewScrolled | pageViewTurned, pageViewScrolled, pageViewTurned, pageViewZoomed}));
}

TEST_F(PagesTest, PagesMoveUpWhenOneBeforeThemGoes)
{
    open({{}, {}, {"box"}});
    PeluView.setPageViewPageNum(pageView, 2);
    // Two pages with their gaps lie above the box, which starts 40 below the top of its own page.
    EXPECT_EQ(PeluView.getAnnotRect(pageView, boxes["box"]).top, 2 * 108 + 40);
    model::deletePages(document, 0, 0);
    // The box's page has become the second, and the view must stand on it for the conversion to be
    // right.
    PeluView.setPageViewPageNum(pageView, 1);
    EXPECT_EQ(PeluView.getAnnotRect(pageView, boxes["box"]).top, 108 + 40);
    EXPECT_EQ(PeluView.getAnnotAtPoint(pageView, 15, 108 + 45), boxes["box"]);
}

TEST_F(PagesTest, TheLastPageThatIsLeftIsShown)
{
    open(std::vector<std::vector<std::string>>(20));
    PeluView.goToPage(pageView, 19);
    // Leaves pages 0 to 7, which end at 8 * 108 - 8 = 856, far above where the aperture stood for
    // page 19.
    model::deletePages(document, 8, 19);
    EXPECT_TRUE(PeluView.isPageShown(pageView, 7));
    PeluView.setPageViewPageNum(pageView, 19); // as who has kept the number
    EXPECT_EQ(PeluView.getCurrentPageNum(pageView), 7);
}

}
}
