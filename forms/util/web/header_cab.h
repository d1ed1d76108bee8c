#pragma once

#include "forms/host/values/cab.h"

#include <string>

// Header lines such as "Subject:Form", kept by their keys.
class HeaderCab {
public:
    // The first of the separators is written between the lines; each of them ends one.
    explicit HeaderCab(std::string separators)
        : separators_(std::move(separators))
    {
    }

    CAS::Cab& entries() { return entries_; }

    // Replaces the entries. Lines without a colon or a value are left out.
    void parse(const std::string& utf8);
    // In UTF-8. Separators inside a key or a value would start another line and are left out.
    std::string serialize() const;

private:
    std::string separators_;
    CAS::Cab entries_ = CAS::Cab::create();
};
