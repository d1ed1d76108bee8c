#pragma once

#include "pellumo/api/pelu_view_user_interface.h"

// Makes the plug-in's resources current while it lives: the host's dialogs and strings then come
// from there.
class StKWTResourceContext {
public:
    StKWTResourceContext();
    explicit StKWTResourceContext(const ResourceContext& context);
    ~StKWTResourceContext();
    StKWTResourceContext(const StKWTResourceContext&) = delete;
    StKWTResourceContext& operator=(const StKWTResourceContext&) = delete;

private:
    const ResourceContext* saved_;
    ResourceContext own_;
};
