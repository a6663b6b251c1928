// Inside the library: a shared library that writes another format, such as glTF. The recipe names
// the format and, but for glTF, the library.
#pragma once

struct dvfAssembly;
struct dvfExternalWriter;
struct dvfFile;

// Gets the writer ready for a job; false on failure (reported). The library stays for later jobs.
bool dvconExternalWriterLoad(dvfFile* file, const char* format, dvfExternalWriter* writer);
const char* dvconExternalWriterExtensionGet();  // ".gltf"; null until there is a writer
void dvconExternalWriterRelease();

// The library's own functions, and what they write; null until there is a writer.
const char* dvconExternalWriterFormatGet();  // "gltf"
void (*dvconExternalWriterInitializeGet())(dvfFile* file, const char* format);
int (*dvconExternalWriterShapeWriteGet())(dvfFile* file, dvfAssembly* node);
int (*dvconExternalWriterStructureWriteGet())(dvfFile* file);
