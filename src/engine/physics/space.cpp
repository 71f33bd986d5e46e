#include "engine/physics/space.h"

#include "engine/base/state.h"

namespace Engine {

namespace {
constexpr float maxSortedHeight = 5;
}  // namespace

Space& Space::Current() { return State::Get<Space>(); }

// The colliders live longer than the space, so they must forget their entries.
Space::~Space() {
  for (auto& entry : entries) {
    entry.collider->entryIndex = -1;
    entry.collider->overlapping.clear();
  }
}

void Space::Add(Collider& collider) {
  collider.entryIndex = static_cast<int>(entries.size());
  collider.activation = ++lastActivation;
  Entry& entry = entries.emplace_back();
  entry.collider = &collider;
  UpdateEntry(entry);
}

void Space::Remove(Collider& collider) {
  // Fills the gap with the last entry.
  Entry& gap = EntryOf(collider);
  gap = entries.back();
  gap.collider->entryIndex = collider.entryIndex;
  entries.pop_back();
  collider.entryIndex = -1;
}

void Space::UpdateEntry(Entry& entry) {
  const Collider& collider = *entry.collider;
  entry.version = collider.GetTransform().Version();
  entry.shape = collider.Shape();
  entry.boundingRadius = entry.shape.IsCircle() ? entry.shape.radius : glm::length(entry.shape.halfSize);
  entry.trigger = collider.IsTrigger();
  entry.layer = static_cast<std::uint8_t>(collider.Object().Layer());
}

void Space::Refresh() {
  for (Entry& entry : entries) {
    const SceneObject& object = entry.collider->Object();
    if (entry.version == object.GetTransform().Version() && entry.layer == object.Layer()) continue;
    UpdateEntry(entry);
    entry.movedFromOutside = true;
  }
}

void Space::PrepareStep(float farthestMove) {
  for (int layer = 0; layer < Layers::count; ++layer)
    collidingLayers[std::size_t(layer)] = Layers::CollisionMask(layer);
  for (SortedEntries* sorted : {&resting, &moving, &triggers}) sorted->Reset(entries.size());
  for (const Entry& entry : entries) {
    const Body* body = entry.collider->Body();
    (entry.trigger ? triggers : body && body->Moves() ? moving : resting).Add(entry);
  }
  for (SortedEntries* sorted : {&resting, &moving, &triggers}) sorted->Sort(farthestMove);
}

void Space::SortedEntries::Reset(std::size_t capacity) {
  sorted.clear();
  sorted.reserve(capacity);  // so that later steps don't allocate
  tallEntries.clear();
  maxHeight = 0;
}

void Space::SortedEntries::Add(const Entry& entry) {
  const Box bounds = entry.shape.Bounds();
  if (bounds.height > maxSortedHeight) {  // such as a wall: among the others, it would slow down each search
    tallEntries.push_back(&entry);
  } else {
    sorted.push_back({bounds.bottom, bounds.left, bounds.Right(), &entry});
    maxHeight = std::max(maxHeight, bounds.height);
  }
}

void Space::SortedEntries::Sort(float farthestMove) {
  this->farthestMove = farthestMove;
  std::sort(sorted.begin(), sorted.end(),
            [](const SortedEntry& a, const SortedEntry& b) { return a.bottom < b.bottom; });
}

}  // namespace Engine
