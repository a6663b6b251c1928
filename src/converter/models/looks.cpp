#include "converter/models/looks.h"

#include <algorithm>
#include <cstdio>
#include <set>
#include <string>
#include <utility>

#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/entry/component.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/models/attributes.h"
#include "converter/models/face_texture.h"
#include "converter/models/passes.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/string_table.h"
#include "foundation/dpg/text.h"
#include "structure/dapp/appearance.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/assembly/overrides.h"
#include "structure/dvf/file.h"
#include "structure/dvf/output/output_selection.h"

namespace {

using Path = std::vector<int32_t>;

bool coversModel(const dtarnPaint& paint) { return paint.path.empty() && paint.faceId == -1; }

// Returns whether the last paint is for the whole model. None of the appearances around the model
// is seen then, and neither are those of its faces.
bool endsWithModel(const std::vector<dtarnPaint>& paints) {
  return !paints.empty() && coversModel(paints.back());
}

bool isTextured(const dtarnPaint& paint) { return dtarnIsTextured(paint.look.get()); }

// ---- What an assembly says

dtarnPaint readTarget(const ZemAppliedItem& applied) {
  const ZemModelitem& item = applied.item;
  dtarnPaint paint = {{applied.path.ids, applied.path.ids + applied.path.count}, -1, nullptr};
  if (item.id == -1) return paint;
  if (item.type == ZEM_ITEM_SURFACE || !dtarnIsComponent(&item)) {
    paint.faceId = item.id;
  } else if (paint.path.empty()) {
    paint.path = {item.id};
  }
  return paint;
}

// Asks for the texture that the current assembly gives one of its components. The host's list of
// appearances has only the colours.
void addTexture(dtarnFile* job, dtarnPaint* paint) {
  ZemModelitem item = {};
  if (!job->textureFlags || paint->path.size() != 1 || paint->faceId != -1 ||
      ZemModelitemInit(job->model->model, paint->path[0], ZEM_ITEM_PART, &item) != 0) {
    return;
  }
  dtarnItemAppearancePtr look = dtarnItemAppearanceGet(job, ZEM_ITEM_MODEL, paint->path[0], &item);
  if (dtarnIsTextured(look.get())) paint->look = std::move(look);
}

std::vector<dtarnPaint> readOwnPaints(dtarnFile* job) {
  const dtarnModel* model = job->model;
  dtarnHostArray<ZemAppliedItem> items;
  dtarnHostArray<ZemAppearanceProps> props;
  dtarnHostArray<void> unused;
  ZemTexturePlacement* placements = nullptr;
  int status = ZemMdlAppliedSurfacepropsGet(model->model, &items.data, &props.data, &placements,
                                            &unused.data);
  if (status == 0 && !(items.measure() && props.measure())) status = ZEM_TK_GENERAL_ERROR;
  std::vector<dtarnPaint> paints;
  if (status == 0) {
    paints = dtarnReadPaints(job, items.data, props.data, std::min(items.count, props.count));
    std::stable_sort(paints.begin(), paints.end(), dtarnPaintCovers);
    for (dtarnPaint& paint : paints) addTexture(job, &paint);
  } else if (status != ZEM_TK_E_NOT_FOUND) {
    dpgWarning(1, "Failed to get appearance override info for %s, [%d]\n", model->modelName.c_str(),
               status);
  }
  if (placements) ZemMdlAppliedTextureplacementpropsArrayFree(&placements);
  return paints;
}

// The components and faces for which an appearance has been found.
class Painted {
 public:
  // Returns false if an appearance of the item itself or of a component around it has been added
  // before.
  bool add(const dtarnPaint& paint) {
    for (size_t length = 0; length <= paint.path.size(); length++) {
      const auto end = paint.path.begin() + static_cast<std::ptrdiff_t>(length);
      if (items_.contains({{paint.path.begin(), end}, -1})) return false;
    }
    return items_.insert({paint.path, paint.faceId}).second;
  }

 private:
  std::set<std::pair<Path, int32_t>> items_;
};

// ---- What the debug log says

std::string describe(const dtarnItemAppearance* look) {
  if (!look) return "no colour";
  const double* rgb = look->props.color;
  char colour[96];
  snprintf(colour, sizeof colour, "red %g green %g blue %g", rgb[0], rgb[1], rgb[2]);
  return dtarnIsTextured(look) ? colour + (" under " + look->picture) : colour;
}

// Tells who gives a face of the current model its look.
dtarnItemAppearancePtr told(const dtarnModel* model, int32_t faceId, dtarnItemAppearancePtr look,
                            const char* who) {
  if (dpgMonitorIsOn(DPG_MONITOR_APPLICATION, monitorColour.bit)) {
    monitorColour("Face %d of %s: %s, from %s\n", faceId, model->modelName.c_str(),
                  describe(look.get()).c_str(), look ? who : "nobody");
  }
  return look;
}

// Tells what the assemblies above a component say of it and of what is in it.
void tellPaints(const std::vector<dtarnPaint>& paints, const dtarnModel* child, const char* place) {
  if (!dpgMonitorIsOn(DPG_MONITOR_APPLICATION, monitorColour.bit)) return;
  for (const dtarnPaint& paint : paints) {
    std::string item = child->modelName;
    for (const int32_t id : paint.path) item += " component " + std::to_string(id);
    if (paint.faceId != -1) item += " face " + std::to_string(paint.faceId);
    monitorColour("%s: %s, from an assembly above, kept in %s\n", item.c_str(),
                  describe(paint.look.get()).c_str(), place);
  }
}

// ---- Where it is stored

// Returns whether the assembly's node can store an appearance of something in a component. The path
// or the face id that must be stored with it may not exist in the output. No path can lead through
// the nodes by which components are sorted, since these have no ids.
bool canStore(const dvfFile* file, const dtarnPaint& paint) {
  if (coversModel(paint)) return true;
  if (dtarnHasLevels(file)) return false;
  return paint.faceId == -1 || (!dtarnState.facesLackIds && dvfFileColourStorage(file).ofFaces);
}

void store(dtarnFile* job, const dtarnModel* child, const dtarnPaint& paint) {
  std::string path = child->node->id;
  for (const int32_t id : paint.path) path += ":" + std::to_string(id);
  const std::string face = paint.faceId == -1 ? "" : "A" + std::to_string(paint.faceId);
  if (!face.empty()) dtarnState.facesArePainted = true;
  job->file->overrideOrder = true;
  dvfAssemblyAddComponentAppearance(job->model->node,
                                    dtarnPropsAppearanceAdd(job, &paint.look->props), 1,
                                    dpgStringShare(path.c_str()), dpgNullIfEmpty(face));
}

void setColour(dtarnFile* job, dvfAssembly* node, const dtarnPaint& paint) {
  node->appearance = dtarnFileAddColour(job, paint.look.get());
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_FEATURE,
             "Got Component Forced Appearance [%s]\n",
             node->appearance ? node->appearance->name : "");
}

enum class Storage {
  kAssembly,   // in the node of the assembly around the component
  kComponent,  // in the component's own node
  kTriangles   // with what is in the component
};

// Chooses where the appearances of a component and of what is in it are stored. All go to the same
// place, since one in a node would cover those in the triangles below it.
Storage chooseStorage(const dvfFile* file, const std::vector<dtarnPaint>& paints,
                      dtarnPlace place) {
  const dvfColourStorage storage = dvfFileColourStorage(file);
  const Storage ofWhole = storage.ofPaths        ? Storage::kAssembly
                          : storage.ofComponents ? Storage::kComponent
                                                 : Storage::kTriangles;
  // Other jobs make the triangles, without these appearances. So the nodes store what they can.
  if (place == DTARN_PLACE_ELSEWHERE) return ofWhole;
  if (std::any_of(paints.begin(), paints.end(), isTextured)) return Storage::kTriangles;
  if (coversModel(paints[0])) return ofWhole;
  // Appearances of single things in the component would keep its occurrences from being shared,
  // unless the assembly stores them.
  const bool canStoreAll =
      storage.ofPaths && std::all_of(paints.begin(), paints.end(), [file](const dtarnPaint& paint) {
        return canStore(file, paint);
      });
  return canStoreAll && place == DTARN_PLACE_SHARED ? Storage::kAssembly : Storage::kTriangles;
}

// Returns what an assembly and those above it say of one of its components.
std::vector<dtarnPaint> paintsOf(const dtarnLooks& assembly, int32_t componentId) {
  const auto found = assembly.ofComponents.find(componentId);
  std::vector<dtarnPaint> paints;
  if (found != assembly.ofComponents.end()) paints = found->second;
  if (!endsWithModel(paints) && endsWithModel(assembly.paints)) {
    paints.push_back(assembly.paints.back());
  }
  return paints;
}

}  // namespace

std::string dtarnLooks::key() const {
  std::string key;
  const auto add = [&key](const auto& value) {
    key.append(reinterpret_cast<const char*>(&value), sizeof value);
  };
  const auto addLook = [&add, &key](const dtarnItemAppearance& look) {
    add(look.props);
    if (!dtarnIsTextured(&look)) return;
    key.append(look.picture.c_str(), look.picture.size() + 1);
    add(look.placement);
    add(look.unit);
    ZemPoint3d matrix[3] = {};
    dtarnGetTextureMatrix(look, matrix);
    add(matrix);
  };
  add(paints.size());
  for (const dtarnPaint& paint : paints) {
    add(paint.path.size());
    for (const int32_t id : paint.path) add(id);
    add(paint.faceId);
    addLook(*paint.look);
  }
  if (own) addLook(*own);
  return key;
}

std::vector<dtarnPaint> dtarnReadPaints(dtarnFile* job, const ZemAppliedItem* items,
                                        const ZemAppearanceProps* props, int count) {
  std::vector<dtarnPaint> paints;
  for (int i = 0; i < count; i++) {
    dtarnPaint paint = readTarget(items[i]);
    paint.look = dtarnPropsItemAppearance(job, props[i]);
    if (paint.look) paints.push_back(std::move(paint));
  }
  return paints;
}

bool dtarnPaintCovers(const dtarnPaint& a, const dtarnPaint& b) {
  if (a.path.size() != b.path.size()) return a.path.size() > b.path.size();
  return a.faceId != -1 && b.faceId == -1;
}

void dtarnModelReadLook(dtarnFile* job) {
  dtarnModel* model = job->model;
  ZemModelitem item = {};
  ZemMdlToModelitem(model->model, &item);
  dtarnItemAppearancePtr look = dtarnItemAppearanceGet(job, ZEM_ITEM_MODEL, -1, &item);
  if (!look) return;
  if (!dtarnModelIsAssembly(model) || !dvfFileColourStorage(job->file).ofAssemblies ||
      dtarnIsTextured(look.get())) {
    model->looks.own = std::move(look);
    return;
  }
  dvfAssemblyDetailsMake(model->node)->defaultAppearance = dtarnFileAddColour(job, look.get());
  model->looks.own = nullptr;
}

// Finds out what the current assembly and those above it say of each of its components.
int dtarnModelReadPaints(dtarnFile* job) {
  dtarnModel* model = job->model;
  if (!model->model || !dtarnModelIsAssembly(model)) return 0;
  dtarnLooks& looks = model->looks;
  Painted painted;
  const auto handOut = [&](const dtarnPaint& paint) {
    if (!painted.add(paint) || paint.path.empty()) return;
    looks.ofComponents[paint.path[0]].push_back(
        {{paint.path.begin() + 1, paint.path.end()}, paint.faceId, paint.look});
  };
  std::for_each(looks.paints.begin(), looks.paints.end(), handOut);
  const std::vector<dtarnPaint> own = readOwnPaints(job);
  std::for_each(own.begin(), own.end(), handOut);
  return 0;
}

void dtarnComponentTakeLooks(dtarnFile* job, dtarnModel* child, dtarnPlace place) {
  const dtarnLooks& around = job->model->looks;
  std::vector<dtarnPaint> paints = paintsOf(around, child->path.ids[child->path.count - 1]);
  if (!endsWithModel(paints)) child->looks.own = around.own;
  if (paints.empty()) return;
  switch (chooseStorage(job->file, paints, place)) {
    case Storage::kAssembly:
      tellPaints(paints, child, "the assembly's node");
      for (const dtarnPaint& paint : paints) {
        if (canStore(job->file, paint)) store(job, child, paint);
      }
      break;
    case Storage::kComponent:
      tellPaints(paints, child, "the component's node");
      if (endsWithModel(paints)) setColour(job, child->node, paints.back());
      break;
    case Storage::kTriangles:
      tellPaints(paints, child, "the triangles");
      child->looks.paints = std::move(paints);
      break;
  }
}

dtarnItemAppearancePtr dtarnFaceLook(dtarnFile* job, int32_t faceId) {
  const dtarnModel* model = job->model;
  for (const dtarnPaint& paint : model->looks.paints) {
    if (paint.path.empty() && (paint.faceId == faceId || paint.faceId == -1)) {
      return told(model, faceId, paint.look, "an assembly above");
    }
  }
  ZemModelitem item = {};
  dtarnItemAppearancePtr look;
  if (ZemModelitemInit(model->model, faceId, ZEM_ITEM_SURFACE, &item) == 0) {
    look = dtarnItemAppearanceGet(job, ZEM_ITEM_PART, faceId, &item);
  }
  if (look) return told(model, faceId, std::move(look), "the face itself");
  const dtarnItemAppearancePtr& own = model->looks.own;
  const bool isFromModel = own && own->owner == model->model;
  return told(model, faceId, own, isFromModel ? "its model" : "an assembly around its model");
}

dtarnItemAppearancePtr dtarnModelPaint(const dtarnModel* model) {
  const std::vector<dtarnPaint>& paints = model->looks.paints;
  return endsWithModel(paints) ? paints.back().look : nullptr;
}

dtarnItemAppearancePtr dtarnModelLook(const dtarnModel* model) {
  const dtarnItemAppearancePtr paint = dtarnModelPaint(model);
  return paint ? paint : model->looks.own;
}
