// Generates the C++ code of a schema: a header and a source for each schema file, the list of all
// types, and the overlays of those that can be edited.
#pragma once

#include "neutral/schema/ndgen/schema.h"

std::string writeHeader(const Schema& schema, const SchemaFile& file);
std::string writeSource(const Schema& schema, const SchemaFile& file);
std::string writeTables(const Schema& schema);
std::string writeOverlayHeader(const Schema& schema);
std::string writeOverlaySource(const Schema& schema);
