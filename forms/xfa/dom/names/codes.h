#pragma once

#include <cstdint>

// Ten times the number of a version of XFA: 36 is 3.6, and 0 is none.
using XFAVersion = std::uint32_t;
inline constexpr XFAVersion newestXFAVersion = 36;

// For which kinds of processors a thing exists, a bit for each.
using XFAAvailability = std::uint32_t;

// Since when and for whom an element, an attribute, a keyword or a script member exists.
struct XFASince {
    XFAVersion version = 10;
    XFAAvailability availability = 63;
    XFAVersion deprecated = 0; // never
};

enum class XFAVersionVerdict { allowed, refused, fatal };

// Whether a question is asked for a real use, which is logged when refused and may raise the
// model's version, or only to know.
enum class XFAReport : bool { no, yes };

// What a tag is to a node.
enum class XFAPropertyType : std::uint32_t {
    attribute = 1,
    element = 2, // a property that occurs a limited number of times
    oneOf = 3,
    child = 4, // as many as one likes
    invalid = 5,
};

// The events of xqPeerImpl::notifyPeers. A property passes its own on to its parent as `child...`,
// and a prototype to its users as `proto...`.
namespace XFANotification {
enum : std::uint32_t {
    attributeChanged = 1, // with its name and its value
    valueChanged = 2,
    parentChanged = 3, // with the class name of the parent that came or went, and that parent
    childAdded = 4, // with the child's class name and the child
    childRemoved = 5,
    childAttributeChanged = 6,
    childValueChanged = 7,
    descendantAdded = 8,
    descendantRemoved = 9,
    accessDenied = 10,
    accessGranted = 11,
    protoAttributeChanged = 12,
    protoValueChanged = 13,
    protoChildAdded = 14,
    protoChildRemoved = 15,
    protoChildAttributeChanged = 16,
    protoChildValueChanged = 17,
    protoDescendantAdded = 18,
    protoDescendantRemoved = 19,
};
}

// Why a script runs.
enum class XFAActivityCode : std::uint32_t {
    none,
    calculate,
    calcProperty,
    validate,
    initialize,
    preSave,
    postSave,
    prePrint,
    postPrint,
    ready,
    docReady,
    docClose,
    preSubmit,
    preExecute,
    postExecute,
    preOpen,
    indexChange,
    predicate,
    preSign,
    postSign,
    postSubmit,
    postOpen,
    validationState,
    enter = 24,
    exit,
    mouseEnter,
    mouseExit,
    change,
    click,
    full,
    mouseUp,
    mouseDown,
};

// The severity of what a model's error list gets although the work goes on.
inline constexpr std::uint32_t xfaWarning = 3;

// Trees of nodes and chains of prototypes are walked by recursion: deeper ones are refused.
inline constexpr std::size_t maxXFADepth = 500;
