#pragma once

#include "forms/util/strings/form_string.h"

// What a spawned template brings to its page, and where that goes.
enum SpawnFlags : std::uint32_t {
    spawnContent = 1,
    spawnAnnots = 2,
    spawnOverPage = 16, // onto the page of that index
    spawnNewPage = 32, // behind it; -1 makes the first page
};

// Makes a page of a template, or draws the template over a page. With a prefix its fields become
// new ones, whose names start with that; without one, their widgets join the fields they are of.
//
// The form XObject of the template's content is handed out for the next time, and taken from there
// when it is one of the target's. False when there is no such template or page. Raises
// errSpawnNotPermitted when the security of the template's document is against it.
bool SpawnPageFromTemplate(PDDoc templateDocument, PDDoc target, const FormString& name,
    std::int32_t pageIndex, std::uint32_t flags, const FormString& prefix = {},
    CosObj* content = nullptr);
inline constexpr std::int32_t errSpawnNotPermitted = 0x40030028;
