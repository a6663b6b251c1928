// Inside the library: the hidden lists that tell to which model shapes belong.
//
// A result without a structure file, or with one that can't be read again (.ed), has a list of its
// shapes, from which the next job learns which files belong to it. It is called
// ".frame.frame.asm.shapes" after the result and its model, since several models may leave shapes
// of the same name, or ".frame.ed.shapes". Each format for other viewers has a separate list for
// its shapes, such as ".frame.vdi.shapes". That of listings is "._ps.shapes", since all listings in
// a folder have the same name.
#pragma once

#include <string>

#include "structure/dvf/output/formats.h"

struct dvfFile;
struct dvfOutputPlace;
struct dvfSource;
struct dvfStructureContents;

namespace journal {

// formatOf returns to which format a shape file belongs. Files that no format names, such as
// thumbnails, belong to DVF_FORMAT_VIEWER. formatOfStructure returns the same for a structure file.
// It is only for those that can't be read again and therefore have a list of their shapes beside
// them.
dvfFormatId formatOf(const std::string& shape);
dvfFormatId formatOfStructure(const std::string& structure);

// Returns whether this is the structure file of an assembly listing, which is called "_ps" in each
// folder.
bool isListing(const std::string& structure);

// Returns whether a structure file can't be read again, so that its shapes are in a list beside it.
bool hasList(const std::string& structure);

// Returns whether the structure file has a name that is also written into the list of its shapes.
// If that list doesn't have the name, somebody else has written the file, and no job replaces it.
// The viewer's structure files, scenes and assembly listings aren't written into lists. They are
// always replaced, since earlier versions left no lists beside them.
bool isNamedInList(const std::string& structure);

// Returns whether a file is a list of shapes.
bool isShapeList(const std::string& path);

// shapeListOf returns the name, without the folder, of the file that lists the shapes of a
// structure file. structureOf returns the full name of the structure file to which such a list
// belongs.
std::string shapeListOf(const std::string& structure);
std::string structureOf(const std::string& list);

// Returns the file that tells the next job to which model the shapes of `file` belong: the
// structure file or a list of shapes. The second function returns the same for `model`, to which
// `file` refers, if its structure file lies at `place`.
std::string contentsPath(const dvfFile* file, dvfFormatId format);
std::string contentsPath(const dvfFile* file, dvfFormatId format, const dvfSource* model,
                         const dvfOutputPlace& place);

bool readShapeList(const std::string& path, dvfStructureContents* contents);
bool writeShapeList(const std::string& path, const dvfStructureContents& contents);

}  // namespace journal
