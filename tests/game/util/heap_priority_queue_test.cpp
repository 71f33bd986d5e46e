/*
 * Runs 20,000 random steps on one queue and checks after each step that its count, first node and
 * iteration agree with a search through the nodes themselves. The nodes stay in a vector that
 * never grows, because the queue hands out pointers to them. At the end the queue is cleared,
 * filled to its capacity of 50 and given one node more.
 */
#include "game/util/heap_priority_queue.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace Vexo {
namespace {

/// Compares the queue with a plain search through all nodes, after each of many random changes.
TEST(HeapPriorityQueue, ItsFirstNodeHasTheLowestPriorityAndAmongEqualsIsTheOldest) {
  std::mt19937 random(4);
  std::vector<PriorityQueueNode> nodes(50);
  HeapPriorityQueue<PriorityQueueNode> queue(50);
  const auto comesLater = [](auto* a, auto* b) {
    // Pairs compare their second parts only if the first are equal, so the index decides just
    // among equal priorities.
    return std::pair(a->Priority, a->InsertionIndex) > std::pair(b->Priority, b->InsertionIndex);
  };
  for (int step = 0; step < 20000; ++step) {
    auto& node = nodes[random() % nodes.size()];
    // Ten priorities for 50 nodes make ties frequent.
    const double priority = random() % 10;
    if (!queue.Contains(node))
      queue.Enqueue(node, priority);
    else if (random() % 2)
      queue.UpdatePriority(node, priority);
    else
      queue.Remove(node);

    PriorityQueueNode* first = nullptr;
    int count = 0;
    for (auto& n : nodes)
      if (queue.Contains(n)) {
        ++count;
        if (!first || comesLater(first, &n)) first = &n;
      }
    ASSERT_EQ(queue.Count(), count);
    ASSERT_EQ(queue.First(), first);
    ASSERT_TRUE(queue.IsValidQueue());
    ASSERT_EQ(std::count_if(queue.begin(), queue.end(), [&](auto* n) { return queue.Contains(*n); }), count);
    if (random() % 10 == 0) {
      ASSERT_EQ(queue.Dequeue(), first);
    }
  }
  queue.Clear();
  EXPECT_EQ(queue.Dequeue(), nullptr);
  for (auto& n : nodes) queue.Enqueue(n, 1);
  PriorityQueueNode oneTooMany;
  EXPECT_THROW(queue.Enqueue(oneTooMany, 1), std::logic_error);
}

}  // namespace
}  // namespace Vexo
