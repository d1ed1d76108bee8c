/*
 * Gives a test a temporary folder of its own, moves files in and out, runs shell commands there,
 * and removes the folder with all its contents at the end.
 */
#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

namespace pellumo {

// A folder in which other programs run.
class Workbench {
public:
    Workbench()
    {
        std::string name = std::filesystem::temp_directory_path() / "pellumo-security-XXXXXX";
        folder = mkdtemp(name.data());
    }
    ~Workbench() { std::filesystem::remove_all(folder); }

    void write(const std::string& name, std::string_view bytes) const
    {
        std::ofstream(folder / name, std::ios::binary) << bytes;
    }
    std::string read(const std::string& name) const
    {
        return (std::ostringstream() << std::ifstream(folder / name, std::ios::binary).rdbuf())
            .str();
    }

    struct Outcome {
        bool succeeded;
        std::string output;
        std::string errors;
    };
    Outcome run(const std::string& command) const
    {
        // The braces group the command, so for "a; b" the output of both goes to the files. These
        // lie in the folder, and the next run overwrites them.
        const int status = std::system(
            ("cd " + folder.string() + " && { " + command + "; } >output 2>errors").c_str());
        return {status == 0, read("output"), read("errors")};
    }

    std::filesystem::path folder;
};

}
