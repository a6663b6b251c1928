// Inside the library: loads a shared library that writes another format, such as glTF. The recipe
// (the conversion's settings) names the format and the library; only for glTF there is a default
// library.
#pragma once

struct dvfAssembly;
struct dvfExternalWriter;
struct dvfFile;

// Fills `writer` with functions that write a job's output in the format `format`, such as "gltf",
// and loads the library for them if necessary. It stays loaded for later jobs. Returns false after
// an error.
bool dvconExternalWriterLoad(dvfFile* file, const char* format, dvfExternalWriter* writer);

// The library writes into a temporary folder. dvconExternalWriterOutputsAdd adds its files for this
// structure file to the other outputs of the job, so that all are moved into place together. Call it
// when they are complete. Returns false after an error. dvconExternalWriterOutputsForget removes the
// temporary folders at the end of the job.
bool dvconExternalWriterOutputsAdd(dvfFile* file);
void dvconExternalWriterOutputsForget();

const char* dvconExternalWriterExtensionGet();  // such as ".gltf"; null until a writer is loaded
void dvconExternalWriterRelease();

// Another format, such as glTF, is written by a library that is loaded for it. The functions below
// return the name of this format, and the library's own functions. All return null until such a
// library is loaded.
const char* dvconExternalWriterFormatGet();  // such as "gltf"
void (*dvconExternalWriterInitializeGet())(dvfFile* file, const char* format);
int (*dvconExternalWriterShapeWriteGet())(dvfFile* file, dvfAssembly* node);
int (*dvconExternalWriterStructureWriteGet())(dvfFile* file);
