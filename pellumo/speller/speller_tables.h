#pragma once

namespace pellumo::speller {

void installTables();

}
