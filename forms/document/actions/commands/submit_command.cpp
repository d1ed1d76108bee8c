/*
 * Submits a form on behalf of the page that shows it, and only to the origin of the document.
 * Setting parameters checks the address and format and stores them; the first work step starts the
 * request, and later ones ask its client whether the answer is there. Parameters and status live
 * in cabinets attached to the command, not in globals, so commands don't disturb each other. Each
 * outcome is left as an array of texts, which the caller fetches through the properties.
 */
#include "forms/document/actions/commands/command_handlers.h"
#include "forms/document/actions/submit/request_client.h"
#include "forms/document/datafiles/data_errors.h"
#include "forms/document/scripts/field_scripts.h"
#include "forms/fields/above/submit_request.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/values/cab.h"
#include "forms/util/web/url.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>

namespace {

// The name is for the calling program and the message for people. Several failures share one
// message, so only the name tells them apart.
struct Failure {
    const char* name;
    std::int32_t message;
};
constexpr Failure paramCountError{"SubmitParamCountError", IDS_SUBMIT_PARAMETER_COUNT_ERROR};
constexpr Failure urlParsingError{"SubmitURLParsingError", IDS_SUBMIT_URL_PARSING_ERROR};
constexpr Failure secureURLError{"SubmitSecureURLError", IDS_SUBMIT_SECURITY_ERROR};
constexpr Failure urlSchemeError{"SubmitURLSchemeError", IDS_SUBMIT_URL_SCHEME_ERROR};
constexpr Failure sameOriginError{"SubmitSameOriginError", IDS_SUBMIT_SECURITY_ERROR};
constexpr Failure formatError{"SubmitFormatError", IDS_SUBMIT_FORMAT_ERROR};
constexpr Failure accessDeniedError{"SubmitAccessDeniedError", IDS_SUBMIT_SECURITY_ERROR};
constexpr Failure validationError{"SubmitValidationError", IDS_SUBMIT_VALIDATION_ERROR};
constexpr Failure processingError{"SubmitProcessingError", IDS_SUBMIT_PROCESSING_ERROR};
constexpr Failure requestError{"SubmitRequestError", IDS_SUBMIT_REQUEST_ERROR};
constexpr Failure cancelledError{"SubmitCancelledError", IDS_SUBMIT_CANCELLED_ERROR};

constexpr const char* statusKey = "SubmitStatus";
constexpr const char* clientKey = "RequestClient";
// Storing and fetching the client must use this same type text.
constexpr const char* clientType = "SubmitEWHRequestClient*";

CAS::Cab cabinetOf(HostCommand command, const char* key)
{
    return CAS::Cab::borrow(PeluView.getCommandCab(command, key, true));
}

CAS::Text addressOf(HostCommand command)
{
    return cabinetOf(command, commandParamsKey).getText("URL");
}

// Empty texts keep their places.
void setStatusArray(HostCommand command, std::initializer_list<CAS::Text> texts)
{
    // Each text gets the current number of keys as its key, so the array counts up from "0" and a
    // reader finds the failure's name under "2".
    CAS::Cab array = CAS::Cab::create();
    for (CAS::Text text : texts) {
        // Gives an empty text a handle to release, so that the texts after it don't move up.
        text.ensure();
        ASExtra.putCabText(array.handle(), CAS::CabKey{array.numKeys()}.text(), text.release());
    }
    cabinetOf(command, statusKey).putCab("StatusMsg", std::move(array));
}

// While parameters are being refused, the command still holds the old address or none, so the
// refused one is passed in. Without it the stored address is reported. The result is the failed
// status, so that callers can return it directly.
CommandStatus SetSubmitErrorStatus(
    HostCommand command, const Failure& failure, const CAS::Text& address = {})
{
    setStatusArray(command,
        {CAS::Text::fromBytes("SubmitError"), address.isEmpty() ? addressOf(command) : address,
            CAS::Text::fromBytes(failure.name), MakeUIStringText(failure.message)});
    return CommandStatus::failed;
}

void DestroyRequestClientEntry(void* client)
{
    delete static_cast<AFEWHRequestClient*>(client);
}

// The cabinet entry owns the client, since the callback that deletes it is stored along with it.
// Whoever fetches the pointer only borrows it.
void storeClient(HostCommand command, AFEWHRequestClient* client)
{
    ASExtra.putCabPointer(cabinetOf(command, statusKey).handle(), clientKey, clientType, client,
        hostCallback<DestroyRequestClientEntry>());
}

// Capitals count: "XML" is a format, "xml" gives 0, which callers take for unknown.
std::uint32_t flagOfFormat(const CAS::Text& format)
{
    const std::string name = format.utf8();
    return name == "XML" ? submitAsXML
        : name == "XDP"  ? submitAsXDP
        : name == "PDF"  ? submitAsPDF
                         : SubmitFlag{};
}

// Empty when it can't be had.
std::string ownAddressOf(PDDoc document)
{
    // A document inside a portfolio is judged by the address of the portfolio's file.
    if (document && CoreTool.isDocInPortfolio(document))
        document = CoreTool.getPortfolioDoc(document);
    std::string address;
    // If the host fails here, the address stays empty and checkAddress refuses the submission
    // instead of guessing an origin.
    if (const HostFile file = document ? PDModel.getDocFile(document) : nullptr)
        tryHost([&] {
            CAS::Path path;
            path.fromFile(file);
            address = path.getNameAsText(CAS::PathName::deviceIndependentText).utf8();
        });
    return address;
}

// Null when the document may send there; the address is then absolute.
const Failure* checkAddress(PDDoc document, std::string& address)
{
    // The bytes are read as unsigned because a plain char may be signed: the first byte of "é" is
    // 0xC3, which could otherwise count as negative and pass.
    if (std::ranges::any_of(address, [](unsigned char c) { return c > 127; }))
        return &secureURLError;
    ParsedURL parsed;
    if (address.empty() || ParseURL(address.c_str(), parsed) != urlOk)
        return &urlParsingError;
    // A relative address passes here even if it names a host, as "//other.example/x" does; the
    // origin check below is what stops that one.
    if (parsed.kind != ParsedURL::http && parsed.kind != ParsedURL::https
        && parsed.kind != ParsedURL::relative)
        return &urlSchemeError;
    const std::string own = ownAddressOf(document);
    if (own.empty() || !IsSameOrigin(own.c_str(), address.c_str()))
        return &sameOriginError;
    // The address changes only on success, so on failure the caller can't take a half-checked one
    // for resolved.
    address = ResolveURL(own.c_str(), address.c_str());
    return nullptr;
}

CommandStatus SubmitSetParams(HostCommand command, HostCab parameters)
{
    const CAS::Cab given = CAS::Cab::borrow(parameters).getCab("ParamArray");
    const CAS::Text givenAddress = given.getText("0");
    // Exactly two entries are wanted, address and format; a key "2" means that there are more.
    if (!given.hasKey("0") || !given.hasKey("1") || given.hasKey("2"))
        return SetSubmitErrorStatus(command, paramCountError, givenAddress);
    std::string address = givenAddress.utf8();
    if (const Failure* failure = checkAddress(PeluView.getCommandDoc(command), address))
        return SetSubmitErrorStatus(command, *failure, givenAddress);
    const CAS::Text format = given.getText("1");
    if (!flagOfFormat(format))
        return SetSubmitErrorStatus(command, formatError, givenAddress);

    // Stored only after the last check, so a refused call leaves the parameters accepted earlier
    // in force.
    CAS::Cab accepted = CAS::Cab::create();
    accepted.putText("URL", CAS::Text::fromBytes(address.c_str()));
    accepted.putText("Format", format);
    PeluView.putCommandCab(command, commandParamsKey, accepted.release());
    return CommandStatus::ready;
}

void SubmitGetProps(HostCommand command, HostCab cabinet)
{
    CAS::Cab wanted = CAS::Cab::borrow(cabinet);
    if (const char* key = "IsEWHCommand"; wanted.hasKey(key))
        wanted.putBool(key, true);
    // Before the first outcome there is no array, and the caller's placeholder stays.
    const CAS::Cab status = cabinetOf(command, statusKey).getCab("StatusMsg");
    if (const char* key = "ResultArray"; wanted.hasKey(key) && status.handle())
        wanted.putCab(key, status);
}

// Null when the request is on its way.
const Failure* startSubmission(HostCommand command)
{
    SubmitRequest request{.viewDoc = PeluView.getCommandViewDoc(command),
        .pdDoc = PeluView.getCommandDoc(command),
        .flags = flagOfFormat(cabinetOf(command, commandParamsKey).getText("Format")),
        .url = addressOf(command)};
    // Flags are 0 when no parameters have been accepted, so work without a successful setParams
    // ends here.
    if (!request.pdDoc || !request.flags)
        return &processingError;
    if (!request.viewDoc)
        request.viewDoc = PeluView.findViewDoc(request.pdDoc);
    if (request.flags == submitAsXDP)
        request.packets = std::vector<std::string>{"datasets", "xfdf"};
    // Asked at each start, since setParams has checked only the form and origin of the address.
    if (!MaySubmitTo(request.pdDoc, request.url))
        return &accessDeniedError;

    auto* client = new AFEWHRequestClient;
    // Stored before the submission starts, so the client has an owner on every way out. The plain
    // pointer is used further down and relies on the entry staying in place until then.
    storeClient(command, client);
    request.requestClient = client;
    bool isValid = true;
    const std::int32_t error = tryHost([&] {
        // When the scripts refuse, nothing is sent, and this shows in isValid rather than in the
        // error.
        if ((isValid = RunXFAPreSubmit(request.pdDoc, true)))
            SubmitFormData(request);
    });
    // Runs after success, refusal and error alike, so the scripts' after-part follows each run of
    // their first part.
    RunXFAPostSubmit(request.pdDoc, true);
    if (!isValid || error == FormDataErrorCode(FormDataError::requiredField))
        return &validationError;
    // An error comes first. Without one, a client that has no request means that none was made,
    // for instance when the browser's table is absent.
    return error ? &processingError : client->hasRequest() ? nullptr : &requestError;
}

// Called repeatedly: any status but "working" starts a new submission, and "working" looks after
// the one under way.
CommandStatus SubmitWork(HostCommand command)
{
    if (PeluView.getCommandStatus(command) != CommandStatus::working) {
        const Failure* failure = startSubmission(command);
        return failure ? SetSubmitErrorStatus(command, *failure) : CommandStatus::working;
    }
    const auto* client = static_cast<const AFEWHRequestClient*>(
        ASExtra.getCabPointer(cabinetOf(command, statusKey).handle(), clientKey, clientType));
    if (!client)
        return SetSubmitErrorStatus(command, processingError);
    // No result yet is treated like 2, so both keep the command working. A result of 0 is success,
    // and any other value a failed request.
    constexpr std::int32_t goesOn = 2;
    if (client->result().value_or(goesOn) == goesOn)
        return CommandStatus::working;
    if (client->result() != 0)
        return SetSubmitErrorStatus(command, requestError);
    // The server's own status code is not judged here but handed on with its text and the body,
    // for the caller to weigh.
    setStatusArray(command,
        {CAS::Text::fromBytes("SubmitDone"), addressOf(command),
            CAS::Text::fromInt(client->statusCode()), client->statusText(),
            client->responseText()});
    return CommandStatus::done;
}

CommandStatus SubmitCancel(HostCommand command)
{
    // Replacing the entry gets rid of the client of a running request. Without an entry there is
    // nothing to replace, and none is made.
    if (cabinetOf(command, statusKey).hasKey(clientKey))
        storeClient(command, nullptr);
    SetSubmitErrorStatus(command, cancelledError);
    return CommandStatus::cancelled;
}

CommandStatus SubmitReset(HostCommand command)
{
    // The client's entry lies in the status cabinet, so it goes along with the last outcome.
    PeluView.putCommandCab(command, statusKey, nullptr);
    PeluView.putCommandCab(command, commandParamsKey, nullptr);
    return CommandStatus::ready;
}

}

const CommandHandler& GetSubmitCommandHandler()
{
    static const CommandHandler handler{.setParams = hostCallback<SubmitSetParams>(),
        .getParams = hostCallback<CopyCommandParams>(),
        .getProps = hostCallback<SubmitGetProps>(),
        .work = hostCallback<SubmitWork>(),
        .cancel = hostCallback<SubmitCancel>(),
        .reset = hostCallback<SubmitReset>()};
    return handler;
}
