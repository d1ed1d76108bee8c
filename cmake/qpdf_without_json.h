#pragma once

// clang 14 can't compile this header of qpdf as C++20, and nothing here uses it.
#define JSON_HH
class JSON;
