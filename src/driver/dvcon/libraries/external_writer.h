// Inside the library: loads a shared library that writes another format, such as glTF. The recipe
// names the format and the library; only for glTF there is a default library.
#pragma once

struct dvfAssembly;
struct dvfExternalWriter;
struct dvfFile;

// Prepares the writer for a job and loads its library if necessary. Returns false after an error.
// The library stays loaded for later jobs.
bool dvconExternalWriterLoad(dvfFile* file, const char* format, dvfExternalWriter* writer);
const char* dvconExternalWriterExtensionGet();  // such as ".gltf"; null until a writer is loaded
void dvconExternalWriterRelease();

// These functions return the library's own functions and the name of its format. All return null
// until a writer is loaded.
const char* dvconExternalWriterFormatGet();  // such as "gltf"
void (*dvconExternalWriterInitializeGet())(dvfFile* file, const char* format);
int (*dvconExternalWriterShapeWriteGet())(dvfFile* file, dvfAssembly* node);
int (*dvconExternalWriterStructureWriteGet())(dvfFile* file);
