#include "toolkit/containers/partial_order.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "toolkit/containers/claim_graph.h"
#include "toolkit/containers/pqueue.h"
#include "toolkit/memory/memmgr.h"
#include "toolkit/report/errors.h"

struct btkCircles {
  std::vector<std::vector<int32_t>> all;
};

namespace {

constexpr int32_t kUnresolved = 106;

struct Sort {
  const void* items;
  void* context;
  btkPriorityOf* priority;
  btkDropRather* rather;
  std::vector<btkClaimNode> nodes;
};

struct Claim {
  int32_t from, to, strength;
};

void add(Sort* sort, const Claim& claim) {
  sort->nodes[claim.from].edges.push_back({claim.to, claim.strength});
  sort->nodes[claim.to].parents++;
}

// Compares two claims (demands that one item comes before another), of which one has to be dropped.
// Returns true if `a` is kept and `b` is the one to drop.
bool isKept(const Sort& sort, const Claim& a, const Claim& b) {
  if (a.strength != b.strength) return a.strength > b.strength;
  if (sort.rather) {
    const int32_t order = sort.rather(sort.items, a.from, a.to, b.from, b.to, sort.context);
    if (order != 0) return order < 0;
  }
  return a.from == b.from ? a.to <= b.to : a.from <= b.from;
}

void addClaims(Sort* sort, btkRelation* relation, btkCircles* circles) {
  const auto count = static_cast<int32_t>(sort->nodes.size());
  bool isPropagated = false;
  for (int32_t i = 0; i < count; i++) {
    for (int32_t j = i + 1; j < count; j++) {
      const int32_t claims = relation(sort->items, i, j, sort->context);
      const Claim first = {i, j, claims / 32 & 15}, second = {j, i, claims / 1024 & 15};
      isPropagated |= ((claims / 32 | claims / 1024) & 16) != 0;
      if (first.strength == BTK_UNBREAKABLE && second.strength == BTK_UNBREAKABLE) {
        dbg_err_info("sortpartl_set_direct_refs", "unbreakable loop found -- between %d and %d", i,
                     j);
        add(sort, first);
        add(sort, second);
      } else if (first.strength > 0 || second.strength > 0) {
        if (circles && std::min(first.strength, second.strength) > BTK_WEAK) {
          circles->all.push_back({i, j, i});
        }
        add(sort, isKept(*sort, first, second) ? first : second);
      }
    }
  }
  if (isPropagated) {
    dbg_err_order_debug("get_partial_order_with_circles", "ORDER_PROPAGATE not implemented yet");
  }
}

// ---- Finding circles

// A step of the depth-first search. When the search returns to an item on its path, the path from
// there on is a circle: items whose required order contradicts itself.
struct Step {
  int32_t node;
  int32_t edge;  // index of the edge that the search follows
};

Claim claimOf(const Sort& sort, const Step& step) {
  const btkClaimEdge& edge = sort.nodes[step.node].edges[step.edge];
  return {step.node, edge.to, edge.strength};
}

void record(const Sort& sort, const std::vector<Step>& stack, int32_t start, btkCircles* circles) {
  std::vector<int32_t> circle;
  for (auto step = stack.begin() + start; step != stack.end(); ++step) {
    if (claimOf(sort, *step).strength == BTK_WEAK) return;
    circle.push_back(step->node);
  }
  std::ranges::rotate(circle, std::ranges::min_element(circle));
  circle.push_back(circle.front());
  circles->all.push_back(std::move(circle));
}

// A claim demands that one item comes before another. Claims that contradict each other form a
// circle, which consists of the items on the stack from position `start` on. Drops the weakest of
// these claims. Returns the position of the item to which it belonged, or -1 if all claims are
// unbreakable.
int32_t dropWeakest(Sort* sort, const std::vector<Step>& stack, int32_t start) {
  int32_t weakest = start;
  for (auto i = start + 1; i < static_cast<int32_t>(stack.size()); i++) {
    if (isKept(*sort, claimOf(*sort, stack[weakest]), claimOf(*sort, stack[i]))) weakest = i;
  }
  const auto [node, edge] = stack[weakest];
  btkClaimEdge& claim = sort->nodes[node].edges[edge];
  if (claim.strength == BTK_UNBREAKABLE) {
    dbg_err_info("sortpartl_select_edge_to_cut",
                 "unable to cut loop -- only unbreakable edges found");
    return -1;
  }
  sort->nodes[std::exchange(claim.to, -1)].parents--;
  return weakest;
}

void popStep(Sort* sort, std::vector<Step>* stack, btkClaimNode::State state) {
  btkClaimNode& node = sort->nodes[stack->back().node];
  node.state = state;
  node.depth = -1;
  stack->pop_back();
}

void searchFrom(Sort* sort, int32_t first, btkCircles* circles) {
  std::vector<Step> stack;
  const auto push = [&](int32_t node) {
    sort->nodes[node].state = btkClaimNode::ON_STACK;
    sort->nodes[node].depth = static_cast<int32_t>(stack.size());
    stack.push_back({node, -1});
  };
  push(first);
  while (!stack.empty()) {
    const std::vector<btkClaimEdge>& edges = sort->nodes[stack.back().node].edges;
    const int32_t edge = ++stack.back().edge;
    if (edge == static_cast<int32_t>(edges.size())) {
      popStep(sort, &stack, btkClaimNode::SEARCHED);
      continue;
    }
    const int32_t to = edges[edge].to;
    if (to < 0 || sort->nodes[to].state == btkClaimNode::SEARCHED) continue;
    if (sort->nodes[to].state == btkClaimNode::UNSEARCHED) {
      push(to);
    } else if (circles) {
      record(*sort, stack, sort->nodes[to].depth, circles);
    } else {
      // Dropping a claim (that one item must come before another) has broken the circle. The items
      // behind that claim on the stack weren't searched completely, so they are taken off the stack
      // and will be searched again.
      const int32_t dropped = dropWeakest(sort, stack, sort->nodes[to].depth);
      const auto state = dropped < 0 ? btkClaimNode::SEARCHED : btkClaimNode::UNSEARCHED;
      while (static_cast<int32_t>(stack.size()) > dropped + 1) popStep(sort, &stack, state);
    }
  }
}

// Finds claims (that one item must come before another) that contradict each other: A before B, B
// before C, C before A. If `circles` isn't null, stores such circles there; otherwise drops the
// weakest claim of each circle.
void searchCircles(Sort* sort, btkCircles* circles) {
  for (btkClaimNode& node : sort->nodes) node.state = btkClaimNode::UNSEARCHED;
  const auto count = static_cast<int32_t>(sort->nodes.size());
  for (bool isDone = false; !isDone;) {
    isDone = true;
    for (int32_t i = 0; i < count; i++) {
      if (sort->nodes[i].state != btkClaimNode::UNSEARCHED) continue;
      searchFrom(sort, i, circles);
      isDone = false;
    }
  }
}

// ---- The order

int comparePriority(void* sort, int32_t a, int32_t b) {
  const auto& [items, context, priority, rather, nodes] = *static_cast<const Sort*>(sort);
  const int32_t order = priority ? priority(items, a, b, context) : 0;
  return order != 0 ? order : compare_int(a, b);
}

// Returns the indexes of the items in their final order. Items whose required order contradicts
// itself (A before B, B before A) are missing, and so are items that must come after them.
std::vector<int32_t> placeItems(Sort* sort) {
  const auto count = static_cast<int32_t>(sort->nodes.size());
  btkPriorityQueue* ready = pqueue_create(comparePriority, sort, count / 3 + 1, BTK_SMALLEST_FIRST);
  for (int32_t i = 0; i < count; i++) {
    if (sort->nodes[i].parents == 0) pqueue_push(ready, i);
  }
  std::vector<int32_t> order;
  while (!pqueue_is_empty(ready)) {
    order.push_back(pqueue_pop(ready));
    for (const btkClaimEdge& edge : sort->nodes[order.back()].edges) {
      if (edge.to >= 0 && --sort->nodes[edge.to].parents == 0) pqueue_push(ready, edge.to);
    }
  }
  pqueue_free(&ready);
  return order;
}

void* elementAt(const void* base, int32_t index, int32_t size) {
  return static_cast<char*>(const_cast<void*>(base)) + int64_t{index} * size;
}

}  // namespace

int32_t get_partial_order_with_circles(const void* items, int32_t count, int32_t size,
                                       btkRelation* relation, btkPriorityOf* priority,
                                       btkDropRather* rather, void* context, uint32_t,
                                       btkCircles* circles, void*** order) {
  *order = nullptr;
  if (count < 1) return 0;
  Sort sort = {items, context, priority, rather, std::vector<btkClaimNode>(count)};
  addClaims(&sort, relation, circles);
  if (circles) searchCircles(&sort, circles);
  searchCircles(&sort, nullptr);

  const std::vector<int32_t> indexes = placeItems(&sort);
  if (static_cast<int32_t>(indexes.size()) < count) {
    dbg_err_order_debug("get_partial_order_with_circles", "unable to resolve all circles");
    return kUnresolved;
  }
  *order = static_cast<void**>(getmem(count * sizeof(void*)));
  if (!*order) return kUnresolved;
  std::ranges::transform(indexes, *order, [=](int32_t i) { return elementAt(items, i, size); });
  return 0;
}

int32_t sort_partial_pairwise(void* base, int32_t count, int32_t size, btkCompareWith* compare,
                              void* context) {
  if (count < 2 || size < 1) return 0;
  Sort sort = {base, context, nullptr, nullptr, std::vector<btkClaimNode>(count)};
  for (int32_t i = 0; i < count; i++) {
    for (int32_t j = i + 1; j < count; j++) {
      const int order = compare(elementAt(base, i, size), elementAt(base, j, size), context);
      if (order != 0) add(&sort, order < 0 ? Claim{i, j, BTK_REGULAR} : Claim{j, i, BTK_REGULAR});
    }
  }
  // Each round appends the items that needn't wait for another item any more, in their original
  // order.
  std::vector<void*> order;
  for (size_t before = 1; before != order.size();) {
    before = order.size();
    for (int32_t i = 0; i < count; i++) {
      btkClaimNode& node = sort.nodes[i];
      if (node.parents != 0 || node.state == btkClaimNode::SEARCHED) continue;
      node.state = btkClaimNode::SEARCHED;
      order.push_back(elementAt(base, i, size));
      for (const btkClaimEdge& edge : node.edges) sort.nodes[edge.to].parents--;
    }
  }
  if (static_cast<int32_t>(order.size()) < count) return 0;
  ORDER_ARRAY(count, base, order.data(), size);
  return 1;
}

// ---- Circles

void spoc_create(btkCircles** circles) {
  spoc_free(circles);
  *circles = new btkCircles;
}
void spoc_free(btkCircles** circles) { delete std::exchange(*circles, nullptr); }
int32_t spoc_circle_total(const btkCircles* circles) {
  return circles ? static_cast<int32_t>(circles->all.size()) : 0;
}

int32_t SPOC_get_circle_count(const btkCircles* circles, int32_t circle) {
  if (circle < 0 || circle >= spoc_circle_total(circles)) {
    dbg_err_crash("SPOC_get_circle_count", "Wrong Input");
    return 0;
  }
  return static_cast<int32_t>(circles->all[circle].size());
}

int32_t SPOC_get_circle_item(const btkCircles* circles, int32_t circle, int32_t place) {
  if (place < 0 || place >= SPOC_get_circle_count(circles, circle)) {
    dbg_err_crash("SPOC_get_circle_item", "Wrong Input");
    return -1;
  }
  return circles->all[circle][place];
}

int32_t spoc_get_cut(const btkCircles*, int32_t, int32_t*, int32_t*) { return 4; }
