/*
 * Runs lighttpd as a child process that serves the "files" folder over HTTP and WebDAV on the
 * loopback address. The constructor picks a port once and each start() writes it into the
 * configuration again, so results of url() stay valid when log() restarts the server. process_ is
 * the child's id, or 0 once stop() has ended it.
 */
#pragma once

#include "pellumo/testing/workbench.h"

#include <arpa/inet.h>
#include <csignal>
#include <fcntl.h>
#include <netinet/in.h>
#include <stdexcept>
#include <string>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

namespace pellumo {

// lighttpd with the folder "files" of this workbench, which anybody may change.
class FolderServer : public Workbench {
public:
    FolderServer()
    {
        std::filesystem::create_directory(folder / "files");
        port_ = findFreePort();
        start();
        setenv("no_proxy", "*", true);
    }
    ~FolderServer() { stop(); }

    std::string url(const std::string& path) const
    {
        return "http://127.0.0.1:" + std::to_string(port_) + path;
    }

    // Method, path and status of each request so far, a line each. The server writes them when it
    // ends.
    std::string log()
    {
        // stop() returns after the server has exited, so its log is written by the time it is
        // read. Each call of log() or count() thus costs a restart.
        stop();
        start();
        return read("log");
    }
    int count(const std::string& method)
    {
        int count = 0;
        std::istringstream lines{log()};
        // The added space makes the whole method match: "PROP" does not count a line that starts
        // with "PROPFIND ".
        for (std::string line; std::getline(lines, line);)
            count += line.starts_with(method + " ");
        return count;
    }

    void start()
    {
        write("lighttpd.conf",
            "server.modules = (\"mod_webdav\", \"mod_accesslog\")\n"
            "server.document-root = \""
                + (folder / "files").string()
                + "\"\nserver.stat-cache-engine = \"disable\"\nserver.bind = "
                  "\"127.0.0.1\"\nserver.port = "
                + std::to_string(port_) + "\nserver.upload-dirs = (\"" + folder.string()
                + "\")\nserver.errorlog = \"" + (folder / "errors").string()
                + "\"\naccesslog.filename = \"" + (folder / "log").string()
                + "\"\naccesslog.format = \"%m %U %s\"\nwebdav.activate = \"enable\"\n");
        process_ = fork();
        if (process_ == 0) {
            // -D keeps lighttpd in the foreground, so process_ is the server itself and stop() can
            // signal it and wait for it. The second path helps where PATH lacks /usr/sbin.
            execlp("lighttpd", "lighttpd", "-D", "-f", (folder / "lighttpd.conf").c_str(), nullptr);
            execl("/usr/sbin/lighttpd", "lighttpd", "-D", "-f", (folder / "lighttpd.conf").c_str(),
                nullptr);
            _exit(127);
        }
        // Waits up to 500 times 10 ms, about five seconds. waitpid() gives 0 while the child runs,
        // so a server that exits early ends the wait at once.
        for (int tries = 0; !answers(); ++tries) {
            if (tries == 500 || waitpid(process_, nullptr, WNOHANG) != 0)
                throw std::runtime_error{"lighttpd does not start"};
            usleep(10'000);
        }
    }
    void stop()
    {
        // kill() with 0 would signal the whole process group of the test.
        if (process_ <= 0)
            return;
        kill(process_, SIGTERM);
        waitpid(process_, nullptr, 0);
        process_ = 0;
    }

private:
    static sockaddr_in loopback(int port)
    {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_port = htons(static_cast<std::uint16_t>(port));
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        return address;
    }

    static int findFreePort()
    {
        const int socket = ::socket(AF_INET, SOCK_STREAM, 0);
        // Binding to port 0 lets the kernel choose a free one, which getsockname() then reads
        // back.
        sockaddr_in address = loopback(0);
        socklen_t length = sizeof address;
        bind(socket, reinterpret_cast<sockaddr*>(&address), length);
        getsockname(socket, reinterpret_cast<sockaddr*>(&address), &length);
        close(socket);
        return ntohs(address.sin_port);
    }

    bool answers() const
    {
        const int socket = ::socket(AF_INET, SOCK_STREAM, 0);
        const sockaddr_in address = loopback(port_);
        const bool isThere
            = connect(socket, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
        close(socket);
        return isThere;
    }

    int port_ = 0;
    pid_t process_ = 0;
};

}
