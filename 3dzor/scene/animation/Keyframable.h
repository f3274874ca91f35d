#pragma once

#include "3dzor/scene/animation/Keyframe.h"

#include <vector>

/// Which key a query asks for, seen from its time; combinations take the best of several.
enum _KEY_QUERY : unsigned {
    KEY_BEFORE = 1,       ///< the last key before the time
    KEY_AFTER = 2,        ///< the first key after it
    KEY_AT = 4,           ///< a key exactly there
    KEY_AT_OR_BEFORE = 5, ///< the last key not after the time
};

enum _KEY_CREATION : unsigned {
    KEY_ALWAYS_NEW = 1,    ///< also where there is one already
    KEY_DEFAULT_VALUE = 2, ///< a new key does not take the parameter's present value
};

/// What has keys of its own, or answers for others that have.
class C3DAnimatable {
public:
    virtual ~C3DAnimatable() = default;
    /// The key found and, in `time`, its time; null and -1 when there is none.
    virtual const C3DKeyframe* GetConstKey(int t, unsigned query, uint64_t id, int* time = nullptr) const = 0;
    virtual CTimeRange GetTimeRange() const = 0;
    /// The time of the key found, or `t` itself.
    int GetKeyTime(int t, unsigned query, uint64_t id) const;
};

/// A list of keys sorted by time, with at most one key of a parameter at a time. Id 0 stands for any parameter.
class C3DKeyframable : public C3DAnimatable {
public:
    C3DKeyframable() = default;
    C3DKeyframable(const C3DKeyframable& other) { *this = other; }
    C3DKeyframable(C3DKeyframable&&) = default;
    C3DKeyframable& operator=(const C3DKeyframable& other);
    C3DKeyframable& operator=(C3DKeyframable&&) = default;

    /// Behind the keys of the same time, or in place of the one of the same parameter; returns its index, -1 for null.
    int AddKey(int t, std::unique_ptr<C3DKeyframe> key);
    int AddKey(int t, const C3DKeyframe& key) { return AddKey(t, key.Copy()); }
    /// The key of that parameter exactly at `t`, made with the value that the parameter has there when it is missing.
    /// `flags`: see `_KEY_CREATION`.
    C3DKeyframe* CreateKey(int t, uint64_t id, unsigned flags = 0);
    /// The same for a caller that knows the key's class.
    template <class Key> Key& CreateKey(int t, uint64_t id, unsigned flags = 0) {
        return dynamic_cast<Key&>(*CreateKey(t, id, flags));
    }

    C3DKeyframe* GetKey(int t, unsigned query, uint64_t id, int* time = nullptr) const;
    /// The value of the key found goes into `key`, whose id names the parameter.
    bool GetKey(int t, unsigned query, C3DKeyframe& key, int* time = nullptr) const;
    const C3DKeyframe* GetConstKey(int t, unsigned query, uint64_t id, int* time = nullptr) const override {
        return GetKey(t, query, id, time);
    }
    C3DKeyframe* GetKeyByIndex(unsigned index, int* time = nullptr, uint64_t id = 0) const;
    int GetKeyNbr(uint64_t id = 0) const;
    CTimeRange GetTimeRange(uint64_t id) const;
    CTimeRange GetTimeRange() const override { return GetTimeRange(0); }

    /// Fills `key`, whose id names the parameter, with the parameter's value at `t`; false when it has none there.
    bool Evaluate(int t, C3DKeyframe& key) const;

    void DeleteAllKeys() { m_keys.clear(); }
    /// Removes the keys at that time, of one parameter or of all, and returns how many there were.
    int DeleteKey(int t, uint64_t id = 0);

    bool operator==(const C3DKeyframable& other) const;
    void SerializeKeys(CArchiveEx& archive);

private:
    struct _KeyframeInfo {
        int time;
        std::unique_ptr<C3DKeyframe> key;
    };
    std::vector<_KeyframeInfo> m_keys;
};
