#pragma once

// Prepares the engine's shared tables of names; cheap after the first call.
void InitFormsEngine();
