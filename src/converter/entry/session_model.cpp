#include "converter/entry/session_model.h"

#include <cstdlib>

#include "converter/client/host.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/text.h"

namespace {

constexpr char kComponent[] = ":SubComp:";

// Returns whether the request's workspace stands for the models that the host has already loaded.
// The name of such a workspace begins with "KS". Workspaces on servers and in packages can have
// such names, too, but a marker follows these.
bool isSession(const std::string& workspace) {
  const auto holds = [&workspace](const char* marker) {
    return workspace.find(marker) != std::string::npos;
  };
  return workspace.starts_with("KS") && !holds(":hdws:") && !holds(":pws:");
}

bool findCurrent(int32_t errorCode, ZemMdl* model) {
  if (ZemMdlCurrentGet(model) == 0 && *model) return true;
  dpgError(errorCode, 1, "Call to ZemMdlCurrentGet failed\n");
  return false;
}

// Looks among the models that the host has loaded for the one with the file name in `path`. The
// name must have an extension of three letters. Returns false after it has reported an error.
bool findNamed(const std::string& path, ZemMdl* model) {
  const std::string file = dpgFileNameSkipPath(path.c_str());
  constexpr size_t kExtension = 4, kLongest = 185;
  if (file.size() <= kExtension || file.size() > kLongest ||
      file[file.size() - kExtension] != '.') {
    dpgError(56130, 1, "Invalid model name given [%s]\n", file.c_str());
    return false;
  }
  const std::string name = dtarnUppered(file.substr(0, file.size() - kExtension));
  const std::string extension = file.substr(file.size() - kExtension + 1);
  const int32_t type = dtarnFileTypeFromExt(extension.c_str());
  if (ZemMdlnameInit(dtarnWide(name.c_str()).c_str(), type, model) == 0 && *model) return true;
  dpgError(56131, 1, "ZemMdlnameInit failed to find model %s %s %s %d\n", file.c_str(),
           name.c_str(), extension.c_str(), type);
  return false;
}

bool findComponent(const char* ids, dtarnSessionModel* found) {
  ZemAsmcomppath& path = found->path;
  dtarnComponentPathParse(ids, &path);
  path.owner = found->model;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB, "Got a Sub-component path %d deep\n",
             path.count);
  if (ZemAsmcomppathMdlGet(&path, &found->model) == 0 && found->model) return true;
  dpgError(56133, 1, "Call to ZemAsmcomppathMdlGet failed\n");
  return false;
}

// The user may see only some components of the model, in a simplified representation. Returns the
// name of this representation, or "" if there is none.
std::string activeRepresentation(ZemMdl model) {
  int modelType = 0, type = 0;
  if (ZemMdlTypeGet(model, &modelType) != 0) return "";
  if (modelType != ZEM_MDL_ASSEMBLY && modelType != ZEM_MDL_PART) return "";
  ZemSimprep& active = dtarnState.simprep;
  if (ZemSimprepActiveGet(model, &active) != 0) {
    dpgWarning(1, "Failed to get active Simprep\n");
    return "";
  }
  if (ZemSimprepTypeGet(&active, &type) != 0) dpgWarning(1, "Failed to get Simprep type\n");
  constexpr int kUserDefined = 1;
  if (type != kUserDefined) return "";

  dtarnState.simprepNamed = true;
  char16_t name[ZEM_NAME_SIZE] = {};
  // The conversion of an assembly needs the rules that hide or replace components.
  const bool hasRules = ZemSimprepdataGet(&active, &dtarnState.simprepData) == 0;
  if (modelType == ZEM_MDL_ASSEMBLY) {
    if (!hasRules) dpgWarning(1, "Failed to get the rules of the current Simprep\n");
    if (ZemModelitemNameGet(&active, name) != 0) name[0] = 0;
  } else if (hasRules) {
    ZemSimprepdataNameGet(dtarnState.simprepData, name);
  }
  if (name[0]) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB, "Current model is a Simprep [%s]\n",
               dtarnNarrow(name).c_str());
  } else {
    dpgWarning(1, "Failed to get name of current Simprep\n");
  }
  return dtarnNarrow(name);
}

}  // namespace

void dtarnComponentPathParse(const char* text, ZemAsmcomppath* path) {
  constexpr int32_t limit = sizeof path->ids / sizeof path->ids[0];
  path->count = 0;
  while (*text >= '0' && *text <= '9' && path->count < limit) {
    char* end;
    path->ids[path->count++] = static_cast<int32_t>(strtol(text, &end, 10));
    text = *end == '_' ? end + 1 : end;
  }
}

bool dtarnSessionModelFind(dtarnRequest* request, dtarnSessionModel* found) {
  const bool isComponent = request->part.starts_with(kComponent);
  if (!isComponent && !request->file.empty() && !isSession(request->workspace)) return true;

  if (!(request->file.empty() ? findCurrent(isComponent ? 56132 : 56134, &found->model)
                              : findNamed(request->file, &found->model))) {
    return false;
  }
  found->path.owner = found->model;
  if (isComponent) {
    const std::string ids = request->part.substr(sizeof kComponent - 1);
    request->part.clear();
    if (!findComponent(ids.c_str(), found)) return false;
  }

  bool isOwn = true;
  std::string workspace;
  if (dtarnObjectGetInfo(found->model, &request->file, &workspace, &isOwn) != 0) return false;
  request->workspace = workspace;
  if (!isOwn) request->part = dtarnModelNameExtGet(found->model);
  const std::string representation = activeRepresentation(found->model);
  if (request->form.empty()) request->form = representation;
  return true;
}

bool dtarnSessionVersionFind(const dtarnRequest& request, dtarnSessionModel* found) {
  const std::string name = request.part.empty()
                               ? dtarnNameWithoutVersion(dpgFileNameSkipPath(request.file.c_str()))
                               : request.part;
  const size_t dot = name.rfind('.');
  if (dot == std::string::npos) return false;
  const int type = dtarnFileTypeFromExt(name.c_str() + dot + 1);
  ZemMdl model = nullptr;
  const std::u16string wide = dtarnWide(dtarnUppered(name.substr(0, dot)).c_str());
  if (ZemMdlnameInit(wide.c_str(), type, &model) != 0 || !model) return false;
  std::string file;
  if (dtarnObjectGetInfo(model, &file, nullptr, nullptr) != 0 || file != request.file) return false;
  found->model = found->path.owner = model;
  return true;
}
