/*
 * Drives both commands through their handlers: parameters go in, steps are run, and the outcome is
 * read back through the properties. The fixture holds the one command that a test works on, and
 * its helpers build the cabinets that the handlers expect. Transfers are brought to their end by
 * finishTransfers(), so a test can look at a submission before and after its answer.
 */
#include "forms/document/actions/testing.h"
#include "forms/host/preferences/forms_preferences.h"
#include "forms/host/values/cab.h"
#include "pellumo/ui/host_commands.h"

namespace {

using namespace pellumo::ui;

class Commands : public SubmitTest {
protected:
    void prepare(const std::string& address)
    {
        openSample(address);
        command = newCommand(Core.atomFromString("Submit"));
        setCommandDocument(command, view);
    }
    CommandStatus setParams(const std::vector<std::string>& texts)
    {
        // The number of keys so far is the next key, so two texts come to stand under "0" and "1",
        // as the handler wants them.
        CAS::Cab list = CAS::Cab::create(), parameters;
        for (const std::string& each : texts)
            ASExtra.putCabText(list.handle(), std::to_string(list.numKeys()).c_str(),
                text(each).toText().release());
        parameters.putCab("ParamArray", list);
        return handlerOf(command).setParams(command, parameters.handle());
    }
    CommandStatus work() { return runStep(command, &CommandHandler::work); }
    // The key has to be in the cabinet beforehand, since getProps answers only what it is asked
    // for; the false is a mere placeholder that the array replaces.
    std::string result(std::int32_t index)
    {
        CAS::Cab wanted;
        wanted.putBool("ResultArray", false);
        handlerOf(command).getProps(command, wanted.handle());
        return wanted.getCab("ResultArray").getText(index).utf8();
    }

    HostCommand command = nullptr;
};

TEST_F(Commands, SubmitTakesAFormatAndAnAddressOfTheDocumentsOrigin)
{
    prepare("http://own.example/a/form.pdf");
    // The rows follow the order of the checks. "xml" with port 81 reports the origin, because the
    // address is judged before the format; only the last row, whose address is good, gets as far
    // as the format error.
    for (auto [texts, failure] :
        std::initializer_list<std::pair<std::vector<std::string>, const char*>>{
            {{"x"}, "SubmitParamCountError"},
            {{"x", "PDF", "more"}, "SubmitParamCountError"},
            {{"", "PDF"}, "SubmitURLParsingError"},
            {{"é", "PDF"}, "SubmitSecureURLError"},
            {{"ftp://own.example/", "PDF"}, "SubmitURLSchemeError"},
            {{"http://own.example:81/", "xml"}, "SubmitSameOriginError"},
            {{"//other.example/x", "PDF"}, "SubmitSameOriginError"},
            {{"x", "xml"}, "SubmitFormatError"},
        }) {
        EXPECT_EQ(setParams(texts), CommandStatus::failed);
        EXPECT_EQ(result(2), failure) << texts[0];
    }
    // Seen from /a/form.pdf, "../x" climbs out of /a and becomes /x, and the command keeps this
    // absolute form.
    EXPECT_EQ(setParams({"../x", "XDP"}), CommandStatus::ready);
    const CAS::Cab accepted = CAS::Cab::create();
    handlerOf(command).getParams(command, accepted.handle());
    EXPECT_EQ(accepted.getText("URL").utf8(), "http://own.example/x");
    button = 2;
    // The parameters were accepted, so this refusal comes from the permission that is asked for
    // when the work begins.
    EXPECT_EQ(work(), CommandStatus::failed);
    EXPECT_EQ(result(2), "SubmitAccessDeniedError");
}

TEST_F(Commands, SubmitWorksUntilTheBrowserHasTheAnswer)
{
    prepare(server.url("/file/form.pdf"));
    setParams({"thanks.txt", "PDF"});
    EXPECT_EQ(work(), CommandStatus::working);
    EXPECT_EQ(work(), CommandStatus::working);
    pellumo::net::finishTransfers();
    EXPECT_EQ(work(), CommandStatus::done);
    // Index 1 is left out because it holds the address, which depends on the server.
    EXPECT_EQ(result(0) + result(2) + result(3) + result(4), "SubmitDone200OKThanks");
    EXPECT_THAT(server.lastBody(), StartsWith("%PDF-"));

    // After "done" another call starts a new submission. Cancelling deletes its client before the
    // transfer is finished, so the server still counts one request.
    work();
    EXPECT_EQ(runStep(command, &CommandHandler::cancel), CommandStatus::cancelled);
    EXPECT_EQ(result(2), "SubmitCancelledError");
    pellumo::net::finishTransfers();
    EXPECT_EQ(server.requestCount(), 1);

    setParams({"/hangup", "PDF"});
    work();
    pellumo::net::finishTransfers();
    EXPECT_EQ(work(), CommandStatus::failed);
    EXPECT_EQ(result(2), "SubmitRequestError");

    runStep(command, &CommandHandler::reset);
    EXPECT_EQ(result(0), "");
    setParams({"thanks.txt", "PDF"});
    const HostTable browser = std::exchange(EWHPrivHFTTable::routines, nullptr);
    EXPECT_EQ(work(), CommandStatus::failed); // no request is made
    EWHPrivHFTTable::routines = browser;
    EXPECT_EQ(result(2), "SubmitRequestError");
}

TEST_F(Commands, TheMessageBarGetsWhatItAsksForAndCanBeHidden)
{
    openSample();
    command = findCommand(Core.atomFromString("DocHasFormInfo"));
    ASSERT_TRUE(command);
    setCommandDocument(command, view);
    CAS::Cab cabinet;
    cabinet.putBool("MDCE:Name", false);
    handlerOf(command).getProps(command, cabinet.handle());
    // The two keys are the one asked for and "IsMDCEItem", which is added unasked.
    EXPECT_EQ(cabinet.numKeys(), 2);
    EXPECT_TRUE(cabinet.getBool("IsMDCEItem", false));
    EXPECT_EQ(cabinet.getAtom("MDCE:Name", Atom::none), Core.atomFromString("DocHasFormInfo"));

    cabinet.putBool("MDCE:BarHidden", true);
    handlerOf(command).setParams(command, cabinet.handle());
    EXPECT_TRUE(GetFormsBoolPreference(FormsPreference::HideDocumentMessageBar));
}

}
