#pragma once

namespace pellumo::tracker {

void installTrackerTables(); // SOAP and FeatHFT

}
