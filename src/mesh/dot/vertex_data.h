// Inside the library: copies the named values of vertices, such as results of an analysis.
#pragma once

struct dotVertex;

// Copies all named values of `source` to `target`, unless that has some already.
void dotVertexCopyAttributes(dotVertex* target, const dotVertex* source);
