/*
 * Checks how items are ordered under claims, how circles are reported and how the priority queues
 * behave. The order tests keep claims in a map, relation looks them up when the sort asks about a
 * pair of indexes, and orderOf turns the resulting pointers back into indexes. The randomized
 * tests check rules instead of fixed lists, and their constant seeds make a failure repeatable. In
 * the queue test with ranks, the queue's callbacks and the test share one Ranks object, so the
 * test has to mark an item as absent after removing it.
 */
#include "toolkit/containers/partial_order.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <numeric>
#include <random>
#include <vector>

#include "toolkit/containers/claim_graph.h"
#include "toolkit/containers/pqueue.h"
#include "toolkit/memory/memmgr.h"

namespace {

// The strength of each claim. The key is the item that comes first and the other item.
using Claims = std::map<std::pair<int, int>, int>;
using Ints = std::vector<int>;

int32_t relation(const void*, int32_t i, int32_t j, void* context) {
  // Looking up a missing pair adds it with strength 0, so the map grows while it is read. orderOf
  // passes its own copy, which keeps the caller's claims unchanged.
  Claims& claims = *static_cast<Claims*>(context);
  return btkClaims(claims[{i, j}], claims[{j, i}]);
}

// The operands are swapped to get a descending order: for a = 9 and b = 7 it compares 7 with 9, so
// 9 comes first.
int32_t largestFirst(const void* items, int32_t a, int32_t b, void*) {
  return compare_int(static_cast<const int*>(items)[b], static_cast<const int*>(items)[a]);
}

// Returns the indexes of the items in their order, or nothing on failure.
Ints orderOf(Claims claims, int count, btkCircles* circles = nullptr) {
  // All items are 0, so only the claims about their indexes can influence the order.
  const Ints items(count);
  void** order = nullptr;
  const int result = get_partial_order_with_circles(items.data(), count, sizeof(int), relation,
                                                    nullptr, nullptr, &claims, 0, circles, &order);
  EXPECT_EQ(result, order ? 0 : 106);
  Ints indexes;
  for (int i = 0; order && i < count; i++) {
    // The order consists of pointers into items, so the distance from the first item is the index.
    indexes.push_back(static_cast<const int*>(order[i]) - items.data());
  }
  freemem(order);
  return indexes;
}

// A reported circle repeats its first item at the end: 0, 1, 2 is read as {0, 1, 2, 0}.
std::vector<Ints> circlesIn(const btkCircles* circles) {
  std::vector<Ints> all(spoc_circle_total(circles));
  for (size_t i = 0; i < all.size(); i++) {
    for (int k = 0; k < SPOC_get_circle_count(circles, i); k++) {
      all[i].push_back(SPOC_get_circle_item(circles, i, k));
    }
  }
  return all;
}

}  // namespace

TEST(PartialOrder, DropsTheWeakestClaimOfACircle) {
  // In "the first is weaker", the claim 0 before 1 has strength 2 and the others 4, so it is
  // dropped and 1, 2, 0 remains. A dropped claim of strength 1 isn't reported as a circle, but one
  // of strength 2 is. Two opposite claims of strength 8 make the sort fail, yet their circle is
  // still reported.
  const struct {
    const char* name;
    Claims claims;
    Ints order;
    std::vector<Ints> circles;
  } cases[] = {
      {"none", {}, {0, 1, 2}, {}},
      {"a way", {{{2, 1}, 1}, {{1, 0}, 1}}, {2, 1, 0}, {}},
      {"one is weak", {{{0, 1}, 2}, {{1, 2}, 2}, {{2, 0}, 1}}, {0, 1, 2}, {}},
      {"equal ones", {{{0, 1}, 2}, {{1, 2}, 2}, {{2, 0}, 2}}, {0, 1, 2}, {{0, 1, 2, 0}}},
      {"the first is weaker", {{{0, 1}, 2}, {{1, 2}, 4}, {{2, 0}, 4}}, {1, 2, 0}, {{0, 1, 2, 0}}},
      {"two items", {{{0, 1}, 2}, {{1, 0}, 4}}, {1, 0, 2}, {{0, 1, 0}}},
      {"unbreakable", {{{0, 1}, 8}, {{1, 0}, 8}}, {}, {{0, 1, 0}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    btkCircles* circles = nullptr;
    spoc_create(&circles);
    EXPECT_EQ(orderOf(c.claims, 3, circles), c.order);
    EXPECT_EQ(circlesIn(circles), c.circles);
    // Without a place for the circles the order must be the same.
    EXPECT_EQ(orderOf(c.claims, 3), c.order);
    spoc_free(&circles);
  }
}

// Strong claims follow a random order, weak ones are arbitrary. Every circle contains a weak claim,
// so all strong claims must be kept.
TEST(PartialOrder, KeepsAllStrongClaims) {
  std::mt19937 random(4);
  for (int round = 0; round < 300; round++) {
    const int count = 1 + random() % 30;
    Ints place(count);
    std::iota(place.begin(), place.end(), 0);
    std::shuffle(place.begin(), place.end(), random);
    Claims claims;
    for (int i = 0; i < count; i++) {
      for (int j = 0; j < count; j++) {
        // Keeps about a third of the pairs, so that many items stay unrelated.
        if (i == j || random() % 3) continue;
        claims[{i, j}] = place[i] < place[j] ? BTK_HARD : BTK_WEAK;
      }
    }
    const Ints order = orderOf(claims, count);
    ASSERT_EQ(order.size(), place.size());
    Ints found(count, -1);
    // Inverts the order: found[item] is the place of the item, which the claims below are checked
    // against.
    for (int i = 0; i < count; i++) found[order[i]] = i;
    for (const auto& [pair, strength] : claims) {
      ASSERT_TRUE(strength == BTK_WEAK || found[pair.first] < found[pair.second]);
    }
    // The sizes are equal, so a repeated item would mean that another is missing and still has -1
    // here.
    ASSERT_EQ(std::count(found.begin(), found.end(), -1), 0);
  }
}

TEST(PartialOrder, FollowsPrioritiesAmongTheRest) {
  // The 9 would be first but has to wait for items[0]. So 7 leads, the first 5 wins the tie by its
  // index, and then the 9 is free and precedes the other 5.
  const Ints items = {5, 9, 5, 7};
  Claims claims = {{{0, 1}, BTK_REGULAR}};  // 9 must come after the first 5
  void** order = nullptr;
  ASSERT_EQ(get_partial_order_with_circles(items.data(), 4, sizeof(int), relation, largestFirst,
                                           nullptr, &claims, 0, nullptr, &order),
            0);
  const void* const expected[] = {&items[3], &items[0], &items[1], &items[2]};
  EXPECT_TRUE(std::equal(order, order + 4, expected));
  freemem(order);
}

TEST(PartialOrder, OfPairsGivesUpAtACircle) {
  // Even numbers must be in order, odd ones may be anywhere.
  const auto compare = [](const void* a, const void* b, void*) {
    const int x = *static_cast<const int*>(a), y = *static_cast<const int*>(b);
    // The result 0 isn't transitive: 6 and 1 are unrelated, as are 1 and 4, but 6 must follow 4.
    // An ordinary sort can't work with such a comparison.
    return x % 2 || y % 2 ? 0 : compare_int(x, y);
  };
  int values[] = {6, 1, 4, 3, 2};
  EXPECT_EQ(sort_partial_pairwise(values, 5, sizeof(int), compare, nullptr), 1);
  EXPECT_THAT(values, testing::ElementsAre(1, 3, 2, 4, 6));

  const auto circle = [](const void* a, const void* b, void*) {  // rock, paper, scissors
    // Each sign comes after the one before it, modulo 3: 1 after 0, 2 after 1, and 0 after 2
    // because (0 - 2 + 3) % 3 is 1.
    return (*static_cast<const int*>(a) - *static_cast<const int*>(b) + 3) % 3 == 1 ? 1 : -1;
  };
  int signs[] = {0, 1, 2};
  // On failure the result is 0 and the array keeps its former order.
  EXPECT_EQ(sort_partial_pairwise(signs, 3, sizeof(int), circle, nullptr), 0);
  EXPECT_THAT(signs, testing::ElementsAre(0, 1, 2));
}

TEST(PartialOrder, IsPrinted) {
  std::vector<btkClaimNode> nodes(2);
  nodes[0].edges = {{1, BTK_HARD}};
  // An edge to -1 is printed without a letter for its strength.
  nodes[1].edges = {{0, BTK_WEAK}, {-1, 3}};
  nodes[1].parents = 1;
  testing::internal::CaptureStdout();
  sortpartl_print_nodes_stdout(nodes);
  sortpartl_print_loops(nodes, 0);
  fflush(stdout);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "Node 0      : depth -1, n_u_p 0\n              H1 \n"
            "Node 1      : depth -1, n_u_p 1\n              S0 -1 \n"
            "Found a loop for 0!  Length = 2:\n   0\n   1\n   0\n\n");
}

// ---- Priority queues

namespace {

struct Ranks {
  Ints rank;       // of each item
  Ints positions;  // positions that the queue has reported
};

int byRank(void* context, int32_t a, int32_t b) {
  const Ints& rank = static_cast<Ranks*>(context)->rank;
  return compare_int(rank[a], rank[b]);
}
// The queue calls this with an item's new position, which the test later uses to delete the item.
void notePosition(void* context, int32_t item, int32_t position) {
  static_cast<Ranks*>(context)->positions[item] = position;
}

}  // namespace

TEST(PriorityQueue, GivesTheFirstOne) {
  for (btkPriority first : {BTK_SMALLEST_FIRST, BTK_LARGEST_FIRST}) {
    btkPriorityQueue* queue = pqueue_create(nullptr, nullptr, 1, first);
    for (int item : {5, INT32_MIN, 3, INT32_MAX}) pqueue_push(queue, item);
    Ints items;
    // The loop asks whether the queue is empty because pop returns -1 for an empty queue, which
    // could also be an item.
    while (!pqueue_is_empty(queue)) {
      items.push_back(pqueue_inquire_smallest(queue));
      EXPECT_EQ(pqueue_pop(queue), items.back());
    }
    if (first == BTK_LARGEST_FIRST) std::reverse(items.begin(), items.end());
    EXPECT_THAT(items, testing::ElementsAre(INT32_MIN, 3, 5, INT32_MAX));
    EXPECT_EQ(pqueue_pop(queue), -1);
    EXPECT_EQ(pqueue_inquire_smallest(queue), -1);
    pqueue_free(&queue);
    EXPECT_EQ(queue, nullptr);
    EXPECT_EQ(pqueue_is_empty(queue), 1);
  }
}

TEST(PriorityQueue, KnowsWhereItsItemsAre) {
  std::mt19937 random(8);
  constexpr int kItems = 60;
  Ranks ranks = {Ints(kItems), Ints(kItems, -1)};
  // Only 20 ranks for 60 items, so ties are common and the test compares ranks, not items.
  for (int& rank : ranks.rank) rank = random() % 20;
  btkPriorityQueue* queue = pqueued_create(byRank, notePosition, &ranks, 0, BTK_LARGEST_FIRST);
  const auto remove = [&](int item) { ranks.positions[item] = -1; };
  for (int step = 0; step < 20000; step++) {
    const int item = random() % kItems, position = ranks.positions[item];
    if (position < 0) {
      // The macro takes its arguments by reference, so the position is read after the push has
      // reported it.
      ASSERT_EQ(pqueued_push(queue, item), ranks.positions[item]);
    } else if (random() % 3) {
      ASSERT_EQ(pqueued_del(queue, position), item);
      // Without this the item would keep its old position, which another item may have taken over.
      remove(item);
    } else {
      // The best rank has to be found before the pop, while the top item still has a position.
      int best = -1;
      for (int i = 0; i < kItems; i++) {
        if (ranks.positions[i] >= 0) best = std::max(best, ranks.rank[i]);
      }
      const int top = pqueued_pop(queue);
      ASSERT_EQ(ranks.rank[top], best);
      remove(top);
    }
    Ints used = ranks.positions;  // each position must occur exactly once
    std::erase(used, -1);
    std::sort(used.begin(), used.end());
    for (size_t i = 0; i < used.size(); i++) ASSERT_EQ(used[i], static_cast<int>(i));
    // The number of items is the first position past the end, so nothing may be deleted there.
    ASSERT_EQ(pqueued_del(queue, used.size()), -1);
  }
  pqueued_free(&queue);
}
