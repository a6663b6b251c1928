// Converts the parameters of cables and of connectors. Connectors are components.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;
struct dvfAssembly;
struct dvfAttributeGroup;

inline constexpr char dtarnCableParameterGroup[] = "Cable Parameters";

// Returns whether the recipe asks for a separate node for each cable of a harness.
bool dtarnConvertsSingleCables(const dtarnFile* job);

// Adds the attribute group "Cable Parameters" to the node of a component if it is a connector and
// each cable gets a node of its own.
void dtarnComponentSetConnector(dtarnFile* job, const ZemAsmcomppath* path, dvfAssembly* node);

// Adds connector parameters to an attribute group. Plain values keep their names. Tables describe
// the ends of a cable and are added only when each cable gets a node of its own: the name of an
// entry is extended by the end, as in ENTRY_FROM, or by table name and number, as in ENTRY_PIN-1,
// if the table names no end.
void dtarnConvertConnectorParam(dtarnFile* job, dvfAttributeGroup* group,
                                const ZemConnectorParameter* parameters, int count);
