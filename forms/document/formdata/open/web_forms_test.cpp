/*
 * Tests data files whose form, templates or answer address lie on the web, from opening the file
 * to the values in the fields. The browser is replaced by a list of addresses, and a test plays
 * its part by opening the form itself. The server's folder holds the files that are written and
 * fetched.
 */
#include "forms/document/actions/testing.h"
#include "forms/document/formdata/import/fdf_import.h"
#include "forms/document/formdata/testing.h"
#include "pellumo/view/opening.h"

namespace {

using namespace std::string_literals;

// Data files whose form or templates are on the web.
class WebForms : public SubmitTest {
protected:
    WebForms()
    {
        // Returning true reports the address as opened, though it is only noted.
        pellumo::ui::person().openURL = [this](const std::string& address) {
            opened.push_back(address);
            return true;
        };
    }

    ViewDoc openData(const std::string& entries)
    {
        // Each call overwrites the same data.fdf, so a test can open several in turn.
        server.write("data.fdf", fdfWith(entries));
        return pellumo::view::openFile(pathOf("data.fdf").handle(), nullptr);
    }

    std::vector<std::string> opened; // by the browser
};

TEST_F(WebForms, TheDataWaitsUntilTheBrowserShowsItsForm)
{
    // No view comes back, because the form is left to the browser. The name arrives once a form is
    // opened from the very address that was noted.
    EXPECT_FALSE(openData("/F (http://a.test/form.pdf)"s + setsName));
    ASSERT_THAT(opened, ElementsAre("http://a.test/form.pdf"));
    openSample(opened[0]);
    EXPECT_EQ(valueOf("name"), "Ann");
}

TEST_F(WebForms, DownloadedDataNeedsLeaveAndNamesNoLocalAddress)
{
    // Marks the file as downloaded, which makes its source a web address. The file: target is then
    // refused with an alert and without a question. The relative name does open the form, but
    // after the answer to the question its field stays empty.
    pellumo::net::noteDownload(server.folder / "data.fdf", "http://a.test/data.fdf");
    EXPECT_FALSE(openData("/F (file:///form.pdf)"));
    EXPECT_THAT(alerts, ElementsAre(HasSubstr("file:///form.pdf")));
    button = 2;
    document = PeluView.getPDFDocument(openData("/F (form.pdf)"s + setsName));
    EXPECT_THAT(questions, ElementsAre(HasSubstr("a.test")));
    EXPECT_EQ(valueOf("name"), "");
}

TEST_F(WebForms, WhatTheDataAsksBackGoesToAnAllowedAddress)
{
    openSample(server.url("/file/form.pdf"));
    server.write("data.fdf",
        fdfWith("/AskFormURL (answer.fdf) /Fields [<</T (notes) /V (asked) /AskForm [/V /Ff]>>]"));
    ImportFDFIntoDoc(view, document, OpenFDFFile(pathOf("data.fdf")));
    pellumo::net::finishTransfers();
    // The relative name answer.fdf is resolved against the form's address, which gives
    // /file/answer.fdf. The body carries the value and the flags that AskForm lists.
    EXPECT_THAT(server.lastRequest(), StartsWith("POST /file/answer.fdf\n"));
    EXPECT_THAT(server.lastBody(), HasSubstr("/Fields [<</V (asked)/Ff 4096/T (notes)>>]"));
}

TEST_F(WebForms, PagesOfFetchedTemplatesGoToTheBrowser)
{
    server.write("templates.pdf", templatesPDF(textField("qty")) + std::string(20000, '\n'));
    const auto pages = [&](const char* path) {
        return "/Pages [<</Templates [<</TRef <</Name (order) /F (" + server.url(path)
            + ")>> /Rename false /Fields [<</T (qty) /V (3)>>]>>]>>]";
    };
    for (const char* path : {"/file/none.pdf", "/broken/templates.pdf"}) {
        openData(pages(path));
        // Each failure has to give exactly one alert. The exchange empties the list, so the second
        // path starts from zero.
        EXPECT_EQ(std::exchange(alerts, {}).size(), 1u) << path;
    }
    EXPECT_FALSE(openData(pages("/file/templates.pdf")));
    ASSERT_EQ(opened.size(), 1u);
    // The noted address is used as a path here. The copy keeps the saved pages as the form, while
    // the 3 comes from the data that waits for that address.
    std::filesystem::copy(
        opened[0], server.folder / "form.pdf", std::filesystem::copy_options::overwrite_existing);
    openSample(opened[0]);
    EXPECT_EQ(valueOf("qty"), "3");
}

}
