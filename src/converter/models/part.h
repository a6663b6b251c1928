// What a model carries itself, as opposed to its components: faces now; cables, datums, annotations
// and mass properties are reported as missing when a recipe asks for them.
#pragma once

struct dtarnFile;

// 0, or -1 when the model's faces couldn't be read.
int dtarnFileConvertPart(dtarnFile* job);
