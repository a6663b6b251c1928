/*
 * Reduces names of top components to a form that can be compared; the comparison of models and the
 * test for drawings both cut off the version through the same function.
 */
#include "structure/dvf/journal/model_name.h"

#include <algorithm>
#include <iterator>

#include "foundation/dpg/convert.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/text.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"

namespace journal {

std::string rootName(const dvfFile* file) {
  // `file` must not be null; a missing definition or name gives "".
  const char* name = file->rootDefinition ? file->rootDefinition->name : nullptr;
  return name ? dpgUtf8Mend(dpgStringSystemToUtf8(name)) : "";
}

std::string modelOf(const std::string& root) {
  const char* version = dpgFileNameVersion(root.c_str());
  // `version` points into `root`, so the difference is the length to keep: 8 for "bolt.prt.3".
  return version ? root.substr(0, static_cast<size_t>(version - root.c_str())) : root;
}

// Without a dot, find() returns npos and the whole name is kept.
std::string stemOf(const std::string& root) { return root.substr(0, root.find('.')); }

bool isSameModel(const std::string& a, const std::string& b) {
  return dpgStricmp(modelOf(a).c_str(), modelOf(b).c_str()) == 0;
}

bool isDrawing(const std::string& root) {
  constexpr const char* kEndings[] = {".drw", ".lay", ".dgm", ".frm"};
  // The version must go first, since "frame.drw.2" doesn't end with ".drw".
  const std::string name = dpgLowered(modelOf(root));
  return std::any_of(std::begin(kEndings), std::end(kEndings),
                     [&name](const char* ending) { return name.ends_with(ending); });
}

}  // namespace journal
