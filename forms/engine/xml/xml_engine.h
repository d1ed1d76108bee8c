#pragma once

// Lets go of what the XML parser holds. May be called twice.
void TerminateXMLEngine();
