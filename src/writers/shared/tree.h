// The product structure as text formats need it: every occurrence of a part is a component of its
// own.
#pragma once

#include <vector>

struct dvfAssembly;

namespace writers {

// Returns the children that a node shows, as several lists. An instance also shows the children of
// its definition, which come first (`definition` may be null), and those of the definition's own
// definition; then come the node's own children. Children whose shapes were merged into another
// one, and those excluded from the job, are left out.
std::vector<std::vector<dvfAssembly*>> childListsOf(const dvfAssembly* node,
                                                    const dvfAssembly* definition);

// Returns the matrix that places a node. If the node has none, returns that of its definition, or
// null if that has none either.
const double* placementOf(const dvfAssembly* node, const dvfAssembly* definition);

}  // namespace writers
