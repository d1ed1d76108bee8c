#pragma once

#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <string>

namespace os {

// Keeps everybody else from saving into a file as long as it lives, also on other machines that
// share its folder. What the file holds is to be read after it is taken. One process may take it
// several times.
//
// It is a file beside the other one, which says who has it, and goes with it. Where none can be
// made, nothing can be saved either, and it counts as taken.
class SaveLock {
public:
    // Waits for its turn. False, with errno set to EBUSY, when others keep it for a minute.
    explicit SaveLock(const std::filesystem::path& file);
    ~SaveLock();
    SaveLock(const SaveLock&) = delete;
    SaveLock& operator=(const SaveLock&) = delete;

    explicit operator bool() const { return held_ != nullptr; }

    // It is none of the files that a process may have open at once any more. For who takes many.
    void setAside();

    // Whether this process has the lock of that file.
    static bool isHeldHere(const std::filesystem::path& file);

    // Called once when somebody keeps it for more than a moment. `owner` is a person and his
    // machine, or empty.
    using Waiting
        = std::function<void(const std::filesystem::path& file, const std::string& owner)>;
    static Waiting& whenWaiting();

private:
    class Held;
    static std::map<std::filesystem::path, std::weak_ptr<Held>>& ofProcess();
    std::shared_ptr<Held> held_;
};

}
