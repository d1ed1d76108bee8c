#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <memory>
#include <string>
#include <string_view>

namespace os {

// The code of a program or a plug-in with what it ships beside it. Bundles live as long as the
// process.
//
// The resources are found from the place of the code, wherever the program was started: the nearest
// folder named "resources" beside the code or further up. From a build folder that is the
// repository's; an installed program has its own.
struct Bundle {
    std::string identifier;
    std::filesystem::path executable;
    std::filesystem::path resources; // empty when there are none
    std::map<std::string, double, std::less<>> numbers; // what it says of itself
};

// The running program. It may add to its numbers.
Bundle& mainBundle();

// The module that holds this address, of a function say.
const Bundle& bundleOf(const void* address);

// The content of a file in the resources, named by its path there. It is read once and stays as
// long as the process; null when there is no such file.
const std::string* findResource(const Bundle& bundle, std::string_view name);

// Loads a framework, that is a folder "Name.framework" with its code in the file "Name", for as
// long as the process lives. Null when that fails.
void* loadFramework(const std::filesystem::path& folder);
// Loads a module, which is unloaded with the last of its owners. Null when that fails.
std::shared_ptr<void> loadModule(const std::filesystem::path& file);
// Null when the framework or module has no such function.
void* findFunction(void* framework, const char* name);

// A number for the resources of a bundle, and the bundle of such a number: null for any other.
std::uint32_t openResourceMap(const Bundle& bundle);
const Bundle* bundleOfResourceMap(std::uint32_t map);

}
