// Functions that find an entry in a container. They return null when there is none.
#pragma once

#include <string>
#include <vector>

namespace host {

template <class Map>
auto* lookUp(Map& map, const typename Map::key_type& key) {
  const auto found = map.find(key);
  return found != map.end() ? &found->second : nullptr;
}

template <class T>
const T* findByName(const std::vector<T>& things, const std::string& name) {
  for (const T& thing : things) {
    if (thing.name == name) return &thing;
  }
  return nullptr;
}

template <class T>
const T* findById(const std::vector<T>& things, int id) {
  for (const T& thing : things) {
    if (thing.id == id) return &thing;
  }
  return nullptr;
}

}  // namespace host
