// The product structure as text formats write it: every occurrence of a part as a component of its
// own.
#pragma once

#include <vector>

struct dvfAssembly;

namespace writers {

// What stands below a node, list by list: the children of its definition (may be null) and of what
// that is an instance of, then its own. Without those whose shapes became part of another one,
// and those that the job leaves out.
std::vector<std::vector<dvfAssembly*>> childListsOf(const dvfAssembly* node,
                                                    const dvfAssembly* definition);

// The node's placement, else that of its definition; null when both stay where they are.
const double* placementOf(const dvfAssembly* node, const dvfAssembly* definition);

}  // namespace writers
