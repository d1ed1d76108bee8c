#pragma once

#include "pellumo/api/table.h"

// 3D annotations, and those that play media.

// What plays in an annotation. Texts are UTF-8.
struct MediaPlayer {
    // A call of a function of the content, in XML. A reply is the caller's to release, also after
    // false.
    bool (*call)(MediaPlayer* player, const char* request, const char** reply);
    void (*release)(MediaPlayer* player, const char* reply);
};

struct MediaEvent {
    static constexpr std::uint32_t activated = 10; // the kind of event
    static constexpr std::uint32_t ofAnnotation = 100;

    struct Data {
        PDAnnot annotation = nullptr;
        std::uint32_t flags = 0; // 0: the annotation is not to be used
    };
    std::uint32_t type = 0;
    const Data* data = nullptr;
};
using MediaEventCallback = void (*)(std::uint32_t kind, const MediaEvent* event, void* clientData);

#define PELU_TABLE PD3D
#include "pellumo/api/declare_table.h"
