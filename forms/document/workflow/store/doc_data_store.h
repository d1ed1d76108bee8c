#pragma once

#include "forms/host/values/cab.h"

#include <functional>
#include <string>

// Entries about documents or workflows, kept from one run to the next. They are found by what they
// belong to.
class CDocDataStoreBase {
public:
    struct Identifiers {
        std::string id;
        std::string permanent; // of a PDF file, for life
        std::string instance; // of a PDF file, new with each save
    };
    enum Place { inFile, inHostPreferences };

    // Remote stores name the identifiers of their entries otherwise.
    CDocDataStoreBase(
        std::string section, std::string key, bool isRemote = false, Place place = inFile);
    ~CDocDataStoreBase(); // saves it
    CDocDataStoreBase(const CDocDataStoreBase&) = delete;
    CDocDataStoreBase& operator=(const CDocDataStoreBase&) = delete;

    void save(); // raises a host error when it can't be written
    void reload(); // without saving; entries from before are gone
    void clear();
    bool isEmpty() const { return cabinet_.numKeys() == 0; }
    void copyEntriesFrom(const CDocDataStoreBase& other);

    std::size_t getFileStamp() const; // tells any two contents of its file apart

    // The entry that fits best: the id counts more than the instance, and that more than the
    // permanent identifier. Entries are worked on in place.
    struct Match {
        CAS::Cab entry; // no cabinet when nothing fits
        std::string key;
        int score = 0; // above 3 when the id is that of the entry
    };
    Match findEntry(const Identifiers& identifiers) const;
    CAS::Cab findOrCreateEntry(const Identifiers& identifiers); // one with that id
    Match findEntryForDoc(PDDoc document, bool create);
    // Unless it fits no better than the threshold says.
    bool removeEntry(const Identifiers& identifiers, int threshold = 0);
    // Until the visitor answers false. It may remove the entry that it sees.
    void visitEntries(const std::function<bool(CAS::Cab entry)>& visitor) const;

private:
    Identifiers readIdentifiers(const CAS::Cab& entry) const;
    int scoreOf(const Identifiers& entry, const Identifiers& wanted) const;

    const std::string section_;
    const std::string key_;
    const bool isRemote_;
    const Place place_;
    CAS::Cab cabinet_;
};
