#pragma once

// What is remembered of a document that is a data set, an archive or a response, while it is open.
struct TrackedDataSet { };
