// Tracked objects, and weak references to them (Ref).
#pragma once
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <stdexcept>
#include <string>
#include <type_traits>
#include <typeinfo>

namespace Engine {

class Tracked;

namespace Detail {
struct Slot {
  Tracked* object;
  std::uint32_t generation;
};
extern constinit Slot* slots;  // slot 0 belongs to no object: empty Refs use it
}  // namespace Detail

/// Base of scene objects, behaviours, assets and services. Main thread only.
class Tracked {
 public:
  Tracked();
  Tracked(const Tracked&) = delete;
  Tracked& operator=(const Tracked&) = delete;
  virtual ~Tracked() { MarkDestroyed(); }

  bool Alive() const { return Detail::slots[slot].generation == generation; }
  /// From now on, every Ref to this is null, and listeners that call it are skipped. The memory stays until
  /// the owner frees it.
  void MarkDestroyed();
  /// For the log: object path and class.
  virtual std::string LogName() const { return {}; }

  std::uint32_t Slot() const { return slot; }
  std::uint32_t Generation() const { return generation; }

 private:
  std::uint32_t slot, generation;
};

struct MissingObject : std::runtime_error {
  explicit MissingObject(const std::type_info& type);
};
struct UntrackedObject : std::logic_error {
  explicit UntrackedObject(const std::type_info& type);
};

/// A weak reference, which becomes null when the object is destroyed. The object must be Tracked, but T may
/// be an interface that it implements.
template <class T>
class Ref {
 public:
  Ref() = default;
  Ref(std::nullptr_t) {}
  template <class U>
  requires std::convertible_to<U*, T*> Ref(U* object) : pointer(object) {
    if (!object) return;
    const Tracked* tracked;
    if constexpr (std::derived_from<U, Tracked>)
      tracked = object;
    else if (tracked = dynamic_cast<const Tracked*>(object); !tracked)
      throw UntrackedObject(typeid(*object));
    slot = tracked->Slot(), generation = tracked->Generation();
  }
  template <class U>
  requires std::convertible_to<U*, T*> Ref(const Ref<U>& other)
      : pointer(other.pointer), slot(other.slot), generation(other.generation) {}

  T* Get() const { return Detail::slots[slot].generation == generation ? pointer : nullptr; }
  explicit operator bool() const { return Get() != nullptr; }
  T* operator->() const {
    if (T* object = Get()) return object;
    throw MissingObject(typeid(T));
  }
  T& operator*() const { return *operator->(); }
  friend bool operator==(const Ref& a, const Ref& b) { return a.Get() == b.Get(); }

  /// The object as a Tracked, or null if it was destroyed.
  Tracked* Object() const { return Get() ? Detail::slots[slot].object : nullptr; }

  /// Returns a Ref to `copy`. `*this` must refer to `original`.
  Ref InCopy(const Tracked& original, Tracked& copy) const {
    Ref copied;
    auto offset = reinterpret_cast<const char*>(pointer) - reinterpret_cast<const char*>(&original);
    copied.pointer = reinterpret_cast<T*>(reinterpret_cast<char*>(&copy) + offset);
    copied.slot = copy.Slot();
    copied.generation = copy.Generation();
    return copied;
  }

 private:
  template <class U>
  friend class Ref;
  T* pointer = nullptr;
  std::uint32_t slot = 0, generation = 0;
};

}  // namespace Engine
