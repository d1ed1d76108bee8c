#pragma once

#include "pellumo/api/xfa.h"

// Tells of each operation that a port of the WSDL file offers by SOAP over HTTP; false from the
// callback ends those of that port. Gives its last answer: false without any, and for a file that
// can't be read. The stream is closed.
bool XFAEnumWSDLOperations(ByteStream stream,
    bool (*callback)(const WSDLOperationInfo* operation, void* clientData), void* clientData);
