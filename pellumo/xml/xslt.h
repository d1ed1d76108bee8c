/*
 * Gives access to the process's one table of XSLT functions.
 */
#pragma once

#include "pellumo/api/xslt.h"

namespace pellumo::xml {

const XSLTProcessor& getXSLTProcessor();

}
