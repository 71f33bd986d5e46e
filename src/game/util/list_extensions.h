// Functions for lists, arrays and maps. The elements to add or remove may come from any range except the list
// itself.
#pragma once
#include <algorithm>
#include <typeinfo>
#include <vector>

#include "engine/base/random.h"
#include "game/collections/dictionary.h"

namespace ListExtensions {

/// Returns a random element. For an empty list, returns the default and uses no random number.
template <class T>
T TakeOneRandomElement(std::vector<T>& list, Engine::Random& random, bool removeElementFromList = false,
                       T defaultValueIfNoElementsInList = {}) {
  if (list.empty()) return defaultValueIfNoElementsInList;
  const auto chosen = list.begin() + random.Int(0, static_cast<int>(list.size()));
  T element = *chosen;
  if (removeElementFromList) list.erase(chosen);
  return element;
}

/// Adds each element that the list doesn't contain yet.
template <class T, class Elements>
void AddRangeGCFreeUnique(std::vector<T>& list, const Elements& elementsToAdd) {
  for (const auto& element : elementsToAdd)
    if (std::find(list.begin(), list.end(), element) == list.end()) list.push_back(element);
}

/// Removes the first match of each given element.
template <class T, class Elements>
void RemoveRangeGCFree(std::vector<T>& list, const Elements& elementsToBeRemoved) {
  for (const auto& element : elementsToBeRemoved)
    if (const auto found = std::find(list.begin(), list.end(), element); found != list.end())
      list.erase(found);
}

template <class T, class Elements>
void RemoveAllRangeGCFree(std::vector<T>& list, const Elements& elementsToBeRemoved) {
  for (const auto& element : elementsToBeRemoved) std::erase(list, element);
}

}  // namespace ListExtensions

namespace DictionaryExtension {

/// Returns a map of the same values with converted keys. Throws when two keys become equal.
template <class Map, class Converter>
auto ConvertDictionaryKey(const Map& dictionary, Converter converter) {
  using Key = std::decay_t<decltype(converter((*dictionary.begin()).first))>;
  using Value = std::decay_t<decltype((*dictionary.begin()).second)>;
  Vexo::GCFree::Dictionary<Key, Value> converted;
  for (const auto& [key, value] : dictionary) converted.Add(converter(key), value);
  return converted;
}

}  // namespace DictionaryExtension

namespace Vexo::DataStructureHelper::ArrayExtensions {

/// The position of the first object of exactly the same class, or -1.
template <class Objects, class T>
int ArrayTypeContains(const Objects& arrayForChecking, const T& objectToCheckFor) {
  int index = 0;
  for (const auto& object : arrayForChecking) {
    if (object && typeid(*object) == typeid(objectToCheckFor)) return index;
    ++index;
  }
  return -1;
}

}  // namespace Vexo::DataStructureHelper::ArrayExtensions
