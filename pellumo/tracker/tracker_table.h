#pragma once

namespace pellumo::tracker {

void installTrackerTable(); // SOAP

}
