#pragma once

// While fields are being edited, the name of the one under the pointer shows as a tooltip when its
// widget has no room for it.
namespace FieldNameTip {

void create();
void destroy();

}
