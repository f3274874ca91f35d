#pragma once

#include <algorithm>
#include <cstdint>
#include <stdexcept>

/// Ends the work on a scene file.
class CMayaError : public std::runtime_error {
public:
    enum Kind {
        damaged,
        tooLarge, ///< it asks for far more work than its size accounts for
        binary,   ///< what was asked can only be done with text files
    };
    explicit CMayaError(Kind kind) : std::runtime_error("unusable Maya scene"), m_kind(kind) {}

    Kind m_kind;
};

/// A few bytes can ask for any amount of geometry: instances of instances, a sphere of a million rings. Whatever a file
/// can multiply is paid for from this account, in units of about one face corner.
class CMayaBudget {
public:
    /// There is no limit before the first file.
    void GrantFor(uint64_t fileSize) {
        m_left = (m_isLimited ? m_left : kForAnyFile) + kPerByte * fileSize;
        m_isLimited = true;
    }
    void Spend(uint64_t work) {
        if (!m_isLimited) return;
        if (work > m_left) throw CMayaError(CMayaError::tooLarge);
        m_left -= work;
    }

private:
    static constexpr uint64_t kForAnyFile = 10'000'000, kPerByte = 64;

    uint64_t m_left = 0;
    bool m_isLimited = false;
};
