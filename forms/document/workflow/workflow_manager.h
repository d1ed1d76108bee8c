#pragma once

// The open documents and the store of workflows begin together, when one of them is first asked
// for. Both end here.
void DestroyFormWorkFlowMgr();
