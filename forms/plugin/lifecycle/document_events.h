#pragma once

// From now on forms follow their documents: opened, saved, closed.
void RegisterFieldMappingHandlers();
