#pragma once

#include "pellumo/api/types.h"

#include <string>

// Cabinets that are kept in files of the person's data folder. Whoever acquires one by its folder
// and name shares it with all others who have it. It is written when the last of them has let go,
// and at the earliest when the host is idle: short uses in a row read and write the file once.
//
// A file changes as a whole or not at all, and an empty cabinet has none. What can't be written
// raises a host error.

// Nothing stays open once the last user has gone.
void AddStoreUser();
void RemoveStoreUser();

HostCab AcquireStoreCab(const std::string& folder, const std::string& name); // never null
void ReleaseStoreCab(HostCab cabinet);
void DiscardStoreCab(HostCab cabinet); // and what it would have written
void FlushStoreCab(HostCab cabinet); // writes it now
// Drops what was not written, for all who share it, and reads the file. The old cabinet is gone.
HostCab RereadStoreCab(HostCab cabinet);

// Tells any two contents of the file apart; 0 while there is none.
std::size_t GetStoreStamp(const std::string& folder, const std::string& name);

// Letters and digits stay, all else becomes "_" and four or more hexadecimal digits.
std::string EncodeStoreKey(const std::string& name);
std::string DecodeStoreKey(const std::string& key);
