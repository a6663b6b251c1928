// Converts the parameters of cables and of connectors. Connectors are components.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;
struct dtarnModel;
struct dvfAssembly;
struct dvfAttributeGroup;

inline constexpr char dtarnCableParameterGroup[] = "Cable Parameters";

// Returns whether the recipe asks for a separate structure node for each cable of a harness (a
// bundle of cables).
bool dtarnConvertsSingleCables(const dtarnFile* job);

// If the component is a connector and each cable gets a node of its own, adds the attribute group
// "Cable Parameters" to the component's node.
void dtarnComponentSetConnector(dtarnFile* job, const dtarnModel* component);

// Adds the parameters of a connector to an attribute group. Single values keep their names. Tables
// are added only when each cable gets a structure node of its own. A table describes one end of a
// cable, so each name in it is extended by the end, as in ENTRY_FROM. If the table names no end,
// the name is extended by the table's name and number, as in ENTRY_PIN-1.
void dtarnConvertConnectorParam(dtarnFile* job, dvfAttributeGroup* group,
                                const ZemConnectorParameter* parameters, int count);
