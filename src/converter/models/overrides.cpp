// Converts the appearances that an assembly gives to items further down in the product. Current
// formats store them in the assembly's node. For other formats they are passed down to the items
// (dtarnModel::looksBelow). The geometry of these items then isn't shared with other occurrences.
#include <algorithm>
#include <string>

#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/entry/appearance.h"
#include "converter/entry/component.h"
#include "converter/entry/file.h"
#include "converter/models/face.h"
#include "converter/models/passes.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/string_table.h"
#include "foundation/dpg/text.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/overrides.h"
#include "structure/dvf/file.h"
#include "structure/dvf/file_attributes.h"
#include "structure/dvf/output/output_selection.h"

namespace {

// Reads to which item the assembly gives an appearance: a component, or a face of a component. The
// path is empty for a face of the assembly itself.
dtarnLookBelow readTarget(const ZemAppliedItem& applied) {
  dtarnLookBelow target = {{applied.path.ids, applied.path.ids + applied.path.count}, -1, nullptr};
  if (applied.item.id == -1) return target;
  if (target.path.empty() && dtarnIsComponent(&applied.item)) {
    target.path = {applied.item.id};
  } else {
    target.faceId = applied.item.id;
  }
  return target;
}

void addOverride(dtarnFile* job, const dtarnLookBelow& target, const ZemAppearanceProps& props) {
  std::string path;
  for (const int32_t id : target.path) path += (path.empty() ? "" : ":") + std::to_string(id);
  const std::string face = target.faceId == -1 ? "" : "A" + std::to_string(target.faceId);
  if (!face.empty()) dtarnState.facesArePainted = true;
  dvfAssemblyAddComponentAppearance(job->model->node, dtarnPropsAppearanceAdd(job, &props), 1,
                                    dpgStringShare(path.c_str()), dpgNullIfEmpty(face));
}

// The recipe can sort the components of an assembly by attributes such as the material. Returns
// whether it does. Then there are further nodes between the assembly and its components, which have
// no ids, so no path can lead through them.
bool hasLevels(const dvfFile* file) {
  const uint32_t* flags = file->attributeFlags;
  return std::any_of(flags, flags + file->attributeCount,
                     [](uint32_t bits) { return bits & (1u << DVF_ATTRIBUTES_LEVEL); });
}

bool isComponentOfIts(const dtarnLookBelow& target) {
  return target.path.size() == 1 && target.faceId == -1;
}

// An assembly can give an appearance to a component or face below it. Returns whether this is
// stored in the assembly's node. Older formats can't do that. It is also impossible if the path or
// the face id that must be stored with the appearance doesn't exist in the output.
bool canOverride(const dvfFile* file, const dtarnLookBelow& target) {
  if (file->outputLevel < DVF_LEVEL_ED_V3A) return false;
  if (isComponentOfIts(target)) return true;
  return !hasLevels(file) && (target.faceId == -1 || !dtarnState.facesLackIds);
}

// Returns the look that the assembly gives one of its components, if that has a texture, else null.
dtarnItemAppearancePtr getTexturedLook(dtarnFile* job, int32_t componentId) {
  ZemModelitem item = {};
  if (!job->textureFlags ||
      ZemModelitemInit(job->model->model, componentId, ZEM_ITEM_PART, &item) != 0) {
    return nullptr;
  }
  dtarnItemAppearancePtr look = dtarnItemAppearanceGet(job, ZEM_ITEM_MODEL, componentId, &item);
  return dtarnIsTextured(look.get()) ? look : nullptr;
}

// Returns whether an assembly further up in the product has given an appearance to the component
// that contains the item. `fromAbove` tells how many of the model's looksBelow come from there.
bool isPaintedFromAbove(const dtarnModel& model, size_t fromAbove, const dtarnLookBelow& item) {
  const auto begin = model.looksBelow.begin();
  return std::any_of(begin, begin + static_cast<std::ptrdiff_t>(fromAbove),
                     [&item](const dtarnLookBelow& look) {
                       return look.faceId == -1 && look.path.size() <= item.path.size() &&
                              std::equal(look.path.begin(), look.path.end(), item.path.begin());
                     });
}

void paint(dtarnFile* job, const ZemAppliedItem& applied, const ZemAppearanceProps& props,
           size_t fromAbove) {
  dtarnModel* model = job->model;
  dtarnLookBelow target = readTarget(applied);
  if (target.path.empty()) return;
  // A texture is stored in the triangles, and a colour in the assembly's node would cover it.
  if (dtarnIsTextured(dtarnComponentLook(model).get())) return;
  if (isComponentOfIts(target)) target.look = getTexturedLook(job, target.path[0]);
  if (target.look) return model->looksBelow.push_back(std::move(target));
  // An outer assembly may have given a colour to this whole assembly or to the component. That
  // colour takes precedence, so the assembly's own colours are ignored. The first isn't done if the
  // assembly's converted model is shared with other occurrences, because these don't have that
  // colour.
  const bool isShared = model->mode != DTARN_MODE_FULL && model->mode != DTARN_MODE_INLINE;
  if (!isShared && model->componentAppearance) return;
  if (isPaintedFromAbove(*model, fromAbove, target)) return;
  // In other viewers' files, whatever lies deeper must have its appearance itself.
  const bool isStored = canOverride(job->file, target);
  if (isStored) addOverride(job, target, props);
  if (isStored && !dvfFileIsForOtherViewers(job->file)) return;
  if (isComponentOfIts(target)) return;  // already stored in dtarnModel::componentAppearance
  // The triangles get the colour, but a colour of the whole component is painted over them. So the
  // node stores the face's colour, too: the component is converted anew, and its faces then have
  // ids.
  if (!isStored && target.faceId != -1 && job->file->outputLevel >= DVF_LEVEL_ED_V3A &&
      !hasLevels(job->file)) {
    addOverride(job, target, props);
  }
  target.look = dtarnPropsItemAppearance(job, props);
  if (target.look) model->looksBelow.push_back(std::move(target));
}

}  // namespace

int dtarnModelAddOverrides(dtarnFile* job) {
  const dtarnModel* model = job->model;
  if (!model->model || !dtarnModelIsAssembly(model)) return 0;
  dtarnHostArray<ZemAppliedItem> items;
  dtarnHostArray<ZemAppearanceProps> props;
  dtarnHostArray<void> unused;
  ZemTexturePlacement* placements = nullptr;
  int status = ZemMdlAppliedSurfacepropsGet(model->model, &items.data, &props.data, &placements,
                                            &unused.data);
  if (status == 0 && !(items.measure() && props.measure())) status = ZEM_TK_GENERAL_ERROR;
  if (status == 0) {
    if (items.count > 0) job->file->overrideOrder = true;
    const size_t fromAbove = model->looksBelow.size();
    for (int i = 0; i < items.count && i < props.count; i++) {
      paint(job, items.data[i], props.data[i], fromAbove);
    }
  } else if (status != ZEM_TK_E_NOT_FOUND) {
    dpgWarning(1, "Failed to get appearance override info for %s, [%d]", model->modelName.c_str(),
               status);
  }
  if (placements) ZemMdlAppliedTextureplacementpropsArrayFree(&placements);
  return 0;
}
