// Looks that an assembly gives to items below it. Today's formats keep them in the assembly's node.
#include <string>

#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/entry/appearance.h"
#include "converter/entry/file.h"
#include "converter/models/passes.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/string_table.h"
#include "foundation/dpg/text.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/overrides.h"
#include "structure/dvf/file.h"
#include "structure/dvf/output/output_selection.h"

namespace {

void addOverride(dtarnFile* job, const ZemAppliedItem& applied, const ZemAppearanceProps& props) {
  std::string path;
  for (int32_t i = 0; i < applied.path.count; i++) {
    path += (i ? ":" : "") + std::to_string(applied.path.ids[i]);
  }
  std::string itemName;
  if (applied.item.id != -1) {
    int type = 0;
    const bool isComponent =
        ZemFeatureTypeGet(&applied.item, &type) == 0 && type == ZEM_FEAT_COMPONENT && path.empty();
    if (isComponent) {
      path = std::to_string(applied.item.id);
    } else {
      itemName = "A" + std::to_string(applied.item.id);
    }
  }
  if (path.empty()) return;
  dvfAssemblyAddComponentAppearance(job->model->node, dtarnPropsAppearanceAdd(job, &props), 1,
                                    dpgStringShare(path.c_str()), dpgNullIfEmpty(itemName));
}

}  // namespace

int dtarnModelAddOverrides(dtarnFile* job) {
  const dtarnModel* model = job->model;
  if (!model->model || !dtarnModelIsAssembly(model) || job->file->outputLevel < DVF_LEVEL_ED_V3A) {
    return 0;
  }
  dtarnHostArray<ZemAppliedItem> items;
  dtarnHostArray<ZemAppearanceProps> props;
  dtarnHostArray<void> unused;
  ZemTexturePlacement* placements = nullptr;
  int status = ZemMdlAppliedSurfacepropsGet(model->model, &items.data, &props.data, &placements,
                                            &unused.data);
  if (status == 0 && !(items.measure() && props.measure())) status = ZEM_TK_GENERAL_ERROR;
  if (status == 0) {
    if (items.count > 0) job->file->overrideOrder = true;
    for (int i = 0; i < items.count && i < props.count; i++) {
      addOverride(job, items.data[i], props.data[i]);
    }
  } else if (status != ZEM_TK_E_NOT_FOUND) {
    dpgWarning(1, "Failed to get appearance override info for %s, [%d]", model->modelName.c_str(),
               status);
  }
  if (placements) ZemMdlAppliedTextureplacementpropsArrayFree(&placements);
  return 0;
}
