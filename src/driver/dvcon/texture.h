// Copies or converts pictures of textures into the output.
#pragma once

struct dvfFile;

// Copies or converts a picture into the job's output. `target` is its full path there; the
// extension selects the format. An existing picture isn't replaced. Returns 0, or -1 after an
// error.
int dvconTextureConv(dvfFile* file, const char* source, const char* target);

// Converts the picture `source` and writes the result to the file `started`, a temporary name. When
// the job is complete, the file gets its final name `target`. Here, only the extension of `target`
// matters, which selects the format. Returns false after an error.
bool dvconTextureWrite(const char* source, const char* target, const char* started);
