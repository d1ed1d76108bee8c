/*
 * Declares the call that fills the table of system font functions.
 */
#pragma once

namespace pellumo::fonts {

void installSysFontTable();

}
