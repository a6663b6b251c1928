#include "foundation/drcp/source.h"

#include <sys/stat.h>

#include <cstring>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/pattern.h"
#include "foundation/drcp/recipe_private.h"
#include "foundation/dreg/registry.h"
#include "platform/plat/file.h"
#include "platform/plat/find.h"
#include "platform/plat/lasting.h"
#include "platform/plat/path.h"

struct drcpFolderTrees {
  std::map<std::string, std::vector<std::string>> below;  // all subfolders of a search path
};

namespace {

constexpr int kSearchDepth = 30;   // subfolders are searched 29 levels deep
constexpr char kBelow[] = "/...";  // ends a search path that includes all subfolders

plat::Lasting<std::vector<std::string>> globalPaths;

// Returns the folders in which source files are searched: those of the recipe (the conversion's
// settings), then those that drcpGlobalAddSourceSearchPath has added.
std::vector<std::string> searchPaths(const drcpFile* recipe) {
  std::vector<std::string> paths;
  dregNode* list = drcpNodeFind(recipe->adapter, "srcPath");
  for (int i = 0;; i++) {
    const char* path = drcpNodeText(list, std::to_string(i).c_str(), nullptr);
    if (!path) break;
    paths.push_back(path);
  }
  paths.insert(paths.end(), globalPaths->begin(), globalPaths->end());
  return paths;
}

struct Search {
  drcpFile* recipe;
  const char* pattern;  // for the text that follows the file name; null: nothing may follow
  std::string name;
};

// Returns the newest file whose name begins with `path` and continues with a match of
// search->pattern, a regular expression for extensions. Returns "" when there is none.
std::string findByPattern(Search* search, const std::string& path) {
  size_t base = path.rfind('/') + 1;
  int32_t length = path.size() - base;
  std::string newest;
  struct timespec newestTime = {};
  for (const plat::FoundFile& file : plat::Find(path + "*")) {
    drcpMatch match;
    if (file.directory ||
        !drcpPatternFind(search->recipe, search->pattern, file.name.c_str(), length, &match) ||
        match.begin != length) {
      continue;
    }
    std::string candidate = path.substr(0, base) + file.name;
    struct stat information;
    if (!plat::Stat(candidate.c_str(), &information)) continue;
    const struct timespec& time = information.st_mtim;
    if (!newest.empty() &&
        std::pair(time.tv_sec, time.tv_nsec) <= std::pair(newestTime.tv_sec, newestTime.tv_nsec)) {
      continue;
    }
    newest = candidate;
    newestTime = time;
  }
  return newest;
}

// Returns `name` if the file exists, else the name of its newest version such as "part.prt.12",
// else "".
std::string existingFile(const std::string& name) {
  const std::string found = plat::ExistingVersion(name);
  return found.empty() ? "" : name + found.substr(plat::LinuxPath(name).size());
}

// Looks for a source file with the name `candidate`. If the search has a pattern for extensions,
// the file's name must begin with `candidate` and continue with a match of the pattern. Returns the
// name of the file, or "" when there is none.
std::string drcpFileFindSrcFileTest(Search* search, const std::string& candidate) {
  dpgMonitor(drcpModule, DRCP_MONITOR_SOURCE, "drcpFileFindSrcFileTest [%s] %x - [%s]\n",
             candidate.c_str(), search->pattern != nullptr, search->pattern ? search->pattern : "");
  dpgOwned<char> corrected(dpgFileNameCorrect(candidate.c_str()));
  std::string found;
  if (search->pattern) {
    found = findByPattern(search, corrected.get());
  } else {
    found = existingFile(corrected.get());
  }
  if (!found.empty()) {
    dpgMonitor(drcpModule, DRCP_MONITOR_SOURCE, "drcpFileFindSrcFileTest found [%s]\n",
               found.c_str());
  }
  dpgMonitor(drcpModule, DRCP_MONITOR_SOURCE, "drcpFileFindSrcFileTest returning [%s]\n",
             dpgShown(dpgNullIfEmpty(found)));
  return found;
}

// Adds `folder` and its subfolders to `folders`. `depth` is one more than the number of levels: 2
// adds only `folder` itself, 3 also the folders directly in it. Each is visited only once, since
// links may form a circle.
void listFolders(const std::string& folder, int depth, std::set<std::pair<dev_t, ino_t>>* visited,
                 std::vector<std::string>* folders) {
  struct stat information;
  if (depth <= 1 || !plat::Stat(folder.c_str(), &information) ||
      !visited->emplace(information.st_dev, information.st_ino).second) {
    return;
  }
  folders->push_back(folder);
  for (const plat::FoundFile& file : plat::Find(folder + "/*")) {
    if (file.directory) listFolders(folder + '/' + file.name, depth - 1, visited, folders);
  }
}

std::string testBelow(Search* search, const std::string& folder) {
  if (!search->recipe->trees) search->recipe->trees = new drcpFolderTrees;
  auto [tree, isNew] = search->recipe->trees->below.try_emplace(folder);
  if (isNew) {
    std::set<std::pair<dev_t, ino_t>> visited;
    listFolders(folder, kSearchDepth, &visited, &tree->second);
  }
  for (const std::string& place : tree->second) {
    std::string found = drcpFileFindSrcFileTest(search, place + '/' + search->name);
    if (!found.empty()) return found;
  }
  return "";
}

std::string testAll(Search* search, const char* reference) {
  const char* slash = reference ? strrchr(reference, '/') : nullptr;
  // A name without a folder in a model means a file beside that model. So the current folder isn't
  // searched for it: a file of the same name there would be a different one.
  std::string found;
  if (!slash || search->name.find('/') != std::string::npos) {
    found = drcpFileFindSrcFileTest(search, search->name);
  }
  if (!found.empty() || search->name[0] == '/') return found;

  if (slash) {
    found = drcpFileFindSrcFileTest(search, std::string(reference, slash + 1) + search->name);
    if (!found.empty()) return found;
  }

  for (const std::string& path : searchPaths(search->recipe)) {
    if (path.ends_with(kBelow)) {
      found = testBelow(search, path.substr(0, path.size() - strlen(kBelow)));
    } else {
      found =
          drcpFileFindSrcFileTest(search, path + (path.ends_with('/') ? "" : "/") + search->name);
    }
    if (!found.empty()) return found;
  }
  return "";
}

struct SourceName {
  explicit SourceName(const char* text) {
    char *namePart, *extensionPart, *workspacePart;
    dpgSourceNameParse(text, &namePart, &extensionPart, &workspacePart, nullptr, nullptr);
    name.reset(namePart);
    extension.reset(extensionPart);
    workspace.reset(workspacePart);
  }
  dpgOwned<char> name, extension, workspace;
};

}  // namespace

void drcpFolderTreesFree(drcpFolderTrees* trees) { delete trees; }

char* drcpFileFindSourceFile(drcpFile* recipe, const char* sourceName, const char* reference) {
  SourceName source(sourceName);
  if (source.workspace) return source.name.release();
  if (!source.name || !*source.name) return nullptr;

  Search search = {recipe, source.extension.get(), source.name.get()};
  std::string found = testAll(&search, reference);

  if (!source.extension && drcpNodeFind(recipe->adapter, "rpext")) {
    const char* name = found.empty() ? source.name.get() : found.c_str();
    dpgOwned<char> again(drcpFileCreateSourceName(recipe, name, nullptr, nullptr, nullptr));
    dpgMonitor(drcpModule, DRCP_MONITOR_SOURCE, "drcpFileFindSourceFile %s%s - trying [%s]\n",
               found.empty() ? "failed" : "found ", found.c_str(), again.get());
    if (strstr(again.get(), ":RpExt:")) {
      char* better = drcpFileFindSourceFile(recipe, again.get(), reference);
      if (better) return better;
    }
  }
  return found.empty() ? nullptr : dpgStrdup(found.c_str());
}

char* drcpFileCreateSourceName(drcpFile* recipe, const char* fileName, const char* workspace,
                               const char* part, const char* form) {
  dregNode* patterns = drcpNodeFind(recipe->adapter, "rpext");
  for (int i = 0; patterns && fileName; i++) {
    const char* pattern = drcpNodeText(patterns, ("r" + std::to_string(i)).c_str(), "");
    if (!*pattern) break;
    dpgMonitor(drcpModule, DRCP_MONITOR_SOURCE_NAME,
               "drcpFileCreateSourceName matching [%s] with [%s]\n", fileName, pattern);
    drcpMatch match;
    if (!drcpPatternFind(recipe, pattern, fileName, 0, &match) || match.begin <= 0) continue;
    dpgMonitor(drcpModule, DRCP_MONITOR_SOURCE_NAME, "drcpFileCreateSourceName matched\n");
    std::string name(fileName, match.begin);
    return dpgSourceNameCreate(name.c_str(), pattern, workspace, part, form);
  }
  return dpgSourceNameCreate(fileName, nullptr, workspace, part, form);
}

const char* drcpFileSkipSourcePath(const drcpFile* recipe, const char* fileName) {
  for (std::string path : searchPaths(recipe)) {
    if (path.ends_with("...")) path.resize(path.size() - 3);
    if (path.empty() || strncmp(fileName, path.c_str(), path.size()) != 0) continue;
    const char* rest = fileName + path.size();
    if (path.back() == '/') return rest;
    if (*rest == '/') return rest + 1;
  }
  return nullptr;
}

void drcpGlobalAddSourceSearchPath(const char* path) {
  dpgMonitor(drcpModule, DRCP_MONITOR_GLOBAL, "drcpGlobalAddSourceSearchPath adding [%s]\n", path);
  globalPaths->push_back(path);
}
