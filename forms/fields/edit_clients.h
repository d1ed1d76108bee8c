#pragma once

// Makes the fields of every kind editable in place.
void InitFieldEditClients();
