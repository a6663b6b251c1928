// Inside the library: what the journal knows of one job.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "structure/dvf/journal/disk.h"
#include "structure/dvf/journal/job_folder.h"
#include "structure/dvf/names/output_place.h"
#include "structure/dvf/output/writers.h"

namespace journal {

struct ShapeList {
  std::string directory;  // output folder of the shapes, in which the list must be started, too
  dvfStructureContents contents;
};

}  // namespace journal

// All structure files of a job share this object. When the last of them is deleted, files that
// weren't moved are removed.
class dvfOutputFiles {
 public:
  ~dvfOutputFiles();

  // Returns the job's files in an output folder, whose name ends with '/'.
  journal::JobFolder& folder(const std::string& path);

  // The files of the job, with one object for each output folder. The folder of the job's own model
  // comes first.
  std::vector<std::unique_ptr<journal::JobFolder>> folders;
  journal::Names recovered;  // folders whose leftovers were handled

  // The next job reads in the structure file which shapes belong to the result. If no structure
  // file is written, or only one that can't be read again (.ed), the names of the shapes are
  // collected here and written to a list of shapes. The key is the full name of that list.
  std::map<std::string, journal::ShapeList> shapeLists;

  // True if the job has chosen the name of its result, false if the user has given it.
  bool choosesName = false;

  std::vector<std::string> moved;
  std::string mainOutput;  // one of `moved`

  // Folders that the job has made and must remove. The flag is true if a folder is removed together
  // with the files in it.
  std::vector<std::pair<std::string, bool>> ownFolders;
  journal::Names heldFolders;

  // Names of shape files that this job has reserved with dvfFileClaimShapeName (claims.h), so that
  // no two shapes get the same name.
  journal::Names shapeNames;
  // The key is the full name of a structure file. The value has the shapes of the earlier result
  // with this structure file, which may be replaced.
  std::unordered_map<std::string, journal::Names> earlierShapes;
  // The key is the full name of a structure file that this job writes or refers to. The value tells
  // to which model it belongs, since two models can't have the same structure file.
  std::unordered_map<std::string, std::string> structureNames;
  std::unordered_map<std::string, dvfOutputPlace> places;  // by model
  journal::Names ticketKeys;  // keys and versions by which a repository knows the results
};

// ---- Starting files (start.cpp)

namespace journal {

// Returns the folder that becomes a package (a single file with all outputs), with a '/' at its
// end, or "" if the job makes none.
std::string packageFolder(const dvfFile* file);

// Creates an empty output file for a model whose top component is called `root`. `directory` is the
// output folder of this model. Returns the temporary name under which the file must be written, or
// "" after an error.
std::string startOutput(dvfFile* file, dvfOutputKind kind, const std::string& path,
                        const std::string& root, std::string directory);

}  // namespace journal
