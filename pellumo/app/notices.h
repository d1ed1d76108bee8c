#pragma once

namespace pellumo {

// Where nobody will look at the modal dialog, what it says goes to standard error, as alerts do. It
// does nothing for one that asks for anything.
void tellNotice();

}
