#pragma once

#include "pellumo/api/types.h"

#include <cstdint>

namespace pellumo::model {

// There is one kind of change here, so each routine hears of it once, whatever it has asked for.
void registerDocPermissionProc(
    std::int32_t kind, void (*routine)(PDDoc document, void* clientData), void* clientData);
void tellThatPermissionsChanged(PDDoc document);

}
