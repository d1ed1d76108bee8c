#include "forms/document/pageview/testing.h"

#include "forms/fields/pages/tab_order.h"

#include <gmock/gmock.h>

namespace {

using ::testing::ElementsAre;

// The widgets that get the focus one after the other.
struct TabNavigationTest : WidgetHandlerTest {
    std::vector<std::string> pressTab(int times, bool backwards = false)
    {
        std::vector<std::string> stops;
        for (int i = 0; i < times; ++i) {
            pellumo::view::pressKey(
                pageView, tabKey, backwards ? std::int16_t{shiftKey} : std::int16_t{0});
            for (const auto& [name, widget] : widgets)
                if (PeluView.isFocusAnnot(pageView, widget))
                    stops.push_back(name);
        }
        return stops;
    }

    void addRadioGroup(const std::string& name, const std::string& value)
    {
        const CosObj group = addField(name, "/FT /Btn /Ff 32768 " + value);
        for (const char* state : {"1", "2", "3"})
            add(name + state, std::string{"/AP <</N <</"} + state + " <<>> >> >>", group);
    }
};

TEST_F(TabNavigationTest, ARadioGroupIsOneStop)
{
    add("before", "/FT /Tx");
    addRadioGroup("on", "/V /2");
    addRadioGroup("off", "");
    add("hidden", "/FT /Tx /F 2");
    add("after", "/FT /Tx");
    showForm();
    EXPECT_THAT(pressTab(5), ElementsAre("before", "on2", "off1", "after", "before"));
    EXPECT_THAT(pressTab(4, true), ElementsAre("after", "off1", "on2", "before"));

    std::vector<int> numbers;
    const PDPage page = PeluView.getPageViewPage(pageView);
    for (const char* name : {"before", "on1", "on3", "off2", "after"})
        numbers.push_back(GetWidgetTabNumber(page, widgets[name]));
    EXPECT_THAT(numbers, ElementsAre(0, 1, 1, 2, 4));
}

// As with "other, please specify", and with a field that is of no more use.
TEST_F(TabNavigationTest, WhatTheFieldBeforeHasShownComesNext)
{
    stopSpying();
    for (const char* name : {"a", "b", "c"})
        add(name, std::string{"/FT /Tx"} + (*name == 'b' ? " /F 2" : ""));
    showForm();
    const auto show = [&](const char* name, bool isShown) {
        GetWidgetFromAnnot(widgets[name])
            ->setAnnotFlags(
                annotHidden, isShown ? CWidget::clearAnnotFlags : CWidget::addAnnotFlags);
    };
    when["a.Bl"] = [&] { show("b", true); };
    EXPECT_THAT(pressTab(2), ElementsAre("a", "b"));
    when["b.Bl"] = [&] { show("b", false); };
    EXPECT_THAT(pressTab(1), ElementsAre("c"));
}

}
