// Reads the mass properties of a part from the host and converts them to kilograms and the length
// unit of the structure file.
#include <algorithm>
#include <string>

#include "converter/client/host.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/models/passes.h"
#include "driver/dvcon/progress.h"
#include "foundation/dpg/error.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/shapes/coordinates.h"
#include "structure/dvf/shapes/shape.h"

namespace {

// The mass properties as the host returns them: 46 numbers in this order. The converter doesn't
// need those in `unused` and `rest`, such as the principal moments and axes.
struct HostMass {
  double volume, area, density, mass;
  double centre[3];
  double unused[9];
  double inertia[9];
  double rest[21];
};
static_assert(sizeof(HostMass) == 46 * sizeof(double));

constexpr int kAllProperties = 0x8000;

// Stores the name of the part's material in `mass` and returns it. Returns "" if the part has none.
std::u16string setMaterial(const dtarnModel* model, dvfMassProperties* mass) {
  char16_t name[ZEM_NAME_SIZE] = {};
  const int status = ZemPartMaterialNameGet(model->model, name);
  if (status != 0) {
    if (status != ZEM_TK_E_NOT_FOUND) {
      dpgWarning(1, "ZemPartMaterialNameGet failed in dtarnFileConvertPart\n");
    }
    return u"";
  }
  dvfContainerSetName(&mass->materialName, dtarnNarrow(name).c_str());
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_PART, "Set mass material to [%s]\n",
             mass->materialName);
  return name;
}

// Converts `ofHost`, a density in the host's units, to the units of the structure file. The file's
// scale changes lengths and so the volume, but not the mass.
double densityOf(const dtarnFile* job, double ofHost) {
  const double length = job->file->scale;
  return ofHost * job->model->massScale / (length * length * length);
}

void setDensity(const dtarnFile* job, const std::u16string& material, dvfMassProperties* mass) {
  double data[32] = {};  // the density is the fourth value
  if (ZemPartMaterialdataGet(job->model->model, material.c_str(), data) != 0) {
    dpgWarning(3, "ZemPartMaterialdataGet failed in dtarnFileConvertPart\n");
    return;
  }
  mass->density = densityOf(job, data[3]);
  mass->valid |= DVF_MASS_DENSITY;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_PART, "Set mass density to %g\n",
             mass->density);
}

// The host gives the inertia tensor with respect to the origin of the model's coordinates. Converts
// it into the units and axes of the structure file.
void setInertia(const dvfFile* file, const HostMass& host, double kilograms,
                dvfMassProperties* mass) {
  double* rows = mass->inertia;
  for (int i = 0; i < 9; i++) rows[i] = host.inertia[i] * file->scale * file->scale * kilograms;
  for (int row = 0; row < 3; row++) dvfFileConvertDirection(file, rows + 3 * row);
  for (int i = 0; i < 3; i++) {
    double column[3] = {rows[i], rows[3 + i], rows[6 + i]};
    dvfFileConvertDirection(file, column);
    for (int row = 0; row < 3; row++) rows[3 * row + i] = column[row];
  }
}

void setProperties(const dtarnFile* job, const HostMass& host, dvfMassProperties* mass) {
  const double length = job->file->scale, kilograms = job->model->massScale;
  mass->area = host.area * length * length;
  mass->volume = host.volume * length * length * length;
  mass->mass = host.mass * kilograms;
  mass->density = densityOf(job, host.density);
  std::copy(host.centre, host.centre + 3, mass->centre);
  dvfFileScalePoint(job->file, mass->centre);
  setInertia(job->file, host, kilograms, mass);
  mass->valid = DVF_MASS_AREA | DVF_MASS_VOLUME | DVF_MASS_MASS | DVF_MASS_DENSITY |
                DVF_MASS_CENTRE | DVF_MASS_INERTIA;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_PART,
             "Set mass properties (a=%g,v=%g,m=%g,d=%g) ds=%g,ms=%g\n", host.area, host.volume,
             host.mass, host.density, length, kilograms);
}

}  // namespace

int dtarnModelConvertMass(dtarnFile* job) {
  const dtarnModel* model = job->model;
  if (!job->convMassProperty || !dtarnModelIsPart(model)) return 0;
  dvconProgressUpdate();
  if (!model->node->shape) dvfAssemblyCreateShape(model->node);
  dvfMassProperties* mass = &model->node->shape->massProperties;
  const std::u16string material = setMaterial(model, mass);
  HostMass host = {};
  const int status = ZemSolidMassPropertyGet_int(model->model, nullptr, kAllProperties,
                                                 reinterpret_cast<double*>(&host));
  if (status == 0) {
    setProperties(job, host, mass);
    return 0;
  }
  dpgWarning(status == ZEM_TK_E_NOT_FOUND ? 3 : 1,
             "ZemSolidMassPropertyGet failed in dtarnFileConvertPart\n"
             "    Mass properties of %s are missing (err = %d)\n",
             model->fileName.c_str(), status);
  if (!material.empty()) setDensity(job, material, mass);
  return 0;
}
