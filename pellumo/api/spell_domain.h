#pragma once

#include "pellumo/api/types.h"

#include <cstddef>

// Texts that a plug-in offers to the speller, one at a time. The record is the plug-in's.
struct SpellDomainRecord {
    using Proc = std::uint16_t (*)(SpellDomainRecord* domain); // 0 for no
    enum Scope : std::uint16_t { selection = 0, everyPage = 1 };

    std::uint16_t format;
    Scope scope;
    char name[48]; // terminated
    std::uint32_t reserved;
    Proc start; // whether there is anything to check
    Proc getText; // puts the next one into `currentText`
    Proc replace; // the current text with `replacementText`; it is the last call for that text

    // The speller sets these.
    ViewDoc document;
    std::int32_t page;
    std::int32_t requestCounter; // 0 at the first request for a page
    std::byte unused[16];

    void* clientData;
    HostText currentText; // the plug-in's, until its next callback
    HostText replacementText; // the speller's: the whole text, corrected
    Proc replaceRange; // for texts that have formatting to keep; others ignore it
    HostText rangeText; // the speller's
    std::int32_t rangeStart; // in UTF-16 units; 0 to 0 means everything
    std::int32_t rangeEnd;
    HostText title; // the name, uncut
};
static_assert(sizeof(SpellDomainRecord) == 168);
static_assert(offsetof(SpellDomainRecord, name) == 4);
static_assert(offsetof(SpellDomainRecord, start) == 56);
static_assert(offsetof(SpellDomainRecord, document) == 80);
static_assert(offsetof(SpellDomainRecord, requestCounter) == 92);
static_assert(offsetof(SpellDomainRecord, clientData) == 112);
static_assert(offsetof(SpellDomainRecord, replaceRange) == 136);
static_assert(offsetof(SpellDomainRecord, rangeStart) == 152);
static_assert(offsetof(SpellDomainRecord, title) == 160);
