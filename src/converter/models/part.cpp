// Converts the content of a model itself, as opposed to its components. Also contains the short
// passes that read single properties from the host.
#include <cmath>

#include "converter/client/host.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/models/face.h"
#include "converter/models/face_texture.h"
#include "converter/models/passes.h"
#include "foundation/dpg/error.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/file.h"
#include "structure/dvf/file_attributes.h"
#include "structure/dvf/output/output.h"
#include "structure/dvf/output/output_selection.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/tolerance.h"

namespace {

bool hasGeometry(const dvfAssembly* node) {
  return (node->shape && node->shape->bodies) || node->firstChild;
}

}  // namespace

int dtarnFileConvertPart(dtarnFile* job) {
  dtarnModel* model = job->model;
  if (model->unplaced) return 0;
  if (dpgErrors.jobFailed) return -1;
  if (job->file->shapeWriterCount == 0) return 0;

  const bool converted = dtarnRunPasses(job, DTARN_STAGE_PART);
  model->edges.clear();
  dtarnForgetTexturedMeshes(job);
  if (!converted) return -1;
  dvfFileDeleteAttributeValue(job->file, job->attributes[DTARN_ATTR_LAYER]);
  if (model->lacksOutline && dtarnModelIsPart(model) && !hasGeometry(model->node)) {
    dpgWarning(1, "There is no geometry in %s\n", model->fileName.c_str());
  }
  const dtarnFaceHelp help(job);
  // Writes the shape files of the model, including those of the nodes for its cables and for its
  // quilts (sets of faces without a solid). They must be written before the next model is
  // converted, because the structure file then forgets which layers of this model are hidden.
  return dvfFileWriteAssemblyShapes(job->file, model->node);
}

// Reads the bounding box of the model. Its size determines how finely curved faces are divided into
// triangles if the recipe uses relative tolerances, and where floating annotations are placed.
// Always returns 0: a failure only prints a warning.
int dtarnModelReadOutline(dtarnFile* job) {
  if (!(job->file->toleranceFlags & DVF_TOLERANCE_RELATIVE) &&
      !(job->file->outputFlags & DVF_OUTPUT_ANNOT_FLOAT)) {
    return 0;
  }
  dtarnModel* model = job->model;
  ZemPoint3d corners[2] = {};
  const int status = ZemSolidOutlineGet(model->model, corners);
  model->lacksOutline = status == ZEM_TK_E_NOT_FOUND;
  if (model->lacksOutline) return 0;
  if (status != 0) {
    dpgWarning(1, "ZemSolidOutlineGet failed in dtarnFileConvertPart [%s]\n",
               model->fileName.c_str());
    return 0;
  }
  double size[3];
  for (int i = 0; i < 3; i++) {
    model->outline[i] = corners[0][i];
    model->outline[3 + i] = corners[1][i];
    size[i] = corners[1][i] - corners[0][i];
  }
  dvfFileSetSourceSize(job->file, sqrt(size[0] * size[0] + size[1] * size[1] + size[2] * size[2]));
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_PART,
             "OutLine {%g,%g,%g} {%g,%g,%g} size {%g,%g,%g}\n", corners[0][0], corners[0][1],
             corners[0][2], corners[1][0], corners[1][1], corners[1][2], size[0], size[1], size[2]);
  return 0;
}

int dtarnModelReadBoardFlag(dtarnFile* job) {
  int flag = 0;
  if (ZemMdlIsEcadBoard(job->model->model, &flag) != 0) {
    dpgWarning(1, "ZemMdlIsEcadBoard failed in dtarnFileConvertPart\n");
  }
  job->model->ecadBoard = flag != 0;
  return 0;
}

// Finds the default view of the model, for which the host lays out dimensions. Always returns 0. If
// there is no such view, a warning is printed.
int dtarnModelReadDefaultView(dtarnFile* job) {
  dtarnModel* model = job->model;
  model->defaultView = nullptr;
  if (ZemViewNameToView(model->model, u"DEFAULT", &model->defaultView) != 0) {
    dpgWarning(1, "Failed to get the DEFAULT View - dimension conversion may fail\n");
    return 0;
  }
  double m[16] = {};
  if (!dpgMonitorIsOn(DPG_MONITOR_APPLICATION, DTARN_MONITOR_PART) ||
      ZemViewMatrixGet(model->model, model->defaultView, m) != 0) {
    return 0;
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_PART, "DEFAULT View matrix:\n");
  for (int row = 0; row < 4; row++) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_PART,
               "    [%d] \t %7.2f \t %7.2f \t %7.2f \t %7.2f\n", row, m[4 * row], m[4 * row + 1],
               m[4 * row + 2], m[4 * row + 3]);
  }
  return 0;
}

int dtarnModelReadAccuracy(dtarnFile* job) {
  constexpr int kAbsolute = 2;
  const dvfFile* file = job->file;
  int type = 0;
  double value = 0;
  if (ZemSolidAccuracyGet(job->model->model, &type, &value) != 0 || type != kAbsolute) return 0;
  if ((file->unitFlags & DVF_UNIT_SCALED) && file->shapeFormat >= DVF_SHAPE_OL_V8) {
    value *= file->scale;
  }
  dvfAssemblyDetailsMake(job->model->node)->tolerance = value;
  return 0;
}
