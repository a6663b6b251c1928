/*
 * Looks up an appearance by name in the file's table and builds it only when the lookup fails. A
 * later call for the same file then finds the stored one.
 */
#include "structure/dvf/shapes/datum_appearance.h"

#include "structure/dapp/appearance.h"
#include "structure/dapp/file.h"
#include "structure/dvf/file.h"

namespace {

// Callers must use the returned pointer, which comes from dappFileKeep, rather than assume that it
// is the object created here.
dappAppearance* add(dappFile* table, const char* name, dappMaterial* material) {
  dappAppearance* appearance = dappAppearanceCreate();
  appearance->material = material;
  dappAppearanceSetName(appearance, name);
  return dappFileKeep(table, appearance);
}

}  // namespace

dappAppearance* dvfFileGetDatumCurveAppearance(dvfFile* file) {
  static const char name[] = "ksDatumCurve";
  static const float red[3] = {1, 0, 0};
  if (dappAppearance* known = dappFileFindAppearance(file->appearances, name)) return known;
  return add(file->appearances, name, dappFileGetColourMaterial(file->appearances, red));
}

dappAppearance* dvfFileGetDatumFaceAppearance(dvfFile* file) {
  static const char name[] = "ksDatumFace";
  if (dappAppearance* known = dappFileFindAppearance(file->appearances, name)) return known;
  // The material goes through dappFileKeep first, so the appearance refers to the pointer that the
  // table returned.
  dappMaterial* material = dappMaterialCreate();
  material->opacity = 0.25f;
  return add(file->appearances, name, dappFileKeep(file->appearances, material));
}
