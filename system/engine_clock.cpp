// The JavaScript engine looks up its processor clock by this name, which only the timer that
// interrupts scripts asks, and finds this one: it always says that the time is up. By a true clock
// the engine sets the timer again to what is left, often some microseconds, and when that fires
// while the script's thread still answers the last one, the process aborts. Who lets scripts be
// interrupted measures their time himself.

namespace WTF {

struct CPUTime {
    static double forCurrentThread();
};

double CPUTime::forCurrentThread()
{
    constexpr double longerThanAnyLimit = 1e6; // seconds
    thread_local double time = 0;
    return time += longerThanAnyLimit;
}

}
