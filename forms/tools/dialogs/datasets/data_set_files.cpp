/*
 * Opens a data set, asks before a file is replaced and shows alerts that name a file. Failures are
 * told to the person here, so a caller that gets null or false has nothing more to report.
 */
#include "forms/tools/dialogs/datasets/data_set_files.h"

#include "forms/document/workflow/datasets/newer_file.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/files/file_names.h"
#include "forms/util/screen/alerts.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

PDDoc OpenDataSet(const CAS::Path& path)
{
    const auto authorize
        = hostCallback<[](PDDoc locked) { return PeluView.authorizeDoc(locked); }>();
    PDDoc document = nullptr;
    // tryHost turns an error raised by the host into a number, with 0 for success, so a failed
    // opening ends in the alert below.
    const std::int32_t error = tryHost(
        [&] { document = PDModel.openDoc(path.handle(), path.fileSystem(), authorize, true); });
    if (error == 0)
        return document;
    CAS::Text reason;
    PeluSupport.getErrorText(error, reason.handle());
    CAS::Text message = MakeUIStringText(IDS_ADDTODATASET_FAIL_OPEN_DATA_SET);
    message.fillIn({NameInMessage(path.getNameAsText(CAS::PathName::fileName)), reason});
    ShowAlertText(nullptr, message);
    return nullptr;
}

bool MayBeReplaced(const CAS::Path& path, const char* refusal)
{
    constexpr int yes = 1;
    if (!path.isFile())
        return true;
    // Answers rule out the question altogether: the person gets the refusal and the result is
    // false. Otherwise the file may be replaced if the answer is yes.
    const bool losesAnswers = !MayReplaceAnswers(nullptr, path);
    CAS::Text message
        = MakeUIStringTextByKey(losesAnswers ? refusal : "$$$/Dialogs/Archive/Replace");
    message.replaceCString("%1", NameInMessage(path.getNameAsText(CAS::PathName::text)));
    if (!losesAnswers)
        return AskYesNo(nullptr, message, true) == yes;
    ShowAlertText(nullptr, message);
    return false;
}

void ShowAlertAboutFile(
    ViewDoc owner, std::int32_t stringId, const char* placeholder, const CAS::Text& file)
{
    CAS::Text message = MakeUIStringText(stringId);
    message.replaceCString(placeholder, NameInMessage(file));
    ShowAlertText(owner, message);
}
