// Remembers in which exploded view the host shows an assembly. Such a view, which the model's author
// has saved, shows the components apart from each other.
#pragma once

#include <array>
#include <vector>

#include "host/interface/zem.h"

class dtarnShownExplode {
 public:
  explicit dtarnShownExplode(ZemMdl assembly);

  bool isExploded() const { return isExploded_; }

  // Makes the host show the assembly as it did when this record was created: in the same exploded
  // view, or in none. Returns 0 or an error status.
  int restore() const;

 private:
  struct Place {
    ZemAsmcomppath component;
    std::array<double, 16> matrix;
  };
  bool isAsBefore() const;

  ZemMdl assembly_;
  bool isExploded_ = false;
  std::vector<ZemModelitem> views_;  // the exploded views of the assembly
  std::vector<Place> places_;        // where the host showed the components that views move
};
