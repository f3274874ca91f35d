#pragma once

/// What a map holds for the key, or null.
template <class Map> auto* FindValue(Map& map, const auto& key) {
    const auto found = map.find(key);
    return found == map.end() ? nullptr : &found->second;
}

/// A copy of it, or else of `missing`.
template <class Map>
typename Map::mapped_type GetValueOr(const Map& map, const auto& key, const typename Map::mapped_type& missing) {
    const auto* value = FindValue(map, key);
    return value ? *value : missing;
}
