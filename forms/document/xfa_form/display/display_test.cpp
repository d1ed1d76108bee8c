/*
 * Tests a live form in a page view from end to end. The forms are short XFA texts that openLive
 * opens; clicks, typing, focus and page changes drive them, and the tests look at the form's
 * values, the accessible objects or the pixels drawn. Where a test needs rootAttributes or
 * pdfOptions, it sets them before openLive. Several tests have scripts remove, merge or lay out
 * the form, or close the document, while an event is still being handled.
 */
#include "forms/document/xfa_form/editors/client_editor.h"
#include "forms/document/xfa_form/testing.h"
#include "forms/engine/fonts/font_error_ids.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/dom/names/errors.h"
#include "pellumo/api/xfa.h"
#include "pellumo/testing/picture.h"
#include "pellumo/view/accessibility.h"
#include "pellumo/view/drawing.h"

#include <gmock/gmock.h>

using namespace testing;
using pellumo::Picture;

namespace {

class LiveDisplay : public LiveXFATest {
protected:
    // A plain red area without an edge, so that single pixels tell the button from the white page
    // around it.
    static std::string button(const std::string& name, const std::string& scriptText)
    {
        return "<field name='" + name
            + "' x='100pt' y='200pt' w='60pt' h='30pt'><ui><button/></ui>"
              "<border><edge presence='hidden'/><fill><color value='255,0,0'/></fill></border>"
              "<event activity='click'>"
            + script(scriptText) + "</event></field>";
    }
    PageView pageView() { return PeluView.getPageView(view); }
    Picture picture(const DeviceRect& rect)
    {
        // Without a fresh drawing the picture could show the view as it was before the last
        // change.
        PeluView.invalidateRect(pageView(), nullptr);
        PeluView.drawNow(pageView());
        return Picture(pellumo::view::pictureOf(pageView(), rect));
    }
    void writePage(const char* key, const std::string& value)
    {
        const HeldPage page = HeldPage::own(PDModel.acquirePage(document, 0));
        Cos.putDictEntry(PDModel.getPageCosObj(page.get()), Core.atomFromString(key), parse(value));
    }
};

}

TEST_F(LiveDisplay, AClickLandsOnTheFieldThatIsShownThere)
{
    openLive(button("b", "xfa.form.form.count.rawValue += 1")
        + "<field name='count'><ui><numericEdit/></ui><value><integer>0</integer></value></field>");
    ASSERT_TRUE(context);
    int clicks = 0;
    for (const auto& [key, value, zoom] :
        std::initializer_list<std::tuple<const char*, const char*, double>>{{"Rotate", "0", 1},
            {"Rotate", "90", 2}, {"Rotate", "180", 0.5}, {"Rotate", "270", 1.5},
            {"CropBox", "[50 100 400 700]", 1}, {"UserUnit", "2", 3}}) {
        // Entries stay on the page from round to round: the last one has the rotation by 270, the
        // crop box and the user unit all at once.
        writePage(key, value);
        // A zoom that is off by 0.01 makes the next call a real change, whatever zoom the view had
        // before.
        pellumo::view::setZoom(pageView(), zoom + 0.01);
        pellumo::view::setZoom(pageView(), zoom);
        const XFALayoutNode piece = FindLayoutNode(context->getLayout(), node("b"));
        const DeviceRect rect = display().getNodeDeviceRect(*piece, true);
        pellumo::view::scrollTo(pageView(), rect.left - 20, rect.top - 30);
        pellumo::view::postInput(pageView(), {pellumo::view::InputEvent::move});
        pellumo::view::runInput();
        const std::int32_t width = rect.right - rect.left, height = rect.bottom - rect.top;
        const Picture around
            = picture({rect.left - 4, rect.top - 4, rect.right + 4, rect.bottom + 4});
        // The picture has a margin of 4 pixels. For a button of 60 by 30 the points are (1, 1) and
        // (66, 36), 3 pixels outside it, and (19, 11) and (49, 26) inside. So a button that is
        // drawn in the wrong place or size shows up as a wrong colour.
        EXPECT_EQ(around.colorsAt({{1, 1}, {4 + width / 4, 4 + height / 4},
                      {4 + width * 3 / 4, 4 + height * 3 / 4}, {width + 6, height + 6}}),
            "fff f00 f00 fff ")
            << key << value;
        click("b");
        // The count runs on through the rounds, so a click that is lost fails here, and so does
        // one that counts twice.
        EXPECT_EQ(inForm("count"), std::to_string(++clicks)) << key << value;
    }
}

TEST_F(LiveDisplay, TheOtherPagesInTheWindowTakeClicksToo)
{
    rootAttributes = "layout='tb'";
    const std::string page = "<subform w='500pt' h='600pt'>"
        + button("b", "xfa.form.form.count.rawValue += 1") + "</subform>";
    openLive(
        "<field name='count'><ui><numericEdit/></ui><value><integer>0</integer></value></field>"
        + page + page);
    ASSERT_TRUE(context);
    // Two subforms of 600pt do not fit on one page of 792pt, so the second button stands on a
    // later page than the first. At 0.3 such a page is about 238 pixels high, which leaves room
    // for others in the window.
    pellumo::view::setZoom(pageView(), 0.3);
    click("#subform[1].b");
    EXPECT_EQ(inForm("count"), "1");
}

TEST_F(LiveDisplay, ScriptsMayTakeEverythingAwayInTheMiddleOfAClick)
{
    const std::string rows = "<subform name='Row'><occur min='0' max='-1' initial='2'/>";
    // The answer is given while the script waits in messageBox, so the document closes in the
    // middle of the click.
    pellumo::ui::person().answerAlert = [&](const pellumo::ui::Alert&) {
        pellumo::view::closeDoc(view);
        return pellumo::ui::AlertAnswer{};
    };
    // The first script removes the very row whose button runs it. The one that closes the document
    // has to come last, as the check after the loop expects a dead view.
    for (const char* text : {"_Row.removeInstance(0)", "xfa.form.remerge()", "xfa.host.resetData()",
             "this.presence = 'hidden'", "xfa.host.messageBox('Closes the document')"}) {
        openLive(rows + button("b", text) + "</subform>");
        ASSERT_TRUE(context);
        click("Row[0].b");
        if (!pellumo::view::isViewDocDead(view))
            PeluView.drawNow(pageView());
        // The keys are sent even when the document is gone, as a late key press would be.
        pellumo::view::typeText(pageView(), u" \t");
    }
    EXPECT_TRUE(pellumo::view::isViewDocDead(view));

    // Turning the page ends the edit, and with it comes the last event.
    rootAttributes = "layout='tb'";
    openLive("<field name='b' w='99pt' h='500pt'><ui><button/></ui><event activity='exit'>"
        + script("xfa.host.messageBox('Closes the document')")
        + "</event></field><subform w='99pt' h='500pt'/>");
    ASSERT_TRUE(context);
    click("b");
    // The field and the subform are 500pt high each and do not fit on one page together, so the
    // empty subform makes the second page, with index 1.
    pellumo::view::goToPage(pageView(), 1);
    EXPECT_TRUE(pellumo::view::isViewDocDead(view));
}

TEST_F(LiveDisplay, ADropDownMayMergeTheFormAnewAsItOpens)
{
    openLive(
        "<field name='list' w='99pt' h='20pt'><ui><choiceList/></ui><items><text>1</text></items>"
        "<event activity='preOpen'>"
        + script("xfa.form.remerge()") + "</event></field>");
    ASSERT_TRUE(context);
    // The result starts with "threw" when the script fails. The test asks for no more than that
    // opening the list survives the merge, not for what the list then shows.
    EXPECT_THAT(run("xfa.host.openList('xfa.form.form.list')"), Not(StartsWith("threw")));
}

TEST_F(LiveDisplay, AFieldMayLayOutTheFormAnewAsItGoesFromItsWrittenPage)
{
    rootAttributes = "layout='tb'";
    pdfOptions = " --written";
    openLive("<subform name='Row' layout='tb'><occur min='0' max='9' initial='3'/>"
             "<field name='t' w='99pt' h='20pt'><ui><textEdit/></ui><event activity='exit'>"
        + script("xfa.layout.relayout()")
        + "</event></field><field name='u' w='9pt' h='9pt'/></subform>");
    ASSERT_TRUE(context);
    // The same name twice means two different fields: once instance 0 is removed, the next row
    // becomes Row[0]. Of the three rows one is left, which is what the checks at the end look for.
    for (const char* row : {"Row[0].t", "Row[0].t"}) {
        PeluView.setFocusAnnot(pageView(), field(row).getWidget(0)->getAnnot(), nullptr);
        // The field still has the focus when its row is taken away, and its exit event asks for a
        // new layout.
        run("xfa.form.form._Row.removeInstance(0)");
        pellumo::view::runIdle(60);
    }
    EXPECT_TRUE(find("form[0].Row[0].t[0]"));
    EXPECT_FALSE(find("form[0].Row[1].t[0]"));
}

TEST_F(LiveDisplay, PagesAreWrittenOutAndComeToLifeAgain)
{
    openLive("<draw x='50pt' y='40pt' w='300pt' h='40pt'><font typeface='DejaVu Sans' size='24pt'/>"
             "<value><text>Drawn live</text></value></draw>"
        + button("b", "1"));
    ASSERT_TRUE(context);
    const auto saved = [&] {
        SaveParams params;
        // Any other save puts a notice in the place of the pages.
        params.flags = SaveParams::full | SaveParams::automatic;
        PDModel.saveWithParams(document, &params);
        EXPECT_TRUE(bench.run("qpdf --check form.pdf").succeeded);
        // At 72 dpi a page of 612 by 792 points gives one pixel per point, the size of the picture
        // taken from the view, so the two can be compared pixel by pixel.
        bench.run("pdftoppm -r 72 -png form.pdf page");
        return Picture(bench.read("page-1.png"));
    };
    const Picture live = picture({0, 0, 612, 792});
    ASSERT_TRUE(XFA.refreshRenderingHelper(document));
    // Written pages may be drawn slightly differently from live ones, so fewer than 100 of the
    // 484704 pixels may differ. Once the form is live again, it has to draw exactly what it drew
    // at first.
    EXPECT_LT(live.countDifferent(saved()), 100U);
    EXPECT_LT(live.countDifferent(picture({0, 0, 612, 792})), 100U) << "the page itself is shown";
    ASSERT_TRUE(XFA.rerenderWithHelper(document));
    EXPECT_EQ(live.countDifferent(picture({0, 0, 612, 792})), 0U);
}

TEST_F(LiveDisplay, AWindowThatGoesToTheBackTakesTheFocusAlong)
{
    openLive(button("b", "1"));
    ASSERT_TRUE(context);
    click("b");
    EXPECT_TRUE(display().getClientManager()->getActiveEditor());
    // Nothing is clicked or typed between the two checks: opening another document has to end the
    // edit by itself.
    open("resources/sample.pdf");
    EXPECT_FALSE(display().getClientManager()->getActiveEditor());
}

TEST_F(LiveDisplay, WhatWasTypedGoesIntoAFormThatIsMergedAnewOnTheWayOut)
{
    openLive("<field name='t' w='99pt' h='20pt'><ui><textEdit/></ui><event activity='mouseExit'>"
        + script("xfa.form.remerge()") + "</event></field>");
    ASSERT_TRUE(context);
    click("t");
    pellumo::view::typeText(pageView(), u"typed");
    const XFANode before = node("t");
    // This sets off the merge while the typed text has not been committed yet; killFocus below
    // does that.
    display().getClientManager()->leaveHover();
    // Proves that the merge has put a new node in place of the old one. Otherwise the last check
    // would pass without having tested anything.
    ASSERT_NE(node("t"), before);
    display().killFocus();
    EXPECT_EQ(inForm("t"), "typed");
}

TEST_F(LiveDisplay, AssistanceKnowsWhereThingsAreOnNewPages)
{
    pellumo::view::startAssistiveTechnology();
    rootAttributes = "layout='tb'";
    openLive("<subform name='Row' w='99pt' h='500pt'><occur max='-1'/><field name='t' w='99pt' "
             "h='20pt'><ui><textEdit/></ui></field></subform>"
        + button("b", "_Row.addInstance(true)"));
    ASSERT_TRUE(context);
    click("b");
    const auto placeOf = [&](const char* name) {
        const XFALayoutNode piece = FindLayoutNode(context->getLayout(), node(name));
        const auto* const item = pellumo::view::findAccessible(
            context->rendering().getAccessibility()->findObjectForNode(piece.get()));
        // An object that is not found gives an empty rectangle, which fails the checks below
        // instead of crashing the test.
        return item ? item->location : DeviceRect();
    };
    EXPECT_NE(placeOf("Row[0].t"), DeviceRect());
    // A row right below the first would start exactly 500 lower at a zoom of 1. More than 500
    // means that the second row, which finds no room in the 292pt left of a 792pt page, is placed
    // on the next page.
    EXPECT_GT(placeOf("Row[1].t").top, placeOf("Row[0].t").top + 500);
}

namespace {

// Whoever edits with it would need Korean.
struct KoreanEditor : XFAClientEditor {
    using XFAClientEditor::XFAClientEditor;
    // Claims any field there is, so that a plain button will do for the test.
    bool handlesNode(const XFALayoutNode& field) const override { return field != nullptr; }
    bool activate(const XFALayoutNode&, const xqWidgetActivation&) override
    {
        // Fails during the activation, before there is a widget, so the two methods below have
        // nothing to do.
        ThrowEngineError(FontError::noKorean);
    }
    std::unique_ptr<xqWidget> createWidget() override { return nullptr; }
    bool setupWidget(xqWidget&) override { return false; }
};

}

TEST_F(LiveDisplay, AClickThatNeedsAnotherLanguageOffersItAndEndsTheForm)
{
    openLive(button("b", "xfa.host.messageBox('clicked')"));
    ASSERT_TRUE(context);
    display().getClientManager()->addEditor(
        std::make_unique<KoreanEditor>(*display().getClientManager()));
    click("b");
    // Exactly one alert, so the button's own message did not come: the click ended before its
    // script ran.
    EXPECT_THAT(alerts, ElementsAre(AllOf(HasSubstr("Korean"), HasSubstr("may be missing"))));
    EXPECT_TRUE(context->rendering().hasFailed);
    click("b");
    // Still one: after the failure a click brings neither the offer again nor the button's
    // message.
    EXPECT_EQ(alerts.size(), 1U);
}

TEST_F(LiveDisplay, TheFontsOfWhatIsShownStandInTheFormOnce)
{
    const auto draw = [](const char* typeface, const char* presence) {
        return std::string("<draw w='99pt' h='20pt' presence='") + presence + "'><font typeface='"
            + typeface + "'/><value><text>Text</text></value></draw>";
    };
    // The text in DejaVu Serif is visible itself, but the subform around it is hidden. The one in
    // Liberation Serif keeps its place and is not drawn. Neither font may get into the resources.
    openLive(draw("DejaVu Sans", "visible") + draw("DejaVu Sans", "visible")
        + "<subform presence='hidden'>" + draw("DejaVu Serif", "visible") + "</subform>"
        + draw("Liberation Serif", "invisible"));
    ASSERT_TRUE(context);
    context->rendering().embedLayoutFonts();
    const CosObj resources = GetZazoFormDefaultResources(PDModel.getCosDoc(document));
    EXPECT_TRUE(IsDict(LookupDRFont(resources, "DejaVuSans"_atom)));
    // A second entry for the font that two texts share would show up under this name.
    EXPECT_TRUE(IsNull(LookupDRFont(resources, "DejaVuSans1"_atom)));
    EXPECT_TRUE(IsNull(LookupDRFont(resources, "DejaVuSerif"_atom)));
    EXPECT_TRUE(IsNull(LookupDRFont(resources, "LiberationSerif"_atom)));
}
