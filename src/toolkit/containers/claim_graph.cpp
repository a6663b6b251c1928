/*
 * Prints a graph of claims for debugging, as a list of nodes with their edges or as the loops
 * through one node. Nodes are known by their index in the vector, and an edge names its target by
 * that index. The list can go to any stream, to standard output or to a file, all through
 * sortpartl_print_nodes.
 */
#include "toolkit/containers/claim_graph.h"

#include <cstddef>
#include <memory>

#include "toolkit/containers/partial_order.h"
#include "toolkit/files/stream.h"
#include "toolkit/report/console.h"

namespace {

// The letter goes directly before the target, as in "R12". An unknown strength leaves just the
// number.
const char* letter(int32_t strength) {
  switch (strength) {
    case BTK_WEAK:
      return "S";
    case BTK_REGULAR:
      return "R";
    case BTK_HARD:
      return "H";
    case BTK_UNBREAKABLE:
      return "U";
    default:
      return "";
  }
}

void printLoop(const std::vector<int32_t>& path, int32_t start) {
  msg_printf("Found a loop for %d!  Length = %d:\n", start, static_cast<int>(path.size()));
  for (int32_t node : path) msg_printf("   %d\n", node);
  // Repeats the start to close the loop; the printed length doesn't count it.
  msg_printf("   %d\n\n", start);
}

}  // namespace

void sortpartl_print_nodes(pfa* stream, const std::vector<btkClaimNode>& nodes) {
  int index = 0;
  for (const btkClaimNode& node : nodes) {
    pfa_printf(stream, "Node %-7d: depth %d, n_u_p %d\n", index++, node.depth, node.parents);
    pfa_printf(stream, "     %-7s  ", " ");
    for (const btkClaimEdge& edge : node.edges) {
      pfa_printf(stream, "%s%d ", letter(edge.strength), edge.to);
    }
    pfa_printf(stream, "\n");
  }
}

void sortpartl_print_nodes_stdout(const std::vector<btkClaimNode>& nodes) {
  sortpartl_print_nodes(pfa_stdout(), nodes);
  pfa_flush(pfa_stdout());
}

void sortpartl_dump_nodes(const std::vector<btkClaimNode>& nodes) {
  const std::unique_ptr<pfa, pfaDisposer> file(pfa_fopen_name("nodelist.dat", "w", 0));
  if (file) {
    sortpartl_print_nodes(file.get(), nodes);
  } else {
    stdout_printf("Can't open file, exiting\n");
  }
}

// Searches depth first with two parallel stacks: `path` has the nodes from the start to the
// current one, and `nextEdge` the next edge to try at each. With edges 0 to 1, 1 to 2 and 2 to 0,
// a start of 0 builds the path 0, 1, 2 and then prints a loop of length 3.
void sortpartl_print_loops(const std::vector<btkClaimNode>& nodes, int32_t start) {
  const auto count = static_cast<int32_t>(nodes.size());
  if (start < 0 || start >= count) return;
  std::vector<bool> isVisited(count);
  std::vector<int32_t> path = {start};
  std::vector<size_t> nextEdge = {0};
  isVisited[start] = true;
  while (!path.empty()) {
    const std::vector<btkClaimEdge>& edges = nodes[path.back()].edges;
    if (nextEdge.back() == edges.size()) {
      path.pop_back();
      nextEdge.pop_back();
      continue;
    }
    const int32_t to = edges[nextEdge.back()++].to;
    if (to == start) {
      // The start is tested before isVisited, so each edge back to it from a reachable node prints
      // one loop. Other nodes are entered only once, which ends the search even if there are loops
      // elsewhere.
      printLoop(path, start);
    } else if (to >= 0 && !isVisited[to]) {
      isVisited[to] = true;
      path.push_back(to);
      nextEdge.push_back(0);
    }
  }
}
