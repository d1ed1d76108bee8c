/*
 * Declares the call that sets up the Cos table.
 */
#pragma once

namespace pellumo {

void installCosTable();

}
