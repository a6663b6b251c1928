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

// All structure files of a job share this object. When the last of them is deleted, files that
// weren't moved are removed.
class dvfOutputFiles {
 public:
  ~dvfOutputFiles();

  // Returns the job's files in an output folder, whose name ends with '/'.
  journal::JobFolder& folder(const std::string& path);

  // One for each output folder. That of the job's own model comes first.
  std::vector<std::unique_ptr<journal::JobFolder>> folders;
  journal::Names recovered;  // folders whose leftovers were handled

  // Shapes of results without a readable structure file, by the full name of the list that will
  // name them.
  std::map<std::string, dvfStructureContents> shapeLists;

  std::vector<std::string> moved;
  std::string mainOutput;  // one of `moved`

  // Folders that the job has made and must remove. The flag says whether with their content.
  std::vector<std::pair<std::string, bool>> ownFolders;
  std::vector<std::string> heldFolders;

  // Names that the job has taken (claims.h)
  journal::Names shapeNames;
  // By structure file: shapes of the earlier result, which may be replaced.
  std::unordered_map<std::string, journal::Names> earlierShapes;
  // Full names of structure files, and the model that has taken each.
  std::unordered_map<std::string, std::string> structureNames;
  std::unordered_map<std::string, dvfOutputPlace> places;  // by model
};

// ---- Starting files (start.cpp)

namespace journal {

// Returns the folder that becomes a package, with a '/' at its end, or "" if the job makes none.
std::string packageFolder(const dvfFile* file);

// Starts an output file of a model whose top component is called `root`. Returns its temporary
// name, or "" after an error.
std::string startOutput(dvfFile* file, dvfOutputKind kind, const std::string& path,
                        const std::string& root);

}  // namespace journal
