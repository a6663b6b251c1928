#include "structure/dvf/source.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <unordered_map>
#include <vector>

#include "foundation/dpg/convert.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/text.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"
#include "structure/dvf/module.h"
#include "structure/dvf/output/formats.h"

// The structure file has source records for the models that the job uses. This index finds those of
// a model quickly, because an assembly may ask for the models of a hundred thousand components.
// Records of the same model are in the order of the file's list.
struct dvfSourceIndex {
  std::unordered_map<std::string, std::vector<dvfSource*>> records;
};

namespace {

std::string key(const char* path, const char* workspace, const char* part, const char* form) {
  std::string key;
  for (const char* text : {path, workspace, part, form}) {
    if (text) key.append("=").append(text);
    key.push_back('\0');
  }
  return key;
}

std::string masked(const char* workspace) {
  if (!workspace) return "<NULL>";
  std::string text(strlen(workspace) + 4, '\0');
  dpgPasswordMask(workspace, text.data(), text.size());
  return text.c_str();
}

// Returns an output name without the extension of a structure file, such as ".kss". Names with any
// other extension don't change.
std::string withoutExtension(const char* outputName) {
  const std::string base = outputName;
  const size_t dot = base.rfind('.');
  const bool hasExtension = dot != std::string::npos && dot > base.rfind('/') + 1;
  return hasExtension && dvfFormatOfStructure(base) ? base.substr(0, dot) : base;
}

// The job has a record for each model or texture file, whose kind can say that the file is missing.
// This function is called when the file is requested as another `kind`. Returns true if the same
// record can be used; its kind may be changed for that. Returns false if a separate record is
// needed.
bool reconcile(dvfSource* source, int32_t kind) {
  if (dvfIsTextureKind(source->kind) || dvfIsTextureKind(kind)) {
    if (kind == DVF_SOURCE_TEXTURE && source->kind == DVF_SOURCE_TEXTURE_MISSING) {
      source->kind = kind;
      return true;
    }
    return kind == DVF_SOURCE_TEXTURE_MISSING && source->kind == DVF_SOURCE_TEXTURE;
  }
  if (kind == DVF_SOURCE_SELF || source->kind == DVF_SOURCE_SELF) return false;
  if (source->kind == DVF_SOURCE_SEPARATE || source->kind == DVF_SOURCE_MISSING) {
    if (kind == DVF_SOURCE_MODEL || kind == DVF_SOURCE_SEPARATE) {
      source->kind = kind;
      return true;
    }
    return kind == DVF_SOURCE_MISSING;
  }
  return source->kind == DVF_SOURCE_MODEL;
}

bool outputNameFits(const dvfSource* source, int32_t kind, const std::string& outputName) {
  if (source->outputName && outputName == source->outputName) return true;
  return source->kind == DVF_SOURCE_SEPARATE && kind == DVF_SOURCE_MODEL && source->outputName &&
         strcmp(source->outputName, dpgFileNameSkipPath(outputName.c_str())) == 0;
}

dvfSource* append(dvfFile* file, int32_t kind, const char* path, const char* workspace,
                  const char* part, const char* form, const char* outputName) {
  auto* source = static_cast<dvfSource*>(dpgCalloc(1, sizeof(dvfSource)));
  source->kind = kind;
  source->level = dvfDriver.levelGet();
  source->path = dpgStrdup(path);
  source->workspace = dpgStrdup(workspace);
  source->part = dpgStrdup(part);
  source->form = dpgStrdup(form);
  source->outputName = dpgStrdup(outputName);
  (file->lastSource ? file->lastSource->next : file->sources) = source;
  file->lastSource = source;
  if (!file->sourceIndex) file->sourceIndex = new dvfSourceIndex;
  file->sourceIndex->records[key(path, workspace, part, form)].push_back(source);
  return source;
}

}  // namespace

dvfSource* dvfFileFindSource(dvfFile* file, int32_t kind, const char* path, const char* workspace,
                             const char* part, const char* form, const char* outputName,
                             bool create) {
  const bool monitor = dpgMonitorIsOn(dvfModule, DVF_MONITOR_SETUP);
  if (monitor) {
    dpgMonitor(dvfModule, DVF_MONITOR_SETUP, "Looking for source %d [%s] [%s] [%s] [%s] [%s]\n",
               kind, dpgShown(path), masked(workspace).c_str(), dpgShown(part), dpgShown(form),
               dpgShown(outputName));
  }
  const std::string outputBase = outputName ? withoutExtension(outputName) : "";
  if (outputName) outputName = outputBase.c_str();

  if (file->sourceIndex) {
    const auto found = file->sourceIndex->records.find(key(path, workspace, part, form));
    if (found != file->sourceIndex->records.end()) {
      for (dvfSource* source : found->second) {
        if (source->kind == DVF_SOURCE_EXTERNAL) continue;
        if (monitor) {
          dpgMonitor(dvfModule, DVF_MONITOR_SETUP,
                     "Source Cmp with %x %d [%s] [%s] [%s] [%s] [%s]\n", dvfTag(source),
                     source->kind, dpgShown(source->path), masked(source->workspace).c_str(),
                     dpgShown(source->part), dpgShown(source->form), dpgShown(source->outputName));
        }
        if (outputName && !outputNameFits(source, kind, outputBase)) continue;
        if (source->kind != kind) {
          if (!create) continue;
          if (!reconcile(source, kind)) {
            // The structure file has a record for each model. Two records of different kinds for
            // one model are usually a mistake, so there is a warning. Only records of the kind
            // SELF, which stand for the model of a single node, can exist beside others. An example
            // is an occurrence that a simplified representation (a version of the assembly with
            // less detail) changes.
            if (kind != DVF_SOURCE_SELF && source->kind != DVF_SOURCE_SELF) {
              dpgWarning(1, "Source [%s] has incompatible types (%d %d)\n",
                         dpgShown(path ? path : outputName), source->kind, kind);
            }
            continue;
          }
        }
        source->level = std::min(source->level, dvfDriver.levelGet());
        return source;
      }
    }
  }
  if (!create) {
    dpgMonitor(dvfModule, DVF_MONITOR_SETUP, "No match found\n");
    return nullptr;
  }
  dvfSource* source = append(file, kind, path, workspace, part, form, outputName);
  dpgMonitor(dvfModule, DVF_MONITOR_SETUP, "Created new source: %x\n", dvfTag(source));
  return source;
}

bool dvfFileHasSeparateModels(const dvfFile* file) {
  const dvfSource* source = file->sources;
  while (source && source->kind != DVF_SOURCE_SEPARATE) source = source->next;
  return source != nullptr;
}

dvfSource* dvfFileAddExternalReference(dvfFile* file, const char* name, const char* target) {
  if (file->sourceIndex) {
    const auto found = file->sourceIndex->records.find(key(name, nullptr, nullptr, nullptr));
    if (found != file->sourceIndex->records.end()) {
      for (dvfSource* source : found->second) {
        if (source->kind == DVF_SOURCE_EXTERNAL && dpgStrcmp(source->outputName, target) == 0) {
          return source;
        }
      }
    }
  }
  dpgMonitor(dvfModule, DVF_MONITOR_SETUP, "Creating External Reference [%s] [%s]\n",
             dpgShown(name), dpgShown(target));
  return append(file, DVF_SOURCE_EXTERNAL, name, nullptr, nullptr, nullptr, target);
}

char* dvfSourceDisplayName(const dvfSource* source) {
  const char* name = source->part && *source->part ? source->part : source->path;
  if (!name) name = source->outputName ? source->outputName : "unnamed";
  return dpgStringSystemToDapiDup(dpgFileNameSkipPath(name));
}

void dvfFileFreeSources(dvfFile* file) {
  while (dvfSource* source = file->sources) {
    file->sources = source->next;
    free(source->path);
    free(source->workspace);
    free(source->part);
    free(source->form);
    free(source->outputName);
    free(source);
  }
  file->lastSource = nullptr;
  delete file->sourceIndex;
  file->sourceIndex = nullptr;
}
