// A queue that returns the node with the lowest priority value first.
#pragma once
#include <concepts>
#include <cstdint>
#include <vector>

#include "engine/base/stack.h"

namespace Vexo {

/// The base class of a queue's nodes. Only the queue writes these fields.
struct PriorityQueueNode {
  double Priority = 0;
  std::int64_t InsertionIndex = 0;  // with equal priorities, the node added first is returned first
  int QueueIndex = 0;               // the node's index in the heap
};

/// Doesn't own its nodes, and never allocates after construction.
template <std::derived_from<PriorityQueueNode> T>
class HeapPriorityQueue {
 public:
  explicit HeapPriorityQueue(int maxNodes) : nodes(static_cast<std::size_t>(maxNodes) + 1) {}

  int Count() const { return count; }
  int MaxSize() const { return static_cast<int>(nodes.size()) - 1; }
  T* First() const { return count ? nodes[1] : nullptr; }
  bool Contains(const T& node) const {
    return node.QueueIndex >= 1 && node.QueueIndex <= count && nodes[node.QueueIndex] == &node;
  }
  /// Elements are in heap order, not sorted by priority. Loops over the queue use the same order.
  T& GetElementAt(int index) const {
    Engine::Require(index >= 0 && index < count, "the index is out of range");
    return *nodes[index + 1];
  }
  auto begin() const { return nodes.begin() + 1; }
  auto end() const { return begin() + count; }
  /// Whether every node comes after its parent.
  bool IsValidQueue() const {
    for (int slot = 2; slot <= count; ++slot)
      if (ComesBefore(*nodes[slot], *nodes[slot / 2])) return false;
    return true;
  }

  /// There must be room, and the node must not be in the queue.
  void Enqueue(T& node, double priority) {
    Engine::Require(count < MaxSize() && !Contains(node), "the queue is full, or already contains the node");
    node.Priority = priority;
    node.InsertionIndex = enqueuedInTotal++;
    PlaceInHeap(node, ++count);
  }
  T* Dequeue() {
    T* first = First();
    if (first) Remove(*first);
    return first;
  }
  void Remove(T& node) {
    if (!Contains(node)) return;
    T& last = *nodes[count--];
    if (&last != &node) PlaceInHeap(last, node.QueueIndex);  // the last node fills the gap
  }
  void UpdatePriority(T& node, double priority) {
    node.Priority = priority;
    if (Contains(node)) PlaceInHeap(node, node.QueueIndex);
  }
  void Clear() { count = 0; }

 private:
  static bool ComesBefore(const T& a, const T& b) {
    return a.Priority < b.Priority || (a.Priority == b.Priority && a.InsertionIndex < b.InsertionIndex);
  }
  void SetSlot(T& node, int slot) {
    nodes[slot] = &node;
    node.QueueIndex = slot;
  }
  /// Moves the node to its place in the heap, starting at a slot that is free or its own.
  void PlaceInHeap(T& node, int slot) {
    // Towards the root, while the node comes before its parent.
    for (; slot > 1 && ComesBefore(node, *nodes[slot / 2]); slot /= 2) SetSlot(*nodes[slot / 2], slot);
    // Away from the root, while one of its children comes before the node.
    for (int child; (child = 2 * slot) <= count; slot = child) {
      if (child < count && ComesBefore(*nodes[child + 1], *nodes[child])) ++child;
      if (!ComesBefore(*nodes[child], node)) break;
      SetSlot(*nodes[child], slot);
    }
    SetSlot(node, slot);
  }

  std::vector<T*> nodes;  // from index 1; the children of node i are 2i and 2i + 1
  int count = 0;
  std::int64_t enqueuedInTotal = 0;
};

}  // namespace Vexo
