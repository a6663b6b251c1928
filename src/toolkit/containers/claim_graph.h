// Inside the library: what get_partial_order_with_circles knows while it works, and prints of it for debugging.
#pragma once

#include <cstdint>
#include <vector>

#include "toolkit/files/pfa.h"

// One item has to come before the item `to`.
struct btkClaimEdge {
  int32_t to;        // -1 when the claim was dropped
  int32_t strength;  // btkClaim
};

struct btkClaimNode {
  enum State { UNSEARCHED, ON_STACK, SEARCHED };

  std::vector<btkClaimEdge> edges = {};
  int32_t parents = 0;  // that have no place yet
  int32_t depth = -1;   // on the stack of the search
  State state = UNSEARCHED;
};

void sortpartl_print_nodes(pfa* stream, const std::vector<btkClaimNode>& nodes);
void sortpartl_print_nodes_stdout(const std::vector<btkClaimNode>& nodes);
void sortpartl_dump_nodes(const std::vector<btkClaimNode>& nodes);  // into "nodelist.dat"
// Loops through `start`, though not all: each item is passed once.
void sortpartl_print_loops(const std::vector<btkClaimNode>& nodes, int32_t start);
