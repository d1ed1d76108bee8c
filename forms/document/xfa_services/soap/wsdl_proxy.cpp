/*
 * Runs one SOAP request for a form's WSDL connection and brings the answer back into the form.
 * execute drives a local Call: the connection data is exported, preExecute scripts may change it,
 * send turns it into a request and posts it, storeResponse puts the answer where the request's
 * data stood, and after the postExecute scripts importData hands it to the form. These steps pass
 * the data on through the group under connectionData that bears the connection's name, so their
 * order is fixed. Call's destructor takes that group away again, also when execute is left by an
 * exception.
 */
#include "forms/document/xfa_services/soap/wsdl_proxy.h"

#include "forms/document/net/host_protocol.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_services/soap/soap_model.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/io/authentication_handler.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/base/io/protocol.h"
#include "forms/engine/base/xml_text.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/xfa/config/connections/connection_set.h"
#include "forms/xfa/config/connections/effective_policy.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/data/nodes/data_node.h"
#include "forms/xfa/dom/events/event_pseudo_model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/merge/connection_data.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/model/template_model.h"
#include "pellumo/api/dig_sig_priv.h"

namespace {

using Handler = xqAuthenticationHandlerBase;

// Both values are escaped because they stand between tags: a less-than sign or an ampersand in a
// password would otherwise break the header. The stream must be empty, since a whole document with
// its XML declaration is written.
void writeSecurityHeader(xqStreamFile& header, const xqString& userName, const xqString& password)
{
    const std::string oasis = "http://docs.oasis-open.org/wss/2004/01/oasis-200401-wss-";
    const auto escaped = [](const xqString& text) {
        return std::string(EscapeXMLText(text, XMLTextContext::content).view());
    };
    header.writeText(std::string("<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n")
            + "<soap:Header xmlns:soap=\"" + soapEnvelopeNamespace + "\" xmlns:wsse=\"" + oasis
            + "wssecurity-secext-1.0.xsd\" ><wsse:Security><wsse:UsernameToken xmlns:wsu=\""
            + wsSecurityUtilityNamespace + "\"><wsse:Username>" + escaped(userName)
            + "</wsse:Username><wsse:Password Type=\"" + oasis
            + "username-token-profile-1.0#PasswordText\">" + escaped(password)
            + "</wsse:Password></wsse:UsernameToken></wsse:Security></soap:Header>",
        true);
}

// What the first importing reference into the Body calls the element there; null without any.
xqString findBodyRootName(XFANodeImpl& parent, const xqString& connection)
{
    // Goes through the form depth first, a container's own reference before those inside it.
    // Anything that is no container is passed over with all it holds.
    for (XFANodeImpl* child : parent.children()) {
        auto* container = castObject<XFAContainerImpl>(child);
        if (!container)
            continue;
        XFANodeImpl* connect = container->getConnect(connection, XFAUsage::importOnly);
        // The name runs from behind the five characters of "Body." to the next dot or bracket. Of
        // "Body.order[0].item" the rest is "order[0].item", the bracket stands at 5, and "order"
        // comes back. A reference to somewhere else, such as the Header, doesn't end the search.
        if (const xqString reference = connect ? connect->getText(XFATag::ref) : xqString();
            reference.view().starts_with("Body."))
            return reference.substring(5, reference.view().substr(5).find_first_of(".["));
        if (const xqString name = findBodyRootName(*container, connection); !name.isNull())
            return name;
    }
    return {};
}

// One call. Scripts that run meanwhile may make others, of the same connection too, and may change
// the connection: where the request goes is settled at the start.
class Call {
public:
    // Members are set in the order of their declaration, and some need earlier ones:
    // getElementText reads connection_, and connectionData() builds on form_ and name_. Keep that
    // order when adding or moving one.
    Call(XFAFormModelImpl& form, XFANodeImpl& connection, bool isInner)
        : form_(&form)
        , data_(form.getDataModel())
        , connection_(&connection)
        , name_(connection.getName())
        , action_(getElementText(XFATag::soapAction))
        , address_(getElementText(XFATag::soapAddress))
        , isInner_(isInner)
        , outerGroup_(isInner ? connectionData().findGroup() : nullptr)
    {
        // Out of the way, so that what this call exports, stores and removes under the same name
        // leaves the outer call's data alone.
        if (outerGroup_)
            outerGroup_->remove();
    }

    // The outermost call takes all of connectionData with it. An inner one removes its own group
    // first and then puts back the outer call's, which that call still works with; the other way
    // round, removeGroup would take out both.
    ~Call()
    {
        const XFANode all = findAllGroups();
        if (!all)
            return;
        if (!isInner_) {
            all->remove();
            return;
        }
        removeGroup();
        if (outerGroup_)
            all->appendChild(*outerGroup_, XFAValidate::no);
    }

    // Leaves the data in the connection's group. buildRequest reads it from there after the
    // preExecute scripts, so their changes are sent too.
    void exportData()
    {
        connectionData().buildConnectionData(connection_->getText(XFATag::dataDescription));
    }

    // With a token where the policy asks for one and there is a handler. A form with a header of
    // its own gets none, and no password is asked for: never tried, it would be kept as a good one.
    xqSOAPModel buildRequest(Handler* handler) const
    {
        xqMemoryStreamFile header, body;
        writeConnectionMessage(header, body);
        if (handler && header.getSize() == 0 && authenticate(*handler))
            writeSecurityHeader(header, handler->call.userName, handler->call.password);
        // Writing leaves a stream at its end, so both go back to their start before they are read.
        // An empty header is left out of the message, while the body is passed on in any case.
        header.seek(0);
        body.seek(0);
        return xqSOAPModel::build(header.getSize() ? &header : nullptr, &body);
    }

    // The request is left with the caller, also when this raises.
    std::optional<xqSOAPModel> send(std::optional<xqSOAPModel>& request, xqExFull& refusal) const
    {
        xqProtocol* protocol = LookupProtocol({});
        Handler* handler = protocol ? protocol->getAuthenticationHandler() : nullptr;
        const auto forget = [handler] {
            if (handler)
                handler->reset();
        };
        // The handler outlasts the call. What an earlier call left in it is dropped first, and
        // this call's user name and password when send is left, by an exception too.
        forget();
        const AtEnd end(forget);
        request = buildRequest(handler);
        xqString otherAnswer;
        const std::optional<xqSOAPModel> response = request->post(address_, action_, &otherAnswer);
        // A fault gives the refusal its code and text, an answer that isn't SOAP gives a general
        // message, and an empty or blank one leaves refusal as it was.
        if (response && response->getFault())
            refusal = describe(response->getFault());
        else if (!response && !otherAnswer.trimBlank().isEmpty())
            refusal = MakeXFAError(EngineError::hostText,
                {"The web service at " + std::string(address_.view())
                    + " gave no answer that the form can read."});
        if (response && handler && handler->getTokenKind() != Handler::TokenKind::none)
            reportOutcome(*handler, response->getFault());
        return response;
    }

    // The renaming comes first, as it changes the element that is then written out as text and
    // loaded into the group. A fault keeps its element names and is stored as well, where
    // postExecute scripts can look at it. The Body group is made in any case, the Header group
    // just when there is a header to write.
    void storeResponse(const xqSOAPModel& response)
    {
        if (!response.getFault())
            renameResponseRoot(*response.getBody().element);
        removeGroup();
        XFANode all = findAllGroups();
        if (!all)
            all = createGroup(*data_, "connectionData"_xa);
        const XFANode group = createGroup(*all, InternAtom(name_));
        const XFANode body = createGroup(*group, "Body"_xa);
        if (xqMemoryStreamFile text;
            response.getHeader() && response.getHeader().writeContent(text))
            load(*createGroup(*group, "Header"_xa), text);
        if (xqMemoryStreamFile text; response.getBody().writeContent(text))
            load(*body, text);
    }

    // Either the values go into the form as it stands, or, with remerges, the form is merged for
    // this connection. The nodes from storeResponse get their document order before that merge.
    void importData(bool remerges)
    {
        if (!remerges)
            return connectionData().importConnectionData();
        if (XFADataNodeImpl* all = XFADataNodeImpl::of(findAllGroups()))
            all->assignDocumentOrder(1);
        form_->doMerge({.createsData = true, .connection = name_});
    }

private:
    XFAConnectionData connectionData() const { return {*form_, name_}; }
    XFANodeImpl* findAllGroups() const
    {
        return data_ ? data_->getChildByName("connectionData"_xa) : nullptr;
    }
    xqString getElementText(XFATag tag) const { return PeekXFAText(connection_, {tag}); }

    XFANode createGroup(XFANodeImpl& parent, xqAtom name) const
    {
        return data_->createNode(XFATag::dataGroup, &parent, name, ""_xa, false);
    }

    void removeGroup() const
    {
        // Repeats until none is found, so a second group of the same name, which a script can add,
        // goes as well.
        while (XFANodeImpl* group = connectionData().findGroup())
            group->remove();
    }

    static void load(XFANodeImpl& group, xqStreamFile& text)
    {
        text.seek(0);
        group.loadXML(text, false);
    }

    // A section that the group lacks leaves its stream empty, and without a group both stay empty.
    void writeConnectionMessage(xqStreamFile& header, xqStreamFile& body) const
    {
        const XFANode group = connectionData().findGroup();
        for (const auto& [name, stream] : {std::pair{"Header"_xa, &header}, {"Body"_xa, &body}})
            if (const XFANode section = group ? group->getChildByName(name) : nullptr)
                section->saveXML(*stream);
    }

    // True when the handler has a user name and a password for this call.
    bool authenticate(Handler& handler) const
    {
        // A false from here doesn't stop the call: buildRequest then makes the request without a
        // token. An address that the policy rules out raises instead.
        const xqRef policy(castObject<XFAEffectivePolicyImpl>(
            connection_->peekElement(XFATag::effectiveInputPolicy)));
        if (!policy)
            return false;
        Handler::Call& call = handler.call;
        // The first kind that applies wins: with both digest and basic set, digest is taken. This
        // and the names below are filled in before the tokens are looked at, so the handler has
        // them for calls without a token too.
        const auto transport = policy->getTransportSecurity();
        call.transportKind = transport.clientCertificate ? Handler::TransportKind::clientCertificate
            : transport.digest                           ? Handler::TransportKind::digest
            : transport.basic                            ? Handler::TransportKind::basic
                                                         : Handler::TransportKind::none;
        call.connectionName = name_;
        call.endpoint = address_;
        call.operation = getElementText(XFATag::operation);

        // A policy with an X.509 token gets no user name token from here, even if it lists one as
        // well. Where the policy demands https, or lists the hashed token without the plain one,
        // the address must begin with https, in capitals or not. So hashed alone with a plain http
        // address raises untrustedAddress before a password is asked for.
        const auto tokens = policy->getSupportingTokens();
        if (tokens.x509Token || (!tokens.plainUsernameToken && !tokens.hashedUsernameToken))
            return false;
        // It goes as text, whatever the token.
        if ((transport.https || !tokens.plainUsernameToken)
            && address_.substring(0, 8).compareNoCase("https://") != 0)
            ThrowXFAError(XFAError::untrustedAddress, {address_});
        LookupProtocol({})->checkAccess(address_, 0, true);
        // If the policy lists both kinds, the handler is told hashed.
        call.tokenKind
            = tokens.hashedUsernameToken ? Handler::TokenKind::hashed : Handler::TokenKind::plain;
        xqString userName, password;
        if (!handler.getCredentials(address_, name_, call.operation, userName, password))
            return false;
        call.userName = userName;
        call.password = password;
        return true;
    }

    xqExFull describe(const xqSOAPFault& fault) const
    {
        return MakeXFAError(
            XFAError::webServiceFault, {address_, fault.getFaultCode(), fault.getFaultString()});
    }

    void reportOutcome(Handler& handler, const xqSOAPFault& fault) const
    {
        // Status and fault texts go in before reportFault and complete, which may draw on them.
        Handler::Call& call = handler.call;
        call.status = fault ? Handler::Status::fault : Handler::Status::succeeded;
        if (fault) {
            call.faultString = fault.getFaultString();
            call.faultCode = fault.getFaultCode();
            handler.reportFault(describe(fault));
        }
        handler.complete();
    }

    // Services name that element as they like, above all those of the RPC style.
    void renameResponseRoot(xqElementImpl& body) const
    {
        // The form looks for the element under the name that its own references use. If they begin
        // with "Body.order" and the service answers with getOrderResponse, that element becomes
        // order and the references match. Just the first child element is renamed, and it keeps
        // its name if the form has no such reference or if the name isn't valid or has a colon.
        const xqString name = findBodyRootName(*form_, name_);
        const std::vector<xqElement> content = GetChildElements(&body);
        if (!content.empty() && !name.isEmpty() && IsValidXMLName(InternAtom(name), false)
            && !name.containsChar(':'))
            content[0]->setNodeName(InternAtom(name));
    }

    const XFAFormModel form_;
    const XFADataModel data_;
    const XFANode connection_;
    const xqString name_, action_, address_;
    const bool isInner_;
    const XFANode outerGroup_; // of a call of the same connection, set aside meanwhile
};

}

std::unique_ptr<XFAConnectionSetProxy> XFAWSDLConnectionSetProxy::clone() const
{
    // The copy starts with no call running, as isCalling_ isn't handed on.
    return std::make_unique<XFAWSDLConnectionSetProxy>(context_);
}

bool XFAWSDLConnectionSetProxy::execute(XFANodeImpl& connection, bool remerges)
{
    // Keeps the context alive through the scripts below, which may close the document.
    const xqRef held(&context_);
    const PDDoc document = context_.getDocument();
    const piProtocol::ActingFor acting(GetHostProtocol(), document);
    if (document && DigSigPrivHFT && DigSigPrivHFT.blocksDocumentActivity(document))
        return false;
    const XFAAppModel appModel = getOwner() ? getOwner()->getAppModel() : nullptr;
    XFATemplateModelImpl* design = GetXFATemplateModel(appModel.get());
    const xqRef event(design
            ? dynamic_cast<XFAEventPseudoModelImpl*>(appModel->getPseudoModel("$event"_xa))
            : nullptr);
    if (!event)
        return false;
    const bool isLegacy = design->isCompatibilityFlagSet(XFACompatibilityFlag::v27EventModel);

    // The Call must be made before the exchange: it needs the old isCalling_, which is false for
    // the first call and true for one that a script starts within it.
    Call call(*GetXFAFormModel(appModel.get(), true), connection, isCalling_);
    const AtEnd end([this, before = std::exchange(isCalling_, true)] { isCalling_ = before; });
    call.exportData();
    context_.events().fireEvent(XFAActivity::preExecute, &connection, event->getEventInfo());
    if (document && !context_.getDocument())
        // A script has closed it, and its leave is gone with it.
        ThrowEngineError(EngineError::internal);

    std::optional<xqSOAPModel> request, response;
    xqExFull refused;
    const AtEnd leaveRefusal([&] { refusal = refused; }); // also behind calls that scripts make
    const auto firePostExecute = [&](const std::optional<xqSOAPModel>& message) {
        XFAEventInfo info = event->getEventInfo();
        if (message && message->getFault()) {
            info.soapFaultCode = message->getFault().getFaultCode();
            info.soapFaultString = message->getFault().getFaultString();
        }
        context_.events().fireEvent(XFAActivity::postExecute, &connection, info);
    };
    // Under the older event model, a failure fires no postExecute and just resets its cancelling.
    // Otherwise the event comes with the request, which is still empty if execute was cancelled or
    // building the request raised.
    const auto noticeFailure = [&] {
        if (isLegacy)
            event->setCancelAction(false, "postExecute"_xa);
        else
            firePostExecute(request);
    };
    // A cancelled execute sends nothing, leaves response empty and ends below like a call without
    // an answer.
    try {
        if (!event->checkActionCancelled("execute"_xa))
            response = call.send(request, refused);
        if (response)
            call.storeResponse(*response);
    } catch (const xqExFull&) {
        noticeFailure();
        throw;
    }
    if (!response) {
        noticeFailure();
        return false;
    }
    // The answer stands in connectionData by now, so postExecute scripts can read or change it
    // before importData hands it on. After a fault nothing is imported.
    firePostExecute(response);
    if (response->getFault())
        return false;
    call.importData(remerges);
    return true;
}
