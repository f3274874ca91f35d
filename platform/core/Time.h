#pragma once

#include <compare>
#include <cstdint>
#include <ctime>

/// A moment in whole seconds since 1970 (UTC), taken apart in local time. 0 stands for no date.
class CTime {
public:
    constexpr CTime() = default;
    constexpr explicit CTime(int64_t seconds) : m_seconds(seconds) {}
    /// A local date and time; the system decides on daylight saving.
    CTime(int year, int month, int day, int hour, int minute, int second);

    static CTime GetCurrentTime() { return CTime(std::time(nullptr)); }

    int64_t GetTime() const { return m_seconds; }
    /// The local calendar fields, as the C library counts them; all 0 when the moment has none.
    std::tm GetLocalTm() const;

    friend constexpr auto operator<=>(CTime, CTime) = default;

private:
    int64_t m_seconds = 0;
};
