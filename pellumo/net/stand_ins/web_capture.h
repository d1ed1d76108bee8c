#pragma once

#include "pellumo/api/pelu_spider.h"

#include <functional>
#include <string>
#include <vector>

// Web capture, as far as it hands answers to content handlers. The program has none; tests switch
// it on.

namespace pellumo::net {

// Installs PeluSpider; before plug-ins are loaded.
void switchOnWebCapture();

struct WebCapture {
    std::string pageSource; // where every page was captured from; empty when none was

    // What the handlers have told: "id state" for a status, with the address of a new transfer, and
    // "= result" at the end.
    std::vector<std::string> reports;
    // After each status. It may stop the conversion.
    std::function<void(const std::function<void()>& cancel, const std::function<void()>& abort)>
        onStatus;
    int openConversions = 0;
};
WebCapture& webCapture();

}
