// Editing whole models (see access.h).
#pragma once

#include "neutral/model/dependencies.h"
#include "neutral/model/edit/dependencies.h"
#include "neutral/model/edit/family_table.h"
#include "neutral/model/models.h"

// Renames a model, and sets its library name (for an instance, the name of its generic) unless
// `library` is null. `x` is either an overlay, an object that shows a model and changes only a copy
// of it, or such a copy. In an overlay, the top instance of the model's family table is renamed,
// too, in capital letters. In a copy, the table is unchanged.
template <class X>
bool renameModel(X& x, const xstring& name, const xstring& library) {
  const auto model = modified(x);
  const auto descriptor = model.isNull() ? nullptr : model->Descriptor->getModified();
  if (descriptor.isNull()) return false;
  if constexpr (requires { x.getModified(); }) {
    const auto top = topInstanceOf(*model);
    if (!top.isNull() && isEndlessCopy(*top)) return false;
    if (const xstring oldName = top.isNull() ? xstring() : top->getName(); !oldName.IsNull()) {
      renameInstance(*model->FamTable, oldName, name.ToUpper());
    }
  }
  descriptor->setName(name);
  if (!library.IsNull()) descriptor->setLibraryName(library);
  return true;
}

// Overlays of J03 models show no designated items (parts of a model to which the user gave names),
// which only models of version K01 have. `edited` is an overlay of `original` or its edited copy.
// Returns a K01 model that shares the parts of `edited` and has the items of `original`. If there
// are none, returns `edited` itself.
xrchandle<ND_Model_J03> withDesignatedItems(const xrchandle<ND_Model_J03>& edited,
                                            const xrchandle<ND_Model_J03>& original);
template <class Model>
xrchandle<Model> withDesignatedItems(const xrchandle<Model>& edited, const xrchandle<Model>&) {
  return edited;  // later versions have them in all models
}

bool setBoundingBox(ND_Model_L01_m& model, const xrchandle<ND_BoundingBoxMatrix>& box);

// Scales the bounding box of a model of version L01 and the placements of its components. A factor
// of 0 or less removes them. With `normalise`, the three axes of each placement are also divided by
// the length of the first one.
void scaleModelL01(ND_Model_L01_m& model, double factor, bool normalise);
