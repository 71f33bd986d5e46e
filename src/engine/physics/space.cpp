#include "engine/physics/space.h"

#include "engine/base/state.h"

namespace Engine {

namespace {
// Colliders taller than this, such as walls, aren't sorted with the others: they would slow down each search.
constexpr float tallestInOrder = 5;
}  // namespace

Space& Space::Current() { return State::Part<Space>(); }

// The colliders live longer than the space, so they must forget their places in it.
Space::~Space() {
  for (auto& entry : entries) {
    entry.collider->place = -1;
    entry.collider->inside.clear();
  }
}

void Space::Add(Collider& collider) {
  collider.place = static_cast<int>(entries.size());
  collider.since = ++lastSince;
  Entry& entry = entries.emplace_back();
  entry.collider = &collider;
  Follow(entry);
}

void Space::Remove(Collider& collider) {
  Entry& entry = Of(collider);
  entry = entries.back();
  entry.collider->place = collider.place;
  entries.pop_back();
  collider.place = -1;
}

void Space::Follow(Entry& entry) {
  const Collider& collider = *entry.collider;
  entry.version = collider.GetTransform().Version();
  entry.shape = collider.Shape();
  entry.bound = entry.shape.IsCircle() ? entry.shape.radius : glm::length(entry.shape.half);
  entry.trigger = collider.IsTrigger();
  entry.layer = static_cast<std::uint8_t>(collider.Object().Layer());
}

void Space::Refresh() {
  for (Entry& entry : entries) {
    const SceneObject& object = entry.collider->Object();
    if (entry.version == object.GetTransform().Version() && entry.layer == object.Layer()) continue;
    Follow(entry);
    entry.movedFromOutside = true;
  }
}

void Space::Sort(float reach) {
  for (int layer = 0; layer < Layers::count; ++layer) meets[std::size_t(layer)] = Layers::Meets(layer);
  for (SortedEntries* sorted : {&still, &moving, &triggers}) sorted->Clear(entries.size());
  for (const Entry& entry : entries) {
    const Body* body = entry.collider->Body();
    (entry.trigger ? triggers : body && body->Moves() ? moving : still).Put(entry);
  }
  for (SortedEntries* sorted : {&still, &moving, &triggers}) sorted->Sort(reach);
}

void Space::SortedEntries::Clear(std::size_t room) {
  rising.clear();
  rising.reserve(room);  // so that later steps don't allocate
  tall.clear();
  tallest = 0;
}

void Space::SortedEntries::Put(const Entry& entry) {
  const Box bounds = entry.shape.Bounds();
  if (bounds.height > tallestInOrder) {
    tall.push_back(&entry);
  } else {
    rising.push_back({bounds.bottom, bounds.left, bounds.Right(), &entry});
    tallest = std::max(tallest, bounds.height);
  }
}

void Space::SortedEntries::Sort(float reach) {
  this->reach = reach;
  std::sort(rising.begin(), rising.end(), [](const Place& a, const Place& b) { return a.bottom < b.bottom; });
}

}  // namespace Engine
