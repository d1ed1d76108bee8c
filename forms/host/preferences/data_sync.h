#pragma once

#include "pellumo/api/types.h"

#include <string>

// One end of a channel on which components tell each other that settings have changed.
class CDataSync {
public:
    explicit CDataSync(bool flag = false); // the flag goes to the host as it is
    virtual ~CDataSync();
    CDataSync(const CDataSync&) = delete;
    CDataSync& operator=(const CDataSync&) = delete;

    void publish(const char* section, bool flag);

protected:
    // Starts listening; for the constructors of subclasses.
    virtual void registerChannel();
    virtual void onDataChanged(const char* section, bool flagA, bool flagB) = 0;
    virtual std::string getChannelName() const = 0;

private:
    static void receive(
        Atom channel, const char* name, const char* section, std::uint32_t flag, void* sync);

    std::string subscribedTo_; // the name of the channel; empty before registerChannel
    bool flag_;
};
