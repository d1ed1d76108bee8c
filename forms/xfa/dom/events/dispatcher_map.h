#pragma once

// The dispatchers that listen to one object, by event and in the order of their coming.
class XFADispatcherMap {
public:
    XFADispatcherMap();
    ~XFADispatcherMap();

    // Lets all of them go. also: ReleaseDispatcherMap
    void clear();
};
