// Opening, merging and closing recipes.
#include "foundation/drcp/recipe.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "foundation/dpg/charset.h"
#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/regex.h"
#include "foundation/dpg/system.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/check.h"
#include "foundation/drcp/hooks.h"
#include "foundation/drcp/recipe_private.h"
#include "foundation/drcp/settings_table.h"
#include "foundation/dreg/registry.h"
#include "platform/plat/file.h"
#include "platform/plat/find.h"
#include "platform/plat/lasting.h"
#include "platform/plat/trees.h"

int32_t drcpModule = 0;

namespace {

constexpr int kVersion = 5;

using Setting = std::pair<std::string, std::string>;  // path and value
plat::Lasting<std::vector<Setting>> forcedValues;
plat::Lasting<std::string> foreignFolder;              // of drcpForeignFolderSet
plat::Lasting<std::vector<std::string>> foreignFiles;  // of drcpForeignFolderSet

struct CloseRegistry {
  void operator()(dregNode* root) const { dregClose(root); }
};
using Registry = std::unique_ptr<dregNode, CloseRegistry>;

// Removes all settings that a recipe (settings file) from a foreign source must not make: those
// that name or choose a file, folder or program, and unknown ones. The recipe beside a model is
// such a source. `place` is the path of `node`, and `overlay` the name of the recipe for warnings.
void keepHarmlessSettings(dregNode* node, const std::string& place, const char* overlay) {
  dregValue* next = nullptr;
  for (dregValue* value = node->firstValue; value; value = next) {
    next = value->next;
    const std::string path = place + value->name;
    const drcpSetting* setting = drcpSettingFind(path.c_str());
    if (setting && setting->kind < DRCP_FILE) continue;
    if (setting) {
      dpgWarning(1,
                 "Ignoring \"%s\" of [%s]: a recipe beside a model or in an archive can't set it\n",
                 setting->name, overlay);
    }
    dregValueDelete(value);
  }
  for (dregNode* child = node->firstChild; child; child = child->next) {
    keepHarmlessSettings(child, place + child->name + "/", overlay);
  }
}

bool isForeignFile(const char* path) {
  return std::any_of(foreignFiles->begin(), foreignFiles->end(),
                     [&](const std::string& file) { return plat::SameFile(file.c_str(), path); });
}

// Returns the harmless settings of a recipe (settings file) that another one includes, if it is
// foreign. Returns null for any other file, which is then read with all its settings.
dregNode* openForeignIncluded(const char* path) {
  if (!isForeignFile(path)) return nullptr;
  dregNode* contents = dregOpenForeign(path);
  if (!contents) return dregOpen(nullptr, nullptr);
  keepHarmlessSettings(contents, "", path);
  return contents;
}

// Checks the settings `contents` of the recipe (settings file) `path`, and merges them over those
// in `root`. If the recipe is foreign, only its harmless settings count.
void layOver(dregNode* root, dregNode* contents, const std::string& path, bool isForeign = false) {
  drcpSettingsCheck(contents, root, path);
  if (isForeign) keepHarmlessSettings(contents, "", path.c_str());
  idregNodeMerge(root, contents);
}

const char* modeName() {
  switch (drcpHooks.orientationGet()) {
    case DRCP_ORIENTATION_MOCKUP:
      return "mockup";
    case DRCP_ORIENTATION_COLLABORATION:
      return "qavconnect";
    default:
      return nullptr;
  }
}

std::string identityOf(const dregNode* root) { return drcpFileGetString(root, "file", ""); }

bool isVersion(const dregNode* root) { return drcpFileGetInteger(root, "ver", 0) == kVersion; }

// Returns true when an overlay, a settings file that changes the settings of another one, fits this
// program version. A version that begins with "*" fits any.
bool isOverlayVersion(const dregNode* root) {
  return drcpFileGetString(root, "ver", "")[0] == '*' || isVersion(root);
}

// Returns the node whose setting "ver" is the version of an overlay, a settings file that changes
// the settings of another one. An overlay without that setting has the version of the recipe `root`
// over which it is merged.
const dregNode* versionOf(const dregNode* overlay, const dregNode* root) {
  return dregNodeGetValue(overlay, "ver", nullptr) ? overlay : root;
}

bool mergeMode(dregNode* root, const std::string& program, const std::string& mode,
               const std::string& path) {
  dpgMonitor(drcpModule, DRCP_MONITOR_OPEN, "Opening %s recipe [%s]\n", mode.c_str(), path.c_str());
  const Registry overlay(dregOpen(nullptr, path.c_str(), openForeignIncluded));
  if (!overlay) {
    dpgError(10003, 1, "Failed to load \"%s\" %s overlay recipe file [%s]\n", program.c_str(),
             mode.c_str(), path.c_str());
    return false;
  }
  if (identityOf(overlay.get()) != program + "-" + mode + "-rcp" ||
      !isVersion(versionOf(overlay.get(), root))) {
    dpgError(10004, 1, "Incompatible \"%s\" %s recipe [%s]\nPlease re-install\n", program.c_str(),
             mode.c_str(), path.c_str());
    return false;
  }
  layOver(root, overlay.get(), path);
  return true;
}

// `installed` is the folder of the installed recipes. These are never foreign, even if a job has
// come into a folder that contains the installation.
bool mergeUser(dregNode* root, const std::string& program, const std::string& path,
               const std::string& installed) {
  const bool isForeign = isForeignFile(path.c_str()) ||
                         (!foreignFolder->empty() && plat::LiesIn(path, *foreignFolder) &&
                          !plat::LiesIn(path, installed));
  const Registry overlay(isForeign ? dregOpenForeign(path.c_str())
                                   : dregOpen(nullptr, path.c_str(), openForeignIncluded));
  if (!overlay) {
    dpgError(10006, 1, "Failed to load recipe file [%s]\n", path.c_str());
    return false;
  }
  const std::string identity = identityOf(overlay.get());
  if (identity.empty() || !*drcpFileGetString(overlay.get(), "ver", "")) {
    dpgError(10007, 1, "[%s] does not appear to be a recipe file\n", path.c_str());
    return false;
  }
  if (!isOverlayVersion(overlay.get())) {
    dpgError(10008, 1, "Recipe file [%s] is out of date\nPlease use rcpedit to up date\n",
             path.c_str());
    return false;
  }
  if (identity != program + "-rcp" && identity != program + "-ksr" && identity != "*-rcp") {
    dpgError(10009, 1, "Recipe file [%s] does not appear to be for \"%s\"\n", path.c_str(),
             program.c_str());
    return false;
  }
  layOver(root, overlay.get(), path, isForeign);
  return true;
}

// Finds the often used nodes and switches of a recipe (a tree of settings) again, since a settings
// file that was merged into it may have changed them.
void takeNodes(drcpFile* recipe) {
  recipe->adapter = drcpNodeFind(recipe->root, "adapter");
  recipe->addFilter = drcpFileGetInteger(recipe->adapter, "addFilter", 0) != 0;
  recipe->addSplit = drcpFileGetInteger(recipe->adapter, "addSplit", 0) != 0;
  recipe->filter = dregNodeGetCreateChildFromName(recipe->root, "filter", recipe->addFilter);
  recipe->split = dregNodeGetCreateChildFromName(recipe->root, "split", recipe->addSplit);
}

// Returns the names of the recipes (settings files) that a user can choose, separated by commas,
// such as "exact.rcp, levels.rcp".
std::string listRecipes(const std::string& directory) {
  std::string names;
  for (const plat::FoundFile& file : plat::Find(directory + "*.rcp")) {
    names += (names.empty() ? "" : ", ") + file.name;
  }
  return names;
}

}  // namespace

void drcpInit() {
  if (drcpModule) return;
  dregInit();
  drcpModule = dpgMonitorModuleRegister("drcp");
  dpgMonitorModuleSetInfo(
      drcpModule, "Recipe File Library", DPG_VERSION,
      "1 opened recipes, 2 settings for all recipes, 10 recipes beside models, 20 their names");
}

dregNode* drcpNodeFind(dregNode* parent, const char* name) {
  return parent ? dregNodeGetCreateChildFromName(parent, name, false) : nullptr;
}

std::string drcpDirectory(const char* programName) {
  std::string variable = programName;
  dpgStrupr(variable.data());
  variable = "KSTEL_" + variable + "_RECIPE";
  if (const char* set = dpgGetenv(variable.c_str())) {
    std::string directory = set;
    dpgFileNameToSlashes(directory.data());
    if (directory.back() != '/') directory += '/';
    return directory;
  }
  dpgOwned<char> root(dpgRootDirectoryGet());
  if (root) return std::string(root.get()) + "/recipe/";
  dpgError(10000, 1, "Failed to load default recipe - $KSTEL_HOME has not been set\n");
  return "";
}

drcpFile* drcpFileOpen(const char* programName, const char* userOverlay) {
  const std::string program = programName;
  const std::string directory = drcpDirectory(programName);
  if (directory.empty()) return nullptr;

  std::string path = directory + program + ".ksr";
  dpgMonitor(drcpModule, DRCP_MONITOR_OPEN, "Opening default recipe [%s]\n", path.c_str());
  Registry root(dregOpen(nullptr, path.c_str(), openForeignIncluded));
  if (!root) {
    dpgError(10001, 1, "Failed to load \"%s\" default recipe file [%s]\n", programName,
             path.c_str());
    return nullptr;
  }
  if (identityOf(root.get()) != program + "-ksr" || !isVersion(root.get())) {
    dpgError(10002, 1, "Incompatible \"%s\" default recipe [%s]\nPlease re-install\n", programName,
             path.c_str());
    return nullptr;
  }

  drcpSettingsCheck(root.get(), nullptr, path);

  if (const char* mode = modeName()) {
    path = directory + program + "_" + mode + ".rcp";
    if (!mergeMode(root.get(), program, mode, path)) return nullptr;
  }

  if (userOverlay) {
    dpgMonitor(drcpModule, DRCP_MONITOR_OPEN, "Opening user overlay recipe [%s]\n", userOverlay);
    path = userOverlay;
    if (!dpgFileExists(path.c_str())) path = directory + userOverlay;
    if (!dpgFileExists(path.c_str())) {
      dpgError(10005, 1, "Failed to locate recipe file [%s]\n", userOverlay);
      dpgPrint("It is neither a file nor in %s, which has %s\n", directory.c_str(),
               listRecipes(directory).c_str());
      return nullptr;
    }
    if (!mergeUser(root.get(), program, path, directory)) return nullptr;
  }

  if (!forcedValues->empty()) {
    const Registry forced(dregOpen(nullptr, nullptr));
    for (const auto& [valuePath, value] : *forcedValues) {
      drcpNodeSetValuePath(forced.get(), valuePath.c_str(), value.c_str());
    }
    layOver(root.get(), forced.get(), "-Dr");
  }
  drcpFile* recipe = static_cast<drcpFile*>(dpgCalloc(1, sizeof(drcpFile)));
  recipe->root = root.release();
  recipe->fileName = dpgFileNameCorrect(path.c_str());
  recipe->programName = dpgStrdup(programName);
  takeNodes(recipe);
  return recipe;
}

int drcpFileClose(drcpFile* recipe) {
  if (!recipe) return 0;
  if (recipe->modified) dregAppendAddedValues(recipe->root, recipe->fileName);
  dregClose(recipe->root);
  free(recipe->fileName);
  free(recipe->programName);
  dpgRegexFree(&recipe->expression);
  drcpFolderTreesFree(recipe->trees);
  free(recipe);
  return 0;
}

drcpFile* drcpFileCopy(const drcpFile* recipe) {
  drcpFile* copy = static_cast<drcpFile*>(dpgCalloc(1, sizeof(drcpFile)));
  *copy = *recipe;
  copy->root = dregCopy(recipe->root);
  copy->adapter = drcpNodeFind(copy->root, "adapter");
  copy->filter = recipe->filter ? drcpNodeFind(copy->root, "filter") : nullptr;
  copy->split = recipe->split ? drcpNodeFind(copy->root, "split") : nullptr;
  copy->fileName = dpgStrdup(recipe->fileName);
  copy->programName = dpgStrdup(recipe->programName);
  copy->expression = nullptr;
  copy->trees = nullptr;
  return copy;
}

int drcpFileOpenSourceOverlay(drcpFile* recipe, const char* directory) {
  std::string name =
      drcpFileGetString(recipe->adapter, "overlayFileName", "kstel_overlay_recipe.rcp");
  if (name.empty()) return 0;
  std::string path = directory;
  if (path.empty() || path.back() != '/') path += '/';
  path += name;
  // Look for the exact name only, which needs no listing of the folder. The folder may be that of
  // the output, so it would have to be listed again for each job.
  if (!plat::ExistsAsSpelt(path.c_str())) return 0;

  dpgMonitor(drcpModule, DRCP_MONITOR_OPEN, "Opening source overlay recipe [%s]\n", path.c_str());
  Registry overlay(dregOpenForeign(path.c_str()));
  std::string identity = overlay ? identityOf(overlay.get()) : "";
  if (identity != std::string(recipe->programName) + "-rcp" && identity != "*-rcp") {
    return dpgError(10010, 1, "[%s] does not appear to be an overlay recipe file for \"%s\"\n",
                    path.c_str(), recipe->programName);
  }
  if (!isOverlayVersion(versionOf(overlay.get(), recipe->root))) {
    return dpgError(10011, 1,
                    "Overlay recipe file [%s] is out of date\nPlease use rcpedit to up date\n",
                    path.c_str());
  }
  layOver(recipe->root, overlay.get(), path, true);
  recipe->sourceOverlay = true;
  takeNodes(recipe);
  return 1;
}

void drcpFileSetCharSets(const drcpFile* recipe) {
  const char* system = drcpFileGetString(recipe->adapter, "systemCharSet", "");
  if (*system) dpgCharSetInstall(system);
  dpgLanguageSetByName(drcpFileGetString(recipe->adapter, "language", nullptr));
  if (const char* set = drcpFileGetString(recipe->adapter, "charSet", nullptr)) {
    dpgCharSetInstall(set);
  }
}

void drcpGlobalSetValue(const char* path, const char* value) {
  dpgMonitor(drcpModule, DRCP_MONITOR_GLOBAL, "drcpGlobalSetValue adding [%s] [%s]\n", path, value);
  forcedValues->emplace_back(path, value);
  drcpWarnAgain();  // else the new value wouldn't be checked
}

void drcpGlobalForgetValues() { forcedValues->clear(); }

void drcpForeignFolderSet(const std::string& folder, const std::vector<std::string>& files) {
  *foreignFolder = folder;
  *foreignFiles = files;
}

void drcpNodeSetValuePath(dregNode* node, const char* path, const char* value) {
  std::string name = path;
  size_t slash = name.rfind('/');
  if (slash != std::string::npos) {
    node = dregNodeGetCreateChildFromName(node, name.substr(0, slash).c_str(), true);
    name.erase(0, slash + 1);
  }
  if (node) dregNodeSetCreateValue(node, name.c_str(), value);
}
