/*
 * Declares what puts the distribution dialogs into the host's tables.
 */
#pragma once

#include "pellumo/api/soap.h"
#include "pellumo/core/tables.h"

namespace pellumo::ui {

void setDistributionEntries(TableBuilder<SOAPTable>& table);
void installReviewTable(); // COMMENTS

}
