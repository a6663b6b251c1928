// The look of host items: what the host says about colour and texture, and the entry of the
// structure file's appearance table made from it.
//
// A record is copied whole from the host once; dtarnFileAddAppearance then costs one lookup for the
// first call and nothing for later ones with the same record.
#pragma once

#include <cstdint>
#include <memory>

#include "host/interface/zem.h"

struct dappAppearance;
struct dtarnFile;

struct dtarnItemAppearance {
  int32_t type;  // of the item, ZEM_ITEM_...
  int32_t id;
  ZemAppearanceProps props;
  ZemTexturePlacement placement;  // projection 0: no texture
  ZemTextureProps texture;        // `fileName` is the one that counts
  dappAppearance* appearance;     // null until dtarnFileAddAppearance; belongs to the table
};
using dtarnItemAppearancePtr = std::shared_ptr<dtarnItemAppearance>;

// What the host says about an item; null when it has neither colour nor texture of its own.
dtarnItemAppearancePtr dtarnItemAppearanceGet(dtarnFile* job, int32_t type, int32_t id,
                                              const ZemModelitem* item);
dtarnItemAppearancePtr dtarnPropsItemAppearance(dtarnFile* job, const ZemAppearanceProps& props);
dtarnItemAppearancePtr dtarnItemAppearanceCopy(const dtarnItemAppearancePtr& record);

// The appearance of the structure file's table. Null for null.
dappAppearance* dtarnFileAddAppearance(dtarnFile* job, dtarnItemAppearance* record);

// The same for bare properties: no texture, no name.
dappAppearance* dtarnPropsAppearanceAdd(dtarnFile* job, const ZemAppearanceProps* props);

// The shared appearance of a plain colour; null when the host's colour map has no such entry.
dappAppearance* dtarnColourAppearanceGet(dtarnFile* job, const ZemColor* colour);

// Entries of the host's colour map that datums and cosmetic curves take.
enum dtarnColourIndex : int32_t {
  DTARN_COLOUR_COSMETIC = 21,
  DTARN_COLOUR_DATUM = 23,
};

// The look of the next geometry (dvfFile::context), in the colour of a datum, curve or annotation:
// that of the record, when there is one and it says anything, else `index`. The index is an entry
// of the colour map or, with any of the bits 0x7f000000, a colour itself: 0xRRGGBB.
void dtarnColorToAppearance(dtarnFile* job, const ZemColor* colour, int32_t index);
