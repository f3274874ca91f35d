/*
 * Keeps the keys of several parameters in one vector sorted by time, where a key's class id tells
 * its parameter. Queries find the keys of a time by binary search and then walk from there to one
 * with the wanted id. Evaluate builds a value from the neighbouring keys that GetKey finds, and
 * CreateKey uses it to start a new key at the present value. New and loaded keys go in through
 * AddKey, which keeps the order and the rule of one key per time and parameter.
 */
#include "3dzor/scene/animation/Keyframable.h"

#include "zortools/foundation/containers/ArchiveEx.h"

#include <algorithm>

namespace {

// equal_range compares both ways round, entry with time and time with entry, hence two overloads.
struct CByTime {
    bool operator()(const auto& entry, int t) const { return entry.time < t; }
    bool operator()(int t, const auto& entry) const { return t < entry.time; }
};

}

int C3DAnimatable::GetKeyTime(int t, unsigned query, uint64_t id) const {
    int time;
    return GetConstKey(t, query, id, &time) ? time : t;
}

C3DKeyframable& C3DKeyframable::operator=(const C3DKeyframable& other) {
    if (&other == this) return *this;
    m_keys.clear();
    // The source is sorted already, so appending keeps the order; the keys themselves are cloned,
    // as each list owns its own.
    for (const auto& [time, key] : other.m_keys) m_keys.push_back({time, key->Copy()});
    return *this;
}

int C3DKeyframable::AddKey(int t, std::unique_ptr<C3DKeyframe> key) {
    if (!key) return -1;
    // [at, after) are the keys at exactly `t`. With times 0, 10, 10, 20 and t = 10 these are
    // indices 1 and 2; a key of a third parameter goes in at 3, before 20.
    const auto [at, after] = std::equal_range(m_keys.begin(), m_keys.end(), t, CByTime());
    for (auto entry = at; entry != after; ++entry) {
        if (entry->key->GetClassID() != key->GetClassID()) continue;
        entry->key = std::move(key);
        return int(entry - m_keys.begin());
    }
    const int index = int(after - m_keys.begin());
    m_keys.insert(after, {t, std::move(key)});
    return index;
}

C3DKeyframe* C3DKeyframable::CreateKey(int t, uint64_t id, unsigned flags) {
    if (!(flags & KEY_ALWAYS_NEW))
        if (C3DKeyframe* present = GetKey(t, KEY_AT, id)) return present;
    auto key = C3DKeyframe::CreateKey(id);
    if (!key) return nullptr;
    // Must run before the key joins the list, or it would be found as its own source. When the
    // parameter has no keys yet, the new key keeps the value it was made with.
    if (!(flags & KEY_DEFAULT_VALUE)) Evaluate(t, *key);
    return m_keys[AddKey(t, std::move(key))].key.get();
}

C3DKeyframe* C3DKeyframable::GetKey(int t, unsigned query, uint64_t id, int* time) const {
    const auto [at, after] = std::equal_range(m_keys.begin(), m_keys.end(), t, CByTime());
    const auto matches = [id](const _KeyframeInfo& entry) { return id == 0 || entry.key->GetClassID() == id; };
    auto found = m_keys.end();
    // The order of these steps is the order of preference, as a later one does nothing once a key
    // is found. With keys at 0, 10 and 20 and t = 10, KEY_AFTER gives 20, KEY_BEFORE 0 and
    // KEY_AT_OR_BEFORE 10. KEY_BEFORE counts only without KEY_AFTER.
    if (query & KEY_AFTER) found = std::find_if(after, m_keys.end(), matches);
    const auto findLast = [&](auto first, auto last) {
        while (found == m_keys.end() && last != first)
            if (matches(*--last)) found = last;
    };
    if (query & KEY_AT) findLast(at, after);
    if (query & KEY_BEFORE && !(query & KEY_AFTER)) findLast(m_keys.begin(), at);
    if (time) *time = found == m_keys.end() ? -1 : found->time;
    return found == m_keys.end() ? nullptr : found->key.get();
}

bool C3DKeyframable::GetKey(int t, unsigned query, C3DKeyframe& key, int* time) const {
    const C3DKeyframe* found = GetKey(t, query, key.GetClassID(), time);
    return found && key.Assign(*found);
}

C3DKeyframe* C3DKeyframable::GetKeyByIndex(unsigned index, int* time, uint64_t id) const {
    if (id == 0) {
        if (index >= m_keys.size()) return nullptr;
        if (time) *time = m_keys[index].time;
        return m_keys[index].key.get();
    }
    for (const auto& entry : m_keys) {
        // The id is tested first, so `index` counts down only on keys of this parameter: index 1
        // passes the first match and returns the second.
        if (entry.key->GetClassID() != id || index-- != 0) continue;
        if (time) *time = entry.time;
        return entry.key.get();
    }
    return nullptr;
}

int C3DKeyframable::GetKeyNbr(uint64_t id) const {
    if (id == 0) return int(m_keys.size());
    return int(std::ranges::count_if(m_keys, [id](const auto& entry) { return entry.key->GetClassID() == id; }));
}

CTimeRange C3DKeyframable::GetTimeRange(uint64_t id) const {
    const auto matches = [id](const auto& entry) { return id == 0 || entry.key->GetClassID() == id; };
    const auto first = std::ranges::find_if(m_keys, matches);
    if (first == m_keys.end()) return {};
    // The search from the back can't fail, since a match was found from the front.
    return {first->time, std::find_if(m_keys.rbegin(), m_keys.rend(), matches)->time};
}

bool C3DKeyframable::Evaluate(int t, C3DKeyframe& key) const {
    if (m_keys.empty()) return false;
    int previousTime, nextTime;
    const C3DKeyframe* previous = GetKey(t, KEY_AT_OR_BEFORE, key.GetClassID(), &previousTime);
    const C3DKeyframe* next = GetKey(t, KEY_AFTER, key.GetClassID(), &nextTime);
    // A key exactly at `t` counts as the previous one. Outside the keys the nearest value holds:
    // with keys at 10 and 20, t = 5 takes the value of 10 and t = 25 that of 20.
    if (previous && next) return key.Evaluate(*previous, *next, t, {previousTime, nextTime});
    const C3DKeyframe* only = previous ? previous : next;
    return only && key.Assign(*only);
}

int C3DKeyframable::DeleteKey(int t, uint64_t id) {
    return int(std::erase_if(
        m_keys, [=](const auto& entry) { return entry.time == t && (id == 0 || entry.key->GetClassID() == id); }));
}

bool C3DKeyframable::operator==(const C3DKeyframable& other) const {
    // Equal counts and a partner for each key are enough, because a time and id occur only once in
    // a list. The order of keys within one time doesn't matter.
    return m_keys.size() == other.m_keys.size() && std::ranges::all_of(m_keys, [&](const auto& entry) {
               const C3DKeyframe* key = other.GetKey(entry.time, KEY_AT, entry.key->GetClassID());
               return key && *entry.key == *key;
           });
}

void C3DKeyframable::SerializeKeys(CArchiveEx& archive) {
    constexpr size_t kSmallestRecord = 32; // time, id twice, empty user data, no curve
    if (archive.IsStoring()) {
        archive << uint32_t(m_keys.size());
        for (const auto& [time, key] : m_keys) {
            archive << time << key->GetClassID();
            key->Serialize(archive);
        }
        return;
    }
    m_keys.clear();
    uint32_t count;
    archive >> count;
    archive.CheckCount(count, kSmallestRecord);
    while (count-- > 0) {
        int time;
        uint64_t id;
        archive >> time >> id;
        auto key = C3DKeyframe::CreateKey(id);
        // A record carries no length, so one of an unknown class can't be skipped and loading ends
        // here.
        if (!key) throw CArchiveException(CArchiveException::badIndex);
        key->Serialize(archive);
        // Sorts in records that come out of order; a repeated time and id replaces the earlier
        // key, so the list may end up shorter than the stored count.
        AddKey(time, std::move(key));
    }
}
