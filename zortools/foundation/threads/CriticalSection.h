#pragma once

#include <atomic>
#include <mutex>

/// A lock that its thread may take again.
class CXCriticalSection {
public:
    bool Lock() {
        m_mutex.lock();
        ++m_lockCount;
        return true;
    }
    bool Unlock() {
        --m_lockCount;
        m_mutex.unlock();
        return true;
    }
    /// Whether any thread holds it; for diagnostics.
    bool IsLocked() const { return m_lockCount > 0; }

private:
    std::recursive_mutex m_mutex;
    std::atomic<int> m_lockCount = 0;
};

/// Holds a lock until the end of the scope.
class CXSingleLock {
public:
    explicit CXSingleLock(CXCriticalSection& section, bool lockNow = true) : m_section(section) {
        if (lockNow) Lock();
    }
    CXSingleLock(const CXSingleLock&) = delete;
    CXSingleLock& operator=(const CXSingleLock&) = delete;
    ~CXSingleLock() { Unlock(); }

    bool Lock() { return m_acquired = m_section.Lock(); }
    bool Unlock() {
        if (m_acquired) m_section.Unlock();
        m_acquired = false;
        return true;
    }

private:
    CXCriticalSection& m_section;
    bool m_acquired = false;
};
