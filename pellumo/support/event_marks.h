#pragma once

#include <chrono>
#include <string>
#include <vector>

namespace pellumo {

// What happened when, since the first mark.
struct EventMark {
    std::string name;
    std::chrono::microseconds time;
};

void markEvent(const char* name);
const std::vector<EventMark>& eventMarks();

}
