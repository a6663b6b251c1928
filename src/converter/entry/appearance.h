// Reads colour and texture of host items, and creates appearances from them in the structure file's
// appearance table.
//
// dtarnItemAppearanceGet copies all that the host knows about an item's look into a record. For
// this record, dtarnFileAddAppearance finds or creates the entry in the table. It searches the
// table only on the first call for a record, so later calls are cheap.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "host/interface/zem.h"

struct dappAppearance;
struct dtarnFile;

struct dtarnItemAppearance {
  ZemMdl owner;  // model that gives the item this look: for a component, the assembly around it
  int32_t type;  // type of the item, ZEM_ITEM_...
  int32_t id;
  ZemAppearanceProps props;
  ZemTexturePlacement placement;  // `projection` is 0 without a texture
  std::string picture;            // file of the texture; empty without one
  double unit;  // metres in the unit of `owner`, in which the texture's place and size are given
  dappAppearance* appearance;  // null until dtarnFileAddAppearance is called; owned by the table
};
using dtarnItemAppearancePtr = std::shared_ptr<dtarnItemAppearance>;

// Reads colour and texture of an item from the host. Returns null if the item has neither of its
// own.
dtarnItemAppearancePtr dtarnItemAppearanceGet(dtarnFile* job, int32_t type, int32_t id,
                                              const ZemModelitem* item);
dtarnItemAppearancePtr dtarnPropsItemAppearance(dtarnFile* job, const ZemAppearanceProps& props);
dtarnItemAppearancePtr dtarnItemAppearanceCopy(const dtarnItemAppearancePtr& record);

// Returns the appearance in the structure file for a record from dtarnItemAppearanceGet, and
// creates it if necessary. Returns null if `record` is null.
dappAppearance* dtarnFileAddAppearance(dtarnFile* job, dtarnItemAppearance* record);

inline bool dtarnIsTextured(const dtarnItemAppearance* record) {
  return record && record->placement.projection != 0;
}

// Like dtarnFileAddAppearance, but without the record's texture. For everything that has no texture
// coordinates, such as lines: a viewer couldn't place the picture on it.
dappAppearance* dtarnFileAddColour(dtarnFile* job, dtarnItemAppearance* record);
// The same for cables, pipelines and facets, on which users expect the texture. Warns once for each
// model whose texture is left out.
dappAppearance* dtarnFileAddSurfaceColour(dtarnFile* job, dtarnItemAppearance* record);

// Returns the appearance in the structure file with these colour properties, and creates it if
// necessary. It has no texture and no name.
dappAppearance* dtarnPropsAppearanceAdd(dtarnFile* job, const ZemAppearanceProps* props);

// Returns the appearance in the structure file that consists only of this colour. Returns null if
// the colour isn't in the host's colour map.
dappAppearance* dtarnColourAppearanceGet(dtarnFile* job, const ZemColor* colour);

// The indices of two colours in the host's colour map: that of the curves of cosmetic features,
// such as sketches and grooves, and that of datums, such as planes and axes.
enum dtarnColourIndex : int32_t {
  DTARN_COLOUR_COSMETIC = 21,
  DTARN_COLOUR_DATUM = 23,
};

// Selects the colour for all datums, curves or annotations that are created next. Uses `colour` or,
// if that is null or contains no colour, `index`. `index` is an entry of the host's colour map or,
// if any of the bits 0x7f000000 is set, a colour 0xRRGGBB.
void dtarnColorToAppearance(dtarnFile* job, const ZemColor* colour, int32_t index);
