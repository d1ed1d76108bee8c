#pragma once

#include <string>
#include <vector>

// People to whom a form goes.

struct Invitee {
    std::string name; // may be empty
    std::string address;
};

// Entries are separated by semicolons, tabs or line feeds: "Jane Doe <jane@example.org>", or the
// address alone. Those without an address are left out.
std::vector<Invitee> ParseInvitees(const std::string& list);
