// The appearance table of a structure file. It holds each material, texture, image reference and
// appearance once, in the order of addition.
//
//   dappAppearance* mine = dappAppearanceCreate();
//   ...
//   dappAppearance* kept = dappFileKeep(table, mine);  // `mine` may be gone now
#pragma once

#include <cstdint>

struct dappAppearance;
struct dappImageRef;
struct dappMaterial;
struct dappTexture;
struct dappIndex;

template <class T>
struct dappList {
  T* first;
  T* last;
};

struct dappFile {
  dappList<dappMaterial> materials;
  dappList<dappImageRef> imageRefs;
  dappList<dappTexture> textures;
  dappList<dappAppearance> appearances;
  dappIndex* index;  // finds entries by name and content
};

dappFile* dappFileCreate();
void dappFileDelete(dappFile* table);  // frees the entries too

// Returns a copy of the table. If `link` is true, each appearance and its copy point to each other
// through their field `forward`.
dappFile* dappFileCopy(dappFile* table, bool link);

// These functions add a material, texture or image reference to the table, which then owns it, and
// return it. If the table already holds an equal one, they return that one instead, and the caller
// must delete his own.
dappMaterial* dappFileAddMaterial(dappFile* table, dappMaterial* material);
dappTexture* dappFileAddTexture(dappFile* table, dappTexture* texture);
dappImageRef* dappFileAddImageRef(dappFile* table, dappImageRef* imageRef);

// Adds an appearance, or returns an equal one that the table already holds; the caller must then
// delete his own. If a different appearance has the same name, the new one is renamed to NAME_0,
// NAME_1 and so on. Returns null after an error if the appearance has no name.
dappAppearance* dappFileAddAppearance(dappFile* table, dappAppearance* appearance);

// These functions add a material, texture, image reference or appearance to the table and return
// it. If the table already holds an equal one, they delete the given `entry` and return the equal
// one. Use only the returned pointer afterwards.
dappMaterial* dappFileKeep(dappFile* table, dappMaterial* entry);
dappTexture* dappFileKeep(dappFile* table, dappTexture* entry);
dappImageRef* dappFileKeep(dappFile* table, dappImageRef* entry);
dappAppearance* dappFileKeep(dappFile* table, dappAppearance* entry);

// These functions add a material, texture, image reference or appearance to the table without
// looking for an equal one.
void dappFileAppendMaterial(dappFile* table, dappMaterial* material);
void dappFileAppendTexture(dappFile* table, dappTexture* texture);
void dappFileAppendImageRef(dappFile* table, dappImageRef* imageRef);
void dappFileAppendAppearance(dappFile* table, dappAppearance* appearance);

dappAppearance* dappFileFindAppearance(const dappFile* table, const char* name);

// These functions return the appearance or the material for a colour without textures. It is
// created on first use. The appearance is named "C" and the colour in hex, such as "Cff0000".
dappAppearance* dappFileGetColourAppearance(dappFile* table, const float colour[3]);
dappMaterial* dappFileGetColourMaterial(dappFile* table, const float colour[3]);
