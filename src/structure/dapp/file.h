// The appearance table of a structure file: every material, texture, image reference and
// appearance once, in the order of addition.
//
//   dappAppearance* mine = dappAppearanceCreate();
//   ...
//   dappAppearance* kept = dappFileKeep(table, mine);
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
void dappFileDelete(dappFile* table);  // with all entries

// With `link`, every appearance and its copy point at one another through `forward`.
dappFile* dappFileCopy(dappFile* table, bool link);

// The equal entry that the table holds, or else the given one, which now belongs to the table.
// When the answer isn't your record, delete yours.
dappMaterial* dappFileAddMaterial(dappFile* table, dappMaterial* material);
dappTexture* dappFileAddTexture(dappFile* table, dappTexture* texture);
dappImageRef* dappFileAddImageRef(dappFile* table, dappImageRef* imageRef);

// The same. A different appearance of the same name gives the new one the name NAME_0, NAME_1 ...
// Null for an appearance without a name (reported).
dappAppearance* dappFileAddAppearance(dappFile* table, dappAppearance* appearance);

// The same for an entry that was made for the table: when there is an equal one, yours is deleted.
dappMaterial* dappFileKeep(dappFile* table, dappMaterial* entry);
dappTexture* dappFileKeep(dappFile* table, dappTexture* entry);
dappImageRef* dappFileKeep(dappFile* table, dappImageRef* entry);
dappAppearance* dappFileKeep(dappFile* table, dappAppearance* entry);

// Without looking for an equal entry.
void dappFileAppendMaterial(dappFile* table, dappMaterial* material);
void dappFileAppendTexture(dappFile* table, dappTexture* texture);
void dappFileAppendImageRef(dappFile* table, dappImageRef* imageRef);
void dappFileAppendAppearance(dappFile* table, dappAppearance* appearance);

dappAppearance* dappFileFindAppearance(const dappFile* table, const char* name);

// Of a plain colour, made on first use. The appearance is named "C" and the colour in hex.
dappAppearance* dappFileGetColourAppearance(dappFile* table, const float colour[3]);
dappMaterial* dappFileGetColourMaterial(dappFile* table, const float colour[3]);
