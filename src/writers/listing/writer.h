// The assembly listing (_ps): a text file with every component, its position, its shape (.gbf) and
// its attributes, for systems that import assemblies in this form.
#pragma once

struct dvfFile;

// Writes the listing. Returns 1 on success, or 0 after reporting an error.
int dvfPsWrite(dvfFile* file);
