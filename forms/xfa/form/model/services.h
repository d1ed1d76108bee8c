#pragma once

#include "forms/xfa/dom/events/dispatcher.h"
#include "forms/xfa/dom/storage/packet.h"
#include "forms/xfa/dom/tree/lists.h"

// What a form asks of the viewer. It keeps copies of the services that it is given.

// Decides which tests run, and tells the person of those that fail.
class XFAValidateService {
public:
    virtual ~XFAValidateService() = default;
    // One that has the same switches, and has seen no failure.
    virtual std::unique_ptr<XFAValidateService> createRun() const = 0;

    bool scriptTestEnabled = true;
    bool nullTestEnabled = true;
    bool formatTestEnabled = true;
    bool barcodeTestEnabled = true;
    virtual bool isScriptTestEnabled() { return scriptTestEnabled; }
    virtual bool isNullTestEnabled() { return nullTestEnabled; }
    virtual bool isFormatTestEnabled() { return formatTestEnabled; }
    virtual bool isBarcodeTestEnabled() { return barcodeTestEnabled; }

    // The message may be empty. False spares the node its other tests. `disablesAll` is set when
    // the person wants to hear no more of the node.
    virtual bool scriptTestFailed(XFANodeImpl& node, const xqString& script,
        const xqString& contentType, const xqString& message, bool& disablesAll)
        = 0;
    virtual bool nullTestFailed(XFANodeImpl& node, const xqString& message, bool& disablesAll) = 0;
    virtual bool formatTestFailed(XFANodeImpl& node, const xqString& message, bool& disablesAll)
        = 0;
    virtual bool barcodeTestFailed(XFANodeImpl& node, const xqString& message) = 0;
    virtual bool testBarcode(XFANodeImpl& node, const xqString& type, const xqString& value) = 0;

    // The form counts nothing itself.
    std::size_t getFailureCount() const { return failureCount; }
    void resetFailureCount() { failureCount = 0; }
    // Before and after the outermost run.
    virtual void clearMessages() { }
    virtual void reportMessages() { }

protected:
    std::size_t failureCount = 0;
};

struct XFASubmitRequest {
    std::vector<xqString> packetNames;
    xqString target;
    XFASubmitFormat format;
    xqString textEncoding;
    bool embedsPDF;
    xqString certificate; // in Base64; may be empty
    // A SignDispatcher or an EncryptDispatcher for each such element, none of which has run.
    std::vector<xqRef<XFADispatcher>> securityDispatchers;
    XFATreeList result = makeRef<XFATreeListImpl>();
};

class XFASubmitService {
public:
    virtual ~XFASubmitService() = default;
    virtual std::unique_ptr<XFASubmitService> clone() const = 0;

    virtual void submit(const XFASubmitRequest& request) = 0;
    // What tells the server of the event, before a submission; null after each.
    virtual void setExecEventPacket(XFAPacketImpl* packet) = 0;
};

class XFAExecuteService {
public:
    virtual ~XFAExecuteService() = default;
    virtual std::unique_ptr<XFAExecuteService> clone() const = 0;

    virtual void execute(const xqString& connection, XFARunAt runAt, XFAExecuteType type) = 0;
};

// Brings events to the server whose scripts run there.
class XFAServerExchange {
public:
    virtual ~XFAServerExchange() = default;
    virtual std::unique_ptr<XFAServerExchange> clone() const = 0;

    virtual bool isBlocked() = 0; // nothing is sent then
    virtual xqString exchange(const xqString& request) = 0; // an XDP each way
    virtual void refresh() = 0; // the answer has taken the place of the data
};

// What the data model's provider of connection data is, for lists that a database fills.
class XFAConnectionDataProvider : public xqObjImpl {
public:
    virtual bool hasConnection(XFANodeImpl& field, const xqString& connection) = 0;
    virtual std::vector<xqString> getColumn(
        XFANodeImpl& field, const xqString& connection, const xqString& column)
        = 0;
};
