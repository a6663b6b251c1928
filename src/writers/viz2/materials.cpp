/*
 * Gathers the textures and appearances of a product into one material file, as text or binary
 * depending on the job's flags. dbgfMaterialWrite writes the textures first and gives each a
 * generated name, which it keeps by pointer so that the materials after them can refer to it. The
 * content goes through an Output, which holds it in memory until saveFile stores it in one step.
 * Material names here and references from geometry files both pass through plainName, so they
 * match only while the two use the same replacements.
 */
#include <algorithm>
#include <string_view>
#include <unordered_map>

#include "foundation/dpg/monitor.h"
#include "foundation/dpg/text.h"
#include "structure/dapp/appearance.h"
#include "structure/dapp/file.h"
#include "structure/dvf/file.h"
#include "structure/dvf/module.h"
#include "writers/shared/output_file.h"
#include "writers/viz2/output.h"
#include "writers/viz2/writer.h"

namespace viz2 {

// A word's position is the number that the appearance data holds, so 3 gives TRILINEAR, and
// reordering would change the meaning of existing models. The extern declaration in output.h gives
// these constants external linkage.
const std::vector<const char*> minifyModes = {
    "",
    "POINT_SAMPLED",
    "BILINEAR",
    "TRILINEAR",
    "MIP_MAP_LINEAR",
    "MIP_MAP_BILINEAR",
    "MIP_MAP_TRILINEAR",
    "MIP_MAP_QUADLINEAR",
    "MIP_MAP_POINT_SAMPLED",
};
const std::vector<const char*> magnifyModes = {"",          "POINT_SAMPLED", "BILINEAR",
                                               "TRILINEAR", "BICUBIC",       "SHARPEN"};

namespace {

// Replaces the characters that a name in the file can't contain. A quotation mark would end the
// name in text files, and readers use only what follows the last colon.
std::string withPlainCharacters(const std::string& name) {
  // For example, "a:b" becomes "a_|_b".
  std::string plain;
  for (const char c : name) {
    if (c == ':') {
      plain += "_|_";
    } else if (c == '"') {
      plain += "_'_";
    } else {
      // Where char is signed, bytes from 0x80 on are negative. Without the cast they would count
      // as less than a blank, and letters outside ASCII would be lost. Control characters such as
      // line breaks become one blank each.
      plain += static_cast<uint8_t>(c) < ' ' ? ' ' : c;
    }
  }
  return plain;
}

// The comparison is exact: 0.999 differs from 1 and is written.
bool isAll(const float colour[3], float value) {
  return std::all_of(colour, colour + 3, [=](float part) { return part == value; });
}

void writeTexture(const dvfFile* file, const dappTexture* texture, const std::string& name,
                  Output* output) {
  output->openTexture(name);
  // A texture without an image still gets its block, because materials may refer to its name.
  if (texture->name) {
    output->text(TEXTURE_IMAGE,
                 dvfFileOutputReference(file, DVF_FOLDER_MATERIAL, dpgEmptyIfNull(file->outputName),
                                        DVF_FOLDER_TEXTURE, texture->name));
  }
  // Filter 0 has no word and gets no entry.
  if (texture->minify) output->mode(TEXTURE_MINIFY, texture->minify);
  if (texture->magnify) output->mode(TEXTURE_MAGNIFY, texture->magnify);
  if (texture->clampU) output->mode(TEXTURE_WRAP_U, WRAP_CLAMP);
  if (texture->clampV) output->mode(TEXTURE_WRAP_V, WRAP_CLAMP);
  if (texture->fileName) output->text(TEXTURE_DETAIL, texture->fileName);
  output->close();
}

// Writes the colours of a material that differ from the default, which is white without gloss.
void writeColours(const dappMaterial* m, Output* output) {
  const auto colour = [](const float rgb[3]) { return std::vector<float>(rgb, rgb + 3); };
  if (!isAll(m->ambient, 1)) output->numbers(MATERIAL_AMBIENT, colour(m->ambient));
  if (!isAll(m->diffuse, 1)) output->numbers(MATERIAL_DIFFUSE, colour(m->diffuse));
  // Shininess is the fourth number of the specular entry, as in 0.8, 0.8, 0.8, 32, so it is left
  // out together with a black specular colour.
  if (!isAll(m->specular, 0)) {
    output->numbers(MATERIAL_SPECULAR,
                    {m->specular[0], m->specular[1], m->specular[2], m->shininess});
  }
  if (!isAll(m->emissive, 0)) output->numbers(MATERIAL_EMISSIVE, colour(m->emissive));
  // The entry has one opacity for each colour channel: 0.5 is written as 0.5, 0.5, 0.5.
  if (m->opacity != 1) output->numbers(MATERIAL_OPACITY, {m->opacity, m->opacity, m->opacity});
}

using TextureNames = std::unordered_map<const dappTexture*, std::string>;

// The textures of the appearance must have their names in the map by now, since looking up an
// unknown one yields an empty name.
void writeMaterial(const dappAppearance* a, TextureNames& textures, Output* output) {
  output->openMaterial(plainName(a->name));
  if (a->diffuseTexture) output->text(MATERIAL_TEXTURE, textures[a->diffuseTexture]);
  if (a->environmentTexture) {
    output->text(MATERIAL_ENVIRONMENT, textures[a->environmentTexture]);
  }
  if (a->material) writeColours(a->material, output);
  output->close();
}

}  // namespace

std::string plainName(const char* name) { return withPlainCharacters(writers::distinctText(name)); }

}  // namespace viz2

std::string dbgfMaterialReference(const dvfFile* file, const char* appearance) {
  // The separating colon is added after both parts have lost their own, so it is the only one:
  // "frame" and "a:b" give "frame:a_|_b".
  return viz2::withPlainCharacters(writers::materialFileName(file)) + ":" +
         viz2::plainName(appearance);
}

int dbgfMaterialWrite(dvfFile* file, const dappFile* appearances) {
  if (!appearances) return -1;
  const bool isText = file->outputFlags & DVF_OUTPUT_ASCII_OL;
  const std::string base = dpgEmptyIfNull(file->outputName);
  const std::string name =
      dvfFileOutputPath(file, base.c_str(), isText ? "vmf" : "bmf", DVF_FOLDER_MATERIAL);
  dpgMonitor(dvfModule, DVF_MONITOR_SHAPE_FILES,
             "Writing Appearance file for [%s] to bmf file [%s]\n", base.c_str(), name.c_str());

  const auto output = isText ? viz2::createTextOutput() : viz2::createBinaryOutput();
  output->header(true);
  viz2::TextureNames names;
  int count = 0;
  for (const dappTexture* t = appearances->textures.first; t; t = t->next) {
    // The number keeps names distinct even if two textures show the same image. The first one of
    // "frame" is "frame_texture_1".
    names[t] = viz2::plainName(base.c_str()) + "_texture_" + std::to_string(++count);
    viz2::writeTexture(file, t, names[t], output.get());
  }
  // Write the appearances of the model first. Those that this program has added while it wrote
  // shapes come last, since they were added in no fixed order.
  for (const bool builtIn : {false, true}) {
    for (const dappAppearance* a = appearances->appearances.first; a; a = a->next) {
      const std::string_view name = dpgEmptyIfNull(a->name);
      // Each appearance passes this test in exactly one of the two rounds. One without a name
      // counts as the model's own.
      if (name.starts_with("ksAppearance") == builtIn) {
        viz2::writeMaterial(a, names, output.get());
      }
    }
  }
  const int32_t error = isText ? 11072 : 11069;
  const bool good =
      writers::saveFile(file, DVF_OUTPUT_FILE_COMPANION, name, output->finish(), error, error);
  return good ? 0 : -1;
}
