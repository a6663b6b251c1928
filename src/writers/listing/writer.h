// The assembly listing (_ps): every component with its place, its shape (.gbf) and attributes, line
// by line, for systems that import assemblies in this form.
#pragma once

struct dvfFile;

// 1 when the file was written, 0 when not (reported).
int dvfPsWrite(dvfFile* file);
