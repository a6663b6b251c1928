// Inside the library: a graph of items, some of which must come before others, and functions that
// print it for debugging. get_partial_order_with_circles sorts items by means of this graph.
#pragma once

#include <cstdint>
#include <vector>

struct pfa;

// A claim: the item that owns this edge must come before the item `to`.
struct btkClaimEdge {
  int32_t to;        // -1 if the claim was dropped
  int32_t strength;  // btkClaim
};

struct btkClaimNode {
  enum State { UNSEARCHED, ON_STACK, SEARCHED };

  std::vector<btkClaimEdge> edges = {};
  int32_t parents = 0;  // number of items that must come before this one and aren't placed yet
  int32_t depth = -1;   // position on the stack of the search, or -1
  State state = UNSEARCHED;
};

void sortpartl_print_nodes(pfa* stream, const std::vector<btkClaimNode>& nodes);
void sortpartl_print_nodes_stdout(const std::vector<btkClaimNode>& nodes);
// Prints all items, each with the items that must come after it, to the file "nodelist.dat".
void sortpartl_dump_nodes(const std::vector<btkClaimNode>& nodes);
// Prints chains of items, each of which must come before the next one, that lead from the item
// `start` back to it. Each item is visited only once, so not all such chains are found.
void sortpartl_print_loops(const std::vector<btkClaimNode>& nodes, int32_t start);
