/*
 * Connects an object to a named channel of the host. A subclass names the channel and registers;
 * the host then calls receive, which finds the object through the pointer given at subscription
 * and passes the news on to onDataChanged.
 */
#include "forms/host/preferences/data_sync.h"

#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "pellumo/api/pelu_view_user_interface.h"

CDataSync::CDataSync(bool flag)
    : flag_(flag)
{
}

CDataSync::~CDataSync()
{
    // The name comes from the copy, as the subclass that supplies getChannelName() is already gone
    // here.
    if (!subscribedTo_.empty())
        PeluViewUserInterface.unsubscribeDataChange(
            "CDataSync"_atom, subscribedTo_.c_str(), hostCallback<receive>(), this);
}

void CDataSync::publish(const char* section, bool flag)
{
    PeluViewUserInterface.publishDataChange(
        "CDataSync"_atom, getChannelName().c_str(), section, flag);
}

void CDataSync::registerChannel()
{
    subscribedTo_ = getChannelName();
    PeluViewUserInterface.subscribeDataChange(
        "CDataSync"_atom, subscribedTo_.c_str(), hostCallback<receive>(), flag_, this);
}

void CDataSync::receive(Atom, const char*, const char* section, std::uint32_t flag, void* sync)
{
    static_cast<CDataSync*>(sync)->onDataChanged(section, flag != 0, flag != 0);
}
