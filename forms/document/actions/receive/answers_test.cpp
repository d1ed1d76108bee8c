#include "forms/document/actions/testing.h"
#include "forms/document/datafiles/data_errors.h"
#include "forms/document/formdata/above/actions.h"
#include "forms/util/pdf/document_ids.h"
#include "pellumo/net/stand_ins/portfolios.h"
#include "pellumo/net/trust.h"

namespace {

using namespace pellumo::net;

class Captured : public SubmitTest {
protected:
    void SetUp() override
    {
        PeluSpiderTable::routines = pellumo::findTable(PeluSpider.name, 0);
        openSample();
    }

    // With ids that count from 0.
    static std::string takeReports()
    {
        std::string all;
        const std::vector<std::string> reports = std::exchange(webCapture().reports, {});
        for (const std::string& report : reports)
            all += (report.starts_with('=')
                           ? report
                           : std::to_string(std::stoi(report) - std::stoi(reports.front()))
                               + report.substr(report.find(' ')))
                + ";";
        return all;
    }
};

TEST_F(Captured, TheHostHearsHowEachBodyEnds)
{
    server.write("long.fdf", fdfWith(setsName) + std::string(8194 - fdfWith(setsName).size(), ' '));
    server.write("empty.fdf", "");
    server.write("junk.fdf", "%PDF-1.7");
    server.write("lost.fdf", fdfWith("/F (lost.pdf)"));
    for (auto [path, reports] : std::initializer_list<std::pair<const char*, std::string>>{
             {"/file/long.fdf", "0 1;0 2;0 3;= 64;"},
             {"/unsized/long.fdf", "0 1;0 2;0 3;= 64;"},
             {"/file/empty.fdf", "0 2;0 3;= 64;"},
             {"/broken/answer.fdf", "0 5;= 16;"},
             {"/file/lost.fdf", "0 1;0 2;0 3;1 0 " + server.url("/file/lost.pdf") + ";1 4;= 4;"},
             {"/file/junk.fdf", "0 1;0 2;0 5;= 16;"},
         }) {
        submit(path);
        EXPECT_EQ(takeReports(), reports) << path;
    }
    EXPECT_EQ(valueOf("name"), "Ann");
    EXPECT_THAT(alerts, ElementsAre("The form cannot be submitted."));
}

TEST_F(Captured, TheNamedFormComesAsAFollowUpFromTheDocumentsBase)
{
    server.write("names.fdf", fdfWith(std::string{"/F (form.pdf) "} + setsName));
    putIntoCatalog("URI", "<</Base (" + server.url("/unsized/") + ")>>");
    submit("/file/names.fdf");
    EXPECT_THAT(takeReports(),
        AllOf(HasSubstr("0 3;1 0 " + server.url("/unsized/form.pdf")),
            testing::EndsWith("1 2;1 3;= 32;")));
    EXPECT_EQ(valueOf("name"), "");
    document = PeluView.getPDFDocument(PeluView.getActiveViewDoc());
    EXPECT_EQ(valueOf("name"), "Ann");
}

TEST_F(Captured, CancelAbortAndClosingImportNothing)
{
    webCapture().onStatus = [](auto& cancel, auto&) { cancel(); };
    submit("/file/answer.fdf");
    EXPECT_EQ(takeReports(), "0 1;0 4;= 4;");
    webCapture().onStatus = [](auto&, auto& abort) { abort(); };
    submit("/file/answer.fdf");
    EXPECT_EQ(takeReports(), "0 1;= 4;");
    EXPECT_EQ(valueOf("name"), "");

    webCapture().onStatus = [&](auto&, auto&) { pellumo::view::closeDoc(view); };
    submit("/file/answer.fdf");
    EXPECT_EQ(takeReports(), "0 1;0 2;0 5;= 16;");
}

TEST_F(Captured, AGetKeepsItsQueryAndTellsWhereThePageCameFrom)
{
    run("getField('name').value = 'A b'");
    webCapture().pageSource = server.url("/file/page.html");
    submit(
        "answer.fdf?x=1#top", {.flags = submitAsHTML | submitByGet, .fields = parse("[(name)]")});
    EXPECT_THAT(server.lastRequest(),
        testing::ContainsRegex("^GET /file/answer.fdf\\?x=1&name=A(\\+|%20)b\n"));
    EXPECT_THAT(server.lastRequest(), HasSubstr("Referer: " + webCapture().pageSource));
}

class InBrowser : public SubmitTest {
protected:
    InBrowser()
    {
        pellumo::ui::person().openURL
            = [this](const std::string& url) { return opened = url, true; };
    }

    std::string opened;
};

TEST_F(InBrowser, TheBrowserPostsAndBringsTheAnswer)
{
    openSample(server.url("/file/form.pdf"));
    EXPECT_EQ(startSubmitting("answer.fdf", {.flags = submitAsHTML | submitByGet}),
        FormDataErrorCode(FormDataError::submitFromPellumo));
    submit("answer.fdf#FDF");
    EXPECT_THAT(server.lastRequest(),
        AllOf(StartsWith("POST /file/answer.fdf\n"),
            HasSubstr("Referer: " + server.url("/file/form.pdf"))));
    EXPECT_THAT(
        server.lastBody(), AllOf(StartsWith("%FDF-"), HasSubstr(server.url("/file/form.pdf"))));
    EXPECT_EQ(valueOf("name"), "Ann");
    EXPECT_FALSE(deliverFromBrowser(view, "", "http://x#FDF", ""));
    EXPECT_THAT(alerts, ElementsAre(HasSubstr("does not hold form data")));
}

TEST_F(InBrowser, DataOfAnotherHostWaitsForThePerson)
{
    openSample("http://own.example/form.pdf");
    PostponedQuestions postponed;
    EXPECT_TRUE(deliverFromBrowser(view, fdfWith(setsName), "http://other.example/a", ""));
    EXPECT_EQ(valueOf("name"), "");
    postponed.askNow();
    EXPECT_EQ(valueOf("name"), "Ann");
    EXPECT_THAT(questions, ElementsAre(HasSubstr("http://other.example")));
}

TEST_F(InBrowser, DataOfAnotherFormWaitsUntilThatOpens)
{
    openSample("http://own.example/a/form.pdf");
    deliverFromBrowser(view, fdfWith(std::string{"/F (../b/other.pdf)"} + setsName),
        "http://own.example/#fdf", "");
    EXPECT_EQ(opened, "http://own.example/b/other.pdf");
    EXPECT_EQ(valueOf("name"), "");
    for (auto [address, name] : {std::pair{"http://own.example/c/other.pdf", ""},
             {"http://OWN.example/b/other.pdf", "Ann"}, {"http://own.example/b/other.pdf", ""}}) {
        openSample(address);
        EXPECT_EQ(valueOf("name"), name) << address;
    }

    AddExpectedForm(nullptr, "/tmp/known.pdf", ShareLastingFile(pathOf("answer.fdf")),
        GetDocIdBytes(document, DocIdPart::permanent));
    openSample("http://elsewhere.example/known.pdf?x");
    EXPECT_EQ(valueOf("name"), "Ann");
}

TEST_F(InBrowser, APortfolioPassesAnAnswerOnceToTheDocumentThatAsked)
{
    openSample(server.url("/portfolio.pdf"));
    putIntoCatalog("Collection", "<<>>");
    const ViewDoc portfolio = view;
    openSample(server.url("/inside.pdf"));
    const ShownInPortfolio inside{document, PeluView.getPDFDocument(portfolio)};
    submit("/file/answer.fdf#FDF");
    EXPECT_THAT(server.lastRequest(), HasSubstr("Referer: " + server.url("/portfolio.pdf")));
    EXPECT_EQ(valueOf("name"), "Ann");

    run("getField('name').value = ''");
    EXPECT_TRUE(
        deliverFromBrowser(portfolio, fdfWith(setsName), server.url("/file/answer.fdf#FDF"), ""));
    EXPECT_EQ(valueOf("name"), "");
    EXPECT_THAT(alerts, IsEmpty());
}

}
