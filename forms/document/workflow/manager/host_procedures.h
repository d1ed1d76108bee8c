#pragma once

// Hands the host what its own commands around data sets do here.
void OfferWorkflowProcedures();
