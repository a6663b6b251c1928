#include "converter/models/explode.h"

#include <algorithm>
#include <cmath>

#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/client/visit_action.h"

namespace {

int addView(const ZemModelitem* view, int, void* views) {
  static_cast<std::vector<ZemModelitem>*>(views)->push_back(*view);
  return 0;
}

// The host stores the axes of a placement with only ten digits.
bool isSame(double a, double b) { return std::abs(a - b) <= 1e-9 * std::max(1.0, std::abs(a)); }

}  // namespace

dtarnShownExplode::dtarnShownExplode(ZemMdl assembly) : assembly_(assembly) {
  int flag = 0;
  isExploded_ = ZemAssemblyIsExploded(assembly, &flag) == 0 && flag;
  if (!isExploded_) return;
  ZemSolidExpldstateVisit(assembly, dtarnGuarded<addView>, nullptr, &views_);
  for (const ZemModelitem& view : views_) {
    dtarnHostArray<ZemAsmcomppath> moved;
    if (ZemExpldstateExplodedcomponentsGet(&view, &moved.data) != 0 || !moved.measure()) continue;
    for (int i = 0; i < moved.count; i++) {
      Place place = {moved.data[i], {}};
      if (ZemAsmcomppathTrfGet(&place.component, 1, place.matrix.data()) == 0) {
        places_.push_back(place);
      }
    }
  }
}

// Returns whether the host shows all components in the places that they had at the start.
bool dtarnShownExplode::isAsBefore() const {
  return std::all_of(places_.begin(), places_.end(), [](const Place& place) {
    std::array<double, 16> now = {};
    return ZemAsmcomppathTrfGet(&place.component, 1, now.data()) == 0 &&
           std::equal(now.begin(), now.end(), place.matrix.begin(), isSame);
  });
}

int dtarnShownExplode::restore() const {
  if (!isExploded_) return ZemAssemblyUnexplode(assembly_);
  // The host can't tell the name of the view that it shows. ZemAssemblyExplode chooses the one that
  // was switched off last, which may be another one that the job has used.
  const int status = ZemAssemblyExplode(assembly_);
  if (status == 0 && isAsBefore()) return 0;
  for (const ZemModelitem& view : views_) {
    if (ZemExpldstateActivate(assembly_, &view) == 0 && isAsBefore()) return 0;
  }
  return status != 0 ? status : ZEM_TK_E_NOT_FOUND;
}
