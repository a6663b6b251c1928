// Parameters of cables, and of their connectors, which are components.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;
struct dvfAssembly;
struct dvfAttributeGroup;

inline constexpr char dtarnCableParameterGroup[] = "Cable Parameters";

// Whether the recipe wants a node for each cable of a harness.
bool dtarnConvertsSingleCables(const dtarnFile* job);

// "Cable Parameters" of a component, when harnesses are converted cable by cable.
void dtarnComponentSetConnector(dtarnFile* job, const ZemAsmcomppath* path, dvfAssembly* node);

// Adds plain values by their names. Tables, which belong to the ends of a cable, are added when
// harnesses are converted cable by cable: ENTRY_FROM, or ENTRY_PIN-1 for those that name no end.
void dtarnConvertConnectorParam(dtarnFile* job, dvfAttributeGroup* group,
                                const ZemConnectorParameter* parameters, int count);
