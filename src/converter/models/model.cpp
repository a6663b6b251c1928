/*
 * Sorts models into assemblies and parts by `modelType`, with lists of file type codes as the
 * fallback while that is 0.
 */
#include "converter/models/model.h"

void dtarnModelFree(dtarnModel* model) { delete model; }

bool dtarnFileTypeIsForeign(int32_t fileType) {
  switch (fileType) {
    case 737:
    case 740:
    // 819, 872 and 1015 are in neither the assembly nor the part list, so both tests fail for them
    // until `modelType` is set.
    case 819:
    case 872:
    case 881:
    case 882:
    case 886:
    case 890:
    case 1013:
    case 1014:
    case 1015:
      return true;
    default:
      return false;
  }
}

bool dtarnFileTypeIsAssembly(int32_t fileType) {
  switch (fileType) {
    case ZEM_MDL_ASSEMBLY:
    case 737:
    case 882:
    case 890:
    case 1014:
      return true;
    default:
      return false;
  }
}

bool dtarnModelIsAssembly(const dtarnModel* model) {
  return model->modelType > 0 ? model->modelType == ZEM_MDL_ASSEMBLY
                              : dtarnFileTypeIsAssembly(model->fileType);
}

bool dtarnModelIsPart(const dtarnModel* model) {
  // Once positive, `modelType` decides alone: ZEM_MDL_ASSEMBLY gives false even if `fileType` is
  // 740.
  if (model->modelType > 0) return model->modelType == ZEM_MDL_PART;
  switch (model->fileType) {
    case ZEM_MDL_PART:
    case 740:
    case 881:
    case 886:
    case 1013:
      return true;
    default:
      return false;
  }
}
