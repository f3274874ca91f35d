#include "platform/core/Time.h"

CTime::CTime(int year, int month, int day, int hour, int minute, int second) {
    std::tm fields{};
    fields.tm_year = year - 1900;
    fields.tm_mon = month - 1;
    fields.tm_mday = day;
    fields.tm_hour = hour;
    fields.tm_min = minute;
    fields.tm_sec = second;
    fields.tm_isdst = -1;
    m_seconds = std::mktime(&fields);
}

std::tm CTime::GetLocalTm() const {
    std::tm fields{};
    const std::time_t seconds = m_seconds;
    localtime_r(&seconds, &fields);
    return fields;
}
