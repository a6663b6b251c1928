// Copies or converts pictures of textures into the output.
#pragma once

struct dvfFile;

// Writes the picture `source` into the job's output as `target`, a full name whose extension
// selects the format. An existing picture isn't replaced. Returns 0, or -1 after an error.
int dvconTextureConv(dvfFile* file, const char* source, const char* target);

// Writes the picture for `target` to the file `started`, even if `target` exists already. Returns
// false after an error.
bool dvconTextureWrite(const char* source, const char* target, const char* started);
