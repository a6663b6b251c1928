// Presents models of version L01 as the storage of an editor (editor.h) whose client only knows
// models of version J03. Only programs outside the repository use this header.
//
// The editor always gets copies of all models, whatever names it asks for. So pass the models in
// the order of the editor's names (getModelNames).
#pragma once

#include "neutral/schema/records.h"

class ND_Storage_J03_aux : public virtual ND_Storage_J03 {
 public:
  explicit ND_Storage_J03_aux(NamedModels_L01 sources) : sources_(std::move(sources)) {}

  NamedModels_J03 retrieveModels(xrchandle<xstringsequence> names) override;
  bool storeModels(NamedModels_J03 models) override;
  NamedModels_J03 getStoredModels() const { return stored_; }  // null until the editor stores some

 private:
  NamedModels_L01 sources_;
  NamedModels_J03 stored_;
};
