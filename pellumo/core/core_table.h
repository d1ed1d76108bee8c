#pragma once

namespace pellumo {

void installCoreTable();

}
