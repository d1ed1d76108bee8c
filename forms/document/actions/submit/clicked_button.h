#pragma once

#include "forms/util/strings/form_string.h"

// The push button under the pointer goes with the data. Null when there is none.

FormString GetClickedButtonName(ViewDoc view);
// As a web server expects it: by its mapping name, or as "name.x=3&name.y=4".
FormString DescribeClickedButton(ViewDoc view, bool withCoordinates);
