// Pictures of textures on their way into the output.
#pragma once

struct dvfFile;

// Brings the picture `source` into the job's output as `target`, a full name whose ending says in
// which format. A picture that is there stays. 0 or -1 (reported).
int dvconTextureConv(dvfFile* file, const char* source, const char* target);

// The same into a file that has been started for `target`, whether there is an earlier one or not.
// False after a report.
bool dvconTextureWrite(const char* source, const char* target, const char* started);
