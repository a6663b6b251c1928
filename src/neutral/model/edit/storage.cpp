/*
 * Each request builds a new sequence of copies, empty when there are no sources. What the editor
 * stores is kept apart from the sources.
 */
#include "neutral/model/edit/storage.h"

#include "neutral/model/models.h"

NamedModels_J03 ND_Storage_J03_aux::retrieveModels(xrchandle<xstringsequence>) {
  const auto copies = xnew<xtcsequence<NamedModel_J03>>();
  const int count = xisobject(sources_.get()) ? sources_->getarraysize() : 0;
  for (int i = 0; i < count; i++) copies->append(copyNamedModelJ03(sources_->get(i)));
  return copies;
}

bool ND_Storage_J03_aux::storeModels(NamedModels_J03 models) {
  stored_ = std::move(models);
  return true;
}
