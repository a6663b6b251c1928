#include "converter/models/part.h"

#include <cmath>

#include "converter/entry/file.h"
#include "converter/entry/host.h"
#include "converter/models/face.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/monitor.h"
#include "structure/dvf/assembly.h"
#include "structure/dvf/assembly_details.h"
#include "structure/dvf/body.h"
#include "structure/dvf/file.h"
#include "structure/dvf/file_attributes.h"
#include "structure/dvf/output.h"
#include "structure/dvf/output_selection.h"
#include "structure/dvf/tolerance.h"

namespace {

constexpr uint32_t kMonitor = 0x200;
constexpr int kAccuracyAbsolute = 2;

// The size of the model decides how finely it is tessellated, unless the recipe does.
void readOutline(dtarnFile* job) {
  if (!(job->file->toleranceFlags & DVF_TOLERANCE_RELATIVE)) return;
  dtarnModel* model = job->model;
  ZemPoint3d corners[2] = {};
  if (ZemSolidOutlineGet(model->model, corners) != 0) {
    dpgWarning(1, "ZemSolidOutlineGet failed in dtarnFileConvertPart\n");
    return;
  }
  double size[3];
  for (int i = 0; i < 3; i++) {
    model->outline[i] = corners[0][i];
    model->outline[3 + i] = corners[1][i];
    size[i] = corners[1][i] - corners[0][i];
  }
  dvfFileSetSourceSize(job->file, sqrt(size[0] * size[0] + size[1] * size[1] + size[2] * size[2]));
  dpgMonitor(DPG_MONITOR_APPLICATION, kMonitor, "OutLine {%g,%g,%g} {%g,%g,%g} size {%g,%g,%g}\n",
             corners[0][0], corners[0][1], corners[0][2], corners[1][0], corners[1][1],
             corners[1][2], size[0], size[1], size[2]);
}

void readBoardFlag(dtarnModel* model) {
  int flag = 0;
  if (ZemMdlIsEcadBoard(model->model, &flag) != 0) {
    dpgWarning(1, "ZemMdlIsEcadBoard failed in dtarnFileConvertPart\n");
  }
  model->ecadBoard = flag != 0;
}

int convertFaces(dtarnFile* job) {
  dpgMonitor(DPG_MONITOR_APPLICATION, kMonitor, "Converting solid faces\n");
  job->file->context.bodyKind = DVF_BODY_SOLID;
  if (ZemSolidSurfaceVisit(job->model->model, dtarnFileConvertQuiltSurface, nullptr, job) ==
      ZEM_TK_GENERAL_ERROR) {
    return dpgError(56233, 2, "ZemSolidSurfaceVisit returned a general error\n");
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, kMonitor, "Converted solid faces\n");
  return 0;
}

// Dimensions are laid out by the default view.
void readDefaultView(dtarnModel* model) {
  model->defaultView = nullptr;
  if (ZemViewNameToView(model->model, u"DEFAULT", &model->defaultView) != 0) {
    dpgWarning(1, "Failed to get the DEFAULT View - dimension conversion may fail\n");
    return;
  }
  double m[16] = {};
  if (!dpgMonitorIsOn(DPG_MONITOR_APPLICATION, kMonitor) ||
      ZemViewMatrixGet(model->model, model->defaultView, m) != 0) {
    return;
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, kMonitor, "DEFAULT View matrix:\n");
  for (int row = 0; row < 4; row++) {
    dpgMonitor(DPG_MONITOR_APPLICATION, kMonitor, "    [%d] \t %7.2f \t %7.2f \t %7.2f \t %7.2f\n",
               row, m[4 * row], m[4 * row + 1], m[4 * row + 2], m[4 * row + 3]);
  }
}

void readAccuracy(const dtarnFile* job) {
  const dvfFile* file = job->file;
  int type = 0;
  double value = 0;
  if (ZemSolidAccuracyGet(job->model->model, &type, &value) != 0 || type != kAccuracyAbsolute) {
    return;
  }
  if ((file->unitFlags & DVF_UNIT_SCALED) && file->shapeFormat >= DVF_SHAPE_OL_V8) {
    value *= file->scale;
  }
  dvfAssemblyDetailsMake(job->model->node)->tolerance = value;
}

}  // namespace

int dtarnFileConvertPart(dtarnFile* job) {
  dtarnModel* model = job->model;
  readOutline(job);
  readBoardFlag(model);
  if ((job->file->outputFlags & DVF_OUTPUT_SOLID) && convertFaces(job) != 0) return -1;
  readDefaultView(model);
  readAccuracy(job);
  dvfFileDeleteAttributeValue(job->file, job->attributes[DTARN_ATTR_LAYER]);
  return model->node->shape ? dvfFileOutputAssemblyShape(job->file, model->node) : 0;
}
