// The product structure as text formats need it: every occurrence of a part is a component of its
// own.
#pragma once

#include <vector>

struct dvfAssembly;

namespace writers {

// Returns the children of a node as lists: first those of its definition (which may be null) and of
// the definition's own definition, then those of the node itself. Leaves out children whose shapes
// were merged into another one, and those excluded from the job.
std::vector<std::vector<dvfAssembly*>> childListsOf(const dvfAssembly* node,
                                                    const dvfAssembly* definition);

// Returns the transformation of a node or, if it has none, that of its definition. Returns null if
// neither has one.
const double* placementOf(const dvfAssembly* node, const dvfAssembly* definition);

}  // namespace writers
