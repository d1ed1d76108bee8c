#pragma once

// Has the forms of documents asked before the viewer prints them, and told afterwards.
void ListenToPrinting();
