#pragma once

#include "pellumo/testing/workbench.h"

#include <csignal>
#include <cstdio>
#include <stdexcept>

namespace pellumo {

// web_server.py or another of these scripts, which tell what they answer, with the files of this
// workbench.
class WebServer : public Workbench {
public:
    explicit WebServer(const std::string& script = "web_server.py")
        : output_(
            popen(("exec python3 pellumo/testing/" + script + " " + folder.string()).c_str(), "r"))
    {
        setenv("no_proxy", "*", true);
        if (std::fscanf(output_, "%d %d", &port_, &process_) != 2)
            throw std::runtime_error{"the web server does not start"};
    }
    ~WebServer()
    {
        kill(process_, SIGTERM);
        pclose(output_);
    }

    // Under the name "localhost" it is another origin.
    std::string url(const std::string& path, const std::string& host = "127.0.0.1") const
    {
        return "http://" + host + ":" + std::to_string(port_) + path;
    }

    int requestCount() const
    {
        int count = 0;
        while (exists(folder / ("request-" + std::to_string(count + 1))))
            ++count;
        return count;
    }
    // Method and path, the headers, an empty line and the body.
    std::string lastRequest() const { return read("request-" + std::to_string(requestCount())); }
    std::string lastBody() const { return lastRequest().substr(lastRequest().find("\n\n") + 2); }

private:
    std::FILE* output_;
    int port_ = 0;
    pid_t process_ = 0;
};

}
