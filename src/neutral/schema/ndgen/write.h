// The C++ code of a schema: a header and a source for each schema file, and the list of all types.
#pragma once

#include "neutral/schema/ndgen/schema.h"

std::string writeHeader(const Schema& schema, const SchemaFile& file);
std::string writeSource(const Schema& schema, const SchemaFile& file);
std::string writeTables(const Schema& schema);
