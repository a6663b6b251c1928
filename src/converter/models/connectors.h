// Connectors of cables: components that have parameters of their own.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;
struct dvfAssembly;
struct dvfAttributeGroup;

// "Cable Parameters" of a component, when harnesses are converted cable by cable.
void dtarnComponentSetConnector(dtarnFile* job, const ZemAsmcomppath* path, dvfAssembly* node);

// Adds plain values by their names. Tables, which belong to the ends of a cable, are added when
// harnesses are converted cable by cable: ENTRY_FROM, or ENTRY_PIN-1 for those that name no end.
void dtarnConvertConnectorParam(dtarnFile* job, dvfAttributeGroup* group,
                                const ZemConnectorParameter* parameters, int count);
