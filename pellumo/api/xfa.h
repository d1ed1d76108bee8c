#pragma once

#include "pellumo/api/table.h"

#include <cstddef>

// What the forms plug-in offers to other plug-ins for XFA forms. Asked for at version 2. Reports
// are host memory, which the caller frees; a null buffer is an empty report.

class CPDField;

// Hears what has been done with a signature of the form. The objects may be null.
enum class XFASignatureOperation : std::int32_t { sign = 1, clear = 2, verify = 3 };
using XFASignatureHandler = void (*)(
    PDDoc document, XFASignatureOperation operation, ScriptObject signature, ScriptObject info);

// An XML document whose signatures are asked for: that with the Id, or without one all.
struct XMLSignatureRequest {
    std::uint64_t size = sizeof(XMLSignatureRequest);
    const char* xml = nullptr;
    std::uint64_t length = 0;
    HostText id = nullptr;
    std::uint8_t flags = 0; // 1: the person may be asked
};
static_assert(sizeof(XMLSignatureRequest) == 40 && offsetof(XMLSignatureRequest, flags) == 32);

// An operation of a web service that is reached by SOAP over HTTP. All of it is lent.
struct WSDLOperationInfo {
    enum Style : std::int32_t { document = 1, rpc = 2 };
    enum Use : std::int32_t { literal = 1, encoded = 2 };
    // The texts and cabinets of one that the operation lacks are empty.
    struct Message {
        Use use;
        HostText bodyNamespace;
        HostText name;
        HostCab unused;
        HostCab parts; // "0", "1" and so on: cabinets with a "NAME"
    };

    std::uint64_t size = sizeof(WSDLOperationInfo);
    const char* endpoint;
    const char* soapAction;
    Style style;
    HostText namespaceURI;
    HostText name;
    HostText parameterOrder;
    Message input, output;
};
static_assert(sizeof(WSDLOperationInfo) == 136 && offsetof(WSDLOperationInfo, input) == 56);

#define PELU_TABLE XFA
#include "pellumo/api/declare_table.h"
