// Reads colour and texture of host items and creates appearances from them in the structure file's
// appearance table.
//
// dtarnItemAppearanceGet copies all data from the host at once. dtarnFileAddAppearance searches the
// table only on the first call for a record, so later calls are cheap.
#pragma once

#include <cstdint>
#include <memory>

#include "host/interface/zem.h"

struct dappAppearance;
struct dtarnFile;

struct dtarnItemAppearance {
  int32_t type;  // type of the item, ZEM_ITEM_...
  int32_t id;
  ZemAppearanceProps props;
  ZemTexturePlacement placement;  // `projection` is 0 without a texture
  ZemTextureProps texture;        // `fileName` is the picture
  dappAppearance* appearance;     // null until dtarnFileAddAppearance is called; owned by the table
};
using dtarnItemAppearancePtr = std::shared_ptr<dtarnItemAppearance>;

// Returns colour and texture of an item, or null if it has neither of its own.
dtarnItemAppearancePtr dtarnItemAppearanceGet(dtarnFile* job, int32_t type, int32_t id,
                                              const ZemModelitem* item);
dtarnItemAppearancePtr dtarnPropsItemAppearance(dtarnFile* job, const ZemAppearanceProps& props);
dtarnItemAppearancePtr dtarnItemAppearanceCopy(const dtarnItemAppearancePtr& record);

// Returns the entry of the structure file's appearance table for a record. Returns null if `record`
// is null.
dappAppearance* dtarnFileAddAppearance(dtarnFile* job, dtarnItemAppearance* record);

// Returns the entry of the appearance table for colour properties without a texture or name.
dappAppearance* dtarnPropsAppearanceAdd(dtarnFile* job, const ZemAppearanceProps* props);

// Returns the shared appearance of a plain colour, or null if the colour isn't in the host's colour
// map.
dappAppearance* dtarnColourAppearanceGet(dtarnFile* job, const ZemColor* colour);

// Entries of the host's colour map for cosmetic curves and datums.
enum dtarnColourIndex : int32_t {
  DTARN_COLOUR_COSMETIC = 21,
  DTARN_COLOUR_DATUM = 23,
};

// Sets the appearance of the geometry that is created next (dvfFile::context) to the colour of a
// datum, curve or annotation. Uses `colour` if it isn't null and contains a colour, and `index`
// otherwise. `index` is an entry of the host's colour map or, if any of the bits 0x7f000000 is set,
// a colour 0xRRGGBB.
void dtarnColorToAppearance(dtarnFile* job, const ZemColor* colour, int32_t index);
