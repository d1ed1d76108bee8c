#pragma once

// The menu item that makes the selected fields the first cell of a table, with copies of them,
// named by row and column, in the other cells.
void PlaceMultipleFieldsCommand(void* clientData);
bool CanPlaceMultipleFields(void* clientData);
