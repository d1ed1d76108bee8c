#pragma once

#include <map>
#include <optional>
#include <string>

namespace os {

inline constexpr char stringFlavour[] = "public.utf8-plain-text";
inline constexpr char rtfFlavour[] = "public.rtf";

// What was copied last, in each of the flavours in which it is offered.
class Pasteboard {
public:
    void clear() { flavours_.clear(); }
    void put(const std::string& flavour, std::string bytes);
    bool offers(const std::string& flavour) const { return flavours_.contains(flavour); }
    std::optional<std::string> get(const std::string& flavour) const;

private:
    std::map<std::string, std::string> flavours_;
};

// It lives as long as the process, and no other process sees it.
Pasteboard& generalPasteboard();

}
