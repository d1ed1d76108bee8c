#pragma once

namespace os {

// The user presses the keys that cancel what is going on.
void requestUserCancel();

// Whether he did since the last time somebody asked.
bool checkUserCancel();

}
