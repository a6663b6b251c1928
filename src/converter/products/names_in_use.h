// Internal to this folder: names that a model can't get, because other models have them.
#pragma once

#include <map>
#include <string>

#include "host/interface/zem.h"

// The names of all models that the host has loaded, and of the components that it hasn't loaded
// yet. The host may distinguish "Pin" and "pin", but the files of a product and many disks don't.
// So two names that differ only in capitals count as one.
class dtarnNamesInUse {
 public:
  dtarnNamesInUse();
  // Returns whether another model has the name `fileName`, such as "PIN.PRT".
  bool isTaken(const std::string& fileName, ZemMdl model) const;
  void rename(ZemMdl model, const std::string& fileName);

 private:
  void addComponentsOf(ZemMdl assembly);

  std::multimap<std::u16string, ZemMdl> models_;  // null for a component that isn't loaded
};
