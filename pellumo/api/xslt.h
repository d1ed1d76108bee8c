#pragma once

#include "pellumo/api/types.h"

#include <cstddef>
#include <cstdint>

// The XSLT processor of the host's framework. CoreTool.getFrameworkProc finds it under this name.
inline constexpr char xsltInterfaceName[] = "ZIVONewTransformerInterface";

PELU_HANDLE(XSLTStylesheet);

struct XSLTError {
    enum Domain : std::int32_t { parser, system, transformation };

    Domain domain = transformation;
    std::int32_t code = 0;
    const char* message = "";
    const char* systemId = "";
    std::int32_t line = 0;
    std::int32_t column = 0;
};

// Takes bytes, UTF-8 where they come from a transformation; may be called many times.
struct XSLTSink {
    void* data;
    void (*write)(void* data, const char* bytes, std::size_t size);
};

// Whoever has something compiled or transformed. Its routines throw nothing.
struct XSLTClient {
    void* data;
    // Writes the document that a reference leads to; false refuses it.
    bool (*readDocument)(void* data, const char* systemId, const XSLTSink* sink);
    void (*reportError)(void* data, const XSLTError* error);
};

struct XSLTText {
    const char* bytes;
    std::size_t size;
    const char* baseURL; // what its relative references belong to, without escapes
};

struct XSLTProcessor {
    // Null when the stylesheet is wrong.
    XSLTStylesheet (*compile)(const XSLTText* stylesheet, const XSLTClient* client);
    void (*release)(XSLTStylesheet stylesheet);
    bool (*transform)(XSLTStylesheet stylesheet, const XSLTText* input, const XSLTSink* output,
        const XSLTClient* client);
};
