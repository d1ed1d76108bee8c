#pragma once

// The host's framework of shared interfaces, through which the engine reaches fonts, XML and
// graphics.

using FrameworkLookup = void* (*)(const char* name);

// False when the host has no framework; the engine then goes without it.
bool NEFInitialize(FrameworkLookup lookup);
void NEFTerminate();

// Users of the engine's link to the framework are counted; the first one starts it.
void EngineFrameworkAcquire(FrameworkLookup lookup);
void EngineFrameworkRelease(bool force);
